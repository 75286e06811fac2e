// How a property table looks.
#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "elements/fields/FieldCatalogue.h"
#include "frames/properties/TPropertyTableZKV.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

// The three heights, kValueRoom and kPicture go through ScaledForText where they are used; the
// other sizes are taken as they are.
constexpr int kLineHeight = 22, kHeightWithButton = 24, kButtonHeight = 40;
constexpr int kIndent = 17, kMargin = 5, kFrameMargin = 15, kFrameSpace = 12, kEditRoom = 20, kValueRoom = 60,
              kCheckRoom = 30, kPicture = 36;
// The format flags of the Windows DrawText. With Measure nothing is drawn: the rectangle is only
// fitted to the text. NoAnd shows an "&" instead of underlining the next letter.
enum { Centred = 1, Middle = 4, Wrap = 0x10, Measure = 0x400, NoAnd = 0x800 };
constexpr TRectIG kNowhere(0, 0, 0, -10000);  // no point lies in it

// Groups and nested rows leave 17 for the arrow, a button none, the rest 5. PlaceParts and
// WrapName measure with the same indent that PaintButtons later takes off; if they differed, names
// would be cut or wrapped wrongly.
int Indent(const TPropertyItemZKV& item) {
    return item.hijo || item.nivel > 0 ? kIndent : item.button ? 0 : kMargin;
}

void Fill(IDC& dc, const TRectIG& r, const TColorIG& color) {
    dc.SetPen(color);
    dc.SetBrush(color);
    dc.Rectangle(r);
}

void Write(IDC& dc, const DString& text, const TRectIG& r, const TColorIG& color, int format) {
    // DrawTextA gets a copy, as it may change the rectangle, and the clipping keeps long text out
    // of the other column.
    TRectIG place = r;
    dc.SetTextColor(color);
    dc.PushClipRect(r);
    dc.DrawTextA(text, place, format | NoAnd);
    dc.PopClipRect();
}

// Into a square as high as the strip.
void Pinta_Celda(IDC& dc, const TPointIG& p, const TDibIG& strip, const TRectIG& cell) {
    if (strip.Height()) dc.StretchDIBits_Transparent({p, TSizeIG{cell.Ancho(), cell.Alto()}}, cell, strip);
}

// Of coordinates, or of a picture with its name behind it. Plain numbers are colours, which take any room.
int SampleWidth(IDC& dc, const DString& value) {
    // "255" gives 0 and so does an empty value, which therefore never reaches the test of its
    // first character. A value such as "43.2 N" is measured as it stands, "flag.bmp" as a name
    // with room for its picture.
    if (value.View().find_first_not_of("0123456789") == std::string_view::npos) return 0;
    if (Disdigit(value[0])) return dc.GetTextExtent(value).cx;
    return dc.GetTextExtent(TStringNomFitx(value).nom_fitx_sinext()).cx + ScaledForText(kPicture);
}

void PaintArrow(IDC& dc, const TPointIG& middle, bool open, const TColorIG& ink) {
    constexpr int kLong = 3, kShort = 2;
    // The open arrow points down. For the closed one x and y change places, which turns the tip
    // (0, 2) into (2, 0), so that it points right.
    const TPointIG down[] = {{-kLong, -kShort}, {kLong, -kShort}, {0, kShort}};
    TPointIG corners[std::size(down)];
    for (size_t i = 0; i < std::size(down); i++)
        corners[i] = open ? TPointIG(middle.x + down[i].x, middle.y + down[i].y)
                          : TPointIG(middle.x + down[i].y, middle.y + down[i].x);
    dc.SetPen(ink);
    dc.SetBrush(ink);
    dc.Polygon(corners, int(std::size(corners)), true);
}

}  // namespace

// What is known of a row while it is being painted. PlaceParts sets the places and both flags,
// PaintRow the colours; PaintButtons then narrows the name, so PaintName must come after it.
struct TPropertyTableZKV::Row {
    TRectIG nombre, valor;
    TColorIG background, ink, valueInk;
    bool twoLines = false;     // the value stands below the name
    bool wrappedName = false;  // beside the value
};

TColorIG TPropertyTableZKV::Color_Background() const { return SkinVarnoGPS[TSkinVarnoGPS::Background]; }

// Lays out and paints in one pass from top to bottom: each row says where the next begins. The
// rectangles left in the items fit this scroll position only.
void TPropertyTableZKV::Paint(IDC& dc) {
    SkinVarnoGPS.InitPropiedades();
    client_ = dc.GetClientRect();
    Fill(dc, client_, Color_Background());
    dc.SetBkMode(4);
    // Without groups the whole table is one frame. Otherwise PaintFrame opens one below each
    // expanded group.
    frame_ = maxLevel_ == 0;
    paintedScroll_ = scroll;
    int y = -scroll;
    frameY_ = y;
    if (frame_) y += kFrameSpace;
    for (TPropertyItemZKV& item : items_)
        if (Item_Visible(item)) PaintRow(dc, item, y);
    // The full height, whatever the position: with scroll at 100 and the last row ending at 500 it
    // is 600.
    content = scroll + y;
}

// One line, or the value below the name when they don't fit beside each other.
void TPropertyTableZKV::PlaceParts(IDC& dc, TPropertyItemZKV& item, int y, Row& f) const {
    const int line = ScaledForText(item.button           ? kButtonHeight
                                   : item.lineHeight > 0 ? item.lineHeight
                                   : item.deletable      ? kHeightWithButton
                                                         : kLineHeight);
    TRectIG& r = item.rowRect;
    r = {client_.left, y, client_.right, y + std::max(item.rowHeight, line)};
    if (frame_) r.Inflate(-kFrameMargin, 0);
    f.nombre = r;
    f.valor = kNowhere;
    // A group without a value has its name across the whole row.
    if (item.hijo && !item.valor.strlen()) return;

    f.valor = r;
    f.valor.left = divisor_ + 2;
    // Leaves room at the right for the edit symbol.
    f.valor.right -= kFrameMargin + (item.editable ? kEditRoom : 0);
    f.nombre.right = item.button ? f.valor.right : divisor_ - 2;
    if (item.button) return;

    const bool isText = !item.paint && !item.check;
    const DString text = item.title ? item.nombre : isText ? item.GetValue() : DString();
    dc.SetFont(valueFont_);
    TSizeIG side = dc.GetTextExtent(text);
    // A painted value has no text to measure, so the width of its sample takes the place of the
    // text's.
    if (item.paint) side.cx = SampleWidth(dc, item.shownText.strlen() ? item.shownText : item.valor);
    bool nameFits = true;
    if (!item.title && !splitterChosen_) {  // a long name takes what its value leaves free
        const int least = item.paint || (item.editable && text.strlen()) ? ScaledForText(kValueRoom)
                          : item.check || item.editable                  ? kCheckRoom
                                                                         : 0;
        const int needed = std::max(side.cx, least) + kMargin;
        dc.SetFont(item.hijo ? groupFont_ : nameFont_);
        // With a name column of 100, a name of 130 and an indent of 5, 40 are missing. If the
        // value column is 150 and the value needs 85, 65 are free and the name gets its 40. If the
        // value needs 135, only 15 are free and the name doesn't fit.
        const int missing = Indent(item) + dc.GetTextExtent(item.nombre).cx + kMargin - f.nombre.Ancho();
        const int more = std::clamp(f.valor.Ancho() - needed, 0, std::max(missing, 0));
        f.nombre.right += more;
        f.valor.left += more;
        nameFits = missing - kMargin <= more;
        if (item.paint && missing < 0) {  // and a sample, which can't be wrapped, what a short name leaves
            // A sample of 120 in a column of 100 takes 20 from a name that has 30 to spare.
            const int left = std::clamp(side.cx - f.valor.Ancho(), 0, -missing);
            f.nombre.right -= left;
            f.valor.left -= left;
        }
        if (!nameFits && !item.paint && !text.strlen()) {  // nothing could go below the name
            WrapName(dc, item, f);
            f.valor.bottom = r.bottom;
            return;
        }
        // The name was measured last; from here on it is the value's text again.
        dc.SetFont(valueFont_);
    }
    if (item.check) return;
    const int width = std::max(item.title ? f.valor.right - r.left : f.valor.Ancho(), 0);
    // Text higher than the row, or a row that rowHeight makes higher than one line, goes below the
    // name even if it is narrow enough. A sample stays beside it.
    const bool highEnough = item.paint || (side.cy <= r.Alto() && r.Alto() <= line);
    if (nameFits && side.cx <= width && highEnough) return;

    const int valueHeight = item.paint ? r.Alto() : line;
    f.twoLines = true;
    f.nombre = {r.left, y, f.valor.right, y + line};
    if (!nameFits && !item.title) {
        // Before the value is placed, since a wrapped name pushes it down. WrapName leaves its own
        // font set, hence the next line.
        WrapName(dc, item, f);
        dc.SetFont(valueFont_);
    }
    // A title has no value below it, so its own text is what gets measured and grows.
    TRectIG &body = item.title ? f.nombre : f.valor, measured;
    if (!item.title) body = {r.left, f.nombre.bottom, f.valor.right, f.nombre.bottom + valueHeight};
    measured = body;
    measured.left += Indent(item);
    if (text.strlen()) {
        dc.DrawTextA(text, measured, Wrap | Measure | NoAnd);
        body.bottom = measured.bottom + 10;
    }
    // PaintRow starts the next row at this bottom, so whatever grows here moves the following rows
    // down.
    r.bottom = std::max(r.bottom, body.bottom);
}

// A name that needs more than its line.
void TPropertyTableZKV::WrapName(IDC& dc, TPropertyItemZKV& item, Row& f) const {
    constexpr int kAround = 3;
    TRectIG measured = f.nombre;
    measured.left += Indent(item);
    dc.SetFont(item.hijo ? groupFont_ : nameFont_);
    // A name that fits on its line leaves everything as it was.
    if (dc.GetTextExtent(item.nombre).cx <= measured.Ancho()) return;
    dc.DrawTextA(item.nombre, measured, Wrap | Measure | NoAnd);
    f.wrappedName = true;
    // Reckoned before the top moves: a name at 0 that wraps to 34 gets a bottom of 40 and then a
    // top of 3, so 3 stay free on both sides.
    f.nombre.bottom = std::max(f.nombre.bottom, measured.bottom + 2 * kAround);
    f.nombre.top += kAround;
    item.rowRect.bottom = std::max(item.rowRect.bottom, f.nombre.bottom);
}

void TPropertyTableZKV::PaintRow(IDC& dc, TPropertyItemZKV& item, int& y) {
    using S = TSkinVarnoGPS;
    Row f;
    // Done for rows out of sight, too, as the rows after them and the height of the content depend
    // on it.
    PlaceParts(dc, item, y, f);
    y = item.rowRect.bottom;
    const TRectIG row = item.rowRect;
    // The item keeps a narrower row than the one filled with colour; PaintButtons puts the edit
    // symbol against this right edge.
    item.rowRect.right -= kFrameMargin;
    // Each zone is set again only when its part is painted, so nothing from an earlier painting
    // can still be hit.
    item.arrowRect = item.deleteRect = item.r_check = item.editRect = kNowhere;

    const bool chosen = &item == sel_ && !item.button;
    f.background = SkinVarnoGPS[chosen            ? S::MenuSelectedBackground
                                : &item == above_ ? S::BackgroundOver
                                : frame_          ? S::BackgroundWin
                                                  : S::Background];
    f.ink = f.valueInk = SkinVarnoGPS[chosen ? S::MenuSelectedText : S::TextWin];
    if (item.enlace && !chosen) f.valueInk = SkinVarnoGPS[S::TextLink];
    if (item.check && !item.editable && !chosen) f.ink = SkinVarnoGPS[S::TextFaint];

    if (row.bottom >= client_.top && row.top <= client_.bottom) {
        Fill(dc, row, f.background);
        PaintButtons(dc, item, f);
        PaintName(dc, item, f);
        if (!item.title) PaintValue(dc, item, f);
        if (&item == sel_ && focused) SkinVarnoGPS.PaintFocus(dc, row, S::TextWin);
    }
    item.valueRect = f.valor;
    // Also for rows out of sight, since it moves y and a frame may begin or end there.
    PaintFrame(dc, item, row, y);
}

bool TPropertyTableZKV::IsPressed(const TPropertyItemZKV& item, EZonasPropertyItem zone) const {
    return &item == sel_ && pressed_ == zone;
}

// What one can press in a row; the name gives way.
void TPropertyTableZKV::PaintButtons(IDC& dc, TPropertyItemZKV& item, Row& f) {
    const bool above = &item == above_;
    if (maxLevel_ > 0 && item.hijo) {
        const TDibIG& arrow = item.expandido ? SkinVarnoGPS.openArrow : SkinVarnoGPS.closedArrow;
        const int half = std::abs(arrow.Height()) / 2;
        const TPointIG middle(f.nombre.left - 1 + half, f.nombre.Centro().y);
        if (&item == sel_)  // the picture can't be seen on the colour of a selection
            PaintArrow(dc, middle, item.expandido, f.ink);
        else
            Pinta_Celda(dc, {middle.x - half, middle.y - half}, arrow, TSkinVarnoGPS::Cell(arrow, 0));
        // Taken before the indent comes off, so the zone starts at the left edge and is as high as
        // the name.
        item.arrowRect = f.nombre;
        item.arrowRect.right = f.nombre.left + kIndent;
    }
    const int indent = Indent(item);
    f.nombre.left += indent;
    // A value below the name begins where the name does.
    if (f.twoLines && !item.title) f.valor.left += indent;

    if (item.button) {
        f.nombre.Inflate(-2, -2);
        // The whole button is the zone for editing; the caption then gets a smaller place inside
        // it.
        item.editRect = f.nombre;
        (IsPressed(item, ZPI_Edit) ? SkinVarnoGPS.but_pressed : SkinVarnoGPS.but_normal)
            .Pinta(dc, f.nombre, false);
        f.nombre.Inflate(-5, -5);
    } else if (item.editable && !item.check && !item.hijo) {
        TRectIG cell;
        TSkinVarnoGPS::Rect_props_edit(cell, IsPressed(item, ZPI_Edit), above && zoneAbove_ == ZPI_Edit);
        const TPointIG p(item.rowRect.right - cell.Ancho(), item.rowRect.top + 1);
        item.editRect = {p, TSizeIG{cell.Ancho(), cell.Alto()}};
        Pinta_Celda(dc, p, SkinVarnoGPS.edit, cell);
    }
    if (item.deletable) {
        // The name now reaches across the row, so the delete button moves left, clear of the edit
        // symbol. A name ending at 300 gets the button from 240 to 260.
        if (f.twoLines) f.nombre.right -= 40;
        item.deleteRect = f.nombre;
        item.deleteRect.left = f.nombre.right -= 20;
        TRectIG button = item.deleteRect;
        // the plain one can't be seen on the colour of a selection
        const bool standsOut = &item == sel_ || (above && zoneAbove_ == ZPI_Delete);
        SkinVarnoGPS.Pinta_BotonCerrarX(dc, button,
                                        (standsOut ? 4 : 0) | (IsPressed(item, ZPI_Delete) ? 0x10 : 0));
    }
}

void TPropertyTableZKV::PaintName(IDC& dc, TPropertyItemZKV& item, Row& f) {
    if (item.title) {
        dc.SetFont(valueFont_);
        // A title has no value beside it and uses that room as well.
        f.nombre.right = std::max(f.nombre.right, f.valor.right);
        return Write(dc, item.nombre, f.nombre, f.ink, Wrap);
    }
    dc.SetFont(item.hijo ? groupFont_ : nameFont_);
    // Noted for use after the painting: the name is on one line and wider than its place.
    item.name_cut = !f.wrappedName && dc.GetTextExtent(item.nombre).cx > f.nombre.Ancho();
    Write(dc, item.nombre, f.nombre, f.ink, item.button ? Centred | Middle : f.wrappedName ? Wrap : Middle);
}

void TPropertyTableZKV::PaintValue(IDC& dc, TPropertyItemZKV& item, const Row& f) {
    // A group without a value has no place for one, and a button with a name shows just that.
    if (!item.hasValue || f.valor == kNowhere || (item.button && item.nombre.strlen())) return;
    if (item.check) {
        const TRectIG cell = TSkinVarnoGPS::Cell(SkinVarnoGPS.checks, item.check);
        const TPointIG p(f.valor.left + 10, f.valor.Centro().y - cell.Alto() / 2);
        item.r_check = {p, TSizeIG{cell.Ancho(), cell.Alto()}};
        if (&item == sel_) {  // an empty box can't be seen on the colour of a selection
            TRectIG inside = item.r_check;
            inside.Inflate(-2, -2);
            Fill(dc, inside, SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
        }
        Pinta_Celda(dc, p, SkinVarnoGPS.checks, cell);
    } else if (item.paint) {
        TRectIG r = f.valor;
        r.Inflate(0, -2);
        dc.SetFont(valueFont_);
        item.paint(item.campo, item.elemento, dc, r, f.background, f.valueInk);
        // The row's own painter may have changed the mode, and the rows after it count on this
        // one.
        dc.SetBkMode(4);
    } else {
        dc.SetFont(item.enlace ? linkFont_ : valueFont_);
        Write(dc, item.GetValue(), f.valor, f.valueInk, f.twoLines ? Wrap : Middle);
    }
}

// Rows that belong together have a frame around them, and lines between them.
void TPropertyTableZKV::PaintFrame(IDC& dc, const TPropertyItemZKV& item, const TRectIG& row, int& y) {
    // Outside a frame only an expanded group matters: it opens one below itself. If its row ends
    // at 100, the next begins at 112.
    if (!frame_) {
        if (!item.hijo || !item.expandido) return;
        frame_ = true;
        frameY_ = y;
        y += kFrameSpace;
    } else if (item.siguiente) {
        dc.SetPen(SkinVarnoGPS[TSkinVarnoGPS::MenuSeparator]);
        dc.Line(row.left, row.bottom - 1, row.right - 25, row.bottom - 1);
    } else {
        y += kFrameSpace;
        frame_ = false;
        // The frame can be painted only here, as its end isn't known before its last row. Opened
        // at 100 with the last row ending at 156, it moves y to 168 and is drawn from 103 to 165.
        SkinVarnoGPS.Section().Pinta(dc, {client_.left + 5, frameY_ + 3, client_.right - 5, y - 3}, true);
    }
}
