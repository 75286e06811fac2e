// Where things go on a mounted device.
#include "StorageElements/TListStorageElements.h"
#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "base/CarefulQuestion.h"
#include "base/ErrorTexts.h"
#include "base/TRegistra.h"
#include "elements/EachOf.h"
#include "files/folders/FetchedFiles.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"
#include "waypoints/TBalizas.h"

namespace {

enum Memory { OwnMemory = 1, Card = 2 };

bool IsDataKind(TTipoObjetoGPS kind) {
    return kind == OBJ_Track || kind == OBJ_Route || kind == OBJ_Waypoint || kind == OBJ_WaypointFile ||
           kind == OBJ_ElementSet;
}

VectorS<TStringNomFitx> FilesIn(const DevicePath& folder) {
    VectorS<TStringNomFitx> files;
    TFitxUtils::Files_Carpeta(folder.c_str(), files, false);
    return files;
}

// What an earlier download has brought, and this one hasn't. The user's own files stay.
void DeleteOldDownloads(const DevicePath& folder, const DevicePath& download) {
    FetchedFiles list;
    for (const TStringNomFitx& file : FilesIn(folder))
        if (IsFile(Below(download, file.nom_fitx_ext().View())))
            list.Note(file);
        else if (list.IsUntouched(file))
            TFitxUtils::Delete_File(file);
    list.Save();
    FlushFolder(folder.c_str());
}

}  // namespace

DevicePaths TStorageElementDruvel_Pocket::GetPathDestinoByObject(TTipoObjetoGPS kind) const {
    if (kind == OBJ_FixSpeedcam && !layout_.cameras.empty()) return {layout_.cameras};
    return IsDataKind(kind) ? layout_.data : IsMapKind(kind) ? layout_.maps : DevicePaths();
}

bool TStorageElementDruvel_Pocket::SelectDriveDevice(TTipoObjetoGPS kind) {
    const DevicePaths folders = GetPathDestinoByObject(kind);
    chosenVolume_ = folders.empty() ? "" : VolumeOf(folders[0]);
    if (std::ranges::all_of(folders, [&](const DevicePath& f) { return VolumeOf(f) == chosenVolume_; }))
        return true;
    int memory = Identity().product == "Mostel"    ? OwnMemory
                 : Identity().product == "Tolvane" ? Card
                 : list_.installations             ? 0
                                                   : int(Config->Directorios.selec_dir_multifolder);
    if (memory != OwnMemory && memory != Card && list_.host)  // "Where shall it go?" "Device" "Card"
        memory = list_.host->Choose(
            PtrIdiomaDef->Menu[354],  // "Which memory should it go to?"
            {PtrIdiomaDef->Menu[355], PtrIdiomaDef->Menu[356], PtrIdiomaDef->Windows.Cancel});
    chosenVolume_ = memory == OwnMemory ? VolumeOf(layout_.settings)
                    : memory == Card    ? VolumeOf(layout_.sd_dir)
                                        : "";
    return memory == OwnMemory || memory == Card;
}

bool TStorageElementDruvel_Pocket::GetPathDestino(TTipoObjetoGPS kind, TStringNomFitx& folder) {
    const DevicePaths folders = GetPathDestinoByObject(kind);
    for (const DevicePath& each : folders)
        if (folders.size() == 1 || VolumeOf(each) == chosenVolume_) return folder = each.c_str(), true;
    return false;
}

bool TStorageElementDruvel_Pocket::GetPathProgram(TTipoObjetoGPS kind, TStringNomFitx& folder) {
    const char* part = IsMapKind(kind) ? "maps" : kind == OBJ_FixSpeedcam ? "radars" : "data";
    if (kind == OBJ_Waypoint || (!IsMapKind(kind) && !IsDataKind(kind) && kind != OBJ_FixSpeedcam))
        return false;
    folder = (layout_.Is("Mostel") ? Below(Above(layout_.prg_dir), part)
                                   : Below(layout_.prg_dir, Identity().IsAndroid() ? part : ""))
                 .c_str();
    return true;
}

bool TStorageElementDruvel_Pocket::Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) {
    if (!p.copia) return false;
    const TListStorageElements::Busy busy(list_);
    const std::vector<TElementoGPS*> sent = EachOf(child);
    const auto waypoints = std::ranges::count(sent, OBJ_Waypoint, &TElementoGPS::Tipo);
    if (waypoints == std::ssize(sent)) return sent.empty() || MergeWaypoints(sent, error);
    if (waypoints) return Fail(error, PtrIdiomaDef->Menu[22609]);  // "Waypoints are copied on their own."
    return GetMain()->CopyObjectToDevice(child, *this);
}

bool TStorageElementDruvel_Pocket::MergeWaypoints(const std::vector<TElementoGPS*>& waypoints,
                                                  DString& error) {
    for (const DevicePath& folder : layout_.data) {
        const TStringNomFitx name = Below(folder, "Waypoints.wpt").c_str();
        TBalizas file;
        // One that can't be read whole isn't written over.
        if (DString unread; !file.Lee(name, unread, nullptr) || file.bits.nuevo) continue;
        std::string names;
        for (const TElementoGPS* waypoint : waypoints) {
            if (const int old = file.Busca(waypoint->nombre); old >= 0) file.Elimina(old);
            file.Anyade() = *static_cast<const TBaliza*>(waypoint);
            names += (names.empty() ? "" : ", ") + std::string(waypoint->nombre);
        }
        const DString stamp = FileStamps::Note(name);
        const bool written = file.GravateComo(name, error, nullptr, nullptr);
        FileStamps::Recall(name, stamp);  // where the file is open, they are missing: its save has to ask
        if (!written) return false;
        // "%s: added to %s."
        AddNote(error = "", Filled(PtrIdiomaDef->Menu[1135], {names, name.nom_fitx_ext().c_str()}));
        return true;
    }
    error = PtrIdiomaDef->DudazUZI[24230];  // "Active wpt file not found in the device"
    return false;
}

// ---- Speed cameras

bool TStorageElementDruvel_Pocket::CamerasHaveOwnFolder() const {
    const auto isTheirs = [&](const DevicePath& other) { return LiesIn(other, layout_.cameras); };
    return !layout_.cameras.empty() && std::ranges::none_of(layout_.data, isTheirs) &&
           std::ranges::none_of(layout_.maps, isTheirs) && !isTheirs(layout_.prg_dir) &&
           layout_.cameras != VolumeRoot(VolumeOf(layout_.cameras));
}

void TStorageElementDruvel_Pocket::Click_Command_Popup_Archivo_Update_Speedcams_Druvel() {
    // "Erase all speed cameras of the device? It..."
    if (!CamerasHaveOwnFolder() || TellUser(PtrIdiomaDef->Menu[22600], MB_CarefulQuestion) != ANSWER_Yes)
        return;
    for (const TStringNomFitx& file : FilesIn(layout_.cameras)) TFitxUtils::Delete_File(file);
    FlushFolder(layout_.cameras.c_str());
}

bool TStorageElementDruvel_Pocket::Download_Remote_Radars() {
    TStringNomFitx source = "$(VarnoGPSRadarsDownload)";
    const TStringNomFitx target = layout_.cameras.c_str();
    const auto func_copy_folder = [&](DString& error, TMonitorProc* monitor) {
        // "Saving %s"
        return TFitxUtils::Copy_Carpeta(source, target, error, true, monitor, PtrIdiomaDef->DudazUZI[122]);
    };
    DString error;
    // "Copying the speed cameras"
    const bool copied = Config->Decodifica_MacrosVarnoGPS(source) && target.strlen() &&
                        TFitxUtils::Num_Files_Carpeta(source) > 0 && TFitxUtils::Crea_Carpeta(target) &&
                        RunDeviceJob(PtrIdiomaDef->Menu[659], error, func_copy_folder);
    if (copied && CamerasHaveOwnFolder()) DeleteOldDownloads(layout_.cameras, source.c_str());
    RegistraComun(DString(copied ? "Radars updated correctly from=" : "Error downloading speedcams from=")
                  << source << " to=" << target);
    // "The device has the new speed cameras.", "The speed cameras could not be copied to..."
    TellUser(DString(PtrIdiomaDef->Menu[copied ? 1142 : 1143]) << (error.strlen() ? "\n" : "") << error,
             copied ? MB_Information : MB_Error);
    return copied;
}
