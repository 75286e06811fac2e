#pragma once
#include "maps/element/TMapa.h"

// The layers of a hyper map, which owns them. Their parent is the hyper map.
struct TVecSubMapas {
    VectorP<TMapa> maps{10, 10};          // maps and elevation maps, the front one first
    VectorP<TElementoGPS> others{3, 10};  // tracks, waypoint files and photo sets

    TVecSubMapas() = default;
    ~TVecSubMapas();
};
