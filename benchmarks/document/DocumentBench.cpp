// The document with much in it, each row beside the plain way to do the same: data folders, finding elements,
// ground heights, points of interest.
#include <benchmark/benchmark.h>

#include <deque>
#include <filesystem>
#include <fstream>

#include "document/TDatos_VarnoGPS_PC.h"
#include "document/collections/TVecBalizasPOIs.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/GroundHeights.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "waypoints/TBalizas.h"

namespace fs = std::filesystem;

namespace {

// Together the files hold 500,000 points of interest.
constexpr int kTrackFiles = 10000, kPoiFiles = 200, kPoisOfFile = 2500;

// The points go north from latitude 41 in steps of 1e-6 degrees, so even a million of them end
// just short of 42, which the Grid below relies on.
std::unique_ptr<TVolGPS> NewTrack(int points) {
    auto track = std::make_unique<TVolGPS>();
    for (int i = 0; i < points; i++) {
        TPuntVol& point = track->puntos.Anyade();
        point.Coord.SetDegrees(2, 41 + i * 1e-6);
        point.SetAltura(100);
        point.Temps = 1.6e9 + i;
    }
    track->RecalculateTodo();
    return track;
}

struct Home {
    // The folder is declared first because the other two are built from it, and members are
    // initialised in that order. HOME has to be set.
    const fs::path folder = fs::path(getenv("HOME")) / "document-bench", tracks = folder / "tracks",
                   pois = folder / "pois";

    Home() {
        for (const fs::path& made : {tracks, pois}) fs::create_directories(made);
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.c_str(), folder.c_str(), "", "");
        Config->Init();
        // Set after Init, so that Init can't replace it. Joining an empty name adds the separator
        // at the end.
        Config->Directorios.POIs = (pois / "").c_str();
        DString error;
        TIdiomaDef::Init2(0, error);
        Datums->Lee(error);
        NewTrack(100)->GravateComo((folder / "one.trk").c_str(), error, nullptr, nullptr);
        // Number 25 becomes 2005-08-25.trk. The first two parts repeat every 180 files, so the
        // number at the end keeps the names apart. One track is saved and then copied, which is
        // quicker than saving 10,000.
        for (int i = 0; i < kTrackFiles; i++)
            fs::copy(folder / "one.trk",
                     tracks / (std::to_string(2000 + i % 20) + "-0" + std::to_string(1 + i % 9) + "-" +
                               std::to_string(i) + ".trk"));
        TBalizas file;
        for (int i = 0; i < kPoisOfFile; i++) {
            TBaliza& point = file.Anyade();
            point.SetSubString(TBaliza::Name, DString("Place ") << i);
            // A square of 50 by 50 places, 0.1 degrees apart: place 123 is at longitude 2.3 and
            // latitude 40.2, as i / 50 is a whole division.
            point.Coord.SetDegrees(i % 50 * 0.1, 40 + i / 50 * 0.1);
        }
        file.GravateComo((folder / "one.wpt").c_str(), error);
        for (int i = 0; i < kPoiFiles; i++) fs::copy(folder / "one.wpt", pois / (std::to_string(i) + ".wpt"));
    }
    ~Home() { fs::remove_all(folder); }
};

// The first caller pays for making the files, and each benchmark calls it before its clock starts.
// The folder goes when the program ends.
const Home& TheHome() {
    static const Home home;
    return home;
}

void FolderFirstListing(benchmark::State& state) {
    for (const Home& home = TheHome(); auto _ : state) {
        // A new object in each pass, so nothing is left in it from an earlier scan.
        TManagerFilesMain folder(nullptr, OBJ_Track);
        folder.nombre = home.tracks.c_str();
        folder.Scan(nullptr);
    }
}

void FolderFirstListing_ReadingEachStart(benchmark::State& state) {
    char start[4096];
    for (const Home& home = TheHome(); auto _ : state)
        for (const auto& entry : fs::directory_iterator(home.tracks))
            std::ifstream(entry.path()).read(start, sizeof start);
}

void FolderListingAgain(benchmark::State& state) {
    const Home& home = TheHome();
    TManagerFilesMain folder(nullptr, OBJ_Track);
    folder.nombre = home.tracks.c_str();
    // The first scan is outside the clock; the loop repeats it on an object that has already seen
    // the folder.
    folder.Scan(nullptr);
    for (auto _ : state) {
        folder.ClearScan();
        folder.Scan(nullptr);
    }
}

void FolderListingAgain_Ls(benchmark::State& state) {
    // With -l, ls has to ask for the size and date of each file and not just its name.
    const std::string command = "ls -l " + TheHome().tracks.string() + " >/dev/null";
    for (auto _ : state) benchmark::DoNotOptimize(std::system(command.c_str()));
}

void VerifyAndFind(benchmark::State& state) {
    TheHome();
    TDatos_VarnoGPS_PC document(nullptr);
    TVolGPS* last = nullptr;
    DString error;
    // The document takes over each track, and last keeps a plain pointer to the one added last,
    // the furthest for a search from the front. With 1 and 10,000 tracks the two rows show whether
    // the time grows with their number.
    for (int i = 0; i < state.range(0); i++) document.Anyade_Objeto(last = NewTrack(100).release(), error);
    for (auto _ : state)
        benchmark::DoNotOptimize(document.Verifica_Objeto(&last->puntos[50]) && document.Busca_Vuelo(last));
}

struct Grid : GroundHeights {
    static constexpr int kSide = 1024;
    std::vector<float> heights = std::vector<float>(kSide * kSide, 500);

    bool HasModels() const override { return true; }
    bool Son_Todos_DEMS() const override { return true; }
    void AppendProfile(const TPuntoCoord&, const TPuntoCoord&, TPolilineaCoords&) override {}
    float HeightAt(const TPuntoCoord& p, float, TMonitorProc*) override {
        // 500 cells a degree from longitude 1.5 and latitude 40.5, with no check of the edges, so
        // points must lie inside. Those of NewTrack do: longitude 2 gives x = 250, and latitudes
        // 41 to 42 give y from 250 to 750, out of 1,024. The height is mixed along x on two rows
        // and then between them.
        const double x = (p.Lon() - 1.5) * 500, y = (p.Lat() - 40.5) * 500;
        const float* corner = &heights[size_t(y) * kSide + size_t(x)];
        return float(std::lerp(std::lerp(corner[0], corner[1], x - int(x)),
                               std::lerp(corner[kSide], corner[kSide + 1], x - int(x)), y - int(y)));
    }
};

// 1: by the document; 0: the grid sampled directly.
void GroundHeightsOfMillionPoints(benchmark::State& state) {
    TheHome();
    TDatos_VarnoGPS_PC document(nullptr);
    Grid grid;
    document.ground = &grid;
    // Made once; each pass works out the ground heights of the same points again.
    const auto track = NewTrack(1000000);
    DString message;
    for (auto _ : state) {
        if (state.range(0)) {
            document.Calcula_Altura_Suelo(track.get(), nullptr, message, false, false);
            continue;
        }
        for (TPuntVol& point : track->puntos) point.AlturaSuelo = grid.HeightAt(point.Coord, 0, nullptr);
    }
}

void Pois(benchmark::State& state) {
    // A temporary collection in each pass, so the folder is read from the start every time.
    for (TheHome(); auto _ : state) TVecBalizasPOIs(nullptr).Lee_Carpeta_POIs(nullptr);
}

void Pois_ReadersAlone(benchmark::State& state) {
    DString error;
    for (const Home& home = TheHome(); auto _ : state) {
        // A deque doesn't move its elements when it grows at the end, so the files already read
        // stay where they are. They are kept until the pass ends, and freeing them counts.
        std::deque<TBalizas> files;
        for (const auto& entry : fs::directory_iterator(home.pois))
            files.emplace_back().Lee(entry.path().c_str(), error);
    }
}

BENCHMARK(FolderFirstListing)->Unit(benchmark::kMillisecond);
BENCHMARK(FolderFirstListing_ReadingEachStart)->Unit(benchmark::kMillisecond);
BENCHMARK(FolderListingAgain)->Unit(benchmark::kMillisecond);
BENCHMARK(FolderListingAgain_Ls)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(VerifyAndFind)->Arg(1)->Arg(kTrackFiles);
BENCHMARK(GroundHeightsOfMillionPoints)->Arg(1)->Arg(0)->Unit(benchmark::kMillisecond);
BENCHMARK(Pois)->Unit(benchmark::kMillisecond);
BENCHMARK(Pois_ReadersAlone)->Unit(benchmark::kMillisecond);

}  // namespace
