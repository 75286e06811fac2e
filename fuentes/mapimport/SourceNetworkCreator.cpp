/*
 * Holds the steps that network makers share: telling which lines are roads for routing, opening
 * the job's tables, finding where two roads meet, and storing traffic codes. Roads are known by
 * their segment ids. The pieces must be sorted by these, since the search for a shared node halves
 * the range.
 */
#include "mapimport/SourceNetworkCreator.h"

#include "routing/network/TTablaTMCGlobal.h"
#include "vectormaps/fast/MpvfFormat.h"

const TCapaPolilineas* SourceNetworkCreator::RoadLayer(const TPolilineaCoords& line) const {
    const auto layer = layers_.find(line.capa_id);
    return IsRoad(line) && layer != layers_.end() && layer->second->clase_ruta &&
                   !job_.capasNoUsar.contains(line.capa_id)
               ? layer->second
               : nullptr;
}

bool SourceNetworkCreator::Open(SourceTable& table, const char* name) const {
    return OpenTable(table, job_.WorkFile(name, "dbf"), job_.codepage);
}

void SourceNetworkCreator::OpenRequired(SourceTable& table, const char* name) const {
    if (!Open(table, name)) FailMissingFile(job_.WorkFile(name, "dbf"));
}

TCarretera3* SourceNetworkCreator::PieceOf(RoadPieces& pieces, int segment) {
    const int index = IdTramo_to_IdVec2(pieces, segment);
    return index < 0 ? nullptr : &pieces[index];
}

// A closed road has several pieces.
int SourceNetworkCreator::Get_Vectors_Intersec(RoadPieces& pieces, int from, int to) {
    const auto ofRoad = [&](int segment) {
        return std::ranges::equal_range(pieces, segment, {}, &TCarretera2::segment);
    };
    // With `a` from node 3 to 5 and `b` from 5 to 8 the answer is 5.
    for (const TCarretera3& a : ofRoad(from))
        for (const int node : {a.end, a.start})
            for (const TCarretera3& b : ofRoad(to))
                if (b.start == node || b.end == node) return node;
    return kNoNode;
}

void SourceNetworkCreator::StoreTrafficCodes(TRedMapa& network, RoadPieces& pieces,
                                             const std::map<int, std::vector<std::string>>& codesOfSegments) {
    // Roads with the same list of codes share one place.
    std::map<std::vector<std::string>, int> places;
    for (const auto& [segment, codes] : codesOfSegments) places[codes];
    if (places.empty()) return;
    std::vector<std::string> table = {""};
    for (auto& [codes, place] : places) {
        place = int(table.size());
        // Each code but a list's last gets the " ;" that says more follow. The lists {A, B} and
        // {C} make the table "", "A ;", "B", "C", with places 1 and 3. A list needs at least one
        // code to have a place of its own.
        for (const std::string& code : codes) table.push_back(&code == &codes.back() ? code : code + " ;");
    }
    for (TCarretera3& piece : pieces)
        if (const auto codes = codesOfSegments.find(piece.segment); codes != codesOfSegments.end())
            piece.tmc = places[codes->second];
    network.tmc->Compila_GTMC(table);
}

// Older maps have a byte of their own for it, which UTF-8 lacks.
const char* SourceNetworkCreator::SignpostSeparator() const {
    constexpr int kUtf8 = 65001;
    return mapVersion >= mpvf::WithLanguages || !mapCodepage || mapCodepage == kUtf8 ? "@" : "¬";
}
