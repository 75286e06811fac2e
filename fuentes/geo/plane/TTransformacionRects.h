#pragma once
#include "geo/plane/TRectIG.h"

// Linear maps of one interval or rectangle onto another.
//
// Init takes c to f and e to g. An interval without length takes everything to 0.
struct TTranformacionIntervals {
    double a = 0, b = 0;

    void Init(double c, double e, double f, double g);
    double operator()(double value) const { return value * a + b; }
};

// The same in whole numbers, for loops; a has 20 fractional bits.
struct TTranformacionIntervals_i {
    int64_t a = 0;
    int b = 0;

    void Init(int c, int e, int f, int g);
    int operator()(int value) const { return SaturateInt((value * a >> 20) + b); }
};

struct TTransformacionRects {
    TTranformacionIntervals x, y;

    TTransformacionRects(const TRectIG& from, const TRectIG& to);
    TPointIG Trans(const TPointIG& p) const { return {TruncInt(x(p.x)), TruncInt(y(p.y))}; }
    TRectIG Trans(const TRectIG& r) const;
};
