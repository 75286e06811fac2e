#pragma once
#include "routing/search/TArbolCamino2.h"

class TAlternativasRuta;
class TBaliza;
class TMonitorProc;
class TRedMapaRedes;
class TRuta;
struct TDadesCamiCurt;
struct TPuntoCoord;

// Turns a path of nodes into a route that can be navigated: waypoints, the shapes and names of its roads,
// and instructions with their pictures, words and arrows.
//
// A route is detailed stretch by stretch, up to `roadPath->detailedLegs`; waypoints that turn out to need no
// instruction are deleted then. It is made for one job: `TRedMapaRutas(maps.GetRedes())` on the main thread,
// which never waits for a search. Who shares the route blocks it meanwhile.
class TRedMapaRutas {
public:
    static constexpr int kNextStretch = -1;
    static constexpr float kWaypointRadius = 0.001f;  // metres: they are passed, not reached

    explicit TRedMapaRutas(TRedMapaRedes& networks);

    // Up to that waypoint, or kNextStretch; `upTo` then names the last one covered. False: cancelled, the
    // route's map isn't open or is damaged, or it has no road path. The monitor may be null.
    bool Detalla_Ruta(TRuta& route, int& upTo, TMonitorProc* monitor);

    // ---- For the search, whose networks are chosen and in use ----
    bool Crea_Polilinea_Camino(TDadesCamiCurt& request, bool bare);  // bare: waypoints only. False: cancelled
    // Goes on from the route's last node along the road ahead, for `count` links at least.
    bool Crea_Ruta_Virtual(TRuta& route, int count, float heading, TMonitorProc* monitor);
    static TBaliza& AddWaypoint(TRuta& route, const TPuntoCoord& place, const char* name, int symbol);
    static void CreaRutaOffRoad(const TPuntoCoord& from, const TPuntoCoord& to, int endSymbol, TRuta& route);
    static void JoinToRoads(TRuta& offRoad);  // such a way may be a leg of a road route
    // -1: none
    static int Decidir_Alternativa(const TAlternativasRuta& ways, float heading, const char* name);

private:
    void Crea_Wpts_Ruta(TDadesCamiCurt& request);
    bool DetailUpTo(TRuta& route, int& upTo, TMonitorProc* monitor);
    bool DetailLeg(TRuta& route, int from);

    TRedMapaRedes& networks_;
    const RoutingRules rules_;
};
