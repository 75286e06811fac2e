/*
 * Builds a road network from the lines of a vector map. Lines on routing layers are copied to
 * pieces, which are cut and joined at their ends, simplified for levels above 0, divided into
 * cells and stored in the network; the address index comes last. The cells wait in `cells_`
 * between their creation and their handover, so the hooks for turns and signposts have to run in
 * between. Failures and cancels travel as exceptions to the public entry, which turns them into
 * false and empties the network.
 */
#include "routing/creation/TRedCreator.h"

#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "routing/creation/CreationSteps.h"
#include "routing/network/TRedesMapa.h"
#include "vectormaps/TMapaVectorial.h"

namespace {

constexpr double kDegreesPerMetre = 90 / 1e7, kUnitsPerDegree = (1 << 30) / 180.0;

double ToleranceUnits(const TRedCreator::Options& options) {
    return std::max(options.tolerance, 0.0) * kDegreesPerMetre * kUnitsPerDegree;
}

// Rounds to the nearest step but not below 1, so a speed of 0 still gets code 1. A negative speed,
// or one beyond the scale, gets the highest code.
int SpeedCodeOf(const TCapaPolilineas& layer) {
    const double steps = layer.velocidad / kSpeedStep;
    return steps >= 0 && steps <= kHighestSpeedCode ? std::max(int(std::lround(steps)), 1)
                                                    : kHighestSpeedCode;
}

// The version is read before Vacia and written back after it, so it outlives the emptying. A
// network that belongs to a set is withdrawn from it first, while it still has its contents.
void EmptyButForVersion(TRedMapa& network) {
    if (auto* set = dynamic_cast<TRedesMapa*>(network.padre)) set->Withdraw();
    const int version = network.version;
    network.Vacia();
    network.version = version;
}

// Directions and banned turns are cleared first, so the steps below see pieces that are open both
// ways. The graph is simplified twice, the second time on what the first pass left.
void Simplify(LineEnds& ends, RoadPieces& pieces, TMonitorProc& monitor) {
    for (TCarretera3& piece : pieces) piece.direction = TCarretera2::BothWays, piece.bannedTurns = {};
    ConectaFerrys(ends, pieces, monitor);
    // "Simplifying the road network"
    monitor.Process = PtrIdiomaDef->DudazUZI[24283];
    Elimina_Nodos1_Cortos(ends, pieces);
    Simplifica_Grafo(ends, pieces, monitor);
    Simplifica_Grafo(ends, pieces, monitor);
}

}  // namespace

// Start would take back a cancel.
CreationStep::CreationStep(TMonitorProc& monitor, const char* text, size_t count) : monitor_(monitor) {
    monitor.Numero = SaturateInt(int64_t(count));
    // A text that ends with an open bracket gets the count and the closing one: "copying vectors
    // (" with 250 lines reads "copying vectors (250)".
    monitor.Process = std::string_view(text).ends_with('(') ? DString(text) << count << ")" : DString(text);
    Look();
}

// An increment of 0 asks the monitor whether to go on without moving it.
void CreationStep::Look() {
    monitor_.Position = done_;
    if (!monitor_.Incre(0)) throw CreationCancelled();
}

void TRedCreator::Rellena_Vector_TCarretera3(TMapaVectorial& map, RoadPieces& pieces, TMonitorProc& monitor,
                                             const Options& options) {
    CreationStep step(monitor, "Step 1. copying vectors (", map.Numero());
    const auto layers = map.features.capas.ById();
    // Next stands in the loop header so that lines skipped by `continue` count as progress too.
    for (int i = 0; i < map.Numero(); i++, step.Next()) {
        TPolilineaCoords& line = map.features[i];
        const auto layer = layers.find(line.capa_id);
        // A line without a level counts as level 0. An area that is not filled lets lines through
        // wherever they lie.
        if (!IsRoad(line) || layer == layers.end() || !layer->second->clase_ruta ||
            (options.level != kAllLevels &&
             (line.nivel == line.kNoLevel ? 0 : line.nivel) != options.level) ||
            (area.filled && !area.Rect_Contacto(line.rect)))
            continue;
        // Without `useLineIds`, a firstSegment of 1000 makes the line at place 2 segment 1002,
        // whether or not the lines before it were roads.
        AddPieces(line, *layer->second, firstSegment + (useLineIds ? line.id_origen : i), options, pieces);
    }
}

bool TRedCreator::IsRoad(const TPolilineaCoords& line) {
    return (line.tipo == POLIL__LINEA || line.tipo == POLIL__LINEA_CERRADA) && line.Vertices().size() > 1;
}

void TRedCreator::AddPieces(const TPolilineaCoords& line, const TCapaPolilineas& layer, int segment,
                            const Options& options, RoadPieces& pieces) const {
    constexpr int kFerryLayer = 26;
    TCarretera3 piece;
    piece.category = layer.clase_ruta;
    piece.speed = uint8_t(SpeedCodeOf(layer));
    piece.Rellena_cx(line);
    piece.segment = segment;
    // Usable ids run from 0 to kNoSegment - 1.
    if (piece.segment < 0 || piece.segment >= kNoSegment)
        throw std::runtime_error("The map has too many lines for a road network");
    if (options.level == 1 && line.capa_id == kFerryLayer)
        piece.levels = {-1, -1}, piece.category = ROAD_Ferry;
    // Each ring becomes a piece of its own with the same attributes, so several pieces may share
    // one segment id.
    line.ForEachRing([&](int first, int count) {
        if (count < 2) return;
        TCarretera3& part = pieces.emplace_back(piece);
        for (const TPuntoCoord& vertex : line.Vertices().subspan(first, count))
            part.geometry.emplace_back(vertex.lon, vertex.lat);
        // A closed ring gets its first point again at the end, so a square of 4 vertices has 5
        // points.
        if (line.IsClosedKind()) part.geometry.push_back(TPointIG(part.geometry.front()));
        part.Elimina_Puntos_Repetidos(ToleranceUnits(options));
    });
}

LineEnds TRedCreator::MakeEnds(RoadPieces& pieces, TMonitorProc& monitor, const Options& options) {
    // Cutting comes first, because the joining must see the ends that the cuts create.
    Efectua_Cortes(pieces, ToleranceUnits(options), options.useIntersections, monitor);
    return JoinEnds(pieces, ToleranceUnits(options), monitor);
}

void TRedCreator::Run(TMapa& map, TRedMapa& network, TMonitorProc& monitor, const Options& options) {
    RoadPieces pieces;
    TMapaVectorial* vectors = map.GetMapaVectorialEd();
    if (vectors) Rellena_Vector_TCarretera3(*vectors, pieces, monitor, options);
    LineEnds ends = MakeEnds(pieces, monitor, options);
    // Without a vector map no lines have been copied, so this also ends the run before `*vectors`
    // is used below.
    if (pieces.empty()) throw std::runtime_error(kNoRoads);
    Calcula_Extremos_Frontera(ends, pieces, monitor);
    if (reference) MarkBorderEnds(ends, pieces, *reference);
    if (options.level > 0) Simplify(ends, pieces, monitor);
    Separa_Nodos_8(ends, pieces);
    // Counted after Separa_Nodos_8, so that whatever it did to the ends is included.
    if (ends.size() > kNodeMask)
        // "The map has too many junctions for a road network"
        throw std::runtime_error(PtrIdiomaDef->DudazUZI[24285]);
    if (options.createTMC && network.detailed) Lee_Extras_TMC(network, map, monitor, pieces);

    if (!ends.empty()) {  // nothing may be left of a few main roads
        cells_ = Separa_Por_Celdas(ends, pieces, options.maxNodes < 1 ? kUsualCellNodes : options.maxNodes,
                                   monitor);
        Crea_RedDefinitiva(network, cells_, std::exchange(ends, {}), pieces, monitor);
        // "Adding signposts and forbidden turns"
        monitor.Process = PtrIdiomaDef->DudazUZI[24284];
        Trata_Maniobras_Prohibidas(pieces, monitor);
        Trata_Signpost_Info(pieces, monitor);
        network.tolerance = options.tolerance * kDegreesPerMetre;
        // Turns and signposts must be in the cells by now, as `cells_` is left empty here.
        network.SetCells(std::exchange(cells_, {}));
        // "Saving the road network"
        monitor.Process = PtrIdiomaDef->DudazUZI[24281];
        // An empty text tells the caller of a cancel, and "Error!" of a failed save.
        if (!network.Guarda_En_Temporal(compression, &monitor))
            throw std::runtime_error(monitor.HayStop() ? "" : "Error!");
    }
    CreateAddressIndex(*vectors, network, pieces, monitor, options.level);
}

// A cancel leaves `error` as the caller passed it, while other failures put their text there.
bool TRedCreator::Crea_InformacionRed(TMapa& map, TRedMapa& network, TMonitorProc& monitor,
                                      const Options& options, DString& error) {
    EmptyButForVersion(network);
    try {
        Run(map, network, monitor, options);
        monitor.Process = "";
        return true;
    } catch (const CreationCancelled&) {
    } catch (const std::exception& failure) {
        error = failure.what();
    }
    // A run that broke off may leave cells behind, which must not reach the next one.
    cells_.clear();
    EmptyButForVersion(network);
    return false;
}
