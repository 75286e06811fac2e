#include "view/tools/RoadRouteDraft.h"

#include <algorithm>
#include <set>

#include "canvas/IDC_VarnoGPS.h"
#include "commands/Commands.h"
#include "elements/attachments/TContenedor.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "maps/mapset/TCjtoCharts.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "routing/search/TDadesCamiCurt.h"
#include "view/StatusTexts.h"
#include "view/commands/Edits.h"
#include "view/navigation/LiveParts.h"
#include "view/navigation/RoadRequests.h"
#include "waypoints/WaypointTools.h"
#include "waypoints/routes/TRuta.h"

namespace {

// In the colour and width that `found` has.
bool FindWay(TVisor_VarnoGPS& view, const TBaliza& from, const TBaliza& to, TRuta& found,
             DString* failure = nullptr) {
    TDadesCamiCurt request;
    request.Punto_Inicio = from.Coord, request.Punto_Fin = to.Coord;
    request.Puntos_Detalle = 0;
    request.Ruta = &found;
    if (!BuscaTramoVectorial_Thr(view, request, failure)) return false;
    if (!found.roadPath) TRedMapaRutas::JoinToRoads(found);  // neighbours, or two in one house
    if (view.idc.alt_server) found.ApoyaSuelo(*view.idc.alt_server, nullptr);
    return true;
}

// The names that the program gives to places of a way, each with the one that it has on the way back.
constexpr LanguageText kNames[][2] = {
    {TIdiomaDefGPS::OLC(21), TIdiomaDefGPS::MovingMap(191)},          // "Start", "Destination"
    {TIdiomaDefGPS::MovingMap(211), TIdiomaDefGPS::MovingMap(214)}};  // "Join the road", "Leave the road"

void TurnNameRound(TBaliza& waypoint) {
    for (const auto& [there, back] : kNames)
        if (waypoint.nombre == there.c_str())
            return waypoint.SetSubString(TBaliza::Name, back);
        else if (waypoint.nombre == back.c_str())
            return waypoint.SetSubString(TBaliza::Name, there);
}

// What the program says of a turn: its picture and its words.
void ForgetTurn(TBaliza& waypoint) {
    waypoint.SetSubString(TBaliza::Overlay, "");
    waypoint.SetSubString(TBaliza::Symbol, SymbolOfNewRoutePoints());
    waypoint.Codigo = TBaliza::kPlainCode, waypoint.SubCodigo = 0;
    TContenedor* const attached = waypoint.Contenedor.get();
    if (!attached) return;
    attached->avisos.Vacia();
    for (int i = attached->fitxers.Numero(); i-- > 0;)
        if (IsNavigationSound(attached->fitxers[i].nombre)) attached->fitxers.Elimina(i);
    if (!attached->fitxers.Numero() && !attached->extensiones) waypoint.DeleteContenedor();
}

// The signs of a planned way have none on the map.
void ShowName(TBaliza& waypoint) {
    if (waypoint.Modo.Mostrar == ShowSymbol) waypoint.Modo = TBaliza().Modo;
}

// One that was an end, or a turn, becomes a stop on the way.
void MakeStop(TRuta& route, TBaliza& waypoint) {
    ForgetTurn(waypoint);
    ShowName(waypoint);
    const auto isItsName = [&](const LanguageText& name) { return waypoint.nombre == name.c_str(); };
    if (!std::ranges::any_of(kNames, [&](const auto& pair) { return std::ranges::any_of(pair, isItsName); }))
        return;
    waypoint.nombre = "";
    route.Set_Nombre_porDefecto(waypoint, kRoutePointName);
}

// It stays as the user has made it, but for what the program says of the turn there.
void TakeStop(TBaliza& end, const TBaliza& stop) {
    TBaliza kept = stop;
    if (IsTurn(stop)) {
        ForgetTurn(kept);
        kept.Coord = end.Coord;
        kept.Codigo = end.Codigo;
        SetNavigationSymbolWpt(kept);
        if (!kept.Contenedor && end.Contenedor) *kept.CreateContenedor() = *end.Contenedor;
    }
    std::unique_ptr<TPolilineaCoords> path = std::move(end.Polilinea);
    end = kept;
    end.Polilinea = std::move(path);
}

// The way goes on with the next leg, whose start takes the place of its end.
void AddLeg(TRuta& way, TRuta& leg) {
    const int joint = way.Numero() - 1;
    if (joint < 0) return way.Swap(leg);
    std::unique_ptr<TRutaOnRoad> path = std::exchange(way.roadPath, nullptr);
    way.Elimina(joint);
    while (leg.Numero()) way.Anyade(*leg.Take(0).release(), -1, false);
    path->entries.Elimina(joint);
    path->Devora(*leg.roadPath);
    path->detailedLegs = way.Numero();
    way.roadPath = std::move(path);
}

void TakeStyle(TRuta& route, const TRuta& other) {
    route.color = other.color, route.width = other.width, route.widthMetres = other.widthMetres;
}

// An end of a planned way from which the route goes on is a stop like any other.
std::vector<TBaliza> StopsOf(TRuta& route) {
    std::vector<TBaliza> stops;
    for (int i = 0; route.Existe(i); i = StopFrom(route, i + 1)) {
        stops.push_back(route[i]);
        if (i > 0 && route.Existe(i + 1) && IsTurn(route[i])) MakeStop(route, stops.back());
    }
    return stops;
}

// ... and the one that was moved, which the way has to pass from now on.
std::vector<TBaliza> StopsWith(TRuta& route, int moved, const TPuntoCoord& place) {
    std::vector<TBaliza> stops;
    for (int i = 0; i < route.Numero(); i++) {
        if (i != moved && StopFrom(route, i) != i) continue;
        TBaliza& stop = stops.emplace_back(route[i]);
        if (i != moved) continue;
        stop.Coord = place;
        if (StopFrom(route, i) == i) continue;
        ForgetTurn(stop);
        ShowName(stop);
        stop.nombre = "";
        route.Set_Nombre_porDefecto(stop, kRoutePointName);
    }
    return stops;
}

// In the colour and width that `way` has.
bool FindWayBy(TVisor_VarnoGPS& view, const std::vector<TBaliza>& stops, TRuta& way,
               DString* failure = nullptr) {
    for (size_t i = 1; i < stops.size(); i++) {
        TRuta leg;
        TakeStyle(leg, way);
        if (!FindWay(view, stops[i - 1], stops[i], leg, failure)) return false;
        TakeStop(leg[0], stops[i - 1]), TakeStop(leg[leg.Numero() - 1], stops[i]);
        AddLeg(way, leg);
    }
    return true;
}

// What the user has written at a turn, or attached there, stays with it: one to the same road at the same
// place.
void KeepNotes(const TRuta& route, TRuta& found) {
    constexpr double kSamePlace = 3;
    const auto signOf = [](const TBaliza& turn) {
        const std::string_view picture = turn.GetSubString(TBaliza::Symbol);
        return picture.substr(picture.find_last_of("/\\") + 1);
    };
    const auto roadOf = [](const TBaliza& turn) {
        return turn.Polilinea ? turn.Polilinea->nombre.View() : std::string_view();
    };
    const auto isSame = [&](const TBaliza& old, const TBaliza& turn) {
        return IsTurn(old) && signOf(old) == signOf(turn) &&
               (roadOf(old).empty() || roadOf(old) == roadOf(turn)) &&
               Distancia(old.Coord, turn.Coord) < kSamePlace;
    };
    for (int i = 1; i < found.Numero() - 1; i++) {
        if (StopFrom(found, i) == i) continue;
        TBaliza& turn = found[i];
        for (int k = 1; k < route.Numero() - 1; k++) {
            const TBaliza& old = route[k];
            if (!isSame(old, turn)) continue;
            for (const int text : {TBaliza::Name, TBaliza::Description, TBaliza::Url, TBaliza::LinkText})
                if (*old.GetSubString(text)) turn.SetSubString(text, old.GetSubString(text));
            for (int file = 0; old.Contenedor && file < old.Contenedor->fitxers.Numero(); file++)
                if (const TFitxCont& attached = old.Contenedor->fitxers[file];
                    !IsNavigationSound(attached.nombre))
                    turn.CreateContenedor()->Anyade_Archivo(attached.nombre, attached.comentario,
                                                            attached.tipo_fitx);
            break;
        }
    }
}

void TakeWay(TRuta& route, TRuta& found) {
    KeepNotes(route, found);
    route.Swap(found);
    TakeStyle(route, found);
    route.TeModifique();
}

bool IsFollowed(TVisor_VarnoGPS& view, const TRuta* route) {
    const Mobile* const mobile = SelectedMobile(view);
    return mobile && (mobile->Ruta_Nav == route || mobile->Itinerario == route);
}

// Neither the one that is followed, nor by boat.
bool IsPlannedAgain(TVisor_VarnoGPS& view, const TRuta* route) {
    return route && IsPlannedByRoad(*route) && !IsFollowed(view, route) &&
           Config->TiempoReal.Vehicle_Type != VEHICLE_Boat;
}

// In the colour and width that `found` has. False: it stays as it is.
bool PlanAgain(TVisor_VarnoGPS& view, TRuta& route, const std::vector<TBaliza>& stops, TRuta& found,
               bool grouped = false) {
    const RefElemento alive = &route;
    if (stops.size() < 2 || !FindWayBy(view, stops, found) || !alive) return false;
    view.SetObjetoSeleccionado(&route, -1, true);  // a selected waypoint goes
    return ChangeElement(
        view, route, [&] { return TakeWay(route, found), true; }, grouped);
}

double BetweenTurns(const TRuta& route) {
    double metres = 0;
    for (int i = 1; i < route.Numero(); i++) metres += Distancia(route[i - 1].Coord, route[i].Coord);
    return metres;
}

// Done: the way back is planned, or he has cancelled it.
bool PlanWayBack(TVisor_VarnoGPS& view, TRuta& route) {
    constexpr double kSameWay = 0.01;
    std::vector<TBaliza> stops = StopsOf(route);
    if (IsFollowed(view, &route) || route.Numero() < 2 ||
        (!route.roadPath && std::ssize(stops) == route.Numero() && !IsTurn(route[0])))
        return false;
    const RefElemento alive = &route;
    const double length = BetweenTurns(route);
    TRuta there, back;
    TakeStyle(back, route);
    DString failure;
    // For whom it was planned isn't known, and a walk is no drive.
    if (stops.size() == 2) {
        if (!FindWayBy(view, stops, there, &failure)) return !alive || !failure.strlen();
        if (!alive) return true;
        if (std::abs(BetweenTurns(there) - length) > kSameWay * length) return false;
    }
    std::ranges::reverse(stops);
    TurnNameRound(stops.front()), TurnNameRound(stops.back());
    if (!FindWayBy(view, stops, back, &failure)) return !alive || !failure.strlen();
    if (!alive) return true;
    view.SetObjetoSeleccionado(&route, -1, true);  // a selected waypoint goes
    ChangeElement(view, route, [&] { return TakeWay(route, back), true; });
    return true;
}

// Notes stay: nothing tells them from signposts.
bool TurnRound(TRuta& route) {
    for (TBaliza& waypoint : route) {
        if (IsTurn(waypoint)) ForgetTurn(waypoint);
        TurnNameRound(waypoint);
    }
    route.Inversion_Total();
    return true;
}

}  // namespace

int StopNumber(const TRuta& route, int waypoint) {
    int number = 0;
    for (int i = 0; route.Existe(i); i = StopFrom(route, i + 1), number++)
        if (i == waypoint) return number;
    return -1;
}

int WaypointOfStop(const TRuta& route, int number) {
    for (int i = 0; route.Existe(i); i = StopFrom(route, i + 1))
        if (!number--) return i;
    return -1;
}

bool IsPlannedByRoad(const TRuta& route) {
    if (route.roadPath) return true;
    bool hasTurns = false;
    for (int i = 0; i < route.Numero(); i++) {
        if (!route[i].Polilinea && route.Existe(i + 1)) return false;
        hasTurns |= IsTurn(route[i]);
    }
    return hasTurns;
}

bool RoadRouteDraft::FindsWay(TRuta& draft, TRuta& found) {
    SetRoadRouteStyle(found);
    TellWayOfTravelling(view_);  // it may be why there is no way
    if (draft.Numero() != 2 || hasOwnStops_ == &draft) return FindWayBy(view_, StopsOf(draft), found);
    if (!FindWay(view_, draft[0], draft[1], found)) return false;
    for (const bool last : {false, true})
        if (const TBaliza& stop = draft[last]; !IsDefaultName(stop.nombre))
            TakeStop(found[last ? found.Numero() - 1 : 0], stop);
    return true;
}

void RoadRouteDraft::End() {
    planned_ = std::exchange(route, {});
    view_.SetObjetoSeleccionado(planned_, -1, true);
    view_.Aborta2();
}

// Without a way it keeps what it had, and waits for another destination.
void RoadRouteDraft::Clicked(TElementoGPS& edited) {
    if (&edited != route) return;
    if (edited.Numero() < 2) return void(hasOwnStops_ = {});
    auto& draft = static_cast<TRuta&>(edited);
    const int clicked = int(view_.selectedPart);
    TRuta found;
    const bool arrived = FindsWay(draft, found);
    if (!route) return;
    if (arrived) {
        End();
        TakeWay(draft, found);
    } else {
        view_.SetObjetoSeleccionado(&draft, std::max(clicked - 1, 0), true);
        draft.Elimina_Baliza(clicked);
        draft.TeModifique();
    }
    view_.Modificado_Objetos(false, &draft);
    view_.Muestra_Lista(&draft);
}

bool RoadRouteDraft::Plans(TElementoGPS& edited) {
    return &edited == route || IsPlannedAgain(view_, dynamic_cast<TRuta*>(&edited));
}

void RoadRouteDraft::StopsAdded(TElementoGPS& edited) {
    auto& changed = static_cast<TRuta&>(edited);
    PlanBy(changed, StopsOf(changed));
}

void RoadRouteDraft::PlanBy(TRuta& changed, const std::vector<TBaliza>& stops) {
    const RefElemento alive = &changed;
    const bool isNew = &changed == route;
    TRuta found;
    TakeStyle(found, changed);
    if (isNew) SetRoadRouteStyle(found), hasOwnStops_ = &changed;
    TellWayOfTravelling(view_);  // it may be why there is no way
    if (PlanAgain(view_, changed, stops, found, true)) {
        if (&changed == route) End();
        view_.Muestra_Lista(&changed);
    } else if (alive && changed.roadPath) {  // it doesn't lead to the new stop
        ChangeElement(
            view_, changed, [&] { return changed.roadPath.reset(), changed.TeModifique(), true; }, true);
    }
}

void ChangeStops(TVisor_VarnoGPS& view, std::initializer_list<TElementoGPS*> lists,
                 const std::function<void()>& change) {
    struct Planned {
        ElementRef<TRuta> route;
        std::set<const TBaliza*> turns;
        int waypoints;
    };
    RoadRouteDraft& draft = view.Tool<RoadRouteDraft>();
    std::vector<Planned> planned;
    for (TElementoGPS* list : lists) {
        if (!list || !draft.Plans(*list)) continue;
        auto& route = static_cast<TRuta&>(*list);
        Planned& before = planned.emplace_back(&route, std::set<const TBaliza*>(), route.Numero());
        for (int i = 0; i < route.Numero(); i++)
            if (StopFrom(route, i) != i) before.turns.insert(&route[i]);
    }
    change();
    for (const auto& [route, turns, before] : planned) {
        if (!route || route->Numero() == before || !route->Numero()) continue;
        std::vector<TBaliza> stops = StopsOf(*route);
        // A turn that has become an end, as the stop beside it went, is none.
        if (turns.contains(&(*route)[route->Numero() - 1])) stops.pop_back();
        if (!stops.empty() && turns.contains(&(*route)[0])) stops.erase(stops.begin());
        draft.PlanBy(*route, stops);
    }
}

void RoadRouteDraft::AfterUndo() {
    TElementoGPS* const start = planned_;
    if (!start || start->Numero() > 1) return;
    view_.Ejecuta_Comanda_Obj(CMD_EditRoute, start);
    route = std::exchange(planned_, {});
}

void PlanSelectedRouteAgain(TVisor_VarnoGPS& view) {
    TElementoGPS* const selected = view.GetObjetoSeleccionado();
    auto* const route = selected ? dynamic_cast<TRuta*>(selected->GetPadreTipo(OBJ_Route)) : nullptr;
    if (!IsPlannedAgain(view, route) || !route->roadPath) return;  // one from a file may be for another day
    TRuta found;
    TakeStyle(found, *route);
    if (PlanAgain(view, *route, StopsOf(*route), found))
        // "The route has been planned anew for this..."
        view.Tool<StatusTexts>().Tell(PtrIdiomaDef->Rutas[22302], true);
}

TElementoGPS* MoveStop(TVisor_VarnoGPS& view, TRuta& route, TElementoGPS& moved, int steps) {
    const int row = route.Indice_Subobjeto(&moved), from = StopNumber(route, row), back = steps > 0 ? -1 : 1;
    if (!IsPlannedAgain(view, &route) || !steps || !route.Existe(row + steps)) return nullptr;
    if (from < 0) return &moved;
    int to = StopNumber(route, StopFrom(route, row + steps, back));
    if (to == from) to -= back;
    std::vector<TBaliza> stops = StopsOf(route);
    const TBaliza stop = stops[size_t(from)];
    stops.erase(stops.begin() + from);
    stops.insert(stops.begin() + to, stop);
    for (size_t i = 1; i + 1 < stops.size(); i++)
        if (IsTurn(stops[i])) MakeStop(route, stops[i]);  // it was an end
    TRuta found;
    TakeStyle(found, route);
    if (!PlanAgain(view, route, stops, found)) return &moved;
    return &route[WaypointOfStop(route, to)];
}

bool DeleteStops(TVisor_VarnoGPS& view, TRuta& route, std::span<const int> waypoints) {
    if (!IsPlannedAgain(view, &route)) return false;
    std::vector<TBaliza> stops = StopsOf(route);
    const size_t before = stops.size();
    for (const int waypoint : waypoints)
        if (const int stop = StopNumber(route, waypoint); stop >= 0) stops.erase(stops.begin() + stop);
    if (stops.empty() || stops.size() == before) return false;
    TRuta found;
    TakeStyle(found, route);
    if (stops.size() > 1) return PlanAgain(view, route, stops, found);
    found.Anyade() = stops[0];
    view.Tool<RoadRouteDraft>().route = &route;  // the next stop is reached along the roads, too
    return ChangeElement(view, route, [&] { return TakeWay(route, found), true; });
}

void MoveWaypoint(TVisor_VarnoGPS& view, TRuta& route, int moved, const TPuntoCoord& place) {
    const RefElemento alive = &route;
    TPuntoCoord to = place;
    const bool byRoad = IsPlannedByRoad(route);
    if (byRoad && IsFollowed(view, &route))  // it stays one until it is computed again
        return void(
            ChangeElement(view, route[moved], [&] { return route[moved].Desplaza_a(to, -1, DESPL_Normal); }));
    TRuta found;
    TakeStyle(found, route);
    DString failure;
    const bool planned = byRoad && FindWayBy(view, StopsWith(route, moved, place), found, &failure);
    if (!alive) return;
    if (planned) view.SetObjetoSeleccionado(&route, -1, true);  // a selected waypoint goes
    ChangeElement(view, route, [&] {
        long long index = moved;
        planned ? TakeWay(route, found) : route.Click_Crecer_Ruta(view.idc, index, place, nullptr, true);
        return true;
    });
}

void ReverseRoute(TVisor_VarnoGPS& view, TRuta& route) {
    if (!PlanWayBack(view, route)) ChangeElement(view, route, [&] { return TurnRound(route); });
}
