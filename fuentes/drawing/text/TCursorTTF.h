#pragma once
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

// The caret and the selection in texts that are drawn with TextFormat::kTellCursor.
//
// The owner sets mode, points or range, draws the text, and reads the three parts, which together cover the
// selection. A part whose left is -999 isn't in use. There is one for the whole program, for the main thread.
class TCursorTTF {
public:
    static TCursorTTF& Get() { return cur; }
    static void InitCalcCursor();  // a text begins
    // Each letter and picture of it; then once more what follows the last one, with advance 0. In the
    // selection `selected` is set, and `color` to what lies behind it.
    static void CalcCursor(int i, char32_t c, const TRectIG& rect, int advance, bool& selected,
                           TColorIG& color);
    static TCursorTTF cur;

    TPointIG place_point;      // mode 1 puts the caret there
    TPointIG extend_point;     // modes 2 and 3 extend the selection up to there
    int start = -1, end = -1;  // positions in the text
    int low = -1, high = -1;   // the same, the smaller one first
    int mode = -1;             // others leave start and end as they are

    int first_x = -1, first_top = -1, first_bottom = -1;  // of the letter at `start`
    TRectIG first_part, middle_part, last_part;           // first line, full lines, last line

private:
    void CalcCursorP(int i, TRectIG rect, int advance, bool& selected, TColorIG& color);

    bool start_reached_ = false, end_reached_ = false;
};
