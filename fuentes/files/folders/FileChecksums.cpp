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

static constexpr int kStep = 1 << 18;

// Hands the bytes of [desde, hasta) to `f`. When checking, the last `tail` bytes are the stored checksum and
// go to `saved` instead.
template <class F>
static bool Sum(const TStringNomFitx& nombre, FileCheckAction accion, TMonitorProc* monitor, long long desde,
                long long hasta, int tail, unsigned char* saved, const F& f) {
    TFicheroZKV fichero;
    if (!fichero.Abre(nombre, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, nullptr, monitor)) return false;
    const long long fin = fichero.FileSize64() - (accion == FCA_Check ? tail : 0);
    if (accion == FCA_Check && !fichero.LeeBytesPos(fin, saved, tail)) return false;
    hasta = hasta < 0 ? fin : std::min(hasta, fin);
    if (desde < 0 || desde > hasta || !fichero.Posicionate64(desde)) return false;
    const auto buf = std::make_unique_for_overwrite<unsigned char[]>(kStep);
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, static_cast<int>(std::min<long long>((hasta - desde) / kStep + 1, INT_MAX)));
    while (desde < hasta) {
        const int n = static_cast<int>(std::min<long long>(kStep, hasta - desde));
        if (!fichero.LeeTokenBin(buf.get(), n)) return false;
        f(buf.get(), n);
        desde += n;
        if (monitor && !monitor->Incre()) return false;
    }
    return true;
}

static bool PutAtEnd(const TStringNomFitx& nombre, const void* sum, int n) {
    TFicheroZKV fichero;
    return fichero.Abre(nombre, TFicheroZKV::MF_Append | TFicheroZKV::MF_Binary) &&
           fichero.PonTokenBin(sum, n) && fichero.CierraEx();
}

bool TStringNomFitx::FileCrc32(unsigned& crc, FileCheckAction accion, TMonitorProc* monitor, long long desde,
                               long long hasta) const {
    if (monitor) {
        monitor->Process = accion == FCA_Add     ? "Adding CRC 32"
                           : accion == FCA_Check ? "Checking CRC 32"
                                                 : "Generating CRC 32";
        monitor->Detail = nom_fitx_ext();
    }
    unsigned saved = 0, sum = 0;
    bool ok = Sum(*this, accion, monitor, desde, hasta, 4, reinterpret_cast<unsigned char*>(&saved),
                  [&](const unsigned char* p, int n) { sum = static_cast<unsigned>(crc32(sum, p, n)); });
    if (monitor) monitor->Process = monitor->Detail = "";
    if (!ok) return false;
    crc = sum;
    if (accion == FCA_Check) return sum == saved;
    return accion != FCA_Add || PutAtEnd(*this, &sum, 4);
}

bool TStringNomFitx::FileMd5(DString& md5, const char* prefijo, FileCheckAction accion, long long desde,
                             long long hasta) const {
    MD5_CTX ctx;
    MD5Init(&ctx);
    if (prefijo) MD5Update(&ctx, reinterpret_cast<const unsigned char*>(prefijo), std::strlen(prefijo));
    unsigned char saved[16], sum[16];
    if (!Sum(*this, accion, nullptr, desde, hasta, 16, saved,
             [&](const unsigned char* p, int n) { MD5Update(&ctx, p, n); }))
        return false;
    MD5Final(sum, &ctx);
    char hex[33];
    for (int i = 0; i < 16; ++i) std::snprintf(hex + 2 * i, 3, "%02X", sum[i]);
    md5 = hex;
    if (accion == FCA_Check) return std::memcmp(sum, saved, 16) == 0;
    return accion != FCA_Add || PutAtEnd(*this, sum, 16);
}

// The list "signatures.md5" has the lines of the md5sum tool: digest, two blanks, name relative to the list's
// folder.

static const char* const kListName = "signatures.md5";
static std::mutex lock;
static TStringNomFitx currentList, copyFolder;

static TStringNomFitx CurrentList() {
    const std::lock_guard guard(lock);
    return currentList;
}

static void Note(const TStringNomFitx& f, const DString& nombre, DString& lineas) {
    DString md5;
    if (f.FileMd5(md5)) lineas << md5 << "  " << nombre << "\n";
}

static void AddLines(const DString& lineas) {
    TFicheroZKV f;
    const TStringNomFitx lista = CurrentList();
    DString error;
    const bool ok =
        lista.strlen() > 0 &&
        f.Abre(lista, TFicheroZKV::MF_Append | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom, &error) &&
        f.PonTokenBin(lineas.c_str(), lineas.strlen()) && f.CierraEx(true, &error);
    if (!ok) RegistraComun(DString("Signatures not written: ") << error);
}

static std::map<std::string, std::string> Lee_Lista(const TStringNomFitx& carpeta) {
    std::map<std::string, std::string> signatures;
    TFicheroZKV f;
    if (!f.Abre(TStringNomFitx(carpeta) << kListName, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        return signatures;
    for (DString linea; f.get_linea_CR(linea);)
        if (linea.strlen() > 34) signatures[linea.SubString(34).c_str()] = linea.SubString(0, 32).c_str();
    return signatures;
}

// The copy has the digest of the list, or that of the source as it is now.
static bool Check(const std::map<std::string, std::string>& signatures, const std::string& clave,
                  const TStringNomFitx& de, const TStringNomFitx& copia, DString& error) {
    DString found, origen;
    if (!copia.FileMd5(found)) return error << "Can't open file to read " << copia, false;
    const auto it = signatures.find(clave);
    if (it != signatures.end() && found.Strcmpi(it->second.c_str()) == 0) return true;
    if (de.FileMd5(origen) && found == origen) return true;
    return error << "The copy differs from its source " << copia, false;
}

void TVarnoUtils::Crear_Signatures_File(Nom dir) {
    const TStringNomFitx lista = TStringNomFitx(dir) << kListName;
    TFicheroZKV f;
    DString error;
    if (!f.Abre(lista, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom, &error) ||
        !f.CierraEx(true, &error))
        RegistraComun(DString("Signatures not written: ") << error);
    const std::lock_guard guard(lock);
    currentList = lista;
}

void TVarnoUtils::Add_Item_Signatures_File(Nom f) {
    DString lineas;
    Note(f, f.nom_fitx_ext(), lineas);
    AddLines(lineas);
}

static bool HasExtension(const TStringNomFitx& f, const char* ext) { return !ext || f.es_extension(ext); }

// The part of a name below the folder `dir`.
static DString Relative(const TStringNomFitx& dir, const TStringNomFitx& f) {
    return f.c_str() + (TStringNomFitx(dir) << "x").strlen() - 1;
}

static DString FolderName(TStringNomFitx dir) {
    dir.Set_Final_Slash();
    return TStringNomFitx(dir.npath()).nom_fitx_ext();
}

void TVarnoUtils::Add_Item_Signatures_Folder(Nom dir, const char* ext) {
    DString lineas;
    const DString carpeta = FolderName(dir) << "/";
    WalkFolder(dir, true, true, [&](const TStringNomFitx& f, bool isFolder) {
        if (!isFolder && HasExtension(f, ext)) Note(f, DString(carpeta) << Relative(dir, f), lineas);
        return false;
    });
    AddLines(lineas);
}

bool TVarnoUtils::Check_File_Signature(Nom de, Nom copia, Nom signaturesFolder, DString& error) {
    return Check(Lee_Lista(signaturesFolder), de.nom_fitx_ext().c_str(), de, copia, error);
}

bool TVarnoUtils::Check_Folder_Signature(Nom de, Nom copia, Nom signaturesFolder, DString& error,
                                         const char* ext, int niveles) {
    RegistraComun(DString("Check_Folder_Signature ") << de << " -> " << copia);
    const auto signatures = Lee_Lista(signaturesFolder);
    const DString carpeta = niveles > 1 ? FolderName(de) << "/" : DString();
    bool ok = TFitxUtils::Verifica_Existencia_Carpeta(de);
    if (!ok) error << "Unknown path " << de;
    WalkFolder(de, true, true, [&](const TStringNomFitx& f, bool isFolder) {
        const DString nombre = Relative(de, f);
        if (isFolder || !HasExtension(f, ext) || nombre == kListName) return false;
        ok = Check(signatures, (DString(carpeta) << nombre).c_str(), f, TStringNomFitx(copia) << nombre,
                   error);
        return !ok;
    });
    return ok;
}

void TVarnoUtils::Set_Backup_Folder_Base_File(Nom dir) {
    const std::lock_guard guard(lock);
    copyFolder = dir;
}

TStringNomFitx TVarnoUtils::Get_Backup_Folder_Base_File() {
    const std::lock_guard guard(lock);
    return copyFolder;
}
