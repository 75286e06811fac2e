/*
 * Checks distances, bearings and the point reached from a bearing and a distance, mostly near the
 * equator, where a degree is easy to reckon. The algorithms are compared on bare degrees first,
 * then through stored points, which may be empty, lie in different UTM zones or lack an altitude.
 * Angles are in radians, clockwise from north, unless the function's name says degrees.
 */
#include "geo/positions/Distances.h"

#include "support/WithDatums.h"

class Distances : public WithDatums {};

TEST_F(Distances, EachAlgorithm) {
    const struct {
        TPuntoGrados a, b;
        int algorithm;
        double metres, tolerance;
    } cases[] = {
        {{0, 0}, {1, 0}, 2, 111194.9266, 1e-3},
        {{0, 0}, {1, 0}, 4, 111194.9266, 1e-3},
        {{0, 0}, {1, 0}, 5, 77836.445, 0.02},
        {{0, 0}, {1, 0}, 3, 111321.985, 0.02},
        {{0, 0}, {0, 1}, 3, 110581.821, 0.02},
        {{0, 0}, {0, 1}, 5, 111194.93, 0.02},
        {{2, 41}, {2.001, 41}, 2, 83.91990, 1e-4},
        {{2, 41}, {2.001, 41}, 3, 84.13626, 1e-4},
        {{0, 0}, {0.00005, 0}, 2, 5.5597, 1e-4},
        {{179.99999, 0}, {-179.99999, 0}, 4, 2.2239, 1e-3},  // across the date line
        {{179.99999, 0}, {-179.99999, 0}, 3, 2.2264, 1e-3},
        {{179.99999, 0}, {-179.99999, 0}, 5, 1.5567, 1e-2},
        {{55, 86}, {103, -89}, 3, 19.46e6, 0.1e6},  // where the series has no answer
        {{2, 41}, {2, 41}, 1, 0, 0},
        {{2, 41}, {3, 41}, 6, 0, 0},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(Distancia_Grados(c.a, c.b, static_cast<EAlgoritmoDistancia>(c.algorithm)), c.metres,
                    c.tolerance)
            << c.a.x << " " << c.b.x << " " << c.algorithm;
}

TEST_F(Distances, StoredPoints) {
    const auto point = [](double lon, double lat, float alt = 0) {
        return TPuntoCoord(TPuntoGrados(lon, lat, alt));
    };
    EXPECT_EQ(Distancia(point(0, 0), TPuntoCoord()), -1);
    // Zones far apart are measured on the sphere.
    EXPECT_NEAR(Distancia(point(-3, 0), point(21, 0), DIST_UTM), 24 * 111194.9266, 1);
    // Northings in the southern hemisphere start from 10,000 km, so a plain difference would be
    // wildly wrong. The 0.002 degrees make 221.15 m, times the UTM scale of 0.9996.
    EXPECT_NEAR(Distancia(point(3, 0.001), point(3, -0.001), DIST_UTM), 221.06, 0.1);  // across the equator
    EXPECT_NEAR(DistanciaAlts(point(0, 0, 100), point(0, 0.001, 0)), std::hypot(111.195, 100), 0.05);
    EXPECT_NEAR(DistanciaAlts(point(0, 0, 100), point(0, 0.001, -9999)), 111.195, 0.05);  // nobody knows
    // This measure is for points near each other: 3 degrees is too far and gives -1, while 1
    // degree still works.
    EXPECT_EQ(DistanciaRomb(point(0, 0), point(0, 3)), -1);
    EXPECT_EQ(DistanciaRomb(point(0, 0), point(90, 0)), -1);
    EXPECT_NEAR(DistanciaRomb(point(0, 0), point(0, 1)), 111195, 200);
    EXPECT_NEAR(DistanciaRomb(point(179.999, 0), point(-179.999, 0)), 153, 5);

    vector2D xy;
    EXPECT_TRUE(DistanciaXY(point(3, 0.001), point(3.001, -0.001), xy));
    EXPECT_NEAR(xy.x, 111.27, 0.1);
    // The differences run from the first point to the second, so going south is negative.
    EXPECT_NEAR(xy.y, -221.06, 0.1);
    EXPECT_FALSE(DistanciaXY(point(3, 0), TPuntoCoord(), xy));
}

TEST_F(Distances, Bearings) {
    const double pi = 3.141592653589793;
    const struct {
        TPuntoGrados b;
        double bearing;
    } cases[] = {{{0, 1}, 2 * pi}, {{1, 0}, pi / 2}, {{0, -1}, pi}, {{-1, 0}, 3 * pi / 2}, {{0, 0}, 0}};
    // Due north comes out as a full turn, not 0, which leaves 0 for equal points; with the last
    // argument true those give -1.
    for (const auto& c : cases)
        EXPECT_NEAR(Demora_Grados({0, 0}, c.b, false), c.bearing, 1e-6) << c.b.x << " " << c.b.y;
    EXPECT_EQ(Demora_Grados({0, 0}, {0, 0}, true), -1);
    EXPECT_NEAR(Demora_Grados({179.9, 0}, {-179.9, 0}, true), pi / 2, 1e-6);
    EXPECT_NEAR(Demora_Grados({179.9, 0}, {-179.9, 0}, false), pi / 2, 1e-6);

    TPuntoGrados a(2, 41), b;
    Calcula_Punto_con_Rumbo_y_Dist(a, b, 1, 5000);
    EXPECT_NEAR(Distancia_Grados(a, b), 5000, 0.01);
    EXPECT_NEAR(Demora_Grados(a, b, false), 1, 0.005);
    Calcula_Punto_con_Rumbo_y_Dist(TPuntoGrados(179.9, 0), b, pi / 2, 22239);
    // 22239 m is 0.2 degrees on the equator, so the longitude passes 180 and has to come out
    // negative.
    EXPECT_NEAR(b.x, -179.9, 1e-5);

    EXPECT_NEAR(Diferencia_Rumbos(0.1, 6.2), 0.1 - 6.2 + 2 * pi, 1e-12);
    EXPECT_EQ(Diferencia_Rumbos_Grados(10, 350), 20);
    EXPECT_EQ(Diferencia_Rumbos_Grados(180, 0), 180);
    EXPECT_NEAR(Normaliza_AnguloRad(-0.5), 2 * pi - 0.5, 1e-12);
    // A full turn is kept and not folded to 0, in keeping with the bearing for north.
    EXPECT_EQ(Normaliza_AnguloRad(2 * pi), 2 * pi);
}
