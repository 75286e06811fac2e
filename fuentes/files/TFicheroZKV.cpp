#include "files/TFicheroZKV.h"

#include <sys/stat.h>
#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <exception>

#include "base/TCodePageHelper.h"
#include "base/TMonitorProc.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/io/ByteSources.h"
#include "files/io/DiskPath.h"
#include "files/io/Leftovers.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"
#include "files/translations/Told.h"

// Opening, closing, the window over the file, and blocks of bytes.

std::function<bool(const char*, FileBuffer&, int&, DString&, TMonitorProc*)> OpenHttp;

static constexpr long long kWindowSize = 65536;

static bool IsHttp(const char* nombre) {
    return Dstrncmpi(nombre, "http://", 7) == 0 || Dstrncmpi(nombre, "https://", 8) == 0;
}

// In the user's language, once that is known; without the full stop, as a reason may follow.
static void Say(DString& error, const char* text, const char* otherwise, const TStringNomFitx& nombre) {
    const std::string known = TargetOf(nombre.c_str());
    std::string said = std::strstr(text, "%s") ? DString().Dsprintf(text, known.c_str()).c_str()
                                               : std::string(otherwise) + known;
    if (said.ends_with('.')) said.pop_back();
    error << said.c_str();
}

static void SayNotOpened(DString& error, const TStringNomFitx& nombre, bool onlyReads) {
    // "Can't open %s.", "The file %s can't be written."
    Say(error, onlyReads ? TIdiomaDefGPS::Mapas[26] : TIdiomaDefGPS::DudazUZI[51], "Can't open file ",
        nombre);
}

TFicheroZKV::~TFicheroZKV() {
    if (open_) CierraEx(std::uncaught_exceptions() <= exceptions_);
}

void TFicheroZKV::ComposeStringError(DString& error, int modo, const TStringNomFitx& nombre, TMonitorProc*) {
    const std::string path = DiskPath(nombre);
    struct stat st;
    const bool exists = stat(path.c_str(), &st) == 0;
    const char* formato = TIdiomaDefGPS::DudazUZI[50];  // "File not found: %s"
    if (!exists && !(modo & (MF_Write | MF_Append)) && std::strstr(formato, "%s")) {
        error << DString().Dsprintf(formato, nombre.c_str());
        return;
    }
    SayNotOpened(error, nombre, !(modo & (MF_Write | MF_Append | MF_InPlace)));
    if (exists && S_ISDIR(st.st_mode))
        error << ": " << Told("it is a folder");
    else if (exists && modo & (MF_Write | MF_Append | MF_InPlace) && IsReadOnly(path.c_str()))
        error << ": " << Told("it is read-only");
}

std::unique_ptr<ByteSource> TFicheroZKV::FindSource(const TStringNomFitx& nombre, int modo, DString& error,
                                                    TMonitorProc* monitor) {
    const bool onlyReads = !(modo & (MF_Write | MF_Append | MF_InPlace));
    DString reason, remote;
    if (IsHttp(nombre.c_str())) {
        FileBuffer datos;
        int n = 0;
        if (onlyReads && OpenHttp && OpenHttp(nombre.c_str(), datos, n, reason, monitor))
            return std::make_unique<MemorySource>(std::move(datos), n);
        if (!onlyReads) reason = Told("it can only be read");
    } else if (TFicheroZKV_FTP::SmellFTPPath_ZKV(nombre, &remote)) {
        if (auto fuente = TFicheroZKV_FTP::Abre(remote.c_str(), modo, reason, monitor)) return fuente;
    } else {
        const std::string path = DiskPath(nombre);
        int numero = 0;
        if (auto fuente = OpenDiskSource(path, modo, numero)) return fuente;
        reason = numero == EWOULDBLOCK ? Told("it is being written") : std::strerror(numero);
        if (numero == ENOENT || numero == ENOTDIR) {
            const TStringNomFitx completo(path.c_str());
            TStringNomFitx file;
            DString entry;
            if (vMultipleFiles.Separate(completo, file, entry)) {
                reason = onlyReads ? "" : Told("files inside archives can only be read");
                if (onlyReads)
                    if (auto fuente = vMultipleFiles.Abre(completo, reason, monitor)) return fuente;
            } else if (onlyReads) {
                ComposeStringError(error, modo, nombre, monitor);
                return nullptr;
            }
        }
    }
    SayNotOpened(error, nombre, onlyReads);
    if (reason.strlen()) error << ": " << reason;
    return nullptr;
}

bool TFicheroZKV::Abre(const TStringNomFitx& nombre, int modo, DString* error, TMonitorProc* monitor) {
    DString reason;
    std::unique_ptr<ByteSource> fuente;
    if (open_)
        reason = " file already opened.";
    else
        fuente = FindSource(nombre, modo, reason, monitor);
    if (!fuente) {
        if (error) *error << reason;
        return false;
    }
    OpenSource(std::move(fuente), modo, nombre);
    persistent_ = !IsHttp(nombre.c_str());
    if (modo & MF_Append) Posicionate64(FileSize64());
    const bool nuevo = modo & (MF_Write | MF_Append) && PosActual64() == 0;
    if (modo & MF_Version && modo & MF_Read)
        *this >> Version;
    else if (nuevo && modo & MF_Text && !(modo & MF_WithoutBom))
        Guarda_BOM(TCodePageHelper::Normalise(0));
    return true;
}

void TFicheroZKV::OpenSource(std::unique_ptr<ByteSource> fuente, int modo, const TStringNomFitx& nombre) {
    source_ = std::move(fuente);
    mode_ = modo;
    name_ = nombre;
    if (!window_) window_ = std::make_unique_for_overwrite<unsigned char[]>(kWindowSize);
    ini_ = window_.get();
    limit_ = modo & (MF_Write | MF_Append | MF_InPlace) ? ini_ + kWindowSize : ini_;
    MoveWindow(0);
    dirty0_ = dirty1_ = nullptr;
    if (mark_) Codepage = 0;  // it was the last file's
    givingBack_ = persistent_ = mark_ = failed_ = false;
    lines_ = Version = 0;
    lineStart_ = -1;
    linePos_ = 0;
    reason_ = "";
    exceptions_ = std::uncaught_exceptions();
    open_ = true;
}

bool TFicheroZKV::CierraEx(bool guardar, DString* error) {
    if (!open_) return false;
    DropGivenBack();
    FlushWindow();
    DString reason = reason_;
    const bool ok = source_->Cierra(guardar && !failed_, reason) && !(guardar && failed_);
    source_ = nullptr;
    open_ = false;
    ini_ = cur_ = end_ = limit_ = nullptr;
    base_ = 0;
    if ((!ok || failed_) && error) {
        // "The file %s can't be written."
        Say(*error, TIdiomaDefGPS::DudazUZI[51], "Error writing file ", name_);
        if (reason.strlen()) *error << ": " << reason;
    }
    return ok;
}

// The window

void TFicheroZKV::Fail(const char* reason) {
    if (!failed_) reason_ = reason;
    failed_ = true;
}

void TFicheroZKV::MoveWindow(long long pos) {
    base_ = pos;
    cur_ = end_ = ini_;
}

bool TFicheroZKV::FlushWindow() {
    if (!dirty1_) return !failed_;
    errno = 0;
    if (!source_->Write(base_ + (dirty0_ - ini_), dirty0_, dirty1_ - dirty0_))
        Fail(errno ? std::strerror(errno) : "");
    dirty0_ = dirty1_ = nullptr;
    return !failed_;
}

bool TFicheroZKV::Rellena() {
    if (givingBack_) {
        DropGivenBack();
        if (cur_ < end_) return true;
    }
    if (!open_ || !FlushWindow()) return false;
    const long long pos = PosActual64(), n = source_->Lee(pos, ini_, kWindowSize);
    if (n == 0) return false;  // the window stays as it was
    MoveWindow(pos);
    if (n > 0) end_ = ini_ + n;
    return n > 0;
}

bool TFicheroZKV::WriteSlowly(const char* p, long long n) {
    if (!open_ || n < 0 || !(mode_ & (MF_Write | MF_Append | MF_InPlace))) return false;
    DropGivenBack();
    if (n >= kWindowSize && !FuncOut) {
        const long long pos = PosActual64();
        if (!FlushWindow()) return false;
        errno = 0;
        if (!source_->Write(pos, p, n)) Fail(errno ? std::strerror(errno) : "");
        MoveWindow(pos + n);
        return !failed_;
    }
    while (n > 0) {
        if (cur_ == limit_) {
            if (!FlushWindow()) return false;
            MoveWindow(PosActual64());
        }
        const long long k = std::min<long long>(n, limit_ - cur_);
        std::memcpy(cur_, p, k);
        if (FuncOut && !FuncOut(OutFunctionData, reinterpret_cast<char*>(cur_), static_cast<int>(k))) {
            Fail("refused");
            return false;
        }
        NoteWritten(k);
        p += k, n -= k;
    }
    return !failed_;
}

// Size and position

long long TFicheroZKV::FileSize64() {
    if (!open_) return 0;
    const long long inSource = source_->Tamanyo();
    return dirty1_ ? std::max(inSource, base_ + (dirty1_ - ini_)) : inSource;
}

int TFicheroZKV::FileSize() { return static_cast<int>(std::min<long long>(FileSize64(), INT_MAX)); }
int TFicheroZKV::PosActual() const { return static_cast<int>(std::min<long long>(PosActual64(), INT_MAX)); }

bool TFicheroZKV::eof() {
    if (cur_ < end_) return false;
    DropGivenBack();
    return cur_ == end_ && PosActual64() >= FileSize64();
}

bool TFicheroZKV::Posicionate64(long long pos) {
    if (!open_ || pos < 0) return false;
    DropGivenBack();
    if (pos == 0) lines_ = 0;
    // A text read from the start looks for its mark there, and does so when the window is empty.
    if (pos >= base_ && pos <= base_ + (end_ - ini_) && !(pos == 0 && mode_ & MF_Text)) {
        cur_ = ini_ + (pos - base_);
        return true;
    }
    const long long fin = mode_ & (MF_Write | MF_Append | MF_InPlace) ? pos : std::min(pos, FileSize64());
    if (!FlushWindow()) return false;
    MoveWindow(fin);
    return fin == pos;
}

bool TFicheroZKV::SetEndOfFile() {
    if (!open_) return false;
    DropGivenBack();
    const long long pos = PosActual64();
    if (!FlushWindow()) return false;
    MoveWindow(pos);
    return source_->Cut(pos);
}

// Blocks

long long TFicheroZKV::ReadUpTo(void* buf, long long n) {
    char* p = static_cast<char*>(buf);
    long long missing = n;
    while (missing > 0) {
        if (cur_ == end_) {
            DropGivenBack();
            if (cur_ == end_ && missing >= kWindowSize && open_ && FlushWindow()) {
                const long long pos = PosActual64(), k = source_->Lee(pos, p, missing);
                MoveWindow(pos + std::max(k, 0LL));
                return n - missing + std::max(k, 0LL);
            }
            if (cur_ == end_ && !Rellena()) break;
        }
        const long long k = std::min<long long>(missing, end_ - cur_);
        std::memcpy(p, cur_, k);
        cur_ += k, p += k, missing -= k;
    }
    return n - missing;
}

// Runs `f` over blocks of `paso` bytes, each one step of the monitor.
template <class F>
static bool BySteps(long long n, TMonitorProc* monitor, int paso, F f) {
    if (!monitor) return f(0, n);
    const long long bloque = paso > 0 ? paso : kWindowSize;
    if (monitor->HayStop()) return false;
    monitor->Start(static_cast<int>(std::min<long long>((n + bloque - 1) / bloque, INT_MAX)));
    for (long long i = 0; i < n; i += bloque)
        if (!f(i, std::min(bloque, n - i)) || !monitor->Incre()) return false;
    return true;
}

bool TFicheroZKV::LeeTokenBin(void* buf, long long n, TMonitorProc* monitor, int paso) {
    return BySteps(n, monitor, paso,
                   [&](long long i, long long k) { return ReadUpTo(static_cast<char*>(buf) + i, k) == k; });
}

bool TFicheroZKV::PonTokenBin(const void* buf, long long n, TMonitorProc* monitor, int paso) {
    return BySteps(n, monitor, paso,
                   [&](long long i, long long k) { return Write(static_cast<const char*>(buf) + i, k); });
}

bool TFicheroZKV::LeeBytesPos(long long pos, void* buf, long long n) {
    return Posicionate64(pos) && LeeTokenBin(buf, n);
}

bool TFicheroZKV::CopyFileData(TFicheroZKV& destino, long long n, TMonitorProc* monitor, bool) {
    const int paso = 1 << 18;
    const auto bloque = std::make_unique_for_overwrite<char[]>(paso);
    auto copia = [&](long long, long long k) {
        return LeeTokenBin(bloque.get(), k) && destino.PonTokenBin(bloque.get(), k);
    };
    if (monitor) return BySteps(n, monitor, paso, copia);
    for (; n > 0; n -= paso)
        if (!copia(0, std::min<long long>(n, paso))) return false;
    return true;
}

bool TFicheroZKV::MoveBytesEnd(long long ini, long long shift, int bloque, long long fin) {
    if (fin < 0) fin = FileSize64();
    if (!open_ || ini < 0 || ini > fin || ini + shift < 0) return false;
    const long long paso = bloque > 0 ? bloque : kWindowSize;
    std::vector<char> buf(std::min(paso, fin - ini));
    auto move = [&](long long pos, long long n) {
        return LeeBytesPos(pos, buf.data(), n) && Posicionate64(pos + shift) && PonTokenBin(buf.data(), n);
    };
    if (shift > 0) {
        for (long long rest = fin - ini; rest > 0; rest -= std::min(paso, rest))
            if (!move(ini + std::max(rest - paso, 0LL), std::min(paso, rest))) return false;
        return true;
    }
    for (long long pos = ini; pos < fin; pos += paso)
        if (!move(pos, std::min(paso, fin - pos))) return false;
    buf.assign(std::min(paso, -shift), 0);
    if (!Posicionate64(fin + shift)) return false;
    for (long long rest = -shift; rest > 0; rest -= paso)
        if (!PonTokenBin(buf.data(), std::min(paso, rest))) return false;
    return true;
}

long long TFicheroZKV::GetMultipleFilePos(const TStringNomFitx& nombre, long long& tam) {
    TStringNomFitx file;
    ArchiveEntry entry;
    if (open_ || !vMultipleFiles.Busca(nombre, file, entry) || entry.Pos < 0) return -1;
    if (!Abre(file, MF_Read | MF_Binary) || !Posicionate64(entry.Pos)) return -1;
    tam = entry.Tamanyo;
    return entry.Pos;
}
