/*
 * Checks how line styles are stored and how they look when drawn. The first tests fill a
 * TStandardIDCStyles of their own and ask it for bitmaps, sizes and names. The later ones draw on
 * a small white Page and compare its pixels as text. The hooks picture has to go through the
 * shared StandardIDCStyles, which is emptied again at the end of that test.
 */
#include <gtest/gtest.h>

#include "drawing/IDC.h"
#include "drawing/TStandardIDCStyles.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"

namespace {

// A failed ASSERT_TRUE leaves only this helper, and the calling test goes on.
void Add(TStandardIDCStyles& styles, int id, int height, const char* name) {
    TDibIG dib;
    ASSERT_TRUE(dib.Crea(8, height, 8));
    dib.nom_fitx = name;
    dib.is_mask = true;
    styles.SetStandardPenStyle(id, dib);
}

// A missing bitmap counts as 0. The sign of the height is dropped, so one made with -16 gives 16.
int HeightFor(TStandardIDCStyles& styles, int id, int width) {
    const TDibIG* dib = styles.GetDibLineStyleId(id, width);
    return dib ? std::abs(dib->Height()) : 0;
}

TEST(LineStyles, TheBitmapThatFitsTheWidth) {
    TStandardIDCStyles styles;
    Add(styles, 20, 4, "FENCE");
    EXPECT_EQ(HeightFor(styles, 20, 1), 4);
    EXPECT_EQ(HeightFor(styles, 20, 100), 4);
    EXPECT_EQ(styles.GetMinSize(20), 4);
    Add(styles, 20, -16, "FENCE");
    Add(styles, 20, 24, "FENCE");  // no power of two: ignored
    Add(styles, 20, 64, "FENCE");
    // The highest bitmap that is not above the width wins: 40 lies between 16 and 64 and gets 16.
    // Widths below 4, even -1, fall back to the lowest one.
    struct {
        int width, height;
    } cases[] = {{0, 4}, {2, 4}, {4, 4}, {10, 4}, {16, 16}, {40, 16}, {-1, 4}};
    for (const auto& k : cases) EXPECT_EQ(HeightFor(styles, 20, k.width), k.height) << k.width;
    EXPECT_EQ(styles.GetMinSize(20), 1);
    Add(styles, 21, 32, "WALL");
    EXPECT_EQ(styles.GetMinSize(21), 8);
    EXPECT_EQ(HeightFor(styles, 19, 5), 0);
    EXPECT_EQ(HeightFor(styles, 0, 5), 0);
}

TEST(LineStyles, NamesInTheList) {
    TStandardIDCStyles styles;
    // Id 0 keeps its own name and the count stays at 14, while id 20 below raises it to 14 + 20 =
    // 34.
    Add(styles, 0, 4, "NEVER");
    EXPECT_EQ(styles.PenCount(), 14);
    Add(styles, 20, 4, "FENCE");
    Add(styles, 9, 4, "MY RAIL");
    EXPECT_EQ(styles.PenCount(), 34);
    EXPECT_STREQ(styles.PenName(0), "SOLID");
    EXPECT_STREQ(styles.PenName(9), "RAIL");
    EXPECT_STREQ(styles.PenName(20), "FENCE");
    // The count covers ids without a name too, so a loop up to PenCount must expect null.
    for (int i : {-1, 12, 13, 14, 19, 21, 33}) EXPECT_EQ(styles.PenName(i), nullptr) << i;
    styles.Deletea();
    EXPECT_EQ(styles.PenCount(), 14);
    EXPECT_EQ(styles.GetDibLineStyleId(20, 1), nullptr);
}

TEST(LineStyles, FadingLinesAreMadeHere) {
    TStandardIDCStyles styles;
    struct {
        int id, first, middle, last;
    } cases[] = {{1240, 255, 15, 255}, {1241, 255, 15, 255}, {1242, 255, 135, 255}};
    // Nothing was added, yet these ids have a bitmap: empty at both edges (255) and densest near
    // the middle row, with 1242 fainter there at 135 than the others at 15.
    for (const auto& k : cases) {
        const TDibIG* dib = styles.GetDibLineStyleId(k.id, 5);
        ASSERT_NE(dib, nullptr);
        EXPECT_TRUE(dib->is_mask);
        EXPECT_EQ(dib->GetPixelIndex(0, 0), k.first);
        EXPECT_EQ(dib->GetPixelIndex(0, 15), k.middle);
        EXPECT_EQ(dib->GetPixelIndex(0, 31), k.last);
    }
    EXPECT_EQ(styles.GetDibLineStyleId(1239, 5), nullptr);
    // An added bitmap takes the place of the built-in one with the same id.
    Add(styles, 1240, 2, "MINE");
    EXPECT_EQ(HeightFor(styles, 1240, 5), 2);
}

// The picture is declared before the dc, so the dc is destroyed first, while its picture still
// exists.
struct Page {
    TDibIGrasterizable dib;
    IDC dc;
    Page() {
        dib.Crea(100, 40);
        dc.BeginPaint(dib);
        dc.Clear(TColoresIG::White);
    }
    // '#' for black, '.' for white, '+' for all others.
    std::string Drawn(const TRectIG& part) const {
        std::string text;
        for (int y = part.top; y < part.bottom; y++) {
            for (int x = part.left; x < part.right; x++) {
                // The top byte is masked off, so only the three colour parts are compared.
                const uint32_t colour = dib.GetPixel(x, y).color & 0xffffff;
                text += colour == 0 ? '#' : colour == 0xffffff ? '.' : '+';
            }
            text += '/';
        }
        return text;
    }
};

// The picture goes along the line, with its upper side to the left, also round a corner.
TEST(LineStyles, PicturesAlongLines) {
    TDibIG hooks;
    ASSERT_TRUE(hooks.Crea(8, -8, 8));
    hooks.is_mask = true;
    // Index 0 is ink and 255 is empty: a full bottom row, and a post two pixels wide in rows 4 to
    // 7.
    for (int y = 0; y < 8; y++)
        for (int x = 0; x < 8; x++) hooks.SetPixelIndex(x, y, y == 7 || (x < 2 && y > 3) ? 0 : 255);
    StandardIDCStyles.SetStandardPenStyle(16, hooks);
    for (bool smooth : {false, true}) {
        Page page;
        page.dc.SetPen(TColoresIG::Black, 8, 16);
        const TPointIG corner[] = {{8, 8}, {40, 8}, {40, 40}};
        page.dc.Polyline(corner, 3, nullptr, 8, smooth);
        EXPECT_EQ(page.Drawn({16, 4, 32, 12}),
                  "................/................/................/................/"
                  "##......##....../##......##....../##......##....../################/");
        // Going down, left is the higher x, so the bottom row of the picture lies at x = 36. Rows
        // 16 and 17 cross the post, and the next two only the bottom row.
        EXPECT_EQ(page.Drawn({36, 16, 44, 20}), "####..../####..../#......./#......./");
    }
    StandardIDCStyles.Deletea();
}

// Without a colour for it, the ground shows between the two lines.
TEST(LineStyles, DoubleLinesAreFreeInside) {
    struct {
        TColorIG fill;
        const char* want;  // from top to bottom
    } cases[] = {{kNoColour, "././#/#/./././././././#/././"},
                 {TColorIG(255, 0, 0), "././#/#/+/+/+/+/+/+/+/#/././"}};
    for (const auto& k : cases) {
        Page page;
        // If the brush were used for the inside, it would show as '#' there.
        page.dc.SetBrush(TColoresIG::Black);  // of what was drawn before
        TPenIG pen;
        pen.Create(TColoresIG::Black, 10, 6);
        pen.fill_color = k.fill;
        page.dc.SetPen(pen);
        // Column 50 is read, right at the middle point, so a gap or overlap at the joint would
        // show. The 10 rows run from 15 to 24.
        const TPointIG line[] = {{0, 20}, {50, 20}, {100, 20}};
        page.dc.Polyline(line, 3, nullptr, 10);
        EXPECT_EQ(page.Drawn({50, 13, 51, 27}), k.want);
    }
}

}  // namespace
