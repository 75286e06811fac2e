/*
 * Checks maps made of many image files, whose names come from a pattern with a column and a row
 * number. The fixture writes three of the six tiles, Describe writes the map file that names them,
 * and ExpectTiles paints the map and looks at one spot in each of those three and in one that is
 * missing. The gradient within a tile and its own blue together tell which tile was drawn and
 * where.
 */
#include "WithMaps.h"
#include "maps/tilesets/TManagerTileList.h"
#include "maps/tilesets/TRasterFileTilesMultLayer.h"

namespace {

// Three by two files of 256 pixels, numbered from (10, 5); each has a blue of its own.
class TiledSet : public WithMaps {
protected:
    // Columns 10 to 12 and rows 5 and 6 cover the 600 x 400 pixels. The second name is in
    // capitals, and 10_06, 11_06 and 12_05 are left out.
    TiledSet() {
        std::filesystem::create_directories(files.Ruta() + "/Tiles");
        Tile("t10_05.png", 50), Tile("T11_05.PNG", 100), Tile("t12_06.png", 150);
    }
    void Tile(const std::string& name, int blue) { Sheet{256, 256, blue}.Save(files / ("Tiles/" + name)); }

    // The same set.imp is written at each call, so a later call replaces the description of an
    // earlier one.
    TStringNomFitx Describe(const std::string& pattern, int side = 256, int cell = 256) {
        const auto square = [](const std::string& name, int pixels) {
            const std::string size = std::to_string(pixels);
            return "<" + name + "x>" + size + "</" + name + "x><" + name + "y>" + size + "</" + name + "y>";
        };
        return files.Set(
            "set.imp",
            MapText("",
                    "<BitmapData>\r\n<rtile><set><pixelstotx>600</pixelstotx><pixelstoty>400</pixelstoty>"
                    "<level><nlevel>0</nlevel>" +
                        square("filetile", side) + square("tile", cell) +
                        "<tx0>10</tx0><ty0>5</ty0><dtx>1</dtx>"
                        "<dty>1</dty><filename>" +
                        pattern + "</filename></level></set></rtile>\r\n</BitmapData>\r\n"));
    }
    void ExpectTiles(TColorIG missing) {
        Look(utm, Ground(3000, 2000), 0.1f);
        Paint();
        // At 10 m a pixel, 3560 m east is pixel 356, which is 100 within the second column. In the
        // same way (5620, 3060) is pixel (562, 306), or (50, 50) within 12_06. The last spot is in
        // 10_06.
        EXPECT_TRUE(Shows(Seen(Ground(1000, 500)), TColorIG(100, 50, 50)));
        EXPECT_TRUE(Shows(Seen(Ground(3560, 500)), TColorIG(100, 50, 100)));
        EXPECT_TRUE(Shows(Seen(Ground(5620, 3060)), TColorIG(50, 50, 150)));
        EXPECT_TRUE(Shows(Seen(Ground(1000, 3060)), missing));
    }
};

TEST_F(TiledSet, TilesShowInAnyLetterCaseAndNewOnesAfterAReload) {
    // The pattern has a backslash and a folder in small letters, while the disk has Tiles and
    // T11_05.PNG.
    TMapa& map = Open(Describe("tiles\\t%d_%02d.png"));
    ExpectTiles(kPaper);
    VectorP<TElementoGPS> listed(4, 4, false);
    map.GetManagerTiles()->ObtenHijos_Adv(listed, nullptr);
    EXPECT_EQ(listed.Numero(), 3);
    // Pixel row 300 is in the second row of tiles, 256 to 511, hence the 06.
    EXPECT_STREQ(map.tileManager->GetHint_Pixel({10, 300}).c_str(), "Not installed: t10_06.png");

    Tile("t10_06.png", 200);
    maps.ReloadMapTiles();
    ExpectTiles(TColorIG(100, 50, 200));
}

TEST_F(TiledSet, ItStillShowsWhenSavedElsewhereOrAsRmap) {
    // There is no Tiles folder below this one, so a saved map file can't just repeat the relative
    // pattern.
    std::filesystem::create_directories(files.Ruta() + "/other");
    for (const char* name : {"other/set.imp", "other/set.rmap"}) {
        ASSERT_WORKS(
            Open(Describe("Tiles/t%d_%02d.png")).GravateComo(files / name, error, &monitor, nullptr));
        maps.Vacia();
        Open(files / name);
        ExpectTiles(kPaper);
        // Leaves no map open when the next pass writes set.imp again.
        maps.Vacia();
    }
}

TEST_F(TiledSet, AFileThatIsSmallerEndsWithoutAnError) {
    // The map file claims 1024 pixels a side, but the picture ends at x = 100, inside the second
    // cell of 64. Pixel (50, 50) exists; (416, 32) lies beyond it, in the seventh cell.
    const Sheet narrow{100, 400, 50};
    narrow.Save(files / "Tiles/s10_05.png");
    TMapa& map = Open(Describe("Tiles/s%d_%02d.png", 1024, 64));
    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    EXPECT_TRUE(Shows(Seen(Ground(500, 500)), narrow.At(50, 50)));
    EXPECT_TRUE(Shows(Seen(Ground(4160, 320)), kPaper));  // the middle of a cell
    EXPECT_EQ(map.lastMessage.View().find_first_not_of(' '), std::string_view::npos)
        << map.lastMessage.c_str();
}

TEST_F(TiledSet, APatternHoldsTwoNumbersAndNothingElse) {
    // To printf, %s and %n take pointers and 999999 is a width; the other two have one number or
    // three. The refusal must quote the pattern.
    for (const char* pattern : {"t%s_%d.png", "t%n%n.png", "t%d.png", "t%d_%d_%d.png", "t%999999d_%d.png"})
        EXPECT_THAT(Refusal(Describe(pattern)), HasSubstr(pattern));
}

}  // namespace
