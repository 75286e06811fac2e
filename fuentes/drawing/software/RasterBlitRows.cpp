/*
 * Writes rows of a picture into the target: colours are fetched from a source of 1 to 32 bits and
 * then blended by mask, alpha or multiplication. GetFunc_BltLine picks the direct way for plain
 * 32-bit rows; BltLine takes the others, mostly in pieces of up to kChunk pixels that pass through
 * Fetch, FetchMask and Put. TStretchedRows keeps stretched source rows between calls instead, so
 * one object must serve a single picture with the same columns and steps each time.
 */
#include <algorithm>

#include "drawing/software/PixelRows.h"
#include "drawing/software/RasterBlit.h"

namespace {

constexpr int kChunk = 256;

uint32_t* Target(const TDataFunc_BltLine& row) {
    return row.target->pixels + int64_t{row.row} * row.target->stride + row.from;
}

// Calls draw(row, pixels, count) for pieces of the row that fit into buffers on the stack.
template <class Draw>
void InChunks(TDataFunc_BltLine row, Draw draw) {
    uint32_t* dst = Target(row);
    while (row.from < row.to) {
        const int n = min_i(row.to - row.from, kChunk);
        draw(row, dst, n);
        dst += n;
        row.from += n;
        // `row` is a copy, so it can be moved on to where the next piece starts: 256 columns at a
        // step of 32768 are 128 source pixels.
        row.x += n * row.x_step;
        row.y += n * row.y_step;
    }
}

// The nearest pixels of the source.
void Fetch(const TDataFunc_BltLine& row, int n, uint32_t* out) {
    const TRasterizerZKV& s = *row.source;
    int64_t x = row.x, y = row.y;
    // The stride counts in the units by which the pixels are indexed: pixels for 1, 4 and 8 bits,
    // words for 16 and 32, but bytes for 24, where x is therefore multiplied by 3.
    const int64_t x_step = row.x_step, y_step = row.y_step, line = (y >> 16) * s.stride;
    if (y_step == 0 && s.bits == 16) {
        const uint16_t* words = reinterpret_cast<const uint16_t*>(s.bytes) + line;
        if (x_step == 65536) return Row_16_32(words + (x >> 16), out, n, 0);
        uint16_t picked[kChunk];
        for (int count; n > 0; n -= count, out += count) {
            count = min_i(n, kChunk);
            for (int i = 0; i < count; i++, x += x_step) picked[i] = words[x >> 16];
            Row_16_32(picked, out, count, 0);
        }
        return;
    }
    if (y_step == 0 && s.bits == 24 && x_step == 65536)
        return Row_24_32(s.bytes + line + (x >> 16) * 3, out, n, 0);
    if (y_step == 0 && s.bits == 32) return StretchRow(s.words + line, x, x_step, out, n);
    ForDepth(s.bits, [&](auto depth) {
        constexpr int kStep = depth == 24 ? 3 : 1;
        if (y_step == 0)
#pragma GCC unroll 4
            for (int i = 0; i < n; i++, x += x_step)
                out[i] = SourceColour<depth>(s, line + (x >> 16) * kStep);
        else
            for (int i = 0; i < n; i++, x += x_step, y += y_step)
                out[i] = SourceColour<depth>(s, (y >> 16) * s.stride + (x >> 16) * kStep);
    });
}

// Turned letters are filtered, or they would be ragged.
bool IsTurnedLetter(const TDataFunc_BltLine& row) {
    return row.mask && row.source->colourise && row.x_step && row.y_step && row.target->smooth_scaling;
}

// Calls put(i, keep) for each pixel, with the mean of the four around it.
template <class Put>
void EachFiltered(const TDataFunc_BltLine& row, int n, Put put) {
    const int64_t stride = row.source->MaskStride();
    const int lastColumn = row.source->width - 1, lastRow = row.source->height - 1;
    int64_t x = row.x, y = row.y;
    for (int i = 0; i < n; i++, x += row.x_step, y += row.y_step) {
        const int column = int(x >> 16), line = int(y >> 16), right = int(x >> 8 & 255),
                  below = int(y >> 8 & 255);
        const uint8_t* a = row.mask + line * stride + column;
        // In the last column or row the pixel is its own neighbour, so nothing beyond the mask is
        // read. With 0 on the left, 255 on the right and `right` = 128, both rows give 32640 and
        // the mean is 127.
        const int aside = column < lastColumn;
        const int64_t down = line < lastRow ? stride : 0;
        if ((a[0] & a[aside] & a[down] & a[down + aside]) == 255) {  // most are blank
            put(i, 255);
            continue;
        }
        const int upper = a[0] * (256 - right) + a[aside] * right,
                  lower = a[down] * (256 - right) + a[down + aside] * right;
        put(i, uint8_t((upper * (256 - below) + lower * below) >> 16));
    }
}

void FetchMask(const TDataFunc_BltLine& row, int n, uint8_t* out) {
    if (IsTurnedLetter(row)) return EachFiltered(row, n, [out](int i, uint8_t keep) { out[i] = keep; });
    const int64_t stride = row.source->MaskStride();
    int64_t x = row.x, y = row.y;
    for (int i = 0; i < n; i++, x += row.x_step, y += row.y_step)
        out[i] = row.mask[(y >> 16) * stride + (x >> 16)];
}

// `keep`: how much of the target stays, for each pixel; null: by the alpha of 32 bits, else nothing.
void Put(const TDataFunc_BltLine& row, uint32_t* dst, const uint32_t* colours, const uint8_t* keep, int n) {
    // At full alpha the picture is blended straight into dst. Otherwise it goes into a buffer that
    // starts as a copy of dst, or as white for multiplying, and is then combined with the
    // untouched dst. The buffer limits n to kChunk.
    uint32_t mixed[kChunk];
    uint32_t* out = row.alpha == 255 ? dst : mixed;
    if (row.alpha == 257)
        std::fill_n(out, n, 0xFFFFFFu);  // leaves the target as it is where the picture is transparent
    else if (out != dst)
        std::copy_n(dst, n, out);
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
    // Below 32 bits there is no alpha to filter, and the null mask makes Put copy the colours as
    // opaque.
    const bool alpha = row.source->bits == 32;
    if (alpha)
        for (int i = 0; i < n; i++) keep[i] = uint8_t(colours[i] >> 24);
    Put(row, dst, colours, alpha ? keep : nullptr, n);
}

}  // namespace

void BltLine(const TDataFunc_BltLine& whole) {
    const TRasterizerZKV& s = *whole.source;
    if (whole.alpha == 255 && !whole.bilinear && IsTurnedLetter(whole)) {  // a few pixels, many of them blank
        uint32_t* const dst = Target(whole);
        return EachFiltered(whole, whole.to - whole.from, [&](int i, uint8_t keep) {
            // 255 means that the target stays, so blank pixels are not even written. At a `keep`
            // of 55 the ink is weighed with 200 and added to what is left of the target.
            if (keep < 255) dst[i] = AlphaFuncPreM2(dst[i], PreMultM2(s.text_pixel, 255 - keep), keep);
        });
    }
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
            // Opaque pixels need no blending, so they are fetched right into the target without a
            // buffer.
            if (s.bits != 32 && row.alpha == 255) return Fetch(row, n, dst);
            Fetch(row, n, colours);
            return Put(row, dst, colours, nullptr, n);
        }
        FetchMask(row, n, keep);
        // Letters take only their shape from the mask and the source's own pixels are not read.
        // The blend adds colours as they come, so the ink is multiplied by its share beforehand.
        if (s.colourise)
            for (int i = 0; i < n; i++) colours[i] = PreMultM2(s.text_pixel, 255 - keep[i]);
        else
            Fetch(row, n, colours);
        Put(row, dst, colours, keep, n);
    });
}

void BltLine_000100_HorizFastAlpha32(const TDataFunc_BltLine& whole) {
    if (whole.x_step == 65536) {
        const uint32_t* line = whole.source->words + (whole.y >> 16) * whole.source->stride;
        return BlendPicture(Target(whole), line + (whole.x >> 16), whole.to - whole.from);
    }
    InChunks(whole, [](const TDataFunc_BltLine& row, uint32_t* dst, int n) {
        uint32_t colours[kChunk];
        Fetch(row, n, colours);
        BlendPicture(dst, colours, n);
    });
}

TFuncBltLine GetFunc_BltLine(const TDataFunc_BltLine& row) {
    // The fast writer looks at neither mask nor alpha and stays on one source row, so each of
    // these conditions is needed.
    const bool plain = row.alpha == 255 && !row.mask && !row.bilinear && row.y_step == 0;
    return plain && row.source->bits == 32 ? BltLine_000100_HorizFastAlpha32 : nullptr;
}

void TStretchedRows::Draw(const TDataFunc_BltLine& row) {
    row.bilinear ? DrawFiltered(row) : DrawNearest(row);
}

const uint32_t* TStretchedRows::Line(const TDataFunc_BltLine& row, int y, int64_t& x) {
    // A negative step makes the last column the leftmost, hence min and max. For x = -32768, a
    // step of 16384, 8 columns and a width of 2, `first` is -1 and `last` is 1. The buffer gets 4
    // places, the two real pixels go to 1 and 2, and copies of them fill both ends; x becomes
    // 32768. The result lasts until the next call.
    const int64_t end = row.x + (row.to - row.from - 1) * row.x_step;
    const int first = int(std::min(row.x, end) >> 16), last = int(std::max(row.x, end) >> 16);
    const int there = min_i(last + 1, row.source->width - 1) - first + 1, before = first < 0;
    line_.resize(last - first + 2);
    TDataFunc_BltLine line = row;
    line.x = int64_t{first + before} << 16;
    line.y = int64_t{y} << 16;
    line.x_step = 65536;
    Fetch(line, there - before, line_.data() + before);
    line_.front() = line_[before];  // the first and the last column have themselves for neighbours
    line_.back() = line_[there - 1];
    x = row.x - (int64_t{first} << 16);
    return line_.data();
}

void TStretchedRows::DrawNearest(const TDataFunc_BltLine& whole) {
    const int n = whole.to - whole.from, y = int(whole.y >> 16);
    auto& [known, pixels, unused] = rows_[0];
    // An enlarged picture shows a source row on several target rows, and only the first of them
    // pays for stretching. The initial -1 matches no row, as y is not negative here.
    if (known != y) {
        known = y;
        pixels.resize(n);
        int64_t x;
        const uint32_t* line = Line(whole, y, x);
        StretchRow(line, x, whole.x_step, pixels.data(), n);
    }
    if (whole.source->bits != 32 && whole.alpha == 255) {
        std::copy_n(pixels.data(), n, Target(whole));
        return;
    }
    InChunks(whole, [&](const TDataFunc_BltLine& row, uint32_t* dst, int count) {
        Put(row, dst, &rows_[0].even[row.from - whole.from], nullptr, count);
    });
}

TStretchedRows::TStretched& TStretchedRows::Widened(const TDataFunc_BltLine& row, int y, int other) {
    for (TStretched& known : rows_)
        if (known.y == y) return known;
    // Replaces the slot that does not hold `other`, because the caller may still have a reference
    // to it. Going from rows 4 and 5 to 5 and 6, row 5 is found and row 6 takes the place of row
    // 4.
    TStretched& made = rows_[rows_[0].y == other];
    const int n = row.to - row.from;
    made.y = y;
    made.even.resize(n);
    made.odd.resize(n);
    int64_t x;
    const uint32_t* line = Line(row, y, x);
    WidenRow(line, x, row.x_step, {made.even.data(), made.odd.data()}, n);
    return made;
}

void TStretchedRows::DrawFiltered(const TDataFunc_BltLine& whole) {
    // After the shift by half a pixel y can be -1. Then both rows are row 0, as both are the last
    // one at the lower end, and `part` makes no difference.
    const int y = int(whole.y >> 16), next = min_i(y + 1, whole.source->height - 1),
              part = whole.y >> 8 & 255;
    TStretched& a = Widened(whole, max_i(y, 0), next);
    TStretched& b = Widened(whole, next, y);
    if (whole.source->bits != 32 && whole.alpha == 255)
        return MixRows(Target(whole), {a.even.data(), a.odd.data()}, {b.even.data(), b.odd.data()}, part,
                       whole.to - whole.from);
    InChunks(whole, [&](const TDataFunc_BltLine& row, uint32_t* dst, int n) {
        uint32_t colours[kChunk];
        const int at = row.from - whole.from;
        MixRows(colours, {&a.even[at], &a.odd[at]}, {&b.even[at], &b.odd[at]}, part, n);
        // MixRows yields the mean alpha, but PutFiltered expects what stays of the target.
        // Flipping the top byte turns an alpha of 64 into 191.
        if (row.source->bits == 32)
            for (int i = 0; i < n; i++) colours[i] ^= 0xff000000;
        PutFiltered(row, dst, colours, n);
    });
}
