#include "files/folders/FetchedFiles.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstdio>
#include <fstream>

#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"

namespace {

TStringNomFitx ListFile() {
    TStringNomFitx name("fetched.txt");
    name.Set_Path_AppData();
    return name;
}

bool HoldTheSame(const TStringNomFitx& a, const TStringNomFitx& b) {
    std::ifstream first(a.c_str(), std::ios::binary), second(b.c_str(), std::ios::binary);
    return first && second &&
           std::equal(std::istreambuf_iterator(first), {}, std::istreambuf_iterator(second), {});
}

}  // namespace

FetchedFiles::FetchedFiles() : known_(Read()) {}

FetchedFiles::List FetchedFiles::Read() {
    List list;
    std::ifstream file(ListFile().c_str());
    Stamp stamp;
    for (std::string name; file >> stamp.size >> stamp.seconds && file.get() && std::getline(file, name);)
        list[name] = stamp;
    return list;
}

// A server tells no time.
FetchedFiles::Stamp FetchedFiles::StampOf(const TStringNomFitx& file) {
    struct stat about {};
    if (stat(file.c_str(), &about) != 0) return {TFitxUtils::Tamanyo_Archivo_b(file), 0};
    return {about.st_size, about.st_mtime};
}

bool FetchedFiles::IsSame(const Stamp& a, const Stamp& b) {
    // Cards keep the local time, in steps of two seconds: summer moves it by an hour.
    constexpr long long kHour = 3600, kStep = 2;
    const long long off = std::abs(a.seconds - b.seconds) % kHour;
    return a.size == b.size && (off <= kStep || off >= kHour - kStep);
}

bool FetchedFiles::IsUntouched(const TStringNomFitx& file) const {
    const auto entry = known_.find(file.c_str());
    return entry != known_.end() && IsSame(StampOf(file), entry->second);
}

bool FetchedFiles::IsUntouchedOrMoved(const TStringNomFitx& file) const {
    if (known_.contains(file.c_str())) return IsUntouched(file);
    const Stamp now = StampOf(file);
    return std::ranges::any_of(known_, [&](const auto& entry) {
        const TStringNomFitx former(entry.first.c_str());
        return IsSame(now, entry.second) && former.nom_fitx_ext() == file.nom_fitx_ext() &&
               !TFitxUtils::Verifica_Existencia_Archivo(former);
    });
}

bool FetchedFiles::IsChanged(const TStringNomFitx& file) const {
    return known_.contains(file.c_str()) && !IsUntouched(file);
}

TStringNomFitx FetchedFiles::PlaceFor(const TStringNomFitx& wanted, long long size,
                                      const TStringNomFitx& fetched) const {
    const auto isFree = [&](const TStringNomFitx& place) {
        if (!TFitxUtils::Verifica_Existencia_Archivo(place) || IsUntouched(place)) return true;
        return TFitxUtils::Tamanyo_Archivo_b(place) == size &&
               (!fetched.strlen() || HoldTheSame(place, fetched));
    };
    TStringNomFitx place = wanted;
    for (int n = 2; !isFree(place); n++) (place = wanted).StrcatNom(DString("-") << n);
    return place;
}

void FetchedFiles::Note(const TStringNomFitx& file) {
    if (file.strchr('\n') < 0) known_[file.c_str()] = noted_[file.c_str()] = StampOf(file);
}

// Another program may have added to the list meanwhile.
void FetchedFiles::Save() {
    if (noted_.empty()) return;
    List list = Read();
    for (const auto& [name, stamp] : noted_) list[name] = stamp;
    noted_.clear();
    TFicheroZKV file;
    if (!file.Abre(ListFile(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe)) return;
    std::string text;
    for (const auto& [name, stamp] : list)
        text += std::to_string(stamp.size) + " " + std::to_string(stamp.seconds) + " " + name + "\n";
    file.CierraEx(file.PonTokenBin(text.data(), std::ssize(text)));
}

bool PutInPlace(const TStringNomFitx& fetched, TStringNomFitx& file) {
    FetchedFiles list;
    file = list.PlaceFor(file, TFitxUtils::Tamanyo_Archivo_b(fetched), fetched);
    if (!TFitxUtils::Move_File(fetched, file)) return false;
    list.Note(file);
    list.Save();
    return true;
}

bool PutBeside(const TStringNomFitx& fetched, TStringNomFitx& file) {
    const TStringNomFitx wanted = file;
    for (int n = 2; TFitxUtils::Verifica_Existencia_Archivo(file); n++) {
        if (HoldTheSame(file, fetched)) return true;
        (file = wanted).StrcatNom(DString("-") << n);
    }
    return TFitxUtils::Move_File(fetched, file);
}
