#pragma once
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
