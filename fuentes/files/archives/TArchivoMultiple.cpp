/*
 * Writes an archive front to back: header, then the bytes of one entry after another, then an
 * index that tells where they lie. Create comes first; the AddFile calls settle a name and a date
 * and end in Anyade, which cleans the name, copies the bytes with their CRC and notes the entry in
 * work_. The index is held in memory until CloseCreate writes it and puts its position into the
 * header.
 */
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

// Rebuilds the name part by part and changes it only on success. ".\a//b/" becomes "a/b/": "." and
// empty parts go, but the last slash stays, as it marks a folder.
bool CleanEntryName(DString& name) {
    std::string clean;
    const std::string t = name.c_str();
    if (t.empty() || t[0] == '/' || t[0] == '\\' || (t.size() > 1 && t[1] == ':')) return false;
    for (size_t i = 0; i < t.size();) {
        const size_t end = std::min(t.find_first_of("/\\", i), t.size());
        const std::string part = t.substr(i, end - i);
        i = end + 1;
        if (part == "..") return false;
        // Unsigned, so that UTF-8 bytes from 128 up pass.
        for (unsigned char c : part)
            if (c < ' ' || c == 127) return false;
        if (part.empty() || part == ".") continue;
        clean += part;
        if (end < t.size()) clean += '/';
    }
    if (clean.empty()) return false;
    name = DString(clean.c_str(), -1, name.GetCodepage());
    return true;
}

static double Now() {
    TTempsUTC t;
    t.Set_Ahora();
    return t.Segs1970();
}

// place holds positions and not pointers, since the entries move when the vector grows. For the
// same reason the reference from Entry holds only until the next call.
struct TArchivoMultipleWrite::ArchiveWork {
    TFicheroZKV fichero;
    std::vector<ArchiveEntry> entries;
    std::unordered_map<std::string, size_t> place;  // by the name in capitals

    // The entry of that name, new or again.
    ArchiveEntry& Entry(const DString& name) {
        std::string key = name.c_str();
        for (char& c : key)
            if (c >= 'a' && c <= 'z') c -= 32;
        // A new name gets the position that emplace_back fills next. For a known one try_emplace
        // changes nothing and gives the old position, so the caller overwrites that entry.
        const auto [i, isNew] = place.try_emplace(key, entries.size());
        if (isNew) entries.emplace_back();
        return entries[i->second];
    }
};

TArchivoMultipleWrite::TArchivoMultipleWrite() = default;

TArchivoMultipleWrite::~TArchivoMultipleWrite() {
    if (work_) work_->fichero.CierraEx(false);
}

bool TArchivoMultipleWrite::Create(const TStringNomFitx& target, DString& error, int version) {
    if (work_) work_->fichero.CierraEx(false);
    work_ = std::make_unique<ArchiveWork>();
    TFicheroZKV& f = work_->fichero;
    const int mode = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
    if (version != kVersion) error << target << ": unknown archive version " << version;
    if (version != kVersion || !f.Abre(target, mode, &error)) {
        work_ = nullptr;
        return false;
    }
    f.PonTokenBin(kMark, sizeof kMark);
    // With the mark 16 + 4 + 4 + 8 = 32 bytes, kHeader. The position stays 0 until CloseCreate
    // knows it.
    f << version << 0 << 0LL;
    return true;
}

bool TArchivoMultipleWrite::Anyade(DString& name, TFicheroZKV& source, double date, DString& error,
                                   TMonitorProc* monitor) {
    if (!work_) {
        error << "No archive has been created";
        return false;
    }
    // The index keeps the length in a uint16.
    if (!CleanEntryName(name) || name.strlen() > 65535) {
        error << "Bad name for a file in an archive: " << name;
        return false;
    }
    TFicheroZKV& f = work_->fichero;
    const long long start = f.PosActual64(), total = source.FileSize64() - source.PosActual64();
    std::vector<char> block(1 << 18);
    uLong crc = 0;
    long long done = 0;
    while (const long long n = source.ReadUpTo(block.data(), static_cast<long long>(block.size()))) {
        crc = crc32_z(crc, reinterpret_cast<Bytef*>(block.data()), n);
        done += n;
        if (!f.PonTokenBin(block.data(), n) || TMonitorProc::HayStop(monitor)) break;
    }
    if (done != total) {
        error << (TMonitorProc::HayStop(monitor) ? Told("Operation canceled")
                                                 : "Can't copy into the archive: ");
        if (!TMonitorProc::HayStop(monitor)) error << name;
        // The next entry or the index then overwrites the partial copy.
        f.Posicionate64(start);
        return false;
    }
    // Only after the copy, so that a failed one leaves an earlier entry of this name as it was.
    // The bytes of a replaced entry stay in the archive, but the index no longer points to them.
    ArchiveEntry& e = work_->Entry(name);
    e.Nombre = name;
    e.Pos = start;
    e.Tamanyo = total;
    e.Crc32 = static_cast<uint32_t>(crc);
    e.Date = FixedDate >= 0 ? FixedDate : static_cast<long long>(date);
    return true;
}

bool TArchivoMultipleWrite::AddFile(const TStringNomFitx& file, TStringNomFitx& saved, DString& error,
                                    TMonitorProc* monitor, bool) {
    TFicheroZKV source;
    if (!source.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error, monitor)) return false;
    TTemps date;
    TFitxUtils::Obten_Fecha(file, date);
    DString name = saved.strlen() > 0 ? DString(saved) : file.nom_fitx_ext();
    if (!Anyade(name, source, date.Segs1970(), error, monitor)) return false;
    saved = name;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entry, const void* data, int n, TStringNomFitx& saved,
                                    DString& error, TMonitorProc* monitor, bool) {
    TFicheroZKVdatos source(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, data, n);
    DString name = entry;
    if (!Anyade(name, source, Now(), error, monitor)) return false;
    saved = name;
    return true;
}

bool TArchivoMultipleWrite::AddFile(const char* entry, TFicheroZKV& open, const char* folder, DString& error,
                                    TMonitorProc* monitor, bool) {
    DString name = folder;
    if (name.strlen() > 0) name << "/";
    // A folder "a/" gives "a//x" here, which Anyade cleans to "a/x".
    name << entry;
    return Anyade(name, open, Now(), error, monitor);
}

bool TArchivoMultipleWrite::CloseCreate(DString* error) {
    if (!work_) return false;
    // Taken out of work_ first, so the object is empty however this ends, and adding more needs a
    // new Create.
    const std::unique_ptr<ArchiveWork> work = std::move(work_);
    TFicheroZKV& f = work->fichero;
    std::string index;
    // Appends v as it lies in memory, so the casts below set the width of each field.
    auto put = [&index](auto v) { index.append(reinterpret_cast<const char*>(&v), sizeof v); };
    put(static_cast<int32_t>(work->entries.size()));
    for (const ArchiveEntry& e : work->entries) {
        put(static_cast<uint16_t>(e.Nombre.strlen()));
        // With its zero byte. "a.txt" takes 2 + 6 + 8 + 8 + 4 + 8 = 36 bytes, and an index of it
        // alone 4 + 36 + 4 = 44.
        index.append(e.Nombre.c_str(), e.Nombre.strlen() + 1);
        put(static_cast<int64_t>(e.Pos)), put(static_cast<int64_t>(e.Tamanyo)), put(e.Crc32),
            put(static_cast<int64_t>(e.Date));
    }
    put(static_cast<uint32_t>(crc32_z(0, reinterpret_cast<const Bytef*>(index.data()), index.size())));
    const long long pos = f.PosActual64();
    f.PonTokenBin(index.data(), static_cast<long long>(index.size()));
    // A failed copy may have reached further than the index does.
    f.SetEndOfFile();
    // Byte 24, where Create left the 0.
    f.Posicionate64(sizeof kMark + 2 * sizeof(int32_t));
    f << pos;
    return f.CierraEx(true, error);
}
