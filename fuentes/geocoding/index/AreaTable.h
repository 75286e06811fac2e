#pragma once
#include <span>
#include <string>
#include <vector>

#include "geo/index/BoxIndex.h"
#include "geo/positions/TRectCoordf.h"
#include "geocoding/index/IndexFormat.h"

// The areas of an address index: countries, regions, towns and districts. Area 0 is the top, and each area
// stands before those below it. Names are in the index's code page. The constructors check every record, and
// throw addressindex::Damage.
class AreaTable {
public:
    AreaTable(std::span<const TAreaAdmin_CMP_v2> records, std::string names, const TRectCoordf& bounds);
    explicit AreaTable(std::span<const TAreaAdmin_CMP_v1> records);

    int Count() const { return int(areas_.size()); }
    bool Has(int area) const { return area >= 0 && area < Count(); }
    std::string_view Name(int area) const { return &names_[areas_[area].name]; }
    int StoredLevel(int area) const { return areas_[area].level; }
    int GetParentArea(int area) const { return areas_[area].parent; }                  // -1: none
    const TRectCoordf& GetRectCoordArea(int area) const { return areas_[area].rect; }  // may be empty
    std::span<const int> Children(int area) const;
    int GetNumeroSubAreas(int area) const { return areas_[area].below; }
    int GetNivelArea2(int area) const;  // a region with nothing below it counts as a town
    int TownOf(int area) const;         // itself, unless it is a district

    std::string_view GetCountryName(int area) const;  // these may be empty
    std::string_view GetNamePais(int area) const;     // of the topmost area above it
    std::string GetNameAreaRegions(int area) const;   // of all above it, joined by " > "

    // Those whose rectangle, grown by `margin` degrees, holds the point; in order.
    std::vector<int> Around(const TPuntoCoord& point, double margin);
    addressindex::AreaPath PathOf(int area) const;
    // The first area from `least` on that a street with this path can lie in.
    int AreaOf(const addressindex::AreaPath& path, int least) const;
    size_t MemoryUsed() const;

private:
    struct Area {
        uint32_t name;
        int parent, level;
        TRectCoordf rect;
        int below = 0;
    };
    void LinkChildren();

    std::vector<Area> areas_;
    std::string names_;
    std::vector<int> firstChild_, children_;
    BoxIndex boxes_;
    bool boxesBuilt_ = false;
};

// The same path for an area of any tree: `parentOf` gives a number, and 0 or less above a country.
template <class ParentOf>
addressindex::AreaPath PathOfArea(int area, ParentOf parentOf) {
    addressindex::AreaPath path{};
    int length = 0;
    for (; area > 0 && length < addressindex::kPathLength; area = parentOf(area))
        path[length++] = uint16_t(area);
    std::reverse(path.begin(), path.begin() + length);
    return path;
}
