/*
 * Limits, version steps and size formulas on which opening and creating a map must agree.
 */
#pragma once
#include <string_view>

// The fixed numbers of rmap files, for their reader and writer.
namespace rmap {

constexpr std::string_view kMagic = "VarnoGPSRasterImage";
constexpr int kOldestVersion = 4, kCellKindVersion = 6, kCodingVersion = 7, kUtf8Version = 10,
              kNewestVersion = 10;
constexpr int kTextSection = 1;
constexpr int kMaxLevels = 31, kMaxPaletteColours = 256;
constexpr long long kMaxTilePixels = 1 << 26;

constexpr int TextCodepage(int version) { return version >= kUtf8Version ? 65001 : 1; }
// Rounds up without adding to `pixels` first: 513 pixels in tiles of 256 give 512 / 256 + 1 = 3
// cells.
constexpr int CellsAlong(int pixels, int tile) { return (pixels - 1) / tile + 1; }
constexpr bool IsTileSize(int width, int height) {
    return width > 0 && height > 0 && 1LL * width * height <= kMaxTilePixels;
}

}  // namespace rmap
