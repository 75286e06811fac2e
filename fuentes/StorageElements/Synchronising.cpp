// A device's track logs come to the computer.
#include "StorageElements/TStorageElementDruvel_Pocket.h"
#include "base/MessageBoxCodes.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

bool TStorageElementDruvel_Pocket::Check_Synchronize() {
    VectorS<DString> chosen;
    Config->Com.TrackLog_SyncDevices.d_str().Separa_En_Palabras_SinEspacios(",;", chosen);
    DString name;
    Nom__Elemento(name);
    for (const DString& each : chosen)
        if (each == name) return true;
    return false;
}

DevicePath TStorageElementDruvel_Pocket::CopiesOfTrackLog() const {
    return Below(Config->GetDirVuelos(), PlainFileName(layout_.name + "_" + Identity().FolderName()).View());
}

bool TStorageElementDruvel_Pocket::Synchronize_TrackLog(const std::set<std::string>* plugged) {
    const TStringNomFitx target = CopiesOfTrackLog().c_str();
    const auto func_Synchronize_TrackLog = [&](DString& errors, TMonitorProc* monitor) {
        // "Track logs of %s %s"
        monitor->Process = Filled(PtrIdiomaDef->Menu[707], {Identity().product, Identity().id});
        for (const DevicePath& folder : layout_.data) {
            const DevicePath logs = Below(folder, "Tracklog");
            const bool wanted =
                !plugged || VolumeOf(folder) == Identity().unit || plugged->contains(VolumeOf(folder));
            if (!wanted || !IsFolder(logs) || monitor->HayStop()) continue;
            DString error;
            // "The file %s can't be written."
            if (!TFitxUtils::Crea_Carpeta(target))
                errors << "\r\n" << Filled(PtrIdiomaDef->DudazUZI[51], {target.c_str()});
            else if (!TFitxUtils::Copy_Carpeta(logs.c_str(), target, error, false, monitor,
                                               PtrIdiomaDef->DudazUZI[122]))  // "Saving %s"
                errors << "\r\n" << error;
        }
        return !errors.strlen();
    };
    // "Synchronising track logs"
    if (DString error; !RunDeviceJob(PtrIdiomaDef->Menu[693], error, func_Synchronize_TrackLog)) {
        RegistraComun(DString("Error sincronizando carpeta de tracks=") << error);
        // "The track logs could not be synchronised: %s"
        TellUser(Filled(PtrIdiomaDef->Menu[878], {error.c_str()}), MB_Error);
        return false;
    }
    Set_Sync_Status(PtrIdiomaDef->Menu[877]);  // "Synchronised"
    return true;
}
