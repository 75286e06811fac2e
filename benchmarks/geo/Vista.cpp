/*
 * Measures how long one point takes from the map to the screen, called for singly, as a real
 * point, as a whole-number point and through cairo. All three go through the same loop, which gets
 * its points from one fixed seed, so that they work on equal input. The first two run once with a
 * flat matrix and once with a tilted one.
 */
#include <benchmark/benchmark.h>
#include <cairo.h>

#include <random>

#include "geo/InterfaceGraficoCVAR.h"

// Points of a map on their way to the screen, beside cairo.
namespace {
struct Vista : TInterfaceGraficoCVAR {
    explicit Vista(int mode) {
        modo = mode;
        world_to_screen = TMatriz3Desp({500, 400}) * TMatriz3Giro(0.3) * TMatrizEscala(0.02);
        world_to_screen.m[1][1] *= -1;
        // An entry in the bottom row makes the divisor depend on the point: at y = 50000 it adds
        // 0.05.
        if (mode) world_to_screen.m[2][1] = 1e-6;
    }
    double Escala() const override { return 0.02; }
};

std::vector<TPointIG> Points() {
    std::mt19937 random(1);
    std::uniform_int_distribution<int> metres(4, 50000);
    std::vector<TPointIG> points(10000);
    for (TPointIG& p : points) p = {metres(random), metres(random)};
    return points;
}

template <class Point, class Transform>
void Recorre(benchmark::State& state, Transform transform) {
    std::vector<Point> in;
    for (const TPointIG& p : Points())
        if constexpr (std::is_same_v<Point, TPointIG>)
            in.push_back(p);
        else
            in.push_back(p.vec2D());
    std::vector<TPointIG> out(in.size());
    for (auto _ : state) {
        for (size_t i = 0; i < in.size(); i++) transform(in[i], out[i]);
        // Without these two the compiler could see that nobody reads the output and drop the work.
        benchmark::DoNotOptimize(out.data());
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(int64_t(state.iterations() * in.size()));
}

void PointsToScreen(benchmark::State& state) {
    Vista view(int(state.range(0)));
    const TInterfaceGraficoCVAR* v = &view;
    // Hides from the compiler which object the pointer leads to, so that it cannot work out the
    // matrix or the mode beforehand.
    benchmark::DoNotOptimize(v);
    Recorre<vector2D>(state, [v](const vector2D& in, TPointIG& out) { v->cvar_matrix(in, out); });
}
BENCHMARK(PointsToScreen)->ArgName("tilted")->Arg(0)->Arg(1);

void WholePointsToScreen(benchmark::State& state) {
    Vista view(int(state.range(0)));
    const TInterfaceGraficoCVAR* v = &view;
    benchmark::DoNotOptimize(v);
    Recorre<TPointIG>(state, [v](const TPointIG& in, TPointIG& out) { v->cvar_matrixInt(in, out); });
}
BENCHMARK(WholePointsToScreen)->ArgName("tilted")->Arg(0)->Arg(1);

void PointsToScreen_cairo(benchmark::State& state) {
    // Mode 0, for a cairo matrix has no bottom row to tilt with.
    Vista view(0);
    const auto& m = view.world_to_screen.m;
    cairo_matrix_t matrix;
    cairo_matrix_init(&matrix, m[0][0], m[1][0], m[0][1], m[1][1], m[0][2], m[1][2]);
    Recorre<vector2D>(state, [&](const vector2D& in, TPointIG& out) {
        double x = in.x, y = in.y;
        cairo_matrix_transform_point(&matrix, &x, &y);
        out = {TruncInt(x + 0.5), TruncInt(y + 0.5)};
    });
}
BENCHMARK(PointsToScreen_cairo);
}  // namespace
