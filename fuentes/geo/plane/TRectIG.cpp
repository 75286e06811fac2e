/*
 * Moves, resizes, fits and intersects rectangles with int edges. Sums are made in 64 bits or
 * double and brought back to int, so that edges near the end of the range don't wrap round. Most
 * methods change the rectangle in place and expect left <= right and top <= bottom, which
 * Normalize establishes. ClipWith builds on Interseccion_Rect, and the moves go through Desplaza.
 */
#include "geo/plane/TRectIG.h"

#include <utility>

#include "geo/plane/TRectIGd.h"

// The smaller y is called bottom in the floating rectangle and top here, so the two change places.
// Adding 0.5 before the cut turns 2.6 into 3.
TRectIG::TRectIG(const TRectIGd& r)
    : left(TruncInt(r.left + 0.5)),
      top(TruncInt(r.bottom + 0.5)),
      right(TruncInt(r.right + 0.5)),
      bottom(TruncInt(r.top + 0.5)) {}

// With inclusive the far edges belong to the area: 0 to 9 counts as 10. The product is made in
// double because two sides of up to 2^32 exceed 64 bits.
int TRectIG::Area(bool inclusive) const {
    int64_t height = std::abs(int64_t{bottom} - top) + inclusive;
    int64_t width = std::abs(int64_t{right} - left) + inclusive;
    return TruncInt(double(height) * double(width));
}

double TRectIG::Aspect() const {
    // Stands in for the quotient of a rectangle without width, which would divide by 0.
    if (left == right) return 10000;
    return (double{0} + bottom - top) / (double{0} + right - left);
}

void TRectIG::Inflate(int dx, int dy) {
    left = SaturateInt(int64_t{left} - dx);
    right = SaturateInt(int64_t{right} + dx);
    top = SaturateInt(int64_t{top} - dy);
    bottom = SaturateInt(int64_t{bottom} + dy);
}

// Each edge stops at the end of the int range by itself, so a rectangle pushed against it loses
// size.
void TRectIG::Desplaza(int dx, int dy) {
    left = SaturateInt(int64_t{left} + dx);
    right = SaturateInt(int64_t{right} + dx);
    top = SaturateInt(int64_t{top} + dy);
    bottom = SaturateInt(int64_t{bottom} + dy);
}

TRectIG& TRectIG::operator+=(const TSizeIG& d) {
    Desplaza(d.cx, d.cy);
    return *this;
}

TRectIG& TRectIG::operator-=(const TSizeIG& d) {
    // The lowest int has no positive counterpart in int, so the sign changes in 64 bits.
    Desplaza(SaturateInt(-int64_t{d.cx}), SaturateInt(-int64_t{d.cy}));
    return *this;
}

void TRectIG::Normalize() {
    if (right < left) std::swap(left, right);
    if (bottom < top) std::swap(top, bottom);
}

void TRectIG::FlipaY(int height) {
    // top is overwritten before bottom needs it. With height 100, the edges 10 and 30 become 70
    // and 90, so top stays the smaller.
    int oldTop = top;
    top = SaturateInt(int64_t{height} - bottom);
    bottom = SaturateInt(int64_t{height} - oldTop);
}

void TRectIG::MultiplicatePor(double k) {
    *this = {TruncInt(left * k), TruncInt(top * k), TruncInt(right * k), TruncInt(bottom * k)};
}

void TRectIG::Set_Center(const TPointIG& p) { Desplaza(p - Centro()); }

void TRectIG::SetWidthCenter(int width, int centre) {
    left = SaturateInt(int64_t{centre} - width / 2);
    // Derived from left, so an odd width stays exact: width 5 round 10 gives 8 to 13.
    right = SaturateInt(int64_t{left} + width);
}

void TRectIG::SetHeightCenter(int height, int centre) {
    top = SaturateInt(int64_t{centre} - height / 2);
    bottom = SaturateInt(int64_t{top} + height);
}

void TRectIG::Resize_Center(int width, int height) {
    // Half of the growth goes to the left, and right follows from the new left. Ancho() must be
    // read before either edge changes.
    left = SaturateInt(int64_t{left} - (int64_t{width} - Ancho()) / 2);
    right = SaturateInt(int64_t{left} + width);
    top = SaturateInt(int64_t{top} - (int64_t{height} - Alto()) / 2);
    bottom = SaturateInt(int64_t{top} + height);
}

TRectIG TRectIG::RectCuadradoInscrito() const {
    TPointIG c = Centro();
    TRectIG square(c, c);
    // Halving drops the remainder: a shorter side of 7 gives a square of 6.
    int half = min_i(Alto(), Ancho()) / 2;
    square.Inflate(half, half);
    return square;
}

void TRectIG::Divide_Rect_V(TRectIG& a, TRectIG& b, double fraction) const {
    // From 10 to 30 with fraction 0.25 the split is 15, an edge that both parts share. The
    // fraction isn't limited to 0..1.
    int split = TruncInt(left + (double(right) - left) * fraction);
    a = b = *this;
    a.right = b.left = split;
}

// The first point replaces the old edges; otherwise they would count as part of the area.
void TRectIG::Crece_Incluyendo(const TPointIG& p, bool first) {
    if (first)
        *this = {p, p};
    else
        *this = {min_i(left, p.x), min_i(top, p.y), max_i(right, p.x), max_i(bottom, p.y)};
}

void TRectIG::Crece_Incluyendo(const TRectIG& r) {
    Crece_Incluyendo({r.left, r.top}, false);
    Crece_Incluyendo({r.right, r.bottom}, false);
}

void TRectIG::Crece_Copiando_Aspecto(const TRectIG& model) {
    double wanted = model.Aspect(), own = Aspect(), width = Ancho(), height = Alto();
    // The aspect is height over width, so a smaller wanted one calls for more width: 100 by 100
    // with 0.5 wanted gives d = (200 - 100) / 2 = 50 on either side.
    if (wanted < own && height > 0) {
        double d = (height / wanted - width) / 2;
        left = TruncInt(left - d);
        right = TruncInt(right + d);
    } else if (wanted > own) {
        double d = (wanted * width - height) / 2;
        top = TruncInt(top - d);
        bottom = TruncInt(bottom + d);
    }
}

void TRectIG::Reduce_Copiando_Aspecto(const TRectIG& model) {
    double wanted = model.Aspect(), own = Aspect(), width = Ancho(), height = Alto();
    if (wanted < own && height > 0) {
        // d is negative here and moves the edges inwards: 100 by 100 with 0.5 wanted gives (50 -
        // 100) / 2 = -25.
        double d = (wanted * width - height) / 2;
        top = TruncInt(top - d);
        bottom = TruncInt(bottom + d);
    } else if (wanted > own) {
        double d = (height / wanted - width) / 2;
        left = TruncInt(left - d);
        right = TruncInt(right + d);
    }
}

void TRectIG::Reduce_A(int maxWidth, int maxHeight, bool keepCentre) {
    int width = Ancho(), height = Alto();
    if (width <= maxWidth && height <= maxHeight) return;
    if (maxWidth <= 0 || maxHeight <= 0 || width <= 0 || height <= 0) return;
    // The larger ratio makes both sides fit: 400 by 300 into 200 by 100 gives 3, hence 133 by 100.
    // What fits already has returned above, so nothing is enlarged.
    float k = max_i(float(width) / maxWidth, float(height) / maxHeight);
    int newWidth = TruncInt(width / k), newHeight = TruncInt(height / k);
    if (keepCentre) {
        Resize_Center(newWidth, newHeight);
    } else {
        right = left + newWidth;
        bottom = top + newHeight;
    }
}

bool TRectIG::Touches(const TRectIG& r) const {
    // Shared edges count as touching. Both edges of r are compared on each side, so r may be given
    // with its edges swapped.
    return !((r.left < left && r.right < left) || (r.left > right && r.right > right) ||
             (r.top < top && r.bottom < top) || (r.top > bottom && r.bottom > bottom));
}

bool TRectIG::Contains(const TRectIG& r) const {
    return left <= r.left && right >= r.right && top <= r.top && bottom >= r.bottom;
}

void TRectIG::SetMaxSize(const TRectIG& limit) {
    // The limit decides which way y runs, and this rectangle must run the same way. Without a
    // common part it becomes all zeros.
    bool down = limit.top < limit.bottom;
    left = max_i(left, limit.left);
    right = min_i(right, limit.right);
    top = down ? max_i(top, limit.top) : min_i(top, limit.top);
    bottom = down ? min_i(bottom, limit.bottom) : max_i(bottom, limit.bottom);
    if (right < left || (down ? bottom < top : top < bottom)) *this = {};
}

int TRectIG::ClipWith(const TRectIG& r) {
    TRectIG common;
    if (!Interseccion_Rect(*this, r, common)) {
        *this = {};
        return 0;
    }
    // 1 means it already lay within r, 2 that it was cut.
    if (common == *this) return 1;
    *this = common;
    return 2;
}

bool Interseccion_Rect(const TRectIG& a, const TRectIG& b, TRectIG& out) {
    TRectIG r(max_i(a.left, b.left), max_i(a.top, b.top), min_i(a.right, b.right), min_i(a.bottom, b.bottom));
    if (r.right < r.left) {
        // When they are apart sideways, out gets just left and right, in crossed order, and keeps
        // its top and bottom. When they are apart in height, out is written in full although the
        // result is false.
        out.left = r.left;
        out.right = r.right;
        return false;
    }
    out = r;
    return r.bottom >= r.top;
}
