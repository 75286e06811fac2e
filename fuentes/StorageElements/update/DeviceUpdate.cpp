#include "StorageElements/update/DeviceUpdate.h"

#include <ctime>

#include "StorageElements/update/Installation.h"
#include "base/MessageBoxCodes.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/translations/TDiccionarioZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"
#include "settings/HostSettings.h"
#include "settings/TConfig.h"

namespace {

constexpr int kKilobyte = 1024;

DevicePath OwnFolder(const char* name) {
    return Below(TStringNomFitx(TStringNomFitx::Ret_Path_AppData()).c_str(), name);
}

bool Refuse(const char* text, const DString& reason = {}) {
    TellUser(DString(text) << (reason.strlen() ? "\n" : "") << reason, MB_Error);
    return false;
}

}  // namespace

void DeviceUpdate::Click_Command_Popup_Archivo_Update_Druvel() {
    constexpr int kLastTooOld = 202;
    if (!PutBackBrokenUpdate()) return;
    // "The device's software is too old to be..."
    if (device_.identity.Version_Programa_100() <= kLastTooOld) return void(Refuse(PtrIdiomaDef->Menu[295]));
    AskService();
}

void DeviceUpdate::Click_Command_Popup_Archivo_Repair_Druvel() {
    forced_ = calledRepair_ = true;
    if (PutBackBrokenUpdate()) Repair();
}

void DeviceUpdate::RepairUnattended() {
    unattended_ = true;
    // The old program, put back, is all the repair that a broken update needs.
    if (Installation::IsBrokenOff(device_.ProgramFolder()))
        PutBackBrokenUpdate();
    else
        Click_Command_Popup_Archivo_Repair_Druvel();
}

bool DeviceUpdate::PutBackBrokenUpdate() {
    if (!Installation::IsBrokenOff(device_.ProgramFolder())) return true;
    // "The software could not be installed."
    if (!Installation::Recover(device_.ProgramFolder())) return Refuse(PtrIdiomaDef->Comunicaciones[111]);
    if (DeviceLayout restored; restored.Read(device_.settings)) unit_.SetLayout(device_ = restored);
    return true;
}

void DeviceUpdate::Repair() {
    wholeSoftware_ = true;
    if (device_.cardOnly) {
        TellUser(PtrIdiomaDef->Menu[580], MB_Information);  // "The software is copied to the card. The..."
    } else if (!unattended_) {
        // "Keep the installed files?"
        const int keep = TellUser(PtrIdiomaDef->Menu[564], MB_YesNoCancel | MB_Question);
        if (keep != ANSWER_Yes && keep != ANSWER_No) return;
        reinstall_ = keep == ANSWER_No;
    }
    AskService();
}

// ---- The service

int DeviceUpdate::Tipo_Programa() const {
    constexpr int kNavigator = 10;
    const auto is = [this](const char* model) { return device_.Is(model); };
    const std::array models{"Tolvane",      "Lunaro",  "Pelmira", "PelmiraPlus", "Pelmira2",
                            "Pelmira2Plus", "Solbrin", "Farlow",  "Brisko",      "Mostel"};
    return forced_ || device_.name == "VarnoDruvel" || std::ranges::any_of(models, is) ? kNavigator : -1;
}

DString DeviceUpdate::Request(double now) const {
    const DeviceIdentity& identity = device_.identity;
    std::string product = identity.IsTablet() && identity.os == "Windows" ? "Druvel_Pocket"
                          : identity.IsPelmira()                          ? "Druvel_Pelmira"
                                                                          : device_.name;
    if (device_.Is("Lunaro") && identity.product == "Lunaro X")
        product += IsFolder(Below(device_.prg_dir, "TMC")) ? "X" : "XNoTMC";
    if (device_.Is("Lunaro") && identity.product == "Lunaro M") product += "M";
    auto& general = Config->General;
    const TTemps last = general.Last_Search_New_Version;
    return DString().Dsprintf(
        "level=%d&actver=%d&vgprod=%d&Device_product=%s&lang=%d&fechai=%.1f&fechaf=%.1f&varno=1&version=%d&"
        "ptf=%s",
        int(general.Level_New_Version), wholeSoftware_ ? 0 : identity.Version_Programa_100(), Tipo_Programa(),
        product.c_str(), int(general.num_idioma), now, last.Segs1970(), Version_Programa_100(),
        GetPlatformName());
}

void DeviceUpdate::AskService() {
    auto& level = Config->General.Level_New_Version;
    if (Registro.EsModoProto() || level == 0) level = !Registro.EsModoProto();
    TTemps now;
    now.SetSegs1970(double(time(nullptr)));
    const DString parameters = Request(now.Segs1970()), host = HostAddress(HOST_Web);
    DString coded, reply, error;
    String_to_Cod5Str(parameters, coded);
    const DString address = DString(host) << "/update?par=" << coded;
    secure_ = address.View().starts_with("https://");
    RegistraComun(DString("Update software from Perdo. URL=---") << address << "---" << parameters);
    const auto OnPrivateSendUrl = [&](DString& failure, TMonitorProc* monitor) {
        return TInternetZKV().DescargaHTTP_ZKV_Str(address, reply, failure, monitor);
    };
    // "Asking for new software"
    const bool answered = !LeadsNowhere(HostOf(host), &error) &&
                          RunDeviceJob(PtrIdiomaDef->Mapas[215], error, OnPrivateSendUrl);
    Config->General.Last_Search_New_Version = now;
    answered ? EvWatchdogNewVersion(reply) : void(Refuse(error));
}

void DeviceUpdate::EvWatchdogNewVersion(const DString& reply) {
    const char* nothingNew = PtrIdiomaDef->Comunicaciones[107];  // "The device has the newest software."
    RegistraComun(DString("Update software from Perdo Resp. URL=") << reply);
    if (reply == "ERROR=126. No news") {
        // "The service has no software for this device."
        if (wholeSoftware_) return void(Refuse(PtrIdiomaDef->Menu[1167]));
        if (UserAgrees(PtrIdiomaDef->Menu[982])) Repair();  // "The device has the newest software...."
        return;
    }
    if (reply.strstr("ERROR=") >= 0) return void(Refuse(reply));
    TDiccionarioZKV values;
    values.Lee_Lineas(reply);
    bytes_ = std::max(std::atoll(values["not_link_size"]), 0LL);
    offered_ = int(std::clamp(values["not_ver"].atof() * 100 + 0.5, 0., 1e6));
    const char* const question = PtrIdiomaDef->Menu[1166];  // "The software for this device is ready...."
    if (values["not_put_msg"].atoi()) {
        DString message = values["not_desc"];
        int length = 0;
        message.SacaHex(length);
        TellUser(message, MB_Information);
    } else if (!offered_ || (device_.identity.Version_Programa_100() >= offered_ && !wholeSoftware_)) {
        TellUser(nothingNew, MB_Information);
    } else if (unattended_ || UserAgrees(Get_Message(false, question))) {
        EvClickNotificacion(values["not_down"]);
    }
}

DString DeviceUpdate::Get_Message(bool installing, const char* format) const {
    const char* update = PtrIdiomaDef->Menu[installing ? 1161 : 1160];  // "Updating", "update"
    const char* repair = PtrIdiomaDef->Menu[installing ? 1163 : 1162];  // "Repairing", "repair"
    return Filled(format, {calledRepair_ ? repair : update});
}

// ---- The package

void DeviceUpdate::EvClickNotificacion(const DString& address) {
    const TStringNomFitx name = PlainFileName(address.View().substr(0, address.View().find('?')));
    const bool android = device_.identity.IsAndroid(), tablet = !android && device_.identity.IsTablet();
    const bool allowed =
        address.View().starts_with("https://") || (!secure_ && address.View().starts_with("http://"));
    // "What the service offers is no software for..."
    if (!allowed || !name.es_extension(android ? "apk" : tablet ? "exe" : "zip"))
        return void(Refuse(PtrIdiomaDef->DudazUZI[293], address));

    const DevicePath file =
        android ? Below(VolumeRoot(VolumeOf(device_.prg_dir)), "download/" + std::string(name))
                : Below(OwnFolder("temp"), name.View());
    // "%s exists already. Replace it?"
    if (android && IsFile(file) && !UserAgrees(Filled(PtrIdiomaDef->DudazUZI[14], {file}))) return;
    if (!Download(address, file)) return;
    if (android || tablet) {
        // "The app is in the device's folder...", "The installer has been downloaded: %s"
        TellUser(android ? DString(PtrIdiomaDef->Menu[546]) : Filled(PtrIdiomaDef->Menu[22601], {file}),
                 MB_Information);
        return;
    }
    const DevicePath folder = OwnFolder("temp/device software");
    TFitxUtils::Borra_Carpeta(folder.c_str());
    Install(file, folder);
    TFitxUtils::Borra_Carpeta(folder.c_str());
    TFitxUtils::Delete_File(file.c_str());
}

bool DeviceUpdate::Download(const DString& address, const DevicePath& file) {
    constexpr double kRoom = 1.1;
    long long freeKb = 0;
    if (!TFitxUtils::Crea_Carpeta(Above(file).c_str()) || !TFitxUtils::Disk_Free(file.c_str(), freeKb) ||
        double(freeKb) < kRoom * double(bytes_ / kKilobyte))
        return Refuse(PtrIdiomaDef->DudazUZI[290]);  // "There is too little room for the download."
    const auto OnPrivateGetFileUrl = [&](DString& failure, TMonitorProc* monitor) {
        return TInternetZKV().DescargaHTTP_ZKV_File(address, file.c_str(), failure, monitor);
    };
    // "Downloading..."
    if (DString error; !RunDeviceJob(PtrIdiomaDef->Menu[218], error, OnPrivateGetFileUrl))
        return Refuse(PtrIdiomaDef->Comunicaciones[109], error);  // "The software could not be downloaded."
    FlushFolder(Above(file).c_str());
    if (!bytes_ || TFitxUtils::Tamanyo_Archivo_b(file.c_str()) == bytes_) return true;
    TFitxUtils::Delete_File(file.c_str());
    return Refuse(PtrIdiomaDef->DudazUZI[292]);  // "The download is damaged"
}

void DeviceUpdate::Install(const DevicePath& zip, const DevicePath& folder) {
    const auto func_zip = [&](DString& failure, TMonitorProc* monitor) {
        return Verifica_ZIP(zip.c_str()) && TFitxUtils::Crea_Carpeta(folder.c_str()) &&
               Desen_ZIP_Monitor(zip.c_str(), folder.c_str(), failure, monitor);
    };
    DString error;
    // "The download is damaged. Nothing has been..."
    if (!RunDeviceJob(PtrIdiomaDef->DudazUZI[286], error, func_zip))  // "Unpacking"
        return void(Refuse(PtrIdiomaDef->DudazUZI[292], error));

    Installation installation;
    installation.device = device_;
    installation.package = folder;
    installation.backups = OwnFolder("backups");
    installation.packageKb = TFitxUtils::Tamanyo_Archivo_b(zip.c_str()) / kKilobyte;
    installation.version = offered_;
    installation.reinstall = reinstall_;
    installation.unattended = unattended_;
    installation.keepOldProgram = Config->General.Save_Backup_Previous_Druvel_Version;
    // "%s the device. Don't unplug it."
    const bool done = RunDeviceJob(
        Get_Message(true, PtrIdiomaDef->Menu[1164]), error, [&](DString& failure, TMonitorProc* monitor) {
            return device_.cardOnly ? installation.Update_SD_Version(failure, monitor)
                                    : installation.Run(failure, monitor);
        });
    // "The software could not be copied to the card.", "The software could not be installed."
    if (!done)
        return void(Refuse(device_.cardOnly ? PtrIdiomaDef->DudazUZI[287] : PtrIdiomaDef->Comunicaciones[111],
                           error));
    unit_.updatedNow = device_.cardOnly;
    // "The software is on the card. Put the card...", "The software is on the device. Unplug it...",
    // "The %s is finished."
    DString message = device_.cardOnly       ? DString(PtrIdiomaDef->Menu[579])
                      : device_.Is("Mostel") ? DString(PtrIdiomaDef->Menu[1150])
                                             : Get_Message(false, PtrIdiomaDef->Menu[1165]);
    if (unattended_) message << " " << PtrIdiomaDef->Menu[1154];  // "Unplug the device and restart it."
    if (installation.notice.strlen()) message << "\n" << installation.notice;
    TellUser(message, MB_Information);
}
