#include "StorageElements/DeviceFiles.h"

#include <charconv>

#include "base/System.h"
#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TDiccionarioZKV.h"

DevicePath Below(const DevicePath& folder, std::string_view relative) {
    std::string rest(relative);
    std::ranges::replace(rest, '\\', '/');
    if (folder.empty()) return {};
    DevicePath path = folder;
    while (path.ends_with('/')) path.pop_back();
    for (const auto part : std::views::split(rest, '/')) {
        const std::string name(part.begin(), part.end());
        if (name.empty() || name == ".") continue;
        TStringNomFitx inside;
        if (folder.starts_with("FTP1:") ? name == ".." : !JoinInside(path.c_str(), name, inside)) return {};
        path += "/" + name;
        if (!folder.starts_with("FTP1:") && FindInAnyCase(path.c_str(), inside)) path = inside.c_str();
    }
    return path;
}

DevicePath Above(const DevicePath& path) {
    return path.substr(0, path.rfind('/') == path.npos ? 0 : path.rfind('/'));
}
std::string LastName(const DevicePath& path) { return path.substr(path.rfind('/') + 1); }

bool LiesIn(const DevicePath& path, const DevicePath& folder) {
    return !folder.empty() && Capitals(path + "/").starts_with(Capitals(folder + "/"));
}

std::string VolumeOf(const DevicePath& path) { return VolumeOfPath(path.c_str()).c_str(); }
DevicePath VolumeRoot(const std::string& volume) { return Above(MountPointOf(volume.c_str()).c_str()); }

bool IsFile(const DevicePath& path) {
    return !path.empty() && TFitxUtils::Verifica_Existencia_Archivo(path.c_str());
}
bool IsFolder(const DevicePath& path) {
    return !path.empty() && TFitxUtils::Verifica_Existencia_Carpeta(path.c_str());
}

std::string SmallFile(const DevicePath& name) {
    constexpr long long kLargest = 1 << 20;
    TFicheroZKV file;
    if (!IsFile(name) || !file.Abre(name.c_str(), TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary) ||
        file.FileSize64() > kLargest)
        return {};
    std::string bytes(size_t(file.FileSize64()), '\0');
    return bytes.empty() || file.LeeTokenBin(bytes.data(), std::ssize(bytes)) ? bytes : "";
}

bool WriteSmallFile(const DevicePath& name, std::string_view bytes) {
    TFicheroZKV file;
    return file.Abre(name.c_str(), TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary) &&
           file.CierraEx(file.PonTokenBin(bytes.data(), std::ssize(bytes)), nullptr);
}

std::string Capitals(std::string_view text) {
    std::string capitals(text);
    for (char& c : capitals) c = c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
    return capitals;
}

DString Joined(const DevicePaths& folders) {
    DString list;
    for (const DevicePath& folder : folders) list << (list.strlen() ? "," : "") << folder.c_str();
    return list;
}

bool DeviceIdentity::Read_Device_Id_From_RegInfo_ini(const DevicePath& file) {
    constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
    const std::string text = SmallFile(file);
    if (text.empty()) return false;
    TDiccionarioZKV values;
    values.Lee_Lineas(text.c_str() + (text.starts_with(kUtf8Mark) ? kUtf8Mark.size() : 0));
    values.Saca_EspaciosTabs_AntesDespues();
    for (const auto& [key, value] : {std::pair("devid", &id),
                                     {"version", &version},
                                     {"os", &os},
                                     {"product", &product},
                                     {"unittype", &unitType},
                                     {"cid", &card}})
        *value = values[key].c_str();
    unit = unitType.empty() ? "" : VolumeOf(file);
    if (product == kDesktopProduct || (!product.empty() && !unitType.empty())) return true;
    RegistraComun(("Old Version to Update Automaticly. Version=" + version + " . Product=" + product +
                   " . unittype=" + unitType)
                      .c_str());
    return false;
}

int DeviceIdentity::Version_Programa_100() const {
    std::string digits = version;
    std::erase_if(digits, [](char c) { return c == '.' || (c >= 'a' && c <= 'z'); });
    int number = 0;
    if (std::from_chars(digits.data(), digits.data() + digits.size(), number).ptr !=
        digits.data() + digits.size())
        return 0;
    return digits.size() == 2 ? number * 10 : number;
}

std::string DeviceIdentity::FolderName() const {
    std::string name = id.substr(0, id.find('*'));
    std::ranges::replace(name, '/', '_');
    std::ranges::replace(name, '\\', '_');
    return name.empty() ? "_____" : PlainFileName(name).c_str();
}

bool DeviceIdentity::IsPelmira() const {
    return product == "Pelmira" || product == "PelmiraPlus" || product == "Pelmira2" ||
           product == "Pelmira2Plus";
}
