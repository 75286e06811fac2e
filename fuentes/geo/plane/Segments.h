#pragma once
#include "geo/math/Vector2D.h"
#include "geo/math/Vector3D.h"

// Segments, lines and planes, and how they meet.
//
// Hit-testing, clipping and simplification rely on the codes and tolerances here.
// A segment runs from origen to origen + direccion; direccion is as long as the segment.
struct segmento2D {
    vector2D origen, direccion;

    segmento2D() = default;
    segmento2D(const vector2D& source, const vector2D& direction) : origen(source), direccion(direction) {}

    vector2D Final() const { return origen + direccion; }
    void SetExtremos(const vector2D& a, const vector2D& b);
    void SetExtremos(const vector2Df& a, const vector2Df& b);
    void SetPolar(const vector2D& origin, double length, double angle);

    // The foot of the perpendicular from p to the line; true when it lies inside the segment.
    bool Proyeccion(const vector2D& p, vector2D& foot) const;
    // On a screen (y downwards): p lies to the right when one looks along the segment.
    bool Esta_Derecha(const vector2D& p) const;
};

struct segmento3D {
    vector3D origen, direccion;

    void SetExtremos(const vector3D& a, const vector3D& b);
    void SetPuntDir(const vector3D& point, const vector3D& direction);

    // Two planes m·X + d = 0 that meet in the segment's line.
    void GetEcuaciones(vector3D& m1, double& d1, vector3D& m2, double& d2) const;
    vector3D Proyeccion(const vector3D& p) const;  // the foot of the perpendicular on the line
    // Becomes the shortest segment from the line of s1 to that of s2; false for parallel lines.
    bool Create_Perpendicular_a(const segmento3D& s1, const segmento3D& s2);
};

struct TPlano3D {
    vector3D punto, normal;  // the normal may have any length

    TPlano3D() = default;
    TPlano3D(const vector3D& point, const vector3D& normal) : punto(point), normal(normal) {}
    TPlano3D(const vector3D& p1, const vector3D& p2, const vector3D& p3);

    void GetEcuacion(vector3D& n, double& d) const;  // n·X + d = 0 with n of length 1
};

// Where p lies with respect to a and b: 0 outside, 1 between them, 2 at an end.
// A tolerance of 0 or less means the usual one.
int Punto_Entre_Medio(const vector2D& a, const vector2D& p, const vector2D& b, double tol);

// 0: parallel, or one has no length (out not written). 1: they cross inside both.
// 2: their lines cross outside a segment. 3: they touch at an end.
// Parallel segments that share an end within a positive tolerance give 3.
int Interseccion(const segmento2D& s1, const segmento2D& s2, vector2D& out, double tol);

bool Alineados(const segmento2D& s1, const segmento2D& s2);  // s2 starts on the line of s1
double Separacion_Lineas_Paralelas(const segmento2D& s1, const segmento2D& s2);

// To the infinite line of s.
double Distancia_Punto_LineaI(const vector2D& p, const segmento2D& s);
double Distancia_Punto_LineaI(const vector3D& p, const segmento3D& s);

// To the segment when the foot lies strictly inside it (foot may be null), else -1.
double Distancia_Punto_Segmento(const vector2D& p, const vector2D& a, const vector2D& b, vector2D* foot);
double Distancia_Punto_Segmento(const vector2D& p, const segmento2D& s, vector2D* foot);
// To the segment, or to its nearer end.
double Distancia_Punto_Segmento_X(const vector2D& p, const segmento2D& s);

// The circle has the centre q and the radius r. The segment's form counts the points on it, p1 first;
// the line's is for the infinite line.
bool Interseccion_Linea_Circulo(const segmento2D& s, const vector2D& q, double r, vector2D& p1, vector2D& p2);
int Interseccion_Segmento_Circulo(const segmento2D& s, const vector2D& q, double r, vector2D& p1,
                                  vector2D& p2);

// Where the line through a and b meets the plane; false when they are parallel.
bool Interseccion_Plano_Linea(const TPlano3D& plane, const vector3D& a, const vector3D& b, vector3D& out);
