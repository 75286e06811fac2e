/*
 * Draws straight runs of pixels, across and down, cut to the clip rectangle. A caller first gets a
 * writer from Calcula_pLineDir or Calcula_pLineDir2, which also leave the pixel, the colour and
 * the brush flag in the span_ members. The writers read these at each call, so the choice has to
 * be made again when the colour changes. A writer puts its two ends in order, clips them, and then
 * fills, hatches, dashes or blends what remains.
 */
#include <climits>
#include <utility>

#include "drawing/software/PixelRows.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

// In order, and without the end given second unless it counts.
void Order(int& a, int& b, bool inclusive) {
    // From 10 to 4 without the end becomes 5 to 10, since the excluded end is the lower one after
    // the swap; from 4 to 10 becomes 4 to 9. Equal ends leave an empty range.
    if (a > b) {
        std::swap(a, b);
        if (!inclusive) a++;
    } else if (!inclusive && b > INT_MIN) {
        b--;
    }
}

void FillColumn(uint32_t* p, int stride, int n, uint32_t pixel) {
    for (; n > 0; n--, p += stride) *p = pixel;
}

}  // namespace

bool TRasterizerZKV16::ValidaXYHoriz(int& x1, int& x2, int y, bool inclusive) const {
    if (y < clip.top || y >= clip.bottom) return false;
    Order(x1, x2, inclusive);
    x1 = max_i(x1, clip.left);
    // The clip's right edge lies outside, and both ends count from here on, so the length is x2 -
    // x1 + 1.
    x2 = min_i(x2, clip.right - 1);
    return x2 >= x1;
}

bool TRasterizerZKV16::ValidaXYVert(int x, int& y1, int& y2, bool inclusive) const {
    if (x < clip.left || x >= clip.right) return false;
    Order(y1, y2, inclusive);
    y1 = max_i(y1, clip.top);
    y2 = min_i(y2, clip.bottom - 1);
    return y2 >= y1;
}

template <class Draw>
void TRasterizerZKV16::Dashes(int n, Draw draw) {
    if (pattern_bits == 0xff) {
        draw(0, n);
        pattern_counter += unsigned(n);
        return;
    }
    const int unit = 1 << pattern_shift;
    for (int at = 0; at < n;) {
        // A run stops where a unit of the pattern ends: with units of 4, a counter at 6 and n of
        // 5, the runs are 2 and 3. The counter outlives the call, so the next line goes on within
        // the same dash.
        int run = min_i(n - at, unit - int(pattern_counter & unsigned(unit - 1)));
        if (InDash()) draw(at, run);
        pattern_counter += unsigned(run);
        at += run;
    }
}

void TRasterizerZKV16s::HorizLineDirs(int x1, int x2, int y, bool inclusive) {
    if (!ValidaXYHoriz(x1, x2, y, inclusive)) return;
    uint32_t* row = At(x1, y);
    const int n = x2 - x1 + 1;
    if (!span_brush) return Dashes(n, [&](int at, int run) { FillPixels(row + at, run, span_pixel); });
    if (!hatch) return Streams(n) ? StreamPixels(row, n, span_pixel) : FillPixels(row, n, span_pixel);

    const int64_t off = int64_t{brush_origin.x} - x1;
    // The hatch is anchored at brush_origin, not at the span, so neighbouring spans fit together.
    // A set bit leaves the pixel as it was: with an origin of 0, the pixel at x = 13 looks at bit
    // 5.
    const int free = hatch[std::abs((int64_t{brush_origin.y} - y) % 8)];
    for (int i = 0; i < n; i++)
        if (!(free >> (std::abs(off - i) & 7) & 1)) row[i] = span_pixel;
}

void TRasterizerZKV16s::VertLineDirs(int x, int y1, int y2, bool inclusive) {
    if (!ValidaXYVert(x, y1, y2, inclusive)) return;
    uint32_t* top = At(x, y1);
    const int n = y2 - y1 + 1;
    if (line_style == 0) return FillColumn(top, stride, n, span_pixel);
    Dashes(n, [&](int at, int run) { FillColumn(top + int64_t{at} * stride, stride, run, span_pixel); });
}

void TRasterizerZKV16::HorizLineDirAlphaPMs(int x1, int x2, int y) {
    if (ValidaXYHoriz(x1, x2, y, false)) BlendColour(At(x1, y), x2 - x1 + 1, span_colour);
}

void TRasterizerZKV16::VertLineDirAlphaPMs(int x, int y1, int y2) {
    if (!ValidaXYVert(x, y1, y2, false)) return;
    uint32_t* p = At(x, y1);
    for (; y1 <= y2; y1++, p += stride) *p = AlphaFuncPreM3(*p, span_colour);
}

TLineDir TRasterizerZKV16s::Calcula_pLineDir(bool horizontal, unsigned pixel, int alpha,
                                             const TColor16PMAsh* prepared, bool use_brush, int type) {
    span_pixel = pixel;
    const bool translucent = alpha > 0 && alpha <= 254;
    // Given null, span_colour stays as it is; Calcula_pLineDir2 relies on this, having dealt with
    // it beforehand.
    if (prepared && translucent) span_colour = *prepared;
    span_brush = use_brush;

    if (translucent) return horizontal ? TH_HorizLineDirAlphaPM : TH_VertLineDirAlphaPM;
    if (type == 5 && !use_brush) return TH_LineDirNULL;
    return horizontal ? TH_HorizLineDir : TH_VertLineDir;
}

TLineDir TRasterizerZKV16s::Calcula_pLineDir2(bool horizontal, unsigned pixel, int& alpha, bool use_brush,
                                              int type) {
    if (int opacity = OpacityOf(alpha)) {
        alpha = opacity;
        MultiplicaColorAlpha(pixel, alpha, span_colour);
    }
    return Calcula_pLineDir(horizontal, pixel, alpha, nullptr, use_brush, type);
}
