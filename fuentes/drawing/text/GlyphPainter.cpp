/*
 * Paints the ink and halo masks of letters, either straight into the pixels of a software
 * rasterizer or as textured quads for OpenGL. Positions are in the letters' frame; the constructor
 * turns the clip box into that frame and works out an offset and steps, so clipping is the same
 * for turned and upright text. Software masks are blended at once. Quads gather in vertices_ until
 * the page changes, a rectangle is painted or the painter is destroyed; then Flush draws them in
 * one call.
 */
#include "drawing/text/GlyphPainter.h"

#include <GL/gl.h>

#include "drawing/opengl/IDCOpenGL.h"
#include "drawing/software/PixelRows.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

// a: 0 leaves dst, 256 gives the colour.
inline uint32_t Blend(uint32_t dst, uint32_t color, uint32_t a) {
    // The outer two channels share one multiplication: with a at most 256, neither outgrows its 16
    // bits. A channel of 200 over 0 with a = 128 gives 200 * 128 >> 8 = 100. The top byte comes
    // out as 0.
    const uint32_t ends = ((color & 0xff00ff) * a + (dst & 0xff00ff) * (256 - a)) >> 8;
    const uint32_t green = ((color & 0xff00) * a + (dst & 0xff00) * (256 - a)) >> 8;
    return (ends & 0xff00ff) | (green & 0xff00);
}

}  // namespace

// Shared by all painters and emptied by each Flush, so only one painter at a time can gather
// letters.
TGlyphPainter::TVertices TGlyphPainter::vertices_;

TGlyphPainter::TGlyphPainter(IDC& dc, TGlyphAtlas& atlas, const TRectIG& clip, int orientation,
                             const TPointIG& centre)
    : dc_(dc),
      atlas_(atlas),
      clip_(clip),
      turn_(orientation == 90    ? 1
            : orientation == -90 ? -1
                                 : 0),
      centre_(centre) {
    const int cx = centre.x, cy = centre.y;
    TRasterizerZKV16s* r = dc.InOpenGL() ? nullptr : dc.rasterizer;
    if (r)
        clip_ = {max_i(clip.left, r->clip.left), max_i(clip.top, r->clip.top),
                 min_i(clip.right, r->clip.right), min_i(clip.bottom, r->clip.bottom)};
    TPointIG origin;
    // With centre (100, 50) and turn_ 1, the frame's point (110, 50) lies at (100, 60) in the
    // context: right in the frame is down there. The - 1 in origin is needed because it names a
    // pixel, not a corner, and a turn changes which corner of the pixel is its top left one.
    if (turn_ < 0) {
        clip_ = {cx + cy - clip_.bottom, cy - cx + clip_.left, cx + cy - clip_.top, cy - cx + clip_.right};
        origin = {cx - cy, cy + cx - 1};
    } else if (turn_ > 0) {
        clip_ = {cx - cy + clip_.top, cy + cx - clip_.right, cx - cy + clip_.bottom, cy + cx - clip_.left};
        origin = {cx + cy - 1, cy - cx};
    }
    if (!r) return;
    pixels_ = r->pixels;
    pixels_end_ = r->pixels + ptrdiff_t{r->stride} * r->height;
    step_y_ = r->stride;
    if (turn_) {
        step_x_ = turn_ * ptrdiff_t{r->stride};
        step_y_ = -turn_;
    }
    // The frame's point (0, 0) may lie outside the picture; only together with a clipped x and y
    // does the offset lead into it.
    offset_ = origin.y * ptrdiff_t{r->stride} + origin.x;
}

TRectIG TGlyphPainter::Turned(const TRectIG& r) const {
    const int cx = centre_.x, cy = centre_.y;
    if (turn_ < 0) return {cx + r.top - cy, cy + cx - r.right, cx + r.bottom - cy, cy + cx - r.left};
    if (turn_ > 0) return {cx + cy - r.bottom, cy + r.left - cx, cx + cy - r.top, cy + r.right - cx};
    return r;
}

void TGlyphPainter::Mask(const std::vector<uint8_t>& mask, int width, int rows, int x, int y,
                         uint32_t pixel) {
    // The part of the mask inside the clip, counted from the mask's own corner: with clip_.left 0
    // and x = -3, drawing begins at column 3.
    const int left = max_i(clip_.left - x, 0), right = min_i(clip_.right - x, width);
    const int top = max_i(clip_.top - y, 0), bottom = min_i(clip_.bottom - y, rows);
    if (left >= right || top >= bottom) return;
    const int row = TPDAUIEngineFontRendererTTF::TCachedChar::RowBytes(width);
    uint32_t* out = pixels_ + (offset_ + y * step_y_ + x * step_x_);
    // The rows' empty ends may reach into the next row of the picture, but not behind the last one.
    if (step_x_ == 1 && right - left == width && bottom - top == rows &&
        out + (rows - 1) * step_y_ + row <= pixels_end_)
        return BlendInk(out, step_y_, mask.data(), row, rows, pixel);
    for (int i = top; i < bottom; i++)
        for (int j = left; j < right; j++) {
            uint32_t& p = out[i * step_y_ + j * step_x_];
            // Widens 0..255 to 0..256, so that full ink replaces the pixel: 255 becomes 256, while
            // 127 stays 127.
            if (const uint32_t a = mask[size_t(i) * row + j]) p = Blend(p, pixel, a + (a >> 7));
        }
}

void TGlyphPainter::Ink(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color) {
    if (g.ink.empty()) TPDAUIEngineFontRendererTTF::Render(g);
    if (g.ink.empty()) return;
    if (pixels_)
        Mask(g.ink, g.width, g.rows, x, y, PixelOf(color));
    else
        Quad(g.ink_place, g.ink, g.width, g.rows, x, y, color);
}

void TGlyphPainter::Halo(TPDAUIEngineFontRendererTTF::TCachedChar& g, int x, int y, const TColorIG& color) {
    if (g.halo.empty()) TPDAUIEngineFontRendererTTF::RenderHalo(g);
    if (g.halo.empty()) return;
    // The halo's mask is one pixel larger than the ink on each side, hence the shift by 1 and the
    // two extra columns and rows.
    if (pixels_)
        Mask(g.halo, g.width + 2, g.rows + 2, x - 1, y - 1, PixelOf(color));
    else
        Quad(g.halo_place, g.halo, g.width + 2, g.rows + 2, x - 1, y - 1, color);
}

void TGlyphPainter::Quad(TGlyphAtlas::TPlace& place, const std::vector<uint8_t>& mask, int width, int rows,
                         int x, int y, TColorIG color) {
    const int left = max_i(clip_.left - x, 0), right = min_i(clip_.right - x, width);
    const int top = max_i(clip_.top - y, 0), bottom = min_i(clip_.bottom - y, rows);
    if (left >= right || top >= bottom || !dc_.InOpenGL()) return;
    if (!place.page)
        place = atlas_.Add(mask, TPDAUIEngineFontRendererTTF::TCachedChar::RowBytes(width), width, rows);
    if (!place.page) return;
    // Must come before page_ changes, since Flush binds page_ for the letters gathered so far.
    if (place.page != page_) Flush();
    page_ = place.page;

    color.SetAlpha(255);
    for (const auto& [i, j] : {std::pair(left, top), {right, top}, {right, bottom}, {left, bottom}}) {
        // The same i and j go into the corner and into the texture, so a clipped letter is cut and
        // not squeezed.
        const int u = x + i - centre_.x, v = y + j - centre_.y;
        const TPointIG p = turn_ < 0   ? TPointIG(centre_.x + v, centre_.y - u)
                           : turn_ > 0 ? TPointIG(centre_.x - v, centre_.y + u)
                                       : TPointIG(x + i, y + j);
        vertices_.points.insert(vertices_.points.end(), {float(p.x), float(p.y), 0});
        vertices_.texture.insert(vertices_.texture.end(), {place.x + i, place.y + j});
        vertices_.colours.push_back(int(color.color));
    }
}

void TGlyphPainter::Flush() {
    IDCOpenGL* gl = dc_.InOpenGL();
    if (!vertices_.colours.empty() && gl && gl->BindTexture(*page_, false, true)) {
        gl->SetMatrixTextureInts(page_->Width(), -page_->Height());
        gl->DrawElementsV_t_c(vertices_.points.data(), GL_FLOAT, vertices_.texture.data(), GL_INT,
                              vertices_.colours.data(), int(vertices_.colours.size()), GL_QUADS);
        gl->UnBindTexture();
    }
    // Emptied also when the texture couldn't be bound, so that these letters don't turn up with
    // another page.
    vertices_.points.clear();
    vertices_.texture.clear();
    vertices_.colours.clear();
}

void TGlyphPainter::Rectangle(const TRectIG& rect, const TColorIG& color) {
    TRectIG r(max_i(rect.left, clip_.left), max_i(rect.top, clip_.top), min_i(rect.right, clip_.right),
              min_i(rect.bottom, clip_.bottom));
    if (r.left >= r.right || r.top >= r.bottom) return;
    if (pixels_) {
        for (int y = r.top; y < r.bottom; y++)
            for (int x = r.left; x < r.right; x++)
                pixels_[offset_ + y * step_y_ + x * step_x_] = PixelOf(color);
        return;
    }
    // Letters gathered so far must be drawn first, or they would later cover the rectangle.
    Flush();
    const TColorIG brush = dc_.brush_color;
    const TColorIG avoided = std::exchange(dc_.avoid_color, kNoColour);  // what lies behind letters keeps it
    dc_.SetBrush(color);
    dc_.Rectangle(Turned(r));
    dc_.SetBrush(brush);
    dc_.avoid_color = avoided;
}
