/*
 * Checks what editing does to a track: deleting, reversing, splitting, joining, repairing,
 * thinning, dropping things onto it and undoing. Tests mostly build straight tracks with
 * FillStraight, change them, and compare the outcome with Shape, which writes the points as
 * hundreds of metres north, with a bar at a break and an S where a section starts. After a test
 * has changed points directly it calls RecalculateTodo, Recalculate or TeModifique, because
 * lengths, sections and end waypoints are derived from the points.
 */
#include "base/TMonitorProc.h"
#include "elements/ElementFactory.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/undo/TUndoEditElementoGPS.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "tracks/TrackCache.h"
#include "tracks/WithTracks.h"
#include "tracks/editing/LeastSquares.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TReductorPuntosTrack.h"
#include "tracks/editing/TrackTools.h"
#include "waypoints/routes/TRuta.h"

// The expected figures rely on FillStraight's defaults: northwards from 0, with 100 m and 10 s
// between points, at 100 m altitude.
class Editing : public WithTracks {
protected:
    // "0 1 2|3 4 5 6 7"
    static void FillWithBreak(TVolGPS& t) {
        FillStraight(t, 8);
        // The flag belongs to the point after the break. The 100 m from point 2 to point 3 then
        // don't count, and the length is 200 + 400 = 600 m.
        t.puntos[3].Estado.joined = false;
        t.RecalculateTodo();
    }

    // Goes 9 km north and back, with points 9 and 10 both at the turn. Points i and 19 - i share a
    // place, so a spring at 2 is passed again at 17. The way back is a section of its own.
    static void GoThereAndBack(TVolGPS& walk, int spring) {
        for (int i = 0; i < 20; i++) walk.puntos.Anyade(Point(At(0, 1000 * std::min(i, 19 - i)), 900 * i));
        walk.puntos[spring].Asocia_Icono_Descr("", "Spring"), walk.puntos[10].CreateSectionData();
        walk.RecalculateTodo();
    }
};

TEST_F(Editing, BreaksAndSectionsStayBetweenTheirStretches) {
    // Pairs of an edit and the shape it must leave. A section that starts inside a stretch doubles
    // its point, which ends one part and begins the next: Crea_Nuevo_Tramo(5) gives 3 4 5|S5 6 7,
    // so index 6 is then the second 5.
    const std::pair<std::function<void(TVolGPS&)>, const char*> cases[] = {
        {[](TVolGPS& t) { t.Invertir(); }, "7 6 5 4 3|2 1 0"},
        {[](TVolGPS& t) { t.Elimina_Punto(3, true); }, "0 1 2|4 5 6 7"},
        {[](TVolGPS& t) { t.Elimina_Punto(2, true); }, "0 1|3 4 5 6 7"},
        {[](TVolGPS& t) {
             // Measured along the track, where the break has no length: points 2 and 3 both lie at
             // 200 m and point 4 at 300 m, so 150 to 350 takes these three.
             t.Elimina_Subtrack({{}, true, 150, 350});
         },
         "0 1|5 6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(2); }, "0 1 2|3 4 5 6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(3); }, "S0 1 2|3|S3 4 5 6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(5), t.Invertir(); }, "S7 6 5|S5 4 3|2 1 0"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(5), t.Elimina_Punto(6, true); }, "S0 1 2|3 4 5|S6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(5), t.CancelaCambioTramoTrackEn(6); }, "0 1 2|3 4 5 5 6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(5), t.Cambia_Inicio_Tramo(6, 2); }, "S0 1 2|S3 4 5 5 6 7"},
        {[](TVolGPS& t) { t.puntos[3].CreateSectionData(), t.CancelaCambioTramoTrackEn(3); },
         "0 1 2|3 4 5 6 7"},
        {[](TVolGPS& t) { t.Crea_Nuevo_Tramo(5), t.Elimina_Tramo(1); }, "5 6 7"},
        {[](TVolGPS& t) { t.Tramos_Cancelar_Microcortes(); }, "0 1 2 3 4 5 6 7"},
        {[](TVolGPS& t) { t.Cambiar_Punto_Inicio(5); }, "5 6 7 0 1 2|3 4"},
        {[](TVolGPS& t) { t.Borra_Despues_de(TTemps(kNoon + 70)); }, "0 1 2|3 4 5 6 7"},
        {[](TVolGPS& t) {
             TVolPolilinea line(t);
             TReductorPuntosTrack(line).Reduce(4);
         },
         "0 2|3 7"}};
    for (const auto& [edit, shape] : cases) {
        TVolGPS edited;
        FillWithBreak(edited);
        edit(edited);
        EXPECT_EQ(Shape(edited), shape);
        // Edits that change the order, such as Invertir, must hand out times that still ascend.
        // The two waypoints are the start and the end, and the Codigo of the end is the index of
        // its point.
        EXPECT_FALSE(edited.recalcular) << shape;
        EXPECT_TRUE(std::ranges::is_sorted(edited.puntos, {}, [](auto& p) { return p.Temps.segs; })) << shape;
        ASSERT_EQ(edited.Numero(), 2) << shape;
        EXPECT_STREQ(edited[0].GetSubString(TBaliza::Symbol), "Flag_green") << shape;
        EXPECT_EQ(edited[1].Codigo, edited.NumeroPuntos() - 1) << shape;
    }
}

TEST_F(Editing, APlaceStaysWhereTheWayStillPassesIt) {
    for (const bool section : {true, false}) {
        TVolGPS walk;
        GoThereAndBack(walk, 2);
        // Elimina_Tramo takes a point and removes the section around it; the other edit removes
        // the points from 0 to 8 km. Both delete point 2, whose note has to pass to the same place
        // on the way back, third from the end.
        section ? walk.Elimina_Tramo(3) : walk.Elimina_Subtrack({{}, true, 0, 8500});
        EXPECT_STREQ(PointComment(walk.puntos[walk.NumeroPuntos() - 3]), "Spring");
    }
}

TEST_F(Editing, APlaceOnTheWayBackIsThereAgainAfterAnUndoAndWhenPointsGo) {
    TVolGPS walk;
    GoThereAndBack(walk, 15);
    // A copy that belongs to the same track comes back after the deletion. Points 4 and 15 share
    // its place, so the place alone can't tell where it goes; it must return to 15.
    auto deleted = std::make_unique<TBaliza>(*walk.puntos[15].Baliza());
    deleted->padre = &walk;
    walk.puntos[15].QuitaContenedor();
    TParamsInsertaHijo where;
    DString message;
    ASSERT_TRUE(walk.Inserta_Hijo(*deleted, where, message));
    // The track has taken the waypoint over, so the pointer must not free it too.
    static_cast<void>(deleted.release());
    EXPECT_STREQ(PointComment(walk.puntos[15]), "Spring");

    // Point 4 is at the same place as 15 but has to give up its notes as well. So the note must go
    // to a neighbour of 15, which is 1 km away.
    MoveWaypointsOff(
        walk, [](int i) { return i == 4 || i == 15; }, 2000);
    EXPECT_TRUE(walk.RetoraBalizaPunto(14) || walk.RetoraBalizaPunto(16));
}

TEST_F(Editing, WhatWasWrittenAboutASectionOutlivesIt) {
    for (const bool all : {true, false}) {
        TVolGPS tour;
        FillStraight(tour, 8);
        tour.comentarios = "Tour";
        // Two marks make three sections, since the points before the first mark form one as well:
        // 0 to 2, 3 to 5, and 6 to 7.
        tour.puntos[3].CreateSectionData(), tour.puntos[6].CreateSectionData();
        tour.RecalculateTodo();
        ASSERT_EQ(tour.tramos->Numero(), 3);
        for (const int day : {0, 1, 2}) {
            TValCampo note(0, DString("Day ") << day, nullptr);
            DString error;
            EXPECT_TRUE((*tour.tramos)[day].Modifica_Campo_Global2(CAMPO_TrackNotes, note, error));
        }
        EXPECT_STREQ(tour.comentarios, "Tour");  // the first day's stands beside it
        if (all) {
            tour.Cancela_Tramos(false);
            EXPECT_STREQ(tour.comentarios, "Tour\nDay 0\nDay 1\nDay 2");
        } else {
            // Without the mark at 6, day 2 becomes part of day 1, whose notes must then hold both
            // texts in order.
            tour.CancelaCambioTramoTrackEn(6);
            EXPECT_STREQ(tour.puntos[3].DatosTramo()->Nombre, "Day 1\nDay 2");
        }
    }
}

TEST_F(Editing, AHairpinCountsAsWalked) {
    // The time between points grows with the leg, 0.6 s a metre, so the speed is the same 1.7 m/s
    // and the spacing alone varies. Cutting off the hairpin would lose far more than the 1 percent
    // allowed.
    for (const int leg : {10, 74, 1000}) {
        TVolGPS course;
        for (const int i : {0, 1, 2, 1, 0})
            course.puntos.Anyade(Point(At(0, i * leg), 0.6 * leg * course.NumeroPuntos()));
        course.RecalculateTodo();
        EXPECT_NEAR(course.distancia, 4 * leg, 0.01 * leg);
    }
    TVolGPS rest;  // at the border of two places that the receiver can tell
    // Simply added up, the 99 steps of 1 m would give 99 m for somebody who stands still.
    for (int i = 0; i < 100; i++) rest.puntos.Anyade(Point(At(0, i % 2), i));
    rest.RecalculateTodo();
    EXPECT_LT(rest.distancia, 2);
}

// What follows from a change is found without going through all points, and is what a new track would tell.
TEST_F(Editing, AChangeOfSomePointsGivesTheFiguresOfANewTrack) {
    constexpr int kPoints = 40000, kEdits = 60;
    Wanderer way(7);
    way.Fill(track, kPoints);
    for (int edit = 0; edit < kEdits; edit++) {
        const int count = track.NumeroPuntos();
        // Takes turns at the ends, two fixed places and random ones. A braced list is evaluated
        // from left to right, so a seed gives the same edits in each run.
        const int places[] = {0, 1, count - 1, count - 2, 16384, way.Below(count), way.Below(count), 30000};
        const int i = places[edit % std::size(places)];
        TPuntoCoord there = track.puntos[way.Below(count)].Coord;
        if (!there.Rellenado()) there = At(0, 0);
        const int kind = way.Below(3);
        SCOPED_TRACE(testing::Message() << "edit " << edit << ", kind " << kind << ", point " << i);
        if (kind == 0)
            track.Inserta_Punto(i, there, true);
        else if (kind == 1)
            track.Elimina_Punto(i, true);
        else
            track.Desplaza_a(there, i, DESPL_Normal);

        TVolGPS fresh;
        fresh.Asigna_Vuelo(track);
        ASSERT_EQ(fresh.NumeroPuntos(), track.NumeroPuntos());
        EXPECT_NEAR(track.distancia, fresh.distancia, 0.01);
        // its altitudes may be sampled at other points
        EXPECT_NEAR(track.distancia_3d, fresh.distancia_3d, 2e-4 * fresh.distancia);
        EXPECT_EQ(track.altura_max, fresh.altura_max);
        EXPECT_EQ(track.vario_max, fresh.vario_max);
        EXPECT_NEAR(track.pulso_medio, fresh.pulso_medio, 0.01);
        EXPECT_EQ(track.extremos.ExtremoNE(), fresh.extremos.ExtremoNE());
        EXPECT_EQ(track.Numero(), fresh.Numero());
        EXPECT_EQ(track.tramos->Numero(), fresh.tramos->Numero());
        for (int j = 0; j < fresh.NumeroPuntos(); j += 97) {
            ASSERT_NEAR(track.puntos[j].DistAcum, fresh.puntos[j].DistAcum, 0.01) << j;
            ASSERT_EQ(track.Punto_Final_Tramo(j), fresh.Punto_Final_Tramo(j)) << j;
            const TPuntoCoord place = track.puntos[j].Coord;
            if (!place.Rellenado() || !track.puntos[j].Estado.valid_fix) continue;
            const int found = track.Localiza_Punto(0, place, 10);  // or one beside it
            ASSERT_TRUE(track.PuntoExiste(found) && Distancia(track.puntos[found].Coord, place) < 0.1) << j;
        }
        // The edits build on one another, so an error in one would show up again after those that
        // follow.
        if (HasFailure()) break;
    }
}

TEST_F(Editing, LivePointsGoInByTheirTime) {
    FillStraight(track, 3);
    // The last argument is the longest pause within a stretch, in seconds. At 20 s there is a
    // point already, so the new one is refused with -1; the one at 50 s comes 30 s after the last
    // and begins a new stretch.
    EXPECT_EQ(track.Anyade_Punto_Temps_cp(Point(At(0, 201), 20), 20), -1);
    EXPECT_EQ(track.Anyade_Punto_Temps_cp(Point(At(0, 900), 50), 20), 3);
    EXPECT_EQ(Shape(track), "0 1 2|9");
    EXPECT_NEAR(track.distancia, 200, 0.1);
    // At 35 s this point is 15 s from both neighbours, so no pause is longer than 20 s and the
    // break goes.
    EXPECT_EQ(track.Anyade_Punto_Temps(*new TPuntVol(Point(At(0, 500), 35)), 20), 3);
    EXPECT_EQ(Shape(track), "0 1 2 5 9");
}

TEST_F(Editing, SplittingSharesOrSeparatesThePoints) {
    FillStraight(track, 1000);
    track.nombre = "/tracks/day.trk";
    VectorP<TVolGPS> pieces;
    // Neighbouring pieces share a point: 250 points make 249 steps, so the pieces run from 0 to
    // 249, 249 to 498 and so on, and the fifth holds 996 to 999.
    EXPECT_FALSE(track.Parte_en_Vuelos(TVolGPS::kSplitBySize, pieces, 249));
    ASSERT_TRUE(track.Parte_en_Vuelos(TVolGPS::kSplitBySize, pieces, 250));
    ASSERT_EQ(pieces.Numero(), 5);
    EXPECT_EQ(Shape(pieces[4]), "996 997 998 999");
    EXPECT_EQ(pieces[4].nombre, "/tracks/day-5.trk");

    // The track ended at 9990 s, so a second stretch begins here. Pieces cut at a pause share
    // nothing, while Corta_Track leaves the point of the cut in both halves.
    track.Anyade_Punto_Temps_cp(Point(At(0, 0), 20000), 60);
    for (int i = 1; i < 4; i++) track.Anyade_Punto_Temps_cp(Point(At(0, 100 * i), 20000 + 10 * i), 60);
    EXPECT_TRUE(track.Hay_Interrupciones());
    pieces.Vacia();
    ASSERT_TRUE(track.Parte_en_Vuelos(TVolGPS::kSplitAtPauses, pieces, 0));
    TVolGPS rest;
    pieces[1].Corta_Track(2, rest);
    EXPECT_EQ(Shape(pieces[1]) + ", " + Shape(rest), "0 1 2, 2 3");

    track.puntos[1000].Estado.joined = true;  // a recorder that went on the next day
    EXPECT_FALSE(track.Hay_Interrupciones());
    // Though the points are joined now, kSplitAtPauses still goes by the long gap in time;
    // kSplitIntoFlights sees one flight.
    for (const auto& [mode, count] :
         {std::pair(TVolGPS::kSplitAtPauses, 2), {TVolGPS::kSplitIntoFlights, 1}}) {
        pieces.Vacia();
        track.Parte_en_Vuelos(mode, pieces, 0);
        EXPECT_EQ(pieces.Numero(), count);
    }
}

TEST_F(Editing, PressureAltitudesArriveBesideItsOwn) {
    TVolGPS barogram;
    FillStraight(track, 5), FillStraight(barogram, 5);
    // These points carry a pressure altitude and no other. It comes over when the last argument
    // asks for it, and must leave AlturaGPS as it was.
    for (TPuntVol& point : barogram.puntos) point.SetAlturaGPSBaro(TPuntVol::kNoAltitude, 450);
    track.Importa_Alturas_De(barogram, false);
    EXPECT_LE(track.puntos[2].AlturaBaro, -999);
    track.Importa_Alturas_De(barogram, false, true);
    EXPECT_EQ(track.puntos[2].AlturaBaro, 450);
    EXPECT_EQ(track.puntos[2].AlturaGPS, 100);

    TVolGPS belt;  // put on late, and taken off early
    FillStraight(belt, 4);
    for (TPuntVol& point : belt.puntos) point.SetHRMPulso(150), point.SetAirSpeed(12);
    // Without its first point the belt covers 10 to 30 s of the track's 0 to 40 s. Points 0 and 4
    // lie outside and must stay without a pulse instead of taking the nearest.
    belt.puntos.Elimina(0);
    track.Importa_Alturas_De(belt, false);
    for (const int i : {1, 2, 3}) {
        EXPECT_EQ(track.puntos[i].GetHRMPulso(), 150);
        EXPECT_EQ(track.puntos[i].VelAire(), 12);
    }
    for (const int i : {0, 4}) EXPECT_FALSE(track.puntos[i].TieneHRMPulso());
}

TEST_F(Editing, OnTheWayBackATurnLeadsToTheOtherSide) {
    FillStraight(track, 5);
    // Turned round, symbol 6 becomes 7 and right_light becomes left_light, and the texts Left and
    // Turn left change too. Left Bank and Left well are names of places and must stay.
    track.puntos[1].Asocia_Icono_Descr("garmin_edge.zip", "6", "Left");
    track.puntos[1].Baliza()->SetSubString(TBaliza::Description, "Turn left");
    track.puntos[2].Asocia_Icono_Descr("/symbols/navigation.zip/right_light", "Left Bank");
    track.puntos[3].Asocia_Icono_Descr("Drinking Water", "Left well");
    const auto cues = [&] {
        std::string all;
        for (const int i : {1, 2, 3})
            for (const auto text : {TBaliza::Symbol, TBaliza::Name, TBaliza::Description})
                all.append(TStringNomFitx(track.puntos[i].Baliza()->GetSubString(text)).nom_fitx_sinext())
                    .append("|");
        return all;
    };
    const std::string there = cues();
    track.Invertir();
    EXPECT_EQ(cues(), "Drinking Water|Left well||left_light|Left Bank||7|Right|Turn right|");
    track.Invertir();
    EXPECT_EQ(cues(), there);
}

TEST_F(Editing, TracksJoinAtTheirNearestEndsOrInTime) {
    TVolGPS before, after;
    // track is 10 11 12 from 100 to 120 s, before is 8 7 6 from 0 to 20 s, and after is 14 15 16
    // from 110 to 130 s. Joining in time, which the fourth argument asks for, fails because track
    // and after overlap.
    FillStraight(track, 3, 100, 1000, 100);
    FillStraight(before, 3, -100, 800, 0);
    FillStraight(after, 3, 100, 1400, 110);
    track.nombre = "a.trk", after.nombre = "b.trk";
    VectorP<TVolGPS> list(3, 3, false);
    for (TVolGPS* each : {&track, &after, &before}) list.Anyade(each);
    DString error;
    EXPECT_FALSE(Une_Tracks(list, error, false, true, false));
    EXPECT_THAT(error.c_str(), testing::HasSubstr("a.trk and b.trk"));
    list.Swap(0, 1);
    track.comentarios = "Sun", before.comentarios = "Bus", after.comentarios = "Rain";
    for (TVolGPS* each : {&before, &track, &after})
        each->CreateContenedor(nullptr)->Anyade_Archivo(each == &after ? "b.jpg" : "a.jpg", "",
                                                        TipoCont_Foto);
    // By nearest ends it works: 8 lies 200 m from 10, and 12 as far from 14, so before is turned
    // round and goes first. The last argument makes each track a section, which keeps its colour.
    // The photo that two tracks share is listed once.
    ASSERT_TRUE(Une_Tracks(list, error, false, false, true));
    EXPECT_STREQ(track.comentarios, "Bus\nSun\nRain");
    EXPECT_EQ(track.Contenedor->Descripcion(), "a.jpg, b.jpg");
    EXPECT_EQ(Shape(track), "S6 7 8|S10 11 12|S14 15 16");
    EXPECT_EQ(track.puntos[0].DatosTramo()->Color, before.color);
    EXPECT_EQ(track.nombre, "a joined.trk");

    TVolGPS morning, evening;  // its first fix came late
    FillStraight(morning, 3), FillStraight(evening, 3, 100, 300, 100);
    // A time of 0 is a missing one. Taken as the start, it would sort evening before morning.
    evening.puntos[0].Temps = 0, evening.TeModifique();
    VectorP<TVolGPS> day(2, 2, false);
    for (TVolGPS* each : {&morning, &evening}) day.Anyade(each);
    ASSERT_TRUE(Une_Tracks(day, error, false, true, false));
    EXPECT_EQ(&day[0], &morning);

    TVolGPS out, home, missing;  // drawn later, between the two
    FillStraight(out, 3), FillStraight(home, 3, 100, 300, 100), FillStraight(missing, 2, 100, 200);
    // Points that share one time make a drawn track. 1000 s would put it last, but it fills the
    // way from 2 to 3, so its place decides.
    for (TPuntVol& point : missing.puntos) point.Temps = kNoon + 1000;
    missing.TeModifique();
    VectorP<TVolGPS> whole(3, 3, false);
    for (TVolGPS* each : {&out, &home, &missing}) whole.Anyade(each);
    ASSERT_TRUE(Une_Tracks(whole, error, false, true, false));
    EXPECT_EQ(Shape(out), "0 1 2|2 3|3 4 5");

    TVolGPS morning_ride, return_ride, way_home;  // drawn on from the end of the day, or to the start of it
    // The start is in hundreds of metres, the step in metres. The drawn piece goes where it
    // touches the day, turned round if need be: -1 -2 -3 becomes -3 -2 -1 before 0. Its 50 s lie
    // between the two rides, but must not put it there.
    for (const auto& [start, step, shape] : {std::tuple(3, -100, "0 1 2|5 4 3|3 2 1"),
                                             {-3, 100, "-3 -2 -1|0 1 2|5 4 3"},
                                             {-1, -100, "-3 -2 -1|0 1 2|5 4 3"}}) {
        for (TVolGPS* each : {&morning_ride, &return_ride, &way_home}) each->puntos.Vacia();
        FillStraight(morning_ride, 3), FillStraight(return_ride, 3, -100, 500, 100);
        FillStraight(way_home, 3, step, 100 * start);
        for (TPuntVol& point : way_home.puntos) point.Temps = kNoon + 50;
        way_home.TeModifique();
        VectorP<TVolGPS> tour(3, 3, false);
        for (TVolGPS* each : {&way_home, &return_ride, &morning_ride}) tour.Anyade(each);
        ASSERT_TRUE(Une_Tracks(tour, error, false, true, false));
        EXPECT_EQ(&tour[0], &morning_ride);
        EXPECT_EQ(Shape(morning_ride), shape);
        EXPECT_EQ(morning_ride.Duracion(), 120);
    }

    TVolGPS planned, walked;
    FillStraight(planned, 2), FillStraight(walked, 2, 100, 300);
    // Having no times of its own, planned must take on the time at which walked starts.
    for (TPuntVol& point : planned.puntos) point.Temps = 0;
    VectorP<TVolGPS> both(2, 2, false);
    for (TVolGPS* each : {&planned, &walked}) both.Anyade(each);
    ASSERT_TRUE(Une_Tracks(both, error, false, false, false));
    EXPECT_EQ(planned.puntos[0].Temps.segs, walked.puntos[0].Temps.segs);

    TVolGPS first, second, last;  // of a round tour
    // Both ends of last meet something: its 3 the end of second, its 0 the start of first. The
    // order of the list already has no gaps, so it stays and nothing is turned round.
    FillStraight(first, 3), FillStraight(second, 2, 100, 200), FillStraight(last, 4, -100, 300);
    VectorP<TVolGPS> days(3, 3, false);
    for (TVolGPS* each : {&first, &second, &last}) days.Anyade(each);
    ASSERT_TRUE(Une_Tracks(days, error, false, false, false));
    EXPECT_EQ(Shape(first), "0 1 2|2 3|3 2 1 0");

    TVolGPS garden, gate;  // not round, though it ends near its start
    // garden runs from 80 to 140 m, gate from 0 to 60 m. As listed, 140 would be followed by 0;
    // with gate first the gap is 20 m. Shape rounds, so 0, 60, 80 and 140 m read 0 1|1 1.
    FillStraight(garden, 2, 60, 80), FillStraight(gate, 2, 60);
    VectorP<TVolGPS> yard(2, 2, false);
    for (TVolGPS* each : {&garden, &gate}) yard.Anyade(each);
    ASSERT_TRUE(Une_Tracks(yard, error, false, false, false));
    EXPECT_EQ(Shape(garden), "0 1|1 1");

    TVolGPS between;
    FillStraight(between, 4, 100, 2000, 105);
    // Merging goes by time: 20 at 105 s, 14 at 110 s, 21 at 115 s, 15 at 120 s. Point 22, half a
    // millisecond after 15, counts as the same moment and is left out.
    between.puntos[2].Temps = kNoon + 120.0005;
    after.Importa_Puntos_Merge(between);
    EXPECT_EQ(Shape(after), "20 14 21 15 16 23");
}

TEST_F(Editing, WildPointsAndWaitingAreRemoved) {
    FillStraight(track, 12);
    // A wrong place costs the whole point, a wrong altitude just the altitude: 5 goes, while 7
    // stays but no longer raises altura_max.
    track.puntos[5].Coord = At(600000, 500);
    track.puntos[7].SetAltura(12000);
    Config->TiempoReal.Proteccion_Aberrantes = true;  // unknown satellites aren't few
    track.Elimina_Puntos_Aberrantes();
    EXPECT_EQ(Shape(track), "0 1 2 3 4 6 7 8 9 10 11");
    EXPECT_EQ(track.altura_max, 100);
    const auto version = track.Version();
    track.Elimina_Puntos_Aberrantes();
    EXPECT_EQ(track.Version(), version);  // nothing was left to remove

    TVolGPS lost;
    FillStraight(lost, 12);
    for (const int i : {5, 6, 7})
        lost.puntos[i].Coord = At(600000 + i, 500);  // the receiver's place, for a while
    lost.Elimina_Puntos_Aberrantes();
    EXPECT_EQ(Shape(lost), "0 1 2 3 4 8 9 10 11");

    TVolGPS flight;
    // Rests until 100 s, goes 100 m per point, and rests again from 160 s. The metre of jitter
    // keeps neighbouring resting points from being identical.
    for (int i = 0; i < 30; i++)
        flight.puntos.Anyade(Point(At(i % 2, 100 * std::clamp(i - 10, 0, 6)), 10 * i));
    flight.Recalculate();
    flight.puntos[0].Asocia_Icono_Descr("", "Car park");
    EXPECT_TRUE(flight.Hay_Parados_Despegue_Aterrizaje());
    flight.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_EQ(Shape(flight), "0 0 1 2 3 4 5 6");
    EXPECT_EQ(PointComment(flight.puntos[1]), "Car park");  // which stays at the same place

    TVolGPS stroll;
    FillStraight(stroll, 20, 5);
    stroll.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_EQ(stroll.NumeroPuntos(), 20);

    TVolGPS walk;  // a metre a second, after a rest
    // Goes 40 steps of 60 m, from point 10 to point 50, which leaves 41 points and 2400 m. A stray
    // point during the rest must not pass for setting out.
    for (int i = 0; i < 60; i++) walk.puntos.Anyade(Point(At(i % 2, 60 * std::clamp(i - 10, 0, 40)), 60 * i));
    walk.Recalculate();
    for (const int wild : {5, 30}) {  // while it rests, and on the way
        TVolGPS astray;
        astray.Asigna_Vuelo(walk);
        astray.puntos[wild].Coord = At(0, 9000);
        astray.Recalculate();
        astray.Elimina_Parado_Despegue_Aterrizaje(false);
        EXPECT_NEAR(astray.puntos.Numero(), 41, 1) << wild;
    }
    walk.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_NEAR(walk.puntos.Numero(), 41, 1);
    EXPECT_NEAR(walk.Distancia_Total(), 2400, 60);

    TVolGPS run;  // whose runner is slow for some seconds, near both ends
    for (int i = 0, metres = 0; i < 300; i++) {
        // Standing for six seconds, from 30 s and from 264 s, is no rest that begins or ends a
        // run. So none of the 300 points may go, not even the two without a place.
        metres += (i >= 30 && i < 36) || (i >= 264 && i < 270) ? 0 : 3;
        run.puntos.Anyade(Point(At(0, metres), i));
    }
    for (const int lost : {20, 280}) run.puntos[lost].Coord = TPuntoCoord();
    run.Recalculate();
    run.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_EQ(run.puntos.Numero(), 300);

    TVolGPS forgotten;  // a ride, and an hour behind it in which the fixes stray by up to 20 m
    // Rides 18 m in 3 s for 200 points, then drifts between 0 and 20 m east for 1200 points, an
    // hour. The drift moves 2 m a point but leads nowhere, so about 201 points remain.
    for (int i = 0; i < 1400; i++)
        forgotten.puntos.Anyade(
            Point(At(i < 200 ? 0 : std::abs(2 * i % 40 - 20), 18 * std::min(i, 200)), 3 * i));
    forgotten.Recalculate();
    forgotten.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_NEAR(forgotten.NumeroPuntos(), 201, 2);

    TVolGPS timeless;
    // Without times there is no speed by which to tell a rest, so nothing may go.
    for (int i = 0; i < 20; i++) timeless.puntos.Anyade(Point(At(0, 50 * i), 0));
    timeless.Recalculate();
    timeless.Elimina_Parado_Despegue_Aterrizaje(false);
    EXPECT_EQ(timeless.NumeroPuntos(), 20);
}

TEST_F(Editing, MissingFixesAreFilledIn) {
    FillStraight(track, 8);
    // The places are wrong too, so a repair can't lean on them. Interpola_Puntos_Erroneos fills 3
    // and 4 from 2 and 5, and an end from its one good neighbour; the other repair leaves the ends
    // as they are.
    for (int i : {0, 3, 4, 7}) track.puntos[i].Estado.valid_fix = false, track.puntos[i].Coord = At(0, 9000);
    TVolGPS reckoned;
    reckoned.Asigna_Vuelo(track);
    track.Interpola_Puntos_Erroneos();
    EXPECT_EQ(Shape(track), "1 1 2 3 4 5 6 6");
    reckoned.Calculate_Intermediate_Points_Acc();
    EXPECT_EQ(Shape(reckoned), "90 1 2 3 4 5 6 90");

    // Two mean speeds and two changes for three points: 9, 11 and 13 have the means 10 and 12 and
    // rise by 2, so they meet the four values exactly.
    const double mean[] = {10, 12}, change[] = {2, 2};
    double speeds[3];
    Calculate_Real_Speed(3, mean, change, speeds);
    EXPECT_THAT(speeds, testing::Pointwise(testing::DoubleNear(1e-9), {9, 11, 13}));
}

TEST_F(Editing, OnATreadmillGoesByTheDistancesOfThePoints) {
    // 61 points without a place, 10 s and 25 m apart: 600 s and 1500 m, which DistAcum alone can
    // tell. Its first value, 500, has to become 0.
    const auto fill = [](TVolGPS& run, double start) {
        for (int i = 0; i <= 60; i++) {
            run.puntos.Anyade(Point(TPuntoCoord(), start + 10 * i));
            run.puntos.Last().DistAcum = 500 + 25 * i;  // its warm-up was cut off
        }
        run.TeModifique();
    };
    const auto append = [](TVolGPS& run, TVolGPS& other) {
        VectorP<TVolGPS> both(2, 2, false);
        both.Anyade(run), both.Anyade(other);
        DString error;
        EXPECT_TRUE(Une_Tracks(both, error, false, true, true));
    };
    const struct {
        const char* name;
        std::function<void(TVolGPS&)> edit;
        int points;
        double length, seconds;
    } cases[] = {
        {"stray points", [](TVolGPS& t) { t.Elimina_Puntos_Aberrantes(); }, 61, 1500, 600},
        {"one point", [](TVolGPS& t) { t.Elimina_Punto(30, true); }, 60, 1500, 600},
        {"reversed", [](TVolGPS& t) { t.Invertir(); }, 61, 1500, 600},
        {"other speed", [](TVolGPS& t) { t.Asigna_Fecha_Velocidad(t.Hora__Salida(), 5); }, 61, 1500, 300},
        {"reduced",
         [](TVolGPS& t) {
             TVolPolilinea line(t);
             TReductorPuntosTrack(line).Reduce(20);
         },
         20, 1500, 600},
        {"joined",
         [&](TVolGPS& t) {
             TVolGPS next;
             fill(next, 1000);
             append(t, next);
         },
         122, 3000, 1600},
        {"before a rest and a way outdoors",
         [&](TVolGPS& t) {
             // 30 points rest from 1000 to 1290 s, then FillStraight adds 1 km from 1300 s. The
             // treadmill before them is no rest, so this pause isn't at the start and 61 + 30 + 11
             // points remain.
             TVolGPS way;
             for (int i = 0; i < 30; i++) way.puntos.Anyade(Point(At(0, 0), 1000 + 10 * i));
             FillStraight(way, 11, 100, 0, 1300);
             append(t, way);
             t.Elimina_Parado_Despegue_Aterrizaje(false);
         },
         102, 2500, 1400},
        {"cut off a way outdoors on which a pulse belt went on during a pause",
         [&](TVolGPS& t) {
             TVolGPS way;
             // Eleven points from 1000 to 1100 s, then two without a place at 1110 and 1200 s.
             // Cutting 61 + 5 points leaves six of the former and these two: 500 m, from 1050 to
             // 1200 s.
             FillStraight(way, 11, 100, 0, 1000);
             for (const bool joined : {true, false}) {
                 way.puntos.Anyade(Point(TPuntoCoord(), joined ? 1110 : 1200));
                 way.puntos.Last().Estado.joined = joined;
             }
             way.TeModifique();
             append(t, way);
             t.Elimina_Inicio(61 + 5);
             t.TeModifique();
         },
         8, 500, 150},
    };
    for (const auto& c : cases) {
        TVolGPS run;
        fill(run, 0);
        c.edit(run);
        run.Recalculate();
        EXPECT_EQ(run.NumeroPuntos(), c.points) << c.name;
        EXPECT_NEAR(run.distancia, c.length, 5) << c.name;
        EXPECT_NEAR(run.Duracion(), c.seconds, 0.1) << c.name;
        EXPECT_EQ(run.puntos[0].DistAcum, 0) << c.name;
        EXPECT_NEAR(run.puntos.Last().DistAcum, c.length, 5) << c.name;
    }
}

TEST_F(Editing, ReducingKeepsCornersAndWaypoints) {
    for (int i = 0; i <= 400; i++)
        track.puntos.Anyade(Point(At(std::max(i - 200, 0) * 50, std::min(i, 200) * 50), i * 10));
    track.puntos[77].Asocia_Icono_Descr("", "Spring");
    track.Recalculate();
    TVolGPS copy;
    copy.Asigna_Vuelo(track);
    // Goes from the end to the start, so that the indices still to come stay right. The 100 new
    // points have no place; with the 401 before they make 501, so there is nothing to reduce to
    // 600.
    for (int i = 400; i > 0; i -= 4)  // of a pulse belt
        track.Anyade_Punto_cp(Point(TPuntoCoord(), i * 10 - 5), i, false);
    track.TeModifique();
    TVolPolilinea line(track);
    EXPECT_FALSE(TReductorPuntosTrack(line).Reduce(600));
    EXPECT_TRUE(TReductorPuntosTrack(line).Reduce(40));
    EXPECT_EQ(track.NumeroPuntos(), 40);
    EXPECT_NEAR(track.distancia, 20000, 400);
    EXPECT_STREQ(track[1].GetSubString(TBaliza::Name), "Spring");
    int remain;
    EXPECT_EQ(ReductorTrack_DP(copy, -1, -1, remain), 3);

    TVolGPS streets;  // with a corner each 100 m
    double east = 0, north = 0;
    // Changes direction after 20 steps of 5 m. The 49 corners and two ends are 51 points, so 60
    // suffice to keep the length, provided that they go to the corners.
    for (int i = 0; i < 1000; i++) {
        (i / 20 % 2 ? east : north) += 5;
        streets.puntos.Anyade(Point(At(east, north), i));
    }
    streets.RecalculateTodo();
    const double length = streets.distancia;
    TVolPolilinea way(streets);
    EXPECT_TRUE(TReductorPuntosTrack(way).Reduce(60));
    streets.RecalculateTodo();
    EXPECT_NEAR(streets.distancia, length, length / 100);
}

TEST_F(Editing, ADroppedRecordingKeepsItsDirectionAndTimes) {
    // Both cover the same 200 m, so turning the second round would bring equal ends together; yet
    // its direction has to stay. If it is the earlier one, it goes first, and so do its notes.
    for (const double later : {1000, -1000}) {
        TVolGPS walk, next;
        FillStraight(walk, 3), FillStraight(next, 3, 100, 0, later);
        walk.comentarios = "Sun", next.comentarios = "Rain";
        TParamsInsertaHijo where;
        DString message;
        ASSERT_TRUE(walk.Inserta_Hijo(next, where, message));
        EXPECT_EQ(Shape(walk), "S0 1 2|S0 1 2");
        EXPECT_EQ(walk.puntos[0].Temps.segs, kNoon + std::min(later, 0.0));
        EXPECT_STREQ(walk.comentarios, later > 0 ? "Sun\nRain" : "Rain\nSun");
    }
}

TEST_F(Editing, ADroppedRecordingOfAnotherDayMayGoOnWhereTheTrackEnds) {
    constexpr double kDay = 86400;
    // ends is added to the times of points 2 to 4. A piece at 400 m starts where the walk ends, so
    // the answer chooses between time and place. At 700 m it touches nothing, and time decides
    // whatever the answer.
    const struct {
        double place, time, ends;  // of the piece, and when the track's second half was walked
        const char *byTime, *byPlace;
    } cases[] = {{400, -kDay, 0, "S4 5 6 7|S0 1 2 3 4", "S0 1 2 3 4|S4 5 6 7"},
                 {400, kDay, 2 * kDay, "S0 1|S4 5 6 7|S2 3 4", "S0 1 2 3 4|S4 5 6 7"},
                 {700, -kDay, 0, "S7 8 9 10|S0 1 2 3 4", nullptr}};
    int answer = 0;
    ElemsIO.SetCallbackMessageBox([&](auto...) { return answer; });
    for (const auto& c : cases)
        for (const int chosen : {ANSWER_Yes, ANSWER_No}) {
            answer = chosen;
            TVolGPS walk, piece;
            FillStraight(walk, 5), FillStraight(piece, 4, 100, c.place, c.time);
            for (int i = 2; i < 5; i++) walk.puntos[i].Temps += c.ends;
            walk.TeModifique();
            TParamsInsertaHijo where;
            DString message;
            ASSERT_TRUE(walk.Inserta_Hijo(piece, where, message));
            const bool byTime = !c.byPlace || (c.byTime && answer == ANSWER_Yes);
            EXPECT_EQ(Shape(walk), byTime ? c.byTime : c.byPlace);
            // Put behind the walk by its place, a piece from the day before would go back in time,
            // so its times have to be moved.
            for (int i = 1; i < walk.NumeroPuntos(); i++)
                EXPECT_GE(walk.puntos[i].Temps, walk.puntos[i - 1].Temps) << Shape(walk) << i;
        }
    // The callback refers to answer, which is gone after this test.
    ElemsIO.SetCallbackMessageBox({});
}

TEST_F(Editing, ADroppedRecordingGoesWhereItsTimesFit) {
    const struct {
        int points;
        double start;
        const char* shape;
    } cases[] = {{2, 32, "S0 1 2 3|S20 21|S4 5|6 7"}, {3, 32, nullptr}};  // by somebody else meanwhile
    for (const auto& [points, start, shape] : cases) {
        TVolGPS day, piece;
        FillStraight(day, 8), FillStraight(piece, points, 100, 2000, start);
        // Opens a gap from 30 to 50 s. Points at 32 and 42 s fit in; a third at 52 s would overlap
        // what follows, and the refused piece must leave the day as it was.
        for (int i = 4; i < 8; i++) day.puntos[i].Temps += 10;
        day.puntos[6].Estado.joined = false;
        day.TeModifique();
        TParamsInsertaHijo where;
        DString message;
        EXPECT_EQ(day.Inserta_Hijo(piece, where, message), shape != nullptr) << message.c_str();
        EXPECT_EQ(Shape(day), shape ? shape : "0 1 2 3 4 5|6 7");
    }
}

TEST_F(Editing, ADrawnTrackJoinsWhereItMeetsAndItsTimeCountsNowhere) {
    struct Case {
        int points;
        bool base_drawn, other_drawn;
        const char* shape;
        double seconds;
    };
    const Case cases[] = {{4, true, false, "S0 1 2 3|S3 4 5 6", 30},
                          {4, false, true, "S0 1 2 3|S3 4 5 6", 30},
                          {4, true, true, "S0 1 2 3|S3 4 5 6", 0},
                          {2, false, true, "S0 1|S1 2", 10}};
    for (const auto& [points, base_drawn, other_drawn, shape, seconds] : cases) {
        TVolGPS track, other;
        FillStraight(track, points), FillStraight(other, points, 100, 100 * (points - 1));
        // One time for the whole track makes it count as drawn. Being 1000 s off must play no
        // part: the shape follows from the ends that meet, the duration from what was walked.
        const auto draw = [](TVolGPS& drawn, double when) {
            for (TPuntVol& point : drawn.puntos) point.Temps = TTemps(kNoon + when);
            drawn.TeModifique();
        };
        if (base_drawn) draw(track, 1000);
        if (other_drawn) draw(other, -1000);
        TParamsInsertaHijo where;
        DString message;
        // Copies, because Inserta_Hijo changes track; joining them has to give the same duration.
        TVolGPS first, second;
        first.Asigna_Vuelo(track), second.Asigna_Vuelo(other);
        ASSERT_TRUE(track.Inserta_Hijo(other, where, message));
        EXPECT_EQ(Shape(track), shape);
        EXPECT_EQ(track.Duracion(), seconds);
        VectorP<TVolGPS> both(2, 2, false);
        both.Anyade(first), both.Anyade(second);
        ASSERT_TRUE(Une_Tracks(both, message, false, true, true));
        EXPECT_EQ(both[0].Duracion(), seconds);
        EXPECT_EQ(other.Duracion(), other_drawn ? 0 : 10 * (points - 1));
    }
}

TEST_F(Editing, ADroppedWaypointGoesToItsPointAndIntoTheRoute) {
    FillStraight(track, 20);
    // Returns the waypoint as it is in the track, or null if it was refused, in which case the one
    // made here is freed.
    const auto drop = [&](const char* name, const TPuntoCoord& place, DString& message) {
        auto waypoint = std::make_unique<TBaliza>();
        waypoint->SetSubString(TBaliza::Name, name);
        waypoint->Coord = place;
        TParamsInsertaHijo where;
        if (track.Inserta_Hijo(*waypoint, where, message)) waypoint.release();
        return where.copied;
    };
    DString message;
    EXPECT_FALSE(drop("Far", At(500, 700), message));
    EXPECT_THAT(message.c_str(), testing::HasSubstr("400 m"));
    const TElementoGPS* hut = drop("Hut", At(30, 700), message);
    EXPECT_EQ(hut, track.RetoraBalizaPunto(7));
    EXPECT_TRUE(drop("Well", At(30, 701), message));  // doesn't replace the first
    EXPECT_EQ(track.Numero(), 4);
    EXPECT_NEAR(track.Distancia_entre_wpt(0, 1), 700, 0.1);

    TRuta route;
    TMonitorProc monitor;
    Convierte_Track_a_Ruta(track, route, TRACKRUTA_WithPaths, 0, monitor);
    std::string names;
    for (const TBaliza& waypoint : route) names += std::string(waypoint.GetSubString(TBaliza::Name)) + " ";
    EXPECT_EQ(names, "Start Hut Well End ");
    EXPECT_EQ(route[0].Polilinea->puntos.Numero(), 8);

    // The count goes on from the mark; point 10, before it, still reads its own 1 km.
    track.Crea_Pk_Punt(12, 12.5);
    track.Recalculate();
    EXPECT_NEAR(track.Calcula_Pk_Punt(15), 12.9, 0.001);
    EXPECT_NEAR(track.Calcula_Pk_Punt(10), 1, 0.001);

    track.Vacia();  // a drawn line, whose points are far apart
    FillStraight(track, 4, 1000);
    track.puntos[2].SetAltura(200);
    EXPECT_FALSE(drop("Far", At(500, 1500), message));
    EXPECT_TRUE(drop("Inn", At(30, 1000), message));
    EXPECT_TRUE(drop("Bus stop", At(20, 990), message));
    // Halfway between points at 1000 and 2000 m, so a point is made on the line, with an altitude
    // between 100 and 200 m and a time between 10 and 20 s. The Bus stop got a point of its own as
    // well, before the Inn, since 990 comes before 1000.
    EXPECT_TRUE(drop("Bench", At(350.5, 1500), message));
    EXPECT_THAT(message.c_str(), testing::HasSubstr("350 m"));
    EXPECT_TRUE(drop("Car park", At(0, 3200), message));
    std::string comments;
    for (const TPuntVol& point : track.puntos) comments += PointComment(point).View(), comments += '|';
    ASSERT_EQ(comments, "|Bus stop|Inn|Bench||Car park|");
    EXPECT_LT(Distancia(track.puntos[3].Coord, At(0, 1500)), 1);
    EXPECT_NEAR(track.puntos[3].Altura(), 150, 0.1);
    EXPECT_NEAR(track.puntos[3].Temps, kNoon + 15, 0.01);
}

TEST_F(Editing, UndoBringsEverythingBack) {
    struct View : UndoView {
        bool Knows(const TElementoGPS*) override { return true; }
        void Elimina(TElementoGPS*) override {}
        TElementoGPS* Selected(int&) override { return nullptr; }
        void Select(TElementoGPS*, int) override {}
    } view;
    // Undo makes its elements through this global function. The former one is kept and put back at
    // the end, since the global outlives the test.
    const auto factory =
        std::exchange(ElementFactory, [](TTipoObjetoGPS kind, TElementoGPS* parent) -> TElementoGPS* {
            return kind == OBJ_Track ? static_cast<TElementoGPS*>(new TVolGPS(parent)) : new TPuntVol(parent);
        });
    TElementoGPS root(OBJ_Other, nullptr);
    TVolGPS hike(&root);
    FillWithBreak(hike);
    hike.registro_g = "ABC", hike.nombre_corto = "Hike";
    TUndoEditElementoGPS undo;
    undo.visor = &view;

    // Saves the state, so it has to come before the change. Reversing makes the signature ABC void
    // and the track counts as unsigned; undoing must bring the signature back too.
    ASSERT_TRUE(undo.Empila(hike, undo.MODIFIES, false));
    hike.Invertir();
    EXPECT_EQ(hike.Tipo_Firma(), TVolGPS::kUnsigned);
    ASSERT_TRUE(undo.Undo());
    EXPECT_EQ(hike.Tipo_Firma(), TVolGPS::kForeignSignature);
    EXPECT_EQ(hike.nombre_corto, "Hike");

    // Point 3 carries the break and must come back with it: if it were joined, the length would be
    // 700 m instead of 600.
    ASSERT_TRUE(undo.Empila(hike.puntos[3], undo.DELETES, false));
    hike.Elimina_SubObjeto(3);
    ASSERT_TRUE(undo.Undo());
    EXPECT_EQ(Shape(hike), "0 1 2|3 4 5 6 7");
    EXPECT_NEAR(hike.distancia, 600, 0.1);
    ElementFactory = factory;
}
