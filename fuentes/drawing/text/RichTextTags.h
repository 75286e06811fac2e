#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "drawing/text/TextLayout.h"

// Rich text: a text that begins with "\varnorichtext;", with marks between "\" and ";".
//
// "\b;" and "\-b;" switch bold on and off, "\i;" italics, "\u;" underlining. "\n;" is a line feed, "\t;" a
// tab,
// "\\" the backslash. "\fontsize:18;", "\fontsize:++;" (two larger), "\fontsize:--;", "\fontsize:reset;".
// "\color:RRGGBB;", "\bgcolor:RRGGBB;", both also with "reset". "\center;", "\right;", "\left;" and
// "\justify;" count from the line on whose first letter follows. "\image:NAME|width|height|left|gap|gap
// below|rotation;" shows a picture, with "left" beside the lines that follow. Unknown marks show nothing.

bool IsTextVarnoRich(std::u16string_view text);
bool IsTextVarnoRich(const DString& text);

struct TRichItem {
    char32_t character;  // 0: a picture
    uint16_t style, image;
    int source;  // where it stands in the text
};

// What is to be shown of a text, one character after the other. Without `rich` it has no marks. Pictures come
// as the fields of their marks.
struct TRichText {
    TRichText(std::u16string_view text, const TPDAUIEngineFont& font, bool rich);

    std::vector<TRichItem> items;
    std::vector<TTextLayout::TStyle> styles;
    std::vector<std::vector<DString>> images;

private:
    void Mark(std::u16string_view mark, int source);
    void Add(char32_t c, int source);

    TTextLayout::TStyle style_;
    int font_size_ = 0;
    bool changed_ = true;
};
