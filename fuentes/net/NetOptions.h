#pragma once
#include <functional>

#include "base/DString.h"

struct ProxySettings {
    DString host;  // empty: what the environment says
    int port = 0;
    DString user, password;
};

// What transfers need of the settings, which this room doesn't know since plug-ins link it too. Filled in at
// the start, before any transfer, and asked from any thread. Both may stay empty.
struct TNetOptions {
    std::function<ProxySettings()> Proxy;
    // The setting that names this host, for the error text when it ends in ".invalid"; "" when there is none.
    std::function<DString(const char* host)> SettingOfHost;
    // How far a transfer is, in the user's words; a total of 0 is unknown.
    std::function<DString(long long bytes, long long total)> ProgressText;
};
inline TNetOptions NetOptions;

// Lets files and pictures be opened by their address. The main thread can do so only with a monitor: nobody
// who looks at something waits for a server.
void InstallNetHooks();
