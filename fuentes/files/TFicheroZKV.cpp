/*
 * Gives one way of reading and writing bytes over files on disk, HTTP and FTP addresses and
 * entries of archives. Abre picks a ByteSource for the name and OpenSource resets the state of the
 * last file. After that small reads and writes pass through a window of 64 KB, while large blocks
 * go straight to the source. Written bytes wait in the window as one dirty range, so whatever
 * moves the window or reads from the source flushes it first. The first failed write is remembered
 * until closing, and CierraEx then tells the source not to save.
 */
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

// Blocks of at least this size bypass the window. It is also the step where a caller gives none.
static constexpr long long kWindowSize = 65536;

static bool IsHttp(const char* name) {
    return Dstrncmpi(name, "http://", 7) == 0 || Dstrncmpi(name, "https://", 8) == 0;
}

// In the user's language, once that is known; without the full stop, as a reason may follow.
static void Say(DString& error, const char* text, const char* otherwise, const TStringNomFitx& name) {
    const std::string known = TargetOf(name.c_str());
    // A text without %s has no place for the name, so the fallback with the name behind it is used
    // instead.
    std::string said = std::strstr(text, "%s") ? DString().Dsprintf(text, known.c_str()).c_str()
                                               : std::string(otherwise) + known;
    if (said.ends_with('.')) said.pop_back();
    error << said.c_str();
}

static void SayNotOpened(DString& error, const TStringNomFitx& name, bool onlyReads) {
    // "Can't open %s.", "The file %s can't be written."
    Say(error, onlyReads ? TIdiomaDefGPS::Mapas[26] : TIdiomaDefGPS::DudazUZI[51], "Can't open file ", name);
}

TFicheroZKV::~TFicheroZKV() {
    // exceptions_ was counted at opening. A higher count now, say 1 against 0, means that an
    // exception is destroying this object, so a half-written file is closed without saving.
    if (open_) CierraEx(std::uncaught_exceptions() <= exceptions_);
}

// MF_InPlace counts with reading in the test for a missing file, as the file has to exist, but
// with writing in the wording of the message below.
void TFicheroZKV::ComposeStringError(DString& error, int mode, const TStringNomFitx& name, TMonitorProc*) {
    const std::string path = DiskPath(name);
    struct stat st;
    const bool exists = stat(path.c_str(), &st) == 0;
    const char* format = TIdiomaDefGPS::DudazUZI[50];  // "File not found: %s"
    if (!exists && !(mode & (MF_Write | MF_Append)) && std::strstr(format, "%s")) {
        error << DString().Dsprintf(format, name.c_str());
        return;
    }
    SayNotOpened(error, name, !(mode & (MF_Write | MF_Append | MF_InPlace)));
    if (exists && S_ISDIR(st.st_mode))
        error << ": " << Told("it is a folder");
    else if (exists && mode & (MF_Write | MF_Append | MF_InPlace) && IsReadOnly(path.c_str()))
        error << ": " << Told("it is read-only");
}

// Null when nothing could be opened, with the whole message appended to error. The reason is
// collected apart, because the sentence with the name has to come before it.
std::unique_ptr<ByteSource> TFicheroZKV::FindSource(const TStringNomFitx& name, int mode, DString& error,
                                                    TMonitorProc* monitor) {
    const bool onlyReads = !(mode & (MF_Write | MF_Append | MF_InPlace));
    DString reason, remote;
    if (IsHttp(name.c_str())) {
        FileBuffer data;
        int n = 0;
        if (onlyReads && OpenHttp && OpenHttp(name.c_str(), data, n, reason, monitor))
            return std::make_unique<MemorySource>(std::move(data), n);
        if (!onlyReads) reason = Told("it can only be read");
    } else if (TFicheroZKV_FTP::SmellFTPPath_ZKV(name, &remote)) {
        if (auto source = TFicheroZKV_FTP::Abre(remote.c_str(), mode, reason, monitor)) return source;
    } else {
        const std::string path = DiskPath(name);
        int number = 0;
        if (auto source = OpenDiskSource(path, mode, number)) return source;
        reason = number == EWOULDBLOCK ? Told("it is being written") : std::strerror(number);
        // A path that goes on behind a file, as a.zip/b.txt does, makes the system answer ENOTDIR.
        // So archives are tried after the disk has failed, and a real file of that name has
        // precedence.
        if (number == ENOENT || number == ENOTDIR) {
            const TStringNomFitx complete(path.c_str());
            TStringNomFitx file;
            DString entry;
            if (vMultipleFiles.Separate(complete, file, entry)) {
                // The disk's reason, that there is no such file, would mislead here. It is emptied
                // so that the archive can give its own.
                reason = onlyReads ? "" : Told("files inside archives can only be read");
                if (onlyReads)
                    if (auto source = vMultipleFiles.Abre(complete, reason, monitor)) return source;
            } else if (onlyReads) {
                // This composes a complete message, so it returns before SayNotOpened adds a
                // second one.
                ComposeStringError(error, mode, name, monitor);
                return nullptr;
            }
        }
    }
    SayNotOpened(error, name, onlyReads);
    if (reason.strlen()) error << ": " << reason;
    return nullptr;
}

// An object that is already open refuses and keeps its file. The message is appended to error,
// which may be null.
bool TFicheroZKV::Abre(const TStringNomFitx& name, int mode, DString* error, TMonitorProc* monitor) {
    DString reason;
    std::unique_ptr<ByteSource> source;
    if (open_)
        reason = " file already opened.";
    else
        source = FindSource(name, mode, reason, monitor);
    if (!source) {
        if (error) *error << reason;
        return false;
    }
    OpenSource(std::move(source), mode, name);
    // Has to follow OpenSource, which clears persistent_.
    persistent_ = !IsHttp(name.c_str());
    if (mode & MF_Append) Posicionate64(FileSize64());
    // Tested after the move to the end, so appending to an empty file counts as fresh, while at
    // position 120 no mark is put in the middle of the text.
    const bool fresh = mode & (MF_Write | MF_Append) && PosActual64() == 0;
    if (mode & MF_Version && mode & MF_Read)
        *this >> Version;
    else if (fresh && mode & MF_Text && !(mode & MF_WithoutBom))
        Guarda_BOM(TCodePageHelper::Normalise(0));
    return true;
}

void TFicheroZKV::OpenSource(std::unique_ptr<ByteSource> source, int mode, const TStringNomFitx& name) {
    source_ = std::move(source);
    mode_ = mode;
    name_ = name;
    // Allocated once and kept for the next file. Its bytes needn't be cleared, as nothing before
    // end_ counts as read yet.
    if (!window_) window_ = std::make_unique_for_overwrite<unsigned char[]>(kWindowSize);
    start_ = window_.get();
    // In a file that is only read limit_ equals start_, which leaves no room for writing.
    limit_ = mode & (MF_Write | MF_Append | MF_InPlace) ? start_ + kWindowSize : start_;
    MoveWindow(0);
    dirty0_ = dirty1_ = nullptr;
    // Has to come before mark_ is cleared below. Without a mark in the last file Codepage stays as
    // it is.
    if (mark_) Codepage = 0;  // it was the last file's
    givingBack_ = persistent_ = mark_ = failed_ = false;
    lines_ = Version = 0;
    lineStart_ = -1;
    linePos_ = 0;
    reason_ = "";
    exceptions_ = std::uncaught_exceptions();
    open_ = true;
}

// Flushing comes before the source is closed, and its result isn't needed here because a failure
// shows in failed_. After one the source is closed without saving, and the answer is false if
// saving was wanted.
bool TFicheroZKV::CierraEx(bool saving, DString* error) {
    if (!open_) return false;
    DropGivenBack();
    FlushWindow();
    DString reason = reason_;
    const bool ok = source_->Cierra(saving && !failed_, reason) && !(saving && failed_);
    source_ = nullptr;
    open_ = false;
    // Equal pointers make an empty window, so a read after closing ends in Rellena, which refuses
    // because open_ is false.
    start_ = cur_ = end_ = limit_ = nullptr;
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

// Drops what the window holds without writing it, so dirty bytes must have been flushed before.
void TFicheroZKV::MoveWindow(long long pos) {
    base_ = pos;
    cur_ = end_ = start_;
}

// Writes just the dirty range: with base_ 65536 and bytes 10 to 30 dirty, 20 bytes go to position
// 65546. The window stays readable. False also when an earlier write failed.
bool TFicheroZKV::FlushWindow() {
    if (!dirty1_) return !failed_;
    // Otherwise a write that fails without setting errno would be reported with the number of some
    // older error.
    errno = 0;
    if (!source_->Write(base_ + (dirty0_ - start_), dirty0_, dirty1_ - dirty0_))
        Fail(errno ? std::strerror(errno) : "");
    dirty0_ = dirty1_ = nullptr;
    return !failed_;
}

// True when there is at least one byte to read at cur_. The flush must come before Lee, which
// reads over the same memory.
bool TFicheroZKV::Rellena() {
    if (givingBack_) {
        DropGivenBack();
        if (cur_ < end_) return true;
    }
    if (!open_ || !FlushWindow()) return false;
    const long long pos = PosActual64(), n = source_->Lee(pos, start_, kWindowSize);
    if (n == 0) return false;  // the window stays as it was
    // Also after a failed read, with n below 0: the window is then empty at pos, as its bytes
    // can't be relied on.
    MoveWindow(pos);
    if (n > 0) end_ = start_ + n;
    return n > 0;
}

bool TFicheroZKV::WriteSlowly(const char* p, long long n) {
    if (!open_ || n < 0 || !(mode_ & (MF_Write | MF_Append | MF_InPlace))) return false;
    DropGivenBack();
    // The older dirty bytes are flushed first, or they could later overwrite this block. With
    // FuncOut even large blocks take the way through the window, since it gets a pointer that it
    // can write to, and the caller's bytes are const.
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
        // With FuncOut and an empty window 70000 bytes go in two parts, 65536 and 4464.
        const long long k = std::min<long long>(n, limit_ - cur_);
        std::memcpy(cur_, p, k);
        // Called before NoteWritten, so that a refused part isn't noted as written.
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
    // Bytes still in the window may reach beyond the source: with 100 bytes there and dirty ones
    // up to 130, the size is 130.
    return dirty1_ ? std::max(inSource, base_ + (dirty1_ - start_)) : inSource;
}

// Both int forms stop at INT_MAX for files of 2 GB and more.
int TFicheroZKV::FileSize() { return static_cast<int>(std::min<long long>(FileSize64(), INT_MAX)); }
int TFicheroZKV::PosActual() const { return static_cast<int>(std::min<long long>(PosActual64(), INT_MAX)); }

// True as soon as the last byte has been read, not just after a read has failed.
bool TFicheroZKV::eof() {
    if (cur_ < end_) return false;
    DropGivenBack();
    return cur_ == end_ && PosActual64() >= FileSize64();
}

// Inside the window, its end included, only cur_ moves and dirty bytes stay unwritten.
bool TFicheroZKV::Posicionate64(long long pos) {
    if (!open_ || pos < 0) return false;
    DropGivenBack();
    if (pos == 0) lines_ = 0;
    // A text read from the start looks for its mark there, and does so when the window is empty.
    if (pos >= base_ && pos <= base_ + (end_ - start_) && !(pos == 0 && mode_ & MF_Text)) {
        cur_ = start_ + (pos - base_);
        return true;
    }
    // Writing may go beyond the end, reading may not: in a file of 100 bytes position 150 leads to
    // 100, and the answer is false.
    const long long end = mode_ & (MF_Write | MF_Append | MF_InPlace) ? pos : std::min(pos, FileSize64());
    if (!FlushWindow()) return false;
    MoveWindow(end);
    return end == pos;
}

bool TFicheroZKV::SetEndOfFile() {
    if (!open_) return false;
    DropGivenBack();
    const long long pos = PosActual64();
    if (!FlushWindow()) return false;
    // Empties the window but keeps the position, or bytes behind the cut could still be read from
    // it.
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
            // What the window still has is copied first: of 100000 bytes with 1000 left there,
            // 99000 are read directly into buf. The flush lets the source see what was written
            // before. A failed read counts as 0 bytes.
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

// Runs `f` over blocks of `step` bytes, each one step of the monitor.
template <class F>
static bool BySteps(long long n, TMonitorProc* monitor, int step, F f) {
    if (!monitor) return f(0, n);
    const long long block = step > 0 ? step : kWindowSize;
    if (monitor->HayStop()) return false;
    // Rounded up, so 150000 bytes in blocks of 65536 are 3 steps. A false from f or from Incre
    // ends the loop with false.
    monitor->Start(static_cast<int>(std::min<long long>((n + block - 1) / block, INT_MAX)));
    for (long long i = 0; i < n; i += block)
        if (!f(i, std::min(block, n - i)) || !monitor->Incre()) return false;
    return true;
}

// False when fewer than n bytes were there, though those are then in buf and the position has
// moved.
bool TFicheroZKV::LeeTokenBin(void* buf, long long n, TMonitorProc* monitor, int step) {
    return BySteps(n, monitor, step,
                   [&](long long i, long long k) { return ReadUpTo(static_cast<char*>(buf) + i, k) == k; });
}

bool TFicheroZKV::PonTokenBin(const void* buf, long long n, TMonitorProc* monitor, int step) {
    return BySteps(n, monitor, step,
                   [&](long long i, long long k) { return Write(static_cast<const char*>(buf) + i, k); });
}

bool TFicheroZKV::LeeBytesPos(long long pos, void* buf, long long n) {
    return Posicionate64(pos) && LeeTokenBin(buf, n);
}

bool TFicheroZKV::CopyFileData(TFicheroZKV& target, long long n, TMonitorProc* monitor, bool) {
    const int step = 1 << 18;
    const auto block = std::make_unique_for_overwrite<char[]>(step);
    auto copy = [&](long long, long long k) {
        return LeeTokenBin(block.get(), k) && target.PonTokenBin(block.get(), k);
    };
    // Without a monitor BySteps would ask for all n bytes at once, more than the block may hold,
    // so the loop below divides them itself.
    if (monitor) return BySteps(n, monitor, step, copy);
    for (; n > 0; n -= step)
        if (!copy(0, std::min<long long>(n, step))) return false;
    return true;
}

// Moves the bytes from start to end by shift, where a negative end means the end of the file. They
// are read and written back block by block in the same file, so the order of the blocks matters.
bool TFicheroZKV::MoveBytesEnd(long long start, long long shift, int block, long long end) {
    if (end < 0) end = FileSize64();
    if (!open_ || start < 0 || start > end || start + shift < 0) return false;
    const long long step = block > 0 ? block : kWindowSize;
    std::vector<char> buf(std::min(step, end - start));
    auto move = [&](long long pos, long long n) {
        return LeeBytesPos(pos, buf.data(), n) && Posicionate64(pos + shift) && PonTokenBin(buf.data(), n);
    };
    if (shift > 0) {
        // Upwards the last block goes first, or it would be overwritten before it is read. 10
        // bytes from 0 in steps of 4, moved by 2, go as 6 to 10, 2 to 6 and 0 to 2.
        for (long long rest = end - start; rest > 0; rest -= std::min(step, rest))
            if (!move(start + std::max(rest - step, 0LL), std::min(step, rest))) return false;
        return true;
    }
    for (long long pos = start; pos < end; pos += step)
        if (!move(pos, std::min(step, end - pos))) return false;
    // Downwards the file keeps its length and the room left at the end is filled with zeros:
    // moving 10 to 30 by -4 puts the bytes at 6 to 26 and zeros at 26 to 30.
    buf.assign(std::min(step, -shift), 0);
    if (!Posicionate64(end + shift)) return false;
    for (long long rest = -shift; rest > 0; rest -= step)
        if (!PonTokenBin(buf.data(), std::min(step, rest))) return false;
    return true;
}

// On success this object is left open on the archive itself, at the first byte of the entry, and
// the caller has to stop after size bytes. With -1 size isn't set.
long long TFicheroZKV::GetMultipleFilePos(const TStringNomFitx& name, long long& size) {
    TStringNomFitx file;
    ArchiveEntry entry;
    if (open_ || !vMultipleFiles.Busca(name, file, entry) || entry.Pos < 0) return -1;
    if (!Abre(file, MF_Read | MF_Binary) || !Posicionate64(entry.Pos)) return -1;
    size = entry.Tamanyo;
    return entry.Pos;
}
