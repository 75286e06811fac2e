/*
 * Paints one sheet of text samples in three blocks from top to bottom: names in rows, the same
 * names in columns of boxes with different formats, and last turned, marked-up and shadowed text.
 * The height y runs through all three, so each block starts where the one before ended. One font
 * object is changed along the way as well, so moving a block also changes how the later ones look.
 */
#include "drawing/Lettering.h"

void PaintNames(IDC& dc, TPDAUIEngineFontManager& manager) {
    constexpr const char* kNames[] = {
        "São Tomé, Łódź, Ærø", "Θεσσαλονίκη",     "Санкт-Петербург",      "بئر السبع القاهرة 12", "תל אביב",
        "北京市 上海",         "المملكة العربية", "ג'סר א-זרקא (מרכז) 5", "Málaga الرباط 5 km"};
    int y = 5;
    TPDAUIEngineFont font;
    for (const char* name : kNames) {
        dc.SetTextColor(TColoresIG::Black);
        int x = 5;
        for (const int size : {13, 17, 26}) {
            dc.SetFont("Arial", size);
            dc.ClearLabels();
            dc.TextOut(x, y, name, 65001);
            // The width is measured with the font just set, so each size starts 15 pixels after
            // the one before.
            x += dc.GetTextExtent(name, -1, 65001).cx + 15;
        }
        font.size = 18;
        font.bordered = true;
        TRectIG box(560, y - 2, 1000, y + 28);
        dc.SetBrush(TColorIG(120, 160, 90));
        dc.Rectangle(box);
        // The box is moved only after it was painted, so the black text starts at 570 and the
        // white at 790 on one background.
        box.left += 10;
        manager.Draw(dc, font, TColoresIG::Black, nullptr, DString(name, -1, 65001), box,
                     TextFormat::kMiddleVertical);
        box.left += 220;
        manager.Draw(dc, font, TColoresIG::White, nullptr, DString(name, -1, 65001), box,
                     TextFormat::kMiddleVertical);
        y += 32;
    }

    // Drops the size and border of the rows. Nine rows of 32 have brought y to 293.
    font = {};
    int x = 5;
    for (const char* name : {kNames[0], kNames[2], kNames[3], kNames[4], kNames[5], kNames[6], kNames[7]}) {
        const DString text(name, -1, 65001);
        const auto box = [&](int top, int height, int size, int format) {
            TRectIG r(x, top, x + 110, top + height);
            dc.SetBrush(TColorIG(230, 230, 200));
            dc.Rectangle(r);
            // Size 0 stands for the largest need of measuring: the manager works out the size from
            // the text, the box and the format.
            font.size = size ? size : manager.MeasureRequiredFontSize(font, text, r, format);
            manager.Draw(dc, font, TColoresIG::Black, nullptr, text, r, format);
        };
        using namespace TextFormat;
        box(y, 40, 15, kCenter | kMiddleVertical);
        box(y + 45, 60, 15, kCenter | kMiddleVertical | kBreakLines);
        box(y + 110, 60, 15, kRight | kBottom | kBreakLines);
        box(y + 175, 40, 0, 0);
        box(y + 220, 70, 0, kBreakLines | kCenter);
        x += 120;
    }
    // The last box left a measured size behind, so it is set again.
    font.size = 15;
    font.orientation = -90;
    TRectIG up(850, y, 870, y + 150), down(880, y, 900, y + 150);
    dc.SetBrush(TColorIG(230, 230, 200));
    dc.Rectangle(up);
    dc.Rectangle(down);
    manager.Draw(dc, font, TColoresIG::Black, nullptr, "Upwards, g", up, 0);
    font.orientation = 90;
    manager.Draw(dc, font, TColoresIG::Black, nullptr, "Downwards, g", down, 0);
    font.orientation = 0;
    TRectIG rich(5, y + 300, 500, y + 400);
    manager.Draw(dc, font, TColoresIG::Black, nullptr,
                 "\\varnorichtext;Plain \\b;bold\\-b; \\i;italic\\-i; \\u;under lined\\-u; "
                 "\\fontsize:24;Large \\fontsize:reset;"
                 "\\color:FF0000;red\\color:reset; "
                 "\\bgcolor:FFFF00;marked\\bgcolor:reset;\\n;\\center;centred\\left;\\n;"
                 "\\justify;A paragraph that is long enough to be wrapped into several lines, with both of "
                 "its edges straight.",
                 rich, TextFormat::kBreakLines);
    // Set last, because the font is shared and everything drawn after this would get a shadow too.
    font.shadowed = true;
    TRectIG shadow(520, y + 300, 700, y + 330);
    manager.Draw(dc, font, TColoresIG::Black, nullptr, "With a shadow", shadow, 0);
}
