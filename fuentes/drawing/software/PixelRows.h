#pragma once
#include <cstdint>

#include "drawing/software/ColourBlend.h"

// Whole rows of pixels, eight at a time where the processor can: the same bytes as the functions of
// ColourBlend.h pixel by pixel.

void FillPixels(uint32_t* dst, int n, uint32_t pixel);
void StreamPixels(uint32_t* dst, int n, uint32_t pixel);  // past the caches, which halves the traffic

// AlphaFuncPreM3 of every pixel.
void BlendColour(uint32_t* dst, int n, const TColor16PMAsh& colour);

// AlphaFuncPreM2 with what the alpha of `src` leaves of dst.
void BlendPicture(uint32_t* dst, const uint32_t* src, int n);

// AlphaFuncPreM2 with a weight for every pixel.
void BlendPictureMask(uint32_t* dst, const uint32_t* src, const uint8_t* keep, int n);

// Lays `ink` over the pixels of dst. The top byte is its opacity, by which its colours are multiplied; where
// that is 0 the target stays.
void LayInk(uint32_t* dst, const uint32_t* ink, int n);

// Paints `pixel` through a mask of whole rows, 255 being full ink. `width` is a multiple of eight; where the
// mask is 0 the target is written as it was.
void BlendInk(uint32_t* dst, int64_t stride, const uint8_t* ink, int width, int rows, uint32_t pixel);

// Pixels of 16 (5-6-5) and 24 bits to 32, with this top byte (in its place).
void Row_16_32(const uint16_t* from, uint32_t* to, int n, uint32_t alpha);
void Row_24_32(const uint8_t* from, uint32_t* to, int n, uint32_t alpha);

// The pixels at x, x + step ... of a line, in 1/65536 of a pixel: the nearest ones.
void StretchRow(const uint32_t* line, int64_t x, int64_t step, uint32_t* out, int n);

// The same between two pixels and then between two rows, `part` / 256 of the way from a to b. In between, the
// rows hold the channels times 256 in lanes of 16 bits: blue and red in `even`, green and alpha in `odd`.
struct TWideRow {
    uint32_t *even, *odd;
};
void WidenRow(const uint32_t* line, int64_t x, int64_t step, TWideRow out, int n);
void MixRows(uint32_t* out, TWideRow a, TWideRow b, int part, int n);
