#include "files/archives/Zip.h"

#include "base/TMonitorProc.h"
#include "files/archives/ArchiveReader.h"
#include "files/archives/TZipWrite.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/DiskPath.h"
#include "files/translations/Told.h"

#include <archive.h>
#include <archive_entry.h>
#include <zlib.h>

#include <cerrno>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

std::shared_ptr<const ArchiveDirectory> ZipDirectory(const TStringNomFitx& zip, DString* error = nullptr) {
    auto directory = vMultipleFiles.Directory(zip, error);
    if (!directory || directory->Kind() == ArchiveDirectory::Tipo::Zip) return directory;
    if (error) *error << zip << ": it is no zip file";
    return nullptr;
}

TStringNomFitx Inside(const char* folder, const char* entry) {
    TStringNomFitx name(folder);
    if (name.strlen() > 0) name.Set_Final_Slash();
    name.Texto() << entry;
    return name;
}

// Whether so many bytes fit on the disk that holds the folder.
bool IsThereRoom(const TStringNomFitx& folder, long long bytes, DString& error) {
    long long kb;
    if (!TFitxUtils::Disk_Free(folder, kb) || bytes >> 10 <= kb) return true;
    error << Told("Not enough free space in") << " " << folder;
    return false;
}

}  // namespace

bool Es_Extension_Zip(const TStringNomFitx& f) {
    return f.es_extension("zip") || f.es_extension("apk") || f.es_extension("kmz");
}

bool TFicheroZKV_zip::Smell(const TStringNomFitx& f) { return Es_Extension_Zip(f.MainFile()); }

bool GetListaZipZSize(const TStringNomFitx& zip, VectorS<DString>& names, VectorS<long long>& sizes) {
    const auto directory = ZipDirectory(zip);
    if (!directory) return false;
    for (const ArchiveEntry& e : directory->Entradas()) {
        names.Anyade(e.Nombre);
        sizes.Anyade(e.Tamanyo);
    }
    return !directory->Entradas().empty();
}

bool GetListaZip(const TStringNomFitx& zip, VectorS<DString>& names) {
    VectorS<long long> sizes;
    return GetListaZipZSize(zip, names, sizes);
}

bool GetListaZipZ(const TStringNomFitx& zip, VectorS<DString>& names) { return GetListaZip(zip, names); }

bool Verifica_ZIP(const TStringNomFitx& zip, TMonitorProc* monitor) {
    DString error;
    ArchiveReader reader;
    const auto directory = ZipDirectory(zip);
    if (!directory || !reader.Abre(zip, error, directory)) return false;
    std::vector<char> block(1 << 18);
    TMonitorProc::Start(monitor, static_cast<int>(directory->Entradas().size()));
    for (const ArchiveEntry& e : directory->Entradas()) {
        if (!reader.OpenEntry(e, error)) return false;
        while (reader.Lee(block.data(), static_cast<long long>(block.size())) > 0)
            if (TMonitorProc::HayStop(monitor)) return false;
        if (!reader.CloseEntry(error)) return false;
        TMonitorProc::Incre(monitor);
    }
    return true;
}

bool Verifica_ZIP_Unzipped(const TStringNomFitx& zip, const char* folder) {
    const auto directory = ZipDirectory(zip);
    if (!directory) return false;
    for (const ArchiveEntry& e : directory->Entradas()) {
        std::error_code ec;
        if (!fs::exists(Inside(folder, e.Nombre).c_str(), ec)) return false;
    }
    return true;
}

bool Desen_ZIP_Monitor(const TStringNomFitx& zip, const char* folder, DString& error, TMonitorProc* monitor,
                       VectorS<DString>* extracted) {
    const auto directory = ZipDirectory(zip, &error);
    ArchiveReader reader;
    if (!directory || !reader.Abre(zip, error, directory)) return false;
    if (directory->BadName().strlen() > 0) {
        error << zip << ": unsafe file name " << directory->BadName();
        return false;
    }
    long long total = 0;
    for (const ArchiveEntry& e : directory->Entradas()) total += e.Tamanyo;
    if (!IsThereRoom(Inside(folder, ""), total, error)) return false;
    if (TMonitorProc::HayStop(monitor)) {
        error << Told("Operation canceled");
        return false;
    }

    TMonitorProc::Start(monitor, static_cast<int>(directory->Entradas().size()));
    for (const ArchiveEntry& e : directory->Entradas()) {
        const TStringNomFitx target = Inside(folder, e.Nombre);
        if (!TFitxUtils::Crea_Carpeta(target, !e.IsFolder())) {
            error << Told("Can't create path") << " " << target;
            return false;
        }
        if (!e.IsFolder()) {
            if (!reader.Extract(e, target, error, monitor)) return false;
            if (extracted) extracted->Anyade(target);
        }
        if (monitor && !monitor->Incre()) {
            error << Told("Operation canceled");
            return false;
        }
    }
    return true;
}

bool Desenzipa(const TStringNomFitx& zip, TStringNomFitx& entry, TStringNomFitx& out, bool first) {
    const auto directory = ZipDirectory(zip);
    if (!directory) return false;
    DString name = entry, error;
    name.Sustituye('\\', '/');
    const ArchiveEntry* found = directory->Busca(name);
    if (!found && first)
        for (const ArchiveEntry& e : directory->Entradas())
            if (!found && !e.IsFolder()) found = &e;
    if (!found || found->IsFolder()) return false;

    const TStringNomFitx saved = found->Nombre;
    TStringNomFitx target = out;
    if (target.strlen() > 0 && std::strchr("/\\", target[target.strlen() - 1]))
        target = Inside(target, saved.nom_fitx_ext());
    ArchiveReader reader;
    if (!reader.Abre(zip, error, directory) || !reader.Extract(*found, target, error)) return false;
    entry = saved;
    out = target;
    return true;
}

bool Enzipa(const TStringNomFitx& zip, const VectorS<TStringNomFitx>& files,
            const VectorS<DString>& entries) {
    TZipWrite writer;
    DString error;
    if (files.Numero() != entries.Numero() || !writer.Create(zip, error)) return false;
    for (int i = 0; i < files.Numero(); ++i)
        if (!writer.AddFile(entries[i], files[i], error)) return false;
    return writer.CloseCreate();
}

bool Enzipa(const TStringNomFitx& zip, const VectorS<DString>& entries,
            const VectorS<TStringNomFitx>& files) {
    return Enzipa(zip, files, entries);
}

bool Enzipa(const TStringNomFitx& zip, const TStringNomFitx& file, const char* entry) {
    VectorS<TStringNomFitx> files;
    VectorS<DString> entries;
    files.Anyade(file);
    entries.Anyade(DString(entry));
    return Enzipa(zip, files, entries);
}

int ExecListaZip(const TStringNomFitx& zip, void* data,
                 void (*f)(void*, const TStringNomFitx&, const char*, int, const unsigned char*)) {
    constexpr long long kMaximum = 999999;
    DString error;
    ArchiveReader reader;
    const auto directory = ZipDirectory(zip);
    if (!directory || !reader.Abre(zip, error, directory)) return 0;
    std::vector<unsigned char> bytes(kMaximum + 1);
    int number = 0;
    for (const ArchiveEntry& e : directory->Entradas()) {
        if (e.IsFolder() || e.Tamanyo > kMaximum || !reader.OpenEntry(e, error)) continue;
        long long n = 0;
        while (const long long more = reader.Lee(&bytes[n], kMaximum - n)) n += more;
        if (!reader.CloseEntry(error)) continue;
        bytes[n] = 0;
        f(data, zip, e.Nombre, static_cast<int>(n), bytes.data());
        ++number;
    }
    return number;
}

bool Smell_StrInZIP(const TStringNomFitx& zip, const char* ext, const char* text) {
    constexpr long long kMaximum = 256000;
    DString error;
    ArchiveReader reader;
    const auto directory = ZipDirectory(zip);
    if (!directory || !reader.Abre(zip, error, directory)) return false;
    std::string bytes(kMaximum, '\0');
    for (const ArchiveEntry& e : directory->Entradas()) {
        if (!TStringNomFitx(e.Nombre).es_extension(ext) || !reader.OpenEntry(e, error)) continue;
        long long n = 0;
        while (const long long more = reader.Lee(&bytes[n], kMaximum - n)) n += more;
        if (std::string_view(bytes.data(), n).find(text) != std::string_view::npos) return true;
    }
    return false;
}

namespace {

// A gzip file, unpacked as it is read. Its last bytes prove it whole.
class GzReader {
public:
    explicit GzReader(const TStringNomFitx& name) : gz_(gzopen(DiskPath(name).c_str(), "rb")) {
        if (gz_) gzbuffer(gz_, 1 << 17);
    }
    ~GzReader() {
        if (gz_) gzclose_r(gz_);
    }
    GzReader(const GzReader&) = delete;
    GzReader& operator=(const GzReader&) = delete;

    bool IsOpen() const { return gz_ && !gzdirect(gz_); }
    int Lee(void* buf, int n) { return gzread(gz_, buf, n); }  // -1: damaged
    long long Spent() const { return gzoffset(gz_); }
    bool Integer() {
        int state;
        gzerror(gz_, &state);
        return state == Z_OK || state == Z_STREAM_END;
    }

private:
    gzFile gz_;
};

}  // namespace

bool Desen_GZ(const TStringNomFitx& gz, const TStringNomFitx& target) {
    GzReader reader(gz);
    TFicheroZKV out;
    if (!reader.IsOpen() || !out.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary)) return false;
    std::vector<char> block(1 << 18);
    int n;
    while ((n = reader.Lee(block.data(), static_cast<int>(block.size()))) > 0 &&
           out.PonTokenBin(block.data(), n)) {
    }
    const bool ok = n == 0 && reader.Integer();
    return out.CierraEx(ok) && ok;
}

bool Desen_TAR(const TStringNomFitx& tar, const char* entry, const TStringNomFitx& target) {
    DString error;
    return vMultipleFiles.Extract(Inside(tar, entry), target, error);
}

bool Desen_TAR_GZ(const TStringNomFitx& tgz, const char* folder, TMonitorProc* monitor) {
    struct Source {
        GzReader gz;
        std::vector<char> block;
    } unzipped{GzReader(tgz), std::vector<char>(1 << 18)};
    std::error_code ec;
    if (!unzipped.gz.IsOpen() || !fs::is_directory(DiskPath(folder), ec)) return false;
    if (TMonitorProc::HayStop(monitor)) return false;

    const std::unique_ptr<archive, int (*)(archive*)> tar(archive_read_new(), archive_read_free);
    archive_read_support_format_tar(tar.get());
    auto read = [](archive* a, void* o, const void** data) -> la_ssize_t {
        Source& source = *static_cast<Source*>(o);
        *data = source.block.data();
        const int n = source.gz.Lee(source.block.data(), static_cast<int>(source.block.size()));
        if (n < 0) archive_set_error(a, EIO, "damaged");
        return n;
    };
    if (archive_read_open(tar.get(), &unzipped, nullptr, read, nullptr) != ARCHIVE_OK) return false;

    const long long total = TFitxUtils::Tamanyo_Archivo_b(tgz);
    TMonitorProc::Start(monitor, 100);
    archive_entry* header;
    int state;
    for (int number = 0;
         (state = archive_read_next_header(tar.get(), &header)) == ARCHIVE_OK || state == ARCHIVE_WARN;
         ++number) {
        const auto type = archive_entry_filetype(header);
        if (archive_entry_hardlink(header) || (type != AE_IFREG && type != AE_IFDIR)) continue;
        const char* saved = archive_entry_pathname(header);
        DString name(saved), error;
        if (name == "." || name == "./") continue;
        if (!CleanEntryName(name) || number > 100000) return false;
        const TStringNomFitx target = Inside(folder, name);
        if (!IsThereRoom(target, archive_entry_size(header), error) ||
            !TFitxUtils::Crea_Carpeta(target, type == AE_IFREG))
            return false;
        if (type == AE_IFDIR) continue;

        TFicheroZKV out;
        if (!out.Abre(target, TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary)) return false;
        const void* data;
        size_t n;
        la_int64_t pos;
        int piece;
        bool ok = true;
        while (ok && (piece = archive_read_data_block(tar.get(), &data, &n, &pos)) == ARCHIVE_OK) {
            ok = out.Posicionate64(pos) && out.PonTokenBin(data, static_cast<long long>(n));
            if (monitor) {
                const int progress =
                    total > 0 ? static_cast<int>(unzipped.gz.Spent() * 100 / total) - monitor->Position : 0;
                ok = monitor->Incre(std::max(progress, 0)) && ok;
            }
        }
        // A sparse file may end in a gap, for which no block comes.
        ok =
            ok && piece == ARCHIVE_EOF && out.Posicionate64(archive_entry_size(header)) && out.SetEndOfFile();
        if (!out.CierraEx(ok) || !ok) return false;
    }
    // What follows the last file must unpack too: only then is the whole archive good.
    int n = 1;
    while (state == ARCHIVE_EOF && n > 0)
        n = unzipped.gz.Lee(unzipped.block.data(), static_cast<int>(unzipped.block.size()));
    return state == ARCHIVE_EOF && n == 0 && unzipped.gz.Integer();
}

TZiperReaderT::TZiperReaderT(const TStringNomFitx& path, bool addZip, bool keepName, const char* folder) {
    ArchiveEntry entry;
    TStringNomFitx name = path;
    if (!vMultipleFiles.Busca(name, zipName, entry)) {
        if (!addZip) return;
        name = path.npath();
        name.Texto() << ".zip/" << path.nom_fitx_ext();
        if (!vMultipleFiles.Busca(name, zipName, entry)) return;
    }
    if (!folder || !*folder || std::strcmp(folder, ".") == 0) {
        folder_ = Inside(TemporaryName(), "");
    } else {
        DString theOnly;
        theOnly.RandomText(10);
        folder_ = Inside(Inside(folder, theOnly), "");
    }
    const TStringNomFitx saved = entry.Nombre;
    nom_fitx = Inside(folder_, saved.nom_fitx_ext());
    if (!keepName) nom_fitx.Set_nom_fitx_sinext("temp");
    DString error;
    abierto = TFitxUtils::Crea_Carpeta(folder_) && vMultipleFiles.Extract(name, nom_fitx, error);
    if (!abierto) nom_fitx = "";
}

TZiperReaderT::~TZiperReaderT() {
    std::error_code ec;
    if (folder_.strlen() > 0) fs::remove_all(folder_.c_str(), ec);
}
