/*
 * Draws scaled, turned or tilted pictures by going over the pixels of the target and working back
 * to the source. Blt, BltMatrix and BltMatrix2 each reduce their input to one matrix from target
 * to source, and Draw cuts the rectangles and packs everything into a TBlit. That is drawn in
 * bands at once or, while a BlitsTogether is registered with the target, kept until its destructor
 * runs. For each row DrawRows derives start and step in the source, cuts the columns to those
 * lying on it and passes them to TStretchedRows, a fast writer or BltLine.
 */
#include "drawing/software/RasterBlit.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "drawing/software/BlitsTogether.h"
#include "drawing/software/RowBands.h"

namespace {

// Target to source, with 16 fractional bits. Wide pictures need more than 32 bits.
constexpr int64_t kOne = 65536;
using TMatrix = std::array<int64_t, 9>;

// Nearly singular matrices stay where sums with them fit into 64 bits.
// The nearest, as 0.999… must not be less than 1: a column would be lost on the way across a picture.
int64_t Fixed(double x) { return TruncInt64(std::round(std::clamp(x, -0x1p44, 0x1p44))); }

// Division in C++ rounds towards zero, so one is taken off where a remainder is left and the signs
// differ: -7 / 2 gives -4.
int64_t FloorDiv(int64_t a, int64_t b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }

// Cuts the columns to those where low <= start + column * step <= high.
void CutColumns(int64_t start, int64_t step, int64_t low, int64_t high, int& from, int& to) {
    if (step == 0) {
        if (start < low || start > high) to = from;
        return;
    }
    // `first` is rounded up, as minus the floor of the negated quotient; with a negative step the
    // bounds swap roles. For start 0, step 32768, low 0 and high 131071 the columns 0 to 3 remain.
    // Clamping to the old range keeps from <= to, which the next cut relies on.
    int64_t first = -FloorDiv(start - (step > 0 ? low : high), step);
    int64_t last = FloorDiv((step > 0 ? high : low) - start, step);
    from = int(std::clamp<int64_t>(first, from, to));
    to = int(std::clamp<int64_t>(last + 1, from, to));
}

// The nearest pixels would leave out thin lines, such as a chart's grid.
bool Shrinks(int64_t x_step, int64_t y_step) {
    constexpr double kNoticeable = 1.002 * kOne;
    return std::hypot(double(x_step), double(y_step)) > kNoticeable;
}

}  // namespace

// A picture on its way into the target.
struct TBlit {
    TRectIG box, src;
    TMatrix m;
    const uint8_t* mask;
    int alpha, veil;
    bool smooth, ground, at_border;

    void DrawRows(TRasterizerZKV16& target, const TRasterizerZKV& source, int top, int bottom) const;
};

void TBlit::DrawRows(TRasterizerZKV16& target, const TRasterizerZKV& source, int top, int bottom) const {
    TDataFunc_BltLine row{};
    row.target = &target;
    row.source = &source;
    row.mask = source.bits == 32 ? nullptr : mask;
    // 257 is no opacity but tells Put to multiply, so it has to escape the clamp.
    row.alpha = alpha == 257 ? alpha : std::clamp(alpha, 0, 255);
    const bool may_filter = smooth && !row.mask,
               may_widen = may_filter && !(source.bits == 32 && (source.width > 64 || source.height > 64));
    const bool straight = m[1] == 0 && m[3] == 0 && m[7] == 0 && m[8] == kOne;
    const bool shines_through = row.source->bits == 32 || row.mask || row.alpha != 255;
    const bool overlaps = at_border && !shines_through;
    TStretchedRows stretched;
    std::vector<uint32_t> added;
    const auto draw = [&] {
        // TStretchedRows recognises its stored rows by the source row alone, so the columns must
        // be the same on every call. The single columns painted at the border would break that,
        // hence more than one is required.
        if (straight && !row.mask && row.to - row.from > 1 && (row.bilinear || std::abs(m[4]) < kOne))
            stretched.Draw(row);
        else if (TFuncBltLine fast = GetFunc_BltLine(row))
            fast(row);
        else
            BltLine(row);
    };
    const auto paint = [&] {
        uint32_t* const pixels = target.pixels + int64_t{row.row} * target.stride + row.from;
        const int count = row.to - row.from;
        // The filter mixes a pixel with the next one, so half a pixel back centres it. The first
        // column may then lie at -32768, before the source begins.
        if (ground && row.bilinear) row.x -= kOne / 2, row.y -= kOne / 2;
        if (veil && shines_through) {  // drawn on black it tells what it adds: only that gets darker
            added.assign(size_t(count), 0);
            // The first swap makes the target black and saves its pixels in `added`; the second
            // brings them back and leaves in `added` what was drawn on black. The veil's share of
            // that is subtracted from the real result below.
            std::swap_ranges(pixels, pixels + count, added.begin());
            draw();
            std::swap_ranges(pixels, pixels + count, added.begin());
        }
        draw();
        if (!veil) return;
        for (int i = 0; i < count; i++)
            pixels[i] = shines_through ? pixels[i] - (PreMultM2(added[i], veil) & 0xffffff)
                                       : AlphaFuncM2(0, pixels[i], veil);
    };
    std::pair within(-1, -1), wider(within);  // the columns that lie on the source, and those near it
    for (row.row = std::max(top, box.top); row.row < std::min(bottom, box.bottom); row.row++) {
        // Draw lets no matrix through whose m[6] is not 0, so w is the same for the whole row and
        // the steps stay constant along it. Where w is not positive, the row lies behind the eye.
        const int64_t w = m[7] * row.row + m[8];
        if (w <= 0) continue;
        int64_t k[6];
        const double nearer = double(kOne) / double(w);
        for (int i = 0; i < 6; i++) k[i] = w == kOne ? m[i] : Fixed(m[i] * nearer);
        // Factors cut to integers can end just short of a whole pixel: 65500 + 127 is 65627, which
        // is pixel 1 instead of 0.
        const int64_t rounding = w == kOne ? 127 : 0;
        row.x_step = k[0];
        row.y_step = k[3];
        row.bilinear = (may_widen && std::abs(row.x_step) <= 0x8000 && std::abs(row.y_step) <= 0x8000) ||
                       (may_filter && ground && Shrinks(row.x_step, row.y_step));
        const int64_t x = k[1] * row.row + k[2] + rounding, y = k[4] * row.row + k[5] + rounding;
        // A quarter of the way between two target pixels: 16384 at a step of 65536 without
        // turning. It is granted only at the left and top of the source.
        const int64_t beside = overlaps ? (std::abs(k[0]) + std::abs(k[1])) / 4 : 0,
                      above = overlaps ? (std::abs(k[3]) + std::abs(k[4])) / 4 : 0;
        if (!straight || within.first < 0) {  // else it is the same for all rows
            within = wider = {box.left, box.right};
            CutColumns(x, row.x_step, src.left * kOne, src.right * kOne - 1, within.first, within.second);
            if (overlaps)
                CutColumns(x, row.x_step, src.left * kOne - beside, src.right * kOne - 1, wider.first,
                           wider.second);
        }
        const auto paint_columns = [&](int from, int to) {
            row.from = from, row.to = to;
            row.x = std::max(x + from * row.x_step, int64_t{0});
            row.y = std::max(y + from * row.y_step, int64_t{0});
            paint();
        };
        auto [from, to] = within;
        CutColumns(y, row.y_step, src.top * kOne, src.bottom * kOne - 1, from, to);
        if (from < to) paint_columns(from, to);
        if (!overlaps) continue;
        auto [first, end] = wider;
        CutColumns(y, row.y_step, src.top * kOne - above, src.bottom * kOne - 1, first, end);
        // Columns of the margin go one by one, since paint_columns moves a start before the source
        // to 0, which would shift the rest of a longer piece. If the inner range is empty, both
        // loops together cover the wider one.
        for (int i = first; i < std::min(from, end); i++) paint_columns(i, i + 1);
        for (int i = std::max({from, to, first}); i < end; i++) paint_columns(i, i + 1);
    }
}

// ---- Many pictures at once

struct BlitsTogether::Kept {
    TRasterizerZKV source;
    TBlit blit;

    // The blit holds only a pointer to its mask, so the mask must live until the destructor of
    // BlitsTogether has drawn.
    Kept(const TRasterizerZKV& s, const TBlit& b) : blit(b) {
        source.InitEx(s.width, s.height, s.format, s.bytes, s.bits, s.palette, s.palette_count);
        source.SetTextColor(s.text_pixel, s.colourise);
    }
};

BlitsTogether::BlitsTogether(TRasterizerZKV16* target) : target_(target) {
    // The first one on a target collects. Another created during its lifetime finds the place
    // taken, and its destructor does nothing.
    if (target_ && !target_->together) target_->together = this;
}

BlitsTogether::~BlitsTogether() {
    if (!target_ || target_->together != this) return;
    target_->together = nullptr;
    int64_t pixels = 0;
    for (const Kept& kept : kept_) pixels += int64_t{kept.blit.box.Ancho()} * kept.blit.box.Alto();
    // Each band goes through the pictures in the order they were kept, so later ones cover earlier
    // ones whichever band is drawn first.
    DrawInBands(0, target_->height, pixels, [&](int top, int bottom) {
        for (const Kept& kept : kept_) kept.blit.DrawRows(*target_, kept.source, top, bottom);
    });
}

void BlitsTogether::Keep(const TRasterizerZKV& source, const TBlit& blit) {
    kept_.emplace_back(source, blit);
}

namespace {

bool Draw(TRasterizerZKV16& target, TRectIG& box, TRectIG& src, const TRasterizerZKV& source,
          const TMatrix& m, const uint8_t* mask, int alpha) {
    if (!source.bytes) return false;
    src = {std::clamp(src.left, 0, source.width), std::clamp(src.top, 0, source.height),
           std::clamp(src.right, 0, source.width), std::clamp(src.bottom, 0, source.height)};
    box = {max_i(box.left, target.clip.left), max_i(box.top, target.clip.top),
           min_i(box.right, target.clip.right), min_i(box.bottom, target.clip.bottom)};
    if (box.left >= box.right || box.top >= box.bottom) return false;
    if (m[6] != 0) return true;
    // One more pixel is let in on each side where the source has one: with a width of 10, 2 to 5
    // becomes 1 to 6. Positions just outside through rounding still count, while the box limits
    // what is painted.
    if (!target.ground)
        src = {src.left - (src.left > 0), src.top - (src.top > 0), src.right + (src.right < source.width - 1),
               src.bottom + (src.bottom < source.height - 1)};

    const TBlit blit{
        box, src, m, mask, alpha, target.veil, target.smooth_scaling, target.ground, target.at_border};
    if (target.together) {
        target.together->Keep(source, blit);
        return true;
    }
    DrawInBands(box.top, box.bottom, int64_t{box.Ancho()} * box.Alto(),
                [&](int top, int bottom) { blit.DrawRows(target, source, top, bottom); });
    return true;
}

}  // namespace

bool TRasterizerZKV16::Blt(const TRectIG& dest, const TRectIG& source_rect, const TRasterizerZKV& source,
                           const uint8_t* mask, int alpha) {
    TMatriz3int scale;
    if (!scale.CalcMatrixRectToRect(source_rect, dest)) return false;
    TMatrix m = {scale.m[0], 0, 0, 0, scale.m[4], 0, 0, 0, kOne};
    // Puts dest.left on source_rect.left. With lefts of 100 and 10 and m[0] = 32768, m[2] is
    // -2621440, and column 103 lies at 753664, which is 11.5.
    m[2] = source_rect.left * kOne - m[0] * dest.left;
    m[5] = source_rect.top * kOne - m[4] * dest.top;
    TRectIG box = dest, src = source_rect;
    box.Normalize();
    return Draw(*this, box, src, source, m, mask, alpha);
}

bool TRasterizerZKV16::BltMatrix(const TRectIG& dest, const TRectIG& source_rect,
                                 const TRasterizerZKV& source, const TMatriz3& matrix, const uint8_t* mask,
                                 int alpha) {
    TMatriz3 inverse;
    if (!matrix.Inversa(inverse)) return false;

    // The box around the source as the target shows it, with a pixel more on every side.
    TRectIG box(SaturateInt(int64_t{width} + 1), SaturateInt(int64_t{height} + 1), -1, -1);
    const double left = source_rect.left - 1.0, right = source_rect.right + 1.0, top = source_rect.top - 1.0,
                 bottom = source_rect.bottom + 1.0;
    bool seen = false;
    for (const vector3D& corner : {vector3D(left, top, 1), vector3D(right, top, 1), vector3D(left, bottom, 1),
                                   vector3D(right, bottom, 1)}) {
        const vector3D p = matrix * corner;
        if (float(p.z) > 1e-6f) {
            const double x = p.x / p.z, y = p.y / p.z;
            box = {min_i(box.left, TruncInt(x)), min_i(box.top, TruncInt(y)),
                   max_i(box.right, TruncInt(x + 0.5)), max_i(box.bottom, TruncInt(y + 0.5))};
            seen = true;
        } else {  // behind the eye
            // Such a corner has no usable projection, so the box is widened to dest instead.
            box = {min_i(box.left, dest.left), min_i(box.top, dest.top), max_i(box.right, dest.right),
                   max_i(box.bottom, dest.bottom)};
        }
    }
    if (!seen) return false;
    TMatrix m{};
    for (int i = 0; i < 9; i++) m[i] = Fixed(kOne * inverse.m[i / 3][i % 3]);
    TRectIG src = source_rect;
    return Draw(*this, box, src, source, m, mask, alpha);
}

bool TRasterizerZKV16::BltMatrix2(TRectIG& box, TRectIG& source_rect, const TRasterizerZKV& source,
                                  const TMatriz3int& matrix, const uint8_t* mask, int alpha) {
    TMatrix m;
    // Multiplying first keeps the fraction: with `one` = 1000, 1500 becomes 98304, or 1.5. Nothing
    // is inverted here, so the matrix must already lead from target to source.
    for (int i = 0; i < 9; i++) m[i] = matrix.m[i] * kOne / matrix.one;
    return Draw(*this, box, source_rect, source, m, mask, alpha);
}
