#pragma once
#include <memory>

#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

class ByteSource;
class TMonitorProc;

// A session with an FTP server, as far as files need one. The network room derives its session from it.
// `slashes`: every "\" of the path becomes "/" first. Paths are the server's own.
class FtpFileSession {
public:
    virtual ~FtpFileSession() = default;
    virtual void Begin(const TMonitorProc*) {}  // of a turn: the time to connect again
    virtual bool ChangeDir(const char* path, DString& error, bool slashes) = 0;
    virtual bool GetCurrentDir(TStringNomFitx& path, DString& error, bool) = 0;
    virtual bool CreateDir(const char* path, DString& error, bool slashes) = 0;
    virtual bool ListaArchivos(VectorS<DString>& names) = 0;  // the current folder; "/" before folders
    virtual bool Envia_Archivo(const TStringNomFitx& local, const char* remote, DString& error, TMonitorProc*,
                               bool) = 0;
    virtual bool Descarga_Archivo(const char* remote, TStringNomFitx& local, DString& error, TMonitorProc*,
                                  int*) = 0;
    // n bytes from pos on
    virtual bool Descarga_Archivo_Mem(const char* remote, void* buf, int n, long long pos, DString& error,
                                      TMonitorProc*) = 0;
    virtual long long GetFileSize(const char* remote, bool slashes) = 0;  // -1: missing
    // The same, and when it was written; 0: unknown. The window may be waiting: not long for one that sleeps.
    virtual std::pair<long long, long long> GetFileStamp(const char* remote) {
        return {GetFileSize(remote, true), 0};
    }
    virtual bool Allow_Disk_Space(int kb) = 0;
    virtual bool Rename(const char* /*from*/, const char* /*to*/) { return false; }  // replaces what is there
    virtual bool Delete(const char* remote, DString& error) = 0;
    virtual bool DeleteDir(const char* remote, DString& error) = 0;
};

// File names that begin with "FTP1:" lead to the registered session; what follows is the server's path.
class TFicheroZKV_FTP {
public:
    static void Push_ZKVSesionFTP(FtpFileSession*);  // null unregisters, before its owner deletes it
    static void Cancel_ZKVSesionFTP();  // cancels its transfers, waits for their end and unregisters

    static int Session();  // another number for each that is registered; 0: none is
    // The name was that of a file on the device when the session had that number, and isn't any more.
    static bool HasGone(const TStringNomFitx& name, int session);

    // Null: the name doesn't begin with "FTP1:". Without a registered session, one that refuses everything.
    // `remote` gets the server's path, with "/" and none at its end.
    static FtpFileSession* SmellFTPPath_ZKV(const TStringNomFitx&, DString* remote = nullptr);

    // A file that was seen there counts as there until it is deleted from here, or the session ends: who asks
    // for an open file doesn't wait for a device that sleeps.
    static bool Exists(const char* remote);

    // Reads by ranges; a written file is sent when it is closed. Null with the reason.
    static std::unique_ptr<ByteSource> Abre(const char* remote, int mode, DString& error, TMonitorProc*);
};

// The file layer's turn on the registered session: transfers of other threads wait until it ends.
// Every transfer gets its `Monitor()`, which Cancel_ZKVSesionFTP cancels and which covers `steps` steps of
// `parent`.
class FtpTurn {
public:
    explicit FtpTurn(TMonitorProc* parent = nullptr, int steps = 0);
    ~FtpTurn();
    FtpTurn(const FtpTurn&) = delete;
    FtpTurn& operator=(const FtpTurn&) = delete;

    FtpFileSession* operator->() const { return session_; }  // never null
    TMonitorProc* Monitor() const { return monitor_.get(); }

    // The names in a folder ("FTP1:..."), "/" before those of folders. False when there is no such folder.
    // The session's own current folder stays.
    bool Lista(const TStringNomFitx& folder, VectorS<DString>& names);
    bool FolderExists(const TStringNomFitx& folder);
    bool Rename(const char* from, const char* to);
    bool Delete(const char* remote, DString& error);

private:
    bool Entra(const TStringNomFitx& folder, TStringNomFitx& before);

    FtpFileSession* session_;
    std::unique_ptr<TMonitorProc> monitor_;
};
