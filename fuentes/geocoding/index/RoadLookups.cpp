/*
 * Answers questions about the piece of road behind a street's segment: the point at a fraction of
 * its length, its distance from a point, and the roads that meet it. The first two get its line
 * from ReadLine, which goes by the start node or, in a network without nodes, by the town's
 * rectangle. RoadsAlong walks the nodes itself.
 */
#include "geocoding/index/RoadLookups.h"

#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/network/RoadShape.h"
#include "routing/network/TRedMapa.h"

namespace {

constexpr double kInfinite = std::numeric_limits<double>::infinity();

// `start`: the place of its first node, in a network that has nodes.
bool ReadLine(TRedMapa& network, const TTramoCalle_v2& segment, const TRectCoordf& town, TPuntoCoord& start,
              TPolilineaCoords& line) {
    // Without nodes the segment is looked for within the town, so an empty rectangle finds
    // nothing.
    if (!network.EsOk())
        return town.Lleno() && network.GetPolilineaMapa(segment.segment, town.ExtremoSW(), town.ExtremoNE(),
                                                        line, TRedMapa::WholeRoadBetween);
    // Set before the line is read, so the caller has the node's place even if there is no line.
    start = network.GetNodoCoords(segment.startNode);
    return network.GetPolilineaMapa(segment.segment, start, {}, line, TRedMapa::WholeRoadAtA);
}

}  // namespace

// A damaged network reports itself; here it only leaves a house without a position.
namespace addressindex {

bool InterpolaCoords(TRedMapa& network, const TTramoCalle_v2& segment, float fraction,
                     const TRectCoordf& town, TPuntoCoord& position) try {
    TPolilineaCoords line;
    const bool found = ReadLine(network, segment, town, position, line);
    // If the line is missing in a network with nodes, the position is still that of the start
    // node, which is good enough to succeed.
    return (found && line.Get_Coords_Prop_Geocoding(fraction, true, position)) || network.EsOk();
} catch (const TXErrorRouting&) {
    return false;
}

double DistanceTo(TRedMapa& network, const TTramoCalle_v2& segment, const TRectCoordf& town,
                  const TPuntoCoord& point) try {
    TPolilineaCoords line;
    double squaredDegrees = kInfinite;
    float along;
    TPuntoCoord nearest;
    // Infinity for a missing line makes this segment lose any comparison for the nearest.
    return ReadLine(network, segment, town, nearest, line) &&
                   DistanciaPolyGr(line.Vertices(), point, squaredDegrees, nearest, along)
               ? Distancia(nearest, point)
               : kInfinite;
} catch (const TXErrorRouting&) {
    return kInfinite;
}

// A road that was cut at its junctions is several links with one segment id.
std::vector<RoadAtJunction> RoadsAlong(TRedMapa& network, const TTramoCalle_v2& segment) try {
    std::vector<RoadAtJunction> roads;
    std::vector<int> nodes{segment.startNode};
    // The list grows while it is walked, hence an index and not an iterator. Links with the same
    // segment id lead on to new nodes, and each node enters once, so a ring comes to an end.
    for (size_t visited = 0; network.EsOk() && visited < nodes.size(); visited++) {
        TNodoMapa3 node;
        for (int i = 0, ways = network.GetNodo3(nodes[visited], node); i < ways; i++) {
            const int neighbour = node.vecinos_node(i);
            if (neighbour == kNoNode) continue;
            if (node.Link(i).segment == segment.segment) {
                if (!std::ranges::count(nodes, neighbour)) nodes.push_back(neighbour);
            } else if (TPolilineaCoords line; network.GetPolilineaMapa(
                           node.Link(i).segment, node.GetCoords(), network.GetNodoCoords(neighbour), line)) {
                // Only the part of the name before the first bar is kept. A road that meets this
                // one at two nodes is listed for both.
                roads.push_back({DString(line.nombre, line.nombre.strchr('|')), node.GetCoords()});
            }
        }
    }
    return roads;
} catch (const TXErrorRouting&) {
    // Damage on the way also drops the roads gathered before it.
    return {};
}

}  // namespace addressindex
