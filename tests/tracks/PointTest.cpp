/*
 * Checks what a single point stores and gives back, and what becomes of points, their waypoints
 * and the references to them when a track is edited. Single points are made on the spot, while the
 * track tests start from FillStraight, whose points are 100 m and 10 seconds apart, from noon.
 * Many expected numbers follow from that spacing and from the order of the edits.
 */
#include "elements/fields/Fields.h"
#include "elements/lifetime/RefElemento.h"
#include "tracks/WithTracks.h"
#include "tracks/editing/TPuntVolAVG.h"

using Points = WithTracks;

TEST_F(Points, TheAltitudeShownIsTheOneThereIsOrTheChosenOne) {
    TPuntVol point;
    EXPECT_EQ(point.Altura(), -1);
    point.SetAlturaBaro(300);
    EXPECT_EQ(point.Altura(), 300);
    point.SetAlturaGPS(310);
    EXPECT_EQ(point.Altura(), 310);
    // Up to here the GPS altitude wins where both exist; with 0 the barometric one does.
    Config->Tracks.Altitude_Mode_Baro_GPS_2 = 0;
    EXPECT_EQ(point.Altura(), 300);
}

TEST_F(Points, SensorsKeepTheirRanges) {
    TPuntVol point;
    // A pulse out of range isn't cut to the limit but clears the value: 285 reads -1 although 284
    // was there before.
    for (auto [set, read] : {std::pair(30, -1), {31, 31}, {284, 284}, {285, -1}}) {
        point.SetHRMPulso(set);
        EXPECT_EQ(point.GetHRMPulso(), read);
    }
    EXPECT_EQ(point.SetRPMVelocidad(63), 252);
    EXPECT_EQ(point.SetRPMVelocidad(-0.1f), 255);
    // Reading a stored value and setting it again must give the same byte, so repeated edits don't
    // drift.
    for (int stored = 0; stored < 255; stored++) {
        point.Temperatura = uint8_t(stored);
        point.SetTemperatura(point.GetTemperatura());
        EXPECT_EQ(point.Temperatura, stored);
    }
    for (const float kelvin : {243.15f, 272.95f, 300.05f, 370.15f}) {
        point.SetTemperatura(kelvin);
        EXPECT_NEAR(point.GetTemperatura(), kelvin, 1e-4);
    }
    point.SetTemperatura(370.16f);
    EXPECT_FALSE(point.TieneTemperatura());
}

TEST_F(Points, CopiesAreDeepAndDefaultsTakeNoMemory) {
    TPuntVol point, plain;
    EXPECT_TRUE(point.Estado.valid_fix && point.Estado.joined && !point.Estado.selected);
    point.SetAirSpeed(12);
    point.CreateSectionData().Nombre = "Ridge";
    point.Asocia_Icono_Descr("", "Hut");
    TPuntVol copy = point;
    // The copy was made before this, so what it still has afterwards is its own. The size of the
    // emptied point shows that its extra data are gone.
    point = plain;
    EXPECT_EQ(point.MemoriaUsada(), sizeof(TPuntVol));
    EXPECT_EQ(copy.VelAire(), 12);
    EXPECT_EQ(copy.DatosTramo()->Nombre, "Ridge");
    EXPECT_EQ(Text(copy, CAMPO_Description), "Hut");
    // The copied waypoint must belong to the copy, not to the point it came from.
    EXPECT_EQ(copy.Baliza()->padre, &copy);
    EXPECT_TRUE(Edit(copy, CAMPO_Description, 0, ""));
    copy.Asocia_Icono_Descr("", "");
    EXPECT_FALSE(copy.Baliza());
}

TEST_F(Points, NumbersAndWaypointsFollowThroughEveryEditOfTheBlock) {
    FillStraight(track, 10);
    track.puntos[6].Asocia_Icono_Descr("", "Hut");
    // References follow the point, not its number. The held one goes from 6 to 4 when two are
    // removed, to 5 by the insertion, and to 4998 - 5 = 4993 when the 4999 points are reversed.
    // The other was among the two removed and becomes empty.
    const RefElemento held = &track.puntos[6], lost = &track.puntos[1];
    const auto expect_at = [&](int i) {
        EXPECT_EQ(track.Indice_Subobjeto(held), i);
        const TElementoGPS* parent = track.puntos[i].Baliza()->padre;
        EXPECT_TRUE(parent == &track || parent == &track.puntos[i]);
        EXPECT_EQ(track.puntos[i].padre, &track);
    };
    for (int i = 10; i < 5000; i++) track.puntos.Anyade(Point(At(0, i * 100), i * 10));
    expect_at(6);
    track.Elimina_Inicio(2);
    expect_at(4);
    EXPECT_FALSE(lost);
    track.Inserta_Punto(1, At(5, 250), true);
    expect_at(5);
    track.Invertir();
    expect_at(4993);
    EXPECT_EQ(track[1].Codigo, 4993);
    // The point leaves the track but lives on in the caller's hands, and the reference stays with
    // it.
    const std::unique_ptr<TPuntVol> taken = track.Elimina_Punto(4993, true, false);
    EXPECT_EQ(held, taken.get());
    EXPECT_EQ(taken->Baliza()->padre, taken.get());
    EXPECT_EQ(track.Numero(), 2);
}

TEST_F(Points, AWaypointMovesWithItsPointButNotIfItStandsBesideTheWay) {
    FillStraight(track, 5);
    const TPuntoCoord hut = At(200, 25);
    for (const int i : {1, 3}) track.puntos[i].Asocia_Icono_Descr("", "Hut");
    track.puntos[3].Baliza()->Coord = hut;
    for (const double metres : {0, 50}) track.Desplaza_Todo({metres, metres}, 0, 0, 3600);
    EXPECT_EQ(track.puntos[1].Baliza()->Coord, track.puntos[1].Coord);
    EXPECT_EQ(track.puntos[3].Baliza()->Coord, hut);
}

TEST_F(Points, APointWithoutAltitudeGetsOneOnlyBetweenOthers) {
    constexpr float kNone = -9999;
    FillStraight(track, 5);
    for (TPuntVol& point : track.puntos) point.SetAltura(100);
    TPuntoCoord place = At(0, 15);
    place.alt = kNone;
    // The numbers are fixed before the first insertion: 5 + 2 = 7 is the end once two points are
    // in. The one put at 2 is at 3 after the insertion at 0.
    for (const int at : {2, 0, track.NumeroPuntos() + 2}) track.Inserta_Punto(at, place, true);
    EXPECT_EQ(track.puntos[3].Altura(), 100);
    EXPECT_LT(track.puntos[0].Altura(), -998);
    EXPECT_LT(track.puntos.Last().Altura(), -998);
}

TEST_F(Points, TheirFieldsAreEditedInLocalTimeAndTheFiguresFollow) {
    FillStraight(track, 5);
    // The offset is subtracted from UTC, so -3600 shows 12:00:40 as 13:00:40.
    track.Set_Hora_Local(-3600, false);
    TPuntVol& last = track.puntos.Last();
    EXPECT_EQ(Text(last, CAMPO_LocalTime), "13:00:40");
    EXPECT_EQ(Text(last, CAMPO_Satellites), "-");
    EXPECT_TRUE(Edit(last, CAMPO_LocalTime, 0, "13:01:00"));
    EXPECT_EQ(Text(last, CAMPO_TimeUtc), "12:01:00");
    EXPECT_EQ(Text(track, CAMPO_TrackDuration), "00:01:00");
    // An edit without a text switches the flag. The last 100 m no longer count, which leaves 300
    // of 400.
    EXPECT_TRUE(Edit(last, CAMPO_Joined, 0));
    EXPECT_EQ(Text(last, CAMPO_Joined), "No");
    EXPECT_NEAR(Field(track, CAMPO_TrackDistance).valor, 300, 0.1);

    track.hora_local_fijada = false;  // then it is that of its day, whatever the season is now
    // One hour ahead of UTC, and two from the last Sunday of March to the last of October, hence
    // -7200 in September and -3600 in January.
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    Calcula_Hora_Local();
    for (const auto& [start, offset] :
         {std::pair{TTemps(2019, 9, 14, 7, 0, 0), -7200}, {{2019, 1, 14, 7, 0, 0}, -3600}}) {
        track.puntos[0].Temps = start;
        EXPECT_EQ(track.Hora_Local_Vol().segs, offset);
    }
    track.puntos.Vacia();
    FillStraight(track, 5);
    const std::string hour = Text(track, CAMPO_TrackStart);
    for (const char* date : {"14-09-2019", "14-01-2019"}) {
        EXPECT_TRUE(Edit(track, CAMPO_TrackDate, 0, date));
        EXPECT_EQ(Text(track, CAMPO_TrackStart), hour) << date;
    }
    // The zone belongs to the whole process and would reach the tests that run later.
    unsetenv("TZ");
    Calcula_Hora_Local();
}

TEST_F(Points, AnAverageCountsAMissingAltitudeAsTheLastOne) {
    TPuntVolAVG average;
    average.Increase(2);
    average.Increase(1), average.Increase(6);
    int i = 0;
    // The fifth point finds the average full and doesn't count. The missing altitude takes the
    // last one, 106, so (100 + 106 + 104 + 106) / 4 = 104; the times 0 to 3 give 1.5.
    for (float altitude : {100, -9999, 104, 106, 900}) average << Point(At(0, 10 * i), i, altitude), i++;
    EXPECT_TRUE(average.isFull());
    EXPECT_EQ(average.point.Altura(), 104);
    EXPECT_EQ(average.point.Temps, kNoon + 1.5);
    EXPECT_LT(Distancia(average.point.Coord, At(0, 15)), 0.05);
}
