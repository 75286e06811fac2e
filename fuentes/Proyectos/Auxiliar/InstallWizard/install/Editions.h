#pragma once
#include <map>
#include <optional>
#include <string>

#include "StorageElements/DeviceFiles.h"
#include "files/folders/FetchedFiles.h"

namespace downloader {

// A map that comes out anew each year: "Alps_2026.vmap".
struct Edition {
    std::string map;  // its name without the year
    int year;

    // None for a name without a year, or with one that is long past or far ahead.
    static std::optional<Edition> Of(const std::string& fileName);
};

// What lies in a folder of a target and below it. It is listed once, and told of what changes.
class FolderContents {
public:
    explicit FolderContents(const DevicePath& folder);

    // Where a file is that belongs there, or would go: beside its older edition, wherever the user keeps
    // that.
    DevicePath PlaceOf(const std::string& relative) const;
    // It is in place: its older editions go, but for those that the user has changed, and, where the files of
    // his own lie, for what was never installed.
    void Supersede(const DevicePath& file, const FetchedFiles& installed, bool amongOwnFiles);

private:
    static std::string MapOf(const std::string& fileName);

    DevicePath folder_;
    std::map<std::string, DevicePaths> files_;  // by the map's name; a file without a year is one by itself
};

}  // namespace downloader
