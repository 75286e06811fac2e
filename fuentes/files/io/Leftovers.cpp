#include "files/io/Leftovers.h"

#include <climits>
#include <csignal>
#include <filesystem>
#include <map>
#include <vector>

#include "files/io/DiskPath.h"

namespace fs = std::filesystem;

namespace {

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
    const size_t second = name.find('-', kNew.size());
    const size_t third = second == name.npos ? second : name.find('-', second + 1);
    if (third == name.npos || third + 1 == name.size()) return false;
    group = name.substr(kNew.size(), third - kNew.size());
    process = std::atol(group.c_str());
    name.erase(0, third + 1);
    if (name.ends_with(kBeingWritten)) name.resize(name.size() - kBeingWritten.size());
    leftover = {path, path.parent_path() / name, isOld ? Beside::Old : Beside::New};
    return process > 0;
}

bool Runs(long process) { return kill(pid_t(process), 0) == 0 || errno != ESRCH; }

bool IsDayOld(const fs::path& path) {
    std::error_code unknown;
    const auto date = fs::last_write_time(path, unknown);
    return !unknown && fs::file_time_type::clock::now() - date > std::chrono::hours(24);
}

void Finish(const std::vector<Leftover>& copies) {
    std::error_code error;
    const auto move = [&](const Leftover& copy) {
        if (!fs::exists(copy.target, error)) fs::rename(copy.path, copy.target, error);
    };
    const bool begun = std::ranges::count(copies, Beside::Old, &Leftover::kind) > 0;
    for (const Leftover& copy : copies)
        if (begun && copy.kind == Beside::New && copy.path.extension() != kBeingWritten) move(copy);
    for (const Leftover& copy : copies)
        if (copy.kind == Beside::Old) move(copy);
    for (const Leftover& copy : copies)
        if (fs::exists(copy.target, error) && IsDayOld(copy.path)) fs::remove(copy.path, error);
}

}  // namespace

std::string NameBeside(const std::string& target, Beside kind, unsigned transaction) {
    const fs::path path = target;
    std::string name(kind == Beside::New ? kNew : kOld);
    name += std::to_string(getpid()) + "-" + std::to_string(transaction) + "-";
    const std::string own = path.filename().string();
    const size_t room = NAME_MAX - kBeingWritten.size() - name.size();
    name += own.size() <= room ? own : path.extension().string();
    return path.parent_path() / name;
}

void TidyLeftovers(const std::string& folder) {
    std::map<std::string, std::vector<Leftover>> groups;
    std::error_code error;
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        long process = 0;
        std::string group;
        if (Leftover leftover; Parse(entry->path(), process, group, leftover) && !Runs(process))
            groups[group].push_back(leftover);
    }
    for (const auto& [group, copies] : groups) Finish(copies);
}

void RestoreIfMissing(const TStringNomFitx& file) {
    const fs::path path = DiskPath(file);
    if (std::error_code error; !fs::exists(path, error) && !error) TidyLeftovers(path.parent_path());
}
