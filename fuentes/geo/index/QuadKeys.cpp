/*
 * Turns tile keys into rectangles and points into keys, both by halving the world square once per
 * digit. Bit 0 of a digit picks east, bit 1 south.
 */
#include "geo/index/QuadKeys.h"

#include "base/DString.h"
#include "geo/plane/TRectIGd.h"

namespace {
constexpr double kSide = 20037508.0;  // half the side of the world square
}

bool QuadTreeStr_to_Rect(const char* key, TRectIGd& r, char base) {
    // An empty key leaves the whole square. For "03", the 0 leaves x -20037508..0 and y
    // 0..20037508, and the 3 leaves x -10018754..0 and y 0..10018754.
    r = TRectIGd(-kSide, kSide, kSide, -kSide);
    for (const char* p = key; *p; p++) {
        const int q = *p - base;
        if (q < 0 || q > 3) return false;
        const float width = static_cast<float>((r.right - r.left) * 0.5);
        const float halfHeight = static_cast<float>((r.top - r.bottom) * 0.5);
        if (q & 1)
            r.left = r.right - width;
        else
            r.right = r.left + width;
        if (q & 2)
            r.top = r.bottom + halfHeight;
        else
            r.bottom = r.top - halfHeight;
    }
    return true;
}

bool CoordM_to_QuadTreeStr(int levels, const vector2D& p, DString& key) {
    key = "";
    TRectIGd r(-kSide, kSide, kSide, -kSide);
    for (int i = 0; i < levels; i++) {
        const vector2D middle = r.Centro();
        // A point exactly on a middle line goes west or south.
        const bool east = middle.x < p.x && p.x < r.right, north = middle.y < p.y && p.y < r.top;
        key << static_cast<char>('0' + east + 2 * !north);
        (east ? r.left : r.right) = middle.x;
        (north ? r.bottom : r.top) = middle.y;
    }
    return true;
}
