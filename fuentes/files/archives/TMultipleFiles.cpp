#include "files/archives/ArchiveReader.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/io/ByteSources.h"
#include "files/io/DiskPath.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

// Other globals open files before main begins.
__attribute__((init_priority(200))) TMultipleFiles vMultipleFiles;

namespace {

constexpr size_t kMaxKnown = 16;
constexpr long long kMaxInMemory = 1 << 26;

// A part of a file.
class PieceSource : public ByteSource {
public:
    PieceSource(std::unique_ptr<ByteSource> todo, long long pos, long long tamanyo)
        : whole_(std::move(todo)), pos_(pos), size_(tamanyo) {}

    long long Tamanyo() override { return size_; }
    long long Lee(long long pos, void* buf, long long n) override {
        n = std::min(n, size_ - pos);
        return n > 0 ? whole_->Lee(pos_ + pos, buf, n) : 0;
    }

private:
    const std::unique_ptr<ByteSource> whole_;
    const long long pos_, size_;
};

std::unique_ptr<ByteSource> Piece(const TStringNomFitx& fichero, long long pos, long long tamanyo,
                                  DString& error) {
    int reason = 0;
    auto todo = OpenDiskSource(DiskPath(fichero), TFicheroZKV::MF_Read, reason);
    if (todo) return std::make_unique<PieceSource>(std::move(todo), pos, tamanyo);
    error << fichero << ": " << std::strerror(reason);
    return nullptr;
}

// By its first bytes; whether it is whole shows when it is read.
bool IsArchive(const std::string& ruta) {
    int reason;
    char inicio[262] = {};
    const auto fuente = OpenDiskSource(ruta, TFicheroZKV::MF_Read, reason);
    return fuente && fuente->Lee(0, inicio, sizeof inicio) > 0 &&
           (std::string_view(inicio, 4) == "PK\3\4" || std::string_view(inicio, 4) == "PK\5\6" ||
            std::string_view(inicio, 14) == "VarnoGPS.MULTI" || std::string_view(inicio + 257, 5) == "ustar");
}

}  // namespace

bool TMultipleFiles::Activo() const {
    std::lock_guard cierre(lock_);
    return !known_.empty();
}

void TMultipleFiles::Vacia() {
    std::lock_guard cierre(lock_);
    known_.clear();
}

bool TMultipleFiles::Separate(const TStringNomFitx& nombre, TStringNomFitx& archivo, DString& rest) {
    const std::string todo = nombre.c_str();
    // From the right, to the first part that exists: all before a folder are folders.
    for (size_t i = todo.find_last_of("/\\!"); i != todo.npos && i > 0;
         i = todo.find_last_of("/\\!", i - 1)) {
        const std::string ruta = DiskPath(todo.substr(0, i).c_str());
        std::error_code ec;
        const fs::file_type tipo = fs::status(ruta, ec).type();
        if (tipo == fs::file_type::not_found || tipo == fs::file_type::none) continue;
        if (tipo != fs::file_type::regular || !IsArchive(ruta)) return false;
        std::string entrada = todo.substr(i + 1);
        std::replace(entrada.begin(), entrada.end(), '\\', '/');
        entrada.erase(0, entrada.find_first_not_of('/'));
        archivo = ruta.c_str();
        rest = entrada.c_str();
        return true;
    }
    return false;
}

std::shared_ptr<const ArchiveDirectory> TMultipleFiles::Directory(const TStringNomFitx& archivo,
                                                                  DString* error) {
    const std::string ruta = DiskPath(archivo);
    std::error_code ec;
    const long long tamanyo = static_cast<long long>(fs::file_size(ruta, ec));
    const long long fecha = ec ? 0 : fs::last_write_time(ruta, ec).time_since_epoch().count();
    std::lock_guard cierre(lock_);
    auto i = std::find_if(known_.begin(), known_.end(), [&](const Known& c) { return c.ruta == ruta; });
    if (i != known_.end() && !ec && i->tamanyo == tamanyo && i->fecha == fecha) {
        known_.splice(known_.begin(), known_, i);
        return known_.front().directory;
    }
    if (i != known_.end()) known_.erase(i);

    ArchiveReader reader;
    DString reason;
    if (!reader.Abre(ruta.c_str(), reason)) {
        if (error) *error << reason;
        return nullptr;
    }
    known_.push_front({ruta, tamanyo, fecha, reader.Directory()});
    if (known_.size() > kMaxKnown) known_.pop_back();
    return reader.Directory();
}

bool TMultipleFiles::Busca(const TStringNomFitx& nombre, TStringNomFitx& archivo, ArchiveEntry& entrada) {
    TStringNomFitx donde;
    DString rest;
    if (!Separate(nombre, donde, rest)) return false;
    const auto directory = Directory(donde);
    const ArchiveEntry* found = directory ? directory->Busca(rest) : nullptr;
    if (!found) return false;
    archivo = donde;
    entrada = *found;
    return true;
}

bool TMultipleFiles::OpenReader(const TStringNomFitx& nombre, ArchiveReader& reader, TStringNomFitx& archivo,
                                ArchiveEntry& entrada, DString& error) {
    DString rest;
    if (!Separate(nombre, archivo, rest)) {
        error << nombre << ": no such file in an archive";
        return false;
    }
    const auto directory = Directory(archivo, &error);
    if (!directory) return false;
    const ArchiveEntry* found = directory->Busca(rest);
    if (!found || found->IsFolder()) {
        error << archivo << " has no file " << rest;
        return false;
    }
    entrada = *found;
    return reader.Abre(archivo, error, directory);
}

std::unique_ptr<ByteSource> TMultipleFiles::Abre(const TStringNomFitx& nombre, DString& error,
                                                 TMonitorProc* monitor) {
    ArchiveReader reader;
    TStringNomFitx archivo;
    ArchiveEntry e;
    if (!OpenReader(nombre, reader, archivo, e, error)) return nullptr;
    if (e.Pos >= 0) return Piece(archivo, e.Pos, e.Tamanyo, error);

    if (e.Tamanyo <= kMaxInMemory) {
        if (!reader.OpenEntry(e, error)) return nullptr;
        FileBuffer bytes(new unsigned char[e.Tamanyo + 1]);
        for (long long done = 0, n; (n = reader.Lee(&bytes[done], e.Tamanyo - done)) > 0;) done += n;
        if (!reader.CloseEntry(error)) return nullptr;
        return std::make_unique<MemorySource>(std::move(bytes), e.Tamanyo);
    }

    if (!reader.OpenEntry(e, error)) return nullptr;
    if (const long long place = reader.Place(); place >= 0) return Piece(archivo, place, e.Tamanyo, error);
    const TStringNomFitx temporal = TemporaryName();
    if (!reader.Extract(e, temporal, error, monitor)) return nullptr;
    auto fuente = Piece(temporal, 0, e.Tamanyo, error);
    std::error_code ec;
    fs::remove(temporal.c_str(), ec);  // the open file stays until it is closed
    return fuente;
}

bool TMultipleFiles::Extract(const TStringNomFitx& nombre, const TStringNomFitx& destino, DString& error,
                             TMonitorProc* monitor) {
    ArchiveReader reader;
    TStringNomFitx archivo;
    ArchiveEntry entrada;
    return OpenReader(nombre, reader, archivo, entrada, error) &&
           reader.Extract(entrada, destino, error, monitor);
}
