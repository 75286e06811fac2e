/*
 * Details the legs that a route still lacks, on a worker, one stretch at a time. The loop ends
 * when no leg is left, a stretch fails or the job is stopped. DetailStretch takes its block anew
 * each time and the worker yields in between, so a reader can get its turn.
 */
#include "routing/search/TThreadDetallado.h"

#include "base/TRegistra.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "routing/network/TRedMapaRedes.h"
#include "waypoints/routes/TRuta.h"

namespace {

bool HasMoreToDetail(const TRuta& route) {
    return route.roadPath && route.roadPath->detailedLegs < route.Numero();
}

// The view lays the new legs on the ground when it paints them: heights belong to the main thread.
bool DetailStretch(TRuta& route, TRedMapaRedes& networks, TMonitorProc& monitor) {
    // Held before HasMoreToDetail reads the count, so that the test and the work see the same
    // legs.
    const TThreadBlockElem block(route, true, "ThreadDetallado");
    int upTo = TRedMapaRutas::kNextStretch;
    if (!HasMoreToDetail(route) || !TRedMapaRutas(networks).Detalla_Ruta(route, upTo, &monitor)) return false;
    route.Reset_WptOverRoute();
    return true;
}

}  // namespace

TThreadDetallado::TThreadDetallado(TCjtoCharts& maps, TAltServer*)
    : RoutingWorker("TThreadDetallado"), maps_(maps) {}

void TThreadDetallado::Detalla_Ruta(TRuta* route) {
    if (Busy() || !route || !HasMoreToDetail(*route)) return;
    RegistraComun("Start ThreadDetallado Start");
    route_ = route;
    Begin([route, networks = std::make_shared<TRedMapaRedes>(maps_)](TMonitorProc& progress) {
        RegistraComun("Starting ThreadDetallado");
        while (!progress.HayStop() && DetailStretch(*route, *networks, progress)) std::this_thread::yield();
        RegistraComun("End ThreadDetallado");
        return DString();
    });
}

void TThreadDetallado::Cancela_Referencias_A(const TElementoGPS* element) {
    // The pointer is only compared, never followed.
    if (element == route_) Cancel();
}
