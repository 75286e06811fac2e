/*
 * Provides vectors of three, four and five values as plain structs with public fields. The
 * arithmetic stands beside them in inline functions, which return new values and leave their
 * operands alone. Between two vectors * is the scalar product, with a number on the right it
 * scales, and Producto_Vectorial gives the vector product. The distances are built on the
 * differences.
 */
#pragma once
#include <cmath>

#include "geo/math/Vector2D.h"

// Vectors of space, and the longer ones that homogeneous matrices need.
//
// A new vector3D is (-1, -1, -1); the others start at zero.
struct vector3D {
    // A sum has to start from an explicit (0, 0, 0), or the default would put -1 into it.
    double x = -1, y = -1, z = -1;

    constexpr vector3D() = default;
    constexpr vector3D(double x, double y, double z) : x(x), y(y), z(z) {}
    constexpr vector3D(const vector2D& plane, double z) : x(plane.x), y(plane.y), z(z) {}

    // There is no range check: an index other than 0 and 1 means z.
    double& operator[](int i) { return i == 0 ? x : i == 1 ? y : z; }
    double operator[](int i) const { return i == 0 ? x : i == 1 ? y : z; }

    double norma() const { return std::sqrt(norma2()); }
    double norma2() const { return x * x + y * y + z * z; }
    bool Normalizate();  // to length 1; false and unchanged when shorter than 1e-9

    // Radians: azimuth from +x towards +y, elevation from the xy plane towards +z. An elevation of
    // pi / 2 gives (0, 0, length), up to rounding.
    void Set_Polar(double length, double azimuth, double elevation);
    vector3D Una_Perpendicular() const;  // some vector at right angles; zero for a zero vector
    vector2D vec2D() const { return {x, y}; }
};

struct vector3Df {
    float x = 0, y = 0, z = 0;

    float norma() const { return std::sqrt(x * x + y * y + z * z); }
};

struct vector4D {
    double x = 0, y = 0, z = 0, w = 0;

    double norma() const { return std::sqrt(x * x + y * y + z * z + w * w); }
    // Divides by the length over all four values, w included, so this is not the division by w of
    // homogeneous coordinates. Below 1e-9 it returns false and changes nothing.
    bool Normalizate();
};

struct vector5D {
    double x = 0, y = 0, z = 0, w = 0, v = 0;
};

inline vector3D operator+(const vector3D& a, const vector3D& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline vector3D operator-(const vector3D& a, const vector3D& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline vector3D operator-(const vector3D& a) { return {-a.x, -a.y, -a.z}; }
inline vector3D operator*(const vector3D& a, double k) { return {a.x * k, a.y * k, a.z * k}; }
inline vector3D operator/(const vector3D& a, double k) { return {a.x / k, a.y / k, a.z / k}; }
inline double operator*(const vector3D& a, const vector3D& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline double Producto_Escalar(const vector3D& a, const vector3D& b) { return a * b; }
// At right angles to both, and zero for parallel vectors. The order matters: (1, 0, 0) with (0, 1,
// 0) gives (0, 0, 1), the other way round (0, 0, -1).
inline vector3D Producto_Vectorial(const vector3D& a, const vector3D& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

inline vector3Df operator-(const vector3Df& a, const vector3Df& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}

inline vector4D operator+(const vector4D& a, const vector4D& b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z, a.w + b.w};
}
inline vector4D operator-(const vector4D& a, const vector4D& b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z, a.w - b.w};
}
inline vector4D operator*(const vector4D& a, double k) { return {a.x * k, a.y * k, a.z * k, a.w * k}; }
inline double operator*(const vector4D& a, const vector4D& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
}
inline double operator*(const vector5D& a, const vector5D& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w + a.v * b.v;
}

inline double distancia(const vector3D& a, const vector3D& b) { return (a - b).norma(); }
// In the horizontal plane only.
inline double distancia2D(const vector3D& a, const vector3D& b) { return std::hypot(a.x - b.x, a.y - b.y); }
