/*
 * Measures from a point to a projected line, and writes the outline of a rectangle into such a
 * line.
 */
#include "polylines/feature/TPolilinea3D.h"

#include "geo/plane/Segments.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"

double TPolilinea3D::Distancia2D_Punt_Extern(const vector3D& p, int& segment, int& vertex,
                                             const std::vector<bool>& usable, vector2D* nearest) const {
    segment = vertex = -1;
    const int count = points.Numero();
    if (count == 1) {
        segment = 0;
        if (nearest) *nearest = points[0].vec2D();
        return distancia2D(p, points[0]);
    }
    // Entries missing from `usable` count as true, so an empty vector admits everything.
    const auto counts = [&](int i) { return i >= int(usable.size()) || usable[i]; };

    double best = -1;
    vector2D place;
    for (int i = 0; i + 1 < count; i++) {
        if (!counts(i)) continue;
        vector2D foot;
        const double d = Distancia_Punto_Segmento(p.vec2D(), points[i].vec2D(), points[i + 1].vec2D(), &foot);
        if (d >= 0 && (best < 0 || d < best)) best = d, segment = i, place = foot;
    }
    int winner = -1;
    for (int i = 0; i < count; i++) {
        const double d = distancia2D(p, points[i]);
        // A vertex wins only when strictly nearer than the best segment. `segment` then keeps its
        // value, so both results may be set.
        if (counts(i) && (best < 0 || d < best)) best = d, winner = i, place = points[i].vec2D();
    }
    if (nearest && best >= 0) *nearest = place;
    vertex = winner;
    // The new point goes between the winner and its nearer neighbour: for winner 3 the place is 4
    // if vertex 4 is nearer than vertex 2, otherwise 3.
    if (winner > 0 && winner < count - 1 &&
        distancia2D(p, points[winner + 1]) < distancia2D(p, points[winner - 1]))
        vertex++;
    return best;
}

void TRectCoord::Exporta_Perimetro(TPolilinea3D& line, const TProyeccion& projection) const {
    TPuntoCoord corners[4];
    Exporta_Perimetro(corners);
    line.points.Vacia();
    // The first corner comes again to close the outline.
    for (const int corner : {0, 1, 2, 3, 0}) {
        vector3D p;
        projection.Coords_a_Proyeccion(corners[corner], p, -1);
        line.points.Anyade(new vector3D(p));
    }
    line.changed = true;
}
