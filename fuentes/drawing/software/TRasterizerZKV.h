#pragma once
#include <memory>
#include <vector>

#include "drawing/software/ColourBlend.h"
#include "geo/math/Matrices.h"
#include "geo/plane/TRectIG.h"

class BlitsTogether;
class StrokeMask;
class TRasterizerZKV;
struct LinePicture;
class TRasterizerZKV16s;

// Draws the span (a, b, c): a row c from column a up to before b, or a column a from row b up to before c.
using TLineDir = void (*)(TRasterizerZKV16s& raster, int a, int b, int c);

// A block of 32-bit pixels to draw into, and all that the drawing calls heed: clip, colours, width, style.
//
// The pixels belong to the caller; the top row comes first and rows follow without gaps. Any coordinates may
// be given: what lies outside the clip rectangle isn't drawn, and nothing reports it. One thread at a time
// uses a rasterizer; different rasterizers share nothing. Dashes run on from line to line, until the style
// changes.
class TRasterizerZKV16 {
public:
    static constexpr int minRadioBolas = 5;  // polylines wider than this get round caps and joins

    TRasterizerZKV16() = default;
    virtual ~TRasterizerZKV16() = default;
    TRasterizerZKV16(const TRasterizerZKV16&) = delete;
    TRasterizerZKV16& operator=(const TRasterizerZKV16&) = delete;

    // Fill a rectangle; only the drawing rasterizer does.
    virtual void Rectangle(const TRectIG&) {}
    virtual void Rectangle(const TRectIG&, unsigned) {}

    void Init16(int width, int height, int format, void* pixels);
    void SelectClipRect(const TRectIG& rect);  // left and top inside, right and bottom outside
    void Fin_SelectClipRect();
    int* SetBufferAuxInt(int n);  // room for n numbers, until the next call

    void SetTextColor(const TColorIG& color, bool colourise);
    void SetBkColor(const TColorIG& color) { back_pixel = PixelOf(color); }
    void SetBrushOrg(const TPointIG& origin) { brush_origin = origin; }
    void SetLineWidth(int width);
    bool SetStencilMode(int mode);  // 3: polygon fills draw nothing and only tell whether they cover all

    void SetPixel(const TPointIG& p) { SetPixel(p, pen_pixel); }
    void SetPixel(const TPointIG& p, unsigned pixel) {
        if (Visible(p)) *At(p.x, p.y) = pixel;
    }
    void SetPixelAlpha(const TPointIG& p, unsigned pixel, uint8_t alpha);  // 0 isn't opaque here
    void SetPixelAlpha_s(const TPointIG& p);                               // with span_colour
    TColorIG GetPixel(const TPointIG& p) const;                            // black outside the clip rectangle

    // Cut a span to what may be drawn of it; false when nothing is left. Not `inclusive`: without the point
    // given second, which is then the left or upper end when the span comes the other way round.
    bool ValidaXYHoriz(int& x1, int& x2, int y, bool inclusive) const;
    bool ValidaXYVert(int x, int& y1, int& y2, bool inclusive) const;

    // Spans without their end, in span_colour.
    void HorizLineDirAlphaPMs(int x1, int x2, int y);
    void VertLineDirAlphaPMs(int x, int y1, int y2);

    void Clear(const TColorIG& color) { Clear16(PixelOf(color)); }
    void Clear16(unsigned pixel);  // the clip rectangle

    static void MultiplicaColorAlpha(uint32_t pixel, int a, TColor16PMAsh& out) {
        uint32_t k = a == 127 || a == 128 ? 1 : uint8_t(a);
        out = {(pixel & 0xff0000) * k, (pixel & 0xff00) * k,         (pixel & 0xff) * k, uint8_t(a),
               uint8_t(255 - a),       uint8_t(a == 127 || a == 128)};
    }
    static uint32_t AlphaFuncPreM3(uint32_t dst, const TColor16PMAsh& src) {
        uint32_t k = src.half ? 1 : src.inverse, shift = src.half ? 1 : 8;
        uint32_t blue = ((dst & 0xff) * k + src.blue + !src.half) >> shift;
        uint32_t green = ((dst & 0xff00) * k + src.green) >> shift & 0xff00;
        uint32_t red = ((dst & 0xff0000) * k + src.red) >> shift & 0xff0000;
        return red | green | blue;
    }

    // A picture to draw, with alpha in its fourth byte: colours are multiplied by it. `mask`: a byte a pixel,
    // 0 takes the picture, 255 keeps what is there. `alpha`: 255 as it is, 257 multiplies both colours, else
    // the opacity. False when there is nothing to draw.
    bool Blt(const TRectIG& dest, const TRectIG& source_rect, const TRasterizerZKV& source,
             const uint8_t* mask, int alpha = 255);
    // `matrix` takes source to target.
    bool BltMatrix(const TRectIG& dest, const TRectIG& source_rect, const TRasterizerZKV& source,
                   const TMatriz3& matrix, const uint8_t* mask, int alpha);
    // `matrix` takes target to source; both rectangles come back cut.
    bool BltMatrix2(TRectIG& box, TRectIG& source_rect, const TRasterizerZKV& source,
                    const TMatriz3int& matrix, const uint8_t* mask, int alpha);

    // The target.
    uint32_t* pixels = nullptr;
    int stride = 0;  // pixels in a row
    int width = 0, height = 0;
    int format = 0;     // as given to Init16; the pixels are the same for all
    TRectIG clip_rect;  // as selected
    TRectIG clip;       // in force: a thick line narrows it while it is drawn
    int stencil_mode = 0;
    BlitsTogether* together = nullptr;  // keeps the pictures for a while
    int veil = 0;                       // black of that opacity over pictures, not over what shines through
    // Pictures are ground, of which each pixel covers a square: smoothed ones count from their middles.
    bool ground = false;
    // ... and this one lies at a map's border, which a quarter of a target pixel beside it still shows, so
    // that maps meet without a gap. One that lets something shine through doesn't: painted twice it would be
    // darker.
    bool at_border = false;

    // The pen. Alphas are 0 for opaque; only then the prepared colour means nothing.
    uint32_t pen_pixel = 0, previous_pen_pixel = 0;
    TColorIG pen_key = 0;  // the colour last set
    int pen_alpha = 0;
    TColor16PMAsh pen_colour;

    // Its dashes: eight bits, one for every 2^pattern_shift pixels.
    uint8_t pattern_mask = 7, pattern_bits = 0xff, pattern_shift = 0;
    unsigned pattern_counter = 0;  // pixels along the line; it may wrap
    bool outline = false;          // where the dashes pause, the edges of the line are drawn

    int line_width = 1, half_left = 0, half_right = 0, border = 0;
    int line_style = 0;
    uint8_t cap_style = 2, join_style = 2;            // 2: round
    int hollow = 0;                                   // this much in the middle of the line stays free
    std::shared_ptr<const LinePicture> line_picture;  // drawn along it; null: none

    // The brush, with a hatch of 8 rows or none. Fills draw where its bits are clear.
    uint32_t brush_pixel = 0xffffff;
    TColorIG brush_key = 0xffffff;
    int brush_alpha = 0;
    TColor16PMAsh brush_colour;
    const uint8_t* hatch = nullptr;  // the caller's
    TPointIG brush_origin;

    uint32_t text_pixel = 0, back_pixel = 0xffff;
    bool transparent_back = false;
    bool colourise = false;  // as the source of a blit: the mask is painted in text_pixel
    bool smooth_scaling = true;
    bool progressive = false;

    // What the span writers use, set by Calcula_pLineDir.
    uint32_t span_pixel = 0;
    TColor16PMAsh span_colour;
    bool span_brush = false;  // hatch instead of dashes

protected:
    // Whether the dashes draw here; PatternOn also goes one step on.
    bool InDash() const { return pattern_bits >> (pattern_mask & pattern_counter >> pattern_shift) & 1; }
    bool PatternOn() {
        const bool on = InDash();
        pattern_counter++;
        return on;
    }
    // Whether a span is better written past the caches, which don't hold the picture anyway.
    bool Streams(int n) const {
        constexpr int kLong = 500, kLarge = 4'000'000;  // pixels
        return n >= kLong && int64_t{stride} * height >= kLarge;
    }
    uint32_t* At(int x, int y) { return pixels + int64_t{y} * stride + x; }
    bool Visible(const TPointIG& p) const {
        return p.x >= clip.left && p.x < clip.right && p.y >= clip.top && p.y < clip.bottom;
    }

    // Calls draw(first, count) for the runs of n pixels that the dashes draw.
    template <class Draw>
    void Dashes(int n, Draw draw);

private:
    std::vector<int> numbers_;
};

// The rasterizer that draws: lines, polygons, round shapes. Lines take the pen, fills the brush.
class TRasterizerZKV16s : public TRasterizerZKV16 {
public:
    TRasterizerZKV16s() { SetLineStyle(0); }

    void SetPenColor(const TColorIG& color);
    void SetBrushColor(const TColorIG& color);
    void SetNextPenColorProgesive(const TColorIG& color);
    void SetLineStyle(int style);  // after the width, on which it depends

    // ---- Spans (RasterSpans.cpp) ----
    void HorizLineDirs(int x1, int x2, int y, bool inclusive = false);
    void VertLineDirs(int x, int y1, int y2, bool inclusive = false);

    static void TH_HorizLineDir(TRasterizerZKV16s& r, int x1, int x2, int y) { r.HorizLineDirs(x1, x2, y); }
    static void TH_VertLineDir(TRasterizerZKV16s& r, int x, int y1, int y2) { r.VertLineDirs(x, y1, y2); }
    static void TH_HorizLineDirAlphaPM(TRasterizerZKV16s& r, int x1, int x2, int y) {
        r.HorizLineDirAlphaPMs(x1, x2, y);
    }
    static void TH_VertLineDirAlphaPM(TRasterizerZKV16s& r, int x, int y1, int y2) {
        r.VertLineDirAlphaPMs(x, y1, y2);
    }
    static void TH_LineDirNULL(TRasterizerZKV16s&, int, int, int) {}

    // Set up the spans that follow and answer what writes them. `prepared`: the colour at that alpha; the
    // second form prepares it and rounds the alpha. `type` 5 without alpha, in pen mode, gives the writer of
    // nothing.
    TLineDir Calcula_pLineDir(bool horizontal, unsigned pixel, int alpha, const TColor16PMAsh* prepared,
                              bool use_brush, int type);
    TLineDir Calcula_pLineDir2(bool horizontal, unsigned pixel, int& alpha, bool use_brush, int type);

    // ---- Rectangles ----
    void Rectangle(const TRectIG& rect) override { Rectangle(rect, brush_pixel); }
    void Rectangle(const TRectIG& rect, unsigned pixel) override;
    void RectangleA(const TRectIG& rect, int alpha);
    // downwards
    void RectangleGradient(const TRectIG& rect, bool, const TColorIG& first, const TColorIG& last);

    // ---- Lines (RasterLine.cpp, RasterStroke.cpp) ----
    void Line1(const TPointIG& p1, const TPointIG& p2, unsigned pixel);  // one pixel wide, always opaque
    void Line(const TPointIG& p1, const TPointIG& p2, int round_start);
    void HorizLine(int x1, int x2, int y);
    void VertLine(int x, int y1, int y2);
    void LineAlpha(const TPointIG& p1, const TPointIG& p2, int alpha);  // only horizontal
    void Polyline(const TPointIG* points, int n, bool closed, const TColorIG* colours);

    void LineAA(const TPointIG& p1, const TPointIG& p2);
    void PolylineAA(const TPointIG* points, int n, bool closed, const TColorIG* colours = nullptr);

    // 0: nothing of the line is visible. Else 4, +1 when p1 was inside, +2 when p2 was. Two positive values,
    // such as the widths at both ends, are cut with the line.
    int ClipLine(const TPointIG& p1, const TPointIG& p2, TPointIG& q1, TPointIG& q2, int& v1, int& v2,
                 int margin) const;
    static void ClipLineP2(const TRectIG& rect, const TPointIG& p, TPointIG& q, int& vp, int& vq);
    // Four corners, the first again, and both ends moved out by half the width.
    bool Calcula_Polygon_Segment(const TPointIG& q1, const TPointIG& q2, TPointIG* seven) const;
    // How far a row or a column reaches to both sides of the middle of a thick line.
    void CalculTrigWidths2(int ax, int ay, int& left, int& right) const;

    // ---- Lines as wide as wanted at each end (RasterTaper.cpp) ----
    // `scale` squashes what is vertical, as seen from the side: 0x10000 leaves it.
    void LineaTrapz(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale, bool smooth);
    void PolylineTrapz(const TPointIG* points, const int* widths, int n, int scale, bool smooth);
    void LineaTrapzAA(const TPointIG& p1, int w1, const TPointIG& p2, int w2);
    void PolylineTrapzAA(const TPointIG* points, const int* widths, int n, int);

    // ---- Polygons (RasterPolygon.cpp) ----
    // Even-odd. 0: no points; 2: it covered the whole target; else 1. PolygonX fills by columns.
    int PolygonY(const TPointIG* points, int n, unsigned pixel, bool smooth, int alpha);
    int PolygonX(const TPointIG* points, int n, unsigned pixel, bool smooth, int alpha);
    int PolyPolygonY(const TPointIG* points, const int* counts, int rings, unsigned pixel, int alpha);
    int PolygonAA(const TPointIG* points, int n, unsigned pixel);

    // ---- Round shapes (RasterRound.cpp) ----
    void CircleSolid(const TPointIG& c, int r);
    void Circle(const TPointIG& c, int r);
    void CircleAA(const TPointIG& c, int r);
    void CircleSolidAA(const TPointIG& c, int r);
    void EllipseSolid(const TPointIG& c, int rx, int ry, bool solid);  // not solid: its outline
    void Plot4EllipsePoints(int x, int y);                             // one step of the ellipse
    void Rectangle_Arrodonit(const TRectIG& rect, int diameter);       // of the corners
    void Rectangle_Arrodonit_Alpha(const TRectIG& rect, int diameter, int alpha);
    void Rectangle_Arrodonit_Vacio(const TRectIG& rect, int diameter);

    // Polygon fills leave this much free at both ends of each span, and `inset_step` more with every span, in
    // 1/1024 of a pixel.
    int inset = 0, inset_step = 0;

private:
    bool Fades() const { return line_style >= 1240 && line_style <= 1242; }
    static int RootOf(int64_t n);
    static int LengthOf(int64_t dx, int64_t dy) {
        const int64_t x = SaturateInt(dx), y = SaturateInt(dy);
        return RootOf(AddSaturated(x * x, y * y));
    }
    void FillRect(const TRectIG& rect, TLineDir writer);
    // To the box of a segment's four corners, grown by the margin; false when nothing of it is visible.
    bool NarrowClip(const TPointIG* corners, int margin);
    // A span across a thick line. Its pixels count for the dashes, too, which makes these short. Lines wide
    // enough for round joints would fall to crumbs: their dashes run along the line only.
    void Across(TLineDir writer, int a, int b, int c);
    bool WholeDashes() const { return !outline && line_width > minRadioBolas; }
    // A thick line from q1 to q2, by spans across it. It runs on to the points before q1 and after q2.
    void SweepLine(TPointIG q1, TPointIG q2, TPointIG before, TPointIG after);

    void SetWidthAndStyle(int width);
    void TaperDashed(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale);

    static int Rim(int r, int i);
    void RoundEnds(const TRectIG& inner, int r, TLineDir writer);

    struct TEdge {         // of a polygon
        int64_t x, slope;  // where it crosses the present row, in 1/1024 of a pixel
        int first, last;   // rows
    };
    void AddRing(const TPointIG* points, int n, bool by_x, int first, int last, int lowest);
    template <class Fill>
    void ScanRows(int first, int last, Fill fill);
    void SoftSpan(bool by_x, int row, int a, int b, int gap, unsigned pixel, int alpha, TLineDir writer);

    // Smooth, translucent and fading lines: each pixel is blended once (RasterStroke.cpp). `widths`: at each
    // point, instead of the pen's.
    bool BlendsStrokes() const { return pen_alpha || Fades() || hollow || line_picture; }
    int StrokeWidth() const;
    void Stroke(const TPointIG* points, int n, bool closed, const TColorIG* colours,
                const int* widths = nullptr);
    void DashPiece(StrokeMask& mask, const TPointIG& a, const TPointIG& b, int width, uint32_t colour);

    void MakeJoint();  // for the width of the pen
    void Joint(const TPointIG& p);

    std::vector<int> joint_;  // how much of each row the disc leaves free on both sides
    int joint_width_ = 0;
    TPointIG ellipse_centre_;
    TLineDir ellipse_writer_ = nullptr;  // none: only the outline
    std::vector<TEdge> edges_, active_;
};

// The corners of a line from its wide end p1 to its narrow end p2: two at p1, two at p2. False for lines
// longer than 20000 pixels and where there is no such shape.
bool Calculos_LineaTrap(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale, int threshold,
                        TPointIG* four);

// A picture to be drawn by a rasterizer, read where it lies.
//
// 1, 4 and 8 bits with a palette, 16 bits (5-6-5), 24 and 32 bits, blue first. Rows are padded to 32 bits.
class TRasterizerZKV : public TRasterizerZKV16 {
public:
    // The pixels and the palette stay the caller's. False: no such format.
    bool InitEx(int width, int height, int format, const void* data, int bits, const uint32_t* palette,
                int count);
    bool InitExR16(TRasterizerZKV16& raster);  // what another rasterizer drew
    void Init16(int width, int height, int format, const void* data) {
        InitEx(width, height, format, data, 16, nullptr, 0);
    }

    // Positions are row * stride + column * pixel_step.
    int GetIndexColorEXP(int64_t pos) const;
    uint32_t GetColor24EXP(int64_t pos) const;
    uint32_t GetColor16EXP(int64_t pos) const;  // 32 bits with their alpha
    int GetAlphaEXP(int64_t pos) const;         // 255 - alpha, of 32 bits
    // Between four pixels; x and y with `shift` fractional bits. With 32 bits the top byte is 255 - alpha.
    uint32_t LeePixelBiLineal(int x, int y, int shift) const;
    int64_t MaskStride() const;  // of a mask, a byte a pixel

    int bits = 16;
    const uint8_t* bytes = nullptr;
    const uint32_t* words = nullptr;  // the same
    int pixel_step = 1;               // 3 with 24 bits, whose stride counts bytes
    const uint32_t* palette = nullptr;
    int palette_count = 0;
    uint32_t palette_pixels[256] = {};
};
