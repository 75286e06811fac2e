/*
 * Builds road networks from drawn lines and checks them mainly by routing: the length of a route
 * tells which roads were joined and which way it took. Tests draw roads, call Build, and then ask
 * for routes or look into the cells and links of the network. Build has to come after the roads it
 * should include. Some tests also save and reopen the map, or stop the creation half way.
 */
#include "WithRoads.h"

namespace {

using Creation = WithRoads;

TEST_F(Creation, LinesMeetAtInnerVerticesOnlyWithIntersections) {
    Road("A", {{-100, 0}, {0, 0}, {100, 0}});
    // B passes 20 cm from A's inner vertex, near enough to count as the same place.
    Road("B", {{0, -600}, {0, 0.2}, {0, 600}});
    Road("C", {{100, 0.2}, {200, 0}});
    Build({});
    // Only ends become nodes: -100, 200 and the two of B, and one at 100 that A and C share.
    EXPECT_EQ(Network().NodeCount(), 5);
    EXPECT_NEAR(Metres({-100, 0}, {200, 0}), 300, 2);
    EXPECT_FALSE(Find(Spot(-100, 0), Spot(0, 600)));
    EXPECT_STREQ(error, PtrIdiomaDef->MovingMap[129]);
    Build();
    // Now A and B are joined in the middle: 100 metres along A and 600 along B.
    EXPECT_NEAR(Metres({-100, 0}, {0, 600}), 700, 2);
}

TEST_F(Creation, AJunctionKeepsAllItsRoads) {
    constexpr int kLines = 8;
    const auto tip = [](int i) {
        // Tips lie 22.5 degrees apart, and i + 8 is opposite i. With 16 arms at one node, each
        // route is 300 metres in and 300 out.
        return Spot(std::cos(i * std::numbers::pi / kLines), std::sin(i * std::numbers::pi / kLines)) * 300;
    };
    for (int i = 0; i < kLines; i++) Road(DString() << i, {tip(i), {0, 0}, tip(i + kLines)});
    Build();
    for (int i = 1; i < 2 * kLines; i++) {
        EXPECT_NEAR(Metres(tip(0), tip(i)), 600, 3) << i;
        EXPECT_LE(Instructions().size(), 1u) << i;
    }
}

TEST_F(Creation, EveryLinkGivesItsShapeAnywhereAndInEveryFile) {
    for (const vector2D place : {vector2D(9.5, 47.1), {25, 65}, {150.3, -33.8}})
        for (const char* file : {"", "saved.mpv", "saved.mpvf"}) {
            SCOPED_TRACE(std::to_string(place.x) + file);
            Maps().Vacia(), map = nullptr, origin = place;
            Road("Goes", {{-900, 0}, {-900, 300}});
            Road("Ring", {{0, 0}, {400, 0}, {400, 400}, {0, 400}, {0, 0}}, Street, 1);
            Road("Lollipop", {{0, 0}, {-300, 0}, {-600, 0}, {-600, 300}, {-300, 300}, {-300, 0}});
            Road("Far", {{400, 400}, {9000, 400}, {9000, 12000}});
            Build();
            // Ring, Lollipop and Far move up to 0, 1 and 2, then Ring goes behind the others, so a
            // link that kept its old index would give the wrong shape.
            Vectors().features.Elimina(0);  // links follow their lines to other places
            Vectors().features.MoveFeature(0, 2);
            if (*file) SaveAndReopen(file);
            // Ring is one-way, so 200 metres back along its last side are not allowed: 400 + 400 +
            // 400 + 200.
            EXPECT_NEAR(Metres({0, 0}, {0, 200}), 1400, 15);
            EXPECT_NEAR(Metres({0, 300}, {100, 0}), 400, 15);
            EXPECT_NEAR(Metres({0, 0}, {-600, 100}), 700, 15);
            // Lollipop's loop is entered at (-300, 0), and going north first is shorter: 300 + 300
            // + 200 against 600 + 300 + 100.
            EXPECT_NEAR(Metres({0, 0}, {-500, 300}), 800, 15);
            // 800 along Ring, then 8600 east and 1600 north on Far.
            EXPECT_NEAR(Metres({0, 0}, {9000, 2000}), 11000, 25);  // far from all nodes
        }
}

TEST_F(Creation, CellsAreSplitUntilTheyFit) {
    Grid(70, 50);
    // 0 leaves the choice to the creator, which stays within 1000. A limit of 100000 is above the
    // 4900 nodes, yet the grid must still be split to keep each cell within 4096 links.
    for (const auto& [maxNodes, largest] : {std::pair(0, 1000), {100, 100}, {100000, 2451}}) {
        Build({.useIntersections = true, .maxNodes = maxNodes});
        ASSERT_EQ(Network().NodeCount(), 4900);
        for (int cell = 0; cell < Network().CellCount(); cell++) {
            EXPECT_LE(Network().Numero_Nodos_Celda(cell), largest);
            EXPECT_LE(Network().Carga(cell)->links.size(), 4096u);
        }
        EXPECT_NEAR(Metres({0, 0}, {3450, 3450}), 6900, 10);
    }
}

TEST_F(Creation, SpeedsAreCapped) {
    Road("", {{0, 0}, {1000, 0}}, Motorway).RoutingInfo().speed = 160;
    Build();
    float speed = 0;
    int category = 0;
    ASSERT_TRUE(Network().BuscaVelocidadTramo(0, 0, speed, category));
    // The network gives metres per second; 3.6 turns them into km/h, and 160 has become 155.
    EXPECT_NEAR(speed * 3.6, 155, 0.01);
}

TEST_F(Creation, AFailureOrCancelLeavesNoNetwork) {
    Road("", {{0, 0}, {100, 0}}, 77);
    EXPECT_FALSE(TRedCreator().Crea_InformacionRed(*map, Network(), monitor, {}, error));
    EXPECT_STREQ(error, TRedCreator::kNoRoads);

    struct Impatient : TRedCreator {
        // Cancels in the middle of the creation, when part of the work is already done.
        void Trata_Signpost_Info(RoadPieces&, TMonitorProc& monitor) override { monitor.Cancelar(); }
    };
    Grid(3, 100);
    // The first failure left its message here. A cancel must return false without writing one.
    error = "";
    EXPECT_FALSE(Impatient().Crea_InformacionRed(*map, Network(), monitor, {}, error));
    EXPECT_STREQ(error, "");
    EXPECT_FALSE(map->vectorMap->HayInfoRed());
}

TEST_F(Creation, TheFastNetworkIsSimplified) {
    const std::vector<std::pair<std::vector<Spot>, int>> roads = {
        {{{0, 0}, {6000, 0}}, MainRoad},          {{{6000, 0}, {12000, 100}}, MainRoad},  // passed through
        {{{6000, 0}, {6000, 4900}}, MainRoad},                                            // a short dead end
        {{{12000, 100}, {12150, 100}}, MainRoad},                                         // near nodes
        {{{12150, 100}, {20000, 100}}, Motorway}, {{{22000, 100}, {40000, 100}}, Ferry}};
    for (const auto& [spots, layer] : roads) Road("", spots, layer).nivel = 1;
    Build({.level = 1});
    std::vector<int> lengths;
    // Lengths in hundreds of metres, rounded: 6000 + 6001 + 150 make one link of 122. The dead end
    // of 4900 is missing, and 20 is the gap between motorway and ferry, where no road was drawn.
    for (const TUnion2& link : Network(true).Carga(0)->links) lengths.push_back((link.Metres() + 50) / 100);
    EXPECT_THAT(lengths, testing::UnorderedElementsAre(122, 78, 20, 180));
    // Level 1 builds the fast network alone.
    EXPECT_FALSE(Network().EsOk());
}

TEST_F(Creation, TheFirstTrafficCodeOfACellIsKept) {
    Road("", {{0, 0}, {100, 0}}).RoutingInfo().tmc = "+E12+01234";
    Road("", {{100, 0}, {200, 0}});
    Build({.createTMC = true});
    EXPECT_EQ(std::filesystem::file_size(raiz / "roads.TMCTables.dat"), 30u);
    SaveAndReopen("coded.mpvf");
    DString code;
    // This place is on the second road, which has no code; the first road's code must not be given
    // for it.
    EXPECT_FALSE(Network().GetIdTMC(At({150, 0}), 1, code));
    ASSERT_TRUE(Network().GetIdTMC(Network().GetNodoCoords(1), 0, code));
    EXPECT_STREQ(code, "+E12+01234");
}

}  // namespace
