/*
 * Times the cutting of one island into 64 square cells, by the program's polygon clipper and by
 * GEOS. Both take their shapes from Island and Cell, so they work on the same corners, and both
 * build each cell's rectangle within the timed loop. The island itself is made before it. Results
 * are only kept from being optimised away, not compared.
 */
#include <benchmark/benchmark.h>
#include <geos_c.h>

#include <cmath>
#include <numbers>

#include "geo/GpcPolygon.h"

// A ragged island, in projected metres, cut into the cells of a vector map, beside GEOS.
namespace {
constexpr int CELLS = 8;

// The waves add up to 5330 m at most, so the radius stays between 34,670 and 45,330 m. The island
// thus fits in the 100 km square of cells around the same centre.
std::vector<vector2D> Island(int corners) {
    std::vector<vector2D> coast(corners);
    for (int i = 0; i < corners; i++) {
        double a = 2 * std::numbers::pi * i / corners;
        double r = 40000 + 5000 * std::sin(7 * a) + 300 * std::sin(131 * a) + 30 * std::sin(i * 2.3);
        coast[i] = {450000 + r * std::cos(a), 4600000 + r * std::sin(a)};
    }
    return coast;
}

// Counts along the rows, from the south-west: i = 9 is column 1, row 1, from x = 412500 and y =
// 4562500. The order is left, right, top, bottom.
TRectIGd Cell(int i) {
    double x = 400000 + 100000.0 / CELLS * (i % CELLS), y = 4550000 + 100000.0 / CELLS * (i / CELLS);
    return {x, x + 100000.0 / CELLS, y + 100000.0 / CELLS, y};
}

void CutIntoCells(benchmark::State& state) {
    // The same part receives every result, so its storage may serve again.
    Tgpc_polygon island, cell, part;
    island.polygon.push_back({Island(int(state.range(0))), false});
    for (auto _ : state)
        for (int i = 0; i < CELLS * CELLS; i++) {
            cell.CreaRect(Cell(i));
            gpc_polygon_clip(GPC_INT, island, cell, part);
            benchmark::DoNotOptimize(part.polygon.data());
        }
}
BENCHMARK(CutIntoCells)->Arg(1000)->Arg(30000)->Unit(benchmark::kMillisecond);

void CutIntoCells_geos(benchmark::State& state) {
    GEOSContextHandle_t geos = GEOS_init_r();
    // Goes one past the last corner and wraps to the first, since a GEOS ring must be closed: 4
    // corners give 5 points. The returned polygon owns the ring and its sequence.
    auto polygon = [&](const std::vector<vector2D>& v) {
        GEOSCoordSequence* ring = GEOSCoordSeq_create_r(geos, unsigned(v.size() + 1), 2);
        for (unsigned i = 0; i <= v.size(); i++)
            GEOSCoordSeq_setXY_r(geos, ring, i, v[i % v.size()].x, v[i % v.size()].y);
        return GEOSGeom_createPolygon_r(geos, GEOSGeom_createLinearRing_r(geos, ring), nullptr, 0);
    };
    GEOSGeometry* island = polygon(Island(int(state.range(0))));
    for (auto _ : state)
        for (int i = 0; i < CELLS * CELLS; i++) {
            std::vector<vector2D> corners(4);
            Cell(i).Exporta_Perimetro(corners.data());
            GEOSGeometry* cell = polygon(corners);
            GEOSGeometry* part = GEOSIntersection_r(geos, island, cell);
            benchmark::DoNotOptimize(part);
            GEOSGeom_destroy_r(geos, part);
            GEOSGeom_destroy_r(geos, cell);
        }
    // Every geometry must be gone before the context it was made in is finished.
    GEOSGeom_destroy_r(geos, island);
    GEOS_finish_r(geos);
}
BENCHMARK(CutIntoCells_geos)->Arg(1000)->Arg(30000)->Unit(benchmark::kMillisecond);
}  // namespace
