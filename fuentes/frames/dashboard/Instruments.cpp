/*
 * Draws what the dashboard's tiles have in common: text shrunk to fit its room, labels centred on
 * a point and pictures stretched into a rectangle, with a helper for placing points around a
 * centre.
 */
#include "frames/dashboard/Instruments.h"

#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"
#include "drawing/text/TPDAUIEngineFont.h"
#include "vcl/painting/SmoothShapes.h"

namespace {

void SetLetters(IDC& dc, int size, bool bold) {
    TFontIG font;
    font.Create(kPanelFace, size, 1, bold);
    dc.SetFont(font);
}

}  // namespace

TColorIG TileColours::Ink(float share) const { return Blend(background, foreground, share); }

void PaintFittedText(IDC& dc, const DString& text, TRectIG room, int size, bool bold, int format) {
    constexpr int kSmallest = 8;
    for (SetLetters(dc, size, bold); size > kSmallest; SetLetters(dc, size, bold)) {
        const TSizeIG needed = dc.GetTextExtent(text);
        if (needed.cx <= room.Ancho() && needed.cy <= room.Alto()) break;
        // Shrinks in proportion to the width, by at least 1 so that the loop ends: size 20 with
        // text 200 wide in a room of 150 becomes 15. When only the height is too much, it goes
        // down by 1 each time. Size 8 is used even if it doesn't fit.
        size = std::max(kSmallest, std::min(size - 1, size * room.Ancho() / std::max(needed.cx, 1)));
    }
    dc.DrawTextA(text, room, format);
}

void PaintLabel(IDC& dc, const DString& text, const vector2D& centre, int size, bool bold) {
    SetLetters(dc, size, bold);
    const TSizeIG needed = dc.GetTextExtent(text);
    TRectIG room(
        TPointIG(int(std::lround(centre.x - needed.cx / 2.0)), int(std::lround(centre.y - needed.cy / 2.0))),
        needed);
    dc.DrawTextA(text, room, 0);
}

void PaintInstrumentPicture(IDC& dc, const char* file, const TRectIG& room) {
    dc.SetHalftoneMode(true);
    // Without a picture nothing is drawn. The height of a DIB is negative when its rows run from
    // the top down.
    if (const TDibIG* picture = CacheBMP->Carga_DIB_symbols_internal(file))
        dc.StretchDIBits_Transparent(room, {0, 0, picture->Width(), std::abs(picture->Height())}, *picture);
}

vector2D AngToPoint(const vector2D& centre, double angle, double distance) {
    // The sine is subtracted because y grows downwards: a quarter turn at distance 10 from (50,
    // 50) gives (50, 40).
    return {centre.x + distance * std::cos(angle), centre.y - distance * std::sin(angle)};
}
