#pragma once
#include "base/Vectors.h"
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIGd.h"

// A polygon of the plane; its last vertex is joined to the first.
class TPoligono2D : public VectorS<vector2D> {
public:
    using VectorS<vector2D>::VectorS;
    explicit TPoligono2D(const TRect4d& r);

    // The parts inside the rectangle; false when there are none. A polygon cut into
    // separate pieces stays one, its pieces joined along the rectangle's side.
    bool Inteseccion_Rect(const TRectIGd& r, VectorP<TPoligono2D>& parts) const;

    // The unit bisector of a vertex, and the one that points out of the polygon. Vertices that
    // are nearly straight or turn left (y upwards) get the perpendicular of the arriving side.
    void CalculaBisectriz(int vertex, vector2D& out) const;
    void CalculaBisectrizOut(int vertex, vector2D& out) const;

    // A point on the outline counts as inside on its left and lower sides only.
    bool Punto_Interior(const vector2D& p) const;
};

// Cuts every polygon of the list along the line y = value (horizontal) or x = value, and keeps
// what lies above or right of it (side +1), or on it and below or left (side -1).
void Corta_HorizVert(bool horizontal, double value, VectorP<TPoligono2D>& polygons, int side);

// Where the line through a and b meets such a line; false when they are parallel.
bool Interseccion_HorizVert(const vector2D& a, const vector2D& b, bool horizontal, double value,
                            vector2D& out);
