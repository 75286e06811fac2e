#include "StorageElements/DeviceLayout.h"

#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/ini/IniText.h"

namespace {

constexpr char kDataFolder[] = "DruvelData";

bool IsOneOf(std::string_view model, std::initializer_list<std::string_view> models) {
    return std::ranges::count(models, model) > 0;
}

void Append(DevicePaths& folders, const DevicePath& folder) {
    if (IsFolder(folder) && !std::ranges::count(folders, folder)) folders.push_back(folder);
}

// The name of the first program that begins so, without its extension.
std::string Busca_Exe(const DevicePath& folder, std::string_view beginning) {
    for (TIteradorFitx file(TStringNomFitx((folder + "/").c_str())); file.Siguiente();)
        if (const std::string name = file.nom_fitx_sinext().c_str();
            file.es_extension("exe") && Capitals(name).starts_with(Capitals(beginning)))
            return name;
    return {};
}

}  // namespace

bool DeviceLayout::Read(const DevicePath& settingsFile) {
    *this = {};
    settings = settingsFile;
    prg_dir = Above(settings);
    const bool tellsMemory = identity.Read_Device_Id_From_RegInfo_ini(Below(prg_dir, DeviceIdentity::kFile));
    if (identity.product.empty()) return false;
    Manage_Update_Xml();
    const bool found = FindProgram();
    if (!tellsMemory) return true;
    if (identity.IsAndroid()) name = "Druvel_Android";
    if (identity.IsAndroid() || identity.os == "Symbian")
        InitFolders(identity.IsAndroid() ? prg_dir : Below(VolumeRoot(VolumeOf(settings)), "Druvel"));
    else if (found)
        InitFolders(DataRoot());
    return true;
}

bool DeviceLayout::ReadLoneCard(const DevicePath& identityFile) {
    *this = {};
    settings = identityFile;
    prg_dir = Above(settings);
    cardOnly = true;
    if (!identity.Read_Device_Id_From_RegInfo_ini(identityFile)) return false;
    name = identity.IsPelmira() ? "Druvel_" + identity.product : "Druvel";
    Manage_Update_Xml();
    InitFolders(prg_dir);
    return true;
}

bool DeviceLayout::FindProgram() {
    constexpr int kNamedByProduct = 250;
    const std::string program = Busca_Exe(prg_dir, "Druvel");
    name = program.empty() ? "Druvel" : program;
    if (Capitals(program) == "DRUVELLUNARO") name = "Druvel_Lunaro";
    if (Capitals(program) == Capitals("Druvel_" + identity.Model())) name = "Druvel_" + identity.Model();
    if (Is("Pelmira") || Is("PelmiraPlus")) {
        if (!updateProgram.empty()) name = updateProgram;
        if (identity.Version_Programa_100() >= kNamedByProduct && identity.IsPelmira())
            name = "Druvel_" + identity.product;
    }
    if (!program.empty()) return true;
    const bool other = identity.product == "Mostel" ||
                       (identity.product == "Solbrin" && IsFile(Below(prg_dir, "zelnavdce.exe"))) ||
                       (identity.product == "Farlow" && IsFile(Below(prg_dir, "VarnoDruvel.exe")));
    if (other) name = "Druvel_" + identity.product;
    return other;
}

DevicePath DeviceLayout::DataRoot() const {
    const std::string model = identity.Model();
    const DevicePath inside = Below(prg_dir, kDataFolder), parent = Above(prg_dir);
    if (model == "Solbrin" || (model == "Tolvane" && IsFolder(inside))) return inside;
    if (model == "Tolvane" || model == "Brisko" || identity.IsPelmira()) return Below(parent, kDataFolder);
    if (model == "Farlow") return IsFolder(Below(parent, "Mapas")) ? parent : Below(parent, "Mapas");
    return model == "Lunaro" || model == "Mostel" ? parent : "";
}

void DeviceLayout::InitFolders(const DevicePath& root) {
    if (root.empty()) return;
    (VolumeOf(root) == VolumeOf(settings) ? deviceRoot : sd_dir) = root;
    if (!identity.IsAndroid() && identity.os != "Symbian") return FoldersOfSettings(root);
    const bool named = identity.IsAndroid();
    Append(data, Below(root, named ? "data" : ""));
    if (const DevicePath folder = Below(root, named ? "radars" : ""); IsFolder(folder)) cameras = folder;
    if (IsFolder(root)) maps.push_back(Below(root, named ? "maps" : ""));
}

void DeviceLayout::FoldersOfSettings(const DevicePath& root) {
    const std::string model = identity.Model();
    const bool known = identity.IsPelmira() ||
                       IsOneOf(model, {"Tolvane", "Solbrin", "Lunaro", "Farlow", "Brisko", "Mostel"});
    const auto listed = [&](const char* key, const char* ofCard) {
        DevicePaths found;
        for (const std::string& named : known ? LeePaths_GPS_INI(key) : DevicePaths()) {
            const DevicePath folder = Get_Device_Path(named);
            if (cardOnly && !folder.empty()) TFitxUtils::Crea_Carpeta(folder.c_str());
            Append(found, folder);
        }
        if (cardOnly && ofCard) Append(found, Below(root, ofCard));
        return found;
    };
    if (model != "Farlow")
        for (const DevicePath& folder : listed("Data", "Data")) Append(data, folder);
    for (const DevicePath& folder : listed("Maps2", "Maps")) Append(maps, folder);
    if (const DevicePaths found = listed("SpeedCams", nullptr); !found.empty()) cameras = found[0];
}

bool DeviceLayout::Requires_SD_extra() const {
    return !cardOnly && (Is("Tolvane") || Is("Brisko") || (identity.IsPelmira() && Is(identity.product)));
}

void DeviceLayout::AttachCard(const DevicePath& identityFile, const DeviceIdentity& card) {
    if (card.unit.empty()) return;
    identity.unitType = card.unitType;
    identity.unit = card.unit;
    InitFolders(Above(identityFile));
}

void DeviceLayout::Manage_Update_Xml() {
    constexpr std::string_view kCopy = "<copy from=\"";
    const std::string text = SmallFile(Below(Above(prg_dir), "update.xml"));
    for (const std::string program : {"Druvel_PelmiraPlus", "Druvel_Pelmira"})
        if (text.find(program + ".exe") != text.npos) updateProgram = program;
    const size_t copy = text.find(kCopy), end = text.find("\" to=\"");
    if (copy != text.npos && end != text.npos && end >= copy + kCopy.size())
        updateSource = text.substr(copy + kCopy.size(), end - copy - kCopy.size());
}

DevicePaths DeviceLayout::LeePaths_GPS_INI(const char* key) const {
    DevicePaths folders;
    for (const DevicePath& file : {settings, Below(Above(settings), "gps.default")}) {
        const IniText ini(SmallFile(file));
        std::string room;
        const char* value = ini.Lee("Directorios", key, room);
        VectorS<DString> named;
        DString(value ? value : "").Separa_En_Palabras_SinEspacios(",;", named);
        for (const DString& folder : named)
            std::ranges::replace(folders.emplace_back(folder.c_str()), '\\', '/');
        if (!folders.empty()) break;
    }
    return folders;
}

DevicePath DeviceLayout::Get_Device_Path(const std::string& onDevice) const {
    const size_t at = Capitals(onDevice).find(Capitals(identity.unitType));
    if (identity.unit.empty() || at == onDevice.npos) return {};
    return Below(VolumeRoot(identity.unit),
                 onDevice.substr(std::min(at + identity.unitType.size() + 1, onDevice.size())));
}

DevicePath DeviceLayout::ProgramFolder() const {
    return Is("Mostel") ? Below(VolumeRoot(VolumeOf(prg_dir)), "ResidentFlash/Druvel") : prg_dir;
}

DevicePaths DeviceLayout::UserFolders() const {
    DevicePaths all = data;
    all.insert(all.end(), maps.begin(), maps.end());
    if (!cameras.empty()) all.push_back(cameras);
    return all;
}
