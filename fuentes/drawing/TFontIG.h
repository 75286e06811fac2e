#pragma once
#include <cstdint>

#include "base/DString.h"
#include "base/Vectors.h"

struct LOGFONTW {
    int32_t lfHeight = 0;  // pixels
    int32_t lfWidth = 0, lfEscapement = 0;
    int32_t lfOrientation = 0;  // 900: upwards
    int32_t lfWeight = 0;       // 0 normal, 33 bold
    uint8_t lfItalic = 0;
    uint8_t lfUnderline = 0;  // the second style that the text engine knows
    uint8_t lfStrikeOut = 0, lfCharSet = 0, lfOutPrecision = 0, lfClipPrecision = 0, lfQuality = 0;
    uint8_t lfPitchAndFamily = 0;
    wchar_t lfFaceName[256] = {};  // with a zero at its end

    DString GetName() const;
};

// The font that a text asks for. The text engine looks for the face when the font is selected.
struct TFontIG : LOGFONTW {
    void Create(const char* face, int size, int scale, bool bold, float factor = 1, bool underline = false);
    void Create(const LOGFONTW& font, float = 1);
    void Delete() {}

    int created_scale = 1;  // of the screen that it is meant for
    float factor = 1;
};

struct TFontIGStock : TFontIG {
    DString name;
    int size = 0;
    bool bold = false;
};

// Fonts by number: 1 to 3 are the ones named here, from 10 on those of the list.
extern VectorP<TFontIGStock> FontsStock;
extern TFontIG FontUltaLittle, FontLittle, FontMedium;
