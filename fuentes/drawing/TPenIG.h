#pragma once
#include "geo/colours/TColorIG.h"

class TDibIG;

inline constexpr TColorIG kNoColour = 0xFFFFFFFF;  // "none", where a colour may be missing

// How lines are drawn. The top byte of a colour is its opacity; 0 is opaque, too.
//
// A copy has neither the fill colour nor `ext_in_opengl` of the pen that it was made from.
struct TPenIG {
    TPenIG() = default;
    TPenIG(const TPenIG& other) { *this = other; }
    TPenIG& operator=(const TPenIG& other) {
        Create(other.color, other.width, other.style, other.pattern);
        return *this;
    }

    void Create(const TColorIG& color, int width, int style = 0, TDibIG* pattern = nullptr) {
        this->color = color, this->width = width, this->style = style, this->pattern = pattern;
    }
    void Delete() {}

    TColorIG color;
    TColorIG fill_color = kNoColour;  // of the brush that comes with the pen
    int width = 0;                    // pixels
    int style = 0;                    // see TStandardIDCStyles
    TDibIG* pattern = nullptr;        // drawn along the line; somebody else's
    bool ext_in_opengl = false;       // double lines are made of two lines under OpenGL, too
};

// How areas are filled.
struct TBrushIG {
    void Create(const TColorIG& color, int style) {
        this->color = color, this->style = style < 0 ? 0 : style;
    }
    void Delete() {}

    TColorIG color;
    int style = 0;  // 0 solid, 1 hollow, 2 horizontal, 3 vertical, 4 and 5 diagonal lines, 6 and 7 both
};

// Eight rows of eight pixels, drawn where the bits are clear; null: solid.
const uint8_t* GetBrushPatternRas16(int style);
