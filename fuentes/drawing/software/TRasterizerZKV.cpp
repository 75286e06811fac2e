/*
 * Keeps the state that drawing calls read (target, clip, pen, brush, dashes) and fills rectangles
 * with it. The setters turn a colour into a pixel, an opacity and a premultiplied form once, so
 * that later drawing needn't. Fills share one path: cut to `clip`, divided into bands of rows,
 * each row handed to a span writer. A new width renews neither dashes nor border; these follow
 * with the next call that sets the style.
 */
#include "drawing/software/TRasterizerZKV.h"

#include <algorithm>

#include "drawing/software/PixelRows.h"
#include "drawing/software/RowBands.h"
#include "geo/math/IntegerMath.h"

void TRasterizerZKV16::Init16(int new_width, int new_height, int new_format, void* data) {
    pixels = static_cast<uint32_t*>(data);
    width = stride = new_width;
    height = new_height;
    format = new_format;
    Fin_SelectClipRect();
}

// Cut to the target, so that whatever passes the clip is a valid pixel. A rectangle wholly outside
// leaves an empty or reversed clip, in which nothing is visible.
void TRasterizerZKV16::SelectClipRect(const TRectIG& r) {
    clip_rect = {max_i(r.left, 0), max_i(r.top, 0), min_i(r.right, width), min_i(r.bottom, height)};
    clip = clip_rect;
}

void TRasterizerZKV16::Fin_SelectClipRect() { clip = clip_rect = {0, 0, width, height}; }

// Emptied before it grows, so that old numbers aren't copied. After growing all are 0; a buffer
// that is already long enough comes back with its old content.
int* TRasterizerZKV16::SetBufferAuxInt(int n) {
    if (int64_t(numbers_.size()) < n) {
        numbers_ = {};
        numbers_.resize(size_t(n) + 10);
    }
    return numbers_.data();
}

void TRasterizerZKV16::SetTextColor(const TColorIG& color, bool as_mask) {
    text_pixel = PixelOf(color);
    colourise = as_mask;
}

// Both halves and the middle pixel add up to the width: 5 gives 2 + 1 + 2, 4 gives 2 + 1 + 1.
void TRasterizerZKV16::SetLineWidth(int w) {
    if (w == line_width) return;
    line_width = w;
    half_left = w >> 1;
    half_right = (w - 1) >> 1;
}

bool TRasterizerZKV16::SetStencilMode(int mode) {
    stencil_mode = mode;
    return true;
}

void TRasterizerZKV16::SetPixelAlpha(const TPointIG& p, unsigned pixel, uint8_t alpha) {
    if (!Visible(p)) return;
    TColor16PMAsh colour;
    MultiplicaColorAlpha(pixel, alpha, colour);
    *At(p.x, p.y) = AlphaFuncPreM3(*At(p.x, p.y), colour);
}

void TRasterizerZKV16::SetPixelAlpha_s(const TPointIG& p) {
    if (Visible(p)) *At(p.x, p.y) = AlphaFuncPreM3(*At(p.x, p.y), span_colour);
}

TColorIG TRasterizerZKV16::GetPixel(const TPointIG& p) const {
    return Visible(p) ? PixelOf(pixels[int64_t{p.y} * stride + p.x]) : 0;
}

// Goes through the virtual Rectangle: a rasterizer that doesn't override it clears nothing.
void TRasterizerZKV16::Clear16(unsigned pixel) { Rectangle(clip_rect, pixel); }

namespace {

// False: this colour is already set.
bool SetColour(const TColorIG& color, TColorIG& key, uint32_t& pixel, int& alpha, TColor16PMAsh& prepared) {
    // Works from the first call on because the initial keys and pixels of pen and brush agree.
    if (color == key) return false;
    key = color;
    pixel = PixelOf(color);
    alpha = OpacityOf(color.Alpha());
    // At 0, which means opaque, `prepared` keeps the values of an earlier colour and mustn't be
    // read.
    if (alpha) TRasterizerZKV16::MultiplicaColorAlpha(pixel, alpha, prepared);
    return true;
}

constexpr uint8_t kSolid = 0xff;

// Of the styles 0 to 5, taken from bit 0 on.
constexpr uint8_t kDashes[] = {kSolid, 0xee, 0xaa, 0x3a, 0xea, 0xaa};

}  // namespace

void TRasterizerZKV16s::SetPenColor(const TColorIG& color) {
    if (!SetColour(color, pen_key, pen_pixel, pen_alpha, pen_colour)) return;
    progressive = false;
}

void TRasterizerZKV16s::SetBrushColor(const TColorIG& color) {
    SetColour(color, brush_key, brush_pixel, brush_alpha, brush_colour);
}

// The old pixel is saved before SetPenColor replaces it, and the flag is set afterwards because
// SetPenColor may clear it.
void TRasterizerZKV16s::SetNextPenColorProgesive(const TColorIG& color) {
    previous_pen_pixel = pen_pixel;
    SetPenColor(color);
    progressive = true;
}

void TRasterizerZKV16s::SetLineStyle(int style) {
    if (style > 12 && style < 1234) style = 0;  // only OpenGL draws lines from pictures
    const int w = line_width;
    const bool changed = style != line_style;
    line_style = style;
    // From 3 on, the fraction gives at least 1: a width of 3 gives 1, 14 gives 6.
    if (style == 1237 || style == 1238)
        border = w >= 3 ? int(int64_t{w} * 3 / 7) : 1;
    else
        border = w >= 16 ? w >> 3 : 1;
    outline = false;

    const bool dashed = (style >= 0 && style <= 5) || style == 8 || style == 12;
    if (dashed) {
        int shift = Exp2(w) + 2;
        if (style == 12) shift -= 2;
        if (style == 5) shift >>= 1;
        // Dashes begin with a gap, which no line may be too wide to leave.
        pattern_shift = uint8_t(std::clamp(shift, 0, 7));
        pattern_mask = 7;
        // Bit 0 comes first: 0xee is a gap of one step, then three steps drawn, twice over. With a
        // shift of 4 a step is 16 pixels long and the whole pattern 128.
        pattern_bits = style == 8 ? 0xee : style == 12 ? 0xaa : kDashes[style];
        if (changed) pattern_counter = 0;
        outline = style == 8;
        border = 0;
        // Set again because styles 1235 to 1238 change them, and SetLineWidth returns early for an
        // unchanged width.
        half_left = w >> 1;
        half_right = (w - 1) >> 1;
    } else if (Fades()) {
        border = 0;
        pattern_bits = kSolid;
    } else if (style >= 1235 && style <= 1238) {
        // With a width of 14, style 1237 has a border of 6 and halves of 1, 1236 a border of 1 and
        // halves of 6, while 1235 keeps 7.
        half_left = half_right = (w >> 1) - (style == 1236 || style == 1237 ? border : 0);
        pattern_bits = kSolid;
    }
}

void TRasterizerZKV16s::Rectangle(const TRectIG& rect, unsigned pixel) {
    span_pixel = pixel;
    span_brush = true;
    FillRect(rect, TH_HorizLineDir);
}

void TRasterizerZKV16s::RectangleA(const TRectIG& rect, int alpha) {
    FillRect(rect, Calcula_pLineDir2(true, brush_pixel, alpha, true, 0));
}

// The area is counted in 64 bits, since width times height of a large target may exceed an int.
void TRasterizerZKV16s::FillRect(const TRectIG& rect, TLineDir writer) {
    const int left = max_i(rect.left, clip.left), right = min_i(rect.right, clip.right);
    const int top = max_i(rect.top, clip.top), bottom = min_i(rect.bottom, clip.bottom);
    if (left >= right) return;
    DrawInBands(top, bottom, int64_t{right - left} * (bottom - top), [&](int from, int to) {
        for (int y = from; y < to; y++) writer(*this, left, right, y);
    });
}

// The colours run over the rows left after clipping, one rectangle a row. The last row stops a
// step short of `last`: from 0 to 100 in 4 rows gives 0, 25, 50, 75.
void TRasterizerZKV16s::RectangleGradient(const TRectIG& rect, bool, const TColorIG& first,
                                          const TColorIG& last) {
    const int top = max_i(rect.top, clip.top), bottom = min_i(rect.bottom, clip.bottom);
    const float n = float(int64_t{bottom} - top);
    if (n <= 0) return;
    auto channel = [n](int from, int to, int k) { return int(from + k * ((to - from) / n)); };
    for (int y = top; y < bottom; y++) {
        const int k = y - top;
        Rectangle({rect.left, y, rect.right, y + 1},
                  PixelOf({channel(first.Red(), last.Red(), k), channel(first.Green(), last.Green(), k),
                           channel(first.Blue(), last.Blue(), k)}));
    }
}
