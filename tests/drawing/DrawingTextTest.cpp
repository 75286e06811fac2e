/*
 * Checks where the context asks a text engine to write, which font it asks for, which labels are
 * left out and how names are shortened. Engine registers itself in callbacks that belong to IDC as
 * a whole, not to one context, so one engine serves at a time. Its letters take size / 2 pixels a
 * byte, from which the expected boxes follow.
 */
#include <gtest/gtest.h>

#include <random>

#include "drawing/IDC.h"
#include "drawing/text/ShortName.h"

namespace {

// A text engine whose letters are half as wide as high, and which writes down what it is asked for.
struct Engine {
    DString log;

    static bool Draw(void* engine, IDC&, const TColorIG& color, const TColorIG* back, const DString& text,
                     TRectIG& r, int format, int size, int orientation, int length, const char* face,
                     bool bold) {
        // Each call replaces the log, so it shows just the last request; a log left unchanged
        // means that none was made.
        static_cast<Engine*>(engine)->log.Dsprintf(
            "%s (%d,%d,%d,%d) %06x/%06x f%d s%d o%d n%d %s%s", text.c_str(), r.left, r.top, r.right, r.bottom,
            color.color, back ? back->color : 0, format, size, orientation, length, face, bold ? "!" : "");
        return true;
    }
    static TSizeIG Extent(void*, const DString&, int length, int size, int, bool) {
        return {length * size / 2, size};
    }
    static int SetFont(void* engine, int, const char* face, int size, bool bold, int orientation,
                       bool underline) {
        static_cast<Engine*>(engine)->log.Dsprintf("%s %d%s%s %d", face, size, bold ? " bold" : "",
                                                   underline ? " under" : "", orientation);
        return 0;
    }

    Engine() { IDC::SetFontFunctionCallbacks(Draw, Extent, SetFont, nullptr, this); }
    // Otherwise the callbacks would keep a pointer to an engine that no longer exists.
    ~Engine() { IDC::SetFontFunctionCallbacks(nullptr, nullptr, nullptr, nullptr, nullptr); }
};

}  // namespace

TEST(DrawingText, PlacesTextsAtPoints) {
    Engine engine;
    IDC dc;
    dc.SetFont("Arial", 20);
    dc.SetTextColor(0x0000FF);
    // Casa has 4 bytes, at size 20 that is 40 x 20 pixels. Alignment 2 ends at x = 100 and 6 is
    // centred on it; turned by -90 the box is 20 x 40 and goes up from y = 10.
    struct {
        int align;
        float turned;
        const char* want;
    } cases[] = {
        {0, 0, "Casa (100,10,140,30) 0000ff/000000 f0 s20 o0 n-1 Arial"},
        {2, 0, "Casa (60,10,100,30) 0000ff/000000 f0 s20 o0 n-1 Arial"},
        {6, 0, "Casa (80,10,120,30) 0000ff/000000 f0 s20 o0 n-1 Arial"},
        {0, -90, "Casa (100,-30,120,10) 0000ff/000000 f0 s20 o-90 n-1 Arial"},
    };
    for (const auto& k : cases) {
        dc.SetTextAlign(k.align);
        dc.SetFontOrientation(k.turned);
        // Otherwise the text would meet its own label from the round before and be left out.
        dc.ClearLabels();
        dc.TextOut(100, 10, "Casa");
        EXPECT_EQ(engine.log, k.want);
        // The label is kept as if the text were neither aligned nor turned.
        EXPECT_EQ(dc.labels[0], TRectIG(100, 10, 140, 30));
    }
    engine.log = "";
    dc.TextOut(130, 20, "Mar");  // lies over the other one
    EXPECT_EQ(engine.log, "");

    dc.SetBkMode(5);
    dc.SetBkColor(0x00FF00);
    TRectIG box(1, 2, 3, 4);
    dc.DrawTextA("Casa", 2, box, 8);
    EXPECT_EQ(engine.log, "Ca (1,2,3,4) 0000ff/00ff00 f8 s20 o-90 n2 Arial");
    dc.DrawTextW(L"¿Qué?", -1, box, 0);
    EXPECT_TRUE(engine.log.strstr("¿Qué? (") == 0) << engine.log.c_str();
    EXPECT_EQ(dc.GetTextExtent("Casa").cx, 40);

    dc.fonts_enabled = false;
    EXPECT_EQ(dc.GetTextExtent("Casa").cx, 0);
}

TEST(DrawingText, SelectsFonts) {
    Engine engine;
    IDC dc;
    dc.SetFont("Tahoma", 18, 0, 0, 0, 33, false, true, -90);
    EXPECT_EQ(engine.log, "Tahoma 18 bold under -90");
    dc.SetFont("Tahoma", 18, 0, 0, 0, 700);
    EXPECT_EQ(engine.log, "Tahoma 18 0");
    EXPECT_TRUE(dc.font_bold);

    dc.screen_scale = 2;
    dc.SetFontStock(3);
    EXPECT_EQ(engine.log, "Arial 28 bold 0");
    const int id = IDC::CreateStockFont("Añil", 13, 0, false, 1);
    // The third argument doesn't count when an existing font is looked up, the fourth does.
    EXPECT_EQ(IDC::CreateStockFont("Añil", 13, 1, false, 1), id);
    EXPECT_NE(IDC::CreateStockFont("Añil", 13, 1, true, 1), id);
    dc.screen_scale = 1;
    dc.SetFontStock(id);
    EXPECT_EQ(engine.log, "Añil 13 0");
    // An unknown number leaves the font as it is.
    dc.SetFontStock(99);
    EXPECT_EQ(engine.log, "Añil 13 0");
    IDC::DeleteGlobals();
    EXPECT_EQ(IDC::GetStockFont(id), nullptr);
}

TEST(DrawingText, TextsNeverTouch) {
    std::mt19937 random(4);
    for (int round = 0; round < 5; round++) {
        DcLabels labels;
        // A plain list as the measure: Inserta must accept a rectangle exactly when it touches
        // none of those kept so far. Negative places and a few very wide rectangles are among
        // them.
        std::vector<TRectIG> kept;
        for (int i = 0; i < 3000; i++) {
            const TPointIG at(int(random() % 9000) - 2000, int(random() % 9000) - 2000);
            const bool huge = i % 500 == 0;
            const TRectIG rect(at, TSizeIG{int(random() % (huge ? 5000 : 150)), int(random() % 30)});
            const bool room = std::ranges::none_of(kept, [&](const TRectIG& r) { return r.Touches(rect); });
            ASSERT_EQ(labels.Inserta(rect), room) << round << ' ' << i;
            if (room) kept.push_back(rect);
        }
        labels.Vacia();
        EXPECT_TRUE(labels.Inserta(kept[0]));
    }

    DcLabels labels;
    for (int i = 0; i < 5001; i++) EXPECT_TRUE(labels.Inserta({10 * i, 0, 10 * i + 5, 5}));
    // The place is free, but after 5001 labels no more are taken.
    EXPECT_FALSE(labels.Inserta({0, 100, 5, 105}));
}

TEST(DrawingText, LongNamesLoseTheirMiddle) {
    Engine engine;
    IDC dc;
    dc.SetFont("Arial", 20);  // 10 pixels a byte
    // 150 pixels hold 15 bytes: 4, the ellipsis with 3, and 8. Characters stay whole: an ñ has two
    // bytes, and a fourth one would need 110 pixels. The last character is kept even where it
    // doesn't fit.
    const struct {
        int width;
        const char *name, *want;
    } cases[] = {{270, "2026-12-29-VGP-xYYY-01.TRK", "2026-12-29-VGP-xYYY-01.TRK"},
                 {150, "2026-12-29-VGP-xYYY-01.TRK", "2026\u2026Y-01.TRK"},
                 {100, "ñññññññ", "ñ\u2026ññ"},
                 {1, "ab", "\u2026b"}};
    for (const auto& c : cases) EXPECT_STREQ(ShortName(dc, c.name, c.width), c.want);

    // The beginning shared with the text above is dropped only if the whole name is too wide: 21
    // bytes need 210 pixels. Ronda is not dropped from Rondalla, where it ends inside a word.
    const struct {
        int width;
        const char *above, *name, *want;
    } listed[] = {{200, "2019", "2019-04-10 zander.igc", "04-10 zander.igc"},
                  {150, "2019", "2019-04-10 new-zealand.igc", "04-1\u2026land.igc"},
                  {210, "2019", "2019-04-10 zander.igc", "2019-04-10 zander.igc"},
                  {100, "Ronda", "Rondalla.gpx", "Ro\u2026a.gpx"},
                  {60, "", "zander.igc", "z\u2026gc"}};
    for (const auto& c : listed) EXPECT_STREQ(ShortNameBelow(dc, c.above, c.name, c.width), c.want);
}
