/*
 * Checks a software rasterizer by drawing on small in-memory sheets and reading the result back as
 * single pixels, pixel counts or text. In that text '#' is a drawn pixel, '.' an untouched one,
 * and '/' ends a row. The usual path is to create a Sheet, set colour, width and style through
 * Pen, draw through its member r, and compare with fixed values or a second sheet. Pen, dash
 * position, hatch and clip rectangle stay set in the rasterizer between calls, so their order
 * matters within a test. Smooth lines are measured against cairo, and the last test throws random
 * input at most of the drawing calls to see that they stay inside their bounds.
 */
#include <cairo.h>
#include <gtest/gtest.h>

#include <numeric>

#include "drawing/Sheet.h"

namespace {

// Calling this again with an unchanged style must not restart the dashes; DashesOfThinLines relies
// on that between two pieces of one line.
void Pen(TRasterizerZKV16s& r, TColorIG color, int width, int style) {
    r.SetPenColor(color);
    r.SetLineWidth(width);
    r.SetLineStyle(style);
}
// Three different bytes, so that swapped red and blue would show as 0x996633.
constexpr TColorIG kInk(0x33, 0x66, 0x99);

TEST(ColourBlend, RoundsAsDocumented) {
    auto over = [](uint32_t dst, uint32_t src, int a) {
        TColor16PMAsh colour;
        TRasterizerZKV16::MultiplicaColorAlpha(src, a, colour);
        return TRasterizerZKV16::AlphaFuncPreM3(dst, colour);
    };
    // The expected values fit weights of a and 255 - a, divided by 256 and rounded down. Full
    // white over black is thus 255 * 255 / 256 = 254 (0xfe), and a = 128 gives 127 (0x7f). Neither
    // end of the scale is exact here, so an opaque colour must not be sent through this blend if
    // it has to come out unchanged.
    EXPECT_EQ(over(0, 0xffffff, 255), 0xfefefeu);
    EXPECT_EQ(over(0xffffff, 0, 0), 0xfefefeu);
    EXPECT_EQ(over(0, 0xffffff, 128), 0x7f7f7fu);
    EXPECT_EQ(over(0xffffff, 0, 127), 0x7f7f7fu);
    // Unlike the blend above, this one is exact at both ends: 255 returns the first argument, 0
    // the second, with the top byte included.
    EXPECT_EQ(AlphaFuncPreM2(0x12345678, 0x9abcdef0, 255), 0x12345678u);
    EXPECT_EQ(AlphaFuncPreM2(0x12345678, 0x9abcdef0, 0), 0x9abcdef0u);
    EXPECT_EQ(PreMultM2(0xffffffff, 128), 0x7f7f7f7fu);
    EXPECT_EQ(AlphaFuncM2(0xffffff, 0, 128), 0x7f7f7fu);
    EXPECT_EQ(MultFuncM2(0x808080, 0x808080), 0x404040u);
    // White times white has to stay white. Dividing the product by 256 would give 254, so this
    // case pins the rounding, while 0x80 * 0x80 = 0x40 holds either way.
    EXPECT_EQ(MultFuncM2(0xffffff, 0xffffff), 0xffffffu);
}

// The opacity is that of a tent, also where pieces meet.
TEST(Raster, PensThatFadeToTheirEdges) {
    struct {
        // Expected opacity at the rim, halfway in and on the middle of the pen. Style 1241 reaches
        // half of what the other two do.
        int style, first, quarter, middle;
    } cases[] = {{1240, 8, 120, 236}, {1242, 8, 120, 236}, {1241, 4, 60, 118}};
    for (const auto& k : cases) {
        Sheet c(60, 60);
        Pen(c.r, TColorIG(255, 255, 255), 32, k.style);
        // The piece from 20 to 30 is shorter than half the pen width of 32, so the joints at its
        // ends overlap each other.
        const TPointIG line[] = {{0, 30}, {20, 30}, {30, 30}, {60, 30}};
        c.r.Polyline(line, 4, false, nullptr);
        // The columns run over both joints, with 30 exactly on one. Rows 14, 22 and 30 are 16, 8
        // and 0 pixels from the middle, so the same three values must hold all along the line.
        for (int x = 2; x < 58; x += 7) {
            EXPECT_NEAR(int(c.At(x, 14) & 255), k.first, 6) << k.style;
            EXPECT_NEAR(int(c.At(x, 22) & 255), k.quarter, 8) << k.style;
            EXPECT_NEAR(int(c.At(x, 30) & 255), k.middle, 6) << k.style;
        }
    }
}

TEST(Raster, ColoursComeBackAsTheyWereSet) {
    Sheet c(3, 1, 0xffffff);
    c.r.SetPenColor(kInk);
    c.r.SetPixel({0, 0});
    EXPECT_EQ(c.At(0, 0), 0x336699u);
    EXPECT_EQ(c.r.GetPixel({0, 0}), kInk);
    // Reading beside the picture yields colour 0 and is no error.
    EXPECT_EQ(c.r.GetPixel({3, 0}), TColorIG(0));
    struct {
        // The top byte of a colour is its alpha. Both 0 and 255 are stored as 0, which stands for
        // opaque, and 126 to 130 are drawn together to 128. Code that reads pen_alpha or
        // brush_alpha must therefore not take 0 for invisible.
        uint32_t top;
        int alpha;
    } cases[] = {{0, 0}, {255, 0}, {1, 1}, {125, 125}, {126, 128}, {130, 128}, {131, 131}, {254, 254}};
    for (const auto& k : cases) {
        c.r.SetPenColor(k.top << 24 | 0x123456);
        EXPECT_EQ(c.r.pen_alpha, k.alpha);
        c.r.SetBrushColor(k.top << 24 | 0x123456);
        EXPECT_EQ(c.r.brush_alpha, k.alpha);
    }
}

TEST(Raster, DashesOfThinLines) {
    struct {
        int style;
        // The patterns are built of steps, 4 pixels long for styles 1 to 3, and the dashed ones
        // begin with a gap. Style 3 repeats after 8 steps, .#.###.., which is 32 pixels.
        const char* want;
    } cases[] = {
        {0, "########################################/"}, {1, "....############....############....####/"},
        {2, "....####....####....####....####....####/"}, {3, "....####....############............####/"},
        {5, "..##..##..##..##..##..##..##..##..##..##/"}, {12, ".#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#.#/"},
    };
    for (const auto& k : cases) {
        Sheet c(40, 1);
        Pen(c.r, kInk, 1, k.style);
        // In three pieces: dashes run on, also when the same style is set again.
        c.r.Line({0, 0}, {7, 0}, 0);
        // With style 1, column 7 lies inside the dash of columns 4 to 15. If the second piece
        // began its pattern anew, columns 7 to 10 would be empty.
        c.r.Line({7, 0}, {26, 0}, 0);
        Pen(c.r, kInk, 1, k.style);
        c.r.Line({26, 0}, {40, 0}, 0);
        EXPECT_EQ(c.Drawn(), k.want) << k.style;
    }
}

// Every pixel takes part in the dashes of lines that have no round joints, whatever the direction.
TEST(Raster, DotsOfNarrowLinesAreShort) {
    struct {
        int width, style;
        // The pattern grows with the width, but not in proportion: style 1 has 4 empty and 12
        // drawn at width 1, yet 8 and 8 at width 2.
        const char* want;  // of the row or the column in the middle
    } cases[] = {{2, 1, "........########........########........########/"},
                 {4, 2, "................###.............###............./"}};
    for (const auto& k : cases) {
        Sheet c(48, 24);
        Pen(c.r, kInk, k.width, k.style);
        c.r.Line({0, 10}, {48, 10}, 0);
        EXPECT_EQ(c.Drawn({0, 10, 48, 11}), k.want);
        Sheet slanting(48, 24);
        Pen(slanting.r, kInk, k.width, k.style);
        // Falling by one row over 48 columns makes the line slanting but hardly longer, so its
        // pixel count must stay close to that of the level one.
        slanting.r.Line({0, 10}, {48, 9}, 0);
        EXPECT_NEAR(slanting.Count(), c.Count(), 3 * k.width);
    }
}

TEST(Raster, WideDashedLinesAreSeen) {
    for (int style : {1, 2, 3, 4, 5, 8, 12})
        for (int width : {4, 63, 64, 100, 300}) {
            Sheet c(400, 400);
            Pen(c.r, kInk, width, style);
            c.r.Line({0, 200}, {400, 200}, 0);
            EXPECT_GT(c.Count(), width) << style << " " << width;
        }
    Sheet c(512, 40);  // dash and dot, in steps of 64 pixels
    Pen(c.r, kInk, 20, 3);
    c.r.Line({0, 20}, {512, 20}, 0);
    std::string steps;
    // Samples the middle of each step, at 32, 96 and so on up to 480, where the exact ends of the
    // dashes don't matter. The result is the same eight-step pattern that style 3 has at width 1.
    for (int x = 32; x < 512; x += 64) steps += c.Drawn({x, 20, x + 1, 21})[0];
    EXPECT_EQ(steps, ".#.###..");
}

TEST(Raster, ThinLinesStepAlongTheirLongerSide) {
    struct {
        TPointIG from, to;
        // The shorter coordinate is rounded down. From (0, 0) to (3, 10) row 3 gives 0.9 and stays
        // in column 0, while row 4 gives 1.2 and moves to column 1. The end point is left out of
        // flat and upright lines but drawn on the steep one. A line without length is one pixel,
        // and drawing backwards gives the same pixels.
        const char* want;
    } cases[] = {
        {{0, 0}, {3, 10}, "#..../#..../#..../#..../.#.../.#.../.#.../..#../..#../..#../...#./"},
        {{0, 0}, {4, 2}, "##.../..##./...../...../...../...../...../...../...../...../...../"},
        {{4, 2}, {0, 0}, "##.../..##./...../...../...../...../...../...../...../...../...../"},
        {{2, 1}, {2, 4}, "...../..#../..#../..#../...../...../...../...../...../...../...../"},
        {{1, 1}, {1, 1}, "...../.#.../...../...../...../...../...../...../...../...../...../"},
        {{-9, 5}, {-1, 9}, "...../...../...../...../...../...../...../...../...../...../...../"},
        {{2, 3}, {9, 3}, "...../...../...../..###/...../...../...../...../...../...../...../"},
    };
    for (const auto& k : cases) {
        Sheet c(5, 11);
        c.r.Line1(k.from, k.to, 1);
        EXPECT_EQ(c.Drawn(), k.want) << k.from.x << "," << k.from.y << " " << k.to.x << "," << k.to.y;
    }
}

TEST(Raster, ThickLinesCoverTheirWidth) {
    struct {
        TPointIG from, to;
        int width;
        // The band begins width / 2, rounded down, before the line: width 5 at row 50 covers rows
        // 48 to 52, width 4 rows 48 to 51. A level line leaves out its end column, whereas an
        // upright one includes its end row, hence 21 for an end at 20.
        TRectIG want;
    } cases[] = {
        {{10, 50}, {20, 50}, 5, {10, 48, 20, 53}},
        {{90, 50}, {200, 50}, 4, {90, 48, 100, 52}},  // to the last column
        {{50, 10}, {50, 20}, 3, {49, 10, 52, 21}},
    };
    for (const auto& k : cases) {
        Sheet c(100, 100), want(100, 100);
        Pen(c.r, kInk, k.width, 0);
        c.r.Line(k.from, k.to, 0);
        want.r.Rectangle(k.want, 0x336699);
        EXPECT_EQ(c.Drawn(), want.Drawn()) << k.from.x;
    }
    // A slanting one is as wide as it says, and ends half its width behind its end points.
    Sheet c(200, 200);
    Pen(c.r, kInk, 10, 0);
    c.r.Line({50, 30}, {110, 110}, 0);
    // The end points are 60 and 80 apart, so the line is 100 long. Half the width added at both
    // ends makes 110, times 10 is 1100 pixels.
    EXPECT_NEAR(c.Count(), 10 * (100 + 10), 60);
}

TEST(Raster, DoubleAlternateLinesKeepTheirEdges) {
    Sheet c(200, 12);
    Pen(c.r, kInk, 6, 8);
    c.r.Line({0, 5}, {200, 5}, 0);
    // Width 6 around row 5 covers rows 2 to 7. The two outer rows are drawn where the inside has a
    // gap, and column 17 shows the inside filled.
    EXPECT_EQ(c.Drawn({0, 0, 3, 12}), ".../.../###/.../.../.../.../###/.../.../.../.../");
    EXPECT_EQ(c.Drawn({17, 0, 18, 12}), "././#/#/#/#/#/#/././././");
}

TEST(Raster, TranslucentPolylinesAreBlendedOnce) {
    Sheet c(100, 100, 0xffffff), other(100, 100, 0xffffff);
    const TPointIG corner[] = {{10, 20}, {60, 20}, {60, 90}};
    for (Sheet* l : {&c, &other}) {
        Pen(l->r, TColorIG(0, 0, 0, 128), 10, 0);
        l == &c ? l->r.Polyline(corner, 3, false, nullptr) : l->r.PolylineAA(corner, 3, false);
    }
    // Half-transparent black on white gives 0x7f. A pixel blended twice, as where two pieces
    // overlap at the corner, would drop to about 0x3f and fail here.
    for (uint32_t p : c.Pixels()) ASSERT_GE(p, 0x7f7f7fu) << std::hex << p;
    // One point near the start, one on the first piece, one on the outside of the corner and one
    // on the second piece. They show that the line is there at all, which the lower bound above
    // can't tell.
    for (const TPointIG& p : {TPointIG(11, 16), TPointIG(55, 20), TPointIG(63, 17), TPointIG(56, 60)})
        EXPECT_EQ(c.At(p.x, p.y), 0x7f7f7fu) << p.x << "," << p.y;
    // With a translucent pen both calls must give the same pixels.
    EXPECT_EQ(c.Pixels(), other.Pixels());
}

// Joints are no wider than the line, and leave no gap in it.
TEST(Raster, WideLinesAreEven) {
    for (int width : {6, 7, 10, 15}) {
        Sheet c(100, 60), want(100, 60);
        Pen(c.r, kInk, width, 0);
        // The line starts and ends 20 pixels outside the sheet, more than half the largest width,
        // so its ends can't be seen and the three inner joints can be compared with a plain
        // rectangle.
        const TPointIG line[] = {{-20, 30}, {20, 30}, {50, 30}, {80, 30}, {120, 30}};
        c.r.Polyline(line, 5, false, nullptr);
        const int top = 30 - width / 2;
        want.r.Rectangle({0, top, 100, top + width}, 0x336699);
        EXPECT_EQ(c.Drawn(), want.Drawn()) << width;
    }
}

// A track of many short steps, dashed or translucent: gaps only where the dashes have theirs.
TEST(Raster, GapsInTracksAreThoseOfTheDashes) {
    struct {
        int style, alpha;
        bool tapered, gaps;
    } cases[] = {{0, 0, false, false},  {0, 100, false, false}, {2, 0, false, true},
                 {2, 100, false, true}, {0, 0, true, false},    {2, 0, true, true}};
    for (const auto& k : cases) {
        Sheet c(300, 100);
        Pen(c.r, TColorIG(255, 255, 255, k.alpha), 8, k.style);
        std::vector<TPointIG> track;
        std::vector<int> widths;
        // Steps of 10 give 31 points on a sine curve, and the widths for the tapered cases shrink
        // from 20 to 10.
        for (int x = 0; x <= 300; x += 10) {
            track.push_back({x, 50 + int(30 * std::sin(x / 40.0))});
            widths.push_back(20 - x / 30);
        }
        if (k.tapered)
            c.r.PolylineTrapz(track.data(), widths.data(), int(track.size()), 0x10000, false);
        else
            c.r.Polyline(track.data(), int(track.size()), false, nullptr);
        int empty = 0;
        // Counts the columns in which nothing is drawn, leaving out 5 at both sides where the ends
        // of the track lie.
        for (int x = 5; x < 295; x++) empty += c.Drawn({x, 0, x + 1, 100}).find('#') == std::string::npos;
        // With dashes more than 30 columns must be empty; without them a single empty column
        // fails, because then the limit is 0.
        EXPECT_EQ(empty > (k.gaps ? 30 : 0), k.gaps) << k.style << " " << k.alpha << " " << k.tapered;
    }
}

TEST(Raster, WidePolylinesHaveRoundEnds) {
    struct {
        // At widths 6 and 12 the plain line reaches half its width before its first point: 50 - 3
        // = 47 and 50 - 6 = 44. At width 5 it has no such end and begins at 51. The smooth line
        // has one at 4 and 5 too, both starting at 50 - 2 = 48.
        int width, first;  // column drawn in the middle of the line
        bool smooth;
    } cases[] = {{5, 51, false}, {6, 47, false}, {12, 44, false}, {4, 48, true}, {5, 48, true}};
    const TPointIG line[] = {{50, 50}, {80, 50}};
    for (const auto& k : cases) {
        Sheet c(100, 100);
        Pen(c.r, kInk, k.width, 0);
        k.smooth ? c.r.PolylineAA(line, 2, false) : c.r.Polyline(line, 2, false, nullptr);
        EXPECT_EQ(c.Drawn({0, 50, 100, 51}).find('#'), size_t(k.first)) << k.width;
    }
}

TEST(Raster, ColoursOfPolylinesFadeInTheirOwnColour) {
    Sheet c(100, 20);
    Pen(c.r, TColorIG(255, 0, 0), 8, 1241);
    const TPointIG line[] = {{0, 10}, {50, 10}, {100, 10}};
    // A piece takes the colour of the point it ends at, so the first is green and the second blue.
    // The red of the first point and of the pen must not appear.
    const TColorIG colours[] = {TColorIG(255, 0, 0), TColorIG(0, 255, 0), TColorIG(0, 0, 255)};
    c.r.Polyline(line, 3, false, colours);
    EXPECT_EQ(c.At(20, 10) & 0xff00ff, 0u);
    EXPECT_EQ(c.At(80, 10) & 0xffff00, 0u);
    EXPECT_GT(c.At(80, 10), 0u);
    // Fills with another colour stay plain.
    c.r.Rectangle({0, 0, 5, 5}, 0x123456);
    EXPECT_EQ(c.At(0, 0), 0x123456u);
}

// A walk that turns often, crosses itself and comes back beside its own way.
std::vector<TPointIG> Walk() {
    // The seed is fixed, so that the walk is the same in each run.
    std::mt19937 random(5);
    std::vector<TPointIG> walk;
    double x = 60, y = 200, direction = 0;
    for (int i = 0; i < 150; i++) {
        walk.push_back({int(x), int(y)});
        // Turns by about -0.83 to +0.82 radians per step, which is enough for sharp corners.
        direction += (double(random() % 100) - 50) / 60;
        // Within 30 pixels of the border the walk heads for the centre, which keeps the widest
        // line on the sheet of 400.
        if (x < 30 || x > 370 || y < 30 || y > 370) direction = std::atan2(200 - y, 200 - x);
        x += 11 * std::cos(direction), y += 11 * std::sin(direction);
    }
    // Appends the first 41 points in reverse, shifted by (2, 3), so that lines run so close that
    // they touch. The piece leading there jumps from the end of the walk back to its 41st point.
    for (int i = 40; i >= 0; i--) walk.push_back(walk[size_t(i)] + TPointIG(2, 3));
    return walk;
}

TEST(Raster, SmoothLinesAreThoseOfCairo) {
    constexpr int kSize = 400, kAlike = 40, kMost = 70;  // of 255
    for (int width = 1; width <= 12; width++) {
        Sheet c(kSize, kSize, 0), want(kSize, kSize, 0);
        Pen(c.r, TColorIG(255, 255, 255), width, 0);
        const std::vector<TPointIG> walk = Walk();
        c.r.PolylineAA(walk.data(), int(walk.size()), false);

        // Cairo draws straight into the pixels of the second sheet, which still owns them. The
        // stride of 4 * kSize fits because the rows there follow each other without padding.
        cairo_surface_t* const surface = cairo_image_surface_create_for_data(
            reinterpret_cast<unsigned char*>(want.r.pixels), CAIRO_FORMAT_RGB24, kSize, kSize, 4 * kSize);
        cairo_t* const cairo = cairo_create(surface);
        cairo_set_source_rgb(cairo, 1, 1, 1);
        cairo_set_line_width(cairo, width);
        cairo_set_line_join(cairo, CAIRO_LINE_JOIN_ROUND);
        cairo_set_line_cap(cairo, width > 1 ? CAIRO_LINE_CAP_ROUND : CAIRO_LINE_CAP_SQUARE);
        // Cairo counts from pixel corners. With width 3 and x = 10 the line is 10.5 plus and minus
        // 1.5, exactly columns 9 to 11; with width 4 it is 10 plus and minus 2, columns 8 to 11.
        const double middle = width % 2 ? 0.5 : 0;  // even ones run between the pixels
        // The first call has no current point and so acts as a move.
        for (const TPointIG& p : walk) cairo_line_to(cairo, p.x + middle, p.y + middle);
        cairo_stroke(cairo);
        cairo_destroy(cairo);
        // Context and surface are released before the pixels are read, so that all drawing has
        // arrived in the buffer.
        cairo_surface_destroy(surface);
        int worst = 0, unlike = 0;
        for (int y = 0; y < kSize; y++)
            for (int x = 0; x < kSize; x++) {
                // White on black has equal channels, so the lowest byte is enough, and the unused
                // top byte of the cairo format is kept out.
                const int miss = std::abs(int(c.At(x, y) & 255) - int(want.At(x, y) & 255));
                worst = std::max(worst, miss);
                unlike += miss > kAlike;
            }
        EXPECT_LE(worst, kMost) << width;
        EXPECT_LE(unlike, 3) << width;  // where the line touches itself
    }
}

TEST(Raster, SmoothLinesInManyColours) {
    Sheet c(100, 60, 0xffffff);
    Pen(c.r, kInk, 6, 0);
    const TPointIG line[] = {{10, 10}, {50, 30}, {90, 50}};
    // As with plain polylines, colours[0] belongs to no piece: the first is red, the second blue.
    const TColorIG colours[] = {0, TColorIG(255, 0, 0), TColorIG(0, 0, 255)};
    c.r.PolylineAA(line, 3, false, colours);
    EXPECT_EQ(c.At(30, 20), 0xff0000u);
    EXPECT_EQ(c.At(70, 40), 0x0000ffu);
    int soft = 0;
    // Counts the mixed pixels, which are neither background nor one of the two pure colours.
    for (uint32_t p : c.Pixels()) soft += p != 0xffffff && p != 0xff0000 && p != 0x0000ff;
    EXPECT_GT(soft, 60);  // on both sides
}

TEST(Raster, HatchedFills) {
    // A set bit leaves its pixel out, and bit 0 is the leftmost. So 0xff gives an empty row, 0x01
    // leaves out the first column, and 0xfe draws nothing but that one. The rasterizer holds a
    // pointer to these 8 bytes, which must outlive its use.
    const uint8_t hatch[8] = {0xff, 0x00, 0x01, 0xfe, 0, 0, 0, 0};
    Sheet c(8, 4);
    c.r.hatch = hatch;
    c.r.Rectangle({0, 0, 8, 4});
    EXPECT_EQ(c.Drawn(), "......../########/.#######/#......./");
    c.r.Clear(0);
    const TPointIG box[] = {{1, 0}, {7, 0}, {7, 3}, {1, 3}};  // starts anew at its own corner
    c.r.hatch = nullptr;
    c.r.Clear(0);
    c.r.hatch = hatch;
    c.r.PolygonY(box, 4, 1, false, 0);
    // The same rows as before, moved one column to the right: bit 0 now falls on column 1, where
    // the box starts, not on column 0 of the sheet.
    EXPECT_EQ(c.Drawn(), "......../.#######/..######/.#....../");
}

TEST(Raster, GradientsRunDownwards) {
    Sheet c(2, 10);
    c.r.RectangleGradient({0, 0, 2, 10}, false, TColorIG(0, 100, 250), TColorIG(200, 0, 250));
    EXPECT_EQ(c.r.GetPixel({0, 0}), TColorIG(0, 100, 250));
    // Row 5 of 10 is halfway, row 9 is nine tenths: 200 * 0.9 = 180. The share is row / height, so
    // the second colour is approached but not reached.
    EXPECT_EQ(c.r.GetPixel({1, 5}), TColorIG(100, 50, 250));
    EXPECT_EQ(c.r.GetPixel({1, 9}), TColorIG(180, 10, 250));
}

TEST(Raster, PolygonsIncludeTheirLowestRow) {
    std::vector<TPointIG> box = {{10, 10}, {20, 10}, {20, 20}, {10, 20}};
    Sheet want(40, 40);
    // A rectangle excludes its right and bottom edge, a polygon includes them. Corners at 10 and
    // 20 therefore match a rectangle up to 21.
    want.r.Rectangle({10, 10, 21, 21}, 1);
    for (int round = 0; round < 2; round++) {
        for (bool by_x : {false, true}) {
            Sheet c(40, 40);
            EXPECT_EQ(by_x ? c.r.PolygonX(box.data(), int(box.size()), 1, false, 0)
                           : c.r.PolygonY(box.data(), int(box.size()), 1, false, 0),
                      1);
            EXPECT_EQ(c.Drawn(), want.Drawn());
        }
        // The second round repeats the first corner at the end, which must change nothing.
        box.push_back(box.front());
    }
    // One that goes on below the picture, with a corner on its last row.
    const TPointIG below[] = {{5, 5}, {35, 5}, {35, 39}, {30, 60}, {5, 60}};
    Sheet c(40, 40);
    c.r.PolygonY(below, 5, 1, false, 0);
    // Columns 5 to 35 are 31 pixels; the corner on row 39 must neither be lost nor counted twice.
    EXPECT_EQ(c.Drawn({0, 39, 40, 40}), "....." + std::string(31, '#') + "..../");
}

TEST(Raster, PolygonsTellWhetherTheyCoverAll) {
    const TPointIG all[] = {{-5, -5}, {45, -5}, {45, 45}, {-5, 45}};
    const TPointIG notch[] = {{-5, -5}, {45, -5}, {45, 20}, {30, 25}, {45, 30}, {45, 45}, {-5, 45}};
    struct {
        const TPointIG* points;
        // The result is 0 when there is nothing to draw, 2 when the polygon covers the whole sheet
        // with an opaque colour, and 1 otherwise. Alpha 100 covers all pixels but lets the old
        // picture through, hence 1. With stencil mode 3 nothing is drawn, yet the answer stays the
        // same.
        int n, stencil, alpha, result, drawn;
    } cases[] = {
        {all, 4, 0, 0, 2, 1600},        {all, 4, 3, 0, 2, 0},   {all, 4, 0, 100, 1, 1600},
        {notch, 7, 0, 0, 1, 1600 - 17}, {notch, 7, 3, 0, 1, 0}, {all, 0, 0, 0, 0, 0},
    };
    for (const auto& k : cases) {
        Sheet c(40, 40);
        c.r.SetStencilMode(k.stencil);
        EXPECT_EQ(c.r.PolygonY(k.points, k.n, 0xffffff, false, k.alpha), k.result);
        // Only the notched polygon, 1600 - 17 = 1583, gets some slack for its slanting edges.
        EXPECT_NEAR(c.Count(), k.drawn, k.drawn == 1583 ? 15 : 0);
    }
    Sheet c(40, 40);
    EXPECT_EQ(c.r.PolygonAA(all, 2, 1), 0);
}

TEST(Raster, Discs) {
    struct {
        int r;
        const char* want;
    } cases[] = {
        {0, "......./......./......./...#.../......./......./......./"},
        {2, "......./...#.../.#####./.#####./.#####./...#.../......./"},
    };
    for (const auto& k : cases) {
        Sheet c(7, 7);
        c.r.CircleSolid({3, 3}, k.r);
        EXPECT_EQ(c.Drawn(), k.want);
    }
    Sheet c(20, 20);
    // This disc ends at column -5, beside the sheet. The next has radius 20 and reaches column 10,
    // which makes 11 pixels on its middle row.
    c.r.CircleSolid({-10, 10}, 5);
    EXPECT_EQ(c.Count(), 0);
    c.r.CircleSolid({-10, 10}, 20);
    EXPECT_EQ(c.Drawn({0, 10, 20, 11}), "###########........./");
}

// Big ones too: what shows of them lies where the formula says.
TEST(Raster, RoundShapesReachTheirRadius) {
    for (int r : {40, 1200, 3000, 20000}) {
        // Puts the centre at 100 - r, so that the right end belongs in column 100 for any radius,
        // then searches from the right. An empty row gives -1 and fails.
        auto right_end = [r](auto draw) {
            Sheet c(200, 101);
            draw(c, TPointIG(100 - r, 50));
            int x = 199;
            while (x >= 0 && !c.At(x, 50)) x--;
            EXPECT_TRUE(c.MarginIntact());
            return x;
        };
        EXPECT_EQ(right_end([r](Sheet& c, TPointIG at) { c.r.CircleSolid(at, r); }), 100);
        EXPECT_EQ(right_end([r](Sheet& c, TPointIG at) { c.r.SetPenColor(kInk), c.r.Circle(at, r); }), 100);
        EXPECT_NEAR(right_end([r](Sheet& c, TPointIG at) { c.r.CircleSolidAA(at, r); }), 100, 1);
        EXPECT_NEAR(right_end([r](Sheet& c, TPointIG at) { c.r.SetPenColor(kInk), c.r.CircleAA(at, r); }),
                    100, 1);
        EXPECT_NEAR(right_end([r](Sheet& c, TPointIG at) { c.r.EllipseSolid(at, r, r / 2, true); }), 100, 2);
    }
}

TEST(Raster, RoundedRectangles) {
    struct {
        // The rectangle has 40 * 20 = 800 pixels. Four corners of diameter 12 leave out 144 - 113
        // = 31. A diameter of 60 is limited to the height of 20, which leaves out 400 - 314 = 86.
        int diameter, drawn;
    } cases[] = {
        {0, 800}, {1, 800}, {12, 800 - 31}, {60, 800 - 86}};  // less what a circle leaves of its square
    for (const auto& k : cases) {
        Sheet c(60, 40);
        c.r.Rectangle_Arrodonit({10, 10, 50, 30}, k.diameter);
        EXPECT_NEAR(c.Count(), k.drawn, 3 * k.diameter) << k.diameter;
        EXPECT_EQ(c.At(10, 10) != 0, k.diameter < 2);
        EXPECT_NE(c.At(10, 20), 0u);
        // Wiping the plain rectangle must remove everything, which shows that no corner sticks out
        // of it.
        c.r.Rectangle({10, 10, 50, 30}, 0);
        EXPECT_EQ(c.Count(), 0) << k.diameter;
    }
    for (int height : {1, 2, 9, 20})
        for (int diameter : {0, 12, 20}) {
            Sheet c(60, 40, 0xffffff);
            c.r.SetBrushColor(0);
            c.r.Rectangle_Arrodonit_Alpha({10, 10, 50, 10 + height}, diameter, 128);
            // A pixel is either untouched or blended once. Heights below the diameter matter most,
            // as the upper and lower corners could overlap there.
            for (uint32_t p : c.Pixels())
                ASSERT_TRUE(p == 0xffffff || p == 0x7f7f7f) << height << " " << diameter;
        }
}

TEST(Raster, TaperedLines) {
    TPointIG c[4];
    ASSERT_TRUE(Calculos_LineaTrap({100, 100}, 10, {200, 100}, 10, 0x10000, 8, c));
    // Equal widths of 10 give corners 5 above or below the line. Corner 0 lies at the start and
    // corner 2 at the far end, where the width of 4 below gives a distance of 2.
    for (int i = 0; i < 4; i++) EXPECT_EQ(std::abs(c[i].y - 100), 5) << i;
    EXPECT_EQ(c[0].x, 100);
    EXPECT_EQ(c[2].x, 200);
    ASSERT_TRUE(Calculos_LineaTrap({100, 100}, 10, {200, 100}, 4, 0x10000, 8, c));
    EXPECT_EQ(std::abs(c[2].y - 100), 2);
    // Refused are a line that is too long, one without length, and a fifth argument of 0. The
    // output can't be relied on unless the result is true.
    EXPECT_FALSE(Calculos_LineaTrap({0, 0}, 10, {30000, 0}, 4, 0x10000, 8, c));
    EXPECT_FALSE(Calculos_LineaTrap({5, 5}, 10, {5, 5}, 4, 0x10000, 8, c));
    EXPECT_FALSE(Calculos_LineaTrap({0, 0}, 10, {300, 0}, 4, 0, 8, c));

    for (int style : {0, 8, 1235, 1236, 1237, 1238, 1240}) {
        Sheet l(300, 300);
        Pen(l.r, kInk, 1, style);
        l.r.LineaTrapz({5, 5}, 20, {5, 5}, 10, 0x10000, false);  // of no length
        EXPECT_EQ(l.Count(), 0);
        const TPointIG road[] = {{150, 280}, {140, 200}, {150, 120}};
        const int widths[] = {40, 20, 10};
        l.r.PolylineTrapz(road, widths, 3, 0x8000, false);
        // Measures from the first to the last drawn pixel of a row, so that blanks between two
        // edges don't count. The rows 260, 180 and 130 lie on the way from width 40 over 20 to 10.
        auto wide = [&](int y) {
            return l.Drawn({0, y, 300, y + 1}).rfind('#') - l.Drawn({0, y, 300, y + 1}).find('#');
        };
        EXPECT_GT(wide(260), wide(180)) << style;
        EXPECT_GT(wide(180), wide(130)) << style;
    }
}

TEST(Raster, PicturesAreMixedByTheirAlpha) {
    // The colours are already multiplied by their alpha. For 0x80400000 the old 0x40 is scaled by
    // 127 / 256 to 0x1f and the source is added: red becomes 0x40 + 0x1f = 0x5f, green and blue
    // stay 0x1f.
    const uint32_t pixels[] = {0x00000000, 0xff112233, 0x80400000, 0xffffffff};
    TRasterizerZKV source;
    ASSERT_TRUE(source.InitEx(4, 1, 565, pixels, 32, nullptr, 0));
    Sheet c(4, 1, 0x404040);
    ASSERT_TRUE(c.r.Blt({0, 0, 4, 1}, {0, 0, 4, 1}, source, nullptr));
    EXPECT_EQ(c.Pixels(), (std::vector<uint32_t>{0x404040, 0xff112233, 0x805f1f1f, 0xffffffff}));

    struct {
        // 257 is no opacity but multiplies the two colours: the old 0x40 is about a quarter, so
        // 0x10, 0x20 and 0x30 become 0x04, 0x08 and 0x0c. 255 copies, 0 leaves the target as it
        // is, and 128 gives half of both, rounded down.
        int alpha;
        uint32_t want;
    } cases[] = {{255, 0x102030}, {257, 0x04080c}, {128, 0x272f37}, {0, 0x404040}};
    const uint16_t green_blue[] = {0x1106, 0};  // 5 bits of red, 6 of green, 5 of blue
    ASSERT_TRUE(source.InitEx(1, 1, 565, green_blue, 16, nullptr, 0));
    for (const auto& k : cases) {
        Sheet one(1, 1, 0x404040);
        ASSERT_TRUE(one.r.BltMatrix({0, 0, 1, 1}, {0, 0, 1, 1}, source, {}, nullptr, k.alpha));
        EXPECT_EQ(one.At(0, 0), k.want) << k.alpha;
    }

    // A mask painted in one colour.
    const uint8_t mask[] = {255, 0, 128, 255};
    const uint32_t greys[256] = {};
    ASSERT_TRUE(source.InitEx(4, 1, 565, mask, 8, greys, 256));
    source.SetTextColor(TColorIG(255, 0, 0), true);
    Sheet ink(4, 1, 0xffffff);
    ASSERT_TRUE(ink.r.Blt({0, 0, 4, 1}, {0, 0, 4, 1}, source, mask));
    EXPECT_EQ(ink.Pixels(), (std::vector<uint32_t>{0xffffff, 0xff0000, 0xfd7f7f, 0xffffff}));
}

TEST(Raster, PicturesThatAreRefused) {
    const uint32_t data[64] = {};
    TRasterizerZKV source;
    // Refused are depths of 2 and 0 bits, and 8 bits without a palette.
    EXPECT_FALSE(source.InitEx(4, 4, 565, data, 2, data, 4));
    EXPECT_FALSE(source.InitEx(4, 4, 565, data, 8, nullptr, 0));
    EXPECT_FALSE(source.InitEx(4, 4, 565, data, 0, data, 4));
    Sheet c(10, 10);
    // No InitEx has succeeded so far, so the source holds no picture and can't be copied.
    EXPECT_FALSE(c.r.Blt({0, 0, 4, 4}, {0, 0, 4, 4}, source, nullptr));
    ASSERT_TRUE(source.InitEx(4, 4, 565, data, 32, nullptr, 0));
    // A target wholly beside the sheet and a source rectangle without width both return false.
    EXPECT_FALSE(c.r.Blt({20, 0, 24, 4}, {0, 0, 4, 4}, source, nullptr));
    EXPECT_FALSE(c.r.Blt({0, 0, 4, 4}, {2, 0, 2, 4}, source, nullptr));
    // An 8-bit picture that claims more colours than it can have.
    const std::vector<uint32_t> palette(565, 0xffffffff);
    ASSERT_TRUE(source.InitEx(4, 4, 565, data, 8, palette.data(), 565));
    EXPECT_EQ(source.GetColor16EXP(0), 0xffffffu);
}

TEST(Raster, NarrowAndVeryWidePictures) {
    // One pixel wide, enlarged and filtered.
    const uint32_t red = 0xffff0000;
    TRasterizerZKV source;
    source.InitEx(1, 1, 565, &red, 32, nullptr, 0);
    Sheet c(8, 8);
    c.r.Blt({0, 0, 8, 8}, {0, 0, 1, 1}, source, nullptr);
    EXPECT_EQ(c.At(0, 0) & 0xffffff, 0xff0000u);
    EXPECT_EQ(c.At(7, 7) & 0xffffff, 0xff0000u);

    // The right end of 40000 and of 70000 columns, plain and scaled.
    for (int width : {40000, 70000}) {
        std::vector<uint32_t> row(static_cast<size_t>(width));
        // The colour of a column is its own number, so a pixel tells which column it was taken
        // from.
        std::iota(row.begin(), row.end(), 0xff000000);
        source.InitEx(width, 1, 565, row.data(), 32, nullptr, 0);
        const int first = width - 100;
        Sheet end(200, 1);
        ASSERT_TRUE(end.r.Blt({0, 0, 100, 1}, {first, 0, width, 1}, source, nullptr));
        EXPECT_EQ(end.At(99, 0), 0xff000000u + width - 1);
        ASSERT_TRUE(end.r.BltMatrix({}, {first, 0, width, 1}, source, TMatriz3Desp({double(-first), 0}),
                                    nullptr, 255));
        EXPECT_EQ(end.At(99, 0), 0xff000000u + width - 1);
        // 100 columns are stretched to 200, so target column 100 must show source column first +
        // 50.
        ASSERT_TRUE(end.r.Blt({0, 0, 200, 1}, {first, 0, width, 1}, source, nullptr));
        EXPECT_EQ(end.At(199, 0), 0xff000000u + width - 1);
        EXPECT_EQ(end.At(100, 0), 0xff000000u + first + 50);
    }
}

// Four cells of a turned map meet in the middle.
TEST(Raster, PicturesThatMeetLeaveNoPixelOut) {
    constexpr int kCell = 256, kSide = 300;
    const std::vector<uint32_t> white(kCell * kCell, 0xffffffff);
    TRasterizerZKV source;
    source.InitEx(kCell, kCell, 565, white.data(), 32, nullptr, 0);
    for (int round = 0; round < 300; round++) {
        Sheet c(kSide, kSide);
        // At 1.5 or more a cell is at least 384 pixels wide, while the corners of the sheet are
        // 212 from its centre. The four cells thus cover the sheet at any angle, and a missing
        // pixel can only come from a seam.
        const double turn = round * 0.37, scale = 1.5 + round * 0.001;
        for (const vector2D& corner : {vector2D(-kCell, -kCell), {0, -kCell}, {-kCell, 0}, {0, 0}}) {
            TMatriz3 toTarget;
            toTarget.Set_Fila(0, {scale * std::cos(turn), -scale * std::sin(turn), kSide / 2.0});
            toTarget.Set_Fila(1, {scale * std::sin(turn), scale * std::cos(turn), kSide / 2.0});
            // The right matrix acts first: it moves the cell to its place, then the whole map is
            // turned, enlarged and shifted to the centre of the sheet.
            ASSERT_TRUE(c.r.BltMatrix({0, 0, kSide, kSide}, {0, 0, kCell, kCell}, source,
                                      toTarget * TMatriz3Desp(corner), nullptr, 255));
        }
        EXPECT_EQ(c.Count(), kSide * kSide) << round;
    }
}

TEST(Raster, PicturesInPerspective) {
    std::vector<uint32_t> white(64 * 64, 0xffffffff);
    TRasterizerZKV source;
    source.InitEx(64, 64, 565, white.data(), 32, nullptr, 0);
    // Rows below the horizon at 20 show it, the nearer the wider.
    TMatriz3int m;
    m.m[0] = m.m[4] = 65536;
    m.m[2] = -50 * 65536;
    m.m[7] = 65536 / 40;
    m.m[8] = -65536 / 2;
    Sheet c(100, 100);
    TRectIG box(0, 0, 100, 100), src(0, 0, 64, 64);
    EXPECT_TRUE(c.r.BltMatrix2(box, src, source, m, nullptr, 255));
    EXPECT_EQ(c.Drawn({0, 0, 100, 20}), Sheet(100, 20).Drawn());
    EXPECT_GT(c.Count(), 100);
    // Now the divisor changes along a row as well. Such a matrix draws nothing, though the call
    // still returns true.
    m.m[6] = 1;
    Sheet none(100, 100);
    EXPECT_TRUE(none.r.BltMatrix2(box, src, source, m, nullptr, 255));
    EXPECT_EQ(none.Count(), 0);
}

// Whatever the numbers are, only the picture is written to, and only inside the clip rectangle.
TEST(Raster, AnythingAnywhereStaysInside) {
    std::mt19937 random(3);
    const int edge[] = {INT_MIN, INT_MIN + 1, -70000, -1, 0, 1, 63, 64, 65, 70000, INT_MAX - 1, INT_MAX};
    // One number in eight is taken from the extremes, the others lie between -100 and 199, so that
    // many shapes do touch the sheet.
    auto any = [&] { return random() % 8 ? int(random() % 300) - 100 : edge[random() % std::size(edge)]; };
    auto point = [&] { return TPointIG(any(), any()); };
    const int styles[] = {0, 1, 2, 3, 4, 5, 8, 12, 13, 1235, 1236, 1237, 1238, 1239, 1240, 1241, 1242, -7};
    const std::vector<uint32_t> white(30 * 20, 0xffffffff);
    TRasterizerZKV picture;
    picture.InitEx(30, 20, 565, white.data(), 32, nullptr, 0);
    for (int round = 0; round < 20000; round++) {
        Sheet c(1 + int(random() % 100), 1 + int(random() % 100));
        // May be empty, turned around or larger than the sheet.
        const TRectIG clip(int(random() % 50), int(random() % 50), int(random() % 120), int(random() % 120));
        c.r.SelectClipRect(clip);
        // The or with 0x010101 keeps each colour channel above 0, so that opaque drawing can't
        // pass for background. The top byte is random, which makes most pens translucent.
        Pen(c.r, 0x010101u | random(), int(random() % 40), styles[random() % std::size(styles)]);
        const TPointIG p[] = {point(), point(), point(), point()};
        const int widths[] = {int(random() % 60), int(random() % 60), int(random() % 9), int(random() % 60)};
        const int r = int(random() % 200);
        TMatriz3 matrix;
        for (auto& line : matrix.m)
            for (double& m : line) m = random() % 3 ? any() / 40.0 : any() * 1e-4;
        // Half of the matrices have no column term in their divisor.
        if (random() % 2) matrix.m[2][0] = 0;
        switch (random() % 20) {
            case 0:
                c.r.Line(p[0], p[1], 1);
                break;
            case 1:
                c.r.LineAA(p[0], p[1]);
                break;
            case 2:
                c.r.Polyline(p, 4, random() & 1, nullptr);
                break;
            case 3:
                c.r.PolylineAA(p, 4, random() & 1);
                break;
            case 4:
                c.r.PolylineTrapz(p, widths, 4, any(), random() & 1);
                break;
            case 5:
                c.r.PolylineTrapzAA(p, widths, 4, 0);
                break;
            case 6:
                c.r.PolygonY(p, 4, 1, random() & 1, r);
                break;
            case 7:
                c.r.PolygonX(p, 4, 1, random() & 1, r);
                break;
            case 8:
                c.r.CircleSolid(p[0], r);
                break;
            case 9:
                c.r.CircleSolidAA(p[0], r);
                break;
            case 10:
                c.r.Circle(p[0], r);
                break;
            case 11:
                c.r.CircleAA(p[0], r);
                break;
            case 12:
                c.r.EllipseSolid(p[0], r, widths[0], random() & 1);
                break;
            case 13:
                c.r.Rectangle_Arrodonit({p[0], p[1]}, any());
                break;
            case 14:
                c.r.Rectangle_Arrodonit_Alpha({p[0], p[1]}, r, r);
                break;
            case 15:
                c.r.Rectangle_Arrodonit_Vacio({p[0], p[1]}, r);
                break;
            case 16:
                c.r.RectangleGradient({p[0], p[1]}, false, 0x010101, 0xffffff);
                break;
            case 17:
                c.r.LineAlpha(p[0], p[1], r);
                break;
            case 18:
                c.r.Blt({p[0].x, p[0].y, p[1].x, p[1].y}, {p[2].x, p[2].y, p[3].x, p[3].y}, picture, nullptr);
                break;
            case 19:
                c.r.BltMatrix({p[0], p[1]}, {p[2], p[3]}, picture, matrix, nullptr, r);
                break;
        }
        ASSERT_TRUE(c.MarginIntact()) << round;
        c.r.Fin_SelectClipRect();
        c.r.hatch = nullptr;
        // With clipping and hatch off, wiping the clip rectangle must leave an empty sheet.
        // Whatever was drawn outside it would remain and be counted.
        c.r.Rectangle(clip, 0);
        ASSERT_EQ(c.Count(), 0) << round;
    }
}

}  // namespace
