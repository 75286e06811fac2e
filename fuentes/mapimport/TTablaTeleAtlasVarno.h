#pragma once
#include <unordered_map>

#include "base/TStringNomFitx.h"

// The numbers that the factory has given to what a source names by ids of 64 bits. Of two pairs with the same
// id the first one counts.
class TTablaTeleAtlasVarno {
public:
    // false: it was there
    bool AnyadeEq(long long id, int value) { return values_.try_emplace(id, value).second; }
    int Teleatlas64_a_Varno32(long long id) const;  // -1: none
    // false: no such id
    bool SetValor32(long long id, int value);
    void Guarda(const TStringNomFitx& file) const;  // as text, by ascending id; a failure passes

private:
    std::unordered_map<long long, int> values_;
};
