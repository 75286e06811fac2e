/*
 * Checks the searches along tracks and routes: finding points by place, distance or section, and
 * following a mobile from fix to fix. A randomly edited track is compared with a plain walk over
 * its points, while the other tests use small lines whose answers can be worked out by hand.
 * Advance passes the fixture's index and distance to the line and gets them back changed, so a
 * call goes on from the last one unless the test sets them first.
 */
#include "polylines/feature/TDatosBuscarPunto.h"
#include "tracks/WithTracks.h"
#include "waypoints/routes/TRuta.h"

class Searches : public WithTracks {
protected:
    // A mobile on a line.
    bool Advance(TTrackRutaBase& line, const TPuntoCoord& fix, float course = TTrackRutaBase::kNoCourse) {
        heading = course;
        unsigned tick = 0;
        return line.Avanza_Posicion(index, distance, tick, fix, on_line, nearest,
                                    uint16_t(Named(plane).GetHandle()), 0, heading, 1999, 1000, 0);
    }

    const char* plane = "UTM 31N";
    double distance = -1;
    float index = -1, heading = 0;
    bool on_line = false;
    TPuntoCoord nearest;
};

TEST_F(Searches, TheTreeAnswersAsAWalkAfterRandomEdits) {
    Wanderer way(3);
    way.Fill(track, 3000);
    for (int round = 0; round < 30; round++) {
        const int at = way.Below(track.NumeroPuntos());
        switch (round % 5) {
            case 0:
                track.Anyade_Punto_cp(way.Next());
                break;
            case 1:
                // Case 1 gets rounds 1, 6, 11 and so on, so round % 2 alternates and both values
                // of the flag are tried.
                track.Elimina_Punto(at, round % 2);
                break;
            case 2:
                track.Crea_Nuevo_Tramo(at);
                break;
            case 3:
                track.Inserta_Punto(at, At(way.Between(-999, 999), 0), true);
                break;
            default:
                track.Invertir();
        }
        const TPuntoCoord place = At(way.Between(-2000, 2000), way.Between(-2000, 2000));
        const int from = way.Below(track.NumeroPuntos());
        const double along = way.Between(0, track.distancia_3d);
        int closest = -1, first = -1, start = 0, end = -1, that_far = -1;
        double least = INFINITY;
        for (int i = 0; i < track.NumeroPuntos(); i++) {
            const TPuntVol& point = track.puntos[i];
            const double away = Distancia(place, point.Coord);
            // Asking for away >= 0 also drops NaN, and the strict comparison keeps the first of
            // equally near points.
            if (i >= from && away >= 0 && away < least) least = away, closest = i;
            if (i >= from && away >= 0 && away < 1500 && first < 0) first = i;
            if (i <= from && point.DatosTramo()) start = i;
            // The section of from ends just before the next point that starts a section or isn't
            // joined; end stays -1 if the track runs out first.
            if (i > from && end < 0 && (point.DatosTramo() || !point.Estado.joined)) end = i - 1;
            if (that_far < 0 && point.DistAcum >= along) that_far = i;
        }
        float found = -1;
        EXPECT_EQ(track.Localiza_Punto(from, place, 1500, 0, &found), least < 1500 ? closest : -1);
        // The distance is expected even when it is past the 1500 m limit and the index above is
        // -1.
        EXPECT_FLOAT_EQ(found, float(least));
        EXPECT_EQ(track.Localiza_Punto(from, place, 1500, 1), first);
        EXPECT_EQ(track.Punto_Inicio_Tramo(from), start);
        EXPECT_EQ(track.Punto_Final_Tramo(from), end < 0 ? track.NumeroPuntos() - 1 : end);
        EXPECT_EQ(track.Posicion_Distancia(along), that_far);
    }
}

TEST_F(Searches, TheNearestPointMayLieAcrossTheDateLine) {
    for (int i = 0; i < 200; i++)
        track.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(178 + i * 0.01, 60)), i * 60));
    track.Recalculate();
    // 0.02° of longitude at 60° N is about 1.1 km, so point 199 is in reach; point 198, at about
    // 1.7 km, is too but must lose.
    EXPECT_EQ(track.Localiza_Punto(0, TPuntoCoord(TPuntoGrados(-179.99, 60)), 2000), 199);
}

TEST_F(Searches, AMobileIsFollowedOutAndBackByItsCourse) {
    for (int i = 0; i <= 40; i++)
        track.puntos.Anyade(Point(At(i > 20 ? 8 : 0, 100 * (20 - std::abs(i - 20))), 10 * i));
    track.Crea_PuntoRoadbook(20);
    ASSERT_EQ(track.Numero(), 3);
    // The way back runs 8 m to the east, so it is 3 m from this fix and the way out 5 m; the
    // northward course has to decide for the farther one.
    Advance(track, At(5, 10), 0);
    EXPECT_TRUE(on_line);
    EXPECT_NEAR(distance, 10, 0.5);
    distance = 1450, index = 0.5;
    EXPECT_FALSE(Advance(track, At(6, 1510), 0));
    EXPECT_NEAR(distance, 1510, 0.5);
    EXPECT_LT(Distancia(nearest, At(0, 1510)), 0.2);
    distance = 2000;
    EXPECT_FALSE(Advance(track, At(2, 1980), float(M_PI)));  // held back for 50 m
    distance = 2150;
    EXPECT_TRUE(Advance(track, At(2, 1810), float(M_PI)));
    EXPECT_EQ(index, 1.5);
    EXPECT_NEAR(heading, M_PI, 0.01);

    TDifTemps next, end;
    // With 0 as the speed the track's own pace counts: 100 m in 10 s makes 1550 m last 155 s. With
    // 5 below, 1000 m take 200 s.
    ASSERT_TRUE(track.CalculaTiempos_Ruta(0, 1550, next, end, 0, 450));
    EXPECT_NEAR(next, 155, 0.1);
    ASSERT_TRUE(track.CalculaTiempos_Ruta(0, 1000, next, end, 5, 1000));
    EXPECT_NEAR(next, 200, 0.1);

    TVolGPS drawn;
    for (const double north : {0, 100, 200}) drawn.puntos.Anyade(Point(At(0, north), 0));
    drawn.Crea_PuntoRoadbook(1);
    EXPECT_FALSE(drawn.CalculaTiempos_Ruta(0, 100, next, end, 0, 0)) << "it has no times";
}

TEST_F(Searches, AMobileIsFollowedAcrossTheDateLine) {
    const auto place = [](double east, double latitude) {
        return TPuntoCoord(TPuntoGrados(std::remainder(180 + east, 360), latitude));
    };
    plane = "Mercator";
    int seconds = 0;
    for (const double east : {-0.03, -0.01, 0.01, 0.03})
        track.puntos.Anyade(Point(place(east, 0.01), seconds += 60));
    track.Recalculate();
    for (const double east : {-0.02, -0.009, 0.0, 0.009, 0.02}) {
        distance = -1;
        Advance(track, place(east, 0.011), 0);
        EXPECT_LT(Distancia(nearest, place(east, 0.01)), 1) << east;
    }
}

TEST_F(Searches, StraightLegsAdvanceAsTheSettingSays) {
    TRuta route;
    for (const TPuntoCoord& place : {At(0, 0), At(0, 1000), At(1000, 1000)}) route.Anyade_coord(place, "w");
    EXPECT_FALSE(Advance(route, At(60, 0)));
    EXPECT_TRUE(Advance(route, At(30, 0)));
    struct Case {
        int algorithm;
        double east, north;
        int leg;
    };
    // The turn is 1000 m north. Setting 0 moves on 40 m before it; setting 1 does so at 19 m but
    // not at 25 m, and also 30 m into the next leg; setting 3 stays on leg 0 even at the turn
    // itself.
    for (const Case& c :
         {Case{0, 0, 960, 1}, {1, 0, 975, 0}, {1, 0, 981, 1}, {1, 30, 1005, 1}, {3, 0, 1000, 0}}) {
        Config->Rutas.Algoritmo_Rutas = c.algorithm;
        index = 0.5;
        EXPECT_EQ(Advance(route, At(c.east, c.north)), c.leg == 1) << c.algorithm << ' ' << c.north;
        EXPECT_EQ(int(index), c.leg);
    }
}
