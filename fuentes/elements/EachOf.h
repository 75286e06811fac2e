#pragma once
#include <algorithm>
#include <iterator>
#include <vector>

#include "elements/TElementoGPSMultipleProps.h"

// The elements that are selected together, or else that one.
inline std::vector<TElementoGPS*> EachOf(TElementoGPS& e) {
    auto* const several = dynamic_cast<TElementoGPSMultipleProps*>(&e);
    if (!several) return {&e};
    std::vector<TElementoGPS*> all;
    for (TElementoGPS& one : several->elems) all.push_back(&one);
    return all;
}

// Whether its file, which holds several tracks, routes and waypoints, is selected, too.
inline bool ComesWithFile(const TElementoGPS& e, const std::vector<TElementoGPS*>& selected) {
    return e.padre && e.padre->Tipo() == OBJ_ElementSet && std::ranges::count(selected, e.padre);
}

// The same, with what a file of several tracks, routes and waypoints holds instead of the file, once.
inline std::vector<TElementoGPS*> OneByOne(TElementoGPS& e) {
    std::vector<TElementoGPS*> all;
    const std::vector<TElementoGPS*> selected = EachOf(e);
    for (TElementoGPS* one : selected) {
        if (ComesWithFile(*one, selected)) continue;
        const int members = one->Tipo() == OBJ_ElementSet ? one->Numero() : 0;
        if (!members) all.push_back(one);
        for (int i = 0; i < members; i++)
            if (TElementoGPS* const member = one->ElemN(i); member && member->Numero())
                std::ranges::copy(OneByOne(*member), std::back_inserter(all));
    }
    return all;
}
