/*
 * Scales a marked point between the pixels of a photo and the rectangle where the photo is drawn,
 * and paints the mark there. SetImage takes over the size and the mark; the two conversions share
 * one helper, with source and target swapped. Painting converts a copy, so the stored mark stays
 * in picture pixels.
 */
#include "charts/photos/TFotoMark.h"

#include <cmath>

#include "drawing/IDC.h"
#include "drawing/symbols/TCacheBMP.h"

namespace {

bool Transfer(const TRectIG& from, const TRectIG& to, TPointIG& point) {
    if (from.Ancho() <= 0 || from.Alto() <= 0) return false;
    // A bare cast would turn -0.5 into 0 and let a point just outside pass as inside; floor gives
    // -1. The point is overwritten even if the range check then fails.
    point = {to.left + int(std::floor(double(point.x - from.left) * to.Ancho() / from.Ancho())),
             to.top + int(std::floor(double(point.y - from.top) * to.Alto() / from.Alto()))};
    return point.x >= to.left && point.x < to.right && point.y >= to.top && point.y < to.bottom;
}

}  // namespace

void TFotoMark::SetImage(const TDibIG* picture) {
    picture_ = picture ? picture->RectRot() : TRectIG();
    mark_.reset();
    if (TPointIG mark; picture && picture->LeeMarkPoint_Exif(mark)) mark_ = mark;
}

bool TFotoMark::ImageToScreen(const TRectIG& screen, TPointIG& point) const {
    return Transfer(picture_, screen, point);
}
bool TFotoMark::ScreenToImage(const TRectIG& screen, TPointIG& point) const {
    return Transfer(screen, picture_, point);
}

// The tip of the arrow is its bottom left corner.
void TFotoMark::Pinta_Marca_Foto(IDC& dc, const TRectIG& screen) const {
    constexpr float kRadius = 10;
    TPointIG p = mark_.value_or(TPointIG(0, 0));
    if (!mark_ || !ImageToScreen(screen, p)) return;
    const TDibIG* const arrow = CacheBMP->Carga_DIB_symbols_internal("photoarrow.png");
    dc.SetPen(TColoresIG::LtRed);
    if (!arrow) return dc.Circle(p, kRadius);
    const TRectIG whole(0, 0, arrow->Width(), std::abs(arrow->Height()));
    const int width = int(float(whole.right) * dc.screen_scale),
              height = int(float(whole.bottom) * dc.screen_scale);
    dc.StretchDIBits_Transparent({p.x, p.y - height, p.x + width, p.y}, whole, *arrow);
}
