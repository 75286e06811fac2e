#pragma once
#include "vectormaps/cell/TDibVect.h"

// What the reader and the writer of cells agree on: the widths of bit fields, and the codes in them.
namespace cell {

inline constexpr int kFramingBits = 21, kLayerBits = 14, kFeatureCountBits = 15, kHeaderLengthBits = 15,
                     BlockLengthBits = 18, DeltaWidthBits = 4, KindBits = 2, NameModeBits = 2,
                     LaneCountBits = 4, StoreyBits = 2, SeriesCountBits = 14, LaneWordCountBits = 17,
                     IdBits = 24, BuildingVersionBits = 3, WordBits = 16;
inline constexpr int kLaneCountMask = 7;

constexpr int PointCountBits(int version) { return version >= CellFormat::WithLanes ? 18 : 16; }
constexpr int PointLengthBits(int version) { return version >= CellFormat::WithLanes ? 20 : 18; }
constexpr int DroppedSpeedBits(int version) {
    return version >= CellFormat::WithLanes ? 0 : 1;
}  // the lowest
constexpr int SpeedBits(int version) { return 5 - DroppedSpeedBits(version); }

// Lengths in the framing are stored in disguise.
inline constexpr int64_t kDisguise = 2345;
constexpr int64_t DisguisedLength(int64_t length) { return kDisguise - 2 * length; }
constexpr int64_t TrueLength(int64_t stored) { return (kDisguise - stored) / 2; }

enum KindCode : int { LineCode = 1, PointCode = 2, PolygonCode = 3 };
enum TailFlags : int { HasBuildings = 2, HasTexture = 8, AllTailFlags = 63 };
enum TextureKind : uint8_t { NoTexture = 0, BmpTexture = 1, VbmpTexture = 2 };
inline constexpr int kTexelSizeBits = 4, kTexelCountBits = 8, kRoofTypeBits = 2;
enum BuildingVersion : int { WithBase = 2, WithTextures, WithRoofType, WithPointHeights };

// Where the fields of a raw header lie in its 64 bits.
struct BitField {
    int shift, width;
    constexpr int Of(uint64_t record) const { return int(record >> shift & ((uint64_t{1} << width) - 1)); }
    constexpr uint64_t With(int value) const {
        return (uint64_t(value) & ((uint64_t{1} << width) - 1)) << shift;
    }
};
inline constexpr BitField kRawLayer{0, 14}, kRawPoints{14, 11}, kRawOneWay{25, 1}, kRawKind{26, 2},
    RawNameMode{28, 2}, RawMark{30, 1}, RawId{31, 24}, RawSpeed{55, 5}, RawLanes{60, 3};
// Arrows, divider, two directions of travel, entry or exit: each is a series of its own.
inline constexpr BitField kLaneWordFields[] = {{0, 9}, {9, 4}, {13, 1}, {14, 1}, {15, 1}};

}  // namespace cell
