/*
 * Moves the located ends of a route request onto other roads where the nearest ones are of no use.
 * LeaveRoadsOfOthers judges an end by the links beside it, before a search; LeaveCutOffRoads
 * floods the joined network from both ends and moves one of them at a time until they meet. Both
 * end in PutOn, which asks the end's own map for the nearest road that passes a test, so an end
 * doesn't change maps here. The ends are overwritten in the request, so a caller that may go back
 * must copy them first.
 */
#include "routing/search/RouteEnds.h"

#include <set>

#include "geo/positions/Distances.h"

namespace {

// Metres from an end to the road that it gets instead of the nearest one.
constexpr double kFromRoadOfOthers = 150, kFromCutOffRoad = 500;

// On the nearest of those roads of its map. False: none is so near.
bool PutOn(const TRedMapa::RoadTest& wanted, double metres, const TPuntoCoord& place,
           TLocalizedRedNodoCarret& end) {
    // Ten million metres span 90 degrees of latitude, so 150 m are 0.00135 degrees. At latitude 60
    // the cosine of 0.5 doubles that to 0.0027, to reach as far east and west; the least share
    // keeps the divisor from zero at the poles.
    constexpr double kDegreesPerMetre = 90 / 1e7, kLeastShare = 0.01;
    const double reach =
        metres * kDegreesPerMetre / std::max(std::cos(place.Lat() * std::numbers::pi / 180), kLeastShare);
    TLocalizedRedNodoCarret other{end.networks, kNoNode, {}};
    double distance2 = reach * reach;
    // The widened reach is too long from north to south, so the distance in metres is checked as
    // well.
    if (!end.networks->GetRedFastTrack().Localiza_Nodo_o_Carretera(place, distance2, false, other.node,
                                                                   other.onRoad, wanted) ||
        Distancia(place, PlaceOf(other)) > metres)
        return false;
    end = other;
    return true;
}

bool IsForOthers(const TUnion2& link, const RoutingRules& rules) {
    return rules.IsTooFast(link.category) || (!(rules.options & ROUTE_OnFoot) && rules.IsFootpath(link));
}

// One usable link is enough to stay at a node. On a road only the link with its own segment
// counts, looked up from the node where the road begins.
bool IsOnRoadOfOthers(const TLocalizedRedNodoCarret& end, const RoutingRules& rules) {
    const bool atNode = end.node != kNoNode;
    TNodoMapa3 view;
    end.networks->GetRedFastTrack().GetNodo3(atNode ? end.node : end.onRoad.from, view);
    for (int i = 0; i < view.Numero(); i++)
        if (!IsForOthers(view.Link(i), rules) && (atNode || int(view.Link(i).segment) == end.onRoad.segment))
            return false;
    return true;
}

}  // namespace

TPuntoCoord PlaceOf(const TLocalizedRedNodoCarret& located) {
    return located.node == kNoNode ? located.onRoad.point
                                   : located.networks->GetRedFastTrack().GetNodoCoords(located.node);
}

void RouteEnds::LeaveRoadsOfOthers() {
    const auto isOwn = [&](int, const TVecinoCarrEx&, const TUnion2& link) {
        return !IsForOthers(link, rules_);
    };
    // The result of PutOn is ignored: with no better road within 150 m the end stays where it is.
    for (const auto& [place, end] : {std::pair(&request_.Punto_Inicio, &request_.Localizado_Inicio),
                                     std::pair(&request_.Punto_Fin, &request_.Localizado_Fin)})
        if (IsOnRoadOfOthers(*end, rules_)) PutOn(isOwn, kFromRoadOfOthers, *place, *end);
}

// The nodes that can be reached from one, or that lead there. None: there are more than a few.
auto RouteEnds::Around(int node, bool leadingThere, bool forCars) -> Nodes {
    // The result holds at least the node itself, so an empty set can only mean that there were
    // more than this.
    constexpr size_t kFew = 1000;
    const bool ignoreOneWay = rules_.options & ROUTE_AgainstOneWay;
    using Stop = std::pair<int, int>;  // a node, and its entry by which one came there, or goes on
    // Turn permissions depend on the entry, so a node is visited once per entry, though it counts
    // once in the result.
    std::set<Stop> stops;
    Nodes known{node};
    for (std::vector<Stop> waiting{{node, -1}}; !waiting.empty();) {
        const auto [at, entry] = waiting.back();
        waiting.pop_back();
        TNodoMapa3 view, other;
        networks_.GetNodo3(at, view);
        for (int i = 0; i < view.Numero(); i++) {
            // Leading there, the walk runs backwards: the turn is then from link i into the entry,
            // and below, the speed is read at the far node, in the direction of travel.
            const int next = networks_.vecinos_nodeEx(view, i),
                      turn = leadingThere ? view.GetPermisos(i, entry) : view.GetPermisos(entry, i);
            if (next == kNoNode || i == entry || turn == TURN_Forbidden ||
                (forCars && rules_.IsFootpath(view.Link(i))))
                continue;
            networks_.GetNodo3(next, other);
            const int back = networks_.EntryTo(other, at, int(view.Link(i).segment));
            const bool open = leadingThere ? back >= 0 && other.vecinos_speed(back) : view.vecinos_speed(i);
            if ((open || ignoreOneWay) && stops.emplace(next, back).second)
                known.insert(next), waiting.emplace_back(next, back);
        }
        if (known.size() > kFew) return {};
    }
    return known;
}

// Of two that are cut off, the one with fewer roads around it moves first.
bool RouteEnds::LeaveCutOffRoads(bool forCars) {
    constexpr int kMostMoves = 10;
    TLocalizedRedNodoCarret &start = request_.Localizado_Inicio, &end = request_.Localizado_Fin;
    Nodes cutOff;
    bool moved = false, startStays = false, endStays = false;
    for (int i = 0; i < kMostMoves; i++) {
        int first = start.node, last = end.node;
        networks_.InitPreCalc(false, start.networks->GetRedFastTrack(), end.networks->GetRedFastTrack(),
                              request_.Monitor);
        networks_.Crea_PseudoRed(first, start.onRoad, last, end.onRoad);
        const Nodes from = Around(first, false, forCars), to = Around(last, true, forCars);
        // Two empty sets mean that both ends have large surroundings, which are taken as joined.
        // With only one empty, just the other end may move.
        const bool joined = from.contains(last) || (from.empty() && to.empty());
        joinedForCars_ = forCars && joined;
        const bool mayMoveStart = !from.empty() && !startStays, mayMoveEnd = !to.empty() && !endStays;
        if (joined || (!mayMoveStart && !mayMoveEnd)) break;

        const bool isStart = mayMoveStart && (!mayMoveEnd || from.size() <= to.size());
        // Kept over the passes, so that an end isn't put back on roads that an earlier pass found
        // to be cut off.
        cutOff.merge(Nodes(isStart ? from : to));
        if (PutOnOther(cutOff, forCars, isStart ? request_.Punto_Inicio : request_.Punto_Fin,
                       isStart ? start : end))
            moved = true;
        else if (forCars)
            (isStart ? startStays : endStays) = true;
        else
            return false;
    }
    return moved;
}

// On a road that leads elsewhere than to those nodes.
bool RouteEnds::PutOnOther(const Nodes& cutOff, bool forCars, const TPuntoCoord& place,
                           TLocalizedRedNodoCarret& end) const {
    const TRedMapa& network = end.networks->GetRedFastTrack();
    // Both nodes of the road must lie outside the set. They are turned into joined ids first, as
    // the set holds those; a neighbour on another map has no id in this network to compare.
    const auto isOther = [&](int node, const TVecinoCarrEx& way, const TUnion2& link) {
        return !rules_.IsTooFast(link.category) &&
               !cutOff.contains(TRedMapaRedes::SetMaskNodos(node, network)) &&
               (way.otherMap || !cutOff.contains(TRedMapaRedes::SetMaskNodos(way.node, network)));
    };
    const auto isOtherForCars = [&](int node, const TVecinoCarrEx& way, const TUnion2& link) {
        return !rules_.IsFootpath(link) && isOther(node, way, link);
    };
    if (forCars) return PutOn(isOtherForCars, kFromRoadOfOthers, place, end);
    // Who rides is offered a road that isn't a footpath first, and a footpath only if there is
    // none within 500 m.
    const bool onFoot = rules_.options & ROUTE_OnFoot;
    return (!onFoot && PutOn(isOtherForCars, kFromCutOffRoad, place, end)) ||
           PutOn(isOther, kFromCutOffRoad, place, end);
}
