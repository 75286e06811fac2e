/*
 * Paints a strip of three tabs into a bitmap, without a window, and tests its pixels and its
 * answers to the mouse. The strip gets to know the tabs only through Paint, so each test paints
 * before it looks for a place. Find then asks the strip which part lies at each x, and the tests
 * press, release and move at the points it returns.
 */
#include "vcl/tabs/TabStrip.h"

#include <gtest/gtest.h>

#include "base/TStringNomFitx.h"
#include "drawing/IDC.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/text/TFontRender.h"

namespace {

class Tabs : public testing::Test {
protected:
    void SetUp() override {
        // The folders come first, so that they are known when the font renderer starts; TearDown
        // undoes both in reverse.
        TStringNomFitx::SetFolders(BUILD_DATA, BUILD_DATA, BUILD_DATA, "", "", "");
        FontRender.Init();
        tabs.Anyade({"Waypoints", true, TColoresIG::Black});
        // The text with noX__ makes a tab without a closing box, as the test for closing checks.
        tabs.Anyade({"noX__Map", true, TColoresIG::Black});
        tabs.Anyade({"Tracks", true, TColoresIG::Black});
    }
    void TearDown() override {
        FontRender.Delete();
        TStringNomFitx::SetFolders("", "", "", "", "", "");
    }

    void Paint(int selected, int focused = -1) {
        IDC dc;
        dib.Crea(400, 24);
        dc.BeginPaint(dib);
        strip.Pinta_Header(dc, {0, 0, 400, 24}, tabs, selected, focused, true);
        dc.EndPaint();
    }
    // The middle of a tab's part; x < 0 when there is none.
    TPointIG Find(int index, int part) const {
        // Both stay -1 if nothing matches, and (-1 - 1) / 2 = -1 tells the caller so. A part found
        // from 10 to 20 gives 15.
        int first = -1, last = -1;
        for (int x = 0; x < 400; x++) {
            int i, p;
            strip.Localiza_Pestanya({x, 12}, i, p);
            if (i == index && p == part) first = first < 0 ? x : first, last = x;
        }
        return {(first + last) / 2, 12};
    }
    int Dark(int x) const { return dib.GetPixel(x, 23).Red(); }

    VectorS<TStrPestanyaLee> tabs;
    TPestanyasLee strip;
    TDibIGrasterizable dib;
};

constexpr int kBody = TPestanyasLee::Tab, kBox = TPestanyasLee::Cerrar;

TEST_F(Tabs, ArePaintedWithAGapInTheRuleUnderTheSelectedOne) {
    Paint(0, 0);
    // Row 23 is the last of the 24, where the rule runs. It is white under the selected tab and
    // dark under its neighbour.
    EXPECT_EQ(dib.GetPixel(Find(0, kBody).x, 23), TColoresIG::White);
    EXPECT_EQ(dib.GetPixel(Find(1, kBody).x, 23).Red(), 0x60);
    EXPECT_EQ(dib.GetPixel(Find(1, kBody).x, 22).Blue(), 0xB6);
    EXPECT_EQ(dib.GetPixel(1, 23).Red(), 0x60);
    Paint(-1);
    // With no tab selected there is no gap: the rule now runs under tab 0 as well.
    EXPECT_EQ(dib.GetPixel(Find(0, kBody).x, 23).Red(), 0x60);
    EXPECT_EQ(dib.GetPixel(1, 23).Red(), 0xF5);
}

TEST_F(Tabs, CloseWhereTheBoxIsPressedAndReleased) {
    const int new_window = TPestanyasLee::kNewWindowIndex;
    Paint(0);
    EXPECT_LT(Find(1, kBox).x, 0);
    // Press and release must meet the same part of the same tab. From box 2 to box 2 closes tab 2;
    // going to its body, or to the box of tab 0, closes nothing and gives -1. The part for a new
    // window follows the same rule.
    const struct {
        TPointIG press, release;
        int close;
        bool opens;
    } cases[] = {{Find(2, kBox), Find(2, kBox), 2, false},
                 {Find(2, kBox), Find(2, kBody), -1, false},
                 {Find(2, kBody), Find(2, kBox), -1, false},
                 {Find(2, kBox), Find(0, kBox), -1, false},
                 {Find(new_window, 3), Find(new_window, 3), -1, true},
                 {Find(new_window, 3), Find(0, kBody), -1, false}};
    // One strip serves all cases, so a release that closes nothing must also forget the press.
    for (const auto& c : cases) {
        bool repaint, opens;
        int index, part, close;
        strip.MouseMoveOver(c.press, repaint);
        strip.MouseDown(c.press, repaint, index, part);
        strip.MouseMoveOver(c.release, repaint);
        strip.MouseUp(c.release, repaint, close, opens);
        EXPECT_EQ(close, c.close);
        EXPECT_EQ(opens, c.opens);
    }
}

TEST_F(Tabs, AskForAPaintWhenTheMouseChangesThem) {
    Paint(0);
    bool repaint;
    // Entering a tab asks for a paint, staying on the same part doesn't, and going from body to
    // box within tab 2 does again.
    for (const auto& [index, part, expected] :
         {std::tuple(1, kBody, true), {1, kBody, false}, {2, kBody, true}, {2, kBox, true}}) {
        strip.MouseMoveOver(Find(index, part), repaint);
        EXPECT_EQ(repaint, expected);
    }
    strip.MouseLeave(repaint);
    EXPECT_TRUE(repaint);
    // Nothing is under the mouse any more, so leaving a second time changes nothing.
    strip.MouseLeave(repaint);
    EXPECT_FALSE(repaint);
}

}  // namespace
