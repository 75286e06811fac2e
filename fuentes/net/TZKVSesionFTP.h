#pragma once
#include <atomic>

#include "base/threads/TCriticalSectionZKV.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "net/ftp/FtpConnection.h"

class TInternetZKV;

// A session with an FTP server. Threads that share it take turns. It never reconnects by itself.
//
// `slashes`: every "\" of the path becomes "/" first. A file replaces that of the other side only when all of
// it has arrived. Monitors may be null.
class TZKVSesionFTP : public FtpFileSession {
public:
    ~TZKVSesionFTP() override { ftp_.FtpQuit(); }

    // The owner's own texts for a failed Init; in the first, "%s" stands for the server's reply.
    DString loginFailure, connectFailure;

    // Without user or password: "anonymous". False without a text when it is connected already.
    bool Init(TInternetZKV&, const char* host, const char* user, const char* password, DString& error,
              bool passive = true, int port = 0);
    bool Connected() const { return ftp_.Connected(); }
    bool Busy() const { return busy_ > 0; }
    void Watch(const TMonitorProc* monitor) { ftp_.Watch(monitor); }  // null, before it goes
    void WaitAtMost(int ms) { ftp_.WaitAtMost(ms); }                  // for a reply; 0: as usual

    bool ChangeDir(const char* path, DString& error, bool slashes) override;
    bool GetCurrentDir(TStringNomFitx& path, DString& error, bool) override;
    bool CreateDir(const char* path, DString& error, bool slashes) override;
    bool ListaArchivos(VectorS<DString>& names) override;
    bool Envia_Archivo(const TStringNomFitx& local, const char* remote, DString& error, TMonitorProc*,
                       bool) override;
    bool Descarga_Archivo(const char* remote, TStringNomFitx& local, DString& error, TMonitorProc*,
                          int*) override;
    bool Descarga_Archivo_Mem(const char* remote, void* to, int size, long long offset, DString& error,
                              TMonitorProc*) override;
    long long GetFileSize(const char* remote, bool slashes) override;
    std::pair<long long, long long> GetFileStamp(const char* remote) override;
    bool Allow_Disk_Space(int kb) override;
    bool Rename(const char* from, const char* to) override;
    bool Delete(const char* remote, DString& error) override;
    bool DeleteDir(const char* remote, DString& error) override;
    bool DoFtpCommand(bool send, const char* command, DString& reply);  // a SITE command

private:
    class TIsProcessingM;
    bool Replace(const char* part, const char* whole);

    FtpConnection ftp_;
    TCriticalSectionZKV turn_;
    std::atomic<int> busy_ = 0;
};

// The name in a line of a long listing, with "/" before that of a folder; "" for lines that name nothing.
DString NameInFtpListing(std::string_view line);
