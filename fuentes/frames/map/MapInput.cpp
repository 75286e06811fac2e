// What mouse, fingers and keys do in the map area, and the cursor that tells it.
#include "base/Platform.h"
#include "charts/graphs/TGadgetEscalaColorVariable.h"
#include "charts/photos/TFoto.h"
#include "commands/Keys.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/map/MapCursors.h"
#include "frames/map/SelectionMenu.h"
#include "frames/map/TForm_Lupa.h"
#include "frames/map/TFrame_2D.h"
#include "frames/shell/Menus.h"
#include "frames/toolbars/TFrame_ToolBarVarno.h"
#include "settings/TConfig.h"
#include "vcl/input/DragAndDrop.h"
#include "vcl/input/KeyCodes.h"
#include "vcl/painting/TPaintBox.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TApuntadorMapa.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/ViewPainter.h"
#include "view/commands/Edits.h"
#include "view/tools/LineEditor.h"
#include "view/tools/TCursorFlechas.h"
#include "view/tools/ViewMouse.h"

namespace {

constexpr double kLongestArrow = 300;  // a quarter of the window; a key held down moves it evenly
constexpr int kLongestRightClick = 2, kMenuOffset = 4;  // pixels
constexpr int kSmallestBand = 5;

// The identify tool: the properties of all that lies at the pixel, the smallest first.
void ClickPropsEntities(TVisor_VarnoGPS& view, const TPointIG& pixel) {
    VectorP<TElementoGPS> found(10, 10, false);
    view.Busca_Objetos_en_P(pixel, found);
    long long part = -1;
    TElementoGPS* picked = view.Busca_Objeto_en(pixel, part);  // a symbol stands beside its place
    // Both searches may find the same element. It is then dropped here, so that it isn't listed
    // twice.
    for (const TElementoGPS& e : found)
        if (&e == picked) picked = nullptr;
    if (picked) found.Anyade(picked);
    if (!found.Numero()) return;
    TElementoGPS* shown = &found[0];
    if (found.Numero() > 1) {
        TElementoGPSMultipleProps& several = view.Datos().selection;
        // Fills the selection that is sorted next, so it has to come first. The properties then
        // open on the smallest element.
        view.SetObjetosSeleccionados(found);
        several.Ordena_Menor_a_Mayor();
        several.actual = &several.elems[0];
        shown = &several;
    }
    view.Repaint();
    view.Muestra_Propiedades(shown);
}

bool IsData(const TElementoGPS& e) {
    // These kinds lie under the mouse nearly everywhere on a map, and would turn its cursor into
    // the pointing hand.
    return e.Tipo() != OBJ_Map && e.Tipo() != OBJ_ElevationModel && e.Tipo() != OBJ_Tile;
}

bool CanBeDropped(const TElementoGPS& e) {
    constexpr TTipoObjetoGPS kKinds[] = {OBJ_Waypoint, OBJ_TrackPoint, OBJ_Photo};
    // Library icons may always be dropped, as they aren't moved themselves. The others change
    // their place, so they must not be read-only.
    return e.Tipo() == OBJ_LibraryIcon || (std::ranges::count(kKinds, e.Tipo()) && !e.EsSoloLectura());
}

// A drag into the map may only have been meant to look at its place, or to widen the panel.
bool MayBeMoved(TElementoGPS& e) {
    // A photo without coordinates has no place to lose, so nothing is asked.
    if (const auto* photo = dynamic_cast<TFoto*>(&e); photo && !photo->Tiene_Coordenadas()) return true;
    return AskCarefully(PtrIdiomaDef->DudazUZI[21906]);  // "What you have dragged... Move it here?"
}

}  // namespace

void TFrame_2D::BindInput() {
    PaintBoxGPS->tab_stop = true;
    PaintBoxGPS->OnMouseWheel.AddEvent_RunTime(UEventFuncts(&TFrame_2D::FrameMouseWheel, this));
    for (const auto& type : {wxEVT_KEY_DOWN, wxEVT_KEY_UP})
        PaintBoxGPS->Bind(type, [this](wxKeyEvent& e) {
            int key = PressedKey(e);
            // A key that the map doesn't use is skipped, so that the toolkit passes it on.
            e.Skip(!ExecKeyDownUp(key, e.GetEventType() == wxEVT_KEY_DOWN));
        });
    catchUp_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) { CatchUp(); });
    PaintBoxGPS->EnableTouchEvents(wxTOUCH_ZOOM_GESTURE);
    PaintBoxGPS->Bind(wxEVT_GESTURE_ZOOM, &TFrame_2D::OnPinch, this);
}

// ---- Cursors

int TFrame_2D::RestingCursor() const {
    const int tool = idc_->default_mode;
    const bool editing = view_->Tool<LineEditor>().lines, placing = view_->Estado() == VIEW_PlacingWaypoints;
    const TEnumEstadoWinMapa state = view_->Estado();
    // The order decides: tools with a cursor of their own come before any state of the view, and
    // the closed hand before the cross, except while waypoints are placed.
    if (tool == TZoomScrolls::ZOOM) return crCursorZoom;
    if (tool == TZoomScrolls::SELECT) return crCursorSeleccion;
    if (tool == TOOL_Identify || tool == TOOL_ElevationBrush) return crCursorPincelCirc;
    const bool hand = tool == TZoomScrolls::PAN || tool == TZoomScrolls::TURN;
    if (hand && left_pressed_ && !placing) return crCursorManoCerrada;
    if (editing || placing || view_->Tool<ViewMouse>().takesClicks || state == VIEW_EditingRoute ||
        state == VIEW_MeasuringFirst || state == VIEW_MeasuringSecond)
        return crCursorCross;
    // The object is verified before IsData reads it, as it may have gone since the mouse pointed
    // at it.
    if (const TElementoGPS* e = view_->Objeto_Senyalado; view_->Verifica_Objeto(e) && IsData(*e))
        return crCursorPointing;
    return hand ? crCursorMano : crCursorArrow;
}

int TFrame_2D::EdgeCursorAt(const TPointIG& p) const {
    if (!Config->Vistas.Use_Cursor_Arrows || idc_->modo == MODE_3D || view_->Visor2DVacio())
        return crCursorNone;
    const int density = PaintBoxGPS->PointsPerUnit();
    const wxSize size = PaintBoxGPS->GetClientSize();
    // The mouse comes in pixels and the size in the toolkit's units. At a density of 2, pixel 790
    // of a map 400 units wide is 395, in the right band.
    return EdgeCursor({p.x / density, p.y / density}, size.x, size.y);
}

void TFrame_2D::ShowCursor(int cursor) {
    if (std::exchange(cursor_, cursor) != cursor) PaintBoxGPS->Cursor = cursor;
}

void TFrame_2D::Actu_Cursor_Arrow() {
    // While an edge arrow is held down its cursor stays. With the left button down no edge is
    // looked for, so a drag that comes near one keeps the tool's cursor.
    if (const ViewMouse& mouse = view_->Tool<ViewMouse>(); !toolBeforeEdge_)
        mouse.inside && !left_pressed_ ? Actu_Cursor_Pan(mouse.mouse) : ShowCursor(RestingCursor());
}

void TFrame_2D::Actu_Cursor_Pan(const TPointIG& p) {
    const int edge = EdgeCursorAt(p);
    ShowCursor(edge ? edge : RestingCursor());
}

void TFrame_2D::DoShowHint() {
    DString text;
    const bool magnifying = Magnifier() && Magnifier()->Follows();  // where the hint would be
    if (left_pressed_ || magnifying || !Config->Windows.Ver_Hints_Mapa ||
        !view_->Tool<StatusTexts>().Hint_Mapa_2D(text))
        text = "";
    if (!(text == hint_)) PaintBoxGPS->Hint = hint_ = text;
}

void TFrame_2D::ClearHint() {
    if (hint_.strlen()) PaintBoxGPS->Hint = hint_ = "";
}

// ---- The mouse

bool TFrame_2D::StartEdgeRepeat(const TPointIG& p) {
    const int edge = EdgeCursorAt(p);
    if (!edge) return false;
    ShowCursor(edge);
    // The tool is put aside while the arrow is held down, and EndEdgeRepeat gives it back.
    const int tool = std::exchange(idc_->default_mode, TZoomScrolls::NONE);
    // Only the first tool is kept. A second press before the release would find NONE here, and
    // that would be restored instead of the tool.
    if (!toolBeforeEdge_) toolBeforeEdge_ = tool;
    // The toolbar repeats the command until EndEdgeRepeat sends kNoCommand.
    toolbar->EjecutaComandaRep(GetComandaPorCursor(edge));
    // With the capture the release arrives even if the mouse has left the map, and the panning
    // ends.
    SetCaptureControl(PaintBoxGPS);
    return true;
}

bool TFrame_2D::EndEdgeRepeat() {
    // The result tells PaintBoxGPSMouseUp whether this release belonged to an edge arrow and is
    // used up.
    if (!toolBeforeEdge_) return false;
    toolbar->EjecutaComandaRep(TFrame_ToolBarVarno::kNoCommand);
    idc_->default_mode = *std::exchange(toolBeforeEdge_, {});
    view_->Actu_Checks_Global();
    return true;
}

void TFrame_2D::PaintBoxGPSMouseDown(TvclObject*, TMouseButton button, TShiftState shift, int x, int y) {
    constexpr int kCatchUpMs = 50;
    // Comes before the test for a view, so that a click gives the map the keys in any case.
    PaintBoxGPS->SetFocus();
    if (!view_) return;
    lastMove_ = {x, y};
    heldKeys_ = shift;
    catchUp_.Start(kCatchUpMs);
    ViewMouse& mouse = view_->Tool<ViewMouse>();
    const TPointIG p(x, y);
    // The place is remembered for PaintBoxGPSContextPopup, which in 3D tells a click from a drag
    // by it.
    if (button == MouseRight) return mouse.RButtonDown(right_press_ = p);
    if (button != MouseLeft) return mouse.MButtonDown(p);
    const bool plain = !(shift & (TShiftState::Ctrl | TShiftState::Shift | TShiftState::Alt));
    // Edge arrows and the identify tool return before left_pressed_ is set. Their release is
    // therefore not handed to ViewMouse, which never heard of the press.
    if (plain && StartEdgeRepeat(p)) return;
    if (plain && idc_->default_mode == TOOL_Identify) return ClickPropsEntities(*view_, p);
    left_pressed_ = true;
    // Many window managers keep Alt with a button for themselves.
    if (shift & TShiftState::Alt || (shift & TShiftState::Ctrl && shift & TShiftState::Shift))
        mouse.AltButtonDown(p);
    else if (shift & TShiftState::Ctrl)
        mouse.CntrButtonDown(p);
    else if (shift & TShiftState::Shift)
        mouse.ShiftButtonDown(p);
    else
        mouse.LButtonDown(p);
    // Now that left_pressed_ is set, the hand closes.
    Actu_Cursor_Arrow();
    // No capture: while a button is down its window hears of the mouse anyway, and with a capture the toolkit
    // asks the display at each move, which first has to show the last picture.
}

void TFrame_2D::PaintBoxGPSMouseMove(TvclObject*, TShiftState shift, int x, int y) {
    heldKeys_ = shift;
    lastMove_ = {x, y};
    movedLately_ = true;
    // No button is down any more, so there is no drag whose last move could be missed.
    if (!(shift & (TShiftState::Left | TShiftState::Right | TShiftState::Middle))) catchUp_.Stop();
    if (!view_ || toolBeforeEdge_) return;
    // The left button counts only if its press went to ViewMouse; after a click with the identify
    // tool, moving doesn't drag.
    const int buttons = (shift & TShiftState::Left && left_pressed_ ? ViewMouse::Left : 0) |
                        (shift & TShiftState::Right ? ViewMouse::Right : 0) |
                        (shift & TShiftState::Middle ? ViewMouse::Middle : 0);
    const bool ctrl = CtrlHeld();
    if (ctrl && !buttons) view_->Anula_ZoomPan();
    view_->Tool<ViewMouse>().MouseMove({x, y}, buttons, ctrl);
    // After ViewMouse, whose place and state decide the cursor.
    Actu_Cursor_Arrow();
    DoShowHint();
    Actu_Form_Lupa2({x, y});
}

// The toolkit merges moves that come during a paint, and may keep the last one until the mouse moves again.
// So a mouse that rests is asked for its place. One that moves isn't: the display would first have to show
// the last picture.
void TFrame_2D::CatchUp() {
    // A tick after a move only clears the mark. The mouse is asked for its place at the next tick,
    // if no move came between them, so it has then rested for at least one interval of 50 ms.
    if (std::exchange(movedLately_, false)) return;
    const wxPoint mouse = wxGetMousePosition();
    const TPointIG p = PaintBoxGPS->ScreenToClientV({mouse.x, mouse.y});
    // At densities above 1 the conversion to pixels can be off by a little. Differences up to the
    // density are ignored, or a resting mouse would seem to move again and again. At a density of
    // 1 each pixel counts.
    const int density = PaintBoxGPS->PointsPerUnit(), rounding = density > 1 ? density : 0;
    // The timer knows nothing of keys and buttons, so those of the last event are used.
    if (std::abs(p.x - lastMove_.x) > rounding || std::abs(p.y - lastMove_.y) > rounding)
        PaintBoxGPSMouseMove(nullptr, heldKeys_, p.x, p.y);
}

void TFrame_2D::PaintBoxGPSMouseUp(TvclObject*, TMouseButton button, TShiftState shift, int x, int y) {
    catchUp_.Stop();
    // The toolkit leaves out moves that come too fast, also the last one.
    if (left_pressed_) PaintBoxGPSMouseMove(nullptr, shift, x, y);
    // Before any return, so that the capture of an edge arrow never outlasts its release.
    SetCaptureControl(nullptr);
    if (!view_ || EndEdgeRepeat()) return;
    ViewMouse& mouse = view_->Tool<ViewMouse>();
    if (button != MouseLeft) return mouse.MButtonUp({x, y});
    // A release whose press wasn't handed to ViewMouse, as with the identify tool, ends here.
    if (!std::exchange(left_pressed_, false)) return;
    if (shift & TShiftState::Ctrl)
        mouse.CntrButtonUp({x, y});
    else if (shift & TShiftState::Shift)
        mouse.ShiftButtonUp({x, y});
    else
        mouse.LButtonUp({x, y});
    Actu_Cursor_Arrow();
    if (view_->Datos().cameraAnchor) view_->Actu_Checks_Global();
}

void TFrame_2D::PaintBoxGPSMouseLeave(TvclObject*) {
    ClearHint();
    if (!view_) return;
    view_->Tool<ViewMouse>().MouseLeave();
    // A drag may go on outside the map, so the magnifier isn't told while the left button is down.
    if (TForm_Lupa* magnifier = Magnifier(); magnifier && !left_pressed_) magnifier->PointerLeft();
}

void TFrame_2D::PaintBoxGPSDblClick(TvclObject*) {
    if (!view_) return;
    ViewMouse& mouse = view_->Tool<ViewMouse>();
    if (view_->Estado() == VIEW_EditingRoute) return mouse.DoubleClickOnRoute();
    // Two quick clicks on an edge arrow pan twice and shouldn't run a command.
    if (view_->Estado() != VIEW_Normal || EdgeCursorAt(mouse.mouse)) return;
    view_->SetFocus_Objeto_Coords(mouse.click = mouse.press, false);
    TVectorComandas menu;
    view_->SetMenuPopup1(menu, CME_Map, nullptr);
    // The menu isn't shown. It is built for the object just focused, only to learn which command
    // is its default.
    view_->Ejecuta_Comanda_ObjD(menu.GetComandaDefault());
}

void TFrame_2D::PaintBoxGPSContextPopup(TvclObject*, const TPointIG& asked, bool& handled) {
    handled = true;
    if (!view_) return;
    const TPointIG p = asked.x < 0 || asked.y < 0 ? view_->Tool<ViewMouse>().mouse : asked;  // the menu key
    // In 3D the menu opens only if the mouse is still within 2 pixels of the right press; further
    // away the button was used to drag.
    if (idc_->modo != MODE_3D || DistanciaTx(p, right_press_) <= kLongestRightClick) ShowContextMenu(p);
}

void TFrame_2D::ShowContextMenu(const TPointIG& p) {
    if (view_->Estado() == VIEW_Calibrating) return;
    // Ends a pan or zoom that still runs, so that the map stands still under the menu.
    Anula_ZoomPan();
    if (view_->Tool<TGadgetEscalaColorVariable>().Punt_Interior(p)) {
        TVectorComandas ofLegend;
        TMenuVarnoGPSCreator::Init_Menu_VColor(ofLegend);
        return ExecContextMenu(PaintBoxGPS, this, ofLegend, p, view_);
    }
    ViewMouse::ContextMenu menuPlace(view_->Tool<ViewMouse>(), p);
    // Kept because looking for an object at the click may change the selection. It is a reference
    // that is verified again after the menu, whose commands may delete the element.
    const RefElemento selectedBefore = view_->GetObjetoSeleccionado();
    const long long partBefore = view_->selectedPart;
    // With several elements selected the click selects nothing new, and the menu is for all of
    // them.
    if (view_->Datos().selection.Numero() < 2) {
        LineEditor& editor = view_->Tool<LineEditor>();
        // A line at the click is tried first; only when there is none is any other object looked
        // for.
        if (!editor.Selecciona_Polilinea_Click(p, true, false)) {
            view_->SetFocus_Objeto_Coords(p, false);
            menuPlace.FindPlaceOnTrack();
        }
        // The click was only to pick something. A point left grabbed would follow the mouse after
        // the menu.
        editor.pointGrabbed = false;
    }
    TVectorComandas menu;
    view_->SetMenuPopup1(menu, CME_Map, nullptr);
    ClearHint();  // it would cover the menu
    // What follows the menu goes through this reference, so the pointer is hidden in the view that
    // showed it, whatever view_ holds by then.
    TVisor_VarnoGPS& view = *view_;
    view.Tool<TApuntadorMapa>().Posicionate(p, *idc_);
    // The pointer has to be on the screen before the menu opens, as it marks the place the menu is
    // for.
    view.Repaint();
    ExecContextMenu(PaintBoxGPS, this, menu, {p.x + kMenuOffset, p.y + kMenuOffset}, view_);
    view.Tool<TApuntadorMapa>().Escondete();
    // On free ground the menu is that of nothing. What was selected stays so in the panels, and on the map.
    if (view.Estado() == VIEW_Normal && !view.GetObjetoSeleccionado() && view.Verifica_Objeto(selectedBefore))
        view.SetObjetoSeleccionado(selectedBefore, int(partBefore), true);
    view.Repaint();
}

void TFrame_2D::Realizado_Select(const TRectIG& pixels, const TPointIG& end) {
    view_->Selecciona_Rect(pixels);
    // A band under 5 pixels in either direction counts as a click: one of 200 by 3 selects, but
    // opens no menu.
    if (pixels.Ancho() < kSmallestBand || pixels.Alto() < kSmallestBand)
        return view_->Cambia_Objeto_Seleccionado();
    // The rectangle and the point are copied, because the references won't last until the call.
    CallAfter([this, pixels, end] {  // once the release is over
        Anula_ZoomPan();
        if (view_->Tool<LineEditor>().lines) return view_->Repaint();
        SelectionMenu(*view_, pixels).Popup(*PaintBoxGPS, end);
    });
}

void TFrame_2D::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& handled) {
    const TPointIG p = PaintBoxGPS->ScreenToClientV(screen);
    // Turns outside the map are left unhandled, for the control they belong to.
    handled = view_ && p.x >= 0 && p.y >= 0 && p.x <= MapSize().x && p.y <= MapSize().y;
    if (handled) view_->ZoomWheel(turn, p, -1);
}

void TFrame_2D::OnPinch(wxZoomGestureEvent& e) {
    // The toolkit counts the factor from the gesture's start, so each gesture begins at 1.
    if (e.IsGestureStart()) last_zoom_ = 1;
    const wxPoint at = e.GetPosition() * PaintBoxGPS->PointsPerUnit();
    const TPointIG p(at.x, at.y);
    const double zoom = e.GetZoomFactor();
    // Such a factor can't be divided by; last_zoom_ keeps its value for the next event.
    if (zoom <= 0) return;
    // Only the change since the last event is passed on: after 1.2, a factor of 1.5 gives 1.2 /
    // 1.5 = 0.8.
    idc_->ZoomProp(float(last_zoom_ / zoom), &p, e.IsGestureStart());
    last_zoom_ = zoom;
}

// ---- Keys

// Those of the key table arrive only when their command is grey, so one press acts once.
bool TFrame_2D::ExecKeyDownUp(int& key, bool down) {
    if (!view_) return false;
    const int code = key & keycode::KeyMask;
    if (const TCursorFlechas& cursor = view_->Tool<TCursorFlechas>();
        cursor.active && code == keycode::Return) {
        // The menu opens when Return is released. Its press does nothing, but counts as used so
        // that nobody else acts on it.
        if (!down) ShowContextMenu(cursor.pixel);
    } else if (!down) {
        // Apart from that Return, keys act when pressed, and their releases are passed on.
        return false;
    } else if (code == keycode::Escape) {
        view_->Tool<ViewMouse>().Escape();
    } else if (code == keycode::Delete) {
        view_->Key_Delete();
    } else if (code == keycode::PageUp) {
        view_->ZoomDins(nullptr, true, -1, -1);
    } else if (code == keycode::PageDown) {
        view_->ZoomFora(nullptr, true, -1, -1);
    } else if (code >= keycode::Left && code <= keycode::Down) {
        // The way depends on the time since the last arrow key. A press after a pause counts as
        // 300 ms, the longest; a held key that repeats after 30 ms counts as 30, so its speed
        // doesn't depend on the repeat rate.
        const double now = GetTickCountAdvD();
        CursorFlechas_KeyUp(*view_, code,
                            int(std::min(now - std::exchange(last_arrow_, now), kLongestArrow)));
    } else {
        return false;
    }
    return true;
}

void TFrame_2D::Anula_ZoomPan() {
    if (!view_) return;
    // First, because it gives the tool back: until then Actu_Cursor_Arrow would leave the cursor
    // as it is.
    EndEdgeRepeat();
    view_->Anula_ZoomPan();
    Actu_Cursor_Arrow();
}

void TFrame_2D::Aborta() {
    Anula_ZoomPan();
    if (view_) view_->Aborta2();
}

// ---- What panels drag onto the map

bool TFrame_2D::iDragOver(TDragDropDataZKV& drag) {
    const TPointIG p = PaintBoxGPS->ScreenToClientV({drag.X, drag.Y});
    bool accept = false;
    // Without a source the drag doesn't come from a panel, and is refused.
    if (drag.source) PaintBoxGPSDragOver(this, drag.source, p.x, p.y, TDragState::Over, accept);
    return accept;
}

bool TFrame_2D::DropFiles(TDragDropDataZKV& drag) {
    // Asks again at the place of the drop, which may be another than that of the last move.
    if (!iDragOver(drag)) return false;
    const TPointIG p = PaintBoxGPS->ScreenToClientV({drag.X, drag.Y});
    PaintBoxGPSDragDrop(this, drag.source, p.x, p.y);
    return true;
}

void TFrame_2D::PaintBoxGPSDragOver(TvclObject*, TvclObject* source, int x, int y, TDragState state,
                                    bool& accept) {
    TElementoGPS* const e = view_ && !view_->Visor2DVacio() ? view_->LeeElementoDrag_VCL(source) : nullptr;
    TPuntoCoord place;
    // The place itself isn't used here. The conversion only tells whether the pixel lies on the
    // ground, so it comes last, after the cheaper tests.
    accept = e && state == TDragState::Over && CanBeDropped(*e) && idc_->cvar_inv(TPointIG(x, y), place);
    if (!e) return;
    ViewPainter& painter = view_->Tool<ViewPainter>();
    // Any state but Over, and any place that is refused, takes away the picture of the dragged
    // element.
    painter.draggedIn = accept ? e : nullptr;
    painter.draggedInAt = {x, y};
    view_->Repaint();
}

void TFrame_2D::PaintBoxGPSDragDrop(TvclObject*, TvclObject* source, int x, int y) {
    TElementoGPS* const e = view_ ? view_->LeeElementoDrag_VCL(source) : nullptr;
    TPuntoCoord place;
    if (!e || !CanBeDropped(*e) || !view_->GetCoordsPantallaSuperf(TPointIG(x, y), place)) return;
    // The preview ends before the element is really placed, or both would be painted.
    view_->Tool<ViewPainter>().draggedIn = {};
    if (e->Tipo() == OBJ_LibraryIcon) {
        int cell = 0;
        TStringNomFitx file;
        // Here the icon's picture is used and the library's element stays as it is, so there is no
        // question to ask.
        if (const auto* icon = dynamic_cast<TDibIGyMask*>(e->GetIcon(cell, file)))
            view_->DropIconHere({x, y}, *icon);
        return;
    }
    // Afterwards: the panel that drags is built anew, and there are questions.
    view_->Post([view = view_, dropped = RefElemento(e), place]() mutable {
        // This runs later, when the element may have been deleted, so the reference is tested
        // before it is used. It is tested once more below, as the question may stay open for long.
        if (!dropped || !MayBeMoved(*dropped)) return;
        if (TElementoGPS* const e = dropped)  // it may have gone meanwhile
            ChangeElement(*view, *e, [&] { return e->Desplaza_a(place, -1, DESPL_Normal); });
    });
}
