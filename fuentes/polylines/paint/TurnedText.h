#pragma once
#include <string>

#include "geo/plane/TRectIG.h"

class IDC;

// One line of text at any angle, in the context's font and text colour, put together from single letters.
class TurnedText {
public:
    TurnedText(IDC& dc, const char* text, int codepage = 0);

    int Width() const { return width_; }
    int Height() const { return height_; }

    // `along`: the direction of reading on the screen, of length 1. False: another text stands there.
    bool Paint(const vector2D& centre, const vector2D& along) const;

private:
    bool Reserve(const vector2D& centre, const vector2D& along) const;

    IDC& dc_;
    std::u16string letters_;
    int width_ = 0, height_ = 0;
};
