/*
 * Builds synthetic flights, reads them into the shared track and checks what is worked out from
 * them: the division into thermals and glides, their figures and drawing, wind and air speeds,
 * speed to fly and polars. Most tests run on one fixture, once for each edition, and follow the
 * same path: describe a flight with MadeFlight, hand it to Read, then look at sections or points.
 * Points changed afterwards need a recalculation call before the results are looked at. The wind
 * estimator and the interpolation in a quad are tested directly, without a track.
 */
#include "canvas/IDC_VarnoGPS.h"
#include "dem3d/grid/Tdem.h"
#include "drawing/opengl/IDCOpenGL.h"
#include "elements/fields/Fields.h"
#include "support/GLContext.h"
#include "support/Looks.h"
#include "tracks/WithFlights.h"
#include "tracks/flight/TCalcVientoDir.h"
#include "tracks/flight/TPolar.h"
#include "tracks/flight/TTermica.h"
#include "tracks/flight/WindPass.h"
#include "tracks/painting/TDatosPintarTrack.h"
#include "tracks/sections/TTransicion.h"
#include "waypoints/TBalizas.h"

constexpr double kDegree = M_PI / 180;

class Flight : public WithFlights {
protected:
    // The mode has to be set before Read, as it decides whether the sections are thermals and
    // glides. A test that wants another mode overwrites it first.
    Flight() { Config->Tracks.TrackLegMode = TVolGPS::kThermals; }

    // Gives one letter for each section, in flying order, so that a whole division can be compared
    // as one string. Whatever is not a thermal gives G, a climb in tow included.
    static std::string Kinds(const TVolGPS& t) {
        std::string kinds;
        for (const TTramoTrack& section : *t.tramos) kinds += section.kind == SECTION_Thermal ? 'T' : 'G';
        return kinds;
    }
    // The index counts sections of both kinds: in "TGT" the second thermal is number 2. Asking for
    // a glide throws std::bad_cast, so check Kinds first.
    TTermica& Thermal(int section) { return dynamic_cast<TTermica&>((*track.tramos)[section]); }
};
INSTANTIATE_TEST_SUITE_P(Editions, Flight, kBothEditions);

TEST_P(Flight, AThermalHasTheFiguresThatItWasFlownWith) {
    // Negative turns go to the left. Of the 8.3 turns just the 8 full ones are counted.
    Read(MadeFlight().Circle(-8.3, 60, 2));
    ASSERT_EQ(Kinds(track), "T");
    TTermica& thermal = Thermal(0);
    EXPECT_EQ(Text(thermal, CAMPO_TrackTurns), "8");
    EXPECT_EQ(Text(thermal, CAMPO_TrackTurnsToLeft), "8");
    EXPECT_EQ(Text(thermal, CAMPO_TrackTurnsToRight), "0");
    EXPECT_NEAR(Field(thermal, CAMPO_TrackRadiusOfThermal).valor, 60, 4);
    EXPECT_NEAR(Field(thermal, CAMPO_TrackVerticalSpeed).valor, 2, 0.01);
    // The fixes are one second apart and the climb is 2 m/s, so the range is twice the index of
    // the last fix.
    EXPECT_EQ(Field(thermal, CAMPO_TrackAltitudeRange).valor, 2 * thermal.last);
    EXPECT_NEAR(thermal.axis[0].climb, 2, 0.1);
    // One turn takes 2π × 60 / 12, about 31.4 s. The expected time is that of seven turns, about
    // 220 s, not the 261 s of all 8.3.
    EXPECT_NEAR(thermal.TiempoTotal(), 7 * 2 * M_PI * 60 / 12, 3);
    EXPECT_GT(thermal.left_share, 0.9);
    DString summary;
    EXPECT_TRUE(thermal.Retorna_Descripcion_Listas(summary));
    EXPECT_THAT(summary.c_str(), testing::EndsWith(" m, 8 turns"));
    EXPECT_EQ(Field(track, CAMPO_TrackThermals).valor, 1);
    track.RecalculateTodo();
    EXPECT_EQ(&Thermal(0), &thermal);  // so who shows it goes on

    // So short a flight needs the strong climb: 41 s at 4 m/s gain about 163 m, while 2 m/s would
    // leave it at 82 m, too little for a thermal.
    Read(MadeFlight().Circle(1.3, 60, 4));
    EXPECT_TRUE(Thermal(0).Retorna_Descripcion_Listas(summary));
    EXPECT_THAT(summary.c_str(), testing::EndsWith(" m, 1 turn"));

    // wind_east blows towards the east, so the drift is 90°. The inclination is measured from the
    // vertical: 3 m/s of drift over 1.5 m/s of climb is atan(2).
    Read(MadeFlight{.wind_east = 3}.Circle(8, 60, 1.5));
    EXPECT_GE(Thermal(0).right_circles, 7);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackDriftSpeed).valor, 3, 0.1);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackDriftDirection).valor, 90 * kDegree, 0.03);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackInclination).valor, std::atan(2), 0.02);

    // It rises already on the straight way in, which is no part of the circles.
    Read(MadeFlight{.wind_east = 3}.Glide(180, 5).Glide(180, 40, 1).Circle(8, 60, 1.5));
    // The section does begin on the straight climb, well before the circles. Radius and drift must
    // still come from the circles alone, or the way in would spoil them.
    EXPECT_LT(Thermal(0).first, 10);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackRadiusOfThermal).valor, 60, 4);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackDriftSpeed).valor, 3, 0.2);
    EXPECT_NEAR(Field(Thermal(0), CAMPO_TrackDriftDirection).valor, 90 * kDegree, 0.05);
}

TEST_P(Flight, WhoChangesTheWayCirclesOnInTheSameThermal) {
    for (const double wind : {0, 3}) {
        Read(MadeFlight{.wind_east = wind}.Circle(-3, 60, 2).Circle(2.3, 60, 2).Circle(-1.3, 60, 2));
        ASSERT_EQ(Kinds(track), "T");
        TTermica& thermal = Thermal(0);
        // Full circles are counted for each stretch: 3 + 1 to the left and 2 to the right. The
        // axis has one point per circle, hence 6.
        EXPECT_EQ(thermal.left_circles, 4);
        EXPECT_EQ(thermal.right_circles, 2);
        EXPECT_EQ(thermal.axis.size(), 6u);
        EXPECT_NEAR(Field(thermal, CAMPO_TrackRadiusOfThermal).valor, 60, 4);
        EXPECT_NEAR(Field(thermal, CAMPO_TrackDriftSpeed).valor, wind, 0.2);
    }
}

TEST_P(Flight, GlidesOfEveryDirectionPartTheThermals) {
    // 359, 0 and 1 lie on both sides of north, where a plain average of courses would fail. The
    // swing of 10° either way below carries them across it again and again.
    for (const double course : {0.0, 359.0, 1.0, 90.0, 180.0, 225.0}) {
        MadeFlight flight{.heading = course};
        // Neighbouring sections share a fix: the highest one ends the thermal and begins the
        // glide.
        const int top = int(flight.Circle(4, 50, 2).fixes.size()) - 1;
        for (int i = 0; i < 20; i++) flight.Glide(course + (i % 2 ? 10 : -10), 4);  // loses less than 100 m
        Read(flight.Circle(4, 50, 2));
        ASSERT_EQ(Kinds(track), "TGT") << course;
        EXPECT_EQ(Thermal(0).last, top);
        EXPECT_EQ((*track.tramos)[1].first, top);
        // The glide has 20 legs of 4 seconds, so the next thermal is due 80 fixes after the top,
        // give or take a few while the turn is recognised.
        EXPECT_NEAR(Thermal(2).first, top + 80, 6);
        EXPECT_EQ(Thermal(2).last, track.NumeroPuntos() - 1);
        EXPECT_EQ(Text(Thermal(2), CAMPO_SectionNumber), "3");
        EXPECT_EQ(track.Busca_Tramo_Punt(top + 40)->kind, SECTION_Glide);
    }
}

TEST_P(Flight, OnlyWhatSinksHasAGlideRatio) {
    Read(MadeFlight().Glide(0, 30, 0.5).Glide(0, 30, -1.2));  // at 12 m/s
    for (const TEnumCampo ratio : {CAMPO_TrackGlideRatio, CAMPO_TrackGlideRatioInStraightLine}) {
        // Both sections are built by hand on the same track and share fix 30. The second covers 12
        // m/s over 1.2 m/s of sinking, a ratio of 10.
        TTransicion tow(track, 0, 30), glide(track, 30, 60);
        EXPECT_EQ(Text(tow, ratio), "-");
        EXPECT_NEAR(Field(glide, ratio).valor, 10, 0.1);
    }
}

TEST_P(Flight, WhatMakesAndEndsAThermal) {
    const auto circling = [](std::initializer_list<double> changes) {
        MadeFlight flight;
        // Two circles of radius 47.7 m are about 600 m, which is 50 s at 12 m/s. A climb of metres
        // / 50 therefore changes the height by just that many metres.
        for (const double metres : changes) flight.Circle(2, 47.7, metres / 50);  // 50 seconds each
        return flight;
    };
    // The circling cases fix the limits: a gain of 90 m makes no thermal but 150 m does, and a
    // loss of 100 m between two climbs is bridged where 101 m parts them.
    const std::pair<MadeFlight, const char*> cases[] = {{MadeFlight().To(0, 1000, 100).To(60, 1000, 9), "G"},
                                                        {MadeFlight().To(0, 60, 100).To(60, 60, 9), ""},
                                                        {circling({90}), ""},
                                                        {circling({150}), "T"},
                                                        {circling({150, -100, 150}), "T"},
                                                        {circling({150, -101, 150}), "TT"}};
    for (const auto& [flight, kinds] : cases) {
        Read(flight);
        EXPECT_EQ(Kinds(track), kinds);
    }
    // The track still holds the last case. Its first thermal ends on the highest fix, the last of
    // the first 50 seconds, and not somewhere in the descent.
    EXPECT_EQ(Thermal(0).last, 49);
    Read(cases[1].first);
    track.puntos[0].Estado.valid_fix = track.puntos[0].Estado.valid_altitude = false;
    track.RecalculateTodo();
    EXPECT_EQ(Kinds(track), "");  // still waits on the ground

    // This gains 150 m, as much as a thermal above, but without circles. It remains a glide by
    // kind, is merely named a climb, and does not count as a thermal.
    Read(MadeFlight().Glide(0, 50, 3));  // in tow
    ASSERT_EQ(Kinds(track), "G");
    EXPECT_EQ(Text((*track.tramos)[0], CAMPO_SectionKind), PtrIdiomaDef->Vuelos[187]);  // "Climb"
    EXPECT_EQ(Field(track, CAMPO_TrackThermals).valor, 0);
}

TEST_P(Flight, AGrowingFlightGetsWhatAWholeOneHas) {
    Read(MadeFlight{.wind_north = 2}.Circle(4, 50, 2).Glide(40, 150).Circle(-4, 50, 2).Glide(200, 90).Circle(
        3, 40, 2));
    TVolGPS live;
    for (const TPuntVol& point : track.puntos) {
        // Only position, time and altitude are handed over, so the sections and winds of the live
        // track must come from its own work, point by point.
        TPuntVol fix = Point(point.Coord, point.Temps - kNoon, point.Altura());
        live.Anyade_Punto_cp(fix);
    }
    ASSERT_EQ(Kinds(live), "TGTGT");
    for (int i = 0; i < live.tramos->Numero(); i++) {
        EXPECT_EQ((*live.tramos)[i].first, (*track.tramos)[i].first);
        EXPECT_EQ((*live.tramos)[i].last, (*track.tramos)[i].last);
    }
    for (int i = 0; i < live.NumeroPuntos(); i++)
        ASSERT_NEAR(live.puntos[i].VelViento(), track.puntos[i].VelViento(), 0.01) << i;
}

TEST_P(Flight, ThermalsBecomeWaypointsWhateverTheSectionsAre) {
    // With user sections and none made, the track has no sections at all. The waypoints must then
    // come from a search for thermals of their own.
    Config->Tracks.TrackLegMode = TVolGPS::kUserSections;
    Read(MadeFlight().Circle(4, 50, 2).Glide(40, 150).Circle(4, 50, 2));
    TBalizas set;
    track.Calcula_Balizas_Termicas(set);
    ASSERT_EQ(set.Numero(), 2);
    EXPECT_EQ(set[0].Coord, track.puntos[0].Coord);
    EXPECT_STREQ(set[1].GetSubString(TBaliza::Name), "th2");
    EXPECT_EQ(Kinds(track), "");
}

TEST_P(Flight, WallsStandAroundTheAxis) {
    constexpr int kWidth = 800, kHeight = 600;
    Read(MadeFlight{.wind_east = 1}.Circle(3, 80, 0.8).Circle(3.3, 80, 3));
    GLContext context(kWidth, kHeight);
    ASSERT_TRUE(context.ok);
    IDC_VarnoGPS view;
    view.width = kWidth, view.height = kHeight;
    view.Set_Proyeccion(Named("UTM 31N"));
    view.Posiciona_Centro_y_Escala(At(0, 0), 0.2f);
    view.opengl = context.dc.opengl, view.opengl_active = true;
    TPuntoCoord eye = At(200, -1500), target = At(200, 0);
    eye.alt = target.alt = 1300;
    Config->_3D.Use_3D_Fog = false;
    view.Set_Vista_3D(2, eye, target, 0, 1.3f);
    TPointIG middle;
    // Finds the pixel where a point of the axis appears. It needs the projection, scale and 3D
    // view set above, and both rounds look at this same pixel.
    ASSERT_TRUE(view.cvar(Thermal(0).axis[4].position, middle));
    for (const bool shown : {false, true}) {
        Config->_3D.See_3d_Thermals = shown;
        context.gl().IniPaint();
        context.gl().SetClearColor(TColoresIG::White);
        TDatosPintarTrack request;
        request.fin = 1;  // without the line, which circles in front of the wall
        track.Pinta(view, request);
        // The pixel must be white exactly when thermals are switched off, so the two values always
        // differ.
        EXPECT_NE(bool(Looks(context.At(middle.x, middle.y), TColoresIG::White)), shown);
    }
    // Six full circles give six axis points and so five stretches, each enclosed by eight faces.
    EXPECT_EQ(Thermal(0).walls.size(), 5 * 8u);
    for (const TQuadProy& face : Thermal(0).walls) EXPECT_NEAR(face.corners[0].normal.norma(), 1, 1e-6);
    // The renderer belongs to the context, so the view lets go of it before it closes.
    view.opengl_active = false, view.opengl = nullptr;
    view.Cerrar();
}

TEST(Quad, InterpolatesBetweenItsCorners) {
    TQuadProy quad;
    quad.x1 = 4, quad.y1 = 2;
    const vector3D positions[] = {{40, 20, 0}, {0, 20, 0}, {0, 0, 0}, {40, 0, 0}};
    for (int k = 0; k < 4; k++) quad.corners[k].position = positions[k];
    quad.Calcula_Normal_Central();
    EXPECT_EQ(quad.area, 800);
    // Point (4, 0) is corner 3 and takes the height. The next call names a point that is no
    // corner, and must change nothing.
    quad.Set_Altura_Punt(4, 0, 80, true, nullptr);
    quad.Set_Altura_Punt(1, 1, 500, true, nullptr);
    EXPECT_EQ(quad.corners[3].position.z, 80);
    // A quarter of the way along x and half along y, the raised corner weighs 1/4 × 1/2, and 80 ×
    // 1/8 is 10.
    EXPECT_EQ(quad.Altura_Provisional(1, 1), 10);
}

TEST_P(Flight, AQuadLiesOnItsCellOfTheTerrain) {
    Tdem dem;
    ASSERT_TRUE(dem.Create_Vacio(Named("UTM 31N"), 500000, 4500000, 500600, 4500600, 100, 100));
    // 45° up to the east
    for (int node = 0; node < 36; node++) dem.Set_Altura(node % 6, node / 6, node % 6 * 100);
    TQuadProy quad;
    quad.dem = &dem;
    // One cell, between columns 2 and 3, where the ground rises from 200 to 300 m: its centre is
    // at 250.
    quad.x0 = quad.y0 = 2, quad.x1 = quad.y1 = 3;
    ASSERT_TRUE(quad.Calculate(Named("UTM 31N"), true));
    EXPECT_EQ(quad.centre.z, 250);
    for (const vector3D& normal : {quad.normal, quad.corners[0].normal, quad.corners[2].normal})
        EXPECT_LT(distancia(normal, vector3D(-1, 0, 1) / std::sqrt(2)), 0.01);
    // A single corner without height is enough to make the calculation fail.
    dem.Set_Altura(3, 3, Tdem::kHole);
    EXPECT_FALSE(quad.Calculate(Named("UTM 31N"), false));
}

// ---- Wind

TEST(WindEstimator, JoinsFullCirclesByWhatTheyTell) {
    TCalcVientoDir estimator;
    // -1 shows that the estimator leaves both results alone until it has something to tell.
    float speed = -1, direction = -1;
    double time = 0;
    const auto circles = [&](double count, vector2D wind, double air_speed) {
        for (int fix = 0; fix <= count * 18; fix++) {
            const double heading = (fix + 0.5) * 20 * kDegree;
            const double along = wind.x * std::cos(heading) + wind.y * std::sin(heading);
            // The ground speed on a given course that leaves the air speed unchanged. With wind
            // (3, 4) and 20 through the air it is 5 + 20 = 25 straight downwind and -5 + 20 = 15
            // against it.
            const double over_ground =
                along + std::sqrt(along * along + air_speed * air_speed - wind.norma2());
            estimator.Recalcula(float(over_ground), float(heading), speed, direction, time++);
        }
    };
    circles(0.8, {3, 4}, 20);
    EXPECT_EQ(speed, -1);
    // Straight flight is faster, and tells nothing, whatever its courses.
    for (int fix = 0; fix < 220; fix++)
        estimator.Recalcula(45, float(0.5 * (10 - fix / 20)), speed, direction, time++);
    EXPECT_EQ(speed, -1);
    for (const double air_speed : {20, 25, 15, 20}) {
        circles(1.2, {3, 4}, air_speed);
        EXPECT_NEAR(speed, 5, 0.01);
        // The direction is where the wind comes from, so half a turn is added to where it blows.
        EXPECT_NEAR(direction, std::atan2(4, 3) + M_PI, 0.01);
    }
    circles(1.2, {-1, -1}, 20);  // one that disagrees
    EXPECT_NEAR(direction, std::atan2(4, 3) + M_PI, 0.1);
    EXPECT_GT(speed, 3);
    time += 7200;
    circles(6, {-3, 0}, 20);
    EXPECT_NEAR(speed, 3, 0.3);
    // A wind towards 180° comes from 0, which is given here as 2π; comparing with 0 would fail.
    EXPECT_NEAR(direction, 2 * M_PI, 0.15);
    time += 7200;
    circles(12, {0.2, 0}, 20);  // less than such circles can tell
    EXPECT_EQ(speed, 0);
}

TEST_P(Flight, TheWindIsTheSameWhicheverWayOneCircles) {
    for (const double turns : {8.0, -8.0}) {
        // With the G record appended, reading works out no winds in either edition, so what is
        // checked comes from Calcula_Vientos.
        Read(track, MadeFlight{.wind_east = 5}.Circle(turns, 60, 1).Igc() + "G0123\r\n");
        track.Calcula_Vientos();
        double speed = 0, from = 0, count = 0;
        // The first 60 fixes, nearly two turns, are left out, as the wind is not known until
        // circles have been flown.
        for (int i = 60; i < track.NumeroPuntos(); i++, count++)
            speed += track.Vel_Viento_Punto(i), from += track.Dir_Viento_Punto(i);
        EXPECT_NEAR(speed / count, 5, 0.5) << turns;
        EXPECT_NEAR(from / count, 270, 3) << turns;
    }
}

TEST_P(Flight, CirclesTellTheWindAndTheSpeedToFly) {
    const std::string igc =
        MadeFlight{.wind_east = 4}.Circle(4, 80, 1).Glide(270, 60, -2).Glide(90, 60, 0).Igc();
    Read(track, igc);
    // Each glide lasts 60 s, so counting back from the end gives the middle of the glide with the
    // wind (30), of the one against it (90), and the last seconds of circling (130).
    const int last = track.NumeroPuntos() - 1, circling = last - 130, upwind = last - 90,
              downwind = last - 30;
    EXPECT_EQ(track.Vel_Viento_Punto(circling) > 0, Registro.EsVarnoGPS_Ulsen());

    Read(track, igc + "G0123\r\n");
    EXPECT_EQ(track.Vel_Viento_Punto(circling), 0);
    track.Calcula_Vientos();
    EXPECT_EQ(track.Tipo_Firma(), TVolGPS::kForeignSignature);
    EXPECT_NEAR(track.Vel_Viento_Punto(circling), 4, 0.8);
    EXPECT_NEAR(track.Dir_Viento_Punto(circling), 270, 15);
    EXPECT_NEAR(track.puntos[circling].VelAire(), 12, 1.5);
    EXPECT_EQ(Text(track.puntos[3], CAMPO_WindSpeed), "-");
    // Before any wind is known, the speed over the ground stands in for the air speed.
    EXPECT_EQ(track.puntos[3].VelAire(), track.Velocidad_Punto(3));
    EXPECT_NEAR(track.Calcula_VelocidadMcCready(0) * 3.6, 38, 0.2);  // no wind and no climb
    EXPECT_GT(track.Calcula_VelocidadMcCready(upwind) * 3.6, 39);
    EXPECT_LT(track.Calcula_VelocidadMcCready(downwind) * 3.6, 37.5);
}

TEST_P(Flight, AirSpeedsThatAreWorkedOutAreNeverTheTracksOwn) {
    Read(MadeFlight().Glide(90, 60, 0));
    TVolGPS copy;
    TElementoGPS::TParamsClonate to_copy{OBJ_Track, &copy}, back{OBJ_Track, &track, true};
    // The order matters: both rounds use the same track, and once a speed has been set by hand the
    // track counts as having its own.
    for (const bool own : {false, true}) {
        if (own) track.puntos[3].SetAirSpeed(track.puntos[3].VelAire() + 1);
        // New times change the ground speed, and air speeds that were worked out must follow it.
        // Cloning there and back must not turn them into the track's own.
        track.Asigna_Fecha_Velocidad(track.Hora__Salida(), own ? 20 : 5);
        ASSERT_TRUE(track.Clonate(to_copy) && copy.Clonate(back));
        track.TeModifique();
        EXPECT_EQ(HasOwnAirSpeeds(copy), own);
        EXPECT_EQ(HasOwnAirSpeeds(track), own);
        copy.Importa_Alturas_De(track, false);
        EXPECT_EQ(HasOwnAirSpeeds(copy), own);
        if (own) continue;
        EXPECT_NEAR(track.puntos[3].VelAire(), Registro.EsVarnoGPS_Ulsen() ? 5 : 0, 0.1);
    }
}

TEST_P(Flight, WhatIsNoFlightGivesNothing) {
    MadeFlight spot{.air_speed = 0}, few, flat;
    // One rises on the spot, one has too little of a circle, and one circles without any height.
    // The last has no thermal but still tells the wind.
    spot.Glide(0, 200, 3), few.Circle(0.3, 50, 50), flat.Circle(5, 50, 0);
    for (MadeFlight::Fix& fix : flat.fixes) fix.altitude = 0;
    for (const MadeFlight* flight : {&spot, &few, &flat}) {
        Read(*flight);
        EXPECT_EQ(Kinds(track), "");
        track.Calcula_Vientos();
        EXPECT_EQ(track.puntos.Last().VelViento() >= 0, flight == &flat);
    }
    Read(MadeFlight().Circle(5, 50, 2));
    for (TPuntVol& point : track.puntos) point.Temps = 0;
    track.TeModifique();
    track.Calcula_Vientos();
    EXPECT_EQ(Kinds(track), "");
    EXPECT_EQ(track.puntos.Last().VelViento(), -1);
    // With all times equal, every time span is zero. The sum is finite only if both speeds are.
    EXPECT_TRUE(std::isfinite(track.puntos[50].VelAire() + track.Calcula_VelocidadMcCready(50)));
}

TEST_P(Flight, SpeedsInHundredthsAndSlowSinkingReadTrue) {
    Read(track,
         "AABC\nHFDTE151123\nI023640GSP4145VAR\nB1200004100000N00300000EA010000100010800-0004\n"
         "B1200014100000N00300021EA010000100010800-0009\n");
    EXPECT_NEAR(track.Velocidad_Punto(0), 30, 1e-3);
    EXPECT_EQ(Text(track.puntos[0], CAMPO_VerticalSpeed), "-0.4");
}

// ---- Polars

TEST_P(Flight, APolarIsFittedAndWrittenBack) {
    TPolar polar;  // -0.0005 v² + 0.05 v - 2
    // The first line is taken as the heading whatever it says, so its point is dropped, and lines
    // that make no sense are passed over. The point marked 0 still counts, as the curve needs
    // three.
    ASSERT_TRUE(polar.Lee(
        folder.Set("a.pol", "Point=1,1,1\nPoint=100,-2,1\n\n Point=40,-0.8,0\nx\nPoint=50,-0.75,7\n"),
        error));
    EXPECT_NEAR(polar.least_sink_speed, 50, 1e-6);
    EXPECT_NEAR(polar.least_sink, -0.75, 1e-6);
    EXPECT_NEAR(polar.best_glide_ratio, 20.97, 0.01);
    // Speed to fly is the root of (2 + x) / 0.0005: 4000 for x = 0 and 8000 for x = 2. With -3
    // there is no real root, and the answer is 0.
    EXPECT_NEAR(polar.Vel_McCready(0, 0, 0, 0) * 3.6, std::sqrt(4000), 1e-6);
    EXPECT_NEAR(polar.Vel_McCready(2, 0, -1, 0) * 3.6, std::sqrt(8000), 1e-6);
    EXPECT_EQ(polar.Vel_McCready(-3, 0, 0, 0), 0);
    ASSERT_TRUE(polar.GravateComo(folder / "b.pol", error));
    // Points are written in order of speed, not as they were read, and the mark 7 becomes 1.
    EXPECT_EQ(folder.Lee("b.pol"),
              "version= 1 \r\n Point=40.000000,-0.800000,0\r\n Point=50.000000,-0.750000,1\r\n "
              "Point=100.000000,-2.000000,1\r\n ");
    // Two points at one speed, a curve that opens upwards, a straight line and no points at all:
    // each file is read, but gives no formula.
    for (const char* points :
         {"Point=40,-1,1\nPoint=40,-2,1\nPoint=50,-3,1", "Point=30,-1,1\nPoint=40,-2,1\nPoint=50,-1,1",
          "Point=30,-1,1\nPoint=40,-2,1\nPoint=50,-3,1", ""}) {
        ASSERT_TRUE(polar.Lee(folder.Set("c.pol", std::string("version=1\n") + points), error));
        EXPECT_FALSE(polar.formula) << points;
    }
}

TEST_P(Flight, PolarsAreTheUsersOrTheProgramsInAnyCase) {
    TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, folder.Ruta().c_str(), "", "", "");
    // An empty name and an unknown one both fall back to a polar with a ratio of 9. The others are
    // found although upper and lower case differ.
    const std::pair<const char*, double> cases[] = {
        {"", 9}, {"HANG_glider.pol", 13}, {"club_glider.POL", 36}, {"lost.pol", 9}};
    for (const auto& [name, ratio] : cases) {
        track.nombre_polar = name;
        EXPECT_NEAR(track.Abre_Polar()->best_glide_ratio, ratio, 0.1) << name;
    }
    // The user's file has the same name in other case and goes before the program's, so the ratio
    // falls from 36 to 21.
    folder.Set("polars/Club_Glider.pol", "v\nPoint=100,-2,1\nPoint=40,-0.8,0\nPoint=50,-0.75,1\n");
    track.nombre_polar = "club_glider.POL";
    EXPECT_NEAR(track.Abre_Polar()->best_glide_ratio, 21, 0.1);
    TPolar fresh;
    fresh.Set_Default_New_Name();
    EXPECT_TRUE(fresh.nombre.View().starts_with(folder.Ruta() + "/polars/polar"));
}
