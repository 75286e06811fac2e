#pragma once
#include "geo/math/Vector2D.h"
#include "geo/math/Vector3D.h"
#include "geo/plane/TRectIG.h"

// The small matrices of drawing and views. All are values; a new one is the identity.
//
// Rows first. They act on column vectors: the translation lies in the last column,
// and a * b applies b first. Inversa answers false for a singular matrix and then
// leaves out as it was.
struct TMatriz2 {
    double m[2][2] = {{1, 0}, {0, 1}};

    void SetIdentidad() { *this = {}; }
    void Set_Fila(int i, const vector2D& v);
    double Determinante() const { return m[0][0] * m[1][1] - m[0][1] * m[1][0]; }
    bool Inversa(TMatriz2& out) const;
};
vector2D operator*(const TMatriz2& a, const vector2D& v);
TMatriz2 operator*(const TMatriz2& a, double k);

// Transforms of the plane. With projective set, a point is divided by its third coordinate.
struct TMatriz3 {
    double m[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    int projective = 0;

    void SetIdentidad() { *this = {}; }
    vector3D fila(int i) const { return {m[i][0], m[i][1], m[i][2]}; }
    vector3D columna(int i) const { return {m[0][i], m[1][i], m[2][i]}; }
    void Set_Fila(int i, const vector3D& v);
    void Set_Columna(int i, const vector3D& v);
    void Set_Fila_2D(int i, const vector2D& v, double c) { Set_Fila(i, {v.x, v.y, c}); }
    void llena2D(const vector2D& a, const vector2D& b);  // the upper parts of the first two columns

    TMatriz3 operator*(const TMatriz3& b) const;  // projective when either is
    TMatriz3& operator*=(const TMatriz3& b) { return *this = *this * b; }
    TMatriz3 operator-(const TMatriz3& b) const;  // never projective
    TMatriz3 operator*(double k) const;
    vector3D operator*(const vector3D& v) const {
        return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
                m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
    }
    vector2D operator*(const vector2D& p) const {
        double x = m[0][0] * p.x + m[0][1] * p.y + m[0][2];
        double y = m[1][0] * p.x + m[1][1] * p.y + m[1][2];
        if (!projective) return {x, y};
        double w = m[2][0] * p.x + m[2][1] * p.y + m[2][2];
        return {x / w, y / w};
    }
    vector2D cvarT(const vector2D& p) const { return *this * p; }

    TMatriz2 Submatriz(int i, int j) const;  // without row i and column j
    TMatriz3 Transpuesta() const;
    double Determinante() const;
    bool Inversa(TMatriz3& out) const;  // out keeps its own projective
};

// Solves m·x = b; false, with x untouched, when m is singular.
bool Resuelve_Sistema(const TMatriz3& m, const vector3D& b, vector3D& x);

// Transforms of space.
struct TMatriz4 {
    double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    void SetIdentidad() { *this = {}; }
    vector4D fila(int i) const { return {m[i][0], m[i][1], m[i][2], m[i][3]}; }
    vector4D columna(int i) const { return {m[0][i], m[1][i], m[2][i], m[3][i]}; }
    void Set_Fila(int i, const vector4D& v);

    TMatriz4 operator*(const TMatriz4& b) const;
    TMatriz4& operator*=(const TMatriz4& b) { return *this = *this * b; }
    TMatriz4 operator*(double k) const;
    vector4D operator*(const vector4D& v) const {
        return {fila(0) * v, fila(1) * v, fila(2) * v, fila(3) * v};
    }
    vector3D operator*(const vector3D& p) const {  // without division
        vector4D v{p.x, p.y, p.z, 1};
        return {fila(0) * v, fila(1) * v, fila(2) * v};
    }
    bool Inversa(TMatriz4& out) const;

    // 16 numbers column by column, as OpenGL takes them; llena16h writes row by row.
    void llena16(double* out) const;
    void llena16f(float* out) const;
    void llena16h(double* out) const;
    void Lee16(const double* in);

    // The plane part: rows and columns 0, 1 and 3.
    void SubMatrix3x3_xyt(TMatriz3& out) const;
    void Lee_SubMatrix3(const TMatriz3& in, int = 0, int = 0);
};

struct TMatriz5 {
    double m[5][5] = {{1, 0, 0, 0, 0}, {0, 1, 0, 0, 0}, {0, 0, 1, 0, 0}, {0, 0, 0, 1, 0}, {0, 0, 0, 0, 1}};

    void SetIdentidad() { *this = {}; }
    vector5D fila(int i) const { return {m[i][0], m[i][1], m[i][2], m[i][3], m[i][4]}; }
    vector5D columna(int i) const { return {m[0][i], m[1][i], m[2][i], m[3][i], m[4][i]}; }

    TMatriz5 operator*(const TMatriz5& b) const;
    TMatriz5& operator*=(const TMatriz5& b) { return *this = *this * b; }
    vector5D operator*(const vector5D& v) const;
    vector3D operator*(const vector4D& p) const;     // without division
    void Importa(const TMatriz4& a);                 // leaves the last row and column
    bool Inversa(TMatriz5&) const { return false; }  // 5 x 5 matrices are never inverted
};

// Constructors of particular matrices. Angles in radians, counter-clockwise with y upwards.
struct TMatriz3Desp : TMatriz3 {
    explicit TMatriz3Desp(const vector2D& v);
};
struct TMatriz3Giro : TMatriz3 {
    explicit TMatriz3Giro(double angle);
};
struct TMatrizEscala : TMatriz3 {
    explicit TMatrizEscala(double k);
};
// Maps src onto dst: centre on centre, width on width, turned by the angle.
struct TMatriz3RodAdv : TMatriz3 {
    TMatriz3RodAdv(const TRectIG& dst, const TRectIG& src, float angle);
};
// Turns src and zooms it by k about p; out is where its rectangle lies before the turn.
struct TMatriz3RodAvd2 : TMatriz3 {
    TMatriz3RodAvd2(const TPointIG& p, const TRectIG& src, float angle, float k, TRectIG& out);
};

struct TMatriz4Desp : TMatriz4 {
    explicit TMatriz4Desp(const vector3D& v);
};
struct TMatriz4Giro : TMatriz4 {
    // About x (0), y (1) or z (2). About y it turns x towards z.
    TMatriz4Giro(int axis, double angle);
    TMatriz4Giro(const vector3D& unitAxis, double angle);
    TMatriz4Giro(const vector3D& p1, const vector3D& p2, double angle);  // about the line through both
};
struct TMatriz4Escala : TMatriz4 {
    explicit TMatriz4Escala(double k);
};

struct TMatriz5Desp : TMatriz5 {
    explicit TMatriz5Desp(const vector3D& v);
};
struct TMatriz5Giro : TMatriz5 {
    TMatriz5Giro(int plane, double angle);  // 0: yz, 1: xz, 2: yw, any other: xw
};
struct TMatriz5Escala : TMatriz5 {
    explicit TMatriz5Escala(double k);
};

// A transform of the plane in fixed point, for fast blits. Set shift and one before use.
struct TMatriz3int {
    int m[9] = {};
    int shift = 16;   // fractional bits
    int one = 65536;  // what stands for 1.0

    void SetIdentidad();
    void LeeMatriz3(const TMatriz3& a);
    // The scale and translation that take src to dst; false when either has no area.
    bool CalcMatrixRectToRect(const TRectIG& dst, const TRectIG& src);
    TPointIG cvar(const TPointIG& p) const;
    void cvar(const TRectIG& r, TRectIG& out) const;  // the rectangle around the turned one
};
