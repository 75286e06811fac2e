/*
 * Starts the real program against small servers inside the test process and judges it by the
 * requests they receive and the windows it shows. StartWithPage has to run before a RunningProgram
 * is made, since it writes the settings that name the page to open. The servers count what was
 * asked for, so a test can also show that a file was not fetched.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "support/RunningProgram.h"
#include "support/TestServer.h"

// The running program and the web: files by their address, and pages in the panel.

namespace {

constexpr char kGpx[] =
    R"(<gpx version="1.1"><trk><trkseg><trkpt lat="41" lon="2"/><trkpt lat="41.1" lon="2.1"/>
                           </trkseg></trk></gpx>)";

void StartWithPage(const std::string& page) {
    const auto settings = std::filesystem::path(getenv("XDG_DATA_HOME")) / "VarnoGPS/gps.ini";
    create_directories(settings.parent_path());
    std::ofstream(settings) << "[Windows]\nUIWindowBounds=0,0,1000,700,0\n[AutoOpen]\nAutoOpen_Web=" << page
                            << "\n";
}

// A page that follows its link at once.
HttpReply Following(const std::string& link) {
    // The element's id is also a global name in the script, so the click comes as soon as the page
    // is parsed.
    return {"<h1>A page</h1><a id=a href='" + link + "'>link</a><script>a.click()</script>",
            200,
            {"Content-Type: text/html"}};
}

// The settings make the main window 700 high, so a height under 400 marks a dialog.
bool IsDialog(const RunningProgram::Place& window) { return window.height < 400; }

long Asked(const HttpServer& server, const std::string& target) {
    return std::ranges::count(server.Requests(), target, &HttpRequest::target);
}

TEST(Web, ADownloadFromASilentServerShowsItsWindowAndIsCancelled) {
    std::atomic<bool> hungUp = false;
    TcpServer server([&](Connection& client) {
        client.ReadUntil("\r\n\r\n");
        client.Write("HTTP/1.1 200 OK\r\nContent-Length: 100000\r\n\r\n" + std::string(40000, ' '));
        // 60000 of the promised 100000 bytes stay unsent, so the download can't finish and this
        // read waits for the client to hang up.
        client.ReadSome();
        hungUp = true;
    });
    StartWithPage("");
    RunningProgram program({"http://127.0.0.1:" + std::to_string(server.Port()) + "/walk.gpx"});
    ASSERT_TRUE(program.WaitUntil([&] { return server.Connections() > 0; }));
    ASSERT_TRUE(program.WaitForWindows(2));
    EXPECT_TRUE(program.WaitUntil([&] {
        RunningProgram::Picture("web-opening");
        // The click lands 40 left of and 20 above the lower right corner, and is tried again until
        // the server sees the hang-up.
        for (const auto& wait : program.Windows())
            if (IsDialog(wait)) RunningProgram::Click(wait.x + wait.width - 40, wait.y + wait.height - 20);
        return hungUp.load();
    }));
    EXPECT_TRUE(program.WaitForWindows(1));
}

TEST(Web, APagesLinkOpensAFileButRunsNoScriptUnasked) {
    HttpServer server([](const HttpRequest& request) {
        if (request.target == "/walk.gpx") return HttpReply{kGpx};
        return Following(request.target == "/tracks" ? "/walk.gpx" : "/evil.vgs");
    });
    {
        // The block destroys this program before the settings are written anew for the second one.
        StartWithPage(server.Url("/tracks"));
        RunningProgram program;
        EXPECT_TRUE(program.WaitUntil([&] { return Asked(server, "/walk.gpx") > 0; }, 60000));
        RunningProgram::Picture("web-page");
        EXPECT_EQ(Asked(server, "/walk.gpx"), 1);
    }
    StartWithPage(server.Url("/scripts"));
    RunningProgram program;
    ASSERT_TRUE(program.WaitUntil([&] { return Asked(server, "/scripts") > 0; }, 60000));
    ASSERT_TRUE(program.WaitUntil([&] { return std::ranges::any_of(program.Windows(), IsDialog); }));
    RunningProgram::Picture("web-question");
    // The question is still open here, so the script must not even have been fetched.
    EXPECT_EQ(Asked(server, "/evil.vgs"), 0);
}

}  // namespace
