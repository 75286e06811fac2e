#pragma once
#include <cstring>
#include <type_traits>

#include "drawing/software/TRasterizerZKV.h"

// One row of a picture on its way into the target: what BltMatrix2 hands to the writers of rows. All its
// columns have a pixel in the source. Positions there are in 1/65536 of a pixel.
struct TDataFunc_BltLine {
    TRasterizerZKV16* target;
    const TRasterizerZKV* source;
    const uint8_t* mask;  // null: none, or the alpha of a source of 32 bits
    int from, to, row;    // columns, without the last
    int64_t x, y;         // at the first column
    int64_t x_step, y_step;
    bool bilinear;
    int alpha;
};
using TFuncBltLine = void (*)(const TDataFunc_BltLine& row);

// The fast writer for this row, or null: BltLine draws all others.
TFuncBltLine GetFunc_BltLine(const TDataFunc_BltLine& row);

// 32 bits, neither turned nor filtered.
void BltLine_000100_HorizFastAlpha32(const TDataFunc_BltLine& row);
void BltLine(const TDataFunc_BltLine& row);

// Rows of a picture that is enlarged but not turned: each source row is stretched once for all the rows that
// show it. Without a mask.
class TStretchedRows {
public:
    void Draw(const TDataFunc_BltLine& row);

private:
    void DrawNearest(const TDataFunc_BltLine& row);
    void DrawFiltered(const TDataFunc_BltLine& row);
    // The pixels of a source row that are needed, and where among them the first column lies.
    const uint32_t* Line(const TDataFunc_BltLine& row, int y, int64_t& x);

    struct TStretched {  // as DrawFiltered needs it; DrawNearest takes `even` alone
        int y = -1;
        std::vector<uint32_t> even, odd;
    };
    TStretched& Widened(const TDataFunc_BltLine& row, int y, int other);  // `other` must stay

    TStretched rows_[2];
    std::vector<uint32_t> line_;
};

// The colour at a position as GetColor16EXP counts it.
template <int bits>
uint32_t SourceColour(const TRasterizerZKV& s, int64_t pos) {
    const uint8_t* b = s.bytes;
    if constexpr (bits == 1) return s.palette_pixels[b[pos >> 3] >> (7 - (pos & 7)) & 1];
    if constexpr (bits == 4) return s.palette_pixels[b[pos >> 1] >> (pos & 1 ? 0 : 4) & 15];
    if constexpr (bits == 8) return s.palette_pixels[b[pos]];
    if constexpr (bits == 16) {
        const uint32_t v = reinterpret_cast<const uint16_t*>(b)[pos];
        return (v & 0x1f) << 3 | (v << 5 & 0xfc00) | (v << 8 & 0xf80000);
    }
    if constexpr (bits == 24) {
        if (pos == 0) return b[0] | b[1] << 8 | b[2] << 16;
        uint32_t v;  // with the byte before: never beyond the end
        std::memcpy(&v, b + pos - 1, sizeof v);
        return v >> 8;
    }
    if constexpr (bits == 32) return s.words[pos];
}

// Calls f with the depth as a constant.
template <class F>
auto ForDepth(int bits, F f) {
    switch (bits) {
        case 1:
            return f(std::integral_constant<int, 1>());
        case 4:
            return f(std::integral_constant<int, 4>());
        case 8:
            return f(std::integral_constant<int, 8>());
        case 16:
            return f(std::integral_constant<int, 16>());
        case 24:
            return f(std::integral_constant<int, 24>());
        default:
            return f(std::integral_constant<int, 32>());
    }
}
