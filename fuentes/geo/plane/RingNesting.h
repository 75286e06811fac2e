#pragma once
#include <algorithm>
#include <utility>
#include <vector>

#include "geo/math/Vector2D.h"

// Which rings of an area are its holes: for each, whether an odd number of the others surround it, in one
// pass over all edges. `at` tells where a vertex lies. Rings may touch at vertices; none is empty.
template <class Ring, class At>
std::vector<char> FindHoles(const std::vector<Ring>& rings, const At& at) {
    struct Probe {
        vector2D place;
        size_t ring;
    };
    // A place on the ring that isn't a vertex.
    const auto placeOn = [&](const Ring& ring) {
        const vector2D start = at(ring[0]);
        for (const auto& vertex : ring)
            if (const vector2D other = at(vertex); other.x != start.x || other.y != start.y)
                return (start + other) / 2;
        return start;
    };
    // The lower end of an edge belongs to it, the upper doesn't.
    const auto crossesWestOf = [](const vector2D& a, const vector2D& b, const vector2D& p) {
        if ((a.y <= p.y) == (b.y <= p.y)) return false;
        const vector2D &low = a.y < b.y ? a : b, &high = a.y < b.y ? b : a;
        return (high.x - low.x) * (p.y - low.y) < (p.x - low.x) * (high.y - low.y);
    };

    std::vector<Probe> probes;
    for (size_t i = 0; i < rings.size(); i++) probes.push_back({placeOn(rings[i]), i});
    const auto height = [](const Probe& probe) { return probe.place.y; };
    std::ranges::sort(probes, {}, height);

    std::vector<char> holes(rings.size());
    for (size_t i = 0; i < rings.size(); i++) {
        vector2D former = at(rings[i].back());
        for (const auto& vertex : rings[i]) {
            const vector2D p = at(vertex);
            const auto [south, north] = std::minmax(former.y, p.y);
            for (auto probe = std::ranges::lower_bound(probes, south, {}, height);
                 probe != probes.end() && probe->place.y < north; ++probe)
                holes[probe->ring] ^= probe->ring != i && crossesWestOf(former, p, probe->place);
            former = p;
        }
    }
    return holes;
}
