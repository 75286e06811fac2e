#pragma once
#include <vector>

#include "base/DString.h"
#include "geo/positions/TRectCoordf.h"
#include "geocoding/index/IndexFormat.h"

class TRedMapa;

// What an address index asks of its map's road network.
namespace addressindex {

// The point at a fraction of a segment's length; its start, when its line can't be had. `town`: where to look
// for the line in a network without nodes. False leaves `position` alone.
bool InterpolaCoords(TRedMapa& network, const TTramoCalle_v2& segment, float fraction,
                     const TRectCoordf& town, TPuntoCoord& position);

// How far the point lies from a segment, in metres; infinite when its line can't be had.
double DistanceTo(TRedMapa& network, const TTramoCalle_v2& segment, const TRectCoordf& town,
                  const TPuntoCoord& point);

struct RoadAtJunction {
    DString name;
    TPuntoCoord junction;
};
// The other roads at each junction of a segment.
std::vector<RoadAtJunction> RoadsAlong(TRedMapa& network, const TTramoCalle_v2& segment);

}  // namespace addressindex
