// Opening and closing files, and workspaces.
#include <gmock/gmock.h>
#include <sys/stat.h>

#include <fstream>
#include <future>
#include <sstream>

#include "base/threads/TProcesosLentos.h"
#include "document/TPerfil.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "drawing/imagefiles/TDibIGformat.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/io/FileStamps.h"
#include "formats/FileReading.h"
#include "formats/SportNames.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "navigation/fleet/TControlFlota.h"
#include "navigation/mobile/TDatosMovilMovingMap.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "support/KillWriter.h"
#include "support/Mutations.h"
#include "support/TestServer.h"
#include "view/ViewAnimator.h"
#include "view/WithController.h"
#include "view/commands/Edits.h"
#include "view/commands/FileCommands.h"
#include "view/commands/NumberedInterface.h"
#include "view/commands/Web.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/NewFiles.h"
#include "view/files/Saving.h"
#include "view/files/UnsavedChanges.h"
#include "view/tools/Insertion.h"
#include "view/tools/Removals.h"

// Drives the view with small files that the tests write into docs, and checks what is opened,
// shown, saved, closed, undone and brought back at the next start. A test sets answer before the
// call that may ask, then looks at document, at the disk and at messages, which gathers questions
// as well as failures. A log-out is played by SaveAutomaticWorkspace and KeepUnsavedChanges, an
// ordinary end by Clear_All_b(true), and Launch plays the start that follows. Work that the view
// has posted waits until RunPosted. After a Launch the tests look elements up anew by name or
// index and don't use references from before it.
class ViewFiles : public WithController {
protected:
    // Start alone gives a view without the automatic workspace, which Carga_AutoOpen then opens.
    // Tests that must not get the files of the former run call Start instead. The flag that
    // Carga_AutoOpen hands back is ignored here.
    void Launch() {
        Start();
        bool close = false;
        view->Carga_AutoOpen(close);
    }
    // Holds for a track that runs from south to north, since the first point is taken as the lower
    // end and pixel rows count downwards. Both ends must lie within the height and span more than
    // two thirds of it: with 600 rows, more than 400. A track of one point spans 0 and gives
    // false, an empty one must not be passed. The width isn't looked at.
    bool FillsTheWindow(const TVolGPS& track) {
        const TPointIG south = Pixel(track.puntos[0].Coord),
                       north = Pixel(track.puntos[track.puntos.Numero() - 1].Coord);
        return north.y >= 0 && south.y <= kHeight && south.y - north.y > kHeight * 2 / 3;
    }
};

// With no workspace to open, a start brings up the world map, marked as backdrop and centred on
// 0,0. The first track must then fill the window although the world stays open behind it.
TEST_F(ViewFiles, ANewcomerSeesTheWorldAndThenHisTrack) {
    Launch();
    ASSERT_TRUE(document->Mapas().HayChart());
    EXPECT_TRUE(document->Mapas().Primario()->backdrop);
    EXPECT_NEAR(Pixel(Place(0, 0)).x, kWidth / 2, 5);
    EXPECT_LT(Pixel(Place(170, 0)).x, kWidth);
    Paint("world");
    TVolGPS& track = Show<TVolGPS>(SavedTrack("walk.gpx"));
    EXPECT_TRUE(FillsTheWindow(track));
    Paint("first-track");
    // The scale is changed before VerTodo, or the fit from the round before would still stand and
    // prove nothing. If the world were counted among what is to be seen, the track would shrink to
    // a speck and FillsTheWindow would fail, whichever value the flag has.
    for (const bool fromProgram : {true, false}) {  // the world doesn't count
        document->Mapas().Busca_Mapa(BUILD_DATA "/maps/World.mpvf")->backdrop = fromProgram;
        view->ZoomFora(nullptr, true, 10, -1);
        view->VerTodo(false, false);
        EXPECT_TRUE(FillsTheWindow(track)) << fromProgram;
    }
    // The view no longer fits, so opening a second track has to fit it again and can't rely on
    // what the first one left.
    view->ZoomFora(nullptr, true, 0.2f, -1);
    EXPECT_TRUE(FillsTheWindow(Show<TVolGPS>(SavedTrack("another.gpx"))));
    EXPECT_TRUE(messages.empty());
}

// Five grids are to be converted and the user has named a.hdr alone. That one is replaced without
// a question. For the others the old files beside them matter: c.HDR and d.dem would be
// overwritten and are asked about, b.mpv is not mentioned, and e.prj makes its grid take another
// name.
TEST_F(ViewFiles, FilesThatTheUserHasNotNamedAreReplacedOnlyWhenHeAgrees) {
    Start();
    for (const char* name : {"a.hdr", "b.mpv", "c.HDR", "d.dem", "e.prj"})
        std::ofstream(docs / name) << "old";
    const auto in = [&](const char* name) { return TStringNomFitx((docs / name).c_str()); };
    // The second value is the number of conversions that are left. No drops c and d, so 5 - 2 = 3
    // remain; Yes keeps all 5.
    for (const auto& [reply, left] : {std::pair(ANSWER_No, 3u), {ANSWER_Yes, 5u}}) {
        FilesToMake job;
        // The plan is made anew in each round because AskBeforeReplacing takes the refused
        // conversions out of it.
        job.files =
            FilesToMake::Plan({in("a.asc"), in("b.asc"), in("c.asc"), in("d.asc"), in("e.asc")}, in("a.hdr"));
        EXPECT_EQ(job.files.back().target, in("e-2.hdr"));  // the projection file is the grid's own
        answer = reply;
        AskBeforeReplacing(job);
        EXPECT_EQ(job.files.size(), left);
        // One question lists both files, each on its own line. c.HDR is found though its ending is
        // in capitals, and the question gives the name as it is on the disk.
        EXPECT_THAT(messages.back().c_str(), testing::EndsWith("\n\nc.HDR\nd.dem"));
    }
    EXPECT_EQ(messages.size(), 2u);
}

// The track lies between 60 and 50 degrees west, the route between 100 and 120 east, so the box
// round them encloses the walk near 2 east that is in sight. A test whether that box meets the
// view would say yes though nothing of the file is visible. Hence one point of the track and one
// of the route are looked for.
TEST_F(ViewFiles, AJourneyRoundTheViewIsShown) {
    Launch();
    Show<TVolGPS>(SavedTrack("walk.gpx"));
    std::ofstream(docs / "far.gpx") << R"(<gpx version="1.1"><trk><trkseg><trkpt lat="-40" lon="-60"/>)"
                                    << R"(<trkpt lat="60" lon="-50"/></trkseg></trk><rte><rtept lat="60" )"
                                    << R"(lon="100"/><rtept lat="-30" lon="120"/></rte></gpx>)";
    view->Abre_Archivo((docs / "far.gpx").c_str(), nullptr, nullptr, OPEN_MakeVisible);
    for (const TPuntoCoord& place : {Place(-60, -40), Place(100, 60)})
        EXPECT_TRUE(view->idc.Punto_Visible(Pixel(place), 0));
}

// The first file lies where the view already is, the second reaches from 1 to 3 degrees east and
// from 40 to 42 north. The view must not stay put because one of them is visible: both corners of
// the second have to come into sight.
TEST_F(ViewFiles, FilesOpenedTogetherAreAllShownThoughOneIsInSight) {
    Launch();
    Show<TVolGPS>(SavedTrack("walk.gpx"));
    std::ofstream(docs / "far.gpx")
        << R"(<gpx version="1.1"><wpt lat="40" lon="1"/><wpt lat="42" lon="3"/></gpx>)";
    VectorS<TStringNomFitx> names;
    names.Anyade(SavedTrack("same place.gpx"));
    names.Anyade((docs / "far.gpx").c_str());
    view->Abre_Archivos(names, nullptr, OPEN_MakeVisible);
    for (const TPuntoCoord& place : {Place(1, 40), Place(3, 42)})
        EXPECT_TRUE(view->idc.Punto_Visible(Pixel(place), 0));
}

// Opening has to show the element and all that it hangs from, for a hidden parent would hide it
// too. The second round opens a file that is open already, which must reveal it just as the first
// reading did.
TEST_F(ViewFiles, WhatOneOpensIsSeenThoughItsKindWasHidden) {
    for (const TStringNomFitx& name :
         {SavedTrack("walk.trk"), SavedWaypoints("huts.wpt"), TStringNomFitx(BUILD_DATA "/maps/World.mpvf")})
        for (const char* when : {"first", "again"}) {
            // A collection may have no node in the tree, so the pointer is tested first.
            for (const DocumentCollection& kind : document->Collections())
                if (kind.node) kind.node->Modifica_Visible(false);
            // Goes up through padre to the root, so that a parent which stayed hidden fails the
            // test and not only a hidden element.
            for (const TElementoGPS* e = &Show<TElementoGPS>(name); e; e = e->padre)
                EXPECT_TRUE(e->bits.visible) << name.c_str() << when;
        }
}

// Neither Start nor Launch is called, so no map is open. Painting must cope with that, and the
// first track must still find a view that can be fitted to it.
TEST_F(ViewFiles, WithoutAMapABlankOneLiesBehind) {
    EXPECT_TRUE(view->Visor2DVacio());
    Paint();
    EXPECT_TRUE(FillsTheWindow(Show<TVolGPS>(SavedTrack("walk.trk"))));
}

// The list holds a.trk twice, a file that can't be read and one that doesn't exist. The result is
// the first element opened, one track in the document, and a single message that names both
// failures.
TEST_F(ViewFiles, AFileIsOpenedOnceAndFailuresShareOneMessage) {
    std::ofstream(docs / "bad.gpx") << "nonsense";
    VectorS<TStringNomFitx> names;
    for (const TStringNomFitx& name :
         {SavedTrack("a.trk"), SavedTrack("a.trk"), TStringNomFitx((docs / "bad.gpx").c_str()),
          TStringNomFitx((docs / "gone.trk").c_str())})
        names.Anyade(name);
    TElementoGPS* const first = view->Abre_Archivos(names);
    ASSERT_EQ(messages.size(), 1u);
    EXPECT_NE(messages[0].find("bad.gpx"), std::string::npos);
    EXPECT_NE(messages[0].find("gone.trk"), std::string::npos);
    // The same pointer proves that the open element is handed back; a second reading would give
    // another one.
    EXPECT_EQ(view->Abre_Archivo(names[0]), first);
    EXPECT_EQ(document->Tracks().Numero(), 1);
}

// Each file holds the same word, so the differing answers can come only from the names. A refusal
// is to tell the user what the file is and what he can do with it instead.
TEST_F(ViewFiles, ARefusalSaysWhy) {
    for (const auto& [name, text] :
         {std::pair{"plan.dxf", "plan.dxf: No plug-in for DXF files is installed."},
          {"egg.wrl",
           "egg.wrl is an object for the 3D view, such as an icon. It holds no map, track or waypoints."},
          {"N42E001.hgt.zip", "N42E001.hgt.zip is an archive. Unpack it, and open what it holds."},
          {"huts.csv",
           "huts.csv is a table. For waypoints choose Data, Waypoints, Import waypoints from text; "
           "for a track, Data, Tracks, Import tracks."},
          {"land.osm.pbf",
           "land.osm.pbf is a packed extract of OpenStreetMap. Unpack it to a file that ends in .osm, and "
           "open "
           "that. The program osmium does so: osmium cat map.osm.pbf -o map.osm"},
          {"capabilities.xml", "Unknown kind of file: capabilities.xml"}}) {
        std::ofstream(docs / name) << "text";
        // Without this the message of the file before would still be there, and the comparison
        // with a list of exactly one text would fail.
        messages.clear();
        EXPECT_FALSE(view->Abre_Archivo((docs / name).c_str()));
        EXPECT_EQ(messages, std::vector<std::string>{text});
    }
    // Opening a pipe for reading normally waits until somebody writes into it, and the link to
    // /dev/zero never comes to an end. Either would hang the program if it were read like an
    // ordinary file, so both must be turned down with a message.
    ASSERT_EQ(mkfifo((docs / "pipe.gpx").c_str(), 0600), 0);  // nobody writes into it
    std::filesystem::create_symlink("/dev/zero", docs / "endless.igc");
    for (const std::string name : {"pipe.gpx", "endless.igc"}) {
        messages.clear();
        EXPECT_FALSE(view->Abre_Archivo((docs / name).c_str()));
        EXPECT_EQ(messages, std::vector<std::string>{name + ": The file can't be read."});
    }
}

// Each map is sound but for one thing: a projection that isn't known, a missing picture, an
// unknown datum or a newer kind of bitmap. The message has to name that thing and must not put it
// down to a damaged file.
TEST_F(ViewFiles, AMapThatLacksSomethingIsNotCalledDamaged) {
    // The first text stops right after "Projection=" and ozi stops before its projection line, so
    // each case below goes on with the part that it is about.
    const std::string start = "VarnoGPS MAP File\n<Header>\nCoordinates=1\nDatum=WGS 84\nProjection=",
                      end = "</Map>\n<Calibration>\nP0=0,0,A,42,1\nP1=9,9,A,41,2\n</Calibration>\n",
                      ozi =
                          "OziExplorer Map Data File Version 2.2\nc\nc.png\n1 ,Map Code,\n"
                          "WGS 84,WGS 84,0,0,WGS 84\nReserved 1\nReserved 2\nMagnetic Variation,,,E\n";
    constexpr const char* kUnknown = "The map's projection isn't known";
    // Together 2 + 136 = 138 bytes: the 14 of the bitmap's file header and the 124 of its newer
    // information header. Byte 10 gives where the pixels start, 138, and byte 14 the size of the
    // second header. 138 exceeds a signed char, but the stored bits are those of the unsigned
    // value.
    std::string newBmp = "BM" + std::string(136, 0);
    newBmp[10] = char(138), newBmp[14] = 124;
    // The file beside it gives the bitmap a position on earth, so that it is taken for a map.
    std::ofstream(docs / "e.bpw") << "0.001\n0\n0\n-0.001\n2\n42\n";
    // In the fourth case the datum line comes after the one in the common text, and the message
    // about Atlantis shows that the later line is heeded.
    for (const auto& [name, content, text] :
         {std::tuple{"a.imp", start + "99,Bonne\n</Header>\n<Map>\nBitmap=a.png\n" + end, kUnknown},
          {"b.map", ozi + "Map Projection,Bonne,PolyCal,No\n", kUnknown},
          {"c.imp", start + "1,Latitude/Longitude,\n</Header>\n<Map>\nBitmap=gone/c.png\n" + end,
           "File not found: gone/c.png"},
          {"d.imp", start + "1,Latitude/Longitude,\nDatum=Atlantis\n</Header>\n<Map>\nBitmap=a.png\n" + end,
           "d.imp: Unknown datum: Atlantis"},
          {"e.bmp", newBmp, "e.bmp: It is of a newer kind. Save the picture as PNG"}}) {
        std::ofstream(docs / name) << content;
        messages.clear();
        EXPECT_FALSE(view->Abre_Archivo((docs / name).c_str()));
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr(text)));
    }
}

// Each grid needs a file dialog. While a dialog is open its loop goes on handling posted work, so
// the request for the second grid could come up inside the first dialog.
TEST_F(ViewFiles, WhatSeveralFilesAskForIsAskedOneAfterTheOther) {
    VectorS<TStringNomFitx> names;
    for (const char* name : {"a.asc", "b.asc"}) {
        std::ofstream(docs / name)
            << "ncols 2\nnrows 2\nxllcorner 1\nyllcorner 42\ncellsize 0.01\n1 2\n3 4\n";
        names.Anyade((docs / name).c_str());
    }
    std::vector<std::string> steps;
    // Stands in for the dialog: it notes the name proposed, runs what is posted, and notes that it
    // closes. Were the second dialog opened from within the first, the steps would read a, b,
    // closed, closed.
    NomArchivos_SetCallbackFileOpen([&](const TOpenFileNameVarno& dialog) {
        steps.emplace_back(dialog.nombre.nom_fitx_ext().View());
        RunPosted();  // as the dialog's own loop does
        steps.emplace_back("closed");
    });
    view->Abre_Archivos(names);
    while (!view->posted.empty()) RunPosted();
    // The callback refers to local variables and is held outside the test, so it has to go before
    // they do.
    NomArchivos_SetCallbackFileOpen({});
    EXPECT_THAT(steps, testing::ElementsAre("a", "closed", "b", "closed"));
}

// A start that was cut short might have been brought down by a file of the workspace, so it is
// tried once more and then left alone. A start that is still going on in another copy of the
// program must not count as such a failure.
TEST_F(ViewFiles, AStartThatWasCutShortIsTriedOnceMoreAndOneThatIsUnderWayOpensForOthers) {
    Show<TVolGPS>(SavedTrack("walk.gpx"));
    SaveAutomaticWorkspace(*view);
    // Tells whether a start opened the workspace: its one track is there or it isn't.
    const auto opensIt = [&] {
        Launch();
        return document->Tracks().Numero() == 1;
    };
    for (int start = 1; start <= 2; start++) {
        EXPECT_TRUE(opensIt());
        // Takes the mark of the running start out of the tool and holds it until the end of the
        // round, so that the next Launch doesn't close it. Meanwhile the start counts as under
        // way, and three others open the workspace. When the variable goes, the start was cut
        // short: once after round 1, again after round 2, and the next Launch opens nothing.
        const auto underWay = std::move(view->Tool<AutomaticSaving>().starting);
        for (int other = 1; other <= 3; other++) EXPECT_TRUE(opensIt());
    }
    EXPECT_FALSE(opensIt());
}

// Two copies of the program change the same file in different ways, and the second also draws a
// track that was never saved. Both changes and the new track have to be there at the next start,
// still unsaved, and the kept copies may go only when the files have been written.
TEST_F(ViewFiles, WhatWasNotSavedAtALogOutComesBackUnsavedUntilItIs) {
    const TStringNomFitx name = SavedTrack("walk.gpx");
    for (const char* title : {"Over the pass", "By the river"}) {  // in two copies of the program
        // Start and not Launch, so that the second copy reads walk.gpx from the disk and doesn't
        // get the first one's change.
        Start();
        TVolGPS& walk = Show<TVolGPS>(name);
        walk.nombre_corto = title;
        walk.TeModifique();
        if (*title == 'B') AddNewFile(*view, std::unique_ptr<TElementoGPS>(NewTrack(docs / "drawn.trk")));
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
    }

    Launch();
    // The names of the copies begin with the process id. A folder that bears the name of one copy
    // makes the writing of that copy fail, while the others are written as usual.
    const auto unsaved = std::filesystem::path(TStringNomFitx::Ret_Path_AppData().c_str()) / "unsaved";
    // One that can't be written keeps its former copy, and only that one.
    std::filesystem::create_directory(unsaved / (std::to_string(getpid()) + "-4.gpx"));
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    std::filesystem::remove(unsaved / (std::to_string(getpid()) + "-4.gpx"));

    Launch();
    // The first walk gets the file's name back. The second finds it taken and becomes walk-2.gpx,
    // so neither change covers the other.
    ASSERT_EQ(Names(document->Tracks()), "Over the pass|By the river|drawn.trk");
    EXPECT_EQ(document->Tracks().ElemN(1)->nombre.nom_fitx_ext(), "walk-2.gpx");
    for (int i = 0; i < 3; i++) {
        TElementoGPS& track = *document->Tracks().ElemN(i);
        EXPECT_TRUE(track.Modificado());
        // Index 0 has its file on the disk; walk-2.gpx and drawn.trk have never been written and
        // therefore count as new.
        EXPECT_EQ(track.bits.nuevo, i > 0);
        ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo(TStringNomFitx(track.nombre), track));
    }
    // Now that each of the three has been saved the copies have served their purpose, and the
    // folder must be left empty.
    DropSavedCopies(*view);
    EXPECT_TRUE(std::filesystem::is_empty(unsaved));
    EXPECT_TRUE(messages.empty());
}

// Three waypoints hang on the track: one read from the file, one inserted as a child, one made on
// the last point. Each has to come back on the same point, from a kept copy as well as from the
// saved file.
TEST_F(ViewFiles, AllWaypointsOfATrackOutlastALogOutWhereverTheyLie) {
    Launch();
    std::ofstream(docs / "tour.gpx") << "<gpx version='1.1'><wpt lat='41.0003' lon='2'><name>hut</name></wpt>"
                                        "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='41.002' lon='2'/>"
                                        "<trkpt lat='41.004' lon='2'/></trkseg></trk></gpx>";
    const TStringNomFitx name = (docs / "tour.gpx").c_str();
    auto& tour = Show<TVolGPS>(name);
    TBalizas huts;
    AddWaypoint(huts, "well", 2, 41.0004).SetSubString(TBaliza::Description, "dry in July");
    TParamsInsertaHijo atEnd;
    DString ignored;
    ASSERT_TRUE(tour.Inserta_Hijo(huts, atEnd, ignored));
    TPuntVol& last = tour.puntos.Last();
    // The waypoint belongs to the last point, but its place is moved to where the first one is
    // nearest. If it were attached again by distance alone, it would come back on index 0 and not
    // on the last point.
    last.Asocia_Icono_Descr("", "cave");
    last.Baliza()->Coord =
        Place(2.02, 41);  // farther off than any is attached, and nearest to the first point
    tour.TeModifique();
    // Maps the name of each waypoint to the index of the point that holds it. It fetches the track
    // by its file name, so it can be used again after a Launch. Waypoints of the same name would
    // fall together, hence the three different ones.
    const auto places = [&] {
        std::map<std::string, int> points;
        const auto& track = Show<TVolGPS>(name);
        for (int i = 0; i < track.NumeroPuntos(); i++)
            if (const TBaliza* waypoint = StoredWaypoint(track.puntos[i]))
                points[waypoint->nombre.c_str()] = i;
        return points;
    };
    const auto before = places();
    ASSERT_EQ(before.size(), 3u);
    const auto logOut = [&] {
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
    };
    logOut();
    Launch();
    EXPECT_EQ(places(), before);
    // The saved file must give the waypoints their own latitudes, 41.0003 and 41.0004, and not
    // those of the track points that they hang on.
    ASSERT_TRUE(view->SaveFile(Show<TVolGPS>(name)));
    for (const char* place :
         {"<wpt lat=\"41.0003", "<wpt lat=\"41.0004"})  // where other programs look for them
        EXPECT_THAT(Lee(docs / "tour.gpx"), testing::HasSubstr(place));
    Launch();
    EXPECT_EQ(places(), before);

    Show<TVolGPS>(name).TeModifique();
    logOut();
    const auto unsaved = std::filesystem::path(TStringNomFitx::Ret_Path_AppData().c_str()) / "unsaved";
    for (const auto& file : std::filesystem::directory_iterator(unsaved))
        if (std::string copy = Lee(file.path()); file.path().extension() == ".gpx") {
            // Cuts the first two letters of "onpoint", which leaves "point" and so no longer
            // matches. Each pass shortens the text, so the loop ends.
            for (size_t at; (at = copy.find("onpoint")) != copy.npos;) copy.replace(at, 2, "");
            std::ofstream(file.path()) << copy;  // as an older version wrote it
        }
    Launch();
    // Without that mark the former points can't be told for certain, so only the number of
    // waypoints is compared here, not the places.
    EXPECT_EQ(places().size(), before.size());
}

// The user's own list saves itself, but its file format has no room for the GPX type of a
// waypoint. Such a list needs a kept copy as well, both at an orderly log-out and when the power
// fails without warning.
TEST_F(ViewFiles, NewWaypointsThatTheirFileCannotHoldOutlastALogOutAndAPowerCut) {
    const auto unsaved = std::filesystem::path(TStringNomFitx::Ret_Path_AppData().c_str()) / "unsaved";
    Launch();
    AddWaypoint(*document->BalizasUserA(), "hut", 2, 41);
    (*document->BalizasUserA())[0].SetSubString(TBaliza::GpxType, "user");  // by another program
    document->BalizasUserA()->TeModifique();
    // At a log-out all three steps run. After a power cut there is only what
    // KeepWhatCannotSaveItself had written while the program was running.
    const auto logOut = [&] {
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        SaveWhatSavesItself(*view);
    };
    // The order puts a log-out between two power cuts, so each way of keeping the list is also
    // tried on a list that came back from the other.
    for (const bool powerCut : {true, false, true}) {
        SCOPED_TRACE(powerCut);
        powerCut ? KeepWhatCannotSaveItself(*view) : logOut();
        Launch();
        ASSERT_EQ(document->BalizasUserA()->Numero(), 1);
        EXPECT_STREQ((*document->BalizasUserA())[0].GetSubString(TBaliza::GpxType), "user");
        // It must stay marked as changed at each return; otherwise the next round would have no
        // reason to keep it and the type would be lost.
        EXPECT_TRUE(document->BalizasUserA()->Modificado());
    }
    (*document->BalizasUserA())[0].SetSubString(TBaliza::GpxType, "");
    // Without the type the file can hold the whole list. Saving it makes the copy needless, so the
    // folder must be empty, and the next start must find the waypoint once, not once in the file
    // and once in a copy.
    document->BalizasUserA()->TeModifique();
    logOut();
    EXPECT_TRUE(std::filesystem::is_empty(unsaved));
    Launch();
    EXPECT_EQ(document->BalizasUserA()->Numero(), 1);
    EXPECT_TRUE(messages.empty());
}

// Removing all that a file held is a change like any other. An empty list, route, track or set
// must come back empty, not filled again from the file on the disk, and an empty copy must not be
// taken for one that can't be read.
TEST_F(ViewFiles, WhatWasEmptiedBeforeALogOutComesBackEmpty) {
    Launch();
    std::ofstream(docs / "hut.gpx") << R"(<gpx version="1.1"><wpt lat="47" lon="9"/></gpx>)";
    std::ofstream(docs / "way.gpx") << R"(<gpx version="1.1"><rte><rtept lat="47" lon="9"/></rte></gpx>)";
    Show<TBalizas>((docs / "hut.gpx").c_str()).ClearWaypoints();
    Show<TRuta>((docs / "way.gpx").c_str()).ClearWaypoints();
    Show<TVolGPS>(SavedTrack("walk.gpx")).puntos.Vacia();
    const std::string tour = "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    std::ofstream(docs / "tours.gpx") << R"(<gpx version="1.1">)" << tour << tour << "</gpx>";
    Show<TConjuntoElemsGPS>((docs / "tours.gpx").c_str()).Vacia();
    Show<TBalizas>(SavedWaypoints("huts.upt")).ClearWaypoints();
    const std::string names[] = {"hut.gpx", "way.gpx", "walk.gpx", "tours.gpx", "huts.upt"};
    // Emptying alone doesn't mark the elements here, so each is looked up by its file name and
    // marked as changed; otherwise no copy would be kept.
    for (const std::string& name : names) view->Busca_Elemento_GPS_nom((docs / name).c_str())->TeModifique();
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    Launch();
    EXPECT_THAT(messages, testing::IsEmpty());
    for (const std::string& name : names) {
        TElementoGPS* const back = view->Busca_Elemento_GPS_nom((docs / name).c_str());
        ASSERT_TRUE(back) << name;
        const auto* const track = dynamic_cast<const TVolGPS*>(back);
        // For a track the points are counted, for the other kinds the members.
        EXPECT_EQ(track ? track->NumeroPuntos() : back->Numero(), 0) << name;
        EXPECT_TRUE(back->Modificado()) << name;
        EXPECT_TRUE(ElemsIO.Guarda_Elemento_Directo(TStringNomFitx(back->nombre), *back)) << name;
    }
    // The emptied elements have now been written to their files. Another start has to open these
    // empty files without a complaint.
    SaveAutomaticWorkspace(*view);
    Launch();
    EXPECT_THAT(messages, testing::IsEmpty());
    for (const std::string& name : names) EXPECT_TRUE(view->Busca_Elemento_GPS_nom((docs / name).c_str()));
}

// The set is given what GPX has no place for: points without a position and a line drawn between
// two waypoints of a route. The copy that is kept has to hold these for members of a set too.
TEST_F(ViewFiles, WhatGpxCanNotHoldOutlastsALogOutWithinASet) {
    const std::string tour = "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    std::ofstream(docs / "tours.gpx") << "<gpx version='1.1'>" << tour << tour << "</gpx>";
    auto& set = Show<TConjuntoElemsGPS>((docs / "tours.gpx").c_str());
    // A point of GPX must have a latitude and a longitude. These get a default coordinate, and
    // would drop out if the copy went through GPX alone.
    for (TPuntVol& point : dynamic_cast<TVolGPS&>(*set.ElemN(0)).puntos) point.Coord = TPuntoCoord();
    auto* const route = new TRuta;
    for (const double latitude : {41, 42}) route->Anyade_coord(Place(latitude, 2), "");
    auto* const way = new TPolilineaCoords;
    for (const double latitude : {41.0, 41.5, 42.0}) way->AddVertex(Place(latitude, 2));
    route->Inserta_Polilinea(way, 0, false);
    TParamsInsertaHijo atEnd;
    ASSERT_TRUE(set.Inserta_Hijo(*route, atEnd, error));
    set.TeModifique();
    // The workspace isn't saved, so the set can come back only through its kept copy.
    KeepUnsavedChanges(*view);
    Launch();
    TElementoGPS* const back = view->Busca_Elemento_GPS_nom((docs / "tours.gpx").c_str());
    // The two tracks of the file and the added route make three members, the route last.
    ASSERT_TRUE(back && back->Numero() == 3);
    EXPECT_EQ(dynamic_cast<TVolGPS&>(*back->ElemN(0)).NumeroPuntos(), 2);
    EXPECT_TRUE(dynamic_cast<TRuta&>(*back->ElemN(2)).HayPolilinea_Tras_wpt(0));
}

// Another program's comment is carried along with the route. It must survive the log-out also in
// copies whose name has no ending, or the ending of a format that couldn't hold it.
TEST_F(ViewFiles, WhatOtherProgramsWroteOutlastsALogOutWhateverTheFilesName) {
    std::ofstream(docs / "plan.gpx") << "<gpx version='1.1'><rte><name>Plan</name><cmt>by bus</cmt>"
                                        "<rtept lat='41' lon='2'/><rtept lat='42' lon='2'/></rte></gpx>";
    const TRuta& plan = Show<TRuta>((docs / "plan.gpx").c_str());
    const std::string names[] = {"Plan", "plan.rte"};  // as pasted ones have
    for (const std::string& name : names) {
        std::unique_ptr<TElementoGPS> copy = CopyOf(plan);
        copy->nombre = name.c_str();
        AddNewFile(*view, std::move(copy));
    }
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    Launch();
    int found = 0;
    for (int i = 0; i < document->Rutas().Numero(); i++) {
        const auto& route = dynamic_cast<const TRuta&>(*document->Rutas().ElemN(i));
        // Adds 1 for a route that bears one of the two names and 0 for plan.gpx, which is open as
        // well. Both copies are there when the sum is 2.
        found += std::ranges::count(names, route.nombre.nom_fitx_ext().c_str());
        EXPECT_TRUE(HasKeptGpx(route)) << route.nombre.c_str();
    }
    EXPECT_EQ(found, 2);
}

// A member is deleted, the file is saved without it, and undo brings the member back. Then the
// memory holds more than the file. The kept copy must return under the file's own name and not
// beside it as a new file, even for the waypoint list that was empty on the disk.
TEST_F(ViewFiles, WhatAFileGotAfterItWasEmptiedComesBackIntoIt) {
    const std::string tour = "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>",
                      hut = "<wpt lat='47' lon='9'><name>Hut</name></wpt>";
    for (const auto& [file, content] : {std::pair("tours", tour + tour), {"huts", hut}}) {
        SCOPED_TRACE(file);
        const TStringNomFitx name = (docs / file).replace_extension("gpx").c_str();
        std::ofstream(name.c_str()) << "<gpx version='1.1'>" << content << "</gpx>";
        Start();
        TElementoGPS& opened = Show<TElementoGPS>(name);
        view->Elimina_Objeto(*opened.ElemN(0), false, false);
        view->Tool<Removals>().Finish();
        // From here on the file lacks the deleted member. Undoing restores it in memory only,
        // which is why the element must count as changed afterwards.
        ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo(TStringNomFitx(name), opened));  // without it
        while (document->undo.Numero()) view->Tool<Removals>().Undo();
        ASSERT_TRUE(opened.Modificado());
        // Taken after the undo and compared after the start, so the order of the members counts as
        // well.
        const std::string names = Names(opened);
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        Launch();
        TElementoGPS* const back = view->Busca_Elemento_GPS_nom(name);
        ASSERT_TRUE(back && back->Modificado());
        EXPECT_EQ(Names(*back), names);
        EXPECT_FALSE(back->bits.nuevo);
        EXPECT_FALSE(view->Busca_Elemento_GPS_nom((docs / file).concat("-2.gpx").c_str()));
        EXPECT_TRUE(messages.empty());
    }
}

// A KML file can hold a map and several folders of waypoints. After a log-out they have to come
// back as the same members in the same order, with their visibility, and with the opacity of the
// map, which is set without marking anything as changed.
TEST_F(ViewFiles, TheFoldersAndMapsOfAKmlFileOutlastALogOut) {
    std::filesystem::copy(BUILD_DATA "/symbols/internal/error.png", docs / "old.png");
    // This text ends the folder too, so Huts and Springs stand side by side. The set thus has the
    // map at index 0, Huts at 1 and Springs at 2.
    const std::string place = "<Point><coordinates>9,47</coordinates></Point></Placemark></Folder>";
    std::ofstream(docs / "trip.kml")
        << "<kml><Document><GroundOverlay><Icon><href>old.png</href></Icon><LatLonBox><north>47.1</north>"
        << "<south>47</south><east>9.1</east><west>9</west></LatLonBox></GroundOverlay>"
        << "<Folder><name>Huts</name><Placemark><name>Upper</name>" << place
        << "<Folder><name>Springs</name><Placemark><name>Cold</name>" << place << "</Document></kml>";
    const TStringNomFitx name = (docs / "trip.kml").c_str();
    Start();
    auto& huts = dynamic_cast<TBalizas&>(*Show<TConjuntoElemsGPS>(name).ElemN(1));
    huts[0].SetSubString(TBaliza::Name, "Lower");
    huts.TeModifique();
    huts.Modifica_Visible(false);
    static_cast<TMapa&>(*view->Busca_Elemento_GPS_nom(name)->ElemN(0)).opacity = 99;
    // In the first round only the waypoints are changed and nothing is lost. In the second the map
    // itself is marked as changed, which the copy can't keep, so one message is expected.
    for (const bool mapChanged : {false, true}) {
        if (mapChanged) view->Busca_Elemento_GPS_nom(name)->ElemN(0)->TeModifique();
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        Launch();
        TElementoGPS* const back = view->Busca_Elemento_GPS_nom(name);
        ASSERT_TRUE(back && back->Modificado());
        EXPECT_EQ(Names(*back), "old.png|Huts|Springs");
        EXPECT_FALSE(back->ElemN(1)->bits.visible);
        EXPECT_STREQ(dynamic_cast<TBalizas&>(*back->ElemN(1))[0].GetSubString(TBaliza::Name), "Lower");
        // The map must be known to the document as one of its maps, not only as a member of the
        // set.
        EXPECT_EQ(document->Busca_Mapa(back->ElemN(0)), back->ElemN(0));
        EXPECT_EQ(static_cast<TMapa&>(*back->ElemN(0)).opacity, 99);
        EXPECT_EQ(messages.size(), size_t(mapChanged));  // that is lost
    }
}

// The workspace is written while there is still room, but the copy of the changed track doesn't
// fit on the disk. The user can't be told as the program ends, so the next start has to name the
// file whose changes are gone.
TEST_F(ViewFiles, TheNextStartTellsOfChangesForWhichTheDiskHadNoRoom) {
    Launch();
    Show<TVolGPS>(SavedTrack("walk.gpx")).TeModifique();
    SaveAutomaticWorkspace(*view);
    {
        // The limit holds as long as this object lives. The block ends before Launch, so the start
        // itself has room again.
        const FullDisk full(500);
        KeepUnsavedChanges(*view);
    }
    Launch();
    EXPECT_THAT(messages, testing::ElementsAre(testing::EndsWith("/walk.gpx")));
}

// The file may be changed by somebody else before the log-out, after it, or not at all. The
// program must still know this when the user saves the track that came back, and ask before it
// replaces the other's work.
TEST_F(ViewFiles, WhatOthersSaveRoundALogOutIsNotReplacedWithoutAQuestion) {
    enum { Never, Before, After };
    for (const int when : {Never, Before, After}) {
        SCOPED_TRACE(when);
        Start();
        const TStringNomFitx name = SavedTrack("walk.gpx");
        const auto date = std::filesystem::last_write_time(name.c_str());
        TVolGPS& walk = Show<TVolGPS>(name);
        walk.nombre_corto = "Over the pass";
        walk.TeModifique();
        // Adds to the file and then sets the old date again. A comparison of dates alone would
        // find nothing changed.
        const auto saveElsewhere = [&] {  // a synchronised folder brings the date along
            std::ofstream(name.c_str(), std::ios::app) << "<!-- theirs -->";
            std::filesystem::last_write_time(name.c_str(), date);
        };
        if (when == Before) saveElsewhere();
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        if (when == After) saveElsewhere();
        // Two more runs in which nobody touches the track: what was known of the file's former
        // state must be handed on from one kept copy to the next.
        for (int logOuts = 0; logOuts < 2; logOuts++) {
            Launch();
            SaveAutomaticWorkspace(*view);
            KeepUnsavedChanges(*view);
        }
        Launch();
        messages.clear();
        answer = ANSWER_Cancel;
        // The question is answered with Cancel, so saving succeeds only where none is asked. That
        // is the case when nobody else has written: no message and a saved file. In the other two
        // there is one message and nothing is saved.
        EXPECT_EQ(view->SaveFile(*view->Busca_Elemento_GPS_nom(name)), when == Never);
        EXPECT_EQ(messages.size(), when == Never ? 0u : 1u);
        // Clears the track and its copy away, so that the next round begins without them.
        document->Tracks().Vacia();
        DropSavedCopies(*view);
    }
}

// The kept copies are in the program's own choice of format, but what comes back must still bear
// the marks of the files that other programs wrote: the attributes of the track, the name to save
// under, the kind of sport.
TEST_F(ViewFiles, WhatComesBackIsStillKnownAsAnotherProgramsFile) {
    std::ofstream(docs / "ozi.rte") << "OziExplorer Route File Version 1.0\nWGS 84\nReserved 1\nReserved 2\n"
                                       "R,0,R0,,255\nW,0,1,1,A,41.0,2.0\nW,0,2,2,B,41.1,2.0\n";
    Start();
    std::ofstream(docs / "ozi.plt")
        << "OziExplorer Track Point File Version 2.1\nWGS 84\nAltitude is in Feet\n"
           "Reserved 3\n0,4,255,Walk,1,1,2,8421376\n2\n45.1,7.2,0,-777,45245.5\n"
           "45.2,7.2,0,1000,45245.75\n";
    std::ofstream(docs / "caches.loc")
        << R"(<loc><waypoint><name id="Oak"/><coord lat="45.5" lon="6.25"/></waypoint></loc>)";
    std::ofstream(docs / "signed.igc") << "AXXX001\r\nHFDTE010112\r\nB1000004200000N00100000EA0050000500\r\n"
                                          "B1001004200100N00100000EA0051000510\r\nG0123456789\r\n";
    Show<TRuta>((docs / "ozi.rte").c_str()).TeModifique();
    Show<TVolGPS>((docs / "ozi.plt").c_str()).TeModifique();
    auto& caches = Show<TBalizas>((docs / "caches.loc").c_str());
    caches[0].nombre = "Old oak";
    caches.TeModifique();
    auto& flight = Show<TVolGPS>((docs / "signed.igc").c_str());
    ASSERT_EQ(flight.Tipo_Firma(), TVolGPS::kForeignSignature);
    // A signed flight can't be changed and keep its signature, so it is dropped before the title
    // is set.
    flight.Cancela_Firma(TVolGPS::kDropAnySignature);  // as the user has agreed
    flight.nombre_corto = "Over the pass";
    flight.TeModifique();
    const TStringNomFitx grown = SavedTrack("grown.gpx");
    Show<TVolGPS>(grown).TeModifique();
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    const std::string trk =
        R"(<trk><trkseg><trkpt lat="41" lon="2"/><trkpt lat="42" lon="2"/></trkseg></trk>)";
    // The file held one track when the copy was kept and holds two now. The changed track can't
    // take the place of that set, so it is expected as grown-2.gpx.
    std::ofstream(grown.c_str()) << R"(<gpx version="1.1">)" << trk << trk << "</gpx>";  // by another program

    Launch();
    const auto back = [&](const char* name) { return view->Busca_Elemento_GPS_nom((docs / name).c_str()); };
    for (const char* name : {"ozi.rte", "ozi.plt", "caches.loc", "signed.igc", "grown-2.gpx"})
        ASSERT_TRUE(back(name) && back(name)->Modificado()) << name;
    const auto& route = dynamic_cast<TRuta&>(*back("ozi.rte"));
    EXPECT_TRUE(route.Get_Nom_Guardar_Como().es_extension("gpx"));
    // The copy gave the route a name of its own. This must not show up as if the other program had
    // written it.
    EXPECT_FALSE(KeptGpx(route, "name"));  // that of its copy
    // These are the last three numbers of the track line "0,4,255,Walk,1,1,2,8421376" in the file:
    // 1, 2 and 8421376.
    EXPECT_THAT(dynamic_cast<TVolGPS&>(*back("ozi.plt")).ozi_atributos, testing::ElementsAre(1, 2, 8421376));
    EXPECT_EQ(dynamic_cast<TBalizas&>(*back("caches.loc"))[0].nombre, "Old oak");
    auto& flown = dynamic_cast<TVolGPS&>(*back("signed.igc"));
    EXPECT_EQ(TitleOrGpxName(flown), "Over the pass");
    EXPECT_EQ(SportOf(flown), "flying");
    EXPECT_TRUE(messages.empty());
}

// A set is kept as a whole: a change in one track must bring back the other track, the waypoints
// and the keywords of the file too. As two copies of the program change it, the second result has
// to take another name.
TEST_F(ViewFiles, AChangeInASetOfTracksComesBackUnsaved) {
    std::ofstream(docs / "set.gpx")
        << R"(<gpx version="1.1"><metadata><keywords>rain</keywords></metadata>)"
        << R"(<wpt lat="47" lon="9"><name>Hut</name></wpt><trk><name>One</name>)"
        << R"(<trkseg><trkpt lat="41" lon="2"/><trkpt lat="42" lon="2"/></trkseg>)"
        << R"(</trk><trk><trkseg><trkpt lat="43" lon="2"/><trkpt lat="44" lon="2"/>)"
        << R"(</trkseg></trk></gpx>)";
    const TStringNomFitx name = (docs / "set.gpx").c_str();
    for (const char* title : {"First", "Second"}) {  // in two copies of the program
        Start();
        auto& set = Show<TConjuntoElemsGPS>(name);
        auto& track = dynamic_cast<TVolGPS&>(*document->Tracks().ElemN(0));
        track.nombre_corto = title;
        track.puntos[0].Vario = 1;  // which GPX can't hold: all else comes back
        track.TeModifique();
        // Only the member was marked, and the set that holds it must count as changed through it.
        EXPECT_TRUE(set.Modificado());
        SaveAutomaticWorkspace(*view);
        KeepUnsavedChanges(*view);
        // Keeping the copy writes to another place but must not leave the set with the name of
        // that place.
        EXPECT_EQ(set.nombre, name);
    }

    Launch();
    for (const auto& [file, title] : {std::pair("set.gpx", "First"), {"set-2.gpx", "Second"}}) {
        TElementoGPS* const set = view->Busca_Elemento_GPS_nom((docs / file).c_str());
        ASSERT_TRUE(set && set->Modificado()) << file;
        // One list of waypoints and two tracks.
        EXPECT_EQ(set->Numero(), 3);
        ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo(TStringNomFitx(set->nombre), *set));
        EXPECT_THAT(Lee(docs / file), testing::AllOf(testing::HasSubstr(title), testing::HasSubstr("rain"),
                                                     testing::HasSubstr("Hut")));
    }
    DropSavedCopies(*view);
    EXPECT_TRUE(std::filesystem::is_empty(std::filesystem::path(TStringNomFitx::Ret_Path_AppData().c_str()) /
                                          "unsaved"));
    EXPECT_TRUE(messages.empty());
}

// A text grid is converted into a file of the user's choice. Opening the same grid again should
// use the result of the first time, and only other heights call for a new conversion.
TEST_F(ViewFiles, AGridIsConvertedOnceForEachStateOfIt) {
    int asked = 0;
    // Accepts the first dialog and refuses the later ones, so whatever is converted stays at one
    // model. The chosen name is that of the grid with another ending.
    NomArchivos_SetCallbackFileOpen([&](TOpenFileNameVarno& dialog) {
        dialog.accepted = ++asked == 1;
        dialog.chosen = ((docs / dialog.nombre.nom_fitx_sinext().c_str()).string() + ".hdr").c_str();
    });
    const std::string header = "ncols 2\nnrows 2\nxllcorner 1\nyllcorner 42\ncellsize 0.01\n";
    // The second round writes the same heights again, so it is the content that counts and not
    // that the file was rewritten: still 1 dialog. The third changes 4.5 to 5.5 and must ask,
    // which makes 2.
    for (const auto& [heights, times] :
         {std::pair("1 2\n3 4.5\n", 1), {"1 2\n3 4.5\n", 1}, {"1 2\n3 5.5\n", 2}}) {
        std::ofstream(docs / "a.asc") << header << heights;
        view->Abre_Archivo((docs / "a.asc").c_str());
        while (!view->posted.empty()) RunPosted();
        EXPECT_EQ(asked, times);
    }
    NomArchivos_SetCallbackFileOpen({});
    EXPECT_EQ(document->Collection(OBJ_ElevationModelSet)->Numero(), 1);
}

// Opening a picture shows it, unless a file beside it makes it a map. That file has to be about
// this very picture: peak.imp names peak.jpg, so peak.png is still just a picture.
TEST_F(ViewFiles, PicturesAreShownUnlessTheyAreMaps) {
    std::string shown;
    view->Window().onVisualizaMedia = [&](TElementoGPS*, const TStringNomFitx& file) {
        shown = file.nom_fitx_ext().c_str();
    };
    std::ofstream(docs / "peak.png") << "picture";
    std::ofstream(docs / "peak.imp") << "VarnoGPS MAP File\n<Header>\nCoordinates=1\nDatum=WGS 84\n"
                                        "Projection=1,Latitude/Longitude,\n</Header>\n<Map>\n"
                                        "Bitmap=peak.jpg\n</Map>\n<Calibration>\nP0=0,0,A,42,1\n"
                                        "P1=9,9,A,41,2\n</Calibration>\n";  // another one's
    std::ofstream(docs / "scan.png") << "picture";
    // This file can't be read, so it can't be told which picture it is for. The picture is then
    // tried as a map, and the message names the file that is at fault.
    std::ofstream(docs / "scan.imp") << "damaged";
    std::ofstream(docs / "relief.jpg") << "picture";
    std::ofstream(docs / "relief.jgw") << "0.01\n0\n0\n-0.01\n1\n43\n";
    view->Abre_Archivo((docs / "peak.png").c_str());
    EXPECT_EQ(shown, "peak.png");
    EXPECT_TRUE(messages.empty());
    for (const char* map : {"scan.png", "relief.jpg"}) view->Abre_Archivo((docs / map).c_str());
    // The name is still that of the first picture, so neither of the two was shown as a mere
    // picture.
    EXPECT_EQ(shown, "peak.png");
    ASSERT_EQ(messages.size(), 2u);
    EXPECT_NE(messages[0].find("scan.imp"), std::string::npos);
    EXPECT_NE(messages[1].find("relief.jpg"), std::string::npos);
    VectorS<TStringNomFitx> names;
    for (const char* name : {"scan.png", "scan.imp"}) names.Anyade((docs / name).c_str());
    view->Abre_Archivos(names);
    EXPECT_EQ(messages.back(), messages[0]);  // one map, so it is told once

    TDibIGformat picture;
    ASSERT_TRUE(picture.Crea(9, 9, 24, 27) && picture.Guarda((docs / "topo.tif").c_str(), error));
    std::ofstream(docs / "topo.map")
        << "OziExplorer Map Data File Version 2.2\nTopo\ntopo.tif\n1 ,Map Code,\nWGS 84\n1\n2\n3\n"
           "Map Projection,Latitude/Longitude,PolyCal,No\nPoint01,xy,0,0,in,deg,42,0,N,1,0,E,,,,\n"
           "Point02,xy,9,9,in,deg,41,0,N,2,0,E,,,,\n";
    // Here the picture is real and topo.map names it. Opening the picture must give the map, which
    // bears the name of the calibration file.
    const TElementoGPS* const map = view->Abre_Archivo((docs / "topo.tif").c_str());
    ASSERT_TRUE(map) << messages.back();
    EXPECT_EQ(map->nombre.nom_fitx_ext(), "topo.map");
}

// Plain text may be a grid, a track log, airspaces or just prose. The pairs below are close to
// each other on purpose: the same columns with and without a regular pattern, and words that begin
// like commands.
TEST_F(ViewFiles, TheContentOfATextTellsItsKind) {
    // The first two are two by two nodes at even steps, 0.001 degrees or 100 metres, and count as
    // a model. The third has the same five columns, but its positions follow no grid, so it stays
    // a text.
    constexpr const char *kNodes =
                             "1  2.0000000  41.0010000  7.000  0\r\n2  2.0010000  41.0010000  8.000  0\r\n"
                             "3  2.0000000  41.0000000  9.500  0\r\n4  2.0010000  41.0000000  9.000  0\r\n",
                         *kRounded =
                             "1  431000  4580100  812.5  0\n2  431100  4580100  813  0\n"
                             "3  431000  4580000  815  0\n4  431100  4580000  816.2  0\n",
                         *kPlaces =
                             "1  431000.123  4580000.456  7.000  0\n2  431200.700  4583000.101  8.000  0\n"
                             "3  431900.040  4581000.300  9.500  0\n4  430100.900  4579000.770  9.000  0\n";
    for (const auto& [text, kind] : {std::pair{"Grid\tUTM\n", OBJ_Exchange},
                                     {"1  2.0  41.0  812.500  0\n", OBJ_TextFile},
                                     {kNodes, OBJ_ElevationModel},
                                     {kRounded, OBJ_ElevationModel},
                                     {kPlaces, OBJ_TextFile},
                                     {"* Airspaces\n\nAC D\nAN Zone\n", OBJ_Map},
                                     {"Logger 2\n$GPGSA,A,1\n$GPRMC,,V\n", OBJ_Track},
                                     {"The logger writes:\n$GPRMC,,V\n", OBJ_TextFile},
                                     {"Bring water.\n\nAct early.", OBJ_TextFile}}) {
        std::ofstream(docs / "a.txt") << text;
        // OBJ_Map is passed in each case, yet it is expected back only for the airspaces, so the
        // other results must come from the content.
        EXPECT_EQ(KindByContent((docs / "a.txt").c_str(), OBJ_Map), kind) << text;
    }
    view->Abre_Archivo((docs / "a.txt").c_str(), nullptr, "/passive");  // for a workspace no window comes up
    EXPECT_EQ(messages, std::vector<std::string>{"Unknown kind of file: a.txt"});
    // The last text written is prose. Asked for explicitly as a track, it gets a more exact answer
    // than the one for an unknown kind.
    EXPECT_FALSE(view->Abre_Archivo((docs / "a.txt").c_str(), nullptr, "", OPEN_KeepView, TA_Vuelos));
    EXPECT_EQ(messages.back(), "a.txt holds no positions.");
}

// Cancel keeps the file open, No closes it without saving. Undo must then bring back the unsaved
// waypoint as well, which is the D after the three from the disk.
TEST_F(ViewFiles, ClosingAChangedFileAsksAndCanBeUndone) {
    TBalizas& file = Show<TBalizas>(SavedWaypoints("places.wpt"));
    AddWaypoint(file, "D", 2, 41);
    file.TeModifique();
    answer = ANSWER_Cancel;
    EXPECT_FALSE(view->CloseFile(file));
    answer = ANSWER_No;
    EXPECT_TRUE(view->CloseFile(file));
    // The reference is still used after closing: the undo step holds the element, and the same
    // object returns to the document.
    EXPECT_FALSE(view->Verifica_Objeto(&file));
    EXPECT_EQ(view->GetObjetoSeleccionado(), nullptr);
    view->Ejecuta_Comanda_ObjD(CMD_Undo);
    ASSERT_TRUE(view->Verifica_Objeto(&file));
    EXPECT_EQ(Names(file), "A|B|C|D");
}

// Two elements have no file yet but a name that resembles an existing one: a list to be converted
// from huts.txt, and a copy of the open walk. Renaming them must not move or remove walk.gpx or
// huts.WPT, which belong to others.
TEST_F(ViewFiles, ANewFileLeavesThoseOfItsNameAlone) {
    Start();
    const TStringNomFitx known[] = {SavedTrack("walk.gpx"), SavedWaypoints("huts.WPT")};
    std::ofstream(docs / "huts.txt")
        << "Grid\tLat/Lon hddd.ddddd\nWaypoint\tA\t\tUser Waypoint\tN41.0 E3.0\t10 m\t\t\tSymbol & Name\n";
    DString error;
    TElementoGPS* const toBeConverted =
        document->Abre_Archivo_pr(OBJ_WaypointFile, (docs / "huts.txt").c_str(), nullptr, error, nullptr);
    TElementoGPS* const made = AddNewFile(*view, CopyOf(Show<TVolGPS>(known[0])));
    for (TElementoGPS* e : {toBeConverted, made}) {
        ASSERT_TRUE(e) << error.c_str();
        EXPECT_TRUE(document->Renombra_Elemento(e, "mine"));
    }
    for (const TStringNomFitx& file : known)
        EXPECT_TRUE(std::filesystem::exists(file.c_str())) << file.c_str();
}

// When a closed file has been opened again, undoing the closing must not open it a second time. If
// the closed one held changes it returns under another name, and the one that is open keeps the
// file.
TEST_F(ViewFiles, UndoneClosingLeavesTheFileToWhoOpenedItAgain) {
    const TStringNomFitx name = SavedTrack("ride.gpx");
    answer = ANSWER_No;
    TVolGPS& renamed = Show<TVolGPS>(name);
    ASSERT_TRUE(document->Renombra_Elemento(&renamed, "walk.gpx"));
    const TStringNomFitx other = renamed.nombre;
    EXPECT_TRUE(view->CloseFile(renamed));
    Show<TVolGPS>(other);
    // The first step takes back the closing, the second the renaming, and a single track with its
    // old name is left.
    for (int i = 0; i < 2; i++) view->Ejecuta_Comanda_ObjD(CMD_Undo);
    EXPECT_EQ(Names(document->Tracks()), "ride.gpx");
    for (const bool changed : {false, true}) {
        TVolGPS& closed = Show<TVolGPS>(name);
        if (changed) view->Ejecuta_Comanda_Obj(CMD_ReverseTrack, &closed);
        EXPECT_TRUE(view->CloseFile(closed));
        TVolGPS& open = Show<TVolGPS>(name);
        view->Ejecuta_Comanda_ObjD(CMD_Undo);
        ASSERT_TRUE(view->Verifica_Objeto(&open));
        EXPECT_EQ(open.nombre, name);
        // Without a change there is nothing to bring back and the open track stays alone. The
        // reversed track differs from the file, so it comes back as ride-2.gpx.
        EXPECT_EQ(Names(document->Tracks()), changed ? "ride-2.gpx|ride.gpx" : "ride.gpx");
    }
    // Undoes the reversal that was made before the closing, on the track that came back. Its
    // points are as in ride.gpx again, but it must keep its new name and still count as unsaved,
    // for no file of that name exists.
    view->Ejecuta_Comanda_ObjD(CMD_Undo);  // of the change before
    TElementoGPS& returned = *document->Tracks().ElemN(0);
    EXPECT_EQ(returned.nombre.nom_fitx_ext(), "ride-2.gpx");
    EXPECT_TRUE(returned.Modificado() && NeedsName(returned));
}

// Two files are deleted from the disk and the undo writes them again. In between, nothing happens,
// a file of the same name appears, or the folder is gone. In each case both elements must return,
// and none may claim to be saved when it isn't.
TEST_F(ViewFiles, UndoWritesAgainWhatWasDeletedFromTheDisk) {
    const Path folder = docs / "card", walk = folder / "walk.gpx", huts = folder / "huts.wpt";
    // Reads the whole file. The stream is a temporary, but it lives until the end of the full
    // expression, and by then the string has been built.
    const auto content = [](const Path& file) {
        return std::string(std::istreambuf_iterator(std::ifstream(file).rdbuf()), {});
    };
    answer = ANSWER_Yes;
    enum { Nothing, ANamesake, NoSuchFolder };
    for (const int meanwhile : {Nothing, ANamesake, NoSuchFolder}) {
        SCOPED_TRACE(meanwhile);
        std::filesystem::create_directories(folder);
        TVolGPS& track = Show<TVolGPS>(SavedTrack("card/walk.gpx"));
        TBalizas& list = Show<TBalizas>(SavedWaypoints("card/huts.wpt"));
        const auto written = std::filesystem::last_write_time(walk);
        // Taken before the waypoint D is added, so it is the state on the disk that the undo has
        // to restore, not the one in memory.
        const std::string before = content(walk) + content(huts);
        AddWaypoint(list, "D", 2, 41);
        list.TeModifique();
        for (TElementoGPS* e : {static_cast<TElementoGPS*>(&track), static_cast<TElementoGPS*>(&list)})
            document->selection.elems.Anyade(e);
        view->Ejecuta_Comanda_Obj(CMD_DeleteFromDisk, &document->selection);
        EXPECT_TRUE(std::filesystem::is_empty(folder));
        EXPECT_FALSE(view->Verifica_Objeto(&track) || view->Verifica_Objeto(&list));
        EXPECT_EQ(document->undo.GetHint(), "Undo: close 2 elements");
        if (meanwhile == ANamesake) std::ofstream(walk) << "other";
        // The comma keeps the order: the empty folder has to go before a plain file can take its
        // name. After that nothing can be written below it, and each of the two files gives a
        // message.
        if (meanwhile == NoSuchFolder) std::filesystem::remove(folder), std::ofstream(folder) << "a file";
        messages.clear();
        view->Ejecuta_Comanda_ObjD(CMD_Undo);
        RunPosted();
        ASSERT_TRUE(view->Verifica_Objeto(&track) && view->Verifica_Objeto(&list));
        EXPECT_EQ(messages.size(), meanwhile == NoSuchFolder ? 2u : 0u);
        // The track was unchanged, so it is saved again only if its own file could be written
        // back. The list has its new waypoint and is unsaved in all three cases.
        EXPECT_EQ(track.Modificado(), meanwhile != Nothing);
        EXPECT_TRUE(list.Modificado());  // the new waypoint isn't saved
        EXPECT_EQ(track.nombre.nom_fitx_ext(), meanwhile == ANamesake ? "walk-2.gpx" : "walk.gpx");
        if (meanwhile == Nothing) {
            EXPECT_EQ(content(walk) + content(huts), before);
            // The date is put back as well, and the program knows the file as its own, so a later
            // saving won't ask about a change by somebody else.
            EXPECT_EQ(std::filesystem::last_write_time(walk), written);
            EXPECT_FALSE(FileStamps::ChangedElsewhere(track.nombre));
        } else if (meanwhile == ANamesake) {
            EXPECT_EQ(content(walk), "other");
        }
        // No closes both without saving. Yes is set again because the next round has to confirm
        // the deletion.
        answer = ANSWER_No;
        view->CloseFile(track);
        view->CloseFile(list);
        answer = ANSWER_Yes;
    }
}

// Entries in the list of a folder are files that needn't be open. Removing one deletes it from the
// disk, so it takes a question; the listed folder itself must not be deleted by these commands,
// nor ask.
TEST_F(ViewFiles, DeletingAListedFileTakesItFromTheDiskAfterAQuestion) {
    const auto file = docs / "VarnoGPS/tracks/a.trk";
    std::filesystem::copy(SavedTrack("a.trk").c_str(), file);
    TElementoGPS& folder = *Children(*document->Collection(OBJ_Devices)->ElemN(0)).at(1);
    const RefElemento entry = Children(folder).at(0);
    answer = ANSWER_Yes;
    for (const int command : {CMD_Delete, CMD_RemoveFromOpenData})
        view->Ejecuta_Comanda_Obj(command, &folder);
    EXPECT_TRUE(messages.empty());
    // One question in each round, two in all. No leaves both the file and its entry, Yes removes
    // both.
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        answer = reply;
        view->Ejecuta_Comanda_Obj(CMD_RemoveFromOpenData, entry);
        EXPECT_EQ(std::filesystem::exists(file), reply == ANSWER_No);
        EXPECT_EQ(Children(folder).empty(), reply == ANSWER_Yes);
    }
    EXPECT_EQ(messages.size(), 2u);

    std::filesystem::create_directories(docs / "VarnoGPS/tracks/Alps/2021");
    for (const char* name : {"a.trk", "2021/notes.txt"})
        std::filesystem::copy(SavedTrack("a.trk").c_str(), docs / "VarnoGPS/tracks/Alps" / name);
    // The list was read before the folder was made, so it has to be dropped for the new folder to
    // appear.
    document->ClearManagerFiles();
    answer = ANSWER_No;
    view->Ejecuta_Comanda_Obj(CMD_DeleteFromDisk, Children(folder).at(0));
    EXPECT_THAT(messages.back(), testing::HasSubstr("Alps (the whole folder, files: 2)"));

    const Path alps = docs / "VarnoGPS/tracks/Alps";
    // A track from the folder is open while the folder is deleted. It must be closed too, and undo
    // has to bring back both the file and the open track, unchanged.
    TVolGPS& open = Show<TVolGPS>((alps / "a.trk").c_str());
    answer = ANSWER_Yes;
    view->Ejecuta_Comanda_Obj(CMD_DeleteFromDisk, Children(folder).at(0));
    EXPECT_FALSE(std::filesystem::exists(alps) || view->Verifica_Objeto(&open));
    view->Ejecuta_Comanda_ObjD(CMD_Undo);
    EXPECT_TRUE(std::filesystem::exists(alps / "a.trk"));
    ASSERT_TRUE(view->Verifica_Objeto(&open));
    EXPECT_FALSE(open.Modificado());
}

// An empty new file is closed without a word even though it is marked as changed, since nothing
// would be lost. With one waypoint in it there must be one question.
TEST_F(ViewFiles, ANewFileClosesUnsavedAndAsksOnlyWhenItHoldsSomething) {
    answer = ANSWER_No;
    for (const bool filled : {false, true}) {
        view->Ejecuta_Comanda(CMD_NewWaypointFile);
        TBalizas& file = *document->BalizasUserA();
        if (filled) AddWaypoint(file, "A", 2, 41);
        file.TeModifique();
        file.bits.nuevo = true;
        view->SetObjetoSeleccionado(&file, -1, true);
        // The file has never been written, so there is nothing on the disk to delete.
        EXPECT_FALSE(view->Obten_Estado_Boton_2(CMD_DeleteFromDisk).enabled);
        messages.clear();
        EXPECT_TRUE(view->CloseFile(file));
        // The flag counts as 0 or 1, which is the number of questions expected.
        EXPECT_EQ(messages.size(), filled);
    }
}

// A file from another program is on the disk just like the program's own, so the commands for
// files apply to it.
TEST_F(ViewFiles, WhatAnotherProgramWroteHasAFileToo) {
    std::ofstream(docs / "hut.wpt")
        << "OziExplorer Waypoint File Version 1.0\nWGS 84\nReserved 2\nReserved 3\n"
           "1,Hut,41.0,2.0,40652.3,0,1,3,0,65535,Hut,0,0,0,100\n";
    auto& file = Show<TBalizas>((docs / "hut.wpt").c_str());
    view->SetObjetoSeleccionado(&file, -1, true);
    for (const int command : {CMD_DeleteFromDisk, CMD_ShowInFileBrowser})
        EXPECT_TRUE(view->Obten_Estado_Boton_2(command).enabled) << command;

    // The list is empty now like the new file in the test before, but here closing must ask: on
    // the disk the waypoint still exists, and the removal would be lost.
    file.Elimina_SubObjeto(0);
    ASSERT_EQ(file.Numero(), 0);
    file.TeModifique();
    answer = ANSWER_No;
    messages.clear();
    EXPECT_TRUE(view->CloseFile(file));
    EXPECT_EQ(messages.size(), 1u);  // the hut is in the file still
}

// Which list comes up depends on what is selected. A list or one of its waypoints gives that list;
// for a set or for nothing, another one is to be found that isn't empty, although a new and empty
// waypoint file is open.
TEST_F(ViewFiles, TheListShowsTheWaypointsThatAreMeant) {
    const TElementoGPS* listed = nullptr;
    view->Window().onMuestraLista = [&](TElementoGPS* e, TCampos*, const char*, int, int) {
        return listed = e;
    };
    view->Ejecuta_Comanda(CMD_NewWaypointFile);
    std::ofstream(docs / "trip.gpx") << R"(<gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1">
<wpt lat="41" lon="2"><name>Hut</name></wpt>
<rte><name>Plan</name><rtept lat="41" lon="2"/><rtept lat="41.1" lon="2"/></rte></gpx>)";
    auto& set = Show<TConjuntoElemsGPS>((docs / "trip.gpx").c_str());
    TBalizas& others = Show<TBalizas>(SavedWaypoints("a.wpt"));
    // Of the four selections the second and third must show the list others, which is what the
    // condition on e says.
    for (TElementoGPS* e : std::initializer_list<TElementoGPS*>{&set, &others, others.ElemN(1), nullptr}) {
        view->SetObjetoSeleccionado(e, -1, true);
        view->Ejecuta_Comanda_ObjD(CMD_ListOfWaypoints);
        ASSERT_TRUE(listed);
        EXPECT_EQ(listed == &others, e && e != &set);
        EXPECT_GT(const_cast<TElementoGPS*>(listed)->Numero(), 0);
    }
}

// Two of the three tracks of a file are selected and closed. A file can't be closed in part, and
// leaving them out would look like deleting them, so the whole file is closed. Undo must return it
// with all three tracks and unchanged.
TEST_F(ViewFiles, ClosingSomeTracksOfAFileClosesItAndDeletesNone) {
    const std::string tour = "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    const std::string name = docs / "tours.gpx";
    std::ofstream(name) << "<gpx version='1.1'>" << tour << tour << tour << "</gpx>";
    auto& set = Show<TConjuntoElemsGPS>(name.c_str());
    TElementoGPS* back = &set;
    for (const int command : {CMD_CloseTrack, CMD_CloseFile}) {
        document->selection.elems.Vacia(false);
        for (const int i : {0, 1}) document->selection.elems.Anyade(back->ElemN(i));
        view->SetObjetoSeleccionado(&document->selection, -1, true);
        EXPECT_TRUE(view->Obten_Estado_Boton_2(command, "").enabled);
        view->Ejecuta_Comanda_Obj(command, &document->selection);
        EXPECT_FALSE(view->Busca_Elemento_GPS_nom(name.c_str()));
        view->Ejecuta_Comanda(CMD_Undo);
        // Looked up again by name, since the next round selects its tracks and needs the element
        // as it is after the undo.
        back = view->Busca_Elemento_GPS_nom(name.c_str());
        ASSERT_TRUE(back);
        EXPECT_EQ(back->Numero(), 3);
        EXPECT_FALSE(back->Modificado());
    }
}

// A file is closed only if it holds nothing that is to stay. More.gpx has a waypoint, and in the
// first round one track of tours.gpx is to be kept. Files that stay for such a reason are named in
// one message.
TEST_F(ViewFiles, ClosingAllTracksClosesTheFilesThatHoldNothingElse) {
    const std::string tour = "<trk><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/></trkseg></trk>";
    std::ofstream(docs / "tours.gpx") << "<gpx version='1.1'>" << tour << tour << "</gpx>";
    std::ofstream(docs / "more.gpx") << "<gpx version='1.1'><wpt lat='43' lon='2'/>" << tour << tour
                                     << "</gpx>";
    for (const bool others : {true, false}) {
        messages.clear();
        auto& tours = Show<TConjuntoElemsGPS>((docs / "tours.gpx").c_str());
        Show<TConjuntoElemsGPS>((docs / "more.gpx").c_str());
        TVolGPS& single = Show<TVolGPS>(SavedTrack("single.trk"));
        if (others) {
            for (TElementoGPS* kept : {static_cast<TElementoGPS*>(&single), tours.ElemN(1)})
                document->selection.elems.Anyade(kept);
            view->Ejecuta_Comanda_Obj(CMD_CloseAllOtherTracks, &document->selection);
            document->selection.elems.Vacia(false);
        } else {
            view->Ejecuta_Comanda(CMD_CloseAllTracks);
        }
        // There are 2 + 2 + 1 = 5 tracks. In the first round neither of the two sets can be closed
        // and the single track is kept, so all 5 remain. In the second, tours.gpx and the single
        // track go, and the 2 of more.gpx are left.
        EXPECT_EQ(document->Tracks().Numero(), others ? 5 : 2);
        ASSERT_EQ(messages.size(), 1u);
        EXPECT_THAT(messages[0], testing::HasSubstr("more.gpx"));
        EXPECT_EQ(messages[0].find("tours.gpx") != std::string::npos, others);
    }
}

// Order, visibility and the view itself must be restored, once by undo after everything was closed
// and once by the workspace at the next start.
TEST_F(ViewFiles, UndoOfCloseAllAndTheNextStartFindAllAsItWas) {
    Launch();
    for (const char* name : {"b.trk", "a.gpx", "c.trk"}) Show<TVolGPS>(SavedTrack(name));
    document->Tracks().ElemN(1)->Modifica_Visible(false);
    // The view is moved away from the one that opening gave, so a view that was merely fitted anew
    // would be found out by the pixel of the reference place.
    view->ZoomWheel(-120, {300, 200}, -1);
    const std::string tracks = Names(document->Tracks());
    const TPointIG before = Pixel(Place(2.01, 41.01));
    view->Ejecuta_Comanda(CMD_CloseAll);
    EXPECT_EQ(document->Tracks().Numero(), 0);
    view->Ejecuta_Comanda(CMD_Undo);
    RunPosted();
    EXPECT_EQ(Names(document->Tracks()), tracks);
    EXPECT_FALSE(document->Tracks().ElemN(1)->bits.visible);
    EXPECT_LE(DistanciaTx(Pixel(Place(2.01, 41.01)), before), 2);
    // The view is turned a little and the way back to north has just begun when the program ends.
    // The workspace must save the direction that the turn leads to, or the reference place would
    // be off at the next start.
    view->idc.SetRumboVista(1);
    view->Tool<ViewAnimator>().SetRumboVistaAnim(0);  // it ends before north is up again
    ASSERT_TRUE(view->Clear_All_b(true));

    Launch();
    EXPECT_EQ(Names(document->Tracks()), tracks);
    EXPECT_FALSE(document->Tracks().ElemN(1)->bits.visible);
    EXPECT_LE(DistanciaTx(Pixel(Place(2.01, 41.01)), before), 2);
    EXPECT_EQ(document->Mapas().Numero(), 2);  // the world, and the web map
    EXPECT_TRUE(messages.empty());
}

// The first run ends well with a.trk, the second can't write its workspace. The program still
// ends, but tells why, and the former workspace must remain whole: the next start opens a.trk and
// not b.trk or nothing.
TEST_F(ViewFiles, AFullDiskAtTheEndIsToldAndTheFormerWorkspaceStays) {
    Launch();
    Show<TVolGPS>(SavedTrack("a.trk"));
    ASSERT_TRUE(view->Clear_All_b(true));
    Launch();
    Show<TVolGPS>(SavedTrack("b.trk"));
    {
        const FullDisk full(10);
        EXPECT_TRUE(view->Clear_All_b(true));
    }
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("File too large")));
    Launch();
    EXPECT_EQ(Names(document->Tracks()), "a.trk");
}

// A track that saves itself can't be written, so ending is refused, unlike in the test before
// where only the workspace was lost. The window stays open and has to be told of the data that
// changed during the attempt.
TEST_F(ViewFiles, WhoCannotLeaveSeesWhatWasSavedMeanwhile) {
    TVolGPS& track = Show<TVolGPS>(SavedTrack("a.trk"));
    track.bits.autoguardar = true;
    track.TeModifique();
    bool shown = false;
    view->Window().onDatosModif = [&](auto...) { shown = true; };
    const FullDisk full(10);
    EXPECT_FALSE(view->Clear_All_b(true));
    EXPECT_TRUE(shown);
}

// Downloads are kept in a folder of their own under the name they came with. Another content of
// the same name goes beside it as tour-2.gpx, and the same content again gives the file that is
// already there.
TEST_F(ViewFiles, WhatWasFetchedToBeOpenedStaysBesideWhatIsThere) {
    const auto fetched = [](const char* content) {
        TStringNomFitx file = GestorArchivosTemporales.Nuevo(TStringNomFitx("tour.gpx"));
        std::ofstream(file.c_str()) << content;
        // Changes the variable to the place where the download is kept, and that is what the
        // function hands back.
        KeepDownload(file);
        return file;
    };
    const TStringNomFitx first = fetched("Eva's"), second = fetched("Ann's");
    EXPECT_EQ(first.Obten_Carpeta(), TStringNomFitx(Config->Directorios.dir_downloads.d_str()));
    EXPECT_EQ(second.nom_fitx_ext(), "tour-2.gpx");
    EXPECT_EQ(Lee(first.c_str()), "Eva's");
    EXPECT_EQ(fetched("Eva's"), first);
}

// The file grew on the disk after it was opened. Saving must ask first, and Cancel leaves the
// other's version in place.
TEST_F(ViewFiles, WhatSomebodyElseHasSavedIsNotReplacedWithoutAQuestion) {
    const TStringNomFitx file = SavedTrack("a.trk");
    TVolGPS& track = Show<TVolGPS>(file);
    std::ofstream(file.c_str(), std::ios::app) << "another copy's";
    track.TeModifique();
    answer = ANSWER_Cancel;
    EXPECT_FALSE(ElemsIO.Guarda_Elemento(track));
    EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("changed by somebody else")));
}

// Opening a file that is open normally gives the element that is there. If the file has changed
// since, it is read again, but not while the element has unsaved changes or is being followed, and
// not if the new content is of no use.
TEST_F(ViewFiles, AnOpenFileThatOthersHaveChangedOpensAsItIsNow) {
    const TStringNomFitx name = SavedTrack("a.gpx", 50), longer = SavedTrack("b.gpx", 70);
    const auto replace = [&](const std::string& content) { std::ofstream(name.c_str()) << content; };
    const auto shown = [&] { return &Show<TElementoGPS>(name); };
    TElementoGPS* const first = shown();
    view->Ejecuta_Comanda_Obj(CMD_ReverseTrack, first);
    replace(Lee(longer.c_str()));
    EXPECT_EQ(shown(), first) << "unsaved";
    // Takes back the reversal, so the element has no unsaved changes and the next check fails for
    // no reason but its own.
    view->Ejecuta_Comanda_ObjD(CMD_Undo);

    TDatosMovilMovingMap& mobile = *document->Flota().MovilPropio();
    // As long as the user's own position follows this track, it must not be exchanged for another
    // object.
    mobile.Itinerario = dynamic_cast<TVolGPS*>(first);
    EXPECT_EQ(shown(), first) << "followed";
    mobile.Itinerario = nullptr;

    // An empty file and one that breaks off after 2000 characters. In both cases the open element
    // stays and a message names the file.
    for (const std::string& unusable : {std::string(), Lee(longer.c_str()).substr(0, 2000)}) {
        replace(unusable);
        EXPECT_EQ(shown(), first) << unusable;
        EXPECT_THAT(messages.back(), testing::HasSubstr("a.gpx"));
    }
    EXPECT_TRUE(FileStamps::ChangedElsewhere(name));  // so that saving asks

    replace(Lee(longer.c_str()));
    // Now the whole content is there and is read: 70 points instead of 50, still one track. No
    // undo step may be left that was made on the former one, and the 2 messages are those of the
    // unusable contents.
    EXPECT_EQ(Show<TVolGPS>(name).NumeroPuntos(), 70);
    EXPECT_EQ(Names(document->Tracks()), "a.gpx");
    EXPECT_FALSE(document->undo.CanUndo());
    EXPECT_EQ(messages.size(), 2u);
}

// Members of a set have no file of their own in the workspace, so what the user chose for them has
// to be stored with the set.
TEST_F(ViewFiles, MembersOfASetStayHiddenAndKeepTheirColour) {
    Launch();
    Show<TVolGPS>(SavedTrack("a.trk"));
    Show<TBalizas>(SavedWaypoints("a.wpt"));
    const TStringNomFitx both((docs / "both.gpx").c_str());
    ASSERT_TRUE(view->Guarda_Perfil(both, error) && view->Clear_All_b(false));
    // The set has two members in an order that isn't known beforehand. The comparison gives 0 or 1
    // and is used as the index: if member 0 isn't the list, it is member 1.
    const auto waypointsOf = [](TElementoGPS& set) {
        return set.ElemN(set.ElemN(0)->Tipo() != OBJ_WaypointFile);
    };
    const auto colourOf = [](TElementoGPS& set) {
        return dynamic_cast<TVolGPS&>(*set.ElemN(set.ElemN(0)->Tipo() != OBJ_Track)).color;
    };
    TConjuntoElemsGPS& set = Show<TConjuntoElemsGPS>(both);
    waypointsOf(set)->Modifica_Visible(false);
    const TColorIG colour = colourOf(set);
    ASSERT_TRUE(view->Clear_All_b(true));

    Launch();
    EXPECT_FALSE(waypointsOf(*document->ElementSets().ElemN(0))->bits.visible);
    EXPECT_EQ(colourOf(*document->ElementSets().ElemN(0)), colour);
    EXPECT_TRUE(document->Tracks().ElemN(0)->bits.visible);
}

// Two waypoints share the name Nest, and the one further south is hidden. Then the file is written
// in the other order. At the next start the hidden one must be recognised by its place, since its
// name fits both and its index now belongs to the other.
TEST_F(ViewFiles, AHiddenWaypointStaysSoAlsoInAnotherOrder) {
    Launch();
    const std::string nest = "<wpt lat='42.6014235' lon='1.5482'><name>Nest</name></wpt>",
                      other = "<wpt lat='42.7' lon='1.5'><name>Nest</name></wpt>",
                      way = "<rte><name>Way</name><rtept lat='42' lon='1'/></rte>";
    const auto write = [&](const std::string& waypoints) {
        std::ofstream(docs / "list.gpx") << "<gpx version='1.1'>" << waypoints << "</gpx>";
        std::ofstream(docs / "set.gpx") << "<gpx version='1.1'>" << waypoints << way << way << "</gpx>";
    };
    // Gives the latitudes of the visible waypoints, cut to four characters each, so 42.7 becomes
    // "42.7 ". In a set the list is taken from member 0.
    const auto seen = [&](const char* file) {
        TElementoGPS* e = view->Busca_Elemento_GPS_nom((docs / file).c_str());
        if (auto* set = dynamic_cast<TConjuntoElemsGPS*>(e)) e = set->ElemN(0);
        auto& list = dynamic_cast<TBalizas&>(*e);
        std::string latitudes;
        for (TBaliza& waypoint : list)
            if (waypoint.bits.visible) latitudes += std::to_string(waypoint.Coord.Lat()).substr(0, 4) + " ";
        return latitudes;
    };
    write(nest + other);
    for (const char* file : {"list.gpx", "set.gpx"}) {
        TElementoGPS* e = view->Abre_Archivo((docs / file).c_str());
        if (auto* set = dynamic_cast<TConjuntoElemsGPS*>(e)) e = set->ElemN(0);
        for (TBaliza& waypoint : dynamic_cast<TBalizas&>(*e))
            if (waypoint.Coord.Lat() < 42.65) waypoint.Modifica_Visible(false);
        EXPECT_EQ(seen(file), "42.7 ");
    }
    ASSERT_TRUE(view->Clear_All_b(true));
    write(other + nest);
    Launch();
    EXPECT_EQ(seen("list.gpx") + seen("set.gpx"), "42.7 42.7 ");
}

// Sending one route of a set must not give away the rest of the file, such as the other day or the
// telephone number in the name of a waypoint. The whole set is sent as the file that it is.
TEST_F(ViewFiles, OfASetOnlyTheChosenMemberIsSent) {
    std::ofstream(docs / "tour.gpx") << "<gpx><wpt lat='42' lon='1'><name>Hut, +376 123</name></wpt>"
                                        "<rte><name>Day 1</name><rtept lat='42' lon='1'/></rte>"
                                        "<rte><name>Day 2</name><rtept lat='43' lon='1'/></rte></gpx>";
    auto& set = Show<TConjuntoElemsGPS>((docs / "tour.gpx").c_str());
    VectorP<TElementoGPS> days(2, 2, false);
    set.GetElementosTipo(OBJ_Route, days);
    std::stringstream sent;
    sent << std::ifstream(FileToSend(*view, days[1]).c_str()).rdbuf();
    EXPECT_THAT(sent.str(), testing::HasSubstr("Day 2"));
    EXPECT_THAT(sent.str(), testing::Not(testing::ContainsRegex("Day 1|376")));
    EXPECT_EQ(FileToSend(*view, set), set.nombre);

    std::ofstream(docs / "walks.gpx")
        << "<gpx><trk><name>11-AUG</name><trkseg><trkpt lat='42' lon='1'/></trkseg>"
           "</trk><trk><trkseg><trkpt lat='43' lon='1'/></trkseg></trk></gpx>";
    auto& walk = dynamic_cast<TVolGPS&>(*Show<TConjuntoElemsGPS>((docs / "walks.gpx").c_str()).ElemN(0));
    walk.nombre_corto = "To the castle";
    // The title that the user gave goes before the name in the file, 11-AUG, when the file to be
    // sent gets its name.
    EXPECT_EQ(FileToSend(*view, walk).nom_fitx_ext(), "To the castle.gpx");
}

// Saving a member under another name takes it out of the set and makes it a file of its own. What
// is deleted from it, before or after, concerns the new file only: trip.gpx must keep both
// waypoints even when the set is saved later.
TEST_F(ViewFiles, AMemberSavedElsewhereGoesOnThereAndTheFormerFileStaysAsItWas) {
    // Gives the first member of the kind. At least one must exist, for the index isn't tested.
    const auto member = [](TConjuntoElemsGPS& set, TTipoObjetoGPS kind) -> TElementoGPS& {
        VectorP<TElementoGPS> found(2, 2, false);
        return set.GetElementosTipo(kind, found), found[0];
    };
    const Path trip = docs / "trip.gpx", own = docs / "own.gpx";
    const std::string track =
        "<trk><name>%</name><trkseg><trkpt lat='41' lon='2'/><trkpt lat='42' lon='2'/>"
        "</trkseg></trk>";
    std::ofstream(trip) << "<gpx version='1.1'><wpt lat='41' lon='2'><name>A</name></wpt>"
                           "<wpt lat='42' lon='2'><name>B</name></wpt>" +
                               track + track +
                               "<rte><name>Plan</name><src>me</src><rtept lat='41' lon='2'/></rte></gpx>";
    NomArchivos_SetCallbackFileOpen(
        [&](TOpenFileNameVarno& dialog) { dialog.accepted = true, dialog.chosen = own.c_str(); });
    answer = ANSWER_Yes;
    // In the first round the waypoint is deleted after the list has moved, in the second before.
    // The second is the harder one, as the set itself had been changed by then.
    for (const bool isChangedBefore : {false, true}) {
        auto* const set = dynamic_cast<TConjuntoElemsGPS*>(view->Abre_Archivo(trip.c_str()));
        ASSERT_TRUE(set);
        auto& waypoints = dynamic_cast<TBalizas&>(member(*set, OBJ_WaypointFile));
        if (isChangedBefore) view->Elimina_Objeto(waypoints[0]);
        ASSERT_TRUE(view->SaveFileAs(waypoints));
        if (!isChangedBefore) view->Elimina_Objeto(waypoints[0]);
        EXPECT_EQ(waypoints.nombre, own.c_str());
        EXPECT_TRUE(view->SaveFile(waypoints) && view->SaveFile(*set));
        EXPECT_THAT(Lee(own), testing::Not(testing::HasSubstr("<name>A<")));
        EXPECT_THAT(Lee(trip),
                    testing::AllOf(testing::HasSubstr("<name>A<"), testing::HasSubstr("<name>B<")));
        // The set still counts its list, the two tracks and the route, though the list that was
        // saved elsewhere has left it.
        EXPECT_EQ(set->Numero(), 4);
        EXPECT_EQ(document->Balizas().Numero(), 2);
        // Both are removed so that the next round reads trip.gpx from the disk again.
        view->Elimina_Objeto(*set), view->Elimina_Objeto(waypoints);
    }
    auto& all = dynamic_cast<TConjuntoElemsGPS&>(*view->Abre_Archivo(trip.c_str()));
    TElementoGPS &ride = member(all, OBJ_Track), &plan = member(all, OBJ_Route);
    EXPECT_TRUE(view->SaveFileAs(ride) && ride.IsFile() && ride.nombre == own.c_str());
    // The track now lives in its own file, and the set is as it was read, so there is nothing in
    // it to save.
    EXPECT_FALSE(all.Modificado());
    plan.nombre = "Summit";
    EXPECT_TRUE(plan.Get_Nom_Guardar_Como().es_extension("gpx"));
    EXPECT_TRUE(view->SaveFileAs(plan));
    EXPECT_THAT(Lee(own), testing::HasSubstr("<name>Summit<"));
    NomArchivos_SetCallbackFileOpen({});
}

// The colours of the segments must outlast a restart although the GPX file doesn't name them.
TEST_F(ViewFiles, SegmentsKeepTheColoursThatTheyWereGiven) {
    Launch();
    const auto point = [](const char* lat) { return "<trkpt lat='" + std::string(lat) + "' lon='1'/>"; };
    const std::string segment = "<trkseg>" + point("42") + point("42.1") + "</trkseg>";
    std::ofstream(docs / "walk.gpx") << "<gpx version='1.1'><trk>" << segment << segment << "</trk></gpx>";
    // Each segment has two points, so index 2 is the first point of the second one and carries
    // that segment's colour.
    const auto colours = [](const TVolGPS& track) {
        return std::pair(track.color, track.puntos[2].DatosTramo()->Color);
    };
    const auto before = colours(Show<TVolGPS>((docs / "walk.gpx").c_str()));
    ASSERT_TRUE(view->Clear_All_b(true));

    Launch();
    ASSERT_EQ(document->Tracks().Numero(), 1);
    auto& walk = dynamic_cast<TVolGPS&>(*document->Tracks().ElemN(0));
    EXPECT_EQ(colours(walk), before);

    // Its file tells the colour of the whole track, be it that which one segment was given.
    TValCampo second(before.second.color, "", nullptr);
    ASSERT_TRUE(walk.Modifica_Campo_Global2(CAMPO_TrackColour, second, error));
    ASSERT_TRUE(walk.GravateComo((docs / "one.gpx").c_str(), error, nullptr, ""));
    // The second segment's colour was given to the whole track and saved. When read again, both
    // the track and its second segment must have it, though it equals a colour that was chosen for
    // one segment only.
    EXPECT_EQ(colours(Show<TVolGPS>((docs / "one.gpx").c_str())), std::pair(before.second, before.second));
}

// A workspace has to find its files relative to its own folder. The folder is renamed after
// saving, so the paths from the time of saving lead nowhere.
TEST_F(ViewFiles, AWorkspaceMovesWithItsFolder) {
    for (const std::string name : {"trip.cjt", "trip.xcjt", "trip.prf"}) {
        SCOPED_TRACE(name);
        Start();
        Show<TVolGPS>(SavedTrack("here/tracks/walk.trk"));
        Show<TBalizas>(SavedWaypoints("here/places.wpt"));
        ASSERT_TRUE(view->Guarda_Perfil((docs / "here" / name).c_str(), error)) << error.c_str();
        // The folder is left over from the round before, and a rename onto a folder that isn't
        // empty fails.
        std::filesystem::remove_all(docs / "there");
        std::filesystem::rename(docs / "here", docs / "there");
        Start();
        view->Abre_Archivo((docs / "there" / name).c_str(), nullptr, "/mayrun");
        ASSERT_EQ(document->Tracks().Numero(), 1);
        // The view is stored too, so the track must be in sight as it was.
        EXPECT_TRUE(FillsTheWindow(static_cast<TVolGPS&>(*document->Tracks().ElemN(0))));
        EXPECT_TRUE(document->Busca_Elemento_GPS_nom((docs / "there/places.wpt").c_str()));
    }
}

// Both the file and the workspace store a colour, and the later of them wins. If the workspace is
// saved first, the red that was then saved in the file stays; if it is saved last, its blue is
// used.
TEST_F(ViewFiles, AColourThatWasSavedAfterTheWorkspaceStays) {
    const TColorIG red(0xFF), blue(0xFF0000);
    for (const bool later : {false, true}) {
        Start();
        auto& walk = Show<TVolGPS>(SavedTrack("walk.trk"));
        walk.color = blue;
        const auto keep = [&] { EXPECT_TRUE(view->Guarda_Perfil((docs / "trip.cjt").c_str(), error)); };
        if (later) keep();
        walk.color = red;
        ASSERT_TRUE(walk.GravateComo(TStringNomFitx(walk.nombre), error)) << error.c_str();
        walk.color = blue;
        if (!later) keep();
        Start();
        view->Abre_Archivo((docs / "trip.cjt").c_str(), nullptr, "/mayrun");
        ASSERT_EQ(document->Tracks().Numero(), 1);
        EXPECT_EQ(document->Tracks()[0].color, later ? red : blue);
    }
}

// One file is on a stick that has been pulled out, another is damaged. Neither can be opened, but
// both must stay in the list, with their settings, until the user closes them himself.
TEST_F(ViewFiles, AWorkspaceKeepsFilesThatItCouldNotOpen) {
    const std::filesystem::path stick = docs / "stick", drawer = docs / "drawer", gpx = docs / "c.gpx";
    Launch();
    Show<TVolGPS>(SavedTrack("a.trk"));
    Show<TVolGPS>(SavedTrack("stick/b.trk")).Modifica_Visible(false);
    Show<TVolGPS>(SavedTrack("c.gpx"));
    ASSERT_TRUE(view->Clear_All_b(true));
    std::filesystem::rename(stick, drawer);
    std::filesystem::copy(gpx, docs / "whole");
    std::ofstream(gpx, std::ios::trunc) << "<gpx";
    // Two runs, because the end of the first writes the workspace anew and could drop what hadn't
    // been opened. The damaged file is reported in each, the missing one is passed over in
    // silence.
    for (int run = 0; run < 2; run++) {
        Launch();
        EXPECT_EQ(Names(document->Tracks()), "a.trk");
        EXPECT_THAT(std::exchange(messages, {}), testing::ElementsAre(testing::HasSubstr("c.gpx")));
        ASSERT_TRUE(view->Clear_All_b(true));
    }
    std::filesystem::rename(drawer, stick);
    std::filesystem::rename(docs / "whole", gpx);
    Launch();
    ASSERT_EQ(document->Tracks().Numero(), 3);
    // It was hidden when last seen, and this must still be known after two runs in which it
    // couldn't be opened.
    EXPECT_FALSE(document->Busca_Elemento_GPS_nom((stick / "b.trk").c_str())->bits.visible);
    EXPECT_TRUE(messages.empty());

    // It goes while the file is open, which is closed at last.
    std::filesystem::rename(stick, drawer);
    ASSERT_TRUE(view->Clear_All_b(true));
    Launch();
    EXPECT_EQ(document->Tracks().Numero(), 2);
    std::filesystem::rename(drawer, stick);
    // The file is back and is opened, which ends its time among the missing ones. Closing it then
    // must take it off the list for good, so the next start has only the other two.
    ASSERT_TRUE(view->CloseFile(Show<TVolGPS>((stick / "b.trk").c_str())));
    ASSERT_TRUE(view->Clear_All_b(true));
    Launch();
    EXPECT_EQ(Names(document->Tracks()), "a.trk|c.gpx");
}

// New waypoints go into the active list. Which one that is must be remembered over a restart, over
// closing and undo, and over a new reading of the file, also when the list is a member of a set.
TEST_F(ViewFiles, TheNextStartKnowsWhereNewWaypointsGo) {
    Launch();
    DString title;
    const TStringNomFitx caches = SavedWaypoints("caches.wpt");
    Show<TBalizas>(caches);
    // In the first round the own list is active as nothing has been chosen yet. The round makes
    // caches.wpt active at its end, which is what the second round expects to find after the
    // restart.
    for (const char* active : {"Waypoints.wpt", "caches.wpt"}) {  // the first one is empty, and never saved
        ASSERT_TRUE(view->Clear_All_b(true));
        Launch();
        EXPECT_STREQ(document->BalizasUserA()->nombre.nom_fitx_ext(), active);
        EXPECT_EQ(document->Busca_ArchivoBalizasDe(nullptr), document->BalizasUserA());
        view->Window().onTitle = [&](const DString& text) { title = text; };
        view->Ejecuta_Comanda_Obj(CMD_MakeActiveWaypointFile, document->Busca_Elemento_GPS_nom(caches));
        EXPECT_GT(title.strstr("Waypoints: caches.wpt"), 0) << title;
    }
    ASSERT_TRUE(view->CloseFile(*document->Balizas().Active()));
    view->Ejecuta_Comanda(CMD_Undo);
    EXPECT_GT(title.strstr("Waypoints: caches.wpt"), 0) << title;

    const TStringNomFitx trip = (docs / "trip.gpx").c_str();
    const auto write = [&](const char* place) {
        std::ofstream(docs / "trip.gpx") << "<gpx><wpt lat='41' lon='2'><name>" << place
                                         << "</name></wpt><trk><trkseg><trkpt lat='42' lon='2'/>"
                                            "<trkpt lat='42.1' lon='2'/></trkseg></trk></gpx>";
    };
    write("Inn");
    view->Ejecuta_Comanda_Obj(CMD_MakeActiveWaypointFile, Show<TConjuntoElemsGPS>(trip).ElemN(0));
    // Compares the parent of the active list with the set that is open now, since the set may be
    // another object after each step. A failed ASSERT leaves only this function, so the steps that
    // follow are still tried.
    const auto expectActive = [&](const char* when) {
        const TBalizas* const active = document->Balizas().Active();
        ASSERT_TRUE(active) << when;
        EXPECT_EQ(active->padre, document->Busca_Elemento_GPS_nom(trip)) << when;
    };
    ASSERT_TRUE(view->Clear_All_b(true));
    Launch();
    expectActive("at the next start");
    ASSERT_TRUE(view->CloseFile(*document->Busca_Elemento_GPS_nom(trip)));
    view->Ejecuta_Comanda(CMD_Undo);
    expectActive("closed, and back");
    // The changed file is read again and gives new members. The list in them must take over from
    // the one that was active.
    write("Another inn");
    Show<TConjuntoElemsGPS>(trip);
    expectActive("read again");
}

// Saving the own list as GPX changes its name. After all has been closed, the program must come
// back to that file with its waypoint and not begin an empty list under the usual name.
TEST_F(ViewFiles, TheOwnListThatHadToTakeAnotherNameStaysTheOwnList) {
    Launch();
    TBalizas& own = *document->Balizas().BalizasUserC();
    AddWaypoint(own, "Mine", 2, 41);
    TStringNomFitx gpx = own.nombre;
    gpx.Cambia_Ext("gpx");
    ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo(gpx, own));
    ASSERT_TRUE(view->Clear_All_b(false));
    EXPECT_EQ(document->BalizasUserA()->nombre, gpx);
    EXPECT_EQ(document->BalizasUserA()->Numero(), 1);
}

// The usual list saves itself after each change. It has to do so also if the user opened it like
// any other file, but not if a part of it couldn't be read, for saving would then wipe that part
// out.
TEST_F(ViewFiles, NewWaypointsSaveThemselvesHoweverTheirFileWasOpened) {
    Launch();
    TBalizas& usual = *document->BalizasUserA();
    const std::string path = usual.nombre.c_str();
    usual.TeModifique();
    ASSERT_TRUE(document->Guarda_Elementos_autoguardar());
    const auto saved = std::filesystem::file_size(path);
    // Saves while the properties of the new waypoint are still being asked for, and then cancels.
    // The unfinished waypoint must not get into the file, so its size stays the same.
    view->Window().onMuestraProps = [&](auto&&...) {
        document->Guarda_Elementos_autoguardar();
        return false;
    };
    view->Ejecuta_Comanda(CMD_NewWaypoint);
    EXPECT_EQ(std::filesystem::file_size(path), saved);  // it was cancelled
    view->Window().onMuestraProps = [](auto&&...) { return true; };
    answer = ANSWER_No;
    // An empty text leaves the file as it is, the other adds a line that can't be read. The
    // expression !*damage is true in the first case, where the list may save itself, and false in
    // the second.
    for (const char* damage : {"", "W  hut A 95.0ºN 500.0ºE nonsense\n"}) {
        SCOPED_TRACE(damage);
        ASSERT_TRUE(view->Clear_All_b(false));
        std::filesystem::copy(SavedWaypoints("a.wpt").c_str(), path,
                              std::filesystem::copy_options::overwrite_existing);
        std::ofstream(path, std::ios::app) << damage;
        const auto size = std::filesystem::file_size(path);
        auto& opened = Show<TBalizas>(path.c_str());
        EXPECT_EQ(opened.bits.autoguardar, !*damage);  // before it has any
        view->SetObjetoSeleccionado(&opened, -1, true);
        ASSERT_TRUE(view->Ejecuta_Comanda(CMD_NewWaypoint));
        EXPECT_EQ(document->Guarda_Elementos_autoguardar(), !*damage);
        document->BalizasUserA()->TeModifique();
        EXPECT_EQ(document->Guarda_Elementos_autoguardar(), !*damage);
        // With the sound file the new waypoint makes it grow. The damaged one must keep its size,
        // as nothing may be written to it.
        EXPECT_EQ(std::filesystem::file_size(path) == size, *damage != 0);
    }
}

// The own list is moved into a set, and the set is saved. Its former file still lies on the disk
// and would be opened at the next start as well, which would show each waypoint twice. The sum
// over all open lists must equal the number before.
TEST_F(ViewFiles, WaypointsThatMovedIntoASetAreThereOnceAtTheNextStart) {
    Launch();
    TBalizas& file = *document->BalizasUserA();
    std::filesystem::create_directories(TStringNomFitx(Config->GetDirWpts()).c_str());
    std::filesystem::copy(SavedWaypoints("a.wpt").c_str(), file.nombre.c_str());
    Launch();
    TBalizas& moved = *document->BalizasUserA();
    const int waypoints = moved.Numero();
    ASSERT_GT(waypoints, 0);
    TConjuntoElemsGPS& set = *static_cast<TConjuntoElemsGPS&>(document->ElementSets()).CreaNuevo();
    TParamsInsertaHijo last;
    ASSERT_TRUE(document->Balizas().Saca_Hijo(moved) && set.Inserta_Hijo(moved, last, error));
    ASSERT_TRUE(ElemsIO.Guarda_Elemento_Directo((docs / "set.gpx").c_str(), set));
    ASSERT_TRUE(view->Clear_All_b(true));

    Launch();
    int shown = 0;
    for (const TBalizas& open : document->Balizas()) shown += open.Numero();
    EXPECT_EQ(shown, waypoints);
}

// The workspace is written once so that it exists, and then again with itself and an endless file
// in its list. Opening it must come to an end, with a single message.
TEST_F(ViewFiles, AWorkspaceThatListsItselfEnds) {
    TPerfil loop;
    const TStringNomFitx name = (docs / "loop.xcjt").c_str();
    ASSERT_TRUE(loop.GravateComo(name, error));
    loop.tracks.push_back({name});
    std::filesystem::create_symlink("/dev/zero", docs / "endless.trk");
    loop.tracks.push_back({(docs / "endless.trk").c_str()});
    ASSERT_TRUE(loop.GravateComo(name, error));
    view->Abre_Archivo(name, nullptr, "/mayrun");
    EXPECT_EQ(messages.size(), 1u);
}

// A script can do whatever the program can, so it may run only if the user has picked it, or a
// plug-in or his own settings have. If it is reached through a workspace, a link or a folder, it
// must be refused with a reason.
TEST_F(ViewFiles, OnlyWhatTheUserHasChosenIsRun) {
    const TStringNomFitx script = (docs / "a.vgs").c_str(), workspace = (docs / "w.xcjt").c_str();
    const TStringNomFitx track = (docs / "a.gpx").c_str();
    std::ofstream(docs / "a.vgs") << "";
    std::ofstream(docs / "a.gpx") << "<gpx><wpt lat='41' lon='2'/></gpx>";
    TPerfil list;
    ASSERT_TRUE(list.GravateComo(workspace, error));
    list.tracks.push_back({script});
    ASSERT_TRUE(list.GravateComo(workspace, error));
    NomArchivos_SetCallbackFileOpen(
        [&](TOpenFileNameVarno& dialog) { dialog.accepted = true, dialog.chosen = script; });
    DString named = script;
    TStringNomFitx proxied = script;
    bool close = false;
    // Each entry holds a way to the same script and the number of runs expected: 1 for the first
    // five, 0 for the rest.
    const struct {
        const char* way;
        std::function<void()> open;
        int runs;
    } ways[] = {
        {"dialog", [&] { view->Ejecuta_Comanda(CMD_OpenFile); }, 1},
        {"recent file",
         [&] { Config->Files.Recent.Nuevo_Archivo(script), view->Ejecuta_Comanda(CMD_RecentFile1); }, 1},
        {"command", [&] { view->Ejecuta_Comanda(CMD_RunScript, false, script); }, 1},
        {"plug-in", [&] { ExecVarnoGPSAPI(*view, 6, named); }, 1},
        {"start", [&] { Config->AutoOpen.Tracks = script, view->Carga_AutoOpen(close); }, 1},
        {"workspace", [&] { view->Ejecuta_Comanda(CMD_OpenWorkspace, false, workspace); }, 0},
        {"link", [&] { OpenLink(*view, DString("file://") << script); }, 0},
        {"index", [&] { view->LoadElement(proxied, nullptr, nullptr, &document->Tracks()); }, 0},
        {"anything else", [&] { view->Abre_Archivo(script); }, 0},
        {"all files of a folder",
         [&] {
             VectorS<TStringNomFitx> all;
             all.Anyade(track), all.Anyade(script);
             // The option that lets a script run doesn't help here, as nobody chose this one among
             // the files of the folder. The track beside it opens without a message.
             view->Abre_Archivos(all, nullptr, OPEN_MakeVisible, TA_None, "/mayrun");
         },
         0},
    };
    int runs = 0;
    view->Window().OnAbreScript = [&](const TStringNomFitx&, const char*, TMonitorProc*) { return ++runs; };
    for (const auto& [way, open, expected] : ways) {
        runs = 0, messages.clear();
        open();
        EXPECT_EQ(runs, expected) << way;
        // A run gives 1 - 1 = 0 messages, a refusal 1 - 0 = 1. So no way may end in silence.
        EXPECT_EQ(messages.size(), 1u - unsigned(expected)) << way;  // it says why not
    }
    NomArchivos_SetCallbackFileOpen({});
}

// Before something that can run or replace the open files is fetched, the user must be told what
// it is. The question goes by the name alone, since nothing has been loaded yet.
TEST_F(ViewFiles, WhatTheWebOffersToRunSaysWhatItIs) {
    answer = ANSWER_No;
    for (const auto& [name, said] : {std::pair("a.vgs", "runs as a script"),
                                     {"a.cjt", "is a workspace"},
                                     {"a.creator", "files beside it"}}) {
        messages.clear();
        view->Abre_Archivo((std::string("http://127.0.0.1:9/") + name).c_str(), nullptr, "/mayrun");
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr(said)));
    }
    // Nor does one that was downloaded from a server's list come without the question.
    Show<TVolGPS>(SavedTrack("walk.trk"));
    // The workspace is on the disk now but is marked as coming from the web, so it is asked about
    // despite the permission to run. No leaves the open track alone.
    ASSERT_TRUE(TPerfil().GravateComo((docs / "a.cjt").c_str(), error));
    messages.clear();
    view->Abre_Archivo((docs / "a.cjt").c_str(), nullptr, "/mayrun /fromweb");
    EXPECT_THAT(messages, testing::ElementsAre(testing::StartsWith("a.cjt is a workspace")));
    EXPECT_EQ(document->Tracks().Numero(), 1);

    answer = ANSWER_Yes;
    std::ostringstream workspace;
    workspace << std::ifstream(docs / "a.cjt").rdbuf();
    const HttpServer server([&](const HttpRequest&) { return HttpReply{workspace.str()}; });
    // What follows the question mark of the address isn't part of the file's name, and the ending
    // before it has to be recognised. With Yes the workspace opens, and as it is empty no track is
    // left.
    view->Abre_Archivo(server.Url("/a.cjt?day=2").c_str(), nullptr, "/mayrun");
    EXPECT_EQ(document->Tracks().Numero(), 0);  // it closes what is open
}

// The user gives up while the server keeps silent. What the connection still uses must stay until
// it has ended, and giving up is no failure that needs a message.
TEST_F(ViewFiles, WhatAnOpeningStillUsesStaysWhenItIsGivenUp) {
    Start();
    // The callback below captures nothing, so it can reach this variable only if it is static. A
    // static one keeps its value if the test is run again, hence the reset.
    static std::atomic<bool> reached;
    reached = false;
    std::promise<void> ended;
    const TcpServer silent([&](Connection& connection) {
        reached = true;
        // The text never arrives, so this returns only when the other side closes the connection.
        connection.ReadUntil("an end that never comes");
        ended.set_value();
    });
    SetCallbackProcesosLentos(
        [](void*, TMonitorProc&, const char*, const char*, bool& notResponding, EModoProcesosLentos mode,
           bool) {
            if (mode == MPL_Show) reached.wait(false);  // given up earlier, it wouldn't ask the server at all
            // Reports that the user no longer wants to wait, which makes the opening stop.
            return notResponding = true;
        },
        nullptr, nullptr);
    EXPECT_FALSE(view->Abre_Archivo(DString().Dsprintf("http://127.0.0.1:%d/a.trk", silent.Port()).c_str()));
    SetCallbackProcesosLentos(nullptr, nullptr, nullptr);
    EXPECT_TRUE(messages.empty());
    // Waits until the server has seen the connection end. This shows that it is closed after
    // giving up, and keeps the promise alive as long as the server's function may still set it.
    ended.get_future().wait();
}

// Reads 300 altered forms of a workspace in each of two formats. Nothing is expected of the
// results, since an altered file may still be readable; the test fails if reading or applying one
// brings the program down.
TEST_F(ViewFiles, DamagedWorkspacesDoNoHarm) {
    Show<TVolGPS>(SavedTrack("walk.trk"));
    for (const char* name : {"w.prf", "w.xcjt"}) {
        const TStringNomFitx file = (docs / name).c_str();
        ASSERT_TRUE(view->Guarda_Perfil(file, error));
        std::ifstream in(docs / name, std::ios::binary);
        // Read once before the loop, because each pass writes its altered form over the same file.
        const std::string bytes{std::istreambuf_iterator<char>(in), {}};
        ForEachMutation(bytes, 300, [&](const std::string& damaged) {
            std::ofstream(docs / name, std::ios::binary) << damaged;
            // A fresh workspace for each form, so that nothing is left in it from the one before.
            // Only those that could be read are applied to the view.
            if (TPerfil read; read.Abre(file, error)) view->Set_Vista_Perfil(read);
        });
    }
}
