/*
 * Measures a text letter by letter in the context's font and paints it turned about its centre.
 * The constructor fixes letters, width and height, and Paint claims the room through Reserve
 * before it draws anything. Paint fetches each letter and its advance again, so the font must
 * still be the one that was measured.
 */
#include "polylines/paint/TurnedText.h"

#include "base/TCodePageHelper.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/text/RightToLeft.h"

TurnedText::TurnedText(IDC& dc, const char* text, int codepage) : dc_(dc) {
    letters_ = ShownLetters(DUString(text, -1, codepage).c_str());
    std::ranges::replace_if(
        letters_, [](char16_t c) { return c < u' '; }, u' ');
    height_ = dc.GetTextExtent("Ag").cy;
    for (const char16_t letter : letters_) {
        TRectIG rect;
        int advance = 0, drop = 0;
        dc.GetFontCharBitmap(letter, rect, advance, drop);
        width_ += advance;
    }
}

bool TurnedText::Reserve(const vector2D& centre, const vector2D& along) const {
    const double across = std::abs(along.x), down = std::abs(along.y);
    // The sides of the upright box round the turned text. With width 100, height 20 and `along`
    // (0.6, 0.8) they are 76 and 92.
    const vector2D half(across * width_ + down * height_, down * width_ + across * height_);
    return dc_.InsertLabel(TRectIG(TPointIG(centre - half / 2), TPointIG(centre + half / 2)));
}

bool TurnedText::Paint(const vector2D& centre, const vector2D& along) const {
    if (!width_ || !Reserve(centre, along)) return false;
    const vector2D down(-along.y, along.x);
    vector2D pen = centre - along * (width_ / 2.0) - down * (height_ / 2.0);
    for (const char16_t letter : letters_) {
        TRectIG source;
        int advance = 0, drop = 0;
        const TDibIGyMask* mask = dc_.GetFontCharBitmap(letter, source, advance, drop);
        if (mask && source.Ancho() > 0 && source.Alto() > 0) {
            // The matrix maps positions in the mask, so the source's own left and top are taken
            // off first.
            const vector2D origin = pen + down * (drop - source.top) - along * source.left;
            TMatriz3 placing;
            placing.Set_Fila(0, {along.x, down.x, origin.x});
            placing.Set_Fila(1, {along.y, down.y, origin.y});
            TAdvStetchDIBitsData how;
            how.flags = TAdvStetchDIBitsData::Colour;
            how.color = dc_.text_color;
            how.matriz = &placing;
            TRectIG bounds{TPointIG(pen), TPointIG(pen)};
            bounds.Inflate(2 * height_, 2 * height_);
            dc_.StretchDIBits_Adv(bounds, source, *mask, &how);
        }
        // Also after a letter without a mask, such as a space.
        pen = pen + along * advance;
    }
    return true;
}
