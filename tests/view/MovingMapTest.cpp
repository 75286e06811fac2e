/*
 * Drives a moving map with simulated position fixes and checks what it records, saves, shows and
 * tells. The tests of Receiver push NMEA sentences through a pseudo terminal, so they run in real
 * time and have to wait for the program. Those of MovingMap feed fixes straight in and step the
 * simulated clock now themselves. Expected numbers follow from the simulated way: at 5 m per fix,
 * a walk from 0 to 200 m gives 40 points, the first at 5 m, and 195 m of distance. Start() stands
 * for a new start of the program, and what must outlive it is then read back from disk or from the
 * new document.
 */
#include <fstream>
#include <thread>

#include "base/TRegistroUsuario.h"
#include "devices/TListaProtocolos.h"
#include "document/TPerfil.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "elements/GroundHeights.h"
#include "elements/fields/Fields.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "formats/sentences/TComandaNMEA.h"
#include "support/PseudoTerminal.h"
#include "tracks/fields/FieldTexts.h"
#include "tracks/sections/TListaTramosVol.h"
#include "view/CameraFollow.h"
#include "view/PendingDialogs.h"
#include "view/StatusTexts.h"
#include "view/ViewAnimator.h"
#include "view/WithMovingMap.h"
#include "view/commands/Edits.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/ElementFiles.h"
#include "view/files/Saving.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/TripLog.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/Insertion.h"

namespace {

class MovingMap : public WithMovingMap {
protected:
    // Looks the track up anew at each call, so after a new recording begins it gives that one.
    // There must be a recording, since the pointer is used unchecked.
    TVolGPS& Recording() { return *Own().Track_Grabacion; }
    // Takes the text of the field rather than its number, so that the formatting and the "--" for
    // no value are tested too.
    DString Pace() {
        TValCampo pace;
        TParamsRetValCampo asShown;
        view->Retorna_Val_Campo_Global2(CAMPO_NavCurrentPace, pace, asShown);
        return pace.texto;
    }
    // Loads the file into a fresh track, so a test sees what is on disk and not what the open
    // recording holds in memory. A failed load is reported, but a track still comes back and the
    // test goes on.
    std::unique_ptr<TVolGPS> Read(const TStringNomFitx& file) {
        auto track = std::make_unique<TVolGPS>();
        EXPECT_TRUE(track->Lee(file, error, nullptr)) << error.c_str();
        return track;
    }
};

// ---- A receiver on a cable

class Receiver : public MovingMap {
protected:
    void SetUp() override {
        MovingMap::SetUp();
        LProtocolos->Init();
        // The variable holds the list of ports, separated by colons, and the number in puerto is
        // an index into it: 0 below is this cable.
        setenv("VARNOGPS_PORTS", cable.Path().c_str(), 1);
        Config->puertos[0].protocolName = "NMEA";
        Config->puertos[0].puerto = 0;
        // Stored as well as set, because tests read the configuration back with Lee() and expect
        // port 0 there.
        Config->puertos.Guarda();
    }
    void TearDown() override {
        unsetenv("VARNOGPS_PORTS");  // else the next test would find a receiver plugged in
        MovingMap::TearDown();
    }
    // RMC alone: it has no altitude. Northwards at 10 knots.
    void Send(int count) {
        // A burst is written whatever the state of the line. The single sentences of the waiting
        // loops are held back until the device is heard, and sent doesn't grow meanwhile, so time
        // and place have no gap.
        if (count == 1 && !device->Heard()) return;  // a full line would hold up the program, too
        for (; count > 0; count--, sent++) {
            DString body;
            // Time and place both come from sent: sentence 75 says 10:01:15 and 4706.2083. A step
            // of 1/360 minute of latitude is 1/360 nautical mile, just what 10 knots cover in a
            // second, so speed and places agree.
            body.Dsprintf("GPRMC,10%02d%02d,A,%.4f,N,00930.0000,E,10.0,0.0,%s,,", sent / 60, sent % 60,
                          4706 + sent / 360.0, date.c_str());
            // The checksum is taken over the body alone, without the "$" and the "*" that frame
            // it.
            device->Write(DString()
                              .Dsprintf("$%s*%02X\r\n", body.c_str(), TComandaNMEA::Calcula_Checksum(body))
                              .c_str());
        }
    }
    // Runs what was posted before each check, as the fixes are taken in that way. It gives up
    // after 3000 naps of 20 ms, about a minute. The condition is asked once more for the result,
    // so one that counts, like ++rounds > 50, ends at 52; such a call is simply a pause of about a
    // second.
    bool Until(const std::function<bool()>& done, const std::function<void()>& meanwhile = {}) {
        for (int tries = 0; tries < 3000 && (RunPosted(), !done()); tries++) {
            if (meanwhile) meanwhile();
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return done();
    }
    // The track appears only after fixes have come, so sentences are sent while waiting. A failure
    // here leaves just this helper, not the test that called it.
    void ConnectAndRecord() {
        Run(CMD_LiveGpsPosition), Run(CMD_StartRecording);
        ASSERT_TRUE(Until([&] { return Own().Track_Grabacion; }, [&] { Send(1); }))
            << testing::PrintToString(messages);
    }
    // Sentence n bears second n from zero, so the newest is at sent - 1. The limit is one second
    // lower, which lets the last one still be on its way. It counts on now being the time of the
    // first sentence.
    bool HasAll() { return Own().Ultimo_Fix.Hora.Segs1970() - now.Segs1970() >= sent - 2; }

    // Send() writes to device, so a test plugs in another receiver by pointing it elsewhere. It
    // must then outlive the sending.
    PseudoTerminal cable, *device = &cable;
    DString date = "140721";
    // Goes on across receivers: a second one continues in time and place where the first stopped.
    int sent = 0;
};

// Automatic search has to work a second time after the receiver has gone. A link at a fixed path
// plays the plug: creating it is plugging in, removing it is pulling out, while the list of ports
// stays the same.
TEST_F(Receiver, IsFoundByItselfWheneverItIsThere) {
    const Path port = docs / "gps";
    setenv("VARNOGPS_PORTS", port.c_str(), 1);
    Config->puertos[0].protocolName = "Auto-Detect";
    DString told, status;
    view->Window().onStatusBar = [&](const DString& text) { told = text; };
    view->Window().onStatusBarMovingMap = [&](const DString& text) { status = text; };
    Run(CMD_LiveGpsPosition);
    for (int plugged = 0; plugged < 2; plugged++) {
        // The text of the status bar is made on request, so the loop asks for it before each look.
        EXPECT_TRUE(Until([&] { return status.strstr("Looking for the GPS") >= 0; },
                          [&] { view->Tool<StatusTexts>().Actu_Barra_Status_MovingMap(); }));
        // Lives for one round. Nothing may be sent between its end and the next assignment of
        // device, and the wait at the top of the loop indeed sends nothing.
        PseudoTerminal receiver;
        device = &receiver;
        std::filesystem::create_symlink(receiver.Path(), port);
        EXPECT_TRUE(Until([&] { return Fleet().GetEstadoGPS() == GPS_Position; }, [&] { Send(1); }));
        EXPECT_GE(told.strstr("A GPS has been found: NMEA"), 0) << told.c_str();

        std::filesystem::remove(port);
        // Without this the second round could pass on the notice of the first.
        told = "", view->Tool<StatusTexts>().ForgetNotices();
    }
    EXPECT_THAT(messages, testing::IsEmpty());
}

// With a chosen port the program must wait for its receiver, not take the neighbour that slips
// into its place in the list. It also mustn't bother the user with messages, neither at the loss
// nor at the return.
TEST_F(Receiver, AChosenOneGoesOnByItselfAfterItsCableWasPulled) {
    const PseudoTerminal other;
    const Path port = docs / "gps";
    // The link comes first in the list and so has number 0, the configured port; the other
    // terminal has number 1.
    const auto plug = [&](const PseudoTerminal& receiver) {
        std::filesystem::create_symlink(receiver.Path(), port);
        setenv("VARNOGPS_PORTS", (port.string() + ":" + other.Path()).c_str(), 1);
    };
    plug(cable);
    ConnectAndRecord();
    Send(30);
    ASSERT_TRUE(Until([&] { return HasAll(); }));
    EXPECT_EQ(Fleet().GetEstadoGPS(), GPS_Position);
    // 10 knots are 5.14 m/s.
    EXPECT_NEAR(Own().Velocidad, 5.14, 0.01);

    messages.clear();
    std::filesystem::remove(port);
    setenv("VARNOGPS_PORTS", other.Path().c_str(), 1);  // its number stands for that one now
    cable.Unplug();
    ASSERT_TRUE(Until([&] { return Fleet().GetEstadoGPS() == GPS_Connecting; }));
    const int before = Recording().NumeroPuntos();
    // The loss of the cable has to bring the points to disk without a command from the user, as
    // the receiver may never return.
    EXPECT_EQ(Read(Recording().nombre)->NumeroPuntos(), before);
    int rounds = 0;
    // About a second in which the other terminal is the only port. A program going by the number
    // alone would settle on it here.
    Until([&] { return ++rounds > 50; });

    PseudoTerminal again;
    device = &again;
    plug(again);
    EXPECT_TRUE(Until([&] { return Recording().NumeroPuntos() > before + 5; }, [&] { Send(1); }));
    EXPECT_THAT(messages, testing::IsEmpty());
}

// The others were there before, or belong to something else.
TEST_F(Receiver, AChosenOneIsHeardAgainOnANewPort) {
    // At first the ports are cable 0, neighbour 1 and second 2; after the change neighbour 0,
    // silent 1, second 2 and again 3. The neighbour was there before and second belongs to the
    // other configured device, which leaves silent and again as new ones, and only the latter
    // speaks.
    PseudoTerminal neighbour, silent, second, again;
    Config->puertos[1].protocolName = "NMEA", Config->puertos[1].puerto = 2;
    const auto plug = [](std::initializer_list<const PseudoTerminal*> there) {
        std::string list;
        for (const PseudoTerminal* one : there) list += one->Path() + ":";
        setenv("VARNOGPS_PORTS", list.c_str(), 1);
    };
    plug({&cable, &neighbour, &second});
    ConnectAndRecord();
    const int before = Recording().NumeroPuntos();
    messages.clear();
    plug({&neighbour, &silent, &second, &again});
    cable.Unplug();
    device = &again;
    EXPECT_TRUE(Until([&] { return Recording().NumeroPuntos() > before + 5; }, [&] { Send(1); }));
    EXPECT_THAT(messages, testing::IsEmpty());

    // Saved while the receiver sits on its substitute port. The running configuration then has a
    // number other than 0, but the stored one must still say 0.
    Config->puertos.Guarda();
    Run(CMD_LiveGpsPosition), Run(CMD_LiveGpsPosition);  // off and on
    EXPECT_TRUE(Until([&] { return Fleet().GetEstadoGPS() == GPS_Position; }, [&] { Send(1); }));
    TConfigPuerto stored = Config->puertos[0];
    EXPECT_NE(stored.puerto, 0);
    EXPECT_TRUE(stored.Lee(0));
    EXPECT_EQ(stored.puerto, 0) << "at the next start it has its usual port again";

    Run(CMD_LiveGpsPosition);
    // Brings back port 0 as a new start would. That number now means the unplugged cable, so the
    // program has to find the receiver at number 1.
    Config->puertos.Lee();
    plug({&cable, &again});  // that start comes, but the port hasn't
    Run(CMD_LiveGpsPosition);
    EXPECT_TRUE(Until([&] { return Fleet().GetEstadoGPS() == GPS_Position; }, [&] { Send(1); }));
    EXPECT_THAT(messages, testing::IsEmpty());
}

// GPS counts its weeks in 10 bits, so an old receiver may tell a date 1024 weeks too early.
// Exactly that distance is mended; 1023 weeks can't come from the overflow, and such a date stays
// as told.
TEST_F(Receiver, TellsTheDateOfTodayAlsoWhenItHasCountedItsWeeksRound) {
    constexpr double kDay = 24 * 3600;
    for (const auto& [weeksBehind, isMended] : {std::pair(1024, true), {1023, false}}) {
        const TTempsUTC today = UtcNow();
        TTempsUTC told = today;
        told += -weeksBehind * 7 * kDay;
        // Send() puts this text into its sentences. Their time of day begins at 10:00 whatever the
        // real one is, hence the tolerance of a day below.
        told.A_Str_dd_mm_aa(date);
        Run(CMD_LiveGpsPosition);
        EXPECT_TRUE(Until([&] { return Fleet().GetEstadoGPS() == GPS_Position; }, [&] { Send(1); }));
        EXPECT_LT(std::abs((Own().Ultimo_Fix.Hora - (isMended ? today : told)).segs), kDay);
        Run(CMD_LiveGpsPosition);
    }
}

// What is sent depends on the selection: a waypoint, a collection or a track stands for the file
// it belongs to. Without a selection a single file with waypoints goes at once, while several need
// a question first.
TEST_F(Receiver, GetsTheSelectedWaypointsOrAllAfterAQuestion) {
    // Without a place the file stays empty. Such a file has nothing to send and mustn't count as
    // one of several.
    const auto open = [&](const char* name, const char* place) {
        auto* file = new TBalizas;
        file->nombre = name;
        if (place) AddWaypoint(*file, place, 2, 41);
        return &Open(file);
    };
    // Gives back what arrived at the other end of the cable. The messages are cleared first, so
    // that they belong to this command alone.
    const auto sent = [&](TElementoGPS* selected) {
        view->SetObjetoSeleccionado(selected, -1, true);
        messages.clear();
        Run(CMD_SendWaypointsToGps);
        return cable.Read(1000, 200);
    };
    const auto tells = [](const char* text) { return testing::ElementsAre(testing::HasSubstr(text)); };
    using testing::HasSubstr, testing::Not, testing::AllOf;
    open("own.wpt", nullptr), open("lakes.wpt", "LAKE");
    EXPECT_THAT(sent(nullptr), HasSubstr("LAKE"));
    EXPECT_THAT(messages, tells("Sent to the GPS: lakes.wpt"));

    TBalizas* const peaks = open("peaks.wpt", "PEAK");
    EXPECT_THAT(sent(&(*peaks)[0]), AllOf(HasSubstr("PEAK"), Not(HasSubstr("LAKE"))));
    EXPECT_THAT(messages, tells("Sent to the GPS: peaks.wpt"));
    std::ofstream(docs / "trip.gpx") << R"(<gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1">
<wpt lat="41" lon="2"><name>CAVE</name></wpt>
<rte><name>Plan</name><rtept lat="41" lon="2"/><rtept lat="41.1" lon="2"/></rte></gpx>)";
    auto& both = Show<TConjuntoElemsGPS>((docs / "trip.gpx").c_str());
    EXPECT_THAT(sent(&both), AllOf(HasSubstr("CAVE"), Not(HasSubstr("LAKE"))));
    EXPECT_THAT(messages, tells("Sent to the GPS: trip.gpx"));
    // Closed so that the later question lists exactly lakes, peaks and walk.
    view->CloseFile(both);
    std::ofstream(docs / "walk.gpx") << R"(<gpx version="1.1" xmlns="http://www.topografix.com/GPX/1/1">
<wpt lat="41.1" lon="2"><name>FORD</name></wpt>
<trk><trkseg><trkpt lat="41" lon="2"/><trkpt lat="41.1" lon="2"/><trkpt lat="41.2" lon="2"/></trkseg></trk></gpx>)";
    auto& walk = Show<TVolGPS>((docs / "walk.gpx").c_str());
    EXPECT_THAT(sent(&walk), AllOf(HasSubstr("FORD"), Not(HasSubstr("LAKE"))));
    EXPECT_THAT(messages, tells("Sent to the GPS: walk.gpx"));
    EXPECT_THAT(sent(nullptr), AllOf(HasSubstr("PEAK"), HasSubstr("LAKE"), HasSubstr("FORD")));
    EXPECT_THAT(messages, testing::ElementsAre(HasSubstr("Several files"),
                                               HasSubstr("lakes.wpt, peaks.wpt, walk.gpx")));
    // After a refusal not a byte may have gone down the cable.
    answer = ANSWER_No;
    EXPECT_EQ(sent(nullptr), "");
}

// While another job blocks the recording, arriving fixes may neither change it nor get lost: they
// are added once the block is released.
TEST_F(Receiver, FixesWaitWhileAJobHoldsTheRecording) {
    ConnectAndRecord();
    const int before = Recording().NumeroPuntos();
    {
        // Blocks the track until the end of this scope. The scope must close before the wait
        // below, which would otherwise never see the points.
        const TThreadBlockElem job(Recording(), false, "test");
        Send(20);
        int rounds = 0;
        Until([&] { return ++rounds > 10; });
        EXPECT_EQ(Recording().NumeroPuntos(), before);
    }
    // One less than the 20 that were sent, to tolerate one missing at the edge.
    EXPECT_TRUE(Until([&] { return Recording().NumeroPuntos() >= before + 19; }));
    VectorP<TElementoGPS> shown(1, 1, false);
    // The recording is listed below the fleet only while positions are received; after switching
    // off there is nothing there.
    EXPECT_EQ(Fleet().ObtenHijos_Adv(shown, nullptr), 1);
    Run(CMD_LiveGpsPosition);
    EXPECT_FALSE(Fleet().EsActivo());
    EXPECT_EQ(Fleet().ObtenHijos_Adv(shown, nullptr), 0);
}

// As above, but the connection ends while the fixes still wait, so they mustn't depend on it. The
// counter runs on over both pauses: about a second to read them and another to notice the loss.
TEST_F(Receiver, FixesThatWaitForAJobOutliveTheCable) {
    ConnectAndRecord();
    const int before = Recording().NumeroPuntos();
    int rounds = 0;
    {
        const TThreadBlockElem job(Recording(), false, "test");
        Send(20);
        Until([&] { return ++rounds > 50; });
        cable.Unplug();
        Until([&] { return ++rounds > 100; });
    }
    EXPECT_TRUE(Until([&] { return Recording().NumeroPuntos() >= before + 19; }));
}

// ---- Recording

TEST_F(MovingMap, APauseLeavesAGapAndTheTotalOutlivesTheProgram) {
    // The command to record a trip begins, pauses and resumes in turn. The 100 m walked in the
    // pause may appear neither in the points nor in the distance, nor may the gap be drawn as a
    // line.
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 200});
    Run(CMD_RecordTrip);
    Go({0, 300});
    Run(CMD_RecordTrip);
    Go({200, 300}, 5, -40);
    Run(CMD_NewWaypointAtMyPosition);
    Run(CMD_StopRecording);

    const auto saved = Read(Recording().nombre);
    // Two stretches of 200 m at 5 m each, 40 points apiece. Point 40 is the first after the pause
    // and so the one not joined to its predecessor.
    ASSERT_EQ(saved->NumeroPuntos(), 80);
    for (int i = 1; i < 80; i++) EXPECT_EQ(saved->puntos[i].Estado.joined, i != 40) << i;
    const TBalizas& marks = *document->BalizasUserA();
    EXPECT_LT(Distancia(marks[0].Coord, At({200, 300})), 1);
    EXPECT_FALSE(marks.Modificado());
    // Each stretch has 39 steps between its 40 points: 2 x 195 m. The descent of 40 m likewise
    // loses its first step.
    EXPECT_NEAR(Own().Odometros[ODO_Trip].GetValue(), 390, 3);
    EXPECT_NEAR(Own().Odometros[ODO_Descent].GetValue(), 39, 5);

    Start();
    Run(CMD_PlayTrack);  // neither a player nor a friend has a say in it
    TDatosGPSActual other = FixAt(At({0, 0}), 1, 0);
    // A fix of another mobile: it must not add to the user's own total.
    other.Id_Movil = "friend";
    Feed(other);
    Start();
    EXPECT_NEAR(Own().Odometros[ODO_Total].GetValue(), 390, 3);
}

TEST_F(MovingMap, ATripSavesItselfUntilItsEnd) {
    // Takes a point out, offers the track to both ways of saving, then counts what the file has.
    const auto changed = [&](int points) {
        Recording().Elimina_Punto(0, true);
        Own().SaveRecording();
        document->Guarda_Elementos_autoguardar();
        EXPECT_EQ(Read(Recording().nombre)->NumeroPuntos(), points);
    };
    Stand({0, 0});
    const auto canBeReversed = [&] {
        view->SetObjetoSeleccionado(&Recording(), -1, true);
        return view->Obten_Estado_Boton_2(CMD_ReverseTrack).enabled;
    };
    Run(CMD_RecordTrip);
    Go({0, 50});
    // Ten points less one. The later calls expect 9 again though they take out more: changes made
    // in a pause or after the end don't reach the file by themselves.
    changed(9);
    Run(CMD_RecordTrip);
    changed(9);
    EXPECT_FALSE(canBeReversed());  // it will go on
    Run(CMD_StopRecording);
    changed(9);
    EXPECT_TRUE(canBeReversed());
    // Starting the next trip mustn't drop the former one, as it has changes that no file holds.
    const ElementRef<TVolGPS> former = &Recording();
    Run(CMD_RecordTrip);
    EXPECT_TRUE(former && former->Modificado());

    Go({0, 100});
    Run(CMD_RecordTrip);  // it pauses
    Recording().Elimina_Punto(0, true);
    const int points = Recording().NumeroPuntos();
    const TStringNomFitx file = Recording().nombre;
    // Unlike the automatic saving, this command also writes the point removed during the pause,
    // and then closes the track.
    Run(CMD_StopSaveAndCloseTrack);
    EXPECT_FALSE(Own().Track_Grabacion);
    EXPECT_EQ(Read(file)->NumeroPuntos(), points);
    EXPECT_FALSE(view->Busca_Elemento_GPS_nom(file));
}

// A trip counts as unsaved at its end only if its file couldn't take everything. A plain roadbook
// point fits, a description doesn't, so the two rounds expect opposite answers.
TEST_F(MovingMap, WhatTheFileOfATripHasNoRoomForIsUnsavedAtItsEnd) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    for (const bool isDescribed : {false, true}) {
        Go(here + Spot(0, 50));
        Run(CMD_RoadbookPointAtMyPosition);
        TBalizasBase& marks = *Recording().waypoint_holder;
        ASSERT_TRUE(marks.Numero());
        if (isDescribed) {
            marks[marks.Numero() - 1].SetSubString(TBaliza::Description, "Rocks, keep north");
            // The change must be reported, as setting the text directly doesn't show that anyone
            // edited it.
            marks[marks.Numero() - 1].TeModifique();
        }
        Go(here + Spot(0, 50));
        Run(CMD_RecordTrip);
        Run(CMD_StopRecording);
        EXPECT_EQ(Recording().Modificado(), isDescribed);
        Run(CMD_RecordTrip);
    }

    // Also over a log-out in its middle.
    Go(here + Spot(0, 50));
    Run(CMD_RoadbookPointAtMyPosition);
    TBalizasBase& marks = *Recording().waypoint_holder;
    marks[marks.Numero() - 1].SetSubString(TBaliza::Description, "Reef 2");
    marks[marks.Numero() - 1].TeModifique();
    const int points = Recording().NumeroPuntos();
    const TStringNomFitx file = Recording().nombre;
    // The order is that of a log-out: keep, start anew, put back. The description isn't in the
    // track's file, so finding it afterwards proves that it came from what was kept.
    KeepUnsavedChanges(*view);
    Start();
    PutBackUnsavedChanges(*view);
    const auto* const trip = dynamic_cast<TVolGPS*>(view->Busca_Elemento_GPS_nom(file));
    ASSERT_TRUE(trip);
    EXPECT_NEAR(trip->NumeroPuntos(), points, 1);
    DString texts;
    for (const TBaliza& mark : *trip->waypoint_holder)
        texts << mark.GetSubString(TBaliza::Description) << ";";
    EXPECT_GE(texts.strstr("Reef 2"), 0) << texts.c_str();
}

TEST_F(MovingMap, ATripThatRestsCanBeSavedElsewhereAndEndsThere) {
    // Looks in the submenus alone, as the command isn't expected at the top level.
    const auto isOffered = [&] {
        TVectorComandas menu;
        Recording().SetMenuPopup(menu, CME_Tree, -1);
        bool found = false;
        for (const TItemComanda& item : menu) {
            if (!item.submenu) continue;
            for (const TItemComanda& below : *item.submenu) found |= below.id == CMD_SaveTrackAs;
        }
        return found;
    };
    std::string file = docs / "trip.gpx";
    // Plays the user in the file dialog. It refers to the variable file, so each later assignment
    // changes the answer; an empty name means cancel.
    NomArchivos_SetCallbackFileOpen(
        [&](TOpenFileNameVarno& dialog) { dialog.accepted = !file.empty(), dialog.chosen = file.c_str(); });
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 50});
    EXPECT_FALSE(isOffered());
    Own().Desactivate();
    EXPECT_TRUE(isOffered());
    const std::string trip = file;
    // The order matters: cancelling and exporting leave the trip going, and the check at the top
    // of the next round sees that. The track format comes last, because saving there ends it.
    for (const std::string& chosen : {std::string(), (docs / "trip.kml").string(), trip}) {
        EXPECT_TRUE(IsRecording()) << chosen;  // who cancels or exports it hasn't ended it
        file = chosen;
        view->Ejecuta_Comanda_Obj(CMD_SaveTrackAs, &Recording());
    }
    EXPECT_FALSE(IsRecording());
    // The callback refers to locals of this test and must be gone before they are.
    NomArchivos_SetCallbackFileOpen({});

    Stand({0, 50});
    Run(CMD_RecordTrip);
    Go({0, 100});
    // The next trip mustn't go on in the file the user chose, which keeps its 10 points.
    EXPECT_STRNE(Recording().nombre, file.c_str());
    EXPECT_EQ(Read(file.c_str())->NumeroPuntos(), 10);
}

// A silence is judged by the way covered in it. From 200 to 500 m in 60 s is 5 m/s, his usual
// speed, so it counts as moving; 1 m in the next 60 s is a rest.
TEST_F(MovingMap, WhoMovedOnWhileTheReceiverWasSilentHasNotStopped) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 200});
    now += 59, Feed(FixAt(At(here = {0, 500}), 5, 0));
    Go({0, 600});
    now += 59, Stand({0, 601});  // he rests
    Run(CMD_StopRecording);
    const auto saved = Read(Recording().nombre);
    EXPECT_NEAR(saved->Distancia_Total(), 595, 2);
    EXPECT_NEAR(saved->Velocidad_Media(false), 5, 0.1);
    EXPECT_NEAR(saved->tiempo_parado.segs, 60, 1);
    EXPECT_NEAR(Own().Odometros[ODO_Trip].GetValue(), 595, 2);
}

// The fix after the silence says 5 m/s, but 20 m in 91 s are far slower than that. The time counts
// as rest and the clock of movement must not take it, though the 20 m do count.
TEST_F(MovingMap, WhoGoesOnElsewhereAfterALongSilenceHasRested) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 500});
    const TOdometro::Clock& moving = Own().Odometros[ODO_Times].moving;
    const double before = moving.before;
    std::this_thread::sleep_for(std::chrono::milliseconds(100));  // its times are those of the clock
    now += 90, Feed(FixAt(At(here = {0, 520}), 5, 0));
    EXPECT_EQ(moving.before, before);
    Run(CMD_StopRecording);
    const auto saved = Read(Recording().nombre);
    saved->UpdateEnergy();
    EXPECT_NEAR(saved->tiempo_parado.segs, 91, 1);
    EXPECT_NEAR(saved->Distancia_Total(), 520, 6);
    EXPECT_NEAR(Own().Odometros[ODO_Trip].GetValue(), saved->Distancia_Total(), 0.1);
}

// Standing before and after the silence doesn't make it a rest: 150 m in 15 s are the 10 m/s of
// the rest of the way. What remains as stopped is 10 s at the first place and 9 s after arriving
// at the second.
TEST_F(MovingMap, TheWayBetweenTwoStopsCountsThoughTheReceiverWasSilent) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 200}, 10);
    for (int i = 0; i < 10; i++) Stand({0, 200});
    now += 14;
    for (int i = 0; i < 10; i++) Stand({0, 350});
    Go({0, 510}, 10);
    Run(CMD_StopRecording);
    const auto saved = Read(Recording().nombre);
    EXPECT_NEAR(saved->Distancia_Total(), 500, 2);
    EXPECT_NEAR(saved->Velocidad_Media(false), 10, 0.3);
    EXPECT_NEAR(saved->tiempo_parado.segs, 19, 1);
    EXPECT_NEAR(Own().Odometros[ODO_Trip].GetValue(), 500, 2);
}

// Figures of one trip belong together: after a new start all of them come back, and with a new
// trip they begin again at zero.
TEST_F(MovingMap, TheFiguresOfTheLastTripComeBackTogether) {
    constexpr TEnumCampo kFigures[] = {
        CAMPO_TripDistance, CAMPO_TrackTotalClimb, CAMPO_NavAverageSpeed, CAMPO_NavAverageSpeedInMovement,
        CAMPO_HighestSpeed, CAMPO_HighestAltitude, CAMPO_NavHighestPower, CAMPO_NavEnergySpent,
        CAMPO_TripTime,     CAMPO_NavChronometer,  CAMPO_TimeInMovement};
    const auto figures = [&] {
        std::vector<double> all;
        for (const TEnumCampo field : kFigures) all.push_back(Field(field).valor);
        return all;
    };
    Config->TiempoReal.Vehicle_Type = VEHICLE_Bicycle;
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 1000}, 10, 60);
    // The fixes arrive faster than real time, so without this nap the clocks would stay near zero.
    // The short way after it makes the nap count as movement.
    std::this_thread::sleep_for(std::chrono::milliseconds(1100));  // its times are those of the clock
    Go({0, 1010}, 10);
    Run(CMD_StopRecording);
    const std::vector<double> before = figures();
    // A figure of 0 would come back as 0 even if it had never been stored.
    EXPECT_THAT(before, testing::Each(testing::Gt(0)));
    Start();
    Stand({0, 1010});
    EXPECT_THAT(figures(), testing::Pointwise(testing::FloatNear(2), before));

    Run(CMD_RecordTrip);  // another trip
    Stand({0, 1010});
    for (const TEnumCampo field : {CAMPO_TripDistance, CAMPO_HighestSpeed, CAMPO_NavHighestPower,
                                   CAMPO_NavChronometer, CAMPO_NavAverageSpeed})
        EXPECT_LT(Field(field).valor, 1) << field;
}

TEST_F(MovingMap, TheTimeOfTheWayToAFixCountsAsMovingWithIt) {
    TOdometros counted(false);
    const TOdometro::Clock& moving = counted[ODO_Trip].moving;
    // The speed at a call decides about the time before that call. So the calls with 0, 5, 5 and 0
    // give two intervals of 100 ms in movement and a last one at rest.
    const auto tell = [&](float speed) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        counted.StartCronos(speed);
    };
    tell(0), tell(5);
    EXPECT_GE(moving.Seconds(), 0.1);
    tell(5), tell(0);
    EXPECT_LE(moving.Seconds() + 0.1, counted[ODO_Trip].total.Seconds());  // but for the last step

    const double before = moving.Seconds();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    // The way is given as rested, and that outweighs the speed of 5: the interval before it isn't
    // movement.
    counted.StartCronos(5, TOdometros::Way::Rested);  // the cable was pulled
    EXPECT_NEAR(moving.Seconds(), before, 0.05);

    TOdometro& times = counted[ODO_Times];
    for (const float speed : {5.0f, 0.0f}) {
        counted.StartCronos(speed);
        const double stopped = times.GetTiempoParado();
        // With no time allowed for a fix to come, the 200 ms below count as silence. The stopped
        // time mustn't grow then, whether he last moved or stood.
        times.moving.longest = 0;
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        EXPECT_NEAR(times.GetTiempoParado(), stopped, 0.05) << speed;  // nobody knows while it is out
    }
    const double stood = times.GetTiempoParado();
    counted.StartCronos(5);
    EXPECT_NEAR(times.GetTiempoParado(), stood, 0.05);  // it doesn't go back as he starts
}

// Some receivers tell the place first and the new speed in a later sentence of the same second.
// The place at 15 m thus arrives with speed 0, and is corrected to 15 at once. Judged by the first
// sentence alone, that way would be taken for standing.
TEST_F(MovingMap, ASpeedToldAfterThePlaceCountsForTheWayThere) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Stand({0, 0});
    float known = 0;
    for (const auto& [north, speed] : {std::pair(15.0, 15.0f), {30.0, 15.0f}, {30.0, 0.0f}}) {
        TDatosGPSActual fix = FixAt(At({0, north}), std::exchange(known, speed), 0);
        Feed(fix);
        fix.Velocidad = speed, Feed(fix);
    }
    EXPECT_NEAR(Own().Odometros[ODO_Trip].GetValue(), 30, 0.5);
}

// 5 m/s make 1000 m in 200 s, hence 3:20. Standing has no pace, and shows dashes instead of a
// division by zero.
TEST_F(MovingMap, APaceIsToldAsThatOfATrack) {
    Stand({0, 0});
    EXPECT_STREQ(Pace(), "--");
    Go({0, 100}, 5);
    EXPECT_STREQ(Pace(), "3:20");
}

// Up 75 and 60 m, down 55 and 80 m: 135 m either way. The live counters and the sum over the
// recorded points are separate calculations that have to agree.
TEST_F(MovingMap, TwoPassesAreAsHighUpAsDownAndInTheirRecording) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 750}, 15, 75);
    Go({0, 1300}, 15, -55);
    Go({0, 1900}, 15, 60);
    Go({0, 2700}, 15, -80);
    const auto expect_passes = [](double climb, double descent) {
        EXPECT_NEAR(climb, 135, 2);
        EXPECT_NEAR(descent, 135, 2);
    };
    expect_passes(Own().Odometros[ODO_Climb].GetValue(), Own().Odometros[ODO_Descent].GetValue());
    Run(CMD_StopRecording);
    const TVolGPS& track = Recording();
    expect_passes(track.Calcula_Ascension_Acumulada(-1, -1, true),
                  track.Calcula_Ascension_Acumulada(-1, -1, false));
}

TEST_F(MovingMap, ATripIsTickedOnlyWhilePositionsCome) {
    // A setting left over from before says that recording is on. It must neither show a trip as
    // ticked nor turn the first command below into a pause.
    Config->Estado_Ploteo = RECORDING_On;  // by a navigation that was given up
    EXPECT_FALSE(IsTripRecorded(*view));
    Run(CMD_RecordTrip);
    EXPECT_TRUE(IsRecording());
    Stand({0, 0});
    EXPECT_TRUE(IsTripRecorded(*view));
    Run(CMD_RecordTrip);
    EXPECT_FALSE(IsRecording());
}

// Deleting the last section and resetting the total both ask first. The refusal comes first, so
// the same recording can then serve for the consent.
TEST_F(MovingMap, WhatNoUndoBringsBackGoesOnlyAfterAQuestion) {
    Stand({0, 0});
    Run(CMD_RecordTrip);
    Go({0, 200});
    const int recorded = Recording().NumeroPuntos();
    const double total = Own().Odometros[ODO_Total].GetValue();
    // With legs by distance the command has no section of the user's to delete and must leave the
    // points alone.
    Config->Tracks.TrackLegMode = TVolGPS::kDistanceLegs;  // a lap isn't a part of its own
    Run(CMD_DeleteLastSection);
    EXPECT_EQ(Recording().NumeroPuntos(), recorded);
    Config->Tracks.TrackLegMode = TVolGPS::kUserSections;
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        answer = reply;
        messages.clear();
        Run(CMD_DeleteLastSection), Run(CMD_ResetTotalOdometer);
        EXPECT_THAT(messages, testing::ElementsAre(testing::HasSubstr("last section"),
                                                   testing::HasSubstr("total distance")));
        EXPECT_EQ(Recording().NumeroPuntos() == recorded, reply == ANSWER_No);
        EXPECT_EQ(Own().Odometros[ODO_Total].GetValue(), reply == ANSWER_No ? total : 0);
    }
}

TEST_F(MovingMap, AFailedSaveIsToldOnceAndTriedAgain) {
    // A plain file where the folder of the trips should be makes any saving there fail.
    std::ofstream(docs / "trips") << "no folder";
    Run(CMD_StartRecording);
    Go({0, 100});
    // Pauses, then resumes. Two pauses thus try to save in vain, but the user hears of it once.
    Run(CMD_PauseRecording), Run(CMD_PauseRecording);
    Go({0, 200});
    Run(CMD_PauseRecording);
    EXPECT_EQ(Told("can't be saved"), 1);
    Run(CMD_StopRecording);

    std::filesystem::remove(docs / "trips"), std::filesystem::create_directory(docs / "trips");
    EXPECT_TRUE(Own().SaveRecording());
    // The points of both stretches are there, 200 m at 5 m: what couldn't be saved stayed in
    // memory.
    EXPECT_EQ(Read(Recording().nombre)->NumeroPuntos(), 40);
}

// On disk is just the first half; the rest is kept aside at the log-out. The new start must join
// this into one track, whole and marked as changed because its file is still the short one.
TEST_F(MovingMap, ARecordingWhoseDiskIsGoneAtALogOutComesBackWhole) {
    Run(CMD_StartRecording);
    Go({0, 100});
    ASSERT_TRUE(Own().SaveRecording());
    std::filesystem::rename(docs / "trips", docs / "drawer");
    std::ofstream(docs / "trips") << "no folder";
    Go({0, 200});
    SaveAutomaticWorkspace(*view);
    KeepUnsavedChanges(*view);
    const int points = Recording().NumeroPuntos();
    std::filesystem::remove(docs / "trips");
    std::filesystem::rename(docs / "drawer", docs / "trips");

    Start();
    bool close = false;
    view->Carga_AutoOpen(close);
    ASSERT_EQ(document->Tracks().Numero(), 1);
    EXPECT_EQ(document->Tracks()[0].NumeroPuntos(), points);
    EXPECT_TRUE(document->Tracks()[0].Modificado());
}

// A trip begun soon after the last continues its file. The three rounds are a first trip, one
// continued from a closed file, and one continued while that file is open in the view. Equal
// counts in file and memory show that the older points weren't written twice.
TEST_F(MovingMap, ATripThatGoesOnHasEachPointOnceInItsFile) {
    Config->Tracks.AppendPreviousTrackTime = 600;
    TStringNomFitx file;
    for (const bool isOpen : {false, false, true}) {
        Start();
        if (isOpen) Show<TVolGPS>(file.c_str());
        now += 20;
        Run(CMD_StartRecording);
        Go(here + Spot(0, 300));
        ASSERT_TRUE(Own().SaveRecording());
        EXPECT_TRUE(!file.strlen() || Recording().nombre == file);
        file = Recording().nombre;
        EXPECT_EQ(Read(file)->NumeroPuntos(), Recording().NumeroPuntos()) << isOpen;
    }
}

// While the folder is out of reach, the morning's file can't be seen and its name is given out
// again. When saving works at last, the program must notice the file, leave it untouched and
// choose a new name.
TEST_F(MovingMap, ATripThatBeginsBeforeItsStickIsThereGetsAFileOfItsOwn) {
    Run(CMD_StartRecording);
    Go({0, 300});
    ASSERT_TRUE(Own().SaveRecording());
    const TStringNomFitx morning = Recording().nombre;
    const int points = Recording().NumeroPuntos();
    std::filesystem::rename(docs / "trips", docs / "stick");
    std::ofstream(docs / "trips") << "no folder";
    Start();
    Run(CMD_StartRecording);
    Go(here + Spot(0, 300));
    EXPECT_EQ(Recording().nombre, morning);
    std::filesystem::remove(docs / "trips"), std::filesystem::rename(docs / "stick", docs / "trips");
    ASSERT_TRUE(Own().SaveRecording());
    EXPECT_NE(Recording().nombre, morning);
    EXPECT_EQ(Read(morning)->NumeroPuntos(), points);
    EXPECT_EQ(Read(Recording().nombre)->NumeroPuntos(), Recording().NumeroPuntos());
}

// The open track still bears the old name, but no file is there any more. Going on in it would be
// wrong, so a second track has to appear.
TEST_F(MovingMap, ATripDoesNotGoOnInAnOpenOneWhoseFileWasMoved) {
    Run(CMD_StartRecording);
    Go({0, 300});
    ASSERT_TRUE(Own().SaveRecording());
    const TStringNomFitx morning = Recording().nombre;
    Start();
    Show<TVolGPS>(morning.c_str());
    std::filesystem::rename(morning.c_str(), docs / "archived.trk");
    Run(CMD_StartRecording);
    Go(here + Spot(0, 300));
    EXPECT_EQ(document->Tracks().Numero(), 2);
    EXPECT_NE(Recording().nombre, morning);
}

TEST_F(MovingMap, ACopyOfALongRecordingHasAllItsPoints) {
    // Makes the recording in memory thin out its older points, while its file keeps them. Copies
    // and exports must therefore draw on the file and not just on memory.
    Config->TiempoReal.Track_Reduction = 80, Config->TiempoReal.ViewTrackRecordingPoints = 10;
    Run(CMD_StartRecording);
    Go({0, 6000});
    ASSERT_TRUE(Own().SaveRecording());
    const int points = Read(Recording().nombre)->NumeroPuntos();
    EXPECT_LT(Recording().NumeroPuntos(), points);
    EXPECT_EQ(static_cast<TVolGPS&>(*CopyOf(Recording())).NumeroPuntos(), points);
    TStringNomFitx copy((docs / "copy").c_str());
    ASSERT_TRUE(WriteGpxCopy(Recording(), nullptr, copy, error)) << error.c_str();
    EXPECT_EQ(Read(copy)->NumeroPuntos(), points);
}

// Undoing a change to a track still being recorded mustn't restore the old state as a whole, as
// that would drop newer points. The ten removed ones return at the start and the end stays, both
// during the recording and after it.
TEST_F(MovingMap, UndoKeepsWhatWasRecordedSince) {
    Run(CMD_StartRecording);
    Go({0, 300});
    TVolGPS& track = Recording();
    for (const bool isOver : {false, true}) {
        ChangeElement(*view, track, [&] { return track.RemovePoints([](int i) { return i < 10; }) > 0; });
        Go(here + Spot(0, 300));
        if (isOver) Run(CMD_StopRecording);
        const int points = track.NumeroPuntos();
        const TTemps64_UTC end = track.puntos.Last().Temps;
        Run(CMD_Undo);
        EXPECT_EQ(track.NumeroPuntos(), points + 10);
        EXPECT_EQ(track.puntos.Last().Temps, end);
    }
}

TEST_F(MovingMap, LapsAreCutEachKilometre) {
    Config->Tracks.TrackLegMode = TVolGPS::kDistanceLegs;
    Run(CMD_StartRecording);
    Go({0, 1500}, 10);
    // The first point is at 10 m, so 1490 m are recorded: one full kilometre and 490 m of the
    // next.
    EXPECT_EQ(Recording().tramos->Numero(), 2);
    EXPECT_NEAR(Field(CAMPO_CurrentSectionDistance).valor, 490, 25);
}

TEST_F(MovingMap, ATrainingEndsAtItsGoal) {
    // Keeps the question for the distance from being shown; it is answered directly below. The
    // goal of 0.5 km lies between the two ways walked.
    view->Tool<PendingDialogs>().onInput = [](auto...) {};
    Stand({0, 0});
    Run(CMD_TrainingByDistance);
    view->Tool<PendingDialogs>().EndInputTextC(1, "0.5");
    Go({0, 450});
    EXPECT_TRUE(Fleet().Is_Training() && IsRecording());
    Go({0, 550});
    EXPECT_EQ(Told("reached your goal"), 1);
    EXPECT_FALSE(Fleet().Is_Training());
}

// The activity is guessed from the speed and changes one way: walking at 5 m/s, undecided at 7, a
// car at 9. Driving slowly afterwards doesn't make it a walk again, so no more energy is counted.
TEST_F(MovingMap, ByCarATripIsAWalkUntilItIsFast) {
    const auto activity = [&] { return Recording().Category(CAMPO_CategoryActivity)->valor; };
    Stand({0, 0});
    Run(CMD_StartRecording);
    Go({0, 400}, 5);
    EXPECT_EQ(activity(), kActivityWalking);
    const double spent = Field(CAMPO_NavEnergySpent).valor;
    EXPECT_GT(spent, 0);
    // Saved while it still counts as a walk. The file must later take over the new activity.
    EXPECT_TRUE(Own().SaveRecording());
    Go({0, 500}, 7);
    EXPECT_EQ(activity(), -1);  // perhaps a bicycle
    Go({0, 800}, 9);
    EXPECT_EQ(activity(), kActivityCar);
    Go({0, 1000}, 2);  // to the parking space
    EXPECT_NEAR(Field(CAMPO_NavEnergySpent).valor, spent, spent / 10);
    Run(CMD_StopRecording);
    EXPECT_EQ(Read(Recording().nombre)->Category(CAMPO_CategoryActivity)->valor, kActivityCar);
}

// Both the name of a mobile and its attributes come from the sender. Here each contains a path,
// and the recording must nevertheless lie in the folder of the trips.
TEST_F(MovingMap, ASenderChoosesNoFile) {
    Run(CMD_StartRecording);
    TDatosGPSActual fix = FixAt(At({0, 0}), 1, 0);
    fix.Id_Movil = "../../unit";
    fix.Atributos = DString("A../../unit*X170=") << (docs / "chosen.trk").c_str() << "*";
    Feed(fix), fix.Hora += 5, Feed(fix);
    const TDatosMovilMovingMap* const unit = Fleet().Busca_Movil_Id("../../unit");
    ASSERT_TRUE(unit && unit->Track_Grabacion);
    EXPECT_EQ(Path(unit->Track_Grabacion->nombre.c_str()).parent_path(), docs / "trips");
}

// A step of 3 and 4 m moves the place by 5 m. With the option on, such a step is held back, but 20
// m are too far for standing and the place follows.
TEST_F(MovingMap, WhoStandsKeepsHisPlaceIfHeLikes) {
    const auto wandered = [&] {
        Go(here + Spot{50, 0});
        Stand(here);
        const TPuntoCoord place = Own().Ultimo();
        Stand(here + Spot{3, 4});
        return Distancia(place, Own().Ultimo());
    };
    EXPECT_NEAR(wandered(), 5, 0.1);
    Config->TiempoReal.UseStaticNavigation_p = 1;
    EXPECT_NEAR(wandered(), 0, 0.01);
    Stand(here + Spot{20, 0});  // a boat that drifts
    EXPECT_NEAR(Distancia(At(here), Own().Ultimo()), 0, 0.1);
}

// Ten places 4 m to the east and ten 4 m to the west have their mean at the parked spot. In the
// second round the places of the first, 1500 m away, must stay out of the mean.
TEST_F(MovingMap, AWaypointOfOneWhoStandsIsTheMeanOfHisPlacesThere) {
    for (const Spot& parked : {Spot(0, 0), Spot(1500, 0)}) {  // the receiver was off on the way
        for (int i = 0; i < 20; i++) Stand(parked + Spot{i < 10 ? 4.0 : -4.0, 0});
        Run(CMD_NewWaypointAtMyPosition);
        const TBalizas& marks = *document->BalizasUserA();
        EXPECT_LT(Distancia(marks[marks.Numero() - 1].Coord, At(parked)), 1) << parked.x;
    }
}

// The small steps have neither speed nor course, as with a receiver that jitters. No course may be
// derived from them: before any walk there is none, and after one it stays north.
TEST_F(MovingMap, WhoStandsHasTheCourseOfHisLastSteps) {
    const auto wander = [&] {
        const Spot middle = here;
        for (const double metres : {-1.2, 0.9, 1.3, -0.8, -1.1, 1.4, 0.2, -1.3, 1.2, 1.1})
            Feed(FixAt(At(middle + Spot{metres, -metres / 2}), 0, -1));
        return Field(CAMPO_Course);
    };
    EXPECT_STREQ(wander().texto, "--");
    Go({0, 100});
    EXPECT_NEAR(wander().valor, 0, 0.01);
    EXPECT_EQ(Own().Velocidad, 0);
}

// At 0.3 m/s the course of 3.0 is too unsure and the former 1.5 stays. The magnetic one must
// follow the course shown, 1.5 - 0.1 = 1.4, and not the 2.9 of the sentence.
TEST_F(MovingMap, TheMagneticCourseIsTheTrueOneWithTheVariation) {
    for (const auto& [speed, course] : {std::pair(4.0f, 1.5f), {0.3f, 3.0f}}) {
        TDatosGPSActual fix = FixAt(At(here = here + Spot(speed, 0)), speed, course);
        fix.Rumbo_Magnetico = course - 0.1f;
        Feed(fix);
        EXPECT_NEAR(Field(CAMPO_Course).valor, 1.5, 0.01);
        EXPECT_NEAR(Field(CAMPO_NavMagneticCourse).valor, 1.4, 0.01);
    }
}

TEST_F(MovingMap, TheFieldsOfTheWaterTellOnlyWhatInstrumentsMeasure) {
    const auto text = [&](TEnumCampo field) { return std::string(Field(field).texto); };
    Feed(FixAt(At({0, 0}), 3, M_PI / 2));
    for (const TEnumCampo field : {CAMPO_SeaDepth, CAMPO_SeaLogSpeed, CAMPO_SeaApparentWindSpeed,
                                   CAMPO_SeaApparentWindDirection, CAMPO_SeaApparentWindFromBow})
        EXPECT_EQ(text(field), "--") << field;
    TDatosGPSActual fix = FixAt(At({3, 0}), 3, M_PI / 2);
    fix.Hay_Profundidad = fix.Hay_Viento_Rel = true;
    // The depth is cut, not rounded, to 7.2. The wind comes 90° from the bow and the bow points
    // east, so its direction is 180°.
    fix.Profundidad = 7.28f, fix.Viento_Rel_Vel = 6, fix.Viento_Rel_Ang = M_PI / 2;
    Feed(fix);
    EXPECT_EQ(text(CAMPO_SeaDepth), "7.2");                                // never more water than there is
    EXPECT_NEAR(Field(CAMPO_SeaApparentWindDirection).valor, M_PI, 0.01);  // from abeam, on the way east
}

TEST_F(MovingMap, PointsAreKeptAsOftenAsTheUserAsksFor) {
    // Of the 61 fixes at seconds 0 to 60, an interval of 20 keeps those at 0, 20, 40 and 60.
    for (const auto& [seconds, kept] : {std::pair(0, 61), {1, 61}, {2, 31}, {20, 4}}) {
        Start();
        Config->TiempoReal.Intervalo_Grabacion = seconds;
        Run(CMD_StartRecording);
        for (int i = 0; i <= 60; i++) {
            TDatosGPSActual fix = FixAt(At({0, 8.0 * i}), 8, 0);
            // Makes the steps 1.02 and 0.98 s in turn. A strict comparison with an interval of 1 s
            // would drop every other point.
            fix.Hora = fix.Hora + (i % 2 ? 0.02 : 0);  // no clock is exact
            Feed(fix);
        }
        Run(CMD_StopRecording);
        EXPECT_EQ(Recording().NumeroPuntos(), kept) << seconds;
    }
}

// By the leap seconds, or by the computer's date, which its first fixes had.
TEST_F(MovingMap, AClockThatTheReceiverCorrectsMovesWhatIsRecordedAlready) {
    const auto go = [&](double north) {
        while (here.y < north) {
            const TDatosGPSActual fix = FixAt(At(here = here + Spot(0, 5)), 5, 0);
            Feed(fix), Feed(fix);  // in two sentences
        }
    };
    // How far the clock is ahead at first, and the interval of recording: with 4 s there are fixes
    // that aren't kept, and the correction has to cope with them too.
    for (const auto& [ahead, interval] : {std::pair(2., 0), {18., 0}, {18., 4}, {3 * 86400., 0}}) {
        Start();
        Config->TiempoReal.Intervalo_Grabacion = interval;
        here = {0, 0}, now += ahead;
        Run(CMD_StartRecording);
        go(200);
        // The receiver corrects itself. The points already recorded have to move back by the same
        // amount, else time would run backwards in the track.
        now += -ahead;
        go(400);
        // A fix from 3 s before and 90 m aside, as from a delayed sentence. It must be left out
        // and mustn't be taken for another correction of the clock.
        TDatosGPSActual late = FixAt(At({90, 400}), 5, 0);
        late.Hora += -3;
        Feed(late);
        go(600);
        Run(CMD_StopRecording);
        const auto saved = Read(Recording().nombre);
        // At 5 m/s distance and time between neighbours must agree all along, above all at the
        // point of correction.
        for (int i = 1; i < saved->NumeroPuntos(); i++)
            EXPECT_NEAR(Distancia(saved->puntos[i - 1].Coord, saved->puntos[i].Coord),
                        5 * (saved->puntos[i].Temps - saved->puntos[i - 1].Temps), 6)
                << ahead << " " << i;
        EXPECT_NEAR(saved->distancia, 595, 6);
        EXPECT_NEAR((now - TTempsUTC(saved->puntos.Last().Temps)).segs, 0, 1);
    }
}

TEST_F(MovingMap, ADateThatIsWrongForAWhileLeavesTheOthersAsTheyWere) {
    for (const double wrong : {-3e8, -86400., 86400.}) {  // by a day: it changes the date beside midnight
        Start();
        here = {0, 0};
        Run(CMD_StartRecording);
        const TTempsUTC start = now;
        // The steps add up to zero: the date is off by wrong, then by wrong - 5, and is right from
        // the third on. The first point must have its true time again in the end.
        for (const double change : {wrong, -5., 5 - wrong, 0.}) {
            Go({0, here.y + 200});
            // The 1 taken off makes up for the second that the next fix adds, so without a change
            // of date both have the same time.
            now += change - 1;
            Stand(here);  // the next sentence of the same second
        }
        Run(CMD_StopRecording);
        const auto saved = Read(Recording().nombre);
        EXPECT_NEAR(saved->puntos[0].Temps - start.Segs1970(), 0, 10);
        EXPECT_NEAR((now - TTempsUTC(saved->puntos.Last().Temps)).segs, 0, 1);
        EXPECT_NEAR(saved->distancia, 790, 6);
    }
}

TEST_F(MovingMap, AnEarlierRecordingThatGoesOnKeepsItsDateWhateverTheComputersClockSays) {
    for (const int year : {2021, 2081}) {
        Start();
        now = TTemps(year, 7, 14, 10, 0, 0);
        Run(CMD_StartRecording);
        const TTempsUTC start = now;
        Go(here + Spot{0, 50});
        // Goes on recording in the same track. The leap of a day that follows is a real pause, not
        // a correction, so the earlier points keep their date.
        Own().Configura_Vuelo_Moving_Map(Own().Track_Grabacion);
        now += 86400;
        Go(here + Spot{0, 50});
        EXPECT_NEAR(Recording().puntos[0].Temps - start.Segs1970(), 0, 2) << year;
        EXPECT_NEAR((now - TTempsUTC(Recording().puntos.Last().Temps)).segs, 0, 1) << year;
    }
}

TEST_F(MovingMap, DepthsMayBeRecordedButTheBoatDoesNotClimb) {
    Config->TiempoReal.Modo_Altura_Grabacion = ALTITUDE_Depth;
    Config->TiempoReal.Intervalo_Grabacion = 6;  // so that the last fix isn't kept at once
    Run(CMD_StartRecording);
    for (int second = 0; second < 100; second++) {
        TDatosGPSActual fix = FixAt(At({0, 3.0 * second}), 3, 0);
        // Depths exist from second 11 to 49 and from 61 to 99. Points without one mustn't get the
        // altitude of 500 instead, which would look like a depth.
        fix.Hay_Profundidad = second % 50 > 10;  // it begins late, and is lost for a while
        fix.Profundidad = 10.37f + float(second) / 2;
        Feed(fix);
        Feed(fix);  // the next sentence of the same moment
    }
    EXPECT_NEAR(Recording().puntos.Last().Altura(), 58, 2);
    // Depths end in .37 or .87 and are cut to tenths: 57.37 becomes 57.3, which is 0.2 below the
    // next half.
    EXPECT_NEAR(std::remainder(Recording().puntos.Last().Altura(), 0.5), -0.2,
                0.01);  // in tenths: 0.3 or 0.8
    for (const TPuntVol& point : Recording().puntos) EXPECT_NE(point.Altura(), 500);
    EXPECT_EQ(Field(CAMPO_LiveAltitude).valor, 500);
    EXPECT_EQ(Field(CAMPO_LiveVerticalSpeed).valor, 0);
    EXPECT_EQ(Own().Odometros[ODO_Climb].GetValue(), 0);
    Run(CMD_StopRecording);
    // Stopping adds the last fix, which the interval of 6 had held back.
    EXPECT_NEAR(Recording().puntos.Last().Altura(), 59, 1);
    // The first point was recorded before any depth came, and its file must say that there is
    // none.
    EXPECT_LT(Read(Recording().nombre)->puntos[0].Altura(), -999);
}

// The first sentence of a second has the place without an altitude, the next brings the 450 m.
// Both make one point, and the missing altitude mustn't get into a file of any of the three
// formats.
TEST_F(MovingMap, AnAltitudeThatComesAfterThePlaceIsNoClimb) {
    for (const int format : {1, 2, 3}) {  // TRK, IGC, GPX
        Start();
        Config->Tracks.DefaultTrackFormat = format;
        Run(CMD_StartRecording);
        for (int second = 0; second < 5; second++) {
            TDatosGPSActual fix = FixAt(At({0, 8.0 * second}, TDatosGPSActual::kNoAltitude), 8, 0);
            fix.Sentencia = "GPRMC";
            Feed(fix);
            fix.Coord.alt = 450, fix.Sentencia = "GPGGA";
            Feed(fix);
        }
        Run(CMD_StopRecording);
        const auto saved = Read(Recording().nombre);
        ASSERT_EQ(saved->NumeroPuntos(), 5);
        for (const TPuntVol& point : saved->puntos) EXPECT_EQ(point.Altura(), 450) << format;
    }
}

TEST_F(MovingMap, NoFixMakesAFieldSayNan) {
    Run(CMD_StartRecording);
    Config->TiempoReal.Mostrar_Radio_Giro2 = 1;
    // Crosses the date line, goes back in time, repeats a moment, and stands on both poles, where
    // a course has no meaning. Speed and course are unknown throughout.
    for (const auto& [lon, lat, seconds] : {std::tuple(179.9999, 10.0, 1),
                                            {-179.9999, 10.0, 1},
                                            {-179.9998, 10.0, -30},
                                            {-179.9998, 10.0, 0},
                                            {0.0, 90.0, 1},
                                            {90.0, 90.0, 1},
                                            {180.0, 90.0, 1},
                                            {0.0, -90.0, 100000},
                                            {0.0, -90.0, 1}}) {
        now += seconds - 1;
        Feed(FixAt(TPuntoCoord(TPuntoGrados(lon, lat)), -1, -1));
        if (!Own().Navegacion_Activada()) Run(CMD_NavigateToMyPosition);
        Paint();
        // Goes through plain numbers, so that new fields are tested without being listed here.
        for (int field = 0; field < 3000; field++) {
            const TValCampo value = Field(TEnumCampo(field));
            EXPECT_TRUE(std::isfinite(value.valor) && value.texto.strstr("nan") < 0)
                << field << " at " << lon << ", " << lat;
        }
    }
}

// Closing the track doesn't end the recording: the next fixes go into another one, and the closed
// file keeps its 20 points.
TEST_F(MovingMap, ClosingTheRecordingBeginsAnother) {
    Run(CMD_StartRecording);
    Go({0, 100});
    const TStringNomFitx first = Recording().nombre;
    ASSERT_TRUE(view->CloseFile(Recording()));
    Go({0, 200});
    Paint();
    EXPECT_EQ(Read(first)->NumeroPuntos(), 20);
    EXPECT_GE(Recording().NumeroPuntos(), 20);

    DString status;
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    Run(CMD_StopRecording);
    const TStringNomFitx second = Recording().nombre;
    Run(CMD_StartRecording);
    // Beginning anew takes the finished trip out of the document; the status bar says where it
    // went, and undo brings it back.
    EXPECT_LT(document->Tracks().Pos_Vuelo(second), 0);
    EXPECT_GE(status.strstr(DString("saved as ") << second.nom_fitx_ext() << " ("), 0) << status.c_str();
    Run(CMD_Undo);
    const int back = document->Tracks().Pos_Vuelo(second);
    ASSERT_GE(back, 0);
    EXPECT_EQ(document->Tracks()[back].Numero(), 2);  // its start and its end
}

TEST_F(MovingMap, ATripIsOpenAgainAfterAllWasClosedForAWhile) {
    Run(CMD_StartRecording);
    Go({0, 300});
    TStringNomFitx workspace;
    answer = ANSWER_Yes;
    ASSERT_TRUE(CloseForNow(*view, workspace));
    EXPECT_FALSE(document->Tracks().Numero());
    OpenAgain(*view, workspace, nullptr);
    RunPosted();
    EXPECT_EQ(document->Tracks().Numero(), 1);
}

// Traces a glide over flat ground at 400 m: first the wind is found from circling, then the point
// where the line of descent meets the ground.
TEST_F(MovingMap, APilotSeesTheWindAndWhereHisGlideEnds) {
    struct Plain : GroundHeights {
        bool HasModels() const override { return true; }
        bool Son_Todos_DEMS() const override { return true; }
        float HeightAt(const TPuntoCoord&, float, TMonitorProc*) override { return 400; }
        void AppendProfile(const TPuntoCoord&, const TPuntoCoord&, TPolilineaCoords&) override {}
    } plain;
    Registro.SetEdition(TRegistroUsuario::Edition::Ulsen);
    Config->TiempoReal.View_Wind_Arrow = true;
    Start();
    // The ground is a local of this test, so the former one has to be put back at the end, before
    // plain is gone.
    GroundHeights* const models = std::exchange(document->ground, &plain);
    Run(CMD_StartRecording);

    for (int second = 0; second < 120; second++) {  // circles at 10 m/s, in 3 m/s from the west
        // A circle of 10 m/s through the air, with 3 m/s added to the east. The wind has to be
        // found from how the speed over ground varies with the course.
        const Spot overGround(10 * std::sin(second * 0.3) + 3, 10 * std::cos(second * 0.3));
        here = here + overGround;
        Feed(FixAt(At(here, altitude += 0.5f), float(overGround.norma()),
                   float(Normaliza_AnguloRad(std::atan2(overGround.x, overGround.y)))));
    }
    EXPECT_NEAR(Own().Viento_Movil_Vel, 3, 0.4);
    EXPECT_NEAR(Own().Viento_Movil_Dir, 3 * kRightAngle, 0.3);

    Run(CMD_UpdateProfileAhead);
    // He has been climbing, so his line doesn't meet the ground within the range examined.
    EXPECT_STREQ(Field(CAMPO_GlidingRange).texto, "> 12000");
    Go(here + Spot(0, 900), 10, -90);  // 1 in 10, and 70 m are left
    Run(CMD_UpdateProfileAhead);
    Paint("gliding");
    EXPECT_NEAR(Distancia(Own().Corte_DEM.groundPoint, At(here)), 700, 110);

    TDatosGPSActual measured = FixAt(At(here, altitude), 10, 0);  // its barometer says less than the GPS
    measured.Altura_Baro = altitude - 45, measured.Hay_Altura_Baro = true;
    Feed(measured);
    EXPECT_FLOAT_EQ(Recording().puntos.Last().Altura(), altitude - 45);
    // The measured height replaces that of the GPS in the recording and on the map alike. It also
    // stays through the next sentence, which has no altitude.
    EXPECT_FLOAT_EQ(Own().Ultimo().alt, altitude - 45);  // he flies on his line
    measured.Hora += 1;
    measured.Sentencia = "GPRMC", measured.Coord.alt = TDatosGPSActual::kNoAltitude;  // the next comes later
    Feed(measured);
    EXPECT_FLOAT_EQ(Own().Ultimo().alt, altitude - 45);

    Registro.SetEdition(TRegistroUsuario::Edition::Perdo);  // where who is so low counts as on the ground
    const auto heightIn3D = [&] {
        return Fleet().MovilSeleccionado()->Ultimo(true, TDatosMovilMovingMap::SNAP_Both, false, true).alt;
    };
    // 25 m above the ground are taken for standing on it, so the 3D view puts him at 400.
    EXPECT_EQ(heightIn3D(), 400);
    view->SetObjetoSeleccionado(&Recording(), -1, true);
    Run(CMD_Play);
    const int low = Recording().NumeroPuntos() - 10;
    // Sets the player to ten points before the end. Beside a line that is being played, the mobile
    // must be at the height of that line and not on the ground.
    document->animator.tiempo = Recording().Temps_Punt_UTC(low);
    bool repaint = false;
    EXPECT_TRUE(view->Tool<ViewAnimator>().EvTimer(10, repaint));
    EXPECT_NEAR(heightIn3D(), Recording().puntos[low].Altura(), 1);  // but not beside the line that is played
    Run(CMD_Stop);
    document->ground = models;
}

// ---- The view

TEST_F(MovingMap, TheMapFollowsAndTurnsWithTheCourse) {
    // So fast that a turn is over within a paint or two.
    Config->TiempoReal.MapRotatingSpeed = 1e6;
    Run(CMD_StartRecording);
    Go({0, 300}), Go({400, 300});
    Paint(), Paint("following");
    EXPECT_LE(DistanciaTx(Pixel(At(here)), TPointIG(kWidth / 2, kHeight * 3 / 4)), 2);
    EXPECT_NEAR(Pixel(At(here + Spot(100, 0))).x, kWidth / 2, 3);  // east is up
    EXPECT_LT(Pixel(At(here + Spot(100, 0))).y, kHeight * 3 / 4);

    // Standing still needs neither the maps painted again nor a timer.
    Feed(FixAt(At(here), 0, float(kRightAngle))), Paint();
    // Equal fixes at one place mustn't have the fixed layers painted again, which would cost power
    // for nothing.
    const int paints = view->Tool<ViewPainter>().fixedPaints;
    for (int i = 0; i < 5; i++) Feed(FixAt(At(here), 0, float(kRightAngle))), Paint();
    EXPECT_EQ(view->Tool<ViewPainter>().fixedPaints, paints);
    bool repaint = false;
    EXPECT_FALSE(view->Tool<ViewAnimator>().EvTimer(10, repaint));

    // Suspends the following, so the map stays while he goes on. Going back, choosing a way to
    // follow and starting towards a waypoint must each end this.
    view->idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);  // as a drag does
    Go({600, 300}), Paint();
    EXPECT_GT(DistanciaTx(Pixel(At(here)), TPointIG(kWidth / 2, kHeight * 3 / 4)), 20);
    Run(CMD_BackToMyPosition), Paint();
    EXPECT_LE(DistanciaTx(Pixel(At(here)), TPointIG(kWidth / 2, kHeight * 3 / 4)), 2);

    view->idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    Run(CMD_FollowPositionCentred);  // who chooses how to follow wants to see it
    Go({800, 300}), Paint(), Paint();
    EXPECT_LT(std::abs(Pixel(At(here)).x - kWidth / 2), kWidth / 2);
    EXPECT_FALSE(view->idc.follow_suspended);

    TBaliza goal;
    goal.Coord = At({5000, 500});
    view->idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    view->Ejecuta_Comanda_Obj(CMD_GoToWaypoint, &goal);  // a new journey begins where he is
    EXPECT_FALSE(view->idc.follow_suspended);

    Go({1000, 500}), Paint(), Paint();
    // The view comes back after each file that opens, and doesn't grow.
    const double scale = view->idc.Escala();
    TPerfil shown;
    // Storing the view and setting it again must be neutral; a small growth would add up with each
    // file opened.
    EXPECT_TRUE(view->Guarda_Vista_Perfil(shown) && view->Set_Vista_Perfil(shown));
    EXPECT_NEAR(view->idc.Escala() / scale, 1, 0.01);
    TRectCoord seen;
    EXPECT_TRUE(view->Obten_Rect_Pantalla(seen));
    EXPECT_NEAR(seen.Ancho() / shown.viewRect.Ancho(), 1, 0.02);
}

// The status is computed again and again while the mouse rests. That may not cause a repaint, but
// a real move has to.
TEST_F(MovingMap, TheLineToTheMouseIsPaintedAnewOnlyWhenItMoves) {
    Config->TiempoReal.Elastic_Line = true;
    Stand({0, 0});
    Mouse().MouseMove({300, 200}, 0, false);
    ASSERT_TRUE(Fleet().EsActivo() && Fleet().MovilSeleccionado());
    const int before = view->context.repaints;
    view->Tool<StatusTexts>().Calcula_Datos_Ptr_Status(Mouse().mouse);  // as at each beat
    EXPECT_EQ(view->context.repaints, before);
    Mouse().MouseMove({310, 200}, 0, false);
    EXPECT_GT(view->context.repaints, before);
}

TEST_F(MovingMap, NorthStaysUpOnTheWayToTheMobile) {
    Config->TiempoReal.TrackUp_MovingMap = 0;
    Config->Vistas.Smooth_Camera_Pannings = true;
    // Without a timer the glide back can't move by itself and is still under way when it is
    // checked.
    view->Window().onStartTimerPlay = [](bool) {};
    Run(CMD_StartRecording);
    Go({400, 0}), Paint(), Paint();
    view->idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    Go({900, 0}), Paint();
    Run(CMD_BackToMyPosition);
    ASSERT_TRUE(view->Tool<CameraGlide>().Flying());
    Paint();
    // The camera flies east to the mobile, but the map mustn't turn into that direction on the
    // way.
    EXPECT_EQ(view->idc.Rumbo(), 0);
    view->Tool<CameraGlide>().Finish();

    // A turn that has begun is finished.
    Config->TiempoReal.MapRotatingSpeed = 1;
    // A view left slightly askew, with a slow turn: painting goes on until it ends, and it must
    // end exactly at north.
    view->idc.SetRumboVista(0.1f);
    CameraFollow& follow = view->Tool<CameraFollow>();
    do Paint();
    while (follow.IsTurning());
    EXPECT_EQ(view->idc.Rumbo(), 0);
}

}  // namespace
