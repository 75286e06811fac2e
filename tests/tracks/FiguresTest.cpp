/*
 * Builds small GPS tracks with known geometry and compares what the track class works out from
 * them (length, speed, climb, stops, energy, legs, texts) with numbers that can be checked by
 * hand. A test typically appends points to puntos, calls TeModifique, Recalculate or
 * RecalculateTodo, and then reads members, fields or texts. Point takes its seconds from kNoon, so
 * -kNoon stands for no time, and At takes metres east and then north. Several tests put the same
 * points through two routes, appending against recalculating or before against after an edit, and
 * expect equal figures. Leg modes, filters and the edition are set in the global Config and
 * Registro, so a test that depends on them has to set them itself.
 */
#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TCampos.h"
#include "files/markup/CJSON.h"
#include "formats/TrackPoints.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TrackCache.h"
#include "tracks/WithTracks.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/sections/TTramoTrackPerdo.h"

using Figures = WithTracks;

namespace {

// Flattens a track into one list, so that two ways of reaching the same track can be compared in a
// single expectation. Accumulated distances, leg bounds and waypoint codes go in after the totals,
// so a difference in the number of points or legs shows up as a different length. UpdateEnergy has
// to run before the members are read, which is why the track is not const.
std::vector<double> AllFigures(TVolGPS& t) {
    t.UpdateEnergy();
    std::vector<double> all{t.distancia,
                            t.distancia_3d,
                            t.intervalo_medio,
                            t.altura_min,
                            t.altura_max,
                            t.vario_min,
                            t.vario_max,
                            t.pulso_medio,
                            t.velocidad_max,
                            t.tiempo_parado,
                            t.tiempo_subiendo,
                            t.energia,
                            t.energia_estimada,
                            t.pendiente_min,
                            t.pendiente_max,
                            t.extremos.Ancho(),
                            t.Calcula_Ascension_Acumulada(-1, -1, true),
                            double(t.varios_tramos)};
    for (const TPuntVol& point : t.puntos) all.push_back(point.DistAcum);
    for (const TTramoTrack& section : *t.tramos)
        all.insert(all.end(), {1.0 * section.first, 1.0 * section.last});
    for (const TBaliza& waypoint : t) all.push_back(waypoint.Codigo);
    return all;
}

}  // namespace

// Planimeter -e 6371000 0 gives a perimeter of 39010.21 m and 93243803 m² for this ring.
TEST_F(Figures, LengthAndAreaAreThoseOfTheSphere) {
    int i = 0;
    // Four corners and the first one again close the ring. It runs east, north, west and south, so
    // counter-clockwise, and that direction is what makes the expected area negative.
    for (auto [lon, lat] : {std::pair(3.0, 41.0), {3.1, 41.0}, {3.1, 41.1}, {3.0, 41.1}, {3.0, 41.0}})
        track.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(lon, lat)), 600 * i++));
    track.Recalculate();
    EXPECT_NEAR(track.Distancia_Total(), 39010.21, 0.1);
    // The tolerance is 0.2 percent, about 186,000 m², which leaves room for the difference between
    // sphere and ellipsoid.
    EXPECT_NEAR(track.Area_Track(), -93243803, 93243803 * 0.002);  // measured on the ellipsoid
}

TEST_F(Figures, ADrawnTrackCrossesOceansAndAReceiversLeapCountsNothing) {
    // Thirty degrees along the equator are 3339.6 km. In ten hours that is about 93 m/s and
    // counts; in ten seconds it would be 334 km/s and counts as nothing. Two points without times,
    // or with the same time, have no speed to be judged by and keep their length.
    constexpr double kTenHours = 36000;
    // without times, all drawn now, with times by a speed, or faster than anything flies
    for (const auto& [first, last, km] : {std::tuple(-kNoon, -kNoon, 3339.6),
                                          {0.0, 0.0, 3339.6},
                                          {0.0, kTenHours, 3339.6},
                                          {0.0, 10.0, 0.0}}) {
        TVolGPS ocean;
        ocean.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(-40, 0)), first));
        ocean.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(-10, 0)), last));
        ocean.TeModifique();
        EXPECT_NEAR(ocean.distancia / 1000, km, 5) << last;
    }
    FillStraight(track, 100);
    const double recorded = track.distancia;
    // This leap of some 2990 km in 35010 s is about 85 m/s, slower than the ocean crossing above
    // that does count. Here it follows 100 recorded fixes, so speed alone can't decide what is
    // left out.
    track.puntos.Anyade(Point(At(0, 3e6), kTenHours));  // the receiver was off
    track.TeModifique();
    EXPECT_NEAR(track.distancia, recorded, 1);

    TVolGPS walk;
    FillStraight(walk, 100);
    // Point 50 goes 100 km away, so the step to it and the step from it both drop out: 9900 m
    // become about 9700 m, which the tolerance of 301 m admits.
    walk.puntos[50].Coord = At(0, 1e5);
    walk.TeModifique();
    EXPECT_NEAR(walk.distancia, recorded, 301);  // without the steps around it

    TVolGPS drawn;
    // Points half a millisecond apart would mean 200 km/s if the times were taken at their word.
    // The long last leg must count as well: 9800 m and then on to 100,000 m.
    for (int i = 0; i < 100; i++)
        drawn.puntos.Anyade(Point(At(0, 100 * i), i / 2000.0));  // when it was written
    drawn.puntos[99].Coord = At(0, 1e5);
    drawn.TeModifique();
    EXPECT_NEAR(drawn.distancia, 1e5, 100);
}

TEST_F(Figures, BreaksAndStopsAddNoDistanceAndCuttingChangesNoOtherStep) {
    FillStraight(track, 100);
    // A point with joined false begins a new stretch, so the step that leads to it adds nothing:
    // 99 steps of 100 m less one give 9800 m, and points 49 and 50 share the same accumulated
    // distance.
    track.puntos[50].Estado.joined = false;
    // Thirty fixes that jump 0.3 m to and fro stand for a receiver at rest. Summed up they would
    // add nearly 9 m, well over the tolerance of 1 m.
    for (int i = 0; i < 30; i++) track.puntos.Anyade(Point(At(i % 2 * 0.3, 9900), 1000 + 10 * i));
    track.TeModifique();
    EXPECT_NEAR(track.distancia, 9800, 1);
    EXPECT_EQ(track.puntos[50].DistAcum, track.puntos[49].DistAcum);
    EXPECT_NEAR(Field(track, CAMPO_TrackHighestSpeed).valor, 10, 0.01);
    // Point 60 becomes the first one. Points 60 to 99 have 39 steps, hence 3900 m, and the break
    // at 50 is gone with the start.
    track.Elimina_Inicio(60);
    EXPECT_NEAR(track.distancia, 3900, 1);
    EXPECT_NEAR(Field(track, CAMPO_TrackHighestSpeed).valor, 10, 0.01);
    // The figures left by the cut must already be those of a full calculation, so that running one
    // changes nothing, not even in the last digit.
    const std::vector<double> once = AllFigures(track);
    track.RecalculateTodo();
    EXPECT_EQ(AllFigures(track), once);
}

// Between them lie 50 km and 2000 m, which nobody travelled.
TEST_F(Figures, AJoinedTrackHasTheSumsOfItsPartsAndTheirValues) {
    // Lists only what adds up when tracks are joined. The stopped time is taken off the duration
    // because the gap between the parts lengthens both; the time in movement is what has to stay
    // the sum.
    const auto sums = [](TVolGPS& t) {
        t.UpdateEnergy();
        return std::vector<double>{t.distancia,
                                   t.distancia_3d,
                                   t.Calcula_Ascension_Acumulada(-1, -1, true),
                                   t.Calcula_Ascension_Acumulada(-1, -1, false),
                                   t.tiempo_subiendo,
                                   t.energia,
                                   t.energia_estimada,
                                   t.Duracion() - t.tiempo_parado};
    };
    TVolGPS early, late;
    Wanderer(1, true).Fill(early, 400);
    Wanderer(2, true).Fill(late, 400);
    // Moves the second part 50 km east, 2000 m up and 3000 s on. Any of these leaking into a sum
    // would exceed the tolerance of 0.5 by far.
    late.Desplaza_Todo({50000, 0}, 2000, 0, TDifTemps(3000));
    std::vector<double> expected = sums(early);
    std::ranges::transform(expected, sums(late), expected.begin(), std::plus());
    track.Asigna_Vuelo(early);
    track.Importa_Puntos(late, 0, 399, true, false, false);
    ASSERT_EQ(track.NumeroPuntos(), 800);
    EXPECT_THAT(sums(track), testing::Pointwise(testing::DoubleNear(0.5), expected));
    // Guards the test itself: with hardly any climb in the first two parts, the comparison of sums
    // would prove little.
    EXPECT_GT(expected[2], 50);
    // Points 380 to 419 lie on both sides of the join at 400. These values are worked out from
    // neighbouring points, so they would differ from those of the separate parts if a neighbour
    // were taken from across the join.
    for (const TEnumCampo field : {CAMPO_VerticalSpeed, CAMPO_LiveSlope, CAMPO_GroundSpeed, CAMPO_Power,
                                   CAMPO_PointSidewaysAcceleration})
        for (int i = 380; i < 420; i++)
            EXPECT_NEAR(*track.PointValue(field, i),
                        i < 400 ? *early.PointValue(field, i) : *late.PointValue(field, i - 400), 0.1)
                << field << " " << i;
}

TEST_F(Figures, AWildFixSetsNoTopSpeed) {
    // The pairs are metres aside and recorded speed. A misplaced fix may come with a matching
    // speed of 700 m/s or with none, and in the last case the place is right and only the recorded
    // 200 m/s is wrong. The walk itself goes at 10 m/s, which must stay the top speed in each
    // case.
    for (const auto& [away, recorded] : {std::pair(7000, 700.0f), {7000, 0}, {2500, 0}, {0, 200}}) {
        TVolGPS walk;
        FillStraight(walk, 40);
        if (away) walk.puntos[20].Coord = At(away, 2000);
        walk.puntos[20].VelSuelo = recorded;
        walk.TeModifique();
        EXPECT_NEAR(walk.Velocidad_Maxima(), 10, 0.1) << away;
        double lowest, highest;
        // The range of the graph is asked for separately, as it must leave out the same fix that
        // Velocidad_Maxima leaves out.
        EXPECT_TRUE(walk.Retorna_Extremos_Campo(CAMPO_GroundSpeed, lowest, highest, true, -1, -1));
        EXPECT_NEAR(highest, 10, 0.1) << away;
    }
    // Twenty fixes at 1 m/s, then twenty at 30 m/s that begin at 9600 m. The step between them
    // would be over 9500 m/s, but the break at 20 takes it out, while the 30 m/s behind it are
    // held and do count.
    for (int i = 0; i < 40; i++) track.puntos.Anyade(Point(At(0, i < 20 ? i : 9000 + 30 * i), i));
    track.puntos[20].Estado.joined = false;  // a ride after a walk is none
    track.TeModifique();
    EXPECT_NEAR(track.Velocidad_Punto(21), 30, 0.1);
    EXPECT_NEAR(track.Velocidad_Maxima(), 30, 0.1);
}

// A higher speed must last, or be confirmed by the receiver, before it becomes the top speed. One
// step of a second at 6 m/s leaves 3; six such steps, or two steps of five seconds, give 6; and a
// single second is enough when the recorded speed says 6 too.
TEST_F(Figures, ASpeedCountsOnceItIsHeld) {
    const struct {
        double seconds;  // between the fixes
        int fast;        // so many steps of 6 m/s in a run at 3 m/s
        float recorded;
        double highest;
    } cases[] = {{1, 1, 0, 3}, {1, 6, 0, 6}, {1, 1, 6, 6}, {5, 2, 0, 6}};
    for (const auto& c : cases) {
        TVolGPS run;
        double way = 0;
        for (int i = 0; i < 60; i++) {
            const bool fast = i >= 30 && i < 30 + c.fast;
            way += (fast ? 6 : 3) * c.seconds;
            run.puntos.Anyade(Point(At(0, way), c.seconds * i));
            // With recorded at 0 no speed is stored at all, so the track has nothing but places
            // and times to go by.
            if (c.recorded) run.puntos.Last().VelSuelo = fast ? c.recorded : 3;
        }
        run.TeModifique();
        EXPECT_NEAR(run.Velocidad_Maxima(), c.highest, 0.01) << c.seconds << " " << c.fast;
    }
}

TEST_F(Figures, AFirstFixThatLiesOffSetsNoTopSpeed) {
    // The first fix of a stretch lies this many metres to the side. At 1 m/s with 11 m the first
    // step would be the root of 1 + 121, about 11 m/s, lasting for one second.
    const struct { double speed, off; } cases[] = {{1, 11}, {8, 13}, {28, 46}};
    for (const auto& c : cases) {
        // Start 0 is the beginning of the track, start 30 that of a second stretch within it; both
        // must be treated alike.
        for (const int start : {0, 30}) {
            TVolGPS way;
            for (int i = 0; i < 60; i++) way.puntos.Anyade(Point(At(i == start ? c.off : 0, c.speed * i), i));
            way.puntos[start].Estado.joined = false;
            way.TeModifique();
            EXPECT_NEAR(way.Velocidad_Maxima(), c.speed, 0.1) << start;
        }
    }
}

TEST_F(Figures, InvalidFixesAndAltitudesCountNowhere) {
    // Builds the same walk of 2 m/s with altitudes from 500 m up, optionally with five invalid
    // points 90 km away mixed in, or with each point marked invalid, and returns its figures for
    // comparison.
    const auto walk = [](TVolGPS& t, bool with_invalid, bool all_invalid) {
        for (int i = 0; i < 200; i++) {
            t.puntos.Anyade(Point(At(0, 20.0 * i), 10 * i, 500.0f + i));
            if (!with_invalid || i % 40 != 20) continue;
            // The invalid point falls 5 s after its neighbour and has altitude 0, so that counting
            // it would spoil the distance, the lowest altitude and the climb at once. It comes
            // after i = 20, which makes it index 21.
            TPuntVol& wild = t.puntos.Anyade() = Point(At(90000, 0), 10 * i + 5, 0);
            wild.Estado.valid_fix = false;
        }
        // When no point of a track is valid, the marks tell nothing apart, and the points count as
        // though they were valid. The figures must then equal those of the plain walk to within
        // rounding.
        for (TPuntVol& point : t.puntos)
            if (all_invalid) point.Estado.valid_fix = point.Estado.valid_altitude = false;
        t.RecalculateTodo();
        t.UpdateEnergy();
        double lowest, highest;
        EXPECT_TRUE(t.Retorna_Extremos_Campo(CAMPO_GroundSpeed, lowest, highest, true, -1, -1));
        return std::vector<double>{t.distancia,
                                   t.distancia_3d,
                                   t.altura_min,
                                   t.altura_max,
                                   t.Calcula_Ascension_Acumulada(-1, -1, true),
                                   t.velocidad_max,
                                   t.tiempo_parado,
                                   t.energia_estimada,
                                   highest,
                                   Field(t, CAMPO_TrackStraightDistance).valor};
    };
    TVolGPS plain, some, all;
    const std::vector<double> figures = walk(plain, false, false);
    EXPECT_THAT(walk(some, true, false), testing::Pointwise(testing::DoubleNear(0.1), figures));
    EXPECT_THAT(walk(all, false, true), testing::Pointwise(testing::DoubleNear(1e-9), figures));
    TDatosPuntoTrack data;
    // At 205 s there is exactly the invalid point. The answer has to come from its neighbours, 400
    // m at 200 s and 420 m at 210 s, hence 410 m.
    ASSERT_TRUE(some.Datos_Por_Tiempo(TTemps(kNoon + 205), data));
    EXPECT_NEAR(Distancia(data.position, At(0, 410)), 0, 0.1);
    EXPECT_EQ(Text(some.puntos[21], CAMPO_Altitude), "-");
    EXPECT_EQ(Text(all.puntos[21], CAMPO_Altitude), "521");
    EXPECT_TRUE(Edit(all.puntos[21], CAMPO_Altitude, 0));  // emptied
    EXPECT_EQ(Text(all.puntos[21], CAMPO_Altitude), "-");
    some.puntos[21].AlturaBaro = 166;  // needs no satellites
    EXPECT_EQ(Text(some.puntos[21], CAMPO_BarometricAltitude), "166");
    EXPECT_EQ(Text(some.puntos[21], CAMPO_Altitude), "-");

    // A single valid point turns the rule round: the 199 others are now left out, and one point
    // alone makes no distance.
    all.puntos[100].Estado.valid_fix = true;  // now one counts, and no step is left
    all.TeModifique();
    EXPECT_EQ(all.distancia, 0);
}

TEST_F(Figures, WithoutAnyPositionThePointsTellHowFarItWas) {
    // Without coordinates the accumulated distance stored in the points is all there is: 25 m in
    // 10 s, which is 2.5 m/s.
    for (int i = 0; i < 60; i++) {
        track.puntos.Anyade(Point(TPuntoCoord(), 10 * i));
        track.puntos.Last().DistAcum = 25.0 * i;
    }
    track.TeModifique();
    EXPECT_EQ(track.Velocidad_Maxima(), 2.5);
    track.puntos[30].Estado.joined = false;
    // A negative distance means that the point has none. It is passed over, and neither it nor the
    // break at 30 shortens the total of 59 × 25 m, since the stored distances already include
    // those metres.
    track.puntos[40].DistAcum = -1;  // that one doesn't
    track.TeModifique();
    EXPECT_EQ(track.distancia, 59 * 25);
    EXPECT_EQ(track.puntos[20].DistAcum, 500);
    // Point 20 stood at 500 m. With it as the new start the distances begin at zero again, leaving
    // 39 × 25 m.
    track.Elimina_Inicio(20);
    EXPECT_EQ(track.distancia, 39 * 25);

    // The last point is 300 s later at an unchanged distance, so those seconds are a stop. Another
    // 10 s come from the step into the break, which now leads to point 10.
    track.puntos.Anyade(Point(TPuntoCoord(), 590 + 300));
    track.puntos.Last().DistAcum = track.puntos[39].DistAcum;
    track.TeModifique();
    track.UpdateEnergy();
    EXPECT_EQ(track.tiempo_parado, 10 + 300);  // at the break, and while the recorder was halted
}

TEST_F(Figures, ARecordedSpeedOfNoneIsAStop) {
    FillStraight(track, 20, 5);
    for (int i = 0; i < 20; i++) {
        // Points 10 to 14 stay at the place of point 9 and have speed 0. The steps that end at
        // them are five seconds, the expected stop; the step to point 15 already moves on.
        const bool stands = i >= 10 && i < 15;
        track.puntos[i].VelSuelo = stands ? 0 : 5;
        if (stands) track.puntos[i].Coord = track.puntos[9].Coord;
    }
    // A fix each second makes the 5 m steps agree with the recorded speed of 5 m/s.
    for (int i = 0; i < 20; i++) track.puntos[i].Temps = kNoon + i;
    track.TeModifique();
    EXPECT_EQ(Text(track, CAMPO_TrackStoppedTime), "00:00:05");
}

TEST_F(Figures, WhoGoesOnElsewhereAfterAPauseHasRestedThere) {
    // One gap in a ride of 5 m/s, given by its length in seconds and metres. Slow gaps are rest:
    // 200 m in 1200 s is 0.17 m/s, 5 m in 40 s is 0.13 m/s. Those of 4.2 m/s and about 1 m/s are
    // travel, though the receiver was silent.
    const struct {
        double seconds, metres;
        bool rests;
    } cases[] = {{1200, 200, true}, {40, 5, true}, {1200, 5000, false}, {19, 20, false}};  // 5000 m: a tunnel
    for (const auto& c : cases) {
        TVolGPS ride;
        FillStraight(ride, 1000, 5);
        for (int i = 0; i < 1000; i++) ride.puntos[i].Temps = kNoon + i;
        // Shifts the second half so that the step from 499 to 500 takes exactly the given seconds
        // and metres in place of one second and 5 m. The other 998 steps stay as they were, which
        // gives the expected distance.
        for (int i = 500; i < 1000; i++)
            ride.puntos[i].Coord = At(0, 5 * (i - 1) + c.metres), ride.puntos[i].Temps += c.seconds - 1;
        ride.TeModifique();
        ride.UpdateEnergy();
        EXPECT_NEAR(ride.distancia, 998 * 5 + c.metres, 1);
        EXPECT_NEAR(ride.tiempo_parado.segs, c.rests ? c.seconds : 0, 0.01) << c.seconds;
    }
    // A swim with a fix now and then, and a fast ride behind it.
    for (int i = 0; i < 40; i++) track.puntos.Anyade(Point(At(0, 70.0 * i), 95 * i));
    // The swim makes 70 m in 95 s, about 0.7 m/s, and the ride goes at 9 m/s for some fifty
    // minutes. Were the limit for a stop drawn from the average of the whole track, the swim would
    // fall below it.
    for (int i = 1; i < 3000; i++) track.puntos.Anyade(Point(At(0, 2730 + 9.0 * i), 3705 + i));
    track.TeModifique();
    EXPECT_EQ(Text(track, CAMPO_TrackStoppedTime), "00:00:00");
}

TEST_F(Figures, NoReadingCountsForAPause) {
    for (int i = 0; i < 60; i++) {
        // The times leap by 1200 s before point 30, the only point with low readings. Weighted
        // with the 1205 s before it, its pulse of 90 would pull the average down to about 102.
        TPuntVol& point = track.puntos.Anyade() = Point(At(0, 15 * i), 5 * i + (i < 30 ? 0 : 1200));
        point.SetHRMPulso(i == 30 ? 90 : 150), point.SetRPMCadencia(i == 30 ? 30 : 80);
    }
    track.TeModifique();
    TTramoTrackPerdo whole(track, 0, 59, 1);
    // Track and section have to apply the same rule. Point 30 weighs one thirtieth of the whole:
    // 150 - 60 / 30 = 148 for the pulse and 80 - 50 / 30 = 78.33 for the cadence.
    for (TElementoGPS* told : {static_cast<TElementoGPS*>(&track), static_cast<TElementoGPS*>(&whole)}) {
        EXPECT_NEAR(Field(*told, CAMPO_TrackAverageHeartRate).valor, 148, 0.1);
        EXPECT_NEAR(Field(*told, CAMPO_TrackAverageCadence).valor, 78.33, 0.1);
    }
    // Points without pedalling leave the average. Point 30 now weighs twice as much among the 40
    // remaining, 80 - 50 / 20 = 77.5, and the section built before this change must show that too.
    for (int i = 40; i < 60; i++) track.puntos[i].SetRPMCadencia(0);  // without pedalling
    track.TeModifique();
    TTramoTrackPerdo downhill(track, 40, 59, 2);
    EXPECT_NEAR(Field(track, CAMPO_TrackAverageCadence).valor, 77.5, 0.1);
    EXPECT_NEAR(Field(whole, CAMPO_TrackAverageCadence).valor, 77.5, 0.1);
    // A stretch with no pedalling at all has nothing left to average and must answer 0, not divide
    // by nothing.
    EXPECT_EQ(Field(downhill, CAMPO_TrackAverageCadence).valor, 0);
}

TEST_F(Figures, ASteadyWalkHasNoStopAndKeepsItsLength) {
    FillStraight(track, 60, 80);
    // At 80 m a minute the walk does 1.3 m/s with long gaps between the fixes, and neither the low
    // speed nor the gaps may be taken for a stop.
    for (int i = 0; i < 60; i++) track.puntos[i].Temps = kNoon + 60 * i;
    track.TeModifique();
    EXPECT_EQ(Text(track, CAMPO_TrackStoppedTime), "00:00:00");

    TVolGPS planned;
    // One point and three points are tried because a track of a single point has its start and end
    // in the same place of the list.
    for (const int points : {1, 3}) {
        planned.puntos.Vacia();
        FillStraight(planned, points, 80);
        for (TPuntVol& point : planned.puntos) point.Temps = 0;
        planned.sin_fecha = true;
        planned.RecalculateTodo();
        for (const TEnumCampo field : {CAMPO_TrackStart, CAMPO_TrackEnd, CAMPO_TrackDuration})
            EXPECT_EQ(Text(planned, field), "-") << field;
    }
    // The three points of the last round are used again, now without altitudes. The fields must
    // then show a dash, which is different from a climb of 0 m.
    for (TPuntVol& point : planned.puntos) point.SetAltura(TPuntVol::kNoAltitude);
    planned.RecalculateTodo();
    for (const TEnumCampo field :
         {CAMPO_TrackHighestAltitude, CAMPO_TrackTotalClimb, CAMPO_TrackSteepestClimb}) {
        TValCampo shown;
        planned.Retorna_Val_Campo_Global1(field, shown, false, true);
        EXPECT_STREQ(shown.texto, "-") << field;
    }
    track.puntos.Last().Temps = 0;  // the end of a planned one was joined to it
    for (const TEnumCampo field : {CAMPO_TrackEnd, CAMPO_TrackDuration, CAMPO_TrackTimeInMovement})
        EXPECT_EQ(Text(track, field), "-") << field;
}

// They repeat its place, with an earlier time.
TEST_F(Figures, RowsOfThePulseAfterAFixCountForThePulseOnly) {
    TVolGPS plain;
    // Each fix at 10 * i seconds is followed by three rows at the same place that are 9, 6 and 3 s
    // earlier. Fix i thus has index 4 * i in the track and index i in the plain one, which holds
    // the fixes alone.
    for (int i = 0; i < 60; i++)
        for (const int earlier : {0, 9, 6, 3}) {
            const TPuntVol point = Point(At(0, 10.0 * i), 10 * i - earlier, 500.f + 5 * float(i));
            if (!earlier) plain.puntos.Anyade() = point;
            track.puntos.Anyade() = point;
            track.puntos.Last().SetHRMPulso(earlier ? 150 : 90);
        }
    // The last value is read halfway through: index 120 of 240 and index 30 of 60 are the same
    // fix, so both lists compare like with like.
    const auto figures = [](TVolGPS& t) {
        t.RecalculateTodo();
        return std::vector<double>{t.distancia,
                                   t.Velocidad_Maxima(),
                                   t.tiempo_parado,
                                   t.Max_Vario(),
                                   t.Calcula_Ascension_Acumulada(-1, -1, true),
                                   t.Calcula_Potencia_Tramo(0, t.NumeroPuntos() - 1),
                                   *t.PointValue(CAMPO_GroundSpeed, t.NumeroPuntos() / 2)};
    };
    EXPECT_THAT(figures(track), testing::Pointwise(testing::DoubleNear(0.01), figures(plain)));
    // The fixes carry 90 and the rows 150, so an average over 100 proves that the rows did count
    // for the pulse.
    EXPECT_GT(track.pulso_medio, 100);
    // Graphs, colours and sections have no gaps there.
    for (const TEnumCampo field : {CAMPO_Altitude, CAMPO_GroundSpeed, CAMPO_VerticalSpeed, CAMPO_LiveSlope})
        EXPECT_EQ(track.PointValue(field, 123).value_or(NAN), *track.PointValue(field, 120)) << field;
    // Index 123 is the third row behind fix 120. Speed and slope come from that fix, but the pulse
    // is the row's own.
    EXPECT_EQ(track.PointValue(CAMPO_HeartRate, 123), 150);
    TValCampo listed;
    TParamsRetValCampo request{.internacional = true};
    EXPECT_TRUE(track.Retorna_Val_Campo_Punto(CAMPO_GroundSpeed, 123, listed, request));
    EXPECT_EQ(listed.valor, *track.PointValue(CAMPO_GroundSpeed, 123));
    // This row has the place of the last fix, 590 m, and a time 10 s before it. Appending must
    // recognise it as one more row; as a step back in time it could upset the top speed.
    TPuntVol row = Point(At(0, 590), 580);
    row.SetHRMPulso(150);
    track.Anyade_Punto_cp(row);  // one more
    EXPECT_NEAR(track.Velocidad_Maxima(), 1, 0.01);
    // Twelve more rows push the last fix, index 236, far from the end of the list. Its slope must
    // still be the 5 m in 10 m of the steps before it.
    for (int i = 0; i < 12; i++) track.puntos.Anyade(TPuntVol(row));
    track.RecalculateTodo();
    EXPECT_NEAR(*track.PointValue(CAMPO_LiveSlope, 59 * 4), 0.5, 0.01);
}

// The recorder writes each second, the receiver finds a place every third.
TEST_F(Figures, RowsThatRepeatAPlaceUnderWayAreNoStop) {
    // Up to 60 s the place moves 15 m each third second, which is 5 m/s seen as 0, 0 and 15. Then
    // nothing moves until 68 s, and from there the steps grow from 1 m to 5 m.
    for (int i = 0, metres = 0; i < 90; i++) {
        const bool rests = i >= 60 && i < 69;  // and then starts slowly
        metres += i >= 60 ? (rests ? 0 : std::min(i - 68, 5)) : i % 3 ? 0 : 15;
        track.Anyade_Punto_cp(Point(At(0, metres), i));
    }
    // The points were appended one by one, so these figures come from the running calculation; the
    // full one must match them exactly.
    const std::vector<double> recorded = AllFigures(track);
    track.RecalculateTodo();
    EXPECT_EQ(AllFigures(track), recorded);
    for (int i = 10; i < 50; i++) EXPECT_NEAR(track.Velocidad_Punto(i), 5, 0.01) << i;
    EXPECT_EQ(track.Velocidad_Punto(64), 0);
    // The last move before the rest was at 57 s, as 58 and 59 s would repeat the place anyway.
    // Where the stop begins is therefore uncertain by a few seconds, and the tolerance is 2.
    EXPECT_NEAR(track.tiempo_parado.segs, 10, 2);
    EXPECT_NEAR(track.Velocidad_Maxima(), 5, 0.1);
}

TEST_F(Figures, ASteepStepOfADrawnTourIsSeenBetweenGentleLegs) {
    track.puntos.Vacia();
    double north = 0;
    float altitude = 1000;
    // The pairs are the length and climb of a leg. The steep ones are 210 m in 300 m, slope 0.7,
    // and -240 m in 600 m, slope -0.4. Smoothing over the neighbours would flatten the 0.7, as the
    // legs beside it have less than a tenth.
    for (const auto& [metres, climb] : {std::pair(0, 0), {600, 50}, {300, 210}, {600, -40}, {600, -240}})
        north += metres, altitude += climb, track.puntos.Anyade(Point(At(0, north), north, altitude));
    track.RecalculateTodo();
    track.UpdateEnergy();
    EXPECT_NEAR(track.pendiente_max, 0.7, 0.01);
    EXPECT_NEAR(track.pendiente_min, -0.4, 0.01);
    EXPECT_NEAR(track.Calcula_Pendiente_Punto(2), 0.7, 0.01);
    TValCampo slope;
    TParamsRetValCampo international;
    international.internacional = true;
    // Asks for the slope over the section from point 1 to point 2, which is the steep leg alone,
    // so it must agree with the value at the point.
    ASSERT_TRUE(track.Retorna_Valor_Tramo(1, 2, CAMPO_LiveSlope, slope, international, false));
    EXPECT_NEAR(slope.valor, 0.7, 0.01);
}

TEST_F(Figures, ATrackBelowTheSeaHasAltitudes) {
    // Zero throughout means that no altitudes were recorded, while -400 m throughout is a real
    // height. A test for altitudes greater than zero would get the second one wrong.
    for (const float altitude : {0.f, -400.f}) {
        track.puntos.Vacia();
        for (int i = 0; i < 60; i++) track.puntos.Anyade(Point(At(0, 10 * i), 10 * i, altitude));
        track.RecalculateTodo();
        EXPECT_EQ(track.Vuelo_con_Alturas(), altitude < 0);
        EXPECT_EQ(track.altura_max, altitude);
        double low, high;
        EXPECT_EQ(track.Retorna_Extremos_Campo(CAMPO_Altitude, low, high, true, -1, -1), altitude < 0);
    }
}

TEST_F(Figures, AWrongDateBetweenOthersCountsNowhere) {
    // The wrong dates come singly, in a pair, near the end or with a right one between them, and
    // lie far ahead, far back or just 90 s back. In some cases the wrong point also begins a
    // stretch.
    const struct {
        std::vector<int> wrong;
        bool starts;       // a stretch
        double off = 1e8;  // seconds
    } cases[] = {{{30}, false},          {{30}, true},          {{30, 31}, false},
                 {{58}, false},          {{20, 22, 40}, false}, {{30}, false, -1e8},
                 {{30, 31}, false, -90}, {{30}, true, -1e8},    {{20, 22, 40}, false, -kNoon}};
    for (const auto& c : cases) {
        TVolGPS run;
        for (int i = 0; i < 60; i++) {
            const bool wrong = std::ranges::count(c.wrong, i);
            TPuntVol point = Point(At(0, 3 * i), i + (wrong ? c.off : 0));
            point.Estado.joined = !(wrong && c.starts);
            run.Anyade_Punto_cp(point);  // as it is recorded
        }
        const std::vector<double> recorded = AllFigures(run);
        run.RecalculateTodo();
        EXPECT_EQ(AllFigures(run), recorded);
        EXPECT_EQ(run.Duracion().segs, 59);
        // A wrong date within a stretch costs nothing. If the point begins a stretch, the steps on
        // both sides of it drop out, which makes two seconds of rest and 57 steps of 3 m, 171 m
        // instead of 177.
        EXPECT_EQ(run.tiempo_parado.segs, c.starts ? 2 : 0) << c.wrong[0];
        EXPECT_NEAR(run.Velocidad_Maxima(), 3, 0.01);
        EXPECT_NEAR(run.distancia, c.starts ? 171 : 177, 0.1);
    }
}

// Their places count: they may have been drawn.
TEST_F(Figures, WhatIsUndatedOrDatedFarOffAtAnEndTakesNoTime) {
    // Points from first up to but not including end are wrong, and seconds is the duration that
    // remains. With one wrong end 59 s become 58; with the first three undated 56 remain; undated
    // points in the middle take nothing away, as both ends keep their times.
    const struct {
        int first, end;
        double off, seconds;
    } cases[] = {{0, 1, -1e8, 58},  {0, 3, -kNoon, 56}, {0, 1, 3600, 58},     {59, 60, 1e8, 58},
                 {59, 60, -90, 58}, {55, 60, -1e8, 54}, {40, 60, -kNoon, 39}, {20, 30, -kNoon, 59}};
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.first << " " << c.off);
        TVolGPS run;
        for (int i = 0; i < 60; i++) {
            const bool wrong = i >= c.first && i < c.end;
            // An offset of -kNoon gives exactly -kNoon, so the point has no time at all. Adding i
            // to it would leave a small time that is wrong but present.
            run.Anyade_Punto_cp(
                Point(At(0, 3 * i), wrong && c.off == -kNoon ? -kNoon : i + (wrong ? c.off : 0)));
        }
        const std::vector<double> recorded = AllFigures(run);
        run.RecalculateTodo();
        EXPECT_EQ(AllFigures(run), recorded);
        EXPECT_EQ(run.Duracion().segs, c.seconds);
        // The tolerance of 6.1 m lets two of the 3 m steps go missing where right and wrong times
        // meet.
        EXPECT_NEAR(run.distancia, 177, 6.1);
        EXPECT_NEAR(run.Velocidad_Maxima(), 3, 0.01);
        EXPECT_NEAR(run.intervalo_medio, 1, 0.35);
        EXPECT_LT(run.energia_estimada, 200'000);  // joules
        // Reversed, the wrong end lies at the other end of the track and must be recognised there
        // as well.
        run.Invertir();
        EXPECT_EQ(run.Duracion().segs, c.seconds);
    }
}

TEST_F(Figures, WhoStandsInATrackWrittenNewestFirstHasNoRowsOfThePulse) {
    // Nobody moves here, so the order of times alone decides about point 2. If they fall right to
    // the end, the track was written newest first and has no such rows. If a later time follows,
    // as 40 after 20 or 99 after 20, the earlier time marks a row.
    for (const auto& [times, has_row] : {std::pair(std::vector{0, 30, 20, 40}, true),
                                         {{0, 30, 10, 20, 40}, true},
                                         {{40, 30, 20, 0}, false},
                                         {{99, 40, 30, 20, 0}, false},
                                         {{40, 30, 20, 99}, true}}) {
        TVolGPS standing;
        for (const int time : times) standing.puntos.Anyade() = Point(At(0, 0), time);
        standing.RecalculateTodo();
        EXPECT_EQ(standing.puntos.IsSensorRow(standing.puntos[2]), has_row);
    }
}

TEST_F(Figures, RowsOfThePulseAreKnownAfterEveryEdit) {
    for (int i = 0; i < 60; i++)
        for (const int earlier : {0, 9, 6, 3}) {
            track.puntos.Anyade() = Point(At(0, 10.0 * i), 10 * i - earlier, 500.f + 5 * float(i));
            track.puntos.Last().SetHRMPulso(earlier ? 150 : 90);
        }
    // Index 80 is fix 20. The break takes out one step of 10 m, so 59 steps give 580 m, while the
    // duration stays 590 s.
    track.puntos[80].Estado.joined = false;
    track.TeModifique();
    // Holds what has to survive an edit: the speed of 1 m/s, the pulse of the rows, and the metres
    // and seconds named by the caller. The name of the edit goes into the message, as the calls
    // share these lines.
    const auto expect = [](TVolGPS& t, double metres, double seconds, const char* edit) {
        EXPECT_NEAR(t.Velocidad_Maxima(), 1, 0.01) << edit;
        EXPECT_NEAR(t.distancia, metres, 0.1) << edit;
        EXPECT_EQ(t.Duracion(), seconds) << edit;
        EXPECT_EQ(t.pulso_max, 150) << edit;
    };
    expect(track, 580, 590, "none");
    TVolGPS last;
    // Index 239 is the last row, at 587 s. A copy that begins there must begin with the time of
    // its fix, 590 s.
    last.Asigna_Vuelo(track, 239);
    EXPECT_EQ(last.puntos[0].Temps.segs, kNoon + 590);
    Config->Tracks.TrackLegMode = TVolGPS::kTimeLegs;
    // With 200 s the legs end at 200, 400 and the last fix at 590. With 585 s the limit is passed
    // in the last step, and the rows behind the last fix, with times up to 587 s, must not open a
    // second leg.
    for (const auto& [seconds, legs, name] : {std::tuple(200, 3, "00:09:50"), {585, 1, "00:09:45"}}) {
        Config->Tracks.TrackLegTimeInterval = seconds;
        track.TeModifique();
        ASSERT_EQ(track.tramos->Numero(), legs);
        EXPECT_EQ(Text((*track.tramos)[legs - 1], CAMPO_CurrentSectionName), name);
    }
    // Reversing keeps the rows behind their fix. The break lay between fixes 19 and 20; reversed,
    // fix 19 comes after it and has index (59 - 19) * 4 = 160. The second reversal brings it back
    // to 80.
    for (const int times : {1, 2}) {
        track.Invertir();
        expect(track, 580, 590, "reversing");
        EXPECT_FALSE(track.puntos[times == 1 ? 160 : 80].Estado.joined);
    }
    // Index 120 is fix 30 and the next three are its rows. Wherever in this group the cut falls,
    // the result must be the same: fix 30 ends the first part and begins the second.
    for (int i = 120; i < 124; i++) {
        TVolGPS start, end, thinned;
        start.Asigna_Vuelo(track);
        start.Corta_Track(i, end);
        expect(start, 290, 300, "cutting");
        expect(end, 290, 290, "cutting");
        // The last index may exceed the number of points; INT_MAX here takes in the whole second
        // part. Joining must restore the length and duration without counting the shared fix
        // twice.
        start.Importa_Puntos(end, 0, INT_MAX, true, false, false);
        expect(start, 580, 590, "joining");
        thinned.Asigna_Vuelo(track);
        // Deleting the fix itself or one of its rows changes no total, because what is left of the
        // group still holds its place.
        thinned.Elimina_SubObjeto(i);
        expect(thinned, 580, 590, "deleting a point");
        thinned.Elimina_Inicio(121);
        expect(thinned, 290, 290, "deleting the start");
    }
}

TEST_F(Figures, ZeroAtTheStartIsNoAltitudeWhenTheHeightsBeginFarFromIt) {
    // Zeros at the start are dropped if the first other height is out of reach: 700 m after 20 s,
    // or 120 m in 10 s by car. They stay if the rise is possible, as 50 m in 20 s or 120 m in ten
    // minutes, and also if the track does not start at zero, as with 5.
    const struct {
        double step;  // metres
        std::vector<float> altitudes;
        double climb, lowest;
        int interval = 20;
    } cases[] = {{10, {0, 0, 700, 710, 720}, 20, 700},
                 {270, {0, 0, 120, 120, 130}, 10, 120, 10},  // a car
                 {10, {0, 0, 50, 60, 70}, 70, 0},
                 {10, {5, 0, 700, 710, 720}, 720, 0},
                 {900, {0, 120, 240, 360}, 360, 0, 600}};  // drawn from the beach up
    for (const auto& c : cases) {
        TVolGPS whole, live;
        for (const float altitude : c.altitudes) {
            const TPuntVol point =
                Point(At(0, c.step * whole.NumeroPuntos()), c.interval * whole.NumeroPuntos(), altitude);
            whole.puntos.Anyade(TPuntVol(point));
            live.Anyade_Punto_cp(point);
        }
        whole.TeModifique();
        // The same points were set at once in one track and appended in the other, where the zeros
        // arrive before it can be known that they are none. Both must end with the same climb.
        for (TVolGPS* t : {&whole, &live}) {
            EXPECT_NEAR(Field(*t, CAMPO_TrackTotalClimb).valor, c.climb, 0.1);
            EXPECT_EQ(Field(*t, CAMPO_TrackLowestAltitude).valor, c.lowest);
            EXPECT_GT(t->Calcula_Potencia_Tramo(0, t->NumeroPuntos() - 1), 0);
            // The stored altitude keeps its zero; it is only left out of the figures.
            EXPECT_EQ(StoredAltitude(t->puntos[0], AltitudeSource::Gps), c.altitudes[0]);
        }
    }
    FillStraight(track, 40, 10);
    for (int i = 0; i < 40; i++) track.puntos[i].SetAlturaGPS(i < 12 ? 0 : 700.f + float(i));
    track.TeModifique();
    // Point 5 has no known altitude, yet its slope is 0.1, that of the known part with 1 m in 10
    // m. The leap from 0 to 712 m must not show.
    EXPECT_NEAR(*track.PointValue(CAMPO_LiveSlope, 5), 0.1, 0.001);
    TTramoTrackPerdo whole(track, 0, 39, 1);
    EXPECT_EQ(Field(whole, CAMPO_TrackAltitudeFromStartToEnd).valor, 27);

    // Two copies in a row put the unknown zeros in the middle, and reversed also at the end. The
    // known part runs from 712 to 739 m, so forwards the climb is 27 m twice and backwards it is
    // none.
    for (const bool reversed : {true, false}) {  // nor is it one where that start lies elsewhere
        TVolGPS longer;
        longer.Importa_Puntos(track, 0, 39, true, reversed, false);
        longer.Importa_Puntos(track, 0, 39, true, reversed, false);
        EXPECT_EQ(Field(longer, CAMPO_TrackLowestAltitude).valor, 712);
        EXPECT_NEAR(Field(longer, CAMPO_TrackTotalClimb).valor, reversed ? 0 : 54, 0.1);
        longer.Asigna_Vuelo(track);
        // Raising the track by 47 m makes the lowest altitude 759. Unknown zeros must not become
        // 47 m, which would then pass for a real height.
        longer.Desplaza_Todo(vector2D(0, 0), 47, 0, 0);
        EXPECT_EQ(Field(longer, CAMPO_TrackLowestAltitude).valor, 759);
    }

    // Each kind of altitude is known since when it is.
    enum { kBarometric, kGps };
    for (const int shown : {kGps, kBarometric}) {
        Config->Tracks.Altitude_Mode_Baro_GPS_2 = shown;
        // One kind is unknown for the first 12 points and the other known throughout. The climb is
        // 27 m if the kind shown is the late one and 39 m otherwise, and each field is empty only
        // where its own kind is missing.
        for (const int late : {kGps, kBarometric}) {
            for (int i = 0; i < 40; i++) {
                const float metres = 700.f + float(i), known = i < 12 ? 0 : metres;
                track.puntos[i].SetAlturaGPSBaro(late == kGps ? known : metres,
                                                 late == kGps ? metres + 5 : known + 5 * (i >= 12));
            }
            track.TeModifique();
            EXPECT_NEAR(Field(track, CAMPO_TrackTotalClimb).valor, late == shown ? 27 : 39, 0.1);
            EXPECT_EQ(track.PointValue(CAMPO_Altitude, 5).has_value(), late != shown);
            EXPECT_EQ(track.PointValue(CAMPO_GpsAltitude, 5).has_value(), late != kGps);
            EXPECT_EQ(track.PointValue(CAMPO_BarometricAltitude, 5).has_value(), late != kBarometric);
            EXPECT_EQ(Text(track.puntos[5], CAMPO_BarometricAltitude) == "-", late == kBarometric);
        }
    }
}

TEST_F(Figures, TheNoiseOfAltitudesMakesNoTrackLonger) {
    FillStraight(track, 600, 4);
    // Heights that swing by 3 m on steps of 4 m would make each step 5 m long if taken as they
    // are, 2995 m instead of 2396.
    for (int i = 0; i < 600; i++) track.puntos[i].SetAlturaGPS(i % 2 ? 100 : 103);
    track.TeModifique();
    EXPECT_NEAR(track.distancia, 2396, 1);
    EXPECT_NEAR(track.puntos.Last().DistAcum, track.distancia, 1e-6);
    EXPECT_NEAR(track.distancia_3d, track.distancia, 10);
    // Now the 3 m are a steady climb, and the same 5 m a step are right: 599 × 5 m along the
    // slope.
    for (int i = 0; i < 600; i++) track.puntos[i].SetAlturaGPS(float(3 * i));
    track.TeModifique();
    EXPECT_NEAR(track.distancia_3d, 599 * 5, 1);
}

TEST_F(Figures, AnAltitudeThatLeapsSetsNoClimbRateAndAMissingOneIsNoEnd) {
    for (int i = 0; i < 60; i++) track.puntos.Anyade(Point(At(0, 2 * i), i, 500.f + float(i)));
    // The point lies 170 m above its neighbours for one second. Both the leap up and the leap down
    // have to stay out of the climb rates, which remain between 0 and 1 m/s.
    track.puntos[30].SetAlturaGPS(700);
    track.TeModifique();
    EXPECT_NEAR(track.Max_Vario(), 1, 0.01);
    EXPECT_NEAR(track.Min_Vario(), 0, 0.01);
    double lowest, highest;
    EXPECT_TRUE(track.Retorna_Extremos_Campo(CAMPO_VerticalSpeed, lowest, highest, true, -1, -1));
    EXPECT_NEAR(highest, 1, 0.01);
    // Fifteen points at each end lose their altitude. The track then takes the first and last
    // known ones, from points 15 and 44.
    for (int i = 0; i < 15; i++)
        for (const int end : {i, 59 - i}) track.puntos[end].SetAlturaGPS(TPuntVol::kNoAltitude);
    track.TeModifique();
    EXPECT_EQ(Field(track, CAMPO_TrackAltitudeOfFirstPoint).valor, 515);
    EXPECT_EQ(Field(track, CAMPO_TrackAltitudeOfSecondPoint).valor, 544);
    // The difference is rounded once, from the exact heights: 545.4 - 515.6 = 29.8 shows 30. Taken
    // from the rounded texts, 545 - 516, it would be 29.
    track.puntos[15].SetAlturaGPS(515.6f), track.puntos[44].SetAlturaGPS(545.4f);
    track.TeModifique();
    EXPECT_EQ(Field(track, CAMPO_TrackAltitudeOfFirstPoint).texto,
              Field(track, CAMPO_TrackLowestAltitude).texto);
    EXPECT_EQ(Field(track, CAMPO_TrackAltitudeOfSecondPoint).texto, "545");
    EXPECT_EQ(Field(track, CAMPO_TrackAltitudeFromStartToEnd).texto, "30");
    // This end lies 882 m beyond the point before it. Unlike in the gaps above, no altitude from
    // further back stands in for it, so the field and the difference show a dash.
    track.puntos.Anyade(Point(At(0, 1000), 600, TPuntVol::kNoAltitude));  // as on a track made of a route
    track.TeModifique();
    for (const TEnumCampo field : {CAMPO_TrackAltitudeOfSecondPoint, CAMPO_TrackAltitudeFromStartToEnd}) {
        TValCampo shown;
        track.Retorna_Val_Campo_Global1(field, shown, false, true);
        EXPECT_STREQ(shown.texto, "-") << field;
    }
    track.puntos.Elimina(60);

    track.puntos[30].SetAlturaGPS(TPuntVol::kNoAltitude);
    // A ground height is stored for the point, but the altitude field must stay empty.
    // AltitudeFromOthers is the way to get an estimate, here 530 m between 529 and 531.
    track.puntos[30].AlturaSuelo = 100;
    track.TeModifique();
    EXPECT_FALSE(track.PointValue(CAMPO_Altitude, 30));  // nor is it the ground's
    EXPECT_NEAR(*AltitudeFromOthers(track.puntos[30]), 530, 0.1);
}

TEST_F(Figures, AppendingGivesWhatRecalculatingGives) {
    for (int mode : {TVolGPS::kUserSections, TVolGPS::kDistanceLegs, TVolGPS::kTimeLegs}) {
        Config->Tracks.TrackLegMode = mode;
        Config->Tracks.TrackLegTimeInterval = 200;
        TVolGPS live;
        Wanderer way(7 + mode);
        double pauses = 0;
        // The points go in one at a time and now and then the result is compared with a copy
        // calculated as a whole. Whatever the appending keeps from earlier points must therefore
        // suit each of the leg modes.
        for (int i = 0; i < 900; i++) {
            TPuntVol next = way.Next();
            // Each pause is longer than the one before it, and the sum is added to all later times
            // because the generator knows nothing of pauses.
            if (i % 70 == 69) pauses += 50 + i;
            next.Temps += pauses;
            live.Anyade_Punto_Temps_cp(next, 2000);
            // The first 13 lengths are all compared, since short tracks have the special cases of
            // few neighbours, and after that one in 53.
            if (i % 53 && i > 12) continue;
            TVolGPS whole;
            whole.Asigna_Vuelo(live);
            ASSERT_THAT(AllFigures(live), testing::Pointwise(testing::DoubleNear(1e-6), AllFigures(whole)))
                << i;
        }
    }
}

TEST_F(Figures, ACancelledRecalculationStaysDueAndATextChangesNoFigure) {
    FillStraight(track, 10);
    track.puntos.EliminaUltim();
    // The monitor is cancelled before the calculation begins. The flag must survive, or the
    // figures of the ten points would go on being shown for nine.
    track.recalcular = true;
    TMonitorProc monitor;
    monitor.Cancelar();
    track.Recalculate(true, false, true, &monitor);
    EXPECT_TRUE(track.recalcular);
    track.UpdateEnergy();
    EXPECT_NEAR(track.distancia, 800, 0.1);
    // Notes and colour mark the track as modified, so that it will be saved, but must not ask for
    // a new calculation of distances or energy.
    EXPECT_TRUE(Edit(track, CAMPO_TrackNotes, 0, "Windy") && Edit(track, CAMPO_TrackColour, 255));
    EXPECT_TRUE(track.Modificado());
    EXPECT_FALSE(track.recalcular || track.recalcular_energia);
}

TEST_F(Figures, SmallDipsStayInsideAClimb) {
    // A dip of 2 m stays inside the climb, so the first case gives 112 - 100 = 12 and not 14.
    // Waves of 3 m give nothing. After a fall of 6 m a new climb begins, and its 4 m are too few
    // to count. The value -9999 is a missing altitude and is skipped.
    const std::pair<std::vector<float>, float> cases[] = {{{100, 104, 108, 106, 112}, 12},
                                                          {{100, 103, 100, 103}, 0},
                                                          {{100, 110, 104, 108}, 10},
                                                          {{112, 109, 109, 106, 106, 103, 103, 112}, 9},
                                                          {{100, 112, 109, 109, 106, 106, 103}, 12},
                                                          {{-9999, 100, -9999, 120}, 20}};
    for (const auto& [altitudes, climb] : cases) {
        TVolGPS hike;
        for (float altitude : altitudes)
            hike.puntos.Anyade(Point(At(0, 100 * hike.NumeroPuntos()), 0, altitude));
        hike.Recalculate();
        EXPECT_EQ(Field(hike, CAMPO_TrackTotalClimb).valor, climb);
    }
}

TEST_F(Figures, AClimbGoesOnFromLapToLapButNotOverABreak) {
    // Each lap climbs 4 m, too little to count by itself. If the second begins where and when the
    // first ended, the two make one climb of 8 m; with 600 s or 500 m between them each is judged
    // alone and the total is 0.
    for (const auto& [metres, seconds, climb] : {std::tuple(0, 0, 8), {0, 600, 0}, {500, 0, 0}}) {
        TVolGPS run;
        for (int i = 0; i < 10; i++) {
            const int later = i > 4, step = i - later;  // the second lap repeats the last point of the first
            run.puntos.Anyade(
                Point(At(later * metres, 100 * step), 40 * step + later * seconds, 100.f + step));
        }
        run.puntos[5].Estado.joined = false;
        run.Recalculate();
        EXPECT_EQ(Field(run, CAMPO_TrackTotalClimb).valor, climb) << metres << ' ' << seconds;
    }
}

TEST_F(Figures, NothingIsTravelledInANightBetweenTwoDays) {
    for (const bool joined : {true, false}) {
        TVolGPS tour;
        for (int i = 0; i < 40; i++) {
            // The second day begins eight hours later, 600 m higher and 2200 m further on. That
            // step counts for nothing, whether the days are joined or not, which leaves 38 steps
            // of 150 m at 2.5 m/s.
            const int day = i / 20;
            tour.puntos.Anyade(Point(At(0, 150 * i + 2200 * day), 60 * i + 28800 * day, 800 + 600.f * day));
        }
        tour.puntos[20].Estado.joined = joined;
        tour.RecalculateTodo();
        EXPECT_NEAR(Field(tour, CAMPO_TrackDistance).valor, 38 * 150, 1);
        EXPECT_NEAR(Field(tour, CAMPO_TrackAverageSpeedInMovement).valor, 2.5, 0.01);
        EXPECT_EQ(Field(tour, CAMPO_TrackTotalClimb).valor, 0);
        EXPECT_LE(Field(tour, CAMPO_TrackClimbingTime).valor, 60);
        EXPECT_LT(Field(tour, CAMPO_TrackEnergy).valor, 10000);
        // Reversed, the night would be a descent of 600 m, so the same rule is checked in the
        // other direction.
        tour.Invertir();
        EXPECT_EQ(Field(tour, CAMPO_TrackTotalDescent).valor, 0);
    }
}

TEST_F(Figures, AWayWithoutTimesCountsInNoSpeed) {
    for (const int drawn : {0, 1, 2}) {  // of three pieces
        TVolGPS ride;
        double time = 0;
        for (int i = 0; i < 33; i++) {
            // The drawn piece has its points all at the same time. Its 1000 m would otherwise go
            // into the average without any seconds: 3000 m in 200 s would give 15 m/s instead of
            // 10.
            time += i / 11 == drawn ? 0 : i % 11 ? 10 : 1000;
            ride.puntos.Anyade(Point(At(0, 100 * i + 200 * (i / 11)), time));
            ride.puntos.Last().Estado.joined = i % 11 != 0;
        }
        ride.RecalculateTodo();
        EXPECT_NEAR(ride.Velocidad_Media(false), 10, 0.1) << drawn;
    }
    FillStraight(track, 30);  // whole seconds only, of a receiver that is faster
    // Three fixes share each second here, so many steps take no time although the track was
    // recorded. Their metres do count: 2900 m in 9 s.
    for (int i = 0; i < 30; i++) track.puntos[i].Temps = kNoon + i / 3;
    track.RecalculateTodo();
    EXPECT_NEAR(track.Velocidad_Media(true), 2900 / 9.0, 1);
}

TEST_F(Figures, TopsAndFeetBetweenTheSamplesCountButNoNoise) {
    // The heights form ten triangles. Those of 20 m give 200 m up and 200 m down, with tops and
    // feet taken in full; those of 2 m are noise and give nothing.
    for (const auto& [height, climb] : {std::pair(20, 200), {2, 0}}) {
        TVolGPS ride;
        for (int i = 0; i <= 700; i++)  // ten hills, each 35 seconds up and down
            ride.puntos.Anyade(Point(At(0, 4 * i), i, float(height * (1 - std::abs(i % 70 - 35) / 35.0))));
        ride.Recalculate();
        for (const bool ascent : {true, false})
            EXPECT_NEAR(ride.Calcula_Ascension_Acumulada(-1, -1, ascent), climb, 0.1);
    }
}

TEST_F(Figures, ACircleHasItsRadiusTurnsAndSlope) {
    // A step of 6 degrees on a radius of 100 m is 10.47 m long, or 10.51 m with the metre of
    // climb. 130 points are a little over two turns, and the begun third one is not counted.
    for (int i = 0; i < 130; i++)  // clockwise, 60 seconds a turn, climbing 1 m/s
        track.puntos.Anyade(
            Point(At(100 * std::sin(i * M_PI / 30), 100 * std::cos(i * M_PI / 30)), i, 500.0f + i));
    track.Recalculate();
    EXPECT_NEAR(*track.PointValue(CAMPO_SignedTurningRadius, 40), 100, 5);
    EXPECT_NEAR(track.Vario(40), 1, 1e-4);
    for (const int i : {0, 40}) EXPECT_NEAR(track.Calcula_Pendiente_Punto(i), 1 / 10.51, 1e-3);
    EXPECT_NEAR(Field(track, CAMPO_TrackSteepestClimb).valor, 1 / 10.51, 1e-3);
    EXPECT_EQ(Text(track, CAMPO_TrackTurnsToRight), "2");
    EXPECT_EQ(Text(track, CAMPO_TrackTurnsToLeft), "0");
    // Lifting 80 kg by a metre each second against 9.8 m/s² takes 784 W.
    EXPECT_NEAR(track.Potencia_Punto(40), 80 * 9.8, 0.1);
    track.puntos[40].SetHRMPulso(150);
    // The sum in brackets is 60.48, and times 16.666 it is about 1008 W. With a cadence of 0 the
    // same pulse must give no power.
    EXPECT_NEAR(track.Potencia_Estimada_Punto(40, 2), (94.635 - 55.0969 + 15.904 + 5.0425) * 16.666, 0.1);
    track.puntos[40].SetRPMCadencia(0);
    EXPECT_EQ(track.Potencia_Estimada_Punto(40, 2), 0);
    for (const auto& [activity, sweats] : {std::pair(kActivityHiking, true), {kActivityParagliding, false}}) {
        *track.Category(CAMPO_CategoryActivity) = activity;
        EXPECT_EQ(track.Potencia_Estimada_Punto(50, 4) > 0, sweats);
        // The activity was written straight into the category, which asks for no calculation, so
        // both flags are set by hand before the fields are read.
        track.recalcular = track.recalcular_energia = true;
        for (const TEnumCampo field : {CAMPO_TrackEstimatedEnergy, CAMPO_TrackAveragePower}) {
            TValCampo shown;
            track.Retorna_Val_Campo_Global1(field, shown, false, true);
            EXPECT_EQ(shown.texto != "-", sweats) << field;
        }
    }
}

// The running equation of the American College of Sports Medicine: ml of oxygen for a kilogram and a minute
// are 0.2 S + 0.9 S G + 3.5, S being metres a minute and G the slope. A litre of oxygen gives 5 kcal.
TEST_F(Figures, OnFootAClimbTakesItsEnergy) {
    constexpr double kMetresPerMinute = 600, kWattsOfOxygen = 80 * 5 * 4.187 / 60;  // for 80 kg
    FillStraight(track, 100);
    *track.Category(CAMPO_CategoryActivity) = kActivityHiking;
    // The second number is the slope that the formula may use. Downhill it goes no lower than
    // -0.1, since at -0.4 the formula would turn negative. For a slope of 0.1: 600 × 0.29 + 3.5 =
    // 177.5 ml, and times 27.9 that is about 4955 W.
    for (const auto& [slope, counted] :
         {std::pair(0.0f, 0.0), {0.1f, 0.1}, {0.3f, 0.3}, {-0.05f, -0.05}, {-0.4f, -0.1}})
        EXPECT_NEAR(track.Potencia_Estimada_Punto(50, 4, slope),
                    (kMetresPerMinute * (0.2 + 0.9 * counted) + 3.5) * kWattsOfOxygen, 1)
            << slope;
}

TEST_F(Figures, TimesBecomePositionsAndValues) {
    FillStraight(track, 10);
    // The whole part is the index of a point and the fraction the way to the next one. Half a
    // millisecond off still gives the point itself, a time before the start gives 0, and one after
    // the end runs on at the last pace.
    for (auto [seconds, position] : {std::pair(50.0, 5.0), {50.0005, 5}, {45, 4.5}, {-5, 0}, {95, 9.5}})
        EXPECT_DOUBLE_EQ(track.Posicion_TiempoFd(kNoon + seconds, true), position);
    // With false a time outside the track has no position and gives -1.
    EXPECT_EQ(track.Posicion_TiempoFd(kNoon + 95, false), -1);
    // The whole position for 32 s is 4, the point that comes next, not the nearer one at 30 s.
    EXPECT_EQ(track.Posicion_TiempoI(TTemps(kNoon + 32), false), 4);
    // The positions are metres along the track, here 270 m at 10 m/s.
    EXPECT_NEAR(track.Duracion_Entre_Posiciones(150, 420), 27, 0.01);

    TVolGPS pacific;
    // The two points lie 0.004 degrees apart across the date line. A plain mean of their
    // longitudes would be 0.001, on the other side of the globe, instead of -179.999. The course
    // must be due east for the same reason.
    pacific.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(179.999, 0)), 0, 100));
    pacific.puntos.Anyade(Point(TPuntoCoord(TPuntoGrados(-179.997, 0)), 100, 200));
    pacific.Recalculate();
    TDatosPuntoTrack data;
    data.wanted |= data.kCourse | data.kAsBearing | data.kSpeed;
    ASSERT_TRUE(pacific.Datos_Por_Tiempo(TTemps(kNoon + 50), data));
    EXPECT_NEAR(data.position.Lon(), -179.999, 1e-6);
    EXPECT_EQ(data.position.alt, 150);
    EXPECT_NEAR(data.course, M_PI / 2, 1e-4);
}

TEST_F(Figures, LegsCarryTheirRemainder) {
    Config->Tracks.TrackLegMode = TVolGPS::kDistanceLegs;
    FillStraight(track, 10, 300);
    ASSERT_EQ(track.tramos->Numero(), 3);
    TTramoTrack& second = (*track.tramos)[1];
    // Points lie 300 m apart, so the first leg ends at point 4 with 1200 m. The second ends at the
    // 2 km mark, point 7 with 2100 m; counted afresh from 1200 m it would end only at point 8.
    EXPECT_EQ(std::pair(second.first, second.last), std::pair(4, 7));
    EXPECT_EQ(Text(second, CAMPO_ShownName), "2.0 km");
    EXPECT_EQ(Text((*track.tramos)[2], CAMPO_ShownName), "2.7 km");  // the track ends there
    EXPECT_NEAR(Field(second, CAMPO_TrackDistance).valor, 900, 0.1);
    EXPECT_EQ(Text(second, CAMPO_TrackDuration), "00:00:30");
    EXPECT_FALSE(second.Campo_Global_Editable(CAMPO_TrackColour));
    for (const bool known : {true, false}) {
        TValCampo climb;
        second.Retorna_Val_Campo_Global1(CAMPO_TrackAltitudeFromStartToEnd, climb, false, true);
        EXPECT_STREQ(climb.texto, known ? "0 m" : "-");
        // Takes away the altitude at the end of the leg for the second round, in which the dash is
        // expected.
        track.puntos[second.last].SetAlturaGPS(TPuntVol::kNoAltitude);
    }
    TTempsUTC time(kNoon + 5);
    // From 5 s on, each call leaps to the end of the next leg: points 4, 7 and 9 at 40, 70 and 90
    // s.
    for (double next : {40, 70, 90}) {
        track.FF_Next(time);
        EXPECT_EQ(time.Segs1970(), kNoon + next);
    }
}

TEST_F(Figures, APauseLongerThanALegEndsOne) {
    Config->Tracks.TrackLegMode = TVolGPS::kTimeLegs, Config->Tracks.TrackLegTimeInterval = 60;
    FillStraight(track, 20);
    // No point lies between 90 and 700 s. A single leg covers this time and bears the last full
    // minute passed, 660 s or 00:11:00, and no empty legs are made for the minutes in between.
    for (int i = 10; i < 20; i++) track.puntos[i].Temps += 600;
    track.TeModifique();
    std::string names;
    for (TTramoTrack& leg : *track.tramos) names += Text(leg, CAMPO_ShownName) + " ";
    EXPECT_EQ(names, "00:01:00 00:11:00 00:12:00 00:13:00 ");
    for (TPuntVol& point : track.puntos) point.Coord = At(0, 0);
    track.TeModifique();
    TValCampo pace;
    (*track.tramos)[1].Retorna_Val_Campo_Global1(CAMPO_CurrentSectionAveragePace, pace, false, true);
    EXPECT_STREQ(pace.texto, "-");  // he stood
}

TEST_F(Figures, OddTracksAnswerEveryFieldAndEdit) {
    const auto degrees = [](double lon, double lat) { return TPuntoCoord(TPuntoGrados(lon, lat)); };
    const TPuntoCoord nowhere;
    // The tracks are odd in different ways: empty, a single point, no times, no places, no time
    // passing, times running backwards, and a way around the pole.
    const std::vector<std::pair<TPuntoCoord, double>> cases[] = {
        {},
        {{At(0, 0), 0}},
        {{At(0, 0), -kNoon}, {At(0, 50), -kNoon}},
        {{nowhere, 0}, {nowhere, 1}, {nowhere, 2}, {nowhere, 3}, {nowhere, 4}},
        {{At(0, 0), 5}, {At(0, 0), 5}, {nowhere, 5}, {At(9, 0), 5}, {At(0, 0), 5}},
        {{At(0, 0), 50}, {At(0, 90), 40}, {At(90, 0), 45}, {At(300, 300), 10}, {At(900, 0), 0}},
        {{degrees(0, 89.9), 0},
         {degrees(90, 90), 900},
         {degrees(180, 89.9), 1800},
         {degrees(-179, 89.8), 2700}}};
    // Indexes are given without regard to the length, so point 1 or points 0 to 9 are asked of
    // tracks that may be empty. One of the edits imports a track into itself, where source and
    // target change together.
    const std::function<void(TVolGPS&)> edits[] = {
        [](TVolGPS&) {},
        [](TVolGPS& t) { t.Invertir(); },
        [](TVolGPS& t) { t.Crea_Nuevo_Tramo(0), t.Cambiar_Punto_Inicio(1), t.Elimina_Tramo(0); },
        [](TVolGPS& t) { t.Elimina_Parado_Despegue_Aterrizaje(false), t.Elimina_Puntos_Aberrantes(); },
        [](TVolGPS& t) {
            t.Interpola_Puntos_Erroneos(), t.Calcula_Aceleraciones_Puntos(),
                t.Calculate_Intermediate_Points_Acc();
        },
        [](TVolGPS& t) { t.Asigna_Fecha_Velocidad(TTemps(kNoon), 2), t.Inserta_Punto(1, At(5, 5), true); },
        [](TVolGPS& t) {
            t.Desplaza_Todo({10, 10}, 1, 1, 1), t.Eliminar_Repetidos(),
                t.Importa_Puntos(t, 0, 9, true, true, true);
        },
        [](TVolGPS& t) {
            TVolPolilinea line(t);
            TReductorPuntosTrack(line).Reduce(3);
        }};
    for (const auto& points : cases) {
        for (const auto& edit : edits) {
            TVolGPS odd;
            for (const auto& [place, seconds] : points) odd.puntos.Anyade(Point(place, seconds, -9999));
            odd.Recalculate();
            edit(odd);
            DString summary;
            odd.Obten_Str_Datos(summary);
            EXPECT_LT(summary.strstr("nan"), 0);
            odd.Obten_String_Datos_Diario(summary);
            // Asks for each field number in turn, first of the track itself, with i = -1, and then
            // of its points. Any answer will do as long as the number is finite.
            for (int field = 1; field < 410; field++) {
                for (int i = -1; i < odd.NumeroPuntos(); i++) {
                    TValCampo value;
                    TElementoGPS& asked = i < 0 ? static_cast<TElementoGPS&>(odd) : odd.puntos[i];
                    asked.Retorna_Val_Campo_Global1(TEnumCampo(field), value, true, false);
                    ASSERT_TRUE(std::isfinite(value.valor)) << field << " of case " << &points - cases;
                }
            }
        }
    }
}

TEST_F(Figures, TheHintNamesItsFields) {
    FillStraight(track, 10);
    // Fixes the offset from universal time at zero; otherwise the expected 12:00:50 would depend
    // on where the test runs.
    track.Set_Hora_Local(0, false);
    THintElementoParams hint;
    // Point 5 is 50 s after noon, and from the selected point 2 to it there are 300 m, shown in
    // kilometres or metres according to the units set.
    hint.indice = 5, hint.selIndex = 2;
    track.Hint_Elemento(hint);
    EXPECT_THAT(hint.texto.c_str(),
                testing::ContainsRegex("15-11-2023\r\n.*12:00:50\r\n.*100 m\r\n.*: 5\r\n.*: (0.3|300)"));
}

TEST_F(Figures, RangesAreKeptUntilTheTrackChanges) {
    FillStraight(track, 200);
    double low, high;
    ASSERT_TRUE(track.Retorna_Extremos_Campo(CAMPO_GroundSpeed, low, high, true, -1, -1));
    EXPECT_NEAR(high, 10, 0.01);
    EXPECT_FALSE(track.Retorna_Extremos_Campo(CAMPO_HeartRate, low, high, true, -1, -1));
    // The new point lies 200 m and 10 s after the last, so the kept range with its top of 10 m/s
    // is out of date. The fourth argument is false here, which gives km/h: 20 m/s are 72.
    track.Anyade_Punto_cp(Point(At(0, 20100), 2000));
    ASSERT_TRUE(track.Retorna_Extremos_Campo(CAMPO_GroundSpeed, low, high, false, -1, -1));
    EXPECT_NEAR(high, 72, 0.1);
    // A range that ends before it begins holds no points, so there are no extremes to return.
    EXPECT_FALSE(track.Retorna_Extremos_Campo(CAMPO_GroundSpeed, low, high, true, 5, 4));
}

TEST_F(Figures, TheActivityOfANewTrackIsThatOfPilotsOrOfTheVehicle) {
    using Edition = TRegistroUsuario::Edition;
    constexpr int kCar = 2, kBoat = 3;
    const struct {
        Edition edition;
        int vehicle, activity;
    } cases[] = {{Edition::Ulsen, kCar, kActivityFlying},
                 {Edition::Perdo, kBoat, kActivityBoat},
                 {Edition::Vuz, kBoat, kActivityBoat},
                 {Edition::Vuz, kCar, kActivityCar}};
    // In the first case the car is disregarded because of the edition; in the others the vehicle
    // decides. The edition is put back at the end, as Registro is shared with other tests.
    for (const auto& c : cases) {
        Registro.SetEdition(c.edition);
        Config->TiempoReal.Vehicle_Type = c.vehicle;
        EXPECT_EQ(TCategoria::Get_Default_Value(CAMPO_CategoryActivity), c.activity);
    }
    Registro.SetEdition(Edition::Perdo);
}

TEST_F(Figures, CategoriesHaveOrderTextsAndFilters) {
    VectorP<TValCampo> choices;
    ASSERT_TRUE(track.Get_Lista_Campo(nullptr, CAMPO_CategoryActivity, choices));
    // The list follows the order given for each choice and not its number: number 25 has order 4
    // and so stands at index 4.
    EXPECT_EQ(choices.Numero(), 27);
    EXPECT_EQ(choices[4].valor, 25);
    EXPECT_EQ(choices[26].valor, 23);
    // Sets another activity first and then the first choice, so that the text shows a value really
    // taken back.
    for (const int choice : {1, 0}) EXPECT_TRUE(Edit(track, CAMPO_CategoryActivity, choices[choice].valor));
    EXPECT_EQ(Text(track, CAMPO_CategoryActivity), "Not set");
    EXPECT_TRUE(Edit(track, CAMPO_CategoryTerrain, 0, "1,5"));
    EXPECT_EQ(Text(track, CAMPO_CategoryTerrain), "Asphalt,Path");
    EXPECT_EQ(Text(track, CAMPO_CategoryLanguage), "Not set");
    Config->Tracks.Filtro_Categoria_Dificultad = 3;
    // With a filter of 3, a track of difficulty 3 passes and one of 4 does not. One without any
    // difficulty, -1, passes as well and is not hidden.
    for (auto [value, passes] : {std::pair(3, true), {-1, true}, {4, false}})
        EXPECT_EQ(TCategoria(CAMPO_CategoryDifficulty, char(value)).TrackFiltrado(), passes);
    // The terrain holds several values, 1 and 5. It is enough that the filter matches one of them.
    Config->Tracks.Filtro_Categoria_Terreno = 5;
    EXPECT_TRUE(track.Category(CAMPO_CategoryTerrain)->TrackFiltrado());
    Config->Tracks.Filtro_Categoria_Terreno = 2;
    EXPECT_FALSE(track.Category(CAMPO_CategoryTerrain)->TrackFiltrado());
    DString json;
    TCategoria::Get_Descripciones()->PrintUnformatted(json);
    EXPECT_GT(json.strstr(R"({"id":25,"order":4,"name":"Electric bike"})"), 0);
    EXPECT_LT(json.strstr("_???_"), 0);
}

TEST_F(Figures, NoSubmenuOfATrackIsEmpty) {
    FillStraight(track, 3);
    for (const EFlagsContextMenuElemGPS where : {CME_Map, CME_Tree}) {
        TVectorComandas menu;
        track.SetMenuPopup(menu, where, 1);
        // An entry without a submenu is fine; a submenu that opens with nothing in it is not.
        for (const TItemComanda& item : menu)
            EXPECT_TRUE(!item.submenu || item.submenu->Numero()) << item.nombre.View();
    }
}

TEST_F(Figures, AReadOnlyTrackHasNoTools) {
    // Makes the menu anew at each call, so it reflects the present state of the track, and gathers
    // the commands of the submenus too, because a tool may stand on either level.
    const auto commands = [&] {
        TVectorComandas menu;
        track.SetMenuPopup(menu, CME_Map, 1);
        std::set<int> all;
        for (const TItemComanda& item : menu) {
            all.insert(item.id);
            if (item.submenu)
                for (const TItemComanda& below : *item.submenu) all.insert(below.id);
        }
        return all;
    };
    FillStraight(track, 3);
    EXPECT_THAT(commands(),
                testing::IsSupersetOf({CMD_ReverseTrack, CMD_BeginSectionHere, CMD_DeleteSelection}));
    EXPECT_FALSE(commands().contains(CMD_CompareTracks));
    // The same track with the same points is asked again, so the mark alone accounts for the
    // commands that disappear.
    track.bits.solo_lectura = true;
    EXPECT_FALSE(commands().contains(CMD_ReverseTrack) || commands().contains(CMD_BeginSectionHere));
}
