#pragma once
#include <array>
#include <span>
#include <vector>

#include "polylines/set/TExtremoLinea.h"
#include "routing/network/NetworkRecords.h"

class TPolilineaCoords;

// What a road network is made of: pieces of the map's lines, and the ends where they meet. The two name each
// other by their places in their lists.

inline constexpr int kInFastNetwork = 0x40;  // among the flags of a line's TExtRoutingInfo

// A stretch of road between two ends: it becomes a link.
struct TCarretera2 {
    enum Direction : int8_t { BothWays = 0, Forward = 1, Backward = -1 };

    int segment = kNoSegment;
    float length = 0;  // metres
    int start = kNoNode, end = kNoNode;
    Direction direction = BothWays;
    uint8_t category = ROAD_Street, speed = 0, layerClass = 0, pj = 0;  // as in TUnion2
    bool toll = false, levelUp = false;
    int tmc = 0;  // in the network's table; 0: none

    int Nodo_Contrario(int node) const { return node == start ? end : start; }
    bool SentidoOk(int node) const { return !direction || node == (direction == Forward ? start : end); }
};

// One that knows where it came from.
struct TCarretera3 : TCarretera2 {
    const TPolilineaCoords* line = nullptr;  // the map's; null: it only connects
    bool firstOfLine = true;                 // of those that it was cut into
    std::vector<TPointIG> geometry;          // until the ends are made
    std::array<int8_t, 2> levels{};          // of start and end: only ends of one level are joined
    int restrictionId = 0;
    std::array<std::array<int, 2>, 2> bannedTurns{};  // at start and end: such ids of other roads; 0: none

    void Rellena_cx(const TPolilineaCoords& line);    // what the line says of itself
    void Elimina_Puntos_Repetidos(double tolerance);  // in the units of stored points
};

using RoadPieces = std::vector<TCarretera3>;
using LineEnds = std::vector<TExtremoLinea>;
