#pragma once
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"

// An open archive: what it holds, and the bytes of one entry after another.
//
//     if (reader.AbreEntrada(entry, error)) {
//         while ((n = reader.Lee(buf, size)) > 0) ...
//         if (reader.CierraEntrada(error)) ...    // only now it is known to be whole
//     }
class ArchiveReader {
public:
    ArchiveReader();
    ~ArchiveReader();
    ArchiveReader(const ArchiveReader&) = delete;
    ArchiveReader& operator=(const ArchiveReader&) = delete;

    // conocido: the archive's directory when somebody has read it before.
    bool Abre(const TStringNomFitx& file, DString& error,
              std::shared_ptr<const ArchiveDirectory> known = nullptr);
    const std::shared_ptr<const ArchiveDirectory>& Directory() const { return directory_; }

    bool OpenEntry(const ArchiveEntry& entry, DString& error);
    long long Place() const;                // where its bytes stand in the archive; -1: they are compressed
    long long Lee(void* buf, long long n);  // 0 at the end or when the rest is damaged
    bool CloseEntry(DString& error);        // false: not read to its end, or damaged

    // All of it into a new file, which is gone again when something fails.
    bool Extract(const ArchiveEntry& entry, const TStringNomFitx& target, DString& error,
                 TMonitorProc* = nullptr);

private:
    class Inflater;
    bool Fail(DString& error, const char* reason) const;

    TFicheroZKV file_;
    std::shared_ptr<const ArchiveDirectory> directory_;
    std::unique_ptr<Inflater> inflater_;
    ArchiveEntry entry_;
    long long read_ = 0;
    uint32_t crc_ = 0;
};

// A name that nobody has, in the program's temporary folder or, where that isn't set, the system's.
TStringNomFitx TemporaryName();
