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
        int16_t BuscaTipoAdd(std::string_view text);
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
    PlaceCollection places;

    bool compiled = false;
    std::vector<LocalizedNameList> countries;
    IndexFigures figures;
};
