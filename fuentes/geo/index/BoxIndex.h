#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <vector>

// A box on any plane: degrees, stored units, metres or pixels. Its edges belong to it; a point is a box too.
struct IndexBox {
    double minX = 0, minY = 0, maxX = 0, maxY = 0;

    static IndexBox Around(double x, double y, double reach = 0) {
        return {x - reach, y - reach, x + reach, y + reach};
    }
    static IndexBox Between(double x1, double y1, double x2, double y2) {
        return {std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)};
    }
    bool Valid() const { return minX <= maxX && minY <= maxY; }  // false with a NaN too
    bool Touches(const IndexBox& o) const {
        return minX <= o.maxX && o.minX <= maxX && minY <= o.maxY && o.minY <= maxY;
    }
};

// Finds, among millions of boxes, those that touch a box or lie nearest to a point, in logarithmic time.
//
// Each box carries the caller's id: an index, a number, or a pointer cast to it. Boxes that aren't valid are
// left out. The plane has no seam: what crosses the 180° meridian goes in, or is asked for, as two boxes.
// Boxes are kept as floats, rounded outwards, so a search may also give boxes that miss by a ten-millionth of
// their coordinates: who needs the edge exactly tests the hits.
//
// Any number of threads may search while none changes it.
class BoxIndex {
public:
    using Id = uint64_t;
    struct Entry {
        IndexBox box;
        Id id;
    };

    BoxIndex();
    BoxIndex(BoxIndex&&) noexcept;
    BoxIndex& operator=(BoxIndex&&) noexcept;
    ~BoxIndex();

    void Build(std::span<const Entry> entries);  // replaces all; much faster than inserting one by one
    void Insert(const IndexBox& box, Id id);
    bool Remove(const IndexBox& box, Id id);  // the box as it was inserted; false when it isn't there
    void Clear();

    size_t Size() const;
    bool Bounds(IndexBox& all) const;  // false when empty

    void Touching(const IndexBox& box, std::vector<Id>& hits) const;  // appends, in no order
    std::vector<Id> TouchingSorted(const IndexBox& box) const;        // ascending, each id once
    // Stops when `visit` answers false, and then answers false.
    bool ForEachTouching(const IndexBox& box, const std::function<bool(Id)>& visit) const;

    std::vector<Id> Nearest(double x, double y, size_t count = 1) const;  // by their boxes, the nearest first
    // Visits boxes by growing distance until `visit` answers false. That distance is a lower bound for all
    // that the box holds: stop once it passes the best true distance so far.
    void ForEachByDistance(double x, double y, const std::function<bool(Id, double distance)>& visit) const;

private:
    struct Tree;
    Tree& Writable();

    std::unique_ptr<Tree> tree_;  // null while it never held a box
};
