/*
 * Works out the turns of a road route piecewise: a stretch ahead of the mobile or the whole route
 * at once, through one shared helper, or the remainder on a background thread. The count
 * `detailedLegs` in the route's road path tells how far this has come, and calls that find nothing
 * left to do return early. After a synchronous step the helper also renews what depends on the
 * changed line, such as the waypoints over the route and the base image.
 */
#include "view/navigation/RouteDetail.h"

#include "base/TRegistra.h"
#include "canvas/IDC_VarnoGPS.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "routing/search/TArbolCamino2.h"
#include "routing/search/TThreadDetallado.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kDetailedAhead = 10, kLeastDetailedAhead = 5;  // legs
constexpr unsigned kSlowDetailMs = 2000;

bool Detail(TVisor_VarnoGPS& view, TRuta& route, int upTo) {
    const unsigned start = GetTickCountAdv();
    const bool detailed = TRedMapaRutas(view.Datos().Mapas().GetRedes()).Detalla_Ruta(route, upTo, nullptr);
    if (Mobile* const mobile = SelectedMobile(view); mobile && mobile->Ruta_Nav == &route)
        mobile->StayOnLeg();  // after a gap he may be beyond waypoints that have gone
    // The mobile's leg is checked even when detailing fails, but nothing else is renewed then.
    if (!detailed) return false;
    if (view.idc.alt_server) route.ApoyaSuelo(*view.idc.alt_server, nullptr);
    route.Reset_WptOverRoute();
    Verifica_Objetos_MovingMap(view);
    view.idc.base_image_old = true;
    if (const unsigned ms = GetTickCountAdv() - start; ms > kSlowDetailMs)
        RegistraComun(DString("Slow OnRoadRoute detail dt=") << ms);
    return true;
}

}  // namespace

void DetailAhead(TVisor_VarnoGPS& view, const Mobile& mobile, TRuta& route) {
    const int last = route.Numero() - 1, here = std::max(int(mobile.Indice_Ruta), 0),
              done = route.roadPath->detailedLegs;
    // With 40 as last leg, here = 3, done = 6 and nothing further in sight, 6 < 3 + 5 holds and
    // the legs up to 6 + 10 = 16 are requested. If 16 are then done, the next step waits until
    // here = 12, so the work comes in blocks and not at every leg.
    if (done < last && done < std::max(route.roadPath->lastVisibleLeg, here + kLeastDetailedAhead))
        Detail(view, route, std::min(std::max(here, done) + kDetailedAhead, last));
}

void Start_Thread_Detallado(TVisor_VarnoGPS& view, TRuta& route) {
    if (!route.roadPath || route.Numero() <= route.roadPath->detailedLegs) return;
    std::unique_ptr<TThreadDetallado>& thread = view.Datos().Mapas().detailThread;
    // Made at the first need and kept with the maps, so later routes use the same thread.
    if (!thread) thread = std::make_unique<TThreadDetallado>(view.Datos().Mapas());
    thread->Detalla_Ruta(&route);
}

void DetailWhole(TVisor_VarnoGPS& view, TElementoGPS& e) {
    TRuta* const route = dynamic_cast<TRuta*>(&e);
    if (route && route->roadPath && route->roadPath->detailedLegs < route->Numero() &&
        Detail(view, *route, route->Numero() - 1))
        view.Datos_Modificados(route);
}

void Stop_Thread_Detallado(TVisor_VarnoGPS& view) {
    if (TThreadDetallado* thread = view.Datos().Mapas().detailThread.get()) thread->Cancel();
}
