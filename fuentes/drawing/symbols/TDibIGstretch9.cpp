/*
 * Draws a framed box by cutting both the picture and the box into nine parts with one border width
 * and stretching each part of the picture onto its partner. Init stores the picture's parts, Pinta
 * cuts the box anew on each call, and the two lists pair up by index alone.
 */
#include "drawing/symbols/TDibIGstretch9.h"

#include <cstdlib>

#include "drawing/IDC.h"

std::array<TRectIG, 9> TDibIGstretch9::Parts(const TRectIG& r, int b) {
    const int left = r.left + b, top = r.top + b, right = r.right - b, bottom = r.bottom - b;
    return {{{r.left, r.top, left, top},
             {left, r.top, right, top},
             {right, r.top, r.right, top},
             {r.left, top, left, bottom},
             {right, bottom, r.right, r.bottom},
             {right, top, r.right, bottom},
             {r.left, bottom, left, r.bottom},
             {left, bottom, right, r.bottom},
             {left, top, right, bottom}}};
}

void TDibIGstretch9::Init(int border) {
    border_ = border;
    parts_ = dib ? Parts({0, 0, dib->Width(), std::abs(dib->Height())}, border) : Parts({}, 0);
}

void TDibIGstretch9::Pinta(IDC& dc, const TRectIG& dest, bool without_centre) const {
    if (!Es_Ok()) return;
    const auto places = Parts(dest, border_);
    // The centre is the last part, so without_centre, counted as 1, drops just that one.
    for (size_t i = 0; i < parts_.size() - without_centre; i++) {
        const TRectIG &to = places[i], &from = parts_[i];
        // Boxes and pictures of less than two borders have no edges.
        if (to.Ancho() > 0 && to.Alto() > 0 && from.Ancho() > 0 && from.Alto() > 0)
            dc.StretchDIBits_Transparent(to, from, *dib, nullptr);
    }
}
