/*
 * Works out the factor and offset of linear maps between intervals, in doubles or fixed point; a
 * rectangle takes one map per axis.
 */
#include "geo/plane/TTransformacionRects.h"

void TTranformacionIntervals::Init(double c, double e, double f, double g) {
    a = b = 0;
    if (std::fabs((c - e) * (f - g)) < 1e-5) return;
    a = (f - g) / (c - e);
    b = f - a * c;
}

void TTranformacionIntervals_i::Init(int c, int e, int f, int g) {
    a = b = 0;
    if (c == e || f == g) return;
    a = TruncInt64((double(f) - g) / (double(c) - e) * (1 << 20));
    // Uses the same rounded product as operator(), so c lands exactly on f despite the bits cut
    // from a.
    b = SaturateInt(f - (c * a >> 20));
}

TTransformacionRects::TTransformacionRects(const TRectIG& from, const TRectIG& to) {
    x.Init(from.left, from.right, to.left, to.right);
    y.Init(from.top, from.bottom, to.top, to.bottom);
}

TRectIG TTransformacionRects::Trans(const TRectIG& r) const {
    return {TruncInt(x(r.left)), TruncInt(y(r.top)), TruncInt(x(r.right)), TruncInt(y(r.bottom))};
}
