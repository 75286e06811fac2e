// Where the program, its data and the user's files are.
#include <pwd.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "base/System.h"

namespace fs = std::filesystem;

namespace {

// An unset or empty HOME falls back to the user's entry in the password database, then to the root
// folder.
std::string Home() {
    if (const char* home = getenv("HOME"); home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

// A folder that the environment may name; relative ones don't count.
std::string XdgFolder(const char* variable, const char* fallback) {
    const char* value = getenv(variable);
    return value && *value == '/' ? std::string(value) : Home() + "/" + fallback;
}

// The desktop's own list of the user's folders: XDG_DOCUMENTS_DIR="$HOME/Documents"
std::string UserFolder(const std::string& key, const char* fallback) {
    // The file is read anew at each call, so changed settings count without a restart.
    std::ifstream list(XdgFolder("XDG_CONFIG_HOME", ".config") + "/user-dirs.dirs");
    for (std::string line; std::getline(list, line);) {
        // Matching the key together with =" skips commented lines and longer keys that begin
        // alike.
        if (line.compare(0, key.size() + 2, key + "=\"") != 0) continue;
        std::string value = line.substr(key.size() + 2);
        // With the home /home/u, the rest $HOME/Docs/" is cut at the quote, becomes /home/u/Docs/
        // and loses its last slash. A result that isn't absolute is passed over, and the search
        // goes on to the next line.
        value = value.substr(0, value.find('"'));
        if (value.compare(0, 5, "$HOME") == 0) value = Home() + value.substr(5);
        while (value.size() > 1 && value.back() == '/') value.pop_back();
        if (!value.empty() && value[0] == '/') return value;
    }
    return Home() + "/" + fallback;
}

// The kernel's link leads to the running program wherever it was started from. Gives the folder
// without the program's name, or an empty string when the link can't be read.
std::string ProgramPath() {
    std::error_code failure;
    const fs::path program = fs::read_symlink("/proc/self/exe", failure);
    return failure ? std::string() : program.parent_path().string();
}

DString ToText(const std::string& t) { return DString(t.c_str(), static_cast<int>(t.size())); }

}  // namespace

void Mac_GetPathDesktop(DString& t) { t = ToText(UserFolder("XDG_DESKTOP_DIR", "Desktop")); }
void Mac_GetPathDocs(DString& t) { t = ToText(UserFolder("XDG_DOCUMENTS_DIR", "Documents")); }
DString Mac_GetPathExe() { return ToText(ProgramPath()); }

// Puts the paths together without creating a folder. The name becomes the last part of the data
// and cache folders, and temp lies inside the cache.
SystemFolders GetSystemFolders(const char* name) {
    const std::string own = std::string("/") + name;
    const std::string program = ProgramPath();
    const std::string cache = XdgFolder("XDG_CACHE_HOME", ".cache") + own;

    // Beside the program in a folder of its own, below "share" when installed.
    std::error_code failure;
    std::string data = program + "/data";
    if (!fs::is_directory(data, failure)) {
        // A program in /usr/bin looks in /usr/share/VarnoGPS/data. When neither folder exists, the
        // path beside the program stays, so callers get a path that may not exist.
        const std::string installed = fs::path(program).parent_path().string() + "/share/VarnoGPS/data";
        if (fs::is_directory(installed, failure)) data = installed;
    }

    SystemFolders c;
    c.program = ToText(program);
    c.datos = ToText(data);
    c.appdata = ToText(XdgFolder("XDG_DATA_HOME", ".local/share") + own);
    Mac_GetPathDocs(c.docs);
    c.cache = ToText(cache);
    c.temp = ToText(cache + "/temp");
    return c;
}

void Mac_GetAllPathsLibrary(VectorS<TStringNomFitx>& v) {
    const DString data = TStringNomFitx::Ret_Path_Exe();
    // An empty path would add a useless entry. The order runs from the program's own folder
    // through the user's to those of the whole system.
    if (data.strlen() > 0) v.Anyade(TStringNomFitx(data));
    v.Anyade(TStringNomFitx(ToText(XdgFolder("XDG_DATA_HOME", ".local/share"))));
    v.Anyade(TStringNomFitx("/usr/local/share"));
    v.Anyade(TStringNomFitx("/usr/share"));
}
