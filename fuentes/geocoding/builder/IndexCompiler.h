#pragma once
#include "geocoding/builder/TAreaAdmin_CRT.h"

// Turns a tree of areas into the bytes of an address index. The same input gives the same bytes.

struct IndexInput {
    const TAreaAdmin_CRT& root;
    int version, codepage;
    bool postcodesAsNames;
    const std::vector<std::string>&prefixes, &suffixes;
    const std::u16string& keyboard;
};

struct IndexFigures {
    struct Part {
        const char* name;
        int bytes;
    };
    std::vector<Part> parts;  // in the order of the file
    long long size = 0, tableSize = 0, namesSize = 0, streetsSize = 0, areaTreeSize = 0, placesSize = 0,
              placeTreeSize = 0;
    long long areas = 0, streets = 0, groups = 0;
};

// As they would stand at the start of a file. What the format can't hold throws a std::runtime_error.
std::string CompileIndex(const IndexInput& input, IndexFigures& figures);
