#pragma once
#include "vectormaps/cell/TDibVect.h"

// The versions of MPVF files, by what each one brought. See docs/fast-vector-maps.md.
namespace mpvf {

enum Version : int {
    Oldest = 4,
    WithLayers = 6,
    WithCodingMode = 7,
    WithCipherFields = 9,
    WithAddressIndex = 10,
    WithScale = 11,
    WithFlags = 14,
    WithDate = 15,
    WithCodepage = 19,
    WithIconFile = 20,
    WithIds = 23,
    WithDescription = 24,
    WithBitHeads = 25,
    WithLanguages = 26,

    OldestWritten = WithDate,
    Usual = WithIds,
    Newest = WithLanguages
};

enum IndexKind : uint8_t { NoIndex = 0, IndexOnly = 1, IndexAndPlaces = 2 };
inline constexpr int kMostLevels = 100, kMostCellsAcross = 1 << 15;
inline constexpr char kUsualIconFile[] = "poi_icons.vbmp";

// 0: its cells can't be read.
constexpr int VersionCelda(int version) {
    constexpr int kFirstFileVersion[] = {13, 15, 20, 22, 23, 25, 26};  // of each cell version
    const int known =
        int(std::ranges::count_if(kFirstFileVersion, [&](int first) { return version >= first; }));
    return known ? CellFormat::Oldest + known - 1 : 0;
}

}  // namespace mpvf

constexpr int Get_version_mapa_vect_fast() { return mpvf::Newest; }
constexpr int Get_version_mapa_vect_fast_creator() { return mpvf::Usual; }
