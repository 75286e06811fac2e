/*
 * Paints the coordinate grids on a white picture of the view's size, and counts the pixels of a
 * rectangle, without its right and bottom edges, that aren't white.
 */
#include "view/WithView.h"

#include "support/Pictures.h"

void WithView::Pinta(const char* name, int datum) {
    ASSERT_TRUE(picture.Crea(int(view.width), int(view.height)));
    ASSERT_TRUE(view.BeginPaint(picture));
    view.RestoreAll();
    view.Clear(TColoresIG::White);
    TRejilla().Pinta(view, datum);
    view.EndPaint();
    if (name) KeepPicture(picture, name);
}

int WithView::PaintedPixels(const TRectIG& r) const {
    int n = 0;
    for (int y = r.top; y < r.bottom; y++)
        for (int x = r.left; x < r.right; x++) n += Has(x, y);
    return n;
}
