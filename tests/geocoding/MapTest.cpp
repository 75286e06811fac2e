// From drawn or real roads to a stored map, and the document's questions to it.
#include <fstream>

#include "../routing/WithRoads.h"
#include "Searches.h"
#include "base/TRegistroUsuario.h"
#include "elements/TCoordsManager.h"
#include "geocoding/index/TAreaElemGPS.h"
#include "mapindex/index/TIndiceMapas.h"
#include "polylines/layers/TCapasPolilineasMain.h"
#include "vectormaps/writer/Conversion.h"

namespace {

// Draws roads and places at Spots, east first and then north, and asks for addresses on the map
// made from them. A test draws with Road and NamedRoad, names the towns with WriteTowns, and then
// either asks the edited map or calls BuildIndex and Convert, in that order, to ask the stored
// one. The town numbers given to NamedRoad tie the roads to the names in roads.admxml, so both
// must be ready before BuildIndex.
class AddressMap : public WithRoads {
protected:
    enum PlaceLayer : int {
        Food = 0x2A00,
        Cafes = 0x2A0E,
        AnyPlace = 11500,
        Towns = 0x1100,
        Villages = 0x2005
    };

    // The numbers are left start, left end, right start and right end, as seen along the order of
    // the spots. Four zeros leave the road without houses. Both sides get the same town, whose
    // number is its place in the list for WriteTowns, counted from 1.
    TPolilineaCoords& NamedRoad(const char* name, int town, const std::vector<Spot>& spots,
                                std::array<int16_t, 4> numbers = {}) {
        TPolilineaCoords& line = Road(name, spots);
        TExtRoutingInfo& info = line.RoutingInfo();
        info.left_area_id = info.right_area_id = town, info.speed = 50;
        info.left_start_adress = numbers[0], info.left_end_adress = numbers[1];
        info.right_start_adress = numbers[2], info.right_end_adress = numbers[3];
        return line;
    }
    // Numbers the towns from 1 in the order given, so {"Vaduz", "Schaan"} become areas 1 and 2,
    // all inside the country with id 99. A second call replaces the file, and the stream closes it
    // on return, so it is complete when BuildIndex runs.
    void WriteTowns(const Texts& names) {
        std::ofstream xml(raiz / "roads.admxml");
        xml << "<A><Category><level>0</level></Category><Category><level>8</level></Category><Area><id>99</"
               "id><name>Liechtenstein</name>";
        for (int id = 0; const std::string& name : names)
            xml << "<Area><id>" << ++id << "</id><name>" << name << "</name></Area>";
        xml << "</Area></A>";
    }
    // The creator gets only a plain pointer to the builder, so the builder has to stay owned here
    // until Build is done. Only then does it move to the map's addressIndex, from where Convert
    // can write it.
    void BuildIndex() {
        auto builder = std::make_unique<TIndiceGeoCodesMPVFCreator>(&Network(), 0, 0);
        TRedCreator creator;
        creator.indexBuilder = builder.get(), creator.poiMaps = {map}, creator.poisByLayer = true;
        Build({.level = 0, .useIntersections = true}, std::move(creator));
        Vectors().addressIndex = std::move(builder);
    }
    // With PICTURES set to a folder, leaves the map there.
    TStringNomFitx Convert() {
        TParamsCreateVect params;
        params.version = 26;
        params.Lee_Str("Level0=0,1000000,0,8,16,12");
        const TStringNomFitx file = (raiz / "roads.mpvf").c_str();
        EXPECT_TRUE(
            Crea_Vectorial_Fast(Vectors(), file, Vectors().Proyeccion_Display(), params, {}, error, nullptr))
            << error.c_str();
        // An existing copy is overwritten, so of several conversions with the same file name the
        // last one remains.
        if (const char* kept = std::getenv("PICTURES"))
            std::filesystem::copy(file.c_str(), kept, std::filesystem::copy_options::overwrite_existing);
        // The edited map is closed before the file is opened, so that later questions are answered
        // from what was written and not from what was drawn.
        Maps().Vacia();
        OpenMap(file);
        return file;
    }
    // Gewerbeweg runs 1000 east and then 500 north as a one-way road, Äulestrasse crosses it at
    // (400, 0), and Landstrasse goes on north from its end in the other town. The crossing point
    // is a vertex of both roads. Many expected values below follow from these spots, so moving one
    // changes several tests.
    void Vaduz() {
        NamedRoad("Gewerbeweg", 1, {{0, 0}, {400, 0}, {1000, 0}}, {1, 11, 2, 12});
        // The right side counts down, from 22 at the corner to 14 at the northern end, while the
        // left side counts up from 13 to 21.
        NamedRoad("Gewerbeweg", 1, {{1000, 0}, {1000, 500}}, {13, 21, 22, 14}).sentido = 1;
        NamedRoad("Äulestrasse", 1, {{400, -300}, {400, 0}, {400, 300}});
        NamedRoad("Landstrasse", 2, {{1000, 500}, {1000, 4000}});
        WriteTowns({"Vaduz", "Schaan"});
        TCapasPolilineas& layers = Vectors().features.capas;
        // Towns lies one level down, as a sublayer of AnyPlace, while Villages is a layer of its
        // own, so town points are looked for at both depths.
        layers.AddLayer(Food), layers.AddLayer(Cafes).nombre = "Cafés",
                               layers.AddLayer(AnyPlace).Sublayers().AddLayer(Towns),
                               layers.AddLayer(Villages);
        // The part of a name after the bar comes back as the phone number of the place, here 555.
        for (const auto& [name, layer, spot] : {std::tuple("Café L'Étoile|555", Cafes, Spot(700, 40)),
                                                {"Café Nord", Cafes, {950, 3000}},
                                                {"Vaduz", Towns, {100, 100}},
                                                {"Schaan", Villages, {1000, 3000}},
                                                {"Mühleholz", Villages, {300, 900}}})
            Road(name, {spot}, layer).tipo = POLIL__PUNTO;
    }
    // Allows a difference of less than 2, since stored and interpolated positions needn't match
    // the drawn ones exactly.
    void ExpectAt(const TGeoCode& address, Spot spot) {
        EXPECT_LT(Distancia(address.position, At(spot)), 2) << TextOf(address);
    }
};

TEST_F(AddressMap, AHouseIsFoundOnTheEditedTheSavedAndTheConvertedMap) {
    Vaduz();
    Build({.level = 0, .useIntersections = true});
    // A pass without a file name asks the map as it stands. The others first save and reopen it,
    // each starting from the map that the pass before left open, so the order of the names
    // matters.
    for (const char* file : {"", "saved.mpv", "again.mpv", "converted.mpvf"}) {
        SCOPED_TRACE(file);
        if (*file) SaveAndReopen(file);
        EXPECT_THAT(Answer(Maps(), Query("city=vad"), SEARCH_Positions).texts,
                    ElementsAre("Liechtenstein,Vaduz"));
        // House 4 is on the side from 2 to 12: (4 - 2) / 10 of 1000 puts it at 200 east. House 16
        // is on the side that falls from 22 to 14: (22 - 16) / 8 of 500 puts it at 375 north.
        for (const auto& [number, spot] : {std::pair(4, Spot(200, 0)), {16, {1000, 375}}}) {
            const Answer house(Maps(), Query("city=Vaduz;street=gewer;streetnum=" + std::to_string(number)),
                               SEARCH_Positions);
            ASSERT_THAT(house.texts, ElementsAre("Liechtenstein,Vaduz,Gewerbeweg," + std::to_string(number)));
            ExpectAt(house.results[0], spot);
            // A position found by address must also serve as the end of a route.
            EXPECT_TRUE(Find(At({400, 300}), house.results[0].position));
        }
        TGeoCode query = Query("city=Vaduz;street=Gewerbeweg");
        // The star asks for every street that crosses. Landstrasse belongs to Schaan but is listed
        // under Vaduz, the town of the street that was asked for.
        query.crossing = "*";
        EXPECT_THAT(Answer(Maps(), query).texts,
                    ElementsAre("Liechtenstein,Vaduz,Äulestrasse", "Liechtenstein,Vaduz,Landstrasse"));
        // The start of a name is enough, and "aul" finds Äulestrasse without its diaeresis.
        query.crossing = "aul";
        ExpectAt(Answer(Maps(), query).results[0], {400, 0});

        TGeoCode here;
        ASSERT_TRUE(document->Coords_a_Geocode(At({820, 10}), 50, here, REVERSE_WithArea));
        // Only the start is compared, so a house number may follow the street or be absent.
        EXPECT_THAT(TextOf(here), testing::StartsWith("Liechtenstein,Vaduz,Gewerbeweg"));
        ExpectAt(here, {820, 0});
    }
}

// Hof gives area 3, Mühleholz, as its town and lies at that village's point. Schulstrasse is 50
// north of it and belongs to Vaduz, yet a search in Mühleholz finds it, and the answer still names
// Vaduz.
TEST_F(AddressMap, AVillageThatAHouseNamesAsItsTownHasTheStreetsAroundIt) {
    Vaduz();
    NamedRoad("Hof", 3, {{300, 900}, {350, 900}});
    NamedRoad("Schulstrasse", 1, {{200, 950}, {500, 950}});
    // Replaces the list of two towns that Vaduz() wrote, as Hof needs a third area. It has to come
    // before BuildIndex.
    WriteTowns({"Vaduz", "Schaan", "Mühleholz"});
    BuildIndex(), Convert();
    EXPECT_THAT(Answer(Maps(), Query("city=Mühleholz;street=schul"), SEARCH_Positions).texts,
                ElementsAre("Liechtenstein,Vaduz,Schulstrasse"));
}

// Asks beside the eastern leg, beside the one-way northern leg, and at a spot with no road within
// 50.
TEST_F(AddressMap, APositionHasItsRoadsData) {
    Vaduz(), BuildIndex(), Convert();
    TGeoCode here;
    ASSERT_TRUE(document->Coords_a_Geocode(At({820, -10}), 50, here, REVERSE_WithArea));
    // 820 of 1000 along numbers 1 to 11 gives 1 + 8.2 = 9.2, so house 9.
    EXPECT_EQ(TextOf(here), "Liechtenstein,Vaduz,Gewerbeweg,9");
    DString shown;  // in the properties of a position
    EXPECT_TRUE(TCoordsManager::Direccion(At({820, -10}), 50, shown));
    EXPECT_STREQ(shown, "Liechtenstein, Vaduz, Gewerbeweg, 9");
    // The road's speed of 50 km/h comes back in metres per second: 50 / 3.6 = 13.89.
    EXPECT_NEAR(here.speed_limit, 13.89, 0.01);
    EXPECT_NEAR(here.bearing, 90, 1);
    ASSERT_TRUE(document->Coords_a_Geocode(At({990, 200}), 50, here));
    // Without REVERSE_WithArea the answer holds the street alone. The direction 1 is the sentido
    // set on this leg.
    EXPECT_EQ(std::pair(TextOf(here), int(here.direction)), std::pair(std::string("Gewerbeweg"), 1));
    // The nearest road is 250 away, so the search within 50 finds none. With the area flag the
    // town still makes an answer; without it the call fails and also clears what the call before
    // left in here.
    ASSERT_TRUE(document->Coords_a_Geocode(At({100, 250}), 50, here, REVERSE_WithArea));
    EXPECT_EQ(TextOf(here), "Liechtenstein,Vaduz");
    EXPECT_FALSE(document->Coords_a_Geocode(At({100, 250}), 50, here));
    EXPECT_EQ(TextOf(here), "");
}

// No network or index is built here, so the answers come from the drawn lines and areas
// themselves.
TEST_F(AddressMap, OnADrawnMapOnlyWhatHasANameIsAnAddress) {
    Road("Waldweg", {{0, 0}, {400, 0}});
    Road("", {{0, 200}, {400, 200}});
    // Each area reaches 300 north from its start, so the one from 400 ends at 700. The question at
    // 550 is 150 from its northern and southern edges, far more than the radius of 20, so being
    // inside is what counts.
    for (const auto& [name, north] : {std::pair("Forst", 400.), {"", 800.}})
        Road(name, {{0, north}, {400, north}, {400, north + 300}, {0, north + 300}}).tipo = POLIL__POLIGONO;
    Vectors().Crea_Rects(nullptr);
    for (const auto& [north, expected] :
         {std::pair(5., "Waldweg"), {205., ""}, {550., "Forst"}, {950., ""}}) {
        TGeoCode here;
        EXPECT_EQ(document->Coords_a_Geocode(At({200, north}), 20, here), *expected != 0) << north;
        EXPECT_EQ(TextOf(here), expected);
    }
}

// At 0 the position is inside Schule, 1 from Bahnhof and 2 from Café, yet Ringstrasse wins from 10
// away: a road goes before the other kinds. At 840 and 890 no road is within 200, and the nearer
// of the two railways is taken.
TEST_F(AddressMap, OnADrawnMapTheNearestRoadIsTheAddress) {
    constexpr int kRailway = 30;
    Road("Hoher Markt", {{0, 150}, {400, 150}});
    Road("Schule", {{0, -20}, {400, -20}, {400, 80}, {0, 80}}).tipo = POLIL__POLIGONO;
    Road("Bahnhof", {{0, 1}, {400, 1}}, kRailway);
    Road("Café", {{200, 2}}, kRailway).tipo = POLIL__PUNTO;
    Road("Ringstrasse", {{0, -10}, {400, -10}});
    Road("Westbahn", {{0, 900}, {400, 900}}, kRailway);
    Road("Ostbahn", {{0, 850}, {400, 850}}, kRailway);
    Vectors().Crea_Rects(nullptr);
    for (const auto& [north, expected] :
         {std::pair(0., "Ringstrasse"), {100., "Hoher Markt"}, {840., "Ostbahn"}, {890., "Westbahn"}}) {
        TGeoCode here;
        EXPECT_TRUE(document->Coords_a_Geocode(At({200, north}), 200, here)) << north;
        EXPECT_EQ(TextOf(here), expected);
    }
}

// Makes two maps of one country that are known to the map index but closed. Landstrasse is in a
// different town on each, while Feldweg in Triesen goes through both.
TEST_F(AddressMap, AnAddressIsSoughtOnAllClosedMapsOfItsCountry) {
    for (const std::string town : {"Vaduz", "Schaan"}) {
        NamedRoad("Landstrasse", 1, {{0, 0}, {400, 0}}, {1, 11, 2, 12});
        // Feldweg has 1 to 12 on the Vaduz map and 21 to 32 on the Schaan map, so a house number
        // tells which map must answer.
        const int16_t first = town == "Vaduz" ? 1 : 21;
        NamedRoad("Feldweg", 2, {{0, 200}, {400, 200}},  // through both
                  {first, int16_t(first + 10), int16_t(first + 1), int16_t(first + 11)});
        WriteTowns({town, "Triesen"});
        BuildIndex();
        const TStringNomFitx made = Convert(), region = (raiz / (town + ".mpvf")).c_str();
        // The pointer is cleared together with the maps, so that the next round doesn't draw on a
        // closed map.
        Maps().Vacia(), map = nullptr;
        // Convert writes the same file name each time, so without the new name the second map
        // would replace the first.
        std::filesystem::rename(made.c_str(), region.c_str());
        Maps().mapIndex->Anyade_Chart_Lista_Marcos(region, false);
    }
    using Self = decltype(this);
    Maps().openMapContext = this;
    Maps().openMap = [](void* test, const TStringNomFitx& file, const char*) {
        static_cast<Self>(test)->OpenMap(file);
        return static_cast<Self>(test)->map;
    };
    for (const std::string town : {"Schaan", "Vaduz"}) {
        const TGeoCode query = Query("country=Liechtenstein;street=land;city=" + town);
        Answer listed(Maps(), query, SEARCH_Positions);
        EXPECT_THAT(listed.texts, ElementsAre("Liechtenstein," + town + ",Landstrasse"));
        EXPECT_EQ(Maps().Numero(), 0);  // only that of a chosen address opens
        EXPECT_THAT(Answer(Maps(), Query("country=Liechtenstein;city=Balzers"), SEARCH_Place).texts,
                    IsEmpty());
        EXPECT_EQ(Maps().Numero(), 0);
        // Both ways must open exactly the map of the chosen address: OpenMapOf with a listed
        // result, or a search with SEARCH_Place that opens it by itself.
        for (const bool placed : {false, true}) {
            if (placed)
                Answer(Maps(), query, SEARCH_Place);
            else
                Maps().OpenMapOf(listed.results[0]);
            ASSERT_EQ(Maps().Numero(), 1);
            EXPECT_EQ(Maps().ElemN(0)->nombre.nom_fitx_sinext().View(), town);
            Maps().Vacia();
        }
    }
    // A missing number gives the nearest on its own side of the street, over both maps: 99 is odd
    // and becomes 31, and 14 becomes 12, which is 2 away, and not 22, which is 8 away.
    for (const auto& [asked, nearest] : {std::pair("4", "4"), {"24", "24"}, {"99", "31"}, {"14", "12"}})
        EXPECT_THAT(
            Answer(Maps(),
                   Query(std::string("country=Liechtenstein;city=Triesen;street=feld;streetnum=") + asked))
                .texts,
            ElementsAre(std::string("Liechtenstein,Triesen,Feldweg,") + nearest));
}

// The stretch from 1000 to 1300 has no numbers. At 1040 the houses of Vaduz are 40 away and those
// of Schaan 260; at 1250 it is 250 against 50.
TEST_F(AddressMap, ARoadThroughTwoTownsIsInTheTownOfItsNearestHouses) {
    NamedRoad("Landstrasse", 1, {{0, 0}, {0, 1000}}, {1, 11, 2, 12});
    NamedRoad("Landstrasse", 1, {{0, 1000}, {0, 1100}});
    NamedRoad("Landstrasse", 2, {{0, 1100}, {0, 1300}});
    NamedRoad("Landstrasse", 2, {{0, 1300}, {0, 1500}}, {1, 11, 2, 12});
    NamedRoad("Feldweg", 2, {{200, 900}, {200, 1100}});  // so that both are around
    WriteTowns({"Vaduz", "Schaan"});
    BuildIndex(), Convert();
    for (const auto& [north, town] : {std::pair(1040, "Vaduz"), {1250, "Schaan"}}) {
        TGeoCode here;
        ASSERT_TRUE(document->Coords_a_Geocode(At({0, double(north)}), 50, here, REVERSE_WithArea));
        EXPECT_STREQ(here.city, town) << north;
    }
}

TEST_F(AddressMap, TheStatisticsOfAMapListTheIndexPartByPart) {
    Vaduz(), BuildIndex();
    // The mode is on only while the map is converted, which is when the report gets written.
    // Registro is shared, so it is switched off again before anything else runs.
    Registro.SetPrototypeMode(true);
    Convert();
    Registro.SetPrototypeMode(false);
    std::stringstream report;
    // The temporary input stream lives until the end of this statement, long enough for its buffer
    // to be copied.
    report << std::ifstream(raiz / "Quality/roads.xml").rdbuf();
    EXPECT_THAT(report.str(),
                testing::AllOf(testing::HasSubstr("IndexAreas"), testing::HasSubstr("StreetIndex")));
}

TEST_F(AddressMap, PlacesAndTownsGetTheirExactPositions) {
    Vaduz();
    Road("Vaduz-Ebenholz", {{500, 200}}, Villages).tipo = POLIL__PUNTO;
    // Two villages of the same name, 100 apart, must stay two results.
    for (const double north : {300, 400}) Road("Au", {{500, north}}, Villages).tipo = POLIL__PUNTO;
    Road("", {{500, 200}, {500, 100}});  // the index doesn't know where a road without a name lies
    Road("", {{600, 40}}, Cafes).tipo = POLIL__PUNTO;
    BuildIndex(), Convert();
    // Part of a word without its accent finds "Café L'Étoile", and the index gives the name back
    // in plain capitals.
    const Answer cafe(Maps(), PlaceQuery("etoi"), SEARCH_Place);
    ASSERT_THAT(cafe.texts, ElementsAre("CAFE L'ETOILE"));
    ExpectAt(cafe.results[0], {700, 40});
    EXPECT_STREQ(DString(cafe.results[0].category) << cafe.results[0].phone, "Cafés555");
    // A found place can itself be the query and leads to the same position.
    ExpectAt(Answer(Maps(), cafe.results[0], SEARCH_Place, 1).results[0], {700, 40});
    ExpectAt(Answer(Maps(), Query("city=Vaduz"), SEARCH_Positions).results[0], {100, 100});

    const Answer village(Maps(), Query("city=muhleh"), SEARCH_Positions);  // a part of Vaduz
    ASSERT_THAT(village.texts, ElementsAre("Mühleholz"));
    ExpectAt(village.results[0], {300, 900});
    const Answer both(Maps(), Query("city=Au"), SEARCH_Positions);
    ASSERT_EQ(both.results.Numero(), 2);
    EXPECT_NEAR(Distancia(both.results[0].position, both.results[1].position), 100, 3);
    // Ebenholz is only the second part of a village's name, but it leads to the street and house
    // in Vaduz.
    EXPECT_THAT(Answer(Maps(), Query("city=Ebenholz;street=gewer;streetnum=4")).texts,
                ElementsAre("Liechtenstein,Vaduz,Gewerbeweg,4"));
    const auto house = [this](int number) {
        const std::string query = "city=Vaduz;street=gewer;streetnum=" + std::to_string(number);
        return Answer(Maps(), Query(query), SEARCH_Place).results[0].position;
    };
    // 99 is odd, and the highest odd number on Gewerbeweg is 21, on its northern leg.
    EXPECT_EQ(house(99), house(21));                                     // the nearest that is there
    EXPECT_THAT(Answer(Maps(), PlaceQuery("schaan")).texts, IsEmpty());  // a town is no place as well

    VectorS<DString> countries;
    int chosen;
    ASSERT_TRUE(document->GetCountryList(countries, chosen));
    EXPECT_STREQ(countries[chosen], "Liechtenstein");
    // The café is 50 from Landstrasse, whose town is Schaan, and takes its address from there. The
    // positions-only searches of this test give no street for a place.
    EXPECT_THAT(Answer(Maps(), PlaceQuery("nord")).texts,
                ElementsAre("Liechtenstein,Schaan,Landstrasse,CAFE NORD"));
    EXPECT_THAT(Answer(Maps(), PlaceQuery("nord cafes"), SEARCH_ByWords).texts,  // as the layer is called
                ElementsAre("Liechtenstein,Schaan,Landstrasse,CAFE NORD"));
    // One without a name is called as its kind, and isn't found by a part of that.
    const Answer kind(Maps(), PlaceQuery("cafés"), SEARCH_ByWords | SEARCH_Positions, 20, At({600, 50}));
    // The nearest to (600, 50) comes first: the nameless café is 10 away, L'Étoile about 100 and
    // Nord nearly 3000.
    EXPECT_THAT(kind.texts,
                ElementsAre("Liechtenstein,Cafés", "Liechtenstein,CAFE L'ETOILE", "Liechtenstein,CAFE NORD"));
    ExpectAt(kind.results[0], {600, 40});
    EXPECT_EQ(Answer(Maps(), PlaceQuery("caf"), SEARCH_ByWords).results.Numero(), 2);
    EXPECT_THAT(Answer(Maps(), Query("country=Austria;city=v")).texts, IsEmpty());

    VectorP<TGeoCode> near;
    VectorP<TElementoGPS> unused;
    // All three cafés lie on the Cafes layer, and asking for Food includes them. Nord is 50 east
    // and 1400 north, which makes a distance of 1401, and comes first.
    Maps().GetProximityPOIS(At({900, 1600}), Food, "", near, unused, nullptr);
    ASSERT_EQ(near.Numero(), 3);
    EXPECT_STREQ(near[0].name, "Café Nord");
    EXPECT_NEAR(near[0].distance, 1401, 3);
}

TEST_F(AddressMap, APlaceHasTheCountryThatItsMapTellsOrNone) {
    // A default country is set to show that it isn't used for a place whose map names no country.
    Config->Mapa.DefaultCountry = "Liechtenstein";
    const std::string head = "<A><Category><level>0</level></Category><Category><level>8</level></Category>";
    const std::string vaduz = "<Area><id>1</id><name>Vaduz</name></Area>",
                      schaan = "<Area><id>2</id><name>Schaan</name></Area>";
    for (const auto& [areas, expected] :
         {std::pair("<Area><id>99</id><name>Liechtenstein</name>" + vaduz +
                        "</Area><Area><id>98</id><name>Austria</name>" + schaan + "</Area>",
                    "Austria,CAFE NORD"),
          {"", "CAFE NORD"}}) {
        Maps().Vacia(), map = nullptr;
        Vaduz();
        // Vaduz() has just written its own roads.admxml, so this must follow it and precede
        // BuildIndex. The temporary stream closes the file at the end of the statement. Café Nord
        // is beside a road of area 2, which the first case puts in Austria.
        std::ofstream(raiz / "roads.admxml") << head << areas << "</A>";
        BuildIndex(), Convert();
        EXPECT_THAT(Answer(Maps(), PlaceQuery("nord"), SEARCH_Positions).texts, ElementsAre(expected));
    }
}

TEST_F(AddressMap, WithADamagedIndexItStillRoutes) {
    using namespace std::string_literals;
    Vaduz(), BuildIndex();
    const TStringNomFitx file = Convert();
    Maps().Vacia();
    std::fstream stored(file.c_str());
    // The iterators read from the stream's buffer directly and set no end-of-file state, so the
    // same stream can still seek and write.
    const std::string bytes{std::istreambuf_iterator<char>(stored), {}};
    // The s suffix keeps the zero bytes in the pattern; a plain literal would end at the first
    // one. The leading 7 becomes 9, the value that the warning shows. The flush matters because
    // the stream is still open when the map is read.
    stored.seekp(bytes.find("\7\0\0\0\1\0\0\0\x10\0\0\0\x24"s)).put(9).flush();
    // Has to exist before OpenMap to collect what that reports.
    const Warnings warnings;
    OpenMap(file);
    EXPECT_THAT(warnings, ElementsAre(HasSubstr("err2 9,8")));
    EXPECT_THAT(Answer(Maps(), Query("city=v")).texts, IsEmpty());
    // Only the addresses are lost: the road network of the same file still gives a route.
    EXPECT_TRUE(Find(Spot(0, 0), Spot(1000, 4000)));
}

// GDAL says in which municipality each named car road lies, and which road is nearest to each house.
class RealAddresses : public AddressMap {
protected:
    // Runs the query on all.db in the test's folder and reads the rows back from a file, without
    // the header line and with double quotes removed. The SQL stands inside double quotes in a
    // shell command, so it must use single quotes only. A row that ends in an empty cell comes
    // back one cell shorter.
    std::vector<Texts> Select(const std::string& sql) {
        EXPECT_EQ(std::system(("cd " + raiz.string() +
                               " && ogr2ogr -f CSV /vsistdout/ all.db -lco SEPARATOR=TAB -lco "
                               "STRING_QUOTING=IF_NEEDED -sql \"" +
                               sql + "\" | tail -n +2 | tr -d '\"' >rows")
                                  .c_str()),
                  0);
        std::vector<Texts> rows;
        std::ifstream output(raiz / "rows");
        for (std::string line, cell; std::getline(output, line);) {
            rows.emplace_back();
            for (std::istringstream cells(line); std::getline(cells, cell, '\t');)
                rows.back().push_back(cell);
        }
        return rows;
    }
};

TEST_F(RealAddresses, EveryRoadAndHouseOfLiechtensteinIsFound) {
    const std::string extract = BUILD_DATA "/../samples/liechtenstein-2013-08-03.osm.pbf";
    if (!std::filesystem::exists(extract))
        GTEST_SKIP() << "cmake/fetch-road-extract couldn't fetch " << extract;
    ASSERT_EQ(std::system(
                  ("ogr2ogr -q -f SQLite -dsco SPATIALITE=YES " + (raiz / "all.db").string() + " " + extract)
                      .c_str()),
              0);
    // The columns are id, name, town and the line as text. A road belongs to the municipality that
    // contains its middle point, so one that crosses a border is listed once.
    const auto roads = Select(
        "WITH t AS MATERIALIZED (SELECT name, GEOMETRY g FROM multipolygons WHERE admin_level = '8') "
        "SELECT r.ogc_fid + 0 id, r.name, t.name town, AsText(r.GEOMETRY) w FROM lines r, t WHERE r.name NOT "
        "NULL AND highway IN "
        "('primary', 'secondary', 'tertiary', 'unclassified', 'residential', 'living_street', 'service') "
        "AND Within(Line_Interpolate_Point(r.GEOMETRY, 0.5), t.g)");
    // The columns are road id, house number and distance. With min() SQLite takes the other
    // columns from the row of the smallest value, so each house position gets its nearest road of
    // the right name. Adding 0 turns "12a" into 12, and n > 0 drops what has no number.
    const auto houses = Select(
        "WITH h AS (SELECT hstore_get_value(other_tags, 'addr:street') s, hstore_get_value(other_tags, "
        "'addr:housenumber') + 0 n, "
        "Centroid(GEOMETRY) g FROM (SELECT other_tags, GEOMETRY FROM points UNION ALL SELECT other_tags, "
        "GEOMETRY FROM multipolygons)) "
        "SELECT r.ogc_fid + 0 id, n, min(Distance(g, r.GEOMETRY)) FROM h JOIN lines r ON r.name = s WHERE n "
        "> 0 GROUP BY g");

    std::map<std::string, std::array<std::set<int>, 2>> numbers;  // of each road: even, odd
    for (const Texts& house : houses) numbers[house[0]][stoi(house[1]) % 2].insert(stoi(house[1]));
    Texts towns;
    std::vector<TPolilineaCoords> lines;
    for (const Texts& road : roads) {
        if (!std::ranges::count(towns, road[2])) towns.push_back(road[2]);
        std::array<int16_t, 4> ends{};
        // Even numbers go first, but an empty side takes no room: {2, 8} and {3, 7} give 2, 8, 3,
        // 7, while {3, 7} alone gives 3, 7, 0, 0.
        for (int end = 0; const std::set<int>& side : numbers[road[0]])
            if (!side.empty()) ends[end++] = int16_t(*side.begin()), ends[end++] = int16_t(*side.rbegin());
        TPolilineaCoords& line =
            NamedRoad(road[1].c_str(), int(std::ranges::find(towns, road[2]) - towns.begin()) + 1, {}, ends);
        std::istringstream points(road[3].substr(road[3].find('(')));
        char mark;
        // The mark takes the opening bracket and then each comma. At the closing bracket no number
        // follows, and the loop ends.
        for (double lon, lat; points >> mark >> lon >> lat;) line.AddVertex(Place(lon, lat));
        // A copy, since Convert closes the drawn map. The lines keep the order of roads, and
        // segment_id is later used as an index into both, so no other road may be drawn in
        // between.
        lines.push_back(line);
    }
    ASSERT_EQ(towns.size(), 11u);
    WriteTowns(towns), BuildIndex();
    Convert();

    const auto near = [](const TPolilineaCoords& line, const TPuntoCoord& place) {
        // The limit is given squared: 2e-5 degrees, about 2.2 metres from north to south.
        double squaredDegrees = 2e-5 * 2e-5;
        TPuntoCoord nearest;
        float along;
        return DistanciaPolyGr(line.Vertices(), place, squaredDegrees, nearest, along);
    };
    const auto touches = [&](const std::string& road, const TPuntoCoord& place) {
        for (size_t i = 0; i < roads.size(); i++)
            if (roads[i][1] == road && near(lines[i], place)) return true;
        return false;
    };

    int placed = 0;
    for (size_t i = 0; i < roads.size(); i++) {
        const std::string &name = roads[i][1], &town = roads[i][2];
        SCOPED_TRACE(name + ", " + town);
        TGeoCode query = Query("city=" + town + ";street=" + name), middle;
        EXPECT_THAT(Answer(Maps(), query).texts, testing::Contains("Liechtenstein," + town + "," + name));
        lines[i].Get_Coords_Prop_Geocoding(0.5, true, middle.position);
        ASSERT_TRUE(document->Coords_a_Geocode(middle.position, 20, middle));
        EXPECT_TRUE(middle.street == name.c_str() || touches(middle.street.c_str(), middle.position))
            << middle.street.c_str();  // where two roads meet, either is right

        for (const std::set<int>& side : numbers[roads[i][0]])
            for (const int number : side) {
                query.streetnum = number, placed++;
                const TGeoCode house = Answer(Maps(), query, SEARCH_Place).results[0];
                // The house may be found on another road of the same name, so its number is
                // checked against the even or odd range of the road that was found, not of the one
                // asked for.
                const std::set<int>& held = numbers[roads.at(house.segment_id)[0]][number % 2];
                EXPECT_TRUE(!held.empty() && *held.begin() <= number && number <= *held.rbegin()) << number;
                EXPECT_TRUE(near(lines[house.segment_id], house.position)) << number;
            }
        // The last house asked stays in the query, so this skips the roads that have no houses.
        if (query.streetnum <= 0) continue;
        query.crossing = "*";
        const Texts crossings = Answer(Maps(), query, 0, 100).texts;
        // Roads cross here if they share an exact vertex. Those with the same name are left out,
        // since a street is no crossing of itself.
        for (size_t other = 0; other < roads.size(); other++)
            if (roads[other][1] != name &&
                std::ranges::any_of(lines[other].Vertices(), [&](const TPuntoCoord& p) {
                    return std::ranges::count(lines[i].Vertices(), p);
                })) {
                EXPECT_THAT(crossings, testing::Contains("Liechtenstein," + town + "," + roads[other][1]));
            }
    }
    // Without this the test would also pass if the extract gave no houses at all.
    EXPECT_GT(placed, 140);
}

}  // namespace
