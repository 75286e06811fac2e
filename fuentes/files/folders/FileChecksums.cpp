#include <md5.h>
#include <zlib.h>
#include <climits>
#include <map>
#include <mutex>

#include "base/TMonitorProc.h"
#include "base/TRegistra.h"
#include "base/TVarnoUtils.h"
#include "files/TFicheroZKV.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TIteradorFitx.h"

// Checksums of files, and the lists of them that tell whether a copy is whole.

static constexpr int paso = 1 << 18;

// Hands the bytes of [desde, hasta) to `f`. When checking, the last `cola` bytes are the stored checksum and
// go to `guardado` instead.
template <class F>
static bool Suma(const TStringNomFitx& nombre, FileCheckAction accion, TMonitorProc* monitor, long long desde,
                 long long hasta, int cola, unsigned char* guardado, const F& f) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Binario, nullptr, monitor)) return false;
    const long long fin = fichero.FileSize64() - (accion == FCA_Comprueba ? cola : 0);
    if (accion == FCA_Comprueba && !fichero.LeeBytesPos(fin, guardado, cola)) return false;
    hasta = hasta < 0 ? fin : std::min(hasta, fin);
    if (desde < 0 || desde > hasta || !fichero.Posicionate64(desde)) return false;
    const auto buf = std::make_unique_for_overwrite<unsigned char[]>(paso);
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, static_cast<int>(std::min<long long>((hasta - desde) / paso + 1, INT_MAX)));
    while (desde < hasta) {
        const int n = static_cast<int>(std::min<long long>(paso, hasta - desde));
        if (!fichero.LeeTokenBin(buf.get(), n)) return false;
        f(buf.get(), n);
        desde += n;
        if (monitor && !monitor->Incre()) return false;
    }
    return true;
}

static bool Pon_al_Final(const TStringNomFitx& nombre, const void* suma, int n) {
    TFicheroZKV fichero;
    return fichero.Abre(nombre, TFicheroZKV::MF_Anyade | TFicheroZKV::MF_Binario) &&
           fichero.PonTokenBin(suma, n) && fichero.CierraEx();
}

bool TStringNomFitx::FileCrc32(unsigned& crc, FileCheckAction accion, TMonitorProc* monitor, long long desde,
                               long long hasta) const {
    if (monitor) {
        monitor->Proceso = accion == FCA_Anyade      ? "Adding CRC 32"
                           : accion == FCA_Comprueba ? "Checking CRC 32"
                                                     : "Generating CRC 32";
        monitor->Detalle = nom_fitx_ext();
    }
    unsigned guardado = 0, suma = 0;
    bool bien = Suma(*this, accion, monitor, desde, hasta, 4, reinterpret_cast<unsigned char*>(&guardado),
                     [&](const unsigned char* p, int n) { suma = static_cast<unsigned>(crc32(suma, p, n)); });
    if (monitor) monitor->Proceso = monitor->Detalle = "";
    if (!bien) return false;
    crc = suma;
    if (accion == FCA_Comprueba) return suma == guardado;
    return accion != FCA_Anyade || Pon_al_Final(*this, &suma, 4);
}

bool TStringNomFitx::FileMd5(DString& md5, const char* prefijo, FileCheckAction accion, long long desde,
                             long long hasta) const {
    MD5_CTX ctx;
    MD5Init(&ctx);
    if (prefijo) MD5Update(&ctx, reinterpret_cast<const unsigned char*>(prefijo), std::strlen(prefijo));
    unsigned char guardado[16], suma[16];
    if (!Suma(*this, accion, nullptr, desde, hasta, 16, guardado,
              [&](const unsigned char* p, int n) { MD5Update(&ctx, p, n); }))
        return false;
    MD5Final(suma, &ctx);
    char hex[33];
    for (int i = 0; i < 16; ++i) std::snprintf(hex + 2 * i, 3, "%02X", suma[i]);
    md5 = hex;
    if (accion == FCA_Comprueba) return std::memcmp(suma, guardado, 16) == 0;
    return accion != FCA_Anyade || Pon_al_Final(*this, suma, 16);
}

// The list "signatures.md5" has the lines of the md5sum tool: digest, two blanks, name relative to the list's
// folder.

static const char* const nombre_lista = "signatures.md5";
static std::mutex cerrojo;
static TStringNomFitx lista_actual, carpeta_copia;

static TStringNomFitx Lista_Actual() {
    const std::lock_guard cierre(cerrojo);
    return lista_actual;
}

static void Apunta(const TStringNomFitx& f, const DString& nombre, DString& lineas) {
    DString md5;
    if (f.FileMd5(md5)) lineas << md5 << "  " << nombre << "\n";
}

static void Anyade_Lineas(const DString& lineas) {
    TFicheroZKV f;
    const TStringNomFitx lista = Lista_Actual();
    DString error;
    const bool bien =
        lista.strlen() > 0 &&
        f.Abre(lista, TFicheroZKV::MF_Anyade | TFicheroZKV::MF_Texto | TFicheroZKV::MF_SinBOM, &error) &&
        f.PonTokenBin(lineas.c_str(), lineas.strlen()) && f.CierraEx(true, &error);
    if (!bien) RegistraComun(DString("Signatures not written: ") << error);
}

static std::map<std::string, std::string> Lee_Lista(const TStringNomFitx& carpeta) {
    std::map<std::string, std::string> firmas;
    TFicheroZKV f;
    if (!f.Abre(TStringNomFitx(carpeta) << nombre_lista, TFicheroZKV::MF_Lee | TFicheroZKV::MF_Texto))
        return firmas;
    for (DString linea; f.get_linea_CR(linea);)
        if (linea.strlen() > 34) firmas[linea.SubString(34).c_str()] = linea.SubString(0, 32).c_str();
    return firmas;
}

// The copy has the digest of the list, or that of the source as it is now.
static bool Comprueba(const std::map<std::string, std::string>& firmas, const std::string& clave,
                      const TStringNomFitx& de, const TStringNomFitx& copia, DString& error) {
    DString hallada, origen;
    if (!copia.FileMd5(hallada)) return error << "Can't open file to read " << copia, false;
    const auto it = firmas.find(clave);
    if (it != firmas.end() && hallada.Strcmpi(it->second.c_str()) == 0) return true;
    if (de.FileMd5(origen) && hallada == origen) return true;
    return error << "The copy differs from its source " << copia, false;
}

void TVarnoUtils::Crear_Signatures_File(Nom dir) {
    const TStringNomFitx lista = TStringNomFitx(dir) << nombre_lista;
    TFicheroZKV f;
    DString error;
    if (!f.Abre(lista, TFicheroZKV::MF_Escribe | TFicheroZKV::MF_Texto | TFicheroZKV::MF_SinBOM, &error) ||
        !f.CierraEx(true, &error))
        RegistraComun(DString("Signatures not written: ") << error);
    const std::lock_guard cierre(cerrojo);
    lista_actual = lista;
}

void TVarnoUtils::Add_Item_Signatures_File(Nom f) {
    DString lineas;
    Apunta(f, f.nom_fitx_ext(), lineas);
    Anyade_Lineas(lineas);
}

static bool Tiene_Ext(const TStringNomFitx& f, const char* ext) { return !ext || f.es_extension(ext); }

// The part of a name below the folder `dir`.
static DString Relativo(const TStringNomFitx& dir, const TStringNomFitx& f) {
    return f.c_str() + (TStringNomFitx(dir) << "x").strlen() - 1;
}

static DString Nombre_Carpeta(TStringNomFitx dir) {
    dir.Set_Final_Slash();
    return TStringNomFitx(dir.npath()).nom_fitx_ext();
}

void TVarnoUtils::Add_Item_Signatures_Folder(Nom dir, const char* ext) {
    DString lineas;
    const DString carpeta = Nombre_Carpeta(dir) << "/";
    Recorre_Carpeta(dir, true, true, [&](const TStringNomFitx& f, bool es_carpeta) {
        if (!es_carpeta && Tiene_Ext(f, ext)) Apunta(f, DString(carpeta) << Relativo(dir, f), lineas);
        return false;
    });
    Anyade_Lineas(lineas);
}

bool TVarnoUtils::Check_File_Signature(Nom de, Nom copia, Nom dir_firmas, DString& error) {
    return Comprueba(Lee_Lista(dir_firmas), de.nom_fitx_ext().c_str(), de, copia, error);
}

bool TVarnoUtils::Check_Folder_Signature(Nom de, Nom copia, Nom dir_firmas, DString& error, const char* ext,
                                         int niveles) {
    RegistraComun(DString("Check_Folder_Signature ") << de << " -> " << copia);
    const auto firmas = Lee_Lista(dir_firmas);
    const DString carpeta = niveles > 1 ? Nombre_Carpeta(de) << "/" : DString();
    bool bien = TFitxUtils::Verifica_Existencia_Carpeta(de);
    if (!bien) error << "Unknown path " << de;
    Recorre_Carpeta(de, true, true, [&](const TStringNomFitx& f, bool es_carpeta) {
        const DString nombre = Relativo(de, f);
        if (es_carpeta || !Tiene_Ext(f, ext) || nombre == nombre_lista) return false;
        bien = Comprueba(firmas, (DString(carpeta) << nombre).c_str(), f, TStringNomFitx(copia) << nombre,
                         error);
        return !bien;
    });
    return bien;
}

void TVarnoUtils::Set_Backup_Folder_Base_File(Nom dir) {
    const std::lock_guard cierre(cerrojo);
    carpeta_copia = dir;
}

TStringNomFitx TVarnoUtils::Get_Backup_Folder_Base_File() {
    const std::lock_guard cierre(cerrojo);
    return carpeta_copia;
}
