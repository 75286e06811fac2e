/*
 * Lists a folder on the disk, in an archive or on a server, and walks the result by pattern. The
 * constructor splits the name into folder and pattern, reads the whole listing through one of
 * three readers and sorts it; Siguiente and Siguiente2 then just step through entries_. Changes
 * made to the folder during a walk, such as deleting its files, therefore don't disturb it.
 * WalkFolder puts one such iterator on each level of a tree.
 */
#include "files/folders/TIteradorFitx.h"

#include <sys/stat.h>
#include <algorithm>
#include <filesystem>
#include <set>

#include "base/TMonitorProc.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"

namespace fs = std::filesystem;

// Works without recursion by going back to the last star and letting it take one character more.
// "aab" against "*ab": "a" fits, the second "a" isn't "b", so "ab" is tried again from the second
// "a" and fits. "?" stands for one byte, so it doesn't cover an accented letter in UTF-8.
bool MatchesPattern(const char* name, const char* pattern) {
    const char *afterStar = nullptr, *from = nullptr;
    while (*name) {
        if (*pattern == '*') {
            afterStar = ++pattern;
            from = name;
        } else if (*pattern == '?' || *pattern == *name) {
            ++pattern, ++name;
        } else if (afterStar) {
            pattern = afterStar;
            name = ++from;
        } else {
            return false;
        }
    }
    while (*pattern == '*') ++pattern;
    return *pattern == 0;
}

TIteradorFitx::TIteradorFitx(const TStringNomFitx& pattern, TMonitorProc* monitor)
    : TStringNomFitx(pattern), monitor_(monitor) {
    std::string all = pattern.c_str();
    std::replace(all.begin(), all.end(), '\\', '/');
    const bool ftp = TFicheroZKV_FTP::SmellFTPPath_ZKV(TStringNomFitx(all.c_str()));
    const bool withPattern = all.find_first_of("*?") != std::string::npos;
    // Without the added "/", the bare name of a folder would be split into its parent and a
    // pattern.
    if (!withPattern && !all.ends_with('/') &&
        TFitxUtils::Verifica_Existencia_Carpeta(TStringNomFitx(all.c_str())))
        all += '/';
    // Without a "/", rfind gives npos, and adding 1 makes it 0: the folder is empty and the whole
    // text is the pattern.
    size_t cut = all.rfind('/') + 1;
    const size_t archiveEnd = all.find('!', cut);  // "maps.zip!*.png"
    std::error_code ec;
    if (archiveEnd != std::string::npos &&
        fs::is_regular_file(DiskPath(TStringNomFitx(all.substr(0, archiveEnd).c_str())), ec)) {
        all.insert(archiveEnd + 1, 1, '/');
        cut = archiveEnd + 2;
    }
    folder_ = all.substr(0, cut).c_str();
    pattern_ = all.substr(cut);
    if (pattern_.empty() || pattern_ == "*.*") pattern_.assign(1, '*');

    // Archives are tried when the disk has no such folder to read.
    listed_ = ftp ? ReadFtp() : ReadDisk() || Lee_Archivo();
    std::sort(entries_.begin(), entries_.end(),
              [](const Entry& a, const Entry& b) { return a.nombre < b.nombre; });
}

// Reading one may never end.
static bool IsDevice(fs::file_type type) {
    using enum fs::file_type;
    return type == character || type == block || type == fifo || type == socket;
}

bool TIteradorFitx::ReadDisk() {
    std::error_code ec;
    const std::string path = folder_.strlen() ? DiskPath(folder_) : "./";
    fs::directory_iterator it(path, ec);
    if (ec) return false;
    // directory_iterator leaves these two out, but Siguiente2 promises them.
    entries_.push_back({".", true});
    entries_.push_back({"..", true});
    for (; it != fs::directory_iterator(); it.increment(ec)) {
        if (ec || TMonitorProc::HayStop(monitor_)) break;
        std::error_code broken;
        // status follows links, so a link to a folder counts as a folder. One that leads nowhere
        // is kept as a file.
        const fs::file_type type = it->status(broken).type();
        if (!IsDevice(type)) entries_.push_back({it->path().filename(), type == fs::file_type::directory});
    }
    return !ec;
}

bool TIteradorFitx::Lee_Archivo() {
    TStringNomFitx file;
    DString inside;
    if (!vMultipleFiles.Separate(folder_, file, inside)) return false;
    const auto directory = vMultipleFiles.Directory(file);
    if (!directory) return false;
    std::string prefix = inside.c_str();
    // With the "/" the folder "es" doesn't take in what lies in "esp".
    if (!prefix.empty() && prefix.back() != '/') prefix += '/';
    std::set<std::string> folders;  // archives needn't name their folders
    for (const ArchiveEntry& e : directory->Entradas()) {
        const std::string name = e.Nombre.c_str();
        // For the prefix "es/", "es/c.png" gives the file "c.png" and "es/a/b.png" the folder "a",
        // which the set lets in once. An entry that is the prefix itself is skipped.
        if (name.size() <= prefix.size() || name.compare(0, prefix.size(), prefix) != 0) continue;
        const std::string rest = name.substr(prefix.size());
        const size_t bar = rest.find('/');
        if (bar == std::string::npos)
            entries_.push_back({rest, false});
        else if (folders.insert(rest.substr(0, bar)).second)
            entries_.push_back({rest.substr(0, bar), true});
    }
    return true;
}

bool TIteradorFitx::ReadFtp() {
    VectorS<DString> names;
    if (!FtpTurn(monitor_).Lista(folder_, names)) return false;
    for (const DString& n : names) {
        const bool folder = n[0] == '/';
        // A bare "/" would give an empty name.
        if (n.strlen() > folder) entries_.push_back({n.c_str() + folder, folder});
    }
    return true;
}

bool TIteradorFitx::Siguiente2(bool& isFolder) {
    while (i_ < entries_.size() && !TMonitorProc::HayStop(monitor_)) {
        const Entry& e = entries_[i_++];
        if (!MatchesPattern(e.nombre.c_str(), pattern_.c_str())) continue;
        Texto() = DString(folder_) << e.nombre.c_str();
        IsFolder = isFolder = e.carpeta;
        return true;
    }
    return false;
}

bool TIteradorFitx::Siguiente() {
    // Siguiente2 has already moved i_ on, so the entry it gave is at i_ - 1. The test for a dot
    // drops "." and ".." along with the hidden entries.
    const DString before = *this;
    for (bool folder; Siguiente2(folder);)
        if (entries_[i_ - 1].nombre[0] != '.') return true;
    Texto() = before;  // a walk without a result keeps its name
    return false;
}

using Ancestors = std::vector<std::pair<dev_t, ino_t>>;

static bool Walk(const TStringNomFitx& folder, bool subfolders, bool hiddenOnes, Ancestors& above,
                 const std::function<bool(const TStringNomFitx&, bool)>& f, TStringNomFitx* unreadable) {
    // `above` holds the device and inode of the folders from the top down to this one. A folder
    // found among them is a link back and isn't entered. As each is taken out again at the end, a
    // folder linked from two places is walked at both.
    struct stat st;
    const bool onDisk = stat(DiskPath(folder).c_str(), &st) == 0;
    const std::pair<dev_t, ino_t> last(st.st_dev, st.st_ino);
    if (onDisk && std::find(above.begin(), above.end(), last) != above.end()) return false;
    if (onDisk) above.push_back(last);
    TIteradorFitx it(TStringNomFitx(folder) << "*");
    // If several folders can't be read, the name of the last one remains.
    if (unreadable && !it.IsListed()) *unreadable = folder;
    bool enough = false;
    for (bool isFolder; !enough && it.Siguiente2(isFolder);) {
        const DString name = it.nom_fitx_ext();
        if (name == "." || name == ".." || (name[0] == '.' && !hiddenOnes)) continue;
        // f gets a folder before its content, and true from any depth ends the whole walk.
        enough =
            f(it, isFolder) || (isFolder && subfolders && Walk(it, true, hiddenOnes, above, f, unreadable));
    }
    if (onDisk) above.pop_back();
    return enough;
}

bool WalkFolder(const TStringNomFitx& folder, bool subfolders, bool hiddenOnes,
                const std::function<bool(const TStringNomFitx&, bool)>& f, TStringNomFitx* unreadable) {
    Ancestors above;
    return Walk(folder, subfolders, hiddenOnes, above, f, unreadable);
}
