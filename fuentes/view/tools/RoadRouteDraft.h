#pragma once
#include "elements/lifetime/RefElemento.h"

class TRuta;
class TVisor_VarnoGPS;

// A new road route in the route editor. Once it has its start and its destination, the way along the roads
// takes their place, and the editor ends.
class RoadRouteDraft {
public:
    explicit RoadRouteDraft(TVisor_VarnoGPS& view) : view_(view) {}

    void WaypointAdded(TElementoGPS& edited);
    void AfterUndo();  // a way that went is followed by another destination

    RefElemento route;

private:
    TVisor_VarnoGPS& view_;
    RefElemento planned_;
};

// The selected road route is planned anew from its start to its destination, as one step of undo. One that
// is being navigated stays.
void PlanSelectedRouteAgain(TVisor_VarnoGPS& view);
// The same for the way back along a road route, also one from a file. False: it isn't one, no way leads back,
// or it is being navigated.
bool PlanWayBack(TVisor_VarnoGPS& view, TRuta& route);
