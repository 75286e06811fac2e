/*
 * Blends and mixes rows of 32-bit pixels: one colour over a row, a premultiplied picture by its
 * own alpha or by a weight per pixel, and two stretched rows into one. The public functions pick
 * one of two builds of the same inlined body, depending on has_avx2. The blending bodies take
 * blocks of eight pixels and leave the last seven or fewer to the functions for single pixels, so
 * a change to the arithmetic has to be made in both places.
 */
#include "drawing/PixelRows.h"

#include <cstring>

#include "drawing/TRasterizerZKV.h"

namespace {

// Eight pixels: as words, and as 16-bit lanes, of which two hold every second byte of a pixel. All sums of
// bytes times opacities fit into a lane.
constexpr int kStep = 8;
typedef uint32_t Words __attribute__((vector_size(4 * kStep)));
typedef uint16_t Lanes __attribute__((vector_size(4 * kStep)));
typedef uint8_t Bytes __attribute__((vector_size(kStep)));

template <bool half>
[[gnu::always_inline]] inline void BlendColourRow(uint32_t* dst, int n, const TColor16PMAsh& c) {
    // With `half`, a byte of 200 and a colour term of 100 give (200 + 100) >> 1 = 150. Otherwise
    // the byte is first multiplied by `inverse` and the sum is shifted by 8.
    const uint16_t keep = half ? 1 : c.inverse;
    // Blue goes to the lower lane and red to the upper one, as in d & 0xff00ff. Green is moved
    // down by 8 because the loop extracts it into the lower lane, too.
    const Words ends = Words{} + (c.red | (c.blue + !half)), green = Words{} + (c.green >> 8);
    for (; n >= kStep; n -= kStep, dst += kStep) {
        Words d;
        // Rows are aligned for single pixels only; memcpy does without the 32-byte alignment that
        // access through a pointer to Words would need.
        std::memcpy(&d, dst, sizeof d);
        Lanes e = ((Lanes)(d & 0xff00ff) * keep + (Lanes)ends) >> (half ? 1 : 8);
        Lanes g = ((Lanes)(d >> 8 & 0xff) * keep + (Lanes)green) >> (half ? 1 : 8);
        d = (Words)e | (Words)g << 8;
        std::memcpy(dst, &d, sizeof d);
    }
    for (; n > 0; n--, dst++) *dst = TRasterizerZKV16::AlphaFuncPreM3(*dst, c);
}

// Returns how many pixels are done, a multiple of eight, and the caller goes on from there. The
// source is added unweighted, so it must be premultiplied: a sum above 255 would spill into the
// neighbouring byte.
template <class Keep>  // 255 - alpha of eight pixels, given their number and what is drawn
[[gnu::always_inline]] inline int BlendPictureRow(uint32_t* dst, const uint32_t* src, int n, Keep keep) {
    int i = 0;
    for (; i + kStep <= n; i += kStep) {
        Words d, s, w;
        std::memcpy(&d, dst + i, sizeof d);
        std::memcpy(&s, src + i, sizeof s);
        keep(i, s, w);
        // Both lanes of a pixel need its weight, since each lane holds another channel.
        Lanes k = (Lanes)(w | w << 16);
        Lanes even = ((Lanes)(d & 0xff00ff) * k >> 8) + (Lanes)(s & 0xff00ff);
        Lanes odd = ((Lanes)(d >> 8 & 0xff00ff) * k >> 8) + (Lanes)(s >> 8 & 0xff00ff);
        // A weight of 255 has to leave the target as it is, but the formula would darken it: 200 *
        // 255 >> 8 = 199. Such pixels are taken from d, and their source is ignored.
        Words all = (Words)(w == 255);
        d = (d & all) | (((Words)even | (Words)odd << 8) & ~all);
        std::memcpy(dst + i, &d, sizeof d);
    }
    return i;
}

[[gnu::always_inline]] inline void BlendPictureAll(uint32_t* dst, const uint32_t* src, int n) {
    int i = BlendPictureRow(dst, src, n, [](int, const Words& s, Words& w) { w = 255 - (s >> 24); });
    for (; i < n; i++) dst[i] = AlphaFuncPreM2(dst[i], src[i], 255 - (src[i] >> 24));
}

[[gnu::always_inline]] inline void BlendMaskAll(uint32_t* dst, const uint32_t* src, const uint8_t* mask,
                                                int n) {
    int i = BlendPictureRow(dst, src, n, [mask](int at, const Words&, Words& w) {
        Bytes b;
        std::memcpy(&b, mask + at, sizeof b);
        w = __builtin_convertvector(b, Words);
    });
    for (; i < n; i++) dst[i] = AlphaFuncPreM2(dst[i], src[i], mask[i]);
}

[[gnu::always_inline]] inline void MixAll(uint32_t* out, const uint32_t* ae, const uint32_t* ao,
                                          const uint32_t* be, const uint32_t* bo, uint32_t part, int n) {
    const uint32_t rest = 256 - part;
    for (int i = 0; i < n; i++) {
        // Channels come in times 256 and the weights add up to 256, so the result sits 16 bits up
        // and at most 0xff0000, without overflow. 100 and 200 with part 64: 25600 * 192 + 51200 *
        // 64 = 8192000, and >> 16 gives 125.
        const uint32_t blue = (ae[i] & 0xffff) * rest + (be[i] & 0xffff) * part;
        const uint32_t red = (ae[i] >> 16) * rest + (be[i] >> 16) * part;
        const uint32_t green = (ao[i] & 0xffff) * rest + (bo[i] & 0xffff) * part;
        const uint32_t alpha = (ao[i] >> 16) * rest + (bo[i] >> 16) * part;
        out[i] = blue >> 16 | (red & 0xff0000) | (green >> 16) << 8 | (alpha & 0xff0000) << 8;
    }
}

// The same code once for processors with AVX2 and once for all others.
[[gnu::target("avx2")]] void ColourAVX2(uint32_t* dst, int n, const TColor16PMAsh& c) {
    // `half` is tested once per row, not per pixel. The body is inlined here and so gets compiled
    // for the target of this function.
    c.half ? BlendColourRow<true>(dst, n, c) : BlendColourRow<false>(dst, n, c);
}
void ColourAny(uint32_t* dst, int n, const TColor16PMAsh& c) {
    c.half ? BlendColourRow<true>(dst, n, c) : BlendColourRow<false>(dst, n, c);
}
[[gnu::target("avx2")]] void PictureAVX2(uint32_t* dst, const uint32_t* src, int n) {
    BlendPictureAll(dst, src, n);
}
void PictureAny(uint32_t* dst, const uint32_t* src, int n) { BlendPictureAll(dst, src, n); }
[[gnu::target("avx2")]] void MaskAVX2(uint32_t* dst, const uint32_t* src, const uint8_t* mask, int n) {
    BlendMaskAll(dst, src, mask, n);
}
void MaskAny(uint32_t* dst, const uint32_t* src, const uint8_t* mask, int n) {
    BlendMaskAll(dst, src, mask, n);
}
[[gnu::target("avx2"), gnu::optimize("O3")]] void MixAVX2(uint32_t* out, const uint32_t* ae,
                                                          const uint32_t* ao, const uint32_t* be,
                                                          const uint32_t* bo, int part, int n) {
    MixAll(out, ae, ao, be, bo, part, n);
}
void MixAny(uint32_t* out, const uint32_t* ae, const uint32_t* ao, const uint32_t* be, const uint32_t* bo,
            int part, int n) {
    MixAll(out, ae, ao, be, bo, part, n);
}

// Set during static initialisation; until then it reads as false, which selects the versions that
// run on all processors.
const bool has_avx2 = __builtin_cpu_supports("avx2");

}  // namespace

void BlendColour(uint32_t* dst, int n, const TColor16PMAsh& colour) {
    (has_avx2 ? ColourAVX2 : ColourAny)(dst, n, colour);
}

void BlendPicture(uint32_t* dst, const uint32_t* src, int n) {
    (has_avx2 ? PictureAVX2 : PictureAny)(dst, src, n);
}

void BlendPictureMask(uint32_t* dst, const uint32_t* src, const uint8_t* keep, int n) {
    (has_avx2 ? MaskAVX2 : MaskAny)(dst, src, keep, n);
}

void MixRows(uint32_t* out, const uint32_t* a_even, const uint32_t* a_odd, const uint32_t* b_even,
             const uint32_t* b_odd, int part, int n) {
    (has_avx2 ? MixAVX2 : MixAny)(out, a_even, a_odd, b_even, b_odd, part, n);
}
