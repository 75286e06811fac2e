#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

class TElementoGPS;
class TGeoCode;
class TMonitorProc;
class TRuta;
class TVisor_VarnoGPS;
struct TDadesCamiCurt;
struct TPuntoCoord;

// What the map view asks of the road maps. Searches run behind the wait window, and tell their failures.
// None of them touches a navigation that is under way.

// Fills the route, of which `detailed` legs get their lines at once. The addresses come back with the places
// that were used. `symbol`: the manoeuvre at its end, 0 the arrival. `retry`: restricted roads may be tried.
// `failure` gets why there is none instead of the user; it stays empty when he cancelled. `asks`: such roads
// are taken only if he says yes.
bool Crea_Ruta_Routing(TVisor_VarnoGPS& view, TGeoCode& from, TGeoCode& to, TRuta& route, int detailed,
                       int symbol = 0, bool retry = true, bool show = false, DString* failure = nullptr,
                       bool asks = true);
bool BuscaTramoVectorial_Thr(TVisor_VarnoGPS& view, TDadesCamiCurt& request, DString* failure = nullptr);
bool Crea_Ruta_Directa(const TPuntoCoord& from, const TPuntoCoord& to, TRuta& route);
bool Verifica_Ruta_Routing(TVisor_VarnoGPS& view, TRuta& route, float heading);  // it would be found again
void SetRoadRouteStyle(TRuta& route);
void TellWayOfTravelling(TVisor_VarnoGPS& view);  // of what is planned: by car no way keeps to the paths

// A new route of the document, which is shown, or else driven by the simulator. Null: there is no way.
TRuta* CreaRutaOnRoadVer(TVisor_VarnoGPS& view, TGeoCode& from, TGeoCode& to, bool show, bool retry,
                         bool recompute);
bool GetLastSimulateGeocodes(TGeoCode& from, TGeoCode& to);
void StartSimutedRouteAnimation(TVisor_VarnoGPS& view, TRuta& route);

bool ReCalcula_Coord_Geocode(TVisor_VarnoGPS& view, TGeoCode& address);  // false: it has no place

// Makes sure that a map with that content is open: the named one, or the best at the position.
enum RoadMapContent : int {
    CONTENT_Roads = 0,
    CONTENT_Pois = 2,
    CONTENT_Addresses = 3,
    CONTENT_PoiIndex = 4
};
bool Carga_Mapa_Vectorial_Routing(TVisor_VarnoGPS& view, bool tellFailure, RoadMapContent content,
                                  const char* mapName = nullptr);

// ---- Points of interest (PointsOfInterest.cpp)
enum PoiCentre : int { AROUND_Position = 0, AROUND_Destination = 1, AROUND_Address = 2 };
enum PoiSearchFlags : int { POIS_WithoutWindow = 0x04, POIS_OnlyOfMaps = 0x20 };

// Without a category, the categories that there are, as elements; else its points, as addresses.
bool GetProximityPOIS(TVisor_VarnoGPS& view, int flags, TElementoGPS* category, PoiCentre centre,
                      const TGeoCode* address, const char* mapName, VectorP<TElementoGPS>& elements,
                      VectorP<TGeoCode>& addresses);
void Actu_POIS_enRuta(TVisor_VarnoGPS& view);  // looks for the next speed camera, and others, along the route
