// The commands that the menu of any element may hold.
#include "view/commands/ElementCommands.h"
#include "base/System.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "online/WebLinks.h"
#include "settings/TConfig.h"
#include "view/CameraFollow.h"
#include "view/Messages.h"
#include "view/NorthUp.h"
#include "view/StatusTexts.h"
#include "view/ViewAnimator.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/commands/ListOrder.h"
#include "view/commands/Web.h"
#include "view/files/Backdrops.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBaliza.h"
#include "waypoints/routes/TRuta.h"

namespace {

using Call = const CommandCall&;
// Carries out the menu commands that act on a clicked element, such as zooming, anchoring,
// turning, reordering and emptying, and two on the maps as a whole. The table at the end ties each
// command id to its handler and, where the command isn't always possible, to a function that tells
// its state. A handler takes the view, the element and the selected part from the call, and
// announces a change to the document once it is made. Emptying and reordering put what they need
// on the undo stack within a CompleteEdit. The anchor commands share one waypoint, kept with the
// view.
constexpr float kSmallestShown = 100;  // metres

// Where the view is anchored, when that is a place.
struct ViewAnchor {
    // Its address is what counts: cameraAnchor points to it while the anchor is set, and
    // IsViewAnchor knows it by that address, so it has to stay where it is.
    TBaliza waypoint;
};

void Click_Command_Popup_Archivo_Navigate_Url(CommandCall& call) {
    const TBaliza* waypoint = call.view.Datos().Busca_Waypoint(call.element);
    if (waypoint && *waypoint->GetURL()) OpenLink(call.view, LinkOf(*waypoint, waypoint->GetURL()));
}

// The step, -1 or 1, is captured by value because the row outlives this call. A refused move
// announces nothing.
CommandRow OrderRow(TComandasVarnoGPS id, int step) {
    const auto run = [step](CommandCall& call) {
        TElementoGPS* parent = call.element->GetPadre();
        if (parent && MoveInList(&call.view, call.view.Datos().undo, *parent, *call.element, step))
            call.view.Modificado_Objetos(false, nullptr);
    };
    // Asking for a move of 0 places tests whether the parent can reorder this child. The step
    // plays no part, so up and down get the same state wherever the child stands.
    return {id, TABLE_Element, run, [](Call call) {
                TElementoGPS* parent = call.element->GetPadre();
                return CommandState{parent && parent->Desplaza_Orden_hijo(call.element, 0)};
            }};
}

void Click_Command_Popup_Archivo_Vaciar(CommandCall& call) {
    if (!AskYesNo(PtrIdiomaDef->Menu[545])) return;  // "Do you really want to empty it?"
    TElementoGPS& e = *call.element;
    // Removals that still wait are settled first, so that the undo copy is taken of the element as
    // it then is.
    call.view.Tool<Removals>().Finish();
    // Lives to the end of the handler, and so surrounds the copy, the emptying and the
    // announcement.
    const CompleteEdit complete(call.view.Datos().undo, e);
    // Only what can be undone, not all open tracks at once.
    if (!call.view.Datos().undo.Empila(e, TUndoEditElementoGPS::MODIFIES, false)) return;
    // Kept aside so that the element ends with the name it had, whatever emptying does to it.
    const TStringNomFitx name = e.nombre;
    e.Vacia();
    e.nombre = name;
    call.view.Modificado_Objetos(false, nullptr);
}

// The cases go from the special to the general: the present anchor is lifted, something that moves
// is followed itself, a waypoint lends its position, and otherwise the ground under the click is
// taken. If no ground is found there, nothing happens.
void Click_Command_Popup_Vistas_AnchorHere(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TElementoGPS* const e = call.element;
    TPuntoCoord place;
    // The test of e matters: with no element and no anchor both pointers are null, and a click on
    // bare ground would cancel instead of anchoring.
    if (e && e == view.Datos().cameraAnchor) return Click_Command_Popup_Vistas_CancelAnchor(view);
    if (e && (e->Tipo() == OBJ_Mobile || e->Tipo() == OBJ_Friend)) {
        view.idc.follow_suspended = 0;
        view.Tool<CameraFollow>().Set_Elemento_Camara_Exclava(e, true);
        return view.Repaint();
    }
    if (const auto* waypoint = dynamic_cast<const TBaliza*>(e))
        SetAnchorOnCoords(view, waypoint->Coord, true);
    else if (view.Tool<ViewMouse>().GroundAtClick(place))
        SetAnchorOnCoords(view, place, true);
}

// Turns the view to the bearing that a line has at one point. A track point is looked up in its
// parent, which knows the bearing by index; for another element the selected part is the index.
void Click_Command_Pupup_Vistas_OrientarAqui(CommandCall& call) {
    // Lies between 0, which is north and has to pass, and negative answers that mean no bearing: 0
    // is accepted, -1 is refused.
    constexpr double kNoBearing = -0.5;
    TElementoGPS* line = call.element;
    int point = int(call.view.selectedPart);
    if (line->Tipo() == OBJ_TrackPoint) {
        line = line->GetPadre();
        if (!line || (point = line->Indice_Subobjeto(call.element)) < 0) return;
    }
    const TPuntoCoord* place = line->CoordPtr(point);
    if (!place || line->Rumbo(point) < kNoBearing) return;
    call.view.Tool<ViewAnimator>().Orientar_Punt_Rumbo(*place, float(line->Rumbo(point)));
    Config->TiempoReal.TrackUp_MovingMap = 1;
}

void ZoomToElement(CommandCall& call) {
    if (Click_Command_Popup_Vistas_Zoom_To_It(call.view, *call.element, true, false)) return;
    DString name;
    call.element->Nom__Elemento(name);
    // "%s holds no positions."
    call.view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Vuelos[20502], name), true);
}

// Without a selected part, or when that part has no position, the whole element is shown instead.
void ZoomToPoint(CommandCall& call) {
    const TPuntoCoord* point =
        call.view.selectedPart >= 0 ? call.element->CoordPtr(int(call.view.selectedPart)) : nullptr;
    if (!point) return ZoomToElement(call);
    // Comes before the zoom, which changes the very view that is to be remembered.
    call.view.Empila_Vista_Previa();
    // Both corners are the same point, so the rectangle has no size of its own; the 100 metres
    // give it one.
    call.view.ZoomRect({*point, *point}, kSmallestShown, true);
}

void CopyName(CommandCall& call) {
    DString name;
    call.element->Nom__Elemento(name);
    Clipboard_SetTextBuf(name);
}

void ShowOrHide(CommandCall& call) {
    call.element->Modifica_Visible(!call.element->bits.visible);
    call.view.Modificado_Objetos(false, nullptr);
}

void Load(CommandCall& call) {
    call.element->Load();
    call.view.Modificado_Objetos(false, nullptr);
}

// Announced only when the element answers that the refresh brought something.
void Refresh(CommandCall& call) {
    if (call.element->Refresh()) call.view.Datos_Modificados(call.element);
}

void SwapMaps(CommandCall& call) {
    call.view.Datos().Mapas().Alternar_Mapas();
    // The main map is asked for after the swap, so the backdrops are ordered by the new
    // arrangement.
    KeepBackdropsBehind(call.view, call.view.Tool<NorthUp>().MainMap());
    call.view.Modificado_Objetos(false, nullptr);
}

void NewHyperMap(CommandCall& call) {
    TMapa* const map = call.view.Datos().Mapas().Crea_Hipermapa();
    call.made = map;
    RememberNewMap(call.view, *map);
    KeepBackdropsBehind(call.view);
    call.view.Modificado_Objetos(false, call.made);
}

// Backdrops stay behind, and the elevation models behind them.
CommandState WithTwoMaps(Call call) {
    int count = 0;
    bool behind = false;
    for (const TMapa* map : call.view.Datos().Mapas().DisplayOrder()) {
        behind |= map->backdrop;
        // A backdrop doesn't count, nor does an elevation model once a backdrop has come before
        // it. In the order map, model, backdrop, model, the first two count and the last doesn't,
        // which makes 2 and enables the command.
        count += !map->backdrop && !(behind && map->Es_Dem());
    }
    return {count >= 2};
}

}  // namespace

bool Click_Command_Popup_Vistas_Zoom_To_It(TVisor_VarnoGPS& view, TElementoGPS& e, bool animated,
                                           bool northUp) {
    if (!e.bits.visible) {
        e.bits.visible = true;
        view.Modificado_Objetos(false, &e);
    }
    return view.Zoom_To_it(&e, -1, kSmallestShown, animated, northUp);
}

// The one waypoint is moved rather than a new one made, so a second anchor replaces the first.
// Without `follow` the camera is left as it is.
void SetAnchorOnCoords(TVisor_VarnoGPS& view, const TPuntoCoord& place, bool follow) {
    TBaliza& anchor = view.Tool<ViewAnchor>().waypoint;
    anchor.SetSubString(TBaliza::Symbol, "anchor");
    anchor.Coord = place;
    view.Datos().cameraAnchor = &anchor;
    if (!follow) return;
    view.Tool<CameraFollow>().Set_Elemento_Camara_Exclava(&anchor, true);
    // Setting what the camera follows may have changed the anchor, so the view is centred only if
    // it is still this one.
    if (view.Datos().cameraAnchor == &anchor)
        view.idc.Posiciona_Centro_y_Escala(place, TVisor_VarnoGPS::kKeepScale);
    view.idc.follow_suspended = 0;
    view.Actu_Checks_Global();
}

bool IsViewAnchor(TVisor_VarnoGPS& view, const TElementoGPS* e) {
    return e == &view.Tool<ViewAnchor>().waypoint;
}

// Only the pointer is cleared; the waypoint stays with the view for the next anchor.
void Click_Command_Popup_Vistas_CancelAnchor(TVisor_VarnoGPS& view) {
    view.Datos().cameraAnchor = nullptr;
    view.Tool<CameraFollow>().SetCamaraEx_a_MovingMap(true);
    view.Invalidate(&InvTodo);
}

// Moves a child by some places, negative ones towards the start, and makes that undoable. In a
// route with a view MoveStop is tried first; if it declines, the ordinary move follows.
bool MoveInList(TVisor_VarnoGPS* view, TUndoEditElementoGPS& undo, TElementoGPS& list, TElementoGPS& child,
                int places) {
    if (auto* route = dynamic_cast<TRuta*>(&list); view && route && MoveStop(*view, *route, child, places))
        return true;
    const CompleteEdit complete(undo, list);
    const bool copied = undo.Empila(list, TUndoEditElementoGPS::MODIFIES, false);
    if (!list.Desplaza_Orden_hijo(&child, places)) {
        // Nothing moved, so the copy is taken back; otherwise undo would hold a step without
        // effect.
        if (copied) undo.UndoCancel(list);
        return false;
    }
    // A list that undo couldn't copy is restored by the opposite move: after -1 the child goes
    // back by 1. The child is held by a reference that can be tested, since it may be gone by
    // then.
    if (!copied && view)
        RememberHow(*view, list, [list = RefElemento(&list), moved = RefElemento(&child), places] {
            if (moved) list->Desplaza_Orden_hijo(moved, -places);
        });
    return true;
}

CommandRows ElementCommands() {
    // The anchor command stands in two tables with one handler, which therefore has to cope with a
    // null element.
    return {
        {CMD_ZoomToElement, TABLE_Element, ZoomToElement},
        {CMD_ZoomToThisPoint, TABLE_Element, ZoomToPoint},
        {CMD_AnchorHere, TABLE_Global, Click_Command_Popup_Vistas_AnchorHere, WithMap},
        {CMD_AnchorHere, TABLE_Element, Click_Command_Popup_Vistas_AnchorHere, WithMap},
        {CMD_LiftAnchor, TABLE_Global,
         [](CommandCall& call) { Click_Command_Popup_Vistas_CancelAnchor(call.view); },
         [](Call call) { return CommandState{call.view.Datos().cameraAnchor != nullptr}; }},
        {CMD_TurnViewTowards, TABLE_Element, Click_Command_Pupup_Vistas_OrientarAqui},
        {CMD_OpenWebAddress, TABLE_Element, Click_Command_Popup_Archivo_Navigate_Url,
         [](Call call) {
             const TBaliza* waypoint = call.view.Datos().Busca_Waypoint(call.element);
             return CommandState{waypoint && *waypoint->GetURL()};
         }},
        OrderRow(CMD_MoveUp, -1),
        OrderRow(CMD_MoveDown, 1),
        {CMD_EmptyFolder, TABLE_Element, Click_Command_Popup_Archivo_Vaciar},
        {CMD_CopyName, TABLE_Element, CopyName},
        {CMD_ShowOrHide, TABLE_Element, ShowOrHide,
         [](Call call) {
             return CommandState{true, bool(call.element->bits.visible)};
         }},
        {CMD_ShowFile, TABLE_Element, Load},
        {CMD_Refresh, TABLE_Element, Refresh},
        {CMD_SwapMaps, TABLE_Global, SwapMaps, WithTwoMaps},
        {CMD_NewHyperMap, TABLE_Desktop, NewHyperMap, WithTwoMaps},
    };
}
