/*
 * Fills, blends, converts and stretches rows of 32-bit pixels. The blending functions split eight
 * pixels at a time into even bytes (blue and red) and odd bytes (green and alpha), so that each
 * channel has a 16-bit lane to be multiplied in, and finish the row one pixel at a time. Smooth
 * stretching takes two stages: WidenRow mixes neighbours along a line and keeps 16 bits per
 * channel, then MixRows mixes two such rows and cuts them to bytes.
 */
#include "drawing/software/PixelRows.h"

#ifdef __SSE2__
#include <emmintrin.h>
#endif

#include <cstring>

#include "base/CpuClones.h"
#include "drawing/software/TRasterizerZKV.h"

// Each row function comes in a version for newer processors too; the program picks one when it starts.

namespace {

// Eight pixels: as words, and as 16-bit lanes, of which two hold every second byte of a pixel. All sums of
// bytes times opacities fit into a lane.
constexpr int kStep = 8;
// Casts between these types keep the bits and only regroup them; values are widened by
// __builtin_convertvector instead.
typedef uint32_t Words __attribute__((vector_size(4 * kStep)));
typedef uint16_t Lanes __attribute__((vector_size(4 * kStep)));
typedef uint8_t Bytes __attribute__((vector_size(kStep)));
typedef uint32_t Words4 __attribute__((vector_size(16)));
typedef uint8_t Bytes16 __attribute__((vector_size(16)));

template <bool half>
[[gnu::always_inline]] inline void BlendColourRow(uint32_t* dst, int n, const TColor16PMAsh& c) {
    // At one half, the plain channels are added and halved: 100 and 50 give 75. Otherwise the
    // colour comes multiplied by its opacity already, and only dst is weighted here. The top byte
    // of the result is 0 in both cases.
    const uint16_t keep = half ? 1 : c.inverse;
    const Words ends = Words{} + (c.red | (c.blue + !half)), green = Words{} + (c.green >> 8);
    for (; n >= kStep; n -= kStep, dst += kStep) {
        Words d;
        std::memcpy(&d, dst, sizeof d);
        Lanes e = ((Lanes)(d & 0xff00ff) * keep + (Lanes)ends) >> (half ? 1 : 8);
        Lanes g = ((Lanes)(d >> 8 & 0xff) * keep + (Lanes)green) >> (half ? 1 : 8);
        d = (Words)e | (Words)g << 8;
        std::memcpy(dst, &d, sizeof d);
    }
    for (; n > 0; n--, dst++) *dst = TRasterizerZKV16::AlphaFuncPreM3(*dst, c);
}

// keep(at, src, w) tells how much of dst stays. What is left over at the end of the row is the caller's.
template <class Keep>
[[gnu::always_inline]] inline int BlendPictureRow(uint32_t* dst, const uint32_t* src, int n, Keep keep) {
    int i = 0;
    for (; i + kStep <= n; i += kStep) {
        Words d, s, w;
        std::memcpy(&d, dst + i, sizeof d);
        std::memcpy(&s, src + i, sizeof s);
        keep(i, s, w);
        // The weight is doubled into both lanes of its word, to reach both channels.
        Lanes k = (Lanes)(w | w << 16);
        Lanes even = ((Lanes)(d & 0xff00ff) * k >> 8) + (Lanes)(s & 0xff00ff);
        Lanes odd = ((Lanes)(d >> 8 & 0xff00ff) * k >> 8) + (Lanes)(s >> 8 & 0xff00ff);
        // A weight of 255 must leave dst as it is, but the formula would darken it: 200 * 255 >> 8
        // is 199. Such pixels are therefore taken from d, and their src is ignored.
        Words all = (Words)(w == 255);
        d = (d & all) | (((Words)even | (Words)odd << 8) & ~all);
        std::memcpy(dst + i, &d, sizeof d);
    }
    return i;
}

// The upper bytes of lanes between a and b; `rest` and `part` add up to 256.
[[gnu::always_inline]] inline void MixLanes(const uint32_t* a, const uint32_t* b, uint16_t rest,
                                            uint16_t part, Lanes& out) {
    Lanes x, y;
    std::memcpy(&x, a, sizeof x);
    std::memcpy(&y, b, sizeof y);
    // The lanes hold a channel times 256, so a full product would not fit into 16 bits. Upper and
    // lower bytes are weighted apart, and the carry of the lower ones is added: at most 65280 +
    // 255, which just fits. For 100 and 200 with part 64, 100 * 192 + 200 * 64 = 32000, and the
    // result is 125.
    const Lanes low = ((x & 255) * rest + (y & 255) * part) >> 8;
    out = ((x >> 8) * rest + (y >> 8) * part + low) >> 8;
}

}  // namespace

CPU_CLONES("avx2") void FillPixels(uint32_t* dst, int n, uint32_t pixel) {
    const Words all = Words{} + pixel;
    for (; n >= 4 * kStep; n -= 4 * kStep, dst += 4 * kStep)
        for (int i = 0; i < 4; i++) std::memcpy(dst + i * kStep, &all, sizeof all);
    for (; n >= kStep; n -= kStep, dst += kStep) std::memcpy(dst, &all, sizeof all);
    for (; n > 0; n--) *dst++ = pixel;
}

void StreamPixels(uint32_t* dst, int n, uint32_t pixel) {
#ifdef __SSE2__
    // _mm_stream_si128 needs an address divisible by 16, so up to three pixels are written singly
    // first.
    for (; n > 0 && reinterpret_cast<uintptr_t>(dst) % 16; n--) *dst++ = pixel;
    const __m128i all = _mm_set1_epi32(int(pixel));
    for (; n >= 4; n -= 4, dst += 4) _mm_stream_si128(reinterpret_cast<__m128i*>(dst), all);
    _mm_sfence();  // other threads, and the display, read them
#endif
    // At most three pixels are left here, or the whole row without SSE2.
    FillPixels(dst, n, pixel);
}

CPU_CLONES("avx2") void BlendColour(uint32_t* dst, int n, const TColor16PMAsh& colour) {
    colour.half ? BlendColourRow<true>(dst, n, colour) : BlendColourRow<false>(dst, n, colour);
}

// Takes src multiplied by its alpha. With alpha 64 the weight is 191: a dst channel of 200 keeps
// 149, and src is added in full.
CPU_CLONES("avx2") void BlendPicture(uint32_t* dst, const uint32_t* src, int n) {
    int i = BlendPictureRow(dst, src, n, [](int, const Words& s, Words& w) { w = 255 - (s >> 24); });
    for (; i < n; i++) dst[i] = AlphaFuncPreM2(dst[i], src[i], 255 - (src[i] >> 24));
}

// The weight comes from `keep`, not from the alpha of src: 255 leaves dst, 0 replaces it by src.
// As src is added unscaled, it must already be reduced to the share that the mask leaves it, or a
// sum runs over into the next channel.
CPU_CLONES("avx2") void BlendPictureMask(uint32_t* dst, const uint32_t* src, const uint8_t* keep, int n) {
    int i = BlendPictureRow(dst, src, n, [keep](int at, const Words&, Words& w) {
        Bytes b;
        std::memcpy(&b, keep + at, sizeof b);
        w = __builtin_convertvector(b, Words);
    });
    for (; i < n; i++) dst[i] = AlphaFuncPreM2(dst[i], src[i], keep[i]);
}

CPU_CLONES("avx2") void LayInk(uint32_t* dst, const uint32_t* ink, int n) {
    int i = 0;
    for (; i + kStep <= n; i += kStep) {
        uint64_t any[kStep / 2];
        std::memcpy(any, ink + i, sizeof any);
        if (!(any[0] | any[1] | any[2] | any[3])) continue;  // as most of a map
        Words d, s;
        std::memcpy(&d, dst + i, sizeof d);
        std::memcpy(&s, ink + i, sizeof s);
        // Opacity 128 leaves a share of 126, so a dst channel of 200 adds 98 to the ink. At 255
        // the subtraction would wrap, and the mask makes the share 0.
        const Words opacity = s >> 24, share = (254 - opacity) & (Words)(opacity < 255);
        const Lanes keep = (Lanes)(share | share << 16);
        const Lanes even = (Lanes)(d & 0xff00ff) * keep >> 8, odd = (Lanes)(d >> 8 & 0xff) * keep >> 8;
        // Pixels without opacity keep dst whole, top byte included; all others end with a top byte
        // of 0.
        const Words laid = (s & 0xffffff) + (Words)even + ((Words)odd << 8), none = (Words)(opacity == 0);
        d = (d & none) | (laid & ~none);
        std::memcpy(dst + i, &d, sizeof d);
    }
    for (; i < n; i++) {
        const uint32_t opacity = ink[i] >> 24,
                       share = opacity < 255 ? 254 - opacity : 0;  // no sum carries over
        if (opacity)
            dst[i] = (ink[i] & 0xffffff) + ((dst[i] & 0xff00ff) * share >> 8 & 0xff00ff) +
                     ((dst[i] & 0xff00) * share >> 8 & 0xff00);
    }
}

// Works in whole steps of eight, past `width` if need be: a width of 13 takes 16 bytes of ink per
// row, and reads and writes 16 pixels of dst. Both must have that room, and the ink beyond the
// width must be 0 to leave those pixels as they are.
CPU_CLONES("avx2")
void BlendInk(uint32_t* dst, int64_t stride, const uint8_t* ink, int width, int rows, uint32_t pixel) {
    const Lanes even_ink = (Lanes)(Words{} + (pixel & 0xff00ff)),
                odd_ink = (Lanes)(Words{} + (pixel >> 8 & 0xff00ff));
    for (; rows > 0; rows--, dst += stride)
        for (int i = 0; i < width; i += kStep, ink += kStep) {
            Bytes b;
            Words d;
            std::memcpy(&b, ink, sizeof b);
            std::memcpy(&d, dst + i, sizeof d);
            Words w = __builtin_convertvector(b, Words);
            // Stretches 0..255 to 0..256, so that full ink replaces dst exactly and no ink keeps
            // it exactly; 127 stays 127 and 128 becomes 129.
            w += w >> 7;
            const Lanes a = (Lanes)(w | w << 16), keep = 256 - a;
            const Lanes even = ((Lanes)(d & 0xff00ff) * keep + even_ink * a) >> 8;
            const Lanes odd = ((Lanes)(d >> 8 & 0xff00ff) * keep + odd_ink * a) >> 8;
            d = (Words)even | (Words)odd << 8;
            std::memcpy(dst + i, &d, sizeof d);
        }
}

// From 5-6-5 bits. The low bits of each channel stay 0, so 0xFFFF becomes 0xF8FCF8. `alpha` is
// merged as it is and must already stand in the top byte.
CPU_CLONES("avx2") void Row_16_32(const uint16_t* from, uint32_t* to, int n, uint32_t alpha) {
    for (int i = 0; i < n; i++) {
        uint32_t v = from[i];
        to[i] = (v & 0x1F) << 3 | (v << 5 & 0xFC00) | (v << 8 & 0xF80000) | alpha;
    }
}

CPU_CLONES("avx2", "ssse3") void Row_24_32(const uint8_t* from, uint32_t* to, int n, uint32_t alpha) {
    // Four at a time. The load takes in a part of the next two, so these must be there.
#pragma GCC unroll 4
    for (; n >= 6; n -= 4, from += 12, to += 4) {
        // These 16 bytes reach into the sixth pixel; five pixels would have only 15, hence the
        // bound of 6.
        Bytes16 b;
        std::memcpy(&b, from, sizeof b);
        // The fourth byte of each word is a filler, cleared by the mask to make room for alpha.
        const Words4 w =
            ((Words4)__builtin_shufflevector(b, b, 0, 1, 2, 2, 3, 4, 5, 5, 6, 7, 8, 8, 9, 10, 11, 11) &
             0xffffff) |
            alpha;
        std::memcpy(to, &w, sizeof w);
    }
    for (; n > 0; n--, from += 3) *to++ = from[0] | uint32_t(from[1]) << 8 | uint32_t(from[2]) << 16 | alpha;
}

// Positions are in 1/65536 of a pixel and are cut, not rounded: from x = 0 with step 0x8000 the
// pixels 0, 0, 1, 1 are taken. Nothing is checked against the end of the line.
void StretchRow(const uint32_t* line, int64_t x, int64_t step, uint32_t* out, int n) {
    for (; n >= 4; n -= 4, out += 4, x += 4 * step) {
        const uint32_t a = line[x >> 16], b = line[(x + step) >> 16], c = line[(x + 2 * step) >> 16];
        out[3] = line[(x + 3 * step) >> 16];
        out[0] = a, out[1] = b, out[2] = c;
    }
    for (; n > 0; n--, x += step) *out++ = line[x >> 16];
}

// The right neighbour is read even where its share is 0, so the line needs one pixel beyond the
// last position. Fetching in pieces into small buffers keeps the scattered reads out of the loop
// that calculates.
CPU_CLONES("avx2") void WidenRow(const uint32_t* line, int64_t x, int64_t step, TWideRow out, int n) {
    constexpr int kPiece = 128;
    uint32_t left[kPiece], right[kPiece], part[kPiece];
    for (int from = 0; from < n; from += kPiece) {
        const int count = n - from < kPiece ? n - from : kPiece;
        for (int i = 0; i < count; i++, x += step) {
            left[i] = line[x >> 16];
            right[i] = line[(x >> 16) + 1];
            // The upper eight bits of the fraction: x = 0x18000 lies at pixel 1 with part 128.
            part[i] = x >> 8 & 255;
        }
        uint32_t *even = out.even + from, *odd = out.odd + from;
        for (int i = 0; i < count; i++) {  // words at once: the lanes come out right
            const uint32_t a = left[i] & 0xff00ff, b = right[i] & 0xff00ff;
            const uint32_t c = left[i] >> 8 & 0xff00ff, d = right[i] >> 8 & 0xff00ff;
            // b - a may borrow across lanes, but modulo 2^32 the sum equals a * (256 - part) + b *
            // part, and each lane of that stays within 65280. For 100 and 200 with part 64 it is
            // 32000, or 125 * 256.
            even[i] = (a << 8) + (b - a) * part[i];
            odd[i] = (c << 8) + (d - c) * part[i];
        }
    }
}

// `part` runs from 0, all of a, to 256, all of b.
CPU_CLONES("avx2") void MixRows(uint32_t* out, TWideRow a, TWideRow b, int part, int n) {
    const uint16_t rest = uint16_t(256 - part), to = uint16_t(part);
    int i = 0;
    for (; i + kStep <= n; i += kStep) {
        Lanes even, odd;
        MixLanes(a.even + i, b.even + i, rest, to, even);
        MixLanes(a.odd + i, b.odd + i, rest, to, odd);
        const Words mixed = (Words)even | (Words)odd << 8;
        std::memcpy(out + i, &mixed, sizeof mixed);
    }
    for (; i < n; i++) {
        // Here the products have 32 bits, so one shift by 16 gives what MixLanes reaches in two
        // steps.
        auto mix = [&](uint32_t x, uint32_t y, int shift) {
            return ((x >> shift & 0xffff) * rest + (y >> shift & 0xffff) * to) >> 16;
        };
        out[i] = mix(a.even[i], b.even[i], 0) | mix(a.odd[i], b.odd[i], 0) << 8 |
                 mix(a.even[i], b.even[i], 16) << 16 | mix(a.odd[i], b.odd[i], 16) << 24;
    }
}
