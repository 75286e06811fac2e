// Cards, sticks and discs: where they are mounted, and what kind of disc a file is on.
#include <fcntl.h>
#include <linux/magic.h>
#include <poll.h>
#include <pwd.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "base/System.h"
#include "base/threads/TThreadZKV.h"

namespace fs = std::filesystem;

namespace {

// A folder whose sub-folders are volumes. The desktop leaves empty ones behind, so below
// its own folders only those count where something is mounted.
struct TBase {
    std::string folder;  // with its final "/"
    bool onlyMounted;
};

// Asked once: the system answers in memory that all threads share.
const std::string& UserName() {
    // A static's initialiser runs in one thread while others wait, and the name is copied out of
    // the system's memory before any of them reads it.
    static const std::string kName = [] {
        const passwd* user = getpwuid(getuid());
        return std::string(user ? user->pw_name : "");
    }();
    return kName;
}

// The lookups below stop at the first base that fits, so folders given in the environment win over
// the desktop's.
std::vector<TBase> Bases() {
    std::vector<TBase> bases;
    if (const char* own = getenv("VARNOGPS_VOLUMES")) {
        const std::string list = own;
        for (std::size_t i = 0; i < list.size();) {
            const std::size_t end = std::min(list.find(':', i), list.size());
            if (end > i) bases.push_back({list.substr(i, end - i) + "/", false});
            i = end + 1;
        }
    }
    if (const std::string& user = UserName(); !user.empty()) {
        bases.push_back({"/media/" + user + "/", true});
        bases.push_back({"/run/media/" + user + "/", true});
    }
    bases.push_back({"/Volumes/", false});
    return bases;
}

// Compares device numbers: a mounted file system differs from the folder above it. If either stat
// fails, the answer is no.
bool IsMounted(const fs::path& p) {
    struct stat itself, above;
    return stat(p.c_str(), &itself) == 0 && stat(p.parent_path().c_str(), &above) == 0 &&
           itself.st_dev != above.st_dev;
}

}  // namespace

void ListMountedVolumes(VectorS<MountedVolume>& v) {
    v.Vacia();
    std::vector<fs::path> roots;
    for (const TBase& base : Bases()) {
        std::error_code failure;
        for (fs::directory_iterator i(base.folder, failure), end; !failure && i != end;
             i.increment(failure)) {
            // Has its own code, so that a folder that can't be examined is skipped without ending
            // the loop.
            std::error_code noFolder;
            if (!i->is_directory(noFolder) || (base.onlyMounted && !IsMounted(i->path()))) continue;
            roots.push_back(i->path());
        }
    }
    std::sort(roots.begin(), roots.end(),
              [](const fs::path& a, const fs::path& b) { return a.filename() < b.filename(); });
    for (const fs::path& root : roots)
        v.Anyade(MountedVolume{root.filename().c_str(), TStringNomFitx((root.string() + "/").c_str())});
}

// Null or empty gives the system's root. An unknown name still gives a path under /Volumes/, so
// the result needn't exist.
TStringNomFitx MountPointOf(const char* name) {
    const std::string lookedFor = name ? name : "";
    if (lookedFor.empty()) return TStringNomFitx("/");
    if (lookedFor.find('/') == std::string::npos && lookedFor != "..") {
        for (const TBase& base : Bases()) {
            std::error_code failure;
            const std::string root = base.folder + lookedFor;
            if (fs::is_directory(root, failure)) return TStringNomFitx((root + "/").c_str());
        }
    }
    return TStringNomFitx(("/Volumes/" + lookedFor + "/").c_str());
}

// Compares text only, so the file needn't exist: "/Volumes/CARD/maps/x" gives "CARD". The base's
// final "/" keeps "/Volumes2/x" from matching.
DString VolumeOfPath(const char* path) {
    const std::string p = path ? path : "";
    for (const TBase& base : Bases()) {
        if (p.compare(0, base.folder.size(), base.folder) != 0) continue;
        const std::string rest = p.substr(base.folder.size());
        return rest.substr(0, rest.find('/')).c_str();
    }
    return DString();
}

// File systems in memory, on the network, under FUSE or on ISO discs are refused first; for the
// rest the kernel says whether the disc is removable.
bool IsPermanentDisk(const char* path) {
    struct statfs fileSystem;
    struct stat file;
    if (!path || statfs(path, &fileSystem) != 0 || stat(path, &file) != 0) return false;
    switch (static_cast<unsigned>(fileSystem.f_type)) {
        case TMPFS_MAGIC:
        case RAMFS_MAGIC:
        case NFS_SUPER_MAGIC:
        case SMB_SUPER_MAGIC:
        case CIFS_SUPER_MAGIC:
        case SMB2_SUPER_MAGIC:
        case FUSE_SUPER_MAGIC:
        case ISOFS_SUPER_MAGIC:
            return false;
    }
    // A partition's folder stands inside its disc's, which knows whether it can be taken out.
    const std::string disk =
        "/sys/dev/block/" + std::to_string(major(file.st_dev)) + ":" + std::to_string(minor(file.st_dev));
    // A whole disc has its own entry; a partition such as 8:1 lacks one, and ".." reaches its
    // disc's. The first that can be read decides.
    for (const char* where : {"/removable", "/../removable"}) {
        int removable = 0;
        if (std::ifstream f(disk + where); f >> removable) return removable == 0;
    }
    // No entry at all counts as permanent.
    return true;
}

// The system wakes this thread whenever something is mounted or unmounted.
class VolumeWatcher : public TThreadZKV {
public:
    // tell is called on the watcher's own thread, with 1 for a volume that came and 0 for one that
    // went.
    explicit VolumeWatcher(std::function<void(int, const char*)> tell)
        : TThreadZKV("VolumeWatcher"), tell_(std::move(tell)) {}
    ~VolumeWatcher() override {
        // The flag goes first, so that the thread woken by the write sees it. wake_ may be closed
        // only once Run() has ended, since Run() polls it.
        Parar = true;
        eventfd_write(wake_, 1);
        WaitForEnd();
        close(wake_);
    }
    void Run() override {
        // The kernel reports a change of mounts as POLLPRI on this file. It is opened before the
        // first Names(), so a change during that listing still wakes the poll. If it can't be
        // opened, poll passes over the -1.
        const int mounts = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
        const int pause = getenv("VARNOGPS_VOLUMES") ? 1000 : -1;  // its folders aren't mounted
        std::vector<std::string> before = Names();
        while (!Parar) {
            pollfd waits[] = {{wake_, POLLIN, 0}, {mounts, POLLPRI, 0}};
            if (poll(waits, 2, pause) < 0 && errno != EINTR) break;
            if (Parar) break;
            // From A, B to B, C it tells 0 for A, then 1 for C; mounts that aren't volumes leave
            // both lists equal and tell nothing.
            const std::vector<std::string> now = Names();
            for (const std::string& n : before)
                if (!std::binary_search(now.begin(), now.end(), n)) tell_(0, n.c_str());
            for (const std::string& n : now)
                if (!std::binary_search(before.begin(), before.end(), n)) tell_(1, n.c_str());
            before = now;
        }
        if (mounts >= 0) close(mounts);
    }

private:
    static std::vector<std::string> Names() {
        VectorS<MountedVolume> v;
        ListMountedVolumes(v);
        std::vector<std::string> names;
        for (const MountedVolume& m : v) names.emplace_back(m.nombre.c_str());
        // The binary searches in Run() need this order.
        std::sort(names.begin(), names.end());
        return names;
    }

    const std::function<void(int, const char*)> tell_;
    // An eventfd that was written stays readable until it is read, so a write before the poll
    // isn't lost.
    const int wake_ = eventfd(0, EFD_CLOEXEC);
};

// The old watcher is gone before a new one starts, so two never tell at once; an empty function
// just stops it. Volumes already there at the start aren't told.
void WatchVolumes(std::function<void(int, const char*)> tell) {
    static std::unique_ptr<VolumeWatcher> watcher;
    watcher.reset();
    if (!tell) return;
    watcher = std::make_unique<VolumeWatcher>(std::move(tell));
    watcher->Start();
}
