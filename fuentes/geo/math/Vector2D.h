#pragma once
#include <cmath>

// Points and vectors of the plane: vector2D in doubles, vector2Df in floats.
//
// vector2D is the base of the points in degrees and in UTM. A new one is (-1, -1).
// Angles are radians, counter-clockwise from +x with y growing upwards.
struct vector2D {
    double x = -1, y = -1;

    constexpr vector2D() = default;
    constexpr vector2D(double x, double y) : x(x), y(y) {}

    double& operator[](int i) { return i ? y : x; }
    double operator[](int i) const { return i ? y : x; }

    double norma() const { return std::sqrt(x * x + y * y); }
    double norma2() const { return x * x + y * y; }
    bool Normalizate();  // to length 1; false and unchanged when shorter than 1e-9

    vector2D perpendicular() const { return {y, -x}; }  // a quarter turn clockwise
    double Angulo() const { return std::atan2(y, x); }
    void Get_Polar(double& length, double& angle) const;
    void Set_Polar(double length, double angle);
    void Girate(double angle);                                // about the origin
    void Girate_Desde(const vector2D& centre, double angle);  // about centre

    // Whether the point may be drawn with 16-bit coordinates.
    bool Escala16bits() const { return std::fabs(x) <= 32000 && std::fabs(y) <= 32000; }
};

struct vector2Df {
    float x = 0, y = 0;

    float norma() const { return std::sqrt(x * x + y * y); }
};

inline vector2D operator+(const vector2D& a, const vector2D& b) { return {a.x + b.x, a.y + b.y}; }
inline vector2D operator-(const vector2D& a, const vector2D& b) { return {a.x - b.x, a.y - b.y}; }
inline vector2D operator-(const vector2D& a) { return {-a.x, -a.y}; }
inline vector2D operator*(const vector2D& a, double k) { return {a.x * k, a.y * k}; }
inline vector2D operator/(const vector2D& a, double k) { return {a.x / k, a.y / k}; }
inline double operator*(const vector2D& a, const vector2D& b) { return a.x * b.x + a.y * b.y; }
inline double Producto_Escalar(const vector2D& a, const vector2D& b) { return a * b; }
inline double Producto_Vectorial(const vector2D& a, const vector2D& b) { return a.x * b.y - a.y * b.x; }

inline vector2Df operator-(const vector2Df& a, const vector2Df& b) { return {a.x - b.x, a.y - b.y}; }
inline vector2D ToVector2Dd(const vector2Df& a) { return {a.x, a.y}; }

// Squared distances; the forms without 2 give the distance itself.
inline double Distancia2(const vector2D& a, const vector2D& b) { return (a - b).norma2(); }
inline double Distancia2f(const vector2D& a, const vector2D& b) { return (a - b).norma2(); }
inline float Distancia2f(const vector2Df& a, const vector2Df& b) {
    vector2Df d = a - b;
    return d.x * d.x + d.y * d.y;
}
inline double distancia(const vector2D& a, const vector2D& b) { return (a - b).norma(); }
inline double distancia2D(const vector2D& a, const vector2D& b) { return (a - b).norma(); }
inline double distancia(const vector2Df& a, const vector2Df& b) {
    return std::sqrt(double{Distancia2f(a, b)});
}

// The direction from a to b in degrees, in (-180, 180]; 0 for points that all but coincide.
double angulo(const vector2D& a, const vector2D& b);

// Bring an angle into [-pi, pi] or [0, 2 pi] by whole turns; the ends themselves stay.
void Normaliza_Angulo_Radianes(float& angle);
void Normaliza_Angulo_Radianes_0_2PI(double& angle);
