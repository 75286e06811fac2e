#include "StorageElements/TStorageElementDruvel_byIP.h"

#include "base/MessageBoxCodes.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "base/TRegistroUsuario.h"
#include "commands/Commands.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/TZKVSesionFTP.h"

namespace {
constexpr char kPrefix[] = "FTP1:";
constexpr int kPort = 2121, kPhoneIcon = 36;
}  // namespace

// Phones sleep, and leave the network: it connects again when the phone is back.
class TStorageElementDruvel_byIP::Session : public TZKVSesionFTP {
public:
    Session(const DString& address, const DString& password) : address_(address), password_(password) {
        loginFailure = PtrIdiomaDef->Menu[922];    // "The device has refused the password: %s"
        connectFailure = PtrIdiomaDef->Menu[923];  // "No device answers at this address. Is its..."
    }

    bool Enter(DString& error) {
        TInternetZKV network;
        DString reply;
        if (!Init(network, address_, "Druvel", password_, error, true, address_.strchr(':') < 0 ? kPort : 0))
            return false;
        isOurs_ = DoFtpCommand(true, "TLZX BLGT", reply);
        return true;
    }
    bool IsOurs() const { return isOurs_; }  // the server is the app

    void Begin(const TMonitorProc* monitor) override {
        constexpr std::chrono::seconds kTrusted{10}, kPause{2};
        constexpr int kAwakeMs = 5000;  // the window may be waiting, too
        const Clock::time_point now = Clock::now();
        if (now - asked_ < (Connected() ? kTrusted : kPause)) return;
        Watch(monitor);
        WaitAtMost(kAwakeMs);
        TStringNomFitx folder;
        DString error;
        const bool answers = Connected() && GetCurrentDir(folder, error, true);
        if (!answers && Clock::now() - now < kPause)
            Enter(error);  // else it is silent, and would be so again
        WaitAtMost(0);
        Watch(nullptr);
        asked_ = Clock::now();
    }

private:
    using Clock = std::chrono::steady_clock;

    const DString address_, password_;
    bool isOurs_ = false;
    Clock::time_point asked_ = Clock::now();
};

TStorageElementDruvel_byIP::TStorageElementDruvel_byIP(TListStorageElements& list)
    : TStorageElementDruvel_Pocket(list, {}) {}

TStorageElementDruvel_byIP::~TStorageElementDruvel_byIP() {
    if (registered_) TFicheroZKV_FTP::Cancel_ZKVSesionFTP();
}

bool TStorageElementDruvel_byIP::InitDlg(const DString& address, const DString& password, DString& error,
                                         TMonitorProc* monitor) {
    address_ = address;
    session_ = std::make_unique<Session>(address, password);
    session_->Watch(monitor);
    const bool connected = Connect(error, monitor);
    session_->Watch(nullptr);
    return connected;
}

bool TStorageElementDruvel_byIP::Connect(DString& error, TMonitorProc* monitor) {
    const auto step = [monitor](const char* text) {
        if (monitor) monitor->Process = text;
    };
    step("FTP init...");
    if (!session_->Enter(error)) return false;

    step("FTP GetCurrDir");
    TStringNomFitx current;
    DString reply;
    session_->GetCurrentDir(current, reply, true);
    DevicePath start = current.c_str();
    if (!start.ends_with('/')) start += '/';
    if (!session_->IsOurs() || !session_->ChangeDir((start + "priv").c_str(), reply, true)) {
        error = "FTP server seems not a Druvel ";
        RegistraComun(DString(error) << "\r\n (error ChDir to: " << start.c_str() << "priv)\r\n");
        return false;
    }
    TFicheroZKV_FTP::Push_ZKVSesionFTP(session_.get());
    registered_ = true;
    step("FTP Reading config data");
    return ReadLayout(kPrefix + start, error);
}

bool TStorageElementDruvel_byIP::ReadLayout(const DevicePath& start, DString& error) {
    DeviceLayout app;
    app.prg_dir = start + "priv";
    app.settings = app.prg_dir + "/gps.ini";
    if (!app.identity.Read_Device_Id_From_RegInfo_ini(app.prg_dir + "/" + DeviceIdentity::kFile)) {
        error = "RegInfo file not found in the Druvel FTP server";
        return false;
    }
    app.name = app.identity.IsiDevice() ? "Druvel_" + app.identity.os : "Druvel";
    const auto served = [&](const char* key) {
        DevicePaths folders;
        for (const std::string& named : app.LeePaths_GPS_INI(key))
            if (const DevicePath folder = TransformPath_iPhone(named); !folder.empty())
                folders.push_back(folder);
        return folders;
    };
    const DevicePaths data = served("Data"), cameras = served("SpeedCams");
    app.data = {data.empty() ? start + "Data" : data[0]};
    app.cameras = cameras.empty() ? start + "Radars" : cameras[0];
    app.maps = served("Maps2");
    SetLayout(app);
    return true;
}

// It may have left the network since.
bool TStorageElementDruvel_byIP::SelectDriveDevice(TTipoObjetoGPS kind) {
    const auto ask = [this](DString& error, TMonitorProc* monitor) {
        TStringNomFitx folder;
        const FtpTurn turn(monitor);
        session_->Watch(monitor);
        const bool answers = session_->GetCurrentDir(folder, error, true);
        session_->Watch(nullptr);
        if (!answers) error = PtrIdiomaDef->Menu[923];  // "No device answers at this address. Is its..."
        return answers;
    };
    if (DString error; !RunDeviceJob(PtrIdiomaDef->Comunicaciones[98], error, ask))  // "Connecting"
        return TellUser(error, MB_Error), false;
    return TStorageElementDruvel_Pocket::SelectDriveDevice(kind);
}

DevicePath TStorageElementDruvel_byIP::TransformPath_iPhone(const std::string& onPhone) {
    for (const std::string_view top : {"/Documents", "/Library"})
        if (const size_t at = onPhone.find(top); at && at != onPhone.npos)
            return Below(std::string(kPrefix) + "/", onPhone.substr(at + top.size()));
    return {};
}

void TStorageElementDruvel_byIP::Click_Command_Popup_Archivo_Download_Logs() {
    const DevicePath folder =
        Below(TStringNomFitx(TStringNomFitx::Ret_Path_AppData()).c_str(), "iphone_debug");
    const auto copy = [&](DString& error, TMonitorProc* monitor) {
        const auto one = [&](const char* name, DString& failure) {
            return TFitxUtils::CopyFileEx_ZKV(Below(Layout().prg_dir, name).c_str(),
                                              Below(folder, name).c_str(), monitor, failure);
        };
        DString optional;
        TFitxUtils::Crea_Carpeta(folder.c_str());
        return one("varnogps.log", error) && one("gps.ini", error) && (one("default.cjt", optional), true);
    };
    // "Downloading..."
    if (DString error; !RunDeviceJob(PtrIdiomaDef->Menu[218], error, copy)) TellUser(error, MB_Error);
}

int TStorageElementDruvel_byIP::Icon() const { return kPhoneIcon; }

std::vector<TStorageElementBase::Property> TStorageElementDruvel_byIP::Properties() const {
    std::vector<Property> rows = TStorageElementDruvel_Pocket::Properties();
    // "Network address"
    rows.insert(rows.end() - (syncStatus.strlen() ? 1 : 0), {"DeviceIP", PtrIdiomaDef->Menu[668], address_});
    return rows;
}

int TStorageElementDruvel_byIP::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    for (const auto command : {CMD_Properties, CMD_DisconnectDevice, CMD_SynchroniseNow,
                               CMD_DownloadSpeedCameras, CMD_EraseDeviceSpeedCameras})
        menu.Anyade_Comanda(command);
    if (Registro.EsModoProto()) menu.Anyade_Comanda(CMD_DownloadDeviceLogs);
    return true;
}
