/*
 * Checks how links are sorted, cleaned and resolved before the program acts on them. WebLink::Read
 * decides from the address and target what a link is and whether it runs something, while
 * PlainMail, WithSmallScheme, LinkOf and IsTrustedPage each treat one side of an address as plain
 * text or against files on disk. The last test alone uses the network: it reads files from a small
 * HTTP server with ReadFile.
 */
#include "WithServices.h"
#include "base/TMonitorProc.h"
#include "document/TDatos_VarnoGPS.h"
#include "formats/FileReading.h"
#include "online/WebLinks.h"
#include "support/TestFolder.h"
#include "waypoints/TBalizas.h"

namespace {

using WebLinks = WithServices;

TEST_F(WebLinks, AreToldApart) {
    // In a script %22, %20 and %26 are decoded, the last to a semicolon, but %41 stays; the
    // closing slash goes after a parenthesis only. A vgps target wins over the address. A script
    // file loses its query and a plain file keeps it. In example.map the ending belongs to the
    // host, so it is a page and no map.
    const struct {
        const char *address, *target;
        WebLink::Kind kind;
        const char* text;
        bool runs;
    } cases[] = {
        {"vgps://a(%22x%20y%22)%26b(%41)/", "", WebLink::Script, "a(\"x y\");b(%41)", true},
        {"vgps://a/", "", WebLink::Script, "a/", true},
        {"vgps://loses", "vgps=wins", WebLink::Script, "wins", true},
        {"https://a.example/run.VGS?x=1", "", WebLink::ScriptFile, "https://a.example/run.VGS", true},
        {"varnoinstallwizard:maps", "", WebLink::Downloader, "varnoinstallwizard:maps", true},
        {"https://a.example/walk.gpx?id=2", "", WebLink::File, "https://a.example/walk.gpx?id=2", false},
        {"https://a.example/all.cjt?x", "", WebLink::File, "https://a.example/all.cjt?x", true},
        {"file:///my%20files/walk.gpx", "", WebLink::File, "/my files/walk.gpx", false},
        {"file://LocalHost/my%20files/walk.gpx", "", WebLink::File, "/my files/walk.gpx", false},
        {"file:/walk.gpx", "", WebLink::File, "/walk.gpx", false},
        {"file://server/walk.gpx", "", WebLink::File, "//server/walk.gpx", false},
        {"https://a.example/photo.jpg", "", WebLink::Page, "", false},
        {"https://a.example/page.html", "", WebLink::Page, "", false},
        {"https://example.map", "", WebLink::Page, "", false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.address);
        const WebLink link = WebLink::Read(c.address, c.target);
        EXPECT_EQ(link.kind, c.kind);
        EXPECT_STREQ(link.text, c.text);
        EXPECT_EQ(link.RunsSomething(), c.runs);
    }
    // The query of a script file turns into assignments to run before it, with each & made a
    // semicolon.
    EXPECT_STREQ(WebLink::Read("http://a.example/r.vgs?a=%22b%22&c=2", "").prefix, "a=\"b\";c=2;\r\n");
}

TEST_F(WebLinks, MailTakesNoFilesAlong) {
    // Only subject and body survive, so cc goes as well as the attachments, however they are spelt
    // or coded. Line ends are taken out, which leaves "attach" as mere text of the subject. An &
    // before the question mark cuts off all that follows. The map sorts by pointer, so the cases
    // come in no fixed order and must not depend on each other.
    for (const auto& [link, mail] : std::map<const char*, const char*>{
             {"mailto:hut@example.org", "mailto:hut@example.org"},
             {"mailto:a@b?Subject=Beds%20&body=1&body=x=2", "mailto:a@b?Subject=Beds%20&body=1&body=x=2"},
             {"mailto:a@b?attach=/etc/passwd&subject=s&cc=c@d&Attachment=/x", "mailto:a@b?subject=s"},
             {"mailto:a@b&attach=/x?subject=s", "mailto:a@b"},
             {"mailto:a@b?subject=s\nattach=/x\r\n&body=c", "mailto:a@b?subject=sattach=/x&body=c"},
             {"mailto:a@b?&amp;attach=/x&%61ttach=/x&", "mailto:a@b"}})
        EXPECT_STREQ(PlainMail(link), mail);
}

TEST_F(WebLinks, CapitalsInTheSchemeHideNothing) {
    // Only the scheme changes, not the rest, where capitals can matter. Hut is no known scheme and
    // may be part of a file name, so it stays.
    for (const auto& [link, small] :
         std::map<const char*, const char*>{{"VGPS://A()/", "vgps://A()/"},
                                            {"MailTo:A@b?Attach=x", "mailto:A@b?Attach=x"},
                                            {"Hut:East.txt", "Hut:East.txt"},
                                            {"/Walks/Hut.gpx", "/Walks/Hut.gpx"}})
        EXPECT_STREQ(WithSmallScheme(link), small);
}

TEST_F(WebLinks, ARelativeOneLeadsBesideTheFile) {
    TestFolder files;
    for (const char* name : {"walks/walk.gpx", "walks/my hut.html", "walks/50%.jpg", "hut #1.pdf"})
        files.Set(name, "");
    TBalizas list;
    list.nombre = files / "walks/walk.gpx";
    const TBaliza& hut = list.Anyade();
    const DString folder = PageAddress(files / "");
    // What stands on disk decides: "My Hut.html" takes the spelling of the file found, and the #
    // of "hut #1.pdf" is part of its name and gets coded, while #way stays an anchor. The % of
    // "50%.jpg" starts no code and becomes %25. A missing file still gives an address beside the
    // list.
    for (const auto& [link, place] :
         std::map<const char*, const char*>{{"my%20hut.html#way", "walks/my%20hut.html#way"},
                                            {"My Hut.html", "walks/my%20hut.html"},
                                            {"50%.jpg", "walks/50%25.jpg"},
                                            {"../hut #1.pdf", "hut%20%231.pdf"},
                                            {"gone.html", "walks/gone.html"}})
        EXPECT_STREQ(LinkOf(hut, link), DString(folder) << place);
    EXPECT_STREQ(LinkOf(hut, "https://example.org/hut.html"), "https://example.org/hut.html");
}

TEST_F(WebLinks, OnlyOwnPagesAreTrusted) {
    SetHost("Web", "maker.example");
    const DString own = PageAddress(WebFolder());
    for (const DString& page : {DString(own) << "/a.html?x=1", DString("https://maker.example/shop")})
        EXPECT_TRUE(IsTrustedPage(page)) << page.c_str();
    // Comparing beginnings alone would accept several of these: %2e%2e climbs out of the folder,
    // "2/a.html" lies in a neighbour whose name starts alike, and before an @ stands a user name,
    // so the host there is thief.example.
    for (const DString& page :
         {DString(own) << "/%2e%2e/a.html", DString(own) << "2/a.html", DString("about:blank"),
          DString("http://maker.example/"), DString("https://maker.example.org/"),
          DString("https://maker.example@thief.example/"), DString()})
        EXPECT_FALSE(IsTrustedPage(page)) << page.c_str();
    SetHost("Web", "http://maker.example");
    EXPECT_FALSE(IsTrustedPage("http://maker.example/"));
}

TEST_F(WebLinks, AFileIsReadByItsAddressInOneRequest) {
    HttpServer server([](const HttpRequest& request) {
        if (request.target == "/cut.igc") return HttpReply{""};
        if (request.target != "/walk.gpx?id=2") return HttpReply{"", 404};
        return HttpReply{R"(<gpx version="1.1"><wpt lat="41" lon="2"><name>A</name></wpt></gpx>)"};
    });
    VectorP<TElementoGPS> read;
    DString error;
    TMonitorProc monitor;
    const auto open = [&](const char* path) {
        return ReadFile(OBJ_Exchange, server.Url(path).c_str(), nullptr, read, error, &monitor);
    };
    ASSERT_TRUE(open("/walk.gpx?id=2")) << error.c_str();
    EXPECT_TRUE(read[0].bits.nuevo);
    // Counted before the calls below add their own requests. Asking first what the address holds
    // and then fetching it would make two.
    EXPECT_EQ(server.Requests().size(), 1u);
    EXPECT_FALSE(open("/gone.gpx"));
    EXPECT_THAT(error.c_str(), testing::HasSubstr("HTTP 404"));
    EXPECT_FALSE(ReadFile(OBJ_Track, server.Url("/cut.igc").c_str(), nullptr, read, error, &monitor));
    // This address was read well above, so only the cancelled monitor can make it fail. It stays
    // cancelled, hence its place at the end.
    monitor.Cancelar();
    EXPECT_FALSE(open("/walk.gpx?id=2"));
}

}  // namespace
