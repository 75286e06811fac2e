/*
 * Checks how a TGeoCode is filled, merged, compared and written as text, how typed text is turned
 * into addresses, and how lists of addresses are saved, measured and cut. The typed-text readers
 * return a list of possible readings: many checks ask only that the right one is among them, while
 * a few also fix its place in the list. The favourites tests change one TListaGeoCodes and load
 * its file into a second one, so they see what reached the disk and not just what is in memory.
 * For that, the list must have its file name before it is changed.
 */
#include "Searches.h"
#include "drawing/bitmaps/TDibIG.h"
#include "geo/positions/Distances.h"
#include "geocoding/TListaGeoCodes.h"
#include "geocoding/TypedAddress.h"
#include "support/TestFolder.h"
#include "support/WithProjections.h"
#include "waypoints/TBaliza.h"

namespace {

using Addresses = WithProjections;

TEST_F(Addresses, AreWrittenOnOneLine) {
    // Left the fields, right the expected line. The decimals of "pk=12,7" don't turn into metres,
    // hence 12+000, and a postcode without a town gives an empty text.
    const std::pair<const char*, const char*> cases[] = {
        {"country=Spain;city=Vic;postcode=08500;street=Major;streetnum=4", "Spain,Vic (08500),Major,4"},
        {"prefix=Calle;street_short=Mayor;suffix=Alta", "Calle Mayor Alta"},
        {"street=N-II;pk=12,7", "N-II,12+000"},
        {"postcode=08500", ""}};
    for (const auto& [params, text] : cases) EXPECT_EQ(TextOf(Query(params)), text);

    // With true as the second argument the parts stand two spaces apart, and the town moves into
    // the brackets with the postcode because a district takes its place.
    TGeoCode address = Query("city=Barcelona;postcode=08012;street=Verdi");
    address.district = "Gràcia", address.number_low = 1, address.number_high = 99;
    // The metres are cut, not rounded: 45.7 is written as 045.
    address.pk = 12, address.pk_metres = 45.7f;
    DString text;
    EXPECT_TRUE(address.A_StrTot(text, true));
    EXPECT_STREQ(text, "Gràcia  (Barcelona, 08012)  Verdi  [1-99]  12+045");
}

TEST_F(Addresses, ComeFromFreeTextWaypointsAndEachOther) {
    TGeoCode address;
    // The spaces around the commas are dropped, and the three parts become town, street and number
    // in that order.
    ASSERT_TRUE(address.ParseString(" Vaduz , Gewerbeweg,4"));
    EXPECT_EQ(address.kind, TGeoCode::FreeText);
    // What the second address has wins and the rest stays: Austrasse replaces Gewerbeweg, while
    // Vaduz and 4 are kept.
    FusionaGeocodes(address, Query("country=Liechtenstein;street=Austrasse"));
    EXPECT_EQ(TextOf(address), "Liechtenstein,Vaduz,Austrasse,4");

    TBaliza waypoint;
    address.position = Degrees(9.5, 47.1);
    waypoint = address;
    waypoint.SetSubString(TBaliza::Description, "work");
    TGeoCode back;
    back = waypoint;
    EXPECT_EQ(TextOf(back), "Liechtenstein  Vaduz  Austrasse  4 work");
    // They are equal although back has "work" in its text and is spaced differently, so equality
    // must not come to depend on the written text.
    EXPECT_TRUE(back == address);
}

TEST_F(Addresses, AreUnderstoodInAnyUsualOrder) {
    const char* const typed[] = {"Vaduz, Gewerbeweg, 4",       "Vaduz, Gewerbeweg 4",
                                 "Gewerbeweg 4, Vaduz",        "4 Gewerbeweg, 9490 Vaduz",
                                 "Gewerbeweg, 4, Vaduz",       "Gewerbeweg 4a Vaduz",
                                 "LI-9490 Vaduz Gewerbeweg 4", " Gewerbeweg 4 ; Vaduz , Liechtenstein"};
    // One text may be read in several ways, so it is enough that one reading is right. A postcode
    // may be left out of it, but if there is one it must contain 9490.
    for (const char* text : typed)
        EXPECT_TRUE(std::ranges::any_of(ReadTypedAddress(text), [](const TGeoCode& a) {
            return a.city == "Vaduz" && a.street == "Gewerbeweg" && a.streetnum == 4 &&
                   (!a.postcode.strlen() || a.postcode.strstr("9490") >= 0);
        })) << text;
    // Text, street and house number; the town is Bath in all of them. Of a range or pair such as
    // "11 - 13" or "3/5" the first number counts, letters after a number are dropped, and numbers
    // that belong to the name stay there, as in "12 Rue du 8 Mai 1945".
    const std::tuple<const char*, const char*, int> numbers[] = {
        {"Mill Lane 12 a, Bath", "Mill Lane", 12},
        {"Mill Lane 11 - 13 Bath", "Mill Lane", 11},
        {"Mill Lane, 36 a-b, Bath", "Mill Lane", 36},
        {"Mill Lane 3/5, Bath", "Mill Lane", 3},
        {"Mill Lane 12А, Bath", "Mill Lane", 12},  // a Cyrillic letter
        {"Mill Str. 5, Bath", "Mill Str", 5},
        {"Mill Str.5, Bath", "Mill Str", 5},
        {"Rua Nova nº 12, Bath", "Rua Nova", 12},
        {"Mill Lane, n.º12, Bath", "Mill Lane", 12},
        {"R. Stª Maria nº 12, Bath", "R. Stª Maria", 12},
        {"Mill Lane Nr. 12 Bath", "Mill Lane", 12},
        {"Rua Nova 12, Bath", "Rua Nova", 12},
        {"12 NW 23rd Ave, Bath", "NW 23rd Ave", 12},
        {"12, Rue du Mai, Bath", "Rue du Mai", 12},
        {"12 Rue du 8 Mai 1945, Bath", "Rue du 8 Mai 1945", 12},
        {"5th Avenue 7, Bath", "5th Avenue", 7},
        {"Mill Lane 12, 4000-450 Bath", "Mill Lane", 12},
        {"Mill Lane 12, 110 00 Bath 1", "Mill Lane", 12},
        {"Mill Lane 12, 1012 AB Bath", "Mill Lane", 12},
        {"AD500 Bath, Mill Lane 12", "Mill Lane", 12},
        {"12 Mill Lane Bath SW1A 2AA", "Mill Lane", 12},
        {"Mill Lane, 12 - Bath", "Mill Lane", 12},
        {"Mill Lane, 12 – 4000-450 Bath", "Mill Lane", 12},
        {"Mill Lane - Rua Nova 12, Bath", "Mill Lane - Rua Nova", 12},
        {"Mill Lane No:12, Bath", "Mill Lane", 12},
        {"ул. Мира, д. 12, Bath", "ул. Мира", 12},
        {"12 bis Mill Lane, Bath", "Mill Lane", 12},
        {"Mill Lane 12 ter, Bath", "Mill Lane", 12}};
    for (const auto& [text, street, number] : numbers)
        EXPECT_TRUE(std::ranges::any_of(ReadTypedAddress(text), [&](const TGeoCode& a) {
            return a.city == "Bath" && a.street == street && a.streetnum == number;
        })) << text;
    // Floors, doors and a country after the town must not end up in the town or street, nor
    // replace the 12 as house number.
    for (const char* text :
         {"Mill Lane, 12 Bath", "Mill Lane 12, 2. floor, 9490 Bath, UK", "Mill Lane 12 / Top 3, Bath",
          "Mill Lane 12/Top 3, Bath", "Mill Lane 12 1º Esq., Bath", "Mill Lane, 12, 2º, Bath",
          "Mill Lane 12, Bath - UK"})
        EXPECT_TRUE(std::ranges::any_of(ReadTypedLetter(text), [](const TGeoCode& a) {
            return a.city == "Bath" && a.street == "Mill Lane" && a.streetnum == 12;
        })) << text;
    // A further name before the street gives no reading at all, rather than one with the wrong
    // street.
    EXPECT_TRUE(ReadTypedLetter("Pump Room, Mill Lane 12, Bath").empty());
    // An empty result means that there was no flat to take away, so a caller can tell this from a
    // shortened address. The first pair is spelled out because the list's type is deduced from it;
    // the braces after it are converted.
    for (const auto& [text, house] : {std::pair("Mill Lane 12 Flat 2, 9490 Bath", "Mill Lane 12, 9490 Bath"),
                                      {"12 Mill Lane Flat 2, Bath", "12 Mill Lane, Bath"},
                                      {"Bath, Mill Lane 12 m. 5", "Bath, Mill Lane 12"},
                                      {"Mill Lane 12, Bath (UK)", "Mill Lane 12, Bath"},
                                      {"Mill Lane 12 Bath", ""},
                                      {"12 Mill Lane, 9490 Bath", ""}})
        EXPECT_STREQ(WithoutFlat(text), house);
    // Only the door itself goes. A single letter at the start ("A Coruña"), a slash between two
    // names and a postcode of four digits must all stay.
    for (const auto& [text, name] : {std::pair("2º Dto", "Dto"),
                                     {"Flat 4", "Flat"},
                                     {"Block B", "Block"},
                                     {"R/C", ""},
                                     {"A Coruña", "A Coruña"},
                                     {"Bolzano/Bozen", "Bolzano/Bozen"},
                                     {"9490 Bath", "9490 Bath"}})
        EXPECT_STREQ(WithoutDoor(text), name);
    // Here the position in the list counts: without a house number, the reading with the street
    // first is the second one.
    EXPECT_STREQ(ReadTypedAddress("Alte Landstrasse, Triesen")[1].street, "Alte Landstrasse");
    EXPECT_STREQ(ReadTypedAddress("12, Mill Lane, Bath")[0].city, "Bath");  // not a town whose code begins so
    EXPECT_TRUE(ReadTypedAddress(" , ").empty());
    for (const char* text : {"Mill Lane 4", "Mill Lane, 4", "4 Mill Lane"}) {
        const std::vector<TGeoCode> streets = ReadTypedStreet(text);
        // Stops here if there is no reading, since the lines below use the first element.
        ASSERT_FALSE(streets.empty()) << text;
        EXPECT_STREQ(streets[0].street, "Mill Lane");
        EXPECT_EQ(streets[0].streetnum, 4);
    }
    // A second name after the comma would be a town, which a lone street must not have.
    EXPECT_TRUE(ReadTypedStreet("Mill Lane, Wells").empty() && ReadTypedStreet(" , ").empty());
    // A town is only read as such together with a postcode, before or after it, and the street
    // stays empty.
    for (const char* text : {"9490 Bath", "Bath LI-9490", "4000-450 Bath", "1012 AB Bath", "Bath SW1A 2AA"})
        EXPECT_TRUE(std::ranges::any_of(ReadTypedTown(text), [](const TGeoCode& a) {
            return a.city == "Bath" && a.postcode.strlen() && !a.street.strlen();
        })) << text;
    // Either half alone is not enough, "4" is too short to pass for a postcode, and a text with a
    // street is no lone town.
    for (const char* text : {"Bath", "9490", "Bath 4", "Mill Lane 4, 9490 Bath", " , "})
        EXPECT_TRUE(ReadTypedTown(text).empty()) << text;
}

TEST_F(Addresses, KeepTheirPlaceWhenTheDatumChanges) {
    constexpr int kWgs84 = 0;
    TestFolder files;
    TListaGeoCodes list, again;
    // Nothing below saves the list explicitly: its changes write to this file, so the name has to
    // be set first.
    list.nombre = files / "MyDestinations.gwpt";
    TGeoCode house = Query("city=Vaduz");
    house.position = Degrees(9.5, 47.1);
    list.Anyade_Home(house);
    list.Cambia_Datums_Todo(kWgs84, Datum("European 1950"));
    DString error;
    ASSERT_TRUE(again.Lee(list.nombre, error, nullptr));
    // The change moves the coordinates by more than 50, and the file must have moved with them:
    // what is read back may differ from the list by less than 1.
    EXPECT_GT(Distancia(list.GetHome()->position, house.position), 50);
    EXPECT_LT(Distancia(list.GetHome()->position, again.GetHome()->position), 1);
}

TEST_F(Addresses, HomeAndFavouritesSurviveWithOddNames) {
    TestFolder files;
    TListaGeoCodes list, again;
    // Only the first line makes an entry; the empty line and the one with too few fields are
    // skipped without failing the whole file.
    list.nombre = files.Set(
        "MyDestinations.gwpt",
        "A 41.50000000ºN 2.25000000ºW|5|Spain|Vic||Calle|Mayor||||||7|Old home|\r\n\r\ntoo|short|\r\n");
    DString error;
    ASSERT_TRUE(list.Lee(list.nombre, error, nullptr));
    ASSERT_EQ(list.Numero(), 1);
    EXPECT_STREQ(list.GetHome()->street, "Calle Mayor");
    EXPECT_NEAR(list.GetHome()->position.Lon(), -2.25, 1e-6);

    TGeoCode odd = Query("city=Vaduz;streetnum=4");
    // The bar separates fields and the line break separates entries, so in the file they become
    // spaces: "A|B" returns as "A B", and \r\n as two spaces.
    odd.name = "Bar; \"A|B\"\r\nΩ", odd.position = Degrees(9.5, 47.1), odd.short_name = "last";
    TGeoCode town = Query("city=Aarau");
    town.name = "Aarau";
    for (const TGeoCode& address : {odd, town}) list.entries.Anyade(new TGeoCode(address));
    // Odd was added before Aarau, so the order expected below comes from this sort. Anyade_Home
    // then replaces the home that was read above and names the new one "Home", which is why three
    // entries remain and not four.
    list.Sort_By();
    list.Anyade_Home(odd);

    ASSERT_TRUE(again.Lee(list.nombre, error, nullptr));
    Texts names;
    for (TGeoCode& entry : again.entries) names.push_back(entry.name.c_str());
    ASSERT_THAT(names, ElementsAre("Home", "Aarau", "Bar; \"A B\"  Ω"));
    // An address without a position must come back without one, not at 0, 0.
    EXPECT_FALSE(again.entries[1].position.Rellenado());
    // Equal even though the name lost its bar and line break on the way.
    EXPECT_TRUE(again.entries[2] == odd);
    EXPECT_STREQ(again.entries[2].short_name, "last");
    EXPECT_TRUE(again.entries[0].CalculaSimbolo() && again.entries[1].CalculaSimbolo());
    EXPECT_NE(again.entries[0].CalculaSimbolo(), again.entries[1].CalculaSimbolo());
    // The list can't be saved under a .txt name, and this is reported by the result.
    EXPECT_FALSE(list.GravateComo(files / "a.txt", error, nullptr, nullptr));
}

TEST_F(Addresses, AnItineraryAddsUpItsLegs) {
    TListaGeoCodes list;
    TGeoCode start;
    start.position = Degrees(0, 0);
    // One degree north and back again. Anyade returns the index of the new entry, through which
    // its position is set.
    for (const double lat : {1, 0})
        list.entries[list.entries.Anyade(new TGeoCode)].position = Degrees(0, lat);
    list.RefreshItinerary(start);
    // Distances add up from the start: a degree of latitude is about 111195 m on a sphere of 6371
    // km radius, so the second entry is at 222390 although it lies on the start itself.
    EXPECT_NEAR(list.entries[1].distance, 2 * 111195, 5);
    list.entries[1].itinerary_time = 2 * 3600 + 5 * 60;
    DString text;
    list.FormateaTiempo(1, text);
    EXPECT_STREQ(text, "02 h 05 min");
    list.FormateaDistancia(1, text);
    EXPECT_THAT(text.c_str(), testing::StartsWith("222"));
}

TEST_F(Addresses, TheFiftyNearestPlacesStay) {
    VectorS<TGeoCode> places;
    // Adds 62 places, farthest first, so that both the sorting and the cut are needed.
    for (int i = 60; i >= -1; i--) places.Anyade(-1).distance = i;
    ReordenaPoisDist(places);
    ASSERT_EQ(places.Numero(), 50);
    EXPECT_EQ(places[0].distance, -1);
    // The nearest 50 run from -1 to 48; a distance of -1 sorts before 0 like any other number.
    EXPECT_EQ(places[49].distance, 48);
}

}  // namespace
