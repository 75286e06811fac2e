/*
 * Checks the layout of text before it is drawn: PrepareText turns a string into lines, letters and
 * styles, and the tests read positions and order from that result. Lines hold a first index and a
 * count into the common list of letters, which is in the order of drawing, from left to right,
 * even for Hebrew. The expected widths are measured with the same font, so the cases don't depend
 * on fixed pixel numbers. The last tests go through the manager, which draws, finds a fitting size
 * and fills the cursor singleton.
 */
#include <gtest/gtest.h>

#include "base/TCodePageHelper.h"
#include "drawing/Lettering.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/text/RightToLeft.h"
#include "drawing/text/TCursorTTF.h"
#include "drawing/text/TextLayout.h"

using namespace TextFormat;

namespace {

using TRenderer = TPDAUIEngineFontRendererTTF;

// Joins the test fixture with the sample picture, so that the tests reach its dc, dib and
// Manager() directly. The first renderer is taken to be arial.
struct TextLines : testing::Test, LetterSamples {
    TRenderer& arial = static_cast<TRenderer&>(Manager().renderers[0]);
    TPDAUIEngineFont font{"arial", 14};

    // A width or a number of lines of -1 means no limit.
    const TTextLayout& Set(const char* text, int format = 0, int width = -1, int lines = -1) {
        return arial.PrepareText(font, text, format, width, lines);
    }
    int Width(const char* text) { return Set(text).width; }

    // The lines as they are drawn, with "|" between.
    static std::string Shown(const TTextLayout& t) {
        // Collected in UTF-16 and converted to UTF-8 at the end. The cast keeps 16 bits, enough
        // for the letters used here.
        std::u16string all;
        for (const auto& line : t.lines) {
            if (&line != &t.lines[0]) all += u'|';
            for (int i = 0; i < line.count; i++) all += char16_t(t.letters[size_t(line.first + i)].character);
        }
        return DUString(all).Texto(65001).c_str();
    }
};

// Stands in for the font configuration: it sets the base direction and leaves the other values as
// they came.
void Leftwards(void*, int&, bool& right_to_left, int&) { right_to_left = true; }

}  // namespace

TEST_F(TextLines, BreakWhereTheyMay) {
    // The room is exactly "Puebla de", yet "de" moves to the second line in the first case. Once
    // the allowed number of lines is reached, the last one takes the rest unbroken, and without
    // kBreakLines the width breaks nothing and a line feed vanishes.
    const int w = Width("Puebla de");
    struct {
        const char *text, *want;
        int format, width, lines;
    } cases[] = {
        {"Puebla de Don Rodrigo", "Puebla |de Don |Rodrigo", kBreakLines, w, -1},
        {"Puebla de Don Rodrigo", "Puebla |de Don Rodrigo", kBreakLines, w, 2},
        {"Puebla de Don Rodrigo", "Puebla de Don Rodrigo", 0, w, -1},
        {"Puebla de Don Rodrigo", "Puebla ...", kBreakLines | kEllipsis, w + 4, 1},
        {"Puebla de Don Rodrigo", "Puebla ...", kEllipsis, w + 4, -1},
        {"Villarrubia", "Villarrubia", kEllipsis, w, -1},  // a single word isn't cut
        {"Llanfairpwllgwyn", "Llanfairpwllg|wyn", kBreakLines, Width("Llanfairpwllg"), -1},
        {"one\ntwo\n", "one|two|", kBreakLines, -1, -1},
        {"one\ntwo", "onetwo", 0, -1, -1},
        {"abc", "a|b|c", kBreakLines, 2, -1},
        {"", "", kBreakLines, 50, -1},
    };
    for (const auto& k : cases) EXPECT_EQ(Shown(Set(k.text, k.format, k.width, k.lines)), k.want) << k.text;

    const TTextLayout& t = Set("Puebla de Don Rodrigo", kBreakLines, w);
    // The space at the end of a broken line isn't counted in its width.
    EXPECT_EQ(t.lines[0].width, arial.PrepareText(font, "Puebla", 0, -1, -1).width);
    EXPECT_EQ(t.height, 3 * 15);
    EXPECT_EQ(arial.MesureLinesHeight(font, "Puebla de Don Rodrigo", 2, w), 2 * 15);
    // The letter after a tab starts at a multiple of four widths of "a".
    EXPECT_EQ(Set("a\tb").letters[2].x %
                  (4 * arial.GetOrCreateCachedChar(arial.GetOrCreateCachedSize(font), U'a').width),
              0);
    EXPECT_EQ(Set("long line\nx", kBreakLines).width, Width("long line"));
}

TEST_F(TextLines, WhatIsCutFitsWithItsDots) {
    // Tries each width from 60 to 159, because an error of one pixel in the room kept for the dots
    // would show at some widths only.
    for (int w = 60; w < 160; w++) {
        const TTextLayout& t = Set("San Martín de la Vega del Alberche", kEllipsis, w);
        const auto& last = t.letters.back();
        EXPECT_LE(last.x + last.advance, w);
        EXPECT_EQ(last.character, U'.');
    }
}

TEST_F(TextLines, RichTextMarks) {
    // The mark at the start switches the others on; without it they are plain text. An unknown
    // mark and one left open at the end are swallowed. Signed font sizes count characters, not the
    // number: "+++" gives 14 + 3, "+4" gives 14 + 2 and "-0" gives 14 - 2.
    const struct {
        const char *text, *want;
        int size;  // of the last letter
        bool bold;
    } cases[] = {
        {"\\varnorichtext;a\\b;b\\-b;c", "abc", 14, false},
        {"\\varnorichtext;a\\\\b\\n;\\b;c", "a\\b|c", 14, true},
        {"\\varnorichtext;a\\unknown;b\\b", "ab", 14, false},
        {"\\varnorichtext;\\fontsize:+++;a", "a", 17, false},
        {"\\varnorichtext;\\fontsize:+4;a", "a", 16, false},
        {"\\varnorichtext;\\fontsize:18;a", "a", 18, false},
        {"\\varnorichtext;\\fontsize:-0;a", "a", 12, false},
        {"a\\b;b", "a\\b;b", 14, false},
        {"\\varnorichtext;\\fontsize:30;\\fontsize:reset;a", "a", 14, false},
    };
    for (const auto& k : cases) {
        const TTextLayout& t = Set(k.text, kBreakLines);
        EXPECT_EQ(Shown(t), k.want);
        const auto& style = t.styles[t.letters.back().style];
        EXPECT_EQ(style.size, k.size) << k.text;
        EXPECT_EQ(style.bold, k.bold) << k.text;
    }
    EXPECT_GT(Width("\\varnorichtext;\\b;Murcia"), Width("Murcia"));
}

TEST_F(TextLines, PicturesInRichText) {
    TDibIG picture;
    // The picture is 40 wide and 20 high; the minus sign asks for rows from top to bottom.
    picture.Crea(40, -20, 24, 321);
    picture.SetAllPixels(TColoresIG::LtRed);
    Manager().SetCallbackGetImage(
        [](void* data, const char* name) {
            return std::strcmp(name, "star.png") ? nullptr : static_cast<TDibIG*>(data);
        },
        &picture);
    const int w = 200;
    const char* beside = "\\varnorichtext;\\image:star.png|60|36|left;one\\n;two\\n;three\\n;four";
    const TTextLayout& t = Set(beside, kBreakLines, w);
    ASSERT_EQ(t.lines.size(), 4u);
    const auto left = [&](int line) { return t.letters[size_t(t.lines[size_t(line)].first + !line)].x; };
    // Text starts at 60 + 10 = 70 beside the picture. With lines of 15 pixels the third begins at
    // 30, still beside it, and the fourth at 45, past its end at 41.
    EXPECT_NEAR(left(0), 70, 1);
    EXPECT_NEAR(left(2), 70, 1);
    EXPECT_NEAR(left(3), 0, 1);  // 36 pixels and 5 below
    // A picture 100 wide leaves about 10 of the 120 pixels after the gap, too few for the word,
    // which goes below.
    EXPECT_EQ(Set("\\varnorichtext;\\image:star.png|100||left;one", kBreakLines, 120).lines.size(), 2u);
    // A picture within the line raises it to its own 20 pixels, but without kBreakLines it takes
    // no width. One that can't be found leaves no letter behind.
    EXPECT_EQ(Set("\\varnorichtext;a\\image:star.png;", kBreakLines, w).lines[0].height, 20);
    EXPECT_EQ(Width("\\varnorichtext;a\\image:star.png;"), Width("a"));
    EXPECT_EQ(Set("\\varnorichtext;a\\image:moon.png;", 0, w).letters.size(), 1u);

    TRectIG box(10, 10, 210, 90);
    EXPECT_TRUE(Manager().Draw(dc, font, TColoresIG::Black, nullptr, beside, box, kBreakLines));
    // The box starts at 10, so the picture covers columns 10 to 69 and rows 10 to 45: this is its
    // last pixel and the next one checked is just outside.
    EXPECT_EQ(dib.GetPixel(69, 45).color & 0xFFFFFF, TColoresIG::LtRed.color);
    EXPECT_EQ(dib.GetPixel(70, 46).color & 0xFFFFFF, TColoresIG::White.color);
}

TEST_F(TextLines, ArabicLettersJoin) {
    // Letters become their isolated, initial, medial or final forms. Lam and alef melt into one
    // sign, and a space at the end keeps the length of the text. After a joining letter the two
    // stay apart.
    const struct {
        std::u16string text, want;
    } cases[] = {
        {u"\u0627", u"\uFE8D"},
        {u"\u0628\u0628\u0628", u"\uFE91\uFE92\uFE90"},
        {u"\u0644\u0627 a", u"\uFEFB a "},
        {u"\u0628\u0644\u0627", u"\uFE91\uFEE0\uFE8E"},
        {u"\u0621", u"\uFE80"},
        {u"\u0628\u0626\u0631", u"\uFE91\uFE8C\uFEAE"},  // a well
        {u"Quito", u"Quito"},
    };
    for (const auto& k : cases) {
        std::u16string text = k.text;
        ArabizeText(text);
        EXPECT_EQ(text, k.want);
    }
}

// As the Unicode bidirectional algorithm orders them in lines from left to right.
TEST_F(TextLines, HebrewRunsFromRightToLeft) {
    // The wanted text is in the order seen from the left. Digits keep their order inside Hebrew,
    // and brackets are swapped for their mirror images so that they still enclose the word.
    const struct {
        const char *text, *want;
    } cases[] = {
        {"אבג", "גבא"},
        {"אב גד ab", "דג בא ab"},
        {"ab אב גד", "ab דג בא"},
        {"ג'סר א-זרקא", "אקרז-א רס'ג"},
        {"חיפה (מרכז) 12:30", "12:30 (זכרמ) הפיח"},
        {"5 אב 7 km", "5 7 בא km"},
    };
    for (const auto& k : cases) EXPECT_EQ(Shown(Set(k.text)), k.want);
    for (const char* text : {"الجزائر", "وهران", "אב גד ab"}) {
        const TTextLayout& t = Set(text);
        EXPECT_LE(t.letters.back().x + t.letters.back().advance, t.width) << text;
        EXPECT_EQ(t.lines[0].width, t.width);
    }
    // What is read first stands on the first line.
    EXPECT_EQ(Shown(Set("אבג דהו", kBreakLines, Width("אבג דה"))), "גבא |והד");

    // From here the base direction is right to left: the first run stands at the right end, while
    // text without Hebrew stays as it was. The dots of a cut text come at the left.
    TRenderer::GetFontConfig = Leftwards;
    EXPECT_EQ(Shown(Set("אב (גד) ab 12")), "ab 12 (דג) בא");
    EXPECT_EQ(Shown(Set("Tel Aviv 5, אב")), "בא ,Tel Aviv 5");
    EXPECT_EQ(Shown(Set("Tel Aviv, 5.")), "Tel Aviv, 5.");
    EXPECT_EQ(Shown(Set("אבגד הוזח טיכל", kEllipsis, Width("אבגד הוזח"))).substr(0, 3), "...");
}

TEST_F(TextLines, SizeThatFits) {
    const TRectIG box(0, 0, 120, 30);
    const int size = Manager().MeasureRequiredFontSize(font, "Zaragoza", box, 0);
    font.size = size;
    // One pixel over the box is allowed. A size a quarter larger has to overflow, which shows that
    // the result isn't needlessly small.
    EXPECT_LE(Manager().Measure(font, "Zaragoza").cx, 121);
    font.size = size * 5 / 4;
    EXPECT_GT(Manager().Measure(font, "Zaragoza").cx, 121);
    // The search stops at 300 however large the box is, and a box without height gives 0.
    EXPECT_EQ(Manager().MeasureRequiredFontSize(font, "i", {0, 0, 9000, 9000}, 0), 300);
    EXPECT_EQ(Manager().MeasureRequiredFontSize(font, "i", {0, 0, 10, 0}, 0), 0);
}

TEST_F(TextLines, CursorAndSelection) {
    TCursorTTF& cursor = TCursorTTF::Get();
    // The cursor is a singleton, so its state is copied here and put back at the end.
    const TCursorTTF before = cursor;
    const auto draw = [&](const char* text) {
        TRectIG box(0, 0, 100, 60);
        Manager().Draw(dc, font, TColoresIG::Black, nullptr, text, box, kBreakLines | kTellCursor);
    };
    const auto select = [&](int start, int end) {
        cursor.mode = 0;
        cursor.start = cursor.low = start;
        cursor.end = cursor.high = end;
    };
    select(1, 3);
    draw("HHHHH");
    // The step from one H to the next; the width of a single H may differ from it.
    const int h = Width("HH") - Width("H");
    EXPECT_EQ(cursor.first_part.Ancho(), 2 * h);
    EXPECT_EQ(cursor.first_part.Alto(), 14);
    // A left of -999 marks a part that isn't in use. A selection has a first line, whole lines
    // between and a last line.
    EXPECT_EQ(cursor.middle_part.left, -999);
    EXPECT_EQ(cursor.last_part.left, -999);
    EXPECT_EQ(dib.GetPixel(cursor.first_part.left, 1).color & 0xFFFFFF, TColoresIG::LtGreen.color);
    EXPECT_EQ(dib.GetPixel(cursor.first_part.right, 1).color & 0xFFFFFF, TColoresIG::White.color);

    // Line feeds count as positions: the third line starts at 8, so 1 to 10 covers part of the
    // first line, the whole second and two letters of the third.
    select(1, 10);
    draw("HHH\nHHH\nHHH");
    EXPECT_EQ(cursor.middle_part, TRectIG(cursor.middle_part.left, 14, cursor.middle_part.right, 30));
    EXPECT_EQ(cursor.last_part.top, 30);
    select(1, 6);
    draw("HHH\nHHH");
    EXPECT_EQ(cursor.middle_part.left, -999);

    cursor.mode = 1;
    // The second letter spans h to 2h, so 2h - 2 is in its right half and the cursor goes behind
    // it, to position 2.
    cursor.place_point = {h + h - 2, 5};  // the right half of the second letter
    draw("HHHHH");
    EXPECT_EQ(cursor.start, 2);
    EXPECT_EQ(cursor.end, 2);
    cursor = before;
}
