/*
 * Locks folders against other processes and reports changes in watched ones. A FolderLock is an
 * open folder handle that carries the lock until its destructor closes it. A FolderWatcher runs
 * one thread that sleeps on inotify and on a stop signal, gathers the changed folders for a short
 * while, then calls back once for each name. Watch, on the caller's thread, and the reading thread
 * share the map of folders under a mutex.
 */
#include "base/FolderServices.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <map>
#include <mutex>
#include <set>
#include <thread>

// ---- Locks

std::unique_ptr<FolderLock> FolderLock::TryLock(const char* folder) {
    // A link in place of the folder itself is refused. The lock belongs to the open handle, so
    // without O_CLOEXEC a program started meanwhile would keep it alive after we close ours.
    const int handle = open(folder, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (handle < 0) return nullptr;
    // Owns the handle before the lock is tried, so that a refusal closes it as well.
    std::unique_ptr<FolderLock> lock(new FolderLock(handle));
    if (flock(handle, LOCK_EX | LOCK_NB) != 0) return nullptr;
    return lock;
}

std::unique_ptr<FolderLock> FolderLock::CreatePrivate(const char* prefix, std::string& folder) {
    // Until it is locked, another run that starts may take it for a dead one.
    for (int tries = 3; tries > 0; tries--) {
        folder = std::string(prefix) + "XXXXXX";
        if (!mkdtemp(folder.data())) break;
        auto lock = TryLock(folder.c_str());
        // Locking succeeds even on a folder that was deleted after it was opened, so its name is
        // looked up again. If it is gone, another new name is tried.
        if (lock && access(folder.c_str(), F_OK) == 0) return lock;
    }
    return nullptr;
}

FolderLock::~FolderLock() { close(handle_); }

// ---- Changes

struct FolderWatcher::State {
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds kGathering{300};

    std::function<void(const std::string&)> changed;
    const int events = inotify_init1(IN_NONBLOCK | IN_CLOEXEC), stop = eventfd(0, EFD_CLOEXEC);
    std::mutex mutex;
    std::map<int, std::set<std::string>> folders;  // links give one folder several names
    std::thread thread;

    void Read(std::set<std::string>& pending) {
        alignas(inotify_event) char buffer[16384];
        const ssize_t size = read(events, buffer, sizeof buffer);
        const std::lock_guard lock(mutex);
        // A failed read gives -1 and skips the loop. Records vary in length: a fixed head, then
        // len bytes for the name.
        for (ssize_t at = 0; at < size;) {
            const auto* event = reinterpret_cast<const inotify_event*>(buffer + at);
            at += ssize_t(sizeof *event + event->len);
            // The kernel has dropped events and can't tell which, so every watched folder counts
            // as changed.
            if (event->mask & IN_Q_OVERFLOW)
                for (const auto& [watch, names] : folders) pending.insert(names.begin(), names.end());
            else if (event->mask & IN_IGNORED)
                folders.erase(event->wd);
            else if (const auto watched = folders.find(event->wd); watched != folders.end())
                pending.insert(watched->second.begin(), watched->second.end());
        }
    }

    void Run() {
        std::set<std::string> pending;
        Clock::time_point due;
        for (;;) {
            // Rounded up: a remainder of 0.4 ms cut down to 0 would make poll return at once,
            // again and again.
            const auto left = std::chrono::ceil<std::chrono::milliseconds>(due - Clock::now()).count();
            pollfd waited[] = {{stop, POLLIN, 0}, {events, POLLIN, 0}};
            poll(waited, 2, pending.empty() ? -1 : int(std::max<long long>(left, 0)));
            if (waited[0].revents) return;
            // The first change sets the time and later ones don't extend it: changes at 0, 100 and
            // 250 ms lead to one round of calls at about 300 ms.
            if (pending.empty()) due = Clock::now() + kGathering;
            if (waited[1].revents) Read(pending);
            if (Clock::now() < due) continue;
            // The mutex is free here, so the callback may call Watch. It must not destroy the
            // watcher, whose destructor joins this very thread.
            for (const std::string& folder : pending) changed(folder);
            pending.clear();
        }
    }
};

FolderWatcher::FolderWatcher(std::function<void(const std::string&)> changed)
    : state_(std::make_unique<State>()) {
    state_->changed = std::move(changed);
    if (state_->events >= 0 && state_->stop >= 0) state_->thread = std::thread(&State::Run, state_.get());
}

FolderWatcher::~FolderWatcher() {
    if (state_->thread.joinable()) {
        // The thread must have ended before its descriptors are closed below.
        eventfd_write(state_->stop, 1);
        state_->thread.join();
    }
    close(state_->events);
    close(state_->stop);
}

void FolderWatcher::Watch(const std::string& folder) {
    constexpr uint32_t kChanges =
        IN_CREATE | IN_DELETE | IN_MOVE | IN_CLOSE_WRITE | IN_DELETE_SELF | IN_MOVE_SELF;
    // Covers both steps: an event can arrive as soon as the watch exists, and Read would drop it
    // if the number weren't in the map yet.
    const std::lock_guard lock(state_->mutex);
    const int watch = inotify_add_watch(state_->events, folder.c_str(), kChanges | IN_ONLYDIR);
    if (watch >= 0) state_->folders[watch].insert(folder);
}

// Follows links, so the facts are those of the target. The time is in nanoseconds: 1.5 s gives
// 1500000000.
FileFacts FactsOfFile(const char* path) {
    struct stat facts;
    if (stat(path, &facts) != 0) return {};
    const auto kind = S_ISREG(facts.st_mode)   ? FileFacts::File
                      : S_ISDIR(facts.st_mode) ? FileFacts::Folder
                                               : FileFacts::Other;
    return {kind, facts.st_size, facts.st_mtim.tv_sec * 1000000000LL + facts.st_mtim.tv_nsec};
}
