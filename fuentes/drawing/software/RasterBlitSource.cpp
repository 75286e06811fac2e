/*
 * Reads pixels that belong to someone else, at 1, 4, 8, 16, 24 or 32 bits each, without copying
 * the picture. InitEx works out the row layout and keeps the pointers and the palette; the readers
 * then turn a position into an index, a colour or an opacity, so it has to succeed first.
 * Positions count pixels, except at 24 bits, where stride and pixel_step count bytes.
 */
#include <algorithm>

#include "drawing/software/RasterBlit.h"

bool TRasterizerZKV::InitEx(int new_width, int new_height, int new_format, const void* data, int new_bits,
                            const uint32_t* new_palette, int count) {
    // The base class could write into these pixels; views only read.
    TRasterizerZKV16::Init16(new_width, new_height, new_format, const_cast<void*>(data));
    bits = new_bits;
    pixel_step = bits == 24 ? 3 : 1;
    bytes = nullptr;
    words = nullptr;
    palette = nullptr;
    palette_count = 0;
    const bool indexed = bits == 1 || bits == 4 || bits == 8;
    // On this failure bytes and words stay null, though the base class has already been set up
    // with the new size.
    if ((!indexed && bits != 16 && bits != 24 && bits != 32) || (indexed && !new_palette)) return false;

    const int row_bytes = int((int64_t{width} * bits + 31) / 32 * 4);
    // Rows are filled up to 4 bytes: 10 pixels of 4 bits take 8 bytes, so the stride is 16 pixels.
    // At 24 bits a row needn't hold a whole number of pixels, so it stays in bytes.
    stride = bits == 24 ? row_bytes : int(int64_t{row_bytes} * 8 / bits);
    bytes = static_cast<const uint8_t*>(data);
    words = static_cast<const uint32_t*>(data);
    if (indexed) {
        palette = new_palette;
        count = std::clamp(count, 0, 256);
        palette_count = count;
        for (int i = 0; i < count; i++) palette_pixels[i] = new_palette[i] & 0xffffff;
        std::fill(palette_pixels + count, std::end(palette_pixels), 0);
    }
    return true;
}

bool TRasterizerZKV::InitExR16(TRasterizerZKV16& raster) {
    return InitEx(raster.width, raster.height, raster.format, raster.pixels, 32, nullptr, 0);
}

// The stride counts bytes at 24 bits, so the width rounded up to even takes its place: 5 gives 6.
int64_t TRasterizerZKV::MaskStride() const { return bits == 24 ? (int64_t{width} + 1) & ~1 : stride; }

int TRasterizerZKV::GetIndexColorEXP(int64_t pos) const {
    switch (bits) {
        case 1:
            return bytes[pos >> 3] >> (7 - (pos & 7)) & 1;
        case 4:
            return bytes[pos >> 1] >> (pos & 1 ? 0 : 4) & 15;
        default:
            return bytes[pos];
    }
}

uint32_t TRasterizerZKV::GetColor16EXP(int64_t pos) const {
    return ForDepth(bits, [&](auto depth) { return SourceColour<depth>(*this, pos); });
}

uint32_t TRasterizerZKV::GetColor24EXP(int64_t pos) const { return GetColor16EXP(pos) & 0xffffff; }

int TRasterizerZKV::GetAlphaEXP(int64_t pos) const { return 255 - (words[pos] >> 24); }

uint32_t TRasterizerZKV::LeePixelBiLineal(int x, int y, int shift) const {
    const int x0 = max_i(x >> shift, 0), x1 = min_i((x >> shift) + 1, width - 1);
    const int y0 = max_i(y >> shift, 0), y1 = min_i((y >> shift) + 1, height - 1);
    // The four weights add up to 1 << 2 * shift, which pair divides away again. The sums fit their
    // 32 bits while shift is at most 12.
    const uint64_t one = uint64_t{1} << shift, right = x & (one - 1), low = y & (one - 1);
    // Two channels at once, in words of their own for the sums.
    uint64_t even = 0, odd = 0;
    ForDepth(bits, [&](auto depth) {
        const auto add = [&](int px, int py, uint64_t weight) {
            const uint32_t c = SourceColour<depth>(*this, int64_t{py} * stride + int64_t{px} * pixel_step);
            even += ((c & 0xff) | uint64_t{c & 0xff0000} << 16) * weight;
            odd += ((c >> 8 & 0xff) | uint64_t{c >> 8 & 0xff0000} << 16) * weight;
        };
        add(x0, y0, (one - right) * (one - low));
        add(x1, y0, right * (one - low));
        add(x0, y1, (one - right) * low);
        add(x1, y1, right * low);
    });
    const auto pair = [&](uint64_t sums) {
        return uint32_t(sums) >> 2 * shift | uint32_t(sums >> 32) >> 2 * shift << 16;
    };
    const uint32_t mixed = pair(even) | pair(odd) << 8;
    return bits == 32 ? mixed ^ 0xff000000 : mixed;
}
