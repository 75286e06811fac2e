#include "geo/projections/DateLine.h"

#include <algorithm>
#include <cmath>

#include "geo/math/Vector2D.h"
#include "geo/projections/TProyeccion.h"

namespace {

constexpr int32_t kEdge = TPuntoCoord::Limit - 2;

}  // namespace

std::pair<TPuntoCoord, TPuntoCoord> DateLineCrossing(const TPuntoCoord& a, const TPuntoCoord& b) {
    const double side = a.lon < 0 ? -1 : 1, way = b.lon + side * 2 * TPuntoCoord::Limit - a.lon;
    const double share = way ? std::clamp((side * kEdge - a.lon) / way, 0.0, 1.0) : 0;
    TPuntoCoord end = b;
    end.lat = int32_t(std::llround(std::lerp(double(a.lat), double(b.lat), share)));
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
