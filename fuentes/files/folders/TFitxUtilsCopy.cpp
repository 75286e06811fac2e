#include <unistd.h>
#include <cerrno>
#include <filesystem>

#include "base/System.h"
#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"

// Copying, moving and deleting files and folders.

namespace fs = std::filesystem;
using Nom = TStringNomFitx;

static bool Es_FTP(const Nom& f, DString* remoto = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remoto);
}

static const char* const cancelado = "Operation canceled";

// Deleting

bool TFitxUtils::Remove_Directory(const Nom& carpeta) {
    DString remoto, error;
    if (Es_FTP(carpeta, &remoto)) return TTurnoFTP()->DeleteDir(remoto, error);
    return rmdir(Ruta_Disco(carpeta).c_str()) == 0;
}

bool TFitxUtils::Delete_File(const Nom& f) {
    DString remoto, error;
    if (Es_FTP(f, &remoto)) return TTurnoFTP()->Delete(remoto, error);
    return unlink(Ruta_Disco(f).c_str()) == 0;
}

bool TFitxUtils::Delete_Files(const Nom& patron) {
    // Neither a folder's name nor an empty one asks for all that is there.
    if (patron.strlen() == 0 || Verifica_Existencia_Carpeta(patron)) return false;
    bool hay = false, bien = true;
    for (TIteradorFitx it(patron); it.Siguiente();)
        if (!it.EsCarpeta) hay = true, bien = Delete_File(it) && bien;
    return hay && bien;
}

static bool Borra_Disco(const fs::path& carpeta, DString& error, TMonitorProc* monitor) {
    std::error_code ec;
    for (fs::directory_iterator it(carpeta, ec); !ec && it != fs::directory_iterator(); it.increment(ec)) {
        if (TMonitorProc::HayStop(monitor)) return error << cancelado, false;
        std::error_code suyo;
        if (it->symlink_status(suyo).type() == fs::file_type::directory) {
            if (!Borra_Disco(it->path(), error, monitor)) return false;
        } else if (!fs::remove(it->path(), suyo)) {
            return error << "Can't delete " << it->path().c_str(), false;
        }
        TMonitorProc::Incre(monitor);
    }
    if (!ec) fs::remove(carpeta, ec);
    if (ec) error << "Can't delete " << carpeta.c_str();
    return !ec;
}

static bool Borra_FTP(const Nom& carpeta, DString& error, TMonitorProc* monitor) {
    VectorS<DString> nombres;
    if (!TTurnoFTP(monitor).Lista(carpeta, nombres)) return error << "Unknown path " << carpeta, false;
    for (const DString& n : nombres) {
        if (TMonitorProc::HayStop(monitor)) return error << cancelado, false;
        const bool es_carpeta = n[0] == '/';
        const DString nombre = n.c_str() + es_carpeta;
        if (nombre == "" || nombre == "." || nombre == "..") continue;
        const Nom f = Nom(carpeta) << nombre;
        if (es_carpeta ? !Borra_FTP(f, error, monitor) : !TFitxUtils::Delete_File(f)) return false;
    }
    return TFitxUtils::Remove_Directory(carpeta);
}

bool TFitxUtils::Borra_Carpeta(const Nom& carpeta, DString& error, TMonitorProc* monitor) {
    if (Es_FTP(carpeta)) return Borra_FTP(carpeta, error, monitor);
    std::string ruta = Ruta_Disco(carpeta);
    while (ruta.size() > 1 && ruta.back() == '/') ruta.pop_back();
    std::error_code ec;
    if (fs::is_symlink(ruta, ec)) return fs::remove(ruta, ec);
    if (ruta == "/" || !fs::is_directory(ruta, ec)) return error << "Unknown path " << carpeta, false;
    return Borra_Disco(ruta, error, monitor);
}

bool TFitxUtils::Borra_Carpeta(const Nom& carpeta) {
    DString error;
    return Borra_Carpeta(carpeta, error, nullptr);
}

// Copying

// One on a device is on its disk before it counts: the cable is pulled next.
static bool Copia_Datos(const Nom& de, const Nom& a, DString& error, TMonitorProc* monitor) {
    const bool en_dispositivo = !Es_FTP(a) && Volumen_de_Path(Ruta_Disco(a).c_str()).strlen();
    TFicheroZKV origen, destino;
    if (!origen.Abre(de, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, nullptr, monitor))
        return error << "Can't open file to read " << de, false;
    if (!destino.Abre(a, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Binario |
                             (en_dispositivo ? TFicheroZKV::MF_Seguro : 0)))
        return error << "Can't open file to write " << a, false;
    const bool bien = origen.CopyFileData(destino, origen.FileSize64(), monitor);
    DString motivo;
    if (!destino.CierraEx(bien, &motivo) || !bien) {
        if (TMonitorProc::HayStop(monitor)) motivo = cancelado;
        if (!motivo.strlen()) motivo << "Error copying " << de << " to " << a;
        return error << motivo, false;
    }
    std::error_code ec;  // a copy keeps the date
    const auto fecha = fs::last_write_time(Ruta_Disco(de), ec);
    if (!ec) fs::last_write_time(Ruta_Disco(a), fecha, ec);
    return true;
}

bool TFitxUtils::Copy(const Nom& de, const Nom& a, DString& error, bool sobreescribir,
                      TMonitorProc* monitor) {
    if (!Verifica_Existencia_Archivo(de)) return error << "File not found " << de, false;
    if (!sobreescribir && Verifica_Existencia_Archivo(a)) return true;
    if (TMonitorProc::HayStop(monitor)) return error << cancelado, false;
    DString remoto;
    TMonitorProc::Start(monitor, 100);
    if (Es_FTP(a, &remoto) && !Es_FTP(de) && fs::exists(Ruta_Disco(de))) {
        TTurnoFTP turno(monitor, 100);
        return turno->Envia_Archivo(Nom(Ruta_Disco(de).c_str()), remoto, error, turno.Monitor(), false);
    }
    if (Es_FTP(de, &remoto) && !Es_FTP(a)) {
        Nom parcial = Nom(Ruta_Disco(a).c_str());
        parcial.Texto() << ".$$$";
        TTurnoFTP turno(monitor, 100);
        const bool bien = turno->Descarga_Archivo(remoto, parcial, error, turno.Monitor(), nullptr) &&
                          Move_File(parcial, a);
        if (!bien) Delete_File(parcial);
        return bien;
    }
    return Copia_Datos(de, a, error, monitor);
}

bool TFitxUtils::CopyFileEx_ZKV(const Nom& de, const Nom& a, TMonitorProc* monitor, DString& error) {
    return Copy(de, a, error, true, monitor);
}

bool TFitxUtils::Copy_File(const Nom& de, const Nom& a, bool) {
    DString error;
    return Copy(de, a, error, true);
}

bool TFitxUtils::Backup_File(const Nom& de, const Nom& copia) {
    if (Verifica_Existencia_Archivo(copia) && Tamanyo_Archivo_b(copia) == Tamanyo_Archivo_b(de)) return true;
    return Copy_File(de, copia);
}

// Shows "%s" of the format as this name.
static void Muestra(DStringMPcs& texto, const char* formato, const Nom& nombre) {
    DString t = formato;
    t.Sustituye("%s", nombre.c_str());
    texto = t;
}

// Whether `a` lies in `de` or is the same folder.
static bool Dentro_de_Si(const Nom& de, const Nom& a) {
    std::error_code ec;
    const fs::path fuera = fs::weakly_canonical(Ruta_Disco(de), ec),
                   dentro = fs::weakly_canonical(Ruta_Disco(a), ec);
    return !ec &&
           std::mismatch(fuera.begin(), fuera.end(), dentro.begin(), dentro.end()).first == fuera.end();
}

static bool Copia_Arbol(const Nom& de, const Nom& a, DString& error, bool sobreescribir,
                        TMonitorProc* monitor, const char* formato_fichero, const char* patron) {
    std::vector<std::pair<Nom, bool>> todo;
    const auto apunta = [&](const Nom& f, bool es_carpeta) {
        if (es_carpeta || !patron || Cumple_Patron(f.nom_fitx_ext(), patron))
            todo.emplace_back(f, es_carpeta);
        return TMonitorProc::HayStop(monitor);
    };
    Nom ilegible;
    Recorre_Carpeta(de, true, true, apunta, &ilegible);
    if (TMonitorProc::HayStop(monitor)) return error << cancelado, false;
    if (ilegible.strlen() > 0) return error << "Can't read folder " << ilegible, false;
    TMonitorProc::Start(monitor, static_cast<int>(todo.size()));
    const int comun = (Nom(de) << "x").strlen() - 1;
    for (const auto& [f, es_carpeta] : todo) {
        const Nom destino = Nom(a) << f.c_str() + comun;
        if (monitor && formato_fichero) Muestra(monitor->Detalle, formato_fichero, f);
        TMonitorProcHijo hijo(monitor, 1);
        if (es_carpeta && !TFitxUtils::Crea_Carpeta(destino))
            return error << "Can't create path " << destino, false;
        if (!es_carpeta && !TFitxUtils::Copy(f, destino, error, sobreescribir, monitor ? &hijo : nullptr))
            return false;
        if (TMonitorProc::HayStop(monitor)) return error << cancelado, false;
    }
    return true;
}

bool TFitxUtils::Copy_Carpeta(const Nom& de, const Nom& a, DString& error, bool sobreescribir,
                              TMonitorProc* monitor, const char* formato_fichero,
                              const char* formato_cabecera) {
    for (const Nom& carpeta : {de, a})
        if (!Verifica_Existencia_Carpeta(carpeta)) return error << "Unknown path " << carpeta, false;
    if (!Es_FTP(de) && !Es_FTP(a) && Dentro_de_Si(de, a))
        return error << "Can't copy a folder into itself " << a, false;
    if (monitor && formato_cabecera) Muestra(monitor->Proceso, formato_cabecera, de);
    const bool bien = Copia_Arbol(de, a, error, sobreescribir, monitor, formato_fichero, nullptr);
    if (monitor && formato_fichero) monitor->Detalle = "";
    return bien;
}

bool TFitxUtils::XCopy(const Nom& de, const Nom& a, DString& error, bool sobreescribir, TMonitorProc* monitor,
                       const char* patron) {
    if (Verifica_Existencia_Archivo(de))
        return Copy(de, Verifica_Existencia_Carpeta(a) ? Nom(a) << de.nom_fitx_ext() : a, error,
                    sobreescribir, monitor);
    if (!Verifica_Existencia_Carpeta(de)) return error << "Unknown path " << de, false;
    if (!Es_FTP(de) && !Es_FTP(a) && Dentro_de_Si(de, a))
        return error << "Can't copy a folder into itself " << a, false;
    if (!Crea_Carpeta(a)) return error << "Can't create path " << a, false;
    if (patron && (!*patron || std::strcmp(patron, "*.*") == 0)) patron = nullptr;
    return Copia_Arbol(de, a, error, sobreescribir, monitor, nullptr, patron);
}

// Moving

bool TFitxUtils::Move_File(const Nom& de, const Nom& a) {
    const bool ftp = Es_FTP(de) || Es_FTP(a);
    if (!ftp) {
        if (rename(Ruta_Disco(de).c_str(), Ruta_Disco(a).c_str()) == 0) return true;
        if (errno != EXDEV) return false;
        DString linea("TFitxUtils::Move_File Error EXDEV (hay que copiar) src <");
        RegistraComun(linea << de << "> dst <" << a << ">");
    }
    DString error;
    if (Verifica_Existencia_Carpeta(de)) return XCopy(de, a, error, true) && Borra_Carpeta(de);
    return Copy(de, a, error, true) && Tamanyo_Archivo_b(de) == Tamanyo_Archivo_b(a) && Delete_File(de);
}

// Copies out of archives: "extr_", a hash of the full name, "_" and the file's name.

bool TFitxUtils::ExtractFile(Nom& nombre, const char* carpeta) {
    std::error_code ec;
    if (Es_FTP(nombre) || fs::exists(Ruta_Disco(nombre), ec)) return Verifica_Existencia_Archivo(nombre);
    Nom archivo;
    TEntradaArchivo entrada;
    if (!vMultipleFiles.Busca(nombre, archivo, entrada)) return false;
    char prefijo[24];
    std::snprintf(prefijo, sizeof prefijo, "extr_%08x_",
                  static_cast<unsigned>(std::hash<std::string>()(nombre.c_str())));
    const Nom copia = Nom(carpeta) << (DString(prefijo) << nombre.nom_fitx_ext());
    const fs::path vieja = copia.c_str();
    const bool sirve = fs::exists(vieja, ec) &&
                       static_cast<long long>(fs::file_size(vieja, ec)) == entrada.Tamanyo &&
                       fs::last_write_time(vieja, ec) > fs::last_write_time(archivo.c_str(), ec);
    DString error;
    if (!sirve && !(Crea_Carpeta(Nom(carpeta)) && vMultipleFiles.Extrae(nombre, copia, error))) return false;
    nombre = copia;
    return true;
}

void TFitxUtils::EmptyExtractedFiles(const char* carpeta) {
    for (TIteradorFitx it(Nom(carpeta) << "extr_????????_*"); it.Siguiente();)
        if (!it.EsCarpeta) Delete_File(it);
}
