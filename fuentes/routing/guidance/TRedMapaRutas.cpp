/*
 * Builds the waypoints of a route from a path of nodes, then gives them road shapes, names and
 * instructions a stretch at a time. Waypoint i and entry i of `roadPath` describe the same point,
 * and entry i also holds the leg that leaves it; whatever adds or deletes one has to do so with
 * the other. Detailing runs leg by leg and then through four passes over the new stretch, after
 * which `detailedLegs` records how far it got. Ways off the road and the road ahead are made
 * complete at once and marked as fully detailed.
 */
#include "routing/guidance/TRedMapaRutas.h"

#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "routing/guidance/Instructions.h"
#include "routing/network/TRedMapaRedes.h"
#include "routing/search/TAlternativasRuta.h"
#include "routing/search/TDadesCamiCurt.h"
#include "settings/TConfig.h"
#include "waypoints/routes/TRuta.h"

namespace {

constexpr float kOffRoadSpeed = 1;  // metres a second: one goes there on foot

const char* StartName() { return PtrIdiomaDef->OLC[21]; }       // "Start"
const char* EndName() { return PtrIdiomaDef->MovingMap[191]; }  // "Destination"

// Needs a `roadPath`, if only an empty one. Where it has an entry for `from`, length and time go
// into it; at 1 metre a second they are the same number, so 250 metres take 250 seconds.
void Crea_Polilnea_Recta(TRuta& route, int from) {
    auto line = std::make_unique<TPolilineaCoords>();
    std::array ends{route[from].Coord, route[from + 1].Coord};
    for (TPuntoCoord& end : ends) end.alt = std::max(end.alt, 0.f);  // on the plain, as the roads lie
    line->SetVertices(ends);
    if (TRutaOnRoad& path = *route.roadPath; path.Existe(from)) {
        TPuntRutaOnRoad::Leg& leg = path[from].leg;
        leg.distance = float(Distancia(ends[0], ends[1]));
        leg.speed = kOffRoadSpeed;
        leg.duration = leg.distance / leg.speed;
    }
    route.Inserta_Polilinea(line.release(), from, false);
}

// The waypoint takes the road's name, unless it has one.
void SetLeg(TRuta& route, int from, std::unique_ptr<TPolilineaCoords> road) {
    // The name is read before release() empties the pointer and hands the shape to the route.
    if (!route[from].nombre.strlen()) route[from].SetSubString(TBaliza::Name, road->nombre);
    route.Inserta_Polilinea(road.release(), from, true);
}

// Road maps mostly hold no heights, and then say 0.
void ForgetMissingHeights(TRuta& route) {
    // A true height of 0 can't be told from a missing one, and is dropped as well.
    for (TBaliza& waypoint : route)
        if (waypoint.Coord.alt == 0) waypoint.Coord.alt = TBaliza::kNoAltitude;
}

// kNoNode keeps DetailLeg from looking for a link here. The fingerprint matters even off the road,
// because Detalla_Ruta prepares the networks by the value in the first entry.
void AddOffRoadPoint(TRutaOnRoad& path, int fingerprint) {
    path.Anyade(kNoNode, -1, 0, kOffRoadSpeed, 0, fingerprint);
}

}  // namespace

TRedMapaRutas::TRedMapaRutas(TRedMapaRedes& networks) : networks_(networks) {}

// ---- Waypoints

TBaliza& TRedMapaRutas::AddWaypoint(TRuta& route, const TPuntoCoord& place, const char* name, int symbol) {
    auto waypoint = std::make_unique<TBaliza>();
    waypoint->Coord = place;
    waypoint->SetAllSubStrings(name, "", "");
    waypoint->Codigo = symbol;
    waypoint->Radio.Set(kWaypointRadius);
    waypoint->Modo.Mostrar = ShowSymbol;
    waypoint->Modo.FondoSimbolo = BackgroundNone;
    // Codes such as NAV_Undecided and NAV_None have no picture, so such a waypoint stays without
    // one for now.
    SetNavigationSymbolWpt(*waypoint);
    return route[route.Anyade(*waypoint.release(), -1, false)];
}

void TRedMapaRutas::CreaRutaOffRoad(const TPuntoCoord& from, const TPuntoCoord& to, int endSymbol,
                                    TRuta& route) {
    route.ClearWaypoints();
    // An earlier road path wouldn't match the two new waypoints. JoinToRoads can give the route a
    // new one.
    route.roadPath = nullptr;
    AddWaypoint(route, from, StartName(), NAV_Start);
    AddWaypoint(route, to, EndName(), endSymbol ? endSymbol : NAV_End);
    ForgetMissingHeights(route);
    route.TeModifique();
}

void TRedMapaRutas::JoinToRoads(TRuta& offRoad) {
    offRoad.roadPath = std::make_unique<TRutaOnRoad>();
    // All entries must exist before the lines are drawn, since these write length and time into
    // them. With `detailedLegs` equal to the number of waypoints, DetailUpTo then finds nothing
    // left to do.
    for (int i = 0; i < offRoad.Numero(); i++) AddOffRoadPoint(*offRoad.roadPath, -1);
    for (int i = 0; offRoad.Existe(i + 1); i++) Crea_Polilnea_Recta(offRoad, i);
    offRoad.roadPath->detailedLegs = offRoad.Numero();
}

void TRedMapaRutas::Crea_Wpts_Ruta(TDadesCamiCurt& request) {
    TRuta& route = *request.Ruta;
    // The path found is set aside and appended again further down, because an off-road start
    // shifts its entries by one. Three nodes with both ends off the road give five waypoints and
    // five entries.
    const std::unique_ptr<TRutaOnRoad> found = std::exchange(route.roadPath, std::make_unique<TRutaOnRoad>());
    TRutaOnRoad& path = *route.roadPath;
    const int fingerprint = networks_.StartNetwork().Fingerprint();
    // An end is off the road when it lies further than Distancia_Max_Via from its place on the
    // road.
    const bool startsOff = Distancia(request.Punto_Inicio, request.Inicio_En_Via) > request.Distancia_Max_Via;
    const bool endsOff = request.endsOffRoad =
        Distancia(request.Punto_Fin, request.Fin_En_Via) > request.Distancia_Max_Via;
    const int endSymbol = request.Simbolo_Wpts ? request.Simbolo_Wpts : NAV_End;
    if (startsOff) {
        AddWaypoint(route, request.Punto_Inicio, StartName(), NAV_Start);
        AddOffRoadPoint(path, fingerprint);
    }
    for (int i = 0, last = found->Numero() - 1; i <= last; i++) {
        const TPuntoCoord place = networks_.GetNodoCoords((*found)[i].node);
        if (i) (*found)[i].previousNode = (*found)[i - 1].node;
        // The last node is tested before the first, so a path of one node is marked as the end, or
        // as leaving the road, and not as the start.
        if (i == last)  // "Leave the road"
            AddWaypoint(route, place, endsOff ? PtrIdiomaDef->MovingMap[214] : EndName(),
                        endsOff ? NAV_NowOffRoad : endSymbol);
        else if (i == 0)  // "Join the road"
            AddWaypoint(route, place, startsOff ? PtrIdiomaDef->MovingMap[211] : StartName(),
                        startsOff ? NAV_NowOnRoad : NAV_Start);
        else
            AddWaypoint(route, place, "", NAV_Undecided);
    }
    // Goes between the off-road start and the off-road end, to keep the order of the waypoints.
    // The first straight line waits until waypoint 1 exists.
    path.Devora(*found);
    if (startsOff) Crea_Polilnea_Recta(route, 0);
    if (endsOff) {
        AddWaypoint(route, request.Punto_Fin, EndName(), endSymbol);
        AddOffRoadPoint(path, fingerprint);
        Crea_Polilnea_Recta(route, route.Numero() - 2);
    }
}

// The legs beside a start and an end in the middle of a link can only be made now.
bool TRedMapaRutas::Crea_Polilinea_Camino(TDadesCamiCurt& request, bool bare) {
    constexpr int kLeastDetailed = 3;
    TRuta& route = *request.Ruta;
    const unsigned began = GetTickCount();
    if (bare)
        for (const TPuntRutaOnRoad& point : route.roadPath->entries)
            AddWaypoint(route, networks_.GetNodoCoords(point.node), "", NAV_None);
    else
        Crea_Wpts_Ruta(request);
    const unsigned made = GetTickCount();
    request.Tiempos.makingWaypoints = int(made - began);
    if (bare) return true;
    // With five waypoints and an off-road end this is 5 - 2 - 1 = 2, the leg into the last road
    // node. It is made ahead of its turn, as the stretch below may end long before it.
    if (const int lastOnRoad = route.Numero() - 2 - request.endsOffRoad; lastOnRoad >= 0)
        DetailLeg(route, lastOnRoad);
    // A Puntos_Detalle of 0 asks for the whole route, and 1 or 2 are raised to 3.
    int upTo = request.Puntos_Detalle > 0 ? std::max(request.Puntos_Detalle, kLeastDetailed) : route.Numero();
    const bool whole = DetailUpTo(route, upTo, request.Monitor);
    request.Tiempos.detailing = int(GetTickCount() - made);
    return whole;
}

// ---- Legs

// True: it is a part of a roundabout or junction.
bool TRedMapaRutas::DetailLeg(TRuta& route, int from) {
    TRutaOnRoad& path = *route.roadPath;
    const int node = path[from].node, next = path[from + 1].node;
    // Legs off the road have no link to look up. One with a negative node is looked up only until
    // it has its shape.
    if (node == kNoNode || next == kNoNode || (route[from].Polilinea && std::min(node, next) < 0))
        return false;
    TNodoMapa3 view;
    networks_.GetNodo3(node, view);
    const int entry = networks_.EntryTo(view, next, path[from].leg.link);
    // The map has no such link at this node. Detalla_Ruta turns the exception into false.
    if (entry < 0) throw TXErrorRouting();
    // A leg that has its shape is only classified for the return value, so a run repeated after a
    // cancel builds nothing twice.
    if (!route[from].Polilinea) {
        auto road = std::make_unique<TPolilineaCoords>();
        networks_.Shape(view, entry, *road);
        SetLeg(route, from, std::move(road));
        int& symbol = route[from].Codigo;
        // Start, end and off-road marks keep their codes; only undecided waypoints get one here.
        // The first waypoint has no incoming link, hence the -1.
        if (symbol == NAV_Undecided)
            symbol = GetAccionEnNodo(networks_,
                                     {node, path[from].previousNode, next,
                                      from ? path[from - 1].leg.link : -1, path[from].leg.link},
                                     rules_);
        if (view.vecinos_cat(entry) != ROAD_Roundabout)
            route[from].SetSubString(TBaliza::Description, networks_.vecinos_signpost(view, entry));
    }
    return view.vecinos_cat(entry) == ROAD_Roundabout || view.Link(entry).pj || view.entries[entry].otherMap;
}

bool TRedMapaRutas::DetailUpTo(TRuta& route, int& upTo, TMonitorProc* monitor) {
    TRutaOnRoad& path = *route.roadPath;
    // `detailedLegs` is the last covered waypoint plus one. The leg leaving that waypoint isn't
    // made yet, so the new stretch begins there.
    const int last = route.Numero() - 1, first = std::max(path.detailedLegs - 1, 0);
    upTo = std::min(upTo, last);
    if (upTo < path.detailedLegs) return true;
    for (int from = first; from < upTo; from++) {
        networks_.Check();
        if (TMonitorProc::HayStop(monitor)) return false;
        // Keeps a stretch from ending inside a roundabout or junction, so that the passes below
        // see it whole. With `upTo` at 10, a roundabout on leg 9 moves it to 12, and further such
        // legs push it on, at most to the last waypoint.
        if (DetailLeg(route, from)) upTo = std::clamp(from + 3, upTo, last);
        // A waypoint that is decided already doesn't wait for the next stretch.
        if (from + 1 == upTo && upTo < last && route[upTo].Polilinea) upTo++;
    }
    // The first two passes see all waypoints of the stretch; the next two delete some and lower
    // `upTo`, so `detailedLegs` can only be set after them. A cancelled run returns earlier and
    // leaves it unchanged.
    Calcula_PJs(networks_, route, first, upTo, rules_);
    Calcula_Rotondas(route, first, upTo);
    Elimina_Balizas_Innecesarias(route, first, upTo);
    Genera_Indicaciones(route, first, upTo);
    path.detailedLegs = upTo + 1;
    ForgetMissingHeights(route);
    route.ForgetDistances();
    route.TeModifique();
    return true;
}

bool TRedMapaRutas::Detalla_Ruta(TRuta& route, int& upTo, TMonitorProc* monitor) try {
    constexpr int kLegsOfStretch = 10;
    const TRutaOnRoad* path = route.roadPath.get();
    if (!path || !path->Numero() || path->Numero() != route.Numero()) return false;
    const TRedMapaRedes::Use use(networks_);
    if (upTo == kNextStretch) upTo = path->detailedLegs + kLegsOfStretch;
    return networks_.InitPreDetallar((*path)[0].leg.value) && DetailUpTo(route, upTo, monitor);
} catch (const TXErrorRouting&) {
    return false;
}

// ---- The road ahead

int TRedMapaRutas::Decidir_Alternativa(const TAlternativasRuta& ways, float heading, const char* name) {
    // The first way stays the answer when none lies ahead, so -1 comes only from an empty list or
    // a roundabout.
    int ahead = ways.Alternativas.Numero() ? 0 : -1, sameRoad = -1;
    for (int i = 0; i < ways.Alternativas.Numero(); i++) {
        const TAlternativaRuta& way = ways.Alternativas[i];
        if (way.category == ROAD_Roundabout) return -1;
        // A negative heading is unknown and lets every way through; otherwise a way has to set out
        // less than 90 degrees from it. The later of several wins, and one with the current road's
        // name goes before the rest.
        if (heading >= 0 && std::abs(Diferencia_Rumbos(way.Polilinea.RumboPunto(0, 0), double(heading))) >=
                                std::numbers::pi / 2)
            continue;
        ahead = i;
        if (*name && way.Polilinea.nombre == name) sameRoad = i;
    }
    return sameRoad >= 0 ? sameRoad : ahead;
}

bool TRedMapaRutas::Crea_Ruta_Virtual(TRuta& route, int count, float heading, TMonitorProc* monitor) {
    constexpr int kMostLinks = 10000;
    TRutaOnRoad& path = *route.roadPath;
    DString name;
    double metres = 0;
    TAlternativasRuta ways;
    // Both the count and the configured distance have to be reached; the limit of 10000 links only
    // bounds the distance. Index i stands for the waypoint, its leg and its entry alike, so the
    // route has to arrive with a single waypoint and entry.
    for (int i = 0; i < count || (metres < Config->TiempoReal.OnRoadVirtualRouteDist_p && i < kMostLinks);
         i++) {
        if (TMonitorProc::HayStop(monitor)) return false;
        networks_.GetAlternativasNodo(path[i].node, ways, false);
        const int chosen = Decidir_Alternativa(ways, heading, name);
        if (chosen < 0) break;
        const TAlternativaRuta& way = ways.Alternativas[chosen];
        // A start within a link has a negative node. Seen from node 1, turning back leads to the
        // far end of that link, so that end is compared instead.
        const int cameFrom =
            i == 1 && path[0].node < 0 ? networks_.pseudo.BeyondStart(path[1].node) : path[i].previousNode;
        if (way.Id_Nodo == cameFrom) break;  // a dead end
        AddWaypoint(route, way.Nodo_Fin, "", NAV_None);
        // Copied, because `ways` is filled anew in the next round.
        SetLeg(route, i, std::make_unique<TPolilineaCoords>(way.Polilinea));
        path[i].leg.distance = path[i].leg.duration = way.Polilinea.longitud;
        const int node = path[i].node;
        path.Anyade(way.Id_Nodo, -1, 0, kOffRoadSpeed, 0, path[0].leg.value).previousNode = node;
        metres += way.Polilinea.longitud;
        heading = float(Normaliza_AnguloRad(way.Polilinea.RumboPunto(1, -1)));
        name = way.Polilinea.nombre;
    }
    int last = route.Numero() - 1;
    route[last].Codigo = NAV_End;
    Elimina_Balizas_Innecesarias(route, 0, last);
    // Set after the deletions to the full count, so that Detalla_Ruta leaves this route as it is.
    path.detailedLegs = route.Numero();
    route.TeModifique();
    return true;
}
