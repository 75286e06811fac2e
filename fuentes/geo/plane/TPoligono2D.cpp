/*
 * Clips polygons to a rectangle, finds the bisector at a vertex and tells whether a point lies
 * inside. Clipping makes four cuts with Corta_HorizVert, each working on the list that the former
 * one left. The outward bisector depends on the test for inner points.
 */
#include "geo/plane/TPoligono2D.h"

#include <cmath>

TPoligono2D::TPoligono2D(const TRect4d& r) : VectorS(5, 100) {
    for (const vector2D& corner : r.corner) Anyade(corner);
}

bool TPoligono2D::Inteseccion_Rect(const TRectIGd& r, VectorP<TPoligono2D>& parts) const {
    auto whole = std::make_unique<TPoligono2D>(*this);
    parts.Vacia();
    parts.Anyade(whole.release());
    Corta_HorizVert(true, r.bottom, parts, 1);
    Corta_HorizVert(true, r.top, parts, -1);
    Corta_HorizVert(false, r.left, parts, 1);
    Corta_HorizVert(false, r.right, parts, -1);
    return parts.Numero() > 0;
}

void TPoligono2D::CalculaBisectriz(int vertex, vector2D& out) const {
    int last = Numero() - 1;
    vector2D here = (*this)[vertex];
    vector2D arriving = here - (*this)[vertex > 0 ? vertex - 1 : last];
    vector2D leaving = here - (*this)[vertex < last ? vertex + 1 : 0];
    arriving.Normalizate();
    leaving.Normalizate();
    double sine = Producto_Vectorial(arriving, leaving);
    // Both vectors point to the vertex, so their sum leads away from the corner: (1, 0) and (0, 1)
    // give (0.71, 0.71). On a straight run they cancel out and leave no direction to normalize.
    out = sine < 1e-4 ? arriving.perpendicular() : arriving + leaving;
    out.Normalizate();
}

void TPoligono2D::CalculaBisectrizOut(int vertex, vector2D& out) const {
    CalculaBisectriz(vertex, out);
    if (Punto_Interior((*this)[vertex] + out * 1e-4)) out = -out;
}

bool TPoligono2D::Punto_Interior(const vector2D& p) const {
    int n = Numero();
    if (n < 3) return false;
    bool inside = false;
    for (int i = 0, before = n - 1; i < n; before = i++) {
        const vector2D &a = (*this)[before], &b = (*this)[i];
        // The lower end belongs to a side, the upper one to the next: no corner counts twice.
        if ((a.y > p.y) == (b.y > p.y)) continue;
        // The ends differ in height here, so the divisor isn't 0. The sides to the right of p are
        // counted, and an odd number means inside.
        if (p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
    }
    return inside;
}

void Corta_HorizVert(bool horizontal, double value, VectorP<TPoligono2D>& polygons, int side) {
    auto inside = [=](const vector2D& p) { return (side < 0) != ((horizontal ? p.y : p.x) > value); };
    VectorP<TPoligono2D> kept;
    for (const TPoligono2D& polygon : polygons) {
        int n = polygon.Numero();
        if (n < 2) continue;
        auto part = std::make_unique<TPoligono2D>(n + 4, 1000);
        vector2D before = polygon[n - 1], crossing;
        for (int i = 0; i < n; i++) {
            const vector2D& here = polygon[i];
            if (inside(before) != inside(here) &&
                Interseccion_HorizVert(before, here, horizontal, value, crossing))
                part->Anyade(crossing);
            // The crossing goes in before the vertex to keep the order of the outline: the square
            // (0, 0), (4, 0), (4, 4), (0, 4) cut at y = 2 with side +1 becomes (0, 2), (4, 2), (4,
            // 4), (0, 4).
            if (inside(here)) part->Anyade(here);
            before = here;
        }
        if (part->Numero() > 0) kept.Anyade(part.release());
    }
    // Swapped after the loop, which still reads the old list.
    polygons.Swap(kept);
}

bool Interseccion_HorizVert(const vector2D& a, const vector2D& b, bool horizontal, double value,
                            vector2D& out) {
    vector2D d = a - b;
    if (std::fabs(horizontal ? d.y : d.x) < 1e-6) return false;
    out = horizontal ? vector2D(d.x * (value - b.y) / d.y + b.x, value)
                     : vector2D(value, (value - b.x) * d.y / d.x + b.y);
    return true;
}
