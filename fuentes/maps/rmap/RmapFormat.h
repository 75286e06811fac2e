#pragma once
#include <string_view>

// The fixed numbers of rmap files, for their reader and writer.
namespace rmap {

constexpr std::string_view Magic = "VarnoGPSRasterImage";
constexpr int OldestVersion = 4, CellKindVersion = 6, CodingVersion = 7, Utf8Version = 10, NewestVersion = 10;
constexpr int TextSection = 1;
constexpr int MaxLevels = 31, MaxPaletteColours = 256;
constexpr long long MaxTilePixels = 1 << 26;

constexpr int TextCodepage(int version) { return version >= Utf8Version ? 65001 : 1; }
constexpr int CellsAlong(int pixels, int tile) { return (pixels - 1) / tile + 1; }
constexpr bool IsTileSize(int width, int height) {
    return width > 0 && height > 0 && 1LL * width * height <= MaxTilePixels;
}

}  // namespace rmap
