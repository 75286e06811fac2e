/*
 * Fills in font descriptions, either from a face name and style or from an existing LOGFONTW, and
 * sets up the three fixed fonts.
 */
#include "drawing/TFontIG.h"

#include "base/TCodePageHelper.h"

namespace {

TFontIG Arial(int size, bool bold, float factor) {
    TFontIG font;
    std::copy_n(L"Arial", 5, font.lfFaceName);
    font.lfHeight = size;
    font.lfWeight = bold ? 33 : 0;
    font.factor = factor;
    return font;
}

}  // namespace

VectorP<TFontIGStock> FontsStock(0, 10);
TFontIG FontUltaLittle = Arial(13, false, 0), FontLittle = Arial(13, false, 0.5f),
        FontMedium = Arial(16, true, 1);

void TFontIG::Create(const char* face, int size, int scale, bool bold, float new_factor, bool underline) {
    *this = {};
    const DUString name(face);
    // A long name is cut so that the zero set by the reset above remains at the end.
    std::copy_n(name.c_str(), std::min<size_t>(size_t(name.wcslen()), std::size(lfFaceName) - 1), lfFaceName);
    lfHeight = size;
    lfWeight = bold ? 33 : 0;
    lfUnderline = underline;
    created_scale = scale;
    factor = new_factor;
}

void TFontIG::Create(const LOGFONTW& font, float) {
    static_cast<LOGFONTW&>(*this) = font;
    // The unnamed argument has no effect, and created_scale keeps its earlier value.
    factor = 1;
}

DString LOGFONTW::GetName() const {
    return DUString(std::u16string(lfFaceName, lfFaceName + std::wcslen(lfFaceName))).Texto();
}
