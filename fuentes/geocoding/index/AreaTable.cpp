/*
 * Turns the area records of either index format into one flat tree and answers questions about it,
 * mostly by climbing from an area to its parents. Both constructors gather all names in one
 * string, separated by zeros, and end with LinkChildren, which checks the order of the tree and
 * derives the lists of children. The later methods rely on that check and don't test the numbers
 * they are given. Around builds its box index when first called, and AreaOf is the reverse of
 * PathOf.
 */
#include "geocoding/index/AreaTable.h"

using namespace addressindex;

AreaTable::AreaTable(std::span<const TAreaAdmin_CMP_v2> records, std::string names, const TRectCoordf& bounds)
    : names_(std::move(names)) {
    // The edges in a record are counts of steps, kRectangleSteps of them across the whole bounds.
    const float across = (bounds.e - bounds.w) / kRectangleSteps,
                down = (bounds.n - bounds.s) / kRectangleSteps;
    const auto edge = TAreaAdmin_CMP_v2::Edge;
    areas_.reserve(records.size());
    for (const TAreaAdmin_CMP_v2& record : records) {
        // An offset inside the string is enough: a name is read up to a zero, and the string
        // itself ends with one.
        Require(record.name < names_.size(), "area name");
        const auto& [west, south, east, north] = record.rect;
        TRectCoordf rect;
        // Four zeros stand for an area without a rectangle, which keeps the default one.
        if (west || south || east || north)
            rect = TRectCoordf{edge(bounds.w, across, west), edge(bounds.s, down, south),
                               edge(bounds.w, across, east), edge(bounds.s, down, north)};
        areas_.push_back({record.name, record.GetParent(int(records.size())), record.level, rect});
    }
    LinkChildren();
}

AreaTable::AreaTable(std::span<const TAreaAdmin_CMP_v1> records) {
    for (const TAreaAdmin_CMP_v1& record : records) {
        const auto& [west, south, east, north] = record.rect;
        // The offset is taken before the name is appended, so it points to the name's first
        // character.
        areas_.push_back({uint32_t(names_.size()),
                          record.parent == kExtendedAreas ? -1 : record.parent,
                          record.level,
                          {west, south, east, north}});
        // A name that fills its whole field has no zero of its own; the one added here ends it for
        // Name.
        names_.append(record.name.begin(), std::ranges::find(record.name, '\0')).push_back('\0');
    }
    LinkChildren();
}

void AreaTable::LinkChildren() {
    firstChild_.assign(areas_.size() + 1, 0);
    for (int area = Count(); area-- > 0;) {
        const int parent = GetParentArea(area);
        // A parent before its child lets one backward pass complete `below`, as an area's own
        // count is final when it is added to the parent's. It also guarantees that every climb
        // through the parents ends.
        Require(parent < area, "parent area");
        if (parent < 0) continue;
        areas_[parent].below += areas_[area].below + 1;
        firstChild_[parent]++;
    }
    // Now each entry is the end of that area's children, and filling backwards moves it to their
    // start. With the parents -1, 0, 0, 1 the counts 2, 1, 0, 0, 0 become 2, 3, 3, 3, 3 and
    // finally 0, 2, 3, 3, 3, with the children 1, 2, 3 in ascending order.
    std::partial_sum(firstChild_.begin(), firstChild_.end(), firstChild_.begin());
    children_.resize(firstChild_.back());
    for (int area = Count(); area-- > 0;)
        if (const int parent = GetParentArea(area); parent >= 0) children_[--firstChild_[parent]] = area;
}

// The additional last entry of firstChild_ gives the last area an end too.
std::span<const int> AreaTable::Children(int area) const {
    return {children_.begin() + firstChild_[area], children_.begin() + firstChild_[area + 1]};
}

int AreaTable::GetNivelArea2(int area) const {
    return area > 0 && Children(area).empty() ? std::max<int>(StoredLevel(area), CityLevel)
                                              : StoredLevel(area);
}

// Climbs while the level is deeper than a town, but never to area 0, so a district directly below
// the top is its own town.
int AreaTable::TownOf(int area) const {
    while (StoredLevel(area) > CityLevel && GetParentArea(area) > 0) area = GetParentArea(area);
    return area;
}

std::string_view AreaTable::GetCountryName(int area) const {
    while (area >= 0 && StoredLevel(area) != CountryLevel) area = GetParentArea(area);
    return area < 0 ? "" : Name(area);
}

// Starts above the area itself, unlike GetCountryName, and goes by position, not by level. An area
// directly below the top has none.
std::string_view AreaTable::GetNamePais(int area) const {
    int top = -1;
    while ((area = GetParentArea(area)) > 0) top = area;
    return top < 0 ? "" : Name(top);
}

std::string AreaTable::GetNameAreaRegions(int area) const {
    std::vector<int> above;
    while ((area = GetParentArea(area)) > 0) above.push_back(area);
    std::string names;
    // Collected from the bottom up, so reversed to read like "Austria > Tyrol".
    for (const int region : above | std::views::reverse)
        names.append(names.empty() ? "" : " > ").append(Name(region));
    return names;
}

std::vector<int> AreaTable::Around(const TPuntoCoord& point, double margin) {
    const auto boxOf = [&](BoxIndex::Id area) {
        const TRectCoordf& r = areas_[area].rect;
        return IndexBox{r.w, r.s, r.e, r.n};
    };
    // The first call writes to boxes_, so two threads must not be in here at once.
    if (!std::exchange(boxesBuilt_, true)) {
        std::vector<BoxIndex::Entry> entries;
        for (size_t area = 0; area < areas_.size(); area++)
            if (const TRectCoordf& r = areas_[area].rect; r.Lleno() && std::isfinite(r.w + r.e + r.n))
                entries.push_back({boxOf(area), area});
        boxes_.Build(entries);
    }
    const IndexBox near = IndexBox::Around(float(point.Lon()), float(point.Lat()), margin);
    std::vector<int> found;
    for (const BoxIndex::Id area : boxes_.TouchingSorted(near))
        if (boxOf(area).Touches(near)) found.push_back(int(area));
    return found;
}

AreaPath AreaTable::PathOf(int area) const {
    return PathOfArea(area, [&](int child) { return GetParentArea(child); });
}

// A path has only 16 bits of each number, and a zero may be a number too. Where that leaves a choice, the
// areas above tell them apart, and streets lie in towns.
int AreaTable::AreaOf(const AreaPath& path, int least) const {
    constexpr int kWrap = 1 << 16;
    // Unused slots at the end are zero, so the last other slot should hold the area's own number.
    int last = kPathLength - 1;
    while (last > 0 && !path[last]) last--;
    // whether it is no town, and its number
    std::pair best{true, Count() > kWrap ? INT_MAX : int(path[last])};
    // Beyond 65536 areas a stored 5 may be 5, 65541 or 131077, and each is tried by its whole
    // path. The slot after the last is tried too, since area 65536 is itself stored as 0. Of those
    // that fit, towns and districts win over regions, then the lowest number.
    for (int slot = last; Count() > kWrap && slot < std::min(last + 2, kPathLength); slot++)
        for (int area = path[slot]; area < Count(); area += kWrap)
            if (area >= least && PathOf(area) == path)
                best = std::min(best, {StoredLevel(area) < CityLevel, area});
    // INT_MAX, left when nothing fitted, fails here as well.
    Require(best.second >= least && best.second < Count(), "area of a street");
    return best.second;
}

size_t AreaTable::MemoryUsed() const {
    return areas_.size() * (sizeof(Area) + 2 * sizeof(int)) + names_.size();
}
