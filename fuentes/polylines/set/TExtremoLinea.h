#pragma once
#include <vector>

#include "geo/math/Vector2D.h"
#include "geo/plane/TPointIG.h"

// A place where roads end, while a network is being made: it becomes a node.
class TExtremoLinea {
public:
    virtual ~TExtremoLinea() = default;

    vector2Df position;          // degrees
    TPointIG exactPosition;      // in the units of stored points
    std::vector<int> pieces;     // of the roads that meet here
    bool international = false;  // it lies on a border
};
