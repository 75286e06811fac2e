// A track of a million points in each format, beside GDAL and beside the bare parsing of its numbers; and a
// table of a million records beside shapelib.
#include <benchmark/benchmark.h>
#include <shapefil.h>
#include <sys/resource.h>

#include <charconv>
#include <cmath>

#include "formats/dbf/TParserDBF.h"
#include "support/TestFolder.h"
#include "tracks/TVolGPS.h"

namespace {

constexpr int kCount = 1000000;

// One folder for the whole run, made at the first call. A file written for one benchmark is
// therefore found again by the later ones.
const TestFolder& Folder() {
    static const TestFolder folder;
    return folder;
}

// The index is read before Anyade makes the track longer, so the first point has i = 0. Times go
// up by one second a point, and altitudes repeat as a saw: 799 at i = 299, 500 again at i = 300.
void AddPoint(TVolGPS& track) {
    const int i = track.NumeroPuntos();
    TPuntVol& point = track.puntos.Anyade();
    point.Coord.SetDegrees(2 + std::sin(i * 1e-4), 41 + std::cos(i * 3e-5));
    point.SetAlturaGPS(float(500 + i % 300));
    point.Temps = 1.7e9 + i;
}

// Adds only what is lacking up to count, and recalculates once at the end instead of after each
// point.
void Fill(TVolGPS& track, int count) {
    while (track.NumeroPuntos() < count) AddPoint(track);
    track.RecalculateTodo();
}

TVolGPS& Track() {
    // Released from its owner and never deleted, so no destructor runs on it at exit, whatever
    // order other statics are destroyed in.
    static TVolGPS& track = *std::make_unique<TVolGPS>().release();
    if (track.NumeroPuntos() == 0) Fill(track, kCount);
    return track;
}

// Writes the file at the first request for an extension and afterwards only returns its name.
// Callers ask before their timed loop, so neither building the track nor this first save is
// measured.
TStringNomFitx File(const char* extension) {
    const std::string name = std::string("track.") + extension;
    DString error;
    if (!Folder().Has(name)) Track().GravateComo(Folder() / name, error);
    return Folder() / name;
}

void Open(benchmark::State& state, const char* extension, const char* options) {
    const TStringNomFitx file = File(extension);
    for (auto _ : state) {
        DString error;
        if (!TVolGPS().LeeEx(file, error, nullptr, false, options)) state.SkipWithError(error);
    }
}

// File has already written the same name, so every measured save replaces an existing file.
void Save(benchmark::State& state, const char* extension) {
    const TStringNomFitx file = File(extension);
    for (auto _ : state) {
        DString error;
        if (!Track().GravateComo(file, error)) state.SkipWithError(error);
    }
}

// The floor for Open on the same file: it reads the lines and converts their digits, but keeps
// nothing.
void ParseNumbers(benchmark::State& state, const char* extension) {
    const std::string name = File(extension).nom_fitx_ext().c_str();
    for (auto _ : state) {
        std::ifstream file(Folder().Ruta() + "/" + name);
        for (std::string line; std::getline(file, line);) {
            for (const char *at = line.data(), *end = at + line.size(); at < end; at++) {
                double number = 0;
                // The unsigned difference is below 10 for digits only, as lower characters wrap to
                // huge values. In "-12.5,7" the minus is passed over, 12.5 is read, the loop's
                // at++ steps over the comma that ended it, and 7 follows.
                if (unsigned(*at - '0') < 10)
                    at = std::from_chars(at, end, number, std::chars_format::fixed).ptr;
                benchmark::DoNotOptimize(number);
            }
        }
    }
}

// User and system time of the child processes that have ended and been waited for. It only grows,
// so a caller takes the difference of two readings.
double SecondsOfChildren() {
    rusage usage{};
    getrusage(RUSAGE_CHILDREN, &usage);
    return double(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
           double(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
}

// The work happens in another process, which this one's own clock of processor time does not see.
// Hence the manual time, and the registrations need UseManualTime. The shell that runs the command
// is counted too.
void Gdal(benchmark::State& state, const char* command) {
    File("gpx");
    for (auto _ : state) {
        const double before = SecondsOfChildren();
        if (std::system(("cd " + Folder().Ruta() + " && " + command + " >/dev/null").c_str()))
            state.SkipWithError(command);
        state.SetIterationTime(SecondsOfChildren() - before);
    }
}

// Uses a track of its own, since it grows with each iteration and the shared one must keep its
// million points. The two sizes registered show whether adding one point costs more in a long
// track.
void LiveAppend(benchmark::State& state) {
    TVolGPS track;
    DString error;
    Fill(track, int(state.range()));
    track.en_vivo = true;
    track.GravateComo(Folder() / "live.trk", error);
    for (auto _ : state) {
        TPuntVol point = track.puntos.Last();
        // One second after the last point, so that times keep rising.
        point.Temps += 1;
        track.Anyade_Punto_cp(point);
        track.GravateAppendReduciendo(error, kCount * 2);
    }
}

TStringNomFitx Table() {
    const TStringNomFitx name = Folder() / "table.dbf";
    if (Folder().Has("table.dbf")) return name;
    TParserDBF table;
    DString error;
    for (const char* column : {"ID", "A", "B"}) table.columns.Anyade({column, TCampoDBF::kText, 20});
    table.Crea(name, error);
    table.Incre_Registros(kCount);
    // Three cells a record: i = 7 is record 2, column 1. The long long factor keeps the product,
    // up to some 24 thousand million, from overflowing an int. At i = 1000 the text is 919000, so
    // the values are not in order.
    for (int i = 0; i < 3 * kCount; i++) table.SetValorCampo(i / 3, i % 3, DString() << i * 7919LL % kCount);
    return name;
}

void TableRead(benchmark::State& state) {
    const TStringNomFitx name = Table();
    for (auto _ : state) {
        TParserDBF table;
        DString text;
        table.Abre(name, text, false);
        // With 1 the table is first taken into memory, and that cost is part of the result. With 0
        // the cells are read from the table as opened.
        if (state.range()) table.Cache_To_Ram(nullptr, -1);
        for (int i = 0; i < 3 * kCount; i++) table.GetValorCampo(i / 3, i % 3, text);
    }
}

void TableReadByShapelib(benchmark::State& state) {
    const TStringNomFitx name = Table();
    for (auto _ : state) {
        // Opened and closed within the timed loop, as TableRead does with its own table.
        const DBFHandle table = DBFOpen(name, "rb");
        for (int i = 0; i < 3 * kCount; i++)
            benchmark::DoNotOptimize(DBFReadStringAttribute(table, i / 3, i % 3));
        DBFClose(table);
    }
}

void TableSort(benchmark::State& state) {
    TParserDBF table;
    DString error;
    table.Abre(Table(), error, false);
    table.Cache_To_Ram(nullptr, -1);
    // Each sort takes the next of the three columns, so it never repeats the column that has just
    // been sorted.
    for (int column = 0; auto _ : state) table.Sort(column++ % 3, nullptr, false);
}

}  // namespace

BENCHMARK_CAPTURE(Open, gpx, "gpx", nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Gdal, open_gpx, "ogrinfo -so track.gpx track_points")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, tcx, "tcx", nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, kml, "kml", nullptr)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, trk, "trk", "/noRecalc")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ParseNumbers, trk, "trk")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, igc, "igc", "/noRecalc")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ParseNumbers, igc, "igc")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Open, plt, "plt", "/noRecalc")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ParseNumbers, plt, "plt")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, gpx, "gpx")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Gdal, copy_gpx, "ogr2ogr -f GPX /vsistdout/ track.gpx track_points")
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, trk, "trk")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(Save, igc, "igc")->Unit(benchmark::kMillisecond);
// The number of iterations is fixed because each one makes the track longer. Left to the library,
// it would change the size that is measured.
BENCHMARK(LiveAppend)->Arg(100)->Arg(kCount)->Iterations(100)->Unit(benchmark::kMicrosecond);
BENCHMARK(TableRead)->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);
BENCHMARK(TableReadByShapelib)->Unit(benchmark::kMillisecond);
BENCHMARK(TableSort)->Unit(benchmark::kMillisecond);
