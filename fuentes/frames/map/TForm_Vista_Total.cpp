/*
 * Shows the ViewPainter's small picture of the data and turns presses, drags and wheel turns on it
 * into a new centre or scale for the main view. The work goes in a circle: a changed size or
 * growth marks the picture as old and repaints the view, onMiniature notes a new picture, and
 * Repinta_Ventana_Miniatura, which runs after the view's paint, fits the window and places the
 * rectangle again. A tolerance and comparisons with the stored values bring that circle to rest.
 * The paint box is a child of the map's panel when docked, and of this window when floating.
 */
#include "frames/map/TForm_Vista_Total.h"

#include "canvas/IDC_VarnoGPS.h"
#include "document/TDatos_VarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/shell/Menus.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vcl/painting/SmoothShapes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/TopWindows.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/ViewPainter.h"
#include "view/WindowCallbacks.h"

namespace {

constexpr int kSmallest = 150, kUsual = 300, kLargest = 600;
constexpr int kDockedShare = 3;  // it covers at most that part of the map's width
// Compared with the sum of the changes in width and height, not with each of them.
constexpr int kRounding = 4;     // of sizes that count as the same
constexpr int kTinyRectangle = 14, kFinderRadius = 15;
constexpr double kWheelStep = 1.3, kFarOutside = 10000;
constexpr double kGrowthStep = 4, kLeastScale = 1e-6;
constexpr int kToolWindow = 4, kAlignClient = 5;

}  // namespace

TForm_Vista_Total::TForm_Vista_Total(TVisor_VarnoGPS& view, TControl& mapPanel)
    : view_(view), mapPanel_(mapPanel), size_(kUsual, kUsual) {
    HasDescription = false;
    DfmData.BorderStyle = kToolWindow;
    Create_wx();
    MakeUnobtrusive(*this, true);
    SetMinClientSize({kSmallest, kSmallest});
    SetMaxClientSize({kLargest, kLargest});
    OnResize.AddEvent_RunTime(UEventFuncts(&TForm_Vista_Total::FormResize, this));
    Bind(wxEVT_MOVE, &TForm_Vista_Total::DoOnMove, this);
    // Closing only switches it off, in the settings too. The event isn't skipped, so the toolkit
    // doesn't destroy the window and it can be shown again.
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent&) { Activa(false); });
    // The same condition as in ShowWhenWanted; the two must stay alike, or the painter's answer
    // won't match what is on the screen.
    view.Tool<ViewPainter>().isFormMiniaturaOn = [this] { return active_ && view_.idc.modo != MODE_3D; };
    // Only a note is made here. The fitting waits for Repinta_Ventana_Miniatura, since it may ask
    // for another repaint.
    view.Window().onMiniature = [this] { newPicture_ = true; };
}

// The view outlives this window, and both callbacks hold a pointer to it.
TForm_Vista_Total::~TForm_Vista_Total() {
    view_.Tool<ViewPainter>().isFormMiniaturaOn = nullptr;
    view_.Window().onMiniature = nullptr;
}

// ---- Its place and size

void TForm_Vista_Total::Activa(bool show) {
    Config->Vistas.Ver_Mapa_Miniatura = active_ = show;
    Caption = PtrIdiomaDef->DudazUZI[86];  // "Overview"
    // Showing goes the long way, with a new paint box and a new fit; hiding changes nothing but
    // the visibility.
    show ? Posiciona_Docked_o_Libre() : ShowWhenWanted();
    view_.Actu_Checks_Global();
}

void TForm_Vista_Total::MakePaintBox() {
    using Self = TForm_Vista_Total;
    // Made anew, because docking changes its parent. At the first call the pointer is null, which
    // delete allows.
    delete PaintBoxTotal;
    PaintBoxTotal = new TPaintBox;
    PaintBoxTotal->Parent = docked_ ? &mapPanel_ : this;
    if (!docked_) PaintBoxTotal->Align = kAlignClient;
    PaintBoxTotal->OnPaint.AddEvent_RunTime({&Self::PaintBoxTotalPaint, this});
    PaintBoxTotal->OnMouseDown.AddEvent_RunTime({&Self::PaintBoxTotalMouseDown, this});
    PaintBoxTotal->OnMouseMove.AddEvent_RunTime({&Self::PaintBoxTotalMouseMove, this});
    PaintBoxTotal->OnMouseUp.AddEvent_RunTime({&Self::PaintBoxTotalMouseUp, this});
    PaintBoxTotal->OnMouseLeave.AddEvent_RunTime({&Self::PaintBoxTotalMouseLeave, this});
    PaintBoxTotal->OnMouseWheel.AddEvent_RunTime({&Self::FormMouseWheel, this});
    PaintBoxTotal->OnContextPopup.AddEvent_RunTime({&Self::PaintBoxTotalContextPopup, this});
    if (docked_) RaiseAboveOpenGL(*PaintBoxTotal);
}

// The order matters: fitted_ is cleared so that a floating window is fitted once more, the paint
// box must exist before a docked FitToData places it, and the window needs its final size before
// it can be pulled into the screens.
void TForm_Vista_Total::Posiciona_Docked_o_Libre() {
    // When docked, ShowWhenWanted leaves the window itself alone, so it has to vanish here. And
    // while it is hidden, DoOnMove and FormResize ignore what the placing below causes.
    Hide();
    docked_ = Config->Vistas.Dock_Miniature;
    fitted_ = false;
    MakePaintBox();
    FitToData();
    const wxPoint stored(Config->Vistas.Pos_X_Mapa_Miniatura, Config->Vistas.Pos_Y_Mapa_Miniatura);
    if (!docked_) Move(PulledIntoScreens({stored, GetSize()}, *mapPanel_.Window()));
    RelayoutVCL();
    ShowWhenWanted();
    view_.Tool<ViewPainter>().miniatureOld = true;
    view_.Repaint();
}

void TForm_Vista_Total::ShowWhenWanted() {
    const bool wanted = active_ && view_.idc.modo != MODE_3D;
    if (docked_ && PaintBoxTotal) PaintBoxTotal->Show(wanted);
    // This runs after every paint of the view, so the window is touched only when its state is
    // wrong, and shown without taking the focus.
    if (!docked_ && wanted != IsShown()) wanted ? ShowWithoutActivating() : void(Hide());
}

// It takes the shape of the data. The floating window does so once: after that its size is the user's.
void TForm_Vista_Total::FitToData() {
    if (fitted_ && !docked_) return;
    // Docked, a map 750 wide gives a side of 250; one of 1200 would give 400 and is held at 300,
    // and one of 300 gets 150 rather than 100.
    const int side = docked_ ? std::clamp(mapPanel_.Width / kDockedShare, kSmallest, kUsual) : kUsual;
    TRectIG fitted, unused;
    view_.idc.Obten_Extension_Imagen();
    view_.idc.Calcula_Rect_Minatura({0, 0, side, side}, fitted, unused, unused);
    // Long, thin data keep a usable window: 300 by 40 becomes 300 by 150.
    const wxSize size(std::max(fitted.Ancho(), kSmallest), std::max(fitted.Alto(), kSmallest));
    const wxSize change = size - size_;
    // The first fit always counts. Later a change from 300 by 200 to 302 by 201 adds up to 3 and
    // is ignored, while 303 by 202 adds up to 5 and resizes. Without this margin, rounding could
    // ask for picture after picture.
    if (!std::exchange(fitted_, true) || std::abs(change.x) + std::abs(change.y) > kRounding) Resize(size);
    // The docked place is set even if the size stays, since the panel may have changed. For the
    // floating window size_ is already right, so FormResize sees no difference.
    docked_ ? Posiciona_Docked() : SetClientSize(size_);
}

void TForm_Vista_Total::Resize(const wxSize& size) {
    size_ = size;
    ViewPainter& painter = view_.Tool<ViewPainter>();
    painter.miniatureRect = {0, 0, size.x, size.y};
    painter.miniatureOld = true;
    view_.Repaint();
}

// What the picture shows beside the data, so that the view is a part of it. It changes in large steps.
double TForm_Vista_Total::GrowthForView() const {
    // The result is 1 for the data alone, a power of kGrowthStep when the view needs more room,
    // and 0 when so large a picture would reach beyond the area of all maps.
    const IDC_VarnoGPS& idc = view_.idc;
    TCjtoCharts& maps = view_.Datos().Mapas();
    TRectCoord allMaps;
    TRectIGd data, world;
    if (!idc.image_extent_coord.filled || !idc.cvar(idc.image_extent_coord, data)) return 1;
    if (maps.EsVacio() || !maps.Incre_Extremos(allMaps) || !idc.cvar(allMaps, world)) return 1;
    const double w = size_.x, h = size_.y;
    // View pixels for one pixel of the picture when the data just fit. The lower bound avoids a
    // division by zero for data that are a single point.
    const double scale = std::max({data.Ancho() / w, data.Alto() / h, kLeastScale});
    const TRectIG seen = idc.GetClientRect();
    const vector2D middle = data.Centro(), away = seen.Centro().vec2D() - middle;
    const double needed =
        std::max({seen.Ancho() / w, seen.Alto() / h, 2 * std::abs(away.x) / w, 2 * std::abs(away.y) / h}) /
        scale;
    if (needed < 1) return 1;
    // The view's far edge lies at its distance from the data's middle plus half its size; doubling
    // makes room for both. A need of 1.5 becomes 3 and gives 4, a need of 3 becomes 6 and gives
    // 16. Small moves thus mostly keep the picture.
    const double growth = std::pow(kGrowthStep, std::ceil(std::log(2 * needed) / std::log(kGrowthStep)));
    const vector2D corner = vector2D(w, h) * (scale * growth / 2);
    return world.Contains(middle - corner) && world.Contains(middle + corner) ? growth : 0;
}

// The picture stays while the pointer is over it: what it does next is meant for the places seen there.
void TForm_Vista_Total::FollowView() {
    if (!active_ || pointed_ || dragging_) return;
    ViewPainter& painter = view_.Tool<ViewPainter>();
    const double growth = GrowthForView();
    // The growth is stored even when nothing else follows. An unchanged one must end here, because
    // this runs after each paint and would otherwise ask for the next.
    if (std::exchange(painter.miniatureGrowth, growth) == growth) return;
    painter.miniatureOld = true;
    view_.Repaint();
}

// The credits of the maps stay in sight.
void TForm_Vista_Total::Posiciona_Docked() {
    const int bottom = mapPanel_.Height - view_.Tool<ViewPainter>().creditsHeight;
    // In a panel of 1000 by 700 with credits 20 high, a picture of 300 by 200 lies at 700, 480.
    PaintBoxTotal->SetSize(mapPanel_.Width - size_.x, bottom - size_.y, size_.x, size_.y);
}

void TForm_Vista_Total::FormMainMoved() {
    if (docked_ && active_) FitToData();
}

void TForm_Vista_Total::FormResize(TvclObject*) {
    // Passes on what the user does with the border; a size that FitToData has set equals size_ and
    // stops here.
    if (!docked_ && IsShown() && GetClientSize() != size_) Resize(GetClientSize());
}

void TForm_Vista_Total::DoOnMove(wxMoveEvent& e) {
    e.Skip();
    if (docked_ || !IsShown()) return;
    Config->Vistas.Pos_X_Mapa_Miniatura = GetPosition().x;
    Config->Vistas.Pos_Y_Mapa_Miniatura = GetPosition().y;
}

// ---- Painting

// Both views have one projection.
TRectIG TForm_Vista_Total::ViewRectangle() const {
    IDC_VarnoGPS* const small = view_.Tool<ViewPainter>().miniatureContext.get();
    // Larger than the picture on all sides, so that ShowsRectangle says no: nothing is drawn and
    // nothing can be dragged.
    if (!small || !small->Proyeccion() || view_.Visor2DVacio()) return {-1, -1, size_.x + 1, size_.y + 1};
    const TRectIG seen = view_.idc.GetClientRect();
    TRectIG rect;
    bool first = true;
    // All four corners go by way of the ground into the picture, and the rectangle grows around
    // them, whichever turns out to be the outermost.
    for (const int x : {seen.left, seen.right})
        for (const int y : {seen.top, seen.bottom}) {
            vector2D ground, pixel;
            view_.idc.zooms_cvar_inv({x, y}, ground);
            small->zooms_cvar(ground, pixel);
            // Limited before the conversion to whole pixels, which a corner very far outside could
            // overflow.
            const vector2D near(std::clamp(pixel.x, -kFarOutside, kFarOutside),
                                std::clamp(pixel.y, -kFarOutside, kFarOutside));
            rect.Crece_Incluyendo(TPointIG(near), std::exchange(first, false));
        }
    return rect;
}

bool TForm_Vista_Total::ShowsRectangle() const {
    // Hidden only if it is larger in both directions: in a picture of 300 by 200, a rectangle of
    // 400 by 150 still shows, one of 400 by 250 doesn't.
    return viewRect_.Ancho() <= size_.x || viewRect_.Alto() <= size_.y;
}

void TForm_Vista_Total::Repinta_Ventana_Miniatura() {
    ShowWhenWanted();
    if (!active_ || view_.idc.modo == MODE_3D) return;
    const bool newPicture = std::exchange(newPicture_, false);
    if (newPicture) FitToData();
    FollowView();
    // The exchange stands first so that viewRect_ is brought up to date even when a new picture
    // alone would call for painting.
    if (const TRectIG rect = ViewRectangle(); std::exchange(viewRect_, rect) != rect || newPicture)
        PaintBoxTotal->Invalidate();
}

void TForm_Vista_Total::PaintBoxTotalPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxTotal);
    const TRectIG all = dc.GetClientRect();
    dc.Clear(TColoresIG::White);
    SmoothShapes shapes(dc);
    TDibIGrasterizable& picture = view_.Tool<ViewPainter>().miniature;
    shapes.Picture(picture, {0, 0, picture.Width(), std::abs(picture.Height())}, true);
    if (ShowsRectangle()) {
        const TRectIG& r = viewRect_;
        dc.SetPen(TColoresIG::White);  // so that it shows on every map
        dc.Rectangle_Vacio({r.left - 1, r.top - 1, r.right + 1, r.bottom + 1});
        dc.SetPen(TColoresIG::LtRed);
        dc.Rectangle_Vacio(r);
        // A rectangle this narrow is easily missed, so a ring and lines from the picture's corners
        // lead the eye to it.
        if (r.Ancho() <= kTinyRectangle) {
            shapes.Ring(r.Centro().vec2D(), kFinderRadius, TColoresIG::LtRed);
            for (const bool right : {false, true})
                for (const bool below : {false, true})
                    shapes.Line(vector2D(right ? all.right : 0, below ? all.bottom : 0),
                                vector2D(right ? r.right : r.left, below ? r.bottom : r.top),
                                TColoresIG::LtRed);
        }
    }
    dc.SetPen(TColoresIG::Gray);
    if (docked_) dc.Rectangle_Vacio({0, 0, all.right - 1, all.bottom - 1});
}

// ---- The mouse

void TForm_Vista_Total::MoveView(const TPointIG& point, double scale) {
    IDC_VarnoGPS* const small = view_.Tool<ViewPainter>().miniatureContext.get();
    TPuntoCoord place;
    // Without a projection, or for a point that has no place on the ground, the view stays as it
    // is.
    if (!small || !small->Proyeccion() || !small->cvar_inv(point, place)) return;
    view_.idc.DesactivaTemp_ModoDesplaza_MovingMap(HOLD_Position);
    view_.idc.Posiciona_Centro_y_Escala(place, float(scale));
    view_.idc.Actualiza_Scrolls();
    view_.Invalidate(nullptr);
}

void TForm_Vista_Total::PaintBoxTotalMouseDown(TvclObject*, TMouseButton button, TShiftState, int x, int y) {
    dragging_ = button == MouseLeft && ShowsRectangle();
    if (!dragging_) return;
    const TRectIG& r = viewRect_;
    const bool inside = x >= r.left && x < r.right && y >= r.top && y < r.bottom;
    grip_ = inside ? TPointIG(r.Centro().x - x, r.Centro().y - y) : TPointIG(0, 0);
    MoveView({x, y}, view_.idc.Escala());
}

void TForm_Vista_Total::PaintBoxTotalMouseMove(TvclObject*, TShiftState, int x, int y) {
    // Stays set until the mouse leaves; FollowView then makes up for the growth it has held back.
    pointed_ = true;
    if (dragging_) MoveView(TPointIG(x, y) + grip_, view_.idc.Escala());
}

void TForm_Vista_Total::FormMouseWheel(TvclObject*, TShiftState, int turn, TPointIG& screen, bool& handled) {
    handled = true;
    const bool in = turn * Config->Vistas.Wheel_Scale >= 1;
    // The place under the pointer becomes the view's centre. One turn in and one out cancel each
    // other: a scale of 2 goes to 2.6 and back to 2.
    MoveView(PaintBoxTotal->ScreenToClientV(screen), view_.idc.Escala() * (in ? kWheelStep : 1 / kWheelStep));
}

void TForm_Vista_Total::PaintBoxTotalContextPopup(TvclObject*, const TPointIG& point, bool& handled) {
    handled = true;
    TVectorComandas menu;
    ObtenSubMenu_Boton(CMD_ShowAllData, "", menu);
    // The menu hangs on the paint box, which must live as long as it is open; that is why the
    // docking command only posts Posiciona_Docked_o_Libre, which deletes the box.
    ExecContextMenu(PaintBoxTotal, this, menu, point, &view_);
}
