#pragma once
#include <unordered_map>

#include "geocoding/index/TPOI.h"

// The places of a map that is being built, and their section of its file. Points of the same name and
// category are branches of one place.
class PlaceCollection {
public:
    struct Section {
        std::string head, records, tree;
    };

    // as searches compare it; -1: none
    void AddPOI(std::string name, int category, const TPuntoCoord& position);
    // For that position in a file, without what lies outside the rectangle. Throws a std::runtime_error.
    Section Serialize(long long position, const TRectCoordi& rect, bool packed) const;

    bool withCategories = false;
    int points = 0;

private:
    struct Place {
        std::string category;  // the start of its keys
        TPOI poi;
    };
    std::vector<Place> places_;
    std::unordered_map<std::string, size_t> byName_;
};
