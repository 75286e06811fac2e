#pragma once
#include <cstdint>
#include <stdexcept>

#include "geo/positions/TPuntoCoord.h"

// The small records of a road network (docs/routing.md).
//
// A node is a junction or a road's end, numbered from 0 within its network. A link is the road between two
// nodes. Its segment id names the map's line that it follows; one line may carry many links.

inline constexpr int kNoNode = -1;
// above them: the map's international id
inline constexpr int kNodeBits = 25, kNodeMask = (1 << kNodeBits) - 1;
inline constexpr int kNoSegment = 0xFFFFFF;
inline constexpr int kMostEntries = 7;  // of a node
inline constexpr int kKmhPerSpeedCode = 5, kHighestSpeedCode = 31;
inline constexpr double kSpeedStep = 25.0 / 18;  // m/s for each speed code

// As a layer's `clase_ruta`.
enum RoadCategory : int {
    ROAD_Ramp,
    ROAD_Street,
    ROAD_Highway,
    ROAD_Roundabout,
    ROAD_Ferry,
    ROAD_Walking,
    ROAD_Toll,
    ROAD_Backroad
};

// What holds for a turn from one entry of a node into another.
enum TurnRule : int { TURN_Forbidden, TURN_WithLanes, TURN_Preferred, TURN_Allowed };

// A link, bit for bit as in a cell's image.
struct TUnion2 {
    uint32_t speed : 5 = 0;
    uint32_t category : 3 = 0;  // RoadCategory
    uint32_t segment : 24 = 0;
    uint32_t mantissa : 16 = 0;
    uint32_t exponent : 2 = 0;
    uint32_t levelUp : 1 = 0;  // the fast network has this road too
    uint32_t toll : 1 = 0;
    uint32_t pj : 2 = 0;             // not 0: one of the short links that make up one junction
    uint32_t layerCategory : 2 = 0;  // 0: the most important roads
    uint32_t tmc : 8 = 0;            // in its cell's list; 0: none

    int Metres() const { return mantissa << exponent; }
    void SetDistance(double metres);
};

// One way out of a node.
struct TVecinoCarrEx {
    static constexpr uint16_t kAllTurns = 0xFFFF;

    int32_t node = 0;
    uint16_t link : 12 = 0;      // among those of the cell
    uint16_t allowed : 1 = 0;    // it may be driven away from the node
    uint16_t otherMap : 1 = 0;   // it crosses the border: see TNodoMapaEx
    uint16_t turns = kAllTurns;  // a TurnRule for each entry that one may come from

    int TurnFrom(int entry) const { return turns >> 2 * entry & TURN_Allowed; }
    void SetTurnFrom(int entry, int rule) {
        turns = uint16_t((turns & ~(TURN_Allowed << 2 * entry)) | rule << 2 * entry);
    }
};

// A node on the map's border, and its twin in the neighbouring map.
struct TNodoMapaEx {
    int node = 0;
    int idInternacional = 0;  // 0: not linked
    int otherNode = 0;
    vector2Df position;  // degrees; only while the network is being made
};

// A point on a link.
struct TCarretPunt {
    int segment = -1;
    float position = -1;  // along the link's shape: at vertex i, or i + 0.5 on the stretch that ends there
    TPuntoCoord point;
    int from = kNoNode, to = kNoNode;

    bool Found() const { return segment >= 0 && from >= 0 && to >= 0; }
};

// Ends a request.
struct TXErrorRouting : std::runtime_error {
    enum Code : int { Unreadable = 1, OutOfMemory };

    explicit TXErrorRouting(Code code = Unreadable)
        : runtime_error(code == Unreadable ? "Error Accessing Map file"
                                           : "Error TXErrorRouting: Out of memory") {}
};
