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

bool Cumple_Patron(const char* nombre, const char* patron) {
    const char *tras_estrella = nullptr, *desde = nullptr;
    while (*nombre) {
        if (*patron == '*') {
            tras_estrella = ++patron;
            desde = nombre;
        } else if (*patron == '?' || *patron == *nombre) {
            ++patron, ++nombre;
        } else if (tras_estrella) {
            patron = tras_estrella;
            nombre = ++desde;
        } else {
            return false;
        }
    }
    while (*patron == '*') ++patron;
    return *patron == 0;
}

TIteradorFitx::TIteradorFitx(const TStringNomFitx& patron, TMonitorProc* monitor)
    : TStringNomFitx(patron), monitor_(monitor) {
    std::string todo = patron.c_str();
    std::replace(todo.begin(), todo.end(), '\\', '/');
    const bool ftp = TFicheroZKV_FTP::SmellFTPPath_ZKV(TStringNomFitx(todo.c_str()));
    const bool con_patron = todo.find_first_of("*?") != std::string::npos;
    if (!con_patron && !todo.ends_with('/') &&
        TFitxUtils::Verifica_Existencia_Carpeta(TStringNomFitx(todo.c_str())))
        todo += '/';
    size_t corte = todo.rfind('/') + 1;
    const size_t fin_archivo = todo.find('!', corte);  // "maps.zip!*.png"
    std::error_code ec;
    if (fin_archivo != std::string::npos &&
        fs::is_regular_file(Ruta_Disco(TStringNomFitx(todo.substr(0, fin_archivo).c_str())), ec)) {
        todo.insert(fin_archivo + 1, 1, '/');
        corte = fin_archivo + 2;
    }
    carpeta_ = todo.substr(0, corte).c_str();
    patron_ = todo.substr(corte);
    if (patron_.empty() || patron_ == "*.*") patron_.assign(1, '*');

    listada_ = ftp ? Lee_FTP() : Lee_Disco() || Lee_Archivo();
    std::sort(entradas_.begin(), entradas_.end(),
              [](const Entrada& a, const Entrada& b) { return a.nombre < b.nombre; });
}

bool TIteradorFitx::Lee_Disco() {
    std::error_code ec;
    const std::string ruta = carpeta_.strlen() ? Ruta_Disco(carpeta_) : "./";
    fs::directory_iterator it(ruta, ec);
    if (ec) return false;
    entradas_.push_back({".", true});
    entradas_.push_back({"..", true});
    for (; it != fs::directory_iterator(); it.increment(ec)) {
        if (ec || TMonitorProc::HayStop(monitor_)) break;
        std::error_code roto;
        entradas_.push_back({it->path().filename(), it->is_directory(roto)});
    }
    return !ec;
}

bool TIteradorFitx::Lee_Archivo() {
    TStringNomFitx archivo;
    DString dentro;
    if (!vMultipleFiles.Separa(carpeta_, archivo, dentro)) return false;
    const auto directorio = vMultipleFiles.Directorio(archivo);
    if (!directorio) return false;
    std::string prefijo = dentro.c_str();
    if (!prefijo.empty() && prefijo.back() != '/') prefijo += '/';
    std::set<std::string> carpetas;  // archives needn't name their folders
    for (const TEntradaArchivo& e : directorio->Entradas()) {
        const std::string nombre = e.Nombre.c_str();
        if (nombre.size() <= prefijo.size() || nombre.compare(0, prefijo.size(), prefijo) != 0) continue;
        const std::string resto = nombre.substr(prefijo.size());
        const size_t barra = resto.find('/');
        if (barra == std::string::npos)
            entradas_.push_back({resto, false});
        else if (carpetas.insert(resto.substr(0, barra)).second)
            entradas_.push_back({resto.substr(0, barra), true});
    }
    return true;
}

bool TIteradorFitx::Lee_FTP() {
    VectorS<DString> nombres;
    if (!TTurnoFTP(monitor_).Lista(carpeta_, nombres)) return false;
    for (const DString& n : nombres) {
        const bool carpeta = n[0] == '/';
        if (n.strlen() > carpeta) entradas_.push_back({n.c_str() + carpeta, carpeta});
    }
    return true;
}

bool TIteradorFitx::Siguiente2(bool& es_carpeta) {
    while (i_ < entradas_.size() && !TMonitorProc::HayStop(monitor_)) {
        const Entrada& e = entradas_[i_++];
        if (!Cumple_Patron(e.nombre.c_str(), patron_.c_str())) continue;
        Texto() = DString(carpeta_) << e.nombre.c_str();
        EsCarpeta = es_carpeta = e.carpeta;
        return true;
    }
    return false;
}

bool TIteradorFitx::Siguiente() {
    const DString antes = *this;
    for (bool carpeta; Siguiente2(carpeta);)
        if (entradas_[i_ - 1].nombre[0] != '.') return true;
    Texto() = antes;  // a walk without a result keeps its name
    return false;
}

using Antepasados = std::vector<std::pair<dev_t, ino_t>>;

static bool Recorre(const TStringNomFitx& carpeta, bool subcarpetas, bool ocultos, Antepasados& encima,
                    const std::function<bool(const TStringNomFitx&, bool)>& f, TStringNomFitx* ilegible) {
    struct stat st;
    const bool en_disco = stat(Ruta_Disco(carpeta).c_str(), &st) == 0;
    const std::pair<dev_t, ino_t> esta(st.st_dev, st.st_ino);
    if (en_disco && std::find(encima.begin(), encima.end(), esta) != encima.end()) return false;
    if (en_disco) encima.push_back(esta);
    TIteradorFitx it(TStringNomFitx(carpeta) << "*");
    if (ilegible && !it.Listada()) *ilegible = carpeta;
    bool basta = false;
    for (bool es_carpeta; !basta && it.Siguiente2(es_carpeta);) {
        const DString nombre = it.nom_fitx_ext();
        if (nombre == "." || nombre == ".." || (nombre[0] == '.' && !ocultos)) continue;
        basta = f(it, es_carpeta) ||
                (es_carpeta && subcarpetas && Recorre(it, true, ocultos, encima, f, ilegible));
    }
    if (en_disco) encima.pop_back();
    return basta;
}

bool Recorre_Carpeta(const TStringNomFitx& carpeta, bool subcarpetas, bool ocultos,
                     const std::function<bool(const TStringNomFitx&, bool)>& f, TStringNomFitx* ilegible) {
    Antepasados encima;
    return Recorre(carpeta, subcarpetas, ocultos, encima, f, ilegible);
}
