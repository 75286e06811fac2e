#include "net/NetOptions.h"

#include "drawing/DrawingHooks.h"
#include "files/TFicheroZKV.h"
#include "net/TInternetZKV.h"

void InstallNetHooks() {
    OpenHttp = [](const char* url, FileBuffer& bytes, int& size, DString& error, TMonitorProc* monitor) {
        std::string reply;
        if (!TInternetZKV().DownloadBytes(url, reply, error, monitor)) return false;
        size = int(reply.size());
        bytes = std::make_unique_for_overwrite<unsigned char[]>(reply.size() + 1);
        std::memcpy(bytes.get(), reply.c_str(), reply.size() + 1);
        return true;
    };
    DrawingHooks.HttpDownload = [](const char* url, const TStringNomFitx& file, DString& error,
                                   TMonitorProc* m) {
        return TInternetZKV().DescargaHTTP_ZKV_File(url, file, error, m);
    };
}
