/*
 * Geometry of segments, lines and planes in double precision. In the plane, a foot or a crossing
 * is first found on the infinite line, and Punto_Entre_Medio then decides whether it lies within
 * the segment. In space, a line is turned into two planes, and Interseccion_Plano_Linea solves
 * these together with a third plane as a 3x3 system; projections and distances in space go through
 * it. Nothing is kept between calls.
 */
#include "geo/plane/Segments.h"

#include <algorithm>

#include "geo/math/Matrices.h"

namespace {
// The foot of the perpendicular from p on the line of s; false when s has no length.
bool Foot(const vector2D& p, const segmento2D& s, vector2D& foot) {
    double length2 = s.direccion.norma2();
    // The length is squared, so one below 1e-9 counts as none. foot then keeps what the caller put
    // there, which Distancia_Punto_LineaI relies on.
    if (length2 < 1e-18) return false;
    foot = s.origen + s.direccion * ((p - s.origen) * s.direccion / length2);
    return true;
}

double Manhattan(const vector2D& a, const vector2D& b) { return std::fabs(a.x - b.x) + std::fabs(a.y - b.y); }
}  // namespace

void segmento2D::SetExtremos(const vector2D& a, const vector2D& b) {
    origen = a;
    direccion = b - a;
}

void segmento2D::SetExtremos(const vector2Df& a, const vector2Df& b) {
    origen = ToVector2Dd(a);
    direccion = ToVector2Dd(b - a);
}

void segmento2D::SetPolar(const vector2D& origin, double length, double angle) {
    origen = origin;
    direccion.Set_Polar(length, angle);
}

bool segmento2D::Proyeccion(const vector2D& p, vector2D& foot) const {
    // Foot writes nothing for a segment without length, so foot gets a value first. A foot outside
    // the segment is still written, together with false.
    foot = {0, 0};
    return Foot(p, *this, foot) && Punto_Entre_Medio(origen, foot, Final(), -1) == 1;
}

bool segmento2D::Esta_Derecha(const vector2D& p) const {
    return Producto_Vectorial(direccion, p - origen) > 1e-9;
}

int Punto_Entre_Medio(const vector2D& a, const vector2D& p, const vector2D& b, double tol) {
    bool small = Distancia2(a, b) < 1 && std::fabs(a.y) < 100;  // degrees rather than metres
    double margin = small ? 1e-12 : 1e-5;
    if (tol <= 0) tol = small ? 1e-18 : 1e-10;
    if (Manhattan(a, p) < tol || Manhattan(b, p) < tol) return 2;
    // Between the ends the two vectors point opposite ways: with a = 0 and b = 10 on an axis, p =
    // 4 gives -4 * 6 = -24 and p = 12 gives -12 * -2 = 24. This tells the place along the line
    // alone, so p must already lie on it.
    double dot = (a - p) * (b - p);
    return dot < -margin ? 1 : dot < margin ? 2 : 0;
}

int Interseccion(const segmento2D& s1, const segmento2D& s2, vector2D& out, double tol) {
    const vector2D &o1 = s1.origen, &d1 = s1.direccion, &o2 = s2.origen, &d2 = s2.direccion;
    double length1 = d1.norma(), length2 = d2.norma();
    if (length1 < 1e-9 || length2 < 1e-9) return 0;

    vector2D e1 = s1.Final(), e2 = s2.Final();
    double determinant = d1.y * d2.x - d1.x * d2.y;
    // Both tests must hold: the second divides by the lengths and so compares the sine of the
    // angle, which keeps short segments that cross at a clear angle from passing as parallel.
    if (std::fabs(determinant) < 1e-8 && std::fabs(determinant) / (length1 * length2) < 1e-9) {
        // With tol at 0 or less no comparison succeeds, so parallel segments give 0 even when they
        // share an end.
        if (tol > distancia(o1, o2) || tol > distancia(o1, e2))
            out = o1;
        else if (tol > distancia(e1, e2) || tol > distancia(e1, o2))
            out = e1;
        else
            return 0;
        return 3;
    }

    vector2D from2 = o1 - o2;
    // With s1 from (0, 0) along (4, 0) and s2 from (1, -1) along (0, 2), the determinant is -8 and
    // the numerator -2: the crossing lies 0.25 along s1, at (1, 0).
    out = o1 + d1 * ((from2.x * d2.y - from2.y * d2.x) / determinant);
    int on1 = Punto_Entre_Medio(o1, out, e1, tol), on2 = Punto_Entre_Medio(o2, out, e2, tol);
    if (on1 == 0 || on2 == 0) return 2;
    return on1 == 2 || on2 == 2 ? 3 : 1;
}

bool Alineados(const segmento2D& s1, const segmento2D& s2) {
    // The product grows with the length of s1, so the sideways offset allowed shrinks: 1e-6 at
    // length 1, 1e-9 at length 1000. The direction of s2 plays no part.
    return std::fabs(Producto_Vectorial(s2.origen - s1.origen, s1.direccion)) < 1e-6;
}

double Separacion_Lineas_Paralelas(const segmento2D& s1, const segmento2D& s2) {
    return Distancia_Punto_LineaI(s1.origen, s2);
}

double Distancia_Punto_LineaI(const vector2D& p, const segmento2D& s) {
    // Stands as the answer when s has no length: the distance is then the one to its origin.
    vector2D foot = s.origen;
    Foot(p, s, foot);
    return distancia(p, foot);
}

double Distancia_Punto_LineaI(const vector3D& p, const segmento3D& s) {
    vector3D foot = s.origen;
    Interseccion_Plano_Linea({p, s.direccion}, s.origen, s.origen + s.direccion, foot);
    return distancia(p, foot);
}

double Distancia_Punto_Segmento(const vector2D& p, const vector2D& a, const vector2D& b, vector2D* foot) {
    vector2D toP = b - p, toA = b - a;
    double lengthP = toP.norma(), lengthA = toA.norma();
    if (lengthA < 1e-5 || lengthP < 1e-5) {
        bool point = lengthA < 1e-5;
        if (foot) *foot = point ? a : b;
        return point ? lengthP : 0;
    }

    double sine = std::fabs(Producto_Vectorial(toP, toA)) / (lengthP * lengthA);
    if (sine < 1e-6) {
        // For p on the line, foot is written only when p lies strictly between the ends; further
        // down it is written before that test.
        if (Punto_Entre_Medio(a, p, b, -1) != 1) return -1;
        if (foot) *foot = p;
        return 0;
    }
    // With a = (0, 0), b = (10, 0) and p = (6, 3), toP is (4, -3) and the sine 30 / (5 * 10) =
    // 0.6. The foot is b - toA * 0.4 = (6, 0), the distance 5 * 0.6 = 3.
    vector2D nearest = b - toA * (toP * toA / (lengthA * lengthA));
    if (foot) *foot = nearest;
    return Punto_Entre_Medio(a, nearest, b, -1) == 1 ? lengthP * sine : -1;
}

double Distancia_Punto_Segmento(const vector2D& p, const segmento2D& s, vector2D* foot) {
    return Distancia_Punto_Segmento(p, s.origen, s.Final(), foot);
}

double Distancia_Punto_Segmento_X(const vector2D& p, const segmento2D& s) {
    double inside = Distancia_Punto_Segmento(p, s, nullptr);
    return inside > -0.1 ? inside : std::min(distancia(p, s.origen), distancia(p, s.Final()));
}

bool Interseccion_Linea_Circulo(const segmento2D& s, const vector2D& q, double r, vector2D& p1,
                                vector2D& p2) {
    double length = s.direccion.norma();
    vector2D foot;
    if (length < 1e-4 || !Foot(q, s, foot)) return false;
    double half2 = r * r - Distancia2(foot, q);
    if (r < 0 || half2 < 0) return false;
    vector2D half = s.direccion * (std::sqrt(half2) / length);
    p1 = foot + half;
    p2 = foot - half;
    return true;
}

int Interseccion_Segmento_Circulo(const segmento2D& s, const vector2D& q, double r, vector2D& p1,
                                  vector2D& p2) {
    if (!Interseccion_Linea_Circulo(s, q, r, p1, p2)) return 0;
    bool on1 = Punto_Entre_Medio(s.origen, p1, s.Final(), -1) != 0;
    bool on2 = Punto_Entre_Medio(s.origen, p2, s.Final(), -1) != 0;
    // p1 lies further along the segment than p2. When just p2 is on it, it moves to p1, so that a
    // count of 1 refers to p1.
    if (!on1 && on2) p1 = p2;
    return on1 + on2;
}

void segmento3D::SetExtremos(const vector3D& a, const vector3D& b) {
    origen = a;
    direccion = b - a;
}

void segmento3D::SetPuntDir(const vector3D& point, const vector3D& direction) {
    origen = point;
    direccion = direction;
}

void segmento3D::GetEcuaciones(vector3D& m1, double& d1, vector3D& m2, double& d2) const {
    m1 = direccion.Una_Perpendicular();
    m2 = Producto_Vectorial(m1, direccion);
    m1.Normalizate();
    m2.Normalizate();
    // Taken after the normals are scaled, or origen would no longer satisfy the equations.
    d1 = -(m1 * origen);
    d2 = -(m2 * origen);
}

vector3D segmento3D::Proyeccion(const vector3D& p) const {
    vector3D foot = p;
    Interseccion_Plano_Linea({p, direccion}, origen, origen + direccion, foot);
    return foot;
}

bool segmento3D::Create_Perpendicular_a(const segmento3D& s1, const segmento3D& s2) {
    const vector3D &o1 = s1.origen, &d1 = s1.direccion, &o2 = s2.origen, &d2 = s2.direccion;
    TMatriz2 system, inverse;
    // The joining vector must be perpendicular to both directions, which gives two equations; t.x
    // is the place along s2, t.y the one along s1. The determinant is the squared length of the
    // cross product of d1 and d2, so it vanishes for parallel lines.
    system.Set_Fila(0, {d1 * d2, -(d1 * d1)});
    system.Set_Fila(1, {d2 * d2, -(d1 * d2)});
    if (!system.Inversa(inverse)) return false;
    vector2D t = inverse * vector2D(d1 * (o1 - o2), d2 * (o1 - o2));
    vector3D start = o1 + d1 * t.y, end = o2 + d2 * t.x;
    SetExtremos(start, end);
    return true;
}

TPlano3D::TPlano3D(const vector3D& p1, const vector3D& p2, const vector3D& p3)
    : punto(p1), normal(Producto_Vectorial(p2 - p1, p3 - p1)) {}

void TPlano3D::GetEcuacion(vector3D& n, double& d) const {
    n = normal;
    n.Normalizate();
    d = -(n * punto);
}

bool Interseccion_Plano_Linea(const TPlano3D& plane, const vector3D& a, const vector3D& b, vector3D& out) {
    segmento3D line;
    line.SetExtremos(a, b);
    vector3D n, m1, m2, right;
    plane.GetEcuacion(n, right.x);
    line.GetEcuaciones(m1, right.y, m2, right.z);
    // Each row states n·X = -d for one plane, so the solution is the point common to the three. A
    // line parallel to the plane makes the rows dependent, and there is no inverse.
    TMatriz3 system, inverse;
    system.Set_Fila(0, n);
    system.Set_Fila(1, m1);
    system.Set_Fila(2, m2);
    if (!system.Inversa(inverse)) return false;
    out = inverse * -right;
    return true;
}
