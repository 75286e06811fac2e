/*
 * Plays a purchase from end to end: a link opened through the desktop starts the downloader, which
 * fetches a map from a local server, puts it on a simulated card and keeps a copy that the main
 * program then opens. The order matters, since the main program must run once to register the
 * downloader before the link is opened. Progress is followed through the log and the file system,
 * while xdotool does the clicking.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>

#include "base/PropertyList.h"
#include "support/RunningProgram.h"
#include "support/TestServer.h"

// From the link on the maker's page to the map in the program, and on the card of a unit.

namespace {

namespace fs = std::filesystem;

fs::path In(const char* variable) { return getenv(variable); }

void Put(const fs::path& file, const std::string& text) {
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
}

// A file that isn't there gives an empty text, so a wait may ask for it before it is written.
std::string Text(const fs::path& file) { return (std::stringstream() << std::ifstream(file).rdbuf()).str(); }

// Places are within the window.
void Click(int x, int y) {
    const std::string click =
        "xdotool search --onlyvisible --name '^VarnoGPSDownloader$' mousemove --window %1 " +
        std::to_string(x) + " " + std::to_string(y) + " click 1 2>/dev/null";
    // The result is ignored because the window may not be up yet; callers that depend on the
    // moment click again.
    [[maybe_unused]] const int found = std::system(click.c_str());
}

// Pixels inside the downloader's window, so they have to follow any change to its layout.
constexpr int kBoxes = 50, kFirstRow = 171, kSecondRow = 193, kNextX = 503, kNextY = 390, kYesX = 228,
              kYesY = 280, kCloseX = 325, kCloseY = 190;

TEST(Downloader, BringsABoughtMapToTheComputerAndToTheCardOfAUnit) {
    const fs::path home = In("HOME"), service = home / "service", units = home / "units";
    for (const char* folder : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"})
        for (const auto& entry : fs::directory_iterator(In(folder))) fs::remove_all(entry);

    // A unit with its own memory, and a card that has last year's map.
    const std::string identity = "devid=1234*x\nversion=2.5\nproduct=Brisko\nunittype=";
    Put(units / "UNIT/Druvel/Druvel_Brisko.exe", "");
    Put(units / "UNIT/Druvel/RegInfo.ini", identity + "Flash\n");
    Put(units / "UNIT/Druvel/gps.ini",
        "[Directorios]\nMaps2=\\Flash\\DruvelData\\Maps;\\SDCard\\DruvelData\\Maps\nData="
        "\\Flash\\DruvelData\\Data\n");
    Put(units / "CARD/DruvelData/RegInfo.ini", identity + "SDCard\n");
    for (const char* folder : {"Maps", "Data"}) fs::create_directories(units / "UNIT/DruvelData" / folder);
    const fs::path card = units / "CARD/DruvelData/Maps";
    Put(card / "Town_2025.mp", "old");
    // Set in this process, so that the programs started later inherit it.
    setenv("VARNOGPS_VOLUMES", units.c_str(), true);

    const std::string map =
        "[IMG ID]\nID=1\nName=Town\n[END-IMG ID]\n[POLYLINE]\nType=0x1\nData0=(41.0,2.0),(41.1,2.1)\n[END]\n";
    Put(service / "files/Town_2026.mp", map);
    const int port = FreePort();
    const ServerProcess server({"/usr/bin/python3", DOWNLOADER_STANDIN "/service.py", service,
                                std::to_string(port), ServerProgram("usr/sbin/nginx")},
                               port);
    ASSERT_TRUE(server.Ready());
    setenv("SSL_CERT_FILE", (service / "cert").c_str(), true);
    ASSERT_TRUE(Apple_InitFTPpList("VarnoGPSDownloader",
                                   {{"SERVIDOR_WWW_COM", ("localhost:" + std::to_string(port)).c_str()}}));

    {
        RunningProgram program;  // which tells the desktop about the downloader
        ASSERT_TRUE(program.WaitForWindows(1));
        program.Close();
        ASSERT_EQ(program.WaitForExit(), 0);
    }
    // The shell puts the command in the background and returns 0 at once, so only the wait for the
    // log below shows that the downloader came up.
    ASSERT_EQ(std::system(("xdg-open '" + Text(service / "link") + "' >/dev/null 2>&1 &").c_str()), 0);
    const fs::path log = In("XDG_DATA_HOME") / "VarnoGPSDownloader/varnogps.log";
    const auto logged = [&](const char* text) { return Text(log).find(text) != std::string::npos; };
    ASSERT_TRUE(RunningProgram::WaitUntil([&] { return logged("detected"); })) << Text(log);
    usleep(300000);
    RunningProgram::Picture("downloader-devices");
    Click(kBoxes, kFirstRow);
    Click(kBoxes, kSecondRow);
    Click(kNextX, kNextY);
    ASSERT_TRUE(RunningProgram::WaitUntil([&] {
        // The click is repeated until the file appears, because the moment of the question isn't
        // known.
        Click(kYesX, kYesY);  // onto the card, once it is asked
        return fs::exists(card / "Town_2026.mp");
    })) << Text(log);
    EXPECT_EQ(Text(card / "Town_2026.mp"), map);
    // Last year's edition has to go from the card once the new one is there.
    EXPECT_TRUE(RunningProgram::WaitUntil([&] { return !fs::exists(card / "Town_2025.mp"); }));
    EXPECT_FALSE(fs::exists(units / "UNIT/DruvelData/Maps/Town_2026.mp"));
    EXPECT_TRUE(RunningProgram::WaitUntil([&] {
        RunningProgram::Picture("downloader-end");
        Click(kCloseX, kCloseY);
        return logged("End of App");
    }));
    // Parts of the link that must not be written to the log.
    for (const char* secret : {"secret", "anna@", "of the page"}) EXPECT_FALSE(logged(secret)) << secret;

    // The copy on the computer is told apart by "maps/" in lower case: the card's folder is "Maps"
    // and the server's is "files".
    fs::path found;
    for (const auto& entry : fs::recursive_directory_iterator(home))
        if (entry.path().filename() == "Town_2026.mp" &&
            entry.path().string().find("maps/") != std::string::npos)
            found = entry.path();
    EXPECT_EQ(Text(found), map);
    RunningProgram program({found});
    EXPECT_TRUE(RunningProgram::WaitUntil([] {  // its title names the map in front
        return std::system("xdotool search --onlyvisible --name 'Map: Town_2026.mp' >/dev/null 2>&1") == 0;
    }));
    RunningProgram::Picture("downloader-map");
    // Later tests in this process must not inherit the simulated volumes or the certificate.
    for (const char* variable : {"VARNOGPS_VOLUMES", "SSL_CERT_FILE"}) unsetenv(variable);
}

}  // namespace
