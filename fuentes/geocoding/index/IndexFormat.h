#pragma once
#include <array>
#include <cstdint>
#include <stdexcept>

// The records of a stored address index, as they stand in the file. See docs/address-index.md.
namespace addressindex {

// The versions, by what each one brought.
enum Version : int {
    Oldest = 1,
    WithCompressionMode = 2,
    WithSuffixes = 3,
    WithPostcodes = 4,  // and with short area records, and numbers on both sides of a street
    WithAreaTree = 5,
    WithCompressedTables = 6,
    WithPackedItems = 7,
    Usual = WithPackedItems,
    Newest = 8
};

enum Level : int {
    RootLevel = -1,
    CountryLevel = 0,
    RegionLevel = 1,
    CityLevel = 8,
    DistrictLevel = 9,
    DeepestLevel = 10
};

inline constexpr int kUsualCompression = 1, kPathLength = 4;
inline constexpr int kExtendedAreas = 0xFFFF, kMostAreas = 0x7FFFF;  // also: no parent, in 16 and in 19 bits
inline constexpr float kRectangleSteps = 65526;
inline constexpr int kPoiShift = 16, kPoiKeysHaveCategory = 1, kCategoryDigits = 4;
inline constexpr int kSettlements = 0x2000;  // the group of their categories, which are layers' ids
inline constexpr char kCitySeparator = '#', kRegionSeparator = '@';  // in a key, behind the country

// The low 16 bits of the numbers of a street's area and of those above it, from the top; then zeros.
using AreaPath = std::array<uint16_t, kPathLength>;

constexpr bool IsSettlement(int category) { return (category & ~0xFF) == kSettlements; }

// The bytes of an index contradict each other.
struct Damage : std::runtime_error {
    using runtime_error::runtime_error;
};
inline void Require(bool sound, const char* part) {
    if (!sound) throw Damage(part);
}

}  // namespace addressindex

struct TAreaAdmin_CMP_v2 {
    static constexpr int kParentBitsShift = 11, kParentBitsMask = 0xE0;
    uint32_t name = 0;  // an offset into the block of names
    int8_t level = 0;
    uint8_t flags = 0;
    uint16_t parent = 0;
    std::array<uint16_t, 4> rect{};  // west, south, east, north, in steps from the south-west of all areas

    int GetParent(int areas) const {  // -1: none
        using namespace addressindex;
        if (areas < kExtendedAreas) return parent == kExtendedAreas ? -1 : parent;
        const int whole = parent | (flags & kParentBitsMask) << kParentBitsShift;
        return whole == kMostAreas ? -1 : whole;
    }
    static float Edge(float origin, float step, int steps) { return origin + float(steps) * step; }
};

struct TAreaAdmin_CMP_v1 {
    std::array<char, 64> name{};
    std::array<char, 16> code{};
    int16_t level = 0;
    uint16_t parent = 0;
    std::array<float, 4> rect{};
};

// A piece of a street: a segment of the road network, and the house numbers at its two ends. A side whose
// first number is below 1 has none. Before version 4 the second side isn't stored.
struct TTramoCalle_v2 {
    struct Side {
        int16_t first = 0, last = 0;
    };
    int32_t segment = 0, startNode = 0;
    std::array<Side, 2> sides{};

    static int StoredSize(int version) { return version >= addressindex::WithPostcodes ? 16 : 12; }
};

// The head of a street's record; its segments and its name follow.
struct StreetHead {
    uint16_t length = 0, segments = 0;
    addressindex::AreaPath path{};
    int16_t prefix = -1, suffix = -1;
};

// A run of street records that is compressed as one.
struct TGrupoCalles {
    addressindex::AreaPath path{};  // these two are its first street's
    std::array<char, 8> name{};
    uint32_t offset = 0, storedOffset = 0, size = 0, storedSize = 0, streets = 0;

    bool EsNulo() const { return !name[0] && path == addressindex::AreaPath{}; }
};

static_assert(sizeof(TAreaAdmin_CMP_v2) == 16 && sizeof(TAreaAdmin_CMP_v1) == 100 &&
              sizeof(TTramoCalle_v2) == 16 && sizeof(StreetHead) == 16 && sizeof(TGrupoCalles) == 36);
