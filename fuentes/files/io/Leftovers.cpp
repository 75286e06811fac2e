/*
 * Names the hidden copies of a transaction and clears up those that a dead process has left. The
 * name itself carries the process, the transaction and the target, so Parse can sort a folder's
 * copies into groups without other records. Finish then fills in missing files from each group and
 * deletes copies that are of no more use after a day. TidyBeside decides when a folder is looked
 * through.
 */
#include "files/io/Leftovers.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <climits>
#include <csignal>
#include <filesystem>
#include <map>
#include <mutex>
#include <set>
#include <vector>

#include "files/io/DiskPath.h"

namespace fs = std::filesystem;

namespace {

// Parse relies on the first two having the same length.
constexpr std::string_view kNew = ".new-", kOld = ".old-", kBeingWritten = ".$$$";

struct Leftover {
    fs::path path, target;
    Beside kind;
};

// ".new-12-3-a.shp" of process 12
bool Parse(const fs::path& path, long& process, std::string& group, Leftover& leftover) {
    std::string name = path.filename().string();
    const bool isOld = name.starts_with(kOld);
    if (!isOld && !name.starts_with(kNew)) return false;
    // In ".new-12-3-a.shp" the dashes at 7 and 9 end the two numbers: the group is "12-3" and the
    // rest "a.shp". Further dashes belong to the file's own name.
    const size_t second = name.find('-', kNew.size());
    const size_t third = second == name.npos ? second : name.find('-', second + 1);
    if (third == name.npos || third + 1 == name.size()) return false;
    group = name.substr(kNew.size(), third - kNew.size());
    process = std::atol(group.c_str());
    name.erase(0, third + 1);
    if (name.ends_with(kBeingWritten)) name.resize(name.size() - kBeingWritten.size());
    leftover = {path, path.parent_path() / name, isOld ? Beside::Old : Beside::New};
    // atol gives 0 for text that is no number, and kill would take 0 or less for a group of
    // processes.
    return process > 0;
}

// Signal 0 is not delivered, it only asks. Any error but ESRCH, such as a missing permission,
// means that the process exists.
bool Runs(long process) { return kill(pid_t(process), 0) == 0 || errno != ESRCH; }

bool IsDayOld(const fs::path& path) {
    std::error_code unknown;
    const auto date = fs::last_write_time(path, unknown);
    return !unknown && fs::file_time_type::clock::now() - date > std::chrono::hours(24);
}

// Moves only fill names that are empty, they never replace a file. New copies come first, so an
// old one returns only where the target is still missing. Without any old copy the new ones may be
// incomplete: they aren't used, and go after a day.
void Finish(const std::vector<Leftover>& copies) {
    std::error_code error;
    const auto move = [&](const Leftover& copy) {
        if (!fs::exists(copy.target, error)) fs::rename(copy.path, copy.target, error);
    };
    const bool begun = std::ranges::count(copies, Beside::Old, &Leftover::kind) > 0;
    for (const Leftover& copy : copies)
        if (begun && copy.kind == Beside::New && copy.path.extension() != kBeingWritten) move(copy);
    const auto isMark = [&](const Leftover& copy) {
        return copy.kind == Beside::Old && fs::is_empty(copy.path, error);
    };
    for (const Leftover& copy : copies)
        if (copy.kind == Beside::Old && !isMark(copy)) move(copy);
    // A copy that was moved above has no date under its former name, so IsDayOld leaves it out.
    for (const Leftover& copy : copies)
        if ((!begun || isMark(copy) || fs::exists(copy.target, error)) && IsDayOld(copy.path))
            fs::remove(copy.path, error);
}

// Who writes a file holds a lock on it.
bool IsBeingWritten(const fs::path& path) {
    // What can't be opened, a symbolic link included, counts as being written and so is kept.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW);
    if (file < 0) return true;
    // LOCK_NB gives the answer at once instead of waiting for the writer. A lock gained here ends
    // with the close.
    const bool locked = flock(file, LOCK_EX | LOCK_NB) != 0;
    close(file);
    return locked;
}

// Without its file it may be the only copy, though a part, of what somebody has made.
void DropPart(const fs::path& part) {
    std::error_code error;
    // Only the last extension goes: "a.shp.$$$" becomes "a.shp".
    const fs::path whole = fs::path(part).replace_extension();
    if (fs::is_regular_file(part, error) && fs::is_regular_file(whole, error) &&
        fs::file_size(whole, error) > 0 && IsDayOld(part) && !IsBeingWritten(part))
        fs::remove(part, error);
}

}  // namespace

std::string NameBeside(const std::string& target, Beside kind, unsigned transaction) {
    const fs::path path = target;
    std::string name(kind == Beside::New ? kNew : kOld);
    name += std::to_string(getpid()) + "-" + std::to_string(transaction) + "-";
    const std::string own = path.filename().string();
    // Leaves space for the ending of a file being written. With NAME_MAX at 255 and ".new-12-3-"
    // in front, 255 - 4 - 10 = 241 bytes remain; a longer name is cut down to its extension.
    const size_t room = NAME_MAX - kBeingWritten.size() - name.size();
    name += own.size() <= room ? own : path.extension().string();
    return path.parent_path() / name;
}

std::string TargetOf(const std::string& file) {
    long process = 0;
    std::string group;
    Leftover beside;
    return Parse(file, process, group, beside) ? beside.target.string() : file;
}

void TidyLeftovers(const std::string& folder) {
    std::map<std::string, std::vector<Leftover>> groups;
    std::error_code error;
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        long process = 0;
        std::string group;
        if (Leftover leftover; Parse(entry->path(), process, group, leftover)) {
            // The copies of a running process are still in use. The others wait until the folder
            // is listed, because Finish needs the whole group.
            if (!Runs(process)) groups[group].push_back(leftover);
        } else if (entry->path().extension() == kBeingWritten) {
            DropPart(entry->path());
        }
    }
    for (const auto& [group, copies] : groups) Finish(copies);
}

void TidyBeside(const TStringNomFitx& file) {
    static std::mutex mutex;
    static std::set<std::string> tidied;
    const fs::path path = DiskPath(file);
    const std::string folder = path.parent_path();
    std::error_code error;
    // A disk that gives an error isn't taken for one where the file is missing.
    const bool missing = !fs::exists(path, error) && !error;
    const std::lock_guard lock(mutex);
    // insert comes first so that the folder is noted in either case. The mutex is held throughout,
    // so two threads don't tidy at once.
    if (tidied.insert(folder).second || missing) TidyLeftovers(folder);
}
