#pragma once
#include "routing/search/RoutingWorker.h"

class TAltServer;
class TCjtoCharts;
class TElementoGPS;
class TRuta;

// Details the rest of a route in the background. It blocks the route for writing during each stretch, so who
// reads it meanwhile holds a TThreadBlockElem. All calls are the main thread's. The new legs get their
// heights when they are painted.
class TThreadDetallado : public RoutingWorker {
public:
    TThreadDetallado(TCjtoCharts& maps, TAltServer* = nullptr);
    ~TThreadDetallado() override { Finish(); }

    void Detalla_Ruta(TRuta* route);  // nothing while it is busy
    void Cancel() { StopJob(); }
    void Cancela_Referencias_A(const TElementoGPS* element);

private:
    TCjtoCharts& maps_;
    const TRuta* route_ = nullptr;
};
