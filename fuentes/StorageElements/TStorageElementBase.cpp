#include "StorageElements/TStorageElementBase.h"

#include "StorageElements/TListStorageElements.h"
#include "base/CarefulQuestion.h"
#include "base/TRegistra.h"
#include "base/TUnidades.h"
#include "base/threads/TProcesosLentos.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/fields/FieldCatalogue.h"
#include "elements/fields/TCampos.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "mapindex/index/TIndiceMapas.h"

TStorageElementBase::TStorageElementBase(TListStorageElements& list)
    : TElementoGPS(OBJ_Device, &list), list_(list) {
    for (size_t i = 0; i < folders_.size(); i++)
        folders_[i] = std::make_unique<TManagerFilesMain>(this, kKinds[i]);
}

TStorageElementBase::~TStorageElementBase() {
    if (mapIndex_) mapIndex_->padre = nullptr;
}

void TStorageElementBase::Set_Sync_Status(const char* text) {
    TTemps now;
    now.Set_Ahora();
    syncStatus = "";
    now.A_str_dd_mm_aaaa_hora(syncStatus);
    syncStatus << " : " << text;
}

void TStorageElementBase::ClearScan() {
    for (const auto& folder : folders_) folder->ClearScan();
    if (mapIndex_ && mapIndex_->folders.strlen()) mapIndex_->built = false;
}

void TStorageElementBase::SetFolders(int folder, const DString& list) {
    TManagerFilesMain& node = *folders_[size_t(folder)];
    if (node.nombre.View() == list.View()) return;
    node.ClearScan();
    node.nombre = list;
}

void TStorageElementBase::NameFolder(TManagerFilesMain& node, int folder) {
    const auto& menu = PtrIdiomaDef->Menu;
    const char* const names[] = {menu[42], menu[17], menu[20]};  // "Tracks", "Waypoints", "Routes"
    node.nom_mostrado = names[folder];
    node.nom_mostrado.Elimina_Umpersand();
}

int TStorageElementBase::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    if (mapIndex_) children.Anyade(mapIndex_.get());
    for (int i = 0; i < FolderCount; i++) {
        TManagerFilesMain& folder = *folders_[size_t(i)];
        NameFolder(folder, i);
        if (folder.nombre.strchr('/') >= 0) children.Anyade(folder);
    }
    return children.Numero();
}

int TStorageElementBase::Icon() const {
    constexpr int kDisk = 31;
    return kDisk;
}

TDibIG* TStorageElementBase::GetIcon(int& index, TStringNomFitx& file) {
    index = Icon();
    file = "";
    return nullptr;
}

bool TStorageElementBase::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || (mapIndex_ && mapIndex_->Busca_Elemento_GPS(e)) ||
           std::ranges::any_of(folders_, [&](const auto& folder) { return folder->Busca_Elemento_GPS(e); });
}

void TStorageElementBase::Cambia_Datums_Todo(int from, int to) {
    if (mapIndex_) mapIndex_->Cambia_Datums_Todo(from, to);
}

void TStorageElementBase::Obten_Campos_Props(TCampos& fields) {
    for (const Property& row : Properties())
        fields.Anyade(RegistraCampo(DString("DruvelSE::") << row.key, row.title,
                                    row.isPath ? MAG_Path : MAG_None, -1, -1, 1));
}

bool TStorageElementBase::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) {
    for (const Property& row : Properties())
        if (field == BuscaCampoRegistrado(DString("DruvelSE::") << row.key))
            return value.texto = row.value, true;
    return false;
}

TTipoObjetoGPS KindForCopy(const TElementoGPS& e) {
    const auto* entry = dynamic_cast<const TManagerFiles*>(&e);
    const TTipoObjetoGPS kind = entry ? entry->tipo_objeto : e.Tipo();
    return kind == OBJ_WaypointFile && e.nombre.nom_fitx_ext().strstr("-FixSpeedcam") >= 0 ? OBJ_FixSpeedcam
                                                                                           : kind;
}

bool IsMapKind(TTipoObjetoGPS kind) {
    return kind == OBJ_ElevationModel || kind == OBJ_Map || kind == OBJ_IndexedMap || kind == OBJ_Tile;
}

int TellUser(const char* text, int flags) {
    RegistraComun(text);
    return ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), flags);
}

bool UserAgrees(const char* question) { return TellUser(question, MB_YesNo | MB_Question) == ANSWER_Yes; }

bool MayReplace(const DevicePath& file) {
    return !IsFile(file) ||
           // "%s exists already. Replace it?"
           TellUser(Filled(PtrIdiomaDef->DudazUZI[14], {file}), MB_CarefulQuestion) == ANSWER_Yes;
}

DString Filled(const char* format, std::initializer_list<std::string> values) {
    std::string text = format;
    size_t at = 0;
    for (const std::string& value : values)
        if ((at = text.find("%s", at)) != text.npos) text.replace(at, 2, value), at += value.size();
    return text.c_str();
}

bool RunDeviceJob(const char* text, DString& error, std::function<bool(DString&, TMonitorProc*)> job) {
    const auto run = [](void* data, DString& failure, TMonitorProc* monitor) {
        return (*static_cast<decltype(&job)>(data))(failure, monitor);
    };
    return Ejecuta_Proceso_Lento(run, &job, error, text, PtrIdiomaDef->ProgramName());
}
