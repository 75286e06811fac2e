#pragma once
#include <vector>

#include "routing/search/TDadesCamiCurt.h"

class TCjtoCharts;
class TListaGeoCodes;
class TRedMapaRedes;

// Requests across the open maps, for any thread that has its own joined networks. Nothing is thrown.

// Locates both ends, and searches the fast networks and then the detailed ones. False without an error text:
// cancelled.
bool FindRoute(TRedMapaRedes& networks, TDadesCamiCurt& request);

bool IsNearRoad(TCjtoCharts& maps, const TPuntoCoord& place);  // so that a route may begin or end there

// The way through a list of places, in three steps of which only Compute may run on another thread.
class Itinerary {
public:
    Itinerary(const TListaGeoCodes& list, const TPuntoCoord& start, float heading);

    bool Compute(TRedMapaRedes& networks, TMonitorProc* monitor);  // false: up to a leg that has no route
    void WriteInto(TListaGeoCodes& list) const;                    // those that haven't changed since

private:
    struct Stop {
        TPuntoCoord place;
        double metres = 0, seconds = 0;  // from the start
    };

    std::vector<Stop> stops_;  // the start comes first
    size_t reached_ = 0;
    bool noRoute_ = false;
    float heading_;
};
