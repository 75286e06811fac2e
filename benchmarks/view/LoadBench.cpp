// The map view over the world with 100 tracks of 10,000 points and 10,000 waypoints, at 1920 x 1080; the
// argument of the first makes it so many times as much.
#include <random>

#include "ViewScene.h"
#include "tracks/TVolGPS.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizas.h"

namespace {

struct Loaded : ViewScene {
    explicit Loaded(int tracks = 100, int points = 10000, int waypointCount = 10000) {
        OpenFactoryWorkspace(*view);
        std::mt19937 random(1);
        std::uniform_real_distribution<double> share(0, 1);
        DString error;
        for (int i = 0; i < tracks; i++) {
            auto* track = new TVolGPS;
            // A heading of 0 is north, as its sine moves the longitude and its cosine the
            // latitude.
            double lon = 1 + 2 * share(random), lat = 41 + share(random), heading = 0;
            for (int k = 0; k < points; k++) {
                heading += (share(random) - 0.5) / 3;
                TPuntVol& point = track->puntos.Anyade();
                point.Coord =
                    TPuntoCoord(TPuntoGrados(lon += 5e-5 * sin(heading), lat += 5e-5 * cos(heading)));
                point.Temps = 1.6e9 + k;
            }
            // Comes after the last point and before the document gets the track, so the document
            // never sees it half made.
            track->RecalculateTodo();
            document->Anyade_Objeto(track, error);
        }
        for (int i = 0; i < waypointCount; i++) {
            TBaliza& waypoint = waypoints->Anyade();
            waypoint.SetSubString(TBaliza::Name, DString("W") << i);
            waypoint.Coord = TPuntoCoord(TPuntoGrados(1 + 2 * share(random), 41 + share(random)));
        }
        document->Anyade_Objeto(waypoints, error);
        view->Modificado_Objetos(true, nullptr);
        view->VerTodo(false, false);
        // Work that only the first pictures need is done here and stays out of the measured loops.
        for (int i = 0; i < 3; i++) Paint();
    }
    // Created before the constructor body runs, which fills it and hands it to the document. The
    // pointer is kept so that a benchmark can name this object as the changed one.
    TBalizas* waypoints = new TBalizas(nullptr);
};

void LoadedPan(benchmark::State& state) {
    const int times = int(state.range(0));
    // The temporary scene lives until Drag returns. With an argument of 10 it holds 1000 tracks,
    // thus 10 million points, and 100,000 waypoints.
    Loaded(100 * times, 10000, 10000 * times).Drag(state);
}

void LoadedZoom(benchmark::State& state) {
    Loaded scene;
    for (int step = 0; auto _ : state) {
        // Ten turns of the wheel one way, then ten back, so the scale swings within bounds however
        // many iterations run.
        scene.view->ZoomWheel(step++ % 20 < 10 ? -120 : 120, {900, 500}, -1);
        scene.Paint();
    }
}

void LoadedPointAndPaint(benchmark::State& state) {
    Loaded scene;
    for (int step = 0; auto _ : state) {
        step++;
        // 37 and 53 share no factor with 1920 and 1080, so the pointer leaps all over the window
        // and a position returns only after 17,280 steps. Step 52, for example, lands on 4, 596.
        scene.view->Tool<ViewMouse>().MouseMove({step * 37 % kWidth, step * 53 % kHeight}, 0, false);
        scene.Paint();
    }
}

void LoadedPick(benchmark::State& state) {
    Loaded scene;
    long long part = 0;
    for (int step = 0; auto _ : state)
        step++, scene.view->Busca_Objeto_en({step * 37 % kWidth, step * 53 % kHeight}, part);
}

void NoticeWith1000Files(benchmark::State& state) {
    // Many small files: a million points in all, but 1000 tracks to go through.
    Loaded scene(1000, 1000);
    for (auto _ : state) scene.view->Modificado_Objetos(false, scene.waypoints);
}

void DeleteAndUndo10000Waypoints(benchmark::State& state) {
    Loaded scene(0);
    for (auto _ : state) {
        // The rectangle covers the whole window. As each pass ends with an undo, the next one has
        // waypoints to delete again.
        scene.view->Selecciona_Rect({0, 0, kWidth, kHeight});
        scene.view->Elimina_Objeto(scene.document->selection);
        scene.view->Tool<Removals>().Undo();
    }
}

}  // namespace

// The painting may use several threads: the processor time of the whole process is reported, while
// real time decides how many iterations run.
BENCHMARK(LoadedPan)->Arg(1)->Arg(10)->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(LoadedZoom)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadedPointAndPaint)->Unit(benchmark::kMillisecond);
BENCHMARK(LoadedPick)->Unit(benchmark::kMillisecond);
BENCHMARK(NoticeWith1000Files)->Unit(benchmark::kMillisecond);
BENCHMARK(DeleteAndUndo10000Waypoints)->Unit(benchmark::kMillisecond);
