#pragma once
#include <unordered_set>

#include "routing/network/TRedMapaRedes.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TDadesCamiCurt.h"

// Puts the ends of a request on other roads than the nearest ones, where those don't help: a footpath for who
// doesn't walk, a motorway for who has no motor, and a road that leads to no others.
//
// Both ends are located. Some roads meet no others, or only a one-way street that leads away; cars are also
// shut in between footpaths.
class RouteEnds {
public:
    RouteEnds(TRedMapaRedes& networks, TDadesCamiCurt& request) : networks_(networks), request_(request) {}

    void LeaveRoadsOfOthers();
    // After a search that found no way, or for cars only one over footpaths. False: they stay as they are.
    bool LeaveCutOffRoads(bool forCars);
    bool JoinedForCars() const { return joinedForCars_; }  // both lie on roads that lead on, as was seen then

private:
    using Nodes = std::unordered_set<int>;  // joined ids

    Nodes Around(int node, bool leadingThere, bool forCars);
    bool PutOnOther(const Nodes& cutOff, bool forCars, const TPuntoCoord& place,
                    TLocalizedRedNodoCarret& end) const;

    TRedMapaRedes& networks_;
    TDadesCamiCurt& request_;
    const RoutingRules rules_;
    bool joinedForCars_ = false;
};

TPuntoCoord PlaceOf(const TLocalizedRedNodoCarret& located);  // on the road
