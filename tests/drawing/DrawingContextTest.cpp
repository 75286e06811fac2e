/*
 * Paints with a drawing context into small pictures and reads the pixels back; some tests look at
 * the calls a device receives or at the context's own fields instead. Canvas begins painting in
 * its constructor and is read while painting still goes on, whereas the tests with a picture of
 * their own call BeginPaint and EndPaint around the drawing. RecordingDevice takes the place of a
 * window surface and turns calls into text. A pen or brush is set before the shape that uses it,
 * and several tests check that setting an equal pen again takes effect when something has changed
 * in between.
 */
#include <gtest/gtest.h>

#include "drawing/FakeExif.h"
#include "drawing/IDCvar.h"
#include "drawing/Scene.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "drawing/bitmaps/TDibIGyMask.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

constexpr TColorIG kRed(255, 0, 0), kGreen(0, 255, 0), kBlue(0, 0, 255), kWhite(255, 255, 255);

// A white picture that a context paints into.
struct Canvas {
    // Declared before dc, so that it outlives the context that paints into it.
    TDibIGrasterizable dib;
    struct Context : IDCvar {
        double Escala() const override { return 1; }
    } dc;

    explicit Canvas(int width = 100, int height = 100) {
        dib.Crea(width, height);
        dc.BeginPaint(dib);
        dc.Clear(kWhite);
    }
    // The top byte is no part of the colour and is masked out, so that pixels compare equal to the
    // constants above.
    TColorIG At(int x, int y) const { return dib.GetPixel(x, y).color & 0xFFFFFF; }
    int Count(const TColorIG& color) const {
        int n = 0;
        // Height() is negative for rows that run from the top, although the constructor passes a
        // positive height.
        for (int y = 0; y < -dib.Height(); y++)
            for (int x = 0; x < dib.Width(); x++) n += At(x, y) == color;
        return n;
    }
};

struct RecordingDevice : TDeviceIDC {
    void SetPen(const TColorIG& color, int width, int) override {
        // The log is both source and target here, so a copy holds the old text while the new one
        // is written.
        log.Dsprintf("%spen %06x %d;", DString(log).c_str(), color.color, width);
    }
    void DoDrawLine(const TPointIG& a, const TPointIG& b) override {
        log.Dsprintf("%s%d,%d-%d,%d;", DString(log).c_str(), a.x, a.y, b.x, b.y);
    }
    void DoDrawRectangle(const TRectIG& r) override {
        log.Dsprintf("%sbox %d %d;", DString(log).c_str(), r.Ancho(), r.Alto());
    }
    DString log;
};

}  // namespace

TEST(DrawingContext, PaintsTheScene) {
    const SceneResources resources;
    TDibIGrasterizable dib;
    ASSERT_TRUE(dib.Crea(kSceneWidth, kSceneHeight));
    IDC dc;
    ASSERT_TRUE(dc.BeginPaint(dib));
    PaintScene(dc);
    dc.EndPaint();
    ShowScene(dib, "software");
    for (const ScenePoint& point : kScenePoints) {
        const TColorIG seen = dib.GetPixel(point.at.x, point.at.y);
        EXPECT_TRUE(Compara_Colores(seen, point.color, uint8_t(point.tolerance)))
            << point.what << ": " << seen.Red() << ' ' << seen.Green() << ' ' << seen.Blue();
    }
}

// ---- Where it is drawn ----

TEST(DrawingContext, WithoutABackEndNothingHappens) {
    // Without BeginPaint or a device there is no target. Painting must then pass without effect,
    // and the calls that need a picture return false.
    IDC dc;
    PaintScene(dc);
    EXPECT_EQ(dc.GetClientRect(), TRectIG(0, 0, -1, -1));
    EXPECT_EQ(dc.pos, TPointIG());
    TDibIG out;
    EXPECT_FALSE(dc.SavePaintDBuffer(out, false));
    EXPECT_FALSE(dc.EndPaintDib(out));
    DString error;
    EXPECT_FALSE(dc.BeginOpenGL("", error));
    EXPECT_EQ(error, "OpenGL-IDC config error");
}

TEST(DrawingContext, WindowSurfaceGetsLinesAndRectangles) {
    IDC dc;
    RecordingDevice device;
    dc.device = &device;
    dc.SetPen(kRed, 2);
    // An equal pen is not sent to the device again: the log shows it once.
    dc.SetPen(kRed, 2);
    // An outline goes out as four lines, a filled rectangle as a single call.
    dc.Rectangle_Vacio({0, 0, 5, 4});
    dc.Rectangle({1, 1, 4, 3});
    EXPECT_EQ(device.log, "pen 0000ff 2;0,0-5,0;5,0-5,4;5,4-0,4;0,4-0,0;box 3 2;");

    device.log = "";
    // Two rows, filled by one line each. The second is half of the difference of 20 further on, so
    // red is 10 (0a) and then 20 (14); the end colour 30 isn't reached.
    dc.RectangleGradient({0, 100, 9, 102}, false, TColorIG(10, 0, 0), TColorIG(30, 0, 0));
    EXPECT_EQ(device.log, "pen 00000a 1;0,100-9,100;pen 000014 1;0,101-9,101;");
}

TEST(DrawingContext, PictureKeepsItsPixelsAndMayBeReplaced) {
    TDibIGrasterizable dib;
    ASSERT_TRUE(dib.Crea(20, -10));
    EXPECT_EQ(dib.Height(), -10);
    dib.SetPixel(3, 4, kRed, -1);
    // Asking for the same size again keeps the pixels, even with the other sign of the height.
    ASSERT_TRUE(dib.Crea(20, 10));
    EXPECT_EQ(dib.GetPixel(3, 4), kRed);

    TDibIG photo;  // what is painted afterwards lies over the photo
    photo.Crea(30, -30, 24, 321);
    photo.SetAllPixels(kGreen);
    dib.Asigna(photo);
    IDC dc;
    ASSERT_TRUE(dc.BeginPaint(dib));
    EXPECT_EQ(dc.GetClientRect(), TRectIG(0, 0, 30, 30));
    dc.SetBrush(kBlue);
    dc.Rectangle({0, 0, 5, 5});
    dc.EndPaint();
    EXPECT_EQ(dib.GetPixel(2, 2).color & 0xFFFFFF, kBlue.color);
    EXPECT_EQ(dib.GetPixel(20, 20).color & 0xFFFFFF, kGreen.color);

    // After EndPaint the painted picture can still be fetched, in contrast to EndPaintDib, after
    // which this call fails.
    TDibIG saved;
    ASSERT_TRUE(dc.SavePaintDBuffer(saved, true));
    EXPECT_EQ(saved.Bits_Per_Pixel(), 24);
    EXPECT_EQ(saved.GetPixel(2, 2), kBlue);
}

TEST(DrawingContext, LinesKeepTheColoursOfTheirPicture) {
    for (int order : {321, 0}) {  // pictures from BMP files are blue first, too, without saying so
        TDibIG picture;
        ASSERT_TRUE(picture.Crea(4, -4, 24, order));
        // The third byte of a pixel is red when blue comes first. A row of 4 pixels takes 12 bytes
        // and has no padding, which would put the steps of 3 out of place.
        for (int i = 2; i < picture.BitsSize(); i += 3) picture.GetBits()[i] = 255;
        TDibIGrasterizable dib;
        ASSERT_TRUE(dib.Crea(40, -20));
        IDC dc;
        ASSERT_TRUE(dc.BeginPaint(dib));
        // The blue of the pen must not show, since the picture supplies the colours.
        dc.SetPen(kBlue, 10, 14, &picture);
        dc.Line(0, 10, 40, 10);
        dc.EndPaint();
        EXPECT_EQ(dib.GetPixel(20, 10).color & 0xFFFFFF, kRed.color) << order;
    }
}

TEST(DrawingContext, LinesLeaveOutWhatIsTransparentInTheirPicture) {
    TDibIG picture;
    ASSERT_TRUE(picture.Crea(4, -4, 32));
    for (int i = 0; i < picture.BitsSize(); i += 4) {
        picture.GetBits()[i + 2] = 255;
        // i / 4 is the pixel and % 4 its column: the two left columns are clear, the two right
        // ones opaque. The line shows the clear ones at x = 12 and the opaque ones at 17.
        picture.GetBits()[i + 3] = i / 4 % 4 < 2 ? 0 : 255;
    }
    TDibIGrasterizable dib;
    ASSERT_TRUE(dib.Crea(40, -20));
    IDC dc;
    ASSERT_TRUE(dc.BeginPaint(dib));
    const TColorIG background = dib.GetPixel(2, 2);
    dc.SetPen(kBlue, 10, 14, &picture);
    dc.Line(0, 10, 40, 10);
    dc.EndPaint();
    EXPECT_EQ(dib.GetPixel(12, 10), background);
    EXPECT_EQ(dib.GetPixel(17, 10).color & 0xFFFFFF, kRed.color);
}

TEST(DrawingContext, PaintsIntoAPictureOfItsOwn) {
    IDC dc;
    // The picture gets the size of the rectangle, 20 x 10, and its pixels count from 0, so (19, 9)
    // is the last one.
    ASSERT_TRUE(dc.BeginPaintDib({5, 5, 25, 15}));
    dc.Clear(kGreen);
    TDibIG out;
    ASSERT_TRUE(dc.EndPaintDib(out));
    EXPECT_EQ(out.Width(), 20);
    EXPECT_EQ(out.Height(), -10);
    EXPECT_EQ(out.GetPixel(19, 9).color & 0xFFFFFF, kGreen.color);
    EXPECT_FALSE(dc.SavePaintDBuffer(out, false));
}

TEST(DrawingContext, ClipsLieWithinEachOther) {
    Canvas c;
    // Fills the canvas through the current clip and counts what became red, then paints it white
    // through the same clip, so that the next count starts from a white canvas.
    auto area = [&] {
        c.dc.SetBrush(kRed);
        c.dc.Rectangle({0, 0, 100, 100});
        const int n = c.Count(kRed);
        c.dc.SetBrush(kWhite);
        c.dc.Rectangle({0, 0, 100, 100});
        return n;
    };
    c.dc.PushClipRect({10, 10, 30, 30});
    EXPECT_EQ(area(), 400);
    // Only the common part is left, 20 to 30 in both directions, which makes 10 x 10 pixels.
    c.dc.PushClipRect({20, 20, 90, 90});
    EXPECT_EQ(area(), 100);
    c.dc.PopClipRect();
    EXPECT_EQ(area(), 400);
    c.dc.PushClipRect({50, 50, 60, 60});  // nothing in common: all is hidden, within it, too
    EXPECT_EQ(area(), 0);
    c.dc.PushClipRect({50, 50, 60, 60});
    EXPECT_EQ(area(), 0);
    // A clip that hides everything takes its place on the stack like the others and needs its own
    // pop.
    c.dc.PopClipRect();
    EXPECT_EQ(area(), 0);
    c.dc.PopClipRect();
    EXPECT_EQ(area(), 400);
    c.dc.PopClipRect();
    EXPECT_EQ(area(), 10000);
}

TEST(DrawingContext, DuplicateDrawsWhereTheOtherOneDoes) {
    Canvas c;
    {
        IDC copy;
        // The copy ends with this block, and the canvas must stay usable afterwards.
        copy.SetDuplicate(c.dc);
        EXPECT_EQ(copy.GetClientRect(), TRectIG(0, 0, 100, 100));
        copy.SetPen(kRed);
        copy.Line(0, 50, 50, 50);
    }
    EXPECT_EQ(c.Count(kRed), 50);
    IDC other;
    other.width = other.height = 7;
    // The rasterizer moves over, but the size is copied and not exchanged: the other context keeps
    // 100 instead of getting 7.
    other.Swap(c.dc, true, false);
    EXPECT_EQ(c.dc.rasterizer, nullptr);
    EXPECT_EQ(other.width, 100);
    EXPECT_EQ(c.dc.width, 100);
    other.SetPen(kGreen);
    other.Line(0, 60, 50, 60);
    EXPECT_EQ(c.Count(kGreen), 50);
}

// ---- Pens and brushes ----

TEST(DrawingContext, PenReachesEveryPicture) {
    Canvas a, b;
    IDC dc;
    for (Canvas* c : {&a, &b}) {
        dc.BeginPaint(c->dib);
        // The pen is the same for both pictures. If the context took it for already selected, the
        // second picture would lack its line of 3 x 100 red pixels.
        dc.SetPen(kRed, 3);
        dc.Line(0, 50, 100, 50);
        dc.EndPaint();
        EXPECT_EQ(c->Count(kRed), 300);
    }
    dc.BeginPaint(b.dib);
    dc.SetPen(kGreen, 1, 2);
    // After RestorePen an equal pen has to be selected anew, together with its dots.
    dc.RestorePen();
    dc.SetPen(kGreen, 1, 2);
    dc.Line(0, 10, 100, 10);
    EXPECT_NEAR(b.Count(kGreen), 50, 4);  // dotted
}

TEST(DrawingContext, DashesReachAcrossTheLine) {
    for (bool steep : {true, false}) {
        Canvas c(200, 200);
        c.dc.SetPen(kRed, 8, 2);
        steep ? c.dc.Line(80, 0, 110, 200) : c.dc.Line(0, 80, 200, 110);
        int drawn = 0, free = 0;
        for (int along = 10; along < 190; along++) {
            int n = 0;
            for (int across = 0; across < 200; across++)
                n += (steep ? c.At(across, along) : c.At(along, across)) == kRed;
            // Each step along the line shows the full width of 8 or nothing, so a dash ends
            // straight across the axis and not at a slant.
            EXPECT_TRUE(n == 0 || n == 8) << along << ": " << n;
            (n ? drawn : free)++;
        }
        EXPECT_GT(drawn, 60);
        EXPECT_GT(free, 60);
    }
}

TEST(DrawingContext, GapsOfWideDashedLinesAreFree) {
    for (bool steep : {true, false}) {
        Canvas c;
        c.dc.SetPen(kRed, 10, 1);  // begins with a gap of 32 pixels
        steep ? c.dc.Line(40, 20, 54, 90) : c.dc.Line(20, 40, 90, 54);
        int ink = 0;
        // The line starts at 20 and its gap lasts to 52, so the first 50 pixels along the axis
        // must be white. At 70 the line has moved 14 * 50 / 70 = 10 pixels across, from 40 to 50.
        for (int along = 0; along < 50; along++)
            for (int across = 0; across < 100; across++)
                ink += (steep ? c.At(across, along) : c.At(along, across)) != kWhite;
        EXPECT_EQ(ink, 0) << steep;
        EXPECT_EQ(steep ? c.At(50, 70) : c.At(70, 50), kRed);
    }
}

TEST(DrawingContext, ColoursOfAPolylineDontStay) {
    Canvas c;
    const TPointIG points[] = {{0, 10}, {50, 10}, {100, 10}};
    const TColorIG colours[] = {kGreen, kGreen, kBlue};
    c.dc.SetPen(kRed);
    // A stretch takes the colour of its end point: the second one runs from a green point to a
    // blue one and is blue.
    c.dc.Polyline(points, 3, colours);
    // Equal to the pen from before the polyline, but it must still replace the last colour used
    // there.
    c.dc.SetPen(kRed);
    c.dc.Line(0, 20, 100, 20);
    EXPECT_EQ(c.At(20, 10), kGreen);
    EXPECT_EQ(c.At(70, 10), kBlue);
    EXPECT_EQ(c.At(50, 20), kRed);
}

TEST(DrawingContext, BackgroundColourIsAvoided) {
    Canvas c;
    c.dc.avoid_color = TColorIG(20, 20, 20);
    c.dc.SetPen(TColorIG(20, 20, 20));
    // A dark colour that equals avoid_color is raised by 50, a light one lowered by 40, so that it
    // stands out. Hatch brushes and Borra_Fondo take the colour unchanged.
    EXPECT_EQ(c.dc.pen_color, TColorIG(70, 70, 70));
    c.dc.avoid_color = TColorIG(200, 200, 200);
    c.dc.SetBrush(TColorIG(200, 200, 200));
    EXPECT_EQ(c.dc.brush_color, TColorIG(160, 160, 160));
    c.dc.SetHatchBrush(TColorIG(200, 200, 200), 6);
    EXPECT_EQ(c.dc.brush_color, TColorIG(200, 200, 200));
    c.dc.Borra_Fondo(TColorIG(200, 200, 200));
    EXPECT_EQ(c.At(50, 50), TColorIG(200, 200, 200));
}

TEST(DrawingContext, PenRecordBringsItsFill) {
    Canvas c;
    TPenIG pen;
    pen.Create(kRed, 2);
    pen.fill_color = kGreen;
    c.dc.SetPen(pen);
    EXPECT_EQ(c.dc.brush_color, kGreen);
    const TPenIG copy = pen;
    c.dc.SetBrush(kBlue);
    // Setting an equal record again must not put its fill over a brush chosen in the meantime.
    c.dc.SetPen(copy);
    EXPECT_EQ(c.dc.brush_color, kBlue);
}

TEST(DrawingContext, SeveralLinesMakeOneStyle) {
    // In styles 6 and 7 the two colours add up to the full width of 12; the other two styles leave
    // part of it unpainted.
    struct {
        int style, outer, inner;  // pixels across a line 12 wide
    } cases[] = {{6, 3, 9}, {7, 9, 3}, {IDC::kInnerStyle, 0, 8}, {9, 4, 0}};
    for (const auto& k : cases) {
        Canvas c;
        c.dc.SetBrush(kGreen);
        c.dc.SetPen(kRed, 12, k.style);
        const TPointIG points[] = {{5, 30}, {23, 30}, {5, 70}, {23, 70}};
        for (int i = 0; i < 2; i++) c.dc.Polyline(points + 2 * i, 2, nullptr, 12);
        for (int row : {30, 70}) {  // the second line is like the first
            int outer = 0, inner = 0;
            // Goes down the column in the middle of the line. 15 pixels to either side hold the
            // whole width and don't reach the other line, 40 away.
            for (int y = row - 15; y < row + 15; y++)
                outer += c.At(14, y) == kRed, inner += c.At(14, y) == kGreen;
            EXPECT_EQ(outer, k.outer) << k.style;
            EXPECT_EQ(inner, k.inner) << k.style;
        }
        EXPECT_EQ(c.dc.ext_style, k.style);
    }
}

// ---- Shapes and pictures ----

TEST(DrawingContext, FaintestAreasStayFaint) {
    const TPointIG box[] = {{0, 0}, {90, 0}, {90, 90}, {0, 90}};
    // Red over white leaves 255 - alpha of the green. Small alphas count exactly (3 leaves 252),
    // larger ones go down to a multiple of 8: 135 counts as 128 and leaves 127, 254 as 248 and
    // leaves 7. An alpha of 0 paints opaquely, like 255.
    struct {
        int alpha, green;
    } cases[] = {{255, 0}, {0, 0}, {3, 252}, {7, 248}, {128, 127}, {135, 127}, {254, 7}};
    for (const auto& k : cases) {
        Canvas c;
        c.dc.SetBrush(kRed);
        EXPECT_TRUE(c.dc.AlphaBlend_Polygon_i(box, 4, k.alpha));
        EXPECT_NEAR(c.At(50, 50).Green(), k.green, 1) << k.alpha;
    }
}

TEST(DrawingContext, ArrowHeads) {
    // Mode 0 stays between the two points, mode 1 puts the head about the middle at 50, and mode 2
    // about the end at 90, so that the tip reaches 100. A tail of 5 moves the left edge out by 7.
    struct {
        int mode, tail, left, right;
    } cases[] = {{0, -1, 10, 90}, {1, -1, 42, 60}, {1, 5, 35, 60}, {2, -1, 82, 100}, {2, 5, 75, 100}};
    for (const auto& k : cases) {
        Canvas c(120, 100);
        c.dc.SetPen(kRed);
        c.dc.Flecha({10, 50}, {90, 50}, 20, 20, false, k.mode, k.tail, 0.5f);
        int left = 120, right = 0;
        for (int y = 0; y < 100; y++)
            for (int x = 0; x < 120; x++)
                if (c.At(x, y) == kRed) left = std::min(left, x), right = std::max(right, x);
        EXPECT_NEAR(left, k.left, 1) << k.mode << k.tail;
        EXPECT_NEAR(right, k.right, 1) << k.mode << k.tail;
    }
}

TEST(DrawingContext, TranslucentPicturesMixWithTheirGround) {
    Canvas c;
    TDibIG dib;
    dib.Crea(10, -10, 32, 321);
    for (int i = 0; i < 100; i++) dib.SetPixel(i % 10, i / 10, TColorIG(250, 200, 100), 128);
    EXPECT_TRUE(c.dc.StretchDIBits({0, 0, 10, 10}, {0, 0, 10, 10}, dib));
    EXPECT_TRUE(c.dc.StretchDIBits({20, 0, 30, 10}, {0, 0, 10, 10}, dib));  // a second time the same
    dib.ConvertDIB_16xAlpha(true);
    EXPECT_TRUE(c.dc.StretchDIBits({40, 0, 50, 10}, {0, 0, 10, 10}, dib));
    // 128 is about half, so 250, 200 and 100 over white give 252, 227 and 177. If drawing
    // multiplied the picture by its alpha each time, the later copies would be darker.
    for (int x : {5, 25, 45}) EXPECT_TRUE(Compara_Colores(c.At(x, 5), TColorIG(252, 227, 177), 9)) << x;

    TDibIG opaque;  // may still be saved afterwards
    opaque.Crea(10, -10, 24, 321);
    EXPECT_TRUE(c.dc.StretchDIBits_Transparent({0, 0, 10, 10}, {0, 0, 10, 10}, opaque));
    // Saving as BMP refuses a premultiplied picture, so drawing must not leave that mark on this
    // one.
    EXPECT_FALSE(opaque.premultiplied);
}

TEST(DrawingContext, DeepPicturesAreConvertedOnce) {
    struct Listener : TDibIGModifyEvent {
        void DibIGModified(TDibIG&) override { calls++; }
        int calls = 0;
    } listener;
    Canvas c;
    TDibIG scan;
    scan.Crea(10, -10, 48);
    scan.listener = &listener;
    // keep_depth forbids the conversion, and without it 48 bits can't be drawn.
    scan.keep_depth = 1;
    EXPECT_FALSE(c.dc.StretchDIBits({0, 0, 10, 10}, {0, 0, 10, 10}, scan));
    scan.keep_depth = 0;
    // The first call converts the picture itself to 16 bits and the second finds that done, so the
    // listener hears of one change.
    for (int i = 0; i < 2; i++) EXPECT_TRUE(c.dc.StretchDIBits({0, 0, 10, 10}, {0, 0, 10, 10}, scan));
    EXPECT_EQ(listener.calls, 1);
    EXPECT_EQ(scan.Bits_Per_Pixel(), 16);
    EXPECT_EQ(c.At(5, 5), TColoresIG::Black);
}

TEST(DrawingContext, PhotosStandUpright) {
    // The foot of the photo is blue; orientation 6 was taken with the camera turned to the left.
    struct {
        int orientation;
        TPointIG foot;
    } cases[] = {{1, {50, 70}}, {3, {50, 30}}, {6, {30, 50}}, {8, {70, 50}}};
    for (const auto& k : cases) {
        Canvas c;
        TDibIG photo;
        photo.Crea(40, -40, 24, 321);
        photo.SetAllPixels(kGreen);
        // Upright, these rows land at about 62 to 75 in the square of 50 pixels that begins at 25,
        // so (50, 70) lies within them.
        for (int y = 30; y < 40; y++)
            for (int x = 0; x < 40; x++) photo.SetPixel(x, y, kBlue, -1);
        photo.UseThisExif(new TFakeExif, true);
        photo.SetOrientation(k.orientation);
        TAdvStetchDIBitsData options;
        options.flags = TAdvStetchDIBitsData::Orient;
        EXPECT_TRUE(c.dc.StretchDIBits_Adv({25, 25, 75, 75}, {0, 0, 40, 40}, photo, &options));
        EXPECT_EQ(c.At(k.foot.x, k.foot.y), kBlue) << k.orientation;
        EXPECT_EQ(c.At(50, 50), kGreen);
    }
}

TEST(DrawingContext, HorizonCutsPolygonsInItsBuffers) {
    Canvas c;
    const TPointIG square[] = {{0, 0}, {10, 0}, {10, 90}, {0, 10}};
    std::copy_n(square, 4, c.dc.SetBufferPoints(4));
    char* in_front = c.dc.SetBufferAuxW(4);
    // Flags and points belong together by index, and both buffers must be filled before the cut.
    // Only corner 2, (10, 90), is behind, so 4 - 1 + 2 corners remain; count takes the old number
    // in and the new one out.
    for (int i = 0; i < 4; i++) in_front[i] = i != 2;
    int count = 4;
    c.dc.BuffersClipPerspectiveYDownW(count, 50, true);
    EXPECT_EQ(count, 5);  // the corner behind the viewer became two
    TPointIG a, b;
    EXPECT_TRUE(c.dc.ClipLineW({10, 20, 1}, {30, 40, 2}, a, b));
}
