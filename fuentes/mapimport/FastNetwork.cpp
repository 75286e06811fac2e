// The main roads: merged into long lines, they make the fast network and the coarser levels of the map.
#include "files/translations/TIdiomaDef.h"
#include "mapimport/MapLayers.h"
#include "mapimport/TMapImport.h"
#include "maps/element/TMapa.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "polylines/set/TFuncDivisibleParams.h"
#include "routing/creation/TRedCreator.h"
#include "routing/network/TRedesMapa.h"

namespace {

using Lines = TCjtoPolilineasCoords;

// Runs one pass over the roads of one layer, or of all with layer -1, and books its time under
// stats. Cancelling is checked after the pass, so the next one doesn't start.
void RunPass(Lines& roads, Lines::Pass pass, const DString& text, int layer, TMapStats& stats,
             TMonitorProc& monitor) {
    TFuncDivisibleParams params;
    params.capa_unica = layer;
    stats.Start();
    roads.Divide_y_Venceras(pass, params, monitor, text);
    stats.Stop();
    StopIfCancelled(monitor);
}

// Without their speeds, more lines are alike.
void Borra_Velocidad_Routing(Lines& roads) {
    for (TPolilineaCoords& road : roads.lineas) road.ext_routing = nullptr;
}

}  // namespace

bool TMapImport::IsMainRoad(const TPolilineaCoords& road) const {
    constexpr int kNoClass = 8;
    // A road without routing data is judged as class 8.
    return TRedCreator::UsarEndRedSimplificada(road.ext_routing ? road.ext_routing->net_category : kNoClass,
                                               road, &capasRed1, &funcClassRed1);
}

// Keeps the first road of each id. Roads without routing data or with an id of 0 or less are never
// duplicates: ids 5, 0, 5, 0 become 5, 0, 0. Removal leaves gaps so that i stays right during the
// loop; they are closed once at the end.
void TMapImport::Elimina_IDs_repetidas(Lines& roads) {
    std::unordered_set<int> seen;
    for (int i = 0; i < roads.Numero(); i++)
        if (const TExtRoutingInfo* road = roads[i].ext_routing.get();
            road && road->id > 0 && !seen.insert(road->id).second)
            roads.RemoveLeavingGap(i);
    roads.CloseGaps();
}

void TMapImport::Simplifica_Red(Lines& roads, TMapStats& stats) {
    constexpr int kAllLayers = -1;
    RunPass(roads, Lines::Fusiona_Lineas_Seguidas, "Fusionando ", kAllLayers, stats.Get("NetWorkFusion"),
            monitor);
    RunPass(roads, Lines::Elimina_Rotondas, "Eliminando rotondas ", kAllLayers,
            stats.Get("RemovingRoundabouts"), monitor);
    if (formatoFuentes != SourceFormat::Polish)
        RunPass(roads, Lines::Elimina_Tramos_Cortos, "Eliminando bucles ", kAllLayers,
                stats.Get("RemovingLoops"), monitor);
    // Merged a second time, because removing roundabouts and short pieces can leave lines that now
    // follow each other directly.
    RunPass(roads, Lines::Fusiona_Lineas_Seguidas, "Fusionando ", kAllLayers, stats.Get("NetWorkFusion"),
            monitor);
}

void TMapImport::Simplifica_Red_Capas(Lines& roads, TMapStats& stats) {
    Borra_Velocidad_Routing(roads);
    // One pass for each layer, both ends included, so roads are merged only with others of their
    // own layer.
    for (int layer = LAYER_Motorway; layer <= LAYER_ConnectingRoad; layer++)
        RunPass(roads, Lines::Fusiona_Lineas_Seguidas, DString("Fusionando c=") << layer, layer,
                stats.Get(DString("NetWorkFusionLayer") << layer), monitor);
}

void TMapImport::CreateSimplifiedNetwork(TMapa& map, TRedesMapa& networks, TMapStats& stats) {
    constexpr int kMainRoadLevel = 1;
    constexpr double kJoinDegrees = 0.009;
    monitor.Detail = PtrIdiomaDef->Fendrilo[6];  // "Making the network of main roads"
    // A reference into the map: everything done to roads below changes the map that the network is
    // then made from.
    Lines& roads = FeaturesOf(map);
    roads.capas = layerDefinition;
    LoadMainRoads(roads);
    Save_Mapa_Debug(roads, "z2_prered_Completa");
    // Direction and level are made equal before merging, so that lines don't differ in them. The
    // same level is passed to the network creator below.
    for (TPolilineaCoords& road : roads.lineas) road.sentido = 0, road.nivel = kMainRoadLevel;
    Simplifica_Red(roads, stats);
    Save_Mapa_Debug(roads, "z2_prered");

    if (!Has(JOB_NotRoutable)) {
        bool anyRoad = false;
        // LayerOf is asked before capa is used, and its failure skips the line. One line whose
        // layer has a route class is enough.
        for (TPolilineaCoords& line : roads.lineas) anyRoad |= roads.LayerOf(line) && line.capa->clase_ruta;
        if (!anyRoad) FailJob(PtrIdiomaDef->Fendrilo[22504]);  // "The map has no main roads..."
        TRedMapa& fast = networks.GetRed(true);
        TRedCreator creator;
        creator.area = zone, creator.reference = &networks.GetRed(false);
        DString error;
        const TRedCreator::Options options{kMainRoadLevel, DistMinRed, CutsAtIntersections(true),
                                           nodosCeldaRed1, false};
        const bool made = creator.Crea_InformacionRed(map, fast, monitor, options, error);
        Require(made, monitor, DString("Error Creator2.Crea_InformacionRed: ") << error);
        fast.tolerance = kJoinDegrees;
    }
    // Must come after the network is made, as it wipes the routing data of every road. What
    // remains serves the coarser map levels.
    Simplifica_Red_Capas(roads, stats);
    Save_Mapa_Debug(roads, "ZX");
}
