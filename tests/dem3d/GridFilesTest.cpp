/*
 * Compares the grids that Tdem reads, fills, saves and imports with the heights and places that
 * the GDAL tools find in the same files. A Terrain gives a height for each column and row and is
 * written out through GDAL or as an ASCII grid; Tdem then reads it, often saves it in another
 * format, and is asked for heights at known nodes. On the plain slope used by most tests the
 * height is 7 * column + row - 50, so expected values can be worked out by hand. Damaged headers
 * and files must end in a refusal, or at least not in a crash.
 */
#include "dem3d/Terrains.h"
#include "dem3d/grid/Tdem.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "geo/datums/TListaDatums.h"
#include "maps/WithMaps.h"
#include "support/Mutations.h"
// clang-format off
// clang-format on

namespace {

// What the grid is told to answer where it has no height; it lies outside the heights of all
// terrains here, so it can't be mistaken for one.
constexpr float kUnknown = -12345;

class GridFiles : public WithMaps {
protected:
    // Throws instead of asserting, because ASSERT macros can't be used in a function that returns
    // a value. The exception carries the reader's message and ends the test.
    std::unique_ptr<Tdem> Read(const TStringNomFitx& file) {
        auto grid = std::make_unique<Tdem>();
        if (!grid->LeeEx(file, error, nullptr, false, "/nofilter")) throw std::runtime_error(error.c_str());
        return grid;
    }
    std::string Base(const std::string& name) { return files.Ruta() + "/" + name; }
    static float At(const Tdem& grid, double x, double y) {
        return grid.Calcula_Altura_Proy({x, y}, ALT_Bilinear, kUnknown);
    }
    // The place is in the file's own system, degrees or metres. std::stod throws when the tool
    // prints no number, so a failed call can't pass for a height of 0.
    static double ByGdal(const std::string& file, double x, double y) {
        return std::stod(ShellOutput("gdallocationinfo -valonly -geoloc " + file + " " + std::to_string(x) +
                                     " " + std::to_string(y)));
    }
    // Makes a hole of 3 x 3 nodes, columns and rows 30 to 32, since 30 / 3, 31 / 3 and 32 / 3 are
    // all 10; its middle is node 31, 31. The fraction is added to the slope but not to the hole,
    // which must keep the exact noData value. That value is taken at the call, so it has to be set
    // before.
    static Terrain WithHole(Terrain terrain, double fraction = 0) {
        terrain.height = [slope = terrain.height, hole = terrain.noData, fraction](int column, int row) {
            return column / 3 == 10 && row / 3 == 10 ? hole : slope(column, row) + fraction;
        };
        return terrain;
    }
};

TEST_F(GridFiles, HaveTheHeightsThatGdalFinds) {
    const struct {
        const char* type;
        int epsg, noData;
        double fraction;
    } cases[] = {{"Int16", 4326, -32768, 0},
                 {"Int16", 32631, 32767, 0},
                 {"Int32", 4326, -9999, 0},
                 {"Float32", 32631, -9999, 0.25}};
    for (const auto& c : cases) {
        const Terrain t = WithHole(
            c.epsg == 4326 ? Terrain{.noData = c.noData}
                           : Terrain{.west = 400000, .north = 4600000, .cell = 30, .noData = c.noData},
            c.fraction);
        const std::string base = Base(c.type + std::to_string(c.epsg));
        const auto grid = Read(t.ByGdal(base, c.type, c.epsg));
        for (const auto& [column, row] : {std::pair{0, 0}, {100, 100}, {3, 17}}) {
            const double x = t.west + column * t.cell, y = t.north - row * t.cell;
            EXPECT_NEAR(At(*grid, x, y), ByGdal(base + ".bil", x, y), 0.01) << base;
        }
        // Between nodes the height is interpolated: 7 * 1.5 + 0.5 - 50 = -39.
        EXPECT_NEAR(At(*grid, t.west + 1.5 * t.cell, t.north - 0.5 * t.cell), -39 + c.fraction, 0.01) << base;
        EXPECT_EQ(At(*grid, t.west + 31 * t.cell, t.north - 31 * t.cell), kUnknown) << base;
        // Three cells west of the first column there is no grid, which must read the same as a
        // hole.
        EXPECT_EQ(At(*grid, t.west - 3 * t.cell, t.north), kUnknown) << base;
        if (c.epsg == 4326) continue;
        TValCampo size;
        grid->Retorna_Val_Campo_Global1(CAMPO_GridCellSize, size, false, false);
        EXPECT_STREQ(size.texto.c_str(), "30 x 30");  // a list has the unit in its heading
        grid->Retorna_Val_Campo_Global1(CAMPO_GridCellSize, size, false, true);
        EXPECT_STREQ(size.texto.c_str(), "30 x 30 m");
    }
}

TEST_F(GridFiles, FilledHolesAreSavedWhereGdalAndWeReadThem) {
    for (const std::string type : {"Int16", "Float32"}) {
        const TStringNomFitx file = WithHole({.noData = -32768}).ByGdal(Base(type), type);
        const auto grid = Read(file);
        ASSERT_WORKS(grid->Elimina_Agujeros_de_3DR(nullptr, Tdem::kLowestHeight, error, nullptr));
        // Counted after the first file is written and read, as the save goes to that same name and
        // must replace its files rather than add any.
        const int before = files.HowMany();
        ASSERT_WORKS(grid->GravateComo(file, error, nullptr, nullptr));
        EXPECT_EQ(files.HowMany(), before) << "no twin in another case, no second file of heights";
        // The middle of the hole, column 31 and row 31, where the slope would have 7 * 31 + 31 -
        // 50 = 198. The filled height is an estimate, hence the tolerance of 1.
        EXPECT_NEAR(At(*Read(file), 2.031, 41.069), 198, 1) << type;
        EXPECT_NEAR(ByGdal(Base(type) + ".bil", 2.031, 41.069), 198, 1) << type;
    }
}

TEST_F(GridFiles, AHoleIsNoLakeOnTheMapMadeOfThem) {
    const auto grid = Read(WithHole({}).ByGdal(Base("a")));
    const auto picture = grid->Exporta_a_BMP(nullptr);
    // The picture counts its rows from the other end, so row 31 of 101 is asked for at 101 - 32 =
    // 69.
    const TColorIG hole = picture->GetPixel(31, grid->rows - 32);
    // Equal blue and red rule out the colour of water without tying the test to one shade.
    EXPECT_EQ(hole.Blue(), hole.Red());
}

TEST_F(GridFiles, FillingASelectedAreaReachesTheBorderAndTellsOfChanges) {
    Terrain t;
    // The one hole is in row 100, the last, so it has no neighbours below. All the others are 300,
    // so the filled height is exactly 300.
    t.height = [](int column, int row) { return column == 50 && row == 100 ? -9999 : 300; };
    const auto grid = Read(t.ByGdal(Base("a")));
    TRectCoord selected;
    // Larger than the grid on all sides, so the area has to be cut to the nodes that exist.
    selected.Importa_LatLon84(1.9, 40.9, 2.2, 41.2);
    TRectCoordi area;
    area.Importa_RectCoord(selected);
    // The same grid is filled twice. The second time no hole is left, and a filling that changes
    // nothing must not mark the grid as modified. TeGuarde comes first in each round so that the
    // change of the first doesn't count in the second.
    for (const bool hasHole : {true, false}) {
        grid->TeGuarde();
        ASSERT_WORKS(grid->Elimina_Agujeros_de_3DR(nullptr, Tdem::kLowestHeight, error, &area));
        EXPECT_EQ(grid->Obten_Altura(50, 100), 300);
        EXPECT_EQ(grid->Modificado(), hasHole);
    }
}

TEST_F(GridFiles, APackedGridAnswersAtOnceAndKeepsItsHoles) {
    const auto grid = Read(WithHole({.columns = 300, .rows = 200, .noData = -32768}).ByGdal(Base("a")));
    ASSERT_WORKS(grid->GravateComo(files / "a.vdem", error, nullptr, nullptr));
    const auto paged = Read(files / "a.vdem");
    EXPECT_FALSE(paged->InMemory());
    // The packed grid, whose heights are not held in memory, must answer as the one it was saved
    // from.
    for (const Tdem* g : {paged.get(), grid.get()}) {
        EXPECT_NEAR(At(*g, 2.299, 40.901), 7 * 299 + 199 - 50, 0.01);
        // Column 127.5 lies between 127 and 128, with heights 839 and 846, so two tiles are needed
        // to get 842.5.
        EXPECT_NEAR(At(*g, 2.1275, 41.1), 7 * 127.5 - 50, 0.01);  // between two tiles
        EXPECT_NEAR(At(*g, 2, 41.1), -50, 0.01);
        EXPECT_EQ(At(*g, 2.031, 41.069), kUnknown);
    }
    // In whole metres, the nearest ones.
    const auto fine = Read(WithHole({}, 0.75).ByGdal(Base("fine"), "Float32"));
    ASSERT_WORKS(fine->GravateComo(files / "fine.vdem", error, nullptr, nullptr));
    // Column 100 in row 0 has 7 * 100 - 50 + 0.75 = 650.75, which is stored as 651; cutting off
    // the fraction would give 650.
    EXPECT_EQ(At(*Read(files / "fine.vdem"), 2.1, 41.1), 651);
}

TEST_F(GridFiles, AnAsciiGridNeedsAProjectionAndAllItsHeights) {
    const Terrain t{.west = 400000, .north = 4600000, .cell = 30, .height = [](int column, int row) {
                        return row == 90 ? 1.5 : column;
                    }};
    const int datum = 0;
    Tdem grid;
    bool needs = false;
    const TStringNomFitx file = files.Set("a.asc", t.Ascii());
    // Without a projection the import succeeds but sets needs, which tells the caller to ask for
    // one and import again.
    ASSERT_WORKS(grid.Importa_DEM(file, needs, error, nullptr, nullptr, nullptr) && needs);
    ASSERT_WORKS(grid.Importa_DEM(file, needs, error, &utm, &datum, nullptr));
    EXPECT_EQ(At(grid, 400300, 4600000), 10);
    EXPECT_EQ(At(grid, 400300, 4600000 - 90 * 30), 1.5);
    TProyeccion feet = utm;
    // Heights are now in feet and start from 100: (10 + 100) * 0.3048 = 33.528 metres at column
    // 10.
    feet.Set_unidad_z(UNI_Foot), feet.Set_offsets({0, 0, 100});
    ASSERT_WORKS(grid.Importa_DEM(file, needs, error, &feet, &datum, nullptr));
    EXPECT_NEAR(At(grid, 400300, 4600000), 110 * 0.3048, 1e-4);
    ASSERT_WORKS(grid.GravateComo(files / "metres.hdr", error, nullptr, nullptr));
    // The saved file must hold the converted heights and not have the feet or the offset applied
    // again on reading.
    EXPECT_NEAR(At(*Read(files / "metres.hdr"), 400300, 4600000), 110 * 0.3048, 1e-4);
    // The header still announces all rows, but the text ends before their heights do.
    EXPECT_FALSE(grid.Importa_DEM(files.Set("cut.asc", t.Ascii().substr(0, 20000)), needs, error, &utm,
                                  &datum, nullptr));
}

TEST_F(GridFiles, AListOfPointsComesBackWhateverItWasWrittenIn) {
    // 0.125 has an exact binary form, so the heights can be compared with == after a trip through
    // text.
    const Terrain degrees = WithHole({}, 0.125),
                  metres = WithHole({.west = 400000, .north = 4600000, .cell = 30}, 0.125),
                  turned = WithHole({.west = 900000, .north = 4600000, .cell = 30}, 0.125);
    constexpr double kTolerance = 0.02;  // some centimetres aside on this slope
    const int wgs84 = 0, ed50 = Datums->Obten_Datum_Str("European 1950");
    const struct {
        const Terrain& terrain;
        int epsg;
        const char* written;
        int datum;
        bool exact = true;  // else between the nodes of a new lattice
    } cases[] = {{degrees, 4326, "", 0},
                 {metres, 32631, "", 0},
                 {degrees, 4326, "UTM 31N", wgs84},
                 {metres, 32631, "Latitude/Longitude", wgs84},
                 {metres, 23031, "UTM 31N", wgs84},
                 {metres, 32631, "UTM 30N", ed50},
                 {turned, 32630, "UTM 31N", wgs84, false}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.written + std::to_string(c.epsg));
        const auto grid = Read(c.terrain.ByGdal(Base("a"), "Float32", c.epsg));
        // An empty name stands for the grid's own projection, so the export settings are left
        // blank in that case.
        ProyeccionExport = *c.written ? Named(c.written) : TProyeccion();
        DatumExport = c.datum;
        ASSERT_WORKS(grid->GravateComo(files / "a.txt", error, nullptr, nullptr));
        // Copied before ProyeccionExport is emptied below, as the import needs the projection the
        // list was written in. Emptying it keeps this case from affecting the later reads.
        const TProyeccion written = *c.written ? ProyeccionExport : grid->projection;
        const int datum = *c.written ? c.datum : grid->datum;
        ProyeccionExport.Vacia();

        Tdem back;
        bool needs = false;
        ASSERT_WORKS(back.Importa_DEM(files / "a.txt", needs, error, nullptr, nullptr, nullptr) && needs);
        ASSERT_WORKS(back.Importa_DEM(files / "a.txt", needs, error, &written, &datum, nullptr));
        // Finds the place from the original grid and asks the imported one there, so that the two
        // can be compared even when their projections and datums differ.
        const auto heightAt = [&](int column, int row) {
            TPuntoCoord place;
            grid->Obten_Coord(column, row, place);
            return back.Calcula_Altura_Punto(place, ALT_Bilinear, kUnknown);
        };
        for (const auto& [column, row] : {std::pair{3, 4}, {97, 50}, {17, 97}}) {
            const double height = 7 * column + row - 50 + 0.125;
            EXPECT_NEAR(heightAt(column, row), height, kTolerance);
            // When the points form the same lattice again, each node must have its very height;
            // for example node 3, 4 has 21 + 4 - 50 + 0.125 = -24.875. On a new lattice the nodes
            // lie elsewhere, so just the interpolated height is compared.
            EXPECT_TRUE(!c.exact || back.Obten_Altura(column, row) == height);
        }
        EXPECT_EQ(heightAt(31, 31), kUnknown);
    }
    const std::string text = files.Lee("a.txt");
    bool needs;
    // Without its last 9 characters the list breaks off within its final points and must be
    // refused.
    EXPECT_FALSE(Tdem().Importa_DEM(files.Set("a.txt", text.substr(0, text.size() - 9)), needs, error, &utm,
                                    &wgs84, nullptr));
}

TEST_F(GridFiles, LieWhereGdalPutsThemByEveryKey) {
    constexpr int kColumn = 10, kRow = 20, kWgs84 = 0;
    const std::string size = "ncols 101\nnrows 101\n", cell = "cellsize 0.001\n";
    // Keys the reader needs, followed by prose and a line that looks like a key, which must not
    // disturb the reading.
    const std::string freeText =
        "NBITS 32\nbyteorder LSBFIRST\npixeltype FLOAT\n\nMore about it\n----\nCREATED= today\n";
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    Terrain().ByGdal(Base("a"), "Float32");
    // Keeps the part from NODATA on, so that each header written below can be put in front of the
    // same heights.
    const std::string ascii = files.Lee("a.asc"), heights = ascii.substr(ascii.find("NODATA"));
    for (const std::string place :
         {"xllcorner 2\nyllcorner 41\n", "xllcenter 2\nyllcenter 41\n", "ulxmap 2\nulymap 41.1\n"}) {
        const auto isWhereGdalSeesIt = [&](const Tdem& grid, const char* file) {
            // Both places are still within the cell around the node. If the grid were off by half
            // a cell, one of them would fall into the neighbour, whose height differs.
            for (const double aside : {-0.4, 0.4}) {
                const vector2D at = grid.NodePlace(kColumn + aside, kRow + aside);
                EXPECT_EQ(ByGdal(Base(file), at.x, at.y), grid.Obten_Altura(kColumn, kRow)) << place << file;
            }
        };
        isWhereGdalSeesIt(*Read(files.Set("a.hdr", size + place + cell + freeText)), "a.bil");
        // The ulxmap keys belong to .hdr files; ASCII grids are placed by their lower left corner
        // or centre.
        if (place[0] == 'u') continue;
        Tdem grid;
        bool needs = false;
        ASSERT_WORKS(grid.Importa_DEM(files.Set("b.asc", size + place + cell + heights), needs, error,
                                      &degrees, &kWgs84, nullptr));
        isWhereGdalSeesIt(grid, "b.asc");
    }
}

// Read from others and saved for them.
TEST_F(GridFiles, LieWhereGdalPutsThemInEverySystem) {
    // About 5 metres, in degrees of latitude.
    constexpr double kNear = 5 / 111000.0;
    const struct {
        const char* system;
        double west, north;
    } cases[] = {{"+proj=merc +datum=NAD27", -11700000, 4800000},
                 {"+proj=merc +datum=NAD27 +x_0=500000", -11200000, 4800000},
                 {"EPSG:23031", 450000, 4700000},
                 {"EPSG:32719", 350000, 6290000},  // southern
                 {"EPSG:2263", 1000000, 200000}};  // in feet
    for (const auto& c : cases) {
        SCOPED_TRACE(c.system);
        const Terrain t{.west = c.west, .north = c.north, .cell = 100};
        files.Set("a.asc", t.Ascii());
        // The copies named d leave the projection file behind, so GDAL can place d.bil only by
        // what SaveProjectionBeside writes.
        ShellOutput("cd " + files.Ruta() + " && gdal_translate -q -of EHdr -a_srs '" + c.system +
                    "' a.asc a.bil && cp a.bil d.bil && cp a.hdr d.hdr");
        const auto grid = Read(files / "a.hdr");
        ASSERT_WORKS(Tdem::SaveProjectionBeside(files / "d.hdr", grid->projection, grid->datum, error));
        ASSERT_WORKS(grid->GravateComo(files / "b.hdr", error, nullptr, nullptr));
        Tdem ascii;
        bool needs = false;
        ASSERT_WORKS(
            ascii.Importa_DEM(files / "a.asc", needs, error, &grid->projection, &grid->datum, nullptr));
        ASSERT_WORKS(ascii.GravateComo(files / "c.vdem", error, nullptr, nullptr));
        for (const char* file : {"a.bil", "b.DEM", "d.bil"}) {
            std::istringstream seen(
                ShellOutput("echo 10.5 90.5 | gdaltransform -output_xy -t_srs EPSG:4326 " + Base(file)));
            double longitude = 0, latitude = 0;
            seen >> longitude >> latitude;
            for (const Tdem* g : {grid.get(), &ascii}) {
                TPuntoCoord place;
                g->Obten_Coord(10, 90, place);
                EXPECT_NEAR(place.Lon(), longitude, kNear) << file;
                EXPECT_NEAR(place.Lat(), latitude, kNear) << file;
            }
        }
    }
}

TEST_F(GridFiles, DamagedOnesAreRefused) {
    Terrain().ByGdal(Base("a"));
    const std::string header = files.Lee("a.hdr");
    // Each line goes after a valid header and repeats one of its keys with a bad value. NROWS 102
    // is one row more than the 101 that the file of heights holds.
    for (const char* line :
         {"NROWS 2000000000\nNCOLS 2000000000\n", "NROWS 102\n", "XDIM 0\n", "XDIM nan\n", "NCOLS -5\n"}) {
        // Emptied each time, so that the message found afterwards belongs to this refusal.
        error = "";
        EXPECT_FALSE(Tdem().Lee(files.Set("a.hdr", header + line), error, nullptr)) << line;
        EXPECT_GT(error.strlen(), 0) << line;
    }
    // The good header has to be put back first, as the loop left a bad one in its place.
    ASSERT_WORKS(Read(files.Set("a.hdr", header))->GravateComo(files / "a.vdem", error, nullptr, nullptr));
    std::string larger = files.Lee("a.vdem");
    // Old and new text are both 17 characters long, so everything behind them stays at its
    // position and the number of rows alone is wrong.
    larger.replace(larger.find("NROWS         101"), 17, "NROWS      999999");
    EXPECT_FALSE(Tdem().Lee(files.Set("larger.vdem", larger), error, nullptr));
    // An altered file may be accepted or refused. If accepted, a height in the middle is asked
    // for, so that the data is used as well as the header.
    const auto survive = [&](const TStringNomFitx& file) {
        if (Tdem grid; grid.LeeEx(file, error, nullptr, false, "/nofilter")) At(grid, 2.05, 41.05);
    };
    ForEachMutation(header, 150, [&](const std::string& text) { survive(files.Set("a.hdr", text)); });
    ForEachMutatedFile("a.vdem", files.Lee("a.vdem"), 100, survive);
}

}  // namespace
