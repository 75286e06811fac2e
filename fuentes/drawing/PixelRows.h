#pragma once
#include <algorithm>
#include <cstdint>

#include "drawing/ColourBlend.h"

// Rows of pixels at once, eight at a time where the processor can: the same bytes as the functions of
// ColourBlend.h, pixel by pixel.

inline void FillPixels(uint32_t* dst, int n, uint32_t pixel) { std::fill_n(dst, n, pixel); }

// AlphaFuncPreM3 of every pixel.
void BlendColour(uint32_t* dst, int n, const TColor16PMAsh& colour);

// AlphaFuncPreM2 with what the alpha of `src` leaves of dst.
void BlendPicture(uint32_t* dst, const uint32_t* src, int n);

// AlphaFuncPreM2 with a weight for every pixel.
void BlendPictureMask(uint32_t* dst, const uint32_t* src, const uint8_t* keep, int n);

// Colours between two rows, `part` / 256 of the way from a to b. The rows hold the channels times 256 in
// lanes of 16 bits: blue and red in `even`, green and alpha in `odd`.
void MixRows(uint32_t* out, const uint32_t* a_even, const uint32_t* a_odd, const uint32_t* b_even,
             const uint32_t* b_odd, int part, int n);
