/*
 * Computes the area, the winding and the interior of polygons with several rings, and combines two
 * of them by set operations. Area and Punto_Interior first bring a feature that crosses the 180th
 * meridian into one piece. The sign of Area gives the winding that polygon_gl remembers. Set
 * operations take place in a projection's plane: both polygons are exported, clipped, and the
 * result is imported in place of the own vertices.
 */
#include <numbers>

#include "geo/clipping/Tgpc_polygon.h"
#include "geo/plane/RingNesting.h"
#include "geo/projections/DateLine.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

using Ring = std::span<const TPuntoCoord>;

// Coordinates are integers in which Limit is half a turn.
constexpr double kRadiansPerUnit = std::numbers::pi / TPuntoCoord::Limit;

// The WGS 84 ellipsoid's surface between the equator and a latitude, for each radian of longitude.
double SurfaceUpTo(int32_t latitude) {
    constexpr double kSemiMinor = 6356752.314245, kEccentricity = 0.0818191908426215;
    const double s = std::sin(latitude * kRadiansPerUnit), es = kEccentricity * s;
    // Zero at the equator and negative south of it. From pole to pole and over 2 pi radians it
    // gives the whole surface of the ellipsoid.
    return kSemiMinor * kSemiMinor / 2 * (s / (1 - es * es) + std::atanh(es) / kEccentricity);
}

// Positive when it runs clockwise. Summed on an equal-area plane, so it is right for a continent too.
double RingArea(Ring ring) {
    if (ring.size() < 3) return 0;
    // The sum starts from the last vertex, at height 0, so the ring is closed whether or not it
    // repeats its first vertex.
    const double base = SurfaceUpTo(ring.back().lat);
    double sum = 0, formerX = ring.back().lon, formerY = 0;
    for (const TPuntoCoord& p : ring) {
        const double y = SurfaceUpTo(p.lat) - base;
        // Twice the trapezoid under the edge. A unit square going up, east and down adds 1 * (1 +
        // 1) = 2 on its top edge and 0 on the others; halved at the end, that is +1 for clockwise.
        sum += (p.lon - formerX) * (y + formerY);
        formerX = p.lon, formerY = y;
    }
    return sum * kRadiansPerUnit / 2;
}

// Whether the edge crosses the parallel of p to the west of it. Its lower end belongs to it, the upper
// doesn't.
bool CrossesWestOf(const TPuntoCoord& a, const TPuntoCoord& b, const TPuntoCoord& p) {
    // With p at latitude 5, an edge from 0 to 5 doesn't count and one from 5 to 10 does, so a line
    // passing through their common vertex is counted once. Level edges don't count.
    if ((a.lat <= p.lat) == (b.lat <= p.lat)) return false;
    const TPuntoCoord &low = a.lat < b.lat ? a : b, &high = a.lat < b.lat ? b : a;
    // Compares without dividing, which keeps its direction because high lies above low. Doubles
    // are needed as the differences can exceed 32 bits.
    return (double(high.lon) - low.lon) * (double(p.lat) - low.lat) <
           (double(p.lon) - low.lon) * (double(high.lat) - low.lat);
}

// Also across the 180th meridian; `moved` then holds the vertices.
Ring InOnePiece(const TPolilineaCoords& feature, std::vector<TPuntoCoord>& moved) {
    // The result is a view of either the feature or `moved`, so both must outlive it.
    if (GoesRoundTheWorld(feature.rect)) moved = TogetherOnDateLine(feature.Vertices());
    return moved.empty() ? feature.Vertices() : moved;
}

}  // namespace

double TPolilineaCoords::Area(int) const {
    std::vector<TPuntoCoord> moved;
    const Ring all = InOnePiece(*this, moved);
    if (!poly_counts) return RingArea(all);
    std::vector<Ring> rings;
    ForEachRing([&](int first, int count) { rings.push_back(all.subspan(first, count)); });
    const std::vector<char> holes =
        FindHoles(rings, [](const TPuntoCoord& p) { return vector2D(p.lon, p.lat); });
    double total = 0, sign = 1;
    for (size_t i = 0; i < rings.size(); i++) {
        // Rings may run either way: sizes count without their sign, and the first ring gives the
        // sign of the whole. An outer ring of -10 with a hole of 3 gives -7.
        const double area = RingArea(rings[i]);
        if (i == 0 && area < 0) sign = -1;
        total += holes[i] ? -std::abs(area) : std::abs(area);
    }
    return sign * std::abs(total);
}

bool TPolilineaCoords::Punto_Interior(const TPuntoCoord& p, float) {
    if (!rect.Lleno()) Crea_Rects();
    if (!rect.Lleno() || p.lon < rect.w || p.lon > rect.e || p.lat <= rect.s || p.lat >= rect.n) return false;
    std::vector<TPuntoCoord> moved;
    const Ring all = InOnePiece(*this, moved);
    // The point must be counted in the same way as the moved vertices, or it would be a whole turn
    // away from them.
    const TPuntoCoord place = moved.empty() ? p : CountedEastwards(p);
    bool inside = false;
    ForEachRing([&](int first, int count) {
        // Each crossing flips the answer over all rings together, so holes need no marks: from
        // within one, the outer ring and the hole cancel out.
        for (int i = first, former = first + count - 1; i < first + count; former = i++)
            inside ^= CrossesWestOf(all[former], all[i], place);
    });
    return inside;
}

void TPolilineaCoords::Calcula_polygon_gl() {
    // An area of 0 counts as clockwise. Features with several rings stay unknown, and
    // Set_polygon_gl then leaves them alone.
    if (polygon_gl == UnknownWinding && !poly_counts) polygon_gl = Area() < 0 ? CounterClockwise : Clockwise;
}

void TPolilineaCoords::Set_polygon_gl(char winding) {
    Calcula_polygon_gl();
    if (polygon_gl == UnknownWinding || polygon_gl == winding) return;
    Invertir();
    polygon_gl = uint8_t(winding);
}

bool TPolilineaCoords::Exporta_GPC(Tgpc_polygon& polygon, const TProyeccion& projection) const {
    polygon = {};
    bool complete = true;
    ForEachRing([&](int first, int count) {
        std::vector<vector2D>& contour = polygon.polygon.emplace_back().vertex;
        contour.resize(count);
        if (projection.Coords_a_Proyeccion(Vertices().subspan(first, count), contour, -1)) return;
        // Vertices without a place in the projection are taken out and the ring keeps the rest,
        // but the caller learns of it by false.
        std::erase_if(contour, [](const vector2D& p) { return std::isnan(p.x); });
        complete = false;
    });
    return complete;
}

int TPolilineaCoords::Importa_GPC(const Tgpc_polygon& polygon, const TProyeccion& projection) {
    // A hole never comes first: the first ring stands for the whole.
    std::vector<int> order(polygon.Num_Contours());
    std::iota(order.begin(), order.end(), 0);
    // Stable, so rings of a kind keep their order: hole, outer, outer becomes 1, 2, 0.
    std::ranges::stable_partition(order, [&](int contour) { return !polygon.EsHole(contour); });

    SetVertices({});
    std::vector<int> counts;
    for (const int contour : order) {
        const int first = puntos.Numero();
        for (int i = 0; i < polygon.Num_Points(contour); i++) {
            vector2D point;
            polygon.GetPoint(contour, i, point);
            if (TPuntoCoord p; projection.Proyeccion_a_Coords(point, p, -1)) AddVertex(p);
        }
        // Rings here end with a copy of their first vertex; a contour may come without it. The
        // count below includes that copy.
        if (puntos.Numero() > first && !(puntos[first] == puntos[puntos.Numero() - 1]))
            AddVertex(puntos[first]);
        counts.push_back(puntos.Numero() - first);
    }
    SetRings(counts);
    VerticesChanged();
    // 0 means that nothing was left, and the feature then has no vertices.
    return polygon.Num_Contours();
}

bool TPolilineaCoords::Unifica_Poligonos(TPolilineaCoords& other, int operation) {
    if (tipo != POLIL__POLIGONO || other.tipo != POLIL__POLIGONO || !proy_puntos) return false;
    const TProyeccionStock projection(proy_puntos);
    const gpc_op clipping = operation == POLY_Difference     ? GPC_DIFF
                            : operation == POLY_Intersection ? GPC_INT
                                                             : GPC_UNION;
    Tgpc_polygon own, others, result;
    // Until here the feature is untouched, so a failure leaves it as it was.
    if (!Exporta_GPC(own, projection) || !other.Exporta_GPC(others, projection) ||
        !gpc_polygon_clip(clipping, own, others, result))
        return false;
    Importa_GPC(result, projection);
    TeModifique();
    Project(projection);
    return true;
}
