#pragma once
#include "base/Vectors.h"
#include "geo/plane/Segments.h"

// A polyline of the plane that owns its points.
class TPoliLinea2D : public VectorP<vector2D> {
public:
    void Anyade(const vector2D& p) { VectorP::Anyade(new vector2D(p)); }
    TPoliLinea2D& operator<<(const TPoliLinea2D& other);  // appends its points
    void Cierrate();                                      // appends the first point again

    // How many of its segments s crosses, at most 2: the search ends at the second.
    int Interseccion2(const segmento2D& s, vector2D& out1, vector2D& out2) const;
};

// The first place where s crosses the polyline or touches it at an end.
bool Interseccion(const TPoliLinea2D& line, const segmento2D& s, vector2D& out);
