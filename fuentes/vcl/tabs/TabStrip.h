#pragma once
#include <vector>

#include "base/Vectors.h"
#include "drawing/TFontIG.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;

// A row of tabs, painted by the program, for the window that shows the pages.
//
// That window describes the tabs at every paint, hands its mouse events over, repaints when they ask for it,
// and acts on the results: it shows the page of a pressed tab, closes pages and opens windows. Where tabs and
// boxes are is known from the last paint.

struct TStrPestanyaLee {
    DString text;  // "noX__" in front isn't shown, and means: can't be closed
    bool closable = false;
    TColorIG color;  // of the text
};

class TPestanyasLee {
public:
    enum EPart { None = 0, Tab = 1, Cerrar = 2, NewWindow = 3 };
    static constexpr int kNewWindowIndex = -2;  // stands for the button where a tab's index is asked for

    TPestanyasLee();

    // Paints all. `selected`, `focused`: indexes, or -1.
    void Pinta_Header(IDC& dc, const TRectIG& strip, const VectorS<TStrPestanyaLee>& tabs, int selected,
                      int focused, bool with_new_window);

    // The same in pieces. `x`: where the tab begins, and then the next one.
    void InitPaint(IDC& dc, int count, int selected);
    void Pinta_Una(IDC& dc, const TRectIG& strip, int index, int& x, const DString& text, TRectIG& tab,
                   bool focused, bool closable);
    void Pinta_Add(IDC& dc, const TRectIG& strip, int x);
    // The line between tabs and page, along an edge of the rectangle: the top or left one when `offset` is
    // positive, else the bottom or right one. Horizontal ones have a gap, unless it begins below 0.
    static void Pinta_Linea_Focus(IDC& dc, bool horizontal, int offset, const TRectIG& r, bool active,
                                  int gap_start, int gap_end);

    void Localiza_Pestanya(const TPointIG& p, int& index, int& part) const;

    // The mouse.
    void MouseMoveOver(const TPointIG& p, bool& repaint);
    void MouseDown(const TPointIG& p, bool& repaint, int& index, int& part);
    void MouseUp(const TPointIG& p, bool& repaint, int& close, bool& new_window);  // close: index or -1
    void MouseLeave(bool& repaint);

private:
    struct TPestanyaLee {
        TRectIG tab, close;  // close: all 0 without one
    };
    enum { Selected = 1, MouseOver = 2, MouseOverClose = 4, Focused = 8, ClosePressed = 16 };

    void Pinta_Pestanya(IDC& dc, const TRectIG& tab, const DString& text, int flags, TRectIG& close,
                        bool closable);

    int hovered_ = -1, selected_ = -1;
    int hovered_part_ = None, pressed_part_ = None;
    bool new_window_shown_ = false;
    TRectIG new_window_;
    std::vector<TPestanyaLee> tabs_;
    TFontIG font_, font_selected_;
};

// A horizontal line with a gap, unless that begins below 0.
void LineH2(IDC& dc, int x1, int y, int x2, int gap_start, int gap_end);
