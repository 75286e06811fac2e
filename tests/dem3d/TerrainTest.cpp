/*
 * Checks height grids from end to end: formulas are written to files through GDAL, read back as
 * models, and then asked for heights, colours, shading, profiles, merges, ray hits and the best
 * entry of an index. The TwoGrids tests share one plane that two neighbouring grids hold together,
 * so Slope gives the expected height of a place without looking into a grid. The west grid is
 * loaded first, and tests rely on that order when they take models[0] or models[1]. The
 * HeightColours tests work without files, on values made in memory.
 */
#include "canvas/TAltServer.h"
#include "dem3d/Terrains.h"
#include "dem3d/grid/TFiltroDibDem.h"
#include "dem3d/relief/TRelieves.h"
#include "dem3d/scene/TSimulador3D.h"
#include "dem3d/scene/TTransicionador3D.h"
#include "elements/colours/TColorVariableHipsometrico.h"
#include "mapindex/index/TDemIndex.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/WithMaps.h"
#include "maps/raster/TCeldaRaster_BASE.h"
#include "polylines/feature/TPolilineaCoords.h"
// clang-format off
// clang-format on

namespace {

// Handed in as the answer for places without data. It differs from the -9999 that marks holes in
// the files and lies far below the plane, which starts at -50.
constexpr float kUnknown = -12345;

// Two neighbouring grids of one slope.
class TwoGrids : public WithMaps {
protected:
    // Both grids hold the column at 2.1 degrees. There the west one has 7 * 100 + row - 50 = 650 +
    // row, which is just what the east one starts with, so a single formula holds from 2 to 2.2
    // degrees.
    TwoGrids() {
        Add(Terrain().ByGdal(files.Ruta() + "/west"));
        Add(Terrain{.west = 2.1, .height = [](int column, int row) { return 650 + 7 * column + row; }}.ByGdal(
            files.Ruta() + "/east"));
    }
    // EXPECT and not ASSERT, because ASSERT returns without a value and so can't stand in a
    // function that returns a reference.
    TRelieve& Add(const TStringNomFitx& file) {
        auto* relief = new TRelieve(&models);
        EXPECT_TRUE(relief->Lee(file, error, nullptr)) << error.c_str();
        models.Anyade(relief);
        return *relief;
    }
    static TPuntoCoord Point(double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); }
    // A cell of 0.001 degrees climbs 7 m eastwards and 1 m southwards. At 2.02, 41.05 this gives
    // 140 + 50 - 50 = 140.
    static double Slope(const TPuntoCoord& p) { return 7000 * (p.Lon() - 2) + 1000 * (41.1 - p.Lat()) - 50; }
    float Height(double lon, double lat) { return models.Altura__Punto(Point(lon, lat), true, kUnknown); }

    TRelieves models{nullptr};
};

TEST_F(TwoGrids, TheFinestModelWithDataAnswers) {
    // Ten times finer than the west grid and inside it, from 2.05 to 2.06 degrees, but its eastern
    // half is a hole. At 2.052 (column 20) it answers 3000. At 2.058 (column 80) it has no data,
    // so the west grid must answer with 411. 2.3 lies outside all three.
    Add(Terrain{
        .west = 2.05, .north = 41.05, .cell = 0.0001, .height = [](int column, int) {
            return column < 50 ? 3000 : -9999;
        }}.ByGdal(files.Ruta() + "/fine"));
    EXPECT_NEAR(Height(2.052, 41.045), 3000, 0.1);
    EXPECT_NEAR(Height(2.058, 41.045), Slope(Point(2.058, 41.045)), 0.1);
    EXPECT_EQ(Height(2.3, 41.045), kUnknown);
}

TEST_F(TwoGrids, AnArchiveOpensAsTheHeaderInIt) {
    // The tar goes into a folder of its own, so that the header named afterwards can't be confused
    // with the west.hdr it was packed from.
    ShellOutput("cd " + files.Ruta() +
                " && mkdir sent && tar czf sent/west.tar.gz west.hdr west.bil west.prj");
    TRelieve& sent = Add(files / "sent/west.tar.gz");
    EXPECT_EQ(sent.nombre.View(), (files / "sent/west.hdr").View());
    EXPECT_EQ(sent.grid->Obten_Altura(3, 4), models[0]->grid->Obten_Altura(3, 4));
}

TEST_F(TwoGrids, AreColouredByHeightAndShadeTheMapOverThem) {
    colores_hipsometricos.Lee();
    // The maps get a pointer to a member of this fixture, so it is taken back at the end of the
    // test, before models is destroyed.
    maps.reliefs = &models;
    maps.Actu_Relieves();
    Look(utm, Point(2.1, 41.05), 0.04f);
    Paint();
    // The first check shows that something was painted over the paper. The second compares heights
    // of 140 and 1260 m, which must differ in colour by more than the tolerance.
    EXPECT_FALSE(Shows(Seen(Point(2.02, 41.05)), kPaper));
    EXPECT_FALSE(Shows(Seen(Point(2.02, 41.05)), Seen(Point(2.18, 41.05)), 20));
    TRectCoord frame;
    ASSERT_TRUE(models[1]->zoneCoords->Incre_Extremos(frame));
    EXPECT_NEAR(frame.NE.x, 2.2, 1e-6);
    EXPECT_NEAR(frame.SW.y, 41, 1e-6);

    const TStringNomFitx sheet = UsualMap("sheet");
    // A valley that runs from west to east, with its floor at row 33, 1980 m south of the northern
    // edge. The grid is in metres of UTM zone 31 (EPSG 32631), not in degrees.
    Add(Terrain{
        .west = kWest, .north = kNorth, .cell = 60, .height = [](int, int row) {
            return 40 * std::abs(row - 33);
        }}.ByGdal(files.Ruta() + "/valley", "Int16", 32631));
    Open(sheet);
    Look(utm, Ground(3000, 2000), 0.1f);
    Paint();
    // The two places lie on opposite flanks at nearly the same height, about 653 and 680 m. A
    // clear difference in red therefore comes from the shading and not from the height colours.
    EXPECT_GT(std::abs(Seen(Ground(5000, 1000)).Red() - Seen(Ground(5000, 3000)).Red()), 20);
    maps.reliefs = nullptr;
}

TEST_F(TwoGrids, ShadeAMeadowSurveyedInCentimetresEvenly) {
    colores_hipsometricos.Lee();
    // The ground rises 0.3 m per row. In whole metres it would stay level for three or four rows
    // and then jump by one, and the shading would show stripes. Over the rows compared the height
    // changes by less than 6 m, so one tone is expected throughout.
    Add(Terrain{
        .west = kWest, .north = kNorth, .cell = 1, .height = [](int, int row) {
            return 1000 + 0.3 * row;
        }}.ByGdal(files.Ruta() + "/meadow", "Float32", 32631));
    maps.reliefs = &models;
    maps.Actu_Relieves();
    Look(utm, Ground(50, 50), 2);
    Paint();
    for (int south = 40; south < 60; south++)
        EXPECT_TRUE(Shows(Seen(Ground(50, south)), Seen(Ground(50, 50)), 10)) << south;
    maps.reliefs = nullptr;
}

TEST(HeightColours, AHoleIsNeitherSeaNorAStepInTheGround) {
    constexpr int kSide = 8, kHole = 3, kFar = 6;
    colores_hipsometricos.Lee();
    TDibIG heights, picture;
    ASSERT_TRUE(heights.Crea(kSide, -kSide, 16));
    for (int y = 0; y < kSide; y++)
        for (int x = 0; x < kSide; x++)
            reinterpret_cast<int16_t*>(heights.mem->Row(y))[x] =
                x == kHole && y == kHole ? Tdem::kHole : 1500;
    // Config outlives this test, so the setting is kept and put back once the filter has
    // succeeded.
    const bool shadesMaps = Config->Mapa.DrawMapsShadingRelief;
    Config->Mapa.DrawMapsShadingRelief = false;
    TFiltroDibDem filter(180);
    ASSERT_TRUE(
        filter.Aplica_Filtro(heights, picture, nullptr, 1, nullptr, TCeldaRaster_BASE::kFiltered, nullptr));
    Config->Mapa.DrawMapsShadingRelief = shadesMaps;
    // Pixels have 16 bits, with red in the top five and blue in the bottom five, which lets the
    // next check compare the two directly.
    const auto pixel = [&](int x, int y) { return reinterpret_cast<uint16_t*>(picture.mem->Row(y))[x]; };
    EXPECT_EQ(pixel(kHole, kHole) >> 11, pixel(kHole, kHole) & 31) << "grey has as much red as blue";
    EXPECT_NE(pixel(kHole, kHole), pixel(kFar, kFar));
    // The neighbours above and below the hole must look like level ground far from it. If the
    // hole's mark were taken for a height, they would be shaded as the edge of a cliff.
    EXPECT_EQ(pixel(kHole, kHole - 1), pixel(kFar, kFar));
    EXPECT_EQ(pixel(kHole, kHole + 1), pixel(kFar, kFar));
}

TEST(HeightColours, LandBelowAMetreIsNoSea) {
    // A stored value n stands for -6 + n / 4 metres, so 24 is sea level. 23 is -0.25 m and must
    // count as -1, while 25 is 0.25 m and must count as 1, because 0 would colour it as sea.
    // Higher up the fraction is dropped: 35 is 2.75 m and gives 2.
    constexpr HeightUnit kQuarters{.lowest = -6, .fractionBits = 2};
    constexpr int kSeaLevel = 24;
    EXPECT_EQ(kQuarters.Metres(kSeaLevel - 1), -1);
    EXPECT_EQ(kQuarters.Metres(kSeaLevel), 0);
    EXPECT_EQ(kQuarters.Metres(kSeaLevel + 1), 1);
    EXPECT_EQ(kQuarters.Metres(kSeaLevel + 11), 2);
}

TEST(HeightColours, ShadingGoesOnAcrossTheBorderOfTwoTiles) {
    constexpr int kSide = 8;
    // Fills a tile with the rows from "from" onwards of one ridge and shades it. The crest is at
    // row 8, the first row of the lower tile, so the slope changes just where the tiles meet.
    const auto shade = [](int from, int rows, TDibIG** neighbours, TDibIG& heights, TDibIG& greys) {
        heights.Crea(kSide, -rows, 16);
        for (int y = 0; y < rows; y++)
            for (int x = 0; x < kSide; x++)
                reinterpret_cast<int16_t*>(heights.mem->Row(y))[x] =
                    int16_t(500 - 20 * std::abs(from + y - kSide));
        TFiltroDibDemSombras(180).Aplica_Filtro(heights, greys, neighbours, 1, nullptr, 0, nullptr);
    };
    TDibIG all, above, below, whole, upper, lower;
    // The whole ridge in one piece is the standard for the two tiles. The next call is there to
    // fill the heights of the lower tile, which the upper one needs as a neighbour. Its shading is
    // replaced by the last call, once the upper tile exists too.
    shade(0, 2 * kSide, nullptr, all, whole);
    shade(kSide, kSide, nullptr, below, lower);
    TDibIG* neighbours[] = {nullptr, &below, nullptr, nullptr};
    shade(0, kSide, neighbours, above, upper);
    TDibIG* others[] = {&above, nullptr, nullptr, nullptr};
    shade(kSide, kSide, others, below, lower);
    // Row y of the whole is row y % 8 of its tile: 7 is the last of the upper one and 8 the first
    // of the lower one.
    for (int y = 0; y < 2 * kSide; y++)
        EXPECT_EQ((y < kSide ? upper : lower).GetPixelIndex(3, y % kSide), whole.GetPixelIndex(3, y)) << y;
}

TEST_F(TwoGrids, APictureClosesHolesButNoneThatReachTheBorder) {
    Tdem& grid = *models[0]->grid;
    // The first hole has data all round it, while the second takes in the corner of the grid and
    // so has ground on two sides only.
    for (int row = 40; row < 50; row++)
        for (int column = 30; column < 45; column++) grid.Set_Altura(column, row, Tdem::kHole);
    for (int row = 0; row < 5; row++)
        for (int column = 0; column < 5; column++) grid.Set_Altura(column, row, Tdem::kHole);
    const auto closed = [&](int column, int row) {
        return grid.HeightAcrossHole(grid.NodePlace(column + 0.5, row + 0.5), kUnknown);
    };
    // The place asked for is half a cell past the node, where the plane is at 244, 4 m above the
    // 240 computed here. The tolerance of 8 covers this.
    EXPECT_NEAR(closed(35, 45), 7 * 35 + 45 - 50, 8);
    EXPECT_EQ(closed(2, 2), kUnknown);
}

TEST_F(TwoGrids, AProfileRunsAcrossBoth) {
    TPolilineaCoords line;
    models.Apoya_Linea(Point(2.02, 41.05), Point(2.18, 41.06), line, 240, false);
    // The line is about 13.5 km long, and a point every 240 m makes 56. It crosses from one grid
    // to the other at 2.1 degrees.
    EXPECT_NEAR(line.puntos.Numero(), 56, 2);
    for (const TPuntoCoord& point : line.puntos) EXPECT_NEAR(point.alt, Slope(point), 0.5) << point.Lon();
}

TEST_F(TwoGrids, MergeAsGdalDoes) {
    // Only the model in memory changes, from 35 + 5 - 50 = -10 to 4321. GDAL later merges the
    // files, which still hold -10, so exactly one node of the results must differ.
    models[0]->grid->Set_Altura(5, 5, 4321);
    ASSERT_WORKS(models.Une_DEMS(files / "both.hdr", error, nullptr, nullptr, 0));
    ASSERT_WORKS(models.Une_DEMS(files / "both.vdem", error, nullptr, nullptr, 0));
    ASSERT_EQ(models[0]->grid->Obten_Altura(5, 5), 4321) << "edits that aren't saved stay";
    const vector2D edited = models[0]->grid->NodePlace(5, 5);
    ShellOutput("cd " + files.Ruta() +
                " && gdalbuildvrt -q v.vrt west.bil east.bil && gdal_translate -q -of EHdr v.vrt v.bil");
    Tdem wanted;
    ASSERT_WORKS(wanted.Lee(files / "v.hdr", error, nullptr));
    for (const char* name : {"both.hdr", "both.vdem"}) {
        Tdem merged;
        ASSERT_WORKS(merged.Lee(files / name, error, nullptr));
        // Two grids of 101 columns that share one make 201.
        ASSERT_EQ(std::pair(merged.columns, merged.rows), std::pair(201, 101));
        int different = 0;
        for (int row = 0; row < merged.rows; row++)
            for (int column = 0; column < merged.columns; column++)
                different += merged.Calcula_Altura_Proy(wanted.NodePlace(column, row), ALT_Node, kUnknown) !=
                             wanted.Obten_Altura(column, row);
        EXPECT_EQ(different, 1) << name;
        EXPECT_NEAR(merged.Calcula_Altura_Proy(edited, ALT_Bilinear, kUnknown), 4321, 1) << name;
    }
    EXPECT_FALSE(models.Une_DEMS("/no/such/folder/both.vdem", error, nullptr, nullptr, 0));
}

TEST_F(TwoGrids, MergeWithOthersWhoseNodesLieBetween) {
    // Its nodes are shifted by half a cell both ways against the first two grids. The height at
    // its corner still follows the plane: 1403.5 + 0.5 - 50 = 1354.
    Add(Terrain{
        .west = 2.2005, .north = 41.0995, .height = [](int column, int row) {
            return 1354 + 7 * column + row;
        }}.ByGdal(files.Ruta() + "/aside"));
    // The cell is 2.5 times as large, so a column adds 17.5 m and a row 2.5 m. Heights with a half
    // need Float32.
    Add(Terrain{
        .west = 2.3005, .cell = 0.0025, .columns = 40, .rows = 41, .height = [](int column, int row) {
            return 2053.5 + 17.5 * column + 2.5 * row;
        }}.ByGdal(files.Ruta() + "/coarse", "Float32"));
    ASSERT_WORKS(models.Une_DEMS(files / "all.hdr", error, nullptr, nullptr, 0));
    Tdem merged;
    ASSERT_WORKS(merged.Lee(files / "all.hdr", error, nullptr));
    // The merge keeps the cell of 0.001 degrees and reaches from 2 to the last coarse column at
    // 2.3005 + 39 * 0.0025 = 2.398, which makes 399 columns.
    ASSERT_EQ(merged.columns, 399);
    for (int row = 0; row <= 100; row++)
        for (int column = 0; column < merged.columns; column++) {
            TPuntoCoord place;
            ASSERT_TRUE(merged.Obten_Coord(column, row, place));
            // Half a metre is what rounding to whole metres may cost, and the rest is slack. Row 0
            // counts too, though it lies half a cell north of the first nodes of the shifted grid.
            ASSERT_NEAR(merged.Obten_Altura(column, row), Slope(place), 0.51) << column << " " << row;
        }
}

TEST_F(TwoGrids, ALevelRayMeetsTheSlopeAtItsOwnHeight) {
    vector3D start;
    utm.Coords_a_Proyeccion(Point(2.01, 41.05), start, -1);
    // The ground here is at 70 m, so the ray starts 830 m above it. Going level to the east it
    // meets the plane near 2.1286 degrees, beyond the border of the two grids.
    start.z = 900;
    TPuntoCoord hit;
    ASSERT_TRUE(models.Calcula_Punto_Colision(start, start + vector3D(1, 0, 0), utm, hit));
    EXPECT_NEAR(Slope(hit), 900, 6);
    // Westwards the ground falls while this ray climbs, so they never meet.
    EXPECT_FALSE(models.Calcula_Punto_Colision(start, start + vector3D(-1, 0, 1), utm, hit));
}

TEST_F(TwoGrids, TheHelicopterNeverSinksIntoTheGround) {
    // Answers for single points with the plane itself, so the flight is tested without grids or a
    // 3D view.
    struct Ground : TAltServer {
        bool FillAltsHayDems() override { return true; }
        bool FillAltsProys(vector3D*, int, int&) override { return false; }
        bool FillAltsCoord(TPuntoCoord& point, int&) override {
            return point.alt = float(Slope(point)), true;
        }
        bool GetCoordsPantallaSuperf(const TPointIG&, TPuntoCoord&) override { return false; }
    } ground;
    TSimulador3D helicopter;
    TTempsUTC now;
    now.Set_Ahora();
    helicopter.Empieza(now, Point(2.02, 41.05), 0);
    helicopter.speed = 50, helicopter.verticalSpeed = -20;
    // 200 steps of half a second at 50 m/s make 5 km, or 0.0595 degrees of longitude here.
    // Meanwhile the ground rises from 140 to about 556 m under a craft told to sink at 20 m/s, so
    // it has to be lifted at each step.
    for (int i = 0; i < 200; i++) {
        helicopter.Avanza(now = now + 0.5, &ground);
        ASSERT_GE(helicopter.position.alt, Slope(helicopter.position)) << i;
    }
    EXPECT_NEAR(helicopter.position.Lon(), 2.0795, 0.002);
    EXPECT_NEAR(helicopter.position.Lat(), 41.05, 0.0005);
}

TEST_F(TwoGrids, AGlideEndsExactlyAtItsPlace) {
    Look(utm, Point(2.02, 41.05), 0.1f);
    TTransicionador3D glide;
    // A glide to where the view already is doesn't start.
    EXPECT_FALSE(glide.Init2(view, nullptr, view.GetCoordCenter(), -1, -1, -10));
    ASSERT_TRUE(glide.Init2(view, nullptr, Point(2.04, 41.05), 1000, -1, -10));
    // The motion speeds up and then slows down. After a quarter of the time it has covered 2 *
    // 0.25 * 0.25 = 1/8 of the 0.02 degrees, which is 2.0225, and half the way at half the time.
    for (const auto& [ms, lon] : {std::pair{250, 2.0225}, {500, 2.03}, {1000, 2.04}}) {
        EXPECT_EQ(glide.Step(view, ms), ms < 1000 ? TTransicionador3D::Moving : TTransicionador3D::Arrived);
        TPuntoCoord place;
        float heading, size, scale;
        bool still;
        EPreferedPosView where;
        glide.GetCoordsView(1, place, heading, still, size, where, 0, scale);
        EXPECT_NEAR(place.Lon(), lon, 1e-5);
    }
}

TEST_F(TwoGrids, TheIndexFindsTheBestModelAndKeepsIt) {
    Terrain{.west = 2.05, .north = 41.05, .cell = 0.0001}.ByGdal(files.Ruta() + "/fine");
    TIndiceMapas index(nullptr);
    index.folders = files.Ruta().c_str();
    index.Crea_Indice(&monitor, true);
    // Each grid leaves several files in the folder, but counts once.
    ASSERT_EQ(index.ModelCount(), 3);
    const auto best = [&](double lon, double lat) {
        const int position = index.Busca_Mejor_DEM(Point(lon, lat), true);
        return std::string(position < 0 ? "" : index.Model(position).nombre.nom_fitx_ext().c_str());
    };
    EXPECT_EQ(best(2.055, 41.045), "fine.hdr");
    EXPECT_EQ(best(2.15, 41.045), "east.hdr");
    EXPECT_EQ(best(3, 41), "");
    // With the finest model ignored, the next best that covers the place must answer.
    index.Ignorar_Mapa_en_MovingMap(files / "fine.hdr");
    EXPECT_EQ(best(2.055, 41.045), "west.hdr");

    IndexContents scanned, read;
    ScanFiles(scanned, {files.Ruta().c_str()}, {}, true, nullptr);
    ASSERT_WORKS(Guarda_Fichero_Indice(files / "index.dat", scanned, error));
    ASSERT_EQ(Abre_Fichero_Indice(files / "index.dat", read, error), IndexFileState::Read) << error.c_str();
    ASSERT_TRUE(read.Model(files / "east.hdr"));
    EXPECT_TRUE(read.Model(files / "east.hdr")->Punto_Pertenece(Point(2.15, 41.045), false, false));
    // Scanning the same folder into contents read back from disk finds nothing new, so the saved
    // file keeps enough to recognise every model.
    EXPECT_FALSE(ScanFiles(read, {files.Ruta().c_str()}, {}, true, nullptr).changed);
}

}  // namespace
