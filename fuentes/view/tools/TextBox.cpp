#include "view/tools/TextBox.h"

#include <ranges>

#include "drawing/IDC.h"

TRectIG PaintTextBox(IDC& dc, const TPointIG& centre, const DString& text, const TColorIG& ink) {
    constexpr int kFontSize = 14, kNoBackground = 4, kPlainAmpersand = 0x800;
    dc.SetFont("Arial", kFontSize);
    std::vector<DString> lines;
    TSizeIG size{0, 0};
    for (const auto part : std::views::split(text.View(), '\n')) {
        std::string line(part.begin(), part.end());
        if (line.ends_with('\r')) line.pop_back();
        const TSizeIG extent = dc.GetTextExtent(line.c_str());
        size = {std::max(size.cx, extent.cx), size.cy + extent.cy};
        lines.emplace_back(line.c_str());
    }
    const TRectIG box(TPointIG(centre.x - size.cx / 2, centre.y - size.cy / 2), size);
    TRectIG frame = box;
    frame.Inflate(4, 2);
    const TColorIG avoided = std::exchange(dc.avoid_color, kNoColour);  // the frame sets it off
    dc.SetPen(TColoresIG::White);
    dc.SetBrush(TColoresIG::White);
    dc.Rectangle(frame);
    dc.avoid_color = avoided;
    dc.SetPen(ink);
    dc.Rectangle_Vacio(frame);
    dc.SetTextColor(ink);
    dc.SetBkMode(kNoBackground);
    for (size_t i = 0; i < lines.size(); i++) {
        TRectIG row(box.left, box.top + int(size.cy * i / lines.size()), frame.right, frame.bottom);
        dc.DrawTextA(lines[i], row, kPlainAmpersand);
    }
    return box;
}
