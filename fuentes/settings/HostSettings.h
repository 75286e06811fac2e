#pragma once
#include "base/DString.h"

class TConfiguracion;

// The section "Hosts" of the settings: where the online services run, and the keys that they have issued.
//
// A host may carry scheme and port, "http://127.0.0.1:8080"; without a scheme it is asked by https. One that
// ends in ".invalid" leads nowhere. Until the settings are open all have their defaults. Any thread may ask.
enum HostSetting {
    HOST_Web,         // the maker's: downloads, accounts, web pages
    HOST_Hal,         // friends, live tracking
    HOST_Live,        // takes and hands out positions
    HOST_Support,     // a web page
    HOST_Contact,     // a mail address
    HOST_ServiceKey,  // enciphers what the maker's pages hand over, and accounts
    HOST_Weather,
    HOST_WeatherKey,
    HOST_CloudApi,
    HOST_CloudContent,
    HOST_CloudWeb,
    HOST_CloudKey,
    HOST_CloudSecret,
    HOST_TilesSRTM3,  // stores of elevation tiles; empty: the maker's index file names one
    HOST_TilesSRTM1,
    HOST_SourceSRTM,  // shown as the source of those tiles; empty: the store
};

const char* HostValue(HostSetting which);       // as it was written; holds until the setting changes
DString HostAddress(HostSetting which);         // with a scheme, without a final "/"; "" stays ""
DString HostAddress(const char* host);          // the same for any host
DString SettingOfHost(const char* host);        // "[Hosts] Web"; "" when no setting names it
DString WithSettingsFile(const char* setting);  // "[Hosts] Web (/home/.../gps.ini)"
// Of a service that needs this host or key: whether it is still to be entered; then with a text that names
// it.
bool IsMissing(HostSetting which, DString* error = nullptr);

// For the settings themselves.
void BindHostSettings(TConfiguracion& store);
void EncipherHostSecrets();  // those that the user wrote into the file
void ReleaseHostSettings();
