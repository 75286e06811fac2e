// What all track formats promise: a round trip, safe saving, cut and damaged files, and recordings that grow.
#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "formats/TrackAltitudes.h"
#include "formats/TrackContent.h"
#include "formats/TrackNames.h"
#include "formats/TrackPoints.h"
#include "formats/WithFormats.h"
#include "support/KillWriter.h"
#include "support/Mutations.h"
#include "tracks/TrackCache.h"

namespace {

// What a format brings back of a track. The flags say which checks its round trip has to pass, as
// a format without times or pulse would fail them.
struct Format {
    const char* extension;
    double metres;  // how near a position comes back
    bool breaks, times, pulse;
};

// The distances follow from the digits that a format writes. IGC has thousandths of a minute,
// about 1.85 metres of latitude, so rounding can move a point by 0.93 metres north and 0.7 east at
// 41º, together under 1.5.
constexpr Format kFormats[] = {
    {"trk", 0.001, true, true, true}, {"igc", 1.5, true, true, true},      {"gpx", 0.15, true, true, true},
    {"plt", 0.15, true, true, false}, {"btrk", 0.001, false, true, false}, {"log", 1.5, false, true, false},
    {"tcx", 0.15, false, true, true}, {"kml", 0.001, true, false, false},  {"kmz", 0.001, true, false, false},
};

class TrackFiles : public WithFormats {
protected:
    // Over midnight, from below the sea upwards, with a break and a section.
    void Fill(int count = 40) {
        // Points come 10 seconds apart from 43000 seconds after noon, so point 20 falls on
        // midnight. Altitudes run from -12 metres upwards, and point 12 lies at exactly 0.
        // Counting starts at the points already there, so a second call goes on where the first
        // ended.
        for (int i = track.NumeroPuntos(), end = i + count; i < end; i++) {
            TPuntVol point = Point(At(i * 7, i * 50), 43000 + 10 * i, float(i - 12));
            point.SetHRMPulso(100 + i % 50);
            // Point 10 begins a new stretch without a section and point 25 one with a section, so
            // readers meet both kinds of break.
            point.Estado.joined = i != 10 && i != 25;
            if (i == 25) point.CreateSectionData().Color = 0x102030;
            track.puntos.Anyade(std::move(point));
        }
        track.RecalculateTodo();
    }

    TVolGPS track;
};

TEST_F(TrackFiles, BringBackWhatWasSaved) {
    Fill();
    for (const int datum : {0, Datum("European 1950")}) {
        ASSERT_GE(datum, 0);
        GeoHooks.Datum = datum;
        for (const Format& format : kFormats) {
            SCOPED_TRACE(format.extension);
            Save(track, std::string("a.") + format.extension);
            const auto read = Open(files / (std::string("a.") + format.extension));
            EXPECT_EQ(Error(), "");
            EXPECT_FALSE(read->Modificado());
            ASSERT_EQ(read->NumeroPuntos(), 40);
            for (int i = 0; i < 40; i++) {
                const TPuntVol &is = read->puntos[i], &was = track.puntos[i];
                EXPECT_LE(Distancia(is.Coord, was.Coord), format.metres + (datum ? 0.1 : 0)) << i;
                // Some formats take an altitude of 0 for a missing one, so point 12 is left out.
                // The tolerance of 0.31 metres is a little over one foot, the unit of plt.
                if (was.Altura() != 0) {
                    EXPECT_NEAR(is.Altura(), was.Altura(), 0.31) << i;
                }
                if (format.times) {
                    EXPECT_EQ(is.Temps.segs, was.Temps.segs) << i;
                }
                if (format.pulse) {
                    EXPECT_EQ(is.GetHRMPulso(), was.GetHRMPulso()) << i;
                }
            }
            if (format.breaks) {
                EXPECT_THAT(Breaks(*read), ElementsAre(10, 25));
            }
        }
    }
}

// Neither those that the recorder marked invalid, nor those that a point lacks.
TEST_F(TrackFiles, MakeNoAltitudesOfZeroMetres) {
    // AltitudeOf gives less than -999 where a point has no altitude. A reader may leave the gap or
    // fill it with 500, but a 0 written in its place would fail here and drag the track's lowest
    // altitude down.
    const auto expect_level = [&](const char* from) {
        for (const Format& format : kFormats) {
            SCOPED_TRACE(DString(from) << " as " << format.extension);
            const std::string name = std::string("level.") + format.extension;
            Save(track, name);
            const auto read = Open(files / name);
            for (const TPuntVol& point : read->puntos)
                EXPECT_TRUE(read->puntos.AltitudeOf(point) < -999 || std::abs(point.Altura() - 500) < 0.5);
            EXPECT_NEAR(read->altura_min, 500, 0.5);
        }
    };
    DString flight = "AXXX001\r\nHFDTE150723\r\n", error;
    // Fixes 0, 1, 2 and 12 are marked V with a satellite altitude of 0, both at the start and amid
    // good ones. The rest are at 500 metres by satellite and 480 by pressure.
    for (int i = 0; i < 20; i++)
        flight << DString().Dsprintf("B1000%02d4200%03dN00100000E%s\r\n", i, i * 10,
                                     i < 3 || i == 12 ? "V0048000000" : "A0048000500");
    ASSERT_TRUE(track.Set_IGC(flight, error, nullptr));
    // Without its signature the flight is written out anew, and not as a copy of the text it came
    // from.
    track.CancelaFirmaIGC_ModifPuntos();
    track.RecalculateTodo();
    expect_level("a flight");

    track.Vacia();
    for (int i = 0; i < 20; i++)
        track.puntos.Anyade(Point(At(0, i * 50), 43000 + 10 * i, i < 3 || i == 12 ? kMissingAltitude : 500));
    track.RecalculateTodo();
    expect_level("a walk");
}

TEST_F(TrackFiles, KeepTextsStyleAndWaypointsInTrkAndIgc) {
    Fill();
    // The pilot's name holds a line break and what looks like a point record. Were it written as
    // it stands, the file would gain a forty-first point, so the break comes back as two spaces.
    track.piloto = "Núria\r\nT  A 1ºN 1ºE 01-JAN-20 10:00:00";
    track.comentarios = "one\r\ntwo";
    track.tipo_ala = "Ka 6", track.nombre_corto = "Short", track.enlace = "http://a.invalid/b";
    track.color = TColorIG(255, 0, 128), track.ancho = 5;
    track.hora_local = -7200, track.hora_local_fijada = true;
    track.puntos[25].DatosTramo()->Nombre = "Uphill";
    track.puntos[7].CreateWaypoint().SetAllSubStrings("Spring, cold", "", "Drinking Water");
    TPuntVol& fast = track.puntos[9];
    fast.VelSuelo = 20, fast.Estado.heading = 45;
    fast.SetAirSpeed(25), fast.SetWindSpeed(5), fast.SetWindDirection(120);
    fast.Vario = -1.5, fast.Estado.satellites = 7, fast.SetTemperatura(293.65f);
    for (const std::string name : {"a.trk", "a.igc"}) {
        // The argument of SCOPED_TRACE does the saving, and a failure below then shows the text of
        // the file.
        SCOPED_TRACE(Save(track, name));
        const auto read = Open(files / name);
        ASSERT_EQ(read->NumeroPuntos(), 40);
        EXPECT_STREQ(read->piloto, "Núria  T  A 1ºN 1ºE 01-JAN-20 10:00:00");
        EXPECT_STREQ(read->comentarios, "one\r\ntwo");
        EXPECT_STREQ(read->tipo_ala << read->nombre_corto << read->enlace, "Ka 6Shorthttp://a.invalid/b");
        EXPECT_EQ(read->color, track.color);
        EXPECT_EQ(read->ancho, 5);
        EXPECT_EQ(read->Hora_Local_Vol().segs, -7200);
        ASSERT_TRUE(read->puntos[25].DatosTramo() && read->puntos[7].Baliza());
        EXPECT_STREQ(read->puntos[25].DatosTramo()->Nombre, "Uphill");
        EXPECT_EQ(read->puntos[25].DatosTramo()->Color, TColorIG(0x102030));
        EXPECT_STREQ(read->puntos[7].Baliza()->GetSubString(TBaliza::Name), "Spring, cold");
        const TPuntVol& point = read->puntos[9];
        EXPECT_THAT((std::array{point.VelSuelo, point.VelAire(), point.VelViento(), point.Vario,
                                point.GetTemperatura()}),
                    testing::Pointwise(testing::FloatNear(0.01f), {20.0f, 25.0f, 5.0f, -1.5f, 293.65f}));
        EXPECT_EQ(point.Estado.satellites, 7);
        EXPECT_EQ(point.Estado.heading, 45);
        EXPECT_EQ(point.DirViento(), 120);
    }
}

TEST_F(TrackFiles, KeepWhatIsEnteredAtTheMarkOfTheStart) {
    Fill();
    track.RecalculateTodo();
    // The start's waypoint stands for the point itself: an altitude entered there has to become
    // the altitude of point 0, also after reading. The icon goes into the waypoint's container.
    TBaliza& start = *track.RetoraBalizaPunto(0);
    TValCampo altitude(1234, "", nullptr), icon(0, files.Set("big.png", ""), nullptr);
    altitude.unidad = UNI_Metre;
    ASSERT_TRUE(start.Modifica_Campo_Global2(CAMPO_WaypointAltitude, altitude, error));
    ASSERT_TRUE(start.Modifica_Campo_Global2(CAMPO_NavNextSymbol, icon, error));
    for (const std::string name : {"a.trk", "a.igc", "a.btrk"}) {
        SCOPED_TRACE(Save(track, name));
        const auto read = Open(files / name);
        EXPECT_EQ(read->puntos[0].Altura(), 1234);
        ASSERT_TRUE(read->puntos[0].Baliza() && read->puntos[0].Baliza()->Contenedor);
        EXPECT_TRUE(read->puntos[0].Baliza()->Contenedor->F_Busca_Tipo(TipoCont_Logo_Grande, false));
    }
}

TEST_F(TrackFiles, GiveTheirSummaryFromTheHeaderAlone) {
    Fill();
    for (const std::string name : {"a.trk", "a.igc", "a.btrk"}) {
        Save(track, name);
        TVolGPS header;
        // With the fourth argument true LeeEx reads the header and leaves one point, so length,
        // departure and duration come from the summary that saving wrote. Forty points 10 seconds
        // apart last 390 seconds.
        ASSERT_TRUE(header.LeeEx(files / name, error, nullptr, true, nullptr)) << name;
        EXPECT_EQ(header.NumeroPuntos(), 1);
        EXPECT_NEAR(header.distancia, track.distancia, 0.001);
        EXPECT_EQ(header.salida_resumen.Segs1970(), kNoon + 43000);
        EXPECT_EQ(TVolGPSresum(header).Duracion().segs, 390) << name;
    }
    const auto binary = Open(files / "a.btrk");
    // Once points are removed the departure has to follow the points and not the stored summary:
    // three points less move it from 43000 to 43030.
    binary->Elimina_Inicio(3);
    EXPECT_EQ(binary->Hora__Salida().Segs1970(), kNoon + 43030);
}

TEST_F(TrackFiles, BecomeTheTracksOwnOnlyInItsOwnFormats) {
    Fill();
    // Saving as gpx makes the file the track's own. The formats in the loop are exports, which
    // must leave the name and the unsaved state as they are, or later changes would go to a file
    // that cannot hold the track.
    Save(track, "own.Gpx");
    track.MarkModified();
    for (const char* name : {"b.kml", "b.tcx", "b.json", "b.border", "b.nmea"}) Save(track, name);
    EXPECT_EQ(track.nombre, files / "own.Gpx");
    EXPECT_TRUE(track.Modificado());
    EXPECT_EQ(Run("jq length b.json"), "40\n");
    EXPECT_THAT(files.Lee("b.border"), HasSubstr("<MainPolygonCoords>\r\nM0=3.0000000,41.000000"));

    // GravateComo refuses btrk, though Save can write it, as well as an extension that it doesn't
    // know.
    EXPECT_FALSE(track.GravateComo(files / "b.btrk", error));
    EXPECT_FALSE(track.GravateComo(files / "b.xyz", error));
    EXPECT_THAT(Error(), StartsWith("Unknown file format saving tracks: "));
    EXPECT_FALSE(TVolGPS().Lee(files.Set("b.xyz", "x"), error));
    EXPECT_THAT(Error(), StartsWith("Unknown file format opening track: "));
}

TEST_F(TrackFiles, StayAsTheyWereOnAFullDiskOrACancel) {
    Fill(5000);
    track.nombre = "before.trk";
    for (const Format& format : kFormats) {
        const std::string name = std::string("a.") + format.extension;
        SCOPED_TRACE(name);
        files.Set(name, "old");
        TMonitorProc cancelled;
        cancelled.Cancelar();
        EXPECT_FALSE(track.GravateComo(files / name, error, &cancelled));
        {
            const FullDisk full(2000);
            // Emptied so that the message checked below comes from the full disk and not from the
            // cancelled attempt.
            error = "";
            EXPECT_FALSE(track.GravateComo(files / name, error));
        }
        EXPECT_NE(Error(), "");
        EXPECT_EQ(files.Lee(name), "old");
        EXPECT_STREQ(track.nombre, "before.trk");
    }
}

TEST_F(TrackFiles, OpenWithTheirWholePointsWhenTheyEndEarlyOrAreDamaged) {
    Fill();
    for (const std::string extension : {"trk", "igc", "gpx", "plt", "log", "tcx", "kml"}) {
        SCOPED_TRACE(extension);
        std::string text = Save(track, "a." + extension);
        // Point 39 lies 39 * 50 = 1950 metres north of 41º, at latitude 41.0175 or 41º 01.05',
        // which each format writes in its own way. Searching from the end finds the last point.
        const char* lastLatitude = extension == "igc" ? "410105" : extension == "log" ? "4101.05" : "41.0175";
        ASSERT_NE(text.rfind(lastLatitude), text.npos) << text;
        // Four characters further on the text stops within that latitude, so point 39 is
        // incomplete and 39 points remain. The XML formats are also tried with eight zero bytes
        // there and the rest of the file intact.
        const size_t end = text.rfind(lastLatitude) + 4;
        std::vector<std::string> broken{text.substr(0, end)};
        if (extension == "gpx" || extension == "tcx" || extension == "kml")
            broken.push_back(text.replace(end, 8, 8, '\0'));
        for (const std::string& file : broken) {
            const auto read = Open("cut." + extension, file);
            EXPECT_EQ(read->NumeroPuntos(), 39);
            // The track opens all the same, and a message that begins with @ tells of the loss.
            EXPECT_THAT(Error(), StartsWith("@"));
            EXPECT_TRUE(read->bits.nuevo);  // saving asks for a name
        }
    }
}

TEST_F(TrackFiles, OfNoiseAreNoEmptyTracks) {
    for (const std::string name : {"noise.trk", "noise.igc", "noise.gpx"}) {
        const TStringNomFitx file = files.Set(name, "\x03\x9B T\x01\n\xFF\x02");
        DString reason;
        EXPECT_FALSE(TVolGPS().Lee(file, reason)) << name;
        EXPECT_THAT(reason.c_str(), testing::HasSubstr(name));
        // strstr gives -1 for a text that isn't there. Noise holds no points, so it must not be
        // reported as a track that was cut short.
        EXPECT_EQ(reason.strstr("cut short"), -1) << reason.c_str();
    }
}

TEST_F(TrackFiles, KeepAWaypointBesideTheLineWhereItLies) {
    Fill();
    // Point 7 lies 49 metres east and 350 north, so the inn is some 450 metres away from its point
    // and its own position has to be saved.
    const TPuntoCoord place = At(500, 300);
    TBaliza& inn = track.puntos[7].CreateWaypoint();
    inn.SetAllSubStrings("Inn, garden", "", "");
    inn.Coord = place, inn.Coord.alt = 90;
    for (const int datum : {0, Datum("European 1950")}) {
        GeoHooks.Datum = datum;
        for (const std::string name : {"a.trk", "a.igc"}) {
            SCOPED_TRACE(Save(track, name));
            EXPECT_STREQ(LostInTrackFile(track, name.c_str()), "");
            const auto read = Open(files / name);
            ASSERT_TRUE(read->puntos[7].Baliza());
            EXPECT_STREQ(read->puntos[7].Baliza()->GetSubString(TBaliza::Name), "Inn, garden");
            EXPECT_LT(Distancia(read->puntos[7].Baliza()->Coord, place), 0.2);
            EXPECT_EQ(read->puntos[7].Baliza()->Coord.alt, 90);
            EXPECT_THAT(Save(*read, "b.gpx"), HasSubstr("<wpt"));
        }
    }
    for (const char* name : {"a.btrk", "a.tcx"})
        EXPECT_THAT(LostInTrackFile(track, name).c_str(), HasSubstr("details of waypoints"));
}

TEST_F(TrackFiles, OfOtherProgramsHaveTheWaypointsAsPlaces) {
    Fill();
    track.puntos[7].CreateWaypoint().SetAllSubStrings("Spring", "cold", "");
    for (const std::string name : {"a.kml", "a.kmz"}) {
        Save(track, name);
        EXPECT_THAT(Run("ogrinfo -al -q " + name), testing::ContainsRegex("Spring(.|\n)*cold(.|\n)*POINT"));
    }
}

TEST_F(TrackFiles, SurviveAnyDamage) {
    Fill();
    track.puntos[7].CreateWaypoint().SetAllSubStrings("Spring", "", "Flag");
    // Whether a damaged file is refused or opened does not matter here, so the result is dropped.
    // The test asks that reading comes to an end without a crash.
    const auto read = [](const TStringNomFitx& file) {
        DString ignored;
        TVolGPS().Lee(file, ignored);
    };
    for (const std::string name :
         {"a.trk", "a.igc", "a.gpx", "a.plt", "a.btrk", "a.log", "a.tcx", "a.kml", "a.nmea"})
        ForEachMutatedFile(name, Save(track, name).substr(0, 12000), 150, read);
}

// ---- Recordings

TEST_F(TrackFiles, GrowWhileTheTrackInMemoryIsThinned) {
    Config->TiempoReal.Track_Reduction = 80;
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        SCOPED_TRACE(extension);
        TVolGPS live;
        live.nombre = files / ("live." + extension);
        // Points come a second apart and swing 10 metres from side to side, with 40 metres of
        // climb every six points, so length and ascent are easily lost when points are dropped.
        for (int i = 0; i < 1500; i++) {
            TPuntVol point = Point(At(i % 2 * 10, i * 20), 42000 + i, float(100 + i / 3 % 2 * 40));
            point.Estado.joined = i != 300 && i != 1450;
            live.Anyade_Punto_Temps_cp(point, 0);
            // Nothing has been thinned yet at point 200, so i is still its index. The mark and the
            // section have to survive the thinning to come.
            if (i == 200) live.Crea_PuntoRoadbook(i), live.puntos[i].CreateSectionData();
            if (i % 50 != 49 && i != 0) continue;
            ASSERT_TRUE(live.GravateAppendReduciendo(error, 100)) << error.c_str();
        }
        EXPECT_LT(live.NumeroPuntos(), 700);
        // The place in memory is no longer 200, so the point is looked up by what it carries. Its
        // notes change after the point has been written, and the change is not in the file yet.
        const auto noted = std::ranges::find_if(
            live.puntos, [](const TPuntVol& p) { return StoredWaypoint(p) && p.DatosTramo(); });
        ASSERT_TRUE(noted != live.puntos.end());
        noted->Baliza()->SetSubString(TBaliza::Description, "NW 18 kt");
        noted->DatosTramo()->Nombre = "Way back";
        const auto whole = Open(live.nombre);
        EXPECT_EQ(Error(), "");
        ASSERT_EQ(whole->NumeroPuntos(), 1500);
        EXPECT_EQ(whole->Duracion().segs, 1499);
        // Most points are gone from memory, yet the length and the ascent of the track must stay
        // those of the whole recording.
        EXPECT_NEAR(live.distancia, whole->distancia, 0.005 * whole->distancia);  // files round places
        const auto climbs = [](const TVolGPS& t) { return t.Calcula_Ascension_Acumulada(-1, -1, true); };
        EXPECT_NEAR(climbs(live), climbs(*whole), 0.01 * climbs(*whole));
        EXPECT_THAT(Breaks(*whole), ElementsAre(300, 1450));

        // A copy has to draw the thinned points from the recording, so it has 1500 points and not
        // those left in memory.
        for (const std::string other : {"copy.plt", "copy.gpx", "copy.trk"}) {
            Save(live, other);
            EXPECT_EQ(Open(files / other)->NumeroPuntos(), 1500) << other;
        }
        // Without its disk.
        const int known = live.NumeroPuntos();
        live.nombre = files / ("gone/live." + extension);
        Save(live, "rest.trk");
        EXPECT_EQ(Open(files / "rest.trk")->NumeroPuntos(), known);

        live.nombre = files / ("live." + extension);
        // Brings the points back from the file but keeps what has changed in memory, so the new
        // description and name win over the written ones.
        TakeBackThinned(live);
        ASSERT_EQ(live.NumeroPuntos(), 1500);
        EXPECT_STREQ(live.puntos[200].Baliza()->GetSubString(TBaliza::Description), "NW 18 kt");
        EXPECT_STREQ(live.puntos[200].DatosTramo()->Nombre, "Way back");
        // TeModifique tells that written points have changed, so the next call must replace the
        // file's content and not add to it: 1500 - 400 = 1100.
        live.RemovePoints([](int i) { return i < 400; });
        live.TeModifique();
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
        EXPECT_EQ(Open(live.nombre)->NumeroPuntos(), 1100);
    }
    TVolGPS header;
    // The trk file of the first round is still there. Its header must have been brought up to date
    // by the last save, with the end at 42000 + 1499 seconds.
    ASSERT_TRUE(header.LeeEx(files / "live.trk", error, nullptr, true, nullptr));
    EXPECT_EQ(header.llegada_resumen.Segs1970(), kNoon + 43499);
}

TEST_F(TrackFiles, HoldPlacesAndSectionsOfAThinnedRecordingAsTheyAreNow) {
    Config->TiempoReal.Track_Reduction = 80;
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        SCOPED_TRACE(extension);
        TVolGPS live;
        live.nombre = files / ("noted." + extension);
        for (int i = 0; i < 1500; i++) {
            live.Anyade_Punto_Temps_cp(Point(At(i % 2 * 10, i * 20), 42000 + i, 100), 0);
            if (i == 200) live.Crea_PuntoRoadbook(i);
            // The sections are created at the last point in memory, as i is no longer its index
            // once points have been thinned.
            if (i == 400 || i == 500) live.Crea_Nuevo_Tramo(live.NumeroPuntos() - 1);
            if (i % 50 != 49) continue;
            ASSERT_TRUE(live.GravateAppendReduciendo(error, 100)) << error.c_str();
        }
        ASSERT_LT(live.NumeroPuntos(), 700);
        std::vector<int> starts;
        for (int i = 1; i < live.NumeroPuntos(); i++)
            if (live.puntos[i].DatosTramo()) starts.push_back(i);
        ASSERT_EQ(starts.size(), 2u);
        live.puntos[starts[0]].DatosTramo()->Nombre = "Way back";
        live.CancelaCambioTramoTrackEn(starts[1]);
        for (TPuntVol& point : live.puntos)
            if (StoredWaypoint(point)) point.QuitaContenedor();
        live.TeModifique();
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100)) << error.c_str();
        const auto whole = Open(live.nombre);
        // A section starts at a copy of its point, so the one made at point 400 is number 401 in
        // the file. The cancelled one must leave no break.
        EXPECT_THAT(Breaks(*whole), ElementsAre(401));
        EXPECT_STREQ(whole->puntos[401].DatosTramo()->Nombre, "Way back");
        EXPECT_FALSE(StoredWaypoint(whole->puntos[200]));
    }
}

TEST_F(TrackFiles, KeepTheLengthOfARecordingWithRests) {
    for (const std::string extension : {"trk", "gpx"}) {
        TVolGPS live;
        live.nombre = files / ("live." + extension);
        for (int i = 0, north = 0; i < 400; i++) {
            const bool rests = i / 50 % 2;
            // In turns he walks 50 fixes of 10 metres and rests for 50, which makes 200 * 10 =
            // 2000 metres. The wandering during the rests would add some 270 metres if it were
            // counted.
            TPuntVol point = Point(At(rests ? i % 3 : 0, north += rests ? 0 : 10), 42000 + i);
            point.VelSuelo = rests ? 0.02f : 10;  // while he rests the place wanders
            live.Anyade_Punto_Temps_cp(point, 0);
            if (i % 50 == 0) {
                ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
            }
        }
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
        EXPECT_NEAR(live.distancia, 2000, 15) << extension;
        EXPECT_NEAR(Open(live.nombre)->distancia, live.distancia, 10) << extension;  // files round places
    }
}

TEST_F(TrackFiles, TakeThePilotsNotesOfAFlightButNotItsRecordersOwnData) {
    std::ofstream((files / "flight.igc").View().data()) << "AFLA07\r\nHFDTE300518\r\n"
                                                           "LFLA11095407RANGE 25500\r\n"
                                                           "LA windy day\r\n"
                                                           "B1109544959230N01138790EA0044800530\r\n"
                                                           "LFLA11095402ckd<XR:VOLW\r\n"
                                                           "B1109564959230N01138800EA0044800530\r\n"
                                                           "LPLTturned back\r\n"
                                                           "B1109584959230N01138810EA0044800530\r\n";
    const auto read = Open(files / "flight.igc");
    ASSERT_EQ(read->NumeroPuntos(), 3);
    // A note before the first fix becomes a comment of the track, and one behind a fix names a
    // section there. Records that begin with LFLA are the recorder's own: they become neither, but
    // a copy in IGC keeps them.
    EXPECT_FALSE(read->puntos[0].DatosTramo());
    ASSERT_TRUE(read->puntos[1].DatosTramo());
    EXPECT_STREQ(read->puntos[1].DatosTramo()->Nombre, "PLTturned back");
    EXPECT_STREQ(read->comentarios, "A windy day");
    EXPECT_NE(Save(*read, "copy.igc").find("LFLA11095407RANGE 25500\r\n"), std::string::npos);
    EXPECT_THAT(Save(*read, "copy.gpx"), Not(HasSubstr("XR")));  // no namespace comes of its digits
}

TEST_F(TrackFiles, KeepTheRecordsOfAFlightWhosePointWasMoved) {
    const std::string before =
        "AFLA07\r\nHFDTE300518\r\nHFRHWHARDWAREVERSION:9\r\nLFLA11095407RANGE 25500\r\n"
        "C300518080000300518000102Task\r\nC0000000N00000000ETAKEOFF\r\n"
        "C4959230N01138790ESTART\r\nC4959230N01148790ETURN\r\nC0000000N00000000ELANDING\r\n"
        "I063638FXA3941ENL4246TAS4749OAT5050LAD5151LOD\r\nJ010810WDI\r\nF1109540102\r\n";
    const std::string fixes =
        "B1109554959230N01138790EA004480053001200312345-0548\r\nK110955270\r\nLFLA110955STATUS\r\n"
        "B1109564959230N01138800EA004480053001300412346-0659\r\nE110956PEV\r\n";
    const std::string moved = "B1109584959230N01138810EA004480053001300412346-0637\r\n";
    files.Set("flight.igc", before + fixes + moved + "GABC\r\n");
    const auto read = Open(files / "flight.igc");
    ASSERT_EQ(read->NumeroPuntos(), 3);
    read->puntos[2].Set_Pos(read->puntos[0].Coord);
    // Behind the L of its record this comment reads LFLA, like the recorder's own records, and
    // must still come back as a comment.
    read->comentarios = "FLAt land";
    read->TeModifique();
    const std::string saved = Save(*read, "copy.igc");
    // Starts behind the first line, the A record, and looks for the other header lines one at a
    // time, since the copy may have lines of its own between them.
    for (size_t at = before.find('\n') + 1, end; at < before.size(); at = end) {
        end = before.find('\n', at) + 1;
        EXPECT_THAT(saved, HasSubstr(before.substr(at, end - at)));
    }
    EXPECT_THAT(saved, HasSubstr(fixes));
    EXPECT_THAT(saved, HasSubstr("B1109584959230N01138790EA005300053001300412346-0600\r\n"));
    EXPECT_THAT(saved, Not(HasSubstr("GABC")));
    EXPECT_STREQ(LostInTrackFile(*read, "a.trk"), "what other programs have written");
    EXPECT_STREQ(Open(files / "copy.igc")->comentarios,
                 "FLAt land");  // the recorder's are no notes here either
}

TEST_F(TrackFiles, WindsThatTheProgramWorksOutAreNoLoss) {
    Registro.SetEdition(TRegistroUsuario::Edition::Ulsen);
    Fill();
    // Fill enters no air speed, so this one is the program's own work. It can be worked out again
    // and therefore neither counts as lost nor gets written as TAS.
    EXPECT_GT(track.puntos[9].VelAire(), 0);
    EXPECT_EQ(LostInTrackFile(track, "a.gpx"), "");
    EXPECT_THAT(Save(track, "a.igc"), Not(HasSubstr("TAS")));
    track.puntos[9].SetDerivedWind(5, 120);
    Save(track, "a.trk");
    EXPECT_EQ(LostInTrackFile(*Open(files / "a.trk"), "a.gpx"), "");
    Registro.SetEdition(TRegistroUsuario::Edition::Perdo);
    const auto read = Open(files / "a.trk");
    EXPECT_EQ(read->puntos[9].VelAire(), 0);
    EXPECT_EQ(read->puntos[9].VelViento(), 0);
    EXPECT_EQ(LostInTrackFile(*read, "a.gpx"), "");
}

TEST_F(TrackFiles, TellWhatTheirFormatCannotHold) {
    Fill();
    track.comentarios = "a walk";
    EXPECT_STREQ(LostInTrackFile(track, "a.plt"), "heart rates, cadences and temperatures, sections");
    const std::string fix = "$GPRMC,120000,A,4101.0000,N,00300.0000,E,,,050324,,*19\r\n";
    const auto receiver = Open("a.log", fix);
    EXPECT_STREQ(LostInTrackFile(*receiver, files / "a.log"),
                 "parts of the file that this program doesn't read");
    Save(*receiver, "b.log");
    EXPECT_STREQ(LostInTrackFile(*receiver, files / "b.log"), "");
    receiver->piloto = "Ann", receiver->ancho = 5;
    for (const auto& [name, lost] : {std::pair("a.trk", ""),
                                     {"a.igc", ""},
                                     {"a.plt", "details of the track"},
                                     {"a.kml", "times, details of the track, styles"}})
        EXPECT_STREQ(LostInTrackFile(*receiver, name), lost) << name;
    for (const auto& [entry, lost] :
         {std::pair("", ""), {"<extensions><phone>1</phone></extensions>", "details of waypoints"}})
        EXPECT_STREQ(
            LostInTrackFile(
                *Open("hut.gpx", std::string("<gpx><wpt lat='41' lon='3'><name>Hut</name>") + entry +
                                     "</wpt><trk><trkseg><trkpt lat='41' lon='3'/><trkpt lat='41.1' lon='3'/>"
                                     "</trkseg></trk></gpx>"),
                "hut.trk"),
            lost);
    // A point without a position that repeats a known time carries nothing of its own and may be
    // dropped silently. With an altitude it would be a loss.
    TPuntVol& pause = track.puntos.Anyade();
    pause.Set_Coord_PorDefecto();
    pause.Temps = track.puntos[0].Temps;
    EXPECT_STREQ(LostInTrackFile(track, "a.gpx"), "");
    pause.SetAltura(10);
    EXPECT_STREQ(LostInTrackFile(track, "a.gpx"), "points without a position");
}

TEST_F(TrackFiles, OfAReceiverHoldSeveralDays) {
    std::string log;
    const auto say = [&](const std::string& sentence) {
        int sum = 0;
        for (const char c : sentence) sum ^= c;
        char end[8];
        std::snprintf(end, sizeof end, "*%02X\r\n", unsigned(sum));
        log += "$" + sentence + end;
    };
    const std::string place = ",4101.0000,N,00300.0000,E,";
    for (const auto& [time, date] :
         {std::pair("100000", "050324"), {"100010", "050324"}, {"093000", "080324"}}) {
        say(std::string("GPGGA,") + time + place + "1,07,1.0,50.0,M,,M,,");
        say(std::string("GPRMC,") + time + ",A" + place + "1.0,90.0," + date + ",,");
    }
    const auto days = Open("days.log", log);
    ASSERT_EQ(days->NumeroPuntos(), 3);
    // From 10:00:10 to 09:30:00 is 1810 seconds back, and the date is three days later.
    EXPECT_NEAR(days->puntos[2].Temps - days->puntos[1].Temps, 3 * 86400 - 1810, 0.1);
}

TEST_F(TrackFiles, KeepWhatIsWrittenAtPointsWithoutAPosition) {
    Fill();
    for (const int i : {0, 1, 20, 21, 38, 39}) track.puntos[i].Coord = TPuntoCoord();
    for (const auto& [i, note] : {std::pair(0, "Sea"), {20, "Road"}, {38, "Home"}})
        track.puntos[i].CreateSectionData().Nombre = note;
    track.puntos[20].DatosTramo()->Color = 0x405060;
    for (const auto& [i, name] : {std::pair(0, "Beach"), {39, "Inn"}})
        track.puntos[i].Asocia_Icono_Descr("1", "", name);
    track.RecalculateTodo();

    Save(track, "a.gpx");
    const auto read = Open(files / "a.gpx");
    ASSERT_EQ(read->NumeroPuntos(), 34);
    // The point numbers shift by those dropped before them. Points 0 and 1 go, so Sea moves to
    // point 2, now 0. Points 20 and 21 go as well, so Road moves to point 22, now 22 - 4 = 18.
    EXPECT_STREQ(read->puntos[0].DatosTramo()->Nombre, "Sea");
    EXPECT_STREQ(read->puntos[18].DatosTramo()->Nombre, "Road");
    EXPECT_EQ(read->puntos[18].DatosTramo()->Color, TColorIG(0x405060));
    // No point with a position follows Home, so its text goes back to the start of the section
    // before, point 25, now 21.
    EXPECT_STREQ(read->puntos[21].DatosTramo()->Nombre, "Home");  // nothing else is left of that section
    EXPECT_STREQ(PointComment(read->puntos[0]), "Beach");
    EXPECT_STREQ(PointComment(read->puntos[33]), "Inn");
    EXPECT_STREQ(PointComment(track.puntos[0]), "Beach");
    for (const std::string name : {"a.tcx", "a.kml"}) {
        EXPECT_THAT(Save(track, name), testing::AllOf(HasSubstr("Beach"), HasSubstr("Inn"))) << name;
    }
}

TEST_F(TrackFiles, OfATrackWithoutAnyPositionAreRefusedWhereNothingWouldBeLeft) {
    for (int i = 0; i < 3; i++) {
        TPuntVol& point = track.puntos.Anyade();
        point.Set_Coord_PorDefecto();
        point.Temps = kNoon + i;
        point.SetHRMPulso(100);
    }
    // These formats keep a point by its position, so the file would be empty. Saving is refused
    // and must not leave a file behind.
    for (const std::string name : {"a.gpx", "a.plt", "a.log", "a.kml"}) {
        EXPECT_FALSE(track.GravateComo(files / name, error)) << name;
        EXPECT_THAT(Error(), HasSubstr("position"));
        EXPECT_FALSE(std::filesystem::exists((files / name).c_str()));
    }
    for (const std::string name : {"a.trk", "a.tcx"}) {
        Save(track, name);
        EXPECT_EQ(Open(files / name)->puntos[2].GetHRMPulso(), 100) << name;
    }
    // The distance is entered as 0, 50 and 100 metres, with no positions to measure it from, so a
    // format must store the figures to give back 100.
    for (int i = 0; i < 3; i++) track.puntos[i].Coord = TPuntoCoord(), track.puntos[i].DistAcum = 50 * i;
    track.TeModifique();
    for (const std::string name : {"b.trk", "b.tcx"}) {
        Save(track, name);
        EXPECT_EQ(Open(files / name)->distancia, 100) << name;
    }
    EXPECT_EQ(LostInTrackFile(track, "b.trk"), "");
    EXPECT_STREQ(LostInTrackFile(track, "b.igc"), "distances");
}

TEST_F(TrackFiles, GoOnGrowingWhenTheReceiversDateReplacesALaterOne) {
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        TVolGPS live;
        live.nombre = files / ("live." + extension);
        for (int i = 0; i < 5; i++) {
            // The first fix is dated three days ahead of the rest, so a point written already
            // turns out to be the latest.
            live.puntos.Anyade(Point(At(0, i * 20), i ? i : 3 * 86400));
            if (i % 2 == 0) {
                ASSERT_TRUE(live.GravateAppendReduciendo(error, 100)) << error.c_str();
            }
        }
        EXPECT_EQ(Open(live.nombre)->NumeroPuntos(), 5) << extension;
    }
}

// Later fixes are then sorted in before the first ones, and edits change what is written already.
TEST_F(TrackFiles, HoldARecordingAsItIsShownThoughTheClockWasAheadAndItWasEdited) {
    constexpr int kFixes = 1500, kAhead = 60, kPause = 300;
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        for (const int keep : {100, 100000}) {
            SCOPED_TRACE(extension + " " + std::to_string(keep));
            TVolGPS live;
            live.nombre = files / ("live." + extension);
            // The loop uses the name twice, and without this the second recording would be added
            // to the first.
            std::filesystem::remove(live.nombre.c_str());
            for (int i = 0; i < kFixes; i++) {
                // The first 60 fixes are an hour ahead. The whole recording lasts 25 minutes, so
                // they sort behind the others, and the fix with the pause moves from 300 to 240.
                TPuntVol fix = Point(At(0, i * 20), 42000 + i + (i < kAhead ? 3600 : 0));
                fix.Estado.joined = i != kPause;
                live.Anyade_Punto_Temps_cp(fix, 0);
                if (i % 50 != 49 && i != 0) continue;
                ASSERT_TRUE(live.GravateAppendReduciendo(error, keep)) << error.c_str();
            }
            const auto rises = [](const TVolGPS& track) {
                return std::ranges::is_sorted(track.puntos, {},
                                              [](const TPuntVol& p) { return p.Temps.segs; });
            };
            EXPECT_TRUE(Open(live.nombre)->NumeroPuntos() == kFixes && rises(*Open(live.nombre)));

            // Takes out one point near the end and changes the header, both of which the file has
            // already. It has to be rewritten with one point less, whether memory was thinned
            // (100) or not (100000).
            live.Elimina_Punto(live.NumeroPuntos() - 5, true);
            live.nombre_corto = "Home";
            live.color = 0x0000FF;
            live.MarkModified();
            ASSERT_TRUE(live.GravateAppendReduciendo(error, keep)) << error.c_str();
            const auto whole = Open(live.nombre);
            EXPECT_EQ(whole->NumeroPuntos(), kFixes - 1);
            if (extension == "trk") {
                EXPECT_THAT(Breaks(*whole), ElementsAre(kPause - kAhead));
                EXPECT_STREQ(whole->nombre_corto, "Home");
                EXPECT_EQ(whole->color, live.color);
            }
        }
    }
}

TEST_F(TrackFiles, GrowBesideAFileThatAnotherCopyRecordsInto) {
    TVolGPS live;
    live.nombre = files / "live.trk";
    for (const int first : {0, 50}) {
        for (int i = first; i < first + 50; i++) live.Anyade_Punto_cp(Point(At(0, i * 20), i));
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
        // Another writer adds a line between the two saves. The second one finds the file other
        // than it left it, so the recording goes on in a new file with the 50 points from before
        // and the 50 new ones.
        if (first == 0) std::ofstream(live.nombre.c_str(), std::ios::app) << "; theirs\r\n";
    }
    EXPECT_EQ(live.nombre, files / "live new.trk");
    EXPECT_EQ(Open(live.nombre)->NumeroPuntos(), 100);
    EXPECT_THAT(files.Lee("live.trk"), testing::EndsWith("; theirs\r\n"));
}

TEST_F(TrackFiles, AreContinuedByTheNextRecordingEvenAfterAPowerCut) {
    Fill();
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        SCOPED_TRACE(extension);
        const std::string text = Save(track, "a." + extension);
        TVolGPS next;
        next.nombre = files.Set("a." + extension,
                                text.substr(0, text.rfind(extension == "igc" ? "410105" : "41.0175")));
        FillStraight(next, 5, 100, 0, 50000);
        ASSERT_TRUE(next.GravateAppendReduciendo(error, 100)) << error.c_str();
        Save(next, "a." + extension);
        // The cut leaves 39 whole points, and the new recording adds 5.
        EXPECT_EQ(Open(next.nombre)->NumeroPuntos(), 44);
        EXPECT_EQ(Error(), "");
    }
}

TEST_F(TrackFiles, GrowByEachPointOnceAfterAFullDisk) {
    constexpr unsigned long kRoom = 100000;  // some of the new points still fit
    for (const std::string extension : {"trk", "igc", "gpx"}) {
        SCOPED_TRACE(extension);
        TVolGPS live;
        live.nombre = files / ("live." + extension);
        FillStraight(live, 50, 10, 0, 0);
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
        const std::string before = files.Lee("live." + extension);
        FillStraight(live, 4000, 10, 500, 500);
        {
            // The writing fails halfway. The file has to go back to what it was, or the second try
            // would add some points twice.
            const FullDisk full(kRoom);
            EXPECT_FALSE(live.GravateAppendReduciendo(error, 100000));
        }
        EXPECT_THAT(Error(), HasSubstr("File too large"));
        EXPECT_EQ(files.Lee("live." + extension), before);
        error = "";
        ASSERT_TRUE(live.GravateAppendReduciendo(error, 100000)) << error.c_str();
        EXPECT_EQ(Open(live.nombre)->NumeroPuntos(), 4050);
    }
}

TEST_F(TrackFiles, AreNamedByTheSettings) {
    FillStraight(track, 2, 100, 0, -86400);
    const auto named = [&](int naming, const char* onDevice) {
        Config->Tracks.Default_Naming_Track = naming;
        track.nombre = "";
        track.nombre_en_gps = onDevice;
        track.Set_Nombre_Nuevo(3, nullptr);
        return std::string(track.nombre.c_str());
    };
    Config->Tracks.Default_IGC_Name = "ABC";
    // A fixed offset keeps the date in the names from depending on the computer's time zone.
    track.Set_Hora_Local(0, false);
    // The short name gives the year's last digit, then month and day as one character each, with B
    // for 11 and E for 14, then x, the ABC from the settings and the number 3.
    EXPECT_EQ(named(2, "ACTIVE LOG"), "3BExABC3.TRK");
    EXPECT_TRUE(track.Verifica_Nombre_IGC_reducido());
    EXPECT_EQ(named(3, ""), "2023-11-14-VGP-ABC-03.TRK");
    // The slash would lead out of the folder, so it becomes a dash.
    EXPECT_EQ(named(5, "../x"), "..-x.TRK");
    for (TPuntVol& point : track.puntos) point.Temps = 0;  // a receiver that knows no date
    for (const int naming : {2, 3, 5})
        EXPECT_THAT(named(naming, ""), testing::MatchesRegex("Track [0-9]+.TRK"));
    track.puntos.Vacia();
    FillStraight(track, 2, 100, 0, -86400);

    TStringNomFitx name;
    Config->Tracks.AppendPreviousTrackTime = 600;
    Save(track, "2023-11-14-VGP-ABC-01.TRK");
    const TTempsLocal end(track.puntos.Last().Temps);
    // A new track that starts 700 seconds after the last one ended is past the limit of 600 and
    // gets the next number. After 500 seconds it continues the old file, and the call returns
    // false with that file's name.
    EXPECT_TRUE(Set_Nuevo_Nombre_Nuevo_IGC_Largo(name, files.Ruta().c_str(), end + TDifTemps(700)));
    EXPECT_EQ(name, files / "2023-11-14-VGP-ABC-02.TRK");
    EXPECT_FALSE(Set_Nuevo_Nombre_Nuevo_IGC_Largo(name, files.Ruta().c_str(), end + TDifTemps(500)));
    EXPECT_EQ(name, track.nombre);
}

}  // namespace
