// The car roads of Liechtenstein, beside an independent router.
#include <fstream>
#include <random>
#include <regex>

#include "WithRoads.h"
#include "mapindex/host/TListaMapasPlugIn.h"
#include "support/OtherRouter.h"

namespace {

const std::string kExtract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";

// Needs the downloaded extract and skips its tests without it. Command line tools run in the
// test's own folder, so that both routers work from the same files.
class RealRoads : public WithRoads {
protected:
    void SetUp() override {
        WithRoads::SetUp();
        if (!std::filesystem::exists(kExtract))
            GTEST_SKIP() << "cmake/fetch-road-extract couldn't fetch " << kExtract;
        ListaMapasPlugIn->Init("", "", error);
    }

    // Returns what the command printed. Its exit status is ignored, so a failure shows only as
    // missing output or a missing file. The brackets make the redirection cover a whole pipeline.
    std::string Run(const std::string& command) {
        const int ignored [[maybe_unused]] =
            std::system(("cd " + raiz.string() + " && (" + command + ") >output 2>errors").c_str());
        std::ifstream output(raiz / "output");
        return {std::istreambuf_iterator<char>(output), {}};
    }

    // With no tags but those that both routers understand alike.
    void OpenCarRoads() {
        // Keeps the ways with the listed road classes, then awk strips every tag from the nodes
        // and all but highway, oneway, junction and name from the ways. The resulting cars.osm
        // feeds the other router's database and is also the map opened here.
        Run("osmium tags-filter " + kExtract +
            " w/"
            "highway=motorway,motorway_link,trunk,trunk_link,primary,primary_link,secondary,secondary_link,"
            "tertiary,"
            "tertiary_link,unclassified,residential,living_street,service -f opl | "
            R"(awk '{ for (i = 2; i <= NF; i++) if ($i ~ /^T/) { n = split(substr($i, 2), tags, ","); $i = "T";
                for (k = 1; k <= n; k++) if ($1 ~ /^w/ && tags[k] ~ /^(highway|oneway|junction|name)=/) $i = $i ($i == "T" ? "" : ",") tags[k] } print }')"
            " | osmium cat -F opl -o cars.osm && planetsplitter --prune-none "
            "--tagging=/usr/share/routino/tagging.xml cars.osm");
        OpenMap((raiz / "cars.osm").c_str());
    }

    // The fixed seed gives the same 100 pairs in each run. Nodes with fewer than three links are
    // drawn again, so the network must have at least one real junction or the loop won't end.
    std::vector<std::pair<TPuntoCoord, TPuntoCoord>> RandomJunctions() {
        std::mt19937 random(36);
        const auto junction = [&] {
            TNodoMapa3 node;
            while (Network().GetNodo3(int(random() % Network().NodeCount()), node) < 3) {
            }
            return node.GetCoords();
        };
        std::vector<std::pair<TPuntoCoord, TPuntoCoord>> pairs(100);
        for (auto& [from, to] : pairs) from = junction(), to = junction();
        return pairs;
    }

    // The main roads also get a copy for the fast network.
    void AddMainRoads() {
        TCjtoPolilineasCoords& lines = Vectors().features;
        const auto layers = lines.capas.ById();
        // The count is taken before the loop, because the copies are appended to the same list and
        // must not be copied themselves.
        for (int i = 0, count = lines.Numero(); i < count; i++) {
            lines[i].nivel = 0;
            // The layer's speed is in metres per second, so this skips roads below 55 km/h.
            // Roundabouts are kept at any speed, since the main roads lead through them.
            if (layers.at(lines[i].capa_id)->velocidad * 3.6 < 55 &&
                !(lines[i].RoutingInfo().flags & TExtRoutingInfo::Roundabout))
                continue;
            lines[i].RoutingInfo().flags |= kInFastNetwork;
            TPolilineaCoords& copy = lines.NewFeature();
            copy.CopyExactly(lines[i]);
            copy.nivel = 1;
        }
    }

    // Looks up each pair of neighbouring points, in driving order, by exact coordinates. It
    // therefore recognises whole segments, not parts of them.
    void ExpectNoWrongWay(const std::set<std::array<int, 4>>& forbidden) {
        for (const TBaliza& waypoint : route)
            for (int i = 1; waypoint.Polilinea && i < waypoint.Polilinea->puntos.Numero(); i++) {
                const TPuntoCoord &a = waypoint.Polilinea->puntos[i - 1], &b = waypoint.Polilinea->puntos[i];
                EXPECT_FALSE(forbidden.contains({a.lon, a.lat, b.lon, b.lat})) << a.Lon() << " " << a.Lat();
            }
    }
};

TEST_F(RealRoads, ShortestRoutesAreThoseOfAnotherRouter) {
    OpenCarRoads();
    Build();
    std::set<std::array<int, 4>> wrongWays;
    // Two-way lines have sentido 0 and are left out. For the others the pair is stored against the
    // permitted direction: from point i to i - 1 if sentido is positive.
    for (const TPolilineaCoords& line : Vectors().features.lineas)
        for (int i = 1; line.sentido && i < line.puntos.Numero(); i++) {
            const TPuntoCoord &a = line.puntos[line.sentido > 0 ? i : i - 1],
                              &b = line.puntos[line.sentido > 0 ? i - 1 : i];
            wrongWays.insert({a.lon, a.lat, b.lon, b.lat});
        }
    const auto pairs = RandomJunctions();
    std::vector<double> expected;
    for (const auto& [from, to] : pairs) {
        const double metres = expected.emplace_back(
            OtherRoutersMetres(from, to, [this](const std::string& c) { return Run(c); }));
        SCOPED_TRACE(
            DString().Dsprintf("%.6f,%.6f to %.6f,%.6f", from.Lat(), from.Lon(), to.Lat(), to.Lon()).c_str());
        // A missing route counts as -1 here and is negative in the other router's answer too, so
        // both must fail together. Otherwise 10 km may differ by 50 + 10 m.
        EXPECT_NEAR(Find(from, to) ? route.Distancia_Total() : -1, metres, metres * 0.005 + 10);
        ExpectNoWrongWay(wrongWays);
    }
    // Guards against a comparison that passes because the other router found hardly anything.
    EXPECT_GT(std::ranges::count_if(expected, [](double metres) { return metres > 0; }), 90);

    AddMainRoads();
    // The same pairs now run on two levels, read from a saved file. Routes may be up to 5% off,
    // since the fast network isn't meant to give the shortest way.
    Build({.level = 0, .useIntersections = true}), Build({.level = 1, .useIntersections = true});
    SaveAndReopen("cars.mpvf");
    int near = 0, guided = 0;
    for (size_t i = 0; i < pairs.size(); i++) {
        const bool found = Find(pairs[i].first, pairs[i].second);
        EXPECT_EQ(found, expected[i] >= 0) << i;
        near += !found || std::abs(route.Distancia_Total() - expected[i]) <= expected[i] * 0.05;
        // Counts the routes that needed no second search after a failed partial one.
        guided += found && route.roadPath && !route.roadPath->statistics.retriesPartial;
    }
    EXPECT_GE(near, 95);
    EXPECT_GE(guided, 50);
}

TEST_F(RealRoads, BalzersToRuggellOnTheEditedAndTheConvertedMap) {
    Run("osmium cat " + kExtract + " -o all.osm");
    OpenMap((raiz / "all.osm").c_str());
    Build();
    Config->Rutas.Algorithm_Shortest_Route = 1;
    // The first round uses the map as imported, the second the same map after saving and reopening
    // it.
    for (const bool converted : {false, true}) {
        if (converted) SaveAndReopen("all.mpvf");
        ASSERT_TRUE(Find(Place(9.5025, 47.0665), Place(9.5265, 47.2385))) << error.c_str();
        EXPECT_NEAR(route.Distancia_Total(), 22500, 2000);
        EXPECT_NEAR(route.Distancia_Total(), route.roadPath->DistanciaTotal(), 300);
        EXPECT_GE(std::ranges::count_if(Instructions(),
                                        [](int symbol) { return EsSimboloEntraRotonda(symbol, false); }),
                  3);
        EXPECT_LT(route.Numero(), 60);
    }
}

}  // namespace
