/*
 * Checks rounding and the plane types built on it: integer points, integer and double rectangles,
 * and four-cornered ones. The integer operations are expected to stop at the limits of int instead
 * of wrapping round, and most cases pin down which way a fraction or an odd pixel goes. The
 * PrintTo overloads are found by GoogleTest through the argument types and make its failure
 * messages readable.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "geo/plane/TRectIGd.h"

void PrintTo(const TRectIG& r, std::ostream* o) {
    *o << r.left << ',' << r.top << ',' << r.right << ',' << r.bottom;
}
// The order differs from TRectIG: here right comes before top, as in the constructor of this type.
void PrintTo(const TRectIGd& r, std::ostream* o) {
    *o << r.left << ',' << r.right << ',' << r.top << ',' << r.bottom;
}
void PrintTo(const TPointIG& p, std::ostream* o) { *o << p.x << ',' << p.y; }

// Halves go towards minus infinity, so 2.5 gives 2 and -2.5 gives -3. Values beyond int stop at
// its limits and NaN gives 0.
TEST(Rounding, NearestWholeNumberHalfwayDown) {
    for (auto [x, whole] : {std::pair{2.5, 2},
                            {-2.5, -3},
                            {2.9999999, 3},
                            {0.4, 0},
                            {-0.5, -1},
                            {-0.4, 0},
                            {0.51, 1},
                            {1e300, INT_MAX},
                            {-1e300, INT_MIN},
                            {std::nan(""), 0},
                            {2147483646.7, INT_MAX}}) {
        EXPECT_EQ(RoundIntI(x), whole) << x;
        // Keeps RoundIntD to small values; NaN also fails this comparison and is skipped.
        if (std::fabs(x) < 1e6) {
            EXPECT_EQ(RoundIntD(x), whole) << x;
        }
    }
    EXPECT_EQ(TruncInt(-2.9), -2);
    EXPECT_EQ(TruncInt64(1e300), INT64_MAX);
    EXPECT_TRUE(EsInt(3.0000001, 1e-6));
    EXPECT_FALSE(EsInt(3.1, 0.05));
    // A NaN in first place loses against the number, for the minimum and the maximum alike.
    EXPECT_EQ(min_i(std::nan(""), 7.0), 7);
    EXPECT_EQ(max_i(std::nan(""), 7.0), 7);
}

TEST(Point, ArithmeticAndDistances) {
    // The conversion cuts towards zero, so 3.9 gives 3 where rounding would give 4.
    EXPECT_EQ(TPointIG(vector2D(-2.7, 3.9)), TPointIG(-2, 3));
    // The products 2.5 and -2.5 are cut towards zero too, unlike RoundIntI, which takes -2.5 to
    // -3.
    EXPECT_EQ(TPointIG(10, -10) * 0.25, TPointIG(2, -2));
    // Each coordinate stops at the limit by itself: x stays at INT_MAX while y adds up normally.
    EXPECT_EQ(TPointIG(INT_MAX, 5) + TPointIG(10, 1), TPointIG(INT_MAX, 6));
    EXPECT_EQ(Distancia2(TPointIG(0, 0), TPointIG(3, 4)), 25);
    // Expects 3 + 4, not the squared 25 of the function above, so the two can't stand in for each
    // other.
    EXPECT_EQ(Distancia2_64({0, 0}, {3, 4}), 7);
    EXPECT_EQ(Distancia2(TPointIG(INT_MIN, INT_MIN), TPointIG(INT_MAX, INT_MAX)), INT_MAX);
    EXPECT_EQ(TPointIG(30, 40).norma(), 50);
    // The true length is about 3037000500, more than an int holds.
    EXPECT_EQ(TPointIG(INT_MIN, INT_MIN).norma(), INT_MAX);
    // The product of 100000 by 100000 needs 64 bits, already with coordinates of this modest size.
    EXPECT_EQ(Producto_Vectorial_i({100000, 0}, {0, 100000}), 10000000000);
    // The limit is 32000, itself included, a little short of what 16 bits hold.
    EXPECT_TRUE(TPointIG(32000, -32000).Escala16bits());
    EXPECT_FALSE(TPointIG(32001, 0).Escala16bits());
}

// Track points count in units of some 2 cm.
TEST(Point, DistanceToASegment) {
    TPointIG a(0, 0), b(100000, 0), foot;
    EXPECT_EQ(Distancia_Punto_Segmento_i({40000, 3000}, a, b, &foot), 3000);
    EXPECT_EQ(foot, TPointIG(40000, 0));
    EXPECT_EQ(Distancia_Punto_Segmento_i({40000, 0}, a, b, nullptr), 0);
    // The foot falls before the start of the segment, which is answered with -1 and not with the
    // distance to the end.
    EXPECT_EQ(Distancia_Punto_Segmento_i({-5000, 30}, a, b, nullptr), -1);
    // A segment without length counts as a point, hence 5 from 3 and 4.
    EXPECT_EQ(Distancia_Punto_Segmento_i({3, 4}, a, a, &foot), 5);
    EXPECT_EQ(Distancia_Punto_Segmento_X_i({40000, -3000}, a, b), 3000);
    EXPECT_EQ(Distancia_Punto_Segmento_X_i({-3, 4}, a, b), 25);  // beyond the end: squared
    // Long and steep, as between two towns.
    EXPECT_EQ(Distancia_Punto_Segmento_i({20000003, 14999996}, {0, 0}, {40000000, 30000000}, nullptr), 5);
}

TEST(Rect, Resizing) {
    // Takes the rectangle by value, so each case starts from an unchanged one.
    auto with = [](TRectIG r, auto change) {
        change(r);
        return r;
    };
    TRectIG ten(0, 0, 10, 10), wide(0, 0, 400, 100);
    // The spare 5 pixels are halved to 2 and the odd one goes to the right and bottom; growing by
    // one pixel below leaves the left and top in place for the same reason.
    EXPECT_EQ(with(ten, [](auto& r) { r.Resize_Center(5, 5); }), TRectIG(2, 2, 7, 7));
    EXPECT_EQ(with(ten, [](auto& r) { r.Resize_Center(11, 11); }), TRectIG(0, 0, 11, 11));
    // The smaller factor rules: 100/400 against 50/100 gives 0.25, so 400 x 100 becomes 100 x 25.
    // When centred, the top is at 75/2, cut to 37. A rectangle that already fits isn't enlarged.
    EXPECT_EQ(with(wide, [](auto& r) { r.Reduce_A(100, 50, false); }), TRectIG(0, 0, 100, 25));
    EXPECT_EQ(with(wide, [](auto& r) { r.Reduce_A(100, 50, true); }), TRectIG(150, 37, 250, 62));
    EXPECT_EQ(with(wide, [](auto& r) { r.Reduce_A(500, 500, false); }), wide);
    // To become square, growing stretches the height to 400 around y = 50, and reducing narrows
    // the width to 100 around x = 200.
    EXPECT_EQ(with(wide, [&](auto& r) { r.Crece_Copiando_Aspecto(ten); }), TRectIG(0, -150, 400, 250));
    EXPECT_EQ(with(wide, [&](auto& r) { r.Reduce_Copiando_Aspecto(ten); }), TRectIG(150, 0, 250, 100));
    EXPECT_EQ(with(ten, [](auto& r) { r.SetWidthCenter(5, 20); }), TRectIG(18, 0, 23, 10));
    EXPECT_EQ(with(ten, [](auto& r) { r.Set_Center({0, 20}); }), TRectIG(-5, 15, 5, 25));
    EXPECT_EQ(with(ten, [&](auto& r) { r.Align_Right(wide); }), TRectIG(390, 0, 400, 10));
    // Each y becomes 10 - y, so 1 and 4 turn into 9 and 6, and the edges change places to keep top
    // below bottom in value.
    EXPECT_EQ(with({0, 1, 2, 4}, [](auto& r) { r.FlipaY(10); }), TRectIG(0, 6, 2, 9));
    EXPECT_EQ(with(ten, [](auto& r) { r.Crece_Incluyendo({-1, 12}, false); }), TRectIG(-1, 0, 10, 12));
    EXPECT_EQ(TRectIG(0, 0, 10, 4).RectCuadradoInscrito(), TRectIG(3, 0, 7, 4));
    // No width would mean a division by zero; a fixed large ratio is expected instead.
    EXPECT_EQ(TRectIG(5, 0, 5, 9).Aspect(), 10000);
    // With true both edge pixels count, so a side from 9 to 0 measures 10, whichever end comes
    // first.
    EXPECT_EQ(TRectIG(9, 9, 0, 0).Area(true), 100);
    EXPECT_EQ(TRectIG(TRectIGd(-1.7, 3.4, 8.5, 1.5)), TRectIG(-1, 2, 3, 9));

    TRectIG a, b;
    // The cut at 3.5 falls to 3, and both halves share that edge.
    ten.Divide_Rect_V(a, b, 0.35);
    EXPECT_EQ(a, TRectIG(0, 0, 3, 10));
    EXPECT_EQ(b, TRectIG(3, 0, 10, 10));
}

TEST(Rect, ContactAndClipping) {
    TRectIG ten(0, 0, 10, 10), out;
    EXPECT_TRUE(Interseccion_Rect(ten, {10, 3, 20, 5}, out));
    EXPECT_EQ(out, TRectIG(10, 3, 10, 5));
    EXPECT_FALSE(Interseccion_Rect(ten, {11, 3, 20, 5}, out));
    EXPECT_TRUE(ten.Touches({20, 10, 10, 30}));  // not normalised, touching edge
    EXPECT_FALSE(ten.TouchesPs(0, 11, 10, 30));
    EXPECT_TRUE(ten.Contains({0, 0, 10, 10}));

    // The code is 1 if nothing had to be cut, 0 if there is no contact, which empties the
    // rectangle, and 2 if a part remains.
    struct {
        TRectIG with;
        int code;
        TRectIG left;
    } clips[] = {{{-5, -5, 50, 50}, 1, ten}, {{20, 20, 30, 30}, 0, {}}, {{5, -5, 50, 8}, 2, {5, 0, 10, 8}}};
    for (const auto& clip : clips) {
        TRectIG r = ten;
        EXPECT_EQ(r.ClipWith(clip.with), clip.code);
        EXPECT_EQ(r, clip.left);
    }

    struct {
        TRectIG r, limit, left;
    } limits[] = {{ten, {2, 3, 50, 50}, {2, 3, 10, 10}},
                  {{0, 10, 10, 0}, {2, 8, 50, 3}, {2, 8, 10, 3}},  // y growing upwards
                  {ten, {11, 0, 20, 20}, {}}};
    // Not const, because SetMaxSize changes the rectangle of the case itself.
    for (auto& limit : limits) {
        limit.r.SetMaxSize(limit.limit);
        EXPECT_EQ(limit.r, limit.left);
    }
}

TEST(RectIGd, EdgesAndCrossings) {
    TRectIGd r(vector2D(10, 0), vector2D(0, 5));
    EXPECT_EQ(r, TRectIGd(0, 10, 5, 0));
    EXPECT_TRUE(r.Contains(vector2D(0, 3)));
    // The left edge belongs to the rectangle for double points, but not for float ones.
    EXPECT_FALSE(r.Contains(vector2Df{0, 3}));
    EXPECT_TRUE(r.Touches(TRectIGf(10, 20, 9, 5)));
    EXPECT_FALSE(r.Touches({10.1, 20, 9, 5}));

    vector2D p1, p2;
    // Returns how many sides are crossed. The crossing with the top comes first, although the
    // segment starts below the bottom.
    EXPECT_EQ(r.CalcInterseccion({5, -1}, {5, 9}, p1, p2), 2);
    EXPECT_EQ(p1.y, 5);
    EXPECT_EQ(p2.y, 0);
    EXPECT_EQ(r.CalcInterseccion({5, 2}, {15, 2}, p1, p2), 1);
    EXPECT_EQ(r.CalcInterseccion({-1, 1}, {1, -1}, p1, p2), 0);  // through a corner

    vector2D corners[4];
    TRectIGd(1, 3, 4, 2).Exporta_Perimetro(corners);
    const double wanted[4][2] = {{1, 2}, {3, 2}, {3, 4}, {1, 4}};
    for (int i = 0; i < 4; i++) {
        EXPECT_EQ(corners[i].x, wanted[i][0]);
        EXPECT_EQ(corners[i].y, wanted[i][1]);
    }
}

TEST(Rect4d, RectanglesAroundATurnedOne) {
    TRect4d turned;  // a square of side sqrt(50) on its corner
    turned.corner[0] = {5, 0};
    turned.corner[1] = {10, 5};
    turned.corner[2] = {5, 10};
    turned.corner[3] = {0, 5};
    TRectIG box;
    turned.Rect_Excrito(box);
    EXPECT_EQ(box, TRectIG(0, 0, 10, 10));
    // The area carries a sign that depends on the direction in which the corners run, as the last
    // case of this test shows.
    EXPECT_EQ(std::fabs(turned.Area()), 50);
    turned.Rect_Medio(box);
    EXPECT_EQ(box, TRectIG(2, 2, 8, 8));

    TRect4d one, other;
    one.Importa({0, 0, 4, 3});
    other.Set_Extremos({0, 0}, {4, 3});
    EXPECT_EQ(one.Area(), -other.Area());
}
