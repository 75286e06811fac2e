#include "view/tools/RoadRouteDraft.h"

#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "routing/search/TDadesCamiCurt.h"
#include "view/StatusTexts.h"
#include "view/commands/Edits.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"
#include "waypoints/routes/TRuta.h"

namespace {

// From the first waypoint of `ends` to its last.
bool FindWay(TVisor_VarnoGPS& view, TRuta& ends, TRuta& found) {
    SetRoadRouteStyle(found);
    TDadesCamiCurt request;
    request.Punto_Inicio = ends[0].Coord, request.Punto_Fin = ends[ends.Numero() - 1].Coord;
    request.Puntos_Detalle = 0;
    request.Ruta = &found;
    if (!BuscaTramoVectorial_Thr(view, request)) return false;
    if (view.idc.alt_server) found.ApoyaSuelo(*view.idc.alt_server, nullptr);
    return true;
}

void TakeWay(TRuta& route, TRuta& found) {
    route.Swap(found);
    route.color = found.color, route.width = found.width, route.widthMetres = found.widthMetres;
    route.TeModifique();
}

}  // namespace

// Without a way it keeps its start, and waits for another destination.
void RoadRouteDraft::WaypointAdded(TElementoGPS& edited) {
    if (&edited != route || edited.Numero() < 2) return;
    auto& draft = static_cast<TRuta&>(edited);
    TRuta found;
    TellWayOfTravelling(view_);  // it may be why there is no way
    const bool arrived = FindWay(view_, draft, found);
    if (!route) return;
    view_.SetObjetoSeleccionado(&draft, arrived ? -1 : 0, true);
    if (arrived) {
        planned_ = std::exchange(route, {});
        view_.Aborta2();
        TakeWay(draft, found);
    } else {
        draft.Elimina_Baliza(draft.Numero() - 1);
        draft.TeModifique();
    }
    view_.Modificado_Objetos(false, &draft);
    view_.Muestra_Lista(&draft);
}

void RoadRouteDraft::AfterUndo() {
    TElementoGPS* const start = planned_;
    if (!start || start->Numero() != 1) return;
    view_.Ejecuta_Comanda_Obj(CMD_EditRoute, start);
    route = std::exchange(planned_, {});
}

void PlanSelectedRouteAgain(TVisor_VarnoGPS& view) {
    TElementoGPS* const selected = view.GetObjetoSeleccionado();
    const RefElemento alive = selected ? selected->GetPadreTipo(OBJ_Route) : nullptr;
    auto* const route = dynamic_cast<TRuta*>(static_cast<TElementoGPS*>(alive));
    const Mobile* const mobile = SelectedMobile(view);
    if (!route || !route->roadPath || route->Numero() < 2 || (mobile && mobile->Ruta_Nav == route)) return;
    TRuta found;
    if (!FindWay(view, *route, found) || !alive) return;
    view.SetObjetoSeleccionado(route, -1, true);  // a selected waypoint goes
    if (ChangeElement(view, *route, [&] { return TakeWay(*route, found), true; }))
        // "The route has been planned anew for this..."
        view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Rutas[22302], true);
}
