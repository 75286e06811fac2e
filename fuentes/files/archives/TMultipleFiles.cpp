/*
 * Turns a name that leads into an archive, even one inside another, into the bytes of an entry.
 * Separate splits the name at the archive on the disk, Innermost goes on through nested ones, and
 * Busca, Abre and Extract work with the entry found there. Directory supplies what an archive
 * holds, from the list under lock_ or by reading it. The calls are recursive: Piece comes back to
 * Abre for an archive that isn't on the disk itself, and so to Directory, which is why lock_ is
 * held just around the list.
 */
#include "files/archives/ArchiveReader.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/io/ByteSources.h"
#include "files/io/DiskPath.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

// Other globals open files before main begins.
__attribute__((init_priority(200))) TMultipleFiles vMultipleFiles;

namespace {

constexpr size_t kMaxKnown = 16;
constexpr long long kMaxInMemory = 1 << 26;
constexpr int kMostNested = 4;  // archives in archives; each costs an unpacking

// A part of a file.
class PieceSource : public ByteSource {
public:
    PieceSource(std::unique_ptr<ByteSource> all, long long pos, long long size)
        : whole_(std::move(all)), pos_(pos), size_(size) {}

    long long Tamanyo() override { return size_; }
    long long Lee(long long pos, void* buf, long long n) override {
        // Cut at the end of the piece, so the next entry's bytes don't come along: with size_ 100,
        // 50 bytes from 90 become 10, and from 100 on there are none.
        n = std::min(n, size_ - pos);
        return n > 0 ? whole_->Lee(pos_ + pos, buf, n) : 0;
    }

private:
    const std::unique_ptr<ByteSource> whole_;
    const long long pos_, size_;
};

// Opens the file anew, as the caller's reader is gone when Abre returns. A file that the disk
// hasn't got may lie in an archive: then Abre supplies all of it, and the piece is cut from that.
std::unique_ptr<ByteSource> Piece(const TStringNomFitx& file, long long pos, long long size, DString& error) {
    int reason = 0;
    auto all = OpenDiskSource(DiskPath(file), TFicheroZKV::MF_Read, reason);
    if (!all && (reason == ENOENT || reason == ENOTDIR)) all = vMultipleFiles.Abre(file, error);
    if (all) return std::make_unique<PieceSource>(std::move(all), pos, size);
    // The reason from Abre, when there is one, tells more than the disk's.
    if (!error.strlen()) error << file << ": " << std::strerror(reason);
    return nullptr;
}

// By its first bytes; whether it is whole shows when it is read.
bool IsArchive(const std::string& path) {
    int reason;
    // Zeros, so that a file shorter than this simply doesn't match. "ustar" takes bytes 257 to
    // 261, the last ones read.
    char head[262] = {};
    const auto source = OpenDiskSource(path, TFicheroZKV::MF_Read, reason);
    return source && source->Lee(0, head, sizeof head) > 0 &&
           (std::string_view(head, 4) == "PK\3\4" || std::string_view(head, 4) == "PK\5\6" ||
            std::string_view(head, 14) == "VarnoGPS.MULTI" || std::string_view(head + 257, 5) == "ustar");
}

// From the archive on the disk to the one that holds the last part of the name, which may lie in it.
std::shared_ptr<const ArchiveDirectory> Innermost(TStringNomFitx& file, DString& rest,
                                                  DString* error = nullptr) {
    // With the rest "in.zip!/a.txt" in A, end is 6 and next 8. "in.zip" is a file there, so file
    // becomes "A!/in.zip", rest "a.txt", and the search goes on in that directory. Null when an
    // archive on the way can't be read.
    constexpr std::string_view kPartEnds = "/!";
    auto directory = vMultipleFiles.Directory(file, error);
    size_t end = 0;
    // The whole rest is tried first, so an entry with "!" in its own name is found before the name
    // is split.
    for (int nested = 0; directory && nested < kMostNested && !directory->Busca(rest);) {
        const std::string all = rest.c_str();
        end = all.find_first_of(kPartEnds, end + 1);
        const size_t next = all.find_first_not_of(kPartEnds, end);
        if (next == all.npos) break;
        const ArchiveEntry* found = directory->Busca(all.substr(0, end).c_str());
        // Not an archive yet, so take in the next part: "dir/in.zip/a" is tried as "dir", then as
        // "dir/in.zip".
        if (!found || found->IsFolder()) continue;
        // found points into directory, so it must be used before directory is replaced below.
        file = DString(file) << "!/" << found->Nombre;
        rest = all.substr(next).c_str();
        directory = vMultipleFiles.Directory(file, error);
        end = 0;
        nested++;
    }
    return directory;
}

}  // namespace

bool TMultipleFiles::Activo() const {
    std::lock_guard guard(lock_);
    return !known_.empty();
}

void TMultipleFiles::Vacia() {
    std::lock_guard guard(lock_);
    known_.clear();
}

bool TMultipleFiles::Separate(const TStringNomFitx& name, TStringNomFitx& file, DString& rest) {
    const std::string all = name.c_str();
    // From the right, to the first part that exists: all before a folder are folders.
    for (size_t i = all.find_last_of("/\\!"); i != all.npos && i > 0; i = all.find_last_of("/\\!", i - 1)) {
        const std::string path = DiskPath(all.substr(0, i).c_str());
        std::error_code ec;
        const fs::file_type type = fs::status(path, ec).type();
        // For "A.zip/dir/x" the disk has no "A.zip/dir", so the search moves left to "A.zip". The
        // first part that exists decides, and a folder there means that no archive is involved.
        if (type == fs::file_type::not_found || type == fs::file_type::none) continue;
        if (type != fs::file_type::regular || !IsArchive(path)) return false;
        std::string entry = all.substr(i + 1);
        std::replace(entry.begin(), entry.end(), '\\', '/');
        // "A!/E" is cut at the "!", which leaves "/E". When there are only slashes the rest is
        // empty: the archive itself.
        entry.erase(0, entry.find_first_not_of('/'));
        file = path.c_str();
        rest = entry.c_str();
        return true;
    }
    return false;
}

std::shared_ptr<const ArchiveDirectory> TMultipleFiles::Directory(const TStringNomFitx& file,
                                                                  DString* error) {
    const std::string path = DiskPath(file);
    std::error_code ec;
    // Size and date are taken before the reading. If the archive changes meanwhile, they don't
    // match at the next call and it is read again.
    long long size = static_cast<long long>(fs::file_size(path, ec));
    std::string onDisk = path;
    // One that lies in another archive is as old as that.
    TStringNomFitx holder;
    if (DString rest; ec && Separate(path.c_str(), holder, rest)) {
        onDisk = holder.c_str();
        size = static_cast<long long>(fs::file_size(onDisk, ec));
    }
    const long long date = ec ? 0 : fs::last_write_time(onDisk, ec).time_since_epoch().count();
    const auto isIt = [&](const Known& c) { return c.path == path; };
    {
        std::lock_guard guard(lock_);
        const auto i = std::ranges::find_if(known_, isIt);
        // While ec is set there is no size and date to compare, so a known directory isn't used.
        if (i != known_.end() && !ec && i->tamanyo == size && i->fecha == date) {
            // To the front, so that pop_back below drops the one that has gone unused the longest.
            known_.splice(known_.begin(), known_, i);
            return known_.front().directory;
        }
    }

    // Without the lock: to open one that lies in another archive, that one's directory is asked for.
    ArchiveReader reader;
    DString reason;
    const bool read = reader.Abre(path.c_str(), reason);
    std::lock_guard guard(lock_);
    // Removes an outdated directory even when the reading failed, and one that another thread put
    // in meanwhile, so a path stands in the list once at most.
    known_.remove_if(isIt);
    if (!read) {
        if (error) *error << reason;
        return nullptr;
    }
    known_.push_front({path, size, date, reader.Directory()});
    if (known_.size() > kMaxKnown) known_.pop_back();
    return reader.Directory();
}

bool TMultipleFiles::Busca(const TStringNomFitx& name, TStringNomFitx& file, ArchiveEntry& entry) {
    TStringNomFitx where;
    DString rest;
    if (!Separate(name, where, rest)) return false;
    const auto directory = Innermost(where, rest);
    const ArchiveEntry* found = directory ? directory->Busca(rest) : nullptr;
    if (!found) return false;
    file = where;
    // A copy, because found points into a directory that may go when this call ends.
    entry = *found;
    return true;
}

bool TMultipleFiles::OpenReader(const TStringNomFitx& name, ArchiveReader& reader, TStringNomFitx& file,
                                ArchiveEntry& entry, DString& error) {
    DString rest;
    if (!Separate(name, file, rest)) {
        error << name << ": no such file in an archive";
        return false;
    }
    const auto directory = Innermost(file, rest, &error);
    if (!directory) return false;
    const ArchiveEntry* found = directory->Busca(rest);
    if (!found || found->IsFolder()) {
        error << file << " has no file " << rest;
        return false;
    }
    entry = *found;
    // By now file names the innermost archive, not the one on the disk, and directory is the one
    // that belongs to it.
    return reader.Abre(file, error, directory);
}

std::unique_ptr<ByteSource> TMultipleFiles::Abre(const TStringNomFitx& name, DString& error,
                                                 TMonitorProc* monitor) {
    ArchiveReader reader;
    TStringNomFitx file;
    ArchiveEntry e;
    if (!OpenReader(name, reader, file, e, error)) return nullptr;
    if (e.Pos >= 0) return Piece(file, e.Pos, e.Tamanyo, error);

    if (e.Tamanyo <= kMaxInMemory) {
        if (!reader.OpenEntry(e, error)) return nullptr;
        // The spare byte keeps &bytes[done] inside the array when done reaches Tamanyo, at once
        // for an empty entry.
        FileBuffer bytes(new unsigned char[e.Tamanyo + 1]);
        for (long long done = 0, n; (n = reader.Lee(&bytes[done], e.Tamanyo - done)) > 0;) done += n;
        // Before the bytes are handed out, since a short or damaged entry shows only here.
        if (!reader.CloseEntry(error)) return nullptr;
        return std::make_unique<MemorySource>(std::move(bytes), e.Tamanyo);
    }

    if (!reader.OpenEntry(e, error)) return nullptr;
    // Above 64 MiB an entry that is stored uncompressed is read in place, and only a compressed
    // one costs a temporary file.
    if (const long long place = reader.Place(); place >= 0) return Piece(file, place, e.Tamanyo, error);
    const TStringNomFitx temporary = TemporaryName();
    if (!reader.Extract(e, temporary, error, monitor)) return nullptr;
    auto source = Piece(temporary, 0, e.Tamanyo, error);
    // Done before source is looked at, so the temporary file goes even when Piece gave null.
    std::error_code ec;
    fs::remove(temporary.c_str(), ec);  // the open file stays until it is closed
    return source;
}

bool TMultipleFiles::Extract(const TStringNomFitx& name, const TStringNomFitx& target, DString& error,
                             TMonitorProc* monitor) {
    ArchiveReader reader;
    TStringNomFitx file;
    ArchiveEntry entry;
    return OpenReader(name, reader, file, entry, error) && reader.Extract(entry, target, error, monitor);
}
