#pragma once
#include "drawing/IDC.h"
#include "drawing/text/TPDAUIEngineFont.h"

// What the painters of this room share.
namespace chart_ink {

inline constexpr int kTransparentText = 4;  // IDC::SetBkMode
inline constexpr int kCentred = TextFormat::kCenter | TextFormat::kMiddleVertical;
inline constexpr int kCornerRadius = 5;

inline void UseColour(IDC& dc, TColorIG colour, int width = 1) {
    dc.SetPen(colour, width);
    dc.SetBrush(colour);
}

inline void Write(IDC& dc, const DString& text, TRectIG box, int format) { dc.DrawTextA(text, box, format); }

// The left and top edges belong to it, the other two don't.
inline bool Inside(const TRectIG& r, int x, int y) {
    return x >= r.left && x < r.right && y >= r.top && y < r.bottom;
}

inline TRectIG Inflated(TRectIG r, int pixels) {
    r.Inflate(pixels, pixels);
    return r;
}

class Clipped {
public:
    Clipped(IDC& dc, const TRectIG& area) : dc_(dc) { dc.PushClipRect(area); }
    ~Clipped() { dc_.PopClipRect(); }
    Clipped(const Clipped&) = delete;

private:
    IDC& dc_;
};

}  // namespace chart_ink
