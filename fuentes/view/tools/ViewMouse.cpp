/*
 * Turns the mouse events of the map view into panning, selecting, dragging, measuring and route
 * editing. A press notes its place and decides what may follow: a camera tool, a possible pan or
 * an element to drag. Moves with the button held carry that out, though a dragged element stays
 * where it is until the release. The release drops it, or hands a press that hardly moved to
 * Click, which chooses by the state of the view. What the press decided is kept in press,
 * pendingPan, dragged and onWaypoint_, so a release relies on the press before it.
 */
#include "view/tools/ViewMouse.h"

#include <algorithm>
#include <cmath>

#include "base/threads/TThreadZKV.h"
#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "navigation/ElementRef.h"
#include "settings/TConfig.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TViewControl3D.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/commands/Edits.h"
#include "view/navigation/Guidance.h"
#include "view/terrain/CameraGlide.h"
#include "view/tools/ClickedPlace.h"
#include "view/tools/FoundPlace.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "view/tools/NewDrawing.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "view/tools/TRectSelector.h"
#include "waypoints/TBalizas.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// The three limits overlap. A pull of 3 pixels already starts a pan, yet at the release it still
// measures as a click, being no more than 4. A dragged element stays put until the mouse is more
// than 10 pixels away along x or y.
constexpr int kStartsPan = 2, kLongestClick = 4, kShortestDrag = 10;  // pixels
constexpr int kDragOnMap = 1;

// A drag that begins on it moves the map. Tracks count, as many of them may cover all the ground.
bool IsGround(const TElementoGPS* e) {
    constexpr TTipoObjetoGPS kKinds[] = {OBJ_Map,  OBJ_ElevationModel, OBJ_IndexedMap,
                                         OBJ_Tile, OBJ_Track,          OBJ_TrackSection};
    // Nothing under the mouse counts as ground too.
    return !e || std::ranges::count(kKinds, e->Tipo());
}

// Every move with the button held counts as "down", also where no tool has begun anything.
bool IsToolAtWork(const IDC_VarnoGPS& camera) {
    return camera.button_down && camera.default_mode != TZoomScrolls::NONE;
}

// A name is no more than text over the ground.
bool IsOnSymbol(TBaliza& waypoint, IDC_VarnoGPS& camera, const TPointIG& p) {
    // Where cvar can't put the waypoint on the screen, only its symbol counts.
    TPointIG at;
    return SymbolCovers(camera, waypoint, p) ||
           (camera.cvar(PlaceShown(camera, waypoint), at, camera.modo == MODE_3D) &&
            DistanciaTx(at, p) <= Config->PickTolerancePixels);
}

bool Measuring(const TVisor_VarnoGPS& view) {
    return view.Estado() == VIEW_MeasuringFirst || view.Estado() == VIEW_MeasuringSecond;
}

}  // namespace

// ---- The tool, and leaving editors

void TVisor_VarnoGPS::Anula_ZoomPan() {
    // Without a tool there is nothing to end, and neither cursor nor checks need a refresh.
    if (idc.default_mode == TZoomScrolls::NONE) return;
    idc.default_mode = TZoomScrolls::NONE;
    Actu_Cursor_Arrow();
    Actu_Checks_Global();
}

void TVisor_VarnoGPS::Actu_Cursor_Arrow() {
    if (Window().onCursor) Window().onCursor();
}

void TVisor_VarnoGPS::Aborta() {
    // A handler set by the window replaces Aborta2; a new drawing ends in both cases.
    Window().onAborta ? Window().onAborta() : Aborta2();
    Tool<NewDrawing>().End();
}

void TVisor_VarnoGPS::Aborta2() {
    // On another thread than the main one the call does nothing.
    if (!TThreadZKV::InMainThreadNow()) return;
    // The exchange empties the marked stretch at once, and the window is told only if there was
    // one.
    if (!std::exchange(Tool<TIntervalSubtrack>(), {}).Es_NULL() && Window().onSubtrackChanged)
        Window().onSubtrackChanged();
    // The state is asked here, before Set_Estado_Normal below does away with it. Afterwards
    // nothing would tell that a measurement or a route was under way.
    if (Measuring(*this)) Tool<ViewMouse>().RemoveMeasuringLine();
    if (Estado() == VIEW_EditingRoute) {
        SetObjetoEditando(nullptr);
        Tool<ViewMouse>().WithdrawRouteHints();
    }
    Tool<ViewMouse>().dragged = {};
    Tool<LineEditor>().Finaliza_Edit_Track();
    Tool<LineEditor>().Set_Estado_Normal();
    Actu_Checks_Global();
    Invalidate(&InvTodo);
}

// ---- Presses

void ViewMouse::LButtonDown(const TPointIG& p) {
    IDC_VarnoGPS& camera = view_.idc;
    LineEditor& editor = view_.Tool<LineEditor>();
    // Cleared before the returns below, so that nothing of the previous press lives on when the 3D
    // controls or the selection rectangle take this one.
    pendingPan = editor.pointGrabbed = onWaypoint_ = false;
    press = mouse = p;
    if (camera.modo == MODE_3D && view_.Tool<TViewControl3D>().MouseDown(p)) {
        view_.StartTimerPlay();
        return view_.Repaint();
    }
    if (view_.Tool<TRectSelector>().LButtonDown(camera, p)) return;
    // Without lines the editor isn't asked. A press it has taken can't become a pan, see
    // pendingPan below.
    const bool consumed = editor.lines && editor.Press(p);
    if (camera.default_mode == TZoomScrolls::NONE) {
        long long part = -1;
        TElementoGPS* hit = view_.Busca_Objeto_en(p, part);
        // What is selected stays so while the map is moved.
        const bool mayPan = view_.Estado() == VIEW_Normal && IsGround(hit);
        // Selecting waits for the click if the press may become a pan, and is left out while
        // measuring, while lines are edited or with two or more elements selected. Where it does
        // happen here, the hit is looked up again after it.
        if (!Measuring(view_) && !editor.lines && view_.Datos().selection.Numero() < 2 && !mayPan) {
            view_.SetFocus_Objeto_Coords(p, false);
            hit = view_.Busca_Objeto_en(p, part);
        }
        // While measuring, a press on any element may pan, as the click is only acted on at the
        // release.
        pendingPan = !consumed && (Measuring(view_) || IsGround(hit));
        auto* const waypoint = dynamic_cast<TBaliza*>(hit);
        // Lets ShowStatus explain, once the mouse has gone further than a click, that a plain drag
        // doesn't move the waypoint.
        onWaypoint_ = waypoint && view_.Estado() == VIEW_Normal && MovesOnMap(*waypoint);
    }
    // This may set dragged and take back pendingPan, so it comes after the lines above and before
    // the camera is offered the press: a waypoint being dragged must not pan the map as well.
    if (view_.Estado() == VIEW_EditingRoute) RouteMouseDown(p);
    if (!dragged) camera.LButtonDown(0, p, 0, TZoomScrolls::NONE);
}

void ViewMouse::CntrButtonDown(const TPointIG& p) {
    view_.Anula_ZoomPan();
    press = mouse = p;
    pendingPan = false;
    // With lines on screen the press selects and drags nothing; CntrButtonUp passes the release to
    // their editor.
    if (view_.Tool<LineEditor>().lines) return;
    view_.SetFocus_Objeto_Coords(p, true);
    StartDrag(p, true);
}

void ViewMouse::AltButtonDown(const TPointIG& p) {
    view_.Anula_ZoomPan();
    press = mouse = p;
    pendingPan = false;
    view_.SetFocus_Objeto_Coords(p, false);
    StartDrag(p, false);
}

void ViewMouse::StartDrag(const TPointIG& p, bool copy) {
    long long part = -1;
    TElementoGPS* e = view_.Busca_Objeto_en(p, part);
    const PartOfWay ahead = PartOfRoadAhead(view_, e);
    // A turn of the road ahead can't be dragged at all, its end can be moved but not copied.
    if (ahead == WAY_Turn || (ahead == WAY_End && copy)) return;
    // If there is a stop below the flag, it takes the place of e for the checks that follow. A
    // copy keeps what was hit.
    if (TBaliza* stop = copy ? nullptr : StopAtEndOfWay(view_, e))  // which its flag covers
        view_.SetObjetoSeleccionado(e = stop, -1, true);
    // A read-only element may still be copied, since the original stays untouched.
    if (!e || !e->Dragable(kDragOnMap, int(part)) || (!copy && e->EsSoloLectura())) return;
    // DropCopy puts the copy beside the original in its parent. That needs a whole element, with
    // part below zero, and a parent, which it dereferences unchecked.
    if (copy && (part >= 0 || !e->GetPadre())) return;
    dragged = e;
    draggedPart = int(part);
    dragCopies_ = copy;
}

void ViewMouse::ShiftButtonDown(const TPointIG& p) {
    press = mouse = p;
    pendingPan = false;
    // Noted before the focus below changes the selection: ShiftButtonUp begins a new stretch at
    // the point that was selected until now.
    stretchTrack_ = view_.Datos().Busca_Vuelo(view_.Datos().selected);
    stretchStart_ = view_.selectedPart;
    if (view_.idc.default_mode != TZoomScrolls::NONE) view_.Anula_ZoomPan();
    if (LineEditor& editor = view_.Tool<LineEditor>(); editor.lines)
        editor.ShiftPress(p);
    else
        view_.SetFocus_Objeto_Coords(p, true);
}

void ViewMouse::RButtonDown(const TPointIG& p) {
    // On the flat map the right press doesn't reach the camera.
    if (view_.idc.modo == MODE_3D) view_.idc.LButtonDown(0, p, 0, TZoomScrolls::TURN);
}

void ViewMouse::MButtonDown(const TPointIG& p) {
    view_.idc.LButtonDown(0, p, 0, view_.idc.modo == MODE_3D ? TZoomScrolls::PAN_3D : TZoomScrolls::PAN);
}

// ---- Moves

void ViewMouse::MouseMove(const TPointIG& p, int buttons, bool ctrl) {
    IDC_VarnoGPS& camera = view_.idc;
    ctrlHeld = ctrl;
    mouse = p;
    inside = true;
    if (view_.Visor2DVacio()) return;
    // Only one of these buttons alone gets here. Right with left is 2 + 1 = 3, which equals
    // neither, and goes on below as a held left button.
    if (buttons == Right || buttons == Middle) {
        if (camera.button_down) camera.MouseMove(0, p, true, camera.mode, false);
        return ShowStatus(p);
    }
    const bool held = buttons & Left;
    if (camera.modo == MODE_Flat && view_.Tool<TRectSelector>().MouseMove(camera, p, held)) return;
    // The element isn't moved yet: DropDragged does that once, at the release, so that a drag
    // makes a single change.
    if (held && dragged) return view_.Repaint();
    // The distance is taken from the press and not from the last move, so a slow drag starts the
    // pan as well.
    if (held && pendingPan && DistanciaTx(p, press) > kStartsPan) {
        pendingPan = false;
        camera.default_mode = TZoomScrolls::PAN;
        view_.Actu_Checks_Global();
        camera.LButtonDown(0, press, 0, TZoomScrolls::NONE);  // the place that was pressed follows the mouse
    }
    LineEditor& editor = view_.Tool<LineEditor>();
    // The order matters: with Ctrl, or where the editor forbids panning, MoveView isn't called and
    // moved stays false, which leaves the move to the editor further down.
    const bool moved = !ctrlHeld && !(editor.lines && editor.ForbidsPanning()) && MoveView(p, held);
    // Pointing rests while a button is held or the map still glides.
    if (!held && !camera.inertia_active && Config->Windows.Ver_Hints_Mapa) Hover(p);
    ShowStatus(p);

    TLineaMedicionDistancia& measuring = view_.Tool<TLineaMedicionDistancia>();
    // With the first point set, the line follows the mouse. If it took the new place, the repaint
    // here is enough and the rest is skipped.
    if (TPuntoCoord place; view_.Estado() == VIEW_MeasuringSecond &&
                           view_.GetCoordsPantallaSuperf(p, place) && measuring.MoviendoMouse(place)) {
        view_.Repaint();
        return view_.Datos_Modificados(&measuring, DM_OnlyOnTop);
    }
    if (view_.Estado() == VIEW_EditingRoute) view_.Repaint();
    if (editor.lines && !moved) editor.Move(p, held);
    if (view_.idc.modo == MODE_3D && view_.Tool<TViewControl3D>().MouseMove(p)) view_.Repaint();
}

bool ViewMouse::MoveView(const TPointIG& p, bool held) {
    const bool moved =
        view_.idc.MouseMove(0, p, held, TZoomScrolls::NONE, Config->Vistas.Use_Inertial_Panning_p2);
    // A move may have set the map gliding, and the glide needs the timer to go on.
    KeepGliding();
    return moved;
}

void ViewMouse::KeepGliding() {
    if (view_.idc.inertia_active) view_.StartTimerPlay(true);
}

void ViewMouse::Hover(const TPointIG& p) {
    long long part = -1;
    TElementoGPS* e = view_.Busca_Objeto_en(p, part);
    // A part equal to kSamePart would be taken for that marker, so -1 goes in and the real number
    // is stored after the call.
    view_.SetObjetoSenyalado(e, part == TVisor_VarnoGPS::kSamePart ? -1 : part);
    view_.pointedPart = part;  // the second leg of a route has the number that means "the same"
}

void ViewMouse::ShowStatus(const TPointIG& p) {
    StatusTexts& status = view_.Tool<StatusTexts>();
    status.Calcula_Datos_Ptr_Status(p);
    // LetGoOfWhatMovedAway projects this place again to learn how far the map has slid below the
    // mouse.
    pointedPlace_ = view_.Datos().raton;
    status.MouseMoved();
    // Returns at once, or the usual texts would replace the hint.
    if (onWaypoint_ && DistanciaTx(p, press) > kLongestClick)
        return status.SetStatusBar1(PtrIdiomaDef->Menu[2462]);  // "To move it, drag it with Ctrl+Shift"
    status.Actu_Barras_Status();
}

bool ViewMouse::GroundAtClick(TPuntoCoord& place) {
    // The ContextMenu constructor fills menuPlace_ through this same function: as long as it is
    // empty, the pixel of the click is projected, which can fail.
    if (!menuPlace_.Rellenado()) return view_.GetCoordsPantallaSuperf(click, place);
    place = menuPlace_;
    return true;
}

void ViewMouse::ContextMenu::SetPlaceOnTrack(double position) {
    const auto* track = dynamic_cast<const TVolGPS*>(mouse_.view_.GetObjetoSeleccionado());
    const int next = int(std::ceil(position));
    // A position of 2.25 gives next = 3 and is kept if point 2 or 3 is selected and point 3 is
    // joined to the one before. A whole 2 gives next = 2, isn't below it and yields -1, as does -1
    // itself. The position must not lie beyond the last point, since next is used as an index.
    const bool isBetween = track && position < next && std::abs(position - mouse_.view_.selectedPart) < 1 &&
                           track->puntos[next].Estado.joined;
    mouse_.betweenPoints = isBetween ? position : -1;
}

void ViewMouse::ContextMenu::FindPlaceOnTrack() {
    TVisor_VarnoGPS& view = mouse_.view_;
    const auto* track = dynamic_cast<const TVolGPS*>(view.GetObjetoSeleccionado());
    TPuntoCoord place;
    TElementoGPS* ofPoint = nullptr;
    // A click that hits a point itself isn't between two, so betweenPoints is left alone.
    if (!track || (view.GetClickCoord(place, &ofPoint, nullptr, false) && ofPoint)) return;
    SetPlaceOnTrack(
        track->PickBeside(view.idc, mouse_.click, Config->PickTolerancePixels, int(view.selectedPart)));
}

void ViewMouse::MouseLeave() {
    inside = false;
    view_.SetObjetoSenyalado(nullptr, -1);
    view_.Tool<StatusTexts>().Actu_Barras_Status();  // what was pointed at no longer is
    if (view_.Estado() == VIEW_EditingRoute || view_.Tool<LineEditor>().lines) view_.Repaint();
}

void ViewMouse::LetGoOfWhatMovedAway() {
    const IDC_VarnoGPS& camera = view_.idc;
    TPointIG now;
    // With the mouse at (100, 100), a place now seen at (103, 100) still counts as pointed at, one
    // at (110, 100) doesn't. Nor does a place that can no longer be projected.
    const bool stays =
        camera.cvar(pointedPlace_, now, camera.modo == MODE_3D) && DistanciaTx(now, mouse) <= kLongestClick;
    if (!stays) view_.SetObjetoSenyalado(nullptr, -1);
}

// ---- Releases

void ViewMouse::LButtonUp(const TPointIG& p) {
    IDC_VarnoGPS& camera = view_.idc;
    LineEditor& editor = view_.Tool<LineEditor>();
    if (TViewControl3D& control = view_.Tool<TViewControl3D>();
        control.Pressed() != TViewControl3D::kNoCommand) {
        control.MouseUp(p);
        return view_.Repaint();
    }
    // Taken and cleared in one step, so that no early return below leaves it set. Click still gets
    // the value.
    const bool grabbed = std::exchange(editor.pointGrabbed, false);
    click = p;
    ctrlHeld = pendingPan = onWaypoint_ = false;
    // The order decides whose release it is: the rectangle, then the line editor, then a dragged
    // element, and only then the camera and a click.
    if (view_.Tool<TRectSelector>().LButtonUp()) return;
    if (editor.lines && editor.Release(p)) return HideFoundPlace();
    if (dragged) return DropDragged(p);

    // Read before the camera handles the release, which may change it.
    const int tool = camera.default_mode;
    const bool isClick = DistanciaTx(p, press) <= kLongestClick;
    const bool used =
        camera.LButtonUp(0, p, isClick ? kLongestClick : 0, Config->Vistas.Use_Inertial_Panning_p2);
    if (tool == TZoomScrolls::TURN) view_.Actu_Checks_Global();
    KeepGliding();
    // A grabbed point of a line counts as clicked even if the mouse went further than a click.
    if (!used && (isClick || grabbed) && !view_.Visor2DVacio()) Click(p, grabbed, tool);
}

void ViewMouse::MButtonUp(const TPointIG& p) {
    // After a right press on the flat map the camera has no button down, and there is nothing to
    // release.
    if (view_.idc.button_down) view_.idc.LButtonUp(0, p, 0, false);
}

void ViewMouse::Click(const TPointIG& p, bool grabbed, int tool) {
    LineEditor& editor = view_.Tool<LineEditor>();
    HideFoundPlace();
    // A panel that takes the clicks goes before every state of the view.
    if (takesClicks) return takesClicks(p);
    if (view_.Estado() == VIEW_EditingRoute) return RouteClick(p);
    if (view_.Estado() == VIEW_MeasuringSecond) return EndMeasuring();
    if (view_.Estado() == VIEW_PlacingWaypoints) {
        // The list of the user's waypoints is made the selected one before the command runs.
        view_.Datos().selected = view_.Datos().BalizasUserA();
        view_.Ejecuta_Comanda(CMD_NewWaypointHere);
    } else if (view_.Estado() == VIEW_MeasuringFirst) {
        view_.SetFocus_Objeto_Coords(p, false);  // it begins exactly at a waypoint or point that is clicked
        TPuntoCoord place;
        // Without a place the state doesn't advance, and the next click tries again to set the
        // first point.
        if (!view_.GetClickCoord(place)) return;
        view_.SetEstado(VIEW_MeasuringSecond);
        TLineaMedicionDistancia& measuring = view_.Tool<TLineaMedicionDistancia>();
        measuring.Init(place);
        view_.SetObjetoSeleccionado(&measuring, -1, true);
    } else if (editor.lines) {
        editor.Click(p, grabbed, tool);
    } else if (view_.Estado() == VIEW_Normal) {
        view_.SetFocus_Objeto_Coords(p, false);
        if (dynamic_cast<TBaliza*>(view_.GetObjetoSeleccionado())) return;
        // Emptied first, and again if no place is found, so an earlier click's place isn't taken
        // for this one.
        ClickedPlace& clicked = view_.Tool<ClickedPlace>() = {};
        if (!view_.GetClickCoord(clicked.place)) clicked = {};
    }
}

void ViewMouse::HideFoundPlace() {
    if (FoundPlace& found = view_.Tool<FoundPlace>(); found.Shown()) found.Hide(), view_.Repaint();
}

void ViewMouse::EndMeasuring() {
    TLineaMedicionDistancia& measuring = view_.Tool<TLineaMedicionDistancia>();
    // Uses click, which LButtonUp has just set. This selects what lies there, so that the line can
    // end exactly on it; further down the line itself is selected again.
    view_.SetFocus_Objeto_Coords(click, false);
    TPuntoCoord place;
    if (!view_.GetClickCoord(place)) return;
    measuring.Fin(view_.idc, place);
    view_.Tool<LineEditor>().Set_Estado_Normal();
    view_.SetObjetoSeleccionado(&measuring, -1, true);
    view_.Datos_Modificados(&measuring, DM_OnlyOnTop);
    view_.Repaint();
}

void ViewMouse::Escape() {
    const bool measured = view_.Tool<TLineaMedicionDistancia>().state == TLineaMedicionDistancia::Finished;
    // A finished line leaves the view in its normal state, where Aborta2 no longer sees a
    // measurement, so it has to be removed here.
    if (measured && view_.Estado() == VIEW_Normal) RemoveMeasuringLine();
    view_.Aborta();
}

void ViewMouse::RemoveMeasuringLine() {
    TLineaMedicionDistancia& measuring = view_.Tool<TLineaMedicionDistancia>();
    measuring.Cancel();
    // The line may be the selected element, so references to it have to go too.
    view_.Cancela_Referencias_A(&measuring, true);
    view_.Tool<LineEditor>().Set_Estado_Normal();
    view_.Datos_Modificados(&measuring, DM_OnlyOnTop);
}

void ViewMouse::DropDragged(const TPointIG& p) {
    // Emptied first: from here on nothing counts as dragged, whichever way the method returns.
    TElementoGPS* const e = std::exchange(dragged, {});
    view_.Repaint();
    TPuntoCoord place;
    // Each axis counts by itself: 8 pixels right and 8 down isn't far, 11 right is.
    const bool far = std::abs(p.x - press.x) > kShortestDrag || std::abs(p.y - press.y) > kShortestDrag;
    if (!far) HideFoundPlace();
    // In the route editor each press on a waypoint begins a drag, so a plain click on one arrives
    // here and not in Click.
    if (!far && view_.Estado() == VIEW_EditingRoute && e == view_.GetObjetoEditando()) return ClickOnRoute(p);
    // The element may have gone since the press, so it is verified before its first use.
    if (!far || !view_.Verifica_Objeto(e) || !view_.GetCoordsPantallaSuperf(p, place)) return;
    if (dragCopies_) return DropCopy(*e, place);
    if (PartOfRoadAhead(view_, e) == WAY_End) return MoveDestination(view_, place);
    auto* const edited = dynamic_cast<TRuta*>(e);  // the editor drags the route by one of its waypoints
    auto* const route = edited ? edited : dynamic_cast<TRuta*>(e->GetPadre());
    // The index comes from the press if the route itself was dragged, or else from the place of
    // the waypoint in its parent. Without a route, or for a whole route with part -1, it stays
    // negative and ChangeElement moves the element.
    const int waypoint = edited ? draggedPart : route ? route->Indice_Subobjeto(e) : -1;
    if (waypoint >= 0) return MoveWaypoint(view_, *route, waypoint, place);
    ChangeElement(view_, *e, [&] { return e->Desplaza_a(place, draggedPart, DESPL_Normal); });
}

void ViewMouse::DropCopy(TElementoGPS& original, TPuntoCoord& place) {
    TElementoGPS& parent = *original.GetPadre();
    std::unique_ptr<TElementoGPS> copy = CopyOf(original);
    if (!copy || parent.EsSoloLectura()) return;
    TParamsInsertaHijo where{.pos = parent.Indice_Subobjeto(&original)};
    DString error;
    const CompleteEdit complete(view_.Datos().undo, parent);
    // The copy is moved before it is inserted. If either step fails, the unique_ptr deletes it and
    // the parent has gained nothing.
    if (!copy->Desplaza_a(place, -1, DESPL_Normal) || !parent.Inserta_Hijo(*copy, where, error)) return;
    TElementoGPS* inserted = copy.release();
    if (where.copied) inserted = where.copied;
    view_.Datos().undo.Empila(*inserted, TUndoEditElementoGPS::CREATES, false);
    view_.Modificado_Objetos(false, &parent);
    view_.SetObjetoSeleccionado(inserted, -1, true);
}

void ViewMouse::CntrButtonUp(const TPointIG& p) {
    if (dragged || IsToolAtWork(view_.idc)) return LButtonUp(p);
    // The camera isn't told of this release, so the flag is cleared by hand, or later moves would
    // look like a drag.
    view_.idc.button_down = false;
    if (LineEditor& editor = view_.Tool<LineEditor>(); editor.lines) editor.CtrlRelease(p);
}

void ViewMouse::ShiftButtonUp(const TPointIG& p) {
    if (dragged || IsToolAtWork(view_.idc)) return LButtonUp(p);
    view_.idc.button_down = false;
    TDatos_VarnoGPS& document = view_.Datos();
    if (LineEditor& editor = view_.Tool<LineEditor>(); editor.lines) {
        if (document.selection.Numero() < 2) editor.ShiftRelease(p);
        return;
    }
    long long point = -1;
    TVolGPS* const track = document.Busca_Vuelo(view_.Busca_Objeto_en(p, point));
    // Only a click on a point of a track marks a stretch, and not while two or more elements are
    // selected.
    if (!track || point < 0 || document.selection.Numero() >= 2) return;
    view_.SetObjetoSeleccionado(track, int(point), true);
    TIntervalSubtrack& stretch = view_.Tool<TIntervalSubtrack>();
    // A stretch is measured by distance or by time. If the track is marked the other way, the old
    // stretch can't be extended and a new one begins.
    if (const bool byDistance = track->IsMarkedByDistance(); stretch.by_distance != byDistance)
        stretch = {{}, byDistance};
    const auto include = [&](int i) {
        stretch.Include(track->Temps_Punt_UTC(i), track->Distancia_Total_Hasta(i));
    };
    // With point 10 selected, a click with Shift on point 25 includes 10 and then 25. A further
    // one on 40 finds the stretch begun and includes only 40. A point selected on another track is
    // no start.
    if (stretch.Es_NULL() && stretchTrack_ == track && stretchStart_ >= 0) include(int(stretchStart_));
    include(int(point));
    if (view_.Window().onSubtrackChanged) view_.Window().onSubtrackChanged();
    view_.InvalidateAll();
}

// ---- The route editor

// The selected one, also where it was added otherwise than by a click, or else the last.
int ViewMouse::WaypointToGoOnFrom() const {
    const auto* const list = dynamic_cast<TBalizasBase*>(view_.GetObjetoEditando());
    if (!list) return -1;
    const TElementoGPS* const selected = view_.GetObjetoSeleccionado();
    // Either the list is selected, with the waypoint as its part, or the waypoint itself is.
    const int part = selected == list ? int(view_.selectedPart) : list->Indice_Subobjeto(selected);
    // An empty list gives 0 - 1 = -1, the same answer as no list.
    return part >= 0 ? part : list->Numero() - 1;
}

// A press on a waypoint of the route selects it, and may drag it.
void ViewMouse::RouteMouseDown(const TPointIG& p) {
    TElementoGPS* const route = view_.GetObjetoEditando();
    if (!route) return;
    long long part = -1;
    const TElementoGPS* const hit = view_.Busca_Objeto_en(p, part);
    // The hit may be the route with a part number or one of its waypoints; anything else gives -1.
    const int waypoint = hit == route ? int(part) : hit ? route->Indice_Subobjeto(hit) : -1;
    // Must be read before the next line selects the pressed waypoint: ClickOnRoute compares with
    // it, or goes back to it.
    selectedBefore_ = WaypointToGoOnFrom();
    // A press beside the route selects the earlier waypoint again, behind which RouteClick then
    // adds.
    view_.SetObjetoSeleccionado(route, waypoint >= 0 ? waypoint : selectedBefore_, true);
    if (waypoint < 0) return;
    dragged = route;
    draggedPart = waypoint;
    dragCopies_ = pendingPan = false;
}

// A waypoint that was clicked stays selected, and the next click on it leads the route back there. A click on
// its name adds one below the name.
void ViewMouse::ClickOnRoute(const TPointIG& p) {
    auto* const list = dynamic_cast<TBalizasBase*>(view_.GetObjetoEditando());
    if (!list || !list->Existe(draggedPart)) return;
    TBaliza& clicked = (*list)[draggedPart];
    if (!IsOnSymbol(clicked, view_.idc, p)) {
        // The press had selected this waypoint. The earlier selection is put back, or the new one
        // would come behind the wrong waypoint.
        view_.SetObjetoSeleccionado(list, selectedBefore_, true);
        return RouteClick(p);
    }
    const int last = list->Numero() - 1;
    // Only a route can lead back, and not to the place where it already ends.
    const bool mayReturn = list->Tipo() == OBJ_Route && clicked.Coord != (*list)[last].Coord;
    // The first click on waypoint 2 stores it in chosen_ and yields false. The second finds it
    // there, with 2 selected before the press, and adds its place behind the last one. The
    // exchange stands first so that it runs for each click.
    const bool chosenBefore = std::exchange(chosen_, &clicked) == &clicked && selectedBefore_ == draggedPart;
    if (mayReturn && chosenBefore) return AddToRoute(*list, last, clicked.Coord, &clicked);
    // "The next waypoint comes behind this one..."
    view_.Tool<StatusTexts>().Tell(mayReturn ? PtrIdiomaDef->Rutas[25] : PtrIdiomaDef->Rutas[24], true);
}

// The toolkit tells no second click of it.
void ViewMouse::DoubleClickOnRoute() {
    if (!chosen_) return;
    // Plays the second click as a press and release at the same pixel, which leads through
    // RouteMouseDown to ClickOnRoute.
    LButtonDown(press);
    LButtonUp(press);
}

void ViewMouse::RouteClick(const TPointIG& p) {
    TElementoGPS* const route = view_.GetObjetoEditando();
    TPuntoCoord place;
    if (!route || !view_.GetCoordsPantallaSuperf(p, place)) return;
    DString text;
    long long part = -1;
    TElementoGPS* model = view_.Busca_Objeto_en(p, part);
    if (model && route->Indice_Subobjeto(model) >= 0)
        model = nullptr;  // only its name lies there
    else
        view_.Tool<StatusTexts>().Hint_Elemento_Modo(text, place);
    AddToRoute(*route, view_.selectedPart, place, model);
}

void ViewMouse::AddToRoute(TElementoGPS& route, long long position, TPuntoCoord place, TElementoGPS* model) {
    WithdrawRouteHints();
    // Forgotten with each addition, so that the next click on a waypoint counts as a first one
    // again.
    chosen_ = {};
    // `place` may be that of its name. A waypoint of this route goes when the way is planned again.
    const auto* const waypoint = dynamic_cast<const TBaliza*>(model);
    const TPuntoCoord shown = waypoint ? waypoint->Coord : place;
    DString error;
    const CompleteEdit complete(view_.Datos().undo, route);
    // Recorded before the route is changed, as the undo step needs its former state.
    view_.Datos().undo.Empila(route, TUndoEditElementoGPS::MODIFIES, false);
    RoadRouteDraft& roads = view_.Tool<RoadRouteDraft>();
    const auto add = [&] {
        route.Click_Edit(place, position, model, error, static_cast<unsigned short>(view_.idc.hProyeccion()));
    };
    // A route without planned roads, and the draft itself, take the waypoint directly. Otherwise
    // the change goes through ChangeStops.
    if (&route == roads.route || !roads.Plans(route)) {
        add();
    } else {
        const ElementRef<TRuta> planned = static_cast<TRuta*>(&route);
        int added = 0;
        // Planning renumbers the waypoints, so the new one is remembered by its number among the
        // stops and turned back into a position afterwards.
        ChangeStops(view_, {&route}, [&] { add(), added = StopNumber(*planned, int(position)); });
        // The reference is empty if the route didn't survive the change; it must not be touched
        // then.
        if (!planned) return;
        position = WaypointOfStop(*planned, added);
    }
    view_.SetObjetoSeleccionado(&route, int(position), true);
    view_.RefrescaElementoGPS(&route);
    if (&route != roads.route)  // its destination is clicked next, where it is seen now
        view_.Tool<CameraGlide>().KeepInView(shown);
    // After an error the draft isn't told of the click.
    if (error.strlen()) return void(ShowMessage(error, MB_Ok));
    roads.Clicked(route);
}

void ViewMouse::WithdrawRouteHints() {
    // "The next waypoint comes behind this one..."
    for (const char* hint : {PtrIdiomaDef->Rutas[24], PtrIdiomaDef->Rutas[25]})
        view_.Tool<StatusTexts>().Withdraw(hint);
}
