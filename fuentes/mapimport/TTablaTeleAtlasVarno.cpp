/*
 * Keeps a hash table from 64-bit ids to 32-bit numbers, which can be looked up, changed for known
 * ids and saved as text.
 */
#include "mapimport/TTablaTeleAtlasVarno.h"

#include "files/TFicheroZKV.h"

int TTablaTeleAtlasVarno::Teleatlas64_a_Varno32(long long id) const {
    const auto found = values_.find(id);
    return found == values_.end() ? -1 : found->second;
}

bool TTablaTeleAtlasVarno::SetValor32(long long id, int value) {
    const auto found = values_.find(id);
    if (found != values_.end()) found->second = value;
    return found != values_.end();
}

void TTablaTeleAtlasVarno::Guarda(const TStringNomFitx& name) const {
    constexpr long long kMillion = 1000000;
    std::vector<std::pair<long long, int>> pairs(values_.begin(), values_.end());
    // The hash table has no order of its own; sorting makes the saved file the same for the same
    // pairs.
    std::ranges::sort(pairs);
    TFicheroZKV file;
    if (!file.Abre(name, file.MF_Write | file.MF_Binary)) return;
    // Prints the id in two halves, padded to 12 digits: 12345678901 splits into 12345 and 678901
    // and comes out as 012345678901.
    for (const auto& [id, value] : pairs)
        file.fprintf("%06lld%06lld\t%d\r\n", id / kMillion, id % kMillion, value);
}
