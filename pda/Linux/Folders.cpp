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

std::string Home() {
    if (const char* home = getenv("HOME"); home && *home) return home;
    const passwd* user = getpwuid(getuid());
    return user ? user->pw_dir : "/";
}

// A folder that the environment may name; relative ones don't count.
std::string XdgFolder(const char* variable, const char* defecto) {
    const char* valor = getenv(variable);
    return valor && *valor == '/' ? std::string(valor) : Home() + "/" + defecto;
}

// The desktop's own list of the user's folders: XDG_DOCUMENTS_DIR="$HOME/Documents"
std::string UserFolder(const std::string& clave, const char* defecto) {
    std::ifstream lista(XdgFolder("XDG_CONFIG_HOME", ".config") + "/user-dirs.dirs");
    for (std::string linea; std::getline(lista, linea);) {
        if (linea.compare(0, clave.size() + 2, clave + "=\"") != 0) continue;
        std::string valor = linea.substr(clave.size() + 2);
        valor = valor.substr(0, valor.find('"'));
        if (valor.compare(0, 5, "$HOME") == 0) valor = Home() + valor.substr(5);
        while (valor.size() > 1 && valor.back() == '/') valor.pop_back();
        if (!valor.empty() && valor[0] == '/') return valor;
    }
    return Home() + "/" + defecto;
}

std::string ProgramPath() {
    std::error_code failure;
    const fs::path program = fs::read_symlink("/proc/self/exe", failure);
    return failure ? std::string() : program.parent_path().string();
}

DString Texto(const std::string& t) { return DString(t.c_str(), static_cast<int>(t.size())); }

}  // namespace

void Mac_GetPathDesktop(DString& t) { t = Texto(UserFolder("XDG_DESKTOP_DIR", "Desktop")); }
void Mac_GetPathDocs(DString& t) { t = Texto(UserFolder("XDG_DOCUMENTS_DIR", "Documents")); }
DString Mac_GetPathExe() { return Texto(ProgramPath()); }

SystemFolders GetSystemFolders(const char* nombre) {
    const std::string own = std::string("/") + nombre;
    const std::string program = ProgramPath();
    const std::string cache = XdgFolder("XDG_CACHE_HOME", ".cache") + own;

    // Beside the program in a folder of its own, below "share" when installed.
    std::error_code failure;
    std::string datos = program + "/data";
    if (!fs::is_directory(datos, failure)) {
        const std::string installed = fs::path(program).parent_path().string() + "/share/VarnoGPS/data";
        if (fs::is_directory(installed, failure)) datos = installed;
    }

    SystemFolders c;
    c.program = Texto(program);
    c.datos = Texto(datos);
    c.appdata = Texto(XdgFolder("XDG_DATA_HOME", ".local/share") + own);
    Mac_GetPathDocs(c.docs);
    c.cache = Texto(cache);
    c.temp = Texto(cache + "/temp");
    return c;
}

void Mac_GetAllPathsLibrary(VectorS<TStringNomFitx>& v) {
    const DString datos = TStringNomFitx::Ret_Path_Exe();
    if (datos.strlen() > 0) v.Anyade(TStringNomFitx(datos));
    v.Anyade(TStringNomFitx(Texto(XdgFolder("XDG_DATA_HOME", ".local/share"))));
    v.Anyade(TStringNomFitx("/usr/local/share"));
    v.Anyade(TStringNomFitx("/usr/share"));
}
