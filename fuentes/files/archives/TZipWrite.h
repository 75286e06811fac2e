#pragma once
#include "base/TStringNomFitx.h"

#include <memory>

class TFicheroZKV;
class TMonitorProc;

// Writes a zip file beside its target and moves it over it in CloseCreate; without that
// call the target stays as it was.
//
// The same entries in the same order give the same bytes: all carry the date 1980-01-01,
// and nothing of the machine or the user goes in. An entry name added twice is refused.
class TZipWrite {
public:
    TZipWrite();
    ~TZipWrite();
    TZipWrite(const TZipWrite&) = delete;
    TZipWrite& operator=(const TZipWrite&) = delete;

    bool Create(const TStringNomFitx& target, DString& error);
    bool AddFile(const char* entry, const void* data, int n, DString& error);
    bool AddFile(const char* entry, const TStringNomFitx& file, DString& error, TMonitorProc* = nullptr);
    bool CloseCreate(DString* error = nullptr);

private:
    struct ArchiveWork;
    bool Anyade(const char* entry, TFicheroZKV& source, DString& error, TMonitorProc*);

    std::unique_ptr<ArchiveWork> work_;
};
