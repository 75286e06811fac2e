/*
 * Sorts the files of a folder by map, so that the yearly editions of one map share an entry.
 * PlaceOf picks the path for a new edition from that entry. Once the file is there, Supersede
 * deletes older ones and adds the new one to the entry, so that later lookups agree with the disk.
 */
#include "install/Editions.h"

#include <charconv>
#include <chrono>

#include "base/TRegistra.h"
#include "files/folders/TFitxUtils.h"

namespace downloader {

namespace {

int ThisYear() {
    using namespace std::chrono;
    return int(year_month_day(floor<days>(system_clock::now())).year());
}

int YearOf(const DevicePath& file) {
    const auto edition = Edition::Of(LastName(file));
    return edition ? edition->year : 0;
}

}  // namespace

std::optional<Edition> Edition::Of(const std::string& fileName) {
    constexpr int kOldest = 20, kNewest = 5;  // years from now
    constexpr size_t kDigits = 4;
    const size_t mark = fileName.rfind('_'), dot = fileName.rfind('.');
    // In "Alps_2026.vmap" the mark is at 4 and the dot at 9, and 4 + 1 + 4 is 9; the result is
    // "ALPS.VMAP" and 2026.
    if (mark == fileName.npos || dot == fileName.npos || mark + 1 + kDigits != dot) return {};
    int year = 0;
    const char* const end = fileName.data() + dot;
    // A letter among the four stops the reading before the dot, and the name counts as one without
    // a year.
    if (std::from_chars(end - kDigits, end, year).ptr != end) return {};
    if (year < ThisYear() - kOldest || year > ThisYear() + kNewest) return {};
    return Edition{Capitals(fileName.substr(0, mark) + fileName.substr(dot)), year};
}

std::string FolderContents::MapOf(const std::string& fileName) {
    const auto edition = Edition::Of(fileName);
    return edition ? edition->map : fileName;
}

FolderContents::FolderContents(const DevicePath& folder) : folder_(folder) {
    VectorS<TStringNomFitx> files;
    TFitxUtils::Files_Carpeta((folder + "/").c_str(), files, true);
    for (const TStringNomFitx& file : files)
        files_[MapOf(file.nom_fitx_ext().c_str())].push_back(file.c_str());
}

DevicePath FolderContents::PlaceOf(const std::string& relative) const {
    const DevicePath usual = folder_ + "/" + relative;
    const std::string fileName = LastName(usual);
    const auto known = files_.find(MapOf(fileName));
    if (known == files_.end() || std::ranges::count(known->second, usual)) return usual;
    DevicePath place = usual;
    int latest = 0;
    for (const DevicePath& file : known->second) {
        if (LastName(file) == fileName) return file;
        // With 2023 and 2025 in different folders, 2026 goes beside 2025; an edition newer than
        // the file doesn't draw it.
        if (const int year = YearOf(file); year > latest && year < YearOf(fileName))
            latest = year, place = Above(file) + "/" + fileName;
    }
    return place;
}

void FolderContents::Supersede(const DevicePath& current, const FetchedFiles& installed, bool amongOwnFiles) {
    DevicePaths& editions = files_[MapOf(LastName(current))];
    // Only what Delete_File reports as removed leaves the list; a file without a year, of the same
    // year or newer stays.
    std::erase_if(editions, [&](const DevicePath& file) {
        const int year = YearOf(file);
        if (!year || year >= YearOf(current)) return false;
        if (amongOwnFiles ? !installed.IsUntouchedOrMoved(file.c_str()) : installed.IsChanged(file.c_str()))
            return false;
        RegistraComun(("Older edition removed: " + file).c_str());
        return TFitxUtils::Delete_File(file.c_str());
    });
    if (!std::ranges::count(editions, current)) editions.push_back(current);
}

}  // namespace downloader
