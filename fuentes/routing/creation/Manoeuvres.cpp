// The turn rules, signposts and lanes that a source knows of.
#include "geo/positions/Distances.h"
#include "polylines/feature/TPolilineaCoords.h"
#include "routing/creation/TRedCreator.h"
#include "vectormaps/fast/MpvfFormat.h"

// What Find gives: a turn at a node, by the positions of its two roads among the entries. Without
// a match the positions stay -1, and Set and AddText do nothing when both are missing.
struct TRedCreatorBase::Manoeuvre {
    TDataCeldaNodos* cell = nullptr;
    int node = 0;  // within it
    std::span<TVecinoCarrEx> entries;
    int from = -1, to = -1;  // among them

    bool Found() const { return from >= 0 && to >= 0; }
    int Rule() const { return Found() ? entries[to].TurnFrom(from) : TURN_Forbidden; }
    void Set(int rule) const {
        if (Found()) entries[to].SetTurnFrom(from, rule);
    }
    // A preferred turn keeps its rule, but a forbidden one is replaced.
    void MarkLanes() const {
        if (Rule() != TURN_Preferred) Set(TURN_WithLanes);
    }

    // An entry that wasn't found is stored as the one that no node has.
    void AddText(const DString& text, bool toEarlierOne) const {
        // Also keeps a null cell from being used, since Find sets a position only after it has the
        // cell.
        if (from < 0 && to < 0) return;
        const TDataCeldaNodos::Signpost added{uint32_t(node), uint32_t(from < 0 ? kMostEntries : from),
                                              uint32_t(to < 0 ? kMostEntries : to), text};
        auto& all = cell->signposts;
        // Signposts stay sorted by node, which this search relies on. A new one goes before the
        // others of its node.
        const auto first =
            std::ranges::lower_bound(all, node, {}, [](const auto& signpost) { return int(signpost.node); });
        for (auto same = first; toEarlierOne && same != all.end() && same->node == node; ++same)
            if (same->arrival == added.arrival && same->departure == added.departure)
                return void(same->text << text);
        all.insert(first, added);
    }
};

// The cells must be in order of firstNode. With first nodes 0, 400 and 900, node 400 finds the
// cell at 900 as the next one, and steps back to the one at 400.
auto TRedCreatorBase::Find(int from, int node, int to) -> Manoeuvre {
    const auto after = std::ranges::upper_bound(cells_, node, {}, &TDataCeldaNodos::firstNode);
    if (after == cells_.begin() || !after[-1].Holds(node)) return {};
    TDataCeldaNodos& cell = after[-1];
    Manoeuvre found{&cell, node - cell.firstNode, cell.Entries(node - cell.firstNode)};
    for (int i = 0; i < std::ssize(found.entries); i++) {
        // The crossing that AddNode makes has segment 0, and could pass for a road with that
        // number.
        if (found.entries[i].otherMap) continue;
        const int segment = cell.links[found.entries[i].link].segment;
        if (segment == from) found.from = i;
        if (segment == to) found.to = i;
    }
    return found;
}

void TRedCreatorBase::Anyade_Maniobra_Prohibida(int from, int node, int to) {
    Find(from, node, to).Set(TURN_Forbidden);
}
void TRedCreatorBase::Anyade_Maniobra_Prioritaria(int from, int node, int to) {
    Find(from, node, to).Set(TURN_Preferred);
}

// The first obligatory turn from an arrival closes the other exits; a later one finds some closed
// and just opens its own. With exits 1, 2 and 3, obliging 1 and then 2 leaves 1 and 2 open and 3
// forbidden. The way back into the arrival isn't touched.
void TRedCreatorBase::Anyade_Maniobra_Obligada(int from, int node, int to) {
    const Manoeuvre turn = Find(from, node, to);
    if (!turn.Found()) return;
    const auto isArrival = [&](const TVecinoCarrEx& entry) { return &entry == &turn.entries[turn.from]; };
    if (std::ranges::all_of(turn.entries, [&](const TVecinoCarrEx& entry) {
            return isArrival(entry) || entry.TurnFrom(turn.from);
        }))
        for (TVecinoCarrEx& entry : turn.entries)
            if (!isArrival(entry)) entry.SetTurnFrom(turn.from, TURN_Forbidden);
    turn.Set(TURN_Allowed);
}

// A preferred or forbidden turn stays as it is.
void TRedCreatorBase::Anyade_Info_Carriles_Nodo(int from, int node, int to) {
    if (const Manoeuvre turn = Find(from, node, to); turn.Rule() == TURN_Allowed) turn.Set(TURN_WithLanes);
}

// A fork needs both branches, so nothing is marked if one is negative.
void TRedCreatorBase::Anyade_Bifurcacion_MultiLane(int from, int node, int first, int second) {
    if (first < 0 || second < 0) return;
    for (const int to : {first, second}) Find(from, node, to).MarkLanes();
}

void TRedCreatorBase::Anyade_Bifurcacion_SalidaAutopista(int from, int node, int ahead, int exit) {
    if (ahead < 0 || exit < 0) return;
    Find(from, node, ahead).Set(TURN_Preferred);
    Find(from, node, exit).MarkLanes();
}

void TRedCreatorBase::Anyade_Info_Signpost_Nodo(int from, int node, int to, const DString& text) {
    Find(from, node, to).AddText(text, false);
}

// Texts for the same pair of roads are joined into one signpost, unlike those of
// Anyade_Info_Signpost_Nodo, which get a record each.
void TRedCreatorBase::Anyade_LaneInfo_Nodo(int from, int node, int to, const DString& text) {
    if (mapVersion >= mpvf::WithLanguages) Find(from, node, to).AddText(text, true);
}

// Headings must be in the order of the entries. Roads whose headings differ by 50 degrees or less
// forbid the turn between them, and so does a road with itself: 0 and 0.5 rad (about 29 degrees)
// are closed both ways, 0 and 3 rad open. This overwrites rules set before, so it has to run ahead
// of the other calls. A single road keeps its rule.
void TRedCreatorBase::Anula_Giros_V(int node, std::span<const float> headings) {
    constexpr double kNarrowest = 50 * std::numbers::pi / 180;
    const std::span<TVecinoCarrEx> entries = Find(-1, node, -1).entries;
    const int count = int(std::min(entries.size(), headings.size()));
    for (int to = 0; count > 1 && to < count; to++)
        for (int from = 0; from < count; from++)
            entries[to].SetTurnFrom(from,
                                    std::abs(Diferencia_Rumbos(headings[to], headings[from])) > kNarrowest
                                        ? TURN_Allowed
                                        : TURN_Forbidden);
}

// The pieces must be sorted by segment; of several with the same one, the first is given.
int TRedCreatorBase::IdTramo_to_IdVec2(const RoadPieces& pieces, int segment) {
    const auto found = std::ranges::lower_bound(pieces, segment, {}, &TCarretera2::segment);
    return found != pieces.end() && found->segment == segment ? int(found - pieces.begin()) : -1;
}

bool TRedCreatorBase::UsarEndRedSimplificada(int roadClass, const TPolilineaCoords& line,
                                             const std::set<int>* layers, const std::set<int>* classes) {
    return (layers && layers->contains(line.capa_id)) || (classes && classes->contains(roadClass));
}
