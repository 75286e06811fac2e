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

static bool StatusOf(const TStringNomFitx& f, struct stat& st) { return stat(DiskPath(f).c_str(), &st) == 0; }

static bool IsFtp(const TStringNomFitx& f, DString* remote = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remote);
}

static bool Entry(const TStringNomFitx& f, ArchiveEntry& entry) {
    TStringNomFitx file;
    return vMultipleFiles.Busca(TStringNomFitx(DiskPath(f).c_str()), file, entry) && !entry.IsFolder();
}

bool TFitxUtils::Verifica_Existencia_Archivo(const Nom& f) {
    DString remote;
    if (IsFtp(f, &remote)) return TFicheroZKV_FTP::Exists(remote);
    struct stat st;
    ArchiveEntry entry;
    return StatusOf(f, st) ? !S_ISDIR(st.st_mode) : Entry(f, entry);
}

bool TFitxUtils::Verifica_Existencia_Carpeta(const Nom& folder, bool create) {
    if (folder.strlen() == 0) return false;
    if (create) return Crea_Carpeta(folder);
    if (IsFtp(folder)) return FtpTurn().FolderExists(folder);
    struct stat st;
    if (StatusOf(folder, st)) return S_ISDIR(st.st_mode);
    Nom file;
    DString inside;
    return vMultipleFiles.Separate(folder, file, inside) && !Verifica_Existencia_Archivo(folder) &&
           TIteradorFitx(Nom(folder) << "*").Siguiente();
}

bool TFitxUtils::IsFileReadOnly(const Nom& f) {
    struct stat st;
    ArchiveEntry entry;
    if (IsFtp(f)) return false;
    return StatusOf(f, st) ? IsReadOnly(DiskPath(f).c_str()) : Entry(f, entry);
}

long long TFitxUtils::Tamanyo_Archivo_b(const Nom& f) {
    DString remote;
    if (IsFtp(f, &remote)) return std::max(FtpTurn()->GetFileSize(remote, true), 0LL);
    struct stat st;
    if (StatusOf(f, st)) return S_ISDIR(st.st_mode) ? 0 : st.st_size;
    ArchiveEntry entry;
    return Entry(f, entry) ? entry.Tamanyo : 0;
}

bool TFitxUtils::Check_FileSize2(const Nom& f, long long size) {
    if (!Verifica_Existencia_Archivo(f)) return Verifica_Existencia_Carpeta(f);
    return static_cast<unsigned>(Tamanyo_Archivo_b(f)) == static_cast<unsigned>(size);
}

bool TFitxUtils::Obten_Fecha(const Nom& f, TTemps& date) {
    struct stat st;
    ArchiveEntry entry;
    date = TTemps();
    if (IsFtp(f)) return false;
    if (StatusOf(f, st))
        date.SetSegs1970(static_cast<double>(st.st_mtime));
    else if (Entry(f, entry) && entry.Date > 0)
        date.SetSegs1970(static_cast<double>(entry.Date));
    return !date.Es_NULL();
}

bool TFitxUtils::Crea_Carpeta(const Nom& folder, bool isFile) {
    if (isFile) {
        const Nom theirs = folder.Obten_Carpeta();
        return theirs.strlen() == 0 || Crea_Carpeta(theirs);
    }
    DString remote, error;
    if (IsFtp(folder, &remote)) {
        FtpTurn turn;
        if (turn.FolderExists(folder)) return true;
        Nom parent;
        DString last;
        const bool has = Nom(remote).Separa_Carpeta_Padre_y_Esta(parent, last);
        if (has && parent.strlen() > 1) Crea_Carpeta(Nom(DString("FTP1:") << parent.c_str()));
        return turn->CreateDir(remote, error, true);
    }
    const std::string path = DiskPath(folder);
    std::error_code ec;
    fs::create_directories(path, ec);
    return fs::is_directory(path, ec);
}

// Folders

int TFitxUtils::Num_Files_Carpeta(const Nom& folder) {
    int n = 0;
    WalkFolder(folder, false, false, [&](const Nom&, bool isFolder) { return n += !isFolder, false; });
    return n;
}

bool TFitxUtils::Files_Carpeta(const Nom& folder, VectorS<Nom>& files, bool subfolders) {
    if (!Verifica_Existencia_Carpeta(folder)) return false;
    WalkFolder(folder, subfolders, false, [&](const Nom& f, bool isFolder) {
        if (!isFolder) files.Anyade(Nom(f));
        return false;
    });
    return true;
}

bool Busca_Archivo_Carpetas(const TStringNomFitx& folder, const char* nameExt, TStringNomFitx& found) {
    return WalkFolder(folder, true, false, [&](const TStringNomFitx& f, bool isFolder) {
        if (isFolder || std::strcmp(f.nom_fitx_ext().c_str(), nameExt) != 0) return false;
        found = f;
        return true;
    });
}

bool TFitxUtils::Find_Files(const Nom& folder, const Nom& folder2, const char* name, VectorS<Nom>& files,
                            VectorS<Nom>& folders) {
    WalkFolder(folder, true, false, [&](const Nom& f, bool isFolder) {
        if (isFolder || std::strcmp(f.nom_fitx_ext().c_str(), name) != 0) return false;
        const DString theirs = Nom(f.npath()).nom_fitx_ext();
        Nom partner;
        for (TIteradorFitx it(Nom(folder2) << "*"); partner.strlen() == 0 && it.Siguiente();)
            if (it.nom_fitx_ext().Strcmp(theirs) == 0 || it.nom_fitx_sinext().Strcmp(theirs) == 0)
                partner = it;
        files.Anyade(Nom(f));
        folders.Anyade(partner);
        return false;
    });
    return files.Numero() > 0;
}

bool TFitxUtils::Find_Dir_In_Files(const Nom& file, const VectorS<Nom>& files, const VectorS<Nom>& folders,
                                   Nom& folder) {
    for (int i = 0; i < files.Numero() && i < folders.Numero(); ++i)
        if (files[i] == file && folders[i].strlen() > 0) return folder = folders[i], true;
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
    Nom temporary;
    temporary.Set_Path_Temp();
    const char* ofSystem = std::getenv("TMPDIR");
    int n;
    for (const char* folder : {temporary.c_str(), "/tmp", "/var/tmp", ofSystem ? ofSystem : ""})
        if (*folder && Nom(folder).Es_Archivo_Hijo(f.c_str(), n)) return false;
    return IsPermanentDisk(ExistingPart(f).c_str());
}

bool TFitxUtils::Show_File_Explorer(const Nom& f) {
    struct stat st;
    const bool url = IsUrl(f);
    if (!url && !StatusOf(f, st)) return false;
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
static void ReadableSize(double size, bool inKb, DString& number, DString& unit) {
    double kb = inKb ? size : size / 1024;
    const char* const units[] = {" (KB)", " (MB)", " (GB)", " (TB)"};
    int i = 0;
    for (; i < 3 && kb > 1024; ++i) kb /= 1024;
    number = "";
    number.SetPrecision_Floats(2);
    number << kb;
    number = WithDecimalMark(number);
    unit = units[i];
}

DString TFitxUtils::Get_Text_Smart_Size(double size, bool inKb) {
    DString number, unit;
    ReadableSize(size, inKb, number, unit);
    return number << unit;
}

void TFitxUtils::Text_Proceso_Smart_Size(TMonitorProc* monitor, const char* format, DString& t, bool inKb) {
    if (!monitor) return;
    DString parts[4];
    ReadableSize(monitor->Position, inKb, parts[0], parts[1]);
    ReadableSize(monitor->Numero, inKb, parts[2], parts[3]);
    DString r;
    for (int i = 0; const char* gap = std::strstr(format, "%s"); format = gap + 2) {
        r << DString(format, static_cast<int>(gap - format));
        if (i < 4) r << parts[i++];
    }
    t = r << format;
}

const char* TFitxUtils::GetIdiomaMsgs1() { return TIdiomaDefGPS::DudazUZI[901]; }  // "from"
const char* TFitxUtils::GetIdiomaMsgs2() { return TIdiomaDefGPS::DudazUZI[902]; }  // "to"
