#pragma once

class TMapaVectorialBase;

// An element whose layers lie below it: a map. They ask it which vector data they belong to.
class MapOfLayers {
public:
    virtual ~MapOfLayers() = default;
    virtual TMapaVectorialBase* VectorData() = 0;  // null: it has none
};
