// Single steps of the factory.
#include "WithFactory.h"
#include "geocoding/sources/SourceFiles.h"
#include "mapimport/SourceJoining.h"
#include "mapimport/SourceReader.h"
#include "mapimport/navteq/StreetRules.h"
#include "mapimport/teleatlas/TInfoCarrilesVia.h"
#include "mapimport/teleatlas/TTablaSimplific.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"
#include "vectormaps/writer/TTextureMergerDN.h"

namespace {

// Lets a test state the geometry and columns of its shapefiles as CSV text.
class Pieces : public WithFactory {
protected:
    // ogr2ogr turns the CSV into name.shp with its table, and KEEP_GEOM_COLUMNS=NO keeps the WKT
    // text from becoming a column. Shell catches errors and warnings alike, so a mere warning
    // already fails the assertion.
    void Shapes(const std::string& name, const std::string& csv) {
        Write(name + ".csv", csv);
        ASSERT_EQ(Shell("ogr2ogr -oo KEEP_GEOM_COLUMNS=NO " + name + ".shp " + name + ".csv"), "");
    }
};

TEST_F(Pieces, JoinedFilesAreReadByAnotherProgram) {
    Shapes("a", "WKT,NAME\nPOINT Z (1 2 0),one\n");
    Shapes("b", "WKT,OTHER,NAME\nPOINT Z (5 -3 0),x,two\nPOINT Z (3 9 0),y,three\n");
    JoinShapes({In("a.shp"), In("b.shp")}, In("all.shp"), monitor);
    // The tables differ, as b has OTHER before NAME. With false that is an error, with true they
    // are joined all the same.
    EXPECT_THROW(JoinTables({In("a.dbf"), In("b.dbf")}, In("all.dbf"), false, monitor), std::runtime_error);
    JoinTables({In("a.dbf"), In("b.dbf")}, In("all.dbf"), true, monitor);
    EXPECT_THAT(
        Shell("ogrinfo -al all.shp"),
        testing::AllOf(HasSubstr("Count: 3"), HasSubstr("(1.000000, -3.000000) - (5.000000, 9.000000)"),
                       HasSubstr("three"), HasSubstr("POINT Z (3 9 0)")));
    // The header takes 100 bytes and each PointZ record 8 + 36, so the first record ends at byte
    // 144 and the cut at 170 falls into the second.
    Write("cut.shp", Read("b.shp").substr(0, 170));
    EXPECT_THAT([&] { JoinShapes({In("cut.shp")}, In("none.shp"), monitor); },
                testing::ThrowsMessage<std::runtime_error>(HasSubstr("record 2")));
    EXPECT_TRUE(FilesLike(In("."), "none*").empty());
}

TEST_F(Pieces, AJoinedFileIsMadeAgainWhenASourceChanges) {
    int made = 0;
    const auto join = [&] {
        MakeIfOutdated(In("all"), {In("part")}, [&] { Write("all", std::to_string(++made)); });
    };
    // Two of the three calls make the file: the first, although an "all" lies there already, and
    // the one after part has changed.
    Write("all", "left by another run"), Write("part", "1");
    join(), join();
    Write("part", "22");
    join();
    EXPECT_EQ(made, 2);
}

TEST_F(Pieces, ALinkTakesTheHighestNumberOfAMapElseTheMapItself) {
    // The number counts as a number: as text, south_9 would come after south_10. Neither north_old
    // nor northern is a numbered north, so north.vmap itself is taken.
    for (const char* map : {"north.vmap", "north_old.vmap", "northern.vmap", "south.vmap", "south_10.vmap",
                            "south_9.vmap", "wested1.vmap"})
        Write(map, "");
    for (const auto& [name, taken] :
         {std::pair("north", "north.vmap"), {"south", "south_10.vmap"}, {"west", "wested1.vmap"}})
        EXPECT_STREQ(BuscaUltimo(In(std::string(name) + ".vmap")).nom_fitx_ext(), taken);
}

TEST_F(Pieces, ASideWithHouseNumbersThatAnIndexCantHoldHasNone) {
    // 32767 is the largest signed 16-bit number and still fits. In the last row only the end,
    // 32799, is too large, yet the side loses both ends instead of keeping half a range.
    Shapes("streets", "WKT,FROM,TO\nPOINT (0 0),1,32767\nPOINT (0 0),70001,70099\nPOINT (0 0),32701,32799\n");
    SourceTable table;
    ASSERT_TRUE(table.Open(In("streets.dbf"), 0));
    for (const int row : {0, 1, 2}) {
        const auto [first, last] = HouseNumbers(table, row, "FROM", "TO");
        EXPECT_EQ(first, row ? 0 : 1);
        EXPECT_EQ(last, row ? 0 : 32767);
    }
}

TEST_F(Pieces, NavteqStreetsGetTheirSpeedsAndLayers) {
    Shapes("streets",
           "WKT,AR_TRAFF,AR_AUTO,AR_PEDEST,RAMP,URBAN\nPOINT (0 0),Y,Y,Y,N,Y\nPOINT (0 0),Y,Y,N,Y,N\nPOINT "
           "(0 0),Y,N,Y,N,N\nPOINT (0 0),N,N,N,N,N\n");
    SourceTable table;
    ASSERT_TRUE(table.Open(In("streets.dbf"), 0));
    // A layer of -1 stands for a false result of Calcula_Capa_Navteq, as in row 3, where no flag
    // is set.
    const struct {
        int row, roadClass, speed, adjusted, layer;
    } cases[] = {{0, 5, 15, 10, 6}, {0, 2, 80, 90, 1}, {1, 1, 100, 110, 1},
                 {1, 4, 12, 10, 3}, {2, 5, 40, 20, 8}, {3, 3, 50, 50, -1}};
    for (const auto& c : cases) {
        TPolilineaCoords line;
        // The class goes in as capa_id, which Calcula_Capa_Navteq replaces by the layer.
        // NavteqStreet works on line itself, so the results are read from there.
        line.capa_id = c.roadClass, line.RoutingInfo().speed = uint8_t(c.speed);
        const NavteqStreet street{line, table, c.row};
        street.Ajusta_Velocidad_Routing();
        EXPECT_EQ(line.ext_routing->speed, c.adjusted);
        EXPECT_EQ(street.Calcula_Capa_Navteq() ? line.capa_id : -1, c.layer);
    }
}

TEST(Lanes, AreLettersFromTheLeft) {
    TInfoCarrilesVia lanes;
    std::map<int, int> unknown;
    lanes.Anyade_Registro_LD("R11", 1), lanes.Anyade_Registro_LD("R01", 2),
        lanes.Anyade_Registro_LL("R10", 4), lanes.Anyade_Registro_LF("R11", 1);
    EXPECT_STREQ(lanes.Get_Lane_Info({}, false, unknown), "#b5j");
    EXPECT_STREQ(lanes.Get_Lane_Info({1, 2}, true, unknown), "#cB4B");
    // The records add up in the same object, now with three digits after the R. Of all the codes
    // only the 6 ends up in unknown.
    lanes.Anyade_Registro_LF("R010", 4), lanes.Anyade_Registro_LD("R001", 6),
        lanes.Anyade_Registro_LF("R001", 2);
    EXPECT_STREQ(lanes.Get_Lane_Info({}, false, unknown), "#b5z0dc");
    EXPECT_THAT(unknown, ElementsAre(std::pair(6, 1)));
}

TEST_F(Pieces, ElementsBetweenPlainJunctionsMakeOneRoad) {
    // Element n runs from node n to node n + 1, but the third one backwards.
    TTablaSimplific written, table;
    // An entry reads as a junction, its two elements, the nodes at their far ends and the
    // directions. {3, 3, 2, 4, 2, 1, -1} leads through node 3: from node 4 along element 3 as it
    // runs, then against element 2 to node 2.
    written.Anyade({4, 3, 4, 3, 5, -1, 1}), written.Anyade({2, 1, 2, 1, 3, 1, 1}),
        written.Anyade({3, 3, 2, 4, 2, 1, -1});
    written.Guarda(In("t.tabla_sim"));
    ASSERT_TRUE(table.Lee(In("t.tabla_sim")));
    TPolilineaCoords line;
    long long start = 0, end = 0;
    for (const int element : {3, 1, 4, 2}) {
        line.SetVertices(std::array{Place(element + (element == 3), 0), Place(element + (element != 3), 0)});
        // The elements come out of order, and only the fourth completes the road. It may run
        // either way, hence the sum 1 + 5 = 6 and the two sets of longitudes below.
        EXPECT_EQ(table.AnyadeTramo(line, element, start, end), element == 2);
    }
    ASSERT_EQ(line.puntos.Numero(), 5);
    EXPECT_EQ(start + end, 6);
    for (int i = 0; i < 5; i++) EXPECT_NEAR(line.puntos[i].Lon(), start == 1 ? 1 + i : 5 - i, 1e-6);
    // The first question about the road gets Exported, the next one, by another of its elements,
    // SentBefore. Element 9 is in no entry.
    EXPECT_EQ(table.BuscaVector(4, line), table.Exported);
    EXPECT_EQ(table.BuscaVector(1, line), table.SentBefore);
    EXPECT_EQ(table.BuscaVector(9, line), table.NotJoined);
}

TEST_F(Pieces, AMapIsAssembledFromCells) {
    Road("North-west", {{100, 1100}, {900, 1900}});
    ASSERT_TRUE(Vectors().GravateComo(In("cell.mpv"), error, nullptr, nullptr));
    TParamsCreateVect params;
    params.Anyade(0, 100, 2, 2);
    TMapaVectorialFastCreator writer;
    writer.layers = Vectors().features.capas;
    ASSERT_TRUE(writer.Crea(In("all.mpvf"), {At({0, 0}), At({2000, 2000})}, Vectors().features.proyeccion,
                            error, params));
    // The grid is 2 by 2, so 2 lies beyond the indexes 0 and 1. The road fills the north-west
    // quarter, which is cell 1, 0.
    EXPECT_FALSE(writer.AddCellMPV(0, 2, 0, In("cell.mpv"), "", error));
    ASSERT_TRUE(writer.AddCellMPV(0, 1, 0, In("cell.mpv"), "", error) && writer.Cierra(nullptr, error));
    OpenMap(In("all.mpvf"));
    TRectCoord found;
    TElementoGPS* first = nullptr;
    ASSERT_TRUE(map->vectorMap->Busca_Elemento_Capa(Street, found, first, nullptr));
    EXPECT_LT(Distancia(found.Centro(), At({500, 1500})), 2);
}

TEST(TextureAtlas, StacksTexturesInColumns) {
    const vector2D square[] = {{0, 0}, {1, 1}};
    TTextureMergerDN atlas;
    for (const int width : {250, 300, 600, 300}) atlas.Add("", square, 2, width, 100);
    atlas.Merge();
    // Places are fractions of 512 pixels. The two textures of width 300 lie at 0 and 100, the one
    // of 250 below them at 200, and 600 is too wide, so Get refuses it.
    for (int index = 0; const int top : {200, 0, -1, 100}) {
        vector2D placed[2];
        TColorIG colour;
        int count, area;
        EXPECT_EQ(atlas.Get(index++, placed, count, colour, area) ? placed[0].y * 512 : -1, top);
    }
}

}  // namespace
