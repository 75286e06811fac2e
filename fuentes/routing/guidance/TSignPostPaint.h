#pragma once
#include <vector>

#include "base/DString.h"
#include "drawing/TFontIG.h"
#include "geo/colours/TColorIG.h"
#include "geo/plane/TRectIG.h"

class IDC;
class TDibIG;
class TDibIGyMask;

// A road sign of words and small icons, laid out once and painted as often as needed.
//
// In its text "~" parts the words of a line, "@" or "#" begins a line. A word's first character is its type
// and isn't shown: "4" an exit's number, "6" the icon "signpost" + the rest, "B" to "J" a coloured plate.
class TSignPostPaint {
public:
    // The picture stands at the left in half its size; it may be null, and must outlive the sign. The font is
    // that of the first call. `mostLines` 0: all.
    void NewSignPost(IDC& dc, const DString& text, const TDibIG* background, int fontSize, bool bold,
                     int mostLines, int gap);
    void Pinta(IDC& dc, const TPointIG& topLeft, bool translucent, bool box, TColorIG colour, int mostLines,
               int gap) const;
    TSizeIG Size() const { return size_; }

    // The arrow of a lane; a capital letter's is that of a lane to be taken. After one miss always null.
    static const TDibIGyMask* GetDibLaneInfoChar(char lane);

private:
    struct Word {
        char type;
        bool startsLine;
        DString shown;
        const TDibIGyMask* icon;
    };
    static std::vector<Word> WordsOf(const DString& text);
    // its advance
    static int PaintWord(IDC& dc, const Word& word, TRectIG room, TColorIG colour, int& lineHeight);

    DString text_;
    const TDibIG* background_ = nullptr;
    std::vector<Word> words_;
    TSizeIG size_, backgroundSize_;
    TFontIG font_;
    bool hasFont_ = false;
    int lineHeight_ = 0;
};

// Lays a sign out and paints it in its box.
void Pinta_Signpost(IDC& dc, const TPointIG& topLeft, const DString& text, const TDibIG* background,
                    bool translucent, int fontSize, bool bold, TColorIG colour);
