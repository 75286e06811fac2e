// Cards, sticks and discs: where they are mounted, and what kind of disc a file is on.
#include <linux/magic.h>
#include <pwd.h>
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

#include "base/Sistema.h"

namespace fs = std::filesystem;

namespace {

// A folder whose sub-folders are volumes. The desktop leaves empty ones behind, so below
// its own folders only those count where something is mounted.
struct TBase {
    std::string carpeta;  // with its final "/"
    bool solo_montados;
};

// Order counts: lookups take the first base that fits, so the folders from the environment go
// before the desktop's.
std::vector<TBase> Bases() {
    std::vector<TBase> bases;
    if (const char* propias = getenv("VARNOGPS_VOLUMES")) {
        const std::string lista = propias;
        // Empty parts are skipped: "/a::/b" gives "/a/" and "/b/".
        for (std::size_t i = 0; i < lista.size();) {
            const std::size_t fin = std::min(lista.find(':', i), lista.size());
            if (fin > i) bases.push_back({lista.substr(i, fin - i) + "/", false});
            i = fin + 1;
        }
    }
    const passwd* usuario = getpwuid(getuid());
    if (usuario) {
        bases.push_back({std::string("/media/") + usuario->pw_name + "/", true});
        bases.push_back({std::string("/run/media/") + usuario->pw_name + "/", true});
    }
    bases.push_back({"/Volumes/", false});
    return bases;
}

// A mount has another device number than the folder above it; an empty folder left behind shares
// its parent's. A failing stat counts as not mounted.
bool Montado(const fs::path& p) {
    struct stat dentro, fuera;
    return stat(p.c_str(), &dentro) == 0 && stat(p.parent_path().c_str(), &fuera) == 0 &&
           dentro.st_dev != fuera.st_dev;
}

}  // namespace

void Volumenes_Montados(VectorS<TVolumenMontado>& v) {
    v.Vacia();
    std::vector<fs::path> raices;
    for (const TBase& base : Bases()) {
        // A base that doesn't exist sets fallo and is passed over, without an exception.
        std::error_code fallo;
        for (fs::directory_iterator i(base.carpeta, fallo), fin; !fallo && i != fin; i.increment(fallo)) {
            // Kept apart from fallo, so one bad entry doesn't end the listing.
            std::error_code sin_carpeta;
            if (!i->is_directory(sin_carpeta) || (base.solo_montados && !Montado(i->path()))) continue;
            raices.push_back(i->path());
        }
    }
    // By name alone, so volumes from different bases mix.
    std::sort(raices.begin(), raices.end(),
              [](const fs::path& a, const fs::path& b) { return a.filename() < b.filename(); });
    for (const fs::path& raiz : raices)
        v.Anyade(TVolumenMontado{raiz.filename().c_str(), TStringNomFitx((raiz.string() + "/").c_str())});
}

// Turns a volume's name into its root with a final "/"; null or empty gives "/".
TStringNomFitx Raiz_Volumen(const char* nombre) {
    const std::string buscado = nombre ? nombre : "";
    if (buscado.empty()) return TStringNomFitx("/");
    if (buscado.find('/') == std::string::npos && buscado != "..") {
        for (const TBase& base : Bases()) {
            std::error_code fallo;
            const std::string raiz = base.carpeta + buscado;
            if (fs::is_directory(raiz, fallo)) return TStringNomFitx((raiz + "/").c_str());
        }
    }
    // Found nowhere: the path is made all the same, so it may not exist.
    return TStringNomFitx(("/Volumes/" + buscado + "/").c_str());
}

// Goes by the text alone: "/Volumes/USB/a.gpx" loses "/Volumes/" and is cut at the next "/",
// giving "USB". A path under no base gives an empty name.
DString Volumen_de_Path(const char* path) {
    const std::string p = path ? path : "";
    for (const TBase& base : Bases()) {
        if (p.compare(0, base.carpeta.size(), base.carpeta) != 0) continue;
        const std::string resto = p.substr(base.carpeta.size());
        return resto.substr(0, resto.find('/')).c_str();
    }
    return DString();
}

// Also false for a path that can't be examined.
bool Es_Disco_Permanente(const char* path) {
    struct statfs sistema;
    struct stat fichero;
    if (!path || statfs(path, &sistema) != 0 || stat(path, &fichero) != 0) return false;
    // Some of these numbers use the top bit of 32; unsigned keeps them comparable where f_type is
    // wider and signed.
    switch (static_cast<unsigned>(sistema.f_type)) {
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
    const std::string disco = "/sys/dev/block/" + std::to_string(major(fichero.st_dev)) + ":" +
                              std::to_string(minor(fichero.st_dev));
    // For a partition such as 8:1 only the second path exists, where ".." leads to its disc. The
    // first number read decides.
    for (const char* donde : {"/removable", "/../removable"}) {
        int removible = 0;
        if (std::ifstream f(disco + donde); f >> removible) return removible == 0;
    }
    // Without such an entry the file system counts as permanent.
    return true;
}
