// What the converter of OpenStreetMap extracts makes of closed streets, paths and addresses.
#include "WithFactory.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "navigation/LiveModes.h"

namespace {

// The first word goes to --formats and is also the folder that the sources land in, the second is
// the extension of the job file there: {"navteq", "nq_creator"} leads to navteq/map.nq_creator.
constexpr const char* kFormats[][2] = {
    {"shp", "creator"}, {"mp", "creator"}, {"navteq", "nq_creator"}, {"teleatlas", "ta_creator"}};

// Builds a small town as OpenStreetMap XML and takes it through the converter to a finished map.
// Node, Way and Outline append to three separate strings, so calls may be nested and mixed freely;
// Convert joins the strings and writes the sources, and MakeMap builds and opens the map of one
// format. Convert has to run before MakeMap, with that format among its own.
class ConvertedTown : public WithFactory {
protected:
    // Pairs are split at blanks first and "+" is turned into a blank afterwards, so
    // "name=Rua+Nova" stays one pair and gives the value "Rua Nova". Every pair needs an equals
    // sign. Values go into the XML unescaped, so they must not contain quotes, "<" or "&".
    static std::string Tags(const std::string& pairs) {  // "highway=steps name=Up"; "+" stands for a blank
        std::string tags;
        std::istringstream all(pairs);
        for (std::string pair; all >> pair;) {
            std::ranges::replace(pair, '+', ' ');
            const size_t equals = pair.find('=');
            tags += "<tag k='" + pair.substr(0, equals) + "' v='" + pair.substr(equals + 1) + "'/>";
        }
        return tags;
    }
    // Spots are metres east and north, which At turns into degrees; seven decimals keep about a
    // centimetre. The returned id is what Way refers to.
    int Node(Spot spot, const std::string& tags = "") {
        const TPuntoCoord at = At(spot);
        nodes_ += DString()
                      .Dsprintf("<node id='%d' version='1' lon='%.7f' lat='%.7f'>%s</node>", ++last_,
                                at.Lon(), at.Lat(), Tags(tags).c_str())
                      .c_str();
        return last_;
    }
    // The ids must come from Node, in the order of travel. A closed way repeats its first id at
    // the end.
    int Way(const std::vector<int>& nodes, const std::string& tags) {
        ways_ += "<way id='" + std::to_string(++last_) + "' version='1'>";
        for (const int node : nodes) ways_ += "<nd ref='" + std::to_string(node) + "'/>";
        ways_ += Tags(tags) + "</way>";
        return last_;
    }
    // The ring may be split over several ways, as long as their ends share nodes. The tags belong
    // on the relation, so the ways themselves can stay bare.
    void Outline(const std::vector<int>& ways, const std::string& tags) {
        relations_ += "<relation id='" + std::to_string(++last_) + "' version='1'>";
        for (const int way : ways)
            relations_ += "<member type='way' ref='" + std::to_string(way) + "' role='outer'/>";
        relations_ += Tags("type=multipolygon " + tags) + "</relation>";
    }
    // The order of nodes, ways, relations matters, because the converter refuses an extract that
    // isn't sorted. The text of formats is appended to the command as it is, so it can name
    // several formats or carry a further option such as "navteq --halves".
    std::string Convert(const std::string& formats) {
        Write("town.osm", "<osm version='0.6'>" + nodes_ + ways_ + relations_ + "</osm>");
        return Shell(CONVERTER " town.osm . --formats " + formats);
    }
    void Road(double north) { Way({Node({0, north}), Node({300, north})}, "highway=primary"); }
    // Job gives an empty string on success and otherwise the message, which the assertion then
    // shows. The assertion leaves just this method, so after a failure no map is opened here but
    // the calling test goes on.
    void MakeMap(const std::string& format, const std::string& extension) {
        ASSERT_EQ(Job(format + "/map." + extension), "");
        OpenNewest(format);
    }

private:
    std::string nodes_, ways_, relations_;
    // One counter serves all three kinds. It just rises, so the ids within each kind ascend, as a
    // sorted extract needs.
    int last_ = 0;
};

// In each block a street of 300 m leads straight on, and another way round it.
TEST_F(ConvertedTown, CarsGoRoundAClosedStreetButWalkersDoNotNorCyclistsWhereTheyMayRide) {
    // Both ends of the route lie 50 m up the side roads. Along the street that makes 50 + 300 + 50
    // = 400 m, and round the block 250 + 300 + 250 = 800 m. Blocks are 300 m high and start 1000 m
    // apart, so they never touch.
    constexpr double kBlock = 1000, kStraight = 400, kRound = 800;
    const struct {
        std::string street, middle;
        // A row that gives no second value has the same answer for cyclists as for cars;
        // {"highway=primary", "", true} is open to both.
        bool open, openToCyclists = open;
    } blocks[] = {{"highway=primary", "", true},
                  {"highway=primary motor_vehicle=no", "", false, true},
                  {"highway=primary access=destination", "", true},
                  {"highway=primary access=no motorcar=yes foot=yes", "", true},
                  {"highway=primary foot=no", "", true},
                  {"highway=residential junction=roundabout oneway=no access=private foot=yes", "", false},
                  {"highway=residential", "barrier=bollard", false, true},
                  {"highway=residential", "barrier=gate", true},
                  {"highway=residential", "barrier=gate locked=yes", false, true},
                  {"highway=pedestrian", "", false},
                  {"highway=pedestrian access=delivery", "", false},  // it tells who may drive there
                  {"highway=steps", "", false},
                  {"highway=path", "", false},
                  {"highway=path bicycle=designated", "", false, true},
                  {"highway=cycleway", "", false, true},
                  {"highway=cycleway access=private foot=yes", "", false},
                  {"highway=track", "", false, true},
                  {"highway=track tracktype=grade5", "", false},
                  {"highway=track vehicle=yes", "", true}};
    // The loop that measures below steps through the table in the same way, so row and position
    // must stay in step.
    for (double north = 0; const auto& [street, middle, open, openToCyclists] : blocks) {
        const int west = Node({0, north}), east = Node({300, north});
        // The tags of the middle go on a node 100 m along the street, since a bollard or gate is a
        // point on the way and not a property of the whole way.
        Way({west, Node({100, north}, middle), east}, street);
        const int corner = Node({0, north + 300});
        Way({west, corner}, "highway=secondary");
        Way({corner, Node({300, north + 300}), east}, "highway=secondary");
        north += kBlock;
    }
    // A main road that goes on almost straight past a link: 300 m to the fork and 300 m beyond it.
    // It is meant to need no instruction there.
    const int fork = Node({-400, 0});
    Way({Node({-700, 0}), fork, Node({-100, 5})}, "highway=primary");
    Way({fork, Node({-130, -130})}, "highway=primary_link");
    ASSERT_THAT(Convert("shp mp navteq teleatlas"), testing::StartsWith("Wrote the sources"));
    for (const auto& [format, extension] : kFormats) {
        MakeMap(format, extension);
        EXPECT_NEAR(Metres({-700, 0}, {-100, 5}), 600, 5);
        EXPECT_THAT(Instructions(), ElementsAre()) << format << ": past a slip road";
        for (double north = 0; const auto& [street, middle, open, openToCyclists] : blocks) {
            SCOPED_TRACE(std::string(format) + ": " + street + ", " + middle);
            const Spot from{0, north + 50}, to{300, north + 50};
            // The lengths have to be the same with and without the toll option, as no street here
            // has a toll.
            for (const int options : {kByCar, kByCar & ~ROUTE_Tolls}) {
                Config->Rutas.Params_Shortest_Route = options;
                EXPECT_NEAR(Metres(from, to), open ? kStraight : kRound, 20);
            }
            if (format != std::string("navteq")) {  // whose roads for walkers are all slow
                // The vehicle is global state that the next street would inherit, so it is put
                // back to the car right after the measurement. A failed EXPECT doesn't leave the
                // loop, so the reset still happens.
                Config->TiempoReal.Vehicle_Type = VEHICLE_Bicycle;
                EXPECT_NEAR(Metres(from, to), openToCyclists ? kStraight : kRound, 20);
                Config->TiempoReal.Vehicle_Type = VEHICLE_Car;
            }
            // On foot the straight way is expected for all rows, even for steps, private roads and
            // the primary road with foot=no.
            Config->Rutas.Params_Shortest_Route = ROUTE_OnFoot | ROUTE_AgainstOneWay | ROUTE_Backroads;
            EXPECT_NEAR(Metres(from, to), kStraight, 20);
            // The slip road of the next format is measured before any options are set, so the ones
            // for a car have to be back by then.
            Config->Rutas.Params_Shortest_Route = kByCar;
            north += kBlock;
        }
    }
}

TEST_F(ConvertedTown, AStrangerFindsStationsStopsAndShops) {
    constexpr int kTransport = 4608, kShopping = 5632, kHealth = 5888, kSights = 5120, kLodging = 5336,
                  kFood = 4352, kServices = 6144, kSport = 5376;
    // Palacio has no kind of its own here: its node gets a bare name, and the outline below
    // supplies the castle.
    const struct {
        std::string name, tags;
        int category;
    } places[] = {
        {"Central", "railway=station", kTransport}, {"Metro", "railway=station station=subway", kTransport},
        {"Markt", "highway=bus_stop", kTransport},  {"Hafen", "amenity=ferry_terminal", kTransport},
        {"Mercado", "shop=supermarket", kShopping}, {"Ana", "amenity=pharmacy", kHealth},
        {"Soares", "tourism=museum", kSights},      {"Grand", "tourism=hostel", kLodging},
        {"Burg", "historic=castle", kSights},       {"Palacio", "", kSights},
        {"Amorino", "amenity=ice_cream", kFood},    {"Spielplatz", "leisure=playground", kSights},
        {"Claror", "amenity=shelter", kLodging},    {"Largo", "amenity=toilets", kServices},
        {"Badearena", "sport=swimming", kSport}};
    Road(0);
    for (const auto& [name, tags, category] : places) Node({100, 20}, tags + " name=" + name);
    // These must not become places. The count below includes nameless results, so a shelter
    // without a name would turn the 1 of Claror into 2.
    for (const char* unnamed : {"amenity=shelter", "leisure=swimming_pool"})  // a bus stop's, a garden's
        Node({100, 20}, unnamed);
    // Two half rings that meet at west and east, which the converter has to join into one area
    // around the same spot as the other places.
    const int west = Node({90, 20}), east = Node({110, 20});
    Outline({Way({west, Node({100, 10}), east}, ""), Way({east, Node({100, 30}), west}, "")},
            "historic=castle tourism=attraction name=Palacio");
    ASSERT_THAT(Convert("shp navteq teleatlas"), testing::StartsWith("Wrote the sources"));
    for (const auto& [format, extension] : kFormats) {
        // There are no mp sources, as Convert wasn't asked for them. The comparison needs a
        // std::string, since two char pointers would be compared by address.
        if (format == std::string("mp")) continue;
        MakeMap(format, extension);
        for (const auto& [name, tags, category] : places) {
            VectorP<TGeoCode> found;
            VectorP<TElementoGPS> unused;
            map->vectorMap->GetProximityPOIS(At({100, 0}), category, "", found, unused, nullptr);
            int named = 0;
            // Exactly one is right: 0 means the place was lost, and 2 that it came twice or that a
            // nameless one slipped in.
            for (const TGeoCode& place : found)
                named += place.poi_name == name.c_str() || !place.poi_name.strlen();
            EXPECT_EQ(named, 1) << format << ": " << name;
        }
    }
}

// At 50 m north the roads at 0 and 100 are both 50 m away. At 350 the road at 400 is 50 m away and
// the next one, at 100, is 250 m away, so the northern map must win there.
TEST_F(ConvertedTown, WhereFramesOverlapTheMapWithTheNearestRoadsIsTheBest) {
    for (const double north : {0, 100, 400}) Road(north);
    ASSERT_THAT(Convert("navteq --halves"), testing::StartsWith("Wrote the sources"));
    ASSERT_EQ(Job("navteq/halves.nq_creatorB"), "");
    TIndiceMapas index(nullptr);
    for (const TStringNomFitx& file : MadeMaps("navteq")) index.Anyade_Chart_Lista_Marcos(file, false);
    ASSERT_EQ(index.MapCount(), 2);
    for (const auto& [north, name] : {std::pair(50, "south"), {350, "north"}}) {
        const TPuntoCoord place = At({150, double(north)});
        // Both overloads of the search have to agree on the map.
        for (const int best : {index.Busca_Mejor_Mapa_En(place, true, 0, BEST_Finest, 0),
                               index.Busca_Mejor_Mapa_En(place, place, true)}) {
            // A negative result would be no index for Map(), so the test stops here before using
            // it.
            ASSERT_GE(best, 0);
            EXPECT_THAT(index.Map(best).nombre.nom_fitx_ext().c_str(), testing::StartsWith(name));
        }
    }
}

TEST_F(ConvertedTown, AnExtractHasToBeSorted) {
    const std::string node = "<node id='1' version='1' lon='9' lat='47'/>",
                      way = "<way id='2' version='1'><nd ref='1'/></way>",
                      earlier = "<way id='1' version='1'><nd ref='1'/></way>",
                      area = "<relation id='1' version='1'><member type='way' ref='1' role=''/></relation>";
    // The first extract has a way before its node. The second has its kinds in order, but way 2
    // stands before way 1. Convert can't produce either, so the file is written directly.
    for (const std::string& all : {way + node, node + way + earlier + area}) {
        Write("town.osm", "<osm version='0.6'>" + all + "</osm>");
        EXPECT_THAT(Shell(CONVERTER " town.osm ."), testing::StartsWith("The extract isn't sorted."));
    }
}

TEST_F(ConvertedTown, HousesAreFoundByTheirOwnAddressAlsoWithoutABoundary) {
    // The text follows "highway=", so it starts with the kind and may go on with further pairs.
    const auto street = [&](const std::string& tags, double north) {
        Way({Node({0, north}), Node({1000, north})}, "highway=" + tags);
    };
    // The prefix "addr:" is added to the first pair alone; a city after the street has to bring
    // its own.
    const auto house = [&](const std::string& number, const std::string& tags, Spot at) {
        Node(at, "addr:housenumber=" + number + " addr:" + tags);
    };
    Node({500, 100}, "place=city name=Porto");
    street("pedestrian name=Rua+das+Flores", 0);
    // 12A and 12/2 lie 3 and 6 m from 12. The search for 12 allows 40 m and wants one hit, so
    // neither may turn up as a result of its own.
    for (const auto& [number, east] :
         {std::pair{"2", 100}, {"12", 500}, {"12A", 503}, {"12/2", 506}, {"14", 560}})
        house(number, "street=Rua+das+Flores addr:city=Porto", {double(east), 10});
    // The city is misspelt, yet the house is looked up in Porto below.
    house("30", "street=Rua+das+Flores addr:city=Prto", {900, 10});
    street("residential name=Rua+Nova", 500);
    house("4", "street=Rua+Nova addr:city=Matosinhos", {200, 510});  // another town
    street("residential name=Rua+de+Miguel+Bombarda", 1000);
    // The address shortens the street's name and gives no city. Gaia is about 530 m from the house
    // and Porto about 930 m, and the house is expected in Gaia.
    house("7", "street=R.+Miguel+Bombarda", {700, 1010});
    street("residential name=Тверская+улица", 1200);
    house("9", "street=Тверская", {700, 1210});
    Node({500, 1500}, "place=town name=Gaia");
    street("secondary", 2000);
    // The road has no name, so Haselhof is known from this address alone.
    house("3", "street=Haselhof addr:city=Gaia", {300, 2010});
    // A part of Porto, as most of its houses tell.
    Node({500, -3000}, "place=village name=Foz");
    street("residential name=Rua+do+Farol", -3000);
    house("1", "street=Rua+do+Farol addr:city=Porto", {0, -2990});
    street("residential name=Rua+do+Mar", -3300);
    // These houses name no city. The street is expected under Porto as well as under Foz.
    for (const auto& [number, east] : {std::pair("1", 0), {"3", 500}, {"5", 1000}})
        house(number, "street=Rua+do+Mar", {double(east), -3290});
    // The farm far off has a number that its hamlet has, too.
    for (const auto& [hamlet, north] : {std::pair("Oben", 3000), {"Mitten", 4000}, {"Unten", 5000}})
        for (const auto& [number, east] : {std::pair("1", 100), {"5", 300}, {"9", 500}, {"1", 2000}}) {
            // Each house gets its own 90 m of road, unconnected to the next. The factor 1.0 is
            // needed because an int variable may not be narrowed to double within braces.
            Way({Node({east * 1.0, north * 1.0}), Node({east + 90.0, north * 1.0})}, "highway=service");
            house(number, std::string("street=") + hamlet + " addr:city=Gaia", {east * 1.0, north + 10.0});
        }
    constexpr double kOtherPorto = 30000,
                     kThirdPorto = 32000;  // towns of the same name, with the same street
    // The boundaries reach from 29500 to 31000 m and from 31500 to 33000 m east, so the two towns
    // stay 500 m apart.
    for (const double west : {kOtherPorto, kThirdPorto}) {
        const int corner = Node({west - 500, -500});
        Way({corner, Node({west + 1000, -500}), Node({west + 1000, 500}), Node({west - 500, 500}), corner},
            "boundary=administrative admin_level=8 name=Porto");
        Way({Node({west, 0}), Node({west + 300, 0})}, "highway=residential name=Rua+das+Flores");
        house("12", "street=Rua+das+Flores addr:city=Porto", {west + 200, 10});
    }
    // Cut where a house would be found too far off, but not between the houses of one number.
    EXPECT_THAT(Convert("shp"), HasSubstr("pieces of road: 29, towns: 6"));
    MakeMap("shp", "creator");
    // The expected spot is on the street and not at the house: number 2 stands at {100, 10} and is
    // looked for at {100, 0}.
    const struct {
        const char* address;
        Spot at;
    } houses[] = {{"city=Porto;street=Rua das Flores;streetnum=2", {100, 0}},
                  {"city=Porto;street=Rua das Flores;streetnum=12", {500, 0}},
                  {"city=Porto;street=Rua das Flores;streetnum=12", {kOtherPorto + 200, 0}},
                  {"city=Porto;street=Rua das Flores;streetnum=12", {kThirdPorto + 200, 0}},
                  {"city=Porto;street=Rua das Flores;streetnum=30", {900, 0}},
                  {"city=Porto;street=Rua do Mar;streetnum=3", {500, -3300}},
                  {"city=Foz;street=Rua do Mar;streetnum=3", {500, -3300}},
                  {"city=Matosinhos;street=Rua Nova;streetnum=4", {200, 500}},
                  {"city=Gaia;street=Rua de Miguel Bombarda;streetnum=7", {700, 1000}},
                  {"city=Gaia;street=Тверская;streetnum=9", {700, 1200}},
                  {"city=Gaia;street=Тверская улица;streetnum=9", {700, 1200}},
                  {"city=Gaia;street=Haselhof;streetnum=3", {300, 2000}},
                  {"city=Gaia;street=Oben;streetnum=1", {100, 3000}},
                  {"city=Gaia;street=Mitten;streetnum=1", {100, 4000}},
                  {"city=Gaia;street=Unten;streetnum=1", {100, 5000}}};
    for (const auto& [address, at] : houses) {
        SCOPED_TRACE(address);
        TGeoCode query;
        VectorP<TGeoCode> results;
        query.Lee_StrParams(address);
        // The search is given the expected spot as its position, which matters for number 12,
        // whose address is the same in three towns.
        map->Geocode_a_Coords(query, results, SEARCH_Positions, 10, error, At(at));
        int there = 0;
        // Results farther off don't count, so a namesake in another town does no harm, but the
        // same house found twice does.
        for (const TGeoCode& result : results) there += Distancia(result.position, At(at)) < 40;
        EXPECT_EQ(there, 1);
    }
}

}  // namespace
