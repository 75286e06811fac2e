#include "files/folders/TFitxUtils.h"

#include <sys/stat.h>
#include <sys/statvfs.h>
#include <filesystem>

#include "base/System.h"
#include "base/TMonitorProc.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/folders/TIteradorFitx.h"
#include "files/io/DiskPath.h"
#include "files/io/TFicheroZKV_FTP.h"
#include "files/translations/TIdiomaDef.h"

// Asking about files and folders. Copying, moving and deleting stand in TFitxUtilsCopy.cpp.

namespace fs = std::filesystem;

static bool Estado(const TStringNomFitx& f, struct stat& st) { return stat(Ruta_Disco(f).c_str(), &st) == 0; }

static bool Es_FTP(const TStringNomFitx& f, DString* remoto = nullptr) {
    return TFicheroZKV_FTP::SmellFTPPath_ZKV(f, remoto);
}

static bool Entrada(const TStringNomFitx& f, TEntradaArchivo& entrada) {
    TStringNomFitx archivo;
    return vMultipleFiles.Busca(TStringNomFitx(Ruta_Disco(f).c_str()), archivo, entrada) &&
           !entrada.EsCarpeta();
}

bool TFitxUtils::Verifica_Existencia_Archivo(const Nom& f) {
    DString remoto;
    if (Es_FTP(f, &remoto)) return TTurnoFTP()->GetFileSize(remoto, true) >= 0;
    struct stat st;
    TEntradaArchivo entrada;
    return Estado(f, st) ? !S_ISDIR(st.st_mode) : Entrada(f, entrada);
}

bool TFitxUtils::Verifica_Existencia_Carpeta(const Nom& carpeta, bool crear) {
    if (carpeta.strlen() == 0) return false;
    if (crear) return Crea_Carpeta(carpeta);
    if (Es_FTP(carpeta)) return TTurnoFTP().HayCarpeta(carpeta);
    struct stat st;
    if (Estado(carpeta, st)) return S_ISDIR(st.st_mode);
    Nom archivo;
    DString dentro;
    return vMultipleFiles.Separa(carpeta, archivo, dentro) && !Verifica_Existencia_Archivo(carpeta) &&
           TIteradorFitx(Nom(carpeta) << "*").Siguiente();
}

bool TFitxUtils::IsFileReadOnly(const Nom& f) {
    struct stat st;
    TEntradaArchivo entrada;
    if (Es_FTP(f)) return false;
    return Estado(f, st) ? Solo_Lectura(Ruta_Disco(f).c_str()) : Entrada(f, entrada);
}

long long TFitxUtils::Tamanyo_Archivo_b(const Nom& f) {
    DString remoto;
    if (Es_FTP(f, &remoto)) return std::max(TTurnoFTP()->GetFileSize(remoto, true), 0LL);
    struct stat st;
    if (Estado(f, st)) return S_ISDIR(st.st_mode) ? 0 : st.st_size;
    TEntradaArchivo entrada;
    return Entrada(f, entrada) ? entrada.Tamanyo : 0;
}

bool TFitxUtils::Check_FileSize2(const Nom& f, long long tam) {
    if (!Verifica_Existencia_Archivo(f)) return Verifica_Existencia_Carpeta(f);
    return static_cast<unsigned>(Tamanyo_Archivo_b(f)) == static_cast<unsigned>(tam);
}

bool TFitxUtils::Obten_Fecha(const Nom& f, TTemps& fecha) {
    struct stat st;
    TEntradaArchivo entrada;
    fecha = TTemps();
    if (Es_FTP(f)) return false;
    if (Estado(f, st))
        fecha.SetSegs1970(static_cast<double>(st.st_mtime));
    else if (Entrada(f, entrada) && entrada.Fecha > 0)
        fecha.SetSegs1970(static_cast<double>(entrada.Fecha));
    return !fecha.Es_NULL();
}

bool TFitxUtils::Crea_Carpeta(const Nom& carpeta, bool es_fichero) {
    if (es_fichero) {
        const Nom suya = carpeta.Obten_Carpeta();
        return suya.strlen() == 0 || Crea_Carpeta(suya);
    }
    DString remoto, error;
    if (Es_FTP(carpeta, &remoto)) {
        TTurnoFTP turno;
        if (turno.HayCarpeta(carpeta)) return true;
        Nom padre;
        DString esta;
        const bool hay = Nom(remoto).Separa_Carpeta_Padre_y_Esta(padre, esta);
        if (hay && padre.strlen() > 1) Crea_Carpeta(Nom(DString("FTP1:") << padre.c_str()));
        return turno->CreateDir(remoto, error, true);
    }
    const std::string ruta = Ruta_Disco(carpeta);
    std::error_code ec;
    fs::create_directories(ruta, ec);
    return fs::is_directory(ruta, ec);
}

// Folders

int TFitxUtils::Num_Files_Carpeta(const Nom& carpeta) {
    int n = 0;
    Recorre_Carpeta(carpeta, false, false,
                    [&](const Nom&, bool es_carpeta) { return n += !es_carpeta, false; });
    return n;
}

bool TFitxUtils::Files_Carpeta(const Nom& carpeta, VectorS<Nom>& ficheros, bool subcarpetas) {
    if (!Verifica_Existencia_Carpeta(carpeta)) return false;
    Recorre_Carpeta(carpeta, subcarpetas, false, [&](const Nom& f, bool es_carpeta) {
        if (!es_carpeta) ficheros.Anyade(Nom(f));
        return false;
    });
    return true;
}

bool Busca_Archivo_Carpetas(const TStringNomFitx& carpeta, const char* nombre_ext, TStringNomFitx& hallado) {
    return Recorre_Carpeta(carpeta, true, false, [&](const TStringNomFitx& f, bool es_carpeta) {
        if (es_carpeta || std::strcmp(f.nom_fitx_ext().c_str(), nombre_ext) != 0) return false;
        hallado = f;
        return true;
    });
}

bool TFitxUtils::Find_Files(const Nom& carpeta, const Nom& carpeta2, const char* nombre,
                            VectorS<Nom>& ficheros, VectorS<Nom>& carpetas) {
    Recorre_Carpeta(carpeta, true, false, [&](const Nom& f, bool es_carpeta) {
        if (es_carpeta || std::strcmp(f.nom_fitx_ext().c_str(), nombre) != 0) return false;
        const DString suya = Nom(f.npath()).nom_fitx_ext();
        Nom pareja;
        for (TIteradorFitx it(Nom(carpeta2) << "*"); pareja.strlen() == 0 && it.Siguiente();)
            if (it.nom_fitx_ext().Strcmp(suya) == 0 || it.nom_fitx_sinext().Strcmp(suya) == 0) pareja = it;
        ficheros.Anyade(Nom(f));
        carpetas.Anyade(pareja);
        return false;
    });
    return ficheros.Numero() > 0;
}

bool TFitxUtils::Find_Dir_In_Files(const Nom& fichero, const VectorS<Nom>& ficheros,
                                   const VectorS<Nom>& carpetas, Nom& carpeta) {
    for (int i = 0; i < ficheros.Numero() && i < carpetas.Numero(); ++i)
        if (ficheros[i] == fichero && carpetas[i].strlen() > 0) return carpeta = carpetas[i], true;
    return false;
}

// Volumes

// The file, or the nearest folder or archive above it that is there.
static fs::path Parte_Existente(const TStringNomFitx& f) {
    std::error_code ec;
    fs::path ruta = fs::absolute(f.strlen() ? Ruta_Disco(f) : ".", ec);
    while (!fs::exists(ruta, ec) && ruta.has_relative_path()) ruta = ruta.parent_path();
    return ruta;
}

static bool Es_URL(const TStringNomFitx& f) { return f.strstr("://") > 0; }

bool TFitxUtils::Disk_Free(const Nom& f, long long& kb) {
    kb = 0;
    if (Es_FTP(f)) return false;
    struct statvfs st;
    if (statvfs(Parte_Existente(f).c_str(), &st) != 0) return false;
    kb = static_cast<long long>(static_cast<double>(st.f_bavail) * st.f_frsize / 1024);
    return true;
}

bool TFitxUtils::Allow_Disk_Space(const Nom& f, unsigned kb) {
    if (Es_FTP(f)) return kb <= 0x7fffffff && TTurnoFTP()->Allow_Disk_Space(static_cast<int>(kb));
    long long libre;
    return Disk_Free(f, libre) && libre > kb;
}

bool TFitxUtils::GetLogicalDriveStringsB(VectorS<DString>& volumenes, DString& todos) {
    VectorS<TVolumenMontado> montados;
    Volumenes_Montados(montados);
    volumenes.Vacia();
    todos = "";
    for (const TVolumenMontado& v : montados) {
        volumenes.Anyade(v.nombre);
        todos.AddCommaSical();
        todos << v.nombre;
    }
    return true;
}

bool TFitxUtils::IsFilePermanentDisk(const Nom& f) {
    if (f.strlen() == 0 || Es_FTP(f) || Es_URL(f)) return false;
    Nom temporal;
    temporal.Set_Path_Temp();
    const char* del_sistema = std::getenv("TMPDIR");
    int n;
    for (const char* carpeta : {temporal.c_str(), "/tmp", "/var/tmp", del_sistema ? del_sistema : ""})
        if (*carpeta && Nom(carpeta).Es_Archivo_Hijo(f.c_str(), n)) return false;
    return Es_Disco_Permanente(Parte_Existente(f).c_str());
}

bool TFitxUtils::Show_File_Explorer(const Nom& f) {
    struct stat st;
    const bool url = Es_URL(f);
    if (!url && !Estado(f, st)) return false;
    if (url)
        Mac_ExecuteTask("", f.c_str(), false);
    else
        Mac_RevealInFinder(Ruta_Disco(f).c_str());
    return true;
}

// Texts

void TFitxUtils::FileSizeToString(long long bytes, DString& t) {
    t = "";
    if (bytes < 3000)
        t << bytes << "b";
    else if (bytes > 3071999)
        t << bytes / 1048576 << "Mb";
    else
        t << bytes / 1024 << "Kb";
}

// The size in its unit, and that unit with a blank in front.
static void Tamanyo_Legible(double tam, bool en_kb, DString& numero, DString& unidad) {
    double kb = en_kb ? tam : tam / 1024;
    const char* const unidades[] = {" (KB)", " (MB)", " (GB)", " (TB)"};
    int i = 0;
    for (; i < 3 && kb > 1024; ++i) kb /= 1024;
    numero = "";
    numero.SetPrecision_Floats(2);
    numero << kb;
    unidad = unidades[i];
}

DString TFitxUtils::Get_Text_Smart_Size(double tam, bool en_kb) {
    DString numero, unidad;
    Tamanyo_Legible(tam, en_kb, numero, unidad);
    return numero << unidad;
}

void TFitxUtils::Text_Proceso_Smart_Size(TMonitorProc* monitor, const char* formato, DString& t, bool en_kb) {
    if (!monitor) return;
    DString partes[4];
    Tamanyo_Legible(monitor->Posicion, en_kb, partes[0], partes[1]);
    Tamanyo_Legible(monitor->Numero, en_kb, partes[2], partes[3]);
    DString r;
    for (int i = 0; const char* hueco = std::strstr(formato, "%s"); formato = hueco + 2) {
        r << DString(formato, static_cast<int>(hueco - formato));
        if (i < 4) r << partes[i++];
    }
    t = r << formato;
}

const char* TFitxUtils::GetIdiomaMsgs1() { return TIdiomaDefGPS::DudazUZI[901]; }  // "from"
const char* TFitxUtils::GetIdiomaMsgs2() { return TIdiomaDefGPS::DudazUZI[902]; }  // "to"
