/*
 * Finds the vertex or segment of a feature nearest to a place, and answers questions built on
 * that: which segment a place belongs to, how often a probe crosses the line, and whether two
 * lines touch. A search by coordinates projects the place, turns the reach into map units with
 * CalcDistMax and goes on to the overload for projected places. That one runs a NearestSearch over
 * projected points or degrees and has DescribeFind fill in position, distance and heading. The
 * search record carries both question and answer.
 */
#include <numbers>

#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

using Search = TDatosBuscarPunto;

// The nearest vertex or segment of a line on a plane.
class NearestSearch {
public:
    NearestSearch(std::span<const vector2D> points, std::span<const IndexBox> chunks, const vector2D& from,
                  double reachSquared)
        : points_(points), chunks_(chunks), from_(from), best_(reachSquared) {}

    int vertex = -1;
    // The end is kept apart because a closing segment runs from a ring's last vertex to its first,
    // not to the next index.
    int segment = -1, segmentEnd = -1;
    vector2D foot;

    void TryVertices() {
        for (int i = 0; i < int(points_.size()); i++) {
            i = SkipFarChunks(i);
            const double d = Distancia2(points_[i], from_);
            if (d < best_) best_ = d, vertex = i;
        }
    }

    void TrySegments(int first, int count) {
        for (int i = first; (i = SkipFarChunks(i)) < first + count - 1; i++) TrySegment(i, i + 1);
    }

    void TrySegment(int a, int b) {
        const vector2D along = points_[b] - points_[a], to = from_ - points_[a];
        const double ahead = along * to, length2 = along.norma2();
        // A foot on or beyond an end is left to the vertex search. This also turns away segments
        // of no length, so the divisions below never meet zero.
        if (ahead <= 0 || ahead >= length2) return;
        const double aside = Producto_Vectorial(along, to);
        // Compares squared distances without dividing. From (4, 3) to the segment (0, 0)-(10, 0),
        // `ahead` is 40, `length2` 100 and the product squared 900: the squared distance is 9 and
        // the foot (4, 0).
        if (aside * aside >= best_ * length2) return;
        best_ = aside * aside / length2;
        // A segment that is nearer displaces the vertex found before, so vertices have to be tried
        // first.
        vertex = -1, segment = a, segmentEnd = b;
        foot = points_[a] + along * (ahead / length2);
    }

    bool Found() const { return vertex >= 0 || segment >= 0; }

private:
    int SkipFarChunks(int i) const {
        constexpr int kSize = TPolilineaCoords::kChunkSize;
        // Only the start of a chunk is tested. The box shrinks with `best_`, so more chunks drop
        // out as better finds come in; without chunks `i` comes back unchanged.
        while (i % kSize == 0 && i / kSize < int(chunks_.size()) &&
               !chunks_[i / kSize].Touches(IndexBox::Around(from_.x, from_.y, std::sqrt(best_))))
            i += kSize;
        return i;
    }

    std::span<const vector2D> points_;
    std::span<const IndexBox> chunks_;
    vector2D from_;
    double best_;  // squared
};

void DescribeFind(TPolilineaCoords& feature, const NearestSearch& found, Search& search) {
    const int start = found.segment >= 0 ? found.segment : found.vertex;
    const TPuntoCoord first = feature.puntos[start];
    if (search.flags & (Search::WantPosition | Search::WantDistance)) {
        search.punto = first;
        if (found.segment >= 0) {
            search.punto = TPuntoCoord();
            if (search.proyeccion)
                TProyeccionStock(search.proyeccion).Proyeccion_a_Coords(found.foot, search.punto, -1);
            else
                search.punto.Set_xy(found.foot);
            // The foot may lie on a line that was shifted to stay in one piece across the date
            // line.
            search.punto = WithinHalfTurn(search.punto);
            // The mean of both ends, wherever on the segment the foot lies.
            search.punto.alt = (first.alt + feature.puntos[found.segmentEnd].alt) / 2;
        }
    }
    if (search.flags & Search::WantDistance) {
        // The lengths must be there before Longitud_Tramo is asked. For a vertex the second term
        // is zero, as `punto` is the vertex itself.
        feature.Calcula_Longitud_Tramos();
        search.dist_origen = float(feature.Longitud_Tramo(0, start) + Distancia(first, search.punto));
    }
    if (search.dist_rumbo > 1)
        search.rumbo = float(feature.RumboPunto(0, search.dist_rumbo + search.dist_origen));
    else
        search.rumbo =
            found.segment < 0 ? -1 : float(Demora_Coords(first, feature.puntos[found.segmentEnd], false));
}

}  // namespace

void TDatosBuscarPunto::CalcDistMax() {
    constexpr float kDefaultMetres = 10;
    constexpr double kHalfMeridian = std::numbers::pi * 6'500'000;
    if (dist_max < 0) dist_max = kDefaultMetres;
    // 10 metres become about 0.000088 degrees.
    dist_max_grados = float(dist_max * 180.0 / kHalfMeridian);
    if (!proyeccion || !TProyeccionStock(proyeccion).GetUsaMetros()) dist_max = dist_max_grados;
    dist_max2 = dist_max * dist_max;
}

bool TPolilineaCoords::Localiza_Punto_Polilinea(const TPuntoCoord& p, TDatosBuscarPunto& search) {
    vector2D place;
    // The test for the date line reads `rect`, so it has to be filled first.
    if (!rect.Lleno()) Crea_Rects();
    const bool inOnePiece = GoesRoundTheWorld(rect) && !TogetherOnDateLine(Vertices()).empty();
    // The place must be counted in the same way as the line, or the two could lie a full turn
    // apart.
    const TPuntoCoord wanted = inOnePiece ? CountedEastwards(p) : p;
    if (!search.proyeccion)
        wanted.Get_xy(place);
    else if (!TProyeccionStock(search.proyeccion).Coords_a_Proyeccion({&wanted, 1}, {&place, 1}, -1))
        return false;
    // The overload for projected places takes `dist_max2` as it is, so whoever calls that one
    // directly must have called this before.
    search.CalcDistMax();
    return Localiza_Punto_Polilinea(place, search);
}

bool TPolilineaCoords::Localiza_Punto_Polilinea(const vector2D& projected, TDatosBuscarPunto& search) {
    search.idx_punto = search.idx_segmento = -1;
    // Has to outlive `nearest`, which only keeps a view of it.
    std::vector<vector2D> degrees;
    const std::vector<TPuntoCoord> moved = !search.proyeccion && GoesRoundTheWorld(rect)
                                               ? TogetherOnDateLine(Vertices())
                                               : std::vector<TPuntoCoord>();
    if (!search.proyeccion)
        for (const TPuntoCoord& p : moved.empty() ? std::span<const TPuntoCoord>(Vertices()) : moved)
            p.Get_xy(degrees.emplace_back());
    else if (!Calcula_Puntos_Proy(search.proyeccion))
        return false;

    NearestSearch nearest = search.proyeccion
                                ? NearestSearch(puntos_proy.Block(), Chunks(), projected, search.dist_max2)
                                : NearestSearch(degrees, {}, projected, search.dist_max2);
    // Vertices go first: they set the reach that a segment must then beat. Afterwards just one of
    // `vertex` and `segment` is set.
    if (search.flags & Search::Vertices) nearest.TryVertices();
    if (search.flags & Search::Segments || (search.flags & Search::SegmentsIfNoVertex && !nearest.Found())) {
        ForEachRing([&](int first, int count) { nearest.TrySegments(first, count); });
        // The segment that closes a ring is a last resort, tried when nothing else lies within
        // reach.
        if (!nearest.Found() && IsClosedKind())
            ForEachRing([&](int first, int count) { nearest.TrySegment(first + count - 1, first); });
    }
    if (!nearest.Found()) return false;

    search.idx_punto = nearest.vertex;
    search.idx_segmento = nearest.segment;
    if (search.flags & (Search::WantPosition | Search::WantDistance | Search::SegmentsIfNoVertex))
        DescribeFind(*this, nearest, search);
    return true;
}

bool TPolilineaCoords::Localiza_Segmento_Polilinea(const TPuntoCoord& p, int& segment, int& vertex, double,
                                                   unsigned short projection, TPuntoCoord*) {
    constexpr float kAnywhere = 10'000'000;
    Search search{.proyeccion = projection,
                  .flags = Search::Vertices | Search::Segments,
                  .dist_max = kAnywhere,
                  .punto = {}};
    if (!Localiza_Punto_Polilinea(p, search)) return false;
    segment = search.idx_segmento;
    vertex = search.idx_punto;
    if (segment >= 0) return true;
    // At either end of a ring the answer is false, though `vertex` is already filled in.
    if (int twin; Complex_Punto_Doble(vertex, twin)) return false;
    if (vertex == 0 || vertex == puntos.Numero() - 1) return true;
    const bool formerIsNearer = Distancia(puntos[vertex + 1], p) > Distancia(puntos[vertex - 1], p);
    // An inner vertex is turned into the adjoining segment whose far end is nearer. For vertex 5
    // that is segment 4 if vertex 4 is nearer than 6, otherwise 5; `vertex` becomes -1.
    segment = std::exchange(vertex, -1) - formerIsNearer;
    return true;
}

int TPolilineaCoords::Numero_Intersecciones_Proy(const vector3D& a, const vector3D& b) const {
    constexpr int kCrossInside = 1;
    const int total = puntos_proy.Numero();
    // The projected points must have been calculated beforehand; when their number doesn't match
    // the vertices, the answer is 0.
    if (total < 2 || total != puntos.Numero()) return 0;
    const segmento2D probe(a.vec2D(), b.vec2D() - a.vec2D());
    const auto crosses = [&](int from, int to) {
        vector2D place;
        return Interseccion(segmento2D(puntos_proy[from], puntos_proy[to] - puntos_proy[from]), probe, place,
                            -1) == kCrossInside;
    };
    // For this type the stretch between first and last vertex counts too, although no pair of
    // neighbours stands for it.
    int crossings = tipo == POLIL__LINEA_CERRADA && total > 2 && crosses(0, total - 1);
    ForEachRing([&](int first, int count) {
        for (int i = first + 1; i < first + count; i++) crossings += crosses(i - 1, i);
    });
    return crossings;
}

bool TPolilineaCoords::Contact(TPolilineaCoords& other) {
    Search search;
    search.proyeccion = other.proy_puntos;
    search.flags = Search::Vertices | Search::Segments;
    // Only the vertices of `other` are tested against this line, not the reverse.
    return std::ranges::any_of(other.Vertices(), [&](const TPuntoCoord& p) {
        constexpr float kTouchingMetres = 5;
        // Set for each vertex, since a search may leave degrees here that the next one would take
        // for metres.
        search.dist_max = kTouchingMetres;
        return Localiza_Punto_Polilinea(p, search);
    });
}
