/*
 * Reads the source roads twice, first to build the network pieces and later to feed the address
 * index, and adds the turn bans. While pieces are made, NoteRoad ties each road id, or for an MP
 * file each pair of end nodes, to the record number that serves as segment. The ban step looks its
 * roads up there, so it must follow the filling of the pieces.
 */
#include "mapimport/generic/TRedCreatorCM.h"

#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TDatosShapeDBF.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"
#include "mapimport/generic/TMapImportCM.h"

namespace {

constexpr int kBadDefinitionWarning = 111000;

// The order counts: (2, 3) gives 2 * 2^32 + 3, and (3, 2) another key. The cast keeps a negative
// last node from filling the upper half with ones.
long long NodePair(long long first, long long last) { return first << 32 | uint32_t(last); }

// The roads of one manoeuvre, from the rows of a link table.
struct LinkedManoeuvre {
    enum RowType { From = 1, To, Further };
    long long from = -1, via = -1, to = -1;

    // Rows must come in order of type. (1, 10), (2, 20), (3, 30) first give from 10 and to 20,
    // then the third moves 20 to via and makes 30 the end. A turn of two roads leaves via at -1; a
    // type above 3 empties the manoeuvre.
    void Take(long long type, long long road) {
        if (type == From) from = road;
        if (type == Further) via = to;
        if (type == To || type == Further) to = road;
        if (type > Further) *this = {};
    }
};

}  // namespace

TRedCreatorCM::TRedCreatorCM(TMapImportCM& job) : SourceNetworkCreator(job), source_(job) {}

void TRedCreatorCM::NoteRoad(const TPolilineaCoords& line, int segment) {
    if (job_.roadRestrictionsMap.strlen() && line.ext_routing && line.ext_routing->id)
        segments_.AnyadeEq(line.ext_routing->id, segment);
}

void TRedCreatorCM::Rellena_Vector_TCarretera3(TMapaVectorial&, RoadPieces& pieces, TMonitorProc& monitor,
                                               const Options& options) {
    SourceReader roads(job_.networkFile, job_);
    pieces.reserve(roads.table.Count());
    roads.ForEach(monitor, [&](TPolilineaCoords& line, int record) {
        source_.ClassifyRoad(line);
        const TCapaPolilineas* layer = RoadLayer(line);
        // With an area set, a road stays if its rectangle touches the area, so it may reach
        // outside.
        if (!layer || (area.filled && (line.Crea_Rects(), !area.Rect_Contacto(line.rect)))) return;
        const size_t known = pieces.size();
        AddPieces(line, *layer, record, options, pieces);
        const bool coded = line.ext_routing && line.ext_routing->tmc.strlen();
        // The pieces keep a pointer to this copy. A deque leaves its elements in place as it
        // grows, where a vector could move them and break the earlier pointers.
        if (coded) withCodes_.emplace_back(line).Crea_Rects();
        for (TCarretera3& piece : std::span(pieces).subspan(known))
            piece.line = coded ? &withCodes_.back() : nullptr;
        NoteRoad(line, record);
    });
}

// The roads are read once more, which takes less memory than keeping them.
void TRedCreatorCM::Lee_Info_Geocodes(TMapaVectorial&, RoadPieces& pieces, TIndiceGeoCodesMPVFCreator& index,
                                      TMonitorProc& monitor) {
    // The same file gives the same record numbers as before, so a record leads back to its pieces.
    SourceReader(job_.networkFile, job_).ForEach(monitor, [&](TPolilineaCoords& line, int record) {
        const TExtRoutingInfo* road = line.ext_routing.get();
        const TCarretera3* piece =
            road && (road->TieneStreetNums() || road->left_area_id) ? PieceOf(pieces, record) : nullptr;
        if (!piece) return;
        if (const StreetPiece street(line, record, piece->start); street.name.strlen())
            index.Anyade_Tramo(street, int32_t(road->left_area_id), int32_t(road->right_area_id), false);
    });
    if (job_.Has(JOB_DropNeighbourhoods)) index.Borra_Barrios(true, addressindex::CityLevel);
}

// ---- Turn bans

void TRedCreatorCM::Ban(RoadPieces& pieces, long long fromId, long long toId) {
    const int from = segments_.Teleatlas64_a_Varno32(fromId), to = segments_.Teleatlas64_a_Varno32(toId);
    // Two roads that share no node make no turn, and their ban is dropped.
    if (const int node = Get_Vectors_Intersec(pieces, from, to); node != kNoNode)
        Anyade_Maniobra_Prohibida(from, node, to);
}

void TRedCreatorCM::ReadPlainBans(const DString& name, RoadPieces& pieces, TMonitorProc& monitor) {
    const TStringNomFitx file = job_.WorkFile(name, "dbf");
    TShapesDBFParser table;
    if (!Exists(file)) FailMissingFile(file);
    if (DString error; !table.Abre(file, error, nullptr, false)) FailJob(error);
    for (const Relation which : {Relation::RestrictionA1, Relation::RestrictionA2})
        RequireColumn(table, file, which);
    TDatosShapeDBF row;
    monitor.Start(table.Numero());
    for (int i = 0; i < table.Numero(); i++, Advance(monitor)) {
        int roads[4];
        if (!table.GetDatosShape(i, row) || !row.GetRestrictions(roads))
            FailMissingKey(WithExtension(file, "prt"), "*.restrA1, *.restrA2");
        Ban(pieces, roads[0], roads[1]);
    }
}

void TRedCreatorCM::ReadLinkedBans(const std::vector<DString>& own, const std::vector<DString>& linked,
                                   RoadPieces& pieces, TMonitorProc& monitor) {
    // Positions of the words in each half of a definition, for example
    // "bans|CODE|KEY|X#links|KEY|TYPE|ROAD".
    enum OwnWord { OwnTable, CodeColumn, OwnKeyColumn };
    enum LinkedWord { LinkTable, KeyColumn, TypeColumn, RoadColumn };
    constexpr int kProhibitedTurn = 2103;
    SourceTable paths, manoeuvres;
    OpenRequired(paths, linked[LinkTable]);
    OpenRequired(manoeuvres, own[OwnTable]);

    std::vector<std::array<long long, 3>> rows;
    ForEachRow(paths, monitor, [&](int row) {
        rows.push_back({paths.Number(row, linked[KeyColumn]), paths.Number(row, linked[TypeColumn]),
                        paths.Number(row, linked[RoadColumn])});
    });
    // Sorts by key, then by type, which is the order that Take needs whatever the order in the
    // table.
    std::ranges::sort(rows);
    std::unordered_map<long long, LinkedManoeuvre> byKey;
    for (const auto& [key, type, road] : rows) byKey[key].Take(type, road);

    std::map<long long, bool> prohibited;  // by all rows of its key
    ForEachRow(manoeuvres, monitor, [&](int row) {
        // A key starts as true and one row with another code turns it false for good: 2103 and
        // 2103 ban the turn, 2103 and 2104 do not.
        prohibited.try_emplace(manoeuvres.Number(row, own[OwnKeyColumn]), true).first->second &=
            manoeuvres.Number(row, own[CodeColumn]) == kProhibitedTurn;
    });
    // A via road means more than two roads, which a ban at a single node cannot express. A key
    // without link rows gets an empty manoeuvre here, with both roads at -1.
    for (const auto& [key, banned] : prohibited)
        if (const LinkedManoeuvre& turn = byKey[key]; banned && turn.via < 0) Ban(pieces, turn.from, turn.to);
}

void TRedCreatorCM::Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) {
    constexpr size_t kWordsOfTable = 4;
    const std::vector<DString> parts = WordsOf(job_.roadRestrictionsMap, "#");
    if (parts.empty()) return;
    monitor.Detail = PtrIdiomaDef->Fendrilo[14];  // "Reading the turn restrictions"
    if (parts.size() == 1) return ReadPlainBans(parts[0], pieces, monitor);
    const std::vector<DString> own = WordsOf(parts[0], "|"), linked = WordsOf(parts[1], "|");
    // A definition with too few words costs the job its turn bans but does not stop it.
    if (std::min(own.size(), linked.size()) < kWordsOfTable)
        return WarnJob(kBadDefinitionWarning, DString(" roadRestrictionsMap bad defined ")
                                                  << job_.roadRestrictionsMap);
    ReadLinkedBans(own, linked, pieces, monitor);
}

// ---- Those of an MP file

void TRedCreatorMP::NoteRoad(const TPolilineaCoords& line, int segment) {
    if (job_.roadRestrictionsMap.strlen())
        roads_.AnyadeEq(NodePair(line.Vertices().front().Aux(), line.Vertices().back().Aux()), segment);
}

void TRedCreatorMP::Trata_Maniobras_Prohibidas(RoadPieces& pieces, TMonitorProc& monitor) {
    if (!job_.roadRestrictionsMap.strlen()) return;
    monitor.Detail = PtrIdiomaDef->Fendrilo[14];  // "Reading the turn restrictions"
    // Of two roads between the same nodes, the one that is drawn this way.
    const auto between = [&](int a, int b) {
        // Tries the road as drawn from a to b, then the reverse. The second value is true for the
        // first case; a negative segment means that neither is known.
        const int along = roads_.Teleatlas64_a_Varno32(NodePair(a, b));
        return std::pair(along >= 0 ? along : roads_.Teleatlas64_a_Varno32(NodePair(b, a)), along >= 0);
    };
    SourceReader file(job_.Calibrated(job_.roadRestrictionsMap), job_);
    file.set.acceptRestriction = [&](TCjtoPolilineasCoords&, int fromNode, int viaNode, int toNode) {
        const auto [from, along] = between(fromNode, viaNode);
        // The search needs the pieces sorted by segment. For a road cut into pieces 0-1 and 1-2,
        // the via node is 2 when the road is drawn towards it and 0 when it is drawn away from it.
        const auto own = std::ranges::equal_range(pieces, from, {}, &TCarretera2::segment);
        if (!own.empty())
            Anyade_Maniobra_Prohibida(from, along ? own.back().end : own.front().start,
                                      between(viaNode, toNode).first);
        return true;
    };
    // The features are ignored: this pass runs for the restrictions, which reach the callback
    // above.
    file.ForEach(monitor, [](TPolilineaCoords&, int) {});
}
