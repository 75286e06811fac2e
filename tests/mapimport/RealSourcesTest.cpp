// Liechtenstein in each format of sources, beside an independent router.
#include <algorithm>
#include <random>

#include "WithFactory.h"
#include "geocoding/TGeoCode.h"
#include "support/OtherRouter.h"

namespace {

const std::string kExtract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";
// The folder of a format and the extension of its job. The order counts, as the test of the halves
// takes the last two.
const std::pair<std::string, std::string> kFormats[] = {
    {"mp", "creator"}, {"shp", "creator"}, {"navteq", "nq_creator"}, {"teleatlas", "ta_creator"}};

class RealSources : public WithFactory {
protected:
    using Trip = std::pair<TPuntoCoord, TPuntoCoord>;

    void SetUp() override {
        WithFactory::SetUp();
        if (!std::filesystem::exists(kExtract))
            GTEST_SKIP() << "cmake/fetch-road-extract couldn't fetch " << kExtract;
    }

    // One line in all is allowed, so a warning beside the message of success fails as well.
    void Convert(const std::string& options) {
        const std::string told = Shell(CONVERTER " " + kExtract + " . " + options);
        ASSERT_TRUE(told.starts_with("Wrote the sources") && std::ranges::count(told, '\n') == 1) << told;
    }

    double OtherRoutersMetres(const Trip& trip) {
        // The :: reaches the free function, as the plain name would find this method again. It
        // gets Shell to run its commands in the test's folder.
        return ::OtherRoutersMetres(trip.first, trip.second,
                                    [this](const std::string& c) { return Shell(c); });
    }

    // The fixed seed gives the same numbers in each run, and % instead of a distribution keeps
    // them the same with each standard library. The numbers are indexes into the open map, so
    // another map gives other places. That is why trips hold coordinates, which can be looked up
    // in any map.
    std::vector<Trip> RandomTrips(size_t count) {
        std::mt19937 random(38);
        const auto junction = [&] {  // of roads for cars
            TNodoMapa3 node;
            int roads;
            do {
                // Starts from the number of links and takes off those for walking. A node with two
                // roads is a mere bend or joint, so three are needed.
                roads = Network().GetNodo3(int(random() % Network().NodeCount()), node);
                for (int i = node.Numero() - 1; i >= 0; i--) roads -= node.Link(i).category == ROAD_Walking;
            } while (roads < 3);
            return node.GetCoords();
        };
        std::vector<Trip> trips(count);
        for (auto& [from, to] : trips) from = junction(), to = junction();
        return trips;
    }

    // A trip without a route gets -1 and keeps its position, so that CountAlike can compare two
    // lists index by index.
    std::vector<double> Lengths(const std::vector<Trip>& trips) {
        std::vector<double> metres;
        for (const auto& [from, to] : trips) metres.push_back(Find(from, to) ? route.Distancia_Total() : -1);
        return metres;
    }

    // Allows a share of the expected length plus 10 m: with 0.05, a trip of 2000 m may differ by
    // 110 m. The list expected must be at least as long as found.
    static int CountAlike(const std::vector<double>& found, const std::vector<double>& expected,
                          double share) {
        int alike = 0;
        for (size_t i = 0; i < found.size(); i++)
            alike += std::abs(found[i] - expected[i]) <= std::abs(expected[i]) * share + 10;
        return alike;
    }

    TPuntoCoord Search(const char* parameters, const char* place = "") {
        TGeoCode query;
        VectorP<TGeoCode> results;
        query.Lee_StrParams(parameters);
        query.poi_name = place;
        map->Geocode_a_Coords(query, results, SEARCH_Positions, 10, error, Place(9.52, 47.14));
        // Without a result this is Place(0, 0), so far from Liechtenstein that each check of the
        // distance fails.
        return results.Numero() ? results[0].position : Place(0, 0);
    }

    // Goes through the links of each node. The set keeps one copy of a code, however many links
    // carry it.
    std::set<std::string> TrafficCodes() {
        std::set<std::string> codes;
        TNodoMapa3 node;
        for (int i = 0; i < Network().NodeCount(); i++)
            for (int entry = Network().GetNodo3(i, node) - 1; entry >= 0; entry--)
                if (DString code; node.Link(entry).tmc &&
                                  Network().GetIdTMC(node.GetCoords(), node.Link(entry).segment, code))
                    codes.insert(code.c_str());
        return codes;
    }

    // What the signs along the route say.
    std::string Signs() const {
        std::string all;
        for (const TBaliza& waypoint : route) all += waypoint.GetSubString(TBaliza::Description);
        return all;
    }

    // The south and the north of the country, some 19 km apart as the crow flies.
    const TPuntoCoord balzers = Place(9.5025, 47.0665), ruggell = Place(9.5265, 47.2385);
};

TEST_F(RealSources, AllFormatsRouteLikeAnotherRouterAndFindTheSameAddress) {
    Convert("--made-up 300");
    // Builds Routino's database once, before the first trip is measured.
    Shell("planetsplitter --prune-none --tagging=/usr/share/routino/tagging.xml osm/roads.osm");
    std::vector<Trip> trips;
    std::vector<double> expected;
    for (const auto& [format, extension] : kFormats) {
        SCOPED_TRACE(format);
        const std::string job = format + "/map." + extension;
        ASSERT_EQ(Job(job), "");
        OpenNewest(format);
        EXPECT_TRUE(Network(true).EsOk());
        // The trips are drawn in the map of the first format and serve the others too, so that all
        // are held against the same 100 lengths. Of the 110 candidates ten may fall away.
        if (trips.empty())  // some lead through closed streets alone, where that router doesn't go
            for (const Trip& trip : RandomTrips(110))
                if (const double metres = OtherRoutersMetres(trip); metres > 0 && trips.size() < 100)
                    trips.push_back(trip), expected.push_back(metres);
        ASSERT_EQ(trips.size(), 100);
        EXPECT_GE(CountAlike(Lengths(trips), expected, 0.05), 90);
        // Between the two houses that share the number.
        EXPECT_LT(Distancia(Search("country=Liechtenstein;city=Schaan;street=Im Rösle;streetnum=8"),
                            Place(9.50365, 47.16922)),
                  30);
        if (format != "mp") {
            EXPECT_THAT(TrafficCodes(),
                        testing::AllOf(testing::SizeIs(50), testing::Each(testing::StartsWith("+409P000"))));
        }
        ASSERT_TRUE(Find(balzers, ruggell)) << error.c_str();
        // The route and the road path below it each have a length of their own, and the two may
        // differ by 300 m.
        EXPECT_NEAR(route.Distancia_Total(), route.roadPath->DistanciaTotal(), 300);
        if (extension != "creator") {
            EXPECT_THAT(Signs(), testing::ContainsRegex(format == "navteq" ? "@1[A-Z]"
                                                                           : "~1[^#]+#[a-zA-Z]+1[a-zA-Z]"));
        }

        // The same job with one more option. OpenNewest then picks the second map by its time, and
        // now all 100 trips must agree within 0.5 %, where 90 within 5 % were enough before.
        Write(job, Read(job) + "CreaSoloRed0=1\n");
        ASSERT_EQ(Job(job), "");
        OpenNewest(format);
        EXPECT_EQ(CountAlike(Lengths(trips), expected, 0.005), 100);
    }
    EXPECT_THAT(Shell("ogrinfo -so -al shp/temp_ed1/map/roads.shp"),
                testing::ContainsRegex("Feature Count: [0-9]{4}\nExtent: \\(9\\.4"));
    // Takes the column from both sources, so that the joined table lacks it too. The job must then
    // name the table and the column instead of making a map.
    Shell(
        "for n in 1 2; do ogrinfo shp/sources/map/$n/roads.shp -sql 'ALTER TABLE roads DROP COLUMN LAYER'; "
        "done");
    EXPECT_THAT(Job("shp/map.creator"), HasSubstr("roads.dbf lacks the column LAYER"));
}

TEST_F(RealSources, LinkedHalvesRouteLikeTheWhole) {
    Convert("--halves --formats navteq teleatlas");
    for (const auto& [format, extension] : std::span(kFormats).last(2)) {
        SCOPED_TRACE(format);
        ASSERT_EQ(Job(format + "/map." + extension), "");
        OpenNewest(format);
        const std::vector<Trip> trips = RandomTrips(40);
        // The lengths of the whole map are taken before it is closed, as only the halves are open
        // when they are compared.
        const std::vector<double> whole = Lengths(trips);
        Maps().Vacia();
        ASSERT_EQ(Job(format + "/halves." + extension + "B"), "");
        // The second run meets the results of the first and must succeed too.
        for (int times = 0; times < 2; times++) ASSERT_EQ(Job(format + "/halves.creatorX"), "");
        for (const TStringNomFitx& file : MadeMaps(format)) {
            EXPECT_TRUE(HasChecksum(file));
            // The folder also holds the map of the whole, which would find the route without
            // crossing from one half to the other.
            if (file.strstr("/north_") >= 0 || file.strstr("/south_") >= 0) OpenMap(file);
        }
        EXPECT_TRUE(Find(balzers, ruggell)) << error.c_str();
        EXPECT_GE(CountAlike(Lengths(trips), whole, 0.05), 36);
    }
}

TEST_F(RealSources, AnOpenStreetMapFileAsItIs) {
    // osmium chooses the format by the extension, here zipped XML. The folder's name is made of
    // ed1 from version.ini and li from src1.
    Shell("mkdir -p src_ed1/li && osmium cat " + kExtract + " -o src_ed1/li/li.osm.gz");
    Write("version.ini", "serieId=1\nnombre_fecha=ed1\nversion_mpvf=26\n");
    Write("li.creator", "cfgPath=OSM/\ninternationalId=1\nKeyboard=ABC\nIntermodeRed0=1\nsrc1=li\n");
    ASSERT_EQ(Job("li.creator"), "");
    OpenNewest();
    ASSERT_TRUE(Find(balzers, ruggell)) << error.c_str();
    EXPECT_NEAR(route.Distancia_Total(), 21500, 2000);
    EXPECT_NEAR(route.Distancia_Total(), route.roadPath->DistanciaTotal(), 300);
    // The name breaks off in the middle of a word, so its beginning must be enough.
    EXPECT_LT(Distancia(Search("", "Liechtensteinisches Landesm"), Place(9.5227, 47.1382)), 100);
    EXPECT_LT(Distancia(Search("city=Balzers"), Place(9.5, 47.06667)), 100);
}

}  // namespace
