/*
 * Lets the file layer read and write files on a device through the one registered session. Each
 * use goes through an FtpTurn, which holds a lock for its lifetime, picks the session and lists a
 * monitor by which Cancel_ZKVSesionFTP can stop it. Abre gives a source that fetches ranges, or a
 * temporary file that is sent on closing. Files that were seen on the device are kept in a set,
 * which spares Exists a question to it. Where both are needed, the turn is taken before the lock
 * of the monitors.
 */
#include "files/io/TFicheroZKV_FTP.h"

#include <algorithm>
#include <climits>
#include <mutex>
#include <set>

#include "base/TMonitorProc.h"
#include "files/io/ByteSources.h"
#include "files/translations/Told.h"

namespace {

// Stands in while no session is registered.
class NoFtpSession : public FtpFileSession {
    bool No(DString& error) { return error << Told("There is no connection to the device"), false; }

public:
    bool ChangeDir(const char*, DString& error, bool) override { return No(error); }
    bool GetCurrentDir(TStringNomFitx&, DString& error, bool) override { return No(error); }
    bool CreateDir(const char*, DString& error, bool) override { return No(error); }
    bool ListaArchivos(VectorS<DString>&) override { return false; }
    bool Envia_Archivo(const TStringNomFitx&, const char*, DString& error, TMonitorProc*, bool) override {
        return No(error);
    }
    bool Descarga_Archivo(const char*, TStringNomFitx&, DString& error, TMonitorProc*, int*) override {
        return No(error);
    }
    bool Descarga_Archivo_Mem(const char*, void*, int, long long, DString& error, TMonitorProc*) override {
        return No(error);
    }
    long long GetFileSize(const char*, bool) override { return -1; }
    bool Allow_Disk_Space(int) override { return false; }
    bool Delete(const char*, DString& error) override { return No(error); }
    bool DeleteDir(const char*, DString& error) override { return No(error); }
};

NoFtpSession noSession;
std::atomic<FtpFileSession*> registered = nullptr;
// Counts each registration, that of null too.
std::atomic<int> sessions = 0;
// Recursive, so that a thread which has the turn can call something that takes it again, such as
// Exists.
std::recursive_mutex turn;  // held during each use of the session
std::mutex monitorsLock;
std::vector<TMonitorProc*> monitors;  // of the transfers that run

std::mutex seenLock;
std::set<std::string> seenFiles;

void Note(const char* remote, bool there) {
    const std::lock_guard guard(seenLock);
    there ? void(seenFiles.insert(remote)) : void(seenFiles.erase(remote));
}

void ForgetFiles() {
    const std::lock_guard guard(seenLock);
    seenFiles.clear();
}

// The pointer is read once, as another thread may clear it between the test and the return.
FtpFileSession* Registered() {
    FtpFileSession* s = registered;
    return s ? s : &noSession;
}

// Reads ranges of a file on the server.
class FtpSource : public ByteSource {
public:
    FtpSource(const char* remote, long long size) : remote_(remote), tam_(size) {}
    long long Tamanyo() override { return tam_; }
    long long Lee(long long pos, void* buf, long long n) override {
        // Cuts the range at the end of the file: of 100 bytes, 20 from position 90 on become 10,
        // and from 100 on none, which needs no transfer. `n` mustn't be negative.
        n = std::clamp(tam_ - pos, 0LL, n);
        DString error;
        FtpTurn now;
        if (n && !now->Descarga_Archivo_Mem(remote_, buf, static_cast<int>(n), pos, error, now.Monitor()))
            return -1;
        return n;
    }

private:
    DString remote_;
    long long tam_;
};

// A temporary file that is sent when it is closed.
class FtpUpload : public ByteSource {
public:
    FtpUpload(const char* remote, const TStringNomFitx& local, std::unique_ptr<ByteSource> source)
        : remote_(remote), source_(std::move(source)) {
        local_ = local;
    }
    long long Tamanyo() override { return source_->Tamanyo(); }
    long long Lee(long long pos, void* buf, long long n) override { return source_->Lee(pos, buf, n); }
    bool Write(long long pos, const void* buf, long long n) override { return source_->Write(pos, buf, n); }
    bool Cut(long long size) override { return source_->Cut(size); }
    // The temporary file is closed first, so that all of it is on the disk when it is sent.
    // Without `saving` it is closed but not sent. Reading and writing before that use only the
    // local file and need no turn.
    bool Cierra(bool saving, DString& error) override {
        if (!source_->Cierra(true, error)) return false;
        if (!saving) return true;
        FtpTurn now;
        return now->Envia_Archivo(local_, remote_, error, now.Monitor(), false);
    }

private:
    DString remote_;
    TStringNomFitxDel local_;
    std::unique_ptr<ByteSource> source_;
};

}  // namespace

// Waits for the turn that is running, so the session isn't exchanged in the middle of it. What was
// seen on the former device no longer counts.
void TFicheroZKV_FTP::Push_ZKVSesionFTP(FtpFileSession* session) {
    const std::lock_guard guard(turn);
    registered = session;
    sessions++;
    ForgetFiles();
}

// The first session has number 1. Unregistering it with null raises the count to 2, though 0 is
// returned meanwhile, and the next session gets 3: a number doesn't come back.
int TFicheroZKV_FTP::Session() { return registered ? int(sessions) : 0; }

bool TFicheroZKV_FTP::HasGone(const TStringNomFitx& name, int session) {
    return SmellFTPPath_ZKV(name) && (!Session() || session != Session());
}

void TFicheroZKV_FTP::Cancel_ZKVSesionFTP() {
    {
        // FtpTurn picks its session and lists its monitor under this same lock. So a turn is
        // either in the list and gets cancelled here, or begins later and finds no session.
        const std::lock_guard guard(monitorsLock);
        registered = nullptr;  // whoever waits for its turn finds no session any more
        for (TMonitorProc* m : monitors) m->Cancelar();
    }
    // Getting the turn means that the transfers of other threads have ended. The monitors' lock
    // has to be free by then, because a turn needs it to end.
    const std::lock_guard guard(turn);
    ForgetFiles();
}

// The prefix is accepted in either case. "FTP1:\maps\a\" gives "/maps/a"; a lone "/" stays, being
// the root.
FtpFileSession* TFicheroZKV_FTP::SmellFTPPath_ZKV(const TStringNomFitx& name, DString* remote) {
    if (Dstrncmpi(name.c_str(), "FTP1:", 5) != 0) return nullptr;
    if (remote) {
        *remote = DString(name.c_str() + 5);
        remote->Sustituye('\\', '/');
        while (remote->strlen() > 1 && remote->Ultimo_Caracter() == '/')
            remote->Elimina(remote->strlen() - 1);
    }
    return Registered();
}

// Only a file that was seen is answered from memory; for a missing one the device is asked each
// time. The lock of the set is released before the wait for the turn, which may be long.
bool TFicheroZKV_FTP::Exists(const char* remote) {
    {
        const std::lock_guard guard(seenLock);
        if (seenFiles.contains(remote)) return true;
    }
    const FtpTurn now;
    const bool there = now->GetFileSize(remote, true) >= 0;
    Note(remote, there);
    return there;
}

std::unique_ptr<ByteSource> TFicheroZKV_FTP::Abre(const char* remote, int mode, DString& error,
                                                  TMonitorProc* monitor) {
    FtpTurn now(monitor);
    const long long size = now->GetFileSize(remote, true);
    Note(remote, size >= 0);
    const bool write = mode & (TFicheroZKV::MF_Write | TFicheroZKV::MF_Append | TFicheroZKV::MF_InPlace);
    // A missing file is an error only for reading; for writing, it is a new one.
    if (size < 0 && mode & TFicheroZKV::MF_Read) {
        error << Told("it isn't on the device");
        return nullptr;
    }
    if (!write) return std::make_unique<FtpSource>(remote, size);

    TStringNomFitx local;
    int reason = 0;
    if (!local.SetTempFile()) {
        error << Told("there is no temporary folder");
        return nullptr;
    }
    // Append and in-place writing go on from the present content, so it is fetched first. MF_Write
    // replaces the file and needs no download.
    if (size >= 0 && !(mode & TFicheroZKV::MF_Write) &&
        !now->Descarga_Archivo(remote, local, error, now.Monitor(), nullptr))
        return nullptr;
    auto source = OpenDiskSource(local.c_str(), TFicheroZKV::MF_Append, reason);
    if (!source) {
        error << std::strerror(reason);
        return nullptr;
    }
    return std::make_unique<FtpUpload>(remote, local, std::move(source));
}

FtpTurn::FtpTurn(TMonitorProc* parent, int steps) {
    turn.lock();
    monitor_ = std::make_unique<TMonitorProcHijo>(parent, steps);
    {
        const std::lock_guard guard(monitorsLock);
        // The session is chosen only after the wait for the turn, since it may have been exchanged
        // or cancelled meanwhile. It then stays the same until the turn ends.
        session_ = Registered();
        monitors.push_back(monitor_.get());
    }
    // Called without the monitors' lock, so that a slow connection can still be cancelled.
    session_->Begin(monitor_.get());
}

FtpTurn::~FtpTurn() {
    {
        const std::lock_guard guard(monitorsLock);
        // Off the list before it is deleted, or a cancel could reach a monitor that is gone. The
        // turn is released last.
        std::erase(monitors, monitor_.get());
    }
    monitor_ = nullptr;
    turn.unlock();
}

// `before` receives the folder to go back to. After a success the caller has to return there, as
// Lista and FolderExists do.
bool FtpTurn::Entra(const TStringNomFitx& folder, TStringNomFitx& before) {
    DString remote, error;
    if (!TFicheroZKV_FTP::SmellFTPPath_ZKV(folder, &remote)) return false;
    return session_->GetCurrentDir(before, error, true) && session_->ChangeDir(remote, error, true);
}

bool FtpTurn::Lista(const TStringNomFitx& folder, VectorS<DString>& names) {
    TStringNomFitx before;
    DString error;
    if (!Entra(folder, before)) return false;
    const bool ok = session_->ListaArchivos(names);
    // Also after a failed listing, so that the session's current folder stays as it was.
    session_->ChangeDir(before, error, true);
    return ok;
}

bool FtpTurn::FolderExists(const TStringNomFitx& folder) {
    TStringNomFitx before;
    DString error;
    return Entra(folder, before) && session_->ChangeDir(before, error, true);
}

bool FtpTurn::Rename(const char* from, const char* to) {
    // The set changes only if the server has renamed the file; until then the old name still
    // holds.
    if (!session_->Rename(from, to)) return false;
    Note(from, false);
    Note(to, true);
    return true;
}

bool FtpTurn::Delete(const char* remote, DString& error) {
    // Forgotten before the attempt: if deleting fails, Exists asks the device again instead of
    // relying on memory.
    Note(remote, false);
    return session_->Delete(remote, error);
}
