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
    std::string carpeta;  // with its final "/"
    bool solo_montados;
};

// Asked once: the system answers in memory that all threads share.
const std::string& UserName() {
    static const std::string name = [] {
        const passwd* user = getpwuid(getuid());
        return std::string(user ? user->pw_name : "");
    }();
    return name;
}

std::vector<TBase> Bases() {
    std::vector<TBase> bases;
    if (const char* propias = getenv("VARNOGPS_VOLUMES")) {
        const std::string lista = propias;
        for (std::size_t i = 0; i < lista.size();) {
            const std::size_t fin = std::min(lista.find(':', i), lista.size());
            if (fin > i) bases.push_back({lista.substr(i, fin - i) + "/", false});
            i = fin + 1;
        }
    }
    if (const std::string& user = UserName(); !user.empty()) {
        bases.push_back({"/media/" + user + "/", true});
        bases.push_back({"/run/media/" + user + "/", true});
    }
    bases.push_back({"/Volumes/", false});
    return bases;
}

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
        std::error_code fallo;
        for (fs::directory_iterator i(base.carpeta, fallo), fin; !fallo && i != fin; i.increment(fallo)) {
            std::error_code sin_carpeta;
            if (!i->is_directory(sin_carpeta) || (base.solo_montados && !Montado(i->path()))) continue;
            raices.push_back(i->path());
        }
    }
    std::sort(raices.begin(), raices.end(),
              [](const fs::path& a, const fs::path& b) { return a.filename() < b.filename(); });
    for (const fs::path& raiz : raices)
        v.Anyade(TVolumenMontado{raiz.filename().c_str(), TStringNomFitx((raiz.string() + "/").c_str())});
}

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
    return TStringNomFitx(("/Volumes/" + buscado + "/").c_str());
}

DString Volumen_de_Path(const char* path) {
    const std::string p = path ? path : "";
    for (const TBase& base : Bases()) {
        if (p.compare(0, base.carpeta.size(), base.carpeta) != 0) continue;
        const std::string resto = p.substr(base.carpeta.size());
        return resto.substr(0, resto.find('/')).c_str();
    }
    return DString();
}

bool Es_Disco_Permanente(const char* path) {
    struct statfs sistema;
    struct stat fichero;
    if (!path || statfs(path, &sistema) != 0 || stat(path, &fichero) != 0) return false;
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
    for (const char* donde : {"/removable", "/../removable"}) {
        int removible = 0;
        if (std::ifstream f(disco + donde); f >> removible) return removible == 0;
    }
    return true;
}

// The system wakes this thread whenever something is mounted or unmounted.
class TVigiaVolumenes : public TThreadZKV {
public:
    explicit TVigiaVolumenes(std::function<void(int, const char*)> avisa)
        : TThreadZKV("TVigiaVolumenes"), avisa_(std::move(avisa)) {}
    ~TVigiaVolumenes() override {
        Parar = true;
        eventfd_write(despierta_, 1);
        Espera_Fin();
        close(despierta_);
    }
    void Run() override {
        const int montajes = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
        const int pausa = getenv("VARNOGPS_VOLUMES") ? 1000 : -1;  // its folders aren't mounted
        std::vector<std::string> antes = Nombres();
        while (!Parar) {
            pollfd esperas[] = {{despierta_, POLLIN, 0}, {montajes, POLLPRI, 0}};
            if (poll(esperas, 2, pausa) < 0 && errno != EINTR) break;
            if (Parar) break;
            const std::vector<std::string> ahora = Nombres();
            for (const std::string& n : antes)
                if (!std::binary_search(ahora.begin(), ahora.end(), n)) avisa_(0, n.c_str());
            for (const std::string& n : ahora)
                if (!std::binary_search(antes.begin(), antes.end(), n)) avisa_(1, n.c_str());
            antes = ahora;
        }
        if (montajes >= 0) close(montajes);
    }

private:
    static std::vector<std::string> Nombres() {
        VectorS<TVolumenMontado> v;
        Volumenes_Montados(v);
        std::vector<std::string> nombres;
        for (const TVolumenMontado& m : v) nombres.emplace_back(m.nombre.c_str());
        std::sort(nombres.begin(), nombres.end());
        return nombres;
    }

    const std::function<void(int, const char*)> avisa_;
    const int despierta_ = eventfd(0, EFD_CLOEXEC);
};

void Vigila_Volumenes(std::function<void(int, const char*)> avisa) {
    static std::unique_ptr<TVigiaVolumenes> vigia;
    vigia.reset();
    if (!avisa) return;
    vigia = std::make_unique<TVigiaVolumenes>(std::move(avisa));
    vigia->Start();
}
