#include "net/TZKVSesionFTP.h"

#include "base/ErrorTexts.h"
#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"

namespace {

constexpr size_t kLongestListing = 64 << 20;

DString ServerPath(const char* path, bool slashes) {
    DString name = path;
    if (slashes) name.Sustituye('\\', '/');
    return name;
}

// Counts in KB, so that files beyond 2 GB fit the monitor.
void ShowProgress(TMonitorProc* monitor, long long done, long long total) {
    constexpr long long kKb = 1024;
    if (!monitor) return;
    monitor->Numero = int(std::max(total, done) / kKb);
    monitor->Position = int(done / kKb);
    monitor->Process = DString().Dsprintf("KBytes: %lld/%lld", done / kKb, std::max(total, done) / kKb);
}

// Where the name begins in "-rw-r--r-- 1 owner group 1234 Jan  5 12:00 name"; npos in a line of another form.
size_t UnixNameColumn(std::string_view line) {
    constexpr std::string_view kMonths = "Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec";
    std::vector<std::string_view> words;
    const auto numeric = [](std::string_view w) { return w.find_first_not_of("0123456789:") == w.npos; };
    for (size_t at = 0, end; (at = line.find_first_not_of(' ', at)) != line.npos; at = end) {
        if ((end = line.find(' ', at)) == line.npos) break;
        words.push_back(line.substr(at, end - at));
        if (words.size() < 5) continue;
        const auto [size, month, day, time] =
            std::tie(words.end()[-4], words.end()[-3], words.end()[-2], words.back());
        if (numeric(size) && month.size() == 3 && kMonths.find(month) != kMonths.npos && numeric(day) &&
            numeric(time))
            return end + 1;
    }
    return line.npos;
}

}  // namespace

DString NameInFtpListing(std::string_view line) {
    constexpr size_t kFixedColumn = 62;
    if (line.ends_with('\r')) line.remove_suffix(1);
    const size_t column = UnixNameColumn(line);
    std::string_view name = line.substr(std::min(column == line.npos ? kFixedColumn : column, line.size()));
    if (line.starts_with('l')) name = name.substr(0, name.find(" -> "));
    if (name.empty() || name == "." || name == ".." || name.find_first_of("/\\") != name.npos) return {};
    DString entry = line.starts_with('d') ? "/" : "";
    return entry.Anyade(name.data(), name.size());
}

class TZKVSesionFTP::TIsProcessingM {
public:
    explicit TIsProcessingM(TZKVSesionFTP* session) : turn_(session->turn_), busy_(session->busy_) {
        busy_++;
    }
    ~TIsProcessingM() { busy_--; }

private:
    TCriticalSectionZKVEntra turn_;
    std::atomic<int>& busy_;
};

bool TZKVSesionFTP::Init(TInternetZKV&, const char* host, const char* user, const char* password,
                         DString& error, bool, int port) {
    const TIsProcessingM turn(this);
    if (ftp_.Connected()) return false;
    if (!ftp_.FtpConnect(host, port))
        return Fail(error,
                    connectFailure.strlen() ? connectFailure.c_str() : "Unable to conect to the FTP server");
    const auto orAnonymous = [](const char* text) { return text && *text ? text : "anonymous"; };
    if (ftp_.FtpLogin(orAnonymous(user), orAnonymous(password))) return true;
    error = loginFailure.strlen() ? loginFailure.c_str() : "Login failure %s";
    error.Sustituye("%s", ftp_.FtpLastResponse());
    ftp_.FtpQuit();
    return false;
}

bool TZKVSesionFTP::ChangeDir(const char* path, DString& error, bool slashes) {
    const TIsProcessingM turn(this);
    const DString folder = ServerPath(path && *path ? path : "/", slashes);
    return ftp_.FtpChdir(folder) || ftp_.FtpChdir(folder) || Fail(error, "Error in FTP ChangeDir");
}

bool TZKVSesionFTP::GetCurrentDir(TStringNomFitx& path, DString&, bool) {
    const TIsProcessingM turn(this);
    std::string folder;
    if (!ftp_.FtpPwd(folder)) return false;
    path = ServerPath(folder.c_str(), true);
    return true;
}

bool TZKVSesionFTP::CreateDir(const char* path, DString& error, bool slashes) {
    const TIsProcessingM turn(this);
    return ftp_.FtpMkdir(ServerPath(path, slashes)) || Fail(error, "Error in FTP CreateDir");
}

bool TZKVSesionFTP::ListaArchivos(VectorS<DString>& names) {
    const TIsProcessingM turn(this);
    std::string listing;
    const auto collect = [&](std::span<const char> bytes) {
        return listing.append(bytes.data(), bytes.size()).size() <= kLongestListing;
    };
    if (!ftp_.FtpDir_ZKV(collect) || listing.size() > kLongestListing) return false;
    for (const auto line : std::views::split(listing, '\n'))
        if (const DString name = NameInFtpListing({line.begin(), line.end()}); name.strlen())
            names.Anyade(name);
    return true;
}

bool TZKVSesionFTP::Envia_Archivo(const TStringNomFitx& local, const char* remote, DString& error,
                                  TMonitorProc* monitor, bool) {
    const TIsProcessingM turn(this);
    if (!TFitxUtils::Verifica_Existencia_Archivo(local)) return false;
    TFicheroZKV file;
    if (!file.Abre(local, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary))
        return Fail(error, "Error opening local file in Send FTP function");
    const long long total = file.FileSize64();
    const auto read = [&](std::span<char> block) {
        ShowProgress(monitor, file.PosActual64(), total);
        const long long count = std::min<long long>(std::ssize(block), total - file.PosActual64());
        return !count || file.LeeTokenBin(block.data(), count) ? int(count) : -1;
    };
    // What has that name stays whole until all has arrived.
    const std::string part = std::string(remote) + ".part";
    const bool arrived = ftp_.FtpPut_ZKV(read, part.c_str(), monitor);
    if (arrived && Replace(part.c_str(), remote)) return true;
    if (ftp_.Answers()) ftp_.FtpDelete(part.c_str());
    const bool again = arrived && file.Posicionate(0) && ftp_.FtpPut_ZKV(read, remote, monitor);
    return again || Fail(error, "Error sending to the FTP server");
}

// Not every server renames over a file, and some rename nothing.
bool TZKVSesionFTP::Replace(const char* part, const char* whole) {
    if (ftp_.FtpRename(part, whole)) return true;
    const std::string old = std::string(whole) + ".old";
    if (!ftp_.FtpRename(whole, old.c_str())) return false;
    if (ftp_.FtpRename(part, whole)) return ftp_.FtpDelete(old.c_str()), true;
    ftp_.FtpRename(old.c_str(), whole);
    return false;
}

bool TZKVSesionFTP::Descarga_Archivo(const char* remote, TStringNomFitx& local, DString& error,
                                     TMonitorProc* monitor, int*) {
    const TIsProcessingM turn(this);
    TFicheroZKV file;
    if (!file.Abre(local, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary))
        return Fail(error, "Error opening local file in download FTP function");
    const long long total = monitor ? GetFileSize(remote, false) : 0;
    const auto write = [&](std::span<const char> bytes) {
        ShowProgress(monitor, file.PosActual64() + std::ssize(bytes), total);
        return file.PonTokenBin(bytes.data(), std::ssize(bytes));
    };
    if (ftp_.FtpGet_ZKV(write, remote, 0, monitor)) return file.CierraEx(true, &error);
    file.CierraEx(false);
    return !TMonitorProc::HayStop(monitor) && Fail(error, ftp_.FtpLastResponse());
}

bool TZKVSesionFTP::Descarga_Archivo_Mem(const char* remote, void* to, int size, long long offset, DString&,
                                         TMonitorProc* monitor) {
    const TIsProcessingM turn(this);
    std::span<char> room(static_cast<char*>(to), size_t(std::max(size, 0)));
    const auto copy = [&](std::span<const char> bytes) {
        const size_t count = std::min(bytes.size(), room.size());
        std::copy_n(bytes.begin(), count, room.begin());
        room = room.subspan(count);
        ShowProgress(monitor, size - std::ssize(room), size);
        return count == bytes.size();  // a file that ends here needs no abort
    };
    return ftp_.FtpGet_ZKV(copy, remote, offset, monitor) && room.empty();
}

long long TZKVSesionFTP::GetFileSize(const char* remote, bool slashes) {
    const TIsProcessingM turn(this);
    long long size = 0;
    return ftp_.FtpSize(ServerPath(remote, slashes), size) ? size : -1;
}

std::pair<long long, long long> TZKVSesionFTP::GetFileStamp(const char* remote) {
    constexpr int kAwakeMs = 5000;
    const TIsProcessingM turn(this);
    long long size = -1, time = 0;
    ftp_.WaitAtMost(kAwakeMs);
    if (ftp_.FtpSize(remote, size)) ftp_.FtpTime(remote, time);
    ftp_.WaitAtMost(0);
    return {size, time};
}

bool TZKVSesionFTP::Allow_Disk_Space(int kb) {
    const TIsProcessingM turn(this);
    return ftp_.FtpAllowDiskSpace(kb);
}

bool TZKVSesionFTP::Rename(const char* from, const char* to) {
    const TIsProcessingM turn(this);
    return Replace(from, to);
}

bool TZKVSesionFTP::Delete(const char* remote, DString&) {
    const TIsProcessingM turn(this);
    return ftp_.FtpDelete(remote);
}

bool TZKVSesionFTP::DeleteDir(const char* remote, DString&) {
    const TIsProcessingM turn(this);
    return ftp_.FtpRmdir(remote);
}

bool TZKVSesionFTP::DoFtpCommand(bool send, const char* command, DString& reply) {
    if (!send) return false;
    const TIsProcessingM turn(this);
    const bool accepted = ftp_.FtpSite(command);
    reply = ftp_.FtpLastResponse();
    return accepted;
}
