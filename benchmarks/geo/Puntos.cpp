/*
 * Benchmarks the program's UTM conversion and datum shifts on a million points, and the same tasks
 * in PROJ. Points loads the datums and makes the points at its first call, so each benchmark calls
 * it before it uses a datum. WithProj serves two ends: given a state it is the timed rival, and
 * without one it runs once to supply the results that the program's own are checked against.
 */
#include <benchmark/benchmark.h>
#include <proj.h>

#include <cmath>
#include <random>

#include "base/DString.h"
#include "geo/CambioDatum.h"
#include "geo/ListaDatums.h"
#include "geo/PuntoCoord.h"
#include "geo/TransversalMercator.h"

// A million stored points to UTM and from one datum to another, beside the PROJ library. "apart" is the
// largest distance between the two results in millimetres; a stored unit is 19 mm.

namespace {

constexpr size_t n = 1000000;
constexpr double rad = M_PI / 180;

const std::vector<TPuntoCoord>& Points() {
    // Built once and shared. The datums are loaded in here, so whoever has the points can rely on
    // them, and a failure to load throws.
    static const std::vector<TPuntoCoord> points = [] {
        TStringNomFitx::Set_Carpetas(BUILD_DATA, BUILD_DATA, "/tmp", "/tmp", "/tmp", "/tmp");
        DString error;
        if (!Datums->Lee(error)) throw std::runtime_error(error.c_str());
        std::mt19937 random(1);
        std::uniform_real_distribution<double> lon(0, 6), lat(43, 50);
        std::vector<TPuntoCoord> p;
        for (size_t i = 0; i < n; i++) p.emplace_back(TPuntoGrados(lon(random), lat(random)));
        return p;
    }();
    return points;
}

struct XY {
    double x, y;
};

// What PROJ makes of the points: lon and lat in radians in, its own units out.
std::vector<XY> WithProj(const char* definition, benchmark::State* state) {
    std::vector<XY> in, out;
    for (const TPuntoCoord& p : Points()) in.push_back({p.Lon() * rad, p.Lat() * rad});
    PJ* proj = proj_create(PJ_DEFAULT_CTX, definition);
    if (!proj) throw std::runtime_error(definition);
    const auto run = [&] {
        // PROJ works in place, so each run needs a new copy of the input. The copy is timed, as it
        // is in Shift.
        out = in;
        proj_trans_generic(proj, PJ_FWD, &out[0].x, sizeof(XY), n, &out[0].y, sizeof(XY), n, nullptr, 0, 0,
                           nullptr, 0, 0);
    };
    if (state)
        for (auto _ : *state) run();
    else
        run();
    proj_destroy(proj);
    return out;
}

// A negative distance means that nothing was compared, and then no "apart" counter is shown.
void Report(benchmark::State& state, double apart_mm = -1) {
    state.SetItemsProcessed(state.iterations() * static_cast<int64_t>(n));
    if (apart_mm >= 0) state.counters["apart"] = apart_mm;
}

// Used both as a timed rival and as the reference for ToUtm, so "apart" there is the distance to
// PROJ's +approx series and not to its exact one.
constexpr const char* utm = "+proj=utm +zone=31 +ellps=WGS84 +approx";

void ToUtm(benchmark::State& state) {
    const auto& points = Points();
    TDatosProyTransversalMercator data;
    data.Set_UTM(TZona("31T"));
    std::vector<vector2D> xy(n);
    for (auto _ : state) TPlanoTransversalMercator(Datums->Ver(0), data).A_Plano(points, xy);
    double apart = 0;
    // After the timed loop, so that PROJ's run does not count. It is compared with what the last
    // iteration left in xy.
    const std::vector<XY> other = WithProj(utm, nullptr);
    for (size_t i = 0; i < n; i++)
        apart = std::max(apart, std::hypot(xy[i].x - other[i].x, xy[i].y - other[i].y));
    Report(state, apart * 1000);
}

// Converts each point by its own call, to show what ToUtm gains by taking them all at once. The
// results are not compared.
void ToUtmOneByOne(benchmark::State& state) {
    const auto& points = Points();
    TPuntoUTM u;
    for (auto _ : state)
        for (const TPuntoCoord& p : points) {
            p.A_UTM(u);
            benchmark::DoNotOptimize(u);
        }
    Report(state);
}

void Shift(benchmark::State& state, const char* from, const char* definition) {
    const auto& points = Points();
    const TCambioDatum shift(Datums->Obten_Datum_Str(from), 0);
    std::vector<TPuntoCoord> shifted;
    for (auto _ : state) {
        // Convierte overwrites the points. Without this copy the second iteration would shift
        // points already shifted.
        shifted = points;
        shift.Convierte(shifted);
    }
    double apart = 0;
    const std::vector<XY> other = WithProj(definition, nullptr);
    for (size_t i = 0; i < n; i++)
        apart = std::max({apart, std::fabs(shifted[i].Lon() - other[i].x / rad),
                          std::fabs(shifted[i].Lat() - other[i].y / rad)});
    // The difference is in degrees of longitude or latitude, whichever is larger. At 111 km a
    // degree, 1e-6 degrees become 111 mm.
    Report(state, apart * 111e6);
}

// Only the time matters here, so the converted points are dropped.
void Proj(benchmark::State& state, const char* definition) {
    WithProj(definition, &state);
    Report(state);
}

constexpr const char* molodensky =
    "+proj=molodensky +a=6378388 +rf=297 +da=-251 +df=-1.41927022558864e-05 +dx=-87 +dy=-98 +dz=-121";
constexpr const char* ntv2 = "+proj=hgridshift +grids=ntf_r93.gsb";

// Each of the program's own is registered beside the PROJ run with the same task, so that they
// follow each other in the report.
BENCHMARK(ToUtm);
BENCHMARK_CAPTURE(Proj, UtmSameSeries, utm);
BENCHMARK_CAPTURE(Proj, UtmExact, "+proj=utm +zone=31 +ellps=WGS84");
BENCHMARK(ToUtmOneByOne);
BENCHMARK_CAPTURE(Shift, ThreeParameters, "European 1950", molodensky);
BENCHMARK_CAPTURE(Proj, ThreeParameters, molodensky);
BENCHMARK_CAPTURE(Shift, Grid, "NTF France", ntv2);
BENCHMARK_CAPTURE(Proj, Grid, ntv2);

}  // namespace
