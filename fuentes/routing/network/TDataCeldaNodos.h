#pragma once
#include <memory>
#include <span>
#include <vector>

#include "base/DString.h"
#include "geo/index/BoxIndex.h"
#include "geo/plane/TPointIG.h"
#include "routing/network/NetworkRecords.h"

// The content of one cell of a road network: consecutive nodes inside a rectangle, and the links they use.
//
// It is filled once. After that any number of threads may read it, and who holds it keeps it.
struct TDataCeldaNodos {
    static constexpr int kMostNodes = 16383, kMostLinks = 4096, kMostTmcCodes = 255;

    // A text for the way through a node: signposts and lanes.
    struct Signpost {
        uint32_t node : 16 = 0;  // within the cell
        uint32_t arrival : 3 = 0, departure : 3 = 0;
        DString text;
    };

    IndexBox rect;  // degrees that floats can hold
    int firstNode = 0;
    std::vector<TPointIG> places;            // of the nodes, in the units of stored points
    std::vector<uint32_t> firstEntry = {0};  // of each node, and the end of the last one's
    std::vector<TVecinoCarrEx> entries;
    std::vector<TUnion2> links;
    std::vector<int> tmc;  // places in the network's table; the first is unused
    std::vector<Signpost> signposts;

    int NodeCount() const { return int(places.size()); }
    bool Holds(int node) const { return size_t(node - firstNode) < places.size(); }
    std::span<TVecinoCarrEx> Entries(int i) { return {entries.data() + firstEntry[i], EntryCount(i)}; }
    std::span<const TVecinoCarrEx> Entries(int i) const {
        return {entries.data() + firstEntry[i], EntryCount(i)};
    }
    size_t EntryCount(int i) const { return firstEntry[i + 1] - firstEntry[i]; }
    size_t MemoriaUsada() const;
};
using HeldNodes = std::shared_ptr<const TDataCeldaNodos>;

inline TPuntoCoord PlaceAt(TPointIG units) {
    TPuntoCoord place;
    place.lon = units.x, place.lat = units.y;
    return place;
}
inline vector2D DegreesOf(TPointIG units) { return {UnitsToDegrees(units.x), UnitsToDegrees(units.y)}; }
inline vector2D DegreesOf(const TPuntoCoord& place) { return {place.Lon(), place.Lat()}; }
