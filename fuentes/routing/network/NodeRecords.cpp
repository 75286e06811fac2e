// Links, cells and the look at a node.
#include "routing/network/TNodoMapa3.h"

// Lengths above 65535 m are halved until they fit, and what is lost is cut off: 100001 m is stored
// as 50000 with exponent 1 and reads back as 100000. Anything above 524280 m is stored as that.
void TUnion2::SetDistance(double metres) {
    constexpr int kHighestExponent = 3;
    const int whole = int(std::clamp<double>(metres, 0, UINT16_MAX << kHighestExponent));
    int halvings = 0;
    while (whole >> halvings > UINT16_MAX) halvings++;
    mantissa = whole >> halvings;
    exponent = halvings;
}

size_t TDataCeldaNodos::MemoriaUsada() const {
    const auto bytes = [](const auto& list) { return list.capacity() * sizeof list[0]; };
    size_t total = sizeof *this + bytes(places) + bytes(firstEntry) + bytes(entries) + bytes(links) +
                   bytes(tmc) + bytes(signposts);
    for (const Signpost& signpost : signposts) total += signpost.text.strlen();
    return total;
}

int TNodoMapa3::vecinos_node_tramo(int segment) const {
    for (int i = 0; i < Numero(); i++)
        if (Link(i).segment == segment) return vecinos_node(i);
    return kNoNode;
}

// An entry that may not be driven has speed 0 here, so it isn't counted.
int TNodoMapa3::Numero_Salidas(bool withFootpaths) const {
    int count = 0;
    for (int i = 0; i < Numero(); i++)
        count += vecinos_speed(i) > 0 && (withFootpaths || vecinos_cat(i) != ROAD_Walking);
    return count;
}

int TNodoMapa3::GetPermisos(int arrival, int departure) const {
    const bool known = arrival >= 0 && departure >= 0 && arrival <= kMostEntries && departure <= kMostEntries;
    // Each arrival has two bits: with `turns` 0xFFFC, arrival 0 is forbidden and 1 is allowed. A
    // value of 0 counts as no rules at all, not as a ban on every turn.
    return known && entries[departure].turns ? entries[departure].TurnFrom(arrival) : TURN_Allowed;
}

bool TNodoMapa3::TieneManiobrasX() const {
    return std::ranges::any_of(
        entries, [](const TVecinoCarrEx& entry) { return entry.turns && entry.turns != entry.kAllTurns; });
}

int TNodoMapa3::BuscaEnlaceAi_tramo(int target, int segment) const {
    // A negative target is left unmasked, because the mask would turn -1 into a valid node number.
    const int wanted = target < 0 ? target : target & kNodeMask;
    int first = -1;
    for (int i = 0; i < Numero(); i++) {
        if (entries[i].otherMap || entries[i].node != wanted) continue;
        if (segment < 0 || Link(i).segment == segment) return i;
        if (first < 0) first = i;
    }
    return first;
}
