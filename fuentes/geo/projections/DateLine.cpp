/*
 * Cuts lines at the 180th meridian and measures the jump that a plane makes there. The gap found
 * for a projection is what WayAcrossGap takes to shorten a way between two projected places.
 */
#include "geo/projections/DateLine.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geo/projections/TProyeccion.h"

namespace {

constexpr int32_t kEdge = TPuntoCoord::Limit - 2;

// On a chart, where the line is straight.
double HeightOf(int32_t latitude) {
    return std::asinh(std::tan(latitude * std::numbers::pi / TPuntoCoord::Limit));
}
int32_t LatitudeAt(double height) {
    return int32_t(std::llround(std::atan(std::sinh(height)) / std::numbers::pi * TPuntoCoord::Limit));
}

}  // namespace

std::pair<TPuntoCoord, TPuntoCoord> DateLineCrossing(const TPuntoCoord& a, const TPuntoCoord& b) {
    // b is moved one turn to a's side: from 179 to -179 degrees the way is 181 - 179 = 2, and the
    // cut near 180 lies at half of it.
    const double side = a.lon < 0 ? -1 : 1, way = b.lon + side * 2 * TPuntoCoord::Limit - a.lon;
    const double share = way ? std::clamp((side * kEdge - a.lon) / way, 0.0, 1.0) : 0;
    TPuntoCoord end = b;
    end.lat = LatitudeAt(std::lerp(HeightOf(a.lat), HeightOf(b.lat), share));
    end.alt = std::lerp(a.alt, b.alt, float(share));
    end.lon = int32_t(side) * kEdge;
    TPuntoCoord start = end;
    start.lon = -end.lon;
    return {end, start};
}

std::vector<TPuntoCoord> TogetherOnDateLine(std::span<const TPuntoCoord> places) {
    std::vector<TPuntoCoord> together;
    TRectCoordi box;
    for (const TPuntoCoord& place : places) {
        const TPuntoCoord& p = together.emplace_back(CountedEastwards(place));
        box.Incrementa(p);
        // Stops at the first place that makes the box too wide or too high. No places give an
        // empty answer too.
        if (box.e - box.w > kWidestOnDateLine || box.n - box.s > kWidestOnDateLine) return {};
    }
    return together;
}

double GapAtDateLine(const TProyeccion& projection, const TPuntoCoord& near) {
    TPuntoCoord place = near;
    vector2D east, west;
    place.lon = kEdge;
    if (!projection.Coords_a_Proyeccion(place, east, -1)) return 0;
    place.lon = -kEdge;
    if (!projection.Coords_a_Proyeccion(place, west, -1)) return 0;
    constexpr double kOnePlace = 1;  // metres
    const double gap = distancia(east, west);
    return gap > kOnePlace ? gap : 0;
}

vector2D WayAcrossGap(const vector2D& from, const vector2D& to, double gap) {
    vector2D way = to - from;
    // The remainder lies within half a gap either way: with a gap of 40,000 km, 39,000 becomes
    // -1,000.
    if (gap > 0) way.x = std::remainder(way.x, gap);
    return way;
}
