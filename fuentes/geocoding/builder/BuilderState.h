#pragma once
#include <unordered_map>

#include "geocoding/builder/IndexCompiler.h"
#include "geocoding/builder/PlaceCollection.h"
#include "geocoding/builder/TIndiceGeoCodesMPVFCreator.h"

// What the sources of TIndiceGeoCodesMPVFCreator share, and nobody else needs.
struct TIndiceGeoCodesMPVFCreator::State {
    struct TCategoriaAdmin {
        DString name;
        int level;
    };
    // Areas by a number, in the order of their arrival.
    using ById = std::unordered_map<long long, std::vector<TAreaAdmin_CRT*>>;

    // The words before or behind the names of streets, each once.
    class TypeList {
    public:
        int16_t FindOrAddType(std::string_view text);
        std::vector<std::string> texts;

    private:
        std::unordered_map<std::string, int16_t> numbers_;
    };

    unsigned flags = 0;
    std::set<std::string> excludedCountries;
    std::u16string keyboard;
    std::vector<TCategoriaAdmin> categories;  // one for each depth of the XML tree

    ById byId, byOtherId, byIdEnd;
    std::unordered_map<std::string, TAreaAdmin_CRT*> byCode;  // emptied by each change of the tree

    TypeList prefixes, suffixes;

    // Pieces of road on their way to their towns. Sources give them in any order, so they are handed over
    // many at once and town by town: each alone would be far in memory from the one before.
    struct WaitingPiece {
        TAreaAdmin_CRT* town;
        size_t name;  // where it begins in `waitingNames`
        int16_t prefix, suffix;
        TTramoCalle_v2 segment;
        TRectCoordf extent;
    };
    static constexpr size_t kMostWaiting = 1 << 18;
    std::vector<WaitingPiece> waiting;
    std::string waitingNames;  // each with its zero

    PlaceCollection places;

    bool compiled = false;
    std::vector<LocalizedNameList> countries;
    IndexFigures figures;
};
