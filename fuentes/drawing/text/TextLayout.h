#pragma once
#include <optional>
#include <string>
#include <vector>

#include "drawing/text/TPDAUIEngineFontRendererTTF.h"
#include "geo/colours/TColorIG.h"

class TDibIG;

// A text set in lines: what measuring and drawing share.
//
// Positions are pixels from the left edge and the top of the text, before lines are aligned.
struct TTextLayout {
    enum TAlign : uint8_t { AsGiven, Left, Center, Right, Justify };

    struct TStyle {  // what the marks of rich text change
        int size = 0;
        bool bold = false, italic = false, underline = false;
        TAlign align = AsGiven;
        std::optional<TColorIG> color, background;  // none: those of the call
        TPDAUIEngineFontRendererTTF::TCachedSize* metrics = nullptr;
    };
    struct TImage {
        TDibIG* dib = nullptr;
        int width = 0, height = 0;
        bool floating = false;  // text flows around its right side
        int gap = 0, gap_below = 0;
        double rotation = 0;
    };
    struct TLetter {
        TPDAUIEngineFontRendererTTF::TCachedChar* glyph;  // null: a picture
        int x, advance;
        uint16_t style, image;
        char32_t character;
        int source;  // where it stands in the text
    };
    struct TLine {
        int first = 0, count = 0;  // letters
        int width = 0;             // without the space that it was wrapped at
        int spaces = 0;            // that justifying may widen
        bool ended = true;         // by a line feed or the end of the text; else it was wrapped
        int top = 0, height = 0;
        int descent = 0;  // the lowest of its fonts, negative
    };

    int width = 0, height = 0;
    std::vector<TLetter> letters;
    std::vector<TLine> lines;
    std::vector<TStyle> styles;
    std::vector<TImage> images;
    int length = 0;  // of the text
    bool rich = false;

    // The height of the first n lines; -1: of all.
    int HeightOf(int n) const;
};

// Sets one text, whose letters have the form in which they are drawn; see RightToLeft.h. `rich`: with marks.
TTextLayout SetText(TPDAUIEngineFontRendererTTF& renderer, const TPDAUIEngineFont& font,
                    std::u16string_view text, bool rich, int format, int max_width, int max_lines);
