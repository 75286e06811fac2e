#pragma once
#include "routing/search/Corridor.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TDadesCamiCurt.h"

// Answers one request on the networks that have been chosen: searches in up to three passes with looser rules
// each time, and has the route built. It throws TXErrorRouting.
class TRedMapaCalculos {
public:
    // The request has a route, and both its ends are located on these networks.
    TRedMapaCalculos(TRedMapaRedes& networks, TDadesCamiCurt& request, TMonitorProc& monitor)
        : networks_(networks), request_(request), monitor_(monitor) {}

    // `guide` may be null. `bare`: waypoints only. False without an error text: cancelled.
    bool Calcula_CaminoC(const TRuta* guide, bool bare);

private:
    bool Calcula_Camino_4x(const TRuta* guide, bool bare);
    bool Calcula_Camino(int start, int end, const TRuta* guide);
    void TakeShortCut(int start, int end, TArbolCamino2::Pass pass, const TRuta* guide);
    void SearchAgain(int start, int end, const TArbolCamino2::Pass& pass, bool onlyIfBetter);
    bool Calcula_Camino_Ints(int start, int end, const TArbolCamino2::Pass& pass);
    void Actu_Monitor_Camino_Ints(const TArbolCamino2& search);
    void ListWaysFromEnd();

    TRedMapaRedes& networks_;
    TDadesCamiCurt& request_;
    TMonitorProc& monitor_;
    const RoutingRules rules_;
    bool droppedRoads_ = false;  // the last search did, as they are avoided
};
