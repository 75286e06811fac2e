/*
 * Turns two addresses into a road route, checks whether a route still comes out the same, and
 * starts simulated drives. Addresses are first resolved to coordinates; then a slow process
 * searches the vector maps and fills a separate route, which replaces the caller's only on
 * success. A simulation stores its addresses for the next time, and then either shows the route or
 * plays it as if it were being driven. The last function opens a suitable map when none is loaded
 * for the search.
 */
#include "view/navigation/RoadRequests.h"

#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "document/collections/TVecRutas.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/search/TDadesCamiCurt.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/PlayCommands.h"
#include "view/navigation/Guidance.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/LiveParts.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr int kRouteWidth = 5;
constexpr float kRouteWidthMetres = 8;
constexpr int kDetailedForSimulation = 1000, kDetailedForCheck = 3000;

// Carries the search into the slow process and its outcome back. It refers to objects of the
// caller, so these must outlive the process. Cancelling has a field of its own, because the search
// returns false for it as for a route that wasn't found.
struct TDatos_func_BuscaTramoVectorial {
    TCjtoCharts& maps;
    TDadesCamiCurt& request;
    bool cancelled = false;
};

bool func_BuscaTramoVectorial(void* data, DString& error, TMonitorProc* monitor) {
    auto& job = *static_cast<TDatos_func_BuscaTramoVectorial*>(data);
    // The monitor is lent for the search alone. It is taken out again below, since the request
    // lives on after the process that owns the monitor.
    job.request.Monitor = monitor;
    const bool found = job.maps.BuscaTramoVectorial(job.request);
    job.request.Monitor = nullptr;
    job.cancelled = monitor && monitor->HayStop();
    error = job.request.Texto_Error;
    return found;
}

// A position has to be filled in and also plausible; coordinates that are merely present don't
// count.
bool IsPlaced(const TGeoCode& address) {
    return address.position.Rellenado() && address.position.Verifica_NoAberrante();
}

// The named map, which is opened when the index knows it. `known` false: it doesn't.
TMapa* NamedMap(TVisor_VarnoGPS& view, const char* name, bool& known) {
    TCjtoCharts& maps = view.Datos().Mapas();
    if (TMapa* open = maps.Busca_Mapa_nomfitx(name)) return open;
    // For these names the index isn't asked. `known` keeps the caller's true, so
    // Carga_Mapa_Vectorial_Routing goes on and looks for a map by place.
    if (std::strstr(name, "/routingmap")) return nullptr;
    TStringNomFitx file = name;
    known = maps.mapIndex->Busca_Mapa_ConNombre(file);
    // The result is null if the file can't be opened as a map, while `known` stays true: the
    // caller can tell that from a name the index doesn't have.
    return known ? dynamic_cast<TMapa*>(view.Abre_Archivo_noThread(file, nullptr, "/automaps")) : nullptr;
}

}  // namespace

void SetRoadRouteStyle(TRuta& route) {
    route.width = kRouteWidth;
    route.widthMetres = kRouteWidthMetres;
    route.SetColor(uint32_t(int(Config->Colores.Color_Routing)));
}

void TellWayOfTravelling(TVisor_VarnoGPS& view) {
    constexpr std::pair<VehicleType, TComandasVarnoGPS> kWays[] = {{VEHICLE_Foot, CMD_OnFoot},
                                                                   {VEHICLE_Bicycle, CMD_ByBicycle},
                                                                   {VEHICLE_Car, CMD_ByCar},
                                                                   {VEHICLE_Boat, CMD_ByBoat}};
    StatusTexts& status = view.Tool<StatusTexts>();
    DString now;
    // The four texts are withdrawn before the current one is told, so switching quickly from one
    // to the next doesn't leave several standing. The text is rebuilt in the same way each time,
    // as Withdraw needs the one that was told.
    for (const auto& [vehicle, command] : kWays) {
        DString text;
        NomComanda(command, text);
        text = DString(PtrIdiomaDef->Opciones[316]) << ": " << text;  // "Way of travelling"
        status.Withdraw(text);
        if (Config->TiempoReal.Vehicle_Type == vehicle) now = text;
    }
    status.Tell(now, true);
}

// There are three ways to fail: a cancelled search says nothing, a caller who passes `failure`
// gets the text, and otherwise a message shows it. As cancelling leaves `failure` untouched, an
// empty string stays empty then.
bool BuscaTramoVectorial_Thr(TVisor_VarnoGPS& view, TDadesCamiCurt& request, DString* failure) {
    const auto& texts = PtrIdiomaDef->MovingMap;
    TDatos_func_BuscaTramoVectorial job{view.Datos().Mapas(), request};
    DString error;
    // "Computing the route..."
    if (Ejecuta_Proceso_Lento(func_BuscaTramoVectorial, &job, error, texts[128], PtrIdiomaDef->ProgramName()))
        return true;
    if (job.cancelled) return false;
    if (!error.strlen()) error = texts[192];  // "No route was found."
    failure ? void(*failure = error) : void(ShowMessage(error, MB_Error));
    return false;
}

bool Crea_Ruta_Routing(TVisor_VarnoGPS& view, TGeoCode& from, TGeoCode& to, TRuta& route, int detailed,
                       int symbol, bool retry, bool show, DString* failure, bool asks) {
    const auto& texts = PtrIdiomaDef->MovingMap;
    // Works on copies, so that the caller's addresses stay as they were if the search fails or the
    // user declines.
    TGeoCode ends[] = {from, to};
    bool placed = true;
    // The &= has no short circuit: the second address is resolved even if the first has failed.
    // Ends with route_end_flag are looked up again, the others just need a usable position.
    for (TGeoCode& end : ends)
        placed &= end.route_end_flag ? ReCalcula_Coord_Geocode(view, end) : IsPlaced(end);
    view.Datos().Mapas().ClearGeocodeCache();
    if (!placed) return ShowMessage(texts[172], MB_Error), false;  // "The address wasn't found."

    TRuta found;  // nobody paints it while the worker fills it
    SetRoadRouteStyle(found);
    TDadesCamiCurt request;
    request.Punto_Inicio = ends[0].position, request.Punto_Fin = ends[1].position;
    // A bearing comes in degrees and is converted to the program's angle: 45 becomes half of
    // kRightAngle. A negative one means that no direction is known, and the request keeps its
    // default.
    if (from.bearing >= 0) request.Rumbo_Inicio = float(from.bearing / 90 * kRightAngle);
    request.Ruta = &found;
    request.Simbolo_Wpts = symbol;
    request.Puntos_Detalle = detailed;
    request.Reintentar = retry ? -1 : 0;
    // "The route uses roads that are restricted..."
    if (!BuscaTramoVectorial_Thr(view, request, failure) ||
        (asks && request.Restriccion && !AskYesNo(texts[164])))
        return false;

    // From here on nothing can fail, so the caller's objects are changed only now.
    from = ends[0], to = ends[1];
    // Has to come before the swap, while the route still has the points that the moving map may be
    // using.
    ForgetInMovingMap(view, &route);
    route.Swap(found);
    SetRoadRouteStyle(route);
    if (view.idc.alt_server) route.ApoyaSuelo(*view.idc.alt_server, nullptr);
    // Only a route that the view already knows can be selected; one that the caller still holds by
    // itself is passed over.
    if (show && Config->Rutas.Show_Route_Overview && view.Verifica_Objeto(&route))
        view.SetObjetoSeleccionado(&route, -1, true);
    return true;
}

bool Crea_Ruta_Directa(const TPuntoCoord& from, const TPuntoCoord& to, TRuta& route) {
    // Without a destination the route is left untouched. A missing start is replaced by the
    // destination, so the result still has two points.
    if (!to.Rellenado()) return false;
    route.Vacia();
    SetRoadRouteStyle(route);
    route.Anyade_coord(from.Rellenado() ? from : to, "");
    route.Anyade_coord(to, "");
    return true;
}

// Computes the route anew between its first and last point and compares the two point by point.
// False can also mean that the search failed or was cancelled, not just that the way has changed.
bool Verifica_Ruta_Routing(TVisor_VarnoGPS& view, TRuta& route, float heading) {
    constexpr double kSamePlace = 1;
    if (route.Numero() < 2) return false;
    TGeoCode from, to;
    from.position = route[0].Coord, to.position = route[route.Numero() - 1].Coord;
    // The reverse of the conversion in Crea_Ruta_Routing: one kRightAngle becomes 90 degrees, and
    // a negative heading leaves the bearing alone.
    if (heading >= 0) from.bearing = float(heading / kRightAngle * 90);
    TRuta fresh;
    if (!Crea_Ruta_Routing(view, from, to, fresh, kDetailedForCheck) || fresh.Numero() != route.Numero())
        return false;
    // The numbers of points are equal by now, so one index serves both routes. A point may have
    // moved by no more than kSamePlace, and its symbol must be the same.
    for (int i = 0; i < route.Numero(); i++)
        if (Distancia(route[i].Coord, fresh[i].Coord) > kSamePlace ||
            std::strcmp(route[i].GetSubString(TBaliza::Symbol), fresh[i].GetSubString(TBaliza::Symbol)))
            return false;
    return true;
}

// ---- Simulated drives

TRuta* CreaRutaOnRoadVer(TVisor_VarnoGPS& view, TGeoCode& from, TGeoCode& to, bool show, bool retry,
                         bool recompute) {
    Click_Command_Vuelos_Stop(view);
    from.route_end_flag = to.route_end_flag = recompute;
    // A simulated drive starts from standstill, so a heading left in the address mustn't influence
    // the search.
    from.bearing = -1;
    auto made = std::make_unique<TRuta>();
    const bool found = Crea_Ruta_Routing(view, from, to, *made, kDetailedForSimulation, 0, retry);

    // Stored before the result is looked at: even after a failed search GetLastSimulateGeocodes
    // can offer the same addresses again.
    DString start, end;
    from.Guarda_Str_wptg(start), to.Guarda_Str_wptg(end);
    Config->Rutas.Simulator_Starts = start, Config->Rutas.Simulator_Ends = end;
    Fleet(view).CreaNuevoWptHistorico(to);
    if (!found) return nullptr;

    // Needed only when the drive starts at once, and done before the new route is added under the
    // navigation name.
    if (!show) Click_Command_MovingMap_Cancel_Navigation(view);
    // "Simulate the route"
    TRuta& route =
        AddRoadRoute(view, std::move(made), show ? PtrIdiomaDef->Rutas[38] : TRuta::kNavigationName, !show);
    if (show) {
        view.Zoom_To_it(&route, -1, -1, false, true);
        view.Muestra_Propiedades(&route);
    } else {
        StartSimutedRouteAnimation(view, route);
    }
    return &route;
}

bool GetLastSimulateGeocodes(TGeoCode& from, TGeoCode& to) {
    return from.Lee_Str_wptg(Config->Rutas.Simulator_Starts.d_str()) &&
           to.Lee_Str_wptg(Config->Rutas.Simulator_Ends.d_str());
}

void StartSimutedRouteAnimation(TVisor_VarnoGPS& view, TRuta& route) {
    // Live positions are ended first, or they would mix with those of the simulated drive.
    Cancela_Movingmap_Comm(view);
    TAnimador09& play = view.Datos().animator;
    play.tiempo = UtcNow();
    play.track = &route;
    // The route is given the same time that the player starts from, so playing begins at its first
    // point.
    route.SetTemps(play.tiempo);
    StartPlay(view);
    Fleet(view).Ini_Navegacion(&route, 0, true);
    Config->TiempoReal.IsRoutingNow = "";
}

// ---- Addresses and maps

bool ReCalcula_Coord_Geocode(TVisor_VarnoGPS& view, TGeoCode& address) {
    // The address follows the mobile. Without a live position it keeps the coordinates it had, and
    // succeeds if those are usable.
    if (address.kind == TGeoCode::CurrentPosition) {
        if (const TPuntoCoord here = Fleet(view).Ultimo(); here.Rellenado()) address.position = here;
        return IsPlaced(address);
    }
    // A place that is already known is kept, except on the road for a plain address without a poi
    // name: there it is searched again, to get a point that suits the maps in use.
    if (IsPlaced(address) && (!IsOnRoad() || address.kind != TGeoCode::Address || address.poi_name.strlen()))
        return true;

    const auto closedMaps = view.Datos().Mapas().KeepAskedMaps();
    VectorP<TGeoCode> found;
    // The search below may drop the house number, which must not be lost from the caller's
    // address.
    TGeoCode asked = address;
    DString next;
    view.Datos().Geocode_a_Coords(asked, found, SEARCH_Place, 1, next);
    // Searches again without the house number, but only if there was one: 12 is exchanged for -1
    // and the search repeated, while -1 means that the first search already went without.
    if (!found.Numero() && std::exchange(asked.streetnum, -1) >= 0)
        view.Datos().Geocode_a_Coords(asked, found, SEARCH_Place, 1, next);
    for (const int how : kWaysToFindStreets)
        if (!found.Numero() && !IsPlaced(address))
            view.Datos().Geocode_a_Coords(address, found, SEARCH_Place | how, 1, next);

    // Another street of that name is no better than the place that was chosen.
    constexpr double kSameStreet = 2000;
    // With a known place 500 away the result is taken, with one 3000 away the old position stays.
    // An address without a place accepts whatever was found.
    if (found.Numero() && IsPlaced(found[0]) &&
        (!IsPlaced(address) || Distancia(found[0].position, address.position) < kSameStreet))
        address = found[0];
    return IsPlaced(address);
}

bool Carga_Mapa_Vectorial_Routing(TVisor_VarnoGPS& view, bool tellFailure, RoadMapContent content,
                                  const char* mapName) {
    TCjtoCharts& maps = view.Datos().Mapas();
    TPuntoCoord place = Fleet(view).Ultimo();
    if (mapName && *mapName) {
        bool known = true;
        TMapa* const named = NamedMap(view, mapName, known);
        // A name that the index doesn't know ends here without a message, even if tellFailure is
        // set.
        if (!known) return false;
        if (named && content != CONTENT_Roads)
            return content != CONTENT_PoiIndex || maps.HayMapasParaRouting(content);
        // For roads the named map only tells where to look: its centre becomes the place for which
        // a suitable map is sought below.
        if (TRectCoord extent; named && named->Incre_Extremos(extent)) place = extent.Centro();
    } else if (maps.HayMapasParaRouting(content)) {
        return true;
    }

    // The middle of the screen serves when the mobile has no position; with neither there is
    // nothing to search for.
    if (!place.Rellenado() && !view.Visor2DVacio()) place = view.idc.GetCoordCenter();
    if (!place.Rellenado()) return false;
    const unsigned kind = !IsOnRoad() && content == CONTENT_Roads ? MAPKIND_RoadNetwork : MAPKIND_Routable;
    if (const int best = maps.mapIndex->Busca_Mejor_Mapa_En(place, true, -1, BEST_Finest, kind); best >= 0)
        view.Abre_Archivo_noThread(TStringNomFitx(maps.mapIndex->Map(best).nombre), nullptr, "/automaps");
    // Asked again instead of relying on the opening, which may have failed or brought a map
    // without the wanted content.
    if (maps.HayMapasParaRouting(content)) return true;
    // "There is no road map of this place."
    if (tellFailure) ShowMessage(PtrIdiomaDef->MovingMap[105], MB_Error);
    return false;
}
