#pragma once
#include <array>

#include "drawing/bitmaps/TDibIG.h"

class IDC;

// A frame for boxes of any size: the corners of its picture keep their size, the rest is stretched.
//
// The picture belongs to others. Call Init again when it changes its size.
class TDibIGstretch9 {
public:
    TDibIG* dib = nullptr;

    void Init(int border);  // the width of corners and edges
    void Pinta(IDC& dc, const TRectIG& dest, bool without_centre) const;
    bool Es_Ok() const { return dib && dib->Es_Ok(15); }

private:
    // From the top left corner, line by line; the centre last.
    static std::array<TRectIG, 9> Parts(const TRectIG& whole, int border);

    std::array<TRectIG, 9> parts_;
    int border_ = 0;
};
