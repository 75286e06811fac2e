#pragma once
#include <cstdlib>

#include "geo/math/Rounding.h"
#include "geo/math/Vector2D.h"

// A position in pixels, and sizes. Sums that leave the range of int stay at its end,
// so that a point far outside the screen never comes back on the other side.
struct TPointIG {
    int x = 0, y = 0;

    constexpr TPointIG() = default;
    constexpr TPointIG(int x, int y) : x(x), y(y) {}
    explicit constexpr TPointIG(const vector2D& v) : x(TruncInt(v.x)), y(TruncInt(v.y)) {}

    constexpr vector2D vec2D() const { return {double(x), double(y)}; }

    constexpr TPointIG& operator+=(const TPointIG& o) {
        return *this = {SaturateInt(int64_t{x} + o.x), SaturateInt(int64_t{y} + o.y)};
    }
    constexpr TPointIG& operator-=(const TPointIG& o) {
        return *this = {SaturateInt(int64_t{x} - o.x), SaturateInt(int64_t{y} - o.y)};
    }
    constexpr TPointIG& operator*=(double k) { return *this = {TruncInt(x * k), TruncInt(y * k)}; }
    constexpr bool operator==(const TPointIG&) const = default;

    double Modulo() const { return vec2D().norma(); }
    int norma() const;  // the length, to the nearest whole number
    constexpr int norma2() const { return SaturateInt(AddSaturated(int64_t{x} * x, int64_t{y} * y)); }

    // Whether the point may be drawn with 16-bit coordinates.
    constexpr bool Escala16bits() const { return x >= -32000 && x <= 32000 && y >= -32000 && y <= 32000; }
};

constexpr TPointIG operator+(TPointIG a, const TPointIG& b) { return a += b; }
constexpr TPointIG operator-(TPointIG a, const TPointIG& b) { return a -= b; }
constexpr TPointIG operator*(TPointIG a, double k) { return a *= k; }

struct TSizeIG {
    int cx = 0, cy = 0;

    constexpr bool operator==(const TSizeIG&) const = default;
};

struct TSizeIGd {
    double cx = 0, cy = 0;
};

// Distancia2 and Distancia2f: squared. DistanciaTx and Distancia2_64: |dx| + |dy|, not squared.
constexpr int Distancia2(const TPointIG& a, const TPointIG& b) { return (a - b).norma2(); }
inline double Distancia2f(const TPointIG& a, const TPointIG& b) { return Distancia2f(a.vec2D(), b.vec2D()); }
constexpr int64_t Distancia2_64(const TPointIG& a, const TPointIG& b) {
    int64_t dx = int64_t{a.x} - b.x, dy = int64_t{a.y} - b.y;
    return (dx < 0 ? -dx : dx) + (dy < 0 ? -dy : dy);
}
constexpr int DistanciaTx(const TPointIG& a, const TPointIG& b) { return SaturateInt(Distancia2_64(a, b)); }

constexpr int64_t Producto_Escalar_i(const TPointIG& a, const TPointIG& b) {
    return AddSaturated(int64_t{a.x} * b.x, int64_t{a.y} * b.y);
}
constexpr int64_t Producto_Vectorial_i(const TPointIG& a, const TPointIG& b) {
    return AddSaturated(int64_t{a.x} * b.y, -(int64_t{a.y} * b.x));
}

// Where p lies with respect to a and b: 0 outside, 1 between them, 2 at an end.
int Punto_Entre_Medio_i(const TPointIG& a, const TPointIG& p, const TPointIG& b, int tol);

// The distance from p to the segment ab, with the foot of the perpendicular when asked for;
// -1 when the foot doesn't lie inside the segment.
int Distancia_Punto_Segmento_i(const TPointIG& p, const TPointIG& a, const TPointIG& b, TPointIG* foot);

// The same, but the SQUARED distance to the nearer end when the foot lies outside.
int Distancia_Punto_Segmento_X_i(const TPointIG& p, const TPointIG& a, const TPointIG& b);
