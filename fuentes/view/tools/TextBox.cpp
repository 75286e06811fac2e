/*
 * Measures and paints a text of several lines in a filled and outlined box centred on a point.
 * Both functions split the text in the same way, so size and rows agree. Measuring also leaves its
 * font selected in the canvas, and painting relies on that: it must measure before it draws.
 */
#include "view/tools/TextBox.h"

#include <ranges>

#include "canvas/NightInk.h"
#include "drawing/IDC.h"
#include "settings/NightColours.h"

namespace {

std::vector<DString> LinesOf(const DString& text) {
    std::vector<DString> lines;
    for (const auto part : std::views::split(text.View(), '\n')) {
        std::string line(part.begin(), part.end());
        if (line.ends_with('\r')) line.pop_back();
        lines.emplace_back(line.c_str());
    }
    return lines;
}

}  // namespace

TSizeIG SizeOfTextBox(IDC& dc, const DString& text) {
    constexpr int kFontSize = 14;
    dc.SetFont("Arial", kFontSize);
    TSizeIG size{0, 0};
    for (const DString& line : LinesOf(text)) {
        const TSizeIG extent = dc.GetTextExtent(line.c_str());
        size = {std::max(size.cx, extent.cx), size.cy + extent.cy};
    }
    return size;
}

TRectIG PaintTextBox(IDC& dc, const TPointIG& centre, const DString& text, const TColorIG& inkByDay) {
    constexpr int kNoBackground = 4, kPlainAmpersand = 0x800;
    // Night colours are for the screen; a printer keeps white paper.
    const bool night = NightColours() && !dc.IsPrinter();
    const TColorIG paper = night ? TColoresIG::Black : TColoresIG::White, ink = NightInk(dc, inkByDay);
    const std::vector<DString> lines = LinesOf(text);
    const TSizeIG size = SizeOfTextBox(dc, text);
    const TRectIG box(TPointIG(centre.x - size.cx / 2, centre.y - size.cy / 2), size);
    TRectIG frame = box;
    frame.Inflate(4, 2);
    const TColorIG avoided = std::exchange(dc.avoid_color, kNoColour);  // the frame sets it off
    dc.SetPen(paper);
    dc.SetBrush(paper);
    dc.Rectangle(frame);
    // Put back once the paper is filled, so that outline and text are drawn with it in force.
    dc.avoid_color = avoided;
    dc.SetPen(ink);
    dc.Rectangle_Vacio(frame);
    dc.SetTextColor(ink);
    dc.SetBkMode(kNoBackground);
    for (size_t i = 0; i < lines.size(); i++) {
        // Rows share the height evenly: three lines in 50 pixels start at 0, 16 and 33.
        TRectIG row(box.left, box.top + int(size.cy * i / lines.size()), frame.right, frame.bottom);
        dc.DrawTextA(lines[i], row, kPlainAmpersand);
    }
    // The text's own box, without the margin of the frame.
    return box;
}
