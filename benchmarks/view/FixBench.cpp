// What a fix costs while it is recorded and a track is followed, at 1920 x 1080.
#include <filesystem>
#include <random>

#include "ViewScene.h"
#include "navigation/mobile/MobileParts.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr double kStep = 4e-5;  // degrees: some 4 m

// The longitude swings 0.3 degrees to either side of 2, while the latitude climbs by 2e-5 degrees
// an index. The followed track and the fixes both take their places from here, so fix n lies
// exactly on point n of the track.
TPuntoCoord Along(int i) {
    return TPuntoCoord(TPuntoGrados(2 + 0.3 * std::sin(i * kStep), 41 + i * kStep / 2));
}

struct Trip : ViewScene {
    explicit Trip(bool loaded) {
        // What a stopped run left behind goes first. Every trip uses the same folder, so two of
        // them must not live at once.
        std::filesystem::remove_all(folder);
        Config->Directorios.Recorded_Tracks4 = folder.c_str();
        Config->Vistas.Volumen_Mute = true;
        Config->Estado_Ploteo = RECORDING_Off;
        TVolGPS& followed = AddTrack(loaded ? 1'000'000 : 20'000, Along);
        if (loaded) Load();
        view->Modificado_Objetos(true, nullptr);
        Fix();
        // At 0.25 pixels per metre the 1920 pixels of the width span 7680 m.
        view->idc.Posiciona_Centro_y_Escala(Along(0), 0.25f);
        Ini_Navegacion_Ruta(*view, followed);
        // A fix stands for one second, so 60 make a minute and 86400 a day. They pass here, before
        // the benchmark loop starts its clock.
        for (int i = 0; i < (loaded ? 86400 : 60); i++) Fix();
    }
    // The view has to shut down before its folder is deleted. The base destructor then resets a
    // pointer that is already empty.
    ~Trip() {
        view.reset();
        std::filesystem::remove_all(folder);
    }

    // Calls `place` once for each index, in ascending order. The random walks in Load rely on
    // that, as each call moves them one step on.
    TVolGPS& AddTrack(int points, const std::function<TPuntoCoord(int)>& place) {
        auto* track = new TVolGPS;
        for (int i = 0; i < points; i++) {
            TPuntVol& point = track->puntos.Anyade();
            point.Coord = place(i), point.Temps = 1.6e9 + i, point.Estado.joined = true;
        }
        track->RecalculateTodo();
        document->Anyade_Objeto(track, error);
        return *track;
    }
    // Nine million more points, and 100,000 waypoints.
    void Load() {
        std::mt19937 random(1);
        const auto share = [&] { return std::uniform_real_distribution<double>(0, 1)(random); };
        for (int i = 0; i < 900; i++) {
            double lon = 1 + 2 * share(), lat = 41 + 2 * share(), heading = 0;
            AddTrack(10000, [&](int) {
                // Turns by at most 1/6 radian either way, so the track winds like a path instead
                // of jumping about.
                heading += (share() - 0.5) / 3;
                return TPuntoCoord(TPuntoGrados(lon += kStep * sin(heading), lat += kStep * cos(heading)));
            });
        }
        auto* waypoints = new TBalizas(nullptr);
        for (int i = 0; i < 100'000; i++) {
            TBaliza& waypoint = waypoints->Anyade();
            waypoint.SetSubString(TBaliza::Name, DString("W") << i);
            waypoint.Coord = TPuntoCoord(TPuntoGrados(1 + 2 * share(), 41 + 2 * share()));
        }
        document->Anyade_Objeto(waypoints, error);
    }
    void Fix(const char* id = "") {
        TDatosGPSActual fix;
        fix.Coord = Along(++fixes), fix.Coord.alt = 500;
        fix.Hora = TTemps(1.7e9 + fixes);
        fix.Valido = true, fix.NumSatelites = 8, fix.Estado = TDatosGPSActual::kDataReceived,
        fix.Id_Movil = id;
        bool repaint = false, changed = false;
        TControlFlota& fleet = document->Flota();
        // AnyadePuntos returns an index into the fleet, and the entry found there is the one to
        // calculate with.
        Calculos_Nuevo_Punto_MovingMap(*view, fleet[fleet.AnyadePuntos(PORT_Gps, fix, repaint, changed)]);
    }

    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "bench-trips";
    DString error;
    int fixes = 0;
};

// 0: the first minute, with little data. 1: after 24 hours, at full load.
void FixWork(benchmark::State& state) {
    Trip trip(state.range(0));
    for (auto _ : state) trip.Fix();
}

void FixAndPicture(benchmark::State& state) {
    Trip trip(true);
    for (int i = 0; i < 3; i++) trip.Paint();
    for (auto _ : state) trip.Fix(), trip.Paint();
}

void FixAmongMobiles(benchmark::State& state) {
    Trip trip(false);
    Config->Estado_Ploteo = RECORDING_Off;
    // The % binds tighter than the <<, so Arg(2) gives unit0, unit1, unit0 and so on. The place
    // moves on with each fix, whichever unit sends it.
    for (int i = 0; auto _ : state) trip.Fix(DString("unit") << i++ % state.range(0));
}

}  // namespace

// With a fixed count the library doesn't repeat the function to find one, which would build the
// costly trip again each time.
BENCHMARK(FixWork)->Arg(0)->Arg(1)->Iterations(3000)->Unit(benchmark::kMicrosecond);
BENCHMARK(FixAndPicture)->Iterations(100)->Unit(benchmark::kMillisecond);
BENCHMARK(FixAmongMobiles)->Arg(2)->Arg(1000)->Iterations(50000)->Unit(benchmark::kMicrosecond);
