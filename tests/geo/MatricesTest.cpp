/*
 * Checks the matrix classes and the integer roots and logarithms against results small enough to
 * work out by hand. Transforms are mostly tested by the point they give, and inverses by bringing
 * a point back. Degenerate input, such as a singular matrix or an empty rectangle, has its
 * expected answer next to the normal cases.
 */
#include "geo/math/Matrices.h"

#include <gtest/gtest.h>

#include <climits>
#include <numbers>

#include "geo/math/IntegerMath.h"
#include "support/Near.h"

using std::numbers::pi;

TEST(Matrices, PlaneTransforms) {
    EXPECT_TRUE(Near(TMatriz3Desp({5, 7}) * vector2D(1, 1), 6, 8));
    EXPECT_TRUE(Near(TMatriz3Giro(pi / 2) * vector2D(1, 0), 0, 1));
    // The right factor acts first: (1, 1) is scaled to (2, 2), then moved to (7, 9).
    TMatriz3 both = TMatriz3Desp({5, 7}) * TMatrizEscala(2);
    EXPECT_TRUE(Near(both * vector2D(1, 1), 7, 9));

    TMatriz3 inverse;
    ASSERT_TRUE(both.Inversa(inverse));
    EXPECT_TRUE(Near(inverse * vector2D(7, 9), 1, 1));
    TMatriz3 flat = TMatrizEscala(3.1e-7);  // determinant 1e-13
    EXPECT_FALSE(flat.Inversa(inverse));
    // A refused inversion leaves the output as it was, so the earlier inverse still works.
    EXPECT_TRUE(Near(inverse * vector2D(7, 9), 1, 1));

    TMatriz3 tilted;
    tilted.projective = 1;
    tilted.Set_Fila_2D(2, {0, 1}, 1);
    // The last row gives the divisor 0 * 4 + 1 * 1 + 1 = 2.
    EXPECT_TRUE(Near(tilted * vector2D(4, 1), 2, 0.5));
    EXPECT_TRUE((tilted * both).projective);
    EXPECT_FALSE((tilted - tilted).projective);
}

TEST(Matrices, SolveThreeEquations) {
    TMatriz3 m;
    m.Set_Fila(0, {2, 1, -1});
    m.Set_Fila(1, {-3, -1, 2});
    m.Set_Fila(2, {-2, 1, 2});
    vector3D x;
    ASSERT_TRUE(Resuelve_Sistema(m, {8, -11, -3}, x));
    EXPECT_TRUE(Near(x, 2, 3));
    EXPECT_NEAR(x.z, -1, 1e-9);
    // Twice the first row, so the equations no longer have a single solution.
    m.Set_Fila(2, {4, 2, -2});
    EXPECT_FALSE(Resuelve_Sistema(m, {8, -11, -3}, x));
}

TEST(Matrices, SpaceTransforms) {
    EXPECT_TRUE(Near(TMatriz4Giro(2, pi / 2) * vector3D(1, 0, 0), 0, 1));
    // Axis 1 turns x towards +z, against the right-hand rule.
    EXPECT_NEAR((TMatriz4Giro(1, pi / 2) * vector3D(1, 0, 0)).z, 1, 1e-12);
    EXPECT_TRUE(Near(TMatriz4Giro({0, 0, 1}, pi / 2) * vector3D(1, 0, 0), 0, 1));
    // The axis runs through the two points, upright at x = 1: (3, 0) lies 2 to its right and goes
    // to (1, 2).
    EXPECT_TRUE(Near(TMatriz4Giro({1, 0, 0}, {1, 0, 9}, pi / 2) * vector3D(3, 0, 4), 1, 2));
    EXPECT_TRUE(Near(TMatriz5Giro(0, pi / 2) * vector4D{1, 1, 0, 0}, 1, 0));

    TMatriz4 m = TMatriz4Desp({1, 2, 3}) * TMatriz4Giro(0, 0.3) * TMatriz4Escala(2), inverse;
    ASSERT_TRUE(m.Inversa(inverse));
    vector3D back = inverse * (m * vector3D(4, 5, 6));
    EXPECT_TRUE(Near(back, 4, 5));
    EXPECT_NEAR(back.z, 6, 1e-9);
    EXPECT_FALSE((m * 0.0).Inversa(inverse));

    double columns[16], rows[16];
    m.llena16(columns);
    m.llena16h(rows);
    EXPECT_EQ(columns[12], 1);  // the translation, as OpenGL wants it
    EXPECT_EQ(rows[3], 1);
    TMatriz4 read;
    read.Lee16(columns);
    EXPECT_EQ(read.m[2][3], 3);
    TMatriz3 plane;
    m.SubMatrix3x3_xyt(plane);
    EXPECT_EQ(plane.m[1][2], 2);
}

TEST(Matrices, RectangleOntoRectangle) {
    TMatriz3RodAdv turned({0, 0, 200, 200}, {0, 0, 100, 100}, float(pi / 2));
    // The target comes first. From the source's centre the point is (50, 0), doubled (100, 0),
    // turned (0, 100), and so (100, 200) from the target's centre (100, 100).
    EXPECT_NEAR((turned * vector2D(100, 50)).x, 100, 1e-4);
    EXPECT_NEAR((turned * vector2D(100, 50)).y, 200, 1e-4);
    // A source without width gives the identity.
    EXPECT_TRUE(Near(TMatriz3RodAdv({0, 0, 200, 200}, {5, 0, 5, 9}, 1) * vector2D(3, 4), 3, 4));
    TRectIG out;
    TMatriz3RodAvd2 zoomed({100, 100}, {0, 0, 40, 20}, 0, 2, out);
    EXPECT_EQ(out, TRectIG(60, 80, 140, 120));
    EXPECT_TRUE(Near(zoomed * vector2D(20, 10), 100, 100));

    TMatriz3int fast;
    ASSERT_TRUE(fast.CalcMatrixRectToRect({0, 0, 200, 50}, {0, 0, 100, 100}));
    // Factors are held in 1 / 65536: 2 is 131072 and 0.5 is 32768.
    EXPECT_EQ(fast.m[0], 131072);
    EXPECT_EQ(fast.m[4], 32768);
    EXPECT_EQ(fast.cvar(TPointIG(10, 10)), TPointIG(20, 5));
    fast.cvar(TRectIG(10, 20, 0, 0), out);
    // The source has its corners swapped; the result comes out in order.
    EXPECT_EQ(out, TRectIG(0, 0, 20, 10));
    ASSERT_TRUE(fast.CalcMatrixRectToRect({5, 6, 15, 16}, {0, 0, 10, 10}));
    EXPECT_EQ(fast.cvar(TPointIG(1, 1)), TPointIG(6, 7));
    EXPECT_FALSE(fast.CalcMatrixRectToRect({0, 0, 10, 10}, {3, 0, 3, 10}));
}

TEST(IntegerMath, RootsAndPowers) {
    for (auto [n, root] : {std::pair{2, 1}, {3, 2}, {12, 3}, {13, 4}, {0, 0}})
        EXPECT_EQ(IsqrtR(n), root) << n;
    EXPECT_EQ(Isqrt(15), 3);
    EXPECT_EQ(Isqrt(INT_MAX), 46340);
    EXPECT_EQ(Isqrt64(INT64_MAX), 3037000499);
    // One below a square. A double can't hold this difference, so a plain floating-point root
    // would give 3037000498.
    EXPECT_EQ(Isqrt64(int64_t{3037000498} * 3037000498 - 1), 3037000497);
    // For n * (n + 1) the root lies just below n + 0.5 and must round down.
    EXPECT_EQ(IsqrtR64(int64_t{3000000000} * 3000000001), 3000000000);
    EXPECT_EQ(Exp2(1), 0);
    EXPECT_EQ(Exp2(1024), 10);
    EXPECT_EQ(Exp2(0), -1);
    EXPECT_EQ(IsPow2(1024), 10);
    // The answer is the exponent, so 0 stands both for the number 1 and for no power of two.
    EXPECT_EQ(IsPow2(1), 0);
    EXPECT_EQ(IsPow2(12), 0);
    EXPECT_EQ(log2(1LL << 40), 40);
    EXPECT_EQ(log2(7), 2);
}
