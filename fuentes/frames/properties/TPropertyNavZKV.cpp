/*
 * Draws a title centred between two arrow buttons and turns mouse events into a step of -1, 0 or
 * 1. Paint works out the arrows' rectangles and BuscaZonaXY tests the mouse against them, so hits
 * follow the last painting that had a name. The mouse methods keep the pressed zone and the one
 * under the mouse, from which Pinta_Flecha picks each arrow's picture. SetNav must come before
 * Paint for the count and the end stops to be right.
 */
#include "frames/properties/TPropertyNavZKV.h"

#include "base/TStringNomFitx.h"
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/text/ShortName.h"

TPropertyNavZKV::TPropertyNavZKV() {
    nameFont_.Create("Tahoma", 15, 1, true);
    textFont_.Create("Tahoma", 15, 1, false);
}

void TPropertyNavZKV::SetNav(int index, int number) {
    index_ = index;
    number_ = number;
    first_ = index == 1;
    last_ = index == number;
}

// The rectangles of the last painting stay, but a count of 0 makes BuscaZonaXY answer Outside
// everywhere.
void TPropertyNavZKV::Clear() {
    nombre = "";
    number_ = pressed_ = above_ = 0;
    buttonDown_ = false;
}

void TPropertyNavZKV::Pinta_Flecha(IDC& dc, const TRectIG& r, EZone zone, bool disabled) const {
    TRectIG cell;
    TSkinVarnoGPS::Rect_props_arrows_nav(cell, zone == Right, pressed_ == zone, above_ == zone, disabled);
    if (cell.Alto()) dc.StretchDIBits_Transparent(r, cell, SkinVarnoGPS.navArrows);
}

void TPropertyNavZKV::Paint(IDC& dc) {
    SkinVarnoGPS.InitPropiedades();
    const TRectIG r = dc.GetClientRect();
    const TColorIG background = SkinVarnoGPS[TSkinVarnoGPS::Background];
    dc.SetPen(background);
    dc.SetBrush(background);
    dc.Rectangle(r);
    dc.SetBkMode(4);
    if (!nombre.strlen()) return;

    DString count;
    if (number_ > 1) count << "  (" << index_ << "/" << number_ << ")";
    dc.SetFont(nameFont_);
    const TSizeIG side = dc.GetTextExtent(DString(nombre) << count);
    TRectIG text = r;
    // Both sizes are rounded to even numbers: a width of 100 or 101 becomes 102, a height of 15
    // becomes 16.
    text.Resize_Center((side.cx + 2) & ~1, (side.cy + 1) & ~1);

    const int arrow = std::abs(SkinVarnoGPS.navArrows.Height()), y = r.Centro().y - arrow / 2;
    leftRect_ = {r.left + 10, y, r.left + 10 + arrow, y + arrow};
    rightRect_ = {r.right - 10 - arrow, y, r.right - 10, y + arrow};
    // Keeps the title 4 pixels off the arrows. In a bar 300 wide with arrows of 16, the text lies
    // between 30 and 270 at most.
    text.left = std::max(text.left, leftRect_.right + 4);
    text.right = std::min(text.right, rightRect_.left - 4);
    TRectIG frame = text;
    frame.Inflate(8, 2);
    SkinVarnoGPS.Section().Pinta(dc, frame, false);

    const TStringNomFitx file(nombre);
    const DString extension = file.extension();
    DString withoutExt = nombre;
    // The 1 is for the dot: "track.gpx" has 9 characters and gives 9 - 3 - 1 = 5, "track".
    if (extension.strlen()) withoutExt = nombre.SubString(0, nombre.strlen() - extension.strlen() - 1);
    dc.PushClipRect(text);
    // Writes one piece and moves text.left to its end, so the next piece follows on; the order of
    // the calls is the order on screen.
    const auto write = [&](const DString& t, const TFontIG& f, const TColorIG& color, int right) {
        dc.SetFont(f);
        dc.SetTextColor(color);
        const int end = std::min(text.left + dc.GetTextExtent(t).cx, right);
        TRectIG place(text.left, text.top, std::min(end + 1, right), text.bottom);
        if (t.strlen() && end > text.left) dc.DrawTextA(t, place, 0x800);
        text.left = std::max(text.left, end);
    };
    dc.SetFont(textFont_);
    const int nameEnd = text.right - dc.GetTextExtent(count).cx;  // a long name is cut, not the count
    const int extensionWidth = extension.strlen() ? dc.GetTextExtent(DString(".") << extension).cx : 0;
    dc.SetFont(nameFont_);
    // Room for the extension is set aside first, so that shortening hits the name before it.
    withoutExt = ShortName(dc, withoutExt, nameEnd - text.left - extensionWidth);
    const TColorIG ink = SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    write(withoutExt, nameFont_, ink, nameEnd);
    if (extension.strlen()) write(DString(".") << extension, textFont_, ink, nameEnd);
    write(count, textFont_, SkinVarnoGPS[TSkinVarnoGPS::TextFaint], text.right);
    dc.PopClipRect();

    Pinta_Flecha(dc, leftRect_, Left, number_ < 2 || first_);
    Pinta_Flecha(dc, rightRect_, Right, number_ < 2 || last_);
}

TPropertyNavZKV::EZone TPropertyNavZKV::BuscaZonaXY(const TPointIG& p) const {
    const auto inside = [&](const TRectIG& r) {
        return p.x >= r.left && p.x <= r.right && p.y >= r.top && p.y <= r.bottom;
    };
    if (number_ == 0) return Outside;
    if (inside(leftRect_)) return first_ ? Disabled : Left;
    if (inside(rightRect_)) return last_ ? Disabled : Right;
    return Outside;
}

bool TPropertyNavZKV::MouseDown(const TPointIG& p) {
    pressed_ = BuscaZonaXY(p);
    above_ = 0;
    buttonDown_ = true;
    return true;
}

bool TPropertyNavZKV::MouseMove(const TPointIG& p) {
    if (buttonDown_) return false;
    const int zone = BuscaZonaXY(p);
    return std::exchange(above_, zone) != zone;
}

// A step needs press and release on the same live arrow: pressing Left and letting go on Right
// gives 0, and so does a click on a disabled arrow.
bool TPropertyNavZKV::MouseUp(const TPointIG& p, int& step) {
    const int zone = BuscaZonaXY(p);
    step = !buttonDown_ || zone != pressed_ ? 0 : zone == Left ? -1 : zone == Right ? 1 : 0;
    above_ = zone;
    pressed_ = 0;
    buttonDown_ = false;
    return true;
}

bool TPropertyNavZKV::MouseLeave() {
    pressed_ = above_ = 0;
    buttonDown_ = false;
    return true;
}
