#pragma once
#include <mutex>

#include "base/DString.h"
#include "plugins/Include_DLL_PlugInMapas.h"

// The program's web client, as it is lent to the plug-in of one open map.
//
// Several threads may download at once, on connections that are kept. A download never goes on with the
// remains of another: the names of the plug-ins' temporary files recur.
class TInternetPlugInPriv : public TInternetPlugIn {
public:
    TInternetPlugInPriv();

private:
    static int Func_DownloadHTTP(void* self, TInternetPlugInData* request);
    DString AgentFor(const TInternetPlugInData& request);

    std::mutex mutex_;
    DString userAgent_;  // the last that the plug-in gave; empty: the program's
};
