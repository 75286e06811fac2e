#include "maps/tilesets/TileFinder.h"

#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "settings/TConfig.h"

namespace {

std::string Key(const TStringNomFitx& file) {
    DString bare = file.nom_fitx_ext();
    bare.A_Minusculas();
    return bare.c_str();
}

}  // namespace

TileFinder::TileFinder() {
    VectorS<DString> folders;
    DString(Config->GetDirMapas(true)).Separa_En_Palabras_SinEspacios(";", folders);
    for (const DString& folder : folders) mapFolders_.emplace_back(folder).Set_Final_Slash();
}

// The name itself, then the same below each other map folder.
std::vector<TStringNomFitx> TileFinder::Places(const TStringNomFitx& name) const {
    std::vector<TStringNomFitx> places{name};
    const auto home =
        std::ranges::find_if(mapFolders_, [&](const auto& folder) { return !name.strncmp(folder); });
    if (home == mapFolders_.end()) return places;
    for (const TStringNomFitx& folder : mapFolders_)
        if (&folder != &*home) places.emplace_back(folder).Texto() << name.SubString(home->strlen());
    return places;
}

const TileFinder::Listing& TileFinder::List(const TStringNomFitx& folder) {
    const auto [listing, isNew] = listings_.try_emplace(folder.c_str());
    TStringNomFitx real;
    if (isNew && FindInAnyCase(folder.npath(), real)) {
        WalkFolder(real, true, false, [&files = listing->second](const TStringNomFitx& file, bool isFolder) {
            if (!isFolder) files.emplace(Key(file), file.c_str());
            return false;
        });
    }
    return listing->second;
}

bool TileFinder::Find(TStringNomFitx& name) {
    const std::string key = Key(name), start = key.substr(0, key.find_first_of("*?"));
    if (start == key && TFitxUtils::Verifica_Existencia_Archivo(name)) return true;

    const std::lock_guard lock(lock_);
    for (const TStringNomFitx& place : Places(name)) {
        const Listing& files = List(place.Obten_Carpeta());
        for (auto file = files.lower_bound(start); file != files.end() && file->first.starts_with(start);
             ++file) {
            if (!MatchesPattern(file->first.c_str(), key.c_str())) continue;
            name = file->second.c_str();
            return true;
        }
    }
    return false;
}

std::vector<TStringNomFitx> TileFinder::FilesBelow(const TStringNomFitx& folder) {
    const std::lock_guard lock(lock_);
    std::vector<TStringNomFitx> files;
    for (const TStringNomFitx& place : Places(folder))
        for (const auto& [key, path] : List(place)) files.emplace_back(path.c_str());
    return files;
}

void TileFinder::Forget() {
    const std::lock_guard lock(lock_);
    listings_.clear();
}
