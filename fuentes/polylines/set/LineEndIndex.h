#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "geo/positions/TPuntoCoord.h"

class FeatureList;

// Which lines of a set begin or end at a place: a hash of their ends. Polygons and points have none.
//
// Lines are named by their positions, which must not shift while it is in use. Who moves an end or removes a
// line says so.
class LineEndIndex {
public:
    using Place = uint64_t;
    static Place PlaceOf(const TPuntoCoord& p) { return uint64_t(uint32_t(p.lon)) << 32 | uint32_t(p.lat); }

    explicit LineEndIndex(const FeatureList& features);

    bool Has(int line) const { return size_t(line) < ends_.size() && ends_[line][0] != kNowhere; }
    Place End(int line, bool last) const { return ends_[line][last]; }
    void LinesAt(Place place, std::vector<int>& lines) const;  // replaces them; in list order, each once

    void Move(int line, bool last, Place place);
    void Remove(int line) { ends_[line] = {kNowhere, kNowhere}; }

private:
    static constexpr Place kNowhere = INT32_MAX;  // an empty point's
    struct Entry {
        int line, next;
    };
    size_t Bucket(Place place) const { return place * 0x9E3779B97F4A7C15 >> shift_; }

    std::vector<std::array<Place, 2>> ends_;
    std::vector<int> buckets_;
    std::vector<Entry> entries_;  // those of ends that have moved or gone stay, and are passed over
    int shift_;
};
