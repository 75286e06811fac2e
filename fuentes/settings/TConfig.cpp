/*
 * Creates the settings object before `main`, opens its file in steps and hands out hosts, lists
 * and colours from it. `Init` does its work once: it joins, follows a moved home, opens the base,
 * then sets the values that aren't stored and treats the secret ones. The steps behind the base's
 * `Init` read and assign settings, so they must stay after it. `ReInit` runs the same steps again.
 */
#include "settings/TConfig.h"

#include "settings/NightColours.h"

#include "settings/HostSettings.h"
#include "settings/MovedHome.h"
#include "settings/SettingsHooks.h"
#include "settings/TConfigJoystick.h"

TConfig* Config;

// Before other static objects, which may read settings.
static struct ConfigCreator {
    ConfigCreator() { Config = new TConfig; }
} config_creator __attribute__((init_priority(300)));

TConfig::TConfig() : TConfiguracion("gps.ini") {
    profile_.Join(*this, General.UseProfiles, TiempoReal.XX_OffRoadOnRoadMode, TiempoReal.Vehicle_Type);
    // At each start these begin so, whatever the file says.
    Mapa.Pintar_en_BitmapBase = true;
    General.DropBoxPass = "";
}

TConfig::~TConfig() { ReleaseSettings(); }

void TConfig::Init() {
    if (initialised_) return;
    // Happens once in the object's life, though `ReInit` clears `initialised_` and comes through
    // here again.
    if (!joined_) JoinSettings(*this);
    joined_ = true;
    FollowMovedHome();
    TConfiguracion::Init();
    LiveHost = FriendsHost = HostValue(HOST_Live);
    Log_NMEA = false;
    MayContinueTrack = true;
    // Mode 2 doesn't outlast a start; it falls back to 0.
    if (Play.Virtual_Partner_Mode == 2) Play.Virtual_Partner_Mode = 0;
    puertos.Lee();
    for (TCryptStringConfig* key :
         {&Com.Conn_iPhone_Password, &Internet.Proxy_Password, &GPRS.GPRS_User_Password,
          &GPRS.Password_Private_Channel, &General.DropBoxToken, &General.MyDruvelToken})
        key->EncryptPlain();
    EncipherHostSecrets();
    Flush();
    initialised_ = true;
}

void TConfig::ReInit() {
    TConfiguracion::Init();
    ReInitElems();
    // Otherwise `Init` would return at its first line, and ports and hosts would stay as they
    // were.
    initialised_ = false;
    Init();
}

void TConfig::SetByDefault(DString& seed) {
    TConfiguracion::SetByDefault(seed);
    puertos.Lee();
    // The joysticks hold their own copies, so new defaults in the store don't reach them until
    // they are read again.
    for (TConfigJoystick* j :
         {&ConfigJoystickSiml3D, &ConfigJoystickPlay3D, &ConfigJoystickView3D, &ConfigJoystickView2D})
        j->ReInit();
    Crea_Carpetas(false);
}

const char* TConfig::ServidorHal() { return HostValue(HOST_Hal); }
const char* TConfig::ServidorWeb() { return HostValue(HOST_Web); }

TConfigRecent& TConfig::GetConfigRecent(const DString& letter) {
    if (letter == "Favorites_Files") return Files.Favorites_Files;  // it has no letter
    for (TConfigRecent* list :
         {&Files.Recent_Maps, &Files.Recent_Tracks, &Files.Recent_Wpts, &Files.Recent_Rtes,
          &Files.Recent_Dems, &Files.Recent_Fotos, &Files.Recent_Profiles})
        if (list->Letter == letter[0]) return *list;
    return Files.Recent;
}

void TConfig::ClearRecents() {
    for (TConfigRecent* list :
         {&Files.Recent_Cities, &Files.Recent, &Files.Recent_Datums, &Files.Recent_Symbols,
          &Files.Recent_Url_Maps, &Files.Recent_Maps, &Files.Recent_Tracks, &Files.Recent_Wpts,
          &Files.Recent_Rtes, &Files.Recent_Dems, &Files.Recent_Fotos, &Files.Recent_Profiles,
          &Files.Favorites_Files})
        list->Clear();
}

TColorIG TConfig::ColorFondoMapa() const {
    return NightColours() ? TColoresIG::Black : TColorIG(Colores.Color_Fondo_Mapa.GetValor());
}

bool TConfig::IsValueEditable(const DString&, const DString&) const { return true; }
bool HasDeviceCamera() { return false; }
