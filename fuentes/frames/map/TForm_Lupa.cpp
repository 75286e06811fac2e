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

// A row of the map's picture, from `x` on.
void ReadRow(IDC& map, int x, int y, int count, uint32_t* pixels) {
    if (map.EnOpenGL()) return glReadPixels(x, int(map.height) - 1 - y, count, 1, GL_BGRA, GL_UNSIGNED_BYTE, pixels);
    const TRasterizerZKV16s* from = map.rasterizer ? map.rasterizer : map.last_rasterizer;
    if (from && y < from->height && x + count <= from->width)
        std::copy_n(from->pixels + int64_t{y} * from->stride + x, count, pixels);
}

}  // namespace

TForm_Lupa::TForm_Lupa(TPaintBox& map)
    : map_(map), pixels_(Registro.EsModoProto()), factor_(Registro.EsModoProto() ? kPrototypeFactor : kFactor) {
    DatosDFM.BorderStyle = 0;  // none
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
    Freeze(false);
    if (!show) return void(Hide());
    const wxPoint pointer = wxGetMousePosition();
    if (map_.GetScreenRect().Contains(pointer)) return void(Actu_Vistas(map_.ScreenToClientV({pointer.x, pointer.y})));
    const wxSize middle = map_.GetClientSize() * map_.PointsPerUnit() / 2;
    point_ = {middle.x, middle.y};
    const wxPoint stored(Config->Vistas.Pos_X_Lupa, Config->Vistas.Pos_Y_Lupa);
    Move(PulledIntoScreens({stored, GetSize()}, map_));
    ShowWithoutActivating();
}

void TForm_Lupa::Freeze(bool frozen) { MakeUnobtrusive(*this, frozen_ = frozen); }

bool TForm_Lupa::Actu_Vistas(const TPointIG& pointer) {
    if (!Follows()) return false;
    point_ = pointer;
    const TPointIG screen = map_.ClientToScreenV(pointer);
    const wxRect area = wxDisplay(&map_).GetClientArea();
    const auto beside = [](int at, int end) { return at + kFromPointer + kSide <= end ? at + kFromPointer : at - kFromPointer - kSide; };
    Move(beside(screen.x, area.GetRight()), beside(screen.y, area.GetBottom()));
    if (!IsShown()) ShowWithoutActivating();
    return true;
}

void TForm_Lupa::PointerLeft() {
    if (Follows()) Hide();
}

void TForm_Lupa::Crea_Vista_Lupa(IDC& map) {
    const int side = kSide * map_.PointsPerUnit() / factor_;
    if (!IsShown() || !cut_.Crea(side, side)) return;
    cut_.SetAllBytes8(kGreyOutside);
    const TPointIG corner(point_.x - side / 2, point_.y - side / 2);
    const int left = std::max(corner.x, 0), right = std::min(corner.x + side, int(map.width));
    for (int y = std::max(corner.y, 0); left < right && y < std::min(corner.y + side, int(map.height)); y++)
        ReadRow(map, left, y, right - left, reinterpret_cast<uint32_t*>(cut_.mem->Row(y - corner.y)) + left - corner.x);
    PaintBoxLupa->Invalidate();
}

void TForm_Lupa::PaintBoxLupaPaint(TvclObject*) {
    IDCPaintBox dc(PaintBoxLupa);
    const TRectIG all = dc.GetClientRect();
    SmoothShapes shapes(dc);
    shapes.Picture(cut_, all, !pixels_);
    const vector2D centre = all.Centro().vec2D() + vector2D(0.5, 0.5);
    for (const vector2D& arm : {vector2D(1, 0), vector2D(-1, 0), vector2D(0, 1), vector2D(0, -1)}) {
        shapes.Line(centre + arm * (kCrossGap + 1), centre + arm * kCrossArm, TColoresIG::White, 3);
        shapes.Line(centre + arm * (kCrossGap + 1), centre + arm * kCrossArm, TColoresIG::LtRed);
    }
    dc.SetPen(kRim);
    dc.Rectangle_Vacio({0, 0, all.right - 1, all.bottom - 1});
    dc.SetPen(TColoresIG::White);
    dc.Rectangle_Vacio({1, 1, all.right - 2, all.bottom - 2});
}

void TForm_Lupa::MenuPixelsClick(TvclObject*) {
    MenuPixels->Checked = pixels_ = !pixels_;
    PaintBoxLupa->Invalidate();
}
