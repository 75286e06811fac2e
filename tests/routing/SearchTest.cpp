/*
 * Builds small networks in metres and compares the length of the route found with one worked out
 * by hand, for various vehicles, options and obstacles. Wishes go into Config before the search,
 * and Metres runs it and returns the length, so the figure tells which road was taken. Other tests
 * cover the queue of candidates, networks on two levels, joined maps and edited speeds. The thread
 * tests follow a fixed order: request a route, wait until the worker is idle, then take the result
 * over.
 */
#include <fstream>
#include <random>
#include <thread>

#include "WithRoads.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "geocoding/TListaGeoCodes.h"
#include "routing/search/TAlternativasRuta.h"
#include "routing/search/TArbolCandidatos.h"
#include "routing/search/TThreadDetallado.h"
#include "routing/search/TThreadRouting.h"

namespace {

using Search = WithRoads;
// Headings are radians clockwise from north.
constexpr float kEast = std::numbers::pi / 2, kWest = 3 * kEast;

// Polls without a time limit, so it returns only when the worker stops being busy.
void WaitFor(const RoutingWorker& worker) {
    while (worker.Busy()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

TEST(Candidates, TheCheapestComesFirstAndOfEqualOnesTheEarliest) {
    TArbolCandidatos candidates;
    std::multimap<float, int> expected;  // keeps equal ones in their order
    std::mt19937 random(8);
    float cost = 0;
    for (int number = 0; number < 5000; number++) {
        // New costs are never below the last one taken, as in a search that spreads outwards.
        // Whole numbers below 300 make equal costs frequent, which tests their order.
        const float next = cost + float(random() % 300);
        candidates.Anyade(next, number), expected.emplace(next, number);
        // About a third of the rounds only add, so the queue keeps growing and the loop after this
        // one has plenty to drain.
        if (random() % 3 == 0) continue;
        const auto taken = candidates.Saca_Menor();
        ASSERT_EQ(std::pair(taken.cost, taken.number),
                  std::pair(expected.begin()->first, expected.begin()->second));
        expected.erase(expected.begin());
        cost = taken.cost;
    }
    while (!expected.empty()) {
        ASSERT_EQ(candidates.Saca_Menor().number, expected.begin()->second);
        expected.erase(expected.begin());
    }
    EXPECT_TRUE(candidates.Empty());
}

TEST_F(Search, EachWishGetsItsOwnRoad) {
    Road("West", {{-200, 0}, {0, 0}});
    Road("East", {{3000, 0}, {3200, 0}});
    Road("Path", {{0, 0}, {3000, 0}}, Footpath);
    Road("Lane", {{0, 0}, {1500, 300}, {3000, 0}}).RoutingInfo().net_category = 3;
    TExtRoutingInfo& toll = Road("Toll", {{0, 0}, {1500, -600}, {3000, 0}}, Motorway).RoutingInfo();
    toll.flags = toll.Toll, toll.net_category = 3;
    Road("Free", {{0, 0}, {1500, 900}, {3000, 0}}, MainRoad).RoutingInfo().net_category = 3;
    Build();
    // Each length names one road, with 400 m for both ends: the lane has 2 x 1530 + 400 = 3459,
    // the toll road 3631, the free road 3899 and the path 3400. By car the lane is the shortest
    // and the toll road the fastest; without tolls the free road wins.
    const struct {
        int options, fastest;
        double metres;
    } wishes[] = {{kByCar, 0, 3459},
                  {kByCar, 1, 3631},
                  {kByCar & ~ROUTE_Tolls, 1, 3899},
                  {ROUTE_OnFoot | ROUTE_AgainstOneWay, 0, 3400}};
    for (const auto& wish : wishes) {
        Config->Rutas.Params_Shortest_Route = wish.options;
        Config->Rutas.Algorithm_Shortest_Route = wish.fastest;
        EXPECT_NEAR(Metres({-200, 0}, {3200, 0}), wish.metres, 5) << wish.options << " " << wish.fastest;
    }
}

TEST_F(Search, ATollDrawsNobodyToARoad) {
    enum Vehicle : int { Foot, Bicycle };
    // Lays two footpaths between the same ends, one with a toll, and bends one of them to make it
    // longer. A street at each end connects them.
    const auto pair = [&](double north, double tollBow, double freeBow) {
        TExtRoutingInfo& toll =
            Road("Toll", {{0, north}, {500, north + tollBow}, {1000, north}}, Footpath).RoutingInfo();
        toll.flags = toll.Toll;
        Road("Free", {{0, north}, {500, north - freeBow}, {1000, north}}, Footpath);
        for (const double west : {-200, 1000}) Road("End", {{west, north}, {west + 200, north}});
    };
    pair(0, 0, 300), pair(5000, 300, 0);
    Build();
    Config->Rutas.Algorithm_Shortest_Route = 1;
    Config->TiempoReal.Vehicle_Type = Foot;
    Config->Rutas.Params_Shortest_Route = ROUTE_OnFoot | ROUTE_AgainstOneWay;
    // The walker avoids the straight toll path and takes the bow: 2 x 583 + 400 = 1566.
    EXPECT_NEAR(Metres({-200, 0}, {1200, 0}), 1566, 5);
    Config->TiempoReal.Vehicle_Type = Bicycle;
    Config->Rutas.Params_Shortest_Route = 0;
    // Here the free path is the straight one, so the cyclist must not be drawn to the toll path
    // with its bow.
    EXPECT_NEAR(Metres({-200, 5000}, {1200, 5000}), 1400, 5);
}

TEST_F(Search, AFastRoadForWalkersIsAStreetToCyclistsAndItsTollKeepsOnlyWalkersOff) {
    enum Vehicle : int { Foot, Bicycle, Car };
    TExtRoutingInfo& cycleway = Road("Cycleway", {{0, 0}, {1000, 0}}, Footpath).RoutingInfo();
    cycleway.speed = 18, cycleway.flags = cycleway.Toll;
    // Round by the street it is 200 + 300 + 1000 + 300 + 200 = 2000 m, along the cycleway 1400.
    Road("Street", {{-200, 0}, {0, 0}, {0, 300}, {1000, 300}, {1000, 0}, {1200, 0}});
    Build();
    // The plus turns the option into an int, so that the tuple's type also fits the rows with a
    // plain 0.
    for (const auto& [vehicle, options, metres] :
         {std::tuple(Foot, +ROUTE_OnFoot, 2000), {Bicycle, 0, 1400}, {Car, 0, 2000}}) {
        Config->TiempoReal.Vehicle_Type = vehicle;
        Config->Rutas.Params_Shortest_Route = options;
        EXPECT_NEAR(Metres({-200, 0}, {1200, 0}), metres, 5) << vehicle;
    }
}

TEST_F(Search, AShortPieceOfAnAvoidedRoadSparesALongWayRound) {
    Grid(12, 100);
    // The bridge has only 200 m of motorway, while the way round the lake makes the trip 12900 m
    // instead of 1700.
    Road("Bridge", {{1100, 500}, {1300, 500}}, Motorway);
    Road("Other bank", {{1300, 500}, {1800, 500}});
    Road("Round the lake", {{1100, 1100}, {1100, 6000}, {1800, 6000}, {1800, 500}});
    Build();
    Config->Rutas.Params_Shortest_Route = kByCar & ~ROUTE_Highways;
    EXPECT_NEAR(Metres({0, 500}, {1700, 500}), 1700, 5);
}

TEST_F(Search, ASideStreetSparesALongerDriveRoundByTheMainRoad) {
    // The side street gives 100 + 285 + 100 = 485 m, the main road 1685 m. The yard adds a
    // junction on the way, so the side street is passed in two links.
    Road("Side street", {{0, 0}, {50, 0}, {285, 0}}).RoutingInfo().net_category = 3;
    Road("Yard", {{50, 0}, {50, -50}});
    Road("Main road", {{0, -200}, {0, 0}, {0, 600}, {285, 600}, {285, 0}, {285, -200}}, MainRoad)
        .RoutingInfo()
        .net_category = 0;
    Build();
    Config->Rutas.Algorithm_Shortest_Route = 1;
    EXPECT_NEAR(Metres({0, -100}, {285, -100}), 485, 5);
}

TEST_F(Search, OneWayStreetsHoldAlsoWithinOneLink) {
    Road("One way", {{0, 0}, {500, 50}, {1000, 0}}, Street, 1);
    Road("Back", {{1000, 0}, {1000, -300}, {0, -300}, {0, 0}});
    Build();
    // Both points lie on the same link, so the direction must be checked within it and not just at
    // its ends. Forwards it is 2 x 301.5 = 603 m; backwards one has to drive to the end and round
    // by the other road, 2002 m.
    EXPECT_NEAR(Metres({200, 20}, {800, 20}), 603, 2);
    EXPECT_EQ(route.Numero(), 2);
    EXPECT_NEAR(Metres({800, 20}, {200, 20}), 2002, 3);
    Config->Rutas.Params_Shortest_Route = ROUTE_AgainstOneWay;
    EXPECT_NEAR(Metres({800, 20}, {200, 20}), 603, 2);
}

TEST_F(Search, TheHeadingAndForbiddenTurnsAreDrivenRound) {
    Grid(3, 100);
    Build();
    EXPECT_NEAR(Metres({150, 100}, {0, 100}, kWest), 150, 2);
    // Facing east, the driver can't turn on the spot: 50 m on to the crossing, then 100 + 200 +
    // 100 round the block.
    EXPECT_NEAR(Metres({150, 100}, {0, 100}, kEast), 450, 3);

    Maps().Vacia(), map = nullptr;
    TExtRoutingInfo& from = Road("From", {{0, -100}, {0, 0}}).RoutingInfo();
    // The restriction names the id of the road that may not be entered at this road's end. The
    // trip goes once round the block and comes back from another side: 100 + 400 + 100. In the
    // opposite direction nothing is forbidden, hence 200.
    from.id = 1, from.end_restrict_1 = 2;
    Road("Left", {{0, 0}, {-100, 0}}).RoutingInfo().id = 2;
    Road("Block", {{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}});
    Build();
    SaveAndReopen("banned.mpvf");
    EXPECT_NEAR(Metres({0, -100}, {-100, 0}), 600, 5);
    EXPECT_NEAR(Metres({-100, 0}, {0, -100}), 200, 3);
}

TEST_F(Search, EndsOffTheRoads) {
    Road("Road", {{0, 0}, {1000, 0}, {1000, 1000}});
    Road("Side", {{1000, 0}, {2000, 0}});
    Build();
    EXPECT_NEAR(Metres({100, 55}, {1100, 500}), 55 + 1400 + 100, 3);
    EXPECT_THAT(Instructions(), ElementsAre(NAV_NowOnRoad, NAV_TurnLeft, NAV_NowOffRoad));
    const TRutaOnRoad& path = *route.roadPath;
    EXPECT_NEAR(path[0].leg.duration, 55, 1);  // on foot
    // The last entry is the end itself, so the leg that leaves the road is the one before it.
    EXPECT_NEAR(path[path.Numero() - 2].leg.duration, 100, 1);
    EXPECT_NEAR(path.DistanciaTotal(), 55 + 1400 + 100, 3);
    // Two points close together and far from the road are joined by a straight line, without a
    // path on roads.
    EXPECT_NEAR(Metres({100, 500}, {130, 500}), 30, 1);
    EXPECT_FALSE(route.roadPath);
    EXPECT_FALSE(Find(Spot(0, 9000), Spot(0, 0)));
    // Start and destination have messages of their own when no road is near them.
    EXPECT_STREQ(error, PtrIdiomaDef->MovingMap[170]);
    EXPECT_FALSE(Find(Spot(0, 0), Spot(0, 9000)));
    EXPECT_STREQ(error, PtrIdiomaDef->MovingMap[169]);
    EXPECT_NEAR(Metres({0, 0}, {0, 0}), 0, 1);
}

TEST_F(Search, AWayEndsOnTheNextRoadWhereTheNearestHelpsOnlyOthers) {
    Road("Street", {{0, 0}, {200, 0}, {400, 0}, {1000, 0}, {1000, 500}});
    Road("Path", {{200, 0}, {200, 100}, {200, 300}, {800, 300}}, Footpath);
    Road("Alley", {{200, 100}, {800, 100}}, Footpath);
    Road("Gate", {{400, 0}, {400, -60}}, Footpath);
    Road("Yard", {{400, -60}, {800, -60}});  // one comes there only by the gate
    Road("Motorway", {{0, 0}, {0, -140}, {300, -140}}, Motorway);
    Road("Steps", {{1000, 500}, {1000, 505}}, Footpath);
    Road("Upper street", {{1000, 505}, {1000, 600}, {1000, 1800}});
    Road("Round the steps", {{1000, 600}, {1100, 600}, {1100, 500}, {1000, 500}});
    Build();
    // OnFoot must be 0, because the options below are chosen by whether the vehicle is zero.
    enum { OnFoot, Bicycle, Car };
    // What the nearest road can't offer a vehicle is made up on foot to the next one. The car near
    // the alley walks 95 m to the street, but on the far path, 295 m from it, it follows the path:
    // 300 + 300 + 800 + 500 = 1900. From high above the steps a cyclist goes round them, 1200 +
    // 300, while from just above he takes them, 50 m.
    const struct {
        const char* start;
        Spot spot;
        int vehicle;
        double metres;
    } trips[] = {{"alley", {500, 95}, Car, 95 + 1000},
                 {"alley", {500, 95}, Bicycle, 95 + 1000},
                 {"alley", {500, 95}, OnFoot, 1700},
                 {"far path", {500, 295}, Car, 1900},
                 {"yard", {500, -65}, Car, 65 + 1000},
                 {"yard", {500, -65}, Bicycle, 100 + 60 + 1100},
                 {"street", {500, 5}, Car, 1000},
                 {"motorway", {100, -135}, Car, 100 + 140 + 1500},
                 {"motorway", {100, -135}, Bicycle, 135 + 1400},
                 {"motorway", {100, -135}, OnFoot, 135 + 1400},
                 {"far above the steps", {1000, 1800}, Bicycle, 1500},
                 {"far above the steps", {1000, 1800}, OnFoot, 1300},
                 {"above the steps", {1000, 550}, Bicycle, 50}};
    for (const auto& trip : trips) {
        Config->TiempoReal.Vehicle_Type = trip.vehicle;
        Config->Rutas.Params_Shortest_Route = trip.vehicle ? kByCar : kByCar | ROUTE_OnFoot;
        EXPECT_NEAR(Metres(trip.spot, {1000, 500}), trip.metres, 5) << trip.start << " " << trip.vehicle;
    }
}

TEST_F(Search, AnEndOnARoadThatIsCutOffGoesToTheNextOne) {
    Grid(12, 100);
    Road("Yard", {{50, 50}, {50, 80}, {60, 80}});
    // One way towards the grid: a trip can start on it but can't get onto it, so as a destination
    // it is reached on foot from the grid.
    Road("Way in", {{1160, 1000}, {1100, 1000}}, Street, 1);
    Road("Island", {{-2000, 0}, {-2100, 0}});
    TExtRoutingInfo& lane = Road("Lane", {{-60, 500}, {0, 500}}).RoutingInfo();
    TExtRoutingInfo& tunnel = Road("Tunnel", {{-60, 600}, {-60, 500}}, Street, 1).RoutingInfo();
    TExtRoutingInfo& ramp = Road("Ramp", {{-60, 500}, {-60, 400}}, Street, 1).RoutingInfo();
    lane.id = 1, tunnel.id = 2, ramp.id = 3;
    // The tunnel may turn into neither the lane nor the ramp, and the lane not into the ramp. So
    // nobody gets out of the tunnel or onto the ramp, though both touch the lane.
    tunnel.end_restrict_1 = lane.id, tunnel.end_restrict_2 = lane.start_restrict_1 = ramp.id;  // no turn
    Build();
    EXPECT_NEAR(Metres({45, 52}, {0, 1000}), 45 + 948, 3);
    EXPECT_NEAR(Metres({0, 1000}, {45, 52}), 45 + 948, 3);
    EXPECT_NEAR(Metres({0, 1000}, {1145, 1002}), 1102 + 45, 3);
    // The street is chosen with the whole trip in view: 48 m up to the one at y = 100, then 1055
    // and 902 m along the grid and 45 m to the end.
    EXPECT_NEAR(Metres({45, 52}, {1145, 1002}), 48 + 1055 + 902 + 45, 3);
    EXPECT_NEAR(Metres({1145, 1002}, {0, 1000}), 1145, 3);
    // With both ends on the same cut-off road the route stays on it: 25 + 8 = 33 m.
    EXPECT_NEAR(Metres({50, 55}, {58, 80}), 33, 2);  // both in the yard
    EXPECT_NEAR(Metres({-65, 560}, {0, 1000}), 65 + 440, 3);
    EXPECT_NEAR(Metres({0, 1000}, {-65, 440}), 560 + 65, 3);
    EXPECT_FALSE(Find(Spot(-2050, 0), Spot(0, 0)));
    EXPECT_STREQ(error, PtrIdiomaDef->MovingMap[129]);
}

TEST_F(Search, AFastNetworkThatLeadsNowhereDoesNotFailTheRequest) {
    Road("", {{0, 0}, {20000, 0}});
    // The fast network has a gap of 8000 m between its two pieces, which only the slow road
    // bridges. The search must notice this and try once more without failing.
    Road("", {{0, 0}, {6000, 0}}, MainRoad).nivel = 1;
    Road("", {{14000, 0}, {20000, 0}}, MainRoad).nivel = 1;
    Build({.level = 0}), Build({.level = 1});
    EXPECT_NEAR(Metres({0, 0}, {20000, 0}), 20000, 10);
    EXPECT_EQ(route.roadPath->statistics.retriesPartial, 1);
}

TEST_F(Search, AWalkerIsNotLedRoundByTheMainRoads) {
    constexpr int kStreets = 33;
    // The side is 32 x 200 = 6400 m. The path runs diagonally through the crossings, 9051 m, where
    // the streets alone would take 12800.
    constexpr double kBlock = 200, kSide = (kStreets - 1) * kBlock;
    std::vector<Spot> path;
    for (int i = 0; i < kStreets; i++) {
        path.push_back(Spot(i, i) * kBlock);
        for (const bool column : {false, true}) {
            std::vector<Spot> spots;
            for (int k = 0; k < kStreets; k++) spots.push_back((column ? Spot(i, k) : Spot(k, i)) * kBlock);
            TPolilineaCoords& street = Road("", spots, MainRoad);
            street.nivel = 1, street.RoutingInfo().flags |= kInFastNetwork;
        }
    }
    Road("Path", path, Footpath);
    Build(), Build({.level = 1, .useIntersections = true});
    Config->Rutas.Params_Shortest_Route = kByCar | ROUTE_OnFoot;
    EXPECT_NEAR(Metres({0, 0}, {kSide, kSide}), kSide * std::numbers::sqrt2, 20);
}

TEST_F(Search, MapsOfOneSeriesAreJoinedAtTheirBorder) {
    // Side is -1 or 1, so each map gets 5000 m of road from the common border outwards.
    const auto networks = BuildBothSides([&](int side) { Road("", {{0, 0}, {side * 5000.0, 0}}); });
    EXPECT_FALSE(Find(Spot(-4000, 0), Spot(4000, 0)));
    EXPECT_STREQ(error, PtrIdiomaDef->MovingMap[196]);
    Link(networks);
    EXPECT_NEAR(Metres({-4000, 0}, {4000, 0}), 8000, 5);
    EXPECT_NEAR(Metres({4000, 0}, {-4000, 0}), 8000, 5);
}

TEST_F(Search, AnEditedSpeedOutlivesTheCache) {
    Road("", {{0, 0}, {1000, 0}});
    Build();
    TElementoGPS* picked = Network().Selecciona_Elemento_Red(At({500, 5}));
    ASSERT_TRUE(picked);
    TCampos fields;
    picked->Obten_Campos_Props(fields);
    TValCampo speed(72, "72", nullptr);
    ASSERT_TRUE(picked->Modifica_Campo_Global2(fields[1].campo, speed, error));
    // Unloading the cells makes the next search fetch them again, so the edit must be kept outside
    // the cache.
    Maps().DescargaCeldasRouting();
    ASSERT_TRUE(Find(Spot(0, 0), Spot(1000, 0)));
    // The entered 72 km/h counts as 70 in the route, about 51.4 s for 1000 m.
    EXPECT_NEAR(route.roadPath->DuracionTotal(), 1000 / (70 / 3.6), 0.2);
    EXPECT_EQ(Names(*Children(*map).back()), "Detailed");
}

TEST_F(Search, WaysFromAPlaceAndItineraries) {
    Grid(3, 100);
    Build();
    TAlternativasRuta ways;
    TPuntoCoord onRoad;
    ASSERT_TRUE(Maps().BuscaPuntoVectorial(At({100, 100}), -1, 1e-4, false, onRoad, &ways));
    EXPECT_EQ(ways.Alternativas.Numero(), 4);
    ASSERT_TRUE(Maps().BuscaPuntoVectorial(At({130, 104}), -1, 1e-4, false, onRoad, &ways));
    // The product avoids relying on the order of the two ways, 30 m to one crossing and 70 m to
    // the other.
    EXPECT_NEAR(ways.Alternativas[0].Polilinea.longitud * ways.Alternativas[1].Polilinea.longitud, 30 * 70,
                50);

    TListaGeoCodes list;
    for (const Spot spot : {Spot(200, 0), {200, 200}, {9000, 9000}})
        list.entries[list.entries.Anyade(new TGeoCode)].position = At(spot);
    // One place can't be reached, so the call returns false, but the others still get their
    // figures: 400 m in 48 s, at 30 km/h.
    EXPECT_FALSE(Maps().RefreshItinerary(list, At({0, 0}), -1, nullptr));
    EXPECT_NEAR(list.entries[1].distance, 400, 5);
    EXPECT_NEAR(list.entries[1].itinerary_time, 48, 1);
    EXPECT_EQ(list.entries[2].itinerary_time, TGeoCode::kNoRouteFound);
}

TEST_F(Search, TheThreadHandsOverANewRouteAndSurvivesAClosedMap) {
    Grid(60, 100);
    Build();
    ASSERT_TRUE(Find(Spot(0, 0), Spot(5900, 5900)));
    TThreadRouting thread(document->Mapas(), nullptr);
    ASSERT_TRUE(thread.Recalcula_Ruta(route, At({3000, 5900}), kEast));
    // The first request hasn't been handed over yet, so this one is refused and leaves it
    // undisturbed.
    EXPECT_FALSE(thread.Recalcula_Ruta(route, At({0, 0}), kEast));
    WaitFor(thread);
    ASSERT_EQ(thread.Actu_Ruta(), &route);
    TThreadDetallado detailing(document->Mapas());
    detailing.Detalla_Ruta(&route);
    WaitFor(detailing);
    // Only start and end remain, as the rest of the way, 2900 m, runs straight along one street.
    EXPECT_EQ(route.Numero(), 2);
    EXPECT_NEAR(route.Distancia_Total(), 2900, 10);

    ASSERT_TRUE(thread.Recalcula_Ruta(route, At({0, 0}), kEast));
    // A cancelled request leaves no result to take over, and the thread accepts the next one.
    thread.Cancel();
    EXPECT_FALSE(thread.Actu_Ruta());
    ASSERT_TRUE(thread.Recalcula_Ruta(route, At({0, 0}), kEast));
    // The maps are emptied while the worker may still be searching them; the thread has to stay
    // usable for the request further down.
    Maps().Vacia(), map = nullptr;
    WaitFor(thread);
    thread.Cancel();

    Road("Ahead", {{0, 0}, {500, 0}, {1000, 0}});
    Road("Aside", {{500, 0}, {800, 300}});
    Build();
    // With this flag set the route isn't led to the old destination at (5900, 5900) but follows
    // the road ahead to its end, 900 m on and past the fork.
    route.route_flag = true;
    ASSERT_TRUE(thread.Recalcula_Ruta(route, At({100, 0}), kEast));
    WaitFor(thread);
    ASSERT_TRUE(thread.Actu_Ruta());
    EXPECT_NEAR(route.Distancia_Total(), 900, 2);
    EXPECT_LT(Distancia(route[1].Coord, At({1000, 0})), 1);
}

TEST_F(Search, TheQualityCheckReportsAndLeavesTheOptions) {
    Grid(3, 100);
    Build();
    ASSERT_TRUE(Maps().QualityControl(*map, monitor));
    std::ifstream report(raiz / "Quality/roads.mpvf_quality", std::ios::binary);
    // Only the beginning is compared, up to the heading of the second series, whose own figures
    // are left open.
    EXPECT_THAT(
        std::string(std::istreambuf_iterator<char>(report), {}),
        testing::StartsWith(
            "Routing test 100 attempts\r\n\t0 errors\r\n\t0 retrys\r\n\t0 slow routes\r\nRouting test 1000"));
    EXPECT_TRUE(std::filesystem::exists(Path(appdata) / "debug/roads_100.wpt"));
    // The check runs its searches on the shared settings, so the options must be found as they
    // were before.
    EXPECT_EQ(Config->Rutas.Params_Shortest_Route, kByCar);
}

}  // namespace
