/*
 * Turns road elements into the pieces of the network and junctions into its ends. A segment is the
 * row of an element in the network table, or of the first element for a joined road, and
 * segments_, junctions_ and the job's speedLimits and lanes all go by it.
 * Rellena_Vector_TCarretera3 must run before MakeEnds, because it notes the junction ids that
 * MakeEnds turns into node numbers. Side tables name elements by id and find their segment through
 * ForEachRoadRow.
 */
#include "mapimport/teleatlas/TRedCreator_Teleatlas.h"

#include "files/translations/TIdiomaDef.h"
#include "mapimport/MapLayers.h"

namespace {

// The order of the tests is their precedence: a roundabout on the unpaved layer is still
// ROAD_Roundabout, and a ferry closed to both directions counts as ROAD_Walking. A toll changes
// the category of motorways alone.
int CategoryOf(const TPolilineaCoords& line, SourceTable& table, int row, bool toll) {
    const long long form = table.Number(row, "FOW");
    if (table.Has("ONEWAY") && table.Text(row, "ONEWAY") == "N") return ROAD_Walking;
    if (table.Number(row, "FEATTYP") == kFerryElement) return ROAD_Ferry;
    if (form == FOW_Motorway) return toll ? ROAD_Toll : ROAD_Highway;
    if (form == FOW_Roundabout) return ROAD_Roundabout;
    if (line.capa_id == LAYER_Unpaved) return ROAD_Backroad;
    if (line.capa_id == LAYER_Pedestrian) return ROAD_Walking;
    return form == FOW_SlipRoad ? ROAD_Ramp : ROAD_Street;
}

TCarretera2::Direction DirectionOf(const TPolilineaCoords& line) {
    return TCarretera2::Direction(std::clamp<int>(line.sentido, -1, 1));
}

TCarretera3 PieceOfElement(const TPolilineaCoords& line, SourceTable& table, int row) {
    constexpr int kLeastClass = 3, kSlipRoadSlowing = 10, kLongestInJunction = 30, kJunctionKinds = 3;
    TCarretera3 piece;
    piece.segment = row, piece.direction = DirectionOf(line);
    piece.length = float(table.Text(row, "METERS").atof());
    // A line without routing data gets the same class as the least important roads, 3.
    piece.layerClass = uint8_t(
        line.ext_routing ? std::min<unsigned>(line.ext_routing->net_category, kLeastClass) : kLeastClass);
    const DString toll = table.Text(row, "TOLLRD");
    piece.toll = toll.strlen() && toll != "0";
    piece.category = uint8_t(CategoryOf(line, table, row, piece.toll));
    // Needs the category, which in turn needs the toll, so these three steps keep their order. The
    // lower bound of 1 means that no piece has speed 0: a ramp with KPH 5 comes to -5 before the
    // division and still gets code 1.
    const long long speed = table.Number(row, "KPH") - (piece.category == ROAD_Ramp ? kSlipRoadSlowing : 0);
    piece.speed = uint8_t(std::clamp<long long>(speed / kKmhPerSpeedCode, 1, kHighestSpeedCode));
    // Only pieces of up to 30 in METERS keep the value, and of it the two lowest bits: 5 becomes
    // 1, and 4 becomes 0.
    piece.pj = piece.length > kLongestInJunction ? 0 : table.Number(row, "PJ") & kJunctionKinds;
    return piece;
}

}  // namespace

void TRedCreator_Teleatlas::ForEachRoadRow(SourceTable& table, TMonitorProc& monitor,
                                           const std::function<void(int, int)>& visit) const {
    ForEachRow(table, monitor, [&](int row) {
        // Ids of elements that were left out of the network give -1 and are skipped. The elements
        // of a joined road share a segment, so it can be visited for several rows.
        if (const int segment = segments_.Teleatlas64_a_Varno32(table.Number(row, "ID")); segment >= 0)
            visit(row, segment);
    });
}

// ---- Roads

// A road that is joined from several elements is the piece of the first one, and has its ends once all have
// come.
void TRedCreator_Teleatlas::FuncAnyadir_vec2(TPolilineaCoords& line, SourceTable& table, int row,
                                             RoadPieces& pieces) {
    // Only the first vertex is held against the area, so a road that starts inside is kept whole
    // and one that merely runs into it is left out. An element that returns here never enters
    // segments_, and side tables then pass it by.
    if (!RoadLayer(line) || (area.filled && !area.Punto_Interior(line.puntos[0])) ||
        table.Number(row, "FOW") == FOW_ForAuthorities)
        return;
    const long long id = table.Number(row, "ID");
    const int joined = source_.simplific.BuscaTramoUnidoPorTramito(id);
    // The first row to come for a joined road becomes its segment; with elements in rows 5 and 9,
    // both get 5.
    const int segment = joined < 0 ? row : firstOfJoined_.try_emplace(joined, row).first->second;
    if (!segments_.AnyadeEq(id, segment)) return;  // two folders have it
    // Has to come before PieceOfElement and AnyadeTramo, which both take the direction from the
    // line.
    if (table.Has("ONEWAY") && table.Text(row, "ONEWAY") == "TF") line.sentido = -1;

    TCarretera3 own = PieceOfElement(line, table, row);
    own.levelUp = own.category == ROAD_Ferry || job_.IsMainRoad(line);
    if (segment == row) pieces.push_back(own);
    if (joined < 0)
        return void(junctions_[row] = {table.Number(row, "F_JNCTID"), table.Number(row, "T_JNCTID")});
    // Looked up only now, since push_back may have moved the pieces.
    TCarretera3& whole = *PieceOf(pieces, segment);
    // Lengths add up, 120 and 80 giving 200, and one toll element makes the whole a toll road.
    // Category and speed stay those of the first element.
    if (segment != row) whole.length += own.length, whole.toll |= own.toll, whole.pj = 0;
    // With the last element this writes the outer junction ids into junctions_ and replaces the
    // line, whose direction now refers to the whole road and is taken again. A road still short of
    // an element keeps the pair of -1, and MakeEnds drops it.
    if (source_.simplific.AnyadeTramo(line, id, junctions_[segment][0], junctions_[segment][1]))
        whole.direction = DirectionOf(line);
}

void TRedCreator_Teleatlas::Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces,
                                                       TMonitorProc& monitor, const Options&) {
    // Must be read before the roads, as it tells which elements belong together. If there is no
    // such file, each element stays a road of its own.
    source_.simplific.Lee(job_.WorkFile("TablaSimplif", "tabla_sim"));
    monitor.Detail = "RED: Step1: Lee Archivo NW => vec2";
    SourceReader roads(job_.networkFile, job_);
    pieces.reserve(roads.table.Count());
    // Sized by rows, not by pieces, because segments are row numbers; rows without a piece keep
    // -1.
    junctions_.assign(roads.table.Count(), {-1, -1});
    roads.ForEach(monitor,
                  [&](TPolilineaCoords& line, int row) { FuncAnyadir_vec2(line, roads.table, row, pieces); });
    segments_.Guarda(job_.WorkFile("TablaNW64", "txt"));
    Anyade_Velocidades_Maximas(pieces, monitor);
    Anyade_Lane_Info(monitor);
}

// Junctions without a road make no end, and roads that lack one are dropped.
LineEnds TRedCreator_Teleatlas::MakeEnds(RoadPieces& pieces, TMonitorProc& monitor, const Options&) {
    constexpr int kRoadJunction = 4120, kBorderCrossing = 4, kFirstMapWithBorders = 20;
    monitor.Detail = "RED: Step1: Lee Archivo JC";
    LineEnds all;
    TTablaTeleAtlasVarno places;
    SourceReader source(job_.Calibrated("jc"), job_);
    source.ForEach(monitor, [&](TPolilineaCoords& junction, int row) {
        const TPuntoCoord& point = junction.puntos[0];
        const long long id = source.table.Number(row, "ID");
        // Junctions in the middle of a joined road are no ends. Those where CreaTablaTramos
        // refused to join are gone from its list and do become ends.
        if ((area.filled && !area.Punto_Interior(point)) ||
            source.table.Number(row, "FEATTYP") != kRoadJunction || source_.simplific.HasJunction(id))
            return;
        // A junction that comes twice finds its first entry again, and a border mark from either
        // row holds.
        if (places.AnyadeEq(id, int(all.size()))) all.emplace_back();
        TExtremoLinea& end = all[places.Teleatlas64_a_Varno32(id)];
        end.exactPosition = {point.lon, point.lat}, end.position = {float(point.Lon()), float(point.Lat())};
        end.international |=
            source.table.Number(row, "JNCTTYP") == kBorderCrossing && mapVersion >= kFirstMapWithBorders;
    });
    if (all.empty()) FailJob(WithNames(PtrIdiomaDef->Fendrilo[23036], "jc"));  // "The source %s is empty."
    places.Guarda(job_.WorkFile("TablaJC64", "txt"));

    for (TCarretera3& piece : pieces)
        piece.start = places.Teleatlas64_a_Varno32(junctions_[piece.segment][0]),
        piece.end = places.Teleatlas64_a_Varno32(junctions_[piece.segment][1]);
    // A road that comes back to the junction where it starts is dropped too. This precedes the
    // numbering below, as the ends store indices of pieces.
    std::erase_if(pieces, [](const TCarretera3& piece) {
        return piece.start < 0 || piece.end < 0 || piece.start == piece.end;
    });
    LineEnds ends;
    // Ends are numbered in the order in which pieces first use them, so unused junctions fall
    // away. Pieces 7-3 and 3-9 become 0-1 and 1-2.
    std::vector<int> numbers(all.size(), kNoNode);
    for (int i = 0; i < std::ssize(pieces); i++)
        for (int* node : {&pieces[i].start, &pieces[i].end}) {
            if (numbers[*node] == kNoNode) numbers[*node] = int(ends.size()), ends.push_back(all[*node]);
            ends[*node = numbers[*node]].pieces.push_back(i);
        }
    return ends;
}

void TRedCreator_Teleatlas::Calcula_Extremos_Frontera(LineEnds& ends, RoadPieces& pieces, TMonitorProc&) {
    // A main road or ferry that just stops, with no other piece at its end, is taken to go on
    // across the border. Marks from MakeEnds are kept.
    for (TExtremoLinea& end : ends)
        end.international |= end.pieces.size() == 1 && pieces[end.pieces[0]].levelUp;
}

// ---- What side tables say of them

bool TRedCreator_Teleatlas::Lee_Extras_TMC(TRedMapa& network, TMapa&, TMonitorProc& monitor,
                                           RoadPieces& pieces) {
    monitor.Detail = "Step 5.752 : Abre tabla RD para TMC";
    SourceTable table;
    if (!Open(table, "rd")) return false;
    std::map<int, std::vector<std::string>> codes;
    ForEachRoadRow(table, monitor,
                   [&](int row, int segment) { codes[segment] = {table.Text(row, "RDSTMC").c_str()}; });
    StoreTrafficCodes(network, pieces, codes);
    return true;
}

// A fast road is driven halfway between its usual speed and its limit.
void TRedCreator_Teleatlas::Anyade_Velocidades_Maximas(RoadPieces& pieces, TMonitorProc& monitor) {
    constexpr int kRecommendedSpeed = 9, kFastLimit = 76, kFastRoad = 51;
    monitor.Detail = "Step 5.7 : Abre tabla SR Speed Restrictions";
    // Done before the table is opened, so that every segment has an entry, 0 for no limit, even
    // without one.
    source_.speedLimits.assign(junctions_.size(), 0);
    SourceTable table;
    if (!Open(table, "sr")) return;
    ForEachRoadRow(table, monitor, [&](int row, int segment) {
        // Clamped before the conversion to keep the number small, and again when stored, since
        // km/h may exceed a byte.
        const int limit = job_.InKmh(int(std::clamp<long long>(table.Number(row, "SPEED"), 0, UINT8_MAX)));
        if (table.Number(row, "SPEEDTYP") != kRecommendedSpeed)
            source_.speedLimits[segment] = uint8_t(std::min<int>(limit, UINT8_MAX));
        TCarretera3& piece = *PieceOf(pieces, segment);
        // With a usual speed of 90 and a limit of 130 the piece gets the code for 110, rounded
        // down. At 60 and 70 nothing changes, because the limit is below 76.
        if (const int usual = piece.speed * kKmhPerSpeedCode;
            usual < limit && limit >= kFastLimit && usual >= kFastRoad)
            piece.speed = uint8_t(std::min((usual + limit) / 2 / kKmhPerSpeedCode, kHighestSpeedCode));
    });
}
