/*
 * Opens made-up tracks, routes and waypoint files in the document of the fixture and checks how
 * its collections find, order, name, save and close them. Some tests stay in memory, while others
 * write files below raiz or the configured folders and read back what the document left there.
 * What the user would be told is gathered in messages, and what a reader reports in error. Several
 * tests build on their own earlier steps, so the order of the calls within them matters.
 */
#include "WithDocument.h"
#include "document/TDatosDiaCalendario.h"
#include "document/TLoadedElements.h"
#include "document/collections/TTablaProximidades.h"
#include "elements/fields/Fields.h"
#include "formats/FileReading.h"
#include "waypoints/WaypointTools.h"

namespace fs = std::filesystem;
using Collections = WithDocument;

TEST_F(Collections, KnowWhatIsOpenWithoutTouchingStalePointers) {
    EXPECT_TRUE(document->DatosVacio());
    TVolGPS& track = Open(NewTrack(raiz / "a.trk"));
    TBalizas& file = Open(new TBalizas);
    TBaliza& waypoint = AddWaypoint(file, "w", 2, 41);
    const TElementoGPS* point = &track.puntos[3];
    // Asked twice, so that an answer remembered from the first search has to agree with the search
    // itself.
    for (int again = 0; again < 2; again++) {
        EXPECT_TRUE(document->Verifica_Objeto(point));
        EXPECT_EQ(document->Busca_Waypoint(&waypoint), &waypoint);
    }
    EXPECT_EQ(document->Busca_TrackRuta(&track), &track);
    // An address of another kind gives null, not a wrong cast: a track is no waypoint file, and a
    // point of a track is no open waypoint.
    EXPECT_FALSE(document->Busca_Balizas(&track) || document->Busca_Waypoint(point) ||
                 document->DatosVacio());
    // Made with the open file as its argument but never added to it, so it must not count as open.
    const TBaliza stranger(&file);
    EXPECT_FALSE(document->Verifica_Objeto(&stranger));

    document->Tracks().Vacia();
    file.Elimina(0);
    // These addresses may lead to freed memory by now. They can be compared with what is open but
    // must not be followed.
    for (const TElementoGPS* gone : std::initializer_list<const TElementoGPS*>{point, &track, &waypoint})
        EXPECT_FALSE(document->Verifica_Objeto(gone));
}

TEST_F(Collections, TellFilesByTheirResolvedPath) {
    // The link leads back to the folder that holds it, so "link/data/../a.gpx" comes out as a.gpx
    // in raiz itself. Names that differ in case stay two files.
    fs::create_directory_symlink(raiz, raiz / "link");
    TVolGPS &small = Open(NewTrack(raiz / "a.gpx")), &capital = Open(NewTrack(raiz / "A.gpx"));
    const auto find = [&](const char* name) {
        return document->Busca_Elemento_GPS_nom((raiz / name).c_str());
    };
    EXPECT_EQ(find("link/data/../a.gpx"), &small);
    EXPECT_EQ(find("A.gpx"), &capital);
    // The name is changed in the element alone and the document isn't told, yet the next search
    // must go by the new name and forget the old one.
    small.nombre = (raiz / "b.gpx").c_str();
    EXPECT_FALSE(find("a.gpx"));
    EXPECT_EQ(find("b.gpx"), &small);
    // Taken out of the list directly; the other track moves up to position 0, and no search may
    // still lead to the removed one.
    document->Tracks().list.Elimina(0);
    EXPECT_FALSE(find("b.gpx"));
    EXPECT_EQ(document->Tracks().Pos_Vuelo(capital.nombre), 0);
}

TEST_F(Collections, OrderAndPaintTracks) {
    // Starts 12 hours and 20 seconds before noon, at 23:59:40 of the day before. Its five points
    // are 10 seconds apart, so it ends at 00:00:20 and belongs to two days.
    TVolGPS &live = Open(NewTrack("live.trk")), &old = Open(NewTrack("old.trk", 5, noon - 13 * 3600 + 3580));
    live.en_vivo = true;
    VectorP<TElementoGPS> painted(5, 5, false);
    document->GetElemsPintar(OBJ_Track, painted);
    // Opened first but painted after the other one, because it is live.
    EXPECT_EQ(&painted[1], &live);
    Open(NewTrack("drawn.trk", 1, noon - 48 * 3600));  // all of it at one time, so it can't be played
    EXPECT_EQ(document->Tracks().TrackMasAntiguo(), &old);
    // It is the first child already and can't go further up; one step down puts `old` in front.
    EXPECT_FALSE(document->Tracks().Desplaza_Orden_hijo(&live, -1));
    EXPECT_TRUE(document->Tracks().Desplaza_Orden_hijo(&live, 1));
    EXPECT_EQ(Children(document->Loaded())[0], &old);

    // The days below are counted in local time, so the zone is fixed. Calcula_Hora_Local has to
    // follow each change of TZ for the program to take it up.
    setenv("TZ", "UTC0", 1);
    Calcula_Hora_Local();
    // Thirteen hours ahead of UTC, noon on 1 June is 01:00 on 2 June, so this track counts for the
    // second and not for the first. The single point from 48 hours earlier falls on none of the
    // days asked for.
    live.Set_Hora_Local(-13 * 3600, false);  // where it was recorded, the next day has begun
    for (const auto& [day, tracks] : {std::pair{TTemps(2023, 5, 31, 0, 0, 0), 1},
                                      {{2023, 6, 1, 0, 0, 0}, 1},
                                      {{2023, 6, 2, 0, 0, 0}, 1},
                                      {{2023, 6, 3, 0, 0, 0}, 0}}) {
        TDatosDiaCalendario data;
        data.day = day;
        document->GetDatosDiaCalendario(data);
        EXPECT_EQ(data.objects.Numero(), tracks);  // `old` runs across midnight
    }
    unsetenv("TZ");
    Calcula_Hora_Local();
}

TEST_F(Collections, WaypointsBeyondTheEndOfATrackLieAlongIt) {
    const TVolGPS& track = Open(NewTrack("a.trk"));
    TBalizas& file = Open(new TBalizas);
    const TRectCoord& extent = track.extremos;
    // Just outside the north-east corner, where this track ends. It must still be found, and at
    // the last point, while a waypoint 0.1 away must not.
    AddWaypoint(file, "summit", extent.NE.x + 0.0001, extent.NE.y + 0.0001);
    AddWaypoint(file, "far", extent.NE.x + 0.1, extent.NE.y);
    TTablaProximidades along;
    along.document = document.get();
    along.Recalculate();
    VectorP<TBaliza> waypoints(10, 10, false);
    VectorS<int> points;
    along.GetWptsTrack(track, waypoints, points);
    ASSERT_EQ(waypoints.Numero(), 1);
    EXPECT_STREQ(waypoints[0].nombre, "summit");
    EXPECT_EQ(points[0], track.NumeroPuntos() - 1);
}

TEST_F(Collections, DroppedWaypointsMakeARoute) {
    TVecRutas& routes = document->Rutas();
    // The first waypoint finds no route and starts one; the second joins it, which leaves one
    // route with two waypoints.
    for (int i = 0; i < 2; i++) {
        TParamsInsertaHijo how;
        auto* waypoint = new TBaliza;
        waypoint->Coord = Place(2, 41 + i);
        EXPECT_TRUE(routes.Inserta_Hijo(*waypoint, how, error));
    }
    ASSERT_EQ(routes.Numero(), 1);
    EXPECT_EQ(routes[0].Numero(), 2);
    // Asking again must give the same route and not make another. It adds one to the collection,
    // which the count of 4 below includes.
    EXPECT_EQ(routes.GetRutaItinerary(), routes.GetRutaItinerary());

    auto* first = new TRuta;
    first->otherRoutes = std::make_unique<VectorP<TRuta>>();
    first->otherRoutes->Anyade(new TRuta);
    routes.Anyade(*first, 0);
    // The dropped route, the itinerary, `first` and the one it carried in otherRoutes: adding a
    // route brings its other routes into the collection too, with the collection as their parent.
    ASSERT_EQ(routes.Numero(), 4);
    EXPECT_EQ(routes[3].padre, &routes);

    // The cast chooses the Anyade of the base class, which makes the waypoint and returns it.
    TBaliza& read =
        static_cast<TBalizasBase&>(routes[3]).Anyade();  // with the name that the program would give next
    routes[3].Set_Nombre_porDefecto(read, "r");
    TakeBackDefaultName();
    TBaliza drawn;
    // The default name was taken back, so it could be given again. Names in use in another route
    // of the collection have to be passed over as well.
    first->Set_Nombre_porDefecto(drawn, "r");
    EXPECT_STRNE(read.nombre, drawn.nombre);
}

TEST_F(Collections, TheActiveFileIsSavedByItselfButNeverOverAnUnreadableOne) {
    const Path active = Path(Config->GetDirWpts()) / "Waypoints.wpt";
    // The fields are name, description, longitude, latitude and height; the move has no
    // description. Longitude goes from 2.5 to 2.6, and that is what must come back from the disk.
    DString add = "Summit,Top,2.5,41.5,1200", move = "Summit,2.6,41.5,1300";
    document->ExecVarnoGPSAPI_datos(12, add);
    document->ExecVarnoGPSAPI_datos(16, move);
    EXPECT_TRUE(document->SoloCargadoActiveWPT());
    EXPECT_TRUE(document->Guarda_Elementos_autoguardar());
    // Nothing has changed since the save before, so there is nothing to write.
    EXPECT_FALSE(document->Guarda_Elementos_autoguardar());
    document->Balizas().Vacia();
    ASSERT_EQ(document->BalizasUserA()->Numero(), 1);
    EXPECT_NEAR((*document->BalizasUserA())[0].Coord.Lon(), 2.6, 1e-6);
    EXPECT_TRUE(messages.empty());

    document->Balizas().Vacia();
    // The length is given because the text holds a zero byte, which would otherwise end it after
    // two characters.
    const std::string damaged("\1\2\0 no waypoints", 16);
    PutFile(active, damaged);
    document->ExecVarnoGPSAPI_datos(12, add);
    EXPECT_TRUE(document->Guarda_Elementos_autoguardar());
    // The unreadable file is kept under another name, byte for byte, before the new one takes its
    // place, and the user gets one message.
    EXPECT_EQ(Lee(active.parent_path() / "Waypoints damaged.wpt"), damaged);
    EXPECT_EQ(messages.size(), 1u);
}

TEST_F(Collections, TheLiveTrackGoesOnInItsFile) {
    const Path name = raiz / "live.trk";
    Save(NewTrack(name), name);
    bool created = false;
    TVolGPS* live = document->Crea_Track_MovingMap(name.c_str(), created);
    EXPECT_TRUE(created && live->en_vivo && live->NumeroPuntos() == 5);
    EXPECT_EQ(document->Crea_Track_MovingMap(name.c_str(), created), live);
    EXPECT_FALSE(created);
    // Closes the live track, so the next call has to go to the file again instead of finding it
    // open.
    document->Tracks().VaciaMovingMap();
    PutFile(name, "\1\2 no track");
    // A file that can't be read gives an empty track to go on with, and its old content stays
    // beside it under a new name.
    EXPECT_EQ(document->Crea_Track_MovingMap(name.c_str(), created)->NumeroPuntos(), 0);
    EXPECT_EQ(Lee(raiz / "live damaged.trk"), "\1\2 no track");
}

TEST_F(Collections, OnlyUnchangedFilesThatVanishedAreClosed) {
    Save(NewTrack("x"), raiz / "there.trk");
    // Of the four, one exists on disk. TeGuarde comes first, as the marks set below must outlast
    // it for the new and the changed track to be kept.
    for (const char* name : {"there.trk", "gone.trk", "new.trk", "changed.trk"})
        Open(NewTrack(raiz / name)).TeGuarde();
    document->Tracks()[2].bits.nuevo = true;
    document->Tracks()[3].TeModifique();
    document->Cierra_Elementos_Inexistentes();
    EXPECT_EQ(Names(document->Tracks()), "there.trk|new.trk|changed.trk");
}

TEST_F(Collections, DownloadedTracksAreBackedUpAndGetFreeNames) {
    VectorP<TVolGPS> downloaded;
    DString message;
    downloaded.Anyade(NewTrack(""));
    // With false the tracks are not wanted: the list is emptied and nothing is opened.
    document->Tracks().Integra_Tracks_Descargados(false, downloaded, message, nullptr);
    EXPECT_TRUE(!downloaded.Numero() && !document->Tracks().Numero());

    for (int i = 0; i < 101; i++) downloaded.Anyade(NewTrack("", 5 + i));
    // Has no points and is dropped, so 102 downloads give 101 tracks.
    downloaded.Anyade(NewTrack("", 0));
    document->Tracks().Integra_Tracks_Descargados(true, downloaded, message, nullptr);
    std::set<std::string> names;
    for (const TVolGPS& track : document->Tracks()) names.insert(track.nombre.c_str());
    EXPECT_EQ(names.size(), 101u);
    for (const TVolGPS& track : document->Tracks()) EXPECT_TRUE(track.Modificado());  // closing asks
    // The same track as the one made with i = 45, having 5 + 45 = 50 points from the same start.
    // Its backup exists already, so the folder stays at 101 files.
    downloaded.Anyade(NewTrack("", 50));
    document->Tracks().Integra_Tracks_Descargados(true, downloaded, message, nullptr);
    EXPECT_EQ(std::ranges::distance(fs::directory_iterator(docs / "VarnoGPS/backuptracks")), 101);
    EXPECT_EQ(message, "");

    // No folder can be made below /proc, so the backup fails; that has to be reported.
    Config->Directorios.Backup_Tracks = "/proc/none";
    TVolGPS& undated = *NewTrack("");
    for (TPuntVol& point : undated.puntos) point.Temps = 0;
    downloaded.Anyade(&undated);
    document->Tracks().Integra_Tracks_Descargados(true, downloaded, message, nullptr);
    EXPECT_GE(message.strstr("No backup"), 0);
    EXPECT_EQ(undated.Category(CAMPO_CategoryActivity)->valor, -1) << "nothing tells what was done";
}

TEST_F(Collections, ScriptsGetLocalMapsOnly) {
    TStringNomFitx file;
    TRectCoord area;
    // The spaces around the key and the value are cut off, and a map that is already a local file
    // needs no message.
    EXPECT_TRUE(document->DescargaMapa2006("Tipo=1| URLprivate = /m/a.rmap ", file, area, 1, ""));
    EXPECT_EQ(file, "/m/a.rmap");
    EXPECT_FALSE(document->DescargaMapa2006("Tipo=1|VersionVarno=900", file, area, 1, ""));
    EXPECT_FALSE(document->DescargaMapa2006("Tipo=2|DLLDownload=x", file, area, 1, ""));
    ASSERT_EQ(messages.size(), 2u);
    // The version asked for is written in hundredths, so 900 is shown as 9.00.
    EXPECT_TRUE(messages[0].ends_with(" (9.00)"));
}

TEST_F(Collections, RubbishIsNoTrackButAnEmptyOneIs) {
    // What a failed download leaves.
    constexpr const char* kPage = "\n<html><body>\nA page isn't here.\nGo home, or\nBack\n</body></html>";
    // Its lines, like those of the page, begin with A, B and G, letters that also begin good lines
    // such as "AXXX001", "B  UTF-8" and "G  WGS 84". The first letter alone therefore can't settle
    // the kind.
    constexpr const char* kMessage = "A page isn't here.\nWe are sorry.\nGo home, or\nBack\n";
    for (const auto& [name, text, opens] : {std::tuple("a.igc", "rubbish\n", false),
                                            {"a.rte", "rubbish\nmore", false},
                                            {"a.trk", "G  WGS 84\r\n", true},
                                            {"a.wpt", "B  UTF-8\r\nG  WGS 84\r\n\r\n", true},
                                            {"a.loc", "<?xml version='1.0'?>\n<loc version='1.0'/>", true},
                                            {"b.igc", "AXXX001\r\n", true},
                                            {"page.igc", kPage, false},
                                            {"page.trk", kPage, false},
                                            {"page.rte", kPage, false},
                                            {"page.wpt", kPage, false},
                                            {"page.loc", kPage, false},
                                            {"page.aprs", kPage, false},
                                            {"page.hrm", kPage, false},
                                            {"row.trk", "<html>\nThe page isn't here\n</html>\n", false},
                                            {"told.igc", kMessage, false},
                                            {"told.trk", kMessage, false},
                                            {"told.rte", kMessage, false},
                                            {"told.wpt", kMessage, false}}) {
        PutFile(raiz / name, text);
        const TStringNomFitx file((raiz / name).c_str());
        VectorP<TElementoGPS> read;
        // Cleared for each file, or the complaint about one would be taken for that of the next.
        error = "";
        EXPECT_EQ(ReadFile(TipoExtension(file), file, nullptr, read, error, nullptr), opens) << name;
        // The position must be above zero: the phrase comes after some other text in the message,
        // not at its start.
        EXPECT_EQ(error.strstr("of another kind than its name says") > 0, !opens) << error.c_str();
    }
}
