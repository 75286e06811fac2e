/*
 * Builds random tracks and times painting, picking and editing on them. Scenes keeps one World
 * alive at a time, with its tracks, view, picture and painting layer, and lets successive runs of
 * a scene share it, so a run must set the zoom and the colouring it wants before it starts. Edits
 * work differently: they spoil the track, so OnAMillion makes a new one for each turn with the
 * clock stopped. Prepare has to run before the first track in either case.
 */
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <fstream>
#include <random>

#include "canvas/IDC_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "elements/colours/TColorVariableParams.h"
#include "elements/fields/Fields.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TListaProyecciones.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "tracks/painting/TrackLayer.h"

// Ten million points in three scenes, at 1920 x 1080 in software. A picture has 16 ms, a zoom step 100 ms and
// a pick 1 ms. Edits are measured on a million points, beside the plain work that they are held against.

namespace {

constexpr int kWidth = 1920, kHeight = 1080, kMillion = 1000000;
// The values index the labels in Scenes, so a change of order here needs the same there. The same
// holds for Work.
enum Scene { kJourney, kCountry, kTown };

void Prepare() {
    static const bool kOnce = [] {
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
        DString error;
        return TIdiomaDef::Init2(0, error) && Datums->Lee(error) && ListaProyecciones->Init(error);
    }();
    (void)kOnce;
}

// Steps of some 5 m, from a random start, within `reach` metres of the centre.
void Wander(TVolGPS& track, int count, double reach, unsigned seed) {
    // The generator takes a seed of 0 as 1, so without the + 1 the first two tracks of a world
    // would be the same.
    std::minstd_rand random(seed + 1);
    std::uniform_real_distribution noise(-1.0, 1.0);
    // The first number is thrown away: with this simple generator it differs little between
    // neighbouring seeds.
    noise(random);
    vector2D place(noise(random) * reach, noise(random) * reach);
    double heading = noise(random) * M_PI, speed = 5;
    for (int i = 0; i < count; i++) {
        // Nearly straight, with a turn of at most 0.02 radians a step, but every fortieth step may
        // bend by up to a whole radian.
        heading += noise(random) * (i % 40 ? 0.02 : 1);
        // A point may pass the limit by a step; from there the track is headed back to the centre.
        if (std::max(std::abs(place.x), std::abs(place.y)) > reach) heading = (-place).Angulo();
        speed = std::clamp(speed + noise(random) * 0.2, 2.0, 8.0);
        place = place + vector2D(std::cos(heading), std::sin(heading)) * speed;
        TPuntVol& point = track.puntos.Anyade();
        // Metres to degrees around 41 north, where a degree is about 84 km in longitude and 111 km
        // in latitude.
        point.Coord = TPuntoGrados(3 + place.x / 84000, 41 + place.y / 111000);
        point.Temps = 1.6e9 + i;
        point.SetAlturaGPS(float(500 + 100 * std::sin(i / 900.0)));
    }
    track.Recalculate();
}

// Linux gives the sizes in pages, the whole first and the resident part second.
double ResidentBytes() {
    double pages, resident;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * getpagesize();
}

struct World {
    explicit World(Scene of) : scene(of), reach(scene == kTown ? 5000 : 300000) {
        Prepare();
        const double before = ResidentBytes();
        // Ten million points in either case: one track with all of them, or 2000 tracks of 5000.
        const int count = scene == kJourney ? 1 : 2000;
        for (int i = 0; i < count; i++) {
            Wander(*tracks.emplace_back(std::make_unique<TVolGPS>()), 10 * kMillion / count, reach, i);
            // Tracks keep a pointer to the world's scale, which may therefore be filled in later,
            // but must not move. It is declared before the tracks, so it is also destroyed after
            // them.
            tracks.back()->color_scale = &scale;
        }
        // Taken before the view and the picture are set up, so it counts little besides the
        // tracks.
        bytes_per_point = (ResidentBytes() - before) / (10 * kMillion);
        scale.SetDegradadoNormal();
        // Wander keeps speeds between 2 and 8 m/s, which is 7.2 to 28.8 km/h, so the scale spans
        // them all.
        scale.SetExtremos(7, 29);
        view.width = kWidth, view.height = kHeight;
        TProyeccion utm;
        utm.Set_Proyeccion("UTM 31N");
        view.Set_Proyeccion(utm);
        picture.Crea(kWidth, kHeight);
    }

    // The old world goes before the new one is made, so two never share the memory. A reference
    // from an earlier call is dead once another scene is asked for.
    static World& Of(int64_t scene) {  // one at a time
        static std::unique_ptr<World> last;
        if (last && last->scene != scene) last.reset();
        if (!last) last = std::make_unique<World>(Scene(scene));
        return *last;
    }
    // At 1 the height of the picture covers the reach to both sides of the centre: 540 pixels for
    // 300 km is 0.0018 pixels a metre. When nearer, it centres on a point of the first track,
    // since the middle of the area might show nothing; index 2500 exists even in tracks of 5000.
    void Zoom(double times) {
        const TPuntoCoord centre =
            times < 2 ? TPuntoCoord(TPuntoGrados(3, 41)) : tracks[0]->puntos[2500].Coord;
        view.Posiciona_Centro_y_Escala(centre, float(times * kHeight / 2 / reach));
    }
    void Paint() {
        std::vector<TrackLayer::Item> items;
        for (auto& track : tracks) items.push_back({track.get(), {.antialias = true}});
        view.BeginPaint(picture);
        layer.Paint(view, items);
        view.EndPaint();
    }

    Scene scene;
    double reach, bytes_per_point;
    TColorVariableParams scale;
    std::vector<std::unique_ptr<TVolGPS>> tracks;
    IDC_VarnoGPS view;
    TDibIGrasterizable picture;
    TrackLayer layer;
};

enum Work { kPan, kPanColoured, kPanNear, kZoomStep, kPick };

void Scenes(benchmark::State& state) {
    World& world = World::Of(state.range(1));
    const auto work = Work(state.range(0));
    state.SetLabel(std::string(std::array{"journey", "country", "town"}[world.scene]) + ", " +
                   std::array{"pan", "pan coloured", "pan 30 times nearer", "zoom step", "pick"}[work]);
    // Set at each run because Config is global and would otherwise keep the colouring of the run
    // before.
    Config->Campos.Colorear = work == kPanColoured ? CAMPO_GroundSpeed : CAMPO_None;
    world.Zoom(work == kPanNear ? 30 : 1);
    // Pictures painted before the clock starts, so that a pan or zoom step is measured from a
    // settled state.
    if (work != kPick) world.Paint(), world.Paint();
    int step = 0;
    for (auto _ : state) {
        step++;
        if (work == kPick) {
            float distance = -1;
            int point;
            // One distance and one point go through all the tracks, so a turn is a single pick
            // among the whole scene. The spots vary between 600 and 1299 across and over the full
            // height.
            for (auto& track : world.tracks)
                track->PickPoint(world.view, {600 + step * 37 % 700, step * 53 % kHeight}, distance, point);
            continue;
        }
        if (work == kZoomStep)
            world.Zoom(step % 2 ? 1.4 : 1);
        else
            world.view.Realizando_Panning3({step / 20 % 2 ? 8.0 : -8.0, step / 20 % 2 ? 5.0 : -5.0, 0}, true,
                                           nullptr);
        world.Paint();
    }
    state.counters["bytes a point"] = world.bytes_per_point;
}
BENCHMARK(Scenes)
    ->ArgsProduct({{kPan, kPanColoured, kPanNear, kZoomStep, kPick}, {kJourney, kCountry, kTown}})
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime()
    ->Iterations(10);

// Times work(track) on a fresh copy of a million points.
template <class Work>
void OnAMillion(benchmark::State& state, Work work) {
    Prepare();
    for (auto _ : state) {
        state.PauseTiming();
        auto track = std::make_unique<TVolGPS>();
        Wander(*track, kMillion, 300000, 1);
        state.ResumeTiming();
        work(*track);
        state.PauseTiming();
        track.reset();
        state.ResumeTiming();
    }
}

void LoopOfDistance(TVolGPS& track) {
    double sum = 0;
    for (int i = 1; i < kMillion; i++) sum += Distancia(track.puntos[i - 1].Coord, track.puntos[i].Coord);
    // Keeps the compiler from dropping a loop whose sum nobody reads.
    benchmark::DoNotOptimize(sum);
}

void RecalculateBothPasses(TVolGPS& track) {
    // Wander has already recalculated the track, so the flag is raised again to have the work done
    // once more.
    track.recalcular = true;
    track.Recalculate(true, true);
}

void ReduceTo500(TVolGPS& track) {
    TVolPolilinea line(track);
    TReductorPuntosTrack(line).Reduce(500);
}

// Copies the points as raw bytes, which relies on their lying in one block. It gives the cost of
// moving that much memory, to hold the edits against.
void CopyOfTheBlock(TVolGPS& track) {
    std::vector<char> copy(reinterpret_cast<char*>(track.puntos.begin()),
                           reinterpret_cast<char*>(track.puntos.end()));
    benchmark::DoNotOptimize(copy);
}

void RemoveARange(TVolGPS& track) {
    // The test goes by index. 1000 points leave from near the start, so almost all the others come
    // after the gap.
    track.RemovePoints([](int i) { return i >= 1000 && i < 2000; });
}

void DeleteEveryOtherPoint(TVolGPS& track) {  // includes one recomputation
    // Marks the even indices, half of the points; the marking is timed with the deletion.
    for (int i = 0; i < track.NumeroPuntos(); i += 2) track.puntos[i].Estado.selected = true;
    track.DeleteSelectedPoints();
}

void EraseEveryOtherRecord(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        // Records as large as a track point but with nothing in them. They start as zeros, so only
        // those marked in the next line are erased.
        std::vector<std::array<char, sizeof(TPuntVol)>> records(kMillion);
        for (int i = 0; i < kMillion; i += 2) records[i][0] = true;
        state.ResumeTiming();
        benchmark::DoNotOptimize(std::erase_if(records, [](const auto& record) { return record[0]; }));
    }
}

BENCHMARK(EraseEveryOtherRecord)->Unit(benchmark::kMillisecond)->Iterations(2);
BENCHMARK_CAPTURE(OnAMillion, DeleteEveryOtherPoint, DeleteEveryOtherPoint)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(OnAMillion, LoopOfDistance, LoopOfDistance)->Unit(benchmark::kMillisecond)->Iterations(2);
BENCHMARK_CAPTURE(OnAMillion, Recalculate, RecalculateBothPasses)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(2);
BENCHMARK_CAPTURE(OnAMillion, ReduceTo500, ReduceTo500)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(OnAMillion, CopyOfTheBlock, CopyOfTheBlock)->Unit(benchmark::kMillisecond)->Iterations(2);
BENCHMARK_CAPTURE(OnAMillion, RemoveARange, RemoveARange)->Unit(benchmark::kMillisecond)->Iterations(2);

// Appends to a long and a short track, to show whether the cost of a point depends on those before
// it. The track grows by 2000 points during the run, which triples the short one and hardly
// changes the long one.
void LiveAppend(benchmark::State& state) {
    Prepare();
    TVolGPS track;
    track.en_vivo = true;
    Wander(track, int(state.range()), 300000, 1);
    TPuntVol point = track.puntos.Last();
    for (auto _ : state) {
        // Each point is a second later than the last and further north, so times keep rising.
        point.Temps += 1, point.Coord.lat += 300;
        track.Anyade_Punto_Temps_cp(point, 60);
    }
}
BENCHMARK(LiveAppend)->Arg(1000)->Arg(kMillion)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace
