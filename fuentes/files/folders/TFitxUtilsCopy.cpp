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
#include "files/translations/Told.h"

// Copying, moving and deleting files and folders.

namespace fs = std::filesystem;
using Nom = TStringNomFitx;

static bool IsFtp(const Nom& f, DString* remote = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remote);
}

static const char* Cancelled() { return Told("Operation canceled"); }

static bool Refuse(DString& error, const char* why, const char* name) {
    return error << Told(why) << " " << name, false;
}

// Deleting

bool TFitxUtils::Remove_Directory(const Nom& carpeta) {
    DString remote, error;
    if (IsFtp(carpeta, &remote)) return FtpTurn()->DeleteDir(remote, error);
    return rmdir(DiskPath(carpeta).c_str()) == 0;
}

bool TFitxUtils::Delete_File(const Nom& f) {
    DString remote, error;
    if (IsFtp(f, &remote)) return FtpTurn()->Delete(remote, error);
    return unlink(DiskPath(f).c_str()) == 0;
}

bool TFitxUtils::Delete_Files(const Nom& patron) {
    // Neither a folder's name nor an empty one asks for all that is there.
    if (patron.strlen() == 0 || Verifica_Existencia_Carpeta(patron)) return false;
    bool has = false, ok = true;
    for (TIteradorFitx it(patron); it.Siguiente();)
        if (!it.IsFolder) has = true, ok = Delete_File(it) && ok;
    return has && ok;
}

static bool DeleteOnDisk(const fs::path& carpeta, DString& error, TMonitorProc* monitor) {
    std::error_code ec;
    for (fs::directory_iterator it(carpeta, ec); !ec && it != fs::directory_iterator(); it.increment(ec)) {
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
        std::error_code itsOwn;
        if (it->symlink_status(itsOwn).type() == fs::file_type::directory) {
            if (!DeleteOnDisk(it->path(), error, monitor)) return false;
        } else if (!fs::remove(it->path(), itsOwn)) {
            return Refuse(error, "Can't delete", it->path().c_str());
        }
        TMonitorProc::Incre(monitor);
    }
    if (!ec) fs::remove(carpeta, ec);
    if (ec) Refuse(error, "Can't delete", carpeta.c_str());
    return !ec;
}

static bool DeleteByFtp(const Nom& carpeta, DString& error, TMonitorProc* monitor) {
    VectorS<DString> names;
    if (!FtpTurn(monitor).Lista(carpeta, names)) return Refuse(error, "Unknown path", carpeta);
    for (const DString& n : names) {
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
        const bool isFolder = n[0] == '/';
        const DString nombre = n.c_str() + isFolder;
        if (nombre == "" || nombre == "." || nombre == "..") continue;
        const Nom f = Nom(carpeta) << nombre;
        if (isFolder ? !DeleteByFtp(f, error, monitor) : !TFitxUtils::Delete_File(f)) return false;
    }
    return TFitxUtils::Remove_Directory(carpeta);
}

bool TFitxUtils::Borra_Carpeta(const Nom& carpeta, DString& error, TMonitorProc* monitor) {
    if (IsFtp(carpeta)) return DeleteByFtp(carpeta, error, monitor);
    std::string path = DiskPath(carpeta);
    while (path.size() > 1 && path.back() == '/') path.pop_back();
    std::error_code ec;
    if (fs::is_symlink(path, ec)) return fs::remove(path, ec);
    if (path == "/" || !fs::is_directory(path, ec)) return Refuse(error, "Unknown path", carpeta);
    return DeleteOnDisk(path, error, monitor);
}

bool TFitxUtils::Borra_Carpeta(const Nom& carpeta) {
    DString error;
    return Borra_Carpeta(carpeta, error, nullptr);
}

// Copying

// One on a device is on its disk before it counts: the cable is pulled next.
static bool CopyData(const Nom& de, const Nom& a, DString& error, TMonitorProc* monitor) {
    const bool onDevice = !IsFtp(a) && VolumeOfPath(DiskPath(a).c_str()).strlen();
    TFicheroZKV origen, destino;
    if (!origen.Abre(de, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, nullptr, monitor))
        return Refuse(error, "Can't open file to read", de);
    if (!destino.Abre(a,
                      TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | (onDevice ? TFicheroZKV::MF_Safe : 0)))
        return Refuse(error, "Can't open file to write", a);
    const bool ok = origen.CopyFileData(destino, origen.FileSize64(), monitor);
    DString reason;
    if (!destino.CierraEx(ok, &reason) || !ok) {
        if (TMonitorProc::HayStop(monitor)) reason = Cancelled();
        if (!reason.strlen()) reason.Dsprintf(Told("Error copying %s to %s"), de.c_str(), a.c_str());
        return error << reason, false;
    }
    std::error_code ec;  // a copy keeps the date
    const auto fecha = fs::last_write_time(DiskPath(de), ec);
    if (!ec) fs::last_write_time(DiskPath(a), fecha, ec);
    return true;
}

bool TFitxUtils::Copy(const Nom& de, const Nom& a, DString& error, bool overwrite, TMonitorProc* monitor) {
    if (!Verifica_Existencia_Archivo(de)) return Refuse(error, "File not found", de);
    if (!overwrite && Verifica_Existencia_Archivo(a)) return true;
    if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    DString remote;
    TMonitorProc::Start(monitor, 100);
    if (IsFtp(a, &remote) && !IsFtp(de) && fs::exists(DiskPath(de))) {
        FtpTurn turn(monitor, 100);
        return turn->Envia_Archivo(Nom(DiskPath(de).c_str()), remote, error, turn.Monitor(), false);
    }
    if (IsFtp(de, &remote) && !IsFtp(a)) {
        Nom partial = Nom(DiskPath(a).c_str());
        partial.Texto() << ".$$$";
        FtpTurn turn(monitor, 100);
        const bool ok =
            turn->Descarga_Archivo(remote, partial, error, turn.Monitor(), nullptr) && Move_File(partial, a);
        if (!ok) Delete_File(partial);
        return ok;
    }
    return CopyData(de, a, error, monitor);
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
static void Reveal(DStringMPcs& texto, const char* formato, const Nom& nombre) {
    DString t = formato;
    t.Sustituye("%s", nombre.c_str());
    texto = t;
}

// Whether `a` lies in `de` or is the same folder.
static bool IsInsideItself(const Nom& de, const Nom& a) {
    std::error_code ec;
    const fs::path fuera = fs::weakly_canonical(DiskPath(de), ec),
                   dentro = fs::weakly_canonical(DiskPath(a), ec);
    return !ec &&
           std::mismatch(fuera.begin(), fuera.end(), dentro.begin(), dentro.end()).first == fuera.end();
}

static bool CopyTree(const Nom& de, const Nom& a, DString& error, bool overwrite, TMonitorProc* monitor,
                     const char* fileFormat, const char* patron) {
    std::vector<std::pair<Nom, bool>> all;
    const auto note = [&](const Nom& f, bool isFolder) {
        if (isFolder || !patron || MatchesPattern(f.nom_fitx_ext(), patron)) all.emplace_back(f, isFolder);
        return TMonitorProc::HayStop(monitor);
    };
    Nom unreadable;
    WalkFolder(de, true, true, note, &unreadable);
    if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    if (unreadable.strlen() > 0) return Refuse(error, "Can't read folder", unreadable);
    TMonitorProc::Start(monitor, static_cast<int>(all.size()));
    const int comun = (Nom(de) << "x").strlen() - 1;
    for (const auto& [f, isFolder] : all) {
        const Nom destino = Nom(a) << f.c_str() + comun;
        if (monitor && fileFormat) Reveal(monitor->Detail, fileFormat, f);
        TMonitorProcHijo hijo(monitor, 1);
        if (isFolder && !TFitxUtils::Crea_Carpeta(destino))
            return Refuse(error, "Can't create path", destino);
        if (!isFolder && !TFitxUtils::Copy(f, destino, error, overwrite, monitor ? &hijo : nullptr))
            return false;
        if (TMonitorProc::HayStop(monitor)) return error << Cancelled(), false;
    }
    return true;
}

bool TFitxUtils::Copy_Carpeta(const Nom& de, const Nom& a, DString& error, bool overwrite,
                              TMonitorProc* monitor, const char* fileFormat, const char* headerFormat) {
    for (const Nom& carpeta : {de, a})
        if (!Verifica_Existencia_Carpeta(carpeta)) return Refuse(error, "Unknown path", carpeta);
    if (!IsFtp(de) && !IsFtp(a) && IsInsideItself(de, a))
        return Refuse(error, "Can't copy a folder into itself", a);
    if (monitor && headerFormat) Reveal(monitor->Process, headerFormat, de);
    const bool ok = CopyTree(de, a, error, overwrite, monitor, fileFormat, nullptr);
    if (monitor && fileFormat) monitor->Detail = "";
    return ok;
}

bool TFitxUtils::XCopy(const Nom& de, const Nom& a, DString& error, bool overwrite, TMonitorProc* monitor,
                       const char* patron) {
    if (Verifica_Existencia_Archivo(de))
        return Copy(de, Verifica_Existencia_Carpeta(a) ? Nom(a) << de.nom_fitx_ext() : a, error, overwrite,
                    monitor);
    if (!Verifica_Existencia_Carpeta(de)) return Refuse(error, "Unknown path", de);
    if (!IsFtp(de) && !IsFtp(a) && IsInsideItself(de, a))
        return Refuse(error, "Can't copy a folder into itself", a);
    if (!Crea_Carpeta(a)) return Refuse(error, "Can't create path", a);
    if (patron && (!*patron || std::strcmp(patron, "*.*") == 0)) patron = nullptr;
    return CopyTree(de, a, error, overwrite, monitor, nullptr, patron);
}

// Moving

bool TFitxUtils::Move_File(const Nom& de, const Nom& a) {
    const bool ftp = IsFtp(de) || IsFtp(a);
    if (!ftp) {
        if (rename(DiskPath(de).c_str(), DiskPath(a).c_str()) == 0) return true;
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
    if (IsFtp(nombre) || fs::exists(DiskPath(nombre), ec)) return Verifica_Existencia_Archivo(nombre);
    Nom file;
    ArchiveEntry entry;
    if (!vMultipleFiles.Busca(nombre, file, entry)) return false;
    char prefijo[24];
    std::snprintf(prefijo, sizeof prefijo, "extr_%08x_",
                  static_cast<unsigned>(std::hash<std::string>()(nombre.c_str())));
    const Nom copia = Nom(carpeta) << (DString(prefijo) << nombre.nom_fitx_ext());
    const fs::path old = copia.c_str();
    const bool isUsable = fs::exists(old, ec) &&
                          static_cast<long long>(fs::file_size(old, ec)) == entry.Tamanyo &&
                          fs::last_write_time(old, ec) > fs::last_write_time(file.c_str(), ec);
    DString error;
    if (!isUsable && !(Crea_Carpeta(Nom(carpeta)) && vMultipleFiles.Extract(nombre, copia, error)))
        return false;
    nombre = copia;
    return true;
}

void TFitxUtils::EmptyExtractedFiles(const char* carpeta) {
    for (TIteradorFitx it(Nom(carpeta) << "extr_????????_*"); it.Siguiente();)
        if (!it.IsFolder) Delete_File(it);
}
