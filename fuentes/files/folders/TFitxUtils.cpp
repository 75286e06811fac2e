#include "files/folders/TFitxUtils.h"

#include <sys/stat.h>
#include <sys/statvfs.h>
#include <filesystem>

#include "base/DecimalMark.h"
#include "base/System.h"
#include "base/TMonitorProc.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"

// Asking about files and folders. Copying, moving and deleting stand in TFitxUtilsCopy.cpp.

namespace fs = std::filesystem;

static bool Estado(const TStringNomFitx& f, struct stat& st) { return stat(DiskPath(f).c_str(), &st) == 0; }

static bool IsFtp(const TStringNomFitx& f, DString* remote = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remote);
}

static bool Entry(const TStringNomFitx& f, ArchiveEntry& entry) {
    TStringNomFitx file;
    return vMultipleFiles.Busca(TStringNomFitx(DiskPath(f).c_str()), file, entry) && !entry.IsFolder();
}

bool TFitxUtils::Verifica_Existencia_Archivo(const Nom& f) {
    DString remote;
    if (IsFtp(f, &remote)) return FtpTurn()->GetFileSize(remote, true) >= 0;
    struct stat st;
    ArchiveEntry entry;
    return Estado(f, st) ? !S_ISDIR(st.st_mode) : Entry(f, entry);
}

bool TFitxUtils::Verifica_Existencia_Carpeta(const Nom& carpeta, bool create) {
    if (carpeta.strlen() == 0) return false;
    if (create) return Crea_Carpeta(carpeta);
    if (IsFtp(carpeta)) return FtpTurn().FolderExists(carpeta);
    struct stat st;
    if (Estado(carpeta, st)) return S_ISDIR(st.st_mode);
    Nom file;
    DString dentro;
    return vMultipleFiles.Separate(carpeta, file, dentro) && !Verifica_Existencia_Archivo(carpeta) &&
           TIteradorFitx(Nom(carpeta) << "*").Siguiente();
}

bool TFitxUtils::IsFileReadOnly(const Nom& f) {
    struct stat st;
    ArchiveEntry entry;
    if (IsFtp(f)) return false;
    return Estado(f, st) ? IsReadOnly(DiskPath(f).c_str()) : Entry(f, entry);
}

long long TFitxUtils::Tamanyo_Archivo_b(const Nom& f) {
    DString remote;
    if (IsFtp(f, &remote)) return std::max(FtpTurn()->GetFileSize(remote, true), 0LL);
    struct stat st;
    if (Estado(f, st)) return S_ISDIR(st.st_mode) ? 0 : st.st_size;
    ArchiveEntry entry;
    return Entry(f, entry) ? entry.Tamanyo : 0;
}

bool TFitxUtils::Check_FileSize2(const Nom& f, long long tam) {
    if (!Verifica_Existencia_Archivo(f)) return Verifica_Existencia_Carpeta(f);
    return static_cast<unsigned>(Tamanyo_Archivo_b(f)) == static_cast<unsigned>(tam);
}

bool TFitxUtils::Obten_Fecha(const Nom& f, TTemps& fecha) {
    struct stat st;
    ArchiveEntry entry;
    fecha = TTemps();
    if (IsFtp(f)) return false;
    if (Estado(f, st))
        fecha.SetSegs1970(static_cast<double>(st.st_mtime));
    else if (Entry(f, entry) && entry.Date > 0)
        fecha.SetSegs1970(static_cast<double>(entry.Date));
    return !fecha.Es_NULL();
}

bool TFitxUtils::Crea_Carpeta(const Nom& carpeta, bool isFile) {
    if (isFile) {
        const Nom theirs = carpeta.Obten_Carpeta();
        return theirs.strlen() == 0 || Crea_Carpeta(theirs);
    }
    DString remote, error;
    if (IsFtp(carpeta, &remote)) {
        FtpTurn turn;
        if (turn.FolderExists(carpeta)) return true;
        Nom padre;
        DString last;
        const bool has = Nom(remote).Separa_Carpeta_Padre_y_Esta(padre, last);
        if (has && padre.strlen() > 1) Crea_Carpeta(Nom(DString("FTP1:") << padre.c_str()));
        return turn->CreateDir(remote, error, true);
    }
    const std::string path = DiskPath(carpeta);
    std::error_code ec;
    fs::create_directories(path, ec);
    return fs::is_directory(path, ec);
}

// Folders

int TFitxUtils::Num_Files_Carpeta(const Nom& carpeta) {
    int n = 0;
    WalkFolder(carpeta, false, false, [&](const Nom&, bool isFolder) { return n += !isFolder, false; });
    return n;
}

bool TFitxUtils::Files_Carpeta(const Nom& carpeta, VectorS<Nom>& files, bool subfolders) {
    if (!Verifica_Existencia_Carpeta(carpeta)) return false;
    WalkFolder(carpeta, subfolders, false, [&](const Nom& f, bool isFolder) {
        if (!isFolder) files.Anyade(Nom(f));
        return false;
    });
    return true;
}

bool Busca_Archivo_Carpetas(const TStringNomFitx& carpeta, const char* nameExt, TStringNomFitx& found) {
    return WalkFolder(carpeta, true, false, [&](const TStringNomFitx& f, bool isFolder) {
        if (isFolder || std::strcmp(f.nom_fitx_ext().c_str(), nameExt) != 0) return false;
        found = f;
        return true;
    });
}

bool TFitxUtils::Find_Files(const Nom& carpeta, const Nom& folder2, const char* nombre, VectorS<Nom>& files,
                            VectorS<Nom>& carpetas) {
    WalkFolder(carpeta, true, false, [&](const Nom& f, bool isFolder) {
        if (isFolder || std::strcmp(f.nom_fitx_ext().c_str(), nombre) != 0) return false;
        const DString theirs = Nom(f.npath()).nom_fitx_ext();
        Nom partner;
        for (TIteradorFitx it(Nom(folder2) << "*"); partner.strlen() == 0 && it.Siguiente();)
            if (it.nom_fitx_ext().Strcmp(theirs) == 0 || it.nom_fitx_sinext().Strcmp(theirs) == 0)
                partner = it;
        files.Anyade(Nom(f));
        carpetas.Anyade(partner);
        return false;
    });
    return files.Numero() > 0;
}

bool TFitxUtils::Find_Dir_In_Files(const Nom& fichero, const VectorS<Nom>& files,
                                   const VectorS<Nom>& carpetas, Nom& carpeta) {
    for (int i = 0; i < files.Numero() && i < carpetas.Numero(); ++i)
        if (files[i] == fichero && carpetas[i].strlen() > 0) return carpeta = carpetas[i], true;
    return false;
}

// Volumes

// The file, or the nearest folder or archive above it that is there.
static fs::path ExistingPart(const TStringNomFitx& f) {
    std::error_code ec;
    fs::path path = fs::absolute(f.strlen() ? DiskPath(f) : ".", ec);
    while (!fs::exists(path, ec) && path.has_relative_path()) path = path.parent_path();
    return path;
}

static bool IsUrl(const TStringNomFitx& f) { return f.strstr("://") > 0; }

bool TFitxUtils::Disk_Free(const Nom& f, long long& kb) {
    kb = 0;
    if (IsFtp(f)) return false;
    struct statvfs st;
    if (statvfs(ExistingPart(f).c_str(), &st) != 0) return false;
    kb = static_cast<long long>(static_cast<double>(st.f_bavail) * st.f_frsize / 1024);
    return true;
}

bool TFitxUtils::Allow_Disk_Space(const Nom& f, unsigned kb) {
    if (IsFtp(f)) return kb <= 0x7fffffff && FtpTurn()->Allow_Disk_Space(static_cast<int>(kb));
    long long free;
    return Disk_Free(f, free) && free > kb;
}

bool TFitxUtils::GetLogicalDriveStringsB(VectorS<DString>& volumes, DString& all) {
    VectorS<MountedVolume> mounted;
    ListMountedVolumes(mounted);
    volumes.Vacia();
    all = "";
    for (const MountedVolume& v : mounted) {
        volumes.Anyade(v.nombre);
        all.AddCommaSical();
        all << v.nombre;
    }
    return true;
}

bool TFitxUtils::IsFilePermanentDisk(const Nom& f) {
    if (f.strlen() == 0 || IsFtp(f) || IsUrl(f)) return false;
    Nom temporal;
    temporal.Set_Path_Temp();
    const char* ofSystem = std::getenv("TMPDIR");
    int n;
    for (const char* carpeta : {temporal.c_str(), "/tmp", "/var/tmp", ofSystem ? ofSystem : ""})
        if (*carpeta && Nom(carpeta).Es_Archivo_Hijo(f.c_str(), n)) return false;
    return IsPermanentDisk(ExistingPart(f).c_str());
}

bool TFitxUtils::Show_File_Explorer(const Nom& f) {
    struct stat st;
    const bool url = IsUrl(f);
    if (!url && !Estado(f, st)) return false;
    if (url)
        Mac_ExecuteTask("", f.c_str(), false);
    else
        Mac_RevealInFinder(DiskPath(f).c_str());
    return true;
}

// Texts

void TFitxUtils::FileSizeToString(long long bytes, DString& t) {
    t = "";
    if (bytes < 3000)
        t << bytes << " bytes";
    else if (bytes > 3071999)
        t << bytes / 1048576 << " MB";
    else
        t << bytes / 1024 << " KB";
}

// The size in its unit, and that unit with a blank in front.
static void ReadableSize(double tam, bool inKb, DString& numero, DString& unidad) {
    double kb = inKb ? tam : tam / 1024;
    const char* const units[] = {" (KB)", " (MB)", " (GB)", " (TB)"};
    int i = 0;
    for (; i < 3 && kb > 1024; ++i) kb /= 1024;
    numero = "";
    numero.SetPrecision_Floats(2);
    numero << kb;
    numero = WithDecimalMark(numero);
    unidad = units[i];
}

DString TFitxUtils::Get_Text_Smart_Size(double tam, bool inKb) {
    DString numero, unidad;
    ReadableSize(tam, inKb, numero, unidad);
    return numero << unidad;
}

void TFitxUtils::Text_Proceso_Smart_Size(TMonitorProc* monitor, const char* formato, DString& t, bool inKb) {
    if (!monitor) return;
    DString parts[4];
    ReadableSize(monitor->Position, inKb, parts[0], parts[1]);
    ReadableSize(monitor->Numero, inKb, parts[2], parts[3]);
    DString r;
    for (int i = 0; const char* hueco = std::strstr(formato, "%s"); formato = hueco + 2) {
        r << DString(formato, static_cast<int>(hueco - formato));
        if (i < 4) r << parts[i++];
    }
    t = r << formato;
}

const char* TFitxUtils::GetIdiomaMsgs1() { return TIdiomaDefGPS::DudazUZI[901]; }  // "from"
const char* TFitxUtils::GetIdiomaMsgs2() { return TIdiomaDefGPS::DudazUZI[902]; }  // "to"
