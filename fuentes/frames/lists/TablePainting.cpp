// How a table looks.
#include <algorithm>

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "frames/lists/TPropertyTable2D_ZKV.h"
#include "vcl/toolkit/DesktopTheme.h"

namespace {

using Skin = TSkinVarnoGPS;
constexpr int kMargin = 6, kArrowRoom = 14, kWidestFitted = 320;
constexpr int kFittedFirstRows = 30, kFittedBetween = 50, kFittedLastRows = 5;
constexpr int kTransparentText = 4, kLiteralAmpersand = 0x800;
constexpr int kOneLine = TextFormat::kMiddleVertical | kLiteralAmpersand;

// A column gets the width of its first and last rows, and of some between them.
int NextFitted(int row, int rows) {
    const int last = rows - kFittedLastRows;
    // The first 30 rows and the last 5 are taken one by one. Of 1000 rows, those between are taken
    // in steps of (995 - 30) / 50 = 19: after row 29 come 48, 67 and so on to 979, then 995 to
    // 999, which makes 85 cells for a column.
    if (row + 1 < kFittedFirstRows || row + 1 >= last) return row + 1;
    // The step is at least 1, or the loop in FitColumns would never end for tables with few rows
    // between. The limit makes the last rows begin exactly at their first one.
    return std::min(row + std::max((last - kFittedFirstRows) / kFittedBetween, 1), last);
}

void Fill(IDC& dc, const TRectIG& r, const TColorIG& colour) {
    // The pen gets the colour too, so that the rectangle has no outline of its own.
    dc.SetPen(colour);
    dc.SetBrush(colour);
    dc.Rectangle(r);
}

TColorIG Mixed(const TColorIG& base, const TColorIG& tint, int percent) {
    // Percent 0 gives the base and 100 the tint. From 255 towards 0 at 4 percent: 255 - 1020 / 100
    // = 245.
    const auto mix = [=](int a, int b) { return a + (b - a) * percent / 100; };
    return {mix(base.Red(), tint.Red()), mix(base.Green(), tint.Green()), mix(base.Blue(), tint.Blue())};
}

void PaintArrow(IDC& dc, const TPointIG& centre, int direction) {
    constexpr int kHalf = 4;
    // Direction 1 puts the base 2 below the centre and the tip 2 above, so the arrow points up; -1
    // turns it over.
    const int rise = direction * kHalf / 2;
    const TPointIG corners[] = {{centre.x - kHalf, centre.y + rise},
                                {centre.x + kHalf, centre.y + rise},
                                {centre.x, centre.y - rise}};
    dc.SetPen(SkinVarnoGPS[Skin::TextWin]);
    dc.SetBrush(SkinVarnoGPS[Skin::TextWin]);
    dc.Polygon(corners, 3, true);
}

void PaintPlus(IDC& dc, const TPointIG& centre) {
    const int arm = ScaledForText(5);
    Fill(dc, {centre.x - arm, centre.y - 1, centre.x + arm, centre.y + 1}, SkinVarnoGPS[Skin::TextWin]);
    Fill(dc, {centre.x - 1, centre.y - arm, centre.x + 1, centre.y + arm}, SkinVarnoGPS[Skin::TextWin]);
}

}  // namespace

void TPropertyTable2D_ZKV::Paint(IDC& dc) {
    const TRectIG all = dc.GetClientRect();
    dc.SetFont(PanelFont());
    dc.SetBkMode(kTransparentText);
    // Needs the font that was just set, as it measures texts, and comes before the rows and the
    // header, which place their cells by the widths.
    FitColumns(dc);
    Fill(dc, all, SkinVarnoGPS[Skin::BackgroundWin]);
    // One row more than fits whole, for the one that is cut off at the bottom.
    const int end = std::min(topRow_ + PageRows() + 1, RowCount());
    for (int row = topRow_; row < end; row++) PaintRow(dc, row);
    // After the rows, because the mark that shows where a dragged column would land runs down over
    // them.
    PaintHeader(dc);
}

void TPropertyTable2D_ZKV::FitColumns(IDC& dc) {
    for (int column = 0; column < ColumnCount(); column++) {
        // The measured width replaces kFitted, so a column is measured once, until someone sets it
        // to kFitted again.
        if (header[size_t(column)].width != kFitted) continue;
        // Room for the arrow is counted in unsorted columns as well, so a later sort doesn't cut
        // the title.
        int width = dc.GetTextExtent(header[size_t(column)].title).cx + kArrowRoom;
        for (int row = 0; row < RowCount(); row = NextFitted(row, RowCount())) {
            if (IsPicture(row, column)) continue;
            CellText cell;
            EvOnGetElementStr(row, column, cell);
            width = std::max(width, dc.GetTextExtent(cell.text).cx + kMargin);
        }
        header[size_t(column)].width = std::min(width + 2 * kMargin, ScaledForText(kWidestFitted));
    }
}

void TPropertyTable2D_ZKV::PaintRow(IDC& dc, int row) {
    constexpr int kStripe = 4, kGoing = 35, kCurrent = 18;  // percent
    const bool selected = selection.Contains(row);
    const TColorIG paper = SkinVarnoGPS[Skin::BackgroundWin];
    const TColorIG rowInk = SkinVarnoGPS[selected ? Skin::MenuSelectedText : Skin::TextWin];
    // The first that applies wins: a row about to be deleted shows its red even when selected, and
    // selection hides hovering. Otherwise odd rows get 4 percent of the ink and even rows none.
    const TColorIG rowPaper = IsGoing(row)         ? Mixed(paper, TColoresIG::LtRed, kGoing)
                              : selected           ? SkinVarnoGPS[Skin::MenuSelectedBackground]
                              : row == hovered.row ? SkinVarnoGPS[Skin::BackgroundOver]
                                                   : Mixed(paper, rowInk, row % 2 * kStripe);
    const int top = headerHeight_ + (row - topRow_) * rowHeight_;
    Fill(dc, {0, top, width_, top + rowHeight_}, rowPaper);

    for (int column = 0, x = -left_; column < ColumnCount() && x < width_; x += WidthOf(column++)) {
        const TRectIG r(x, top, x + WidthOf(column), top + rowHeight_);
        // Columns scrolled out on the left are passed over before their text is asked for; the
        // loop's condition ends it at the right side.
        if (r.right <= 0) continue;
        if (selected && current == Cell{column, row})
            Fill(dc, r, Mixed(rowPaper, TColoresIG::Black, kCurrent));
        TColorIG background = rowPaper, ink = rowInk;
        if (EvOnDrawElement(row, column, dc, r, background, ink)) continue;
        // In a selected row the cell's own colours are ignored, here and for the ink, so that the
        // text stays readable on the selection's background.
        if (!selected && !(background == rowPaper)) Fill(dc, r, background);
        PaintText(dc, row, column, r, selected ? rowInk : ink, selected);
    }
}

void TPropertyTable2D_ZKV::PaintText(IDC& dc, int row, int column, const TRectIG& r, const TColorIG& ink,
                                     bool selected) {
    CellText cell;
    EvOnGetElementStr(row, column, cell);
    TRectIG room(r.left + kMargin, r.top, r.right - kMargin, r.bottom);
    if (!cell.text.strlen() || room.Ancho() <= 0) return;
    const bool atRight = header[size_t(column)].atRight;
    if (cell.matchStart >= 0) {
        const auto widthTo = [&](int end) {
            return end ? dc.GetTextExtent(cell.text.SubString(0, end)).cx : 0;
        };
        // The mark has to start where DrawTextA will put the text. In a room from 6 to 94, a text
        // 40 wide at the right begins at 54, and a match from 10 to 20 within it is marked from 64
        // to 74. Text too long for the room counts from its left.
        const int left = atRight ? std::max(room.right - widthTo(cell.text.strlen()), room.left) : room.left;
        const TRectIG mark(std::min(left + widthTo(cell.matchStart), room.right), r.top + 2,
                           std::min(left + widthTo(cell.matchEnd), room.right), r.bottom - 2);
        // Painted before the text, whose background is transparent. Selected rows and dark skins
        // get the dark shade.
        Fill(dc, mark, selected || SkinVarnoGPS.IsDark() ? TColorIG(140, 105, 0) : TColorIG(255, 230, 110));
    }
    dc.SetTextColor(ink);
    dc.DrawTextA(cell.text, room, kOneLine | (atRight ? TextFormat::kRight : 0));
}

void TPropertyTable2D_ZKV::PaintHeading(IDC& dc, int column) {
    const TRectIG r = CellRect(column, kHeaderRow);
    if (r.right <= 0 || r.left >= width_) return;
    const bool moving = press_.zone == Zone::Header && press_.moved;
    // During a drag the heading that was picked up stays lit, and not the one under the mouse.
    if (moving ? column == press_.cell.column : hovered == Cell{column, kHeaderRow} && zone_ == Zone::Header)
        Fill(dc, r, SkinVarnoGPS[Skin::BackgroundOver]);

    TRectIG room(r.left + kMargin, r.top, r.right - kMargin, r.bottom);
    if (column == sortedColumn) {
        room.right -= kArrowRoom;
        PaintArrow(dc, {r.right - kMargin - kArrowRoom / 3, r.Centro().y}, sortDirection);
    }
    const Column& heading = header[size_t(column)];
    dc.SetTextColor(SkinVarnoGPS[Skin::TextWin]);
    if (room.Ancho() > 0)
        dc.DrawTextA(heading.title, room, kOneLine | (heading.atRight ? TextFormat::kRight : 0));
    Fill(dc, {r.right - 1, r.top + 3, r.right, r.bottom - 3}, SkinVarnoGPS[Skin::MenuSeparator]);

    // While a heading is dragged, MouseMove keeps the target in hovered.column. Only that column
    // draws the mark, and none is drawn over the dragged one, where a release changes nothing.
    if (!moving || column != hovered.column || column == press_.cell.column) return;
    // Dragged to the left, the column lands before the target; dragged to the right, behind it.
    const int x = column < press_.cell.column ? r.left : r.right - 2;  // where it would land
    Fill(dc, {x, 0, x + 2, height_}, SkinVarnoGPS[Skin::MenuSelectedBackground]);
}

void TPropertyTable2D_ZKV::PaintHeader(IDC& dc) {
    Fill(dc, {0, 0, width_, headerHeight_}, SkinVarnoGPS[Skin::Background]);
    for (int column = 0; column < ColumnCount(); column++) PaintHeading(dc, column);
    if (canChooseColumns) {
        const bool pointed = hovered.row == kHeaderRow && zone_ == Zone::ChooseColumns;
        // Painted after the headings, to cover those that reach under it.
        Fill(dc, ChooserRect(), SkinVarnoGPS[pointed ? Skin::BackgroundOver : Skin::Background]);
        PaintPlus(dc, ChooserRect().Centro());
    }
    Fill(dc, {0, headerHeight_ - 1, width_, headerHeight_}, SkinVarnoGPS[Skin::MenuSeparator]);
}
