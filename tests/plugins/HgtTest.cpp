/*
 * The HGT_DEM plug-in is called through its entry points: Lee_DEM on tiles written here, and
 * Download_Map against two local servers. The index server answers with the address of the tile
 * server, from which the plug-in then fetches a zip and unpacks it.
 */
#include "PlugInTest.h"
#include "files/archives/Zip.h"
#include "support/TestServer.h"

namespace {

class Hgt : public testing::Test {
protected:
    bool Read(const char* path, bool load) {
        // The plug-in gets its buffer from this callback and the fixture takes it over, so it must
        // be new char[] to suit the delete[] of unique_ptr<char[]>.
        TDemPlugIn dem{&header, &projection, nullptr, [](int bytes) { return new char[bytes]; }};
        const bool read = ENTRY(plugIn, Lee_DEM)(path, &dem, &err, nullptr, load);
        data.reset(dem.data);
        return read;
    }

    PlugIn plugIn{"HGT_DEM"};
    TestFolder folder;
    TextChannel header, projection, err;
    std::unique_ptr<char[]> data;
};

TEST_F(Hgt, TheFirstSampleLiesOnTheCorner) {
    // 2 + 2884800 bytes are 1201 x 1201 samples of two bytes. The name gives the south-west
    // corner, so the first sample, in the north-west, lies one degree higher, at latitude -4.
    const auto tile = folder.Set("S05W003.hgt", "\x01\x02" + std::string(2884800, '\0'));
    ASSERT_TRUE(Read(tile, true));
    EXPECT_THAT(header.text,
                HasSubstr("ULXMAP        -3.00000000000000000000\r\nULYMAP        -4.00000000000000000000\r\n"
                          "XDIM          0.0008333333333333\r\n"));
    // The samples keep the byte order of the file; swapped, this byte would be 1.
    EXPECT_EQ(data[1], 2);
    ASSERT_TRUE(Read(tile, false));
    EXPECT_FALSE(data);

    // Each name fails at another check: the digits of the longitude, the length of five bytes, the
    // extension.
    for (const auto& [name, error] :
         {std::pair("N45E6.hgt", "Wrong HGT file name"), std::pair("N45E006.hgt", "Size error"),
          std::pair("N45E006.bil", "This plugin only reads")}) {
        EXPECT_FALSE(Read(folder.Set(name, "short"), true));
        EXPECT_THAT(err.text, StartsWith(error));
    }
}

TEST_F(Hgt, DownloadsTheTileOfAPoint) {
    ASSERT_TRUE(Enzipa(folder / "served.zip", folder.Set("content", "heights"), "N30W090.hgt"));
    const HttpServer tiles([&](const HttpRequest&) { return HttpReply{folder.Lee("served.zip")}; });
    const HttpServer index([&](const HttpRequest& request) {
        return HttpReply{(request.target.starts_with("/dir_hgt30") ? "VOID\r\n" : "Closed today\r\n") +
                         tiles.Url()};
    });
    // Rounding down gives tile N30W090: -89.5 becomes -90, and a point on the edge at 30 belongs
    // to the tile north of it.
    TGeoRectPlugInData point{.longitude = -89.5, .latitude = 30};
    TextChannel result, options;
    const auto download = [&](const char* kind) {
        return ENTRY(plugIn, Download_Map)(kind, &point, folder.Ruta().c_str(), &result, &err, nullptr,
                                           &options);
    };
    EXPECT_FALSE(download("dem30"));  // no server is set

    // The settings must outlive both downloads below.
    const PlugInSettings settings("Server=" + index.Url());
    ASSERT_TRUE(download("dem30")) << err.text;
    EXPECT_EQ(tiles.Requests().at(0).target, "/Region_05/N30W090.hgt.zip");
    EXPECT_EQ(result.text, folder.Ruta() + "/N30W090.hgt");
    EXPECT_EQ(folder.Lee("N30W090.hgt"), "heights");
    EXPECT_FALSE(folder.Has("N30W090.hgt.zip"));
    EXPECT_FALSE(download(nullptr));
    EXPECT_EQ(err.text, "Closed today");
}

}  // namespace
