/*
 * Computes a new way for a route on a worker and hands it over on the main thread. Recalcula_Ruta
 * makes a new route in work_ for the job to fill, ready_ tells that it is filled, and Actu_Ruta
 * swaps it into target_ and clears both for the next request. Until it is fetched or cancelled,
 * further recalculations are refused. Itineraries use the same worker but data of their own, which
 * a separate call writes into their list.
 */
#include "routing/search/TThreadRouting.h"

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "elements/lifetime/RefElemento.h"
#include "geocoding/TListaGeoCodes.h"
#include "routing/network/TRedMapaRedes.h"
#include "routing/search/RouteRequests.h"
#include "waypoints/routes/TRuta.h"

TThreadRouting::TThreadRouting(TCjtoCharts& maps, TAltServer* heights)
    : RoutingWorker("TThreadRouting"), maps_(maps), heights_(heights) {}

TThreadRouting::~TThreadRouting() { Finish(); }

void TThreadRouting::NoteRefusal(const TRuta& route) {
    constexpr int kFirstLogged = 20, kLoggedEvery = 10, kLastLogged = 190;
    // Logs refusals 20, 30 and so on up to 190, so a route that is asked for again and again can't
    // fill the log.
    if (++refusals_ < kFirstLogged || refusals_ > kLastLogged || refusals_ % kLoggedEvery) return;
    RegistraComun(DString("skip ThreadRouting ")
                  << Busy() << "," << (target_ != nullptr) << "," << ready_.load() << "," << route.Numero());
}

bool TThreadRouting::Recalcula_Ruta(TRuta& route, const TPuntoCoord& position, float heading) {
    // One waypoint is enough with route_flag, as the position then serves as the end too;
    // otherwise two are needed.
    if (Busy() || ready_ || route.Numero() < (route.route_flag ? 1 : 2)) return NoteRefusal(route), false;
    RegistraComun("Start ThreadRouting Recalc (event)");
    refusals_ = 0;
    target_ = &route;
    work_ = std::make_unique<TRuta>();
    work_->nombre = route.nombre;
    work_->color = route.color, work_->width = route.width, work_->widthMetres = route.widthMetres;
    work_->route_flag = route.route_flag;

    const auto request = std::make_shared<TDadesCamiCurt>();
    const TBaliza& end = route[route.Numero() - 1];
    request->Punto_Inicio = position, request->Rumbo_Inicio = heading;
    request->Punto_Fin = route.route_flag ? position : end.Coord;
    request->Simbolo_Wpts = end.Codigo == TBaliza::kPlainCode ? 0 : end.Codigo;
    request->Ruta = work_.get();
    if (onRecalculation) onRecalculation(nrecalculations);
    nrecalculations++;
    Begin([this, request, networks = std::make_shared<TRedMapaRedes>(maps_)](TMonitorProc& progress) {
        RegistraComun("Thread Starting ThreadRouting Recalc");
        request->Monitor = &progress;
        ready_ = FindRoute(*networks, *request);
        if (!ready_ && !progress.HayStop()) RegistraComun(DString("Error Routing: ") << request->Texto_Error);
        RegistraComun("Thread End ThreadRouting Recalc");
        return request->Texto_Error;
    });
    return true;
}

TRuta* TThreadRouting::Actu_Ruta() {
    // Busy is asked first: while the worker runs, ready_ must stay untaken.
    if (Busy() || !ready_.exchange(false)) return nullptr;
    if (int pending = 0; heights_) work_->ApoyaSuelo(*heights_, &pending);
    target_->Swap(*work_);
    target_->groundDue = work_->groundDue;
    work_ = nullptr;
    return std::exchange(target_, nullptr);
}

// A newer list replaces the one that is being computed; a recalculation is asked for again by itself.
void TThreadRouting::Calcula_Itinerario(TListaGeoCodes& list, const TPuntoCoord& position, double heading) {
    StopJob();
    RegistraComun("Start ThreadRouting Calcula_Itinerario (event)");
    const auto itinerary = std::make_shared<Itinerary>(list, position, float(heading));
    // The list may be gone by the time this runs; then the reference gives null and the result is
    // dropped.
    const auto handOver = [itinerary, known = RefElemento(&list)] {
        if (auto* list = static_cast<TListaGeoCodes*>(static_cast<TElementoGPS*>(known)))
            itinerary->WriteInto(*list);
    };
    Begin([itinerary, handOver, networks = std::make_shared<TRedMapaRedes>(maps_)](TMonitorProc& progress) {
        RegistraComun("Thread Starting ThreadRouting Calcula_Itinerario");
        itinerary->Compute(*networks, &progress);
        TProcesosLentosCB::Publish ? TProcesosLentosCB::Publish(handOver) : handOver();
        RegistraComun("Thread End ThreadRouting Calcula_Itinerario");
        return DString();
    });
}

void TThreadRouting::Cancel() {
    // The worker has to be stopped first, as it fills work_ and sets ready_.
    StopJob();
    ready_ = false;
    target_ = nullptr;
    work_ = nullptr;
}

void TThreadRouting::Cancela_Referencias_A(const TElementoGPS* element) {
    // Without the test for null, a null element would match an empty target_ and cancel an
    // itinerary.
    if (element && (element == target_ || element == work_.get())) Cancel();
}
