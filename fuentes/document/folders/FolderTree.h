#pragma once
#include <deque>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "base/FolderServices.h"
#include "document/folders/TManagerFilesMain.h"

// Folders joined by ";", and in older settings by ",": a comma that belongs to a folder's name separates
// none.
std::vector<std::string> SplitFolders(const DString& list);

// What the nodes of one data folder share. For the sources of this folder only.
//
// Who changes the tree holds `changing` for all of his work, and `mutex` besides for the moment of the
// change. Who only looks holds `mutex`, and so never waits for a disk.
struct TManagerFilesMain::Shared {
    using Nodes = std::vector<std::unique_ptr<TManagerFiles>>;

    // Holds `changing`, after having stopped the scan that held it.
    class Exclusive {
    public:
        explicit Exclusive(Shared& tree) : tree_(tree) {
            tree_.waiting++;
            tree_.changing.lock();
            tree_.waiting--;
        }
        ~Exclusive() { tree_.changing.unlock(); }

    private:
        Shared& tree_;
    };

    std::recursive_mutex changing, mutex;
    std::atomic<int> waiting = 0;  // scans give up while somebody is

    // Under `mutex`
    std::unordered_set<const TElementoGPS*> listed;
    std::set<std::string> changedFolders;  // since their scan began

    // Under `changing`
    std::unordered_map<std::string, FileFacts> unwanted;                    // looked into in vain
    std::deque<std::pair<double, std::unique_ptr<TManagerFiles>>> retired;  // since when, in ms
    std::unique_ptr<FolderWatcher> watcher;

    std::shared_ptr<TManagerFilesMain*> root;  // null once it is gone

    void SetListed(const TManagerFiles& node, bool on);  // with all below it
    void Retire(std::unique_ptr<TManagerFiles> node);    // others may still point to it: it is deleted later
    void DeleteRetired();  // those whose time has come, if this is the main thread
    void Watch(const std::string& folder);
};

// The folders and date groups that were open when their nodes went, so that they come back open. Any thread.
class TListDirExpanded {
public:
    void Anyade(const TManagerFiles& node);
    bool IsDirExp(const TManagerFiles& node);  // and forgets it

private:
    std::mutex mutex_;
    std::set<std::string> keys_;
};
extern TListDirExpanded& ListDirExpanded;
