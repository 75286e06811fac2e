/*
 * Turns a located request into a route: a straight leg where the ends lie nearer to each other
 * than to the road, or else a tree search over the networks, after which the waypoints are built.
 * The looser passes follow only a failure, the further searches of TakeShortCut only a success of
 * the first pass. Each search discards the path in the request before it starts, so whoever wants
 * to keep that path must take it out first.
 */
#include "routing/search/TRedMapaCalculos.h"

#include "base/ErrorTexts.h"
#include "base/Platform.h"
#include "base/TMonitorProc.h"
#include "base/TRegistroUsuario.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "routing/DebugFolder.h"
#include "routing/guidance/TRedMapaRutas.h"
#include "waypoints/routes/TRuta.h"

TDadesCamiCurt::TDadesCamiCurt() = default;
TDadesCamiCurt::~TDadesCamiCurt() = default;

bool TRedMapaCalculos::Calcula_CaminoC(const TRuta* guide, bool bare) {
    const auto onRoad = [](const TLocalizedRedNodoCarret& located, TRedMapa& network) {
        return located.node == kNoNode ? located.onRoad.point : network.GetNodoCoords(located.node);
    };
    monitor_.Process = "...";
    request_.Texto_Error = "";
    request_.Inicio_En_Via = onRoad(request_.Localizado_Inicio, networks_.StartNetwork());
    request_.Fin_En_Via = onRoad(request_.Localizado_Fin, networks_.EndNetwork());
    const TPuntoCoord &start = request_.Punto_Inicio, &end = request_.Punto_Fin;
    request_.endsOffRoad = false;
    // The road counts only when the ends are at least as far apart as the farther one is from its
    // road. With 100 m between them, and 80 m and 60 m to the road, it is used; with 150 m to it,
    // a straight leg is.
    request_.onRoad = Distancia(start, end) >=
                      std::max(Distancia(start, request_.Inicio_En_Via), Distancia(end, request_.Fin_En_Via));
    if (!request_.onRoad)
        TRedMapaRutas::CreaRutaOffRoad(start, end, request_.Simbolo_Wpts, *request_.Ruta);
    else if (!Calcula_Camino_4x(guide, bare))
        return false;
    networks_.pseudo.Reset();
    if (request_.Alternativas && !request_.endsOffRoad) ListWaysFromEnd();
    return true;
}

void TRedMapaCalculos::ListWaysFromEnd() {
    const TLocalizedRedNodoCarret& end = request_.Localizado_Fin;
    if (end.node == kNoNode)
        networks_.EndNetwork().GetAlternativasUnion(end.onRoad, *request_.Alternativas);
    else
        networks_.GetAlternativasNodo(networks_.SetMaskNodos(end.node, networks_.EndNetwork()),
                                      *request_.Alternativas, false);
}

bool TRedMapaCalculos::Calcula_Camino_4x(const TRuta* guide, bool bare) {
    const unsigned began = GetTickCount();
    // Copies, so that request_ keeps the located nodes, which ListWaysFromEnd still needs after
    // the search.
    int start = request_.Localizado_Inicio.node, end = request_.Localizado_Fin.node;
    networks_.Crea_PseudoRed(start, request_.Localizado_Inicio.onRoad, end, request_.Localizado_Fin.onRoad);
    networks_.pseudo.JoinDirectly(rules_.options & ROUTE_AgainstOneWay);
    const unsigned prepared = GetTickCount();
    if (!Calcula_Camino(start, end, guide)) return false;
    request_.Tiempos.preparing = int(prepared - began);
    // The path is written within Calcula_Camino, so its time is taken out: 500 ms with 30 ms of
    // writing leave 470.
    request_.Tiempos.searching = int(GetTickCount() - prepared) - request_.Tiempos.writingPath;
    monitor_.Process = ">>>";
    return TRedMapaRutas(networks_).Crea_Polilinea_Camino(request_, bare);
}

bool TRedMapaCalculos::Calcula_Camino(int start, int end, const TRuta* guide) {
    constexpr double kNarrowMargin = 0.0001, kWideMargin = 0.01;  // degrees
    constexpr float kWideFactor = 2;
    TArbolCamino2::Pass pass{.heading = request_.Rumbo_Inicio, .offFootpaths = request_.offFootpaths};
    std::optional<TPolilineaCoordsCajas> corridor;
    TRedMapaBitsGuia picture;
    if (guide) {
        pass.corridor = &corridor.emplace(*guide), pass.guide = &picture;
        corridor->CreaCajas(picture, kNarrowMargin, false);
        if (EsModoProto()) picture.Exporta_Rmap(DebugFile("", true));
    }
    // The stop is looked at first, so a cancelled search isn't counted as a failed pass. Only a
    // Reintentar of 0 forbids the next one; the default of -1 allows it.
    const auto mayRetry = [&] {
        if (monitor_.HayStop()) return false;
        request_.Tiempos.failedPasses++;
        return request_.Reintentar != 0;
    };
    if (Calcula_Camino_Ints(start, end, pass)) return TakeShortCut(start, end, pass, guide), true;
    if (!mayRetry()) return false;
    pass.restricted = false;
    if (Calcula_Camino_Ints(start, end, pass)) return true;
    if (!mayRetry()) return false;
    // The picture is drawn again in place with a margin of 0.01 degrees, about 1.1 km of latitude
    // against 11 m before; pass.guide already points to it.
    if (corridor) corridor->CreaCajas(picture, kWideMargin, true);
    pass.heading = TDadesCamiCurt::kNoHeading, pass.factor = kWideFactor, pass.relaxed = true;
    return Calcula_Camino_Ints(start, end, pass);
}

// After a long way round, a second search keeps the roads that are avoided: a short piece of one may spare
// it. Between near places a third one doesn't favour main roads, and counts if it saves time.
// A guide knows no forbidden turns, and its corridor few side streets to drive round one: when a car's way is
// longer than the guide's, the last search does without both.
void TRedMapaCalculos::TakeShortCut(int start, int end, TArbolCamino2::Pass pass, const TRuta* guide) {
    constexpr double kLongWayRound = 1.8, kNearMetres = 5000, kLongerThanGuide = 1.02,
                     kWithoutGuideMetres = 20000;
    const double straight = Distancia(request_.Inicio_En_Via, request_.Fin_En_Via);
    // Measured anew at each call, as SearchAgain may have put in another path. Ends 3 km apart
    // make a path long from 5.4 km on.
    const auto isLong = [&] { return request_.Ruta->roadPath->DistanciaTotal() >= kLongWayRound * straight; };
    if (droppedRoads_ && isLong()) {
        pass.thorough = true;
        SearchAgain(start, end, pass, false);
    }
    if (rules_.fastest && straight < kNearMetres && isLong()) {
        pass.byTimeAlone = true;
        SearchAgain(start, end, pass, true);
    }
    // Past this test there is a guide, and with it pass.corridor, which is read next.
    if (!guide || !guide->roadPath || !rules_.ByCar() || straight > kWithoutGuideMetres ||
        request_.Restriccion)
        return;
    // The guide's length with the gaps to both ends added. With 9,800 m and gaps of 50 m and 150 m
    // that is 10,000 m, and a path shorter than 10,200 m is kept as it is.
    const double guided = Distancia(request_.Inicio_En_Via, pass.corridor->points.front()) +
                          guide->roadPath->DistanciaTotal() +
                          Distancia(pass.corridor->points.back(), request_.Fin_En_Via);
    if (request_.Ruta->roadPath->DistanciaTotal() < kLongerThanGuide * guided) return;
    pass.corridor = nullptr, pass.guide = nullptr, pass.byTimeAlone = true;
    SearchAgain(start, end, pass, true);
}

// The known path is moved out before the search, which would destroy it, and put back with its
// restriction and footpath flag if the new one fails or, where that is asked for, isn't cheaper.
// On a tie the known one stays. The error text is cleared then, as the request still has a route.
void TRedMapaCalculos::SearchAgain(int start, int end, const TArbolCamino2::Pass& pass, bool onlyIfBetter) {
    std::unique_ptr<TRutaOnRoad> known = std::move(request_.Ruta->roadPath);
    const int restriction = request_.Restriccion;
    const bool onFootpaths = request_.onFootpaths;
    const auto cost = [&](const TRutaOnRoad& path) {
        return rules_.fastest ? path.DuracionTotal() : path.DistanciaTotal();
    };
    if (Calcula_Camino_Ints(start, end, pass) &&
        (!onlyIfBetter || cost(*request_.Ruta->roadPath) < cost(*known)))
        return;
    request_.Ruta->roadPath = std::move(known);
    request_.Restriccion = restriction, request_.onFootpaths = onFootpaths;
    request_.Texto_Error = "";
}

bool TRedMapaCalculos::Calcula_Camino_Ints(int start, int end, const TArbolCamino2::Pass& pass) {
    constexpr int kMostNodes = 1'000'000, kNodesNearEnd = 50'000, kNearEndMetres = 1000,
                  kNodesBetweenLooks = 128;
    request_.Texto_Error = "";
    request_.Ruta->ClearWaypoints();
    request_.Ruta->roadPath = nullptr;
    TArbolCamino2 search(networks_, rules_);
    search.SetOrigen(start, end, pass);
    monitor_.Numero = search.Distance();
    int settled = 0, limit = kMostNodes, node = start;
    // Ends at the target, when no node is left, or at the limit. Once less than 1,000 m remain,
    // the limit is set a single time to 50,000 nodes from there: 120,064 settled nodes give
    // 170,064.
    for (bool near = false; node != end && node != kNoNode && settled < limit;) {
        node = search.Obten_Siguiente_Nodo();
        if (++settled % kNodesBetweenLooks) continue;
        networks_.Check();
        Actu_Monitor_Camino_Ints(search);
        // The error text is still empty here, which is how the caller tells a cancelled search
        // from a failed one.
        if (monitor_.HayStop()) return false;
        if (search.Remaining() < kNearEndMetres && !std::exchange(near, true))
            limit = settled + kNodesNearEnd;
    }
    monitor_.Process = "....";
    // "No route was found"
    if (node != end) return Fail(request_.Texto_Error, PtrIdiomaDef->MovingMap[129]);
    const unsigned found = GetTickCount();
    droppedRoads_ = search.DroppedRoads();
    request_.Ruta->roadPath = std::make_unique<TRutaOnRoad>();
    request_.Restriccion = search.Retorna_Camino_A(*request_.Ruta->roadPath, request_.onFootpaths);
    request_.Tiempos.settledNodes = settled;
    request_.Tiempos.writingPath = int(GetTickCount() - found);
    return true;
}

void TRedMapaCalculos::Actu_Monitor_Camino_Ints(const TArbolCamino2& search) {
    const int done = search.Distance() - search.Remaining();
    if (monitor_.Position.exchange(done) == done) return;
    monitor_.Process = DString() << search.Remaining() / 1000 << "Km ";
    monitor_.RefreshMonitor();
}
