/*
 * Ties one controller and its drawing context to the controls around the map. Init installs
 * callbacks through which the controller asks for repaints, the timer, cursors and scroll bar
 * positions; the destructor takes them back, because the controller lives longer. A paint runs
 * through Repintarse, which lets the ViewPainter draw and then posts FollowView, and that brings
 * the scale box, hint, overview and buttons in step with the view. In the other direction, the
 * scroll bars and the scale box act on the context. Much here can be called before Init, when
 * view_ and idc_ are still null, and then does nothing.
 */
#include "frames/map/TFrame_2D.h"

#include "base/TRegistra.h"
#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/map/TForm_Lupa.h"
#include "frames/map/TForm_Vista_Total.h"
#include "frames/toolbars/TFrame_ToolBarVarno.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/painting/OpenGLDriver.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "view/CameraFollow.h"
#include "view/MapScales.h"
#include "view/TVisor_VarnoGPSwx.h"
#include "view/ViewAnimator.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"
#include "view/terrain/SceneCommands.h"
#include "view/tools/LineEditor.h"

namespace {

constexpr int kTimer = 10;  // milliseconds between the pictures of what moves
constexpr int kLoggedFailures = 9;
constexpr TPointIG kFailureText(20, 20);
constexpr float kEnlarged = 1.1f;

// The values index kSetOfBar and are the toolbar's own bar numbers, so the order of the three must
// be the same everywhere; kBars is their count.
enum Bar { kBar2D, kBar3D, kBarEditing, kBars };
constexpr ETipoComandasVarnoGPS kSetOfBar[kBars] = {TC_Buttons2D, TC_Buttons3D, TC_EditPolylines};

// A bar without commands never shows. The editing bar depends on the LineEditor having lines,
// whatever the mode; of the other two, the mode allows just one at a time.
bool BarShows(int bar, TVisor_VarnoGPS& view) {
    if (!GetVectorComandas_porTipo(kSetOfBar[bar])->Numero()) return false;
    if (bar == kBarEditing) return view.Tool<LineEditor>().lines != nullptr;
    return (bar == kBar3D) == (view.idc.modo == MODE_3D);
}

// Kept among the controller's tools, so that Of can find the frame from the controller alone.
struct FrameOfView {
    TFrame_2D* frame = nullptr;
};

}  // namespace

TFrame_2D::TFrame_2D(TControl* parent) : TFrame(parent) {
    Create_wx(parent);
    timer_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        // The timer ends itself once the animator has nothing left to move; StartTimerPlay sets it
        // going again.
        if (!EvTimer()) timer_.Stop();
        // While pictures take longer than a tick, the toolkit finds no idle moment for what was posted. It
        // may close this frame.
        wxTheApp->ProcessPendingEvents();
    });
}

TFrame_2D::~TFrame_2D() {
    // Without Init no callback was installed and there is nothing to take back.
    if (!view_) return;
    // Both refer to parts of this frame, so they go first. The weak references are null if the
    // toolkit has already destroyed the windows, and delete accepts that.
    delete overview_.get();
    delete magnifier_.get();
    if (GetCaptureControl() == PaintBoxGPS) SetCaptureControl(nullptr);
    // From here on everything that holds a pointer to this frame is cleared; a callback left
    // behind would run into a destroyed object.
    view_->Tool<FrameOfView>().frame = nullptr;
    view_->Tool<ViewPainter>().paintNow = nullptr;
    view_->Tool<Scene3D>() = {};
    view_->context.onRepaint = nullptr;
    view_->context.onSelect = nullptr;
    view_->context.scroll_callback = nullptr;
    WindowCallbacks& window = view_->Window();
    window.onStartTimerPlay = nullptr;
    window.onCursor = window.onAborta = nullptr;
    // The surface and the context let go of each other, since only the surface is about to
    // disappear.
    PaintBoxGPS->Canvas->SetIDC(nullptr);
    idc_->device = nullptr;
}

void TFrame_2D::DeclareControls() {
    // The names are those in the frame's description, as are those of the events below; renaming a
    // control or a handler means changing both sides.
    Find(PaintBoxGPS, "PaintBoxGPS");
    Find(ScrollBarVertical, "ScrollBarVertical");
    Find(ScrollBarHorizontal, "ScrollBarHorizontal");
    Find(PanelScrollHoriz, "PanelScrollHoriz");
    Find(PanelToolBars, "PanelToolBars");
    Find(Panel_Mapa_2, "Panel_Mapa_2");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSPaint, "TFrame_2D::PaintBoxGPSPaint");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseDown, "TFrame_2D::PaintBoxGPSMouseDown");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseMove, "TFrame_2D::PaintBoxGPSMouseMove");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseUp, "TFrame_2D::PaintBoxGPSMouseUp");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSMouseLeave, "TFrame_2D::PaintBoxGPSMouseLeave");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSDblClick, "TFrame_2D::PaintBoxGPSDblClick");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSContextPopup, "TFrame_2D::PaintBoxGPSContextPopup");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSDragOver, "TFrame_2D::PaintBoxGPSDragOver");
    DeclareEventVCL(&TFrame_2D::PaintBoxGPSDragDrop, "TFrame_2D::PaintBoxGPSDragDrop");
    DeclareEventVCL(&TFrame_2D::Panel_MapaResize, "TFrame_2D::Panel_MapaResize");
    DeclareEventVCL(&TFrame_2D::ScrollBarVerticalChange, "TFrame_2D::ScrollBarVerticalChange");
    DeclareEventVCL(&TFrame_2D::ScrollBarHorizontalChange, "TFrame_2D::ScrollBarHorizontalChange");
}

TFrame_2D* TFrame_2D::Of(TVisor_VarnoGPS& controller) { return controller.Tool<FrameOfView>().frame; }

void TFrame_2D::Init(TVisor_VarnoGPSwx& controller) {
    if (!PaintBoxGPS) return;  // without the program's data folder there is no description of this frame
    view_ = &controller;
    idc_ = &controller.context;
    controller.Tool<FrameOfView>().frame = this;
    controller.Tool<ViewPainter>().openGLWindow = PaintBoxGPS;
    controller.Tool<Scene3D>().isPossible = [this] { return OpenGLDriverLoads(*PaintBoxGPS); };
    // No other events: while something moves, there is always one more.
    controller.Tool<ViewPainter>().paintNow = [this] { PaintBoxGPS->Update(); };
    WindowCallbacks& window = controller.Window();
    window.onStartTimerPlay = [this](bool on) { StartTimerPlay(on); };
    window.onCursor = [this] { Actu_Cursor_Arrow(); };
    window.onAborta = [this] { Aborta(); };
    // Asking for a repaint only marks the surface; several requests in a row end in one paint.
    controller.context.onRepaint = [this] { Invalidate2(); };
    controller.context.onSelect = [this](const TRectIG& pixels, const TPointIG& end) {
        Realizado_Select(pixels, end);
    };
    // The context gives the horizontal values first, each as a position and the visible part, both
    // as fractions.
    idc_->scroll_callback = [this](float h, float h_visible, float v, float v_visible) {
        EvOnActuScroll(*ScrollBarVertical, v, v_visible);
        EvOnActuScroll(*ScrollBarHorizontal, h, h_visible);
    };
    PaintBoxGPS->Canvas->SetIDC(idc_);
    PaintBoxGPS->UseScreenPixels();
    PaintBoxGPS->Prepare_wxClientDC();
    PaintBoxGPS->paint_enabled = false;  // a new window is laid out several times before it rests
    // Runs once the events already waiting are done. What was invalidated in the meantime wasn't
    // painted, so all of it is asked for again.
    CallAfter([this] {
        PaintBoxGPS->paint_enabled = true;
        Invalidate2();
    });
    BindInput();
    // The toolkit's preferred width of one bar serves for the other's height and for the corner
    // between them, which so becomes square.
    const int thickness = ScrollBarVertical->Width = ScrollBarVertical->GetBestSize().x;
    auto& corner = *GetVCL_control<TPanel>("PanelHorizDerecha");
    PanelScrollHoriz->Height = corner.Width = thickness;
    corner.SetCanFocus(false);  // else the Tab key stops there, and shows nothing

    // Must come before the calls below, which use the toolbar without a check.
    toolbar = new TFrame_ToolBarVarno(PanelToolBars);
    toolbar->onScale = [this](float scale) { onChangeComboEscala(scale); };
    Actu_Botones();
    Actu_Paneles_Nocturno();
    // Earlier layouts were ignored because idc_ was null, so the context gets its first size here.
    DoResize();
}

// ---- Painting

void TFrame_2D::Invalidate2() {
    if (view_) PaintBoxGPS->Invalidate();
}

void TFrame_2D::Repintarse() {
    // for an export
    if (!idc_ || idc_->screen_scale > kEnlarged * float(PaintBoxGPS->PointsPerUnit())) return;
    // Shared by all frames and never set back: after the first nine failures the message appears
    // only on the map, so that a paint that fails each time doesn't flood the log.
    static int failures = 0;
    ViewPainter& painter = view_->Tool<ViewPainter>();
    // Read before Pinta2, which may change it.
    const bool first = painter.lastPaintEnd == 0;
    try {
        idc_->fonts_enabled = Config->General.View2DUseTNTTF;
        // The guests' marks are drawn inside the try, so a failure there is reported like one of
        // the painter's own, and before RestoreAll undoes the drawing state.
        painter.Pinta2();
        if (after_paint) after_paint(*idc_);
        idc_->RestoreAll();
    } catch (const std::exception& e) {
        DString text = "Undefined Internal Error Drawing (...)";
        text << tr2d << " " << e.what();
        if (++failures <= kLoggedFailures) RegistraGPS(text);
        // The failure may have come halfway through, with drawing state still set; the message
        // needs a restored context.
        idc_->RestoreAll();
        idc_->TextOut(kFailureText, text);
    }
    if (TForm_Lupa* magnifier = Magnifier()) magnifier->Crea_Vista_Lupa(*idc_);
    // Posted, because new windows shouldn't be made in the middle of a paint.
    if (first) CallAfter(&TFrame_2D::RestoreWindows);
    // However many paints come before the toolkit gets round to it, one FollowView is waiting at a
    // time.
    if (!std::exchange(followPosted_, true)) CallAfter(&TFrame_2D::FollowView);
}

// Whatever has moved the camera, a paint follows; and after it, all that shows where the camera is.
void TFrame_2D::FollowView() {
    // Cleared first, so that a paint caused by the steps below can post the next call.
    followPosted_ = false;
    SetComboEscala();
    if (const TPuntoCoord centre = idc_->GetCoordCenter(); !(std::exchange(centre_, centre) == centre))
        ClearHint();
    if (view_->Datos().cameraAnchor) idc_->Actualiza_Scrolls();
    if (hint_.strlen()) DoShowHint();  // what it tells of may be gone
    if (TForm_Vista_Total* overview = Overview()) overview->Repinta_Ventana_Miniatura();
    // Mode and both zoom states packed into one number: mode 1 with only zooming in possible gives
    // 4 + 2 = 6. The buttons are refreshed only when it changes, not after every paint.
    const int state = idc_->modo << 2 | idc_->Is_Zoom_In_Enabled() << 1 | idc_->Is_Zoom_Out_Enabled();
    if (std::exchange(shownState_, state) != state) view_->Actu_Checks_Global();
}

void TFrame_2D::Actu_Paneles_Nocturno() {
    if (!view_) return;
    const bool bars = Config->Vistas.View_Scrolls;
    ScrollBarVertical->Visible = bars;
    PanelScrollHoriz->Visible = bars;
    if (auto* corner = GetVCL_control<TPanel>("PanelHorizDerecha")) corner->Color = CurrentTheme.panel;
    toolbar->UseSkinColors();
    // The overview's picture is made anew as well, in the look that now applies.
    view_->Tool<ViewPainter>().miniatureOld = true;
    view_->Invalidate(nullptr);
}

// The toolkit's units times the pixels in each: 800 by 600 at a factor of 2 is 1600 by 1200.
wxSize TFrame_2D::MapSize() const { return PaintBoxGPS->GetClientSize() * PaintBoxGPS->PointsPerUnit(); }

void TFrame_2D::DoResize() {
    if (!idc_) return;  // laid out while it is being built
    const wxSize size = MapSize();
    // A collapsed area keeps the last useful size, and spares the view sizes near zero.
    if (size.x < 2 || size.y < 2) return;
    idc_->width = float(size.x);
    idc_->height = float(size.y);
    // Where the vehicle is held; further down when there is more to see ahead of it.
    if (view_->DatosC)
        view_->Tool<CameraFollow>().SetPixelPosMobile({size.x / 2, size.y / 2}, {size.x / 2, size.y * 4 / 5});
    // Only after the context has its new width and height; the overview comes last, since a docked
    // one is measured by the panel.
    view_->SizeChanged();
    if (TForm_Vista_Total* overview = Overview()) overview->FormMainMoved();
}

// ---- Scroll bars

void TFrame_2D::EvOnActuScroll(TScrollBar& bar, double position, double visible) {
    if (std::fabs(visible - 1) < 0.01) visible = 1;  // what just fits, whatever the rounding
    // A fraction outside 0 to 1, or a 3D view, leaves the bar disabled with its old values.
    const bool used = visible >= 0 && visible <= 1 && idc_->modo != MODE_3D;
    bar.Enabled = used;
    if (!used) return;
    // With Max 1000, a quarter visible and position 0.5, the thumb is 250, a small step 25 and
    // Position (1000 - 250) * 0.5 = 375.
    const int thumb = std::max(1, int(visible * bar.Max));
    bar.PageSize = thumb;
    bar.SmallChange = thumb < 10 ? 1 : thumb / 10;
    bar.Position = int((bar.Max - thumb) * position);
}

void TFrame_2D::ScrollBarVerticalChange(TvclObject*) {
    // The reverse of EvOnActuScroll: 375 of a room of 750 is 0.5 again. When all is visible there
    // is no room, and the test avoids dividing by zero.
    const int room = ScrollBarVertical->Max - ScrollBarVertical->PageSize;
    if (idc_ && room > 0) idc_->MovidoScrollV(double(ScrollBarVertical->Position) / room);
}

void TFrame_2D::ScrollBarHorizontalChange(TvclObject*) {
    const int room = ScrollBarHorizontal->Max - ScrollBarHorizontal->PageSize;
    if (idc_ && room > 0) idc_->MovidoScrollH(double(ScrollBarHorizontal->Position) / room);
}

// ---- The toolbar

void TFrame_2D::Actu_Botones() {
    if (!view_) return;
    // Every bar is built, even one that doesn't show now, so that Actu_Checks_Global_Frame later
    // has only to switch its visibility.
    for (int bar = 0; bar < kBars; bar++)
        toolbar->Crea_Botones(bar, kSetOfBar[bar], nullptr, view_, TFrame_ToolBarVarno::kButtonHeight, false,
                              BarShows(bar, *view_));
    toolbar->SetToolName(kBarEditing, PtrIdiomaDef->Relieves[50]);  // "Edit"
    SetComboEscala();
}

void TFrame_2D::Actu_Checks_Global_Frame() {
    if (!view_) return;
    toolbar->Actu_Botones();
    toolbar->SetBarsVisible(
        {BarShows(kBar2D, *view_), BarShows(kBar3D, *view_), BarShows(kBarEditing, *view_)});
    Actu_Cursor_Arrow();
}

// Pixels per metre on the ground for one per metre of the plane: as the scale bar has it.
double TFrame_2D::Enlargement() const {
    // Measured at half the map's height. Where the plane draws the ground at twice its size, 0.1
    // on the plane and 0.2 on the ground give 2. Outside the flat mode, or without usable scales,
    // it is 1.
    const double onPlane = idc_->Escala(), onGround = PixelsPerMetre(*idc_, MapSize().y / 2);
    return idc_->modo == MODE_Flat && onPlane > 0 && onGround > 0 ? onGround / onPlane : 1;
}

void TFrame_2D::SetComboEscala() {
    TCjtoCharts& maps = view_->Datos().Mapas();
    DString name;
    if (maps.HayChart()) maps.Nom_Primario(name);
    // An empty view has no ground to measure on, so its scale is shown as it is.
    const double enlargement = view_->Visor2DVacio() ? 1 : Enlargement();
    toolbar->SetComboEscala(idc_->Escala() * enlargement, OwnScale(*view_) * enlargement, name);
}

void TFrame_2D::onChangeComboEscala(float scale) {
    if (view_->Visor2DVacio()) return;
    idc_->base_image_old = true;
    // The box shows the scale on the ground, so the current one is converted alike before
    // dividing: 0.2 shown and 0.4 chosen give 0.5.
    idc_->ZoomProp(float(idc_->Escala() * Enlargement() / scale), nullptr, true);
    // Takes the keyboard back from the box, so that the next keys are meant for the map.
    PaintBoxGPS->SetFocus();
}

// ---- Overview and magnifier

TForm_Vista_Total* TFrame_2D::Overview() const { return static_cast<TForm_Vista_Total*>(overview_.get()); }
// Null until the window is first opened, and again if the toolkit destroys it. The cast holds
// because the weak reference is given nothing but a TForm_Lupa; Overview relies on the same for
// its own type.
TForm_Lupa* TFrame_2D::Magnifier() const { return static_cast<TForm_Lupa*>(magnifier_.get()); }

// Those of the last run, once the main window stands.
void TFrame_2D::RestoreWindows() {
    // The commands are toggles, so they are used only where the window doesn't exist yet;
    // otherwise they could close what the user has just opened.
    if (Config->Vistas.Ver_Mapa_Miniatura && !overview_) Click_Command_Vistas_Ver_MapaTotal();
    if (Config->Vistas.Ver_Vista_Lupa && !magnifier_) Click_Command_Vistas_Ver_Lupa("");
}

void TFrame_2D::Click_Command_Vistas_Ver_MapaTotal() {
    if (!overview_) overview_ = new TForm_Vista_Total(*view_, *Panel_Mapa_2);
    // A new overview starts inactive, so the same toggle opens it the first time.
    Overview()->Activa(!Overview()->Active());
    openedByDocking_ = false;
}

bool TFrame_2D::OverviewIsDocked() const {
    return overview_ && Overview()->Active() && Config->Vistas.Dock_Miniature;
}

// Docking shows the overview where there was none, and the same command then takes it away again.
void TFrame_2D::Click_Command_Vistas_Ver_MapaTotal_Docked() {
    // Three cases: a hidden overview is opened docked; one that this command opened and that is
    // still docked is closed; any other that shows merely changes between docked and floating.
    const bool shown = overview_ && Overview()->Active(), docked = OverviewIsDocked();
    if (shown && !(docked && openedByDocking_)) {
        Config->Vistas.Dock_Miniature = !docked;
        Overview()->CallAfter(&TForm_Vista_Total::Posiciona_Docked_o_Libre);  // its own menu may be open
    } else {
        Config->Vistas.Dock_Miniature = true;
        Click_Command_Vistas_Ver_MapaTotal();
        // Set after the call above, which clears it.
        openedByDocking_ = !shown;
    }
    view_->Actu_Checks_Global();
}

bool TFrame_2D::IsFreezeCommand(const char* param) { return param && std::string_view(param) == "2"; }

void TFrame_2D::Click_Command_Vistas_Ver_Lupa(const char* param) {
    // Only a magnifier that is open can be frozen; otherwise even the freeze command goes on to
    // open it.
    if (magnifier_ && Magnifier()->Active() && IsFreezeCommand(param)) {
        Magnifier()->Freeze(!Magnifier()->Frozen());
    } else {
        if (!magnifier_) magnifier_ = new TForm_Lupa(*PaintBoxGPS);
        Magnifier()->Activa(!Magnifier()->Active());
        Config->Vistas.Ver_Vista_Lupa = Magnifier()->Active();
        // Repintarse cuts the magnifier's picture, so a paint is needed to fill it.
        view_->Repaint();
    }
    view_->Actu_Checks_Global();
}

// What OpenGL has painted can only be read during the paint; and what is dragged is about to be painted.
void TFrame_2D::Actu_Form_Lupa2(const TPointIG& point) {
    // The order of the tests counts: Actu_Vistas moves on to the new point only if there is a
    // magnifier and a map to look at.
    if (!magnifier_ || view_->Visor2DVacio() || !Magnifier()->Actu_Vistas(point)) return;
    if (idc_->InOpenGL() || left_pressed_)
        view_->Repaint();
    else
        Magnifier()->Crea_Vista_Lupa(*idc_);
}

// ---- Time

bool TFrame_2D::EvTimer() { return view_ && view_->Tool<ViewAnimator>().EvTimer(); }

void TFrame_2D::StartTimerPlay(bool on) {
    if (!on) return timer_.Stop();
    // A running timer is left alone: starting it again would begin the interval anew, and frequent
    // calls could put off the tick.
    if (!timer_.IsRunning()) timer_.Start(kTimer);
}
