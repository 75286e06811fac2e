/*
 * Paints a row of tabs and turns mouse positions into tabs, close boxes and the button for a new
 * window. Each paint lays the tabs out from left to right and stores their rectangles in tabs_ and
 * new_window_; Localiza_Pestanya searches these, so the mouse methods work on what was last
 * painted. The mouse methods in turn keep the hovered and pressed parts, which choose the pictures
 * at the next paint. They paint nothing themselves, but tell the caller through `repaint` when it
 * should.
 */
#include "vcl/tabs/TabStrip.h"

#include "drawing/IDC.h"
#include "vcl/tabs/TabSkin.h"

namespace {

constexpr std::string_view kNotClosable = "noX__";
constexpr int kFirstX = 5, kBetween = 8;  // pixels
constexpr TColorIG kRuleDark = 0x606460, kRuleMiddle = 0xB69681, kRuleLight = 0xEFD8C9;

bool Inside(const TRectIG& r, const TPointIG& p) {
    // Right and bottom lie outside, so an all-zero rectangle contains no point: a tab without a
    // close box can't be hit there.
    return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}

}  // namespace

TPestanyasLee::TPestanyasLee() {
    font_.Create("Arial", 14, 1, false);
    font_selected_.Create("Arial", 14, 1, true);
}

void TPestanyasLee::Pinta_Header(IDC& dc, const TRectIG& strip, const VectorS<TStrPestanyaLee>& tabs,
                                 int selected, int focused, bool with_new_window) {
    dc.SetPen(SkinPestanyas.background, 1);
    dc.SetBrush(SkinPestanyas.background);
    dc.Rectangle(strip);
    InitPaint(dc, tabs.Numero(), selected);
    // Without a selected tab the gap lies 10 pixels beyond the strip, which leaves the line under
    // the tabs unbroken.
    int x = kFirstX, gap_start = strip.right + 10, gap_end = gap_start;
    for (int i = 0; i < tabs.Numero(); i++) {
        std::string_view text = tabs[i].text.View();
        const bool closable = tabs[i].closable && !text.starts_with(kNotClosable);
        // "noX__Map" is shown as "Map" and gets no close box, even if its closable is true.
        if (text.starts_with(kNotClosable)) text.remove_prefix(kNotClosable.size());
        // The font has to be set before Pinta_Una, which measures the text with it. A single tab
        // isn't set in bold.
        dc.SetFont(i == selected && tabs.Numero() > 1 ? font_selected_ : font_);
        dc.SetTextColor(tabs[i].color);
        TRectIG tab;
        Pinta_Una(dc, strip, i, x, DString(text.data(), int(text.size())), tab, i == focused, closable);
        // The gap ends 2 pixels inside the tab: one from 5 to 77 leaves 7 to 75 open, so the
        // selected tab runs into its page.
        if (i == selected) gap_start = tab.left + 2, gap_end = tab.right - 2;
    }
    // new_window_ keeps its rectangle from an earlier paint, so this flag decides whether the
    // button can be hit.
    new_window_shown_ = with_new_window;
    if (with_new_window) Pinta_Add(dc, strip, x);
    Pinta_Linea_Focus(dc, true, -1, strip, focused >= 0, gap_start, gap_end);
}

void TPestanyasLee::InitPaint(IDC&, int count, int selected) {
    selected_ = selected;
    // Drops the rectangles of tabs that are gone, or they could still be hit. Growing is left to
    // Pinta_Una.
    if (int(tabs_.size()) > count) tabs_.resize(size_t(count));
}

void TPestanyasLee::Pinta_Una(IDC& dc, const TRectIG& strip, int index, int& x, const DString& text,
                              TRectIG& tab, bool focused, bool closable) {
    // Pinta_Pestanya takes 30 pixels of this for margins and close box, or 12 without a box, so
    // the text has 2 or 4 to spare. A closable text of 40 pixels at x = 5 makes a tab from 5 to
    // 77, and the next one begins at 85.
    const int width = dc.GetTextExtent(text).cx + (closable ? 32 : 16);
    tab = {x, strip.top, x + width, strip.bottom};
    int flags = 0;
    if (index == selected_) flags = focused ? Selected | Focused : Selected;
    if (index == hovered_) {
        if (hovered_part_ == Tab) flags |= MouseOver;
        if (hovered_part_ == Cerrar) flags |= MouseOverClose;
        if (pressed_part_ == Cerrar) flags |= ClosePressed;
    }
    TRectIG close;
    Pinta_Pestanya(dc, tab, text, flags, close, closable);
    x += width + kBetween;
    if (int(tabs_.size()) <= index) tabs_.resize(size_t(index) + 1);
    tabs_[size_t(index)] = {tab, close};
}

void TPestanyasLee::Pinta_Pestanya(IDC& dc, const TRectIG& tab, const DString& text, int flags,
                                   TRectIG& close, bool closable) {
    // Cleared before the early return below, so that a tab whose pictures are missing has no close
    // box to hit.
    close = {};
    const TSkinPestanyas& skin = SkinPestanyas;
    if (!SkinPestanyas.InitPestanyas()) return;
    (flags & Focused ? skin.tab_focused : flags & Selected ? skin.tab_selected : skin.tab).Pinta(dc, tab);
    // The highlight stops 20 pixels before the right edge if there is a close box, else 5, and so
    // stays clear of the box.
    if (flags & MouseOver)
        skin.under_mouse.Pinta(
            dc, {tab.left + 4, tab.top + 4, tab.right - 2 - (closable ? 18 : 3), tab.bottom - 2});

    TRectIG inner = tab;
    inner.Inflate(-4, -4);
    TRectIG place = inner;
    if (closable) {
        // Pressed comes first, because a box that is held down under the mouse has both flags.
        const TDibIG& box = flags & ClosePressed     ? skin.closePressed
                            : flags & MouseOverClose ? skin.closeHover
                                                     : skin.close;
        const int width = box.Width(), height = std::abs(box.Height());
        // The box sits 2 pixels below the centre. In a tab from 0 to 30, a box 12 high goes from
        // 11 to 23.
        const int middle = (tab.top + tab.bottom) / 2 + 2, half = height / 2;
        close = {inner.right - width, middle - half, inner.right, middle + half};
        dc.StretchDIBits_Transparent(close, {0, 0, width, height}, box);
        place.right = inner.right - 18;
    }
    place.left += 4;
    place.top += 2;
    dc.SetBkMode(4);
    dc.DrawTextA(text, place, 8);
}

void TPestanyasLee::Pinta_Add(IDC& dc, const TRectIG& strip, int x) {
    SkinPestanyas.InitPestanyas();  // without pictures for the tabs there still is the button
    const TDibIG& picture = SkinPestanyas.nueva;
    // The picture holds three squares side by side, each as wide as the picture is high. x already
    // includes the space after the last tab; taking it off again puts the button right against
    // that tab.
    const int side = std::abs(picture.Height()), left = x - kBetween;
    // With a side of 20, pressed begins at 0, hovered at 20 and at rest at 40.
    const int from = pressed_part_ == NewWindow ? 0 : hovered_part_ == NewWindow ? side : 2 * side;
    new_window_ = {left, strip.bottom - side, left + side, strip.bottom};
    dc.StretchDIBits_Transparent(new_window_, {from, 0, from + side, side}, picture);
}

void TPestanyasLee::Pinta_Linea_Focus(IDC& dc, bool horizontal, int offset, const TRectIG& r, bool active,
                                      int gap_start, int gap_end) {
    const int margin = active ? 1 : 3;
    const int edge = horizontal ? (offset > 0 ? r.top : r.bottom) : (offset > 0 ? r.left : r.right);
    // Bottom and right are one past the last pixel, so a negative offset is applied before the
    // first line. With a bottom of 30 and an offset of -1, the active lines are at 29, 28 and 27;
    // an inactive one stops after 29.
    int at = edge + (offset < 0 ? offset : 0);
    for (const TColorIG color : {kRuleDark, kRuleMiddle, kRuleLight}) {
        dc.SetPen(color, 1);
        if (horizontal)
            LineH2(dc, r.left + margin, at, r.right - margin, gap_start, gap_end);
        else
            dc.Line(at, r.top, at, r.bottom);
        if (!active) break;
        at += offset;
    }
}

void LineH2(IDC& dc, int x1, int y, int x2, int gap_start, int gap_end) {
    if (gap_start >= 0) {
        dc.Line(x1, y, gap_start, y);
        dc.Line(gap_end, y, x2, y);
    } else {
        dc.Line(x1, y, x2, y);
    }
}

void TPestanyasLee::Localiza_Pestanya(const TPointIG& p, int& index, int& part) const {
    index = -1;
    part = None;
    for (size_t i = 0; i < tabs_.size(); i++) {
        if (!Inside(tabs_[i].tab, p)) continue;
        index = int(i);
        // The close box lies within its tab, so it is tested once the tab is found and wins over
        // it.
        part = Inside(tabs_[i].close, p) ? Cerrar : Tab;
        return;
    }
    // The button's index is negative too, so tests for index >= 0 leave it out.
    if (new_window_shown_ && Inside(new_window_, p)) index = kNewWindowIndex, part = NewWindow;
}

void TPestanyasLee::MouseMoveOver(const TPointIG& p, bool& repaint) {
    int index, part;
    Localiza_Pestanya(p, index, part);
    repaint = index != hovered_ || part != hovered_part_;
    hovered_ = index;
    hovered_part_ = part;
}

void TPestanyasLee::MouseDown(const TPointIG& p, bool& repaint, int& index, int& part) {
    Localiza_Pestanya(p, index, part);
    repaint = index != hovered_ || part != pressed_part_ || (index >= 0 && index != selected_);
    // Selected at once, without waiting for the caller's next paint, because MouseUp compares with
    // it.
    if (index >= 0) selected_ = index;
    hovered_ = index;
    hovered_part_ = pressed_part_ = part;
}

void TPestanyasLee::MouseUp(const TPointIG& p, bool& repaint, int& close, bool& new_window) {
    int index, part;
    Localiza_Pestanya(p, index, part);
    const bool same = part == pressed_part_;
    // Closing takes a press and a release on the box of the same tab. Pressed on the box of tab 2
    // and released on that of tab 3, the parts agree but 3 isn't selected, and the result is -1.
    close = same && part == Cerrar && index == selected_ ? index : -1;
    new_window = same && part == NewWindow;
    hovered_part_ = pressed_part_ = None;
    repaint = true;
}

void TPestanyasLee::MouseLeave(bool& repaint) {
    repaint = hovered_ >= 0;
    hovered_ = -1;
    // The press is forgotten as well: a release after the mouse has come back closes and opens
    // nothing.
    hovered_part_ = pressed_part_ = None;
}
