/*
 * Checks how vector maps are saved, opened, painted, cut and joined. The fixture draws a small
 * town into drawn, by way of vectors, and saves it as town.mpv; the tests open that file in maps,
 * or change the drawing and save it again. Since drawn isn't one of the charts in maps, its
 * changes reach them through a file. Names shows which features came back, and colours in the
 * picture show what was painted over what.
 */
#include "WithMaps.h"
#include "drawing/text/TFontRender.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "maps/mapfiles/MapLosses.h"
#include "support/Mutations.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

// A road from west to east, a lake north of it, and a name south of it.
class VectorMaps : public WithMaps {
protected:
    static constexpr TColorIG kWater = 0xFFD0A0;

    VectorMaps() {
        FontRender.Init();
        // From the south-west corner to the north-east one, 6000 by 4000 m. That is the ground of
        // the usual map too, so the one covers the other.
        const TRectCoord sheet(Ground(0, 4000), Ground(6000, 0));
        vectors = drawn.Crea_Mapa_Vectorial("town.mpv", error, &sheet, &utm);
        const int layer = vectors->features.capas.Anyade("Town", true, 0, &TColoresIG::Black, &kWater, 1, 1);
        Add(POLIL__LINEA, layer, "Carrer de l'Església", {{0, 2000}, {3000, 2000}, {6000, 2000}});
        // The outline repeats its first vertex at the end, which closes it.
        Add(POLIL__POLIGONO, layer, "Lake",
            {{4000, 500}, {5000, 500}, {5000, 1500}, {4000, 1500}, {4000, 500}});
        Add(POLIL__PUNTO, 0, "Old mill", {{1000, 3500}});
        // This is an EXPECT because the ASSERT macros can't be used in a constructor.
        EXPECT_TRUE(drawn.GravateComo(file, error, &monitor, nullptr)) << error.c_str();
    }
    // This body runs before the base class empties maps, so the fonts are released while maps may
    // still be open.
    ~VectorMaps() override { FontRender.Delete(); }

    void Add(decltype(TPolilineaCoords::tipo) kind, int layer, const char* name,
             std::initializer_list<std::pair<int, int>> spots) {
        auto feature = std::make_unique<TPolilineaCoords>();
        feature->tipo = kind, feature->capa_id = layer, feature->nombre = name;
        for (const auto& [east, south] : spots) feature->AddVertex(Ground(east, south));
        // release gives the feature up, so features has to own it from here on.
        vectors->features.Anyade(*feature.release());
    }
    // Sorted, so the tests don't depend on the order of the features in the file.
    static std::vector<std::string> Names(TMapa& map) {
        std::vector<std::string> names;
        for (const TPolilineaCoords& feature : map.vectorMap->GetPolilineas()->lineas)
            names.emplace_back(feature.nombre.View());
        std::ranges::sort(names);
        return names;
    }

    const TStringNomFitx file = files / "town.mpv";
    TMapa drawn;
    // Points to what drawn created; the fixture doesn't delete it.
    TMapaVectorial* vectors;
};

TEST_F(VectorMaps, ADrawnMapIsSavedOpenedAndPaintedOverAnImage) {
    Open(UsualMap("scan"));
    TMapa& map = Open(file);
    EXPECT_THAT(Names(map), ElementsAre("Carrer de l'Església", "Lake", "Old mill"));
    EXPECT_TRUE(map.VectorialEditable());
    EXPECT_FALSE(map.Modificado());
    EXPECT_TRUE(map.vectorMap->GetCapas()->Busca(17000)) << "the layer of loose labels";
    TValCampo size;
    map.Retorna_Val_Campo_Global1(CAMPO_MapSizeOnGround, size, true, false);
    EXPECT_NEAR(size.texto.atof(), 6000, 30) << size.texto.c_str();

    // The spot is 10 m south of the road, so it has to be found by nearness.
    const TPolilineaCoords* found = maps.BuscaPolilinea(Ground(2000, 2010), 50, 0, 0, false);
    ASSERT_TRUE(found);
    EXPECT_STREQ(found->nombre.c_str(), "Carrer de l'Església");

    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    // The first spot is inside the lake, where the image must be covered; the second is clear of
    // the three features, so the image must show through.
    EXPECT_FALSE(Shows(Seen(Ground(4200, 700)), Sheet().At(420, 70)));
    EXPECT_TRUE(Shows(Seen(Ground(1500, 1000)), Sheet().At(150, 100)));
}

TEST_F(VectorMaps, WhatIsDrawnOnALayerIsSavedWithItsHyperMap) {
    TMapa& map = Open(file);
    TMapa& joined = *maps.Crea_Hipermapa();
    TParamsInsertaHijo atEnd;
    // The map is taken out of maps before joined gets it, so it has one parent at a time.
    ASSERT_WORKS(maps.Saca_Hijo(map) && joined.Inserta_Hijo(map, atEnd, error));
    map.vectorMap->GetPolilineas()->lineas[0].nombre = "New mill";
    // The name was set directly in the feature, so the change has to be reported for the map to
    // count as modified.
    map.vectorMap->GetPolilineas()->TeModifique();
    ASSERT_WORKS(joined.GravateComo(files / "joined.imp", error, &monitor, nullptr));
    // Saving the parent must have written the child's own file as well, as the next line reads the
    // new name from there.
    EXPECT_FALSE(map.Modificado());
    EXPECT_THAT(Names(Open(file)), testing::Contains("New mill"));
}

// The places of the other map lie a little off, as those of another source do.
TEST_F(VectorMaps, WhereMapsOverlapEachPlaceIsNamedOnceAndInFull) {
    const TStringNomFitx fast = files / "town.mpvf", park = files / "park.mpv";
    // The town goes to the fast file before features is emptied. From then on drawn holds the
    // park, whose mill is 60 m east and 240 m north of the town's.
    ASSERT_WORKS(drawn.GravateComo(fast, error, &monitor, nullptr));
    vectors->features.Vacia();
    Add(POLIL__POLIGONO, 1, "", {{500, 3000}, {2500, 3000}, {2500, 3950}, {500, 3950}, {500, 3000}});
    Add(POLIL__PUNTO, 0, "Old mill", {{1060, 3260}});
    ASSERT_WORKS(drawn.GravateComo(park, error, &monitor, nullptr));
    // A blue of 255 keeps these images from counting as ink. The far one starts at 1300 m, 300 m
    // east of the mill, so its edge can run through the name.
    const TStringNomFitx scan = UsualMap("scan", 255), farScan = UsualMap("far", 255, kWest + 1300);

    // Counts the dark pixels around the town's mill. Each map is put in front of those before it,
    // so the last in the list ends up foremost. At 0.1 pixels a metre the park's mill is 6 pixels
    // to the right and 24 higher, within the same box of 105 x 60.
    const auto ink = [&](std::initializer_list<TStringNomFitx> rearFirst) {
        maps.Vacia();
        for (const TStringNomFitx& name : rearFirst) maps.Pon_Delante(&Open(name));
        Look(utm, Ground(3000, 2000), 0.1f);
        Paint();
        const TPointIG mill = Pixel(Ground(1000, 3500));
        int dark = 0;
        for (int y = mill.y - 40; y < mill.y + 20; y++)
            for (int x = mill.x - 5; x < mill.x + 100; x++) {
                const TColorIG seen = picture.GetPixel(x, y);
                // Dark means that even the brightest channel is below 60.
                dark += std::max({seen.Red(), seen.Green(), seen.Blue()}) < 60;
            }
        return dark;
    };
    for (const TStringNomFitx& town : {file, fast}) {
        SCOPED_TRACE(town.c_str());
        const int whole = ink({town}), otherWhole = ink({park});
        EXPECT_GT(whole, 50);
        // Equal counts show that one name was drawn and not both: that of the map in front. An
        // image in front hides the name if it covers the mill itself, but leaves it whole if it
        // covers just part of the text.
        EXPECT_EQ(ink({town, park}), otherWhole);
        EXPECT_EQ(ink({park, town}), whole);
        EXPECT_EQ(ink({scan, town}), whole);
        EXPECT_EQ(ink({town, farScan}), whole) << "its name runs over the edge";
        EXPECT_EQ(ink({town, scan}), 0);
        EXPECT_EQ(ink({town, scan, park}), otherWhole);
    }
}

TEST_F(VectorMaps, APieceIsCutOutAndTheOpenMapStaysWhole) {
    TMapa& map = Open(file);
    // The box runs from 500 to 2000 m east and from 1000 to 3900 m south. It holds the mill,
    // crosses the road and misses the lake, which starts at 4000 m.
    const TPuntoCoord a = Ground(500, 3900), b = Ground(2000, 1000);
    DString options;
    options.Dsprintf("/lon1=%f /lat1=%f /lon2=%f /lat2=%f ", a.Lon(), a.Lat(), b.Lon(), b.Lat());
    ASSERT_WORKS(map.GravateComo(files / "piece.mpv", error, &monitor, options));
    EXPECT_EQ(map.nombre, file);
    EXPECT_EQ(Names(map).size(), 3);

    TMapa& piece = Open(files / "piece.mpv");
    EXPECT_THAT(Names(piece), ElementsAre("Carrer de l'Església", "Old mill"));
    TRectCoord extent;
    piece.vectorMap->Incre_Extremos(extent);
    // The road must end at the box's east side instead of running on to 6000 m. The 1e-4 degrees
    // are about 8 m here.
    EXPECT_NEAR(extent.ExtremoNE().Lon(), b.Lon(), 1e-4);
}

TEST_F(VectorMaps, AMapFileNamesItsVectors) {
    ASSERT_WORKS(Open(file).GravateComo(files / "town.imp", error, &monitor, nullptr));
    EXPECT_THAT(files.Lee("town.imp"), HasSubstr("VectorMap=town.mpv\r\n"));
    TMapa& map = Open(files / "town.imp");
    EXPECT_EQ(Names(map).size(), 3);
    EXPECT_FALSE(map.Modificado());

    // It has keys for these.
    TValCampo scale;
    scale.valor = 25;
    EXPECT_TRUE(map.Modifica_Campo_Global2(CAMPO_MapShowUpToScale, scale, error));
    EXPECT_TRUE(map.Modificado());
    ASSERT_WORKS(map.GravateComo(map.nombre, error, &monitor, nullptr));
    EXPECT_THAT(files.Lee("town.imp"), HasSubstr("MaxZoomLevel=25.000\r\n"));
    TMapa& again = Open(files / "town.imp");
    // LostInMapFile answers with what a file of that name wouldn't keep, or with an empty text if
    // it keeps everything.
    EXPECT_STREQ(LostInMapFile(again, again.nombre), "");
    EXPECT_STREQ(LostInMapFile(again, files / "copy.mpv"), "limits of scale");

    // The vectors' own file hasn't, so it is saved with one that has.
    TMapa& vectors = Open(file);
    // This local vectors hides the fixture's member: it is a map just opened from town.mpv, not
    // the drawing.
    EXPECT_TRUE(vectors.Modifica_Campo_Global2(CAMPO_MapShowUpToScale, scale, error));
    EXPECT_TRUE(vectors.Modificado());
    EXPECT_STREQ(LostInMapFile(vectors, vectors.nombre), "limits of scale");
    EXPECT_EQ(vectors.Get_Nom_Guardar_Como(), files / "town.imp");

    // It frames what was drawn beyond the old frame.
    auto hut = std::make_unique<TPolilineaCoords>();
    hut->tipo = POLIL__PUNTO;
    hut->AddVertex(Ground(9000, 2000));
    vectors.GetMapaVectorialEd()->features.Anyade(*hut.release());
    vectors.vectorMap->TeModifique();
    ASSERT_WORKS(vectors.GravateComo(files / "town.imp", error, &monitor, nullptr));
    vector2D pixel;
    EXPECT_TRUE(vectors.Coord_a_bitmap(Ground(9000, 2000), pixel));
    // In the old frame of 6000 m the hut, at 9000 m, would lie at about one and a half times the
    // width.
    EXPECT_LE(pixel.x, vectors.imageWidth + 1);
}

TEST_F(VectorMaps, ALineFromContinentToContinentOpensAgain) {
    auto flight = std::make_unique<TPolilineaCoords>();
    flight->tipo = POLIL__LINEA;
    // UTM zone 31 has its central meridian at 3 degrees east. These vertices lie from 109 degrees
    // west of it to 45 degrees east, far outside the zone.
    for (const auto& [lon, lat] : {std::pair(-106, -8), {-26, -15}, {38, 19}, {48, -33}})
        flight->AddVertex(TPuntoCoord(TPuntoGrados(lon, lat)));
    // Without this, the town's three features would be counted below along with the flight.
    vectors->features.lineas.Vacia();
    vectors->features.Anyade(*flight.release());
    ASSERT_WORKS(drawn.GravateComo(file, error, &monitor, nullptr));
    EXPECT_EQ(Names(Open(file)).size(), 1);
}

TEST_F(VectorMaps, ATextWithoutLayersLeavesThoseOfTheMap) {
    TMapa& map = Open(file);
    error = "";
    // The layers must not be emptied before the text has proved to hold some, so layer 1 has to be
    // there after the failure.
    EXPECT_FALSE(map.vectorMap->Lee_VLAY(files.Set("letter.vlay", "Dear Lucy,\nLove\n"), error));
    EXPECT_TRUE(map.vectorMap->GetCapas()->Busca(1));
}

TEST_F(VectorMaps, ADamagedFileIsAnError) {
    const std::string whole = files.Lee("town.mpv");
    // The file lacks its last 40 bytes, and the error has to name it.
    EXPECT_FALSE(TMapaVectorial(nullptr).Lee(files.Set("cut.mpv", whole.substr(0, whole.size() - 40)), error,
                                             nullptr));
    EXPECT_THAT(error.c_str(), HasSubstr("cut.mpv"));
    ForEachMutatedFile("a.mpv", whole, 300,
                       [&](const TStringNomFitx& name) { TMapa().LeeTot(name, &monitor); });
}

}  // namespace
