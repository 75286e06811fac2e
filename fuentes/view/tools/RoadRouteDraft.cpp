#include "view/tools/RoadRouteDraft.h"

#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/search/TDadesCamiCurt.h"
#include "view/StatusTexts.h"
#include "view/commands/Edits.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"
#include "waypoints/routes/TRuta.h"

namespace {

bool FindWay(TVisor_VarnoGPS& view, const TBaliza& from, const TBaliza& to, TRuta& found,
             DString* failure = nullptr) {
    SetRoadRouteStyle(found);
    TDadesCamiCurt request;
    request.Punto_Inicio = from.Coord, request.Punto_Fin = to.Coord;
    request.Puntos_Detalle = 0;
    request.Ruta = &found;
    if (!BuscaTramoVectorial_Thr(view, request, failure)) return false;
    if (view.idc.alt_server) found.ApoyaSuelo(*view.idc.alt_server, nullptr);
    return true;
}

// What the user has placed stays as it is.
void TakeStop(TBaliza& end, const TBaliza& stop) {
    if (IsTurn(stop)) return;
    std::unique_ptr<TPolilineaCoords> path = std::move(end.Polilinea);
    end = stop;
    end.Polilinea = std::move(path);
}

// The way goes on with the next leg, whose start takes the place of its end.
void AddLeg(TRuta& way, TRuta& leg) {
    const int joint = way.Numero() - 1;
    if (joint < 0) return way.Swap(leg);
    std::unique_ptr<TRutaOnRoad> path = std::exchange(way.roadPath, nullptr);
    way.Elimina(joint);
    while (leg.Numero()) way.Anyade(*leg.Take(0).release(), -1, false);
    if (!path || !leg.roadPath) return;
    path->entries.Elimina(joint);
    path->Devora(*leg.roadPath);
    path->detailedLegs = way.Numero();
    way.roadPath = std::move(path);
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
    const bool arrived = FindWay(view_, draft[0], draft[draft.Numero() - 1], found);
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
    if (!FindWay(view, (*route)[0], (*route)[route->Numero() - 1], found) || !alive) return;
    view.SetObjetoSeleccionado(route, -1, true);  // a selected waypoint goes
    if (ChangeElement(view, *route, [&] { return TakeWay(*route, found), true; }))
        // "The route has been planned anew for this..."
        view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Rutas[22302], true);
}

bool PlanWayBack(TVisor_VarnoGPS& view, TRuta& route) {
    const Mobile* const mobile = SelectedMobile(view);
    const bool isFollowed = mobile && (mobile->Ruta_Nav == &route || mobile->Itinerario == &route);
    if (isFollowed || route.Numero() < 2 ||
        (!route.roadPath && StopsAfter(route, 0) == route.Numero() - 1 && !IsTurn(route[0])))
        return false;
    const RefElemento alive = &route;
    std::vector<TBaliza> stops;
    for (int i = route.Numero() - 1; i >= 0; i = StopFrom(route, i - 1, -1)) stops.push_back(route[i]);
    TRuta back;
    SetRoadRouteStyle(back);
    for (size_t i = 1; i < stops.size(); i++) {
        TRuta leg;
        DString failure;
        const bool found = FindWay(view, stops[i - 1], stops[i], leg, &failure);
        if (!alive || (!found && !failure.strlen())) return true;  // he has cancelled it
        if (!found) return false;
        TakeStop(leg[0], stops[i - 1]), TakeStop(leg[leg.Numero() - 1], stops[i]);
        AddLeg(back, leg);
    }
    view.SetObjetoSeleccionado(&route, -1, true);  // a selected waypoint goes
    ChangeElement(view, route, [&] { return TakeWay(route, back), true; });
    return true;
}
