#pragma once
#include <cstdint>
#include <span>
#include <vector>

class TDibIG;

// DEM9, the lossless packing of a rectangle of heights from -9999 to 9999 (docs/elevation-formats.md).
//
// A stream doesn't hold its size. `stride`: heights from one row to the next. Any number of threads may pack
// and unpack at once.
class TDem9Compresor {
public:
    // Heights beyond the range are packed as its ends; the caller's stay as they are.
    bool Comprime(int width, int rows, int stride, const int16_t* heights);
    bool Comprime(const TDibIG& tile);  // false: not of 16 bits

    std::vector<uint8_t> output;
};

inline constexpr int DEM9_Decoded = 1, DEM9_Damaged = -1;

// A damaged stream leaves the heights partly written.
int DecodificaDEM9(std::span<const uint8_t> stream, int width, int rows, int stride, int16_t* heights);
int DecodificaDEM9(std::span<const uint8_t> stream, TDibIG& tile);
