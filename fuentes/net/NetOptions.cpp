#include "net/NetOptions.h"

#include "base/threads/TThreadZKV.h"
#include "drawing/DrawingHooks.h"
#include "files/TFicheroZKV.h"
#include "files/translations/TIdiomaDef.h"
#include "net/TInternetZKV.h"
#include "net/http/HttpTransfer.h"

// Files name pictures and objects that are read while they are painted. Whoever wants something from the web
// has a thread for it, or at least a monitor.
static bool MayWait(const TMonitorProc* monitor) { return monitor || !TThreadZKV::InMainThreadNow(); }

void InstallNetHooks() {
    OpenHttp = [](const char* url, FileBuffer& bytes, int& size, DString& error, TMonitorProc* monitor) {
        std::string reply;
        if (!MayWait(monitor) || !TInternetZKV().DownloadBytes(url, reply, error, monitor)) return false;
        size = int(reply.size());
        bytes = std::make_unique_for_overwrite<unsigned char[]>(reply.size() + 1);
        std::memcpy(bytes.get(), reply.c_str(), reply.size() + 1);
        return true;
    };
    DrawingHooks.HttpDownload = [](const char* url, const TStringNomFitx& file, DString& error,
                                   TMonitorProc* m) {
        ShowTransferProgress(m, 0, -1);  // from now on the wait window lets it be cancelled
        if (MayWait(m)) return TInternetZKV().DescargaHTTP_ZKV_File(url, file, error, m);
        error.Dsprintf(PtrIdiomaDef->Mapas[26], url);  // "Can't open %s."
        return false;
    };
}
