#pragma once
#include <memory>

#include "routing/search/RoutingWorker.h"

class TAltServer;
class TCjtoCharts;
class TElementoGPS;
class TListaGeoCodes;
class TRuta;
struct TPuntoCoord;

// Computes the navigated route anew while the map goes on moving. All calls are the main thread's.
//
// The worker fills a route of its own; the navigated one changes only in Actu_Ruta. Headings are radians,
// negative for none. `heights` may be null.
class TThreadRouting : public RoutingWorker {
public:
    TThreadRouting(TCjtoCharts& maps, TAltServer* heights);
    ~TThreadRouting() override;

    // From the position to the route's end; a virtual route follows the road ahead. False: refused, as it is
    // busy, a route waits to be fetched, or this one leads nowhere.
    bool Recalcula_Ruta(TRuta& route, const TPuntoCoord& position, float heading);
    TRuta* Actu_Ruta();  // the route that was asked for, now with its new way; null: none is ready
    // Its addresses get their distances and times from the position, later, on the main thread.
    void Calcula_Itinerario(TListaGeoCodes& itinerary, const TPuntoCoord& position, double heading);
    void Cancel();
    void Cancela_Referencias_A(const TElementoGPS* element);

    std::function<void(int count)> onRecalculation;  // for the journey log; the first one is 0

private:
    bool HasResult() const override { return ready_; }
    void NoteRefusal(const TRuta& route);

    TCjtoCharts& maps_;
    TAltServer* heights_;
    TRuta* target_ = nullptr;
    std::unique_ptr<TRuta> work_;  // the worker's while it is busy
    std::atomic<bool> ready_ = false;
    int refusals_ = 0;
    static inline int nrecalculations = 0;
};
