/*
 * Remembers the size and write time of files under their real path, so that a later look at the
 * disk or the device shows whether one has changed since. Remember, Renew and Recall fill the
 * table, and ChangedElsewhere compares it with the file as it is now. Note turns an entry into
 * text that Recall reads back. A separate mark tells which files were read only in part. One mutex
 * guards all four containers, and most functions ask the disk before they take it.
 */
#include "files/io/FileStamps.h"

#include <sys/stat.h>

#include <filesystem>
#include <mutex>
#include <optional>
#include <set>
#include <sstream>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "base/TStringNomFitx.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"

namespace {

constexpr std::string_view kPartlyRead = "partly";  // at the end of a note

// Its size, and when it was written. Nothing: there was no such file.
using Stamp = std::optional<std::tuple<long long, long long, long>>;

std::mutex lock;
std::unordered_map<std::string, Stamp> stamps;           // by the real path
std::set<std::string> mountedFolders;                    // that held them
std::set<std::string> partlyRead;                        // by the real path, too
std::unordered_map<std::string, std::string> realPaths;  // by the name under which a file is open

// weakly_canonical also accepts a path whose end doesn't exist yet, so a file that is still to be
// made gets a key too. On an error the path itself is the key.
std::string RealPath(const std::string& path) {
    std::error_code error;
    const std::filesystem::path real = std::filesystem::weakly_canonical(path, error);
    return error ? path : real.string();
}

// The disk isn't asked again for a file that is remembered: by now it may not answer.
std::string KnownPath(const TStringNomFitx& file) {
    {
        const std::lock_guard guard(lock);
        if (const auto known = realPaths.find(file.c_str()); known != realPaths.end()) return known->second;
    }
    return RealPath(DiskPath(file));
}

// The root of a mounted disk has another device number than the folder above it. A folder further
// down on that disk has the same number as its parent and doesn't count. If either can't be read,
// the answer is no.
bool IsMounted(const std::filesystem::path& folder) {
    struct stat own, above;
    return stat(folder.c_str(), &own) == 0 && stat((folder / "..").c_str(), &above) == 0 &&
           own.st_dev != above.st_dev;
}

Stamp StampOf(const std::string& path) {
    if (DString remote; TFicheroZKV_FTP::SmellFTPPath_ZKV(path.c_str(), &remote)) {
        const FtpTurn now;
        const auto [size, time] = now->GetFileStamp(remote);
        return size < 0 ? Stamp() : std::tuple(size, time, 0L);
    }
    struct stat file;
    // Only a regular file has a stamp; a folder of that name counts as no file.
    if (stat(path.c_str(), &file) != 0 || !S_ISREG(file.st_mode)) return {};
    return std::tuple(file.st_size, file.st_mtim.tv_sec, file.st_mtim.tv_nsec);
}

}  // namespace

// A missing file is stored too, with an empty stamp, so that its later appearance counts as a
// change. The mark for a partly read file goes, because the file is about to be read anew:
// NoteUnread has to come after this.
void FileStamps::Remember(const TStringNomFitx& file) {
    const std::string path = RealPath(DiskPath(file));
    const Stamp stamp = StampOf(path);
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    const bool isMounted = stamp && IsMounted(folder);
    const std::lock_guard guard(lock);
    if (isMounted) mountedFolders.insert(folder);
    partlyRead.erase(path);
    stamps[path] = stamp;
    realPaths[file.c_str()] = path;
}

void FileStamps::Renew(const std::string& file) {
    const std::lock_guard guard(lock);
    // With nothing remembered, the path needn't be looked up on the disk.
    if (stamps.empty()) return;
    const std::string path = RealPath(file);
    const auto known = stamps.find(path);
    if (known == stamps.end()) return;
    partlyRead.erase(path);
    // If the file can't be found now, the former stamp stays.
    if (const Stamp stamp = StampOf(path)) known->second = stamp;
}

DString FileStamps::Note(const TStringNomFitx& file) {
    const std::string path = KnownPath(file);
    std::unique_lock guard(lock);
    const auto known = stamps.find(path);
    const bool isKnown = known != stamps.end();
    Stamp stamp = isKnown ? known->second : Stamp();
    const bool isPartlyRead = partlyRead.contains(path);
    guard.unlock();  // a phone's transfer, for whose end this may wait, renews stamps
    if (!isKnown) stamp = StampOf(path);
    if (!stamp) return {};
    // The text is size, seconds and nanoseconds, as in "1024 1700000000 500", with " partly"
    // behind it if the file was read in part. A file that wasn't there gives an empty text.
    const auto [size, seconds, nanoseconds] = *stamp;
    DString note = DString() << size << " " << seconds << " " << nanoseconds;
    if (isPartlyRead) note << " " << kPartlyRead.data();
    return note;
}

void FileStamps::Recall(const TStringNomFitx& file, const DString& note) {
    const std::string path = RealPath(DiskPath(file));
    long long size, seconds;
    long nanoseconds;
    Stamp stamp;
    // A text without three numbers, such as the empty one for a missing file, leaves the stamp
    // empty. The file is remembered all the same, and counts as changed once it exists.
    if (std::istringstream(note.c_str()) >> size >> seconds >> nanoseconds)
        stamp = {size, seconds, nanoseconds};
    const std::lock_guard guard(lock);
    if (note.View().ends_with(kPartlyRead))
        partlyRead.insert(path);
    else
        partlyRead.erase(path);
    stamps[path] = stamp;
    realPaths[file.c_str()] = path;
}

bool FileStamps::IsRemembered(const TStringNomFitx& file) {
    const std::string path = KnownPath(file);
    const std::lock_guard guard(lock);
    return stamps.contains(path);
}

bool FileStamps::IsDiskAway(const std::string& path) {
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    {
        const std::lock_guard guard(lock);
        if (!mountedFolders.contains(folder)) return false;
    }
    // The folder under a mount point is still there after the disk has gone, but then has the
    // device number of its parent. A folder that is missing altogether isn't reported here.
    return std::filesystem::exists(folder) && !IsMounted(folder);
}

bool FileStamps::ChangedElsewhere(const TStringNomFitx& file) {
    const std::string path = RealPath(DiskPath(file));
    const Stamp stamp = StampOf(path);
    const std::lock_guard guard(lock);
    const auto known = stamps.find(path);
    // Any difference counts, an older date as well as a newer one. A file that is missing now, or
    // was never remembered, hasn't changed.
    return stamp && known != stamps.end() && known->second != stamp;
}

void FileStamps::NoteUnread(const TStringNomFitx& file) {
    const std::string path = KnownPath(file);
    const std::lock_guard guard(lock);
    partlyRead.insert(path);
}

bool FileStamps::HasUnread(const TStringNomFitx& file) {
    const std::string path = KnownPath(file);
    const std::lock_guard guard(lock);
    return partlyRead.contains(path);
}
