/*
 * Turns the stream of drawn letters into caret positions and up to three rectangles of selection.
 * InitCalcCursor has to come before each text, since the two reached flags let only the first
 * letter at or behind `start` and `end` fix the edges. Positions found from a point are used at
 * once, in the same pass.
 */
#include "drawing/text/TCursorTTF.h"

TCursorTTF TCursorTTF::cur;

namespace {

constexpr TRectIG kUnused(-999, 0, 0, 0);

bool Inside(const TPointIG& p, const TRectIG& r) {
    return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}

// Before or after the letter, whichever edge is nearer.
int Position(int i, const TPointIG& p, const TRectIG& r) { return r.right - p.x < p.x - r.left ? i + 1 : i; }

}  // namespace

void TCursorTTF::InitCalcCursor() { cur.start_reached_ = cur.end_reached_ = false; }

void TCursorTTF::CalcCursor(int i, char32_t, const TRectIG& rect, int advance, bool& selected,
                            TColorIG& color) {
    cur.CalcCursorP(i, rect, advance, selected, color);
}

void TCursorTTF::CalcCursorP(int i, TRectIG r, int advance, bool& selected, TColorIG& color) {
    // The advance closes the gaps between letters; the closing call with advance 0 is empty and
    // can't be hit.
    r.right = r.left + advance;
    if (mode == 1 && Inside(place_point, r)) start = end = low = high = Position(i, place_point, r);
    if ((mode == 2 || mode == 3) && Inside(extend_point, r)) {
        end = Position(i, extend_point, r);
        low = min_i(start, end);
        high = max_i(start, end);
    }

    if (start <= i && !start_reached_) {
        start_reached_ = true;
        first_x = max_i(r.left, 0);
        first_top = r.top;
        first_bottom = r.bottom;
        // It grows with the letters in between, so that its left and right become the outer edges
        // for the first and last part.
        middle_part = r;
    }
    if (start < i && i < end) middle_part.Crece_Incluyendo(r);
    if (end <= i && !end_reached_) {
        end_reached_ = true;
        if (r.top == first_top) {
            first_part = {first_x, first_top, r.left, first_bottom};
            middle_part = last_part = kUnused;
        } else {
            first_part = {first_x, first_top, middle_part.right, first_bottom};
            last_part = {middle_part.left, r.top, r.left, r.bottom};
            if (last_part.top > first_part.bottom + 1) {
                middle_part.top = first_part.bottom;
                middle_part.bottom = last_part.top;
            } else {
                middle_part = kUnused;
            }
        }
    }

    // Between `low` and `high` nothing is written, so the caller has to keep `selected` from
    // letter to letter.
    if (low < high && i == low) {
        selected = true;
        color = TColoresIG::LtGreen;
    }
    if (i >= high) selected = false;
}
