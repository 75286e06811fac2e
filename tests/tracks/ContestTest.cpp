/*
 * Checks the search for the best-scoring figure in a flight and the claim file made from it. Tests
 * read a made-up flight into the track and connect claim to that track and to route; a calculation
 * then puts its turning points into route and its figures into claim.score. Trying out the
 * combinations of short random flights gives the yardstick, while hand-made shapes check rule
 * sets, refusals and the file's round trip.
 */
#include "base/TMonitorProc.h"
#include "support/Mutations.h"
#include "tracks/WithFlights.h"
#include "tracks/contest/TDatosOLC.h"
#include "waypoints/routes/TRuta.h"

using testing::HasSubstr;

class Contest : public WithFlights {
protected:
    // Sides of 30, 30 and 40 km; it lands so far from the start.
    void FlyTriangle(double gap) {
        // The third number of To says how many fixes it adds, so corners and landing are points 0,
        // 1003, 2010 and 3310. The root of 20000 * 20000 + 22361 * 22361 is 30000 m.
        Read(MadeFlight().To(20000, 22361, 1003).To(40000, 0, 1007).To(gap, 0, 1300));
        claim.Init(track, route);
    }
    double Straight(int a, int b) { return Distancia(track.puntos[a].Coord, track.puntos[b].Coord); }

    // -1: these points don't make such a figure.
    double Length(const std::vector<int>& way, ETrackRutaOLC kind) {
        const size_t n = way.size();
        std::vector<double> sides;
        int left = 0;
        // A figure with turn points is closed: its last corner joins the first again, which makes
        // n sides. Open kinds have n - 1.
        for (size_t k = 0; k < n - !TurnPointsOf(kind); k++) {
            const TPuntoCoord &a = track.puntos[way[k]].Coord, &b = track.puntos[way[(k + 1) % n]].Coord,
                              &c = track.puntos[way[(k + 2) % n]].Coord;
            sides.push_back(Distancia(a, b, kind == OLC_Quadrilateral ? DIST_Ellipsoid : DIST_Normal));
            // Counts left turns by the sign of a cross product. Degrees will do, since scaling the
            // longitudes multiplies both sides alike.
            left += (b.Lon() - a.Lon()) * (c.Lat() - b.Lat()) > (b.Lat() - a.Lat()) * (c.Lon() - b.Lon());
        }
        const double all = std::accumulate(sides.begin(), sides.end(), 0.0),
                     least = std::ranges::min(sides) / all;
        if (kind == OLC_FaiTriangle && least < 0.28) return -1;
        // The corners of a convex quadrilateral turn all left or all right, so left is 4 or 0.
        // Another count means a dent or a crossing.
        return kind == OLC_Quadrilateral && (least < 0.15 || left % 4) ? -1 : all;
    }
    // Tries the ascending choices of count points that begin with way and returns the greatest
    // length, or -1 if none makes the figure. Pushes and pops balance, so way comes back
    // unchanged.
    double Longest(std::vector<int>& way, size_t count, ETrackRutaOLC kind) {
        if (way.size() == count) return Length(way, kind);
        double longest = -1;
        for (int i = way.empty() ? 0 : way.back() + 1; i < track.NumeroPuntos(); i++) {
            way.push_back(i);
            longest = std::max(longest, Longest(way, count, kind));
            way.pop_back();
        }
        return longest;
    }

    TRuta route;
    TDatosOLC claim;
    TMonitorProc monitor;
};
INSTANTIATE_TEST_SUITE_P(Editions, Contest, kBothEditions);

TEST_P(Contest, FindsWhatASearchThroughAllCombinationsFinds) {
    constexpr size_t kCorners[] = {3, 3, 5, 6, 2, 3, 4, 2, 4};
    for (unsigned seed = 1; seed <= 4; seed++) {
        Wanderer random(seed);
        MadeFlight flight;
        // With the start and the return these are 17 points, few enough for a full search: six
        // corners give 12376 choices.
        for (int i = 0; i < 15; i++) flight.To(random.Between(-9000, 9000), random.Between(-9000, 9000), 1);
        Read(flight.To(0, 0, 1));
        claim.Init(track, route);
        for (int kind = 0; kind < std::ssize(kCorners); kind++) {
            claim.Calcula_Ruta(kind, 0, monitor);
            const bool closed = TurnPointsOf(claim.kind);
            ASSERT_EQ(route.Numero(), int(kCorners[kind]) + 2 * closed) << kind;
            // For a closed kind entry 0 is the start of the claim, so the corners begin at entry
            // 1.
            std::vector<int> none,
                way(&claim.track_points[closed], &claim.track_points[closed + kCorners[kind]]);
            EXPECT_NEAR(Length(way, claim.kind), Longest(none, kCorners[kind], claim.kind), 0.01)
                << seed << " " << kind;
            // No pair with one point before the first corner and one after the last may be closer
            // than the gap that the search chose.
            for (int i = 0; closed && i < way[0]; i++)
                for (int j = way.back() + 1; j < track.NumeroPuntos(); j++)
                    EXPECT_GE(Straight(i, j), claim.score.closing_gap);
        }
    }
}

TEST_P(Contest, ScoresATriangleByEachRuleSet) {
    FlyTriangle(0);
    claim.Calcula_Mejor_Ruta(TDatosOLC::kBestOfThree, monitor);
    EXPECT_EQ(claim.kind, OLC_FaiTriangle);
    EXPECT_THAT(claim.track_points, testing::ElementsAre(0, 0, 1003, 2010, 3310, -1, -1, -1, -1, -1));
    EXPECT_NEAR(claim.score.points, 2 * 100000, 300);
    DString text;
    EXPECT_EQ(claim.Obten_String_Descripcion_Ruta(text), 1);
    EXPECT_THAT(text.c_str(), testing::AllOf(HasSubstr("Take-off: 12:00:00\r\n"), HasSubstr("Dist. b3-b1"),
                                             HasSubstr("The figure is closed.")));

    // Now the landing is 3 km from the first corner, too far for this rule set: the distance stays
    // whole but earns nothing. As free distance the path counts 1 + 30 + 30 + 37 = 98 km.
    Read(MadeFlight().To(1000, 0, 30).To(21000, 22361, 1003).To(41000, 0, 1007).To(4000, 0, 1300));
    claim.Init(track, route);
    claim.rule_set = TDatosOLC::kFixedGap;
    claim.Calcula_Ruta(OLC_FaiTriangle, 0, monitor);
    EXPECT_EQ(claim.score.scored_distance, claim.score.polygon_length);
    EXPECT_TRUE(claim.score.gap_too_large);
    EXPECT_EQ(claim.score.points, 0);
    claim.Calcula_Mejor_Ruta(TDatosOLC::kFreeDistance, monitor);
    EXPECT_EQ(route.Numero(), 6);
    EXPECT_NEAR(claim.score.points, 1.5 * 98000, 900);
}

TEST_P(Contest, AKindWithoutARouteScoresNothing) {
    Read(MadeFlight().To(50000, 0, 500).To(0, 500, 500));
    claim.Init(track, route);
    claim.Calcula_Ruta(OLC_FlatTriangle, 0, monitor);
    EXPECT_GT(claim.score.points, 170000);
    claim.Calcula_Ruta(OLC_Quadrilateral, 0, monitor);
    monitor.Cancelar();
    for (int kind = 0; kind <= OLC_Quadrilateral; kind++) {
        claim.Calcula_Ruta(kind, 0, monitor);
        EXPECT_EQ(route.Numero() + claim.score.points, 0) << kind;
    }
    monitor.Reset();
    // 201 fixes on one spot, then 9 fixes over some kilometres: neither gives a route. Init isn't
    // called again, so nothing of the long flight may linger in claim.
    for (const MadeFlight& flight :
         {MadeFlight().To(0, 0, 200), MadeFlight().To(5000, 0, 4).To(0, 5000, 4)}) {
        Read(flight);
        for (int kind = 0; kind <= OLC_Quadrilateral; kind++) {
            claim.Calcula_Ruta(kind, 0, monitor);
            EXPECT_EQ(route.Numero() + claim.score.points, 0) << kind;
        }
    }
}

TEST_P(Contest, AClaimFileOpensAsItsRoute) {
    FlyTriangle(2000);
    claim.Calcula_Ruta(OLC_FlatTriangle, 0, monitor);
    // 59.9999 minutes round to 60.000, which has to be carried: the file must say 46 degrees
    // 00.000, not 45 degrees 60.000.
    route[2].Coord.SetDegrees(-3.5, 45 + 59.9999 / 60);
    claim.site = "A&B=ü";
    ASSERT_TRUE(claim.Guarda_OLC(folder / "claim.olc", error));
    const std::string file = folder.Lee("claim.olc");
    EXPECT_THAT(file, testing::StartsWith(
                          "OLCvnolc=Ana%20Maria&na=Gil&geb=01%2E01%2E71&gty=&igcfn=flight&sta=A%26B%3D%C3%BC&"
                          "region=&ft=109538&gid=&ind=100&flugzeug=1&klasse=4&t0=12%3A00%3A00&"));
    EXPECT_THAT(file, HasSubstr("&w2bh=N&w2bg=46&w2bm=00&w2bmd=000&w2lh=W&w2lg=3&w2lm=30&w2lmd=000&"));
    EXPECT_THAT(file, testing::AllOf(HasSubstr("&&ligcfn="), HasSubstr("flight%2EIGC\r\nAABC001\r\n")));

    TRuta opened;
    ASSERT_TRUE(opened.Lee(folder / "claim.olc", error)) << error.c_str();
    ASSERT_EQ(opened.Numero(), 5);
    // The file holds thousandths of a minute, 1.85 m of latitude, so rounding moves a point by up
    // to 0.93 m in each direction, or 1.31 m across.
    for (int i = 0; i < 5; i++) EXPECT_LT(Distancia(opened[i].Coord, route[i].Coord), 1.5);
    EXPECT_EQ(opened[4].nombre, "Finish");
    EXPECT_STREQ(opened.nombre, folder / "claim.olc");  // which opens again at the next start
    EXPECT_TRUE(opened.bits.nuevo);                     // and isn't written over

    const std::string line = file.substr(0, file.find('\r'));
    // Not a claim, one cut off within point 3, a ninth point without those before it, 61 minutes,
    // and a point number too large for an int. A failed read must leave the open route alone.
    for (const std::string& damaged : {std::string("junk"), line.substr(0, line.find("w3lm")),
                                       line + "&w9bg=4", line + "&w1bm=61", line + "&w99999999999bg=1"}) {
        EXPECT_FALSE(opened.Lee(folder.Set("bad.olc", damaged), error));
        EXPECT_THAT(error.c_str(), HasSubstr("bad.olc"));
        EXPECT_EQ(opened.Numero(), 5);
    }
    ForEachMutatedFile("m.olc", line, 100, [&](const TStringNomFitx& name) { opened.Lee(name, error); });

    claim.Guarda_a_IGC(track);
    EXPECT_EQ(track.piloto, "Ana Maria Gil");
    EXPECT_EQ(track.tarea->Numero(), 5);
}
