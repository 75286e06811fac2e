/*
 * Draws one row of a picture onto a target row, sampling the source at fixed-point positions that
 * advance by a step per target pixel. InChunks cuts the row into pieces, the colours and weights
 * of a piece go into stack buffers, and Put combines them with the target. GetFunc_BltLine picks
 * out rows that can take a shorter way. TBilinearRows keeps two stretched source rows between
 * calls, so that target rows lying between the same source rows share them.
 */
#include <cstring>

#include "drawing/PixelRows.h"
#include "drawing/RasterBlit.h"

namespace {

constexpr int kChunk = 256;

// Calls draw(row, pixels, count) for pieces of the row that fit into buffers on the stack.
template <class Draw>
void InChunks(TDataFunc_BltLine row, Draw draw) {
    // `row` is a copy, so it can be moved along: from, x and y advance together and each piece
    // looks like a row of its own. 600 pixels become pieces of 256, 256 and 88; an empty row draws
    // nothing.
    uint32_t* dst = row.target->pixels + int64_t{row.row} * row.target->stride + row.from;
    while (row.from < row.to) {
        const int n = min_i(row.to - row.from, kChunk);
        draw(row, dst, n);
        dst += n;
        row.from += n;
        row.x += n * row.x_step;
        row.y += n * row.y_step;
    }
}

// The pixels of the source, nearest first.
void Fetch(const TDataFunc_BltLine& row, int n, uint32_t* out) {
    const TRasterizerZKV& s = *row.source;
    const int shift = row.shift, step = s.pixel_step;
    int64_t x = row.x, y = row.y;
    ForDepth(s.bits, [&](auto depth) {
        // Without a vertical step the source line is the same for all pixels and is worked out
        // once.
        if (row.y_step == 0) {
            const int64_t line = (y >> shift) * s.stride;
            for (int i = 0; i < n; i++, x += row.x_step)
                out[i] = SourceColour<depth>(s, line + (x >> shift) * step);
            return;
        }
        for (int i = 0; i < n; i++, x += row.x_step, y += row.y_step)
            out[i] = SourceColour<depth>(s, (y >> shift) * s.stride + (x >> shift) * step);
    });
}

// The mask has one byte per pixel whatever the depth of the source. A byte is the share of the
// target that stays: 255 leaves it alone, 0 lets the source replace it.
void FetchMask(const TDataFunc_BltLine& row, int n, uint8_t* out) {
    const int64_t stride = row.source->MaskStride();
    int64_t x = row.x, y = row.y;
    for (int i = 0; i < n; i++, x += row.x_step, y += row.y_step)
        out[i] = row.mask[(y >> row.shift) * stride + (x >> row.shift)];
}

// `keep`: how much of the target stays, for each pixel; null: by the alpha of 32 bits, else nothing.
void Put(const TDataFunc_BltLine& row, uint32_t* dst, const uint32_t* colours, const uint8_t* keep, int n) {
    uint32_t mixed[kChunk];
    // With any other alpha the piece is first drawn onto a copy of the target, and the result is
    // then mixed with the untouched target. A pixel that the picture leaves alone is thus equal on
    // both sides of the mix.
    uint32_t* out = row.alpha == 255 ? dst : mixed;
    if (out != dst) std::copy_n(dst, n, out);
    if (keep)
        BlendPictureMask(out, colours, keep, n);
    else if (row.source->bits == 32)
        BlendPicture(out, colours, n);
    else
        std::copy_n(colours, n, out);
    if (row.alpha == 255) return;
    for (int i = 0; i < n; i++)
        dst[i] = row.alpha == 257 ? MultFuncM2(mixed[i], dst[i]) : AlphaFuncM2(mixed[i], dst[i], row.alpha);
}

// The same for filtered pixels, whose top byte tells what stays.
void PutFiltered(const TDataFunc_BltLine& row, uint32_t* dst, const uint32_t* colours, int n) {
    uint8_t keep[kChunk];
    const bool alpha = row.source->bits == 32;
    // The top byte here is the opposite of an opacity, so BlendPicture would read it the wrong way
    // round; it is passed as a weight instead.
    if (alpha)
        for (int i = 0; i < n; i++) keep[i] = uint8_t(colours[i] >> 24);
    Put(row, dst, colours, alpha ? keep : nullptr, n);
}

}  // namespace

void BltLine(const TDataFunc_BltLine& whole) {
    const TRasterizerZKV& s = *whole.source;
    InChunks(whole, [&s](const TDataFunc_BltLine& row, uint32_t* dst, int n) {
        uint32_t colours[kChunk];
        uint8_t keep[kChunk];
        if (row.bilinear) {
            int64_t x = row.x, y = row.y;
            for (int i = 0; i < n; i++, x += row.x_step, y += row.y_step)
                colours[i] = s.LeePixelBiLineal(int(x >> 8), int(y >> 8), 8);
            return PutFiltered(row, dst, colours, n);
        }
        if (!row.mask) {
            // Nothing of the target stays, so the pixels can go straight into it without a buffer.
            if (s.bits != 32 && row.alpha == 255) return Fetch(row, n, dst);
            Fetch(row, n, colours);
            return Put(row, dst, colours, nullptr, n);
        }
        FetchMask(row, n, keep);
        if (s.colourise)
            for (int i = 0; i < n; i++) colours[i] = PreMultM2(s.text_pixel, 255 - keep[i]);
        else
            Fetch(row, n, colours);
        Put(row, dst, colours, keep, n);
    });
}

void BltLine_000100_HorizFastAlpha32(const TDataFunc_BltLine& whole) {
    const uint32_t* line = whole.source->words + (whole.y >> whole.shift) * whole.source->stride;
    // One source pixel per target pixel: the source lies in memory just as it is drawn and needs
    // no fetching. Scaled and mirrored rows have another step and go through Fetch.
    if (whole.x_step == int64_t{1} << whole.shift) {
        uint32_t* dst = whole.target->pixels + int64_t{whole.row} * whole.target->stride + whole.from;
        return BlendPicture(dst, line + (whole.x >> whole.shift), whole.to - whole.from);
    }
    InChunks(whole, [](const TDataFunc_BltLine& row, uint32_t* dst, int n) {
        uint32_t colours[kChunk];
        Fetch(row, n, colours);
        BlendPicture(dst, colours, n);
    });
}

TFuncBltLine GetFunc_BltLine(const TDataFunc_BltLine& row) {
    // The special function reads a single source line and looks at neither mask, alpha nor filter,
    // so each of these must be ruled out here.
    const bool plain = row.alpha == 255 && !row.mask && !row.bilinear && row.y_step == 0;
    return plain && row.source->bits == 32 ? BltLine_000100_HorizFastAlpha32 : nullptr;
}

// Rows are recognised by y alone, so between calls the source, the span and the horizontal
// position and step have to stay the same.
const TBilinearRows::TStretched& TBilinearRows::Stretched(const TDataFunc_BltLine& row, int y, int other) {
    for (const TStretched& known : rows_)
        if (known.y == y) return known;
    // The row that holds `other` must survive, because Draw uses both. With rows 4 and 5 kept, a
    // step to 5 and 6 finds 5 and overwrites 4.
    TStretched& made = rows_[rows_[0].y == other];
    made.y = y;

    const TRasterizerZKV& s = *row.source;
    // The step may be negative, so the lowest position can be at either end. One more pixel is
    // read on the right as a neighbour, unless the picture ends there.
    const int n = row.to - row.from, first = int(std::min(row.x, row.x + (n - 1) * row.x_step) >> 16);
    const int last = min_i(int(std::max(row.x, row.x + (n - 1) * row.x_step) >> 16) + 1, s.width - 1);
    line_.resize(last - first + 1);
    ForDepth(s.bits, [&](auto depth) {
        int64_t pos = int64_t{y} * s.stride + int64_t{first} * s.pixel_step;
        for (uint32_t& colour : line_) {
            colour = SourceColour<depth>(s, pos);
            pos += s.pixel_step;
        }
    });
    made.even.resize(n);
    made.odd.resize(n);
    int64_t x = row.x;
    for (int i = 0; i < n; i++, x += row.x_step) {
        const int at = int(x >> 16) - first;
        const uint32_t a = line_[at], b = line_[min_i(at + 1, last - first)], part = x >> 8 & 255;
        // Two channels are mixed in one multiplication; each stays within 255 * 256 = 65280 and
        // cannot carry into the other. 100 and 200 with part 64 give 32000, which is 125 * 256.
        made.even[i] = (a & 0xff00ff) * (256 - part) + (b & 0xff00ff) * part;
        made.odd[i] = (a >> 8 & 0xff00ff) * (256 - part) + (b >> 8 & 0xff00ff) * part;
    }
    return made;
}

void TBilinearRows::Draw(const TDataFunc_BltLine& whole) {
    // The last source row has no successor and is mixed with itself.
    const int y = int(whole.y >> 16), next = min_i(y + 1, whole.source->height - 1);
    const TStretched& a = Stretched(whole, y, next);
    const TStretched& b = Stretched(whole, next, y);
    InChunks(whole, [&](const TDataFunc_BltLine& row, uint32_t* dst, int n) {
        uint32_t colours[kChunk];
        const int at = row.from - whole.from;
        MixRows(colours, &a.even[at], &a.odd[at], &b.even[at], &b.odd[at], int(whole.y >> 8 & 255), n);
        if (row.source->bits == 32)
            for (int i = 0; i < n; i++) colours[i] ^= 0xff000000;
        PutFiltered(row, dst, colours, n);
    });
}
