/*
 * Checks the OpenGL back end by the pixels it leaves behind. Several tests send the same IDC calls
 * to an OpenGL context and to the software rasterizer and compare the two pictures; others compare
 * single pixels with colours worked out by hand, or look at the vertices and flags that the line
 * and polygon code hands back. Tests that draw build their own GLContext and stop at once if it
 * failed. Rasterizer pictures are painted between BeginPaint and EndPaint and read only after
 * that.
 */
#include <gtest/gtest.h>

#include <numbers>
#include <random>

#include "drawing/Scene.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/opengl/GLWideLine.h"
#include "support/GLContext.h"
#include "support/Looks.h"

namespace {

const TColorIG kWhite = TColoresIG::White, kRed(220, 30, 30), kBlue(40, 70, 200);

}  // namespace

TEST(OpenGL, PaintsTheSceneLikeTheRasterizer) {
    const SceneResources resources;
    GLContext context(kSceneWidth, kSceneHeight);
    ASSERT_TRUE(context.ok);
    PaintScene(context.dc);
    TDibIG dib;
    ASSERT_TRUE(context.dc.SavePaintDBuffer(dib, false));
    ShowScene(dib, "opengl");
    for (const ScenePoint& point : kScenePoints) {
        if (point.only_software) continue;
        EXPECT_TRUE(Looks(dib.GetPixel(point.at.x, point.at.y), point.color, point.tolerance)) << point.what;
    }

    // The names have the same letters.
    TDibIGrasterizable software;
    ASSERT_TRUE(software.Crea(kSceneWidth, kSceneHeight));
    IDC dc;
    dc.BeginPaint(software);
    PaintScene(dc);
    dc.EndPaint();
    int ink = 0, different = 0;
    for (int y = 715; y < 760; y++)
        for (int x = 25; x < 250; x++) {
            const TColorIG c = software.GetPixel(x, y);
            // Guards the comparison below: two blank pictures would differ nowhere, and only the
            // lower limit on ink would then fail.
            ink += !Looks(c, kWhite);
            different += !Looks(dib.GetPixel(x, y), c, 16);
        }
    EXPECT_GT(ink, 1000);
    EXPECT_LT(different, 20);
}

TEST(OpenGL, PixelsAndThinLinesLieWhereTheyShould) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    context.dc.Clear(kWhite);
    context.dc.SetPixel(0, 0, kRed);
    context.dc.SetPixel(99, 99, kRed);
    // Opacity 128 mixes about evenly: over white, 40, 70 and 200 become (40 + 255) / 2 = 147, 162
    // and 227.
    context.dc.SetPixel(50, 60, kBlue, 128);
    context.dc.SetPen(kBlue);
    // The outline runs through the right and bottom coordinates themselves, so x = 90 and y = 40
    // are blue. It is one pixel thick, so (50, 1) is white again.
    context.dc.Rectangle_Vacio({10, 0, 90, 40});
    EXPECT_TRUE(Looks(context.At(0, 0), kRed));
    EXPECT_TRUE(Looks(context.At(1, 0), kWhite));
    EXPECT_TRUE(Looks(context.At(99, 99), kRed));
    EXPECT_TRUE(Looks(context.At(50, 60), {147, 162, 227}));
    for (const TPointIG& p : {TPointIG(50, 0), {10, 20}, {50, 40}, {90, 20}})
        EXPECT_TRUE(Looks(context.At(p.x, p.y), kBlue)) << p.x << ' ' << p.y;
    EXPECT_TRUE(Looks(context.At(50, 1), kWhite));
}

TEST(OpenGL, LinesWithColoursShowHoweverTheyAreDrawn) {
    TDibIG dash;
    dash.Crea(8, -1, 8);
    // A mask value of 0 is ink and 255 a gap, so this pattern is one unbroken dash.
    dash.SetAllBytes8(0);
    dash.is_mask = true;
    GLContext context;
    ASSERT_TRUE(context.ok);
    IDC& dc = context.dc;
    // The pen below is blue, so a blue result would mean that the colours of the points were
    // ignored.
    const TColorIG colours[] = {kRed, kRed};
    struct {
        const char* what;
        int width, alpha;
        TDibIG* pattern;
        bool smooth;
        // A pen alpha of 0 means opaque, and 128 mixes with the ground: (220 + 255) / 2 = 237 and
        // (30 + 255) / 2 = 142.
        TColorIG expected;
    } cases[] = {{"plain", 3, 0, nullptr, false, kRed},
                 {"smooth", 3, 0, nullptr, true, kRed},
                 {"from a picture", 3, 0, &dash, false, kRed},
                 {"translucent", 3, 128, nullptr, false, {237, 142, 142}},
                 {"wide", 9, 0, nullptr, false, kRed},
                 {"wide and translucent", 9, 128, nullptr, false, {237, 142, 142}}};
    for (const auto& k : cases) {
        const TPointIG line[] = {{10, 50}, {90, 50}};
        dc.Clear(kWhite);
        dc.SetPen(TColorIG(40, 70, 200, k.alpha), k.width, k.pattern ? 14 : 0, k.pattern);
        dc.Polyline(line, 2, colours, k.width, k.smooth);
        EXPECT_TRUE(Looks(context.At(50, 50), k.expected)) << k.what;
    }
}

TEST(OpenGL, SmoothLinesAreThoseOfTheRasterizer) {
    constexpr int kSide = 100;
    struct {
        int width, style, alpha;
        bool smooth;
    } cases[] = {{12, 1242, 0, false}, {8, 0, 100, false}, {5, 0, 0, true}};
    std::vector<TPointIG> line;
    // A spiral whose radius ends at 59 * 0.7 = 41.3, which leaves room for half the widest line
    // inside 100 pixels. Its first two points both round to (50, 50), so a repeated point is
    // covered too.
    for (int i = 0; i < 60; i++)
        line.emplace_back(int(50 + i * 0.7 * std::cos(i * 0.4)), int(50 + i * 0.7 * std::sin(i * 0.4)));
    for (const auto& k : cases) {
        GLContext context(kSide, kSide);
        ASSERT_TRUE(context.ok);
        TDibIGrasterizable picture;
        ASSERT_TRUE(picture.Crea(kSide, kSide));
        IDC software;
        software.BeginPaint(picture);
        for (IDC* dc : {&context.dc, &software}) {
            dc->Clear(kWhite);
            dc->SetPen(TColorIG(40, 70, 200, k.alpha), k.width, k.style);
            dc->Polyline(line.data(), int(line.size()), nullptr, k.width, k.smooth);
        }
        software.EndPaint();
        int different = 0;
        for (int y = 0; y < kSide; y++)
            for (int x = 0; x < kSide; x++) different += !Looks(context.At(x, y), picture.GetPixel(x, y), 4);
        EXPECT_EQ(different, 0) << k.style << " " << k.alpha;
    }
}

TEST(OpenGL, EachShapeHasItsOwnColour) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    IDC& dc = context.dc;
    dc.Clear(kWhite);
    TDibIG picture;
    picture.Crea(4, -4, 24, 321);
    dc.SetHatchBrush(kRed, 2);  // horizontal lines
    dc.SetPen(kBlue, 3);
    dc.StretchDIBits({90, 90, 94, 94}, {0, 0, 4, 4}, picture);
    dc.Rectangle({0, 0, 32, 32});
    dc.Line(0, 50, 99, 50);
    dc.SetBrush(kRed);
    dc.Rectangle({0, 60, 32, 80});
    // The hatch repeats every 8 rows. Row 0 is red although the pen is blue and 3 wide: Rectangle
    // fills and draws no outline.
    for (int y = 0; y < 16; y++) EXPECT_TRUE(Looks(context.At(20, y), y % 8 ? kWhite : kRed)) << y;
    EXPECT_TRUE(Looks(context.At(40, 50), kBlue));
    EXPECT_TRUE(Looks(context.At(20, 70), kRed));
    EXPECT_TRUE(Looks(context.At(91, 91), TColoresIG::Black));
}

// Away from the edges both back ends fill the same pixels, whatever the outline does.
TEST(OpenGL, FillsPolygonsOfAnyShape) {
    constexpr int kSide = 100;
    GLContext context(kSide, kSide);
    ASSERT_TRUE(context.ok);
    std::mt19937 random(1);
    auto point = [&] {
        // Two declarators are evaluated in order. As two constructor arguments the calls to
        // random() could run in either order, and the rings would depend on the compiler.
        const int y = int(random() % kSide), x = int(random() % kSide);
        return TPointIG(x, y);
    };
    std::vector<std::vector<TPointIG>> rings = {
        {{10, 10}, {90, 10}, {90, 90}, {10, 90}},                      // a square
        {{10, 90}, {90, 90}, {90, 10}, {10, 10}, {10, 90}},            // the other way, and closed
        {{10, 10}, {90, 10}, {90, 50}, {50, 50}, {50, 90}, {10, 90}},  // an L
        {{10, 90}, {50, 90}, {50, 50}, {90, 50}, {90, 10}, {10, 10}},  // the other way
        {{10, 10}, {50, 40}, {90, 10}, {50, 90}},                      // an arrow head
        {{10, 10}, {90, 90}, {90, 10}, {10, 90}},                      // crosses itself
        {{50, 5}, {78, 90}, {5, 37}, {95, 37}, {22, 90}},              // a five-pointed star
        {{5, 5},
         {95, 5},
         {95, 95},
         {5, 95},
         {5, 50},
         {30, 50},
         {30, 70},
         {70, 70},
         {70, 30},
         {30, 30},
         {30, 50},
         {5, 50}},  // with a hole
    };
    for (int i = 0; i < 40; i++) {
        std::vector<TPointIG> ring(5 + random() % 8);
        std::generate(ring.begin(), ring.end(), point);
        rings.push_back(ring);
    }
    std::vector<TPointIG> flower;  // many corners
    for (int i = 0; i < 300; i++) {
        const double angle = i * std::numbers::pi / 150, radius = 35 + 10 * std::sin(8 * angle);
        flower.emplace_back(int(50 + radius * std::cos(angle)), int(50 + radius * std::sin(angle)));
    }
    rings.push_back(flower);

    for (size_t k = 0; k < rings.size(); k++) {
        const std::vector<TPointIG>& ring = rings[k];
        TDibIGrasterizable dib;
        ASSERT_TRUE(dib.Crea(kSide, kSide));
        IDC software;
        software.BeginPaint(dib);
        for (IDC* dc : {&software, &context.dc}) {
            dc->Clear(kWhite);
            dc->SetBrush(kRed);
            dc->Polygon(ring.data(), int(ring.size()));
        }
        software.EndPaint();
        int wrong = 0;
        for (int y = 2; y < kSide - 2; y++)
            for (int x = 2; x < kSide - 2; x++) {
                const TColorIG expected = dib.GetPixel(x, y);
                bool edge = false;
                // Walks a 5 by 5 block: i = 0 is the offset (-2, -2), i = 12 the pixel itself, i =
                // 24 (2, 2). One neighbour of another colour makes the pixel an edge, which is not
                // compared. The loops stay 2 away from the border for this search.
                for (int i = 0; i < 25; i++) edge |= dib.GetPixel(x + i % 5 - 2, y + i / 5 - 2) != expected;
                wrong += !edge && !Looks(context.At(x, y), expected);
            }
        EXPECT_LT(wrong, 6) << "ring " << k;  // gaps thinner than a pixel
    }
}

TEST(OpenGL, RemembersWhetherAPolygonIsConvex) {
    GLContext context;
    ASSERT_TRUE(context.ok);
    // The repeated first point makes a side without direction, and the outline must still count as
    // convex.
    const TPointIG square[] = {{10, 10}, {10, 10}, {90, 10}, {90, 90}, {10, 90}};
    const TPointIG arrow[] = {{10, 10}, {50, 40}, {90, 10}, {50, 90}};
    // Polygon_Adv returns true for a concave outline and adds 1 for convex or 2 for concave to
    // shape. The 8 set beforehand has to survive.
    unsigned char shape = 8;
    EXPECT_FALSE(context.gl().Polygon_Adv(square, 5, nullptr, 0, &shape, false));
    EXPECT_EQ(shape, 8 | 1);
    shape = 0;
    EXPECT_TRUE(context.gl().Polygon_Adv(arrow, 4, nullptr, 0, &shape, false));
    EXPECT_EQ(shape, 2);
    // Five points of x, y and z with a notch at (0, 0). Differences reach 65535, and the product
    // of two of them exceeds a 32-bit int, so a turn worked out in int would overflow.
    short far_away[] = {-32768, -32768, 0, 32767, -32768, 0, 0, 0, 0, 32767, 32767, 0, -32768, 32767, 0};
    EXPECT_TRUE(context.gl().DrawElements_sh_concavos(far_away, 5, nullptr, 0, 3));
}

TEST(OpenGL, WideLinesAreStrips) {
    GLLineStrip strip;
    // Rebuilds strip and gives its number of vertices, or 0 if Crea refuses the points. The
    // vertices stay in strip for the checks that follow.
    auto corners = [&](std::vector<TPointIG> points, int width) {
        strip = {};
        return strip.Crea(points.data(), int(points.size()), nullptr, 255, width) ? strip.Numero() : 0;
    };
    // A tip, a pair at each point and another tip: 1 + 2 + 2 + 1. Half of width 10 puts the tips
    // at x = -5 and 105 and the pairs at y = 55 and 45.
    ASSERT_EQ(corners({{0, 50}, {100, 50}}, 10), 6);
    EXPECT_EQ(strip.xy, (std::vector<float>{-5, 50, 0, 55, 0, 45, 100, 55, 100, 45, 105, 50}));
    EXPECT_EQ(strip.along, (std::vector<float>{0, 0, 0, 100, 100, 100}));

    EXPECT_EQ(corners({{0, 0}, {100, 0}, {187, 50}}, 10), 1 + 2 + 2 + 2 + 1);  // 30 degrees
    EXPECT_EQ(corners({{0, 0}, {100, 0}, {100, 100}}, 10), 1 + 2 + 6 + 2 + 1);
    EXPECT_EQ(corners({{0, 0}, {100, 0}, {100, 100}, {0, 0}}, 10), 1 + 4 * 6);  // closed: no caps
    EXPECT_EQ(corners({{0, 0}, {3, 0}, {100, 0}}, 16), 6);                      // too near for this width
    // At width 12 the point 3 pixels away is kept, and its repetition adds nothing: 1 + 2 + 2 + 2
    // + 1.
    EXPECT_EQ(corners({{0, 0}, {3, 0}, {3, 0}, {100, 0}}, 12), 8);
    EXPECT_EQ(corners({{5, 5}, {5, 5}}, 12), 0);

    // The sides meet at about 2.9 degrees. Drawn out to a point, the corner would lie about 30 /
    // sin(1.43) = 1200 pixels from (20, 0), so the limit shows that it is cut.
    corners({{0, 0}, {20, 0}, {0, 1}}, 60);  // a spike is never longer than what leads to it
    for (size_t i = 0; i < strip.xy.size(); i += 2)
        EXPECT_LE(std::hypot(strip.xy[i] - 20, strip.xy[i + 1]), 91);
}

TEST(OpenGL, PatternsRepeatAlongLines) {
    TDibIG dash, wall;
    dash.Crea(8, -1, 8);
    dash.SetAllBytes8(255);
    for (int x = 0; x < 4; x++) dash.SetPixelIndex(x, 0, 0);
    wall.Crea(8, -8, 8);
    wall.SetAllBytes8(255);
    for (int i = 0; i < 8; i++) wall.SetPixelIndex(i, 0, 0), wall.SetPixelIndex(0, i, 0);  // its upper edge
    dash.is_mask = wall.is_mask = true;
    StandardIDCStyles.SetStandardPenStyle(20, dash);
    StandardIDCStyles.SetStandardPenStyle(21, wall);

    GLContext context(200, 100);
    ASSERT_TRUE(context.ok);
    IDC& dc = context.dc;
    dc.Clear(kWhite);
    dc.SetPen(kRed, 2, 20);
    dc.Line(10, 10, 190, 10);
    dc.SetPen(kBlue, 16, 21);
    dc.Line(20, 40, 180, 40);
    dc.SetPen(kBlue, 8, 20);
    dc.Line(20, 80, 180, 80);
    TDibIG dib;
    dc.SavePaintDBuffer(dib, false);
    ShowScene(dib, "patterns");
    StandardIDCStyles.Deletea();

    // The pattern is scaled to the width of the line. At width 2 the dash, 1 pixel high, takes 8 *
    // 2 = 16 pixels: x = 14 is 4 past the start, in the ink, and x = 22 is 12 past it, in the gap.
    for (int i = 0; i < 8; i++) {
        EXPECT_TRUE(Looks(context.At(14 + 8 * i, 10), i % 2 ? kWhite : kRed)) << i;
        // At width 16 the wall, 8 high, is doubled too. y = 33 falls in its inked top row; at y =
        // 42 only its left column is ink, so x = 21 is blue and x = 29, 9 past the start, is not.
        EXPECT_TRUE(Looks(context.At(29 + 16 * i, 33), kBlue)) << i;
        EXPECT_TRUE(Looks(context.At(29 + 16 * i, 42), kWhite)) << i;
        EXPECT_TRUE(Looks(context.At(21 + 16 * i, 42), kBlue)) << i;
    }
    EXPECT_TRUE(Looks(context.At(30, 80), kBlue));
    EXPECT_TRUE(Looks(context.At(70, 80), kWhite));
}

TEST(OpenGL, GreyPatternsTakePenAndBrush) {
    TDibIG chess;
    ASSERT_TRUE(chess.Crea(2, -1, 32, 321));
    chess.SetPixel(0, 0, kWhite, 255);
    chess.SetPixel(1, 0, TColoresIG::Black, 255);
    GLContext context;
    ASSERT_TRUE(context.ok);
    context.dc.Clear(kWhite);
    // The bitmap stays the same while the pen changes, so the second line fails if anything made
    // for the blue pen is used again.
    for (const TColorIG& pen : {kBlue, kRed}) {
        context.dc.SetBrush(TColoresIG::Yellow);
        context.dc.SetPen(pen, 10, 14, &chess);
        context.dc.Line(10, 50, 90, 50);
        // White in the pattern takes the brush and black the pen. Each of its pixels is 10 long at
        // this width: 5 past the start is white, 15 black.
        EXPECT_TRUE(Looks(context.At(15, 50), TColoresIG::Yellow));
        EXPECT_TRUE(Looks(context.At(25, 50), pen));
    }
}
