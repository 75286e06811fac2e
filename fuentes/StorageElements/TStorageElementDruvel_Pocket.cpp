#include "StorageElements/TStorageElementDruvel_Pocket.h"

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"

TStorageElementDruvel_Pocket::TStorageElementDruvel_Pocket(TListStorageElements& list,
                                                           const DeviceLayout& layout)
    : TStorageElementBase(list) {
    mapIndex_ = std::make_unique<TIndiceMapas>(this);
    SetLayout(layout);
}

void TStorageElementDruvel_Pocket::SetLayout(const DeviceLayout& layout) {
    if (layout.maps != layout_.maps) mapIndex_->built = false;
    layout_ = layout;
    nombre = layout.prg_dir.c_str();  // for the file browser
    mapIndex_->nombre = mapIndex_->folders = Joined(layout.maps);
    for (int i = 0; i < FolderCount; i++) SetFolders(i, Joined(layout.data));
}

void TStorageElementDruvel_Pocket::Nom__Elemento(DString& text) {
    text = (layout_.name + ": " + Identity().id).c_str();
}

int TStorageElementDruvel_Pocket::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    if (layout_.UserFolders().empty()) {
        notice_.nombre = PtrIdiomaDef->Menu[234];  // "Its data folders were not found"
        return children.Anyade(notice_), children.Numero();
    }
    TStorageElementBase::ObtenHijos_Adv(children, p);
    if (layout_.maps.empty()) children.Eliminado_Objeto(children.Busca_Numero(mapIndex_.get()));
    return children.Numero();
}

bool TStorageElementDruvel_Pocket::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == &notice_ || TStorageElementBase::Busca_Elemento_GPS(e);
}

int TStorageElementDruvel_Pocket::Icon() const {
    constexpr int kOtherUnit = 42;
    static constexpr std::pair<std::string_view, int> kIcons[] = {
        {"Symbian", 39},      {"Android", 49}, {"Pelmira", 34}, {"PelmiraPlus", 46}, {"Pelmira2", 67},
        {"Pelmira2Plus", 66}, {"Lunaro", 41},  {"Brisko", 48},  {"Mostel", 65},      {"Farlow", 47}};
    for (const auto& [name, icon] : kIcons)
        if (name == Identity().os || name == Identity().Model()) return icon;
    return kOtherUnit;
}

std::vector<TStorageElementBase::Property> TStorageElementDruvel_Pocket::Properties() const {
    auto& menu = PtrIdiomaDef->Menu;
    // "Speed-camera folder"
    std::vector<Property> rows = {{"SoftVer", menu[663], Identity().version.c_str()},    // "Software version"
                                  {"DeviceId", menu[174], Identity().id.c_str()},        // "Identifier"
                                  {"DirExe", menu[664], layout_.prg_dir.c_str(), true},  // "Program folder"
                                  {"DirData", menu[665], Joined(layout_.data), true},    // "Data folders"
                                  {"DirMaps", menu[666], Joined(layout_.maps), true},    // "Maps folders"
                                  {"DirRadars", menu[667], layout_.cameras.c_str(), true}};
    if (syncStatus.strlen()) rows.push_back({"SyncStatus", menu[919], syncStatus});  // "Last synchronisation"
    return rows;
}

int TStorageElementDruvel_Pocket::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const auto& [command, offered] :
         {std::pair(CMD_Properties, true),
          {CMD_UpdateDeviceSoftware, !updatedNow && !Identity().product.empty()},
          {CMD_RepairDevice, !Identity().IsAndroid()},
          {CMD_SynchroniseNow, true},
          {CMD_StatusReportOfDevice, !layout_.cardOnly},
          {CMD_ShowInFileBrowser, true},
          {CMD_DownloadSpeedCameras, true},
          {CMD_EraseDeviceSpeedCameras, true}})
        if (offered) menu.Anyade_Comanda(command);
    return true;
}
