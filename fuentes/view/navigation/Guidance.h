#pragma once
#include <functional>
#include <memory>

class TBaliza;
class TDatosMovilMovingMap;
class TElementoGPS;
class TGeoCode;
class TRuta;
class TTrackRutaBase;
class TVisor_VarnoGPS;
struct TPuntoCoord;

// Starting, steering and ending the navigation of the selected mobile. Starting it also starts the GPS.
//
// On the roads a target is reached by a computed route, which is computed anew when the driver leaves it. The
// routes that navigation has made go when it ends; the user's own routes and waypoints are never changed.

// A waypoint of a route or track is reached along that, unless `direct`. `symbol`: the manoeuvre at the end
// of a computed route, 0 the arrival. `silent`: it is one leg of a longer navigation.
void Moving_Map_Goto_Waypoint(TVisor_VarnoGPS& view, TBaliza& waypoint, const TGeoCode* address = nullptr,
                              bool direct = false, int symbol = 0, bool silent = false);
bool Moving_Map_Goto_Geocode(TVisor_VarnoGPS& view, const TGeoCode& address);  // false: it can't be placed
void Moving_Map_Goto_Coords(TVisor_VarnoGPS& view, const TPuntoCoord& place, const char* name);
bool Moving_Map_Goto_Itinerary(TVisor_VarnoGPS& view);
void Click_Command_Popup_MovingMap_Goto_a_El(TVisor_VarnoGPS& view, TElementoGPS* mobile);
// What an element is of the way by road that has been computed.
enum PartOfWay { WAY_NoPart, WAY_Turn, WAY_End };
PartOfWay PartOfRoadAhead(TVisor_VarnoGPS& view, const TElementoGPS* e);
// The user's waypoint that this end of the way stands for; null: none.
TBaliza* StopAtEndOfWay(TVisor_VarnoGPS& view, const TElementoGPS* e);
void MoveDestination(TVisor_VarnoGPS& view, const TPuntoCoord& place);  // its flag was dragged there
// The map goes back to the position and follows it. Without a receiver the user hears what it waits for.
void GuidanceHasBegun(TVisor_VarnoGPS& view);

constexpr int kWhereOneIs = -1;  // on a later leg than the first, or else from the first waypoint on
// From that waypoint on. `byRoad`: on the roads each waypoint is driven to in turn.
bool Ini_Navegacion_Ruta(TVisor_VarnoGPS& view, TTrackRutaBase& line, int waypoint = kWhereOneIs,
                         bool byRoad = true);
void Click_Command_MovingMap_Cancel_Navigation(TVisor_VarnoGPS& view, bool withItinerary = false,
                                               bool stopRecording = false);
void TellGuidanceHasEnded(TVisor_VarnoGPS& view);  // as what led him has gone

// Stops may come, go and change places under way: which one is next, the first one after those behind him.
void KeepStep(TVisor_VarnoGPS& view);
void RecalculaRutaRouting(TVisor_VarnoGPS& view);  // to the same destination
bool IsGuidedByRoad(TVisor_VarnoGPS& view);        // somewhere: the road ahead alone leads nowhere
void Actu_OffRoad_OnRoad(TVisor_VarnoGPS& view);   // the mode has changed: plans again
// `change` sets the mode, the vehicle or how routes are computed. All that depends on them follows.
void ChangeRoutingOptions(TVisor_VarnoGPS& view, const std::function<void()>& change);
// ... and the way that guides him is computed anew; without one, the selected road route is planned anew.
void ChangeWayOfTravelling(TVisor_VarnoGPS& view, const std::function<void()>& change);

void SetHomePosition(TVisor_VarnoGPS& view, const TGeoCode& address, bool confirm);
bool GetHomePosition(TVisor_VarnoGPS& view, TGeoCode& address);

// Into the document, where it needs no saving. `ofNavigation`: it goes when the navigation ends.
TRuta& AddRoadRoute(TVisor_VarnoGPS& view, std::unique_ptr<TRuta> route, const char* name, bool ofNavigation);
// Such a route, until the user has saved it under a name of his own.
bool GoesWithNavigation(TVisor_VarnoGPS& view, const TElementoGPS& e);

bool AwaitsRoads(TVisor_VarnoGPS& view);  // the way is looked for once there is a position

// ---- After each fix
void Actu_Thread_Routing(TVisor_VarnoGPS& view, TDatosMovilMovingMap& mobile);
void Verifica_Objetos_MovingMap(TVisor_VarnoGPS& view);  // drops a target that is gone
void ForgetInGuidance(TVisor_VarnoGPS& view, TElementoGPS* e);
