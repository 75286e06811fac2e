/*
 * Draws small road networks in metres around an origin, builds them, finds a route and compares
 * its instruction codes with the expected ones. The order matters: roads first, then Build, then
 * the vehicle and Find, which leaves its result in the fixture's route for Instructions and the
 * other checks to read. A test that needs a second network empties the maps and draws anew. Trips
 * mostly head north into the junction, so positive angles lie on the right. The last two tests use
 * no roads and check the sound and picture files.
 */
#include "WithRoads.h"
#include "elements/attachments/TContenedor.h"
#include "files/TFicheroZKV.h"
#include "navigation/LiveModes.h"
#include "routing/guidance/TRedMapaRutas.h"

namespace {

class Guidance : public WithRoads {
protected:
    // Angles run clockwise from north, because the sine goes to x and the cosine to y: 90 degrees
    // and 300 m give (300, 0), due east.
    static Spot Towards(double degrees, double metres) {
        return Spot(std::sin(degrees * std::numbers::pi / 180), std::cos(degrees * std::numbers::pi / 180)) *
               metres;
    }

    // Returns the file names without extension, joined by blanks, and checks on the way that each
    // file opens and holds more than 1000 bytes. A failed check is reported, but the other names
    // still follow.
    static std::string Words(const VectorS<TStringNomFitx>& files) {
        std::string words;
        for (const TStringNomFitx& file : files) {
            TFicheroZKV sound;
            EXPECT_TRUE(sound.Abre(file, sound.MF_Read | sound.MF_Binary) && sound.FileSize() > 1000)
                << file.c_str();
            words += std::string(words.empty() ? "" : " ") + file.nom_fitx_sinext().c_str();
        }
        return words;
    }
};

TEST_F(Guidance, TurnsByTheirAngles) {
    // The arm at 2 degrees is the main road's own continuation, hence no instruction and no road
    // of its own below.
    const std::pair<int, std::vector<int>> cases[] = {{2, {}},
                                                      {30, {NAV_BearRight}},
                                                      {90, {NAV_TurnRight}},
                                                      {130, {NAV_SharpRight}},
                                                      {-30, {NAV_BearLeft}},
                                                      {-90, {NAV_TurnLeft}},
                                                      {-130, {NAV_SharpLeft}}};
    Road("Main", {{0, -300}, {0, 0}, Towards(2, 300)});
    for (const auto& [degrees, said] : cases)
        if (!said.empty()) Road(DString() << degrees, {{0, 0}, Towards(degrees, 300)});
    Build();
    for (const auto& [degrees, said] : cases) {
        ASSERT_TRUE(Find(Spot(0, -200), Towards(degrees, 200)));
        EXPECT_EQ(Instructions(), said) << degrees;
    }
}

TEST_F(Guidance, ABendIsNoTurnAndHasItsSideFromTheOtherRoadAhead) {
    // The side comes from comparing both arms: a bend of 5 degrees to the right is still "bear
    // left" when the other road lies at 35. That holds on the major layer only; among streets the
    // same junction says nothing.
    const struct {
        double bend, other;  // degrees
        std::vector<int> said, onStreets;
    } cases[] = {{5, 90, {}, {}},
                 {-15, 120, {}, {}},
                 {-15, -100, {}, {}},
                 {15, -15, {NAV_BearRight}, {NAV_BearRight}},
                 {5, 35, {NAV_BearLeft}, {}},
                 {30, 100, {NAV_BearRight}, {NAV_BearRight}},
                 {-30, -100, {NAV_BearLeft}, {NAV_BearLeft}}};
    for (const int layer : {Motorway, Street}) {
        // The pointer is dropped together with the maps, so that the next layer's roads don't go
        // to the map of the last round.
        Maps().Vacia(), map = nullptr;
        for (int i = 0; i < std::ssize(cases); i++) {
            // Junctions lie 2000 m apart and their arms are 300 m long, so the cases share a
            // network without touching.
            const Spot node(i * 2000, 0);
            Road("From", {node + Spot(0, -300), node}, layer);
            Road("On", {node, node + Towards(cases[i].bend, 300)}, layer);
            Road("Off", {node, node + Towards(cases[i].other, 300)}, layer);
        }
        Vectors().features.capas.Busca(Motorway)->clase_ruta = ROAD_Street;  // major roads, no motorways
        Build();
        for (int i = 0; i < std::ssize(cases); i++) {
            const Spot node(i * 2000, 0);
            ASSERT_TRUE(Find(node + Spot(0, -200), node + Towards(cases[i].bend, 200)));
            EXPECT_EQ(Instructions(), layer == Street ? cases[i].onStreets : cases[i].said)
                << cases[i].bend << " " << cases[i].other;
        }
    }
}

TEST_F(Guidance, NothingIsSaidWhereTheRoadGoesOnPastItsExitsAndSideStreets) {
    struct Other {
        double degrees;
        int layer;
        bool ramp = false;
    };
    // What else leaves the junction decides. A bend of 30 degrees is silent beside a side street
    // at -95 but said beside a main road there, and a footpath straight ahead doesn't count. Going
    // on at -1 is "bear right" when the nearest rival is at -28, yet silent at 2 with rivals on
    // both sides, -28 and 30.
    const struct {
        double bend;
        std::vector<Other> others;
        std::vector<int> said;
    } cases[] = {{-3, {{8, MainRoad, true}}, {}},
                 {-30, {{2, MainRoad, true}}, {NAV_BearLeft}},
                 {30, {{-95, Street}}, {}},
                 {30, {{-95, MainRoad}}, {NAV_BearRight}},
                 {-1, {{-28, MainRoad}, {80, MainRoad}}, {NAV_BearRight}},
                 {2, {{-28, MainRoad}, {30, MainRoad}}, {}},
                 {1, {{44, Footpath}, {-89, MainRoad}}, {}},
                 {30, {{5, Footpath}}, {}},
                 {-60, {{5, Footpath}}, {}}};
    for (int i = 0; const auto& [bend, others, said] : cases) {
        const Spot node(i++ * 2000, 0);
        Road("", {node + Spot(0, -300), node}, MainRoad);
        Road("", {node, node + Towards(bend, 300)}, MainRoad);
        // The first part of the if draws the road for each entry; its condition only decides about
        // the ramp flag.
        for (const Other& other : others)
            if (TPolilineaCoords& road = Road("", {node, node + Towards(other.degrees, 300)}, other.layer);
                other.ramp)
                road.RoutingInfo().flags |= TExtRoutingInfo::Ramp;
    }
    Build();
    for (int i = 0; const auto& [bend, others, said] : cases) {
        const Spot node(i++ * 2000, 0);
        ASSERT_TRUE(Find(node + Spot(0, -200), node + Towards(bend, 200)));
        // The message reads others[0], so a case needs at least one other road.
        EXPECT_EQ(Instructions(), said) << bend << " " << others[0].degrees;
    }
}

TEST_F(Guidance, ARoadThatOnlyBeginsWithABendIsNoTurn) {
    const Spot bulge = Towards(35, 8);
    Road("From", {{0, -300}, {0, 0}});
    Road("On", {{0, 0}, bulge, {0, 30}, {0, 300}});
    Road("Off", {{0, 0}, {-300, 0}});
    // One way only, and its bend before a traffic island is soon undone.
    Road("Far", {{0, 300}, bulge + Spot(0, 300), {0, 330}, {0, 600}});
    // Drawn from north to south and one way, so it meets the trip at (0, 300) but can't be taken
    // there.
    Road("Contrary", {{0, 600}, {-5, 320}, {0, 300}}, Street, 1);
    // Or it begins straight, and bends to the side of another one.
    const Spot fork(2000, 0), corner = fork + Towards(-5, 8);
    Road("From", {fork + Spot(0, -300), fork});
    Road("Right branch", {fork, corner, corner + Towards(-70, 300)});
    Road("Left branch", {fork, fork + Towards(-55, 5), fork + Towards(-80, 300)});
    Road("Contrary", {fork + Towards(100, 300), fork}, Street, 1);
    Build();
    ASSERT_TRUE(Find(Spot(0, -200), Spot(0, 500)));
    EXPECT_THAT(Instructions(), ElementsAre());
    ASSERT_TRUE(Find(fork + Spot(0, -200), corner + Towards(-70, 200)));
    EXPECT_THAT(Instructions(), ElementsAre());
}

TEST_F(Guidance, AMainRoadThatBendsAwayIsSaidUnlessItAloneKeepsItsName) {
    // The trip always arrives on High Road. A bend of 70 degrees is silent if the name goes on
    // round it and the way ahead is called something else; if a street ahead is High Road too, the
    // turn is said. A footpath of that name doesn't count as a rival, and 30 degrees is too little
    // in any case.
    const struct {
        double bend;
        const char *on, *ahead;
        int layerAhead;
        bool said;
    } cases[] = {
        {70, "High Road", "Lane", Street, false},        {70, "Mill Road", "Lane", Street, true},
        {70, "High Road", "Lane", Footpath, false},      {70, "Mill Road", "Lane", Footpath, true},
        {70, "High Road", "High Road", Footpath, false}, {70, "High Road", "High Road", Street, true},
        {30, "High Road", "High Road", Street, false}};
    for (const auto& [bend, on, ahead, layerAhead, said] : cases) {
        Maps().Vacia(), map = nullptr;
        Road("High Road", {{0, -300}, {0, 0}}, MainRoad);
        Road(on, {{0, 0}, Towards(bend, 300)}, MainRoad);
        Road(ahead, {{0, 0}, Towards(-10, 300)}, layerAhead);
        Build();
        ASSERT_TRUE(Find(Spot(0, -200), Towards(bend, 200)));
        EXPECT_EQ(Instructions(), said ? std::vector<int>{NAV_TurnRight} : std::vector<int>{})
            << bend << " " << on << " " << ahead << " " << layerAhead;
    }
}

TEST_F(Guidance, ACyclistHearsWhereHeLeavesTheCycleway) {
    // The cycleway goes straight on past the junction, so leaving it at 70 degrees is a real
    // choice and must be said.
    Road("", {{0, -300}, {0, 0}, {0, 300}}, Footpath).RoutingInfo().speed = 18;
    Road("", {{0, 0}, Towards(70, 300)});
    Build();
    Config->TiempoReal.Vehicle_Type = VEHICLE_Bicycle;
    ASSERT_TRUE(Find(Spot(0, -200), Towards(70, 200)));
    EXPECT_THAT(Instructions(), ElementsAre(NAV_TurnRight));
}

TEST_F(Guidance, ATurnHasItsRoadPictureArrowAndWords) {
    // 650 m before the junction leave room for the farthest warning, at 600 m.
    Road("Long Road", {{0, -650}, {0, 0}, {0, 300}});
    Road("Mill Lane", {{0, 0}, {300, 0}});
    Build();
    ASSERT_TRUE(Find(Spot(0, -650.5), Spot(300, 0)));
    // Index 0 is the start, so the turn is at 1. The loop below reads route[1] anew, since each
    // Find makes another route.
    TBaliza& turn = route[1];
    EXPECT_STREQ(turn.nombre, "Mill Lane");
    EXPECT_THAT(turn.GetSubString(TBaliza::Symbol), testing::EndsWith("symbols/navigation.zip/right"));
    // The arrow starts 30 m before the junction and reaches 38 m into the new road at its fourth
    // point from the end; the three points after that aren't checked.
    const TPolilineaCoords& arrow = *(*route.roadPath)[1].geometry;
    EXPECT_LT(Distancia(arrow.puntos[0], At({0, -30})), 1);
    EXPECT_LT(Distancia(arrow.puntos[arrow.puntos.Numero() - 4], At({38, 0})), 1);
    // Only the last warning depends on the vehicle, from 60 m in a car down to 12 m on foot. The
    // vehicle is set before Find because the warnings are made with the route.
    for (const auto& [vehicle, near] :
         {std::pair(VEHICLE_Car, 60.f), {VEHICLE_Bicycle, 48.f}, {VEHICLE_Foot, 12.f}}) {
        Config->TiempoReal.Vehicle_Type = vehicle;
        ASSERT_TRUE(Find(Spot(0, -650.5), Spot(300, 0)));
        std::vector<std::pair<float, bool>> warnings;
        for (const TAvisoProximidad& warning : route[1].Contenedor->avisos)
            warnings.emplace_back(warning.distancia, warning.indicador);
        EXPECT_THAT(warnings,
                    ElementsAre(std::pair(600.f, false), std::pair(300.f, true), std::pair(near, false)));
    }
}

TEST_F(Guidance, MotorwaysAreLeftWithAWordAndJoinedWithout) {
    Road("A1", {{0, -900}, {0, 0}, {0, 900}, {0, 1800}}, Motorway, 1);
    // The exit leaves at about 11 degrees to the right and comes back to the motorway at (0, 900),
    // so one road serves for both leaving and joining.
    Road("Exit", {{0, 0}, {60, 300}, {60, 600}, {0, 900}}, Street, 1);
    Build();
    ASSERT_TRUE(Find(Spot(0, -900), Spot(60, 400)));
    EXPECT_THAT(Instructions(), ElementsAre(NAV_HighwayExitRight));
    ASSERT_TRUE(Find(Spot(60, 400), Spot(0, 1800)));
    EXPECT_THAT(Instructions(), ElementsAre());
}

TEST_F(Guidance, RoundaboutExitsAreCountedWithTrafficOnEitherSide) {
    for (const int sense : {-1, 1}) {
        Maps().Vacia(), map = nullptr;
        std::vector<Spot> ring;
        // Sense -1 goes round anticlockwise, as where one drives on the right, and 1 goes
        // clockwise. The points at 0 and 360 degrees coincide and close the ring.
        for (int degrees = 0; degrees <= 360; degrees += 30) ring.push_back(Towards(sense * degrees, 25));
        Road("", ring, Roundabout, 1);
        for (const int arm : {0, 90, 180, 270}) Road(DString() << arm, {Towards(arm, 25), Towards(arm, 300)});
        // This road and the footpath below lie between the entry and the first exit. With sense -1
        // the trip goes from 180 past 150 and 120 to 90 degrees, and the arm at 90 must still be
        // exit 1.
        Road("Only in", {Towards(180 + sense * 30, 300), Towards(180 + sense * 30, 25)}, Street, 1);
        Road("For walkers", {Towards(180 + sense * 60, 25), Towards(180 + sense * 60, 300)}, Footpath);
        Build();
        const int first = sense < 0 ? NAV_RoundaboutExit1 : NAV_LeftRoundaboutExit1;
        // Listed in the order in which the exits are reached: to the right first in anticlockwise
        // traffic, to the left first in clockwise traffic.
        const std::vector<int> ways =
            sense < 0 ? std::vector<int>{NAV_RoundaboutRight, NAV_RoundaboutStraight, NAV_RoundaboutLeft}
                      : std::vector<int>{NAV_LeftRoundaboutLeft, NAV_LeftRoundaboutStraight,
                                         NAV_LeftRoundaboutRight};
        for (int exit = 0; exit < 3; exit++) {
            ASSERT_TRUE(Find(Spot(0, -200), Towards(180 + sense * 90 * (exit + 1), 200)));
            EXPECT_THAT(Instructions(), ElementsAre(first + exit, NAV_RoundaboutExitTaken));
            EXPECT_EQ(route[1].SubCodigo, ways[exit]);
            EXPECT_STREQ(route[1].nombre, route[2].nombre);  // the road that he leaves it on
            // Entering and leaving the ring are two instructions, but just one of them appears in
            // the list.
            VectorP<TElementoGPS> listed(10, 10, false);
            EXPECT_EQ(route.ObtenHijos_Adv(listed, nullptr), 3);  // with start and end
        }
        // Starting on the ring there is no entry to announce. With sense -1 the trip goes from 135
        // past the arm at 90 and leaves at 0, the second one.
        ASSERT_TRUE(Find(Towards(180 + sense * 45, 25), Towards(180 + sense * 180, 200))) << "from the ring";
        EXPECT_THAT(Instructions(), ElementsAre(NAV_RoundaboutExitTaken));
        EXPECT_THAT(route[1].GetSubString(TBaliza::Symbol), testing::EndsWith("/Roundpoint_2"));
    }
}

TEST_F(Guidance, WhereTwoMapsMeetItIsAsWithinOne) {
    // The maps meet at (0, 0), and the side road belongs to just one of them. Passing it is silent
    // from either side, while taking it is a turn named by the map that holds it: "east 1" is the
    // second line of the east map.
    const struct {
        std::vector<std::vector<Spot>> west, east;
        Spot from, to;
        std::vector<int> said;
        const char* road = "";  // of the first turn
    } cases[] = {
        {{{{-500, 0}, {0, 0}}, {{0, 0}, {-20, -300}}}, {{{0, 0}, {500, 0}}}, {-400, 0}, {400, 0}, {}},
        {{{{-500, 0}, {0, 0}}}, {{{0, 0}, {500, 0}}, {{0, 0}, {20, 300}}}, {400, 0}, {-400, 0}, {}},
        {{{{-500, 0}, {0, 0}}},
         {{{0, 0}, {500, 0}}, {{0, 0}, {20, -300}}},
         {-400, 0},
         {19, -280},
         {NAV_TurnRight},
         "east 1"},
        {{{{-500, 0}, {0, 0}}, {{0, 0}, {-20, 300}}},
         {{{0, 0}, {500, 0}}},
         {-400, 0},
         {-19, 280},
         {NAV_TurnLeft},
         "west 1"}};
    const auto networks = BuildBothSides([&](int side) {
        for (int i = 0; i < std::ssize(cases); i++)
            for (int k = 0; const std::vector<Spot>& line : side < 0 ? cases[i].west : cases[i].east) {
                std::vector<Spot> spots;
                // Each case is moved 2000 m further north, beyond the reach of the last one.
                for (const Spot spot : line) spots.push_back(spot + Spot(0, i * 2000));
                Road(DString(side < 0 ? "west " : "east ") << k++, spots);
            }
    });
    Link(networks);
    for (int i = 0; i < std::ssize(cases); i++) {
        const auto& [west, east, from, to, said, road] = cases[i];
        ASSERT_TRUE(Find(from + Spot(0, i * 2000), to + Spot(0, i * 2000))) << i;
        EXPECT_EQ(Instructions(), said) << i;
        // With nothing said, route[1] is no turn, so an empty name stands in to match the default
        // of road.
        EXPECT_STREQ(said.empty() ? "" : route[1].nombre.c_str(), road) << i;
    }
}

TEST_F(Guidance, RoundaboutExitsAreCountedAcrossTheBorderOfTwoMaps) {
    // Falling degrees run anticlockwise: 360 to 180 is the western half of the ring and 180 to 0
    // the eastern, and they join at the north and south points on the border.
    const auto arc = [](int from, int to) {
        std::vector<Spot> spots;
        for (int degrees = from; degrees >= to; degrees -= 30) spots.push_back(Towards(degrees, 25));
        return spots;
    };
    Link(BuildBothSides([&](int side) {
        Road("", side < 0 ? arc(360, 180) : arc(180, 0), Roundabout, 1);
        for (const int arm : {60, 120}) Road("", {Towards(side * arm, 25), Towards(side * arm, 300)});
    }));
    // From the arm at -60 the ring leads to -120 in the same map, then over the border in the
    // south to 120 and 60, hence exits 1, 2 and 3.
    for (const auto& [arm, exit] : {std::pair(-120, 0), {120, 1}, {60, 2}}) {
        ASSERT_TRUE(Find(Towards(-60, 200), Towards(arm, 200))) << arm;
        EXPECT_THAT(Instructions(), ElementsAre(NAV_RoundaboutExit1 + exit, NAV_RoundaboutExitTaken)) << arm;
    }
}

TEST_F(Guidance, DetailingInStretchesEndsWithTheSameRoute) {
    std::vector<Spot> stairs{{0, 0}};
    // The direction changes after every third step, so 90 steps make 30 runs with 29 corners
    // between them. The short side road at each step makes it a junction.
    for (int i = 0; i < 90; i++) {
        stairs.push_back(stairs.back() + (i / 3 % 2 ? Spot(100, 0) : Spot(0, 100)));
        Road("", {stairs.back(), stairs.back() + Spot(-30, 30)});
    }
    Road("Stairs", stairs);
    Build();
    const auto arrows = [&] {
        int count = 0;
        for (const TPuntRutaOnRoad& point : route.roadPath->entries) count += point.geometry != nullptr;
        return count;
    };
    const Spot start(0, 50), end = stairs.back() + Spot(-50, -60);
    ASSERT_TRUE(Find(start, end));
    const auto whole = std::tuple(Instructions(), arrows(), std::round(route.Distancia_Total()));
    EXPECT_GE(arrows(), 29);
    // The limit of 5 leaves the later legs without their lines, as the check of leg 20 shows.
    ASSERT_TRUE(Find(start, end, -1, 5));
    EXPECT_FALSE(route[20].Polilinea);
    // Each call gets kNextStretch afresh, whatever the last one left in upTo. A call that fails
    // ends the test, so the loop can't go on without progress.
    for (int upTo; route.roadPath->detailedLegs < route.Numero();)
        ASSERT_TRUE(TRedMapaRutas(Maps().GetRedes())
                        .Detalla_Ruta(route, upTo = TRedMapaRutas::kNextStretch, nullptr));
    EXPECT_EQ(std::tuple(Instructions(), arrows(), std::round(route.Distancia_Total())), whole);
}

TEST_F(Guidance, SentencesAreSpokenFromThePacks) {
    // The expected words are file names. Distances aren't simply rounded: 299 goes up to 300, but
    // 98 goes down to 80 and 950 to 800.
    for (const auto& [metres, said] : {std::pair(1600, "after 3Km"),
                                       {1200, "after 1Km"},
                                       {950, "after 800 meters"},
                                       {299, "after 300 meters"},
                                       {98, "after 80 meters"},
                                       {65, "after 50 meters"}}) {
        VectorS<TStringNomFitx> files;
        GetDistanceSounds(float(metres), files);
        EXPECT_EQ(Words(files), said);
    }
    VectorS<TStringNomFitx> files;
    // Exit codes follow one another, so adding 2 to the first gives the third exit and with it
    // rbexit3.
    GetNavigateSounds(NAV_RoundaboutExit1 + 2, files, NAV_LeftRoundaboutUTurn);
    EXPECT_EQ(Words(files), "rbcross takethe rbexit3");
}

TEST_F(Guidance, EverySymbolsFilesAreShipped) {
    for (const int night : {0, 1}) {
        Config->Windows.Vision_Nocturna = night;
        int pictures = 0;
        for (int symbol = 0; symbol <= NAV_SecondLeftRoundabout; symbol++) {
            VectorS<TStringNomFitx> sounds;
            GetNavigateSounds(symbol, sounds, 0);
            // Called for its checks only; a code without sounds gives an empty list and passes.
            Words(sounds);
            TStringNomFitx file;
            // Codes without a picture are skipped here, so a picture that goes missing shows only
            // in the count after the loop.
            if (!GetNavigateSymbol(symbol, file)) continue;
            pictures +=
                TFicheroZKV().Abre(DString(file) << ".png", TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary);
            EXPECT_EQ(file.strstr("night") >= 0, night == 1);
        }
        EXPECT_EQ(pictures, 58);
    }
}

}  // namespace
