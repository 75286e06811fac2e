/*
 * Checks that map cells survive being written and read in the versions and modes of their format.
 * Town and WithTexture build cells in memory, Guarda turns them into bytes, and Lee makes a new
 * cell from those, which is compared with the first. Bytes written by hand fix the layout itself,
 * and damaged ones must be refused or give a consistent cell.
 */
#include <gtest/gtest.h>

#include <random>

#include "drawing/bitmaps/TDibIG.h"
#include "support/Mutations.h"
#include "vectormaps/cell/TDibVect.h"

namespace {

constexpr int kRoadLayer = 7;
// Tells the writer which layer's lines are roads that routes may use.
bool Routes(int layer) { return layer == kRoadLayer; }
bool Read(TDibVect& cell, const std::string& bytes, const CellFormat& format) {
    return cell.Lee(ByteReader(std::string_view(bytes)), format);
}

// A background, a house, a shop, and so many roads.
TDibVect Town(int roads) {
    TDibVect cell;
    cell.rect = {1000, 2250, 6250, 5000};
    // The order of adding fixes the numbers used by the tests: 0 is the background, 1 the house, 2
    // the shop, and the roads follow from 3.
    cell.CreateBackgroundPoliLine(1);
    TPolilineaFast house, shop;
    house.Tipo = TPolilineaFast::Polygon, house.TipoCapa = 2, house.building = 0;
    cell.buildings.push_back({1250, 100, 0xF800});
    cell.Add(house, std::array<GridPoint, 4>{{{10, 10}, {40, 10}, {40, 30}, {10, 30}}}, "");
    shop.Tipo = TPolilineaFast::Point, shop.TipoCapa = 16383;
    // Bars divide the text: the name comes first and the web address last, with an empty piece
    // between.
    cell.Add(shop, std::array<GridPoint, 1>{{{4093, 2}}}, "Bread@home|555||example.org");
    // The fixed seed gives the same town each time.
    std::mt19937 random(1);
    for (int i = 0; i < roads; i++) {
        TPolilineaFast road;
        road.TipoCapa = kRoadLayer, road.IdPoly = i ? 100 + i : 0xFFFFF0, road.Speed = 15;
        // Road 1 alone has a direction, a tunnel, a height and lanes, so its neighbours show
        // whether these leak into other roads.
        road.SentidoInverso = i == 1, road.EsTunel = i == 1, road.H2 = int8_t(i == 1 ? -2 : 0);
        if (i == 1) road.NumCarriles = 2, road.firstLane = 0, cell.laneWords = {0x6001, 0x8204};
        std::vector<GridPoint> line(2 + i % 9);
        // Roads with odd numbers spread over the whole width while the others stay within nine
        // units, so both long and short steps are stored.
        for (GridPoint& p : line)
            p = {uint16_t(2 + random() % (i % 2 ? 4092 : 9)), uint16_t(2 + random() % 50)};
        cell.Add(road, line, i < 2 ? "High Street" : "");
    }
    return cell;
}

TEST(Cell, ComesBackInEveryVersionAndMode) {
    for (const int roads : {3, 400})  // the shorter form of the headers differs
        for (int version = CellFormat::WithSpeeds; version <= CellFormat::Newest; version++)
            for (const int mode : {CellFormat::Unframed, CellFormat::Zipped, CellFormat::Plain}) {
                SCOPED_TRACE(testing::Message()
                             << roads << " roads, version " << version << ", mode " << mode);
                const TDibVect town = Town(roads);
                std::string bytes;
                DString error;
                ASSERT_TRUE(town.Guarda(bytes, {mode, version}, Routes, error)) << error.c_str();
                TDibVect cell;
                ASSERT_TRUE(Read(cell, bytes, {mode, version}));
                // The first four points belong to the background and are left out of the
                // comparison.
                EXPECT_TRUE(
                    std::ranges::equal(std::span(cell.points).subspan(4), std::span(town.points).subspan(4)));
                EXPECT_EQ(cell.NombrePolilinea(cell.features[2]), "Bread@home");
                EXPECT_EQ(cell.NombrePolilinea(cell.features[2], TDibVect::Url), "example.org");
                EXPECT_EQ(cell.features[3].IdPoly, 0xFFFFF0);
                const TPolilineaFast& road = cell.features[4];
                EXPECT_EQ(cell.NombrePolilinea(road), "High Street");
                EXPECT_EQ(road.IdPoly, 101);
                // Versions before 15 bring the speed 15 back as 14, and they keep no lanes.
                EXPECT_EQ(road.Speed, version == 15 ? 15 : 14);
                EXPECT_EQ(cell.laneWords, version == 15 ? town.laneWords : std::vector<uint16_t>());
                // Direction, tunnel, height and buildings are not expected of the older versions.
                if (version < CellFormat::WithBuildings) continue;
                EXPECT_TRUE(road.SentidoInverso && road.EsTunel && road.H2 == -2);
                EXPECT_EQ(cell.buildings.at(cell.features[1].building).top, 1250);
            }
}

TEST(Cell, IsReadFromBytesWrittenByHand) {
    // 0, 0, 1000, 1000
    const std::string corners(
        "\0\0\0\0"
        "\0\0\0\0"
        "\0\0\x7A\x44"
        "\0\0\x7A\x44",
        16);
    // Version 9: raw points (2, 2) and (4093, 2), one raw header of layer 5 with two points and a name.
    const std::string old = '\1' + corners +
                            std::string(
                                "\2\0\0\0"
                                "\x02\x20\x00"
                                "\xFD\x2F\x00"
                                "\1\0\0\0"
                                "\x05\x80\x00\x20\x03\0\0"
                                "\4\0\0\0"
                                "A\0\0\0"
                                "\0\0\0\0",
                                33);
    TDibVect line;
    ASSERT_TRUE(Read(line, old, {CellFormat::Unframed, 9}));
    EXPECT_EQ(line.features.at(0).TipoCapa, 5);
    EXPECT_EQ(line.features[0].IdPoly, 6);
    EXPECT_EQ(line.NombrePolilinea(line.features[0]), "A");
    // The coordinate 4093 is the far edge of the cell, so it maps to the corner at 1000.
    EXPECT_DOUBLE_EQ(line.GetPoint(1).x, 1000);

    // Version 15: 19 bytes (stored as 2307 = 0x903) that hold only a background of layer 9.
    const std::string sea = std::string(
                                "\3\x03\x09\0"
                                "\2\x25\0",
                                7) +
                            corners;
    TDibVect cell;
    ASSERT_TRUE(Read(cell, sea, {CellFormat::Plain, 15}));
    EXPECT_EQ(cell.features.at(0).TipoCapa, 9);
    EXPECT_EQ(cell.points[0], (GridPoint{4093, 4093}));
    std::string written;
    DString error;
    // Writing the cell again must give the same bytes, not merely an equal cell.
    EXPECT_TRUE(cell.Guarda(written, {CellFormat::Plain, 15}, Routes, error));
    EXPECT_EQ(written, sea);
}

// A roof with a picture, whose corners lie at different heights.
TDibVect WithTexture() {
    TDibVect cell;
    cell.rect = {0, 1000, 1000, 0};
    cell.texture = std::make_shared<TDibIG>();
    cell.texture->Crea(16, -8, 24);
    cell.texture->SetPixel(3, 1, TColoresIG::LtRed, -1);
    // Texels and heights go with the points by index. The four heights all differ, so a mix-up of
    // corners would show.
    cell.texels = {{0, 0}, {0.5f, 0}, {0.5f, 0.25f}, {0, 0.25f}};
    cell.heights = {100, 200, 300, 400};
    cell.buildings.push_back({.top = 900,
                              .landmark = 7,
                              .roofType = CellBuilding::SlopingRoof,
                              .texelCount = 4,
                              .firstHeight = 0});
    TPolilineaFast roof;
    roof.Tipo = TPolilineaFast::Polygon, roof.building = 0;
    cell.Add(roof, std::array<GridPoint, 4>{{{10, 10}, {40, 10}, {40, 30}, {10, 30}}}, "tower.3di");
    return cell;
}

TEST(Cell, TexturesStayOnTheirCorners) {
    for (const int version : {13, 14, 15}) {
        SCOPED_TRACE(version);
        const TDibVect before = WithTexture();
        std::string bytes;
        DString error;
        ASSERT_TRUE(before.Guarda(bytes, {CellFormat::Zipped, version}, Routes, error)) << error.c_str();
        TDibVect after;
        ASSERT_TRUE(Read(after, bytes, {CellFormat::Zipped, version}) && after.texture);
        EXPECT_EQ(after.texture->Width(), 16);
        EXPECT_TRUE(after.buildings.at(0).landmark == 7 &&
                    after.buildings[0].roofType == CellBuilding::SlopingRoof);
        for (int i = 0; i < 4; i++) {
            // The corners may come back in another order, so each is looked up by its place; no
            // two of them share one.
            const int was = int(std::ranges::find(before.points, after.points.at(i)) - before.points.begin());
            EXPECT_EQ(after.heights.at(i), before.heights.at(was));
            EXPECT_EQ(after.texels.at(i).x, before.texels[was].x);
        }
    }
}

TEST(Cell, SurvivesDamage) {
    // The minus sign picks the cell with a texture; its version is the absolute value, 15.
    for (const int version : {10, 13, 15, -15}) {
        std::string bytes;
        DString error;
        const TDibVect whole = version < 0 ? WithTexture() : Town(60);
        const CellFormat format{CellFormat::Plain, std::abs(version)};
        ASSERT_TRUE(whole.Guarda(bytes, format, Routes, error));
        ForEachMutation(bytes, 400, [&](const std::string& damaged) {
            TDibVect cell;
            // Refusing the bytes is a good answer. A cell that is accepted must not have features
            // that reach beyond its points.
            if (!Read(cell, damaged, format)) return;
            for (const TPolilineaFast& f : cell.features)
                ASSERT_LE(f.firstPoint + f.NumPunts, std::ssize(cell.points));
        });
    }
}

TEST(Cell, HeadingsMeetAtNorth) {
    // The difference goes across north: from 359 to 1 is 2, not 358.
    EXPECT_DOUBLE_EQ(TDibVect::Calc_Diferencia_Rumbos(359, 1, 1), 2);
    // With 0 the lines may run either way, so 178 apart counts as 2. With -1 one heading is turned
    // round, and equal ones are 180 apart.
    EXPECT_DOUBLE_EQ(TDibVect::Calc_Diferencia_Rumbos(179, 1, 0), 2);
    EXPECT_DOUBLE_EQ(TDibVect::Calc_Diferencia_Rumbos(1, 1, -1), 180);
}

}  // namespace
