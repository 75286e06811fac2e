// Building and searching large address indexes; beside SQLite and memmem.
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <random>

#include "files/io/TFicheroThreaded.h"
#include "geocoding/TGeoCode.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "support/TestFolder.h"

namespace {

using benchmark::State;
using Builder = TIndiceGeoCodesMPVFCreator;
using Names = std::vector<std::string>;

constexpr int kLimit = 20, kTownsAcross = 300, kPiecesOfStreet = 4;
constexpr float kTownSize = 0.02f;  // degrees

// Names of four to six syllables, thus 8 to 12 letters. The count is also the seed, so the same
// count gives the same names again. Duplicates are not removed.
Names MakeNames(int count) {
    std::mt19937 random(count);
    Names names(count);
    for (std::string& name : names)
        for (int syllables = 4 + random() % 3; syllables--;)
            (name += "BCDFGKLMNPRSTVZ"[random() % 15]) += "AEIOU"[random() % 5];
    return names;
}

// Towns stand in rows of 300, a town size apart. Town 302 is number 2 of the second row: 0.04 and
// 40.02 degrees.
TPuntoCoord PlaceOf(int town) {
    return TPuntoCoord(TPuntoGrados(town % kTownsAcross * kTownSize, 40 + town / kTownsAcross * kTownSize));
}

// Piece i belongs to street i / 4; the streets are shared out among the towns in order.
struct Country {
    // There must be at least four pieces, or there are no streets and TownOf divides by zero.
    // Shuffling changes only the order in which pieces are handed over, not what they are, and its
    // fixed seed makes it the same each time.
    Country(int townCount, int pieceCount, bool shuffled = false)
        : towns(MakeNames(townCount)), streets(MakeNames(pieceCount / kPiecesOfStreet)), order(pieceCount) {
        std::iota(order.begin(), order.end(), 0);
        if (shuffled) std::ranges::shuffle(order, std::mt19937(1));
    }
    // Multiplies before it divides, so that whole numbers suffice. With 500 towns and 10000 pieces
    // there are 2500 streets, and piece 1999 gives 499 * 500 / 2500 = 99.
    int TownOf(int piece) const { return int(piece / kPiecesOfStreet * towns.size() / streets.size()); }

    void Build(Builder& builder) const {
        AreaDescription area;
        area.name = "LAND", area.level = 0, area.id = 1;
        builder.Anyade_Area(area, 0LL);
        area.level = 8;
        // The country has id 1 and the id grows before each town is added, so town t gets t + 2.
        // The pieces below count on that.
        for (const std::string& name : towns)
            area.name = name.c_str(), area.id++, builder.Anyade_Area(area, 1LL);
        StreetPiece piece;
        for (const int i : order) {
            piece.name = streets[i / kPiecesOfStreet].c_str();
            piece.segment = {i, i, {{{1, 9}, {2, 10}}}};
            // The same piece object serves for all rounds, so its extent is emptied before the
            // point of this town goes in.
            piece.extent.Vacia(), piece.extent.Incrementa(PlaceOf(TownOf(i)));
            builder.Anyade_Tramo(piece, TownOf(i) + 2, TownOf(i) + 2, true);
        }
        builder.CleanAdministrativeTree();
        builder.UnificaEstructura();
        DString error;
        builder.Crea_Estructura_Compilada(error, 0);
    }

    Names towns, streets;
    std::vector<int> order;
};

// Builds an index, writes it to a file and opens that file again, so that searches work on the
// stored form and not on what the builder holds.
struct Stored {
    explicit Stored(const Country& country, const Names& places = {}) {
        Builder builder(nullptr, 0, 0);
        country.Build(builder);
        for (const std::string& name : places) builder.AddPOI(name.c_str(), -1, PlaceOf(1));
        TFicheroZKV out;
        out.Abre(folder / "index", TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary);
        builder.Guarda_Fitx(out);
        // Taken between the two writes, this is where the places begin. The index is told of it
        // after it has been read.
        const long long placeSection = out.PosActual64();
        // The two points span 0 to 0.04 by 40 to 40.02 degrees, and the places, all put at
        // PlaceOf(1), lie within that at 0.02 and 40.
        builder.Guarda_Fitx_POIs(out, {PlaceOf(0), PlaceOf(kTownsAcross + 2)});
        out.CierraEx();
        DString error;
        file.Abre(folder / "index", TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary);
        index.Lee_Fitx(file, INT_MAX, error);
        index.SetPoiSection(placeSection);
    }

    // Declared first and so destroyed last: the folder is still there when the index and the file
    // go.
    TestFolder folder;
    TFicheroThreaded file;
    TIndiceGeoCodesMPVF index{nullptr, 0, ""};
};

struct Database {
    Database() {
        sqlite3_open(folder / "names.db", &db);
        // No journal and no waiting for the disk, for the database is thrown away after the run. A
        // row holds what Build gives for a piece.
        Run("PRAGMA synchronous=OFF; PRAGMA journal_mode=OFF; CREATE TABLE t(area, name, segment, node, a, "
            "b, c, d)");
    }
    ~Database() { sqlite3_close(db); }
    void Run(const char* sql) { sqlite3_exec(db, sql, nullptr, nullptr, nullptr); }
    template <class Row>
    void Fill(int count, Row row) {
        sqlite3_stmt* insert;
        sqlite3_prepare_v2(db, "INSERT INTO t VALUES(?1, ?2, ?3, ?3, 1, 9, 2, 10)", -1, &insert, nullptr);
        Run("BEGIN");
        for (int i = 0; i < count; i++) {
            const auto [area, name] = row(i);
            // SQLITE_STATIC means that SQLite makes no copy, so the text that row(i) points to
            // must last until the step is done.
            sqlite3_bind_int(insert, 1, area), sqlite3_bind_text(insert, 2, name, -1, SQLITE_STATIC),
                sqlite3_bind_int(insert, 3, i);
            sqlite3_step(insert), sqlite3_reset(insert);
        }
        // The index is made after all rows are in, which costs less than keeping it sorted at each
        // insert, and within the same transaction.
        Run("CREATE INDEX names ON t(area, name); COMMIT");
        // A statement left open would keep sqlite3_close from closing the database.
        sqlite3_finalize(insert);
    }

    TestFolder folder;
    sqlite3* db = nullptr;
};

// One name after the other, letter by letter.
template <class Search>
void Type(State& state, const Names& names, Search search) {
    // A name of 8 letters takes 8 rounds, with 1 to 8 letters typed. Then comes the name 7919
    // further on; that number is prime and divides none of the sizes used here, so each name has
    // its turn before one comes again.
    size_t name = 0, length = 0;
    for (auto _ : state) {
        if (++length > names[name].size()) name = (name + 7919) % names.size(), length = 1;
        search(names[name].substr(0, length));
    }
}

// Only the chosen field changes from one keystroke to the next. Results and continuation are new
// each time, so no search goes on from the one before.
void TypeInto(State& state, const Names& names, TIndiceGeoCodesMPVF& index, DString TGeoCode::*field,
              const char* city = "") {
    TGeoCode query;
    query.country = "LAND", query.city = city;
    Type(state, names, [&](const std::string& typed) {
        VectorP<TGeoCode> results;
        DString next;
        query.*field = typed.c_str();
        index.Geocode_a_Coords(query, results, 0, kLimit, next, PlaceOf(0));
    });
}

void TownKeystroke(State& state) {
    static const Country kCountry(100000, 400000);
    static Stored stored(kCountry);
    TypeInto(state, kCountry.towns, stored.index, &TGeoCode::city);
}

void PlaceKeystroke(State& state) {
    static const Names kPlaces = MakeNames(1000000);
    // One town with one street, so that nearly all of the index is places.
    static Stored stored(Country(1, 4), kPlaces);
    TypeInto(state, kPlaces, stored.index, &TGeoCode::poi_name);
}

void SqliteKeystroke(State& state) {
    const Names names = MakeNames(int(state.range()));
    Database database;
    database.Fill(int(names.size()), [&](int i) { return std::pair(0, names[i].c_str()); });
    sqlite3_stmt* select;
    // The tilde sorts after the letters, so the range from BA to BA~ holds just the names that
    // begin with BA. As a range it can be answered from the index on area and name.
    sqlite3_prepare_v2(
        database.db,
        "SELECT name, segment FROM t WHERE area = 0 AND name >= ?1 AND name < ?1 || '~' LIMIT 20", -1,
        &select, nullptr);
    Type(state, names, [&](const std::string& typed) {
        sqlite3_bind_text(select, 1, typed.c_str(), -1, SQLITE_STATIC);
        while (sqlite3_step(select) == SQLITE_ROW) benchmark::DoNotOptimize(sqlite3_column_text(select, 0));
        sqlite3_reset(select);
    });
    sqlite3_finalize(select);
}

// Nobody has said in which of a country's towns, and it is in none.
void StreetAnywhere(State& state) {
    static Stored stored(Country(20000, 4000000));
    TGeoCode query;
    // MakeNames uses neither W nor H, so no street can match this one. The city stays empty.
    query.country = "LAND", query.street = "NOWHERE";
    for (auto _ : state) {
        VectorP<TGeoCode> results;
        DString next;
        stored.index.Geocode_a_Coords(query, results, SEARCH_AroundQuery | SEARCH_FarStreets, kLimit, next,
                                      PlaceOf(0));
    }
}

// Made before main, whichever benchmarks are chosen. Two of them share it, and so look for the
// same 20000 streets.
const Country city(1, 20000 * kPiecesOfStreet);

void StreetKeystroke(State& state) {
    static Stored stored(city);
    TypeInto(state, city.streets, stored.index, &TGeoCode::street, city.towns[0].c_str());
}

void MemmemKeystroke(State& state) {
    std::string all;
    // The zero byte after each name keeps a match from running over into the next.
    for (const std::string& name : city.streets) (all += name) += '\0';
    Type(state, city.streets, [&](const std::string& typed) {
        // Finds the text anywhere in a name and without a limit of 20. Type passes at least one
        // letter, so an empty text, which would match everywhere, does not occur.
        const char* end = all.data() + all.size();
        for (const char* at = all.data();
             (at = static_cast<const char*>(memmem(at, end - at, typed.data(), typed.size()))); at++)
            benchmark::DoNotOptimize(at);
    });
}

// Driving through a hundred towns.
void AddressOfAFix(State& state) {
    const Country country(int(state.range()), int(state.range()) * 20);
    Stored stored(country);
    int piece = 0;
    TGeoCode address;
    stored.index.Coord_a_Geocode(PlaceOf(0), address);
    for (auto _ : state) {
        // Each town has 20 pieces, so the first 2000 pieces are those of the first hundred towns,
        // whatever the size of the country.
        piece = (piece + 1) % 2000;
        if (!stored.index.IdTramo_a_Geocode(PlaceOf(country.TownOf(piece)), piece, 0.5, address))
            state.SkipWithError("not found");
    }
}

void Build(State& state) {
    const Country country(int(state.range(0) / 20), int(state.range(0)), state.range(1));
    for (auto _ : state) {
        Builder builder(nullptr, 0, 0);
        country.Build(builder);
    }
}

void SqliteBuild(State& state) {
    // The rows go in by the same order as in Build, shuffled or not. Each round makes a new
    // database, and its creation and removal count too.
    const Country country(int(state.range(0) / 20), int(state.range(0)), state.range(1));
    for (auto _ : state)
        Database().Fill(int(country.order.size()), [&](int i) {
            return std::pair(country.TownOf(country.order[i]),
                             country.streets[country.order[i] / kPiecesOfStreet].c_str());
        });
}

constexpr int kKeystrokes = 20000;
// At 8 to 12 letters a name, 20000 keystrokes are about 2000 names.
BENCHMARK(TownKeystroke)->Iterations(kKeystrokes);
BENCHMARK(PlaceKeystroke)->Iterations(kKeystrokes);
BENCHMARK(SqliteKeystroke)->Arg(100000)->Arg(1000000)->Iterations(kKeystrokes);
BENCHMARK(StreetAnywhere)->Unit(benchmark::kMillisecond);
BENCHMARK(StreetKeystroke);
BENCHMARK(MemmemKeystroke);
BENCHMARK(AddressOfAFix)->Arg(500)->Arg(50000)->Iterations(100000);
// Four runs, each size in order and shuffled. The CPU time is that of all threads of the process.
BENCHMARK(Build)
    ->ArgsProduct({{100000, 1000000}, {0, 1}})
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK(SqliteBuild)->Args({1000000, 0})->Args({1000000, 1})->Unit(benchmark::kMillisecond);

}  // namespace
