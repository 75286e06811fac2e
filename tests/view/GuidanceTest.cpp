/*
 * Moves a simulated user along tracks, routes and roads, and checks what guidance tells him and
 * what it keeps for the next start. Guidance sets up a view and a document that records its
 * alerts; its helpers write trails, routes, places and cameras to files and open them. Driving
 * adds a net of streets, which its subclasses replace by others. A test usually gives a position
 * with Stand, begins guidance by a command, moves on with Go and then reads Field, Told or
 * Alerted. What was posted runs in RunPosted, and a way that is looked for in the background is
 * taken in WaitForRouting, so these calls come before the checks that depend on them.
 */
#include <fstream>
#include <sstream>
#include <thread>

#include "base/FolderServices.h"
#include "base/TRegistroUsuario.h"
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "files/io/FileStamps.h"
#include "frames/lists/TFrameListasDatos.h"
#include "geocoding/TListaGeoCodes.h"
#include "mapindex/index/TIndiceMapas.h"
#include "navigation/services/TKelmLogger.h"
#include "routing/creation/TRedCreator.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/network/TRedesMapa.h"
#include "routing/search/TThreadRouting.h"
#include "tracks/editing/TrackTools.h"
#include "vectormaps/TMapaVectorial.h"
#include "vectormaps/writer/TMapaVectorialFastCreator.h"
#include "view/ViewAnimator.h"
#include "view/WithMovingMap.h"
#include "view/commands/Edits.h"
#include "view/commands/NumberedInterface.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/InterruptedNavigation.h"
#include "view/navigation/RoadRequests.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/Insertion.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"

namespace {

// Places are given as Spots, in metres east and north of a common origin; At turns them into
// coordinates. Distances in the checks can therefore be added up from the numbers in the test.
class Guidance : public WithMovingMap {
protected:
    // A document that notes its alerts instead of showing them. The texts of popups pile up in
    // seen until a test clears them, while followed and rest hold just the latest value and unit.
    struct Alerts : Document {
        using Document::Document;
        int AlertPopup(const char* what, const char*, const char*, int) override {
            return seen.push_back(what), 0;
        }
        void FollowAlert(const char*, const char* value, const char* unit) override {
            // The value comes as text and is kept as a number; the unit may carry the limit behind
            // it, as in "m (Maximum: 50 m)".
            followed = atof(value), rest = unit;
        }
        std::vector<std::string> seen;
        double followed = 0;
        std::string rest;
    };

    void SetUp() override {
        WithMovingMap::SetUp();
        // The view was given the document, so it goes first. The new pair is made the other way
        // round: the document takes the view in its constructor and is then handed to it by
        // SetDatos.
        view.reset(), document.reset();
        view = std::make_unique<View>();
        document.reset(alerts = new Alerts(*view));
        view->SetDatos(document.get());
        view->idc.width = kWidth, view->idc.height = kHeight;
        // The 50 is the limit in metres that the alert names as its maximum, and offroute.wav is
        // the sound that is looked for in the program log. Tests that leave the track by 40 or by
        // 120 m rely on it.
        Config->SetValorStr("Alarms", "317", "1,1,50,0,0,1,offroute.wav,60,0");
    }

    // From corner to corner at 4 m/s: north and then east, a kilometre each.
    TVolGPS& Trail(const std::vector<Spot>& corners = {{0, 0}, {0, 1000}, {1000, 1000}}) {
        // Each leg has 50 steps of 5 seconds: 1000 m / 50 = 20 m per step, which is 4 m/s.
        constexpr int kSteps = 50;
        TVolGPS track;
        TTempsUTC time = now;
        // The track was recorded a day ago, so its times don't mix with those of the simulated
        // fixes.
        time += -86400;
        // Three corners give 2 * 50 + 1 = 101 points. At the last one, i / kSteps is already the
        // last corner; the limit in std::min keeps the next corner within the array, and both
        // being the same the point falls on the end.
        for (size_t i = 0; i <= (corners.size() - 1) * kSteps; i++, time += 5) {
            const Spot from = corners[i / kSteps], to = corners[std::min(i / kSteps + 1, corners.size() - 1)];
            const double share = double(i % kSteps) / kSteps;
            TPuntVol point;
            point.Coord = At({from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share});
            point.Temps = time;
            point.Estado.joined = true;
            track.Anyade_Punto_cp(point);
        }
        // The track is written and opened again, so tests work with an object that belongs to the
        // document. A later call writes the same file anew.
        EXPECT_TRUE(track.GravateComo((docs / "trail.trk").c_str(), error, nullptr, nullptr));
        return Show<TVolGPS>((docs / "trail.trk").c_str());
    }
    TBalizas& Places(std::initializer_list<std::pair<const char*, Spot>> places) {
        auto* file = new TBalizas(nullptr);
        for (const auto& [name, spot] : places) AddWaypoint(*file, name, At(spot).Lon(), At(spot).Lat());
        Save(file, docs / "places.wpt");
        return Show<TBalizas>((docs / "places.wpt").c_str());
    }
    TRuta& Route(const std::vector<Spot>& spots) {
        auto* route = new TRuta(nullptr);
        for (const Spot& spot : spots) route->Anyade_coord(At(spot), "Mark");
        Save(route, docs / "route.rte");
        return Show<TRuta>((docs / "route.rte").c_str());
    }
    // Cameras aren't opened like the files of the user: they are written to the folder of the
    // radars, from where Abre_BalizasPoi reads them. So they stay apart from the waypoints that
    // Places shows.
    void Cameras(std::initializer_list<std::pair<const char*, Spot>> places) {
        auto* cameras = new TBalizas(nullptr);
        for (const auto& [name, spot] : places) AddWaypoint(*cameras, name, At(spot).Lon(), At(spot).Lat());
        Save(cameras, docs / "VarnoGPS/Radars/cameras.wpt");
        document->Abre_BalizasPoi();
    }
    // Imitates a power cut during guidance. Cancelling would also delete what was kept for the
    // next start, so that is put aside before and written back afterwards. Then the program begins
    // again and the user agrees to go on.
    void LosePower() {
        const DString written = Config->TiempoReal.IsRoutingNow;
        Click_Command_MovingMap_Cancel_Navigation(*view, true);
        Config->TiempoReal.IsRoutingNow = written;
        answer = ANSWER_Yes;
        ContinueInterruptedNavigation(*view);
        RunPosted();
    }
    // Compares whole texts and counts all since seen was last cleared, so a result of 1 also says
    // that the alert wasn't repeated.
    int Alerted(const char* what) const { return int(std::ranges::count(alerts->seen, what)); }
    static std::string ProgramLog() {  // it stays open in the folder of the first test
        std::stringstream log;
        // Finds the log among the open files of the process, as its folder may be that of an
        // earlier test. A link that can't be read gives an empty path through the error code and
        // is passed over.
        for (const auto& file : std::filesystem::directory_iterator("/proc/self/fd"))
            if (std::error_code gone;
                read_symlink(file.path(), gone).string().find("varnogps.log") != std::string::npos)
                log << std::ifstream(file.path()).rdbuf();
        return log.str();
    }
    static std::string JourneyLog() {
        // The logger is closed first, so that what it still holds is in the files when they are
        // read.
        KelmLogger->Close();
        TStringNomFitx folder;
        folder.Set_Path_AppData();
        std::stringstream log;
        for (const auto& file : std::filesystem::directory_iterator(Path(folder.c_str()) / "log"))
            log << std::ifstream(file.path()).rdbuf();
        return log.str();
    }

    // Belongs to document and is valid as long as that one is; SetUp sets it.
    Alerts* alerts = nullptr;
};

TEST_F(Guidance, ATrackIsFollowedToItsEndWithNoPanelOpen) {
    TVolGPS& trail = Trail();
    // With nautical miles chosen, a small distance is still told in metres and a large one in
    // miles: 50 m / 1852 is 0.027 nm.
    Unidades.Cambia_Default_Unit(MAG_Distance, UNI_NauticalMile);
    Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
    Go({0, 500});
    EXPECT_TRUE(IsRecording());
    // From 500 m north, 500 m remain to the corner and 1000 m from there to the end.
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 1500, 5);

    alerts->seen.clear();
    // 40 m beside the track lies within the limit of 50 m, and the next position, at 120 m, beyond
    // it.
    Go({-40, 600});
    EXPECT_TRUE(alerts->seen.empty());
    Go({-120, 700});
    EXPECT_EQ(alerts->seen.size(), 1u);
    EXPECT_EQ(alerts->followed, 110);  // nearly 120: shown by tens
    EXPECT_EQ(alerts->rest, "m (Maximum: 50 m)");
    Paint("off the track");
    Go({-1000, 700});
    EXPECT_EQ(alerts->rest, "nm (Maximum: 0.027 nm)");
    // He is led back to the nearest point of the track first. From 850 m aside at 700 m north: 850
    // + 300 to the corner + 1000 to the end = 2150.
    for (const double away : {850, 851, 852}) {
        Stand({-away, 700});
        EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, away + 1300, 5);
    }

    // 100 m before the end isn't an arrival yet.
    Go({0, 1000}), Go({900, 1000});
    EXPECT_EQ(Told("reached your goal"), 0);
    answer = ANSWER_Yes;
    // The second move goes 20 m beyond the end, and yet the arrival is told just once. With it the
    // recording pauses and guidance ends.
    Go({1000, 1000}), Go({1020, 1000});
    EXPECT_EQ(Told("reached your goal"), 1);
    EXPECT_EQ(Config->Estado_Ploteo, RECORDING_Paused);
    EXPECT_FALSE(Own().Navegacion_Activada());
}

TEST_F(Guidance, OnARouteMadeFromATrackTheArrowPointsAlongIt) {
    document->Convierte_Track_a_Ruta(Trail(), TRACKRUTA_WithPaths, 3);
    Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, document->Rutas().ElemN(0));
    Go({20, 500});
    // The cosine is above 0.99 within 8 degrees to either side of north, whether the angle is
    // counted from zero or from a full turn.
    EXPECT_GT(std::cos(Field(CAMPO_NavBearingOfNextPoint).valor), 0.99);  // north
}

TEST_F(Guidance, FromItsEndATrackLeadsBack) {
    TVolGPS& trail = Trail();
    // The direction must come out the same whether the position is known when guidance begins or
    // comes just after it. In the second pass he must be put back to the end, as the first one
    // left him at 600 m.
    for (const bool knowsPosition : {false, true}) {
        Run(CMD_EndNavigation);
        if (knowsPosition) Stand({1005, 1000});
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
        Stand({1005, 1000}), RunPosted(), Go({600, 1000});
        // Back along the track: 600 m to the corner and 1000 m down to its start.
        EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 1600, 5);
    }
    // A sine of -1 is due west, towards the corner.
    EXPECT_NEAR(std::sin(Field(CAMPO_NavBearingOfNextPoint).valor), -1, 0.01);
    Paint("back along the track");
    EXPECT_EQ(Told("reached your goal"), 0);
    Go({0, 1000}), Go({0, 0});
    EXPECT_EQ(Told("reached your goal"), 1);
    // Going back must not turn the user's own track round: it is unmodified and still begins at
    // the origin.
    EXPECT_FALSE(trail.Modificado());
    EXPECT_LT(Distancia(trail.puntos[0].Coord, At({0, 0})), 1);
    Go({0, 10});
    // What guidance made for the way back is gone after the arrival.
    EXPECT_EQ(document->Rutas().Numero(), 0);
}

// Who parks beside its start may come there along its end.
TEST_F(Guidance, ARoundTourIsBegunWhereItStarts) {
    TVolGPS& trail = Trail({{0, 0}, {0, 1000}, {1000, 1000}, {1000, 0}, {0, 0}});
    for (const Spot& from : {Spot(300, 0), {60, 0}, {200, 150}, {200, -200}, {-30, -300}}) {
        Run(CMD_EndNavigation);
        // Both fixes come before the command, so that he is known to be there when the direction
        // is chosen.
        Stand(from), Stand(from);
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
        // The tour is 4 * 1000 m long. At 500 m of its first leg 3500 m must remain, though he may
        // have come along the last leg, where just a few hundred were left.
        Go({0, 0}, 2), Go({0, 500}, 2);
        EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 3500, 5) << from.x << " " << from.y;
    }
    Run(CMD_EndNavigation);
    Go({0, 0}, 2);
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
    // He goes 200 m along the end of the tour and returns to the start, which is also its end.
    // Neither counts: the tour goes on from its beginning and no arrival is told.
    Go({200, 0}, 2), Go({0, 0}, 2), Go({0, 500}, 2);  // he has left something in the car
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 3500, 5);
    EXPECT_EQ(Told("reached your goal"), 0);

    Run(CMD_EndNavigation);
    // 600 m from the start he is no longer taken for somebody who is about to begin, so the last
    // leg leads him home: at 300 m there are 300 left.
    Stand({600, 0}), Stand({600, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
    Go({300, 0}, 2);
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 300, 5);
    // The choice must survive a power cut: at 250 m he is still on his way back, though a fresh
    // start from here would begin the tour anew.
    LosePower();
    Go({250, 0}, 2);
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 250, 5);

    // Who is on his way back already says so.
    Run(CMD_EndNavigation);
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
    Go({200, 0}, 2);
    // At 200 m he would be led to the beginning; the command for the next waypoint settles that he
    // is on the last leg, and 150 m remain.
    Run(CMD_NextWaypointOfRoute);
    Go({150, 0}, 2);
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 150, 5);
}

TEST_F(Guidance, ItsEndEndsOnlyARecordingThatBeganWithIt) {
    TVolGPS& trail = Trail();
    Stand({0, 0});
    // In the first pass the user had begun to record before, so the recording outlives the
    // guidance. In the second one guidance began it, ends it and says so.
    for (const bool before : {true, false}) {
        if (before) Run(CMD_RecordTrip);
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
        EXPECT_TRUE(IsRecording());
        Run(CMD_EndNavigation);
        EXPECT_EQ(IsRecording(), before);
        // Nothing is cleared between the passes, so the count is 0 after the first and 1 after the
        // second.
        EXPECT_EQ(std::ranges::count(alerts->seen, "The recording and the guidance have ended."), !before);
        // Leaves no recording to the second pass, which must begin without one.
        Run(CMD_StopRecording);
    }
}

TEST_F(Guidance, TheVirtualPartnerKeepsTheTracksOwnPace) {
    TVolGPS& trail = Trail();
    Stand({0, 0});
    view->SetObjetoSeleccionado(&trail, -1, true);
    Run(CMD_RaceAgainstTrack);
    // At 5 m/s he needs 1250 / 5 = 250 seconds. The partner does 4 m/s as the track did, 1000 m in
    // that time, and stands at the corner, 250 m behind.
    Go({0, 1000}, 5), Go({250, 1000}, 5);
    Paint("race");
    ASSERT_TRUE(Fleet().MovilVirtualPartner());
    EXPECT_NEAR(Distancia(Fleet().MovilVirtualPartner()->Ultimo(), At({0, 1000})), 0, 25);
    EXPECT_NEAR(std::abs(Field(CAMPO_NavDistanceToPartner).valor), 250, 25);

    // When the receiver falls silent the partner would be the one mobile that still has a
    // position, but it must not be taken for the user.
    Fleet().Desactivate(PORT_Gps);
    EXPECT_EQ(Fleet().MovilSeleccionado(), &Own());  // the partner doesn't stand for the user
    EXPECT_FALSE(Fleet().EsActivoPos());

    Run(CMD_EndNavigation);
    // The partner leaves the fleet with the race, so that the user's own mobile remains.
    EXPECT_EQ(Fleet().Numero(), 1);
    EXPECT_FALSE(Own().Navegacion_Activada() || IsRecording());
}

TEST_F(Guidance, TheRunJustRecordedIsARival) {
    Run(CMD_StartRecording);
    Go({0, 500}, 5);
    // The track is taken while it is still being recorded, as it is reached through the recording.
    TVolGPS& rival = *Own().Track_Grabacion;
    Run(CMD_StopRecording);
    const int points = rival.NumeroPuntos();
    Stand({0, 0});
    view->SetObjetoSeleccionado(&rival, -1, true);
    Run(CMD_RaceAgainstTrack);
    Go({0, 300}, 5);
    EXPECT_TRUE(Fleet().MovilVirtualPartner());
    // The race records into another track. If it went on with the old one, the rival would grow
    // while one races against it.
    EXPECT_EQ(rival.NumeroPuntos(), points);
    EXPECT_NE(Own().Track_Grabacion, &rival);
}

TEST_F(Guidance, NoRaceEndsUnaskedWhenATrackIsPlayed) {
    TVolGPS& trail = Trail();
    Stand({0, 0});
    view->SetObjetoSeleccionado(&trail, -1, true);
    Run(CMD_RaceAgainstTrack);
    // The refusal comes first, as the race must still be there for the second question. Both
    // passes ask, hence two questions in the end.
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        answer = reply;
        view->Ejecuta_Comanda_Obj(CMD_PlayTrack, &trail);
        EXPECT_EQ(Fleet().MovilVirtualPartner() != nullptr, reply == ANSWER_No);
    }
    EXPECT_EQ(Told("racing against"), 2);
    EXPECT_TRUE(Fleet().EsActivoSim());
}

TEST_F(Guidance, APlayedTrackMovesAMobileOfItsOwn) {
    view->Ejecuta_Comanda_Obj(CMD_PlayTrack, &Trail());
    bool repaint = false;
    // 100 ticks of 100 ms are 10 seconds, and at ten times the speed 100 seconds of the track: 400
    // m at 4 m/s.
    for (int i = 0; i < 100; i++) view->Tool<ViewAnimator>().EvTimer(100, repaint);  // ten times as fast
    EXPECT_LT(Distancia(Fleet().Ultimo(), At({0, 400})), 2);
    Paint("played");
    // The track is closed while it is played: the animation has to stop by itself and its mobile
    // leaves the fleet.
    view->CloseFile(document->Tracks()[0]);
    EXPECT_FALSE(view->Tool<ViewAnimator>().EvTimer(100, repaint) && Fleet().EsActivo());
    EXPECT_EQ(Fleet().Numero(), 1);
}

TEST_F(Guidance, EachReplayShowsThePhotosOnTheWay) {
    TBalizas& places = Places({{"Spring", {10, 300}}});
    places[0].CreateContenedor()->Anyade_Archivo("waypoint.png", nullptr, TipoCont_Foto);
    int shown = 0;
    // The same callback opens and closes pictures, closing being told by an empty name. So only
    // real names count.
    view->Window().onVisualizaMedia = [&](TElementoGPS*, const TStringNomFitx& picture) {
        shown += picture.strlen() > 0;
    };
    TVolGPS& trail = Trail();
    for (const int replay : {1, 2}) {
        view->Ejecuta_Comanda_Obj(CMD_PlayTrack, &trail);
        bool repaint = false;
        // Each replay covers 400 m and so passes the place at 300 m. The picture is opened by a
        // posted call, which must run between the ticks.
        for (int i = 0; i < 100; i++) view->Tool<ViewAnimator>().EvTimer(100, repaint), RunPosted();
        EXPECT_EQ(shown, replay);
    }
}

TEST_F(Guidance, AWaypointWarnsOnceEachTimeOneComesNear) {
    Places({{"Spring", {10, 200}}, {"Far", {200, 200}}});
    // He passes Spring at 10 m and Far at 200 m; the latter is too far away to warn.
    Go({0, 400});
    EXPECT_EQ(Alerted("Spring"), 1);
    Go({0, 0});
    EXPECT_EQ(Alerted("Spring"), 2);
    EXPECT_EQ(Alerted("Far"), 0);
    // The four positions are 47, 53, 47 and 53 m away from the place. Wavering about the border
    // like that gives one warning and not two.
    for (const double wavers : {153, 147, 153, 147}) Stand({10, wavers});
    EXPECT_EQ(Alerted("Spring"), 3);
}

TEST_F(Guidance, ThePictureOfACameraStaysForTheNextOne) {
    Cameras({{"Camera", {0, 300}}, {"Camera", {0, 400}}});
    bool isShown = false;
    view->Window().onVisualizaMedia = [&](TElementoGPS*, const TStringNomFitx& picture) {
        isShown = picture.strlen() > 0;
    };
    // At 390 m the first camera is passed and the second one is near: the end of the first warning
    // must not take away the picture of the second.
    Go({0, 390});
    EXPECT_TRUE(isShown);
    // Switches the receiver off and lets the program notice it; the picture is taken away in a
    // posted call.
    const auto silence = [&] { Fleet().Desactivate(PORT_Gps), BeatMovingMap(*view), RunPosted(); };
    silence();
    EXPECT_FALSE(isShown);
    Stand({0, 390});
    EXPECT_TRUE(isShown);
    silence();
    bool repaint = false, changed = false;  // it leaves before its picture has opened
    Fleet().AnyadePuntos(PORT_Gps, FixAt(At(here), 0, 0), repaint, changed);
    // The fix and the silence follow each other with nothing posted run between them, so the order
    // to open the picture is still waiting when the reason for it has gone.
    Calculos_Nuevo_Punto_MovingMap(*view, Own()), silence();
    EXPECT_FALSE(isShown);
    // Being seen again brings the picture back, and driving on past the camera removes it.
    Stand({0, 390}), Go({0, 1500});
    EXPECT_FALSE(isShown);
}

// A place beside the road that comes near meanwhile, and a copy of the camera, take nothing away from it.
TEST_F(Guidance, TheWarningOfACameraStaysUntilItIsPassed) {
    Cameras({{"Camera", {0, 700}}});
    TBalizas& places = Places({{"Spring", {10, 300}}, {"Camera", {0, 700}}});
    places[0].CreateContenedor()->Anyade_Archivo("waypoint.png", nullptr, TipoCont_Foto);
    int changes = 0;
    const TElementoGPS* shown = nullptr;
    // Follows what a user sees: an order to close counts only if it comes from the owner of the
    // picture shown. changes thus goes up once when a picture comes and once when it goes.
    view->Window().onVisualizaMedia = [&](TElementoGPS* owner, const TStringNomFitx& picture) {
        if (!picture.strlen() && owner != shown) return;
        shown = picture.strlen() ? owner : nullptr;
        changes++;
    };
    // The warning must behave alike whether several notices may be shown at a time or just one.
    for (const bool several : {false, true}) {
        Config->TiempoReal.InfoCurrentMultiple = several;
        // Goes far to the south first, so that the camera and the place can warn afresh in the
        // second pass, and clears what was noted on the way.
        Stand({0, -2000}), Stand({0, -2000});
        alerts->seen.clear();
        changes = 0;
        for (int north = 0; north < 690; north += 10) {
            Go({0, double(north)});
            // The figure counts down to the camera at 700 m all the way, even where Spring, at 300
            // m, is the nearer one.
            EXPECT_NEAR(Field(CAMPO_NavDistanceToNextNotice).valor, 700 - north, 1);
        }
        EXPECT_EQ(Alerted("Camera"), 1) << several;
        EXPECT_EQ(Alerted("Spring"), 1) << several;
        // Spring has a photo too, but the camera's picture holds its place, so there is a single
        // change up to here.
        EXPECT_EQ(changes, 1) << several;  // its picture has come
        Go({0, 800});
        EXPECT_EQ(changes, 2) << several;  // and gone
    }
    Stand({0, -1000}), Stand({0, -1000});
    // The same camera is met while a route is followed: from 600 m north it is 100 m away, and
    // behind it the field is empty again.
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &Route({{0, -1000}, {0, 3000}}));
    Go({0, 600});
    EXPECT_NEAR(Field(CAMPO_NavDistanceToNextNotice).valor, 100, 1);
    EXPECT_STREQ(Field(CAMPO_NavSpeedLimitOfNextNotice).texto, "--");  // its file tells none
    Go({0, 760});
    EXPECT_STREQ(Field(CAMPO_NavDistanceToNextNotice).texto, "--");
}

TEST_F(Guidance, ACameraPassedWhileTheReceiverWasSilentWarnsNoMore) {
    Cameras({{"Camera", {0, 700}}});
    Go({0, 690}, 10);
    Fleet().Desactivate(PORT_Gps), BeatMovingMap(*view);
    // here is set within the call, so that the next Go sets out from this place. The camera at 700
    // m lies 460 m behind him and was told before the silence. The course of 1.7 radians is a
    // little south of east, as he goes from there.
    Feed(FixAt(At(here = {0, 1160}), 10, 1.7f)), Go({200, 1140}, 10);  // he has just turned off
    EXPECT_EQ(Alerted("Camera"), 1);
}

TEST_F(Guidance, EachWaypointOfARouteWarnsAsItIsPassed) {
    auto* walk = new TRuta(nullptr);
    for (const auto& [name, spot] :
         {std::pair("Church", Spot(0, 300)), {"", Spot(200, 500)}, {"Castle", Spot(0, 700)}})
        walk->Anyade_coord(At(spot), name);
    // The middle waypoint is saved without a name and must be told by its number in the route,
    // "2".
    Save(walk, docs / "walk.rte");
    Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &Show<TRuta>((docs / "walk.rte").c_str()));
    Go({0, 300}), Go({100, 400});
    EXPECT_STREQ(Field(CAMPO_NavNextPoint).texto, "2");  // it has no name
    Go({200, 500}), Go({100, 600});
    EXPECT_EQ(Alerted("Church"), 1);
    EXPECT_EQ(Alerted("2"), 1);
    // From the last position it is still 141 m to the castle.
    EXPECT_EQ(Alerted("Castle"), 0);
}

TEST_F(Guidance, ARouteIsJoinedOnTheLegThatOneIsOn) {
    auto* round = new TRuta(nullptr);
    for (const auto& [name, spot] : {std::pair("Harbour", Spot(0, 0)),
                                     {"Buoy", Spot(0, 3000)},
                                     {"Island", Spot(3000, 3000)},
                                     {"Harbour", Spot(0, 0)}})
        round->Anyade_coord(At(spot), name);
    Save(round, docs / "round.rte");
    TRuta& route = Show<TRuta>((docs / "round.rte").c_str());
    using Edition = TRegistroUsuario::Edition;
    // Each case tells where he stands when guidance begins, where he goes then and which waypoint
    // must be ahead. The index decides, since the harbour is both first and last; the name just
    // explains a failure. 250 m beside a leg he still joins it, at 350 m he is led to the start,
    // and so is he who moves against the direction of the second leg.
    const struct {
        Spot from, to;
        const char* ahead;
        int index;
        Edition edition = Edition::Perdo;
    } cases[] = {{{0, 80}, {0, 120}, "Buoy", 1},
                 {{0, 2000}, {0, 2040}, "Buoy", 1},
                 {{30, 2500}, {-10, 2540}, "Buoy", 1},
                 {{1000, 3000}, {1040, 3000}, "Island", 2},
                 {{2000, 2000}, {1960, 1960}, "Harbour", 3},
                 {{1000, 3000}, {960, 3000}, "Harbour", 0},
                 {{250, 2000}, {250, 2040}, "Buoy", 1},
                 {{350, 2000}, {350, 2040}, "Harbour", 0},
                 {{0, -80}, {0, -60}, "Harbour", 0},
                 {{600, 600}, {560, 560}, "Harbour", 0},  // he sets out
                 {{0, 2000}, {0, 2040}, "Buoy", 1, Edition::Ulsen},
                 {{1000, 3000}, {1040, 3000}, "Harbour", 0, Edition::Ulsen}};
    for (const auto& c : cases) {
        Registro.SetEdition(c.edition);
        // Ends the guidance of the former case before the jump, which would otherwise be judged as
        // a part of that journey.
        Run(CMD_EndNavigation);
        Stand(c.from), Stand(c.from);  // a jump is believed at the second fix
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
        Go(c.to);
        ASSERT_TRUE(Own().WaypointAhead());
        EXPECT_EQ(Own().WaypointAhead(), &route[c.index]) << c.ahead << " " << c.from.x << " " << c.from.y;
    }
    // The edition is shared by all tests and must be put back.
    Registro.SetEdition(Edition::Perdo);

    // He was brought elsewhere while the receiver was off.
    Run(CMD_EndNavigation);
    Stand({2000, 2000}), Stand({2000, 2000}), Go({1960, 1960});
    // The last position known is on the third leg. Guidance begins without a receiver and must
    // wait for the new fixes, which lie on the first leg.
    Own().Desactivate();
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Stand({0, 2000}), Stand({0, 2000}), Go({0, 2040});
    EXPECT_EQ(Own().WaypointAhead(), &route[1]);

    // After a power failure it goes on with the same leg, or that which he has come to, and warns beside it.
    Run(CMD_EndNavigation);
    Stand({0, 2000}), Stand({0, 2000});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({0, 2900}, 10);
    LosePower();
    // Just before the buoy the power fails, and the leg stays. The next positions are beside the
    // second leg, 30 m off it, so that one is taken.
    EXPECT_EQ(Own().WaypointAhead(), &route[1]);
    Stand({200, 3030}), Stand({200, 3030}), Go({240, 3030});
    EXPECT_EQ(Own().WaypointAhead(), &route[2]);
    LosePower();
    Stand({240, 3030}), Stand({240, 3030});
    // What the user asks for wins over where he is: though he moves along the second leg, the buoy
    // remains ahead until he steps on himself.
    Run(CMD_PreviousWaypointOfRoute);  // he wants to go back
    Go({280, 3030});
    EXPECT_EQ(Own().WaypointAhead(), &route[1]);
    Run(CMD_NextWaypointOfRoute);
    Go({3000, 3000}, 10), Go({2500, 2500}, 10);
    LosePower();
    // Re-arms the alarms after the restart. At 2500, 2200 he is 300 / 1.41 = 212 m off the last
    // leg, which must be told once.
    Run(CMD_ResetAllAlarms);
    alerts->seen.clear();
    Go({2500, 2200});
    EXPECT_EQ(Own().WaypointAhead(), &route[3]);
    EXPECT_EQ(alerts->seen.size(), 1u);
}

TEST_F(Guidance, ANewWaypointUnderWayIsNoNewDestination) {
    TRuta& route = Route({{0, 0}, {1000, 0}});
    Stand({0, 0});
    view->SetObjetoSeleccionado(&route, -1, true);
    Run(CMD_NavigateThisRoute);
    Go({200, 0});
    // Stands for the properties window, which the user confirms.
    view->Window().onMuestraProps = [](auto&&...) { return true; };
    // Selects the route, adds a waypoint the way the parameter says and returns how many waypoints
    // the route has then.
    const auto mark = [&](const char* param) {
        view->SetObjetoSeleccionado(&route, -1, true);
        Run(CMD_NewWaypoint, param);
        return route.Numero();
    };
    // While he is guided along the route a new waypoint must not lengthen it and goes to the
    // user's own file. With "add", or after guidance has ended, it becomes a part of the route.
    EXPECT_EQ(mark(""), 2);
    EXPECT_EQ(document->BalizasUserA()->Numero(), 1);
    EXPECT_EQ(mark("add"), 3);  // in its menu
    Run(CMD_EndNavigation);
    EXPECT_EQ(mark(""), 4);
}

TEST_F(Guidance, WhatLiesAheadIsUnknownWhileTheReceiverIsSilent) {
    TRuta& route = Route({{0, 0}, {1000, 0}, {1000, 1000}});
    Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({200, 0});
    // Counts how many of the seven fields have a value; "--" stands for unknown.
    const auto known = [&] {
        return std::ranges::count_if(
            std::array{CAMPO_Speed, CAMPO_NavDistanceToRoute, CAMPO_NavDistanceToNextPoint,
                       CAMPO_NavDistanceToDestination, CAMPO_NavBearingOfNextPoint, CAMPO_NavTimeToNextPoint,
                       CAMPO_NavArrivalAtDestination},
            [&](TEnumCampo field) { return std::string_view(Field(field).texto) != "--"; });
    };
    EXPECT_EQ(known(), 7);
    // 800 m remain to the next waypoint, and 2:40 are 160 seconds: he goes at 5 m/s.
    EXPECT_STREQ(Field(CAMPO_NavTimeToNextPoint).texto, "00:02:40");

    TDatosGPSActual silence;
    silence.Estado = TDatosGPSActual::kNoData;
    Fleet().NuevoEstadoGPS(silence, PORT_Gps);
    // Figures that depend on the position must vanish at once rather than stay at their last
    // value, and come back with the next fixes.
    EXPECT_EQ(known(), 0);
    Go({300, 0});
    EXPECT_EQ(known(), 7);
}

TEST_F(Guidance, ARestMakesNoArrivalLater) {
    TRuta& route = Route({{0, 0}, {1000, 0}});
    Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({200, 0});
    for (int seconds = 0; seconds < 300; seconds++) Stand(here);
    Go({300, 0});
    // 700 m at 5 m/s are 140 seconds. The five minutes of rest must not pull down the speed that
    // this is reckoned with.
    EXPECT_NEAR(Field(CAMPO_NavTimeToDestination).valor, 140, 5);
}

TEST_F(Guidance, ARouteMayBeChangedUnderWay) {
    TRuta& route = Route({{0, 0}, {0, 500}, {0, 1000}, {0, 1500}, {0, 2000}});
    Stand({0, 0}), Stand({0, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({0, 1200}, 10);
    // Goes on by 10 m, so that guidance takes in the change, and returns how far from the origin
    // the waypoint ahead lies. All waypoints are in a row to the north, so this number names one;
    // -1 means none.
    const auto next = [&] {
        Go(here + Spot(0, 10));
        return Own().WaypointAhead() ? Distancia(Own().WaypointAhead()->Coord, At({0, 0})) : -1;
    };
    ASSERT_NEAR(next(), 1500, 1);
    // After the first removal the indices move up: route[1] is then the waypoint at 1000 m, where
    // his leg begins. The one ahead, at 1500 m, must stay the same although its index changes
    // twice.
    for (const int passed : {0, 1}) {  // the start, and then that of his leg
        view->Ejecuta_Comanda_Obj(CMD_DeleteWaypoint, &route[passed]);
        RunPosted();
        EXPECT_NEAR(next(), 1500, 1) << passed;
    }
    EXPECT_EQ(route.Numero(), 3);
    // Three are left, at 500, 1500 and 2000 m, so this is the one he is going to. Guidance passes
    // on to the next, and undo gives it back.
    view->Ejecuta_Comanda_Obj(CMD_DeleteWaypoint, &route[1]);  // the next one
    RunPosted();
    EXPECT_NEAR(next(), 2000, 1);
    EXPECT_GT(Field(CAMPO_NavDistanceToNextPoint).valor, 700);
    Run(CMD_Undo);
    EXPECT_NEAR(next(), 1500, 1);
    // Takes back the two earlier removals as well.
    Run(CMD_Undo), Run(CMD_Undo);
    EXPECT_EQ(route.Numero(), 5);
    EXPECT_NEAR(next(), 1500, 1);
    // With the route turned round while he is between 1000 and 1500 m, the waypoint ahead is the
    // one behind him until now.
    ChangeElement(*view, route, [&] { return route.Inversion_Total(), true; });
    EXPECT_NEAR(next(), 1000, 1);  // the way back
    Run(CMD_Undo);
    EXPECT_NEAR(next(), 1500, 1);
}

TEST_F(Guidance, WhoSkipsAWaypointIsStillOnThePaintedRoute) {
    TRuta& route = Route({{0, 0}, {0, 1000}, {1000, 1000}});
    Stand({35, 0}), Stand({35, 0});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({35, 200}, 10);
    Run(CMD_NextWaypointOfRoute);
    ASSERT_EQ(Own().WaypointAhead(), &route[2]);
    alerts->seen.clear();
    Go({35, 300}, 10);
    // The distance is measured to the route as it is painted. Measured to a straight line from
    // here to the waypoint he skipped to, it would be wrong, and he would be warned while on the
    // road he sees.
    EXPECT_NEAR(Own().Dist_A_Ruta, 35, 1);
    EXPECT_TRUE(alerts->seen.empty());
    Go({235, 300}, 10);
    EXPECT_NEAR(Own().Dist_A_Ruta, 235, 2);
}

TEST_F(Guidance, AWaypointLeftAbeamIsPassed) {
    auto* coast = new TRuta(nullptr);
    for (const auto& [name, spot] : {std::pair("Harbour", Spot(0, 0)),
                                     {"Buoy", Spot(0, 3000)},
                                     {"Island", Spot(3000, 3000)},
                                     {"Bay", Spot(3000, 0)}})
        coast->Anyade_coord(At(spot), name);
    Save(coast, docs / "coast.rte");
    TRuta& route = Show<TRuta>((docs / "coast.rte").c_str());
    using Edition = TRegistroUsuario::Edition;
    // Each case goes by the buoy at 0, 3000, where the route turns from north to east. over is a
    // point near it, to tells where he goes on, and ahead which waypoint must be next. Passing 200
    // m outside of the bend and going on eastwards counts, but not on the inner side, nor when he
    // goes on northwards there. A radius given to the waypoint replaces this judgement.
    const struct {
        Spot over, to;
        int ahead;
        Edition edition = Edition::Vuz;
        float radius = 0;
    } cases[] = {{{-200, 3200}, {300, 3200}, 2},
                 {{200, 2800}, {500, 2800}, 1},    // on the inner side he still beats up to it
                 {{-700, 3400}, {300, 3700}, 1},   // far from the next leg
                 {{-200, 3200}, {-200, 3600}, 1},  // bound elsewhere
                 {{-80, 2900}, {-80, 3100}, 2},    // straight on, near by
                 {{130, 2900}, {130, 3100}, 1},
                 {{-200, 3200}, {300, 3200}, 1, Edition::Ulsen},
                 {{-200, 3200}, {300, 3200}, 1, Edition::Vuz, 50}};
    for (const auto& c : cases) {
        Registro.SetEdition(c.edition);
        // The radius is set before guidance begins, together with the edition, so that it applies
        // from the first fix.
        route[1].Radio = short_float10(c.radius);
        Run(CMD_EndNavigation);
        Stand({0, 2000}), Stand({0, 2000});
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
        Go({0, 2100}, 10), Go(c.over, 10), Go(c.to, 10);
        EXPECT_EQ(Own().WaypointAhead(), &route[c.ahead]) << c.over.x << " " << c.to.x << " " << c.to.y;
    }
    // The edition is shared by all tests and must be put back.
    Registro.SetEdition(Edition::Perdo);

    // Who goes back to it is guided there, though it still lies behind.
    route[1].Radio = short_float10(0);
    Stand({0, 2000}), Stand({0, 2000});
    Run(CMD_EndNavigation);
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({0, 2100}, 10), Go({-200, 3200}, 10), Go({300, 3200}, 10);
    // One step back to the buoy, which he has just left abeam. The same rule must not skip it
    // again at the next fix.
    Own().Navegacion_Cambia_Baliza(-1);
    Go({400, 3200}, 10);
    EXPECT_EQ(Own().WaypointAhead(), &route[1]);
}

TEST_F(Guidance, ARouteMayCrossThe180thMeridian) {
    meridian = 179.99;  // which lies 760 m to the east
    TRuta& route = Route({{0, 0}, {1500, 0}, {3000, 1500}});
    // Begins west of the meridian at 300 m and east of it at 1000 m; in the first pass he crosses
    // it on his way.
    for (const double start : {300, 1000}) {  // on either side
        Run(CMD_EndNavigation);
        Stand({start, 20}), Stand({start, 20});
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
        for (double east = start; east < 1450; east += 50) {
            Go({east + 50, 20});
            EXPECT_EQ(Own().WaypointAhead(), &route[1]) << start << " " << east;
            // He moves 20 m beside the line, and the distance must stay so at each step.
            // Longitudes that jump from 180 to -180 would give thousands of kilometres.
            EXPECT_NEAR(Own().Dist_A_Ruta, 20, 1) << start << " " << east;
        }
    }
    EXPECT_EQ(Alerted("Distance to the route"), 0);
    Go({1600, 20}), Go({2000, 500});
    EXPECT_EQ(Own().WaypointAhead(), &route[2]);
}

TEST_F(Guidance, BothEndsOfARouteCountWhenPassedAbeam) {
    TRuta& route = Route({{0, 0}, {0, 700}, {600, 700}});
    // Comes from 400 m before the start and passes it 67 m aside. It is ahead until he is level
    // with it, and passed 50 m later.
    Stand({67, -400}), Stand({67, -400});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    Go({67, -10});
    EXPECT_EQ(Own().WaypointAhead(), &route[0]);
    Go({67, 50});
    EXPECT_EQ(Own().WaypointAhead(), &route[1]);
    // At 590 m he is near the end, 60 m aside, but not yet level with it; at 700 m he has left it
    // behind and has arrived.
    Go({0, 690}), Go({100, 640}), Go({590, 640});
    EXPECT_EQ(Told("reached your goal"), 0);
    Go({700, 640});
    EXPECT_EQ(Told("reached your goal"), 1);
}

TEST_F(Guidance, NoLegOfATightZigzagIsSkipped) {
    // The bends are closer together than the distance at which waypoints count elsewhere. Still,
    // at each of them just the next one may be ahead.
    const std::vector<Spot> bends = {{0, 0}, {60, 10}, {0, 20}, {40, 40}, {0, 50}, {25, 60}, {0, 120}};
    TRuta& route = Route(bends);
    Stand({0, -100}), Stand({0, -100});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    for (size_t i = 0; i + 1 < bends.size(); i++) {
        Go(bends[i], 1);
        EXPECT_EQ(Own().WaypointAhead(), &route[int(i) + 1]) << i;
    }
}

TEST_F(Guidance, ATargetBearsItsOwnNameAndMayBeClosed) {
    Stand({0, 0});
    Moving_Map_Goto_Coords(*view, At({0, 900}), "First");
    // The second target replaces the first without being asked for; the name must come from the
    // new one, and both are remembered as past destinations.
    Moving_Map_Goto_Coords(*view, At({300, 400}), "Second");
    Go({0, 10});
    EXPECT_STREQ(Own().Wpt_Destino->nombre, "Second");
    EXPECT_EQ(Fleet().Historics().Numero(), 2);

    TBalizas& file = Places({{"Hut", {0, 800}}});
    view->Ejecuta_Comanda_Obj(CMD_GoToWaypoint, &file[0]);
    Go({0, 100});
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 700, 2);
    // The file that owns the target is closed while he is led there. Guidance has to end, say so
    // and keep nothing for the next start, as its target no longer exists.
    ASSERT_TRUE(view->CloseFile(file));
    Go({0, 120}), Paint();
    EXPECT_FALSE(Own().Navegacion_Activada());
    EXPECT_EQ(Alerted("The guidance has ended."), 1);
    EXPECT_STREQ(Config->TiempoReal.IsRoutingNow, "");
}

// Both watch the distance to the destination.
TEST_F(Guidance, AnAlarmOfTheUserIsToldBesideTheArrival) {
    // The alarm watches for 300 m to the destination. At 500 m north there are 400 left and it is
    // silent, at 700 m there are 200 and it tells.
    Config->SetValorStr("Alarms", "301", "1,0,0,1,300,0,,0,0");
    // An alarm works only if its number is in this list as well.
    Config->TiempoReal.Activated_Alarms = "301,";
    TBalizas& places = Places({{"Hut", {0, 900}}});
    Stand({0, 0});
    Moving_Map_Goto_Waypoint(*view, places[0]);
    Go({0, 500});
    EXPECT_TRUE(alerts->seen.empty());
    Go({0, 700});
    EXPECT_EQ(Alerted("Distance to the destination"), 1);
    EXPECT_EQ(Told("reached your goal"), 0);
    Go({0, 895});
    // The arrival is told in its turn, and the alarm of the same field doesn't come a second time.
    RunPosted();
    EXPECT_EQ(Alerted("Distance to the destination"), 1);
    EXPECT_EQ(Told("reached your goal"), 1);
}

TEST_F(Guidance, ANavigationCutShortIsOfferedOnceAtTheNextStart) {
    TBalizas& places = Places({{"Hut", {0, 900}}, {"Peak", {900, 900}}});
    Stand({0, 0});
    // Ends the program with guidance running and begins it again. With goesOnLater set, cancelling
    // leaves what was kept for the next start. messages then holds only what was asked on
    // beginning.
    const auto startAgain = [&](int reply) {
        document->Flota().goesOnLater = true;
        Click_Command_MovingMap_Cancel_Navigation(*view, true);
        document->Flota().goesOnLater = false;
        messages.clear(), answer = reply;
        ContinueInterruptedNavigation(*view);
        RunPosted();
    };
    Moving_Map_Goto_Waypoint(*view, places[1]);
    startAgain(ANSWER_Yes);
    EXPECT_LT(Distancia(Own().Destino(), At({900, 900})), 1);
    Moving_Map_Goto_Coords(*view, At({500, 0}), "Ford");
    startAgain(ANSWER_Yes);
    EXPECT_LT(Distancia(Own().Destino(), At({500, 0})), 1);
    // Who refuses isn't asked again: the following start has no question, even with Yes as the
    // answer.
    startAgain(ANSWER_No);
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_FALSE(Own().Navegacion_Activada());
    startAgain(ANSWER_Yes);
    EXPECT_TRUE(messages.empty());

    auto drawn = std::make_unique<TRuta>(&document->Rutas());
    // The route was drawn and never saved, so no file exists that it could be read from again.
    drawn->Set_Default_New_Name();
    for (const Spot spot : {Spot{0, 0}, Spot{0, 700}})
        AddWaypoint(*drawn, "Bend", At(spot).Lon(), At(spot).Lat());
    auto* const route = static_cast<TRuta*>(AddNewFile(*view, std::move(drawn)));
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, route);
    // Begins again without the element that guided: it is removed from the document and the undo
    // history is cleared, so that it can come back only from what was kept. The unsaved changes
    // return first and guidance after them.
    const auto startAgainWithout = [&](TElementoGPS& unsaved) {
        const DString kept = Config->TiempoReal.IsRoutingNow;
        Config->TiempoReal.IsRoutingNow = "";  // or else the end of the navigation deletes what it has kept
        Click_Command_MovingMap_Cancel_Navigation(*view, true);
        view->Elimina_Objeto(unsaved);
        document->undo.Clear();
        Config->TiempoReal.IsRoutingNow = kept;
        PutBackUnsavedChanges(*view);
        ContinueInterruptedNavigation(*view);
        RunPosted();
    };
    EXPECT_TRUE(route->bits.nuevo && route->Modificado());
    startAgainWithout(*route);
    EXPECT_LT(Distancia(Own().Destino(), At({0, 700})), 1);
    ASSERT_EQ(document->Rutas().Numero(), 1);
    EXPECT_TRUE(document->Rutas()[0].bits.nuevo && document->Rutas()[0].Modificado());

    // A log-out keeps it, too. What was added since, until a power cut, only guidance knows.
    KeepUnsavedChanges(*view);
    TStringNomFitx copies("unsaved");
    copies.Set_Path_AppData();
    // Makes the saved copies an hour older, so that what guidance has kept counts as the newer
    // state.
    for (const auto& copy : std::filesystem::directory_iterator(copies.c_str()))
        last_write_time(copy, copy.last_write_time() - std::chrono::hours(1));
    TRuta& longer = document->Rutas()[0];
    // Adds a third waypoint after the copies were made. They have two, and guidance alone knows
    // three.
    ChangeElement(*view, longer, [&] {
        return longer.Anyade_coord(At({0, 900}), "Pier"), longer.TeModifique(), true;
    });
    Go({0, 100});
    answer = ANSWER_No;
    startAgainWithout(longer);
    // The first pass sees what guidance brought back, three waypoints although he doesn't go on.
    // The route is then dropped and read from the older copy, which has two, for the second pass.
    for (const bool afterAnotherCut : {false, true}) {
        ASSERT_EQ(document->Rutas().Numero(), 1);
        EXPECT_EQ(document->Rutas()[0].Numero(), afterAnotherCut ? 2 : 3);
        EXPECT_TRUE(document->Rutas()[0].bits.nuevo && document->Rutas()[0].Modificado());
        document->Rutas().Vacia();
        if (!afterAnotherCut) PutBackUnsavedChanges(*view);
    }
    // Removes the copies, or they would come back in the following part.
    DropSavedCopies(*view);

    // One that was changed comes back as it was, whether he goes on or not, and no key takes it all back.
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        answer = reply;
        document->Rutas().Vacia();
        TRuta& saved = Route({{0, 0}, {0, 700}, {600, 700}});
        // A copy of the name, as the route itself is deleted before the name is used again.
        const DString name = saved.nombre;
        ChangeElement(*view, saved, [&] { return saved.Inversion_Total(), true; });
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &saved);
        Stand({300, 700}), Stand({300, 700});
        // Changed a second time while it guides: both the reversal and the new end must come back.
        ChangeElement(*view, saved, [&] {
            return saved.Anyade_coord(At({0, -400}), "Pier"), saved.TeModifique(), true;
        });
        Go({290, 700});
        if (reply == ANSWER_Yes) std::ofstream(name.c_str(), std::ios::app) << "\n";  // by another program
        startAgainWithout(saved);
        // The file was written by another program in the pass with Yes. The restored route must
        // still know that, so that saving it doesn't overwrite the other change unnoticed.
        EXPECT_EQ(FileStamps::ChangedElsewhere(name.c_str()), reply == ANSWER_Yes);
        EXPECT_EQ(Own().Navegacion_Activada(), reply == ANSWER_Yes);
        ASSERT_EQ(document->Rutas().Numero(), 1);
        TRuta& back = document->Rutas()[0];
        EXPECT_STREQ(back.nombre, name);
        EXPECT_TRUE(back.Modificado() && !back.bits.nuevo);
        // Pier was added last and must be at the end again.
        EXPECT_LT(Distancia(back[back.Numero() - 1].Coord, At({0, -400})), 1);
        EXPECT_FALSE(document->undo.CanUndo());
    }
    TVolGPS& trail = Trail();
    // A track that was turned round but not saved has to come back turned round: its last point is
    // then the origin.
    ChangeElement(*view, trail, [&] { return trail.Invertir(), trail.TeModifique(), true; });
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
    startAgainWithout(trail);
    const auto* const again = dynamic_cast<TVolGPS*>(Own().Ruta_Nav.get());
    ASSERT_TRUE(again);
    EXPECT_LT(Distancia(again->puntos.Last().Coord, At({0, 0})), 1);
    EXPECT_TRUE(again->Modificado());

    Moving_Map_Goto_Coords(*view, At({500, 0}), "Ford");
    TStringNomFitx settings = "gps.ini";
    settings.Set_Path_AppData();
    const DString written = Config->TiempoReal.IsRoutingNow;
    Click_Command_MovingMap_Cancel_Navigation(*view, true);
    Config->TiempoReal.IsRoutingNow = written;
    // Holds the lock that a second running copy of the program would hold. Guidance kept in the
    // shared settings is then its own affair: nothing is asked and the entry stays.
    const auto otherCopy = FolderLock::TryLock(settings.npath());  // which guides the user
    messages.clear();
    ContinueInterruptedNavigation(*view);
    EXPECT_TRUE(messages.empty());
    EXPECT_STREQ(Config->TiempoReal.IsRoutingNow, written);  // the other one's
}

TEST_F(Guidance, ANavigationWithinAFileOfSeveralDaysGoesOnInThere) {
    // Writes one point in GPX, either a single waypoint or a point of a route, depending on the
    // tag.
    const auto place = [&](const char* tag, const char* name, Spot spot) {
        const TPuntoCoord at = At(spot);
        return DString().Dsprintf("<%s lat='%.7f' lon='%.7f'><name>%s</name></%s>", tag, at.Lat(), at.Lon(),
                                  name, tag);
    };
    std::ofstream gpx(docs / "trip.gpx");
    gpx << "<gpx version='1.1' xmlns='http://www.topografix.com/GPX/1/1'>"
        << place("wpt", "Hut", {400, 0}).c_str();
    // On day 1 the mill is at 300 m and the end at 900 m, on day 2 at 600 and 1800 m. The days
    // thus differ in name and in place.
    for (const int day : {1, 2})
        gpx << "<rte><name>Day " << day << "</name>" << place("rtept", "Start", {0, 0}).c_str()
            << place("rtept", "Mill", {0, day * 300.0}).c_str()
            << place("rtept", "End", {0, day * 900.0}).c_str() << "</rte>";
    gpx << "</gpx>";
    gpx.close();
    const auto trip = [&] { return document->ElementSets().ElemN(0); };
    // Opens the file afresh: the set in the document goes, and the history with it, so that
    // unsaved changes are lost unless guidance has kept them.
    const auto open = [&] {
        if (trip()) view->Elimina_Objeto(*trip());
        document->undo.Clear();
        view->Abre_Archivo((docs / "trip.gpx").c_str());
    };
    open();
    Stand({0, 0});
    // Ends and begins the program again, usually with the file read anew from disk. Whatever the
    // answer, there must be one set with two routes afterwards: what comes back takes its place
    // within the file and isn't added beside it.
    const auto startAgain = [&](int reply, bool fromDisk = true) {
        const DString kept = Config->TiempoReal.IsRoutingNow;
        Config->TiempoReal.IsRoutingNow = "";
        Click_Command_MovingMap_Cancel_Navigation(*view, true);
        if (fromDisk) open();
        Config->TiempoReal.IsRoutingNow = kept;
        messages.clear(), answer = reply;
        ContinueInterruptedNavigation(*view);
        RunPosted();
        EXPECT_EQ(Own().Navegacion_Activada(), reply == ANSWER_Yes);
        EXPECT_EQ(document->ElementSets().Numero(), 1);
        EXPECT_EQ(document->Rutas().Numero(), 2);
    };
    // Looks the route up each time, as reading the file again replaces the objects and a reference
    // would point to a deleted one.
    const auto secondDay = [&]() -> TRuta& { return document->Rutas()[1]; };
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &secondDay());
        startAgain(reply);
        EXPECT_THAT(messages.back(), testing::HasSubstr("Day 2"));
        // The file held the same route, so putting it back is no change.
        EXPECT_FALSE(trip()->Modificado());
    }
    EXPECT_EQ(Own().Ruta_Nav.get(), &secondDay());

    // Removes the middle waypoint in a way that can be undone.
    const auto dropStop = [&](TRuta& day) {
        ChangeElement(*view, day, [&] { return day.Elimina(1), day.TeModifique(), true; });
    };
    // What was changed on the way isn't lost.
    for (const int reply : {ANSWER_No, ANSWER_Yes}) {
        open();
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &secondDay());
        Stand({0, 0});
        // Changed under way and not saved: after the start the route in the reopened file must
        // have two waypoints, and the file counts as modified, whether he goes on or not.
        dropStop(secondDay());
        Go({0, 20});
        startAgain(reply);
        EXPECT_EQ(secondDay().Numero(), 2);
        EXPECT_TRUE(trip()->Modificado());
    }
    // Nor what was saved after he had set out.
    open();
    dropStop(document->Rutas()[0]);
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &document->Rutas()[0]);
    // Once before he sets out and once after, so the first day goes down from three waypoints to
    // one, and then it is saved.
    dropStop(document->Rutas()[0]);
    ASSERT_TRUE(view->SaveFile(*trip()));
    document->Flota().DropSavedLine();
    startAgain(ANSWER_No);
    // The file on disk is the latest state. What guidance remembers from earlier must not
    // overwrite it, so the set stays unmodified.
    EXPECT_EQ(document->Rutas()[0].Numero(), 1);
    EXPECT_FALSE(trip()->Modificado());

    // The target may also be a single waypoint within the set, which is found again after the file
    // was reopened.
    Moving_Map_Goto_Waypoint(*view, (*view->Datos().Busca_Balizas(trip()->ElemN(0)))[0]);
    startAgain(ANSWER_Yes);
    EXPECT_LT(Distancia(Own().Destino(), At({400, 0})), 1);

    // A set that was never saved comes back by itself, too.
    remove(docs / "trip.gpx");
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &secondDay());
    // The file no longer exists, so it can't be opened again here.
    startAgain(ANSWER_Yes, false);
    EXPECT_EQ(Own().Ruta_Nav.get(), &secondDay());
}

TEST_F(Guidance, TheJourneyLogTellsItsStartAndWhatWasSwitched) {
    // The logger must run before guidance begins, or the start of the journey isn't written.
    KelmLogger->InitLogger();
    Stand({0, 0});
    Moving_Map_Goto_Coords(*view, At({0, 900}), "Hut");
    Run(CMD_EndNavigation);
    const std::string log = JourneyLog();
    EXPECT_THAT(log, testing::ContainsRegex("J JOU[0-9]+ Y "));
    EXPECT_THAT(log, testing::HasSubstr("F 0235v1"));
}

// ---- On the roads: five streets each way, 500 m apart

TEST_F(Guidance, AVehicleGoesAlongUntilOneIsChosenForTheOtherMode) {
    // Switches between on and off the roads and returns the vehicle that is used then.
    const auto change = [&] { return Run(CMD_KeepToRoads), int(Config->TiempoReal.Vehicle_Type); };
    Run(CMD_ByBoat);
    EXPECT_EQ(change(), VEHICLE_Car);
    EXPECT_EQ(change(), VEHICLE_Boat);
    // Chosen off the roads, the bicycle comes along to them, as no vehicle has been chosen there
    // yet. Then the car is chosen on the roads, and from now on each mode has its own: the bicycle
    // off them and the car on them.
    Run(CMD_ByBicycle);
    EXPECT_EQ(change(), VEHICLE_Bicycle);
    Run(CMD_ByCar);
    EXPECT_EQ(change(), VEHICLE_Bicycle);
    view->Config_SetValorStr("TiempoReal", "XX_OffRoadOnRoadMode", "1");  // in the options
    EXPECT_EQ(Config->TiempoReal.Vehicle_Type, VEHICLE_Car);
}

// Tests on a vector map with a road network, by car on the roads unless a test says otherwise.
// Streets gives the lines; a subclass that returns others gets a map and network made of these.
class Driving : public Guidance {
protected:
    void SetUp() override {
        Guidance::SetUp();
        auto* map = new TMapa(&document->Mapas());
        const TRectCoord rect(At({-100, -100}), At({2100, 2100}));
        TProyeccion mercator;
        mercator.Set_Proyeccion(PROY_Mercator);
        ASSERT_TRUE(map->Crea_Mapa_Vectorial((docs / "roads.mpv").c_str(), error, &rect, &mercator));
        // Lines are added first, their rectangles calculated afterwards and the network built
        // last, from the map that is by then in the document.
        TCjtoPolilineasCoords& features = map->GetMapaVectorialEd()->features;
        TCapaPolilineas& streets = features.capas.AddLayer(6);
        // The speed is in metres per second, about 50 km/h. Times by car are reckoned with it.
        streets.clase_ruta = ROAD_Street, streets.velocidad = 14;
        for (int i = 0; const std::vector<Spot>& street : Streets()) {
            // The streets are named by their index, so "Street 5" is the sixth that Streets
            // returns. They share the layer 6, which gives them their kind and speed.
            TPolilineaCoords& line = features.NewFeature();
            for (const Spot& spot : street) line.AddVertex(At(spot));
            line.nombre = DString("Street ") << i++, line.capa_id = 6, line.nivel = 0;
        }
        map->GetMapaVectorialEd()->Crea_Rects(nullptr);
        ASSERT_TRUE(document->Mapas().Anyade_Chart(map, error, nullptr, nullptr));
        TMonitorProc monitor;
        ASSERT_TRUE(TRedCreator().Crea_InformacionRed(*map, map->vectorMap->GetRedesMapa()->GetRed(false),
                                                      monitor, {.useIntersections = true}, error));
        view->Modificado_Objetos(true, nullptr);
        Run(CMD_ByCarOnRoads);
        // A new route is looked for without a pause. Tests that want it late set a large value
        // instead.
        Config->TiempoReal.Time_To_Recalc_OnRoad2 = -1;
        // Each test begins on the first street to the north, at 50 m, already moving.
        Stand({0, 10}), Go({0, 50}, 10);
    }
    virtual std::vector<std::vector<Spot>> Streets() {
        std::vector<std::vector<Spot>> all(10);
        // The first five run east, 500 m apart; the other five run north. Street 5 is thus the one
        // along x = 0, where he begins. All have a vertex at each crossing.
        for (int i = 0; i < 10; i++)
            for (int k = 0; k < 5; k++) all[i].push_back((i < 5 ? Spot(k, i) : Spot(i - 5, k)) * 500);
        return all;
    }
    // Adds a stop as one who types its name: the view is centred on the place, where the new
    // waypoint goes, and the callback fills in the name in place of the properties window.
    void TypeStop(TRuta& route, const char* name, Spot spot) {
        view->idc.Posiciona_Centro_y_Escala(At(spot), 0.2f);
        view->Window().onMuestraProps = [name](TElementoGPS* e, auto&&...) {
            e->nombre = name;
            return true;
        };
        view->SetObjetoSeleccionado(&route, -1, true);
        Run(CMD_NewWaypoint, "add");
    }
    // The way is looked for in another thread. Until it is ready the same fix is repeated, as the
    // receiver would do, and a last one makes guidance take the result. Without a thread there is
    // nothing to wait for.
    void WaitForRouting() {
        const TThreadRouting* const thread = document->Mapas().routingThread.get();
        const auto stay = [&] { Feed(FixAt(At(here), Own().Velocidad, Own().Rumbo_Real)); };
        while (thread && thread->Busy()) std::this_thread::sleep_for(std::chrono::milliseconds(5)), stay();
        if (thread) stay();  // takes the new way
    }
};

TEST_F(Driving, WhoStopsGoesOnLookingWhereHeCameTo) {
    // First to the north, course 0, and then back to the south, course pi.
    for (const auto& [to, course] : {std::pair(Spot{0, 300}, 0.0), {{0, 100}, 2 * kRightAngle}}) {
        Go(to, 10);
        // Fixes without speed or course, as a receiver gives them at rest. The direction he came
        // in must be kept.
        for (int i = 0; i < 10; i++) Feed(FixAt(At(here), 0, -1));
        EXPECT_TRUE(Own().Parado);
        EXPECT_NEAR(Own().Rumbo_Aparente(), course, 0.1);
        Moving_Map_Goto_Coords(*view, At({0, 200}), "Behind");
        Feed(FixAt(At(here), 0, -1));
        // Gives the road the opposite direction, pi for 0 and 0 for pi. If the apparent course
        // followed the road while he stands, the check would fail by half a turn.
        Own().Rumbo_Tramo = float(2 * kRightAngle - course);  // as on a road with bends
        EXPECT_NEAR(Own().Rumbo_Aparente(), course, 0.1);
        Run(CMD_EndNavigation);
    }
}

TEST_F(Driving, WhoLeavesTheRoadsIsOnNoStreetAndMayRace) {
    EXPECT_STREQ(Field(CAMPO_CurrentRoad).texto.c_str(), "Street 5");
    // Racing follows a track and so leaves the roads; no street may be named from then on.
    view->SetObjetoSeleccionado(&Trail(), -1, true);
    Run(CMD_RaceAgainstTrack);
    Go({0, 100}, 10);
    EXPECT_TRUE(Fleet().MovilVirtualPartner());
    EXPECT_STREQ(Field(CAMPO_CurrentRoad).texto.c_str(), "");
}

TEST_F(Driving, OnlyCamerasOnTheWayWarn) {
    Cameras({{"Ahead", {0, 1300}},
             {"On a bridge", {-90, 1300}},
             {"At a path", {-90, 1200}},
             {"At a driveway", {-90, 1100}},
             {"At another street", {-90, 1000}},
             {"Beside", {200, 800}},
             {"Beyond", {100, 1950}}});
    TMapaVectorialFastCreator map;
    TParamsCreateVect grid;
    grid.Anyade(0, 100, 1, 1);
    // Three roads that end 70 m west of his street, each just beside one of the cameras. Two of
    // them don't make a camera somebody else's: a footpath and a street of 20 km/h. The one of 30
    // km/h does.
    const struct {
        double north;
        int category;
        float speed;
    } roads[] = {{1200, ROAD_Walking, 0}, {1100, ROAD_Street, 20 / 3.6F}, {1000, ROAD_Street, 30 / 3.6F}};
    for (const auto& [north, category, speed] : roads) {
        // The layer has the number of metres north as its id, by which each road below finds its
        // category and speed.
        TCapaPolilineas& layer = map.layers.AddLayer(int(north));
        layer.clase_ruta = uint8_t(category), layer.velocidad = speed;
    }
    TProyeccion mercator;
    mercator.Set_Proyeccion(PROY_Mercator);
    ASSERT_TRUE(
        map.Crea((docs / "beside.mpvf").c_str(), {At({-500, 500}), At({0, 1500})}, mercator, error, grid));
    for (const auto& [north, category, speed] : roads) {
        TPolilineaCoords road;
        road.SetVertices(std::array{At({-200, north + 10}), At({-70, north + 10})});
        road.capa_id = int(north);
        ASSERT_TRUE(map.Anyade_Poly_a_MPVF(TCjtoPolilineasCoords(), road, int(north), {}, error));
    }
    // The map is closed before it is shown, as it is complete only then.
    ASSERT_TRUE(map.Cierra(nullptr, error)) << error.c_str();
    Show<TMapa>((docs / "beside.mpvf").c_str());

    Moving_Map_Goto_Coords(*view, At({0, 1900}), "Shop");
    // The camera ahead is at 1300 m: from 290 m it is 1010 m away, from 320 m it is 980 m. It
    // warns at the second and not again after he has passed it.
    for (const auto& [north, told] : {std::pair(290.0, 0), {320.0, 1}, {1400.0, 1}}) {
        Go({0, north}, 10);
        EXPECT_EQ(Alerted("Ahead"), told) << north;
        EXPECT_EQ(Alerted("On a bridge"), told) << north;
    }
    for (const char* own : {"At a path", "At a driveway"}) EXPECT_EQ(Alerted(own), 1) << own;
    for (const char* other : {"At another street", "Beside"}) EXPECT_EQ(Alerted(other), 0) << other;
    // The camera at 100, 1950 lies off the way to the shop. Once he isn't guided any more no way
    // excludes it, and it warns as he comes near.
    Run(CMD_EndNavigation);
    for (const auto& [north, told] : {std::pair(1410.0, 0), {1600.0, 1}}) {
        Go({0, north}, 10);
        EXPECT_EQ(Alerted("Beyond"), told) << north;
    }
    Stand({0, 100}), Stand({0, 100}), Go({0, 200}, 10);
    // Without a destination the camera in the side street may be on his way after all, so it warns
    // now.
    EXPECT_EQ(Alerted("Beside"), 1);
}

TEST_F(Driving, CamerasBesideTheWayDontWarnAtAStopEither) {
    Cameras({{"Beside", {200, 800}}});
    Own().Tiene_Posicion = false;  // the receiver has only just been switched on
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &Route({{0, 700}, {0, 1200}}));
    Go({0, 1100}, 10);
    // He has passed the first stop and is on the second leg. At the stop, where one way ends and
    // the next begins, the camera beside it must stay silent as well.
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    EXPECT_EQ(Alerted("Beside"), 0);
}

TEST_F(Driving, AWrongTurnBringsANewRoute) {
    TBalizas& file = Places({{"Shop", {20, 1900}}});
    view->Ejecuta_Comanda_Obj(CMD_GoToWaypoint, &file[0]);
    ASSERT_TRUE(Own().Ruta_Nav && Own().Ruta_Nav->EsRutaOnRoad());
    // The way ends on the street, 20 m from the shop, but the waypoint in the user's file isn't
    // moved there.
    EXPECT_LT(Distancia(file[0].Coord, At({20, 1900})), 0.5);  // it stays beside the road
    TBalizasBase& way = *Own().Ruta_Nav->waypoint_holder;
    // The start of the way is no stop but a part of the way. Its end stands for the shop and leads
    // to the waypoint in the file.
    EXPECT_EQ(PartOfRoadAhead(*view, &way[0]), WAY_Turn);
    EXPECT_EQ(StopAtEndOfWay(*view, &way[way.Numero() - 1]), &file[0]);
    // The target is moved while he is going there. The way must follow to the nearest street, at x
    // = 500, and return after undo.
    ChangeElement(*view, file[0], [&] {
        TPuntoCoord place = At({480, 1900});
        return file[0].Desplaza_a(place, -1, DESPL_Normal);
    });
    Go({0, 60}, 10);
    EXPECT_LT(Distancia(Own().Destino(), At({500, 1900})), 30);
    Run(CMD_Undo), Go({0, 70}, 10);
    Go({0, 500}, 10);
    // Straight on along the first street from 500 to 1900 m.
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 1400, 25);
    // Some time has to pass, or the position between two fixes would be the last fix itself.
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(Own().TimerPlay_Extrapola());  // between two fixes
    EXPECT_NEAR(Field(CAMPO_NavDistanceToNextPoint).valor, 1390, 5);
    EXPECT_DOUBLE_EQ(Field(CAMPO_NavDistanceToDestination).valor, Field(CAMPO_NavDistanceToNextPoint).valor);

    // He turns right instead of going straight on. After each move the new way is awaited and
    // taken.
    Go({200, 500}, 10), WaitForRouting(), Go({300, 500}, 10), WaitForRouting(), Go({320, 500}, 10);
    Paint("driving");
    EXPECT_LT(Own().Dist_A_Ruta, 5);
    // Round the block it is 180 m on to the next crossing, 1000 north, 500 west and 400 north:
    // 2080. Turning round would be 320 + 1400 = 1720, which the tolerance excludes.
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 2080, 230);
    // The new way replaces the old one in the list of routes and isn't added to it.
    EXPECT_EQ(document->Rutas().Numero(), 1);

    view->Config_SetValorStr("TiempoReal", "XX_OffRoadOnRoadMode", "0");  // in the options, under way
    EXPECT_FALSE(Own().Ruta_Nav);
    // Off the roads he is led to the waypoint itself, no longer to the place on the street.
    EXPECT_LT(Distancia(Own().Destino(), At({20, 1900})), 1);
    view->Config_SetValorStr("TiempoReal", "XX_OffRoadOnRoadMode", "1");
    EXPECT_TRUE(Own().Ruta_Nav);
}

TEST_F(Driving, OnlyTheEndItselfIsTheEnd) {
    KelmLogger->InitLogger();
    Config->TiempoReal.Time_To_Recalc_OnRoad2 = 1e6;  // the new route is long in coming
    Moving_Map_Goto_Coords(*view, At({0, 900}), "Shop");
    ASSERT_TRUE(Own().Ruta_Nav);
    // He leaves the way and passes the shop in the parallel street, 500 m away. That is no
    // arrival, so guidance goes on and stays remembered.
    Go({0, 500}, 10), Go({500, 500}, 10), Go({500, 1000}, 10);
    EXPECT_TRUE(Own().Ruta_Nav);
    EXPECT_TRUE(Config->TiempoReal.IsRoutingNow.d_str().strlen());

    // Comes down to the shop from the other side along its own street, and this ends the guidance.
    Go({0, 1000}, 10), Go({0, 500}, 10);
    EXPECT_FALSE(Own().Navegacion_Activada());
    EXPECT_STREQ(Config->TiempoReal.IsRoutingNow.d_str(), "");  // the next start doesn't offer to go on
    EXPECT_EQ(document->Rutas().Numero(), 0);
    const std::string log = JourneyLog(), end = " E ";  // written as it is spoken
    EXPECT_NE(log.find(end), std::string::npos);
    // The first place found is also the last one: the end of the journey was written exactly once.
    EXPECT_EQ(log.find(end), log.rfind(end));
}

TEST_F(Driving, ARepeatedInstructionTellsHowFarItIs) {
    Moving_Map_Goto_Coords(*view, At({900, 500}), "Shop");
    ASSERT_TRUE(Own().Ruta_Nav);
    Go({0, 100}, 10);
    // The log is that of the whole run, so its length is noted and only what follows is looked at.
    const size_t before = ProgramLog().size();
    Run(CMD_RepeatInstruction);
    const std::string said = ProgramLog().substr(before);
    // The distance comes before the turn. If "after" is missing, find gives npos, which is never
    // less, so that fails too.
    EXPECT_LT(said.find("after.mp3"), said.find("turnright.mp3")) << said;
}

TEST_F(Driving, OnFootTheWordsComeAtTheCorner) {
    for (const bool walks : {false, true}) {
        SCOPED_TRACE(walks);
        Run(walks ? CMD_OnFootOnStreets : CMD_ByCarOnRoads);
        const double speed = walks ? 1.4 : 10;
        Stand({0, 10}), Go({0, 50}, speed);
        // The shop is 80 m behind the corner to the right, so the turn and the arrival follow
        // closely.
        Moving_Map_Goto_Coords(*view, At({80, 500}), "Shop");
        ASSERT_TRUE(Own().Ruta_Nav);
        Go({0, 350}, speed);
        // Does something and returns a test for what was said meanwhile. The text is kept by value
        // in it, so several can be held and asked later.
        const auto heard = [](const auto& act) {
            const size_t before = ProgramLog().size();
            act();
            const std::string said = ProgramLog().substr(before);
            return [said](const char* word) { return said.find(word) != std::string::npos; };
        };
        // 60 m before the corner the driver is told to turn and what comes then. That is too early
        // for one on foot, who hears it 15 m before the corner.
        const auto early = heard([&] { Go({0, 440}, speed); });
        const auto repeated = heard([&] { Run(CMD_RepeatInstruction); });
        const auto late = heard([&] { Go({8, 485}, speed); });  // on the pavement
        EXPECT_EQ(early("turnright.mp3"), !walks);
        EXPECT_EQ(early("then.mp3"), !walks);
        // Asked to repeat, the walker still has the turn well ahead of him and is told the
        // distance first.
        EXPECT_EQ(repeated("after.mp3"), walks);
        EXPECT_EQ(late("turnright.mp3"), walks);
        EXPECT_FALSE(late("then.mp3"));
    }
}

TEST_F(Driving, AWalkerHearsOnceEachTimeThatHeGoesTheWrongWay) {
    Run(CMD_OnFootOnStreets);
    TAlarmaCampo& alarm = *Fleet().Busca_Alarma(CAMPO_NavDistanceToRoute);
    // Without a pause between warnings, and with a limit that he never reaches, what is heard
    // comes from going the wrong way and not from the distance alone.
    alarm.repeatSeconds = 0, alarm.maximum = 1000;  // a new way comes before that
    Moving_Map_Goto_Coords(*view, At({400, 500}), "Shop");
    ASSERT_TRUE(Own().Ruta_Nav);
    const size_t before = ProgramLog().size();
    // Walks along the places and returns how often the sound was played since the beginning. The
    // numbers below are therefore totals: going on in the wrong direction leaves 1, and the second
    // mistake makes it 2.
    const auto heard = [&](const std::vector<Spot>& way) {
        for (const Spot& spot : way) Go(spot, 1.4), WaitForRouting();
        const std::string log = ProgramLog().substr(before), sound = "offroute.wav";
        int times = 0;
        for (size_t at = 0; (at = log.find(sound, at)) != log.npos; at++) times++;
        return times;
    };
    // Crossing the street, some steps back and reaching the corner are all no reason to warn.
    EXPECT_EQ(heard({{0, 200}, {8, 210}, {-8, 220}, {0, 210}, {0, 500}}), 0);
    // Positions that jump 15 m aside and back at the corner must not be taken for a wrong way
    // either.
    for (const double aside : {15, 0, 15, 0, 15, 0}) Stand({aside, 500});
    EXPECT_EQ(heard({{0, 520}}), 0);
    // The way turns right at 500 m. 20 m beyond the corner may still be inaccuracy, 50 m is not.
    EXPECT_EQ(heard({{0, 550}}), 1);
    EXPECT_EQ(heard({{0, 600}, {0, 700}}), 1);
    EXPECT_EQ(heard({{0, 500}, {100, 500}}), 1);
    EXPECT_EQ(heard({{50, 500}}), 2);  // back along the way
}

// One long street with a single side street and no block to drive round: who misses the turn can
// just go back.
class DrivingPastASideStreet : public Driving {
    std::vector<std::vector<Spot>> Streets() override {
        return {{{0, 0}, {0, 2000}}, {{0, 1000}, {500, 1000}}};
    }
};

TEST_F(DrivingPastASideStreet, WhoGoesAwayFromHisWayIsToldToTurnRound) {
    TRuta& route = Route({{400, 1000}, {450, 1000}});
    // On foot, by car to a place, and by car along a route with stops; the advice must be the same
    // in all three.
    for (const auto& [walks, alongRoute] : {std::pair(false, false), {true, false}, {false, true}}) {
        SCOPED_TRACE(walks ? "walks" : alongRoute ? "drives along a route" : "drives");
        const float speed = walks ? 1.4f : 10;
        Run(walks ? CMD_OnFootOnStreets : CMD_ByCarOnRoads);
        Stand({0, 890}), Go({0, 900}, speed);
        if (alongRoute)
            view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
        else
            Moving_Map_Goto_Coords(*view, At({400, 1000}), "Shop");
        ASSERT_TRUE(Own().Ruta_Nav);
        const size_t before = ProgramLog().size();
        // Goes on in steps of 10 m, waiting for a new way after each, and returns what is
        // announced next. The place must be a whole number of steps away, as the loop ends on
        // equality. Called for where he already is, it doesn't move.
        const auto told = [&](double y) {
            while (here.y != y) Go({0, here.y + (y > here.y ? 10 : -10)}, speed), WaitForRouting();
            return std::string(Field(CAMPO_NavNextPoint).texto.c_str());
        };
        EXPECT_NE(told(1000), "Turn round");
        // Slow, wavering positions at the crossing, as of somebody who waits there. Neither these
        // nor 10 m beyond it are enough for the advice.
        for (const double wanders : {-10, 10, -10, 10, -10, 10})
            Feed(FixAt(At({wanders, 1000 + wanders}), 0.6f, 0));
        EXPECT_NE(told(1010), "Turn round");
        EXPECT_EQ(told(1100), "Turn round");
        // Turning round is due here and now, so its distance is 0.
        EXPECT_EQ(Field(CAMPO_NavDistanceToNextPoint).valor, 0);
        // 100 m back to the crossing and 400 m to the shop; the route has 50 m more to its second
        // stop.
        EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, alongRoute ? 550 : 500, 15);
        Paint(walks ? "walks away" : "drives away");
        EXPECT_EQ(told(1300), "Turn round");
        Stand(here);
        EXPECT_EQ(told(1300), "Turn round");
        const std::string log = ProgramLog().substr(before), words = "takethe.mp3";
        EXPECT_NE(log.find(words), log.npos);
        // Said once, although the advice stays on the display for 200 m and more. No turn is
        // announced behind it while he still goes away.
        EXPECT_EQ(log.find(words), log.rfind(words));
        EXPECT_EQ(log.find("turnright.mp3", log.find(words)), log.npos);
        // 30 m back in the right direction, and the advice is gone.
        EXPECT_NE(told(1270), "Turn round");
        Run(CMD_EndNavigation);
    }
}

TEST_F(Driving, WordsThatComeEarlyOnAFastRoadArentSaidAgainAtTheEnd) {
    Moving_Map_Goto_Coords(*view, At({0, 1900}), "Shop");
    ASSERT_TRUE(Own().Ruta_Nav);
    TBalizasBase& way = *Own().Ruta_Nav->waypoint_holder;
    TContenedor& words = *way[way.Numero() - 1].GetContenedor();
    // The last notice of the destination is set to come at 100 m.
    words.avisos[words.avisos.Numero() - 1].distancia = 100;  // as there
    // 140 m before the shop is too early. At 1793 m it is 107 m away, less than a second at 11 m/s
    // from the mark, and the words have been said.
    Go({0, 1760}, 11);
    EXPECT_FALSE(words.ya_ejecutado);
    Go({0, 1793}, 11);
    EXPECT_TRUE(words.ya_ejecutado);
}

// One street turns eight times, and then passes many others.
TEST_F(Driving, ARoadRouteTakesOtherDestinationsAfterUndoAndMoreInTheEditor) {
    view->idc.Posiciona_Centro_y_Escala(At({1000, 1000}), 0.2f);
    const auto click = [&](Spot spot) { Click(Pixel(At(spot))); };
    // Keeps the notice about planned routes from appearing.
    Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
    DString told;
    view->Window().onStatusBar = [&](const DString& text) { told = text; };
    Run(CMD_NewRoadRoute);
    // The first click gives the start; the second one gives a destination, with which the way is
    // planned.
    click({500, 500}), click({1500, 500});
    auto& route = dynamic_cast<TRuta&>(*document->Rutas().begin());
    ASSERT_TRUE(route.roadPath);
    EXPECT_STREQ(told, "Way of travelling: By car");
    // Undo leaves the start alone, so that another destination may follow, here by another
    // vehicle.
    Run(CMD_Undo), Run(CMD_ByBicycle);
    EXPECT_EQ(route.Numero(), 1);
    click({500, 1500});
    EXPECT_TRUE(route.roadPath);
    EXPECT_STREQ(told, "Way of travelling: By bicycle");
    EXPECT_LT(Distancia(route[route.Numero() - 1].Coord, At({500, 1500})), 20);

    const int planned = route.Numero();
    view->Ejecuta_Comanda_Obj(CMD_EditRoute, &route);
    const std::pair<Spot, int> clicked[] = {
        {{1500, 1500}, 1}, {{1500, 500}, 1}, {{1500, 1500}, 2}, {{500, 500}, 2}};  // twice: back over a stop
    for (const auto& [further, clicks] : clicked) {
        for (int i = 0; i < clicks; i++) click(further);
        // After each click the route must still be planned by road and end where he clicked last.
        EXPECT_TRUE(route.roadPath);
        EXPECT_LT(Distancia(route[route.Numero() - 1].Coord, At(further)), 20);
    }
    // The former end is now a stop on the way. It keeps its place and shows its name, unlike a
    // turn.
    const int formerEnd = WaypointOfStop(route, 1);
    EXPECT_LT(Distancia(route[formerEnd].Coord, At({500, 1500})), 20);
    EXPECT_TRUE(route[formerEnd].Modo.Shows(ShowName));
    // Each place added is one step, however many clicks it took: four steps lead back to the route
    // as it was planned first.
    for (size_t i = 0; i < std::size(clicked); i++) Run(CMD_Undo);
    EXPECT_EQ(route.Numero(), planned);
}

// They are in the route alone, and nowhere else if it loses them.
TEST_F(Driving, ANewRoadRouteKeepsTheStopsThatWereTyped) {
    view->idc.Posiciona_Centro_y_Escala(At({1000, 1000}), 0.2f);
    Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
    Run(CMD_NewRoadRoute);
    auto& route = dynamic_cast<TRuta&>(*document->Rutas().begin());
    const auto type = [&](const char* name, Spot spot) { TypeStop(route, name, spot); };
    type("Hotel", {500, 500});
    // The second destination is typed in the first pass and clicked in the second. Each pass ends
    // with two undos that leave the hotel alone, where the next one begins.
    for (const bool clicks : {false, true}) {
        SCOPED_TRACE(clicks);
        clicks ? Click(Pixel(At({1500, 500}))) : type("Garage", {1500, 500});
        ASSERT_TRUE(route.roadPath);
        EXPECT_STREQ(route[0].nombre, "Hotel");
        EXPECT_TRUE(clicks || route[route.Numero() - 1].nombre == DString("Garage"));
        const int planned = route.Numero();
        type("Shop", {500, 1500});
        ASSERT_TRUE(route.roadPath);
        // More than one waypoint was added: besides the shop also the turns on the way to it.
        EXPECT_GT(route.Numero(), planned + 1);  // turns lie between
        EXPECT_STREQ(route[0].nombre, "Hotel");
        EXPECT_STREQ(route[route.Numero() - 1].nombre, "Shop");
        Run(CMD_Undo);
        ASSERT_TRUE(route.roadPath);
        EXPECT_EQ(route.Numero(), planned);
        Run(CMD_Undo);
        ASSERT_EQ(route.Numero(), 1);
        EXPECT_STREQ(route[0].nombre, "Hotel");
    }
}

TEST_F(Driving, WhatWasWrittenAtATurnStaysWhenTheWayIsPlannedAnew) {
    Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
    Run(CMD_NewRoadRoute);
    auto& route = dynamic_cast<TRuta&>(*document->Rutas().begin());
    TypeStop(route, "A", {500, 500}), TypeStop(route, "B", {1500, 600});
    // StopFrom gives the next stop from an index on. If it isn't waypoint 1, that one is a turn,
    // which is what the rest needs.
    const int turn = StopFrom(route, 1) > 1 ? 1 : 0;
    ASSERT_EQ(turn, 1);
    route[turn].SetSubString(TBaliza::Description, "Not behind the barn");
    // The new stop comes after that turn, so the way is planned again. The text must stay at its
    // turn and not slip to the following waypoint.
    TypeStop(route, "C", {600, 1500});
    EXPECT_STREQ(route[turn].GetSubString(TBaliza::Description), "Not behind the barn");
    EXPECT_STREQ(route[turn + 1].GetSubString(TBaliza::Description), "");
}

TEST_F(Driving, ARoadRouteIsPlannedAnewWhenStopsAreMovedOrDeleted) {
    Config->Windows.Mostrar_Aviso_Rutas_Cntr = false;
    Run(CMD_NewRoadRoute);
    auto& route = dynamic_cast<TRuta&>(*document->Rutas().begin());
    // Writes the stops as their initials and leaves out the turns between them. The words in front
    // show that the route has lost its way by road.
    const auto stops = [&] {
        std::string names = route.roadPath ? "" : "not by road: ";
        for (int i = 0; i < route.Numero(); i = StopFrom(route, i + 1)) names += route[i].nombre.c_str()[0];
        return names;
    };
    // Finds a waypoint by its initial. It has to be there, as the loop has no other end.
    const auto at = [&](char initial) {
        int i = 0;
        while (route[i].nombre.c_str()[0] != initial) i++;
        return &route[i];
    };
    // Deletes several stops as one action: the first call begins it, the others are joined to it
    // and Finish completes it. A single undo must then bring them all back.
    const auto remove = [&](std::string_view initials) {
        for (const char initial : initials) view->Elimina_Objeto(*at(initial), initial != initials[0]);
        view->Tool<Removals>().Finish();
    };
    TypeStop(route, "A", {500, 500}), TypeStop(route, "B", {1500, 600});
    TypeStop(route, "C", {600, 1500}), TypeStop(route, "D", {1500, 1400});
    ASSERT_EQ(stops(), "ABCD");
    const struct {
        std::function<void()> change;
        const char* left;
    } changes[] = {
        {[&] { view->Ejecuta_Comanda_Obj(CMD_MoveUp, at('D')); }, "ABDC"},
        {[&] { view->Ejecuta_Comanda_Obj(CMD_MoveDown, at('A')); }, "BACD"},
        {[&] { remove("B"); }, "ACD"},
        {[&] { remove("D"); }, "ABC"},
        {[&] { remove("AC"); }, "BD"},
    };
    // In the second round the route has no planned way, as when it was read from a file. A change
    // plans it by road all the same, and undo returns to the state without one.
    for (const char* before : {"ABCD", "not by road: ABCD"}) {
        for (const auto& [change, left] : changes) {
            change();
            EXPECT_EQ(stops(), left);
            Run(CMD_Undo);
            EXPECT_EQ(stops(), before) << left;
        }
        route.roadPath.reset();  // as it comes from its file
    }
    // A single stop is left, which is no way any more. The next stop added must begin the planning
    // anew.
    remove("BCD");
    EXPECT_EQ(route.Numero(), 1);
    TypeStop(route, "E", {1500, 600});
    EXPECT_EQ(stops(), "AE");
    TypeStop(route, "F", {1500, 600});  // two in one house
    TypeStop(route, "G", {600, 1500});
    EXPECT_EQ(stops(), "AEFG");
    // The way has an entry for each waypoint. If the numbers differed, legs would be matched with
    // the wrong waypoints.
    EXPECT_EQ(route.roadPath->Numero(), route.Numero());
    EXPECT_TRUE(IsPlannedByRoad(route));
    ChangeStops(*view, {&route}, [&] {  // as a drag or a paste does
        auto* home = new TBaliza;
        home->Coord = At({500, 1400}), home->nombre = "Home";
        EXPECT_EQ(InsertWithUndo(view.get(), route, -1, *home, false, error), &route);
    });
    EXPECT_EQ(stops(), "AEFGH");
    for (const char* left : {"EFGH", "EFG"}) {  // dragged out
        ChangeStops(*view, {&route}, [&] {
            // With four letters left the first stop is taken out. "EFG" has its closing zero at
            // index 3, and then it is the last one.
            TElementoGPS* const end = &route[left[3] ? 0 : route.Numero() - 1];
            EXPECT_TRUE(route.Saca_Hijo(*end));
            // Taking it out doesn't delete it, so that is done here.
            delete end;
        });
        EXPECT_EQ(stops(), left);
    }
}

TEST_F(Driving, MapsThatAWayIsLookedForInStayInTheIndex) {
    const TStringNomFitx file((docs / "roads.mpv").c_str());
    TMapa* const map = document->Mapas().Busca_Mapa(file);
    // The map is saved and closed, so that only the index knows it.
    ASSERT_TRUE(map && view->SaveFile(*map) && view->CloseFile(*map));
    TIndiceMapas& index = *document->Mapas().mapIndex;
    TMapa* const entry = index.BuscaChartNom(file);
    ASSERT_TRUE(entry);
    // Marks the entry as usable for routes, so that planning considers the map.
    entry->kind |= MAPKIND_Routable;
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 1400});
    CreaRutaOnRoadVer(*view, from, to, true, true, false);
    // Planning opens the map, but the entry in the index must remain the same object: whoever
    // holds it would otherwise point to nothing.
    EXPECT_EQ(index.BuscaChartNom(file), entry);
    EXPECT_TRUE(document->Mapas().Busca_Mapa(file));  // it was opened

    ASSERT_TRUE(view->CloseFile(*document->Mapas().Busca_Mapa(file)));
    auto& route = dynamic_cast<TRuta&>(*document->Rutas().begin());
    // Turning a route round plans it again and must open the map a second time.
    view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, &route);
    EXPECT_TRUE(route.roadPath);
    EXPECT_LT(Distancia(route[0].Coord, to.position), 20);
}

// The street from the south ends at a cross street, and the one to the north begins 15 m further
// east: a right turn and, at once, a left turn.
class DrivingOverAStaggeredCrossing : public Driving {
protected:
    std::vector<std::vector<Spot>> Streets() override {
        return {{{0, 0}, {0, 450}}, {{-200, 450}, {0, 450}, {15, 450}, {200, 450}}, {{15, 450}, {15, 1000}}};
    }
};

TEST_F(DrivingOverAStaggeredCrossing, TheLastWordBeforeItTellsWhatFollowsAtOnce) {
    for (const bool roundabout : {false, true}) {
        Stand({0, 10}), Go({0, 50}, 10);
        Moving_Map_Goto_Coords(*view, At({15, 500}), "Shop");
        ASSERT_TRUE(Own().Ruta_Nav);
        // With the second turn made the exit of a roundabout, it has no word of its own, and the
        // arrival is what follows next.
        if (roundabout) (*Own().Ruta_Nav->waypoint_holder)[2].Codigo = NAV_RoundaboutExitTaken;
        Go({0, 350}, 10);
        const size_t before = ProgramLog().size();
        Go({0, 420}, 10);
        const std::string said = ProgramLog().substr(before);
        // Looks for each word behind the former one. If one is missing, the search goes on from
        // npos and finds nothing, so the order is checked as well.
        const size_t then = said.find("then.mp3", said.find("turnright.mp3"));
        EXPECT_NE(said.find(roundabout ? "arrive.mp3" : "turnleft.mp3", then), std::string::npos) << said;
        EXPECT_EQ(said.find("after.mp3"), std::string::npos) << said;
    }
}

// One main street with 8 turns and then 30 crossings where one goes straight on. That is more than
// is worked out in advance when a way is planned.
class DrivingFar : public Driving {
protected:
    static constexpr int kTurns = 8, kCrossings = 30;

    std::vector<std::vector<Spot>> Streets() override {
        std::vector<std::vector<Spot>> all(1, {{0, 0}});
        const auto add = [&](Spot way, Spot sideStreet) {
            // The corner is a copy, as adding a street may move all the others in memory, the main
            // street included.
            const Spot corner = all[0].back() + way;
            all[0].push_back(corner);
            all.push_back({corner, corner + sideStreet});
        };
        // The turns alternate between north and east, 100 m apart. A side street continues
        // straight ahead at each, so that the bend is a real choice.
        for (int i = 0; i < kTurns; i++) i % 2 ? add({100, 0}, {50, 0}) : add({0, 100}, {0, 50});
        for (int i = 0; i < kCrossings; i++) add({40, 0}, {0, 30});
        all[0].push_back(all[0].back() + Spot(200, 0));
        return all;
    }
};

TEST_F(DrivingFar, AFileHasTheTurnsThatWereNotYetInSight) {
    TGeoCode from, to;
    from.position = At({0, 10}), to.position = At(Streets()[0].back());
    enum { Alone, WithAll, ByClosing, AtLogOut };
    for (const int how : {Alone, WithAll, ByClosing, AtLogOut}) {
        SCOPED_TRACE(how);
        auto made = std::make_unique<TRuta>();
        ASSERT_TRUE(Crea_Ruta_Routing(*view, from, to, *made, 3));
        TRuta& way = AddRoadRoute(*view, std::move(made), (docs / "way.rte").c_str(), false);
        way.bits.nuevo = false;
        way.bits.autoguardar = how == WithAll || how == ByClosing;  // without a question
        way.TeModifique();
        // The way has waypoints beyond those that were looked at closely. Without this the test
        // would show nothing.
        ASSERT_LT(way.roadPath->detailedLegs, way.Numero());
        switch (how) {
            case Alone:
                ASSERT_TRUE(view->SaveFile(way));
                break;
            case WithAll:
                ASSERT_TRUE(view->GuardarTodo(false));
                break;
            case ByClosing:
                ASSERT_TRUE(view->CloseFile(way));
                break;
            default:
                KeepUnsavedChanges(*view);
        }
        document->Rutas().Vacia();
        if (how == AtLogOut) PutBackUnsavedChanges(*view);
        const TRuta& saved = Show<TRuta>((docs / "way.rte").c_str());
        ASSERT_GT(saved.Numero(), kTurns);
        // In the file each waypoint between the ends is a turn; the crossings where he just goes
        // on have been left out.
        for (int i = 1; i < saved.Numero() - 1; i++) EXPECT_TRUE(IsTurn(saved[i])) << i;
        document->Rutas().Vacia();
        std::filesystem::remove(docs / "way.rte");
    }
}

TEST_F(DrivingFar, AListHasThemToo) {
    TGeoCode from, to;
    from.position = At({0, 10}), to.position = At(Streets()[0].back());
    const auto plan = [&](TRuta& way) {
        EXPECT_TRUE(Crea_Ruta_Routing(*view, from, to, way, 3));
        ASSERT_LT(way.roadPath->detailedLegs, way.Numero());
    };
    TRuta& way = AddRoadRoute(*view, std::make_unique<TRuta>(), "way.rte", false);
    plan(way);
    TFrameListasDatos list;
    list.Resize(600, 250);
    list.Init(way, LIST_RouteWaypoints, *view);
    // Eight turns and the destination, though the route itself still has all its waypoints. The
    // same holds when the list is refreshed after the way was planned again.
    EXPECT_EQ(list.RowCount(), kTurns + 1);
    plan(way);  // after a wrong turn
    list.Actu_Lista();
    EXPECT_EQ(list.RowCount(), kTurns + 1);
}

TEST_F(DrivingFar, AGapInThePositionsIsNoArrival) {
    const Spot end = Streets()[0].back() - Spot(20, 0);
    Moving_Map_Goto_Coords(*view, At(end), "Shop");
    ASSERT_TRUE(Own().Ruta_Nav);
    Go({0, 80}, 10);
    const int waypoints = Own().Ruta_Nav->Numero();
    // The positions jump from the first street to 150 m before the end. Most waypoints weren't
    // passed one by one, and this must not be taken for an arrival.
    Stand(end - Spot(150, 0)), Go(end - Spot(110, 0), 10), WaitForRouting();
    Go(end - Spot(100, 0), 5);  // the first position after a new route takes it, the second one measures it
    ASSERT_TRUE(Own().Navegacion_Activada());
    EXPECT_LT(Own().Ruta_Nav->Numero(), waypoints);  // what needs no word is left out meanwhile
    EXPECT_NEAR(Own().Dist_Destino, 100, 10);
    EXPECT_EQ(Alerted("You have reached your goal."), 0);
    Go(end, 10);
    EXPECT_EQ(Alerted("You have reached your goal."), 1);
}

TEST_F(Driving, OnlyNavigationsOwnRoutesGo) {
    Moving_Map_Goto_Coords(*view, At({1000, 1000}), "Square");
    // The route that guidance made for itself, beside which the user then plans one of his own.
    const TTrackRutaBase* const navigated = Own().Ruta_Nav;
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 1400});
    const TRuta* const planned = CreaRutaOnRoadVer(*view, from, to, true, true, false);
    ASSERT_TRUE(navigated && planned);
    EXPECT_EQ(Own().Ruta_Nav, navigated);

    // Both are marked as changed, but just the planned one may be asked about or saved; the other
    // one vanishes with the guidance.
    for (TElementoGPS& route : document->Rutas()) route.TeModifique();
    VectorP<TElementoGPS> changed(10, 10, false);
    document->Obten_Modificados(changed);  // whoever closes the program is asked about them
    ASSERT_EQ(changed.Numero(), 1);
    EXPECT_EQ(&changed[0], planned);
    KeepUnsavedChanges(*view);  // the user's session ends
    Run(CMD_EndNavigation);
    ASSERT_EQ(document->Rutas().Numero(), 1);
    EXPECT_EQ(&document->Rutas()[0], planned);
    const int points = planned->Numero();
    document->Rutas().Vacia();
    PutBackUnsavedChanges(*view);
    // The copies made while he was guided don't bring back the way to the square either.
    ASSERT_EQ(document->Rutas().Numero(), 1);
    EXPECT_EQ(document->Rutas()[0].nombre, PtrIdiomaDef->Rutas[38]);  // "Simulate the route"
    EXPECT_EQ(document->Rutas()[0].Numero(), points);
}

TEST_F(Driving, ThePlannedRouteThatIsSelectedFollowsTheWayOfTravelling) {
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 1400});
    TRuta* const planned = CreaRutaOnRoadVer(*view, from, to, true, true, false);
    ASSERT_TRUE(planned && planned->roadPath);
    view->SetObjetoSeleccionado(planned, -1, true);
    const double byCar = planned->roadPath->DuracionTotal(), metres = planned->Distancia_Total();
    const int steps = document->undo.Numero();
    Run(CMD_OnFoot);
    // On foot one does 5 km/h: the metres divided by 5 / 3.6 give the seconds.
    EXPECT_NEAR(planned->roadPath->DuracionTotal(), metres / 5 * 3.6, 5);
    EXPECT_EQ(document->undo.Numero(), steps + 1);
    EXPECT_FALSE((*planned)[0].HasAltitude());  // there is no elevation model
    Run(CMD_Undo);
    // Undo restores the very same duration, so the old way is put back and not planned again.
    EXPECT_EQ(planned->roadPath->DuracionTotal(), byCar);
    for (const TComandasVarnoGPS wish : {CMD_ByCar, CMD_ShortestOrFastest, CMD_UseTollRoads}) {
        const int before = document->undo.Numero();
        Run(wish);
        // Each wish is one step to undo, even where the way doesn't change.
        EXPECT_EQ(document->undo.Numero(), before + 1) << wish;
    }
}

TEST_F(Driving, TheWayThatGuidesFollowsTheWayOfTravelling) {
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 1400});
    TRuta& plan = *CreaRutaOnRoadVer(*view, from, to, true, true, false);
    const double planned = plan.roadPath->DuracionTotal();
    const auto seconds = [&] { return Field(CAMPO_NavTimeToDestination).valor; };
    // The same wish by three ways: the command, the option and the interface for other programs.
    const std::function<void()> walks[] = {
        [&] { Run(CMD_OnFoot); }, [&] { view->Config_SetValorStr("TiempoReal", "Vehicle_Type", "0"); },
        [&] {
            DString option = "TiempoReal,Vehicle_TypeQ,0";
            ExecVarnoGPSAPI(*view, 26, option);
        }};
    for (const bool withStops : {false, true}) {
        if (withStops)
            view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &Route({{0, 700}, {500, 1200}}));
        else
            Moving_Map_Goto_Coords(*view, At({500, 1200}), "Shop");
        // A route of the user is selected while another way guides him. The change must reach the
        // way that guides and leave the selected one alone.
        view->SetObjetoSeleccionado(&plan, -1, true);
        for (const auto& walk : walks) {
            Go({0, 60}, 10), WaitForRouting();
            const double byCar = seconds();
            walk(), WaitForRouting();
            // 5 km/h instead of 14 m/s takes about ten times as long, so five times is a clear
            // sign.
            EXPECT_GT(seconds(), 5 * byCar);
            // Back to the car, so that the next pass has its own time by car to compare with.
            Run(CMD_ByCar);
        }
        EXPECT_EQ(plan.roadPath->DuracionTotal(), planned);
        Run(CMD_EndNavigation);
    }
}

TEST_F(Driving, AWayFollowsTheWaypointThatIsMovedOrDeleted) {
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 1400});
    TRuta& route = *CreaRutaOnRoadVer(*view, from, to, true, true, false);
    const int waypoints = route.Numero();
    const double metres = route.Distancia_Total();
    ASSERT_GT(waypoints, 2);
    view->Elimina_Objeto(route[1], false, false);
    view->Tool<Removals>().Finish();
    EXPECT_EQ(route.Numero(), waypoints - 1);
    // Waypoint 1 is a turn. Without it the line of the road remains, and so does its length.
    EXPECT_NEAR(route.Distancia_Total(), metres, 1);
    Run(CMD_Undo);
    EXPECT_EQ(route.Numero(), waypoints);

    for (const bool fromFile : {false, true}) {
        // A route from a file has no planned way. Moving its end has to plan one, with the same
        // result.
        if (fromFile) route.roadPath.reset();
        MoveWaypoint(*view, route, waypoints - 1, At({1500, 900}));
        EXPECT_TRUE(route.roadPath);
        EXPECT_LT(Distancia(route[route.Numero() - 1].Coord, At({1500, 900})), 20);
        // The way comes along the street at x = 1500 to 1400 m north; its new end at 900 m lies
        // 500 m before that.
        EXPECT_NEAR(route.Distancia_Total(), metres - 500, 20);
        Run(CMD_Undo);
        EXPECT_NEAR(route.Distancia_Total(), metres, 1);
    }

    for (TBaliza& waypoint : route) waypoint.SetSubString(TBaliza::Symbol, "Waypoint");  // no road route
    MoveWaypoint(*view, route, waypoints - 1, At({1500, 900}));
    // With ordinary symbols it is a route like others: the moved waypoint gets a straight leg, and
    // the first one keeps the line of the road.
    EXPECT_FALSE(route[waypoints - 2].Polilinea);
    EXPECT_TRUE(route[0].Polilinea);
    Run(CMD_Undo);
    EXPECT_TRUE(route[waypoints - 2].Polilinea);
}

TEST_F(Driving, ARoadRouteTellsItsTurns) {
    TGeoCode from, to;
    from.position = At({0, 100}), to.position = At({1500, 1400});
    answer = ANSWER_Yes;
    for (const char* file : {"", "saved.rte", "saved.gpx"})
        for (const bool withStop : {false, true}) {
            SCOPED_TRACE(file);
            Stand({0, 100}), Stand({0, 100});
            TRuta* const planned = CreaRutaOnRoadVer(*view, from, to, true, true, false);
            ASSERT_TRUE(planned && planned->Numero() > 2);
            // The number before the stop is inserted. With the stop it is the index of the last
            // waypoint, without it one too many.
            const int last = planned->Numero() - (withStop ? 0 : 1);
            if (withStop) {
                long long index = 0;
                TPuntoCoord shop = At({500, 1000});
                // A click on the way at the crossing 500, 1000 inserts a stop there.
                planned->Click_Edit(shop, index, nullptr, error, 0);
            }
            if (*file) {
                ASSERT_TRUE(planned->GravateComo((docs / file).c_str(), error)) << error.c_str();
                document->Rutas().Vacia();
            }
            TRuta& saved = *file ? Show<TRuta>((docs / file).c_str()) : *planned;
            ASSERT_EQ(saved.Numero(), last + 1);
            // Chooses one vehicle on the roads and another one off them. He begins off them, is
            // asked whether to follow the roads, and must get the vehicle of that mode.
            Run(withStop ? CMD_ByCarOnRoads : CMD_ByBicycleOnRoads);
            Run(withStop ? CMD_ByBicycleOffRoads : CMD_ByCarOffRoads);
            messages.clear();
            view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &saved);
            EXPECT_EQ(Told("Follow the roads?"), 1);
            EXPECT_EQ(Config->TiempoReal.Vehicle_Type, withStop ? VEHICLE_Bicycle : VEHICLE_Car);
            ASSERT_TRUE(Own().Ruta_Nav && Own().Ruta_Nav->EsRutaOnRoad());
            // Turns don't count as stops. The first one to reach is the stop that was inserted or,
            // without it, the end.
            EXPECT_EQ(Own().Itinerario_Paso, withStop ? 1 : last);
            EXPECT_LT(Distancia(Own().Destino(), withStop ? At({500, 1000}) : to.position), 20);
            EXPECT_EQ(saved.Numero(), last + 1);
            EXPECT_TRUE(Own().WaypointAhead(1));  // a turn lies ahead
            Run(CMD_EndNavigation);
            document->Rutas().Vacia();
        }
}

// Its end is where he sets out.
TEST_F(Driving, APlannedRoundTripBeginsAtItsStart) {
    TGeoCode from, to;
    from.position = At({500, 100}), to.position = At({1500, 900});
    TRuta& route = *CreaRutaOnRoadVer(*view, from, to, true, true, false);
    // The index of the customer, the one real stop between the two ends at the hotel.
    const int customer = route.Numero() - 1;
    route.Anyade_coord(from.position, "Hotel");
    // Plans the way back to the hotel, which was just added as the last stop.
    view->Tool<RoadRouteDraft>().StopsAdded(route);
    ASSERT_TRUE(route.roadPath);
    const double whole = route.Distancia_Total();
    for (const int roads : {ANSWER_No, ANSWER_Yes})
        for (const Spot& hotel : {Spot(500, 100), {470, 100}, {500, 60}, {530, 130}}) {
            SCOPED_TRACE(testing::Message() << roads << " " << hotel.x << " " << hotel.y);
            Run(CMD_EndNavigation);
            Run(CMD_ByCarOffRoads);
            answer = roads;
            Stand(hotel), Stand(hotel);
            view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
            for (int i = 0; i < 3; i++) Stand(hotel), WaitForRouting(), RunPosted();
            // Parked up to 42 m from the hotel he must neither be led to the start nor be at the
            // end already: the customer comes next. A missing itinerary is allowed only when he
            // declined the roads.
            EXPECT_TRUE(Own().Itinerario ? Own().Itinerario_Paso == customer : roads == ANSWER_No);
            Go({500, 300}, 10), Go({500, 400}, 10);
            // He has done 300 m from the hotel at 100 to 400 m north, so the whole tour less 300
            // must remain.
            EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, whole - 300, 50);
        }
    EXPECT_EQ(Alerted("You have reached your goal."), 0);
}

TEST_F(Driving, AWayMayGoOnBehindItsDestination) {
    TGeoCode from, museum;
    from.position = At({0, 100}), museum.position = At({900, 500});
    TRuta& route = *CreaRutaOnRoadVer(*view, from, museum, true, true, false);
    const int last = route.Numero() - 1;
    route.roadPath.reset();  // as the route editor does
    route.Anyade_coord(At({500, 1000}), "Lunch");
    Stand({0, 100}), Stand({0, 100});
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    // The former end is a stop like others now, and it comes before the lunch that was added
    // behind it.
    EXPECT_EQ(Own().Itinerario_Paso, last);
    EXPECT_LT(Distancia(Own().Destino(), museum.position), 20);
    Run(CMD_EndNavigation);

    view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, &route);
    const int stop = StopFrom(route, 1);
    // On the way back the museum lies in the middle. It must be a stop there: neither a turn,
    // which could be dropped, nor named as a destination.
    ASSERT_LT(stop, route.Numero() - 1);
    EXPECT_FALSE(IsTurn(route[stop]));
    EXPECT_STRNE(route[stop].nombre, TIdiomaDefGPS::MovingMap(191).c_str());  // "Destination"
    EXPECT_LT(Distancia(route[stop].Coord, museum.position), 20);
}

TEST_F(Driving, TheWayBackIsPlannedAnew) {
    TGeoCode from, to;
    from.position = At({0, 100}), to.position = At({900, 500});
    const auto turns = [](TRuta& route) {
        std::vector<int> codes;
        for (const TBaliza& waypoint : route) codes.push_back(waypoint.Codigo);
        return codes;
    };
    const std::vector<int> there{NAV_Start, NAV_TurnRight, NAV_End}, back{NAV_Start, NAV_TurnLeft, NAV_End};
    TRuta* route = CreaRutaOnRoadVer(*view, from, to, true, true, false);
    ASSERT_TRUE(route);
    EXPECT_EQ(turns(*route), there);
    // What the user gave to the hotel has to survive each new planning, wherever in the route it
    // stands: name, description and width, the latter in the line of the road as well.
    const auto expectOwn = [&](TBaliza& end, int code) {
        EXPECT_STREQ(end.nombre, "Hotel Sol");
        EXPECT_STREQ(end.GetSubString(TBaliza::Description), "Room 7");
        EXPECT_EQ(end.Codigo, code);
        EXPECT_TRUE(IsTurn(end));
        EXPECT_EQ(route->width, 9);
        EXPECT_EQ((*route)[0].Polilinea->Act_AttrLines().ancho_pix, 9);
    };
    (*route)[0].SetSubString(TBaliza::Name, "Hotel Sol");
    (*route)[0].SetSubString(TBaliza::Description, "Room 7");
    route->width = 9;
    view->SetObjetoSeleccionado(route, -1, true);
    // Plans the way twice and ends with the same vehicle as before.
    Run(CMD_OnFoot), Run(CMD_ByCar);
    expectOwn((*route)[0], NAV_Start);
    ASSERT_TRUE(route->GravateComo((docs / "saved.rte").c_str(), error)) << error.c_str();
    for (const bool fromFile : {false, true}) {
        if (fromFile) document->Rutas().Vacia(), route = &Show<TRuta>((docs / "saved.rte").c_str());
        const int steps = document->undo.Numero();
        // There it is one turn to the right, back one to the left. The instructions have to be
        // made anew, as turning the list round alone would give wrong ones.
        view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, route);
        EXPECT_EQ(turns(*route), back);
        EXPECT_STREQ((*route)[0].nombre, "Start");
        expectOwn((*route)[2], NAV_End);
        EXPECT_LT(Distancia((*route)[0].Coord, to.position), 20);
        EXPECT_EQ(document->undo.Numero(), steps + 1);
        Run(CMD_Undo);
        EXPECT_LT(Distancia((*route)[0].Coord, from.position), 20);
    }
    // Puts the corner away from the streets, so that the line no longer follows the roads. Such a
    // route is only turned round and keeps its waypoint.
    const TPuntoCoord corner = std::exchange((*route)[1].Coord, At({450, 300}));
    view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, route);
    EXPECT_FALSE(route->roadPath) << "a walk is no drive";
    EXPECT_EQ((*route)[1].Coord, At({450, 300}));
    Run(CMD_Undo);
    (*route)[1].Coord = corner;

    long long index = 0;
    TPuntoCoord shop = At({500, 990});
    route->Click_Edit(shop, index, nullptr, error, 0);
    const DString name = (*route)[1].nombre;
    view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, route);
    const int stop = route->Busca(name);
    // The stop that was clicked stays a stop and keeps its exact place when the way back is
    // planned.
    ASSERT_TRUE(stop > 0 && route->roadPath);
    EXPECT_EQ(route->roadPath->Numero(), route->Numero());
    EXPECT_EQ((*route)[stop].Coord, shop);
    Run(CMD_OnFoot), Run(CMD_ByCar);
    EXPECT_EQ(route->Busca(name), stop);
    // 400 m west, 490 north to the shop, then 500 west and 890 south.
    EXPECT_NEAR(route->Distancia_Total(), 400 + 490 + 500 + 890, 25);
    EXPECT_LT(Distancia((*route)[route->Numero() - 1].Coord, from.position), 20);
    // Takes back the two changes of vehicle and the reversal.
    for (int step = 0; step < 3; step++) Run(CMD_Undo);
    route->Elimina_Baliza(1);

    document->Mapas().Vacia();  // without roads it is only turned round
    view->Ejecuta_Comanda_Obj(CMD_ReverseRoute, route);
    ASSERT_EQ(route->Numero(), 3);
    EXPECT_STREQ((*route)[0].nombre, "Start");
    // The instruction of the turn was meant for the other direction. As it can't be made anew
    // here, it has to go.
    EXPECT_FALSE(IsTurn((*route)[1]) || (*route)[1].Contenedor);
    EXPECT_STREQ((*route)[2].nombre, "Hotel Sol");
    EXPECT_STREQ((*route)[2].GetSubString(TBaliza::Description), "Room 7");
    EXPECT_TRUE((*route)[0].Polilinea);
    EXPECT_LT(Distancia((*route)[0].Coord, to.position), 20);
}

TEST_F(Driving, AnItineraryIsDrivenLegByLeg) {
    auto* tour = new TRuta(nullptr);
    tour->Anyade_coord(At({0, 700}), "First"), tour->Anyade_coord(At({300, 1000}), "Second");
    Save(tour, docs / "tour.rte");
    TRuta& route = Show<TRuta>((docs / "tour.rte").c_str());
    DString listed;  // the end of the way, in the data tree
    // Notes which name the end of the way bears each time the data change, as the data tree would
    // show it.
    view->Window().onDatosModif = [&](auto...) {
        TTrackRutaBase* const way = Own().Ruta_Nav;
        if (way && way->Numero()) listed = (*way->waypoint_holder)[way->Numero() - 1].nombre;
    };
    DString told;
    view->Window().onStatusBar = [&](const DString& text) { told = text; };
    Own().Tiene_Posicion = false;  // the receiver has only just been switched on
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    // With no position yet no way by road can be planned; the first fixes then bring it.
    EXPECT_TRUE(Own().Ruta_Nav && !Own().Ruta_Nav->EsRutaOnRoad());
    Go({0, 400}, 10);
    ASSERT_TRUE(Own().Ruta_Nav && Own().Ruta_Nav->EsRutaOnRoad());
    EXPECT_NEAR(Own().Dist_Destino, 300, 15);
    EXPECT_STREQ(listed, "First");  // not "Destination"
    EXPECT_STREQ(told, "Next waypoint of the route: First");
    // Renaming a stop under way must reach the end of the way that leads there.
    ChangeElement(*view, route[0], [&] {
        return route[0].SetSubString(TBaliza::Name, "Baker"), route[0].TeModifique(), true;
    });
    Go({0, 410}, 10);
    EXPECT_STREQ(listed, "Baker");
    Run(CMD_Undo);
    view->Window().onDatosModif = nullptr;
    DString name;
    Own().Ruta_Nav->Nom__Elemento(name);
    EXPECT_STREQ(name, "Route to the next waypoint");
    EXPECT_STREQ(Field(CAMPO_NavNavigatingTo).texto, "tour.rte");
    TGeoCode end;
    // The destination is that of the whole route, not the next stop.
    EXPECT_TRUE(Fleet().GetDestination(end) && Distancia(end.position, At({300, 1000})) < 1);
    EXPECT_STREQ(end.name, "Second");  // as whose home it may be
    WaitForRouting(), RunPosted();
    const auto toEnd = [&] { return Field(CAMPO_NavDistanceToDestination).valor; };
    // 290 m to the first stop and then 300 m north and 300 m east.
    EXPECT_NEAR(toEnd(), 290 + 600, 30);  // the second leg by road, too
    Go({0, 680}, 10);
    EXPECT_STREQ(Field(CAMPO_NavNextPoint).texto, "First");
    EXPECT_NEAR(toEnd(), 20 + 600, 30);
    for (double north = 690; north <= 800; north += 10) {
        Go({0, north}, 10);
        EXPECT_GE(Own().Dist_Siguiente, 0) << north;  // the figures have no gap at a stop
    }
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    EXPECT_STREQ(told, "Next waypoint of the route: Second");
    view->idc.Posiciona_Centro_y_Escala(route[0].Coord, 0.2f);
    long long part = -1;
    // At the stop the way on begins, too; a click there must find the stop itself.
    EXPECT_EQ(view->Busca_Objeto_en(Pixel(route[0].Coord), part), &route[0]);  // the way on begins there
    const DString written = Config->TiempoReal.IsRoutingNow;
    Run(CMD_EndNavigation);
    Config->TiempoReal.IsRoutingNow = written;  // as after a kill
    answer = ANSWER_Yes;
    Own().Tiene_Posicion = false;
    TAlarmaCampo& astray = Fleet().Busca_o_Crea_Alarma(CAMPO_NavDistanceToRoute);
    astray.Rearm();
    ContinueInterruptedNavigation(*view);
    Go({0, 820}, 10);
    // From here it is 180 m to the corner and 300 m to the second stop. The alarm must judge him
    // by the road and not by the straight line.
    EXPECT_FALSE(astray.WasToldWithin(10));  // though he is far from the line of the stops
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    EXPECT_NEAR(Own().Dist_Destino, 490, 15);
    EXPECT_NEAR(toEnd(), 490, 15);
}

// From the farther place the way to it has no length: the same end of a road is nearest to both.
TEST_F(Driving, AStopMayBeDeletedUnderWay) {
    // The stop that he has passed, and the one that he is going to.
    for (const int gone : {0, 1}) {  // passed, next
        auto* tour = new TRuta(nullptr);
        for (const Spot stop : {Spot(0, 200), {0, 700}, {300, 1000}, {1000, 1000}})
            tour->Anyade_coord(At(stop), "Stop");
        Save(tour, docs / "tour.rte");
        Stand({0, 100}), Stand({0, 100});
        TRuta& route = Show<TRuta>((docs / "tour.rte").c_str());
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
        Go({0, 400}, 10), WaitForRouting(), RunPosted();
        ASSERT_EQ(Own().Itinerario_Paso, 1);
        // Deletes, takes it back and deletes again; the second time it stays deleted for the rest
        // of the journey.
        for (int times = 0; times < 2; times++) {
            view->Ejecuta_Comanda_Obj(CMD_DeleteWaypoint, &route[gone]);
            RunPosted();
            Go(here + Spot(0, 20), 10), WaitForRouting(), RunPosted();
            EXPECT_LT(Distancia(Own().Destino(), At(gone ? Spot(300, 1000) : Spot(0, 700))), 20) << gone;
            if (times) break;
            Run(CMD_Undo);
            Go(here + Spot(0, 20), 10), WaitForRouting(), RunPosted();
            EXPECT_LT(Distancia(Own().Destino(), At({0, 700})), 20) << gone;
            // Undo must also bring the step back, since a deleted stop moves the indices of all
            // behind it.
            EXPECT_EQ(Own().Itinerario_Paso, 1) << gone;
        }
        Go({0, 800}, 10), WaitForRouting(), RunPosted();
        // Whichever was deleted, the stop at 300, 1000 is next at 800 m north.
        EXPECT_LT(Distancia(Own().Destino(), At({300, 1000})), 20) << gone;
        Run(CMD_EndNavigation);
        document->Rutas().Vacia();
    }
}

TEST_F(Driving, StopsMayBeMovedUnderWay) {
    auto* tour = new TRuta(nullptr);
    for (const Spot stop : {Spot(0, 700), {0, 1200}, {0, 1700}}) tour->Anyade_coord(At(stop), "Stop");
    Save(tour, docs / "tour.rte");
    TRuta& route = Show<TRuta>((docs / "tour.rte").c_str());
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    const double start = 390;
    double north = start;
    // Gives guidance some fixes to take in a change and then checks the next stop and the way to
    // the end. What he has moved meanwhile is added, so all distances count from 390 m north. At
    // last it reads the route kept for the next start and compares it stop by stop.
    const auto expect = [&](Spot next, double metresToEnd) {
        for (int i = 0; i < 3; i++) Go({0, north += 2}, 2), RunPosted(), WaitForRouting(), RunPosted();
        EXPECT_LT(Distancia(Own().Destino(), At(next)), 20) << metresToEnd;
        EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor + north - start, metresToEnd, 40);
        const TPalabrasStr remembered(Config->TiempoReal.IsRoutingNow.d_str(), ">");
        TRuta kept;  // for the next start, if the power fails
        ASSERT_TRUE(kept.Lee(remembered[2], error, nullptr)) << remembered[2];
        ASSERT_EQ(kept.Numero(), route.Numero());
        for (int i = 0; i < route.Numero(); i++) EXPECT_LT(Distancia(kept[i].Coord, route[i].Coord), 1) << i;
    };
    const auto move = [&](int stop, Spot to) {
        ChangeElement(*view, route[stop], [&] {
            TPuntoCoord place = At(to);
            return route[stop].Desplaza_a(place, -1, DESPL_Normal);
        });
    };
    expect({0, 700}, 1300);
    TBalizasBase& way = *Own().Ruta_Nav->waypoint_holder;
    EXPECT_EQ(StopAtEndOfWay(*view, &way[way.Numero() - 1]), &route[0]);
    EXPECT_EQ(StopAtEndOfWay(*view, &way[0]), nullptr);
    // From 390 m: 100 north and 300 east to the moved stop, 300 back, 700 to the second one and
    // 500 to the last.
    move(0, {300, 500}), expect({300, 500}, 400 + 300 + 700 + 500);
    Run(CMD_Undo), expect({0, 700}, 1300);
    // From the second stop, now at 500, 1200, the last one is 300 north, 500 west and 200 north
    // away: 1000 m.
    move(1, {500, 1200}), expect({0, 700}, 300 + 300 + 500 + 200 + 1000);
    Run(CMD_Undo), expect({0, 700}, 1300);

    const auto change = [&](const std::function<void()>& how) {
        ChangeElement(*view, route, [&] { return how(), route.TeModifique(), true; });
    };
    // With the first two exchanged it is 800 m to 1200, 500 back to 700 and 1000 to the end.
    change([&] { route.Invierte_Balizas(0, 1); }), expect({0, 1200}, 800 + 500 + 1000);
    Run(CMD_Undo), expect({0, 700}, 1300);
    change([&] { route.Inversion_Total(); }), expect({0, 1700}, 1300 + 1000);
    Run(CMD_Undo), expect({0, 700}, 1300);
    // A copy of the last stop put first: 1300 m there, 1000 back to the first one and 1000 up
    // again.
    change([&] { route.Anyade(*new TBaliza(route[2]), 0, true); }), expect({0, 1700}, 1300 + 1000 + 1000);
    Run(CMD_Undo), expect({0, 700}, 1300);
}

TEST_F(Driving, AWaypointWhereOneStandsIsReached) {
    const Spot home{0, -30};
    TRuta& tour = Route({home, {0, 700}, {300, 1000}});
    TVolGPS& trail = Trail();
    Go({0, 0}, 10);
    // He parks up to 44 m from his home, which isn't on a street itself. The first stop counts as
    // reached, and the next one is ahead at once.
    for (const Spot& parked : {Spot(-20, 0), Spot(-5, -20), Spot(0, -74)}) {
        Run(CMD_EndNavigation);
        Go(parked, 1), Stand(parked);
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &tour);
        Stand(parked), Stand(parked);
        EXPECT_EQ(Own().Itinerario_Paso, 1) << parked.x;
        EXPECT_NEAR(Own().Dist_Destino, 700 - parked.y, 25) << parked.x;
    }
    Run(CMD_EndNavigation);
    // 75 m away from it, in contrast, he is still led home first; it is passed when he drives on.
    Go({0, 45}, 1), Stand(here);
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &tour);
    Stand(here), Stand(here);
    EXPECT_EQ(Own().Itinerario_Paso, 0);  // the first stop is farther away than one parks
    Go({0, 200}, 10);
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    for (const auto& [to, stands,
                      next] :  // he has set out, lives there, stands at a later stop, or passes it
         {std::tuple(Spot(0, 300), false, 1),
          {Spot(0, 320), true, 0},
          {Spot(0, 690), true, 0},
          {Spot(0, 780), false, 0}}) {
        Run(CMD_EndNavigation);
        Go({0, to.y - 20}, 10), Go(to, 10), stands ? Stand(here) : void();
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &tour);
        EXPECT_EQ(Own().Itinerario_Paso, next);
    }
    // Begun before the first fix, or gone on with after a power cut; the last one was planned by road.
    for (const auto& [next, planned] : {std::pair(0, false), {1, false}, {1, true}}) {
        for (int i = 0; planned && i < 2; i++) {
            auto* way = new TPolilineaCoords(nullptr);
            for (const int end : {i, i + 1}) way->AddVertex(tour[end].Coord);
            tour.Inserta_Polilinea(way, i, false);
        }
        Run(CMD_EndNavigation);
        Go({0, 770}, 10);
        Own().Tiene_Posicion = false;
        // A number of 0 lets the program choose by where he is; another one goes on with that very
        // stop.
        Ini_Navegacion_Ruta(*view, tour, next ? next : kWhereOneIs);
        Own().resumes = next > 0;
        Go({0, 790}, 10);
        EXPECT_EQ(Own().Itinerario_Paso, next) << planned;  // though he is beside the last leg
    }
    // Removes the two lines again, so that the following part has the route as it was drawn.
    for (int i = 0; i < 2; i++) tour.Inserta_Polilinea(nullptr, i, false);
    // Stands for so many seconds, one fix each, and returns the step of the itinerary after it.
    const auto park = [&](int seconds) {
        while (seconds--) Stand(here);
        return Own().Itinerario_Paso;
    };
    // A rest 45 m before the stop counts for it. At 90 m it depends on what follows: who drives on
    // towards it was in a jam, who turns away has been there.
    const struct {
        double parks, seconds, then;
        int next;
    } stops[] = {{655, 12, 655, 2}, {610, 30, 640, 1}, {610, 30, 530, 2}};  // the second one is a jam
    for (const auto& s : stops) {
        Go({0, 400}, 10);
        Ini_Navegacion_Ruta(*view, tour, 1);
        // A long rest 300 m away must not count, even though he has not moved since guidance
        // began.
        EXPECT_EQ(park(200), 1) << s.parks;  // he hasn't set out yet
        Go({0, s.parks}, 5);
        EXPECT_EQ(park(int(s.seconds) / 2), 1) << s.parks;
        park(int(s.seconds)), Go({0, s.then}, 5);
        EXPECT_EQ(Own().Itinerario_Paso, s.next) << s.parks << " " << s.then;
    }
    Go({0, 1000}, 10);
    Ini_Navegacion_Ruta(*view, tour, 2);  // the last one
    // 38 m before the last stop he hasn't arrived while he moves; after some seconds of standing
    // there he has.
    Go({262, 1000}, 5);
    EXPECT_TRUE(Own().Navegacion_Activada());
    park(12);
    EXPECT_FALSE(Own().Navegacion_Activada());
    EXPECT_EQ(Alerted("You have reached your goal."), 1);
    alerts->seen.clear();

    tour[1].Coord = At({100, 800});  // no road leads there
    Stand({10, 800}), Stand(here);
    Ini_Navegacion_Ruta(*view, tour, 1);
    TBalizasBase& straight = *Own().Ruta_Nav->waypoint_holder;
    EXPECT_FALSE(Own().Ruta_Nav->EsRutaOnRoad());  // the road is farther than the stop
    EXPECT_EQ(straight[straight.Numero() - 1].Codigo, NAV_WaypointReached);
    Go({0, 400}, 10);
    Ini_Navegacion_Ruta(*view, tour, 1);
    Go({0, 760}, 10);
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    Go({0, 790}, 10);
    EXPECT_EQ(Own().Itinerario_Paso, 2);
    Moving_Map_Goto_Coords(*view, At({100, 250}), "Farm");  // nor there
    Go({0, 250}, 10);
    // The farm is 100 m beside the street. Driving up to that point isn't an arrival, but stopping
    // there is, as the road leads no nearer.
    EXPECT_TRUE(Own().Navegacion_Activada());
    park(12);
    EXPECT_FALSE(Own().Navegacion_Activada());
    EXPECT_EQ(Alerted("You have reached your goal."), 1);

    Go({-20, 0}, 1), Stand(here);
    Moving_Map_Goto_Coords(*view, At(home), "Home");
    alerts->seen.clear();
    Stand(here), Stand(here);
    // He is 36 m from home when guidance begins: the arrival is told once and guidance ends.
    EXPECT_EQ(Alerted("You have reached your goal."), 1);
    EXPECT_FALSE(Own().Navegacion_Activada());

    Go({0, 0}, 1), Stand(here);
    for (const double from : {0, 500}) {  // he goes on from where he is
        view->Config_SetValorStr("TiempoReal", "XX_OffRoadOnRoadMode", "1");
        Run(CMD_EndNavigation);
        Go({0, from}, 10), Stand(here);
        view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &trail);
        // A track is followed as it is, so beginning it leaves the roads, though they are switched
        // on before.
        EXPECT_EQ(Own().Ruta_Nav, &trail) << from;
        EXPECT_FALSE(IsOnRoad());
    }
}

TEST_F(Driving, OneStopCountsForOneWaypoint) {
    TRuta& tour = Route({{10, 700}, {10, 740}, {300, 1000}});
    // The second stop is 38 or 23 m from where he parks for the first one.
    for (const double next : {740, 725}) {
        tour[1].Coord = At({10, next});
        Go({0, 400}, 10);
        Ini_Navegacion_Ruta(*view, tour, 0);
        Go({0, 702}, 5);
        for (int seconds = 0; seconds < 30; seconds++) Stand(here);
        // 30 seconds here would be enough for either stop, but one rest may count for one of them
        // only. The other is reached when he drives up to it.
        EXPECT_EQ(Own().Itinerario_Paso, 1) << next;
        Go({0, next - 10}, 5);
        EXPECT_EQ(Own().Itinerario_Paso, 2) << next;
    }
}

TEST_F(Driving, WhoIsHomeWhenHeGoesOnHasArrived) {
    TRuta& roundTrip = Route({{0, 0}, {0, 700}, {0, 0}});
    Go({0, 0}, 10);
    Own().Tiene_Posicion = false;  // the program has just begun
    Ini_Navegacion_Ruta(*view, roundTrip, 2);
    Stand(here), Stand(here);
    // Home is both the first and the last stop. Going on with the last one, he is there with the
    // first fixes and guidance ends.
    EXPECT_FALSE(Own().Navegacion_Activada());
}

TEST_F(Driving, TheWayHomeAndToAFoundPlaceMayFollowTheRoads) {
    Run(CMD_HomeIsHere);
    Go({0, 900}, 10);
    TPuntoCoord found;
    TPointIG& click = view->Tool<ViewMouse>().click;
    view->ZoomRect(TRectCoord(At({0, 0}), At({2000, 2000})), 0, true);
    // Takes the middle of the window for the place clicked, and its coordinates for the place that
    // was found.
    ASSERT_TRUE(view->GetCoordsPantallaSuperf(click = {kWidth / 2, kHeight / 2}, found));
    view->Tool<FoundPlace>().Show(found, "Chemist");
    // Begins off the roads each time, as the question comes only then, and returns how often it
    // was asked.
    const auto begin = [&](int command, int answered) {
        Run(CMD_EndNavigation), Run(CMD_ByCarOffRoads);
        messages.clear();
        answer = answered;
        Run(command);
        return Told("Follow the roads?");
    };
    for (const int command : {CMD_TakeMeHome, CMD_GoToThisPlace}) {
        SCOPED_TRACE(command);
        EXPECT_EQ(begin(command, ANSWER_Cancel), 1);
        // Cancelling the question begins no guidance at all, not even off the roads.
        EXPECT_FALSE(Own().Navegacion_Activada());
        EXPECT_EQ(begin(command, ANSWER_Yes), 1);
        ASSERT_TRUE(Own().Ruta_Nav);
        EXPECT_TRUE(Own().Ruta_Nav->EsRutaOnRoad());
    }
    view->Tool<FoundPlace>().Hide();  // any place, as on a walk
    EXPECT_EQ(begin(CMD_GoToThisPlace, ANSWER_Yes), 0);
    EXPECT_TRUE(Own().Navegacion_Activada());
}

TEST_F(Driving, HomeIsTheHouseThatOneWasLedTo) {
    TGeoCode asked;
    asked.street = "Street 0", asked.streetnum = 26, asked.position = At({20, 300});
    Moving_Map_Goto_Geocode(*view, asked);
    // At 290 m he is 22 m from the house he was led to and home gets its number; at 100 m he is
    // elsewhere and there is none. Its position is his own in both cases.
    for (const auto& [north, number] : {std::pair(290.0, 26), {100.0, -1}}) {
        Go({0, north}, 10);
        Run(CMD_HomeIsHere);
        EXPECT_EQ(Fleet().GetHomeG()->streetnum, number);
        EXPECT_LT(Distancia(Fleet().GetHomeG()->position, Own().Ultimo()), 1);
    }
}

TEST_F(Driving, WhoRestsAtAStopMayTurnRound) {
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &Route({{0, 700}, {0, 300}}));
    Go({0, 720}, 10);
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    // He has passed the stop and the next one lies behind him. Without turning it is 280 m on, 500
    // east, 500 south, 500 west and 200 south, about 1980.
    EXPECT_NEAR(Own().Dist_Destino, 2000, 50);  // round the block
    for (int seconds = 0; seconds < 20; seconds++) Stand(here);
    WaitForRouting();
    // After a rest he may turn in the street: 720 - 300 = 420 m.
    EXPECT_NEAR(Own().Dist_Destino, 420, 20);
}

TEST_F(Driving, LegsWithoutARoadAreStraightAndTold) {
    auto* tour = new TRuta(nullptr);
    for (const auto& [name, spot] : {std::pair("Town", Spot{0, 200}),
                                     {"Buoy", {-4000, 200}},
                                     {"Harbour", {0, 700}},
                                     {"Market", {0, 900}},
                                     {"Reef", {-4000, 900}},
                                     {"Island", {-4200, 900}}})
        tour->Anyade_coord(At(spot), name);
    Save(tour, docs / "tour.rte");
    TRuta& route = Show<TRuta>((docs / "tour.rte").c_str());
    messages.clear(), alerts->seen.clear();
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    const auto byRoad = [&] { return Own().Ruta_Nav && Own().Ruta_Nav->EsRutaOnRoad(); };
    EXPECT_TRUE(byRoad());
    Go({0, 210}, 10), Go({-500, 200}, 20);
    EXPECT_FALSE(byRoad());
    EXPECT_EQ(Own().Itinerario_Paso, 1);
    EXPECT_EQ(Alerted("No road leads to Buoy. You are guided there in a straight line."), 1);
    EXPECT_NEAR(Own().Dist_Destino, 3500, 30);
    // 3500 m to the buoy, 4031 m aslant to the harbour, 200 to the market, 4000 to the reef and
    // 200 to the island.
    EXPECT_NEAR(Field(CAMPO_NavDistanceToDestination).valor, 3500 + 4031 + 200 + 4000 + 200, 60);
    Go({-4000, 200}, 20), Go({-2000, 400}, 20);
    EXPECT_FALSE(byRoad());  // it begins at sea
    EXPECT_EQ(Own().Itinerario_Paso, 2);
    Go({0, 700}, 20), Go({0, 750}, 10);
    EXPECT_EQ(Own().Itinerario_Paso, 3);
    // The harbour is on a street, and so is the market, so this leg is by road again.
    EXPECT_TRUE(byRoad());
    Go({0, 950}, 10);
    EXPECT_EQ(Own().Ruta_Nav, &route);  // from here on as it was drawn
    // Both stops that are left have no road, which is told in one message that names them
    // together.
    EXPECT_EQ(Alerted("No road leads to Reef, Island. You are guided there in a straight line."), 1);
    EXPECT_TRUE(messages.empty()) << messages[0];
}

TEST_F(Driving, ARouteDrawnFarFromRoadsIsFollowedAsItIs) {
    auto* crossing = new TRuta(nullptr);
    crossing->Anyade_coord(At({0, 0}), "Harbour"), crossing->Anyade_coord(At({0, 20000}), "Island");
    Save(crossing, docs / "crossing.rte");
    TRuta& route = Show<TRuta>((docs / "crossing.rte").c_str());
    // The streets end at 2000 m north, 7 km away from here. The route itself guides, with no word
    // about missing roads.
    Stand({0, 9000}), Stand({0, 9000});
    messages.clear();
    view->Ejecuta_Comanda_Obj(CMD_NavigateThisRoute, &route);
    EXPECT_EQ(Own().Ruta_Nav, &route);
    EXPECT_TRUE(messages.empty());
}

}  // namespace
