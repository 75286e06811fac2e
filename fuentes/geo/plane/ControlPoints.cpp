/*
 * Finds the transformation that takes given points to their targets. Crea_Matriz_Transf starts
 * with the method that has the most freedom and falls back: Projective for four pairs, Affine over
 * all, Affine over the first three, at last a turn or two scales from the first two. TNorma
 * rescales points for the calculation, and its matrices bring the result back to the given
 * coordinates. Crea_Matriz_Transf3_3D_2D first expresses three points of space in their own plane,
 * then goes the same way.
 */
#include "geo/plane/ControlPoints.h"

#include <algorithm>

#include "files/Warning_VarnoGPS.h"
#include "geo/math/TMatrizNM.h"

namespace {

// Moves the middle of the points to the origin and makes them about 1 large, so that the sums keep their
// digits.
struct TNorma {
    vector2D centre{0, 0};
    double k = 1;

    TNorma(int n, const vector2D* p) {
        double radius = 0;
        // Adding differences from the first point keeps digits that large coordinates would lose.
        // At least one point is needed.
        for (int i = 0; i < n; i++) centre = centre + (p[i] - p[0]) / n;
        centre = centre + p[0];
        for (int i = 0; i < n; i++) radius = std::max(radius, distancia(p[i], centre));
        if (radius > 0) k = 1 / radius;
    }
    vector2D operator()(const vector2D& p) const { return (p - centre) * k; }
    // The right-hand factor acts first: shift, then scale, as in operator().
    TMatriz3 Forward() const { return TMatrizEscala(k) * TMatriz3Desp(-centre); }
    TMatriz3 Back() const { return TMatriz3Desp(centre) * TMatrizEscala(1 / k); }
};

// The affine transformation with the least squares of errors; false when the points lie in a line.
bool Affine(int n, const vector2D* source, const vector2D* target, TMatriz3& m) {
    const TNorma norm(n, source);
    TMatriz3 N, inverse;
    vector3D bx(0, 0, 0), by(0, 0, 0);
    N.m[0][0] = N.m[1][1] = N.m[2][2] = 0;
    for (int k = 0; k < n; k++) {
        const vector3D row(norm(source[k]), 1);
        for (int i = 0; i < 3; i++)
            for (int j = 0; j < 3; j++) N.m[i][j] += row[i] * row[j];
        // Targets count from the first one, which the shift in the final product adds again.
        bx = bx + row * (target[k].x - target[0].x);
        by = by + row * (target[k].y - target[0].y);
    }
    if (!N.Inversa(inverse)) return false;
    TMatriz3 a;
    a.Set_Fila(0, inverse * bx);
    a.Set_Fila(1, inverse * by);
    m = TMatriz3Desp(target[0]) * a * norm.Forward();
    return true;
}

// Through four pairs: two equations each for the nine elements, whose common factor stays free.
bool Projective(const vector2D* source, const vector2D* target, TMatriz3& m) {
    const TNorma from(4, source), to(4, target);
    TMatriz3 h;
    double A[72], u[64], v[81];
    for (int i = 0; i < 4; i++) {
        const vector2D p = from(source[i]), q = to(target[i]);
        // With w = h6 p.x + h7 p.y + h8, the first row states q.y w = h3 p.x + h4 p.y + h5, the
        // second q.x w = h0 p.x + h1 p.y + h2.
        const double rows[18] = {0,   0,   0, -p.x, -p.y, -1, p.x * q.y,  p.y * q.y,  q.y,
                                 p.x, p.y, 1, 0,    0,    0,  -p.x * q.x, -p.y * q.x, -q.x};
        std::copy_n(rows, 18, A + 18 * i);
    }
    if (!dluav(A, 8, 9, u, v, 1e-14)) return false;
    // Row 8 of v, starting at 8 * 9 = 72, is the solution of the eight equations.
    std::copy_n(v + 72, 9, &h.m[0][0]);
    h = to.Back() * h * from.Forward();
    // The last element is the divisor at the source origin. Near zero it can't be made 1 without
    // blowing up the others.
    if (std::fabs(h.m[2][2]) > 1e-12 * (std::fabs(h.m[2][0]) + std::fabs(h.m[2][1]))) h = h * (1 / h.m[2][2]);
    h.projective = 1;
    double size = 0;
    for (int i = 1; i < 4; i++) size = std::max(size, distancia(target[i], target[0]));
    for (int i = 0; i < 4; i++)
        if (!(distancia(h * source[i], target[i]) <= 1e-6 * size)) return false;
    m = h;
    return true;
}

}  // namespace

bool Verifica_No_Linealidad_3(const vector2D* p) {
    vector2D d01 = p[0] - p[1], d12 = p[1] - p[2];
    const double side01 = d01.norma(), side12 = d12.norma();
    const double largest = std::max({side01, side12, distancia(p[0], p[2])});
    if (!(largest >= 1e-9) || side01 < 0.001 * largest || side12 < 0.001 * largest) return false;
    // The sine between two sides: (0, 0), (1, 0), (2, 0.0005) give 0.0005 and count as a line.
    return std::fabs(Producto_Vectorial(d01 / side01, d12 / side12)) >= 0.001;
}

bool Puntos_Horiz_o_Vert_2(const vector2D* p) {
    vector2D d = p[0] - p[1];
    // Sine times cosine below 0.01 means within about 0.57 degrees of an axis. Coinciding points
    // count as well.
    return !d.Normalizate() || std::fabs(d.x * d.y) < 0.01;
}

// As complex numbers: q = (a + bi) p + t.
bool Crea_Matriz_Transf2_Girando(const vector2D* p, const vector2D* q, TMatriz3& m) {
    const vector2D d = p[1] - p[0], e = q[1] - q[0];
    const double n = d.norma2();
    if (!(n > 0)) return false;
    // For d = (1, 0) and e = (0, 2), a = 0 and b = 2: a quarter turn at twice the size.
    const double a = d * e / n, b = Producto_Vectorial(d, e) / n;
    m = {};
    m.Set_Fila(0, {a, -b, q[0].x - a * p[0].x + b * p[0].y});
    m.Set_Fila(1, {b, a, q[0].y - b * p[0].x - a * p[0].y});
    return true;
}

bool Crea_Matriz_Transf(int n, const vector2D* p, const vector2D* q, TModiTransf mode, TMatriz3& m) {
    if (n < 2) return false;
    if (n == 4 && mode == MT_Projective && Projective(p, q, m)) return true;
    if (n >= 4) {
        if (Affine(n, p, q, m)) return true;
        Warning_VarnoGPS(37001, "Error Calculando Transf. Matrix punts>=4 ", 1);
    }
    if (n >= 3 && Verifica_No_Linealidad_3(p) && Verifica_No_Linealidad_3(q) && Affine(3, p, q, m))
        return true;
    if (mode == MT_Turning || Puntos_Horiz_o_Vert_2(p) || Puntos_Horiz_o_Vert_2(q))
        return Crea_Matriz_Transf2_Girando(p, q, m);
    // The test above has ruled out zero differences in p, and in q those that would flatten an
    // axis.
    const double sx = (q[1].x - q[0].x) / (p[1].x - p[0].x), sy = (q[1].y - q[0].y) / (p[1].y - p[0].y);
    m = {};
    m.Set_Fila(0, {sx, 0, q[0].x - sx * p[0].x});
    m.Set_Fila(1, {0, sy, q[0].y - sy * p[0].y});
    return true;
}

// By way of plane coordinates in the triangle: u towards the second point, v at right angles.
bool Crea_Matriz_Transf3_3D_2D(const vector3D* p, const vector2D* q, TMatrizNM& out) {
    vector3D u = p[1] - p[0], w = p[2] - p[0];
    u.Normalizate();
    w.Normalizate();
    vector3D normal = Producto_Vectorial(u, w);
    normal.Normalizate();
    vector3D v = Producto_Vectorial(normal, u);
    v.Normalizate();

    TMatrizNM T(3, 4), plain(3, 3);
    // The fourth column moves p[0] to the origin of the plane.
    const double rows[3][4] = {{u.x, u.y, u.z, -(u * p[0])}, {v.x, v.y, v.z, -(v * p[0])}, {0, 0, 0, 1}};
    vector2D inPlane[3];
    for (int i = 0; i < 3; i++) {
        T.SetFila(i, rows[i]);
        inPlane[i] = {u * (p[i] - p[0]), v * (p[i] - p[0])};
    }
    TMatriz3 m;
    const bool ok = Crea_Matriz_Transf(3, inPlane, q, MT_Turning, m);
    plain.Fill(m);
    // out is written even when ok is false, so the caller has to look at the result.
    out = plain * T;
    return ok;
}
