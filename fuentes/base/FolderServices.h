#pragma once
#include <functional>
#include <memory>
#include <string>

// What the system can do with a folder besides listing it: lock it, and tell when it changes.

// Marks a folder as in use until it is destroyed or the process ends, however that happens.
class FolderLock {
public:
    static std::unique_ptr<FolderLock> TryLock(const char* folder);  // null: somebody holds it, or it is gone
    // Makes a new folder that only the user can enter, named `prefix` and some letters, and locks it.
    static std::unique_ptr<FolderLock> CreatePrivate(const char* prefix, std::string& folder);
    ~FolderLock();

private:
    explicit FolderLock(int handle) : handle_(handle) {}
    int handle_;
};

// Tells, on a thread of its own, when entries of a folder appear, go, or have been written. A burst of
// changes is told once, within half a second. Sub-folders are watched apart. Any thread may call.
class FolderWatcher {
public:
    explicit FolderWatcher(std::function<void(const std::string& folder)> changed);
    ~FolderWatcher();  // waits for a running call

    void Watch(const std::string& folder);  // one that can't be watched is passed over

private:
    struct State;
    std::unique_ptr<State> state_;
};

// The user's folders hold anything: only plain files and folders are safe to open.
struct FileFacts {
    enum Kind { Missing, File, Folder, Other } kind = Missing;  // of what a link leads to
    long long size = 0, changed = 0;                            // bytes; nanoseconds since 1970
};
FileFacts FactsOfFile(const char* path);
