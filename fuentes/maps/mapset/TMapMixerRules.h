#pragma once
#include <span>
#include <vector>

#include "base/DString.h"

class TItemXML;
class TMapa;

// Layers that are hidden while two certain vector maps are shown together, because both have them.
//
// The rules stand in "MixMapRules.xml", beside the settings or else the program, which is read once. None
// ships.
class TMapMixerRules {
public:
    void Update(std::span<TMapa* const> displayOrder);  // the front one first

private:
    // One map of a pair.
    struct TMapCombinationM {
        int id = 0;    // its international one
        DString type;  // or its extension
        std::vector<int> hiddenLayers;

        bool IsOk() const { return id || type.strlen(); }
        bool IsMap(const TMapa& map) const;
        void ApplyTo(TMapa& map) const;
    };
    struct TMapCombination {
        TMapCombinationM parts[2];

        bool Read(const TItemXML& rule);
        void Update(std::span<TMapa* const> displayOrder) const;
    };

    void Load();

    bool loaded_ = false;
    std::vector<TMapCombination> rules_;
};
