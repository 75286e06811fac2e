/*
 * Joins polylines and finds where a segment meets them, testing it against one side after the
 * other with the Interseccion of two segments.
 */
#include "geo/plane/TPoliLinea2D.h"

TPoliLinea2D& TPoliLinea2D::operator<<(const TPoliLinea2D& other) {
    // n is read before the loop, so a polyline appended to itself doesn't grow without end.
    for (int i = 0, n = other.Numero(); i < n; i++)
        if (other.Existe(i)) Anyade(other[i]);
    return *this;
}

void TPoliLinea2D::Cierrate() {
    if (Numero() > 0) Anyade((*this)[0]);
}

int TPoliLinea2D::Interseccion2(const segmento2D& s, vector2D& out1, vector2D& out2) const {
    int found = 0;
    for (int i = 1; i < Numero() && found < 2; i++) {
        vector2D crossing;
        segmento2D side((*this)[i - 1], (*this)[i] - (*this)[i - 1]);
        // Touching at an end gives 3 and isn't counted.
        if (Interseccion(side, s, crossing, -1) == 1) (found++ ? out2 : out1) = crossing;
    }
    return found;
}

bool Interseccion(const TPoliLinea2D& line, const segmento2D& s, vector2D& out) {
    for (int i = 1; i < line.Numero(); i++) {
        int code = Interseccion({line[i - 1], line[i] - line[i - 1]}, s, out, -1);
        if (code == 1 || code == 3) return true;
    }
    return false;
}
