#pragma once
#include <functional>
#include <span>

#include "elements/lifetime/RefElemento.h"

class TBaliza;
class TRuta;
struct TPuntoCoord;
class TVisor_VarnoGPS;

// A new road route in the route editor. Once it has its start and its destination, the way along the roads
// takes their place, and the editor ends.
class RoadRouteDraft {
public:
    explicit RoadRouteDraft(TVisor_VarnoGPS& view) : view_(view) {}

    void Clicked(TElementoGPS& edited);  // on the map, which has added a waypoint
    bool Plans(TElementoGPS& edited);    // by the stops that are added: the draft, or what is planned already
    // From a list, or with a name: they stay as the user has made them.
    void StopsAdded(TElementoGPS& edited);
    void PlanBy(TRuta& changed, const std::vector<TBaliza>& stops);  // where it Plans
    void AfterUndo();  // a way that went is followed by another destination

    RefElemento route;

private:
    bool FindsWay(TRuta& draft, TRuta& found);
    void End();  // its way is found

    TVisor_VarnoGPS& view_;
    RefElemento planned_, hasOwnStops_;
};

// Its legs follow the roads. One from a file tells it itself: what was drawn by hand is straight.
bool IsPlannedByRoad(const TRuta& route);

// Which of its stops that waypoint is, and back; -1: it is a turn, or there is none.
int StopNumber(const TRuta& route, int waypoint);
int WaypointOfStop(const TRuta& route, int number);

// A change that brings or takes away waypoints of these. Where one is such a route, its way is planned by
// those that it has then. Null ones are passed over.
void ChangeStops(TVisor_VarnoGPS& view, std::initializer_list<TElementoGPS*> lists,
                 const std::function<void()>& change);

// Each is one step of undo. The ends and stops keep what the user has made of them, the route its colour and
// width.
//
// The selected road route is planned anew, unless it is being navigated, or he travels by boat.
void PlanSelectedRouteAgain(TVisor_VarnoGPS& view);
// The way goes over the new place: along the roads where it was planned on them, else straight.
void MoveWaypoint(TVisor_VarnoGPS& view, TRuta& route, int moved, const TPuntoCoord& place);
// The road route is planned by its stops in another order: this one goes past the next one at least. Gives
// what stands for it then; a turn stays. Null: the route isn't planned so.
TElementoGPS* MoveStop(TVisor_VarnoGPS& view, TRuta& route, TElementoGPS& moved, int steps);
// ... or by those that are left. The waypoints come from the last one to the first. False: none was deleted.
bool DeleteStops(TVisor_VarnoGPS& view, TRuta& route, std::span<const int> waypoints);
// The way back along a road route, also one from a file, is planned; it is turned round as it is where the
// way there isn't found again, as it may have been planned for another way of travelling.
void ReverseRoute(TVisor_VarnoGPS& view, TRuta& route);
