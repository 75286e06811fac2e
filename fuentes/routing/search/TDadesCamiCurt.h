#pragma once
#include <memory>

#include "base/DString.h"
#include "routing/network/NetworkRecords.h"

class TAlternativasRuta;
class TMonitorProc;
class TRedesMapa;
class TRuta;

// The bits of the setting "Params_Shortest_Route". A road that isn't wanted is avoided, not forbidden.
enum RoutingOption : int {
    ROUTE_Tolls = 1,
    ROUTE_Highways = 2,
    ROUTE_Ferries = 4,
    ROUTE_OnFoot = 8,  // footpaths are wanted, and the heading doesn't count
    ROUTE_Backroads = 16,
    ROUTE_AgainstOneWay = 32,
};

// Where a place meets a road network.
struct TLocalizedRedNodoCarret {
    TRedesMapa* networks = nullptr;  // null: nowhere
    int node = kNoNode;              // kNoNode: on a link
    TCarretPunt onRoad;
};

// What a search did. Times are milliseconds.
struct TDadesTempsCamiCurt {
    int failedPasses = 0;
    int withoutGuide = 0;  // 1: the fast network's route didn't help
    int preparing = 0, searching = 0, writingPath = 0, makingWaypoints = 0, detailing = 0;
    int settledNodes = 0;
};

// A request for a route along the roads, and its result: see TCjtoCharts::BuscaTramoVectorial. What it points
// to is the caller's.
struct TDadesCamiCurt {
    static constexpr float kNoHeading = -1;

    TDadesCamiCurt();
    ~TDadesCamiCurt();

    // ---- What is asked ----
    TPuntoCoord Punto_Inicio, Punto_Fin;
    float Rumbo_Inicio = kNoHeading;  // radians
    float Distancia_Max_Via = 40;     // metres: an end farther from the road gets a straight leg
    int Puntos_Detalle = 20;          // the legs that are detailed at once; 0: all
    int Simbolo_Wpts = 0;             // of the last waypoint, a TEnumSymbolsNav; 0: the usual one
    int Reintentar = -1;              // 0: no second try with looser rules
    TMonitorProc* Monitor = nullptr;
    TRuta* Ruta = nullptr;                      // null: only its length and time count; it becomes `ownRoute`
    TAlternativasRuta* Alternativas = nullptr;  // gets the ways on from the end

    // ---- What comes of it ----
    DString Texto_Error;
    int Restriccion = 0;        // not 0: near its end it uses roads that are to be avoided
    bool onFootpaths = false;   // some of the way
    bool offFootpaths = false;  // it was sought without them, but for those that the ends lie on
    TLocalizedRedNodoCarret Localizado_Inicio, Localizado_Fin;
    TPuntoCoord Inicio_En_Via, Fin_En_Via;
    bool onRoad = false, endsOffRoad = false;
    TDadesTempsCamiCurt Tiempos;
    std::unique_ptr<TRuta> ownRoute;
};
