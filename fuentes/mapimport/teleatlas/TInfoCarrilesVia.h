#pragma once
#include <map>
#include <set>
#include <unordered_map>
#include <vector>

#include "base/DString.h"

// The lanes of one road element, each a word as map cells store it.
//
// A record applies to lane k when character k of its validity text is "1"; lanes count from 1.
class TInfoCarrilesVia {
public:
    void Anyade_Registro_LL(const DString& validity, int dividerType);
    void Anyade_Registro_LD(const DString& validity, int arrows);
    void Anyade_Registro_LF(const DString& validity, int flow);
    void Anyade_Registro_LE(const DString& validity, int laneEnd);

    // "#", then a letter for each lane from the left, capital for the `selected` ones, with the digits of the
    // dividers between. `forwards`: as the element is drawn. Arrows that have no letter are counted.
    DString Get_Lane_Info(const std::set<int>& selected, bool forwards,
                          std::map<int, int>& unknownArrows) const;

    std::vector<uint16_t> words;

private:
    void Change(const DString& validity, int cleared, int set);
};

using TInfoCarrilesMap = std::unordered_map<int, TInfoCarrilesVia>;  // by segment
