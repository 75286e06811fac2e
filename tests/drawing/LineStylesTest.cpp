#include <gtest/gtest.h>

#include "drawing/IDC.h"
#include "drawing/TStandardIDCStyles.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"

namespace {

void Add(TStandardIDCStyles& styles, int id, int height, const char* name) {
    TDibIG dib;
    ASSERT_TRUE(dib.Crea(8, height, 8));
    dib.nom_fitx = name;
    dib.is_mask = true;
    styles.SetStandardPenStyle(id, dib);
}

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
    Add(styles, 0, 4, "NEVER");
    EXPECT_EQ(styles.PenCount(), 14);
    Add(styles, 20, 4, "FENCE");
    Add(styles, 9, 4, "MY RAIL");
    EXPECT_EQ(styles.PenCount(), 34);
    EXPECT_STREQ(styles.PenName(0), "SOLID");
    EXPECT_STREQ(styles.PenName(9), "RAIL");
    EXPECT_STREQ(styles.PenName(20), "FENCE");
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
    for (const auto& k : cases) {
        const TDibIG* dib = styles.GetDibLineStyleId(k.id, 5);
        ASSERT_NE(dib, nullptr);
        EXPECT_TRUE(dib->is_mask);
        EXPECT_EQ(dib->GetPixelIndex(0, 0), k.first);
        EXPECT_EQ(dib->GetPixelIndex(0, 15), k.middle);
        EXPECT_EQ(dib->GetPixelIndex(0, 31), k.last);
    }
    EXPECT_EQ(styles.GetDibLineStyleId(1239, 5), nullptr);
    Add(styles, 1240, 2, "MINE");
    EXPECT_EQ(HeightFor(styles, 1240, 5), 2);
}

TEST(LineStyles, WithoutOpenGLPicturesAreSolid) {
    TDibIGrasterizable dib;
    IDC dc;
    dib.Crea(100, 20);
    dc.BeginPaint(dib);
    dc.Clear(TColoresIG::White);
    dc.SetPen(TColoresIG::Black, 1, 2);  // dotted and thin: nothing of that may stay
    dc.SetPen(TColoresIG::Black, 5, 16);
    dc.Line(TPointIG(5, 10), TPointIG(95, 10));
    dc.EndPaint();
    for (int x = 10; x < 90; x++)
        for (int y = 8; y <= 12; y++) ASSERT_EQ(dib.GetPixel(x, y).color & 0xFFFFFF, 0u) << x << " " << y;
}

}  // namespace
