/*
 * Cuts a feature by a rectangle into pieces, and joins pieces into one. Polygons go through the
 * polygon clipper in degrees, while other kinds are cut segment by segment in the integer
 * coordinates of their vertices; both append to the caller's list through NewPiece. Joining is
 * greedy: the first piece grows at whichever end lies nearest to an end of a waiting piece, and
 * the search starts again after each join because the ends have moved.
 */
#include "polylines/feature/Pieces.h"

#include "geo/clipping/Tgpc_polygon.h"
#include "geo/positions/Distances.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TPolilineaCoords.h"

namespace {

TPolilineaCoords& NewPiece(const TPolilineaCoords& whole, VectorP<TPolilineaCoords>& pieces) {
    TPolilineaCoords& piece = pieces[pieces.Anyade(new TPolilineaCoords)];
    piece.Asigna_Atributos(whole);
    piece.tipo_dato_aux = whole.tipo_dato_aux;
    return piece;
}

void CutPolygon(const TPolilineaCoords& polygon, const TRectCoord& rect, VectorP<TPolilineaCoords>& pieces) {
    // Both shapes and the way back share this projection, so the clipper compares equal units. All
    // contours it leaves go into one new piece.
    TProyeccion degrees;
    degrees.Set_Proyeccion(PROY_LatLon);
    degrees.SetUnidadMetros(false);
    TPuntoCoord corners[4];
    rect.Exporta_Perimetro(corners);
    TPolilineaCoords frame;
    frame.SetVertices(corners);

    Tgpc_polygon whole, window, inside;
    polygon.Exporta_GPC(whole, degrees);
    frame.Exporta_GPC(window, degrees);
    if (gpc_polygon_clip(GPC_INT, whole, window, inside) && inside.Num_Contours())
        NewPiece(polygon, pieces).Importa_GPC(inside, degrees);
}

// The shares of the way from a to b at which it enters and leaves the box. False: it misses the box.
bool SharesInside(const TPuntoCoord& a, const TPuntoCoord& b, const TRectCoordi& box, double& enters,
                  double& leaves) {
    // Each direction narrows the stretch left by the one before. From 0 to 100 with limits 25 and
    // 50 the shares are 0.25 and 0.5; from 100 to 0 they are 0.75 and 0.5, which min and max put
    // in order.
    enters = 0, leaves = 1;
    const auto cut = [&](double from, double to, double low, double high) {
        // Without extent in this direction there is nothing to divide by: the segment is inside or
        // outside as a whole.
        if (from == to) return from >= low && from <= high;
        const double atLow = (low - from) / (to - from), atHigh = (high - from) / (to - from);
        enters = std::max(enters, std::min(atLow, atHigh));
        leaves = std::min(leaves, std::max(atLow, atHigh));
        // Strictly less, so a segment that touches the box in one point counts as a miss.
        return enters < leaves;
    };
    return cut(a.lon, b.lon, box.w, box.e) && cut(a.lat, b.lat, box.s, box.n);
}

TPuntoCoord PlaceAt(const TPuntoCoord& a, const TPuntoCoord& b, double share) {
    // An uncut end returns the vertex itself, with whatever else it carries beside the position.
    if (share == 0 || share == 1) return share ? b : a;
    TPuntoCoord p;
    // The difference is taken in double, as that of two far apart int32_t values can overflow.
    p.lon = int32_t(std::lround(a.lon + (double(b.lon) - a.lon) * share));
    p.lat = int32_t(std::lround(a.lat + (double(b.lat) - a.lat) * share));
    p.alt = float(a.alt + (b.alt - a.alt) * share);
    return p;
}

void CutLine(const TPolilineaCoords& line, const TRectCoord& rect, VectorP<TPolilineaCoords>& pieces) {
    TRectCoordi box;
    box.Importa_RectCoord(rect);
    const std::span<const TPuntoCoord> all = line.Vertices();
    // The list may already hold pieces of other features; the last loop refreshes those added
    // here.
    const int firstPiece = pieces.Numero();
    line.ForEachRing([&](int first, int count) {
        TPolilineaCoords* piece = nullptr;
        for (int i = first + 1; i < first + count; i++) {
            double enters, leaves;
            const bool meets = SharesInside(all[i - 1], all[i], box, enters, leaves);
            if (meets && !piece)
                (piece = &NewPiece(line, pieces))->AddVertex(PlaceAt(all[i - 1], all[i], enters));
            if (meets) piece->AddVertex(PlaceAt(all[i - 1], all[i], leaves));
            if (!meets || leaves < 1) piece = nullptr;
        }
    });
    for (int i = firstPiece; i < pieces.Numero(); i++) pieces[i].VerticesChanged();
}

}  // namespace

void Recorta_Poligono(TPolilineaCoords& feature, const TRectCoord& rect, VectorP<TPolilineaCoords>& pieces) {
    if (feature.puntos.Numero() < 2 || !rect.filled) return;
    (feature.tipo == POLIL__POLIGONO ? CutPolygon : CutLine)(feature, rect, pieces);
}

int Une_Polilineas(VectorP<TPolilineaCoords>& pieces) {
    if (!pieces.Existe(0)) return 0;
    TPolilineaCoords& whole = pieces[0];
    std::vector<TPolilineaCoords*> waiting;
    // Empty pieces have no ends to measure, so they never wait.
    for (TPolilineaCoords& piece : pieces)
        if (&piece != &whole && piece.puntos.Numero()) waiting.push_back(&piece);

    struct Joint {
        bool atStart, reversed;
    };
    // The start of the whole meets the front of a piece that is then reversed, or the back of one
    // that isn't; at the end it is the other way round.
    constexpr Joint kJoints[] = {{true, true}, {true, false}, {false, true}, {false, false}};
    while (!waiting.empty()) {
        size_t nearest = 0;
        // These defaults hold while the first piece is still empty: the first waiting one is then
        // appended as it is.
        Joint how{false, false};
        double least = HUGE_VAL;
        for (size_t i = 0; i < waiting.size() && whole.puntos.Numero(); i++)
            for (const Joint& joint : kJoints) {
                const std::span<const TPuntoCoord> own = whole.Vertices(), other = waiting[i]->Vertices();
                const double gap = Distancia(joint.atStart ? own.front() : own.back(),
                                             joint.atStart == joint.reversed ? other.front() : other.back());
                if (gap < least) least = gap, nearest = i, how = joint;
            }
        if (how.reversed) waiting[nearest]->Invertir();
        how.atStart ? whole.Anyade_Puntos_Inicio(*waiting[nearest])
                    : whole.Anyade_Puntos_Final(*waiting[nearest]);
        waiting.erase(waiting.begin() + long(nearest));
    }
    return 0;
}
