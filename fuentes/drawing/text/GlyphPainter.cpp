#include "drawing/text/GlyphPainter.h"

#include "drawing/IDCOpenGL.h"
#include "drawing/TRasterizerZKV.h"

namespace {

// a: 0 leaves dst, 256 gives the colour.
inline uint32_t Blend(uint32_t dst, uint32_t color, uint32_t a) {
    const uint32_t ends = ((color & 0xff00ff) * a + (dst & 0xff00ff) * (256 - a)) >> 8;
    const uint32_t green = ((color & 0xff00) * a + (dst & 0xff00) * (256 - a)) >> 8;
    return (ends & 0xff00ff) | (green & 0xff00);
}

}  // namespace

TGlyphPainter::TGlyphPainter(IDC& dc, const TRectIG& clip, int orientation, const TPointIG& centre)
    : dc_(dc), clip_(clip), turn_(orientation == 90 ? 1 : orientation == -90 ? -1 : 0), centre_(centre) {
    const int cx = centre.x, cy = centre.y;
    TRasterizerZKV16s* r = dc.EnOpenGL() ? nullptr : dc.rasterizer;
    if (r)
        clip_ = {max_i(clip.left, r->clip.left), max_i(clip.top, r->clip.top), min_i(clip.right, r->clip.right),
                 min_i(clip.bottom, r->clip.bottom)};
    TPointIG origin;
    if (turn_ < 0) {
        clip_ = {cx + cy - clip_.bottom, cy - cx + clip_.left, cx + cy - clip_.top, cy - cx + clip_.right};
        origin = {cx - cy, cy + cx - 1};
    } else if (turn_ > 0) {
        clip_ = {cx - cy + clip_.top, cy + cx - clip_.right, cx - cy + clip_.bottom, cy + cx - clip_.left};
        origin = {cx + cy - 1, cy - cx};
    }
    if (!r) return;
    pixels_ = r->pixels;
    step_y_ = r->stride;
    if (turn_) {
        step_x_ = turn_ * ptrdiff_t{r->stride};
        step_y_ = -turn_;
    }
    offset_ = origin.y * ptrdiff_t{r->stride} + origin.x;
}

TRectIG TGlyphPainter::Turned(const TRectIG& r) const {
    const int cx = centre_.x, cy = centre_.y;
    if (turn_ < 0) return {cx + r.top - cy, cy + cx - r.right, cx + r.bottom - cy, cy + cx - r.left};
    if (turn_ > 0) return {cx + cy - r.bottom, cy + r.left - cx, cx + cy - r.top, cy + r.right - cx};
    return r;
}

void TGlyphPainter::Mask(const uint8_t* mask, int width, int rows, int x, int y, uint32_t pixel) {
    const int left = max_i(clip_.left - x, 0), right = min_i(clip_.right - x, width);
    const int top = max_i(clip_.top - y, 0), bottom = min_i(clip_.bottom - y, rows);
    if (left >= right) return;
    for (int row = top; row < bottom; row++) {
        const uint8_t* m = mask + ptrdiff_t{row} * width;
        uint32_t* out = pixels_ + (offset_ + (y + row) * step_y_ + x * step_x_);
        if (step_x_ == 1) {
            for (int i = left; i < right; i++)
                if (const uint32_t a = m[i]) out[i] = a == 255 ? pixel : Blend(out[i], pixel, a + (a >> 7));
        } else {
            for (int i = left; i < right; i++)
                if (const uint32_t a = m[i])
                    out[i * step_x_] = Blend(out[i * step_x_], pixel, a + (a >> 7));
        }
    }
}

void TGlyphPainter::Ink(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color) {
    if (g.ink.empty()) TPDAUIEngineFontRendererTTF::Render(g);
    if (!g.ink.empty() && pixels_) Mask(g.ink.data(), g.width, g.rows, x, y, PixelOf(color));
}

void TGlyphPainter::Halo(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color) {
    if (g.halo.empty()) TPDAUIEngineFontRendererTTF::RenderHalo(g);
    if (!g.halo.empty() && pixels_)
        Mask(g.halo.data(), g.width + 2, g.rows + 2, x - 1, y - 1, PixelOf(color));
}

void TGlyphPainter::Rectangle(const TRectIG& rect, const TColorIG& color) {
    TRectIG r(max_i(rect.left, clip_.left), max_i(rect.top, clip_.top), min_i(rect.right, clip_.right),
              min_i(rect.bottom, clip_.bottom));
    if (r.left >= r.right || r.top >= r.bottom) return;
    if (pixels_) {
        for (int y = r.top; y < r.bottom; y++)
            for (int x = r.left; x < r.right; x++) pixels_[offset_ + y * step_y_ + x * step_x_] = PixelOf(color);
        return;
    }
    Flush();
    const TColorIG brush = dc_.brush_color;
    dc_.SetBrush(color);
    dc_.Rectangle(Turned(r));
    dc_.SetBrush(brush);
}

void TGlyphPainter::Flush() {}
