/*
 * Builds small address indexes, writes them to a file, opens them again and searches them by town,
 * street, house number, place name and position. Tests first fill the builder with Area, Street
 * and AddPOI, then call Finish, which compiles, saves and reopens; what is added afterwards
 * doesn't reach the opened index. Searches go through Answer, whose flags choose how loosely names
 * are compared and what is filled in. Many tests share the sample made by Coast, so a change there
 * shifts expected letters, orders and numbers in several of them. Others build their own areas to
 * single out one rule.
 */
#include "Searches.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "files/io/TFicheroThreaded.h"
#include "geo/positions/Distances.h"
#include "geocoding/index/TAreaElemGPS.h"
#include "polylines/feature/TExtRoutingInfo.h"
#include "support/Mutations.h"
#include "support/TestFolder.h"
#include "support/WithProjections.h"

namespace {

using Builder = TIndiceGeoCodesMPVFCreator;

// An index that is built, written behind some other bytes, and opened again.
class Index : public WithProjections {
protected:
    // Starts at 1 because 0 as a parent means that the area is at the top.
    enum Id { Spain = 1, Girona, Escala, Pere, Vila, Port, Empty, France, Paris };

    // The parents are added before their children. A failed ASSERT here ends only this helper, not
    // the test that called it.
    void Area(long long id, long long parent, int level, const std::string& name) {
        AreaDescription area;
        area.id = id, area.level = level, area.name = name.c_str();
        ASSERT_TRUE(builder.Anyade_Area(area, parent));
    }
    // The four numbers are two pairs, one for each side of the street, each from the start of the
    // piece to its end; 0, 0 is a side without houses. The box is 0.01 degrees wide and high and
    // begins at lon, 42.1. Areas get no box in Area, so the position of a town comes from its
    // streets.
    void Street(long long area, const std::string& name, int segment, double lon = 3.1,
                std::array<int16_t, 4> numbers = {}, const char* prefix = "", const char* postcode = "") {
        StreetPiece piece;
        piece.name = name.c_str(), piece.prefix = prefix, piece.firstPostcode = postcode;
        piece.segment = {segment, 0, {{{numbers[0], numbers[1]}, {numbers[2], numbers[3]}}}};
        piece.extent = TRectCoordf(float(lon), 42.1f, float(lon + 0.01), 42.11f);
        ASSERT_TRUE(builder.Anyade_Tramo(piece, area, area, true));
    }
    // Two countries with a town "Pere" in each, a part "Pere (Port)" inside L'Escala, and
    // Perelada, which has no street and so doesn't turn up in searches. The boxes of Sant Pere and
    // L'Escala overlap at 3.1, so a position alone can't tell these two apart.
    void Coast() {
        Area(Spain, 0, 0, "España"), Area(Girona, Spain, 1, "Girona"), Area(France, 0, 0, "France"),
            Area(Paris, France, 8, "Pere");
        Area(Pere, Girona, 8, "Sant Pere"), Area(Escala, Girona, 8, "L'Escala"),
            Area(Vila, Girona, 8, "Pere");
        Area(Port, Escala, 9, "Pere (Port)"), Area(Empty, Girona, 8, "Perelada");
        Street(Pere, "Major", 10), Street(Vila, "Nou", 11, 3.3), Street(Paris, "Neuve", 12, 2.3);
        // The sides run in opposite directions: 2 to 20 on one, 19 to 1 on the other.
        Street(Escala, "Major", 1, 3.1, {2, 20, 19, 1}, "Carrer", "17130");
        Street(Port, "Major", 2, 3.12, {22, 40, -1, 0}, "Carrer");
        // The same segment as in the line above with other numbers. The earlier 22 to 40 stay in
        // force, so later tests expect 40 and not 600 as the highest house.
        Street(Escala, "Major", 2, 3.12, {500, 600, 0, 0}, "Carrer");
        Street(Escala, "Major", 3, 3.1, {}, "Pl@ça"), Street(Escala, "Àngel Major", 4, 3.1, {}, "d'"),
            Street(Escala, "Majorca", 5);
    }

    // The order matters: the tree is cleaned and unified before it is compiled, and only the
    // compiled form can be saved. The version selects the format that is written.
    TIndiceGeoCodesMPVF& Finish(int version = 7) {
        builder.CleanAdministrativeTree();
        builder.UnificaEstructura();
        EXPECT_TRUE(builder.Crea_Estructura_Compilada(error, version));
        TFicheroZKV out;
        EXPECT_TRUE(out.Abre(files / "index", TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary));
        // These four bytes put the index away from the start of the file, so offsets that wrongly
        // count from there would show. Open skips them again.
        out << 0;
        builder.Guarda_Fitx(out);
        // Noted between the two writes, since this is where the section of places begins; Open
        // hands it to the index.
        places = out.PosActual64();
        builder.Guarda_Fitx_POIs(out, {corner, farCorner});
        // The file must be closed before it is opened for reading, or the last bytes might still
        // be missing.
        EXPECT_TRUE(out.CierraEx() && Open(files / "index")) << error.c_str();
        return *index;
    }
    // Starts with a fresh index and file, so it can be called repeatedly. It returns false if the
    // file can't be opened or read, which the test with damaged files relies on.
    bool Open(const TStringNomFitx& name) {
        index = std::make_unique<TIndiceGeoCodesMPVF>(nullptr, 0, "coast.mpvf");
        file = std::make_unique<TFicheroThreaded>();
        if (!file->Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) || !file->Skip(4) ||
            !index->Lee_Fitx(*file, INT_MAX, error))
            return false;
        return index->SetPoiSection(places), true;
    }
    // Texts of the results, with no special flags. If there are more matches than the limit, the
    // last text is "...".
    Texts Find(const std::string& params, int limit = 20) {
        return Answer(*index, Query(params), 0, limit).texts;
    }
    // The offsets are in the coordinates' own whole units, not in degrees, so points can be set
    // exactly on a border or one unit beyond it.
    static TPuntoCoord FromCorner(int east, int north) {
        TPuntoCoord point = Degrees(2, 42);
        point.lon += east, point.lat += north;
        return point;
    }

    const TPuntoCoord corner = FromCorner(0, 0), farCorner = FromCorner(1 << 24, 1 << 23);
    Builder builder{nullptr, 0, 0, "", Builder::PostcodesAsNames};
    TestFolder files;
    // Declared after the folder and before the index: members are destroyed in reverse order, so
    // the index goes first, then its open file, then the folder.
    std::unique_ptr<TFicheroThreaded> file;
    std::unique_ptr<TIndiceGeoCodesMPVF> index;
    long long places = 0;
    DString error;
};

TEST_F(Index, FindsTownsWhileTheyAreTyped) {
    Coast(), Finish();
    // Case and accents don't matter, and "pe" may begin any word of the name. A part of a town is
    // followed by the town and its postcode in brackets.
    EXPECT_THAT(Find("country=espana;city=pe"),
                ElementsAre("España,Pere", "España,Sant Pere", "España,Pere (Port),(L'Escala, 17130)"));
    EXPECT_THAT(Find("city=pere"), testing::Contains("France,Pere"));
    // The article can be left out, and the beginning of a postcode finds the town just as its name
    // does.
    for (const char* typed : {"city=L'Escala", "city=escal", "city=1713"})
        EXPECT_THAT(Find(typed), ElementsAre("España,L'Escala (17130)"));
    EXPECT_THAT(Find("city=Pere (Port)"), testing::SizeIs(1));
    // Girona is a region of level 1, not a town, so it isn't offered.
    EXPECT_THAT(Find("city=Giro"), IsEmpty());
    // Three towns match but only one is allowed, and none has exactly this name, so just the
    // marker is returned.
    EXPECT_THAT(Find("country=España;city=p", 1), ElementsAre("..."));

    // Without a typed town there are no results, only the characters with which one can go on,
    // sorted and without repeats: 1 from 17130, E and L from L'Escala, P and S from the other
    // towns.
    const Answer nothingTyped(*index, Query("country=España")),
        placed(*index, Query("country=France;city=pere"), SEARCH_Positions);
    EXPECT_THAT(nothingTyped.texts, IsEmpty());
    EXPECT_STREQ(nothingTyped.next, "1ELPS");
    // The middle of the only street's box, which runs from 2.3 to 2.31 and from 42.1 to 42.11.
    EXPECT_LT(Distancia(placed.results[0].position, Degrees(2.305, 42.105)), 10);
}

TEST_F(Index, FindsStreetsAndTheirHouses) {
    Coast();
    Street(Escala, "Nou", 6, 3.1, {0, 0, 42, 42}, "Carrer"), Street(Escala, "Nou", 7, 3.1, {6, 8}, "Carrer");
    Finish();
    const auto streets = [&](const std::string& params, int limit = 20) {
        Texts names;
        // The answer is declared in the loop's head to keep it alive while its results are
        // visited; a temporary could be gone by then.
        for (const Answer answer(*index, Query("country=España;" + params), 0, limit);
             const TGeoCode& result : answer.results)
            names.push_back(result.street.c_str());
        return names;
    };
    EXPECT_THAT(streets("city=l'escala;street=major"),
                ElementsAre("Majorca", "Pl@ça Major", "Carrer Major", "d'Àngel Major"));
    EXPECT_THAT(streets("postcode=17130;street=ange"), ElementsAre("d'Àngel Major"));
    EXPECT_THAT(streets("city=port;prefix=Carrer;street_short=maj"), ElementsAre("Carrer Major"));
    // Streets named exactly so are kept even beyond the limit, here two instead of one; the marker
    // stands for the others. With just "m" there is no exact name, so only the marker is left.
    EXPECT_THAT(streets("city=escala;street=major", 1), ElementsAre("Pl@ça Major", "Carrer Major", "..."));
    EXPECT_THAT(streets("city=escala;street=m", 2), ElementsAre("..."));
    // The "o" is found inside a word too. Sant Pere's "Major" also has one, but a town named
    // exactly "Pere" takes precedence.
    EXPECT_THAT(streets("city=pere;street=o"), ElementsAre("Nou"));  // not in Sant Pere
    // The town is not in this country, and -1 tells this apart from a town without a matching
    // street.
    EXPECT_EQ(Answer(*index, Query("country=France;city=escala;street=m")).matches, -1);
    Answer following(*index, Query("city=escala;street=a"));
    EXPECT_STREQ(following.next, "JN");
    for (const char* typed : {"city=escala;street=m", "city=escala;street=a"})  // as also sought
        index->Geocode_a_Coords(Query(typed), following.results, 0, 20, following.next, TPuntoCoord());
    // The letters are added to those already in the text, in order and without repeats: "m" brings
    // the A of Major, while J and N were there before.
    EXPECT_STREQ(following.next, "AJN");

    // The house, or else the nearest that is known, rather on its own side.
    for (const auto& [street, number, segment, known] : {std::tuple("major", 7, 1, 7),
                                                         {"major", 20, 1, 20},
                                                         {"major", 22, 2, 22},
                                                         {"major", 23, 1, 19},
                                                         {"major", 550, 2, 40},
                                                         {"major", 0, 1, 0},
                                                         {"nou", 4, 7, 6},
                                                         {"nou", 3, 7, 6},
                                                         {"nou", 40, 6, 42}}) {
        // Segment 1 has 2 to 20 and 1 to 19, segment 2 has 22 to 40. So 23 goes to 19 on the odd
        // side although 22 is nearer, and 550 to 40. In "nou" there are only even houses, so 3
        // gets 6. A 0 asks for no house and stays 0.
        const std::string query = "city=escala;prefix=Carrer;street=" + std::string(street) +
                                  ";streetnum=" + std::to_string(number);
        const Answer house(*index, Query(query), SEARCH_Place);
        EXPECT_EQ(house.results[0].segment_id, segment) << query;
        EXPECT_EQ(house.results[0].streetnum, known) << query;
        // The highest number of the whole street, not of the piece found. The comparison goes
        // through std::string because two const char* would compare addresses, not letters.
        EXPECT_EQ(house.results[0].number_high, street == std::string("nou") ? 42 : 40);
    }
    EXPECT_THAT(Answer(*index, Query("city=escala;street=majorca;streetnum=3"), SEARCH_Place).texts,
                ElementsAre("España,L'Escala,Majorca"));  // which has no numbers
    // Majorca begins with "majo" as well, but it has no numbers, so the street that has house 10
    // comes first.
    EXPECT_EQ(Find("city=escala;street=majo;streetnum=10")[0], "España,L'Escala,Carrer Major,10");
}

TEST_F(Index, FindsAStreetByTheBeginningsOfItsWordsOrTheirLetters) {
    Area(1, 0, 0, "Portugal"), Area(2, 1, 8, "Porto");
    for (int segment = 1;
         const char* name :
         {"Rua de Miguel Bombarda", "Travessa de Miguel Bombarda", "Avenida da Boavista", "улица Ленина",
          "Karl-Marx-Straße", "Hayward's Place", "Broad Lane", "проспект Мира", "An der Schütt",
          "Piazza Verdi", "Rua Dom João IV", "Rua de Santa Clara"})
        Street(2, name, segment++, 3.1, {1, 9, 0, 0});
    Street(2, "Major", 19, 3.1, {1, 9, 0, 0}, "Carrer");
    Street(2, "Rua Duque de Loulé", 21, 3.1, {1, 9, 0, 0});  // its houses are at two spellings
    Street(2, "Rua do Duque de Loulé", 22, 3.1, {11, 19, 0, 0});
    Finish();
    // What is typed, the street expected, and the first way of searching that may find it; nullptr
    // means that not even the last way does.
    const struct {
        const char *typed, *street;
        int how;
    } cases[] = {{"Rua Miguel Bombarda", "Rua de Miguel Bombarda", SEARCH_ByWords},
                 {"R. Miguel Bomb", "Rua de Miguel Bombarda", SEARCH_ByWords},
                 {"Av. Boavista", "Avenida da Boavista", SEARCH_ByWords},
                 {"ул. Ленина", "улица Ленина", SEARCH_ByWords},
                 {"Karl Marx Str", "Karl-Marx-Straße", SEARCH_ByWords},
                 {"C. Major", "Carrer Major", SEARCH_ByWords},
                 {"Haywards Place", "Hayward's Place", SEARCH_ByWords},
                 {"Karl Marxstr.", "Karl-Marx-Straße", SEARCH_ByWords},
                 {"Av. Boa Vista", "Avenida da Boavista", SEARCH_ByWords},
                 {"Broad Ln", "Broad Lane", SEARCH_ByLetters},
                 {"An der Schuett", "An der Schütt", SEARCH_ByLetters},
                 {"пркт Мира", "проспект Мира", SEARCH_ByLetters},
                 {"P.zza Verdi", "Piazza Verdi", SEARCH_ByLetters},
                 {"Rua de D. João IV", "Rua Dom João IV", SEARCH_ByLetters},
                 {"Rua Stª Clara", "Rua de Santa Clara", SEARCH_ByLetters},
                 {"Trvss Miguel Bombarda", nullptr, SEARCH_ByLetters},  // no short word
                 {"Bd Ln", nullptr, SEARCH_ByLetters},                  // it may be any
                 {"Bombarda Miguel", nullptr, SEARCH_ByLetters},
                 {"- .", nullptr, SEARCH_ByLetters}};
    for (const auto& [typed, street, last] : cases)
        for (const int how : kWaysToFindStreets) {
            SCOPED_TRACE(typed);
            const Answer found(*index, Query(std::string("city=Porto;streetnum=3;street=") + typed),
                               SEARCH_Place | how);
            // One result at the expected way and none before it: a stricter way that already finds
            // something is a failure too.
            ASSERT_EQ(found.results.Numero(), street && how == last);
            if (how < last) continue;
            if (street) {
                EXPECT_STREQ(found.results[0].street, street);
            }
            break;
        }
    const auto find = [&](const char* typed, int limit) {
        return Answer(*index, Query(std::string("city=Porto;street=") + typed), SEARCH_ByWords, limit).texts;
    };
    EXPECT_THAT(find("Miguel Bombarda", 9), testing::SizeIs(2));  // as ever
    EXPECT_EQ(find("de Bombarda", 1)[0], "Portugal,Porto,Rua de Miguel Bombarda");
    // House 3 is on the piece spelled as typed, from 1 to 9, but 13 is on the one with "do", from
    // 11 to 19. Both must be found without the looser ways.
    for (const int house : {3, 13}) {
        const Answer found(*index,
                           Query("city=Porto;street=Rua Duque de Loulé;streetnum=" + std::to_string(house)),
                           SEARCH_Place);
        ASSERT_TRUE(found.results.Numero());
        EXPECT_EQ(found.results[0].streetnum, house);
    }
}

TEST_F(Index, FindsATownThatIsWrittenOtherwise) {
    Area(1, 0, 0, "Österreich"), Area(2, 1, 8, "Krems"), Area(3, 1, 8, "Krems an der Donau"),
        Area(4, 1, 8, "Sankt Pölten");
    Area(5, 1, 8, "Krems in der Ferne");
    Street(2, "Ring", 1), Street(3, "Hafen", 2), Street(4, "Ring", 3);
    Street(2, "Donau", 4, 3.1, {53, 53}), Street(3, "Donau", 5, 3.12, {77, 77}),
        Street(5, "Donau", 6, 4.1, {99, 99});
    Finish();
    // The text is put right behind "city=", so it may carry further fields after a semicolon.
    const auto find = [&](const char* typed, int how) {
        return Answer(*index, Query(std::string("city=") + typed), how).texts;
    };
    for (const char* typed : {"Krems a.d. Donau", "Krems/Donau"}) {
        EXPECT_THAT(find(typed, 0), IsEmpty());
        EXPECT_THAT(find(typed, SEARCH_ByWords), ElementsAre("Österreich,Krems an der Donau")) << typed;
    }
    EXPECT_THAT(find("Krems a. d. Donau;street=Hafen", SEARCH_ByWords),
                ElementsAre("Österreich,Krems an der Donau,Hafen"));
    EXPECT_THAT(find("Krems;street=Hafen", SEARCH_ByWords),  // which the town of just that name lacks
                ElementsAre("Österreich,Krems an der Donau,Hafen"));
    // House 77 exists only in Krems an der Donau, which therefore comes first although Krems is
    // the exact name. Krems follows with its nearest house, 53.
    EXPECT_THAT(find("Krems;street=Donau;streetnum=77", 0),  // that town has others of its houses
                ElementsAre("Österreich,Krems an der Donau,Donau,77", "Österreich,Krems,Donau,53"));
    EXPECT_THAT(find("Krems an der Donau;street=Donau;streetnum=53", 0),
                ElementsAre("Österreich,Krems,Donau,53", "Österreich,Krems an der Donau,Donau,77"));
    // House 99 is in Krems in der Ferne, a whole degree further east. That town must not be
    // offered, so the nearest house in Krems is the answer.
    EXPECT_THAT(find("Krems;street=Donau;streetnum=99", 0), ElementsAre("Österreich,Krems,Donau,53"));
    EXPECT_THAT(find("St. Pölten;street=Ring", SEARCH_ByLetters),
                ElementsAre("Österreich,Sankt Pölten,Ring"));
    // Krems has a Ring, but no town has the word "Inn"; a word that fits nothing must not simply
    // be ignored.
    EXPECT_THAT(find("Krems/Inn;street=Ring", SEARCH_ByLetters), IsEmpty());
}

TEST_F(Index, FindsAStreetInTheTownsAroundAPlace) {
    Coast(), Finish();
    TGeoCode query = Query("country=España;street=major;streetnum=20");
    const auto towns = [&](const TPuntoCoord& place, int how = 0) {
        VectorP<TGeoCode> results;
        DString next;
        // The query has no town: the place passed last decides which towns are searched.
        index->Geocode_a_Coords(query, results, SEARCH_Positions | SEARCH_AroundQuery | how, 20, next, place);
        Texts names;
        for (const TGeoCode& street : results)
            names.push_back((DString(street.city) << "," << street.street).c_str());
        return names;
    };
    EXPECT_THAT(towns(Degrees(3.1, 42.1)),  // first where there is that house
                ElementsAre("L'Escala,Carrer Major", "Sant Pere,Major", "L'Escala,Pl@ça Major"));
    // Far from the streets of España nothing is found, unless SEARCH_FarStreets lifts this
    // restriction, as the next check shows from the other side of the globe.
    EXPECT_THAT(towns(Degrees(2.3, 42.1)), IsEmpty());
    EXPECT_THAT(towns(Degrees(-150, -42), SEARCH_FarStreets), testing::Contains("Sant Pere,Major"));
    // The lambda holds the query by reference, so the next call searches with this new street,
    // which is the middle of "Major".
    query.street = "ajo";
    EXPECT_THAT(towns(Degrees(3.1, 42.1)),
                testing::IsSupersetOf({"L'Escala,Carrer Major", "Sant Pere,Major"}));
}

TEST_F(Index, TakesSsForSharpSAndTheOtherWayAndUeForAnUmlaut) {
    Area(1, 0, 0, "Österreich"), Area(2, 1, 8, "Weißbach"), Area(3, 1, 8, "Nassau"),
        Area(4, 1, 8, "Dürnstein");
    Street(2, "Gießenstraße", 1), Street(3, "Passstraße", 2), Street(4, "Donauweg", 3);
    Finish();
    // Both spellings are compared as "ss". Thus "weis" also matches, though it ends in the middle
    // of what the ß stands for.
    for (const char* typed : {"weißb", "weissb", "WEISSB", "weis"})
        EXPECT_THAT(Find(std::string("city=") + typed), ElementsAre("Österreich,Weißbach")) << typed;
    for (const char* typed : {"nassau", "naßau"})
        EXPECT_THAT(Find(std::string("city=") + typed), ElementsAre("Österreich,Nassau")) << typed;
    for (const char* typed : {"Gießenstraße", "giessenstrasse", "Giessenstraße", "gies"})
        EXPECT_EQ(Answer(*index, Query(std::string("city=Weissbach;street=") + typed)).matches, 1) << typed;
    // Three s on either side: "Paßstrasse" and "Passstraße" both become "passstrasse".
    EXPECT_EQ(Answer(*index, Query("city=Nassau;street=Paßstrasse")).matches, 1);
    for (const char* typed : {"Duernst", "Du\u0308rnst"})  // the mark stands alone, as macOS writes it
        EXPECT_THAT(Find(std::string("city=") + typed), ElementsAre("Österreich,Dürnstein")) << typed;
    EXPECT_THAT(Find("city=Duernstein;street=donau"), ElementsAre("Österreich,Dürnstein,Donauweg"));
}

TEST_F(Index, TakesAnyApostrophe) {
    Area(1, 0, 0, "Spain"), Area(2, 1, 8, "L’Escala"), Area(3, 1, 8, "L'Ametlla");
    Street(2, "Carrer d’En Bot", 1), Street(3, "Nou", 2);
    Finish();
    // Straight and curved apostrophes count as the same in both directions, while the result keeps
    // the one the name was added with.
    for (const char* typed : {"L'Escala", "l’escala", "escala"})
        EXPECT_THAT(Find(std::string("city=") + typed), ElementsAre("Spain,L’Escala")) << typed;
    EXPECT_THAT(Find("city=L’Ametlla"), ElementsAre("Spain,L'Ametlla"));
    EXPECT_EQ(Answer(*index, Query("city=L'Escala;street=d'en bot")).matches, 1);
}

TEST_F(Index, FindsTheTownOfALonePostcode) {
    Coast(), Finish();
    // A postcode without a town is only accepted whole and in the right country; it then names the
    // town itself.
    EXPECT_THAT(Find("postcode=17130"), ElementsAre("España,L'Escala (17130)"));
    EXPECT_THAT(Find("postcode=17131"), IsEmpty());
    EXPECT_THAT(Find("country=France;postcode=17130"), IsEmpty());
}

TEST_F(Index, TakesAStreetAsItStandsOnAnEnvelope) {
    Area(1, 0, 0, "UK"), Area(2, 1, 8, "Bath"), Area(3, 1, 8, "Wells"), Area(4, 0, 0, "Spain"),
        Area(5, 4, 8, "Port");
    // Three towns share street and postcode, so only the country and the town can tell them apart.
    for (const int town : {2, 3, 5}) Street(town, "Major", town, 3.1, {1, 9, 0, 0}, "Calle", "17130");
    Street(3, "Major", 9, 3.1, {1, 9, 0, 0}, "Plaza", "17131");
    // Filled in by hand because Street can't set a suffix. This piece has no postcode of its own.
    StreetPiece piece;
    piece.name = "High", piece.suffix = "Street", piece.segment.segment = 10;
    ASSERT_TRUE(builder.Anyade_Tramo(piece, 3, 3, true));
    Finish();
    for (const auto& [typed, address] : {std::pair{"street=calle maj", "UK,Wells (17130),Calle Major"},
                                         {"street=High Street", "UK,Wells (17130),High Street"}})
        for (const char* postcode : {"17130", "11"})  // the town's own is shown
            EXPECT_THAT(Find(std::string("country=UK;city=Wells;postcode=") + postcode + ';' + typed),
                        ElementsAre(address));
    // Of the town's two postcodes the typed one is shown, even though it belongs to another
    // street.
    EXPECT_THAT(Find("country=UK;city=Wells;postcode=17131;street=High Street"),  // it has both
                ElementsAre("UK,Wells (17131),High Street"));
    EXPECT_THAT(Find("country=UK;city=Wells;postcode=17131"), ElementsAre("UK,Wells (17131)"));
    EXPECT_THAT(Find("country=Spain;postcode=17130;street=major"),
                ElementsAre("Spain,Port (17130),Calle Major"));
}

TEST_F(Index, KnowsTheTownOfAStreetThatItsNeighboursHaveToo) {
    const std::pair<const char*, double> villages[] = {{"Upton", 3.0}, {"Midton", 3.1}, {"Lowton", 3.2}};
    Area(1, 0, 0, "Riverland");
    for (int id = 2; const auto& [name, lon] : villages) {
        AreaDescription village;
        // The boxes are 0.3 degrees wide but only 0.1 apart, so neighbours overlap: 3.11 lies
        // within all three. The box of a village therefore can't decide.
        village.id = id, village.level = 8, village.name = name;
        // only its middle is known
        village.rect = TRectCoordf(float(lon - 0.15), 42, float(lon + 0.15), 42.2f);
        ASSERT_TRUE(builder.Anyade_Area(village, 1));
        // Moves on to the next id only after the street has been added to this village. The street
        // reaches from 0.005 west to 0.005 east of the middle.
        Street(id, "Main Street", 10 * id, lon - 0.005), id++;
    }
    Finish();
    for (const auto& [name, lon] : villages) {
        TGeoCode unlisted;
        unlisted.street = "Main Street";
        // Segment 99 is not in the index, so the town has to follow from the street's name and the
        // nearest such street. The point is 0.005 degrees from the right one and about 0.1 from
        // the others.
        index->IdTramo_a_Geocode(Degrees(lon + 0.01, 42.105), 99, 0, unlisted);
        EXPECT_STREQ(unlisted.city, name);
    }
}

TEST_F(Index, NamesTheAddressOfAPlace) {
    Coast(), Finish();
    const TPuntoCoord inTwoTowns = Degrees(3.105, 42.105);
    // Halfway from 2 to 20 is 11. A fraction of 1.4 is held at the end of the piece, giving 40 and
    // not 47. Segment 10 has no numbers, but it still settles which of the two overlapping towns
    // is meant.
    for (const auto& [segment, fraction, text] : {std::tuple{1, 0.5, "España,L'Escala (17130),11"},
                                                  {2, 1.4, "España,L'Escala (17130),40"},
                                                  {10, 0.5, "España,Sant Pere"}}) {
        TGeoCode address;
        EXPECT_TRUE(index->IdTramo_a_Geocode(inTwoTowns, segment, fraction, address));
        EXPECT_EQ(TextOf(address), text);
        // Emptied so that an answer kept from one segment can't serve for the next.
        index->ClearGeocodeCache();
    }
    for (const auto& [street, town] : {std::pair{"Majorca", "L'Escala"}, {"d'Àngel Major", "L'Escala"}}) {
        TGeoCode unlisted;  // a piece without numbers
        unlisted.street = street;
        // False because the segment is unknown, yet the town is filled in from the street's name;
        // callers must not take false to mean an untouched address.
        EXPECT_FALSE(index->IdTramo_a_Geocode(inTwoTowns, 99, 0, unlisted));
        EXPECT_STREQ(unlisted.city, town);
    }
    TExtRoutingInfo numbers;
    // The other side was added as -1, 0 and comes back with 0 as its start, so the -1 doesn't get
    // out as a house number.
    ASSERT_TRUE(index->GetGeocodesTramo(inTwoTowns, 2, numbers));
    EXPECT_EQ(std::pair(numbers.left_end_adress, numbers.right_start_adress),
              (std::pair<short, short>(40, 0)));

    TGeoCode region, town;
    // West of all streets in España there is no area. At 3.2, between two towns, there are regions
    // but no town, and that still counts as found.
    EXPECT_FALSE(index->Coord_a_Geocode(Degrees(2.8, 42.105), region));
    EXPECT_TRUE(index->Coord_a_Geocode(Degrees(3.2, 42.105), region) &&
                index->Coord_a_Geocode(Degrees(3.31, 42.11), town));
    EXPECT_STREQ(region.regions, "España > Girona");
    // The second city is appended to the first, so "Pere" alone also shows that the first was
    // empty.
    EXPECT_STREQ(region.city << town.city, "Pere");
}

struct OlderIndex : Index, testing::WithParamInterface<int> {};
// The end of the range is not included: this runs versions 1 to 8.
INSTANTIATE_TEST_SUITE_P(Versions, OlderIndex, testing::Range(1, 9));

TEST_P(OlderIndex, IsWrittenAndRead) {
    // Places and keyboard are set before Finish, which writes them.
    builder.AddPOI("Bar Pepe", -1, corner);
    builder.SetKeyboard("ABÇ");
    Coast(), Finish(GetParam());
    // Postcodes and the keyboard are kept from version 4 on; with an older one the index must
    // still open and simply show neither.
    const bool withPostcodes = GetParam() >= 4;
    EXPECT_THAT(Find("city=escal"),
                ElementsAre(withPostcodes ? "España,L'Escala (17130)" : "España,L'Escala"));
    const Answer house(*index, Query("city=L'Escala;prefix=Carrer;street=major;streetnum=30"), SEARCH_Place);
    ASSERT_THAT(house.texts, ElementsAre("España,L'Escala,Carrer Major,30"));
    EXPECT_EQ(house.results[0].segment_id, 2);
    EXPECT_THAT(Answer(*index, PlaceQuery("pep")).texts, ElementsAre("BAR PEPE"));
    EXPECT_EQ(index->Keyboard(), withPostcodes ? u"ABÇ" : u"");
}

TEST_F(Index, FindsPlacesByAnyWordAndCategory) {
    constexpr int kFood = 0x2A05, kDrink = 0x2A06, kShop = 0x2E01, kStep = 1 << 16;
    // Added neither from near to far nor the reverse, to tell sorted results from those in their
    // order of adding. What follows the bar in the name is not shown.
    for (const int east : {1, 5, 3}) builder.AddPOI("McDonald's|555", kFood, FromCorner(east * kStep, 0));
    builder.AddPOI("Café del Rey", kDrink, farCorner);
    builder.AddPOI("Rey", kShop, corner);
    // One unit west of the area that is saved, so it is left out, whereas the café exactly on the
    // far corner is kept.
    builder.AddPOI("Rey de fuera", kShop, FromCorner(-1, 0));
    builder.AddPOI("Mohren-Apotheke", kShop, corner), builder.AddPOI("Wienertor Apotheke", kShop, corner);
    Finish();
    const auto find = [&](const TGeoCode& query) { return Answer(*index, query, 0, 20, corner); };
    EXPECT_THAT(find(PlaceQuery("rey")).texts, ElementsAre("REY", "CAFE DEL REY"));
    // A category ending in 00 covers those that share its upper part, here 2A05 and 2A06. The
    // three branches of the chain appear as one result.
    EXPECT_THAT(find(PlaceQuery("", 0x2A00)).texts, ElementsAre("MCDONALD'S", "CAFE DEL REY"));
    EXPECT_TRUE(find(PlaceQuery("r", kDrink)).results[0].position == farCorner);
    EXPECT_THAT(find(PlaceQuery("mohren apo")).texts, ElementsAre("MOHREN-APOTHEKE"));
    EXPECT_THAT(find(PlaceQuery("Wienertor-Apotheke")).texts, ElementsAre("WIENERTOR APOTHEKE"));

    // Supplies the words for each category, with a bar between alternatives, so that a typed word
    // can be the kind of place instead of a part of its name.
    index->kindsOfPlaces = [&] {
        return std::vector<std::pair<int, DString>>{{kDrink, "Bar|Taberna"}, {kShop, "Shop|Tienda"}};
    };
    // Words may come in any order, and each must fit the name or the kind: "Taberna Rey" leaves
    // out the shop "Rey", and "bar apotheke" finds nothing because the pharmacies are shops.
    for (const auto& [typed, names] : {std::pair("rey caf", Texts{"CAFE DEL REY"}),
                                       {"Taberna Rey", {"CAFE DEL REY"}},
                                       {"tienda", {"REY", "MOHREN-APOTHEKE", "WIENERTOR APOTHEKE"}},
                                       {"shop apotheke mohr", {"MOHREN-APOTHEKE"}},
                                       {"bar apotheke", {}}})
        EXPECT_THAT(Answer(*index, PlaceQuery(typed), SEARCH_ByWords, 20, corner).texts,
                    testing::UnorderedElementsAreArray(names))
            << typed;

    TGeoCode chain = find(PlaceQuery("McDonald's")).results[0];
    // A result that stands for a chain gives the number of its branches and has -1 as its
    // distance. Searching with that result lists the branches.
    EXPECT_EQ(std::tuple(chain.poi_detail, chain.poi_type, chain.distance), std::tuple(3, kFood, -1));
    const Answer branches = find(chain);
    ASSERT_EQ(branches.results.Numero(), 3);
    // The list of branches is not sorted by distance: the farthest one comes first. Searching with
    // a single branch returns just that one.
    EXPECT_TRUE(branches.results[0].position == FromCorner(5 * kStep, 0));
    EXPECT_TRUE(find(branches.results[1]).results[0] == branches.results[1]);
    const Answer nearest(*index, PlaceQuery("mcdon"), SEARCH_Branches, 2, corner);
    ASSERT_EQ(nearest.results.Numero(), 3);  // and the marker
    // With SEARCH_Branches the nearest come first, at 1 and 3 steps; the one at 5 is beyond the
    // limit and represented by the marker.
    for (const int i : {0, 1}) EXPECT_TRUE(nearest.results[i].position == FromCorner((1 + 2 * i) * kStep, 0));
}

TEST_F(Index, MergesNamesakesWithAllTheyHave) {
    // Three areas that differ only in case or in a leading mark, one inside another. They become
    // one "Bath", which takes over the postcode of its namesake.
    Area(1, 0, 0, "UK"), Area(2, 1, 8, "Bath"), Area(3, 1, 8, "~BATH"), Area(4, 3, 9, "bath"),
        Area(5, 4, 10, "Flat #1");
    Area(20337454, 1, 7, "LONDON"), Area(6, 20337454, 8, "Camden");
    const std::string longName = "x" + [] {
        std::string letters;
        for (int i = 0; i < 40; i++) letters += "я";
        return letters;
    }() + "z";
    Area(7, 1, 8, "x" + longName);
    Street(2, "A", 1, 1.97), Street(3, "B", 2, 2, {}, "", "BA1"), Street(6, "High Street", 3, 5),
        Street(7, "C", 4, 6);
    // Has to come before Finish, while the areas can still be changed.
    builder.Borra_Barrios(true, 7);
    Finish();
    EXPECT_THAT(Find("city=bath"), ElementsAre("UK,Bath (BA1)"));
    EXPECT_THAT(Find("city=flat #"), ElementsAre("UK,Flat #1,(Bath, BA1)"));
    // A street from a part of the city is found under the city, with the name of the part after
    // it.
    EXPECT_THAT(Find("city=london;street=high"), ElementsAre("UK,LONDON,High Street Camden"));
    // The name is cut after 62 bytes, the two x and 30 letters of two bytes each; a cut at 63
    // would split a letter.
    EXPECT_THAT(Find("city=xx"), ElementsAre("UK,x" + longName.substr(0, 61)));
    TGeoCode address;
    // The street of the area that was merged away is still known by its segment.
    EXPECT_TRUE(index->IdTramo_a_Geocode(Degrees(2.005, 42.105), 2, 0, address));
}

TEST_F(Index, KeepsTownsOfOneNameApart) {
    Area(1, 0, 0, "Franken");
    for (const int town : {2, 3, 4}) {
        const std::string postcode = "9700" + std::to_string(town);
        Area(town, 1, 8, "Neustadt");
        // Town 2 has houses 1 to 21, town 3 up to 31 and town 4 up to 41. The cast is needed
        // because braces don't allow an int to be narrowed.
        Street(town, "Ring", town, town, {1, int16_t(town * 10 + 1), 0, 0}, "", postcode.c_str());
    }
    Finish();
    EXPECT_THAT(Find("city=Neustadt"),
                testing::UnorderedElementsAre("Franken,Neustadt (97002)", "Franken,Neustadt (97003)",
                                              "Franken,Neustadt (97004)"));
    EXPECT_THAT(Find("city=Neustadt;postcode=97003"), ElementsAre("Franken,Neustadt (97003)"));
    const Answer chosen(*index, Query("city=Neustadt;postcode=97003;street=Ring;streetnum=5"), SEARCH_Place);
    ASSERT_THAT(chosen.texts, ElementsAre("Franken,Neustadt (97003),Ring,5"));
    EXPECT_EQ(chosen.results[0].segment_id, 3);
    // Only the third town has a house 41, so it comes first; the others follow with their last
    // houses.
    EXPECT_THAT(Find("city=Neustadt;street=Ring;streetnum=41"),
                ElementsAre("Franken,Neustadt (97004),Ring,41", "Franken,Neustadt (97002),Ring,21",
                            "Franken,Neustadt (97003),Ring,31"));
}

TEST_F(Index, TellsMoreThan65535AreasApart) {
    // Created before the index is built, so that it catches the warning.
    const Warnings warnings;
    Area(1, 0, 0, "Big");
    // More areas than 16 bits can number. The two with postcode "Z" lie on either side of that
    // border.
    for (int town = 2; town < 67000; town++) {
        Area(town, 1, 8, "T" + std::to_string(town));
        Street(town, "S" + std::to_string(town), town, 3.1, {}, "",
               town == 40000 || town == 66000 ? "Z" : "");
    }
    Finish();
    EXPECT_THAT(warnings, ElementsAre("Using extended areas 67000"));
    // Cut to 16 bits, 65538 would become 2 and 65537 would become 1, so a lost upper part would
    // return another town's street. The full name also keeps T20 and the like out of the answer
    // for T2.
    for (const std::string town : {"2", "3", "40000", "65535", "65536", "65537", "65538", "66999"})
        EXPECT_THAT(Find("city=T" + town + ";street=s"), ElementsAre("Big,T" + town + ",S" + town));
    EXPECT_THAT(Find("city=z"), testing::UnorderedElementsAre("Big,T40000 (Z)", "Big,T66000 (Z)"));
}

TEST_F(Index, FailsAtTheLimitsOfItsFormat) {
    Area(1, 0, 0, "A"), Area(2, 1, 8, "B");
    builder.AddPOI("Far", -1, corner);
    TFicheroZKV out;
    // Moves to 1 GB without writing that much, so the places would begin beyond what their offsets
    // allow, and saving must fail instead of writing wrong ones.
    ASSERT_TRUE(out.Abre(files / "index", TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
                out.Posicionate64(1 << 30));
    EXPECT_THAT(FailureOf([&] { builder.Guarda_Fitx_POIs(out, {corner, farCorner}); }), HasSubstr("1 GB"));
    // Closed before the second part, because Finish writes to the same file.
    out.CierraEx(false);
    // One street with more pieces than the format can hold must end in an error, not in a
    // shortened street.
    for (int i = 0; i < 4100; i++) Street(2, "Long", i, 3.1, {1, 3, 0, 0});
    EXPECT_THAT(FailureOf([&] { Finish(); }), HasSubstr("Too big street"));
}

TEST_F(Index, ShowsItsAreasAsElementsThatOutliveItsTables) {
    Coast(), Finish();
    const auto children = [](TElementoGPS& element) {
        // The list doesn't own its elements. Otherwise they would be gone together with the
        // temporary lists below, and the reference to the town would be left dangling.
        VectorP<TElementoGPS> list(10, 10, false);
        element.ObtenHijos_Adv(list, nullptr);
        return list;
    };
    const auto fields = [](TElementoGPS& element) {
        TCampos all;
        element.Obten_Campos_Props(all);
        Texts values;
        for (const TDatosCampo& field : all) {
            TValCampo value;
            TParamsRetValCampo params;
            EXPECT_TRUE(element.Retorna_Val_Campo_Global2(field.campo, value, params));
            values.push_back(value.texto.c_str());
        }
        return values;
    };
    TAreaElemGPS& root = index->AreaElement();
    // Goes down from the root by way of España and Girona to L'Escala, the first child at each
    // step.
    TElementoGPS& town = children(children(children(root)[0])[0])[0];
    // The town is used after this, so the elements must not depend on what is emptied here.
    index->ClearGeocodeCache();
    EXPECT_TRUE(root.Busca_Elemento_GPS(town));
    // The box joins the town's pieces, from 3.1 to the end of the one that begins at 3.12.
    EXPECT_THAT(fields(town),
                ElementsAre("L'Escala", "8", "4", "1", "4", "", "17130", "3.1000,42.1000 / 3.1300,42.1100"));
    EXPECT_THAT(fields(root), ElementsAre("Areas", "-1", "0", "8", "7", "", "", testing::_));
}

TEST_P(OlderIndex, SurvivesAnyDamageWithOneError) {
    for (const char* name : {"Bar Pepe", "Bar Sol", "Sol"}) builder.AddPOI(name, 0x2A00, corner);
    Coast(), Finish(GetParam());
    // Each damaged copy is opened with the start of the places as noted for the intact file. The
    // answers themselves don't matter; what counts is that the searches end and don't flood the
    // user with messages.
    ForEachMutatedFile("index", files.Lee("index"), 150, [&](const TStringNomFitx& name) {
        // A new one for each copy, made before opening, so that warnings from reading and
        // searching are counted together.
        const Warnings warnings;
        // Refusing a damaged file is a good outcome; this only goes on to the next copy.
        if (!Open(name)) return;
        for (const char* params : {"city=p", "city=escala;street=a;streetnum=3", "postcode=17130;street=m"})
            Answer(*index, Query(params), SEARCH_Positions);
        Answer(*index, PlaceQuery("s"));
        TGeoCode address;
        index->IdTramo_a_Geocode(Degrees(3.105, 42.105), 1, 0.5, address);
        index->DescribeArea(3), index->Calcula_ncalles(4);
        EXPECT_LE(warnings.size(), 1u);
    });
}

}  // namespace
