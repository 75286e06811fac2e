/*
 * Times a list of track points or waypoints as it is opened, scrolled, sorted, searched and
 * exported, and a search through a thousand waypoint files. A benchmark builds a ListScene, gives
 * an element to its document and then shows it in the list. Sorting, finding and exporting are
 * followed by Finish, which calls the list until it reports no more work, so that steps left for
 * later are counted too. SortReadyKeys and ReadersAlone do only the bare sorting and reading, to
 * set the others against.
 */
#include <wx/app.h>

#include <filesystem>
#include <random>

#include "../view/ViewScene.h"
#include "commands/Keys.h"
#include "dialogs/search/FileSearch.h"
#include "elements/fields/Fields.h"
#include "frames/lists/TFrameListasDatos.h"
#include "tracks/TVolGPS.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "waypoints/TBalizas.h"

// Lists of very many rows, and the search in many files, each beside the least work that it needs.

namespace {

using benchmark::State;

struct ListScene : ViewScene {
    // The generator has its default seed, so each run gets the same altitudes. They lie between 0
    // and 2999.99 in no order, which gives a sort by altitude real work: 123456 becomes 1234.56.
    TVolGPS& Track(int points) {
        auto* track = new TVolGPS;
        std::minstd_rand random;
        for (int i = 0; i < points; i++) {
            TPuntVol& point = track->puntos.Anyade();
            point.Coord = TPuntoCoord(TPuntoGrados(2, 41 + i * 1e-5));
            point.SetAltura(float(random() % 300'000) / 100);
            point.Temps = 1.6e9 + i;
        }
        track->RecalculateTodo();
        document->Anyade_Objeto(track, error);
        return *track;
    }
    // Needs no scene, and returns a new object for the caller to place: ListWaypoints gives it to
    // the document, SearchFiles holds it in a unique_ptr. Names run from "Fuente 0" to count - 1.
    static TBalizas* Waypoints(int count) {
        auto* file = new TBalizas(nullptr);
        for (int i = 0; i < count; i++) {
            TBaliza& waypoint = file->Anyade();
            waypoint.SetSubString(TBaliza::Name, DString("Fuente ") << i);
            waypoint.Coord = TPuntoCoord(TPuntoGrados(2, 41 + i * 1e-6));
        }
        return file;
    }
    void List(TElementoGPS& element, const TCampos* columns = nullptr) {
        list.Resize(kWidth, kHeight);
        list.Init(element, KindOfList(element), *view, columns);
    }
    void ListWaypoints(int count) {
        TBalizas* file = Waypoints(count);
        document->Anyade_Objeto(file, error);
        List(*file);
    }
    void Finish() {
        while (list.Work(1000)) {
        }
    }

    DString error;
    // A member of the derived struct, so it is destroyed before the base, whose view it was given
    // in List.
    TFrameListasDatos list;
};

// Made on construction and deleted with all its contents on destruction. The benchmarks declare it
// before the scene, so it goes after everything that may use its files.
struct Folder {
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "list-bench";
    Folder() { create_directories(path); }
    ~Folder() { remove_all(path); }
};

void OpenJumpAndSelectAll(State& state) {
    ListScene scene;
    TVolGPS& track = scene.Track(int(state.range()));
    for (auto _ : state) {
        scene.view->SetObjetoSeleccionado(&track, -1, true);
        scene.List(track);
        // End is cast to int because both items of the list must have one type for the loop to
        // deduce it.
        for (const int key : {int(keycode::End), keycode::Ctrl | 'A'}) {
            scene.list.KeyArrow(key);
            // Called after each key, so passing on the selection is measured for the jump as well
            // as for selecting all.
            scene.list.ActuSels_PropertyTable_to_Ppal();
        }
    }
}

// Twelve columns, far down the list, by so many rows a picture. It needs a display.
void Scroll(State& state) {
    // Static, as the toolkit must be started once only, while this function runs for each
    // argument. The application object is set first, so that wxEntryStart finds it.
    static const bool kHasToolkit = [] {
        int none = 0;
        wxApp::SetInstance(new wxApp);
        return wxEntryStart(none, static_cast<char**>(nullptr));
    }();
    if (!kHasToolkit) return state.SkipWithError("no display");
    ReadDesktopTheme(false);
    ListScene scene;
    TCampos columns;
    for (const TEnumCampo field :
         {CAMPO_PointNumber, CAMPO_DistanceFromStart, CAMPO_PointCoordinates, CAMPO_Altitude, CAMPO_LocalDate,
          CAMPO_LocalTime, CAMPO_GroundSpeed, CAMPO_VerticalSpeed, CAMPO_Heading, CAMPO_Slope,
          CAMPO_DistanceFromPreviousPoint, CAMPO_HeartRate})
        columns.Anyade(field);
    scene.List(scene.Track(200'000), &columns);
    IDC dc;
    for (int row = 100'000; auto _ : state) {
        // The row moves on before each picture. With 50 rows a step and 50 iterations it ends at
        // 102,500, well inside the 200,000 points.
        scene.list.ScrollTo(row += int(state.range()), 0);
        dc.BeginPaint(scene.picture);
        dc.desktop_text = ToolkitText();
        scene.list.Paint(dc);
        dc.EndPaint();
    }
}

constexpr int kSortedRows = 1'000'000;

void Sort(State& state) {
    ListScene scene;
    TCampos columns;
    columns.Anyade(CAMPO_Altitude);
    scene.List(scene.Track(kSortedRows), &columns);
    for (auto _ : state) scene.list.Click_Reordena_Items(0), scene.Finish();
}

// The default seed and one draw a row give the same sequence as the altitudes in ListScene::Track,
// in hundredths. So this sorts the keys of Sort, with nothing around them.
void SortReadyKeys(State& state) {
    std::minstd_rand random;
    std::vector<std::pair<double, int>> keys;
    for (int i = 0; i < kSortedRows; i++) keys.emplace_back(random() % 300'000, i);
    for (auto _ : state) {
        // A fresh copy each time, since a sorted vector would be quicker to sort again. The
        // copying is part of the time.
        auto copy = keys;
        std::sort(copy.begin(), copy.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        benchmark::DoNotOptimize(copy);
    }
}

void FindTheLastWaypoint(State& state) {
    ListScene scene;
    scene.ListWaypoints(int(state.range()));
    // Only the last row can match: of 100,000 names, "Fuente 99999" is the one that holds this
    // text. The search is typed in lower case, unlike the names.
    for (auto _ : state)
        scene.list.BuscarTexto(DString("fuente ") << int(state.range() - 1), true, 0), scene.Finish();
}

void Export(State& state) {
    const Folder folder;
    ListScene scene;
    scene.ListWaypoints(int(state.range()));
    for (auto _ : state) {
        scene.list.Exporta_a_Web((folder.path / "list.html").c_str(), false, [](bool, const DString&) {});
        scene.Finish();
    }
}

// Reading the files without searching, searching with a new FileSearch each time, and searching
// with one that has already gone through the same files.
enum Search { ReadersAlone, FirstSearch, FurtherSearch };

void SearchFiles(State& state, Search kind) {
    const Folder folder;
    ListScene scene;
    std::vector<TIndexElemRect> files(1000);
    const std::unique_ptr<TBalizas> waypoints(ListScene::Waypoints(50));
    waypoints->GravateComo((folder.path / "all.wpt").c_str(), scene.error, nullptr, nullptr);
    // The file is saved once and then copied a thousand times, so all have the same 50 waypoints,
    // 50,000 together.
    for (int i = 0; TIndexElemRect & entry : files) {
        entry.file = (folder.path / (std::to_string(i++) + ".wpt")).c_str();
        copy_file(folder.path / "all.wpt", entry.file.c_str());
    }
    FileSearch used;
    std::vector<FoundItem> found;
    // Done before the timed loop, so that the further search is not the first of its object. No
    // waypoint has this text in its name, so no early match there can shorten the work.
    used.FindWaypoints(files, "RÍO", found, nullptr);
    for (auto _ : state) {
        if (kind == FirstSearch) FileSearch().FindWaypoints(files, "RÍO", found, nullptr);
        if (kind == FurtherSearch) used.FindWaypoints(files, "RÍO", found, nullptr);
        if (kind == ReadersAlone)
            for (const TIndexElemRect& entry : files) TBalizas().Lee(entry.file, scene.error, nullptr);
    }
}

}  // namespace

BENCHMARK(OpenJumpAndSelectAll)->Arg(100)->Arg(3'000'000)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(Scroll)->Arg(3)->Arg(50)->Iterations(50)->Unit(benchmark::kMillisecond);
BENCHMARK(Sort)->Iterations(4)->Unit(benchmark::kMillisecond);
BENCHMARK(SortReadyKeys)->Unit(benchmark::kMillisecond);
BENCHMARK(FindTheLastWaypoint)->Arg(100'000)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(Export)->Arg(10'000)->Arg(100'000)->Iterations(2)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SearchFiles, readers_alone, ReadersAlone)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SearchFiles, first, FirstSearch)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(SearchFiles, further, FurtherSearch)->Iterations(3)->Unit(benchmark::kMillisecond);
