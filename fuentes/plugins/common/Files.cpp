/*
 * Reads whole files, finds the program's data folder from the module's own place, and looks
 * settings up afresh on each call, the user's file before the defaults.
 */
#include "plugins/common/Files.h"

#include <filesystem>

#include "base/System.h"
#include "base/ThisModule.h"
#include "files/TFicheroZKV.h"
#include "files/ini/IniText.h"
#include "files/ini/StoredSecret.h"

std::optional<std::string> ReadWholeFile(const std::string& path, long long limit) {
    TFicheroZKV file;
    if (!file.Abre(path.c_str(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return {};
    // A negative limit means the whole file.
    const long long size = limit < 0 ? file.FileSize64() : std::min(file.FileSize64(), limit);
    std::string bytes(size_t(size), '\0');
    if (!file.LeeTokenBin(bytes.data(), size)) return {};
    return bytes;
}

std::string DataFile(const std::string& name) {
    // A module in "P/plugins" gives "P/data". The place can't change while the module is loaded,
    // so it is worked out once.
    static const auto kPlugInFolder = std::filesystem::path(FileOfThisModule()).parent_path();
    return kPlugInFolder.parent_path() / "data" / name;
}

std::string Setting::Value() const {
    const std::string folder(GetSystemFolders().appdata);
    for (const std::string& file : {folder + "/gps.ini", DataFile("gps.default")}) {
        // A file that can't be read counts as empty, so the search goes on to the defaults and
        // then to `standard`.
        const IniText settings(ReadWholeFile(file).value_or(""), IniText::LAST_Counts);
        std::string room;
        if (const char* value = settings.Lee(section, key, room)) return ClearSecret(value, folder).c_str();
    }
    return standard;
}
