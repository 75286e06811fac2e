#include "frames/map/TFrame_2D.h"

#include "base/Platform.h"
#include "base/TRegistra.h"
#include "document/TDatos_VarnoGPS.h"
#include "frames/shell/Menus.h"
#include "settings/TConfig.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/ViewAnimator.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/tools/LineEditor.h"
#include "view/tools/TCursorFlechas.h"
#include "view/tools/ViewMouse.h"

namespace {

constexpr int kTimer = 10;             // milliseconds between the pictures of what moves
constexpr double kLongestArrow = 300;  // a quarter of the window; a key held down moves it evenly
constexpr int kLoggedFailures = 10;
constexpr int kLongestRightClick = 2, kMenuOffset = 4;  // pixels
enum {
    CursorManoCerrada = 6,
    CursorMano = 5,
    CursorZoom = 7,
    CursorFlecha = -2,
    CursorDedo = -7,
    CursorCruz = -3
};
enum {
    TeclaEscape = 27,
    TeclaAvPag = 34,
    TeclaRePag = 33,
    TeclaIzquierda = 37,
    TeclaAbajo = 40,
    TeclaSupr = 46
};

// The identify tool: the properties of all that lies at the pixel, the smallest first.
void ClickPropsEntities(TVisor_VarnoGPS& view, const TPointIG& pixel) {
    VectorP<TElementoGPS> found(10, 10, false);
    view.Busca_Objetos_en_P(pixel, found);
    long long part = -1;
    TElementoGPS* picked = view.Busca_Objeto_en(pixel, part);  // a symbol stands beside its place
    for (const TElementoGPS& e : found)
        if (&e == picked) picked = nullptr;
    if (picked) found.Anyade(picked);
    if (!found.Numero()) return;
    TElementoGPS* shown = &found[0];
    if (found.Numero() > 1) {
        TElementoGPSMultipleProps& several = view.Datos().seleccion;
        view.SetObjetosSeleccionados(found);
        several.Ordena_Menor_a_Mayor();
        several.actual = &several.elems[0];
        shown = &several;
    }
    view.Repaint();
    view.Muestra_Propiedades(shown);
}

}  // namespace

TFrame_2D::TFrame_2D(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    timer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        if (!EvTimer()) timer_.Stop();
    });
}

TFrame_2D::~TFrame_2D() {
    if (!visor_) return;
    if (GetCaptureControl() == PaintBoxGPS) SetCaptureControl(nullptr);
    visor_->context.onRepinta = nullptr;
    visor_->context.scroll_callback = nullptr;
    WindowCallbacks& window = visor_->Window();
    window.onStartTimerPlay = nullptr;
    window.onHayTimerPlayOn = nullptr;
    window.onCursor = window.onAborta = nullptr;
    PaintBoxGPS->Canvas->SetIDC(nullptr);
    idc_->device = nullptr;
}

void TFrame_2D::DeclareControls() {
    PaintBoxGPS = GetVCL_control<TPaintBox>("PaintBoxGPS");
    ScrollBarVertical = GetVCL_control<TScrollBar>("ScrollBarVertical");
    ScrollBarHorizontal = GetVCL_control<TScrollBar>("ScrollBarHorizontal");
    PanelScrollHoriz = GetVCL_control<TPanel>("PanelScrollHoriz");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSPaint, "TFrame_2D::PaintBoxGPSPaint");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseDown, "TFrame_2D::PaintBoxGPSMouseDown");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseMove, "TFrame_2D::PaintBoxGPSMouseMove");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseUp, "TFrame_2D::PaintBoxGPSMouseUp");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseLeave, "TFrame_2D::PaintBoxGPSMouseLeave");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSDblClick, "TFrame_2D::PaintBoxGPSDblClick");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSContextPopup, "TFrame_2D::PaintBoxGPSContextPopup");
    DeclareEventVCL(&TFrame_2D::Panel_MapaResize, "TFrame_2D::Panel_MapaResize");
    DeclareEventVCL(&TFrame_2D::ScrollBarVerticalChange, "TFrame_2D::ScrollBarVerticalChange");
    DeclareEventVCL(&TFrame_2D::ScrollBarHorizontalChange, "TFrame_2D::ScrollBarHorizontalChange");
}

void TFrame_2D::Init(TVisor_VarnoGPSwx& controller) {
    // Without the program's data folder there is no description of this frame.
    if (!PaintBoxGPS || !ScrollBarVertical || !ScrollBarHorizontal || !PanelScrollHoriz) return;
    visor_ = &controller;
    idc_ = &controller.context;
    controller.Tool<ViewPainter>().openGLWindow = PaintBoxGPS;
    WindowCallbacks& window = controller.Window();
    window.onStartTimerPlay = [this](bool on) { StartTimerPlay(on); };
    window.onHayTimerPlayOn = [this] { return timer_.IsRunning(); };
    window.onCursor = [this] { Actu_Cursor_Arrow(left_pressed_); };
    window.onAborta = [this] { Aborta(); };
    controller.context.onRepinta = [this] { Invalidate2(); };
    idc_->scroll_callback = [this](float h, float h_visible, float v, float v_visible) {
        Actu_Scroll(*ScrollBarVertical, v, v_visible);
        Actu_Scroll(*ScrollBarHorizontal, h, h_visible);
    };
    PaintBoxGPS->Canvas->SetIDC(idc_);
    PaintBoxGPS->UseScreenPixels();
    PaintBoxGPS->Prepare_wxClientDC();
    PaintBoxGPS->OnMouseWheel.AddEvent_RunTime(UEventFuncts(&TFrame_2D::FrameMouseWheel, this));
    PaintBoxGPS->OnKeyDown.AddEvent_RunTime(UEventFuncts(&TFrame_2D::PaintBoxPropsKeyDown, this));

    // Two fingers.
    PaintBoxGPS->EnableTouchEvents(wxTOUCH_ZOOM_GESTURE);
    PaintBoxGPS->Bind(wxEVT_GESTURE_ZOOM, [this](wxZoomGestureEvent& e) { OnGesto(e, e.GetZoomFactor()); });
    Actu_Paneles_Nocturno();
    DoResize();
}

// ---- Painting ----

void TFrame_2D::Invalidate2() {
    if (visor_) PaintBoxGPS->Invalidate();
}

void TFrame_2D::Repintarse() {
    if (!idc_ || idc_->screen_scale > 1.1f * float(PaintBoxGPS->PointsPerUnit()))
        return;  // it is painting an enlarged picture
    static int failures = 0;
    try {
        idc_->fonts_enabled = Config->General.View2DUseTNTTF;
        visor_->Tool<ViewPainter>().Pinta2();
        if (after_paint) after_paint(*idc_);
        idc_->RestoreAll();
    } catch (const std::exception& e) {
        DString text = "Undefined Internal Error Drawing (";
        text << e.what() << ")";
        if (++failures <= kLoggedFailures) RegistraGPS(text);
        idc_->RestoreAll();
        idc_->TextOut(20, 20, text);
    }
}

void TFrame_2D::Actu_Paneles_Nocturno() {
    if (!visor_) return;
    const bool bars = Config->Vistas.View_Scrolls;
    ScrollBarVertical->Visible = bars;
    PanelScrollHoriz->Visible = bars;
    if (auto* corner = GetVCL_control<TPanel>("PanelHorizDerecha")) corner->Color = CurrentTheme.panel;
    visor_->Invalidate(nullptr);
}

void TFrame_2D::Panel_MapaResize(TvclObject*) { DoResize(); }

void TFrame_2D::DoResize() {
    if (!idc_) return;  // laid out while it is being built
    const wxSize size = PaintBoxGPS->GetClientSize() * PaintBoxGPS->PointsPerUnit();
    if (size.x < 2 || size.y < 2) return;
    idc_->width = float(size.x);
    idc_->height = float(size.y);
    visor_->Cambio_Tamanyo();
}

// ---- Scroll bars ----

void TFrame_2D::Actu_Scroll(TScrollBar& bar, double position, double visible) {
    if (std::fabs(visible - 1) < 0.01) visible = 1;  // what just fits, whatever the rounding
    const bool used = visible >= 0 && visible <= 1 && idc_->modo != MODE_3D;
    bar.Enabled = used;
    if (!used) return;
    const int thumb = std::max(1, int(visible * bar.Max));
    bar.PageSize = thumb;
    bar.SmallChange = thumb < 10 ? 1 : thumb / 10;
    bar.Position = int((bar.Max - thumb) * position);
}

void TFrame_2D::ScrollBarVerticalChange(TvclObject*) {
    const int room = ScrollBarVertical->Max - ScrollBarVertical->PageSize;
    if (idc_ && room > 0) idc_->MovidoScrollV(double(ScrollBarVertical->Position) / room);
}

void TFrame_2D::ScrollBarHorizontalChange(TvclObject*) {
    const int room = ScrollBarHorizontal->Max - ScrollBarHorizontal->PageSize;
    if (idc_ && room > 0) idc_->MovidoScrollH(double(ScrollBarHorizontal->Position) / room);
}

// ---- Mouse, fingers and keys ----

void TFrame_2D::Actu_Cursor_Arrow(bool pan) {
    const int tool = idc_->default_mode;
    const bool hand = tool == TZoomScrolls::PAN;
    const TElementoGPS* pointed = visor_->Objeto_Senyalado;
    const bool onData = !pan && visor_->Verifica_Objeto(pointed) && pointed->Tipo() != OBJ_Mapa &&
                        pointed->Tipo() != OBJ_Relieve && pointed->Tipo() != OBJ_Tile;
    const int cursor = tool == TZoomScrolls::ZOOM                      ? CursorZoom
                       : tool == TOOL_Identify                         ? CursorCruz
                       : visor_->Tool<ViewMouse>().takesClicks && !pan ? CursorCruz
                       : onData                                        ? CursorDedo
                       : !hand                                         ? CursorFlecha
                       : pan                                           ? CursorManoCerrada
                                                                       : CursorMano;
    if (std::exchange(cursor_, cursor) != cursor) PaintBoxGPS->Cursor = cursor;
}

void TFrame_2D::ShowHint() {
    DString text;
    if (left_pressed_ || !Config->Windows.Ver_Hints_Mapa || !visor_->Tool<StatusTexts>().Hint_Mapa_2D(text))
        text = "";
    if (!(text == hint_)) PaintBoxGPS->Hint = hint_ = text;
}

// TODO(frames): edge cursors, the magnifier, the legend's menu, the menu after a rubber band
void TFrame_2D::PaintBoxGPSMouseDown(TvclObject*, TMouseButton button, TShiftState shift, int x, int y) {
    PaintBoxGPS->SetFocus();
    if (!visor_) return;
    ViewMouse& mouse = visor_->Tool<ViewMouse>();
    const TPointIG p(x, y);
    if (button == MouseRight) return mouse.RButtonDown(right_press_ = p);
    if (button != MouseLeft) return mouse.MButtonDown(p);
    if (idc_->default_mode == TOOL_Identify) return ClickPropsEntities(*visor_, p);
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
    Actu_Cursor_Arrow(true);
    if (!GetCaptureControl()) SetCaptureControl(PaintBoxGPS);
}

void TFrame_2D::PaintBoxGPSMouseMove(TvclObject*, TShiftState shift, int x, int y) {
    if (!visor_) return;
    const int buttons = (shift & TShiftState::Left && left_pressed_ ? ViewMouse::Left : 0) |
                        (shift & TShiftState::Right ? ViewMouse::Right : 0) |
                        (shift & TShiftState::Middle ? ViewMouse::Middle : 0);
    visor_->Tool<ViewMouse>().MouseMove({x, y}, buttons, wxGetKeyState(WXK_CONTROL));
    Actu_Cursor_Arrow(left_pressed_);
    ShowHint();
}

void TFrame_2D::PaintBoxGPSMouseUp(TvclObject*, TMouseButton button, TShiftState shift, int x, int y) {
    // The toolkit leaves out moves that come too fast, also the last one.
    if (left_pressed_) PaintBoxGPSMouseMove(nullptr, shift, x, y);
    SetCaptureControl(nullptr);
    if (!visor_) return;
    ViewMouse& mouse = visor_->Tool<ViewMouse>();
    if (button != MouseLeft) return mouse.MButtonUp({x, y});
    if (!std::exchange(left_pressed_, false)) return;
    if (shift & TShiftState::Ctrl)
        mouse.CntrButtonUp({x, y});
    else if (shift & TShiftState::Shift)
        mouse.ShiftButtonUp({x, y});
    else
        mouse.LButtonUp({x, y});
    Actu_Cursor_Arrow(false);
}

void TFrame_2D::PaintBoxGPSMouseLeave(TvclObject*) {
    if (visor_) visor_->Tool<ViewMouse>().MouseLeave();
}

void TFrame_2D::PaintBoxGPSDblClick(TvclObject*) {
    if (!visor_ || visor_->Estado() != VIEW_Normal) return;
    ViewMouse& mouse = visor_->Tool<ViewMouse>();
    visor_->SetFocus_Objeto_Coords(mouse.click = mouse.press, false);
    TVectorComandas menu;
    visor_->SetMenuPopup1(menu, CME_Mapa, nullptr);
    visor_->Ejecuta_Comanda_ObjD(menu.GetComandaDefault());
}

void TFrame_2D::PaintBoxGPSContextPopup(TvclObject*, const TPointIG& asked, bool& handled) {
    handled = true;
    if (!visor_ || visor_->Estado() == VIEW_Calibrating) return;
    ViewMouse& mouse = visor_->Tool<ViewMouse>();
    const TPointIG p = asked.x < 0 || asked.y < 0 ? mouse.mouse : asked;  // the menu key
    if (idc_->modo == MODE_3D && DistanciaTx(p, right_press_) > kLongestRightClick) return;
    Anula_ZoomPan();
    mouse.click = p;
    if (visor_->Datos().seleccion.Numero() < 2) {
        LineEditor& editor = visor_->Tool<LineEditor>();
        if (!editor.Selecciona_Polilinea_Click(p, true, false)) visor_->SetFocus_Objeto_Coords(p, false);
        editor.pointGrabbed = false;
    }
    TVectorComandas menu;
    visor_->SetMenuPopup1(menu, CME_Mapa, nullptr);
    PaintBoxGPS->Hint = hint_ = "";  // it would cover the menu
    ExecContextMenu(PaintBoxGPS, this, menu, {p.x + kMenuOffset, p.y + kMenuOffset}, visor_);
}

void TFrame_2D::FrameMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& handled) {
    const TPointIG p = PaintBoxGPS->ScreenToClientV(screen);
    const wxSize size = PaintBoxGPS->GetClientSize() * PaintBoxGPS->PointsPerUnit();
    handled = visor_ && p.x >= 0 && p.y >= 0 && p.x <= size.x && p.y <= size.y;
    if (handled) visor_->ZoomWheel(turn, p, -1);
}

void TFrame_2D::OnGesto(wxGestureEvent& e, double zoom) {
    if (e.IsGestureStart()) last_zoom_ = 1;
    const wxPoint at = e.GetPosition() * PaintBoxGPS->PointsPerUnit();
    const TPointIG p(at.x, at.y);
    if (zoom > 0) idc_->ZoomProp(float(last_zoom_ / std::exchange(last_zoom_, zoom)), &p, e.IsGestureStart());
}

void TFrame_2D::PaintBoxPropsKeyDown(TvclObject*, unsigned short& key, TShiftState) {
    int code = key;
    if (ExecKeyDownUp(code, true)) key = 0;
}

bool TFrame_2D::ExecKeyDownUp(int& key, bool down) {
    if (!visor_ || !down) return false;
    const int code = key & 0xFFF;
    if (code == TeclaEscape) {
        Aborta();
    } else if (code == TeclaSupr) {
        visor_->Key_Delete();
    } else if (code == TeclaRePag) {
        visor_->ZoomDins(nullptr, true, -1, -1);
    } else if (code == TeclaAvPag) {
        visor_->ZoomFora(nullptr, true, -1, -1);
    } else if (code >= TeclaIzquierda && code <= TeclaAbajo) {
        const double now = GetTickCountAdvD();
        CursorFlechas_KeyUp(*visor_, code, int(std::min(now - last_arrow_, kLongestArrow)));
        last_arrow_ = now;
    } else {
        return false;
    }
    return true;
}

void TFrame_2D::Anula_ZoomPan() {
    if (!visor_) return;
    visor_->Anula_ZoomPan();
    Actu_Cursor_Arrow(false);
}

void TFrame_2D::Aborta() {
    Anula_ZoomPan();
    if (visor_) visor_->Aborta2();
}

// ---- Time ----

bool TFrame_2D::EvTimer() { return visor_ && visor_->Tool<ViewAnimator>().EvTimer(); }

void TFrame_2D::StartTimerPlay(bool on) {
    if (!on) return timer_.Stop();
    if (!timer_.IsRunning()) timer_.Start(kTimer);
}
