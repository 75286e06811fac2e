#pragma once
#include <memory>
#include <span>
#include <vector>

#include "base/DString.h"
#include "geo/positions/TPuntoCoord.h"

class TPolilineaCoords;

// A line of the map that links follow. It never changes, so any thread may read it.
//
// Nodes and vertices are rounded differently, so a node is the vertex nearest to it. Where a line passes a
// node twice, or is a ring, a link is the shortest stretch between its nodes; networks are made so.
struct RoadShape {
    explicit RoadShape(const TPolilineaCoords& line);

    // The vertices from the one at a to the one at b, two at least; none when the line passes far from them.
    std::vector<TPuntoCoord> Stretch(const TPuntoCoord& a, const TPuntoCoord& b) const;

    std::vector<TPuntoCoord> vertices;
    DString name;
    int layer = 0;
    bool tunnel = false;
};
using HeldRoad = std::shared_ptr<const RoadShape>;

// The point of a line nearest to p, when it is nearer than `distance2`, which it lowers. Distances are
// squared degrees; `position` is as in TCarretPunt.
bool DistanciaPolyGr(std::span<const TPuntoCoord> line, const TPuntoCoord& p, double& distance2,
                     TPuntoCoord& nearest, float& position);
