// The camera, the mouse and the router of the map view.
#include "elements/attachments/TContenedor.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/markup/TItemXML.h"
#include "formats/gpx/TGestorGPXvarno.h"
#include "geo/positions/Distances.h"
#include "support/EveryElement.h"
#include "support/GLContext.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"
#include "view/StatusTexts.h"
#include "view/ViewAnimator.h"
#include "view/WithController.h"
#include "view/clipboard/TClipboardObjsVarno.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/tools/Insertion.h"
#include "view/tools/TLineaMedicionDistancia.h"

// Opens the map view on one track and three waypoints, which the tests know as A, B and C. They
// drive it with mouse events and commands, then compare pixels, picks, selection and undo texts.
class Controller : public WithController {
protected:
    // The base makes the view that is used from the next line on. Both elements are shown before
    // the zoom, the selection is cleared so that a test starts with none, and the last Paint lets
    // picking work on a finished picture.
    void SetUp() override {
        WithController::SetUp();
        OpenFactoryWorkspace(*view);
        track = &Show<TVolGPS>(SavedTrack("walk.trk"));
        waypoints = &Show<TBalizas>(SavedWaypoints("places.wpt"));
        view->Zoom_To_it(track, -1, -1, false, true);
        view->SetObjetoSeleccionado(nullptr, -1, true);
        Paint();
    }
    // The index counts in the present list: after a deletion it means another waypoint. Neither
    // the range nor the type is checked.
    TBaliza& Waypoint(int i) { return static_cast<TBaliza&>(*waypoints->ElemN(i)); }
    // The pixel holds for the present view only, so ask again after a pan or zoom.
    TPointIG OnTrack(int point) { return Pixel(track->puntos[point].Coord); }
    CommandState State(int id) { return view->Obten_Estado_Boton_2(id); }

    // Nothing can be picked at this pixel in the view that SetUp leaves.
    static inline const TPointIG kEmpty{100, 300};
    TVolGPS* track = nullptr;
    TBalizas* waypoints = nullptr;
};

TEST_F(Controller, NamesAtTheEdgeOfWhatIsFittedAreSeen) {
    waypoints->ClearWaypoints();
    AddWaypoint(*waypoints, "The hut in the north", 2, 41.4);
    AddWaypoint(*waypoints, "The pass in the south", 2, 41);
    AddWaypoint(*waypoints, "A long name in the east", 2.5, 41.2);
    AddWaypoint(*waypoints, "The ford", 1.501, 41.2);
    // It stands 0.001 degrees west of the ford, so the two names collide. That is why the loop
    // below asks MarkAround differently for this fifth waypoint.
    AddWaypoint(*waypoints, "The bridge, whose name gives way", 1.5, 41.2);
    waypoints->TeModifique();
    const TRectIG window = view->idc.GetClientRect();
    // Both ways of fitting must make room for the names, not only for the coordinates.
    const std::function<void()> fits[] = {[&] { view->VerTodo(false, false); },
                                          [&] { view->Zoom_To_it(waypoints, -1, 100, false, true); }};
    for (const auto& fit : fits) {
        fit();
        for (TBaliza& waypoint : *waypoints) {
            // MarkAround gives a rectangle relative to the waypoint, so it is shifted to the pixel
            // of the waypoint before it is compared with the window.
            TRectIG mark = waypoint.MarkAround(view->idc, true, &waypoint == &(*waypoints)[4]);
            const TPointIG at = Pixel(waypoint.Coord);
            mark.Desplaza(at.x, at.y);
            EXPECT_TRUE(mark.left >= window.left && mark.top >= window.top && mark.right <= window.right &&
                        mark.bottom <= window.bottom)
                << waypoint.nombre;
        }
        // Room for names must not shrink the map too far: the 0.4 degrees between south and north
        // still take more than a third of the height.
        EXPECT_GT(Pixel((*waypoints)[1].Coord).y - Pixel((*waypoints)[0].Coord).y, window.Alto() / 3);
    }

    waypoints->ClearWaypoints();  // a sentence may be cut, not the map
    for (const double lon : {2.0, 2.5})
        AddWaypoint(*waypoints, "Inn", lon, 41.2)
            .SetSubString(TBaliza::Description, "Good fish and a fine view, but closed on each Monday");
    waypoints->TeModifique();
    fits[1]();
    // The descriptions are longer than the names but may be cut, so the two inns still stand more
    // than three quarters of the width apart.
    EXPECT_GT(Pixel((*waypoints)[1].Coord).x - Pixel((*waypoints)[0].Coord).x, window.Ancho() * 3 / 4);

    waypoints->ClearWaypoints();
    AddWaypoint(*waypoints, std::string(500, 'x').c_str(), 2, 41);  // can't be seen whole anywhere
    waypoints->TeModifique();
    fits[1]();
    // No scale can make a name of 500 letters fit, so the waypoint is simply centred, within 2
    // pixels.
    EXPECT_NEAR(Pixel((*waypoints)[0].Coord).x, window.Centro().x, 2);
}

TEST_F(Controller, AShortPressKeepsTheArrowAndALongerOnePans) {
    const TPointIG before = OnTrack(10);
    Mouse().LButtonDown(kEmpty);
    // A move of one pixel each way still counts as a click and must not change the mode.
    Mouse().MouseMove({101, 301}, ViewMouse::Left, false);
    EXPECT_EQ(view->idc.default_mode, TZoomScrolls::NONE);
    Mouse().MouseMove({152, 281}, ViewMouse::Left, false);
    Mouse().LButtonUp({152, 281});
    // The pan counts from the press, not from where it was recognised: 152 - 100 = 52 to the right
    // and 281 - 300 = -19, which is upwards.
    EXPECT_NEAR(OnTrack(10).x, before.x + 52, 1);
    EXPECT_NEAR(OnTrack(10).y, before.y - 19, 1);

    Click(OnTrack(10));  // it still selects after a pan
    EXPECT_EQ(view->GetObjetoSeleccionado(), track);
}

TEST_F(Controller, TheContextMenuMeansThePlaceThatWasClickedWhereverTheMapMoves) {
    TPuntoCoord clicked;
    ASSERT_TRUE(view->GetCoordsPantallaSuperf(kEmpty, clicked));
    {
        // While this object lives, commands take the clicked ground as their place, even if the
        // map moves.
        const ViewMouse::ContextMenu menu(Mouse(), kEmpty);
        // With the clicked place now at the centre, the pixel kEmpty shows other ground. A command
        // that converted the pixel again would put the waypoint there.
        view->idc.Posiciona_Centro_y_Escala(clicked, float(view->idc.Escala()));
        Paint();
        // The command hands back the new waypoint as its plain result value, hence the cast.
        const auto* made = reinterpret_cast<TBaliza*>(view->Ejecuta_Comanda(CMD_NewWaypointHere));
        ASSERT_TRUE(made);
        EXPECT_LT(Distancia(made->Coord, clicked), 1);
    }
    TPuntoCoord later;
    // Once the menu is gone the same pixel is converted with the present view, which gives a place
    // more than 100 away.
    EXPECT_TRUE(Mouse().GroundAtClick(later));
    EXPECT_GT(Distancia(later, clicked), 100);
}

TEST_F(Controller, WheelZoomsAboutTheMouse) {
    const TPointIG mouse = OnTrack(10);
    const double scale = view->idc.Escala();
    view->ZoomWheel(-120, mouse, -1);
    view->ZoomWheel(-120, mouse, -1);  // before it was painted
    // Each step of -120 divides the scale by 0.8, so two give 1 / 0.64. The second must build on
    // the first although no picture was painted between them.
    EXPECT_NEAR(view->idc.Escala(), scale / 0.64, scale * 1e-4);
    EXPECT_LE(DistanciaTx(OnTrack(10), mouse), 2);

    // An anchor is what the camera follows. Normally that could draw the zoom away from the mouse,
    // but not while calibrating.
    document->cameraAnchor = &document->Tracks();
    view->SetEstado(VIEW_Calibrating);  // its points are sought with the wheel, whatever is followed
    view->ZoomWheel(-120, mouse, -1);
    // The distance is still measured from the first mouse position, so the rounding of three steps
    // adds up and the tolerance is wider.
    EXPECT_LE(DistanciaTx(OnTrack(10), mouse), 4);
    document->cameraAnchor = nullptr;
    view->SetEstado(VIEW_Normal);
}

TEST_F(Controller, GlidesOnAfterAFastDrag) {
    Config->Vistas.Use_Inertial_Panning_p2 = true;
    bool timer = false;
    view->Window().onStartTimerPlay = [&](bool on) { timer = on; };
    ViewAnimator& animator = view->Tool<ViewAnimator>();
    const TPointIG before = OnTrack(0);
    Mouse().LButtonDown(kEmpty);
    // Five moves of 20 pixels, 15 ms apart, with a tick of the animator after each, make a fast
    // and steady drag for it to measure.
    for (int x = 120; x <= 200; x += 20) {
        usleep(15000);
        Mouse().MouseMove({x, 300}, ViewMouse::Left, false);
        animator.EvTimer();
    }
    Mouse().LButtonUp({200, 300});
    EXPECT_TRUE(timer);
    for (int i = 0; i < 10; i++, usleep(10000)) animator.EvTimer();
    // The drag itself accounts for 100 pixels; anything beyond 105 must come from the glide after
    // the release.
    EXPECT_GT(OnTrack(0).x, before.x + 105);
}

TEST_F(Controller, CommandsTellTheirState) {
    const double scale = view->idc.Escala();
    view->Ejecuta_Comanda_ObjD(CMD_ZoomIn);
    EXPECT_GT(view->idc.Escala(), scale);
    EXPECT_TRUE(State(CMD_PreviousView).enabled);
    view->Ejecuta_Comanda_ObjD(CMD_PreviousView);
    EXPECT_NEAR(view->idc.Escala(), scale, scale * 1e-3);

    EXPECT_FALSE(State(CMD_GridOfDegrees).checked);
    view->Ejecuta_Comanda_ObjD(CMD_GridOfDegrees);
    EXPECT_TRUE(State(CMD_GridOfDegrees).checked);
    // The setting is changed directly instead of by the command, and the button must show it all
    // the same.
    EXPECT_TRUE(view->Config_SetValorStr("Mapa", "Pinta_Rejilla_UTM", "1"));  // as the options do
    EXPECT_TRUE(State(CMD_UtmGrid).checked);
    // Zooming and switching grids leave nothing to undo, and with nothing selected there is
    // nothing to delete.
    EXPECT_FALSE(State(CMD_Undo).enabled);
    EXPECT_FALSE(State(CMD_Delete).enabled);
    // An unknown number is neither enabled nor carried out.
    EXPECT_FALSE(State(999999).enabled);
    EXPECT_FALSE(view->Ejecuta_Comanda_ObjD(999999));
}

TEST_F(Controller, EveryCommandKnowsItsStateForEveryKind) {
    for (TElementoGPS* e :
         std::initializer_list<TElementoGPS*>{nullptr, view.get(), track, waypoints, &Waypoint(0),
                                              document->Mapas().Primario(), &document->Tracks()}) {
        view->SetObjetoSeleccionado(e, -1, true);
        // The states are thrown away: what counts is that no number from 0 to 9999 fails for any
        // of the seven selections, null among them.
        for (int id = 0; id < 10000; id++) State(id);
        TVectorComandas menu;
        view->SetMenuPopup1(menu, CME_Map, nullptr);
        EXPECT_GT(menu.Numero(), 0);
    }
}

TEST_F(Controller, PointingGivesAHintAndPaintsOnlyOnTop) {
    ViewPainter& painter = view->Tool<ViewPainter>();
    // Workers may still be drawing, so it paints until none is left. Only then is the count of
    // fixed paints a steady base for the comparison below.
    for (bool repaint = false; painter.Unfinished(repaint); usleep(1000)) Paint();
    Paint();
    const int paints = painter.fixedPaints;
    DString hint;
    Mouse().MouseMove(Pixel(Waypoint(1).Coord), 0, false);
    EXPECT_EQ(view->Objeto_Senyalado, &Waypoint(1));
    EXPECT_TRUE(view->Tool<StatusTexts>().Hint_Mapa_2D(hint));
    // strstr gives the position counted from 0, so above 0 means that the file name follows some
    // other text.
    EXPECT_GT(hint.strstr("places.wpt"), 0) << hint.c_str();
    Paint("pointed-waypoint");
    Click(OnTrack(20));
    EXPECT_EQ(view->GetObjetoSeleccionado(), track);
    EXPECT_EQ(view->selectedPart, 20);
    Paint("selected-track");
    Mouse().MouseMove(kEmpty, 0, false);
    EXPECT_EQ(view->Objeto_Senyalado, nullptr);
    // Pointing and selecting must not have repainted the fixed part of the picture.
    EXPECT_EQ(painter.fixedPaints, paints);

    Mouse().MouseMove(Pixel(Waypoint(1).Coord), 0, false);
    // The map has not moved since the mouse did, so the waypoint stays pointed at.
    Mouse().LetGoOfWhatMovedAway();
    EXPECT_EQ(view->Objeto_Senyalado, &Waypoint(1));
    view->Zoom_To_it(&Waypoint(0), -1, -1, false, true);  // the map moves on below the mouse
    Paint();
    Mouse().LetGoOfWhatMovedAway();
    EXPECT_EQ(view->Objeto_Senyalado, nullptr);
}

TEST_F(Controller, ATrackIsPaintedAgainWhenItsWorkerIsDone) {
    const TPointIG place = OnTrack(20);
    // Paints first and then reads the pixel of the track point, so each call sees the present
    // state.
    const auto seen = [&] { return Paint(), picture.GetPixel(place.x, place.y).color; };
    ViewPainter& painter = view->Tool<ViewPainter>();
    // Runs once without a selection and once with the track selected, as both pictures must
    // recover.
    for (TVolGPS* selected : {static_cast<TVolGPS*>(nullptr), track}) {
        view->SetObjetoSeleccionado(selected, -1, true);
        for (bool repaint = false; painter.Unfinished(repaint); usleep(1000)) Paint();
        const auto before = seen();
        // Pretends that a worker is busy with the track. The pixel must then look different, and
        // the painter must report unfinished work.
        track->Cache().in_job = true;
        view->Invalidate(nullptr);
        EXPECT_NE(seen(), before);
        bool repaint = false;
        EXPECT_TRUE(painter.Unfinished(repaint));
        track->Cache().in_job = false;
        usleep(2000);  // the animator leaves out shorter steps
        const int repaints = view->context.repaints;
        // The animator has to notice by itself that the job is done and ask for a repaint; the
        // test does not invalidate anything here.
        view->Tool<ViewAnimator>().EvTimer();
        EXPECT_GT(view->context.repaints, repaints);
        EXPECT_EQ(seen(), before);
    }
}

TEST_F(Controller, WhatIsHiddenIsNotPicked) {
    track->Modifica_Visible(false);
    waypoints->Modifica_Visible(false);
    long long part = 0;
    // No Paint comes between hiding and picking, so picking must heed the visible flag itself and
    // not rely on the last picture.
    EXPECT_EQ(view->Busca_Objeto_en(OnTrack(20), part), nullptr);
    EXPECT_EQ(view->Busca_Objeto_en(Pixel(Waypoint(0).Coord), part), nullptr);
}

TEST_F(Controller, OfCoincidingLinesTheOneOnTopIsPicked) {
    // One pixel lies on a track point, the other halfway to the next, where only the line can be
    // hit.
    const TPointIG onTrack = OnTrack(20),
                   between = {(onTrack + OnTrack(21)).x / 2, (onTrack + OnTrack(21)).y / 2};
    TVolGPS& copy = Show<TVolGPS>(SavedTrack("copy.trk"));
    view->SetObjetoSeleccionado(nullptr, -1, true);
    long long part = 0;
    TElementoGPS* const onTop = view->Busca_Objeto_en(between, part);
    VectorP<TElementoGPS> painted(2, 2, false);
    document->GetElemsPintar(OBJ_Track, painted);
    // GetElemsPintar lists the tracks in painting order, so the last one covers the others and is
    // the one to be picked.
    EXPECT_EQ(onTop, &painted[painted.Numero() - 1]);
    // A selected track goes before the one on top, at a point as well as between two points.
    for (TVolGPS* selected : {track, &copy}) {
        view->SetObjetoSeleccionado(selected, -1, true);
        EXPECT_EQ(view->Busca_Objeto_en(onTrack, part), selected);
        EXPECT_EQ(part, 20);
        EXPECT_EQ(view->Busca_Objeto_en(between, part), selected);
    }
}

TEST_F(Controller, TheWaypointOfATrackIsPickedByItsPinAndItsName) {
    TBaliza& hut = *track->Crea_PuntoRoadbook(20);
    hut.nombre = "Hut on the way";
    // The head of the pin is 25 pixels above its foot, and the name is tried 50 pixels to the
    // right of the head.
    const TPointIG foot = OnTrack(20), head = foot - TPointIG(0, 25), name = head + TPointIG(50, 0);
    long long part = 0;
    for (const TPointIG& p : {foot, head, name}) {
        // Reset on each turn, so that a 20 left over from the pixel before cannot pass.
        part = -1;
        EXPECT_EQ(view->Busca_Objeto_en(p, part), track) << p.x - foot.x << ' ' << p.y - foot.y;
        EXPECT_EQ(part, 20);
    }
    Click(head);
    TPuntoCoord place;
    EXPECT_TRUE(view->GetClickCoord(place));
    // A click on the pin means the place of the point, not the ground that lies behind the head.
    EXPECT_EQ(place, track->puntos[20].Coord);
    hut.bits.visible = false;
    EXPECT_NE(view->Busca_Objeto_en(name, part), track);
    view->Busca_Objeto_en(head, part);  // on the line
    // The head may still touch the line of the track itself, so only the part is checked, not the
    // element.
    EXPECT_NE(part, 20);
}

TEST_F(Controller, ANameWithoutRoomForItsNoteTakesNoClicksWhereThatWouldStand) {
    TRuta& visits = *new TRuta;
    document->Rutas().Anyade(visits);
    // The second and third pins are only 25 pixels apart, so the note of the second would cover
    // the third. The first has 100 pixels of room.
    const std::vector<TPointIG> pins = {{300, 200}, {400, 200}, {425, 200}};
    for (const TPointIG& pin : pins) {
        TPuntoCoord place;
        // Places are worked out from pixels, so that the pins stand where the test wants them at
        // any scale.
        ASSERT_TRUE(view->GetCoordsPantallaSuperf(pin, place));
        AddWaypoint(visits, "Visit", place.Lon(), place.Lat())
            .SetSubString(TBaliza::Description, "Ring twice, and wait a while at the gate");
    }
    Paint("visits");
    for (int i = 0; i < visits.Numero(); i++) {
        // Tried 8 pixels above each foot: every pin must give its own waypoint, not a neighbour
        // whose note was left out.
        long long part = -1;
        EXPECT_EQ(view->Busca_Objeto_en(pins[size_t(i)] - TPointIG(0, 8), part), &visits[i]);
    }
}

TEST_F(Controller, AWaypointIsDraggedAndDeletedAndBothAreUndone) {
    const TPointIG from = Pixel(Waypoint(1).Coord), to(from.x + 60, from.y + 20);
    DString status;  // a plain drag only says how
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    Mouse().LButtonDown(from);
    Mouse().MouseMove(to, ViewMouse::Left, false);
    EXPECT_GT(status.strstr("Ctrl+Shift"), 0) << status.c_str();
    Mouse().LButtonUp(to);
    // The same pixel as before proves two things: the waypoint was not moved, and the map was not
    // panned either.
    EXPECT_EQ(Pixel(Waypoint(1).Coord), from);

    // Pressed in this way, the drag does move the waypoint, and it becomes an undo step of its
    // own.
    Mouse().AltButtonDown(from);
    Mouse().MouseMove(to, ViewMouse::Left, false);
    Paint("dragging");
    Mouse().LButtonUp(to);
    EXPECT_LE(DistanciaTx(Pixel(Waypoint(1).Coord), to), 2);
    EXPECT_TRUE(waypoints->Modificado());

    view->Key_Delete();
    // One message is counted for the deletion. The waypoint leaves the list only when the posted
    // work runs.
    EXPECT_EQ(messages.size(), 1u);
    EXPECT_EQ(Names(*waypoints), "A|B|C");  // for a second more
    Paint("deleting");
    RunPosted();
    EXPECT_EQ(Names(*waypoints), "A|C");

    // Steps come back in reverse order: first the deletion, then the drag, which returns B to its
    // old pixel.
    EXPECT_STREQ(document->undo.GetHint(), "Undo: delete B");
    view->Ejecuta_Comanda_ObjD(CMD_Undo);
    EXPECT_EQ(Names(*waypoints), "A|B|C");
    EXPECT_STREQ(document->undo.GetHint(), "Undo: change B");
    view->Ejecuta_Comanda_ObjD(CMD_Undo);
    EXPECT_LE(DistanciaTx(Pixel(Waypoint(1).Coord), from), 1);

    for (const auto& [step, hint] : {std::pair(TUndoEditElementoGPS::MODIFIES, "Undo: change 2 elements"),
                                     {TUndoEditElementoGPS::CREATES, "Undo: add 2 elements"}}) {
        // The flag doubles as the index: Waypoint(0) opens a step and Waypoint(1), pushed as
        // grouped, joins it. The hint therefore speaks of 2 elements.
        for (const bool grouped : {false, true}) document->undo.Empila(Waypoint(grouped), step, grouped);
        EXPECT_STREQ(document->undo.GetHint(), hint);
    }
}

TEST_F(Controller, NoticesStayWhenTheMouseMovesOn) {
    DString status;
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    // Telling "one" again must neither move it behind "two" nor replace the line.
    for (const char* notice : {"one", "two", "one"}) view->Tool<StatusTexts>().Tell(notice, true);
    for (const int point : {10, 20}) {
        Mouse().MouseMove(OnTrack(point), 0, false);
        // Position 0 means that the line begins with the notices, whatever the mouse adds after
        // them.
        EXPECT_EQ(status.strstr("one    two"), 0) << status.c_str();
    }
}

TEST_F(Controller, WhyAMapIsEmptyStandsBesideThePlace) {
    DString status;
    view->Window().onStatusBar = [&](const DString& text) { status = text; };
    view->Tool<StatusTexts>().Tell("no server", true, "web.vosm");
    // Before the mouse moves, the notice opens the line. Over the map the text of the place goes
    // first and the notice follows, so its position rises above 0.
    EXPECT_EQ(status.strstr("no server"), 0) << status.c_str();
    Mouse().MouseMove(OnTrack(10), 0, false);
    EXPECT_GT(status.strstr("no server"), 0) << status.c_str();
}

TEST_F(Controller, ManyWaypointsGoAndComeBackInOneStep) {
    constexpr int kMany = 10000;
    // Makes a square of 100 by 100: i % 100 counts the columns and the whole-number i / 100 the
    // rows. The last, i = 9999, lands at 1.9899, 41.0299.
    for (int i = 0; i < kMany; i++)
        AddWaypoint(*waypoints, "x", 1.98 + i % 100 * 1e-4, 41.02 + i / 100 * 1e-4);
    waypoints->TeModifique();
    const std::string before = Names(*waypoints);
    // The rectangle ends 20 pixels left of the start of the track, so it takes in the new
    // waypoints but not A, B or C. The exact count below makes sure of it.
    view->Selecciona_Rect({0, 0, OnTrack(0).x - 20, kHeight});
    ASSERT_EQ(document->selection.Numero(), kMany);
    view->Ejecuta_Comanda_ObjD(CMD_Delete);
    RunPosted();
    EXPECT_EQ(Names(*waypoints), "A|B|C");
    view->Ejecuta_Comanda_ObjD(CMD_Undo);
    // Compared inside EXPECT_TRUE, so that a failure does not print two lists of ten thousand
    // names.
    EXPECT_TRUE(Names(*waypoints) == before);
}

TEST_F(Controller, ATrackThatTakesInAWaypointGivesItUpOnUndo) {
    // Hides the track of the fixture: below, the name means this second one.
    TVolGPS& track = Show<TVolGPS>(SavedTrack("other.trk"));
    auto* waypoint = new TBaliza;
    // It has exactly the coordinate of point 5, so the track takes it in at that point and is
    // itself returned as the element that received it.
    waypoint->Coord = track.puntos[5].Coord;
    EXPECT_EQ(InsertWithUndo(view.get(), track, -1, *waypoint, false, error), &track);
    EXPECT_TRUE(track.puntos[5].Baliza());
    ASSERT_TRUE(document->undo.Undo());
    EXPECT_FALSE(track.puntos[5].Baliza());
}

TEST_F(Controller, AShiftClickIsNoPlainClickThoughTheMouseMovesMeanwhile) {
    auto& waypoints = Show<TBalizas>(SavedWaypoints("other.wpt"));
    Paint();
    Click(Pixel(waypoints[0].Coord));
    const TPointIG p = Pixel(waypoints[1].Coord);
    Mouse().ShiftButtonDown(p);
    // The move arrives with the left button only and no sign of Shift. The release must still
    // count as a Shift click and add the second waypoint to the first.
    Mouse().MouseMove(p, ViewMouse::Left, false);
    Mouse().ShiftButtonUp(p);
    EXPECT_EQ(document->selection.Numero(), 2);

    const TPointIG ground(30, 30);
    Mouse().LButtonDown(ground);
    Mouse().MouseMove({60, 60}, ViewMouse::Left, false);
    Mouse().LButtonUp({60, 60});
    EXPECT_EQ(document->selection.Numero(), 2) << "the map was only moved";
    // Unlike the drag before it, a plain click on empty ground clears the selection.
    Click(ground);
    EXPECT_EQ(document->selection.Numero(), 0);
}

TEST_F(Controller, CtrlAddsToTheSelection) {
    Click(Pixel(Waypoint(0).Coord));
    // The first Ctrl click joins waypoint 2 to the one already selected, which makes 2. The second
    // takes it out again, and a single one left over is not kept as a group, hence 0, though it
    // remains the selected object.
    for (const int selected : {2, 0}) {
        Mouse().CntrButtonDown(Pixel(Waypoint(2).Coord));
        Mouse().CntrButtonUp(Pixel(Waypoint(2).Coord));
        EXPECT_EQ(document->selection.Numero(), selected);
    }
    EXPECT_EQ(view->GetObjetoSeleccionado(), &Waypoint(0));
    EXPECT_EQ(Names(*waypoints), "A|B|C");
}

TEST_F(Controller, MeasuresFromWaypointToWaypoint) {
    view->Ejecuta_Comanda_ObjD(CMD_Measure);
    Click(Pixel(Waypoint(0).Coord));
    Mouse().MouseMove(Pixel(Waypoint(2).Coord), 0, false);
    Click(Pixel(Waypoint(2).Coord));
    Paint("measured");
    EXPECT_EQ(view->Estado(), VIEW_Normal);
    TLineaMedicionDistancia& line = view->Tool<TLineaMedicionDistancia>();
    TValCampo length;
    ASSERT_TRUE(line.Retorna_Val_Campo_Global1(CAMPO_TrackDistance, length, false, true));
    // The distance is shown in kilometres: 2221.1 m begins with 2.2, whatever decimals follow.
    EXPECT_TRUE(length.texto.View().starts_with("2.2")) << length.texto.c_str();  // geod: 2221.1 m
    DString box;
    line.Obten_Str(box, false);
    // The box beside the line must show the same text as the field, so both have to format the
    // length alike.
    EXPECT_NE(box.View().find(length.texto.View()), std::string_view::npos) << box.c_str();
    view->Aborta();  // as a new route does, which one may want to draw along it
    // Aborting leaves a finished line standing; only the command to end editing takes it away.
    EXPECT_EQ(line.state, TLineaMedicionDistancia::Finished);
    view->Ejecuta_Comanda_ObjD(CMD_EndEditing);  // as Escape does
    EXPECT_EQ(line.state, TLineaMedicionDistancia::Idle);

    view->Ejecuta_Comanda_ObjD(CMD_Measure);
    // Both clicks hit the same pixel, so the line has no length and no direction by which its box
    // could be placed.
    Click({300, 300}), Click({300, 300});  // its figures stand there when an end is moved
    TPuntoCoord away;
    ASSERT_TRUE(view->idc.cvar_inv(TPointIG(500, 300), away) &&
                line.Desplaza_a(away, TLineaMedicionDistancia::EndPoint, DESPL_Normal));
    Paint("measured-on-the-spot");
    int part = -1;
    // The end has gone to x = 500, but the box still answers 10 pixels from the start.
    EXPECT_TRUE(line.Localiza(view->idc, {310, 300}, part));
    EXPECT_EQ(part, TLineaMedicionDistancia::Box);
}

TEST_F(Controller, ATrackBecomesNoPhotoAndARouteBecomesATrack) {
    EXPECT_TRUE(view->Permiso_Convierte_Objeto(track, &document->Rutas(), OBJ_Route));
    EXPECT_FALSE(view->Permiso_Convierte_Objeto(track, nullptr, OBJ_Photo));
    TRuta route(nullptr);
    AddWaypoint(route, "from", 2, 41);
    AddWaypoint(route, "to", 3, 41);
    TElementoGPS* made = nullptr;
    ASSERT_TRUE(view->Convierte_Objeto(&route, &document->Tracks(), OBJ_Track, &made));
    // The converted track belongs to the caller, so it is released here.
    const std::unique_ptr<TVolGPS> walk(static_cast<TVolGPS*>(made));
    EXPECT_EQ(walk->puntos.Numero(), 2);
    EXPECT_TRUE(walk->Modificado() && walk->bits.nuevo);  // it is in no file yet
}

TEST_F(Controller, PaintsWithOpenGLWhenTheSettingAsksForIt) {
    GLContext screen(kWidth, kHeight);
    ASSERT_TRUE(screen.ok);
    view->Tool<ViewPainter>().openGLWindow = &screen;
    for (const int mode : {MODE_Tilted, MODE_Flat}) {
        // Set again on each turn, because painting may switch it off.
        Config->General.View2DOpenGL = true;
        view->idc.modo = mode;
        view->Invalidate(nullptr);
        view->Tool<ViewPainter>().Pinta2();
        const TPointIG p = OnTrack(25);
        // The track counts as painted when its pixel differs from the one 30 pixels to the left.
        const bool painted = screen.At(p.x, p.y) != screen.At(p.x - 30, p.y);
        const bool wanted = mode != MODE_Flat;  // there is no graphics card here
        // The tilted view is painted with OpenGL in any case. The flat one falls back to ordinary
        // painting, has no OpenGL canvas and turns the setting off.
        EXPECT_EQ(painted, wanted);
        EXPECT_EQ(view->idc.InOpenGL() != nullptr, wanted);
        EXPECT_EQ(Config->General.View2DOpenGL, wanted);
    }
    // The painter holds the address of the local context, so the canvas is closed while that still
    // exists.
    view->idc.Cerrar();
}

TEST_F(Controller, ElementsComeBackFromTheirClipboardRecord) {
    // The fields of a record are separated by commas, so a comma in the name must not shift those
    // after it.
    track->nombre = TStringNomFitx("/walks/up, and down.trk");
    *track->Category(CAMPO_CategoryActivity) = kActivityWalking;
    for (const char* tag : {"x:log", "x:listing"}) {
        TItemXML item(tag);
        item.Value = "found";
        bool added = false;
        DString symbol;
        Waypoint(0).CreateContenedor()->Anyade_Extension_GPX(item, 0, 0, added, symbol);
    }
    for (TElementoGPS* e : std::initializer_list<TElementoGPS*>{track, waypoints, &Waypoint(0)}) {
        bool hasData = false;
        std::string record = TClipboardObjsVarno::RecordOf(*e, "", hasData);
        const auto read = TClipboardObjsVarno::ReadPasteElementoGPS(record);
        ASSERT_TRUE(hasData && read) << record;
        EXPECT_EQ(read->Tipo(), e->Tipo());
        EXPECT_EQ(read->Numero(), e->Numero());
        if (auto* pasted = dynamic_cast<TVolGPS*>(read.get())) {
            EXPECT_EQ(pasted->Category(CAMPO_CategoryActivity)->valor, kActivityWalking);
            EXPECT_EQ(pasted->puntos[7].Coord, track->puntos[7].Coord);  // to the centimetre
            EXPECT_EQ(pasted->puntos[7].AlturaGPS, track->puntos[7].AlturaGPS);
            EXPECT_DOUBLE_EQ(pasted->distancia, track->distancia);
        }
        if (auto* pasted = dynamic_cast<TBaliza*>(read.get())) {
            // Both tags are listed in the order they were added, each closed by a semicolon.
            EXPECT_STREQ(pasted->Contenedor->GetExtensionsGPX(), "x:log;x:listing;");
        }
        // One wrong letter at the start is enough for the record to be refused with null, and so
        // is a header without contents below.
        record[0] = 'v';
        EXPECT_FALSE(TClipboardObjsVarno::ReadPasteElementoGPS(record));
    }
    EXPECT_FALSE(TClipboardObjsVarno::ReadPasteElementoGPS("VGCF01,0,0,1,"));

    const double length = track->distancia;
    // Without coordinates the length cannot be worked out again from the points, so it has to
    // travel in the record itself.
    for (TPuntVol& point : track->puntos) point.Coord = TPuntoCoord();  // as of a treadmill
    track->TeModifique();
    bool hasData = false;
    const auto pasted =
        TClipboardObjsVarno::ReadPasteElementoGPS(TClipboardObjsVarno::RecordOf(*track, "", hasData));
    EXPECT_NEAR(static_cast<TVolGPS&>(*pasted).distancia, length, 0.01);
}

TEST_F(Controller, AnotherCopyOfTheProgramGetsAllThatWasCopied) {
    constexpr double kHut = 41.005, kPeak = 41.006;
    EveryElement every(false);
    const std::string text = every.Document(
        every.Point("wpt", 45) + every.Point("wpt", 46) +  // far from the track, which would take them
        every.Line("rte", every.Point("rtept", kHut) + every.Point("rtept", kPeak)) +
        every.Line("trk", every.Segment(every.Point("trkpt", kHut) + every.Point("trkpt", kPeak))));
    // The links are turned into a relative folder, so the elements refer to files beside the
    // document.
    PutFile(raiz / "trip.gpx", std::regex_replace(text, std::regex("http://a.invalid"), "photos"));
    TElementoGPS* const trip = document->Abrir_Perfil_xml((raiz / "trip.gpx").c_str(), error, nullptr);
    ASSERT_TRUE(trip) << error.c_str();
    VectorP<TElementoGPS> all(10, 10, false);
    trip->ObtenHijos_Adv(all, nullptr);
    TClipboardObjsVarno::Elements copied;
    for (TElementoGPS& e : all) copied.push_back(CopyOf(e));
    // The list, the route and the track are copied first, then the two waypoints of the list one
    // by one, which makes the 5 expected below.
    for (const TBaliza& waypoint : static_cast<TBalizas&>(all[0])) copied.push_back(CopyOf(waypoint));

    // Two elements are equal when each, saved alone, gives the same canonical XML. This covers
    // whatever the format can hold without comparing field by field.
    const auto xml = [&](const TElementoGPS& e) {
        const auto copy = CopyOf(e);
        TBalizas around;
        if (copy->Tipo() == OBJ_Waypoint)
            around.Anyade(*static_cast<TBaliza*>(CopyOf(e).release()), -1, false);
        VectorP<TElementoGPS> alone(2, 2, false);
        alone.Anyade(around.Numero() ? around : *copy);
        EXPECT_TRUE(TGestorGPXvarno().Guarda((raiz / "alone.gpx").c_str(), alone, error)) << error.c_str();
        return CanonicalXml(raiz / "alone.gpx");
    };
    const std::string packed = TClipboardObjsVarno::Pack(copied);
    const auto pasted = TClipboardObjsVarno::Unpack(packed);
    // Nothing may be lost or added, as the loop compares the elements in pairs by position.
    ASSERT_TRUE(copied.size() == 5 && pasted.size() == 5);
    for (size_t i = 0; i < pasted.size(); i++) {
        ASSERT_EQ(pasted[i]->Tipo(), copied[i]->Tipo());
        EXPECT_EQ(pasted[i]->nombre, copied[i]->nombre);
        EXPECT_EQ(xml(*pasted[i]), xml(*copied[i]));
    }
    // Text cut off after nine characters gives an empty list instead of half an element.
    EXPECT_TRUE(TClipboardObjsVarno::Unpack(packed.substr(0, 9)).empty());
}
