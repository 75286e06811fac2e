#pragma once
#include "base/TStringNomFitx.h"

#include <cstdint>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

class ArchiveReader;
class TFicheroZKV;
class ByteSource;
class TMonitorProc;

// Archives: many files in one. Zip, plain tar, and the program's own multi-file archive,
// whose entries are stored as they are, so that a reader can work inside the archive.
//
// Entry names are relative, with "/", and unique without ASCII case.

// Writes a multi-file archive beside its target and moves it over it in CloseCreate;
// without that call the target stays as it was.
class TArchivoMultipleWrite {
public:
    TArchivoMultipleWrite();
    ~TArchivoMultipleWrite();
    TArchivoMultipleWrite(const TArchivoMultipleWrite&) = delete;
    TArchivoMultipleWrite& operator=(const TArchivoMultipleWrite&) = delete;

    bool Create(const TStringNomFitx& target, DString& error, int version = 1);

    // saved: the entry name wanted, or empty for the file's name and extension; then the
    // name stored. folder, when not empty, stands before the name. A name added twice
    // replaces the first. The bool has no effect.
    bool AddFile(const TStringNomFitx& file, TStringNomFitx& saved, DString& error, TMonitorProc* = nullptr,
                 bool = false);
    bool AddFile(const char* entry, const void* data, int n, TStringNomFitx& saved, DString& error,
                 TMonitorProc* = nullptr, bool = false);
    bool AddFile(const char* entry, TFicheroZKV& open, const char* folder, DString& error,
                 TMonitorProc* = nullptr, bool = false);  // from its position to its end

    bool CloseCreate(DString* error = nullptr);

    // Entries get this time instead of their files' own (seconds since 1970, UTC; -1: none):
    // the same content then makes the same archive.
    long long FixedDate = -1;

private:
    struct ArchiveWork;
    bool Anyade(DString& name, TFicheroZKV& source, double date, DString& error, TMonitorProc*);

    std::unique_ptr<ArchiveWork> work_;
};

// Makes an entry name safe: "\" becomes "/", "./" goes. False for names that are empty,
// absolute, climb out of the folder or hold control characters.
bool CleanEntryName(DString& name);

struct ArchiveEntry {
    DString Nombre;                        // as stored, with "/"; a folder's ends in "/"
    long long Pos = -1;                    // where its bytes stand in the archive; -1 in a zip
    long long Tamanyo = 0;                 // unpacked
    long long Date = 0;                    // seconds since 1970, UTC
    uint32_t Crc32 = 0;                    // 0 in a tar file, which has none
    long long Header = 0, Compressed = 0;  // in a zip: where its own header stands, its packed size
    bool IsFolder() const;
};

// What an archive holds. Never changes once it is read, so all threads may share it.
class ArchiveDirectory {
public:
    enum class Tipo { Multiple, Zip, Tar };

    // The entry of that name: exactly, else without case; null when none.
    const ArchiveEntry* Busca(const char* name) const;
    const std::vector<ArchiveEntry>& Entradas() const { return entries_; }  // in archive order
    // The first entry that was left out because its name isn't safe, or "".
    const DString& BadName() const { return bad_; }
    Tipo Kind() const { return kind_; }

private:
    friend class DirectoryReader;
    void Index();

    Tipo kind_ = Tipo::Zip;
    std::vector<ArchiveEntry> entries_;
    std::vector<uint32_t> order_;  // by name without case
    DString bad_;
};

// Finds files inside archives, for any thread. Keeps the directories of the last 16 archives
// by name, size and date, so that hundreds of icons of one archive cost one reading.
//
// In all names "A/E", "A\E", "A!E" and "A!/E" mean the entry E of the archive A.
class TMultipleFiles {
public:
    bool Activo() const;  // any archive known

    // False when the name leads into no archive or the archive has no such entry.
    bool Busca(const TStringNomFitx& name, TStringNomFitx& file, ArchiveEntry& entry);

    // The archive's part of a name that leads into one, and the rest; also for entries that
    // don't exist and for the archive's own folders.
    bool Separate(const TStringNomFitx& name, TStringNomFitx& file, DString& rest);

    // The bytes of an entry, unpacked and checked; null with the reason.
    std::unique_ptr<ByteSource> Abre(const TStringNomFitx& name, DString& error, TMonitorProc* = nullptr);

    // Copies an entry into a file, checked, and gone again when something fails.
    bool Extract(const TStringNomFitx& name, const TStringNomFitx& target, DString& error,
                 TMonitorProc* = nullptr);

    // Null with a reason when it is no archive or a damaged one.
    std::shared_ptr<const ArchiveDirectory> Directory(const TStringNomFitx& file, DString* error = nullptr);

    void Vacia();

private:
    struct Known {
        std::string path;
        long long tamanyo, fecha;
        std::shared_ptr<const ArchiveDirectory> directory;
    };
    bool OpenReader(const TStringNomFitx& name, ArchiveReader&, TStringNomFitx& file, ArchiveEntry&,
                    DString& error);

    mutable std::mutex lock_;
    std::list<Known> known_;  // the last used first
};
extern TMultipleFiles vMultipleFiles;
