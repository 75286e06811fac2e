#pragma once
#include <string>

#include "net/TInternetZKV.h"
#include "plugins/Include_DLL_PlugInMapas.h"

// Downloads for which the host lends no client, since no map is open.

TInternetZKV OwnClient();  // with the user's proxy

// Fetches `name` from the plug-in server's download folder; `result` gets its path in `folder`.
bool DownloadFromPlugInServer(const char* name, const char* folder, TStringPlugIn* result,
                              TStringPlugIn* err);
