/*
 * Shows a small window with an enlarged piece of the map and a cross at its centre. Activa turns
 * it on or off, and Actu_Vistas records the pointer's position and keeps the window beside it.
 * Crea_Vista_Lupa copies the pixels around that point from the map's finished picture into cut_,
 * which PaintBoxLupaPaint later stretches over the window. Painting therefore never touches the
 * map itself, and a repaint alone shows the same cut again.
 */
#include "frames/map/TForm_Lupa.h"

#include <GL/gl.h>
#include <wx/display.h>

#include "base/TRegistroUsuario.h"
#include "drawing/IDCPaintBox.h"
#include "drawing/software/TRasterizerZKV.h"
#include "settings/TConfig.h"
#include "vcl/controls/PopupMenus.h"
#include "vcl/painting/SmoothShapes.h"
#include "vcl/painting/TPaintBox.h"
#include "vcl/toolkit/TopWindows.h"

namespace {

constexpr int kSide = 224, kFromPointer = 10, kCrossArm = 7, kCrossGap = 2;
constexpr int kFactor = 2, kPrototypeFactor = 4;
constexpr int kGreyOutside = 0x80;
constexpr TColorIG kRim(0x40, 0x52, 0x5E);

// Copies a part of the map's picture, its first pixel to `at` of the cut.
void CopyPart(IDC& map, const TRectIG& part, TDibIG& cut, const TPointIG& at) {
    const int width = part.Ancho(), height = part.Alto();
    const auto row = [&](int y) { return reinterpret_cast<uint32_t*>(cut.mem->Row(at.y + y)) + at.x; };
    if (map.InOpenGL()) {
        std::vector<uint32_t> upsideDown(size_t(width) * height);
        // OpenGL counts rows from the bottom: in a map 600 high, a part whose bottom is 200 is
        // read from row 400. The rows arrive lowest first, so the loop below turns them over.
        glReadPixels(part.left, int(map.height) - part.bottom, width, height, GL_BGRA, GL_UNSIGNED_BYTE,
                     upsideDown.data());
        for (int y = 0; y < height; y++)
            std::copy_n(&upsideDown[size_t(height - 1 - y) * width], width, row(y));
        return;
    }
    const TRasterizerZKV16s* from = map.rasterizer ? map.rasterizer : map.last_rasterizer;
    // The last picture may be absent or smaller than the part asked for; then nothing is copied
    // and the cut stays grey.
    if (!from || part.bottom > from->height || part.right > from->width) return;
    for (int y = 0; y < height; y++)
        std::copy_n(from->pixels + int64_t{part.top + y} * from->stride + part.left, width, row(y));
}

}  // namespace

TForm_Lupa::TForm_Lupa(TPaintBox& map)
    : map_(map),
      pixels_(Registro.EsModoProto()),
      factor_(Registro.EsModoProto() ? kPrototypeFactor : kFactor) {
    DfmData.BorderStyle = 0;  // none
    Create_wx();
    SetClientSize(kSide, kSide);
    MenuPixels->Visible = Registro.EsModoProto();
    MenuPixels->Checked = pixels_;
}

void TForm_Lupa::DeclareControls() {
    Find(PaintBoxLupa, "PaintBoxLupa");
    Find(MenuPixels, "MenuPixels");
    DeclareEventVCL(&TForm_Lupa::PaintBoxLupaPaint, "TForm_Lupa::PaintBoxLupaPaint");
    DeclareEventVCL(&TForm_Lupa::MenuPixelsClick, "TForm_Lupa::MenuPixelsClick");
}

void TForm_Lupa::Activa(bool show) {
    active_ = show;
    // Drops a freeze left from earlier use before the window is placed.
    Freeze(false);
    if (!show) return void(Hide());
    const wxPoint pointer = wxGetMousePosition();
    if (map_.GetScreenRect().Contains(pointer))
        return void(Actu_Vistas(map_.ScreenToClientV({pointer.x, pointer.y})));
    // With the pointer off the map, the middle of the map is magnified and the window goes to its
    // stored position.
    const wxSize middle = map_.GetClientSize() * map_.PointsPerUnit() / 2;
    point_ = {middle.x, middle.y};
    MoveOntoMap({Config->Vistas.Pos_X_Lupa, Config->Vistas.Pos_Y_Lupa});
    ShowWithoutActivating();
}

// Away from the pointer it covers no panel.
void TForm_Lupa::MoveOntoMap(const wxPoint& wanted) {
    const wxRect map = map_.GetScreenRect();
    const auto within = [](int at, int start, int length) {
        // std::clamp needs its limits in order. On a map 150 wide starting at 100 the upper limit
        // would be 26, so max raises it to 100 and the window sits at the map's edge.
        return std::clamp(at, start, std::max(start, start + length - kSide));
    };
    Move(within(wanted.x, map.x, map.width), within(wanted.y, map.y, map.height));
}

void TForm_Lupa::Freeze(bool frozen) {
    MakeUnobtrusive(*this, frozen_ = frozen);
    if (frozen && active_ && !IsShown()) ShowWithoutActivating();  // the way to the menu leads off the map
}

bool TForm_Lupa::Actu_Vistas(const TPointIG& pointer) {
    if (!Follows()) return false;
    point_ = pointer;
    const TPointIG screen = map_.ClientToScreenV(pointer);
    const wxRect area = wxDisplay(&map_).GetClientArea();
    const auto beside = [](int at, int end) {
        // Goes to the far side of the pointer when there is no room. With the end at 1919, pointer
        // 1600 gives 1610, while 1700 would reach 1934 and so gives 1466. Either way the window
        // doesn't cover the pointer.
        return at + kFromPointer + kSide <= end ? at + kFromPointer : at - kFromPointer - kSide;
    };
    Move(beside(screen.x, area.GetRight()), beside(screen.y, area.GetBottom()));
    if (!IsShown()) ShowWithoutActivating();
    return true;
}

void TForm_Lupa::PointerLeft() {
    if (Follows()) Hide();
}

void TForm_Lupa::Crea_Vista_Lupa(IDC& map) {
    // The piece is smaller than the window by the factor: at one pixel per unit, 224 / 2 copies
    // 112 pixels a side, and a factor of 4 copies 56.
    const int side = kSide * map_.PointsPerUnit() / factor_;
    if (!IsShown() || !cut_.Crea(side, side)) return;
    if (Follows() && !map_.GetScreenRect().Contains(wxGetMousePosition())) MoveOntoMap(GetPosition());
    // Must come before the copy: whatever lies beyond the map's edge keeps this grey.
    cut_.SetAllBytes8(kGreyOutside);
    const TPointIG corner(point_.x - side / 2, point_.y - side / 2);
    TRectIG part(corner, TSizeIG{side, side});
    part.ClipWith(map.GetClientRect());
    // Clipping shifts where the copy starts. With point_.x at 20 and a side of 112 the corner is
    // at -36, so a part clipped to 0 goes in from column 36.
    if (part.Ancho() > 0 && part.Alto() > 0)
        CopyPart(map, part, cut_, {part.left - corner.x, part.top - corner.y});
    PaintBoxLupa->Invalidate();
}

void TForm_Lupa::PaintBoxLupaPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxLupa);
    const TRectIG all = dc.GetClientRect();
    SmoothShapes shapes(dc);
    shapes.Picture(cut_, all, !pixels_);
    const vector2D centre = all.Centro().vec2D() + vector2D(0.5, 0.5);
    for (const vector2D& arm : {vector2D(1, 0), vector2D(-1, 0), vector2D(0, 1), vector2D(0, -1)}) {
        // Each arm runs from 3 to 7 off the centre, leaving the magnified point visible. The wide
        // white line goes first so that it borders the red one on dark ground.
        shapes.Line(centre + arm * (kCrossGap + 1), centre + arm * kCrossArm, TColoresIG::White, 3);
        shapes.Line(centre + arm * (kCrossGap + 1), centre + arm * kCrossArm, TColoresIG::LtRed);
    }
    dc.SetPen(kRim);
    dc.Rectangle_Vacio({0, 0, all.right - 1, all.bottom - 1});
    dc.SetPen(TColoresIG::White);
    dc.Rectangle_Vacio({1, 1, all.right - 2, all.bottom - 2});
}

void TForm_Lupa::MenuPixelsClick(TvclObject*) {
    // Only the way of drawing changes, so cut_ is still good and a repaint is enough.
    MenuPixels->Checked = pixels_ = !pixels_;
    PaintBoxLupa->Invalidate();
}
