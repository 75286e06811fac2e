/*
 * Makes a flight in memory and times one job on it, at 10 and at 40 hours, so that growth with
 * length shows. OnAFlight builds the track before the loop and then gives the same one to each
 * turn, so a job has to leave it fit to be worked on again. The last two benchmarks use no track:
 * they digest and check one block of bytes as large as a ten-hour file, and their times are meant
 * to be compared.
 */
#include <benchmark/benchmark.h>
#include <md5.h>

#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/igc/IgcSignature.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/Distances.h"
#include "tracks/TVolGPS.h"
#include "tracks/contest/Optimiser.h"
#include "waypoints/routes/TRuta.h"

// A flight with a point each second. Thermals and wind may take twice a recalculation, the nine contest
// routes 0.2 s together, and checking a signature 1.2 times its digest.

namespace {

// An IGC fix record has 35 characters and a line end of two, so 37 bytes a second make 1,332,000
// for ten hours.
constexpr int kHour = 3600, kIgcBytes = 10 * kHour * 37;

// Around a triangle, by turns four minutes in a thermal and six in a glide.
void Fly(TVolGPS& track, int seconds) {
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
    [[maybe_unused]] static const bool ready = [](DString error) {
        return TIdiomaDef::Init2(0, error) && Datums->Lee(error);
    }({});
    TPuntoCoord place(TPuntoGrados(3, 41));
    float altitude = 1000;
    for (int i = 0; i < seconds; i++) {
        const bool circling = i % 600 < 240;
        // In a thermal a full turn takes 24 s, a circle 288 m round at 12 m a second. In a glide i
        // * 3 / seconds is a whole division on purpose: it gives leg 0, 1 or 2, and so headings
        // 120 degrees apart.
        const double heading = circling ? i * M_PI / 12 : i * 3 / seconds * 2 * M_PI / 3;
        // The start is passed as a copy because place is also where the result goes.
        Calcula_Punto_con_Rumbo_y_Dist(TPuntoCoord(place), place, heading, 12);
        TPuntVol& point = track.puntos.Anyade();
        point.Coord = place, point.Temps = 1.7e9 + i;
        // Four minutes at +1.5 m and six at -1 m cancel out, 360 m each, so the flight is back at
        // 1000 m every ten minutes and can be of any length.
        point.SetAltura(altitude += circling ? 1.5f : -1.0f);
    }
    track.RecalculateTodo();
}

void OnAFlight(benchmark::State& state, void (*work)(TVolGPS&)) {
    TVolGPS track;
    Fly(track, int(state.range()) * kHour);
    for (auto _ : state) work(track);
}

// Relies on the route kinds being numbered without gaps from 0 to OLC_Quadrilateral. Each kind
// gets a fresh route and points, so none gains from the one before.
void NineRoutes(TVolGPS& track) {
    for (int kind = 0; kind <= OLC_Quadrilateral; kind++) {
        TRuta route;
        TMonitorProc monitor;
        ContestPoints points;
        Calcula_Ruta_Track(track, route, ETrackRutaOLC(kind), monitor, points);
    }
}

void Hours(benchmark::internal::Benchmark* row) { row->Unit(benchmark::kMillisecond)->Arg(10)->Arg(40); }

BENCHMARK_CAPTURE(OnAFlight, Recalculation, [](TVolGPS& track) { track.RecalculateTodo(); })->Apply(Hours);
BENCHMARK_CAPTURE(OnAFlight, Thermals, [](TVolGPS& track) { track.Calcula_Termicas(-1, -1); })->Apply(Hours);
BENCHMARK_CAPTURE(OnAFlight, Wind, [](TVolGPS& track) { track.Calcula_Vientos(); })->Apply(Hours);
BENCHMARK_CAPTURE(OnAFlight, NineRoutes, NineRoutes)->Apply(Hours);

void FlightDigest(benchmark::State& state) {
    const std::vector<uint8_t> bytes(kIgcBytes, 'B');
    char digest[MD5_DIGEST_STRING_LENGTH];
    for (auto _ : state) MD5Data(bytes.data(), bytes.size(), digest);
}
BENCHMARK(FlightDigest)->Unit(benchmark::kMillisecond);

void FlightSignatureCheck(benchmark::State& state) {
    // As many bytes, and the same ones, as in FlightDigest.
    const std::string file(kIgcBytes, 'B');
    for (auto _ : state)
        TFirmaVarnoIGC::Verifica_Firma_Fichero(file.data(), int(SignedPart(file).size()), "GAA23DE96");
}
BENCHMARK(FlightSignatureCheck)->Unit(benchmark::kMillisecond);

}  // namespace
