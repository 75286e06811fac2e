// Images of the view and of the maps, and the pages of a print.
#include "WithSheet.h"
#include "elements/fields/Fields.h"
#include "elements/lifetime/ElementLinks.h"
#include "geo/positions/Distances.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapfiles/ImageMapFile.h"
#include "support/Output.h"
#include "view/export/PageLayout.h"
#include "view/export/ViewImages.h"

namespace {

// Sizes come from the first picture, so the second has to be at least as large. A height can be
// negative, for rows stored from the top down, hence the abs. Zero means equal colours over the
// whole of the first picture.
int OtherPixels(const TDibIG& a, const TDibIG& b) {
    int others = 0;
    for (int y = 0; y < std::abs(a.Height()); y++)
        for (int x = 0; x < a.Width(); x++) others += a.GetPixel(x, y).color != b.GetPixel(x, y).color;
    return others;
}

// Each test starts with the saved sheet open as a map, so `map` is set before a test body runs and
// its projection can turn metres into places.
class Export : public WithSheet {
protected:
    void SetUp() override {
        WithSheet::SetUp();
        map = &Show<TMapa>(SavedSheet());
    }
    // As another program reads it; `how` is "-geoloc" for metres, "-wgs84" for degrees.
    TColorIG ByGdal(const std::string& file, double x, double y, const std::string& how = "") {
        // With -valonly the tool prints one number per band, here read as red, green and blue.
        // When it prints nothing, as for a point outside the image, the colour stays black.
        std::istringstream values(Output("gdallocationinfo -valonly " + how + " " + (docs / file).string() +
                                         " " + std::to_string(x) + " " + std::to_string(y)));
        int red = 0, green = 0, blue = 0;
        values >> red >> green >> blue;
        return TColorIG(red, green, blue);
    }
    // Metres are read in the sheet's own projection and not in the view's, so the same numbers
    // mean the same place after a test gives the view another projection. A failed conversion
    // marks the test as failed but lets it go on.
    TPuntoCoord Place(double east, double north) {
        TPuntoCoord place;
        EXPECT_TRUE(map->Proyeccion_a_Coords({east, north, 0}, place));
        return place;
    }

    TMapa* map = nullptr;
};

TEST_F(Export, TheImageOfTheViewIsWhatTheViewShows) {
    view->idc.SetRumboVista(0.5f);
    view->idc.Posiciona_Centro_y_Escala(Place(417000, 4542000), 0.2f);
    Run(CMD_ExportViewAsImage, File("view.png"));
    // The point is 800 m west and 500 m south of the centre, so an export that forgot the rotation
    // would put something else there.
    const TPointIG p = Pixel(Place(416200, 4541500));
    EXPECT_TRUE(Shows(ByGdal("view.png", p.x, p.y), ColourAt(416200, 4541500)));
    EXPECT_THAT(Output("gdalinfo " + (docs / "view.png").string()), testing::HasSubstr("Size is 1000, 600"));

    // An extension that names no image format has to end in one message and no file.
    Run(CMD_ExportViewAsImage, File("view.xyz"));
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_FALSE(std::filesystem::exists(docs / "view.xyz"));
}

TEST_F(Export, MissingTilesCountWhereTheyWouldShow) {
    Show<TMapa>(BUILD_DATA "/maps/OpenStreetMap.vosm");  // out of the tests' reach
    // The view is 1000 pixels wide. At 0.2 pixels per metre that is 5000 m, which the sheet
    // covers, so missing tiles beneath it don't count until it is hidden. At 0.1 it is 10000 m,
    // wider than the sheet, and the gaps show beside it.
    for (const auto& [scale, shown, missing] :
         {std::tuple(0.2f, true, false), {0.2f, false, true}, {0.1f, true, true}}) {
        view->idc.Posiciona_Centro_y_Escala(Place(417000, 4542000), scale);
        map->bits.visible = shown;
        SheetPainter painter(*view, SheetContent::WholeView, 1, "");
        TDibIGrasterizable picture;
        ASSERT_TRUE(painter.Paint(Sheet::OfView(view->idc), picture, error));
        EXPECT_EQ(painter.tilesMissing, missing) << scale << shown;
    }
}

TEST_F(Export, APictureForOthersIsTheSameAtNight) {
    SavedTrack("a.trk");
    TVolGPS& track = Show<TVolGPS>(File("a.trk"));
    Config->Campos.Colorear = CAMPO_GpsAltitude;  // with its legend
    TDibIGformat pictures[2];
    // Both rounds write the same file, so each picture is read back before the next round replaces
    // it. The bool serves as the index: 0 is day, 1 is night.
    for (const bool night : {false, true}) {
        Config->Windows.Vision_Nocturna = night;
        Paint();
        ASSERT_TRUE(CreateView2D(*view, track, File("track.png"), 500, 400, error)) << error;
        ASSERT_TRUE(pictures[night].Lee(File("track.png"), error));
    }
    EXPECT_EQ(OtherPixels(pictures[0], pictures[1]), 0);
}

TEST_F(Export, FramesOfIndexedMapsAreForTheScreen) {
    // The index needs an entry for this map, or there would be no frame to draw and both pictures
    // would match for the wrong reason.
    document->Mapas().mapIndex->Anyade_Chart_Lista_Marcos(map->nombre, false);
    // At 0.05 pixels per metre the view spans 20 km by 12 km, so the edges of the sheet, where a
    // frame would run, lie inside the picture.
    view->idc.Posiciona_Centro_y_Escala(Place(417000, 4542000), 0.05f);
    TDibIGformat pictures[2];
    for (const bool frames : {false, true}) {
        Config->Mapa.Pintar_RecuadrosMapas = frames;
        Run(CMD_ExportViewAsImage, File("view.png"));
        ASSERT_TRUE(pictures[frames].Lee(File("view.png"), error));
    }
    EXPECT_EQ(OtherPixels(pictures[0], pictures[1]), 0);
}

TEST_F(Export, JoinedMapsLieWhereTheyBelong) {
    Config->Windows.Vision_Nocturna = 1;  // which is for the screen
    // The first has three bands.
    for (const auto& [name, metres] : {std::pair("all.tif", "1.25"), {"all.png", "0"}, {"all.jpg", "20"}}) {
        SCOPED_TRACE(name);
        // The third field is the size of a pixel in metres, and 0 keeps the map's own resolution.
        // The second field is left empty.
        Run(CMD_JoinMaps, DString(File(name)) << ",," << metres);
        // Two places near opposite corners and one near the middle, so that a shift, a flip or a
        // wrong pixel size shows in at least one of them.
        for (const auto& [east, north] : {std::pair(414100, 4545900), {417000, 4543120}, {419900, 4538100}}) {
            const TPuntoCoord place = Place(east, north);
            EXPECT_TRUE(Shows(ByGdal(name, place.Lon(), place.Lat(), "-wgs84"), ColourAt(east, north)));
        }
    }
    EXPECT_THAT(Output("gdalinfo " + (docs / "all.png").string()), testing::HasSubstr("Size is 600, 800"));
    EXPECT_THAT(messages, testing::IsEmpty());

    // A copy, because the view's projection is replaced below and has to be put back for the joins
    // that follow.
    const TProyeccion before = *view->idc.Proyeccion();
    TProyeccion polyconic;  // which has no form for them
    ASSERT_TRUE(polyconic.Set_Proyeccion("Polyconic"));
    view->idc.Set_Proyeccion(polyconic);
    Run(CMD_JoinMaps, DString(File("here.png")) << ",,20");
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("Other programs won't find its place")));
    messages.clear();
    view->idc.Set_Proyeccion(before);

    // At the map's own resolution its pixels stay where they are.
    TDibIGformat original, copy;
    // all.png was joined with 0 metres, so it can be compared with the sheet pixel by pixel.
    ASSERT_TRUE(original.Lee(File("sheet.png"), error) && copy.Lee(File("all.png"), error));
    EXPECT_EQ(OtherPixels(original, copy), 0);

    Run(CMD_JoinMaps, File("all.rmap"));
    // all.imp belongs to all.tif, which was joined first. The name was then taken, so the map file
    // of all.png has the longer name all.png.imp.
    for (const char* name : {"all.rmap", "all.imp", "all.png.imp"}) {
        TMapa joined;
        ASSERT_TRUE(joined.LeeTot(File(name), nullptr)) << name;
        EXPECT_TRUE(Shows(joined.GetColor(Place(415000, 4540000), nullptr), ColourAt(415000, 4540000)))
            << name;
    }

    VectorS<TStringNomFitx> together;  // the first two are one map
    for (const char* name : {"all.imp", "all.tif", "all.png"}) together.Anyade(File(name));
    // Three files are opened, but all.imp and all.tif count once, so the number of maps grows by
    // two.
    const int open = document->Mapas().Numero();
    view->Abre_Archivos(together);
    EXPECT_EQ(document->Mapas().Numero(), open + 2);
}

TEST_F(Export, JoinedMapsAreRightToHalfAPixelAndMeetWithoutAGap) {
    constexpr int kSide = 200, kSquare = 9, kGround = 0x60;
    // The second map begins exactly where the first ends. White, 255, is what a pixel has where no
    // map was painted, so it must differ from the grey ground and the black square.
    constexpr double kMetres = kSide * kPixel, kPaper = 255, kSeam = kWest + kMetres;
    // The sheet would otherwise be joined too and hide both the squares and any gap.
    map->bits.visible = false;
    for (const double west : {kWest, kSeam}) {  // with a dark square in the middle
        TDibIGformat image;
        ASSERT_TRUE(image.Crea(kSide, -kSide, 24, 321));
        for (int y = 0; y < kSide; y++)
            for (int x = 0; x < kSide; x++) {
                // The middle pixel is 100, and twice the distance must be under 9, so pixels 96 to
                // 104 are dark: nine of them, centred on 100.5. That is why the middle is later
                // taken at kSide / 2 + 0.5.
                const bool dark = 2 * std::max(std::abs(x - kSide / 2), std::abs(y - kSide / 2)) < kSquare;
                std::fill_n(image.mem->Row(y) + 3 * x, 3, uint8_t(dark ? 0 : kGround));
            }
        const std::string name = "square" + std::to_string(int(west));
        ASSERT_TRUE(image.Guarda(File(name + ".png"), error));
        // The stream is a temporary, closed at the end of the statement, so the file is complete
        // when the map is opened. The second calibration point is the outer corner at 200,200, not
        // the centre of the last pixel, and the literal 200s have to follow kSide.
        std::ofstream(docs / (name + ".imp"))
            << "VarnoGPS MAP File\n<Header>\nVersion=2\nProjection=0,UTM,31,\nCoordinates=0\nDatum=WGS 84\n"
               "</Header>\n<Map>\nBitmap="
            << name << ".png\nBitmapWidth=200\nBitmapHeight=200\n</Map>\n<Calibration>\nP0=0,0,31T," << west
            << "," << kNorth << "\nP1=200,200,31T," << west + kMetres << "," << kNorth - kMetres
            << "\n</Calibration>\n";
        Show<TMapa>(File(name + ".imp"));
    }
    // The maps are in zone 31. In zone 32 they lie turned and stretched, so their pixels must be
    // resampled and the seam runs at a slant.
    for (const char* projection : {"UTM 31N", "UTM 32N"})
        for (const char* metres : {"2.5", "7", "13", "33"}) {
            SCOPED_TRACE(DString(projection) << " " << metres);
            TProyeccion wanted;
            ASSERT_TRUE(wanted.Set_Proyeccion(projection));
            view->idc.Set_Proyeccion(wanted);
            Run(CMD_JoinMaps, DString(File("joined.png")) << ",," << metres);
            TMapa joined;
            TDibIGformat picture;
            ASSERT_TRUE(joined.LeeTot(MapFileOf(File("joined.png")), nullptr) &&
                        picture.Lee(File("joined.png"), error));
            for (const double west : {kWest, kSeam}) {
                constexpr double kToMiddle = (kSide / 2 + 0.5) * kPixel, kReach = kSquare * kPixel;
                vector2D wantedAt, sum(0, 0);
                // Where the calibration of the joined map says the middle of the square is. The
                // loop below finds where it was really painted.
                ASSERT_TRUE(joined.Coord_a_bitmap(Place(west + kToMiddle, kNorth - kToMiddle), wantedAt));
                double weight = 0;
                // The window reaches a full side of the square each way, plus two pixels for
                // rounding, so it holds the whole square at each resolution.
                const int reach = int(kReach / atof(metres)) + 2;
                for (int y = int(wantedAt.y) - reach; y <= int(wantedAt.y) + reach; y++)
                    for (int x = int(wantedAt.x) - reach; x <= int(wantedAt.x) + reach; x++) {
                        // The ground weighs 96 - 96 = 0 and black weighs 96, so the weighted mean
                        // is the centre of the square alone. Blended pixels at its edge count in
                        // part, which makes the result finer than a pixel.
                        const double dark = kGround - picture.GetPixel(x, y).Red();
                        // Half is added because a pixel's centre lies half a pixel from its
                        // corner, and wantedAt is measured from corners.
                        sum = sum + vector2D(x + 0.5, y + 0.5) * dark;
                        weight += dark;
                    }
                const vector2D miss = sum / weight - wantedAt;
                EXPECT_LE(std::max(std::abs(miss.x), std::abs(miss.y)), 0.5);
            }
            int gaps = 0;
            // Follows the seam in steps of one joined pixel. Two pixels are left out at both ends,
            // where white may rightly come in from outside the maps.
            for (double south = 2 * atof(metres); south < kMetres - 2 * atof(metres); south += atof(metres)) {
                vector2D at;
                ASSERT_TRUE(joined.Coord_a_bitmap(Place(kSeam, kNorth - south), at));
                // Rounding can put the seam in the pixel to either side, so the neighbours are
                // looked at as well.
                for (const int aside : {-1, 0, 1})
                    gaps += picture.GetPixel(int(at.x) + aside, int(at.y)).Red() == kPaper;
            }
            EXPECT_EQ(gaps, 0);
        }
}

TEST_F(Export, JoinedMapsEndAtTheirOutlines) {
    constexpr int kLeft = 100, kTop = 200, kWidth = 300, kHeight = 400;
    map->explicitZone = true;
    map->zonePixels.Vacia();
    // The first corner is slightly off the pixel grid. It has to be rounded to 100,200: taking in
    // the pixel it touches at 199.6 would give 401 rows instead of 400.
    for (const vector2D& corner : {vector2D(kLeft + 0.3, kTop - 0.4),
                                   {kLeft + kWidth, kTop},
                                   {kLeft + kWidth, kTop + kHeight},
                                   {kLeft, kTop + kHeight}})
        map->zonePixels.Anyade(corner);
    // The outline was changed in pixels, so its coordinates have to be worked out again before the
    // exports use it.
    map->ZonaUtil_a_Coords();
    Run(CMD_JoinMaps, File("joined.png"));
    Run(CMD_SaveWithData, File("painted.png"), map);
    TDibIGformat original;
    ASSERT_TRUE(original.Lee(File("sheet.png"), error));
    for (const char* name : {"joined.png", "painted.png"}) {
        TDibIGformat copy;
        ASSERT_TRUE(copy.Lee(File(name), error));
        EXPECT_EQ(std::pair(copy.Width(), std::abs(copy.Height())), std::pair(kWidth, kHeight)) << name;
        // The copy starts at the outline's corner, so its pixel 150,150 is the sheet's pixel
        // 250,350.
        EXPECT_EQ(copy.GetPixel(150, 150), original.GetPixel(kLeft + 150, kTop + 150)) << name;
    }
}

TEST_F(Export, CornersOrATrackGiveTheAreaToJoin) {
    // Writes the joined map with the given fields after its name, reads it back and returns the
    // area it covers. Calls share one file, so each result is taken before the next call.
    const auto extentOf = [&](const DString& fields) {
        Run(CMD_JoinMaps, DString(File("part.rmap")) << fields);
        TMapa part;
        TRectCoord extent;
        EXPECT_TRUE(part.Lee(File("part.rmap"), error, nullptr) && part.Incre_Extremos(extent));
        return extent;
    };
    // The corners are given as latitude, longitude. A hundredth of a degree of latitude is about
    // 1111 m.
    EXPECT_NEAR(extentOf(",,5,0,0,41.02,2.0,41.01,2.01").Alto(), 1111, 40);

    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.trk"));
    // The same corners are passed again together with the number of a track, and the track has to
    // win: the height is compared with the track's own extent, within a twentieth.
    const TRectCoord along =
        extentOf(DString(",,5,0,0,41.02,2.0,41.01,2.01,0,,0,") << int(NumberOfElement(&track)));
    EXPECT_NEAR(along.Alto(), track.extremos.Alto(), track.extremos.Alto() / 20);
}

TEST_F(Export, WhatCannotBeWrittenLeavesTheFilesAsTheyWere) {
    const auto size = std::filesystem::file_size(docs / "sheet.png");
    // Four refusals: writing over the map that is being joined, two pixel sizes far too small, and
    // a folder that isn't there. Messages are cleared for each, so each must give exactly one.
    for (const DString& param : {DString(File("sheet.png")), DString(File("huge.png")) << ",,0.1",
                                 DString(File("huge.rmap")) << ",,1e-9", DString(File("nowhere/a.tif"))}) {
        messages.clear();
        Run(CMD_JoinMaps, param);
        EXPECT_EQ(messages.size(), 1u) << param.c_str();
    }
    EXPECT_EQ(std::filesystem::file_size(docs / "sheet.png"), size);
    EXPECT_FALSE(std::filesystem::exists(docs / "huge.png") || std::filesystem::exists(docs / "huge.rmap"));
}

TEST_F(Export, DataIsPaintedOnAMapAndInAViewOfItsOwn) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.trk"));
    track.color = TColorIG(0, 0, 255), track.ancho = 9;
    vector3D p;
    // The point is in the projected metres of the map, which is what -geoloc expects.
    ASSERT_TRUE(map->Coords_a_Proyeccion(TPuntoCoordE(track.puntos[20].Coord), p, -1));
    Run(CMD_SaveWithData, File("painted.png"), map);
    // A join holds the maps without the data, so the same point is blue in painted.png and has the
    // sheet's colour here.
    Run(CMD_JoinMaps, File("plain.png"));
    EXPECT_GT(ByGdal("painted.png", p.x, p.y, "-geoloc").Blue(), 150);
    EXPECT_TRUE(Shows(ByGdal("plain.png", p.x, p.y, "-geoloc"), ColourAt(p.x, p.y)));

    Run(CMD_NewVectorMap, File("drawn.mpv"));
    Run(CMD_NewHyperMap);  // an empty one
    Run(CMD_SaveWithData, File("empty.png"), document->Mapas().DisplayOrder().back());
    EXPECT_FALSE(std::filesystem::exists(docs / "empty.png"));

    // Kept to check that making the picture of a track leaves the user's view at its scale.
    const double scale = view->idc.Escala();
    TVolGPS& covering = Show<TVolGPS>(SavedTrack("same way.trk"));
    covering.color = TColorIG(255, 0, 0), covering.ancho = 9;
    // The track is hidden and the other one is visible, yet the picture has to show the track it
    // was asked for.
    track.bits.visible = false;
    ASSERT_TRUE(CreateView2D(*view, track, File("track.png"), 400, 300, error));
    EXPECT_GT(ByGdal("track.png", 200, 150).Blue(), 150);  // not covered by the other one
    EXPECT_EQ(view->idc.Escala(), scale);
}

TEST_F(Export, ThePictureOfATrackHasRoomForTheNameOfAPlaceAtItsEnd) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.trk"));
    TBalizas& places = *document->Balizas().BalizasUserC();
    TBaliza& hut = places.Anyade();
    hut.nombre = "The last hut before the northern pass";
    // An opaque background in a colour of its own lets the label be found by counting pixels.
    hut.Modo.FondoTransp = false;
    hut.SetBackgroundColour(TColorIG(255, 0, 255));
    TRectCoord extent;
    ASSERT_TRUE(track.Incre_Extremos(extent));
    // In the corner of the track's extent, a picture fitted to the track alone would cut the long
    // name off.
    hut.Coord = extent.ExtremoNE();
    ASSERT_TRUE(CreateView2D(*view, track, File("track.png"), 400, 300, error)) << error;
    TDibIGformat picture;
    ASSERT_TRUE(picture.Lee(File("track.png"), error));
    int shown = 0, atEdge = 0;
    for (int y = 0; y < 300; y++)
        for (int x = 0; x < 400; x++)
            if (picture.GetPixel(x, y) == hut.BackgroundColour())
                shown++, atEdge += x == 0 || x == 399 || y == 0 || y == 299;
    // Without this, a label that was never drawn would pass the check of the edges.
    EXPECT_GT(shown, 1000);
    EXPECT_EQ(atEdge, 0);
}

TEST_F(Export, ATileIsThePartOfTheImageBetweenItsCorners) {
    ASSERT_TRUE(
        CreateTileWMS(*map, "srs=x&BBOX=2.0,41.01,2.02,41.03&width=256&height=128", File("tile.png"), error));
    vector3D corner;
    ASSERT_TRUE(map->Coords_a_Proyeccion(TPuntoCoordE(TPuntoGrados(2.02, 41.03)), corner, -1));
    EXPECT_TRUE(Shows(ByGdal("tile.png", 255, 0), ColourAt(corner.x, corner.y)));
    // One box lacks its fourth number, one stretches a whole degree east, and one request has no
    // size.
    for (const char* bad : {"bbox=2,41.01,2.02&width=9&height=9", "bbox=2,41.01,3,41.03&width=9&height=9",
                            "bbox=2,41.01,2.02,41.03"})
        EXPECT_FALSE(CreateTileWMS(*map, bad, File("bad.png"), error)) << bad;
}

TEST_F(Export, PagesAreTrueToScaleAndJoinInEveryProjection) {
    for (const auto kind : {PROY_UTM, PROY_Mercator, PROY_LatLon}) {
        SCOPED_TRACE(kind);
        TProyeccion projection = map->projection;
        // UTM keeps the map's own projection, with its zone; the other kinds replace it.
        if (kind != PROY_UTM) projection.Set_Proyeccion(kind);
        projection.SetUnidadMetros(true);
        TRectIGd box;
        ASSERT_TRUE(projection.Coords_a_Proyeccion(TRectCoord(Place(414000, 4538000), Place(420000, 4546000)),
                                                   box, -1));
        const Sheet area = Sheet::Covering(projection, box, 0.1);

        const PageLayout layout(area, {200, 100}, 25000, true);  // 5 km x 2.5 km
        // The area is 6 km by 8 km: 6 / 5 needs two columns and 8 / 2.5 needs four rows.
        EXPECT_EQ(std::pair(layout.Columns(), layout.Rows()), std::pair(2, 4));
        // Pages run along the rows, so with two columns page 3 is the second of the second row and
        // touches page 0 at one corner.
        const Sheet page = layout.Page(3);
        TPuntoCoord corner, right, below;
        page.projection.Proyeccion_a_Coords(page.PlaneAt({0, 0}), corner, -1);
        page.projection.Proyeccion_a_Coords(page.PlaneAt({200 * PageLayout::kPixelsPerMm, 0}), right, -1);
        page.projection.Proyeccion_a_Coords(page.PlaneAt({0, 100 * PageLayout::kPixelsPerMm}), below, -1);
        // Measured on the ground and not in the plane, because Mercator stretches lengths by about
        // a third at this latitude and the printed scale must still hold.
        EXPECT_NEAR(Distancia(corner, right), 5000, 20);
        EXPECT_NEAR(Distancia(corner, below), 2500, 10);
        EXPECT_LT(distancia(layout.Page(0).PlaneAt({double(page.width), double(page.height)}),
                            page.PlaneAt({0, 0})),
                  0.01);
        // The legend belongs on page 1, the last of the top row.
        for (int i = 0; i < layout.Pages(); i++) EXPECT_EQ(layout.Page(i).legend, i == 1) << i;

        // With false as the last argument the area isn't spread over more pages, and one page of 5
        // km by 2.5 km can't hold it.
        EXPECT_TRUE(PageLayout(area, {200, 100}, 25000, false).CutsArea());
        // A scale of -1 asks for the one that fits. The height decides: 8000 m on 100 mm is
        // 1:80000, while the width would need just 1:30000.
        EXPECT_NEAR(PageLayout(area, {200, 100}, -1, true).Scale(), 80000, 1500);
    }
}

}  // namespace
