#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"

#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"

namespace {

struct DataFolder {
    TTipoObjetoGPS kind;
    int nameText;  // of the section "Menu"
    const char* (TConfig::*folders)(bool all) const;
};
constexpr DataFolder dataFolders[] = {
    {OBJ_Track, 42, &TConfig::GetDirVuelos},
    {OBJ_Balizas, 17, &TConfig::GetDirWpts},
    {OBJ_Ruta, 20, &TConfig::GetDirRutas},
};

}  // namespace

TStorageElementDruvel_VarnoGPS_PC::TStorageElementDruvel_VarnoGPS_PC(TElementoGPS* parent,
                                                                     TDatos_VarnoGPS& document)
    : TElementoGPS(OBJ_Dispositivo, parent),
      document_(document),
      mapIndex_(std::make_unique<TIndiceMapas>(this)) {
    document.Mapas().mapIndex = mapIndex_.get();
    for (size_t i = 0; i < folders_.size(); i++)
        folders_[i] = std::make_unique<TManagerFilesMain>(this, dataFolders[i].kind);
}

TStorageElementDruvel_VarnoGPS_PC::~TStorageElementDruvel_VarnoGPS_PC() { mapIndex_->padre = nullptr; }

void TStorageElementDruvel_VarnoGPS_PC::Cambia_Datums_Todo(int from, int to) {
    mapIndex_->Cambia_Datums_Todo(from, to);
}

void TStorageElementDruvel_VarnoGPS_PC::ClearScan() {
    for (const auto& folder : folders_) folder->ClearScan();
}

bool TStorageElementDruvel_VarnoGPS_PC::GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) const {
    const bool map = kind == OBJ_Relieve || kind == OBJ_Mapa || kind == OBJ_Indice_Mapa || kind == OBJ_Tile;
    const DataFolder* data = std::ranges::find(dataFolders, kind, &DataFolder::kind);
    if (!map && data == std::end(dataFolders)) return false;
    folder = map ? Config->GetDirMapas() : (Config->*data->folders)(false);
    return true;
}

void TStorageElementDruvel_VarnoGPS_PC::Nom__Elemento(DString& text) { text = PtrIdiomaDef->DudazUZI[1]; }

// The folders follow the settings and the language.
int TStorageElementDruvel_VarnoGPS_PC::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    children.Anyade(mapIndex_.get());
    for (size_t i = 0; i < folders_.size(); i++) {
        TManagerFilesMain& folder = *folders_[i];
        if (const char* list = (Config->*dataFolders[i].folders)(true); folder.nombre.Vista() != list) {
            folder.ClearScan();
            folder.nombre = list;
        }
        folder.nom_mostrado = PtrIdiomaDef->Menu[dataFolders[i].nameText];
        folder.nom_mostrado.Elimina_Umpersand();
        if (folder.nombre.Path_Absoluto() || folder.nombre.strchr('/') >= 0) children.Anyade(folder);
    }
    return children.Numero();
}

TDibIG* TStorageElementDruvel_VarnoGPS_PC::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int diskIcon = 31;
    index = diskIcon;
    file = "";
    return nullptr;
}

bool TStorageElementDruvel_VarnoGPS_PC::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || mapIndex_->Busca_Elemento_GPS(e) ||
           std::ranges::any_of(folders_, [&](const auto& folder) { return folder->Busca_Elemento_GPS(e); });
}

TElementoGPS* TStorageElementDruvel_VarnoGPS_PC::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    return document_.Busca_Elemento_GPS_nom(name);
}

bool TStorageElementDruvel_VarnoGPS_PC::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo&, DString&) {
    return (child.Tipo() == OBJ_Carpeta || child.Tipo() == OBJ_Indice_Mapa) && !Busca_Elemento_GPS(child) &&
           GetMain()->CopyObjectToDevice(child, *this);
}
