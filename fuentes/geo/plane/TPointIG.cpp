/*
 * Lengths and point-to-segment distances for pixel positions, computed in 64 bits or double and
 * rounded to int at the end. Distancia_Punto_Segmento_i finds the foot and lets
 * Punto_Entre_Medio_i decide whether it lies inside.
 */
#include "geo/plane/TPointIG.h"

#include "geo/math/IntegerMath.h"

// At the lowest int each square is 2^62 and their sum overflows int64_t, hence the saturated
// addition.
int TPointIG::norma() const { return SaturateInt(IsqrtR64(AddSaturated(int64_t{x} * x, int64_t{y} * y))); }

int Punto_Entre_Medio_i(const TPointIG& a, const TPointIG& p, const TPointIG& b, int tol) {
    int64_t margin = 100, end = 1000;
    if (a == b && a.y > -100 && a.y < 100) margin = end = 0;
    // Replaces the reach round the ends, measured as |dx| + |dy|; the margin for the dot product
    // stays.
    if (tol > 0) end = tol;
    if (Distancia2_64(a, p) < end || Distancia2_64(b, p) < end) return 2;
    int64_t dot = Producto_Escalar_i(b - p, a - p);
    return dot < -margin ? 1 : dot < margin ? 2 : 0;
}

int Distancia_Punto_Segmento_i(const TPointIG& p, const TPointIG& a, const TPointIG& b, TPointIG* foot) {
    vector2D toP = p.vec2D() - b.vec2D(), toA = a.vec2D() - b.vec2D();
    double lengthP = toP.norma(), lengthA = toA.norma();
    if (lengthA < 0.5) {
        if (foot) *foot = a;
        return RoundIntI(lengthP);
    }
    if (lengthP < 0.5) {
        if (foot) *foot = b;
        return 0;
    }

    double off = std::fabs(Producto_Vectorial(toP, toA)) / lengthA;  // from p to the line
    TPointIG nearest = p;
    // The quotient is the sine of the angle at b. When it is this small, p counts as on the line
    // and is its own foot.
    if (off / lengthP <= 255 / 4294967296.0) {
        off = 0;
    } else {
        vector2D f = b.vec2D() + toA * (toP * toA / toA.norma2());
        nearest = {RoundIntI(f.x), RoundIntI(f.y)};
        if (foot) *foot = nearest;
    }
    if (Punto_Entre_Medio_i(a, nearest, b, -1) != 1) return -1;
    if (foot) *foot = nearest;
    return RoundIntI(off);
}

int Distancia_Punto_Segmento_X_i(const TPointIG& p, const TPointIG& a, const TPointIG& b) {
    int inside = Distancia_Punto_Segmento_i(p, a, b, nullptr);
    return inside >= 0 ? inside : min_i(Distancia2(p, a), Distancia2(p, b));
}
