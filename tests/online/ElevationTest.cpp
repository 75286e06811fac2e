/*
 * Downloads terrain heights from a local HTTP server whose pages are a map from path to body. A
 * test fills the map, points a host setting at the server, gives a downloader an area in degrees,
 * and then looks at the file left in the maps folder or at the error text. The map is read at each
 * request, so a page changed between two downloads counts for the second.
 */
#include "WithServices.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/archives/Zip.h"
#include "online/elevation/TDescargadorMapas.h"

using testing::HasSubstr;

namespace {

class Elevation : public WithServices {
protected:
    std::string Zipped(const char* entry) {
        PutFile(raiz / "heights", "heights");
        Enzipa((raiz / "zip").c_str(), TStringNomFitx((raiz / "heights").c_str()), entry);
        return Lee(raiz / "zip");
    }
    // The query is cut off before the lookup. Without a question mark find() gives npos, and
    // substr(0, npos) keeps the whole target.
    HttpReply Answer(const HttpRequest& request) {
        const auto page = pages.find(request.target.substr(0, request.target.find('?')));
        return page == pages.end() ? HttpReply{"", 404} : HttpReply{page->second};
    }

    // Declared before the server, so it exists before the first request and outlives the handler
    // that reads it.
    std::map<std::string, std::string> pages;
    HttpServer server{[this](const HttpRequest& request) { return Answer(request); }};
    DString error;
};

TEST_F(Elevation, TilesAreNamedByTheirCorner) {
    EXPECT_STREQ(TDescargador_Dem_HGT::TileName(2.3, 42.5), "N42E002.hgt.zip");
    // Corners are rounded down, not towards zero: -0.5 becomes -1 on both axes, hence S01W001.
    EXPECT_STREQ(TDescargador_Dem_HGT::TileName(-0.5, -0.5), "S01W001.hgt.zip");
}

TEST_F(Elevation, ATileComesFromTheStoreOfTheSettingOrOfTheIndex) {
    pages["/store/Eurasia/N42E002.hgt.zip"] = Zipped("N42E002.hgt");
    TDescargador_Dem_HGT100 downloader;
    downloader.area.Importa_LatLon84(2.2, 42.4, 2.4, 42.6);
    SetHost("TilesSRTM3", server.Url("/store/"));
    ASSERT_TRUE(downloader.Descarga(error)) << error.c_str();
    downloader.AskWhereToKeep();
    EXPECT_EQ(downloader.result.c_str(), Folder("$(VarnoGPSMaps)") / "N42E002.hgt");
    EXPECT_EQ(Lee(downloader.result.c_str()), "heights");

    // The user is asked about his own tile, and a page in place of the next one changes nothing.
    EXPECT_TRUE(downloader.MayBegin());
    PutFile(downloader.result.c_str(), "my heights");
    ElemsIO.SetCallbackMessageBox([](const char*, const char*, int) { return ANSWER_No; });
    EXPECT_FALSE(downloader.MayBegin());
    // The good archive is kept in a variable while a web page takes its place. The failed download
    // must leave both the user's tile and the archive beside it as they were.
    const std::string zip = std::exchange(pages["/store/Eurasia/N42E002.hgt.zip"], "<html>");
    EXPECT_FALSE(downloader.Descarga(error));
    EXPECT_EQ(Lee(downloader.result.c_str()), "my heights");
    EXPECT_EQ(Lee(Folder("$(VarnoGPSMaps)") / "N42E002.hgt.zip"), zip);
    pages["/store/Eurasia/N42E002.hgt.zip"] = zip;

    // With this setting empty the store's address comes from the index: VOID on the first line,
    // the address on the second. Another first line is the error itself, and VOID without an
    // address gives error 55.
    SetHost("TilesSRTM3", "");
    SetHost("Web", server.Url());
    const std::pair<std::string, std::string> indexes[] = {{"VOID\r\n" + server.Url("/store"), ""},
                                                           {"Closed today\r\nx", "Closed today"},
                                                           {"VOID", "Error downloadingmaps 55"}};
    for (const auto& [index, expected] : indexes) {
        pages["/dir_hgt100.dat"] = index;
        EXPECT_EQ(downloader.Descarga(error = ""), expected.empty());
        EXPECT_EQ(error.c_str(), expected);
    }
    downloader.area.Importa_LatLon84(2, 84, 3, 86);
    EXPECT_FALSE(downloader.Descarga(error));
}

TEST_F(Elevation, AnExtractIsOrderedAwaitedAndKeptInTheMapsFolder) {
    SetHost("Web", server.Url());
    // The pages form a chain: the second line of the first names the server, the order page sends
    // on to /wait, and that page links to the archive. The link's text gives the file its name,
    // without the ../../ before it.
    pages = {
        {"/dem_nima.dat", "1\r\n" + server.Url() + "\r\n0\r\nHello"},
        {"/muse-cgi-bin/rast_imp2.cgi", "<meta content=\"1; url=" + server.Url("/wait") + "\">"},
        {"/wait", R"(Your file is now ready for download <a href="/out.zip"> ../../area.zip </a> (0.1))"},
        {"/out.zip", Zipped("export/aaaaaaaa.fil")}};
    TDescargador_Dem_Nima downloader;
    downloader.area.Importa_LatLon84(2.3, 41.2, 2.8, 41.6);
    ASSERT_TRUE(downloader.Descarga(error)) << error.c_str();
    // The area is widened before it is ordered: right and top by half a degree, 2.8 to 3.3 and
    // 41.6 to 42.1, left and bottom out to the whole degrees 1 and 40.
    EXPECT_THAT(server.Requests()[1].target,
                HasSubstr("&top1=42.100000&left1=1.000000&right1=3.300000&bottom1=40.000000"));
    EXPECT_EQ(Lee(Folder("$(VarnoGPSMaps)") / "area.FIL"), "heights");
}

}  // namespace
