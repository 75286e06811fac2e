/*
 * Checks vectors, angles, segments, polylines and polygons against small figures that can be
 * worked out by hand. Many functions answer with a code or a count and write points through
 * reference arguments, so the tests look at both, including the order of the points and whether a
 * failed call leaves them alone. The polygon tests build on the same segments and vectors that the
 * earlier ones check.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "geo/plane/Segments.h"
#include "geo/plane/TPoliLinea2D.h"
#include "geo/plane/TPoligono2D.h"
#include "support/Near.h"

using std::numbers::pi;

namespace {
// A segment holds its origin and a direction, not two ends, so the second point is turned into a
// difference: from (1, -1) to (1, 1) the direction is (0, 2).
segmento2D Between(double x1, double y1, double x2, double y2) { return {{x1, y1}, {x2 - x1, y2 - y1}}; }
}  // namespace

TEST(VectorsTest, LengthAndAngle) {
    vector2D tiny(1e-10, 0), v;
    // Too short a vector is refused and keeps its value instead of being blown up to length one.
    EXPECT_FALSE(tiny.Normalizate());
    EXPECT_EQ(tiny.x, 1e-10);
    v.Set_Polar(2, pi / 2);
    EXPECT_TRUE(Near(v, 0, 2));
    // Seen from (0, 1) the point (0, 2) lies at (0, 1); a quarter turn to the left makes that (-1,
    // 0), which gives (-1, 1).
    v.Girate_Desde({0, 1}, pi / 2);
    EXPECT_TRUE(Near(v, -1, 1));
    EXPECT_TRUE(Near(vector2D(1, 0).perpendicular(), 0, -1));

    // Points this close count as the same and give 0, not 45 degrees.
    EXPECT_EQ(angulo({0, 0}, {0.0004, 0.0004}), 0);
    EXPECT_EQ(angulo({0, 0}, {0, 1}), 90);
    EXPECT_EQ(angulo({0, 0}, {-1, 0}), 180);

    double turn = 2 * pi;
    Normaliza_Angulo_Radianes_0_2PI(turn);
    // A full turn stays as it is and isn't folded to 0, so both ends of the range are possible.
    EXPECT_EQ(turn, 2 * pi);
    double negative = -0.5;
    Normaliza_Angulo_Radianes_0_2PI(negative);
    EXPECT_NEAR(negative, 2 * pi - 0.5, 1e-12);
    float four = 4;
    Normaliza_Angulo_Radianes(four);
    EXPECT_NEAR(four, 4 - 2 * pi, 1e-6);

    vector3D up;
    up.Set_Polar(2, 0, pi / 2);
    EXPECT_NEAR(up.z, 2, 1e-12);
    EXPECT_EQ(vector3D(0, 0, 1).Una_Perpendicular().x, 1);
    EXPECT_EQ(vector3D(0, 0, 0).Una_Perpendicular().norma(), 0);
}

TEST(Segment, CodesOfAnIntersection) {
    // Code 1 is a crossing inside both segments, 3 one at an end, 2 a point where only the
    // prolonged lines meet, and 0 no single point, for parallel or zero-length segments. Two
    // segments that continue each other share (1, 0), but that is only found with a positive
    // tolerance.
    struct {
        segmento2D a, b;
        double tol;
        int code;
        double x, y;
    } cases[] = {
        {Between(0, 0, 2, 0), Between(1, -1, 1, 1), -1, 1, 1, 0},
        {Between(0, 0, 2, 0), Between(2, -1, 2, 1), -1, 3, 2, 0},
        {Between(0, 0, 1, 0), Between(2, -1, 2, 1), -1, 2, 2, 0},
        {Between(0, 0, 1, 0), Between(1, 0, 2, 0), -1, 0, 9, 9},
        {Between(0, 0, 1, 0), Between(1, 0, 2, 0), 0.1, 3, 1, 0},
        {Between(0, 0, 0, 0), Between(-1, 0, 2, 0), -1, 0, 9, 9},
        // Two roads of some metres, in degrees.
        {Between(2.1, 41.3, 2.1002, 41.3), Between(2.1001, 41.2999, 2.1001, 41.3001), -1, 1, 2.1001, 41.3},
    };
    for (const auto& c : cases) {
        // The 9s show whether the point was written: code 0 leaves them, code 2 does not.
        vector2D out(9, 9);
        EXPECT_EQ(Interseccion(c.a, c.b, out, c.tol), c.code);
        EXPECT_TRUE(Near(out, c.x, c.y));
    }
    // The middle argument is the one tested: 1 is between the others, 0 beyond them and 2 on an
    // end.
    EXPECT_EQ(Punto_Entre_Medio({0, 0}, {0.5, 0}, {1, 0}, -1), 1);
    EXPECT_EQ(Punto_Entre_Medio({0, 0}, {2, 0}, {1, 0}, -1), 0);
    EXPECT_EQ(Punto_Entre_Medio({0, 0}, {0, 0}, {1, 0}, -1), 2);
}

TEST(Segment, DistanceOfAPoint) {
    vector2D a(0, 0), b(2, 0), foot;
    EXPECT_NEAR(Distancia_Punto_Segmento({1, 1}, a, b, &foot), 1, 1e-12);
    EXPECT_TRUE(Near(foot, 1, 0));
    EXPECT_EQ(Distancia_Punto_Segmento({3, 1}, a, b, nullptr), -1);
    EXPECT_EQ(Distancia_Punto_Segmento({2, 1}, a, b, nullptr), -1);  // foot at the end
    EXPECT_EQ(Distancia_Punto_Segmento({0.5, 0}, a, b, nullptr), 0);
    // This variant measures to the nearest end when the foot lies outside, here from (3, 1) to (2,
    // 0), where the one above gives -1.
    EXPECT_NEAR(Distancia_Punto_Segmento_X({3, 1}, Between(0, 0, 2, 0)), std::sqrt(2), 1e-12);
    EXPECT_NEAR(Distancia_Punto_LineaI({9, 4}, Between(0, 0, 2, 0)), 4, 1e-12);
    EXPECT_NEAR(Separacion_Lineas_Paralelas(Between(0, 3, 1, 3), Between(0, 0, 2, 0)), 3, 1e-12);
    // Without a direction there is no line, and the distance to the origin is taken.
    EXPECT_EQ(Distancia_Punto_LineaI({3, 4}, Between(0, 0, 0, 0)), 5);
    for (double y : {7, 0, -7}) {  // from either side
        EXPECT_TRUE(Between(0, 0, 2, 0).Proyeccion({0.5, y}, foot));
        EXPECT_TRUE(Near(foot, 0.5, 0));
    }
    EXPECT_FALSE(Between(0, 0, 2, 0).Proyeccion({3, 1}, foot));
    EXPECT_TRUE(Between(0, 0, 2, 0).Esta_Derecha({1, 1}));  // y downwards
    // It is enough that the second segment starts on the line of the first; its other end, (9, 0),
    // lies off it.
    EXPECT_TRUE(Alineados(Between(0, 0, 1, 1), Between(5, 5, 9, 0)));
}

TEST(Segment, LineAndCircle) {
    vector2D p1, p2;
    // The half chord is 4, from 25 - 9. The crossing further along the segment comes first, but a
    // single one goes to p1 whichever it is.
    EXPECT_EQ(Interseccion_Segmento_Circulo(Between(-10, 3, 10, 3), {0, 0}, 5, p1, p2), 2);
    EXPECT_TRUE(Near(p1, 4, 3));
    EXPECT_TRUE(Near(p2, -4, 3));
    EXPECT_EQ(Interseccion_Segmento_Circulo(Between(-10, 3, 2, 3), {0, 0}, 5, p1, p2), 1);
    EXPECT_TRUE(Near(p1, -4, 3));
    // through the centre
    EXPECT_EQ(Interseccion_Segmento_Circulo(Between(3, 0, 10, 0), {0, 0}, 5, p1, p2), 1);
    EXPECT_TRUE(Near(p1, 5, 0));
    EXPECT_EQ(Interseccion_Segmento_Circulo(Between(-10, 6, 10, 6), {0, 0}, 5, p1, p2), 0);
}

TEST(Segment, PlanesAndLinesInSpace) {
    vector3D out;
    // The line is given by two points. It climbs from 0 to 4 and meets the plane at height 2
    // halfway, at (1.5, 1.5).
    EXPECT_TRUE(Interseccion_Plano_Linea({{0, 0, 2}, {1, 0, 2}, {0, 1, 2}}, {1, 1, 0}, {2, 2, 4}, out));
    EXPECT_TRUE(Near(out, 1.5, 1.5));
    EXPECT_FALSE(Interseccion_Plano_Linea({{0, 0, 2}, vector3D(0, 0, 1)}, {1, 1, 0}, {2, 2, 0}, out));

    segmento3D s1, s2, joint;
    s1.SetExtremos({0, 0, 0}, {1, 0, 0});
    s2.SetExtremos({3, -1, 5}, {3, 1, 5});
    // Both segments count as endless lines: the joint starts at x = 3, though s1 ends at 1. A line
    // with itself has no single perpendicular and is refused.
    ASSERT_TRUE(joint.Create_Perpendicular_a(s1, s2));
    EXPECT_TRUE(Near(joint.origen, 3, 0));
    EXPECT_NEAR(joint.direccion.z, 5, 1e-12);
    EXPECT_FALSE(joint.Create_Perpendicular_a(s1, s1));
    EXPECT_TRUE(Near(s1.Proyeccion({7, 4, 4}), 7, 0));
    EXPECT_NEAR(Distancia_Punto_LineaI({7, 3, 4}, s1), 5, 1e-12);
}

TEST(PolyLine2D, Crossings) {
    TPoliLinea2D square;
    for (vector2D p : {vector2D(0, 0), vector2D(4, 0), vector2D(4, 4), vector2D(0, 4)}) square.Anyade(p);
    square.Cierrate();
    vector2D p1, p2;
    // The points come in the order of the sides of the square, not along the segment: the side x =
    // 4 is drawn before x = 0.
    EXPECT_EQ(square.Interseccion2(Between(-1, 1, 9, 1), p1, p2), 2);
    EXPECT_TRUE(Near(p1, 4, 1));
    EXPECT_TRUE(Near(p2, 0, 1));
    EXPECT_TRUE(Interseccion(square, Between(2, 2, 2, -2), p1));
    EXPECT_TRUE(Near(p1, 2, 0));
    EXPECT_FALSE(Interseccion(square, Between(1, 1, 2, 2), p1));
    TPoliLinea2D twice;
    (twice << square << square).Invierte();
    // Closing repeats the first corner, so each square brings 5 points.
    EXPECT_EQ(twice.Numero(), 10);
}

TEST(Polygon2D, CutByARectangle) {
    TPoligono2D square;
    for (vector2D p : {vector2D(0, 0), vector2D(10, 0), vector2D(10, 10), vector2D(0, 10)}) square.Anyade(p);
    VectorP<TPoligono2D> parts;
    ASSERT_TRUE(square.Inteseccion_Rect({2, 8, 8, 2}, parts));
    ASSERT_EQ(parts.Numero(), 1);
    ASSERT_EQ(parts[0].Numero(), 4);
    const double corners[4][2] = {{2, 2}, {8, 2}, {8, 8}, {2, 8}};
    // The cut polygon may begin at any corner, but its corners must run in the given direction. If
    // none matches, start ends at 3 and the comparison below fails.
    int start = 0;
    while (start < 3 && distancia(parts[0][start], {2, 2}) > 1e-9) start++;
    for (int i = 0; i < 4; i++) {
        EXPECT_TRUE(Near(parts[0][(start + i) % 4], corners[i][0], corners[i][1]));
    }
    EXPECT_FALSE(square.Inteseccion_Rect({20, 30, 30, 20}, parts));
    // A miss must also clear the parts of the call before.
    EXPECT_EQ(parts.Numero(), 0);
}

TEST(Polygon2D, InsideAndOut) {
    TPoligono2D square;
    for (vector2D p : {vector2D(0, 0), vector2D(0, 10), vector2D(10, 10), vector2D(10, 0)}) square.Anyade(p);
    EXPECT_TRUE(square.Punto_Interior({5, 5}));  // the ray along the diagonal meets a corner
    EXPECT_TRUE(square.Punto_Interior({1, 9}));
    EXPECT_FALSE(square.Punto_Interior({-1, 10}));
    EXPECT_FALSE(square.Punto_Interior({-5, 5}));
    vector2D out;
    // Corner 1 is (0, 10), so the outward unit vector points to smaller x and larger y.
    square.CalculaBisectrizOut(1, out);
    EXPECT_TRUE(Near(out, -std::sqrt(0.5), std::sqrt(0.5)));
    square.Invierte();  // corners that turn left get the perpendicular of the side before
    // Reversed, corner 0 is (10, 0) and the side before it runs along (1, 0), whose perpendicular
    // is (0, -1).
    square.CalculaBisectriz(0, out);
    EXPECT_TRUE(Near(out, 0, -1));
}
