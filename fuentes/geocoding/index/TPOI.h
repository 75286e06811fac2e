#pragma once
#include <string>
#include <vector>

#include "geo/positions/TRectCoordf.h"

class IndexCursor;

// How the positions of places are stored: from a corner, without their lowest bits.
struct PoiGrid {
    uint8_t lonBits = 0, latBits = 0, shift = 0;
    int32_t lon = 0, lat = 0;

    static PoiGrid CalculaBitsCoordenada(const TRectCoordi& rect);  // its edges fit too
};

// A named place, or all branches of one name and category.
struct TPOI {
    static constexpr int kMostPoints = 0xFFFF;

    std::string name;  // as searches compare it
    std::vector<TPuntoCoord> points;
    int count = 0;  // of its points, read or not

    // Both at the cursor or the end of `out`. The first throws addressindex::Damage.
    static TPOI Read(IndexCursor in, const PoiGrid& grid, bool allPoints);
    void Serialize(std::string& out, const PoiGrid& grid) const;
};
