#include "install/SharedSettings.h"

#include "StorageElements/DeviceFiles.h"
#include "base/PropertyList.h"
#include "base/System.h"
#include "files/codecs/TCryptZKV.h"
#include "files/ini/IniText.h"
#include "files/ini/StoredSecret.h"
#include "install/BuildRecord.h"
#include "net/NetOptions.h"
#include "net/http/HttpTransfer.h"
#include "settings/ServiceHosts.h"
#include "settings/SettingsKey.h"

namespace downloader {

namespace {

// What a new file holds, and what a missing key means.
const std::vector<std::pair<const char*, const char*>>& Defaults() {
    static const std::vector<std::pair<const char*, const char*>> values = {
        {keys::SERVIDOR_WWW_COM, services::kHostWeb},
        {keys::appkey, "Bad parcel code, send us later."},
        {keys::kSupportAddress, services::kContactEmail},
        {keys::kHelpPage, "https://support.varnogps.invalid/downloader"},
        {keys::kDownloadsPage, "https://www.varnogps.invalid/downloads"},
    };
    return values;
}

TCryptZKV OwnCipher() {
    TCryptZKV cipher("TwoFish");
    cipher.Carga_Llave(SettingsKey().c_str());
    return cipher;
}

DevicePath MainProgramsFolder() { return GetSystemFolders().appdata.c_str(); }

// Those of the main program, which are only read.
IniText MainProgramsSettings() {
    return IniText(SmallFile(Below(MainProgramsFolder(), "gps.ini")), IniText::LAST_Counts);
}

ProxySettings MainProgramsProxy() {
    const IniText ini = MainProgramsSettings();
    const auto value = [&](const char* key) {
        std::string room;
        const char* const text = ini.Lee("Internet", key, room);
        return DString(text ? text : "");
    };
    return {value("Proxy_Name"), value("Proxy_Port").atoi(), value("Proxy_User"),
            ClearSecret(value("Proxy_Password"), MainProgramsFolder())};
}

TStringNomFitx File() {
    TStringNomFitx folder, file;
    Apple_GetApppList_Path(kCommonFolder, folder, file);
    return file;
}

}  // namespace

void InitSharedSettings() {
    Apple_InitFTPpList(kCommonFolder, Defaults());
    NetOptions.Proxy = [proxy = MainProgramsProxy()] { return proxy; };
    NetOptions.SettingOfHost = [](const char* host) {
        for (const char* key : {keys::SERVIDOR_WWW_COM, keys::kHelpPage, keys::kDownloadsPage}) {
            DString address = SharedValue(key);
            if (!IsWebAddress(address.View())) address = DString("https://") << address;
            if (!HostOf(address).Strcmpi(host)) return DString(key) << " (" << File() << ")";
        }
        return DString();
    };
}

bool HasNightColours() {
    std::string room;
    const char* const night = MainProgramsSettings().Lee("Windows", "Vision_Nocturna", room);
    return night && std::atoi(night);
}

DString SharedValue(const char* key) {
    DString value;
    if (Apple_GetValuepList(File(), key, value) && value.strlen()) {
        DString clear;
        if (std::strcmp(key, keys::kPhonePassword)) return value;
        // One that stands there in the clear was written by hand.
        if (!TCryptZKV::LooksEncrypted(value)) return value;
        OwnCipher().Desencripta(value, clear);
        return clear;
    }
    for (const auto& [known, initial] : Defaults())
        if (!std::strcmp(known, key)) return initial;
    return {};
}

bool SetSharedValue(const char* key, const DString& value) {
    DString stored = value;
    if (!std::strcmp(key, keys::kPhonePassword) && !OwnCipher().Encripta(value, stored)) return false;
    return Apple_SetValuepList(File(), key, stored);
}

}  // namespace downloader
