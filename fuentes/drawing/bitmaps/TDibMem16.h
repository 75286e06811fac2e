#pragma once
#include <cstdint>
#include <memory>

#include "base/Platform.h"

struct FreeMemory {
    void operator()(void* p) const { Memory::Free(p); }
};
using TBytesDib = std::unique_ptr<uint8_t[], FreeMemory>;  // from Memory::New

// A block of pixels: rows one after another, each padded to 32 bits unless the toolkit wants them unpadded.
//
// A negative height: the first row in memory is the top one of the picture; positive: the bottom one.
// Colours of the palette stand as in BMP files: blue in the lowest byte, then green, red and 0.
struct TDibMem16 {
    int width = 0, height = 0, bits = 0;
    int row_bytes = 0;
    TBytesDib pixels;
    std::unique_ptr<uint32_t[]> palette;  // up to 8 bits; room for every index that a pixel can hold
    int num_colors = 0;                   // those that count; an index behind them is black

    // New pixels, all zero; the palette stays. False, and no pixels: no memory, a width below 0 or more than
    // 2 GB.
    bool Create(int width, int height, int bits);
    void SetPalette(const uint32_t* colors, int count);  // at most 256; zeros without `colors`
    int64_t Size() const { return int64_t{row_bytes} * Rows(); }
    int Rows() const { return height < 0 ? -height : height; }
    uint8_t* Row(int64_t y) const { return &pixels[size_t(y * row_bytes)]; }
    static int ScanBytes(int width, int bits) { return int((int64_t{width} * bits + 31) >> 5) * 4; }
};
