/*
 * Builds road networks, writes them to map files and reads them back, to check the older format
 * versions, files with damaged bytes and the cache of cells. A network is divided into cells that
 * are read when a request first needs them, so opening a file and finding a route fail separately.
 * The last test stands apart and checks the text of the size statistics.
 */
#include <fstream>
#include <random>

#include "WithRoads.h"
#include "files/io/TFicheroThreaded.h"
#include "mapimport/TMapStats.h"
#include "routing/network/CellCoding.h"
#include "routing/network/TCacheCeldasRedMapa.h"

namespace {

using NetworkFile = WithRoads;

// Binary mode keeps each index in the string equal to the offset in the file, which the damage
// test relies on.
std::string Bytes(const char* file) {
    std::ifstream in(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

TEST_F(NetworkFile, EveryVersionIsReadAsItWasWritten) {
    // Adds a compulsory turn from link 0 to link 2 at the junction, which forbids link 1 to those
    // who come that way, and a signpost on link 2.
    struct WithRules : TRedCreator {
        void Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc&) override {
            Anyade_Maniobra_Obligada(0, pieces[0].end, 2);
            Anyade_Info_Signpost_Nodo(0, pieces[0].end, 2, "Vaduz, Zürich");
        }
    };
    TExtRoutingInfo& in = Road("In", {{0, -100}, {0, 0}}, Street, 1).RoutingInfo();
    in.speed = 35, in.flags = in.Toll;
    Road("Left", {{0, 0}, {-100, 0}});
    // 70000 m is more than 16 bits can count in metres, so the distance check below would notice a
    // cut-off length.
    Road("Right", {{0, 0}, {70000, 0}}, Motorway);
    for (const auto& [version, compression] :
         {std::pair(55, 1), {56, 1}, {57, 1}, {57, 8}, {58, 1}, {59, 8}}) {
        SCOPED_TRACE(version);
        // A new creator for each round, because Build takes it over by move.
        WithRules creator;
        creator.compression = compression;
        Network().version = version;
        Build({}, std::move(creator));
        TNodoMapa3 junction, start;
        ASSERT_EQ(Network().GetNodo3(Network().NodeCount() - 2, junction), 3);
        Network().GetNodo3(junction.vecinos_node_tramo(0), start);
        EXPECT_LT(Distancia(start.GetCoords(), At({0, -100})), 0.5);
        EXPECT_EQ(start.vecinos_speed(0), version == 59 ? 7 : 6);
        EXPECT_TRUE(start.Link(0).toll);
        // The road in is one way, so the link back along it has speed 0.
        EXPECT_EQ(junction.vecinos_speed(0), 0);
        EXPECT_EQ(junction.vecinos_cat(2), ROAD_Highway);
        EXPECT_NEAR(junction.vecinos_dist(2), 70000, 3);
        EXPECT_EQ(junction.GetPermisos(0, 1), TURN_Forbidden);
        EXPECT_EQ(junction.GetPermisos(0, 2), TURN_Allowed);
        EXPECT_STREQ(Network().vecinos_signpost(junction.id, 2), version >= 57 ? "Vaduz, Zürich" : "");
    }
}

TEST_F(NetworkFile, OpeningReadsNoCellAndADamagedOneFailsOnlyItsRequests) {
    Grid(20, 100);
    Build({.useIntersections = true, .maxNodes = 50});
    const TStringNomFitx file = SaveAndReopen("grid.mpvf");
    EXPECT_TRUE(Network().LoadedCells().empty());
    Maps().Vacia();

    // The cell table begins 58 bytes after the start of the marker: 12 + 38 + 8. The check that
    // its first entry starts at node 0 confirms the position.
    constexpr size_t kSetHead = 12, kNetworkHead = 38, kTmcHead = 8;
    const std::string whole = Bytes(file);
    const size_t table = whole.find("\x12\x45\x89\xff") + kSetHead + kNetworkHead + kTmcHead;
    TCeldaNodosV9 first;
    std::memcpy(&first, &whole[table], sizeof first);
    ASSERT_EQ(first.firstNode, 0);
    std::string damaged = whole;
    // The replacement has the same length, so the positions of all other cells stay valid.
    damaged.replace(first.position, first.packedSize, first.packedSize, '\xff');
    std::ofstream(file.c_str(), std::ios::binary) << damaged;
    OpenMap(file);
    EXPECT_FALSE(Find(Spot(0, 0), Spot(200, 0)));
    EXPECT_STREQ(error, "Error Accessing Map file");
    EXPECT_NEAR(Metres({1900, 1900}, {1700, 1900}), 200, 3);

    std::mt19937 random(1);
    // Every third round changes a byte among the 200 after the set head, which cover the network
    // head and the start of the table. The others change one within the first cell's packed data.
    for (int round = 0; round < 150; round++) {
        Maps().Vacia();
        damaged = whole;
        const size_t from = round % 3 ? first.position : table - kTmcHead - kNetworkHead;
        damaged[from + random() % (round % 3 ? first.packedSize : 200)] = char(random());
        std::ofstream(file.c_str(), std::ios::binary) << damaged;
        auto opened = std::make_unique<TMapa>(&Maps());
        if (!opened->Lee(file, error, &monitor) ||
            !Maps().Anyade_Chart(opened.get(), error, &monitor, nullptr))
            continue;
        // The map belongs to the unique_ptr until Maps() has accepted it, so a refused one is
        // freed on continue. The result of Find doesn't matter here, only that it returns.
        map = opened.release();
        Find(Spot(50, 0), Spot(900, 450));
    }
}

TEST_F(NetworkFile, CellsInUseOutliveASmallCache) {
    Grid(20, 100);
    Build({.useIntersections = true, .maxNodes = 20});
    // The route crosses many cells with room for one, so cells in use must stay until the search
    // lets them go; afterwards a single one is left.
    const size_t capacity = std::exchange(CacheCeldasRed().capacity, 1);
    EXPECT_NEAR(Metres({0, 0}, {1900, 1900}), 3800, 5);
    EXPECT_EQ(Network().LoadedCells().size(), 1u);
    CacheCeldasRed().capacity = capacity;
}

TEST(MapStats, ReportsSharesTotalsAndTheRemainder) {
    TMapStats root("Map");
    root.Add(1000LL);
    root.SumarizeIt(false);
    root.Add("Cell").Add(100LL).AddOriginalSize(400);
    // The hidden entry isn't listed but counts in the totals: 100 + 300 = 400, which is 40% of
    // 1000 and leaves 600 unknown.
    root.Add("Cell").Add(300LL).HideIt();
    DString text;
    root.ToString(text, false);
    EXPECT_STREQ(
        text,
        "\r\nMap\r\n Size: 1000\r\n Unknown Size: 600"
        "\r\n\tCell\r\n\t Size: 100 Original Size: 400 %Compression Ratio: 25.0% %Size (Parent): 10.0% %Size "
        "(Total): 10.0%"
        "\r\n\tTotal Map [Num Elements: 2]\r\n\t Size: 400 %Size (Parent): 40.0% %Size (Total): 40.0%");
}

}  // namespace
