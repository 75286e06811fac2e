/*
 * Cuts ragged islands with the program's own clippers and with GEOS, and checks that both leave
 * the same size. CompareClipping opens the GEOS context, which the helpers share through a global,
 * and closes it at the end, so every geometry must be destroyed before that. Each comparison
 * prepares the same corners for both sides, hands them to Compare as functions to time, and adds
 * one more that tells how far apart the results are.
 */
#include <geos_c.h>

#include <cmath>
#include <numbers>
#include <random>

#include "Table.h"
#include "geo/clipping/Tgpc_polygon.h"
#include "geo/clipping/WindowClip.h"

// Ragged islands, in projected metres: cut at the window for painting, and into the cells of a vector map.
// Beside GEOS.

namespace {

GEOSContextHandle_t geos;

// The waves add at most 1/8 + 1/130 + 1/1300, about 0.134, to either side of the radius. It thus
// stays positive, with one value for each angle, and the coast never crosses itself. The first
// corner is not repeated at the end.
std::vector<vector2D> Island(int corners, double x, double y, double radius) {
    std::vector<vector2D> coast(corners);
    for (int i = 0; i < corners; i++) {
        const double a = 2 * std::numbers::pi * i / corners;
        const double r =
            radius * (1 + std::sin(7 * a) / 8 + std::sin(131 * a) / 130 + std::sin(i * 2.3) / 1300);
        coast[i] = {x + r * std::cos(a), y + r * std::sin(a)};
    }
    return coast;
}

// GEOS wants a ring closed, so a filled shape gets one point more: with 4 corners, i = 4 wraps to
// corner 0. A line stays open. The sequence passes to the ring or line and the ring to the
// polygon, so the caller destroys only what is returned.
GEOSGeometry* Geometry(const std::vector<vector2D>& v, bool filled) {
    const unsigned n = static_cast<unsigned>(v.size());
    GEOSCoordSequence* s = GEOSCoordSeq_create_r(geos, n + filled, 2);
    for (unsigned i = 0; i < n + filled; i++) GEOSCoordSeq_setXY_r(geos, s, i, v[i % n].x, v[i % n].y);
    return filled ? GEOSGeom_createPolygon_r(geos, GEOSGeom_createLinearRing_r(geos, s), nullptr, 0)
                  : GEOSGeom_createLineString_r(geos, s);
}

// Adds the signed triangles from the first corner, and drops the sign so that the direction of the
// ring does not matter. A square of side 2 gives 0 + 2 + 2 + 0 = 4. Measuring from a corner keeps
// the products small where coordinates run to millions.
double Area(const std::vector<vector2D>& v) {
    double a = 0;
    for (size_t i = 0; i < v.size(); i++)
        a += Producto_Vectorial(v[i] - v[0], v[(i + 1) % v.size()] - v[0]) / 2;
    return std::fabs(a);
}

// A thousand islands of a thousand corners. The window shows a quarter of them.
void AtTheWindow(bool filled) {
    constexpr double kSide = 1000000;
    // Left, right, top, bottom, with y growing upwards: 250000, 750000, 750000, 250000.
    const TRectIGd window(kSide / 4, kSide * 3 / 4, kSide * 3 / 4, kSide / 4);
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, kSide), radius(1000, 60000);
    std::vector<std::vector<vector2D>> islands;
    std::vector<GEOSGeometry*> geometries;
    for (int i = 0; i < 1000; i++) {
        islands.push_back(Island(1000, place(random), place(random), radius(random)));
        geometries.push_back(Geometry(islands.back(), filled));
    }

    // Each answers how large what is left is, when asked: in square metres, or in metres.
    const auto own = [&](bool measure) {
        double size = 0;
        std::vector<vector2D> inside;
        ClippedStretches pieces;
        for (const auto& island : islands) {
            if (filled) {
                ClipRing(island, window, inside);
                if (measure && !inside.empty()) size += Area(inside);
                continue;
            }
            // The pieces are used again for each island, so the last one's must be emptied first.
            pieces.puntos.clear(), pieces.finales.clear();
            ClipToWindow(island, window, pieces);
            size_t from = 0;
            // Each entry is the index just past the end of a stretch. With ends 3 and 5, points 0
            // to 2 and 3 to 4 are measured apart, and the gap from 2 to 3 is not counted.
            for (const size_t to : pieces.finales) {
                for (size_t i = from + 1; measure && i < to; i++)
                    size += distancia(pieces.puntos[i - 1], pieces.puntos[i]);
                from = to;
            }
        }
        return size;
    };
    const auto other = [&](bool measure) {
        double all = 0, size = 0;
        for (const GEOSGeometry* g : geometries) {
            GEOSGeometry* part =
                GEOSClipByRect_r(geos, g, window.left, window.bottom, window.right, window.top);
            if (measure) (filled ? GEOSArea_r : GEOSLength_r)(geos, part, &size);
            all += size;
            GEOSGeom_destroy_r(geos, part);
        }
        return all;
    };
    // A thousand islands of a thousand corners make the million that the time is divided by. The
    // timed calls pass false, so measuring is left out of them.
    Compare(filled ? "filled ring at the window, a corner" : "line at the window, a corner", 1000000,
            {{"VarnoGPS", [&] { own(false); }}, {"GEOSClipByRect", [&] { other(false); }}},
            [&] { return Apart(std::fabs(own(true) / other(true) - 1), "of all"); });
    for (GEOSGeometry* g : geometries) GEOSGeom_destroy_r(geos, g);
}

void IntoCells() {
    constexpr int kCells = 8, kCorners = 30000;
    const std::vector<vector2D> coast = Island(kCorners, 450000, 4600000, 40000);
    std::vector<TRectIGd> grid;
    // Cells of 12,500 m over a square of 100 km: i = 10 is column 2, row 1, from x = 425000 and y
    // = 4562500. The island reaches at most some 45,350 m from the centre, so it lies wholly
    // inside.
    for (int i = 0; i < kCells * kCells; i++) {
        const double x = 400000 + 100000.0 / kCells * (i % kCells),
                     y = 4550000 + 100000.0 / kCells * (i / kCells);
        grid.emplace_back(x, x + 100000.0 / kCells, y + 100000.0 / kCells, y);
    }
    Tgpc_polygon island, cell, part;
    island.polygon.push_back({coast, false});
    GEOSGeometry* geometry = Geometry(coast, true);

    double own = 0, other = 0;
    Compare("island into 64 map cells, a corner", kCorners,
            {{"VarnoGPS",
              [&] {
                  // Compare runs this several times. Starting from zero leaves the total of one
                  // run for the check below.
                  own = 0;
                  for (const TRectIGd& r : grid) {
                      cell.CreaRect(r);
                      gpc_polygon_clip(GPC_INT, island, cell, part);
                      // Contours can simply be added, because an island without holes has none in
                      // its parts either.
                      for (const auto& contour : part.polygon) own += Area(contour.vertex);
                  }
              }},
             {"GEOSIntersection",
              [&] {
                  other = 0;
                  for (const TRectIGd& r : grid) {
                      std::vector<vector2D> c(4);
                      r.Exporta_Perimetro(c.data());
                      // The square is built inside the timed part, as CreaRect is on the other
                      // side.
                      GEOSGeometry* square = Geometry(c, true);
                      GEOSGeometry* common = GEOSIntersection_r(geos, geometry, square);
                      double area = 0;
                      GEOSArea_r(geos, common, &area);
                      other += area;
                      GEOSGeom_destroy_r(geos, common);
                      GEOSGeom_destroy_r(geos, square);
                  }
              }}},
            [&] { return Apart(std::fabs(own - other) / other, "of all"); });
    GEOSGeom_destroy_r(geos, geometry);
}

}  // namespace

void CompareClipping() {
    geos = GEOS_init_r();
    AtTheWindow(false);
    AtTheWindow(true);
    IntoCells();
    GEOS_finish_r(geos);
}
