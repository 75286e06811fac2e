// Maps of every kind, in every format that the dialog for saving them lists.
#include "WithPlugIns.h"
#include "document/Losses.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/ElementFactory.h"
#include "formats/FileReading.h"
#include "maps/element/TMapa.h"
#include "support/TestServer.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

class SavedMaps : public WithPlugIns {
protected:
    // The edges come out as west, south, east, north. The check is an EXPECT because an ASSERT
    // returns without a value, which a function with a result cannot do.
    static std::array<double, 4> ExtentOf(TMapa& map) {
        TRectCoord extent;
        std::array<double, 4> edges{};
        EXPECT_TRUE(map.Incre_Extremos(extent));
        extent.Exporta_LatLon84(edges[0], edges[1], edges[2], edges[3]);
        return edges;
    }
    // Crea__TDib runs only after Lee has succeeded, and the message shows the error of whichever
    // failed. A failed ASSERT leaves this helper, not the test that called it.
    void Open(TMapa& map, const TStringNomFitx& file) {
        ASSERT_TRUE(map.Lee(file, error, nullptr) && map.Crea__TDib(error, false, nullptr, nullptr))
            << file << ": " << error;
    }
};

// A fast map's extent has a margin on all sides.
void ExpectSamePlace(const std::array<double, 4>& found, const std::array<double, 4>& wanted) {
    constexpr double kMetre = 1 / 111000.0;
    // Index 0 pairs west with east, and 1 pairs south with north. An even margin leaves the centre
    // alone and adds to the size: 10 m on each side widens the extent by 20 m, inside the limit of
    // 30.
    for (const int i : {0, 1}) {
        EXPECT_NEAR((found[i] + found[i + 2]) / 2, (wanted[i] + wanted[i + 2]) / 2, 5 * kMetre);
        EXPECT_NEAR(found[i + 2] - found[i], wanted[i + 2] - wanted[i], 30 * kMetre);
    }
}

// Checks for each source that the dialog lists exactly the expected formats, in order, then opens
// the source anew for each one, saves it, opens the result and compares the extents.
TEST_F(SavedMaps, LieWhereTheyWereInEachFormatOfTheirDialog) {
    Write("plots.json",
          R"({"type":"FeatureCollection","features":[{"type":"Feature","properties":{"name":"A"},"geometry":)"
          R"({"type":"Polygon","coordinates":[[[2,41.01],[2,41.03],[2.02,41.03],[2.02,41.01],[2,41.01]],)"
          R"([[2.005,41.015],[2.01,41.015],[2.01,41.02],[2.005,41.015]]]}}]})");
    // These two grids have datums of their own, so a shift lost in saving would show in the
    // extent.
    Run("ogr2ogr -t_srs EPSG:23031 ed50.shp plots.json && ogr2ogr -t_srs EPSG:27700 osgb.shp plots.json");
    Write("streets.osm",
          R"(<osm version="0.6"><node id="1" lat="41" lon="2"/><node id="2" lat="41.02" lon="2.03"/>)"
          R"(<way id="3"><nd ref="1"/><nd ref="2"/><tag k="highway" v="residential"/></way></osm>)");
    MakeGeoTiff("sheet.tif", "2 41.03 2.03 41.01");
    Run("gdalwarp -q -t_srs EPSG:2154 sheet.tif cone.tif");
    {
        // The block ends before the cases begin, so both maps are destroyed by the time their
        // files are opened again.
        TMapa map;
        Open(map, In("streets.osm"));
        for (const char* made : {"own.mpv", "fast.vmap"})
            ASSERT_TRUE(map.GravateComo(In(made), error, nullptr, nullptr)) << error;
        TMapa sheet;
        Open(sheet, In("sheet.tif"));
        ASSERT_TRUE(sheet.GravateComo(In("pack.rmap"), error, nullptr, nullptr)) << error;
    }
    const struct {
        const char* file;
        std::vector<std::string> formats;
    } cases[] = {{"ed50.shp", {"MPV", "MPVF", "SHP", "IMP"}},
                 {"osgb.shp", {"MPV", "MPVF", "SHP", "IMP"}},
                 {"streets.osm", {"MPV", "MPVF", "SHP", "IMP"}},
                 {"own.mpv", {"MPV", "MPVF", "SHP", "IMP"}},
                 {"fast.vmap", {"*.imp"}},
                 {"sheet.tif", {"IMP", "RMAP", "TIF", "PNG", "JPG", "BMP", "MAP"}},
                 {"pack.rmap", {"IMP", "RMAP", "TIF", "PNG", "JPG", "BMP"}},
                 {"cone.tif", {"IMP", "RMAP", "TIF", "PNG", "JPG", "BMP"}}};
    for (const auto& [file, formats] : cases) {
        TMapa original;
        Open(original, In(file));
        const std::array<double, 4> place = ExtentOf(original);
        DialogFormats listed;
        ASSERT_TRUE(Obten_Strings_Tipo(DialogForSaving(original), true, file, listed));
        std::vector<std::string> extensions;
        for (const TDatosSubtipo& format : listed.lista) {
            extensions.push_back(format.extensiones[0].c_str());
            for (char& letter : extensions.back()) letter = char(std::toupper(letter));
        }
        // With no list, the format is taken from the filter, after its first bar: in "x|*.imp" the
        // bar has index 1, so the text starts at 2. Such an entry keeps its case and its "*.",
        // which is why fast.vmap expects "*.imp".
        if (extensions.empty())
            extensions.push_back(DString(listed.filtro).c_str() + DString(listed.filtro).strchr('|') + 1);
        EXPECT_EQ(extensions, formats) << file;
        for (std::string extension : extensions) {
            if (extension.starts_with("*.")) extension.erase(0, 2);
            SCOPED_TRACE(std::string(file) + " as " + extension);
            // Just the first four characters of the source go into the name: sheet.tif as TIF
            // becomes saved-shee.TIF, and own.mpv as MPV becomes saved-own..MPV.
            const TStringNomFitx target = In("saved-" + std::string(file, 4) + "." + extension);
            TMapa map, again;
            Open(map, In(file));
            ASSERT_TRUE(map.GravateComo(target, error, nullptr, nullptr)) << error;
            TStringNomFitx opened = target;
            // A picture is opened through the .imp of the same name, which has to be there after
            // saving.
            if (target.es_extension("png") || target.es_extension("jpg") || target.es_extension("bmp"))
                opened.Cambia_Ext("imp");
            Open(again, opened);
            ExpectSamePlace(ExtentOf(again), place);
            // The one that it came from is where it was, too.
            TMapa former;
            Open(former, In(file));
            ExpectSamePlace(ExtentOf(former), place);
            // Clears the results so that the next format cannot find those of this one. Run
            // expects exit status 0, and -f gives it even where a name does not exist.
            Run("rm -f saved-* " + std::string(file, 4) + ".imp");
        }
    }
}

// Follows which file the map belongs to: saving as RMAP and as TIF moves it to the new file,
// saving as PNG does not.
TEST_F(SavedMaps, WhatIsSetAfterSavingAsGeoTiffIsThatFiles) {
    constexpr int kWhite = 0xFFFFFF;
    MakeGeoTiff("sheet.tif", "2 41.03 2.03 41.01");
    TMapa map, again;
    Open(map, In("sheet.tif"));
    ASSERT_TRUE(map.GravateComo(In("former.rmap"), error, nullptr, nullptr)) << error;
    ASSERT_TRUE(map.GravateComo(In("copy.png"), error, nullptr, nullptr)) << error;
    EXPECT_STREQ(map.imageFile, In("former.rmap")) << "a picture is a copy";
    ASSERT_TRUE(map.GravateComo(In("scan.tif"), error, nullptr, nullptr)) << error;
    Run("rm former.rmap");
    map.transparentColour = kWhite;
    ASSERT_TRUE(map.GravateComo(map.nombre, error, nullptr, nullptr)) << error;
    Open(again, In("scan.tif"));
    EXPECT_EQ(again.transparentColour, kWhite);
}

TEST_F(SavedMaps, OnlyImagesAreOfferedToBecomeRmap) {
    DialogFormats listed;
    ASSERT_TRUE(Obten_Strings_Tipo(TA_MapasConvertir, false, "", listed));
    for (const auto& [file, offered] :
         {std::pair{"a.tif", true}, {"a.cal", true}, {"a.osm", false}, {"a.mp", false}})
        EXPECT_EQ(listed.lista.Busca_Por_Extension(file) >= 0, offered) << file;
}

TEST_F(SavedMaps, WhatIsSeeThroughStaysSoAsPng) {
    Run("convert -size 40x30 'xc:rgba(200,100,20,0.6)' PNG32:scan.png");
    Write("scan.pgw", "0.001\n0\n0\n-0.001\n2\n41\n");
    TMapa map;
    Open(map, In("scan.png"));
    ASSERT_TRUE(map.GravateComo(In("copy.png"), error, nullptr, nullptr)) << error;
    // The fourth value is the opacity, 0.6 * 255 = 153; a picture saved without it would print
    // three lines.
    EXPECT_EQ(Run("gdallocationinfo -valonly copy.png 5 5"), "200\n100\n20\n153\n");
}

// There the southern edge of the extent in degrees is a curve, whose ends lie some 16 km north of its middle.
TEST_F(SavedMaps, TheFrameGoesRoundAllDataOfAWideTransverseMercatorMap) {
    Write("wide.json",
          R"({"type":"FeatureCollection","features":[{"type":"Feature","properties":{"name":"A"},"geometry":)"
          R"({"type":"Polygon","coordinates":[[[-8,60],[-1,60],[-2,55],[-8,60]]]}}]})");
    Run("ogr2ogr -t_srs EPSG:27700 wide.shp wide.json");
    // A hundredth of a degree, about 1.1 km, inside the southern tip of the triangle, and so in
    // the part that a frame drawn through the ends of the curve would cut off.
    const TPuntoCoord south(TPuntoGrados(-2, 55.01));
    // The order counts: the first round writes the wide.mpvf that the second one opens, and the
    // second stops at EsFast before saving.
    for (const char* file : {"wide.shp", "wide.mpvf"}) {
        TMapa map;
        Open(map, In(file));
        vector2D pixel;
        ASSERT_TRUE(map.Coord_a_bitmap(south, pixel));
        EXPECT_LT(pixel.y, map.points[0].pixel.y) << file;
        if (map.vectorMap->EsFast()) continue;
        ASSERT_TRUE(map.GravateComo(In("wide.mpvf"), error, nullptr, nullptr)) << error;
    }
}

constexpr char kOneRoad[] =
    "[IMG ID]\nID=1\n[END-IMG ID]\n[POLYLINE]\nType=0x6\nData0=(41,2),(41.01,2.01)\n[END]\n";

TEST_F(SavedMaps, OneOfASingleFileOpensByItsAddress) {
    const HttpServer server([](const HttpRequest&) { return HttpReply{kOneRoad}; });
    const std::string address = server.Url("/a.mp?key=1");
    VectorP<TElementoGPS> read;
    ElementFactory = TDatos_VarnoGPS::CreaElementoGPS;
    const bool opened = ReadFile(OBJ_Map, address.c_str(), nullptr, read, error, nullptr);
    // Reset before the ASSERT, which may leave the test; otherwise the factory would stay set for
    // the tests that follow.
    ElementFactory = nullptr;
    ASSERT_TRUE(opened) << error;
    EXPECT_STREQ(read[0].nombre, address.c_str());
    TMapa& map = static_cast<TMapa&>(read[0]);
    ASSERT_TRUE(map.Crea__TDib(error, false, nullptr, nullptr)) << error;
    EXPECT_NEAR(ExtentOf(map)[0], 2, 1e-4);
}

TEST_F(SavedMaps, WhatIsDrawnOnAMapThatIsOnlyReadAsksForAName) {
    Write("a.mp", kOneRoad);
    TMapa map;
    Open(map, In("a.mp"));
    EXPECT_TRUE(map.bits.nuevo);
    EXPECT_TRUE(map.Get_Nom_Guardar_Como().es_extension("MPV"));
}

TEST_F(SavedMaps, TheColoursOfAShapefileGoIntoAMapFileThatIsReadWithIt) {
    Write("plots.json",
          R"({"type":"FeatureCollection","features":[{"type":"Feature","properties":{"name":"A"},"geometry":)"
          R"({"type":"Polygon","coordinates":[[[2,41],[2,42],[3,42],[2,41]]]}}]})");
    Run("ogr2ogr plots.shp plots.json");
    const TColorIG red(200, 0, 0);
    {
        TMapa map;
        Open(map, In("plots.shp"));
        // Nothing is lost as long as nothing has changed; the colour set below is what the
        // shapefile itself cannot take.
        EXPECT_STREQ(LossesOf(map, map.nombre, nullptr), "");
        TCapaPolilineas& layer = map.vectorMap->GetCapas()->lista[0];
        layer.attr_dia.color_relleno = red;
        // The colour is written straight into the field, so the layer has to be told of the
        // change.
        layer.TeModifique();
        EXPECT_STREQ(LossesOf(map, map.nombre, nullptr), "scales, colours and texts of the map");
        ASSERT_TRUE(map.GravateComo(map.Get_Nom_Guardar_Como(), error, nullptr, nullptr)) << error;
        EXPECT_FALSE(map.Modificado());
    }
    TMapa again;
    // Opens the shapefile, not the file just saved, since the colour has to come along by itself.
    Open(again, In("plots.shp"));
    EXPECT_EQ(again.vectorMap->GetCapas()->lista[0].attr_dia.color_relleno, red);
}

}  // namespace
