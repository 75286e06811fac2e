#include "geo/index/QuadKeys.h"

#include "base/DString.h"
#include "geo/plane/TRectIGd.h"

namespace {
constexpr double kSide = 20037508.0;  // half the side of the world square
}

bool QuadTreeStr_to_Rect(const char* clave, TRectIGd& r, char base) {
    r = TRectIGd(-kSide, kSide, kSide, -kSide);
    for (const char* p = clave; *p; p++) {
        const int q = *p - base;
        if (q < 0 || q > 3) return false;
        const float ancho = static_cast<float>((r.right - r.left) * 0.5);
        const float alto = static_cast<float>((r.top - r.bottom) * 0.5);
        if (q & 1)
            r.left = r.right - ancho;
        else
            r.right = r.left + ancho;
        if (q & 2)
            r.top = r.bottom + alto;
        else
            r.bottom = r.top - alto;
    }
    return true;
}

bool CoordM_to_QuadTreeStr(int niveles, const vector2D& p, DString& clave) {
    clave = "";
    TRectIGd r(-kSide, kSide, kSide, -kSide);
    for (int i = 0; i < niveles; i++) {
        const vector2D middle = r.Centro();
        const bool este = middle.x < p.x && p.x < r.right, norte = middle.y < p.y && p.y < r.top;
        clave << static_cast<char>('0' + este + 2 * !norte);
        (este ? r.left : r.right) = middle.x;
        (norte ? r.bottom : r.top) = middle.y;
    }
    return true;
}
