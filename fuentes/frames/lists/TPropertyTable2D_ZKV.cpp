// Where the cells of a table stand, and what mouse and keys do. How it looks is in TablePainting.cpp.
#include "frames/lists/TPropertyTable2D_ZKV.h"

#include <algorithm>
#include <cstdlib>

#include "commands/Keys.h"

namespace {

// The values run on from 33, so End is 35 and Down is 40. KeyArrow compares them with the key once
// its Shift and Ctrl bits are off.
enum Key { PageUp = 33, PageDown, End, Home, Left, Up, Right, Down };
constexpr int kBorderReach = 4, kDragThreshold = 6, kWheelStep = 120, kRowsAStep = 3;

}  // namespace

// ---- Places

// The current row stays in sight.
void TPropertyTable2D_ZKV::Resize(int width, int height) {
    // Asked before the height changes, since PageRows depends on it. A current row that was
    // already scrolled out of sight stays out, so resizing doesn't pull the table back to it.
    const bool seen = current.row >= topRow_ && current.row < topRow_ + PageRows();
    width_ = width;
    height_ = height;
    ScrollTo(topRow_, left_);
    if (seen) ShowRow(current.row);
}

int TPropertyTable2D_ZKV::TotalWidth() const {
    // The square that chooses columns covers the right end of the header. Its width is added so
    // that the last heading can be scrolled out from under it.
    int width = canChooseColumns ? headerHeight_ : 0;
    for (int column = 0; column < ColumnCount(); column++) width += WidthOf(column);
    return width;
}

// A row that is cut off at the bottom doesn't count: with a height of 210, a header of 24 and rows
// of 22 this gives 186 / 22 = 8. The minimum of 1 keeps PageUp and PageDown moving in a tiny
// table.
int TPropertyTable2D_ZKV::PageRows() const { return std::max((height_ - headerHeight_) / rowHeight_, 1); }

void TPropertyTable2D_ZKV::ScrollTo(int topRow, int leftOffset) {
    // The inner maximum keeps the upper limit from falling below 0 when all rows fit, as clamp
    // needs its limits in order.
    topRow_ = std::clamp(topRow, 0, std::max(RowCount() - PageRows(), 0));
    left_ = std::clamp(leftOffset, 0, std::max(TotalWidth() - width_, 0));
}

void TPropertyTable2D_ZKV::ShowRow(int row) {
    // Scrolls by the least that shows the row whole. With 8 rows a page, row 20 allows a top row
    // from 13 to 20: a top row of 5 becomes 13, one of 15 stays. Negative rows, as kNoRow, are
    // passed over.
    if (row >= 0) ScrollTo(std::clamp(topRow_, row - PageRows() + 1, row), left_);
}

TRectIG TPropertyTable2D_ZKV::CellRect(int column, int row) const {
    int x = -left_;
    for (int before = 0; before < column; before++) x += WidthOf(before);
    if (row == kHeaderRow) return {TPointIG(x, 0), TSizeIG{WidthOf(column), headerHeight_}};
    return {TPointIG(x, headerHeight_ + (row - topRow_) * rowHeight_), TSizeIG{WidthOf(column), rowHeight_}};
}

TRectIG TPropertyTable2D_ZKV::ChooserRect() const {
    return {width_ - headerHeight_, 0, width_, headerHeight_};
}

int TPropertyTable2D_ZKV::ColumnAt(int x) const {
    int column = 0;
    // The loop stops at the last column, so a place to the right of the table gives that one, and
    // a place left of it gives column 0. Callers that need a true hit compare with the column's
    // right edge, and check for an empty header first.
    for (x += left_; column + 1 < ColumnCount() && x >= WidthOf(column); column++) x -= WidthOf(column);
    return column;
}

TPropertyTable2D_ZKV::Zone TPropertyTable2D_ZKV::MousePosToCellPos(const TPointIG& p, Cell& cell) const {
    cell = {};
    if (p.x < 0 || p.y < 0 || p.x >= width_ || p.y >= height_) return Zone::Nothing;
    if (p.y >= headerHeight_) {
        const int row = topRow_ + (p.y - headerHeight_) / rowHeight_;
        if (header.empty() || row >= RowCount()) return Zone::Nothing;
        cell = {ColumnAt(p.x), row};
        return Zone::Data;
    }
    cell.row = kHeaderRow;
    // Tested before the headings, because the square is painted over them.
    if (canChooseColumns && p.x >= ChooserRect().left) return Zone::ChooseColumns;
    if (header.empty()) return Zone::Nothing;
    // Looking a little to the left finds the column whose right edge is near, also from the next
    // column's side. If column 0 ends at 100, x = 103 looks at 99, finds column 0 and is 3 away:
    // its border.
    cell.column = ColumnAt(p.x - kBorderReach);
    if (std::abs(CellRect(cell.column, kHeaderRow).right - p.x) <= kBorderReach) return Zone::ColumnBorder;
    cell.column = ColumnAt(p.x);
    if (p.x < CellRect(cell.column, kHeaderRow).right) return Zone::Header;
    cell.column = -1;
    return Zone::Nothing;
}

// ---- Selecting

void TPropertyTable2D_ZKV::MoveTo(int row, bool extend, bool keep) {
    if (!RowCount()) return;
    current.row = std::clamp(row, 0, RowCount() - 1);
    // An extended selection keeps its anchor, so repeated Shift steps grow or shrink one range. An
    // anchor that was never set, or lies beyond rows that have gone, starts anew at the current
    // row.
    if (!extend || anchor_ < 0 || anchor_ >= RowCount()) anchor_ = current.row;
    if (!keep) selection.Clear();
    // The end is exclusive: anchor 7 and current row 3 add the range 3 to 8.
    selection.Add(std::min(anchor_, current.row), std::max(anchor_, current.row) + 1);
    ShowRow(current.row);
}

void TPropertyTable2D_ZKV::SelectRow(int row) { MoveTo(row, false, false); }

void TPropertyTable2D_ZKV::MoveToColumn(int column) {
    if (header.empty()) return;
    current.column = std::clamp(column, 0, ColumnCount() - 1);
    const TRectIG r = CellRect(current.column, kHeaderRow);
    // Scrolls right by what is cut off, but not past the column's left edge, so a column wider
    // than the table shows its beginning. In a table 300 wide, a column from 250 to 370 scrolls by
    // 70; one that begins at -40 scrolls back by 40.
    ScrollTo(topRow_, left_ + std::min(std::max(r.right - width_, 0), r.left));
}

// ---- The mouse

void TPropertyTable2D_ZKV::MouseDown(const TPointIG& p, bool extend, bool toggle, bool right) {
    zone_ = MousePosToCellPos(p, hovered);
    // A right press is kept as one on nothing, so its release neither narrows the selection nor
    // starts a drag.
    press_ = {right ? Zone::Nothing : zone_, hovered, p};
    if (zone_ == Zone::ColumnBorder) press_.width = WidthOf(hovered.column);
    if (zone_ != Zone::Data) return;
    current = hovered;
    const bool isMarked = !extend && selection.Contains(current.row);  // all that are may be dragged
    if (isMarked)
        (toggle ? press_.unmarks : press_.narrows) = true;
    else if (toggle && !extend)
        selection.Toggle(anchor_ = current.row);
    else
        MoveTo(current.row, extend, toggle);
}

bool TPropertyTable2D_ZKV::MouseMove(const TPointIG& p) {
    const Cell before = hovered;
    const Zone zoneBefore = std::exchange(zone_, MousePosToCellPos(p, hovered));
    // Once set it stays set until the release: coming back to the starting place doesn't turn a
    // drag into a click.
    press_.moved |= std::max(std::abs(p.x - press_.at.x), std::abs(p.y - press_.at.y)) > kDragThreshold;
    // The columns may have become fewer while the button was down, and the index would then lie
    // outside the header.
    if (press_.cell.column >= ColumnCount()) CancelPress();
    if (press_.zone == Zone::ColumnBorder)
        header[size_t(press_.cell.column)].width =
            std::clamp(press_.width + p.x - press_.at.x, kNarrowest, kWidest);
    else if (press_.zone == Zone::Header && press_.moved)
        hovered = {ColumnAt(p.x), kHeaderRow};
    else
        return hovered.row != before.row ||
               (hovered.row == kHeaderRow && (hovered != before || zone_ != zoneBefore));
    return true;
}

TPropertyTable2D_ZKV::Action TPropertyTable2D_ZKV::MouseUp(const TPointIG& p) {
    // Brings the width or the target column up to the place of the release, which may differ from
    // the last move.
    MouseMove(p);
    const Press press = std::exchange(press_, {});
    const int column = press.cell.column;
    switch (press.zone) {
        case Zone::ColumnBorder:
            return WidthOf(column) == press.width ? Action()
                                                  : Action{Action::ColumnWidth, column, WidthOf(column)};
        case Zone::Header:
            if (!press.moved) return {Action::HeaderClick, column};
            return hovered.column == column ? Action() : Action{Action::ColumnMoved, column, hovered.column};
        case Zone::ChooseColumns:
            return {zone_ == Zone::ChooseColumns ? Action::ChooseColumns : Action::None};
        case Zone::Data:
            // The change that MouseDown put off is made now, as the press turned out to be no
            // drag.
            if (press.narrows && !press.moved) SelectRow(press.cell.row);
            if (press.unmarks && !press.moved) selection.Toggle(anchor_ = press.cell.row);
            return {};
        default:
            return {};
    }
}

void TPropertyTable2D_ZKV::MouseWheel(int rotation, bool sideways) {
    // One notch of 120 gives -3 rows, towards the top. Sideways the same count is taken in row
    // heights: 66 pixels for rows of 22.
    const int rows = -rotation * kRowsAStep / kWheelStep;
    sideways ? ScrollTo(topRow_, left_ + rows * rowHeight_) : ScrollTo(topRow_ + rows, left_);
    hovered = {};
}

// ---- Keys

bool TPropertyTable2D_ZKV::KeyArrow(int key) {
    const bool shift = key & keycode::Shift, control = key & keycode::Ctrl;
    const auto go = [&](int row) { return MoveTo(row, shift, false), true; };
    // Without a current row the first step only goes to the topmost row in sight, whatever its
    // size.
    const auto step = [&](int rows) { return go(current.row < 0 ? topRow_ : current.row + rows); };
    switch (key & ~(keycode::Shift | keycode::Ctrl)) {
        case Up:
            return step(-1);
        case Down:
            return step(1);
        case PageUp:
            return step(-PageRows());
        case PageDown:
            return step(PageRows());
        case Home:
            return go(0);
        case End:
            return go(RowCount() - 1);
        case Left:
            return MoveToColumn(current.column - 1), true;
        case Right:
            return MoveToColumn(current.column + 1), true;
        case 'A':
            if (control) selection.Add(0, RowCount());
            // A plain A isn't used up, so it can still serve others.
            return control;
        default:
            return false;
    }
}
