#include "StorageElements/TStorageElementDruvel_VarnoGPS_PC.h"

#include "document/TDatos_VarnoGPS.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/EachOf.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"

namespace {

// In the order of the folders.
constexpr const char* (TConfig::*kSettings[])(bool all) const = {&TConfig::GetDirVuelos, &TConfig::GetDirWpts,
                                                                 &TConfig::GetDirRutas};

}  // namespace

TStorageElementDruvel_VarnoGPS_PC::TStorageElementDruvel_VarnoGPS_PC(TListStorageElements& list,
                                                                     const DevicePath& folder)
    : TStorageElementBase(list), folder_(folder) {
    identity_.Read_Device_Id_From_RegInfo_ini(Below(folder, DeviceIdentity::kFile));
}

TStorageElementDruvel_VarnoGPS_PC::TStorageElementDruvel_VarnoGPS_PC(TListStorageElements& list,
                                                                     TDatos_VarnoGPS& document)
    : TStorageElementDruvel_VarnoGPS_PC(
          list, Below(TStringNomFitx(TStringNomFitx::Ret_Path_AppData()).c_str(), "")) {
    document_ = &document;
    folders_[Tracks]->withRoutes = true;
    mapIndex_ = std::make_unique<TIndiceMapas>(this);
    document.Mapas().mapIndex = mapIndex_.get();
}

bool TStorageElementDruvel_VarnoGPS_PC::GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) {
    const auto* data = std::ranges::find(kKinds, kind);
    if (!IsMapKind(kind) && data == std::end(kKinds)) return false;
    folder = IsMapKind(kind) ? Config->GetDirMapas() : (Config->*kSettings[data - kKinds])(false);
    return true;
}

bool TStorageElementDruvel_VarnoGPS_PC::GetPathProgram(TTipoObjetoGPS kind, TStringNomFitx& folder) {
    if (kind == OBJ_Map || (!IsMapKind(kind) && !std::ranges::count(kKinds, kind))) return false;
    folder = folder_.c_str();
    return true;
}

void TStorageElementDruvel_VarnoGPS_PC::Nom__Elemento(DString& text) {
    text = document_ ? PtrIdiomaDef->Menu[40050] : nombre.c_str();  // "This computer"
}

// The folders follow the settings.
int TStorageElementDruvel_VarnoGPS_PC::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) {
    for (int i = 0; document_ && i < FolderCount; i++) SetFolders(i, (Config->*kSettings[i])(true));
    return TStorageElementBase::ObtenHijos_Adv(children, p);
}

TElementoGPS* TStorageElementDruvel_VarnoGPS_PC::Busca_Elemento_GPS_nom(const TStringNomFitx& name) {
    return document_ ? document_->Busca_Elemento_GPS_nom(name) : nullptr;
}

bool TStorageElementDruvel_VarnoGPS_PC::Aceptas_Drag(TElementoGPS& e, bool copy) {
    return copy && std::ranges::all_of(EachOf(e), [this](const TElementoGPS* one) {
               return (one->Tipo() == OBJ_DataFolder || one->Tipo() == OBJ_IndexedMap) &&
                      !Busca_Elemento_GPS(*one);
           });
}

bool TStorageElementDruvel_VarnoGPS_PC::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString&) {
    return Aceptas_Drag(child, p.copia) && GetMain()->CopyObjectToDevice(child, *this);
}
