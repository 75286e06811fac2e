#pragma once
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

// Finds the files of a tiled set: where its description says, in any letter case, in a folder below, or at
// the same place in another of the user's map folders. A name may hold "*" and "?".
//
// Each folder is listed once, so a missing tile costs no more than one that is there. Any thread may ask.
class TileFinder {
public:
    TileFinder();  // takes the map folders from the settings

    bool Find(TStringNomFitx& name);  // it becomes the real one
    std::vector<TStringNomFitx> FilesBelow(const TStringNomFitx& folder);
    void Forget();  // the folders are listed anew

private:
    using Listing = std::multimap<std::string, std::string>;  // from bare names in small letters to paths

    std::vector<TStringNomFitx> Places(const TStringNomFitx& name) const;
    const Listing& List(const TStringNomFitx& folder);

    std::vector<TStringNomFitx> mapFolders_;
    std::mutex lock_;
    std::map<std::string, Listing> listings_;
};
