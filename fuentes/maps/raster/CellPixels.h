#pragma once
#include <array>
#include <cstdint>
#include <span>

#include "drawing/bitmaps/TDibIG.h"

// The colours of bitmaps of any depth, as drawing understands them: 0xAARRGGBB, not multiplied by alpha.
// Rows count in the order of memory.

// The pixels of row y from column x on; all of them must lie inside the bitmap.
void ReadColours(const TDibIG& dib, int x, int y, std::span<uint32_t> colours);
TColorIG ColourAt(const TDibIG& dib, int x, int y);  // black outside

// The depth and palette that a bitmap is to have.
struct PixelFormat {
    int bits = 24;
    const uint32_t* palette = nullptr;
    int colourCount = 0;

    bool Matches(const TDibIG& dib) const;
    bool Create(TDibIG& dib, int width, int height) const;
};

// Without alpha, what is transparent lies on white. False: no memory.
bool ConvertPixels(const TDibIG& source, const PixelFormat& format, TDibIG& result);
void FillWhite(TDibIG& dib);  // with alpha: transparent

// A cell in the middle of those around it, row by row; null where there is none.
using CellsAround = std::array<const TDibIG*, 9>;

// The middle one with one more pixel on every side, from the cells there, so that enlarged pixels fade into
// those of the next cell too. Null: images of its kind aren't smoothed, or there is no memory.
std::unique_ptr<TDibIG> WithPixelsAround(const CellsAround& cells);
