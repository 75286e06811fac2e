// Requests for routes, and the operations by which the set of open maps takes them.
#include "routing/search/RouteRequests.h"

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geocoding/TListaGeoCodes.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/guidance/NavigationSymbols.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "routing/search/RouteEnds.h"
#include "routing/search/TAlternativasRuta.h"
#include "routing/search/TRedMapaCalculos.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr double kRoadDistance2 = 0.0008952466;  // squared degrees: some 3 km
// About 0.32 degrees, or some 35 km from north to south: main roads lie far apart.
constexpr double kMainRoadDistance2 = 0.1;
constexpr double kGuideFromMetres = 1000, kLongRideMetres = 10000;
constexpr int kAllSteps = 1000;

// The maps around the point are asked first, then those of the index, then those that only come near it. A
// later one must find something clearly nearer.
bool Localiza_Nodo_o_Carretera(TRedMapaRedes& networks, const TPuntoCoord& point, double distance2,
                               bool onlyNodes, TLocalizedRedNodoCarret& found, const TMonitorProc* monitor) {
    // It applies to squared distances: 0.9 there is about 0.95 in length, so a road on a later map
    // must be some 5 percent nearer.
    constexpr double kClearlyNearer = 0.9;
    // Read before found is cleared below, so that the caller's node still serves as a hint for the
    // maps tried.
    const int hint = found.node;
    const auto tryMap = [&](TRedesMapa* map) {
        TLocalizedRedNodoCarret trial{map, hint, {}};
        if (!map || !map->GetRedFastTrack().Localiza_Nodo_o_Carretera(point, distance2, onlyNodes, trial.node,
                                                                      trial.onRoad))
            return;
        found = trial;
        distance2 *= kClearlyNearer;
    };
    const auto tryOpenMaps = [&](bool around) {
        for (const TRedMapaRedes::OpenMap& map : networks.OpenMaps())
            if (map.extent.Punto_Interior(point) == around) tryMap(map.networks);
    };
    // From here on, a null networks pointer stands for nothing found; the loop and the result both
    // rely on it.
    found = {};
    if (!point.Rellenado()) return false;
    tryOpenMaps(true);
    // Maps of the index are opened one by one, and only as long as no road is found. A map without
    // a road near enough doesn't end the loop; running out of maps does.
    while (!found.networks)
        if (TRedesMapa* opened = networks.OpenMapAt(point, monitor))
            tryMap(opened);
        else
            break;
    if (!found.networks) tryOpenMaps(false);
    return found.networks;
}

// Serves one request, once: the clock starts with its construction, and triedFast_ stays set over
// repeated searches. Both referenced objects must outlive it.
class RouteRequest {
public:
    RouteRequest(TRedMapaRedes& networks, TDadesCamiCurt& request)
        : networks_(networks), request_(request), monitor_(request.Monitor, kAllSteps) {}

    bool Run() {
        const bool onlyMeasured = !request_.Ruta;
        // The route is owned by the request rather than by this object, so the caller can still
        // read the distance afterwards.
        if (onlyMeasured) request_.Ruta = (request_.ownRoute = std::make_unique<TRuta>()).get();
        if (!Locate()) return false;
        const RoutingRules rules;
        // Who walks can set off either way, so the heading mustn't rule out a direction.
        if (rules.options & ROUTE_OnFoot) request_.Rumbo_Inicio = TDadesCamiCurt::kNoHeading;
        RouteEnds ends(networks_, request_);
        ends.LeaveRoadsOfOthers();
        if (request_.Ruta->route_flag) return FollowRoadAhead();
        if (!Search(onlyMeasured)) {
            // A second search makes sense only if an end has moved; after a cancellation nothing
            // more is tried.
            if (monitor_.HayStop() || !ends.LeaveCutOffRoads(false)) return false;
            request_.Tiempos.failedPasses = 1;  // all that as a whole
            if (!Search(onlyMeasured)) return false;
        }
        return !request_.onFootpaths || rules.options & ROUTE_OnFoot ||
               KeepOffFootpaths(ends, rules.ByCar(), onlyMeasured);
    }

private:
    // A route that leads over footpaths gives way to one that doesn't. Cyclists rather push than begin or end
    // elsewhere, or go much further.
    bool KeepOffFootpaths(RouteEnds& ends, bool byCar, bool onlyMeasured) {
        constexpr double kMuchFurther = 1.25;
        const TLocalizedRedNodoCarret start = request_.Localizado_Inicio, end = request_.Localizado_Fin;
        // Cars take a way round of whatever length. For others, a route of 8 km over footpaths
        // gives way to one of at most 10 km.
        const double most = byCar ? HUGE_VAL : kMuchFurther * request_.Ruta->Distancia_Total();
        // Cyclists whose ends would have to move keep the route they have, so no second search is
        // made for them.
        const bool moved = ends.LeaveCutOffRoads(true), stays = moved && !byCar;
        request_.offFootpaths = ends.JoinedForCars() && !stays;
        // With nothing moved and no link for cars between the ends, another search would change
        // nothing, and the route found before stands.
        if ((!moved && !request_.offFootpaths) ||
            (!stays && Search(onlyMeasured) && request_.Ruta->Distancia_Total() <= most))
            return true;
        // The ends go back to where they were. If a search was made, it has worked on the same
        // route object, so the first route must be searched anew; if none was, that route is still
        // in place.
        request_.offFootpaths = false;
        request_.Localizado_Inicio = start, request_.Localizado_Fin = end;
        return stays || Search(onlyMeasured);
    }

    // Tries up to three ways, cheapest first for the distance. A car going 5 km gets a guide from
    // the fast networks and then a detailed search along it; a cyclist going 5 km starts with a
    // detailed search without one; at 600 m only the last, unguided search runs.
    bool Search(bool onlyMeasured) {
        TRuta guide;
        const double metres = Distancia(request_.Punto_Inicio, request_.Punto_Fin);
        // A guide would lead walkers and cyclists round by the main roads.
        bool found = !onlyMeasured && metres > kGuideFromMetres && metres < kLongRideMetres &&
                     !RoutingRules().ByCar() && SearchDetailed(nullptr, false);
        const bool guided = !found && (onlyMeasured || metres > kGuideFromMetres) && CalculaRutaRed1(guide);
        // For a mere measurement the coarse route is the answer. Only if there is none does the
        // detailed search below run, in its bare form.
        if (guided && onlyMeasured) return request_.Ruta->Swap(guide), true;
        // Parts the time spent on the fast networks from that on the detailed ones in the
        // statistics.
        const unsigned guideFound = GetTickCount();
        found = found || (guided && SearchDetailed(&guide, false));
        // Set before the last attempt, so it tells that the fast networks were tried and yet gave
        // no route.
        request_.Tiempos.withoutGuide = triedFast_ && !found;
        found = found || SearchDetailed(nullptr, onlyMeasured);
        if (found && request_.Ruta->roadPath) NoteStatistics(guideFound);
        return found;
    }

    TRedMapa& Network(const TLocalizedRedNodoCarret& end, bool fast) const {
        return end.networks->GetRed(fast);
    }

    // Leaves the text empty after a cancellation, by which callers tell it from a failure. It
    // returns false so that it can end a chain of attempts.
    bool Fail(const char* text) {
        if (!monitor_.HayStop()) request_.Texto_Error = text;
        return false;
    }

    bool Locate() {
        const auto& texts = PtrIdiomaDef->MovingMap;
        TLocalizedRedNodoCarret &start = request_.Localizado_Inicio = {}, &end = request_.Localizado_Fin = {};
        if (!Localiza_Nodo_o_Carretera(networks_, request_.Punto_Inicio, kRoadDistance2, false, start,
                                       &monitor_))
            return Fail(texts[170]);  // "There is no road near the start."
        if (!Localiza_Nodo_o_Carretera(networks_, request_.Punto_Fin, kRoadDistance2, false, end, &monitor_))
            return Fail(texts[169]);  // "There is no road near the destination."
        // "The start and the destination lie on maps..."
        return networks_.CanJoin(Network(start, false), Network(end, false)) ||
               MoveTo(*start.networks, request_.Punto_Fin, end) ||
               MoveTo(*end.networks, request_.Punto_Inicio, start) || Fail(texts[196]);
    }

    // Where maps overlap, both ends may well lie on one of them.
    bool MoveTo(TRedesMapa& map, const TPuntoCoord& point, TLocalizedRedNodoCarret& located) const {
        // The map must be one of the open ones, since the entry found is used directly for its
        // extent.
        const auto open = std::ranges::find(networks_.OpenMaps(), &map, &TRedMapaRedes::OpenMap::networks);
        TLocalizedRedNodoCarret trial{&map, kNoNode, {}};
        double distance2 = kRoadDistance2;
        if (!open->extent.Punto_Interior(point) || !map.GetRedFastTrack().Localiza_Nodo_o_Carretera(
                                                       point, distance2, false, trial.node, trial.onRoad))
            return false;
        // Written only on success, so a failed attempt leaves the end as Locate found it.
        located = trial;
        return true;
    }

    // False: there is no route of two nodes or more.
    bool CalculaRutaRed1(TRuta& guide) {
        TRedMapa &start = Network(request_.Localizado_Inicio, true),
                 &end = Network(request_.Localizado_Fin, true);
        // A request of its own, so that the ends found on main roads don't replace the detailed
        // ones, which the next search needs.
        TDadesCamiCurt coarse;
        coarse.Punto_Inicio = request_.Punto_Inicio, coarse.Punto_Fin = request_.Punto_Fin;
        coarse.Reintentar = request_.Reintentar;
        coarse.Ruta = &guide;
        const auto locate = [](TRedMapa& network, const TPuntoCoord& point,
                               TLocalizedRedNodoCarret& located) {
            double distance2 = kMainRoadDistance2;
            // Only nodes are accepted here, so the guide runs from junction to junction and not
            // from a point along a road.
            return network.Localiza_Nodo_o_Carretera(point, distance2, true, located.node, located.onRoad);
        };
        if (!locate(start, coarse.Punto_Inicio, coarse.Localizado_Inicio) ||
            !locate(end, coarse.Punto_Fin, coarse.Localizado_Fin))
            return false;
        // Set only once both ends lie on the fast networks; without that, the statistics show no
        // time for them.
        triedFast_ = true;
        networks_.InitPreCalc(true, start, end, &monitor_);
        monitor_.Numero = kAllSteps, monitor_.Position = 0;
        // The guide takes steps 0 to 500 of 1000, and the detailed search goes on from there.
        TMonitorProcHijo half(&monitor_, kAllSteps / 2);
        return TRedMapaCalculos(networks_, coarse, half).Calcula_CaminoC(nullptr, true) && guide.roadPath &&
               guide.Numero() > 1;
    }

    // The joined networks are shared, and the search for a guide leaves them set to the fast ones.
    // They must be set back before each detailed search.
    void ChooseDetailed() {
        networks_.InitPreCalc(false, Network(request_.Localizado_Inicio, false),
                              Network(request_.Localizado_Fin, false), &monitor_);
    }

    bool SearchDetailed(const TRuta* guide, bool bare) {
        // A cancelled guide also looks like a failed one, so this keeps the fallbacks from
        // starting.
        if (monitor_.HayStop()) return false;
        ChooseDetailed();
        // With a guide, the first 500 steps are used up and 500 remain; without one, this search
        // has all 1000.
        monitor_.Numero = kAllSteps, monitor_.Position = guide ? kAllSteps / 2 : 0;
        TMonitorProcHijo rest(&monitor_, kAllSteps - monitor_.Position);
        return TRedMapaCalculos(networks_, request_, rest).Calcula_CaminoC(guide, bare);
    }

    bool FollowRoadAhead() {
        constexpr int kLeastLinks = 15;
        ChooseDetailed();
        // A copy, as the temporary network may need another start than the located node. There is
        // no destination here, hence the empty road.
        int start = request_.Localizado_Inicio.node, noEnd = 0;
        networks_.Crea_PseudoRed(start, request_.Localizado_Inicio.onRoad, noEnd, {});
        TRuta& route = *request_.Ruta;
        // Held to the end of the method, while waypoints and path are taken down and built up
        // again.
        const TThreadBlockElem block(route, true, "TCjtoCharts::BuscaTramoVectorial");
        route.ClearWaypoints();
        route.roadPath = std::make_unique<TRutaOnRoad>();
        // The path gets its start node and the route its first waypoint before Crea_Ruta_Virtual
        // extends them along the heading.
        route.roadPath->Anyade(start, -1, 0, 1, 0, networks_.StartNetwork().Fingerprint());
        TRedMapaRutas::AddWaypoint(route, request_.Punto_Inicio, "", NAV_Start);
        const bool made =
            TRedMapaRutas(networks_).Crea_Ruta_Virtual(route, kLeastLinks, request_.Rumbo_Inicio, &monitor_);
        route.Reset_WptOverRoute();
        return made;
    }

    void NoteStatistics(unsigned guideFound) {
        const auto seconds = [](auto ms) { return float(ms) / 1000; };
        const TDadesTempsCamiCurt& times = request_.Tiempos;
        // Unsigned differences stay right when the tick count wraps round to zero between two
        // readings.
        const unsigned now = GetTickCount();
        request_.Ruta->roadPath->statistics = {.timeTotal = seconds(now - began_),
                                               .timeNetwork1 = triedFast_ ? seconds(guideFound - began_) : 0,
                                               .timeNetwork0 = seconds(now - guideFound),
                                               .timeSearch = seconds(times.preparing),
                                               .timeIntersections = seconds(times.searching),
                                               .timeBack = seconds(times.writingPath),
                                               .timeWaypoints = seconds(times.makingWaypoints),
                                               .timePolylines = seconds(times.detailing),
                                               .retriesTotal = times.failedPasses,
                                               .retriesPartial = times.withoutGuide,
                                               .maxBranches = 1,
                                               .visitedNodes = times.settledNodes};
    }

    TRedMapaRedes& networks_;
    TDadesCamiCurt& request_;
    TMonitorProcHijo monitor_;
    const unsigned began_ = GetTickCount();
    bool triedFast_ = false;
};

}  // namespace

bool FindRoute(TRedMapaRedes& networks, TDadesCamiCurt& request) {
    request.Texto_Error = "";
    // Results of an earlier run are cleared, so a request can be used again.
    request.Tiempos = {};
    request.Restriccion = 0;
    request.onFootpaths = request.offFootpaths = false;
    if (request.Monitor) request.Monitor->Numero = kAllSteps, request.Monitor->Position = 0;
    try {
        // Declared before the run, so it lasts until the request is done, also when an exception
        // leaves it.
        const TRedMapaRedes::Use use(networks);
        return RouteRequest(networks, request).Run();
    } catch (const TXErrorRouting& failure) {
        request.Texto_Error = failure.what();
    } catch (const std::bad_alloc&) {
        request.Texto_Error = TXErrorRouting(TXErrorRouting::OutOfMemory).what();
    } catch (const std::exception&) {
        request.Texto_Error = "Undef exception TRedMapa::Calcula_Camino";
    }
    return false;
}

// ---- Itineraries

Itinerary::Itinerary(const TListaGeoCodes& list, const TPuntoCoord& start, float heading)
    : stops_{{start}}, heading_(heading) {
    // Address i of the list becomes stop i + 1. Positions are copied, so Compute needs nothing
    // from the list.
    for (const TGeoCode& address : list.entries) stops_.push_back({address.position});
}

bool Itinerary::Compute(TRedMapaRedes& networks, TMonitorProc* monitor) {
    // On leaving early, reached_ is the index of the last stop with a route to it. Without
    // addresses there is no leg, and the result is true.
    for (reached_ = 0; reached_ + 1 < stops_.size(); reached_++) {
        const Stop& from = stops_[reached_];
        Stop& to = stops_[reached_ + 1];
        TDadesCamiCurt request;
        request.Punto_Inicio = from.place, request.Punto_Fin = to.place;
        TRuta route;  // else only the main roads between them were measured
        request.Ruta = &route, request.Puntos_Detalle = 1;
        // The heading is known only for the very start; later legs may leave in whatever direction
        // suits.
        if (!reached_) request.Rumbo_Inicio = heading_;
        request.Monitor = monitor;
        // A cancellation isn't held against the leg: noRoute_ is set only if nobody stopped the
        // search. The comma makes the result false either way.
        if (!FindRoute(networks, request)) return noRoute_ = !TMonitorProc::HayStop(monitor), false;
        const TRutaOnRoad* path = route.roadPath.get();
        // Totals run from the start: legs of 1200 m and 800 m give 1200 and 2000.
        to.metres = from.metres + (path ? path->DistanciaTotal() : 0);
        to.seconds = from.seconds + (path ? path->DuracionTotal() : 0);
    }
    return true;
}

void Itinerary::WriteInto(TListaGeoCodes& list) const {
    // If the second of three legs fails, reached_ is 1 and noRoute_ adds one: address 1 gets its
    // time and distance, address 2 the mark for no route, and address 3 is left alone.
    for (size_t i = 1; i <= reached_ + noRoute_; i++) {
        TGeoCode* address = list.ElemN(int(i) - 1);
        // The list may have been edited during the computation. From the first address that
        // differs, the later totals no longer apply.
        if (!address || address->position != stops_[i].place) return;
        address->itinerary_time = i <= reached_ ? int(stops_[i].seconds) : TGeoCode::kNoRouteFound;
        if (i <= reached_) address->distance = stops_[i].metres;
    }
}

// ---- The set of open maps

bool TCjtoCharts::BuscaTramoVectorial(TDadesCamiCurt& request) {
    // Joined networks of its own, so this request shares no search state with those of other
    // threads.
    TRedMapaRedes networks(*this);
    return FindRoute(networks, request);
}

bool TCjtoCharts::BuscaPuntoVectorial(const TPuntoCoord& point, int node, double distance2, bool onlyNodes,
                                      TPuntoCoord& onRoad, TAlternativasRuta* ways) try {
    if (ways) ways->Vacia();
    TRedMapaRedes networks(*this);
    const TRedMapaRedes::Use use(networks);
    // A negative node means no hint; otherwise only the bits of the node within its map are kept.
    TLocalizedRedNodoCarret found{nullptr, node < 0 ? kNoNode : node & kNodeMask, {}};
    if (!HayVectoriales() ||
        !Localiza_Nodo_o_Carretera(networks, point, distance2, onlyNodes, found, nullptr))
        return false;
    TRedMapa& network = found.networks->GetRedFastTrack();
    onRoad = PlaceOf(found);
    if (ways && found.node == kNoNode) {
        network.GetAlternativasUnion(found.onRoad, *ways);
    } else if (ways) {
        // Alternatives at a node are asked for by joined id, so the networks must be set up first,
        // with this one as both start and end. Along a road, the map's own network is enough.
        networks.InitPreCalc(false, network, network);
        networks.GetAlternativasNodo(networks.SetMaskNodos(found.node, network), *ways, false);
    }
    return true;
} catch (const TXErrorRouting&) {
    return false;
}

bool TCjtoCharts::RefreshItinerary(TListaGeoCodes& list, const TPuntoCoord& start, float heading,
                                   TMonitorProc* monitor) {
    TRedMapaRedes networks(*this);
    Itinerary itinerary(list, start, heading);
    const bool whole = itinerary.Compute(networks, monitor);
    // Written also after a failure or cancellation, so the legs that were computed still show.
    itinerary.WriteInto(list);
    return whole;
}

bool IsNearRoad(TCjtoCharts& maps, const TPuntoCoord& place) {
    TPuntoCoord onRoad;
    // The same limit as in Locate, so that both agree on what is near enough.
    return maps.BuscaPuntoVectorial(place, -1, kRoadDistance2, false, onRoad, nullptr);
}

TRedMapaRedes& TCjtoCharts::GetRedes() {
    // Made at first use and then kept. The reference belongs to this set, and Refresh runs at each
    // call, before it is handed out.
    if (!networks_) networks_ = std::make_unique<TRedMapaRedes>(*this);
    networks_->Refresh();
    return *networks_;
}

void TCjtoCharts::DescargaCeldasRouting() { TRedMapaRedes(*this).DescargaCeldas(); }

TRedMapa* TCjtoCharts::GetRedIdInternacional(int id, int series) {
    for (TMapa& map : maps_) {
        // An id of 0 matches no map, even one whose network has 0 itself.
        if (!id || !map.vectorMap || !map.vectorMap->HayInfoRed()) continue;
        TRedMapa& network = map.vectorMap->GetRedesMapa()->GetRedFastTrack();
        if (network.idInternacional == id && network.idSerie == series) return &network;
    }
    return nullptr;
}

TMapa* TCjtoCharts::CargaMapa_idInternacional(int id, int series) {
    // An open map is preferred, which avoids loading it twice. Null if there is no index, or it
    // doesn't know the pair of id and series.
    if (TRedMapa* open = GetRedIdInternacional(id, series))
        return static_cast<TMapa*>(open->GetPadreTipo(OBJ_Map));
    TStringNomFitx file;
    return mapIndex && mapIndex->BuscaMapaPais_Ids(id, series, file) ? CargaMapa(file) : nullptr;
}
