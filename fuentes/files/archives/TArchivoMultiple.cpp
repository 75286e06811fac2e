#include "files/archives/TArchivoMultiple.h"

#include "base/TMonitorProc.h"
#include "base/TTemps.h"
#include "files/TFicheroZKV.h"
#include "files/archives/MultiFileFormat.h"
#include "files/folders/TFitxUtils.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/Told.h"

#include <zlib.h>

#include <unordered_map>

using namespace MultiFileFormat;

bool CleanEntryName(DString& nombre) {
    std::string clean;
    const std::string t = nombre.c_str();
    if (t.empty() || t[0] == '/' || t[0] == '\\' || (t.size() > 1 && t[1] == ':')) return false;
    for (size_t i = 0; i < t.size();) {
        const size_t fin = std::min(t.find_first_of("/\\", i), t.size());
        const std::string part = t.substr(i, fin - i);
        i = fin + 1;
        if (part == "..") return false;
        for (unsigned char c : part)
            if (c < ' ' || c == 127) return false;
        if (part.empty() || part == ".") continue;
        clean += part;
        if (fin < t.size()) clean += '/';
    }
    if (clean.empty()) return false;
    nombre = DString(clean.c_str(), -1, nombre.GetCodepage());
    return true;
}

static double Now() {
    TTempsUTC t;
    t.Set_Ahora();
    return t.Segs1970();
}

struct TArchivoMultipleWrite::ArchiveWork {
    TFicheroZKV fichero;
    std::vector<ArchiveEntry> entries;
    std::unordered_map<std::string, size_t> place;  // by the name in capitals

    // The entry of that name, new or again.
    ArchiveEntry& Entry(const DString& nombre) {
        std::string clave = nombre.c_str();
        for (char& c : clave)
            if (c >= 'a' && c <= 'z') c -= 32;
        const auto [i, nueva] = place.try_emplace(clave, entries.size());
        if (nueva) entries.emplace_back();
        return entries[i->second];
    }
};

TArchivoMultipleWrite::TArchivoMultipleWrite() = default;

TArchivoMultipleWrite::~TArchivoMultipleWrite() {
    if (work_) work_->fichero.CierraEx(false);
}

bool TArchivoMultipleWrite::Create(const TStringNomFitx& destino, DString& error, int version) {
    if (work_) work_->fichero.CierraEx(false);
    work_ = std::make_unique<ArchiveWork>();
    TFicheroZKV& f = work_->fichero;
    const int modo = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
    if (version != kVersion) error << destino << ": unknown archive version " << version;
    if (version != kVersion || !f.Abre(destino, modo, &error)) {
        work_ = nullptr;
        return false;
    }
    f.PonTokenBin(kMark, sizeof kMark);
    f << version << 0 << 0LL;
    return true;
}

bool TArchivoMultipleWrite::Anyade(DString& nombre, TFicheroZKV& origen, double fecha, DString& error,
                                   TMonitorProc* monitor) {
    if (!work_) {
        error << "No archive has been created";
        return false;
    }
    if (!CleanEntryName(nombre) || nombre.strlen() > 65535) {
        error << "Bad name for a file in an archive: " << nombre;
        return false;
    }
    TFicheroZKV& f = work_->fichero;
    const long long inicio = f.PosActual64(), total = origen.FileSize64() - origen.PosActual64();
    std::vector<char> bloque(1 << 18);
    uLong crc = 0;
    long long done = 0;
    while (const long long n = origen.ReadUpTo(bloque.data(), static_cast<long long>(bloque.size()))) {
        crc = crc32_z(crc, reinterpret_cast<Bytef*>(bloque.data()), n);
        done += n;
        if (!f.PonTokenBin(bloque.data(), n) || TMonitorProc::HayStop(monitor)) break;
    }
    if (done != total) {
        error << (TMonitorProc::HayStop(monitor) ? Told("Operation canceled")
                                                 : "Can't copy into the archive: ");
        if (!TMonitorProc::HayStop(monitor)) error << nombre;
        f.Posicionate64(inicio);
        return false;
    }
    ArchiveEntry& e = work_->Entry(nombre);
    e.Nombre = nombre;
    e.Pos = inicio;
    e.Tamanyo = total;
    e.Crc32 = static_cast<uint32_t>(crc);
    e.Date = FixedDate >= 0 ? FixedDate : static_cast<long long>(fecha);
    return true;
}

bool TArchivoMultipleWrite::AddFile(const TStringNomFitx& fichero, TStringNomFitx& saved, DString& error,
                                    TMonitorProc* monitor, bool) {
    TFicheroZKV origen;
    if (!origen.Abre(fichero, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error, monitor)) return false;
    TTemps fecha;
    TFitxUtils::Obten_Fecha(fichero, fecha);
    DString nombre = saved.strlen() > 0 ? DString(saved) : fichero.nom_fitx_ext();
    if (!Anyade(nombre, origen, fecha.Segs1970(), error, monitor)) return false;
    saved = nombre;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entry, const void* datos, int n, TStringNomFitx& saved,
                                    DString& error, TMonitorProc* monitor, bool) {
    TFicheroZKVdatos origen(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, datos, n);
    DString nombre = entry;
    if (!Anyade(nombre, origen, Now(), error, monitor)) return false;
    saved = nombre;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entry, TFicheroZKV& abierto, const char* carpeta,
                                    DString& error, TMonitorProc* monitor, bool) {
    DString nombre = carpeta;
    if (nombre.strlen() > 0) nombre << "/";
    nombre << entry;
    return Anyade(nombre, abierto, Now(), error, monitor);
}

bool TArchivoMultipleWrite::CloseCreate(DString* error) {
    if (!work_) return false;
    const std::unique_ptr<ArchiveWork> work = std::move(work_);
    TFicheroZKV& f = work->fichero;
    std::string indice;
    auto put = [&indice](auto v) { indice.append(reinterpret_cast<const char*>(&v), sizeof v); };
    put(static_cast<int32_t>(work->entries.size()));
    for (const ArchiveEntry& e : work->entries) {
        put(static_cast<uint16_t>(e.Nombre.strlen()));
        indice.append(e.Nombre.c_str(), e.Nombre.strlen() + 1);
        put(static_cast<int64_t>(e.Pos)), put(static_cast<int64_t>(e.Tamanyo)), put(e.Crc32),
            put(static_cast<int64_t>(e.Date));
    }
    put(static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(indice.data()), indice.size())));
    const long long pos = f.PosActual64();
    f.PonTokenBin(indice.data(), static_cast<long long>(indice.size()));
    f.SetEndOfFile();
    f.Posicionate64(sizeof kMark + 2 * sizeof(int32_t));
    f << pos;
    return f.CierraEx(true, error);
}
