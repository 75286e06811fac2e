#pragma once
#include <map>

#include "tracks/sections/TListaTramosVol.h"

// The last sections of a track, taken out of its list to be made anew. One of the same kind that starts at
// the same point as before stays the same element, so that whoever shows it goes on.
class FormerSections {
public:
    TListaTramosVol& list;

    FormerSections(TListaTramosVol& all, int kept) : list(all) {
        while (list.Numero() > kept) {
            std::unique_ptr<TTramoTrack> section(list.Eliminado_Objeto(list.Numero() - 1));
            sections_[section->first] = std::move(section);
        }
    }

    template <class Section>
    std::unique_ptr<Section> Take(int first) {  // or null
        const auto found = sections_.find(first);
        if (found == sections_.end() || !dynamic_cast<Section*>(found->second.get())) return nullptr;
        return std::unique_ptr<Section>(static_cast<Section*>(found->second.release()));
    }

private:
    std::map<int, std::unique_ptr<TTramoTrack>> sections_;
};
