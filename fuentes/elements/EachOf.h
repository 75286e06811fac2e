#pragma once
#include <algorithm>
#include <iterator>
#include <unordered_set>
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

// The files that hold them, each once.
inline VectorP<TElementoGPS> FilesOf(TElementoGPS& e) {
    VectorP<TElementoGPS> files(10, 10, false);
    std::unordered_set<const TElementoGPS*> known;
    for (const TElementoGPS* one : EachOf(e))
        if (TElementoGPS* const file = one->GetPersistentElem(); file && known.insert(file).second)
            files.Anyade(file);
    return files;
}

// Whether something that holds it is selected, too: its file, or the waypoint of a photo.
inline bool ComesWithOther(const TElementoGPS& e, const std::unordered_set<const TElementoGPS*>& selected) {
    for (const TElementoGPS* holder = e.padre; holder; holder = holder->padre)
        if (selected.contains(holder)) return true;
    return false;
}

// The same, with what a file of several tracks, routes and waypoints holds instead of the file, once.
inline std::vector<TElementoGPS*> OneByOne(TElementoGPS& e) {
    std::vector<TElementoGPS*> all;
    const std::vector<TElementoGPS*> each = EachOf(e);
    const std::unordered_set<const TElementoGPS*> selected(each.begin(), each.end());
    for (TElementoGPS* one : each) {
        if (ComesWithOther(*one, selected)) continue;
        const int members = one->Tipo() == OBJ_ElementSet ? one->Numero() : 0;
        if (!members) all.push_back(one);
        for (int i = 0; i < members; i++)
            if (TElementoGPS* const member = one->ElemN(i); member && member->Numero())
                std::ranges::copy(OneByOne(*member), std::back_inserter(all));
    }
    return all;
}
