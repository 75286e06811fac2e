/*
 * Tests the web map plug-ins without a network. Open writes a definition to a file, loads the
 * named plug-in and opens the map with a client whose Download notes each address in urls and
 * answers from replies. UrlOf then reads a square zone and returns the address that was asked for,
 * or the plug-in's answer and error text, so most checks compare one string. The scale, that is
 * span over size, decides the zoom level in the address.
 */
#include <cstring>

#include "PlugInTest.h"

namespace {

// Lends a client that notes the addresses, and answers by their ends.
class WebMap : public testing::Test {
protected:
    static int Download(void* context, TInternetPlugInData* request) {
        WebMap& self = *static_cast<WebMap*>(context);
        // The reference points into urls, so it holds only until the next address is added.
        const std::string& url = self.urls.emplace_back(request->url);
        std::string reply = "picture";
        // A reply belongs to the addresses that end with its key. If several keys fit, the last in
        // the map's order wins; with none the reply is "picture".
        for (const auto& [end, text] : self.replies)
            if (url.ends_with(end)) reply = text;
        // A reply that begins with "HTTP " stands for a failed download. strcpy returns its
        // target, which isn't null, so the negation makes the result 0.
        if (reply.starts_with("HTTP ")) return !std::strcpy(request->error, reply.c_str());
        if (reply.starts_with("<")) std::strcpy(request->contentType, "text/html");
        // The plug-in chooses between a file and a buffer. strncpy fills the rest of the buffer
        // with zeros, so a reply shorter than the capacity arrives terminated.
        if (request->toFile)
            std::ofstream(request->file) << reply;
        else
            std::strncpy(request->buffer, reply.c_str(), request->capacity);
        return true;
    }

    OpenRaster& Open(const char* name, const std::string& definition) {
        // The old map has to close before its plug-in is replaced, since it keeps a reference to
        // it. For the same reason map is declared after plugIn, and so destroyed first.
        map.reset();
        plugIn.emplace(name);
        ENTRY(*plugIn, SetTempFolder)(temporary.Ruta().c_str());
        return map.emplace(*plugIn, folder.Set("map", definition), &client);
    }
    std::string UrlOf(int left, int top, int span, int size = 256) {
        const Zone zone = map->Read(left, top, left + span, top + span, size, size);
        // The last address asked for. A read that succeeded without a download would show an older
        // one.
        return zone.answer == 1 ? urls.back() : std::to_string(zone.answer) + " " + zone.err.text;
    }
    static std::string Shipped(const std::string& name) {
        return Shell(BUILD_DATA "/maps", "cat '" + name + "'");
    }

    TestFolder folder, temporary;
    TInternetPlugIn client{.Download = Download, .context = this};
    std::map<std::string, std::string> replies;
    std::vector<std::string> urls;
    std::optional<PlugIn> plugIn;
    std::optional<OpenRaster> map;
};

TEST_F(WebMap, TheShippedMapsAskForTheRightPictures) {
    Open("OSM", Shipped("OpenStreetMap.vosm"));
    // 1 << 27 is 256 * 2^19, the whole world in pixels of level 19; shown in 256 pixels it is the
    // single tile of level 0.
    EXPECT_EQ(UrlOf(0, 0, 1 << 27), "https://tile.openstreetmap.org/0/0/0.png");
    // One to one at level 19, where 524287 = 2^19 - 1 is the last column.
    EXPECT_EQ(UrlOf(524287 * 256, 300001 * 256, 256), "https://tile.openstreetmap.org/19/524287/300001.png");
    EXPECT_THAT(map->lines.text,
                EndsWith("concurrent=10\r\nbarritas=0\r\ncopyrightdata=© OpenStreetMap contributors\r\n"));
    EXPECT_EQ(ValueOf(CalibrationOf(*plugIn, folder / "map"), "Bitmap"), folder.Ruta() + "/map");

    Open("OSM", Shipped("OpenTopoMap.vosm"));
    // 1024 pixels shown in 256 is two levels up from the finest, 17, so level 15; 1024 / 1024
    // gives column 1.
    EXPECT_EQ(UrlOf(1024, 0, 1024), "https://tile.opentopomap.org/15/1/0.png");
    Open("WMTS", Shipped("BlueMarble.vwmts"));
    EXPECT_THAT(UrlOf(512, 0, 512),
                EndsWith("wmts.cgi?SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=BlueMarble_"
                         "ShadedRelief_Bathymetry&STYLE=default&FORMAT=image/jpeg&TILEMATRIXSET="
                         "GoogleMapsCompatible_Level8&TILEMATRIX=7&TILEROW=0&TILECOL=1"));
    Open("WMS", Shipped("BlueMarble LatLong.vwms"));
    EXPECT_THAT(UrlOf(0, 0, 32768, 512),
                testing::ContainsRegex("&bbox=-180.0+,-90.0+,-0.000000[0-9]+,89.999999"));
}

TEST_F(WebMap, BadDefinitionsAreRefused) {
    // Only the start of each message is compared. 4294967296 is 2^32, which would become 0 if cut
    // to 32 bits.
    const struct {
        const char *plugIn, *definition, *error;
    } cases[] = {{"OSM", "web=http://a/\nword", "Error in file map"},
                 {"OSM", "WEB =http://a/", "error reading file: "},
                 {"OSM", "WEB=http://a/\nPIXWIDTH=4294967296", "The size of this web map"},
                 {"WMS", "WEB=http://a/", "Error in onmp file."},
                 {"WMS", "WEB=http://a/\nPARAMS=&\nSCALE=0", "The size of this web map"},
                 {"Google", "SERVIDOR_PRINCIPAL=a", "Error in onmp file."},
                 {"DEMp", "BPP=16", "Error in demp file."}};
    for (const auto& c : cases) EXPECT_THAT(Open(c.plugIn, c.definition).err.text, StartsWith(c.error));
    // The scheme is refused when a zone is read, before the client is asked, so urls stays empty.
    Open("OSM", "WEB=file:///etc/");
    EXPECT_THAT(UrlOf(0, 0, 256), StartsWith("0 A web map needs an http"));
    EXPECT_TRUE(urls.empty());
}

TEST_F(WebMap, FilesAreUniqueAndErrorPagesLeaveNone) {
    // Spaces around a line, blank lines and Windows line ends are accepted, and so is a line that
    // isn't a setting once a section has begun. The dots in FORMAT mustn't lead the files out of
    // the temporary folder, which the count at the end would show.
    const char* definition = " web=http://a/ \r\n\r\nFORMAT=x/../../y\r\n[IMP]\r\nnot a setting";
    // The same tile twice, from a map opened anew, has to give two files; the three failures below
    // must add none.
    for (int i = 0; i < 2; i++) EXPECT_EQ(Open("OSM", definition).Read(0, 0, 256, 256, 256, 256).answer, 1);
    replies = {{"1/0.png", "<!DOCTYPE html>"},
               {"2/0.png", "HTTP 404"},
               {"3/0.png", "<a:Report><a:ExceptionText> No such&#39;\n layer</a:ExceptionText></a:Report>"}};
    EXPECT_EQ(UrlOf(256, 0, 256), "0 still unavailable http://a/0/1/0.png");
    EXPECT_EQ(UrlOf(512, 0, 256), "0 HTTP 404 http://a/0/2/0.png");
    // The server's own explanation is shown, with &#39; decoded and the line break and spaces
    // reduced to one space.
    EXPECT_EQ(UrlOf(768, 0, 256), "0 No such' layer");
    EXPECT_EQ(temporary.HowMany(), 2);
}

TEST_F(WebMap, TileMatrices) {
    Open("WMTS",
         "WEB=http://a\nMAXZOOMLEVEL=4\nMINZOOMLEVEL=3\nZEROZOOMLEVEL=1\nMATRIXIDS=E:%ID%\nTILECOLMIN=2");
    // 512 pixels in 256 is one level below the maximum, so 3, and ZEROZOOMLEVEL makes it 4 in the
    // address. The column is 2048 / 512 = 4, plus TILECOLMIN at that level: 2 * 2^3 = 16.
    EXPECT_THAT(UrlOf(2048, 0, 512), EndsWith("&TILEMATRIX=E:4&TILEROW=0&TILECOL=20"));
    // Four to one is level 2, less than MINZOOMLEVEL, and answers 2 with no error text.
    EXPECT_EQ(UrlOf(0, 0, 1024), "2 ");
}

TEST_F(WebMap, MapServiceBoxesAndTokens) {
    const std::string extent = "\nPARAMS=&p\nLAT1=40\nLON1=0\nLAT2=41\nLON2=1";
    const PlugInSettings settings("TokenMapServer=maps.test/wms\nTokenServer=http://t/\nAccessKey=K");
    // The token server's map address occurs here only in the path of another host, so no token is
    // asked for and the address ends with the box.
    EXPECT_EQ(+Open("WMS", "WEB=http://other/maps.test/wms?" + extent).width, 7421);
    EXPECT_THAT(UrlOf(0, 0, 512),
                testing::MatchesRegex(".*wms.&width=256&height=256&p&bbox=0.0+,40.930[0-9]+,"
                                      "0.0689[0-9]+,40.9999[0-9]+"));
    EXPECT_EQ(ValueOf(CalibrationOf(*plugIn, folder / "map"), "P2"),
              "0.00000000,7421.00000000,30T,0.00000000,40.00000000");

    Open("WMS", "WEB=http://maps.test/wms?" + extent);
    // The token request gets the default reply, "picture", which holds no token.
    EXPECT_EQ(UrlOf(0, 0, 512), "0 Error reading xml jeton file");
    replies["http://t/getToken?key=K"] = "<token>T</token>";
    urls.clear();
    for (int i = 0; i < 2; i++) EXPECT_THAT(UrlOf(0, 0, 512), EndsWith("&gppkey=T"));
    // One request for the token and two for pictures: the token is kept between reads.
    EXPECT_EQ(urls.size(), 3u);
}

TEST_F(WebMap, TemplatesAndQuadtreeKeys) {
    const std::string servers = "SERVIDOR_PRINCIPAL=a\nSERVIDOR_SECUNDARI=http://g/\nTIPO=";
    // The first four characters of a key's ending don't matter, only the end: each .php address
    // returns the template for one kind of map, which is joined to the secondary server.
    replies = {{"_map.php", "m?"}, {"_ortho.php", "o/"}, {"_relief.php", "r?"}, {"zoom=0", "<html>"}};
    Open("Google", servers + "0");
    EXPECT_EQ(UrlOf(4096, 1024, 512), "http://g/m?x=8&y=2&zoom=1");
    EXPECT_EQ(UrlOf(0, 0, 256), "0 Overzoom");
    Open("Google", servers + "2");
    EXPECT_EQ(UrlOf(4096, 1024, 512), "2 ");
    Open("Google", servers + "1");
    constexpr int kQuarter = 1 << 23;
    // Four by four tiles, column 3 (binary 11) and row 1 (binary 01). After the root t, the first
    // digits (1, 0) mean the upper right quarter, r, and the second (1, 1) the lower right, s.
    EXPECT_EQ(UrlOf(3 * kQuarter, kQuarter, kQuarter), "http://g/o/trs");
    // Rows run from 0 to 3, so row 4 is outside and answers -1.
    EXPECT_EQ(UrlOf(0, 4 * kQuarter, kQuarter), "-1 ");
}

TEST_F(WebMap, ElevationTiles) {
    Open("DEMp", "WEB=http://locator");
    replies["locator"] = "<!DOCTYPE html>";
    EXPECT_EQ(UrlOf(0, 0, 128, 128), "0 DEM server out of service");
    // The locator's reply is the server's address, and its line break must not get into the tile
    // addresses.
    replies = {{"locator", "http://d/\n"}, {"DEM-1-0.dem9", "HTTP 404"}, {"DEM-2-0.dem9", "<html>"}};
    EXPECT_EQ(UrlOf(57600, 0, 256, 128), "http://d/1/-132/80/DEM-0-0.dem9");
    // Tiles 1 and 2 get an error and a web page. Each read still leaves a file, of 4 bytes.
    for (const int left : {128, 256})
        EXPECT_EQ(std::filesystem::file_size(map->Read(left, 0, left + 128, 128, 128, 128).file), 4u);
    EXPECT_EQ(UrlOf(0, 0, 256, 256), "0 ");
}

}  // namespace
