#include "drawing/Lettering.h"

void PintaNombres(IDC& dc, TPDAUIEngineFontManager& manager) {
    constexpr const char* names[] = {
        "São Tomé, Łódź, Ærø", "Θεσσαλονίκη",     "Санкт-Петербург",      "بئر السبع القاهرة 12", "תל אביב",
        "北京市 上海",         "المملكة العربية", "ג'סר א-זרקא (מרכז) 5", "Málaga الرباط 5 km"};
    int y = 5;
    TPDAUIEngineFont font;
    for (const char* name : names) {
        dc.SetTextColor(TColoresIG::Black);
        int x = 5;
        for (const int size : {13, 17, 26}) {
            dc.SetFont("Arial", size);
            dc.ClearLabels();
            dc.TextOut(x, y, name, 65001);
            x += dc.GetTextExtent(name, -1, 65001).cx + 15;
        }
        font.size = 18;
        font.bordered = true;
        TRectIG box(560, y - 2, 1000, y + 28);
        dc.SetBrush(TColorIG(120, 160, 90));
        dc.Rectangle(box);
        box.left += 10;
        manager.Draw(dc, font, TColoresIG::Black, nullptr, DString(name, -1, 65001), box,
                     TextFormat::MiddleVertical);
        box.left += 220;
        manager.Draw(dc, font, TColoresIG::White, nullptr, DString(name, -1, 65001), box,
                     TextFormat::MiddleVertical);
        y += 32;
    }

    font = {};
    int x = 5;
    for (const char* name : {names[0], names[2], names[3], names[4], names[5], names[6], names[7]}) {
        const DString text(name, -1, 65001);
        const auto box = [&](int top, int height, int size, int format) {
            TRectIG r(x, top, x + 110, top + height);
            dc.SetBrush(TColorIG(230, 230, 200));
            dc.Rectangle(r);
            font.size = size ? size : manager.MeasureRequiredFontSize(font, text, r, format);
            manager.Draw(dc, font, TColoresIG::Black, nullptr, text, r, format);
        };
        using namespace TextFormat;
        box(y, 40, 15, Center | MiddleVertical);
        box(y + 45, 60, 15, Center | MiddleVertical | BreakLines);
        box(y + 110, 60, 15, Right | Bottom | BreakLines);
        box(y + 175, 40, 0, 0);
        box(y + 220, 70, 0, BreakLines | Center);
        x += 120;
    }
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
                 rich, TextFormat::BreakLines);
    font.shadowed = true;
    TRectIG shadow(520, y + 300, 700, y + 330);
    manager.Draw(dc, font, TColoresIG::Black, nullptr, "With a shadow", shadow, 0);
}
