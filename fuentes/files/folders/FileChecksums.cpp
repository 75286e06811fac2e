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

// Hands the bytes of [from, end) to `f`. When checking, the last `tail` bytes are the stored checksum and
// go to `saved` instead.
template <class F>
static bool Sum(const TStringNomFitx& name, FileCheckAction action, TMonitorProc* monitor, long long from,
                long long end, int tail, unsigned char* saved, const F& f) {
    TFicheroZKV file;
    if (!file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, nullptr, monitor)) return false;
    const long long last = file.FileSize64() - (action == FCA_Check ? tail : 0);
    if (action == FCA_Check && !file.LeeBytesPos(last, saved, tail)) return false;
    end = end < 0 ? last : std::min(end, last);
    if (from < 0 || from > end || !file.Posicionate64(from)) return false;
    const auto buf = std::make_unique_for_overwrite<unsigned char[]>(kStep);
    if (TMonitorProc::HayStop(monitor)) return false;
    TMonitorProc::Start(monitor, static_cast<int>(std::min<long long>((end - from) / kStep + 1, INT_MAX)));
    while (from < end) {
        const int n = static_cast<int>(std::min<long long>(kStep, end - from));
        if (!file.LeeTokenBin(buf.get(), n)) return false;
        f(buf.get(), n);
        from += n;
        if (monitor && !monitor->Incre()) return false;
    }
    return true;
}

static bool PutAtEnd(const TStringNomFitx& name, const void* sum, int n) {
    TFicheroZKV file;
    return file.Abre(name, TFicheroZKV::MF_Append | TFicheroZKV::MF_Binary) && file.PonTokenBin(sum, n) &&
           file.CierraEx();
}

bool TStringNomFitx::FileCrc32(unsigned& crc, FileCheckAction action, TMonitorProc* monitor, long long from,
                               long long end) const {
    if (monitor) {
        monitor->Process = action == FCA_Add     ? "Adding CRC 32"
                           : action == FCA_Check ? "Checking CRC 32"
                                                 : "Generating CRC 32";
        monitor->Detail = nom_fitx_ext();
    }
    unsigned saved = 0, sum = 0;
    bool ok = Sum(*this, action, monitor, from, end, 4, reinterpret_cast<unsigned char*>(&saved),
                  [&](const unsigned char* p, int n) { sum = static_cast<unsigned>(crc32(sum, p, n)); });
    if (monitor) monitor->Process = monitor->Detail = "";
    if (!ok) return false;
    crc = sum;
    if (action == FCA_Check) return sum == saved;
    return action != FCA_Add || PutAtEnd(*this, &sum, 4);
}

bool TStringNomFitx::FileMd5(DString& md5, const char* prefix, FileCheckAction action, long long from,
                             long long end) const {
    MD5_CTX ctx;
    MD5Init(&ctx);
    if (prefix) MD5Update(&ctx, reinterpret_cast<const unsigned char*>(prefix), std::strlen(prefix));
    unsigned char saved[16], sum[16];
    if (!Sum(*this, action, nullptr, from, end, 16, saved,
             [&](const unsigned char* p, int n) { MD5Update(&ctx, p, n); }))
        return false;
    MD5Final(sum, &ctx);
    char hex[33];
    for (int i = 0; i < 16; ++i) std::snprintf(hex + 2 * i, 3, "%02X", sum[i]);
    md5 = hex;
    if (action == FCA_Check) return std::memcmp(sum, saved, 16) == 0;
    return action != FCA_Add || PutAtEnd(*this, sum, 16);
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

static void Note(const TStringNomFitx& f, const DString& name, DString& lines) {
    DString md5;
    if (f.FileMd5(md5)) lines << md5 << "  " << name << "\n";
}

static void AddLines(const DString& lines) {
    TFicheroZKV f;
    const TStringNomFitx list = CurrentList();
    DString error;
    const bool ok =
        list.strlen() > 0 &&
        f.Abre(list, TFicheroZKV::MF_Append | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom, &error) &&
        f.PonTokenBin(lines.c_str(), lines.strlen()) && f.CierraEx(true, &error);
    if (!ok) RegistraComun(DString("Signatures not written: ") << error);
}

static std::map<std::string, std::string> Lee_Lista(const TStringNomFitx& folder) {
    std::map<std::string, std::string> signatures;
    TFicheroZKV f;
    if (!f.Abre(TStringNomFitx(folder) << kListName, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text))
        return signatures;
    for (DString line; f.get_linea_CR(line);)
        if (line.strlen() > 34) signatures[line.SubString(34).c_str()] = line.SubString(0, 32).c_str();
    return signatures;
}

// The copy has the digest of the list, or that of the source as it is now.
static bool Check(const std::map<std::string, std::string>& signatures, const std::string& key,
                  const TStringNomFitx& from, const TStringNomFitx& copy, DString& error) {
    DString found, source;
    if (!copy.FileMd5(found)) return error << "Can't open file to read " << copy, false;
    const auto it = signatures.find(key);
    if (it != signatures.end() && found.Strcmpi(it->second.c_str()) == 0) return true;
    if (from.FileMd5(source) && found == source) return true;
    return error << "The copy differs from its source " << copy, false;
}

void TVarnoUtils::Crear_Signatures_File(Nom dir) {
    const TStringNomFitx list = TStringNomFitx(dir) << kListName;
    TFicheroZKV f;
    DString error;
    if (!f.Abre(list, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text | TFicheroZKV::MF_WithoutBom, &error) ||
        !f.CierraEx(true, &error))
        RegistraComun(DString("Signatures not written: ") << error);
    const std::lock_guard guard(lock);
    currentList = list;
}

void TVarnoUtils::Add_Item_Signatures_File(Nom f) {
    DString lines;
    Note(f, f.nom_fitx_ext(), lines);
    AddLines(lines);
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
    DString lines;
    const DString folder = FolderName(dir) << "/";
    WalkFolder(dir, true, true, [&](const TStringNomFitx& f, bool isFolder) {
        if (!isFolder && HasExtension(f, ext)) Note(f, DString(folder) << Relative(dir, f), lines);
        return false;
    });
    AddLines(lines);
}

bool TVarnoUtils::Check_File_Signature(Nom from, Nom copy, Nom signaturesFolder, DString& error) {
    return Check(Lee_Lista(signaturesFolder), from.nom_fitx_ext().c_str(), from, copy, error);
}

bool TVarnoUtils::Check_Folder_Signature(Nom from, Nom copy, Nom signaturesFolder, DString& error,
                                         const char* ext, int levels) {
    RegistraComun(DString("Check_Folder_Signature ") << from << " -> " << copy);
    const auto signatures = Lee_Lista(signaturesFolder);
    const DString folder = levels > 1 ? FolderName(from) << "/" : DString();
    bool ok = TFitxUtils::Verifica_Existencia_Carpeta(from);
    if (!ok) error << "Unknown path " << from;
    WalkFolder(from, true, true, [&](const TStringNomFitx& f, bool isFolder) {
        const DString name = Relative(from, f);
        if (isFolder || !HasExtension(f, ext) || name == kListName) return false;
        ok = Check(signatures, (DString(folder) << name).c_str(), f, TStringNomFitx(copy) << name, error);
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
