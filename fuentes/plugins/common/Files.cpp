#include "plugins/common/Files.h"

#include <filesystem>

#include "base/System.h"
#include "base/ThisModule.h"
#include "files/TFicheroZKV.h"
#include "files/ini/StoredSecret.h"
#include "files/ini/TTextoIni.h"

std::optional<std::string> ReadWholeFile(const std::string& path, long long limit) {
    TFicheroZKV file;
    if (!file.Abre(path.c_str(), TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario)) return {};
    const long long size = limit < 0 ? file.FileSize64() : std::min(file.FileSize64(), limit);
    std::string bytes(size_t(size), '\0');
    if (!file.LeeTokenBin(bytes.data(), size)) return {};
    return bytes;
}

std::string DataFile(const std::string& name) {
    static const auto plugInFolder = std::filesystem::path(FileOfThisModule()).parent_path();
    return plugInFolder.parent_path() / "data" / name;
}

std::string Setting::Value() const {
    const std::string folder(Carpetas_del_Sistema().appdata);
    for (const std::string& file : {folder + "/gps.ini", DataFile("gps.default")}) {
        const TTextoIni settings(ReadWholeFile(file).value_or(""));
        std::string room;
        if (const char* value = settings.Lee(section, key, room)) return ClearSecret(value, folder).c_str();
    }
    return standard;
}
