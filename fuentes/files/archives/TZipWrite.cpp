#include "files/archives/TZipWrite.h"

#include "base/TMonitorProc.h"
#include "files/TFicheroZKV.h"
#include "files/archives/TArchivoMultiple.h"
#include "files/archives/ZipCallbacks.h"
#include "files/io/TFicheroZKVdatos.h"
#include "files/translations/Told.h"

#include <minizip/zip.h>
#include <zlib.h>

#include <climits>
#include <unordered_set>

struct TZipWrite::ArchiveWork {
    TFicheroZKV fichero;
    zipFile zip = nullptr;
    std::unordered_set<std::string> names;
    bool failure = false;

    ~ArchiveWork() {
        if (zip) zipClose(zip, nullptr);
        fichero.CierraEx(false);
    }
};

TZipWrite::TZipWrite() = default;
TZipWrite::~TZipWrite() = default;

bool TZipWrite::Create(const TStringNomFitx& target, DString& error) {
    work_ = std::make_unique<ArchiveWork>();
    const int mode = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
    if (work_->fichero.Abre(target, mode, &error)) {
        zlib_filefunc64_def functions = ZipFunctions(work_->fichero);
        work_->zip = zipOpen2_64("", APPEND_STATUS_CREATE, nullptr, &functions);
        if (work_->zip) return true;
        error << "Can't create " << target;
    }
    work_ = nullptr;
    return false;
}

bool TZipWrite::AddFile(const char* entry, const TStringNomFitx& file, DString& error,
                        TMonitorProc* monitor) {
    TFicheroZKV source;
    return source.Abre(file, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, &error, monitor) &&
           Anyade(entry, source, error, monitor);
}

bool TZipWrite::AddFile(const char* entry, const void* data, int n, DString& error) {
    TFicheroZKVdatos source(TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary, data, n);
    return Anyade(entry, source, error, nullptr);
}

bool TZipWrite::Anyade(const char* entry, TFicheroZKV& source, DString& error, TMonitorProc* monitor) {
    if (!work_ || work_->failure) {
        error << "No archive has been created";
        return false;
    }
    DString name = entry;
    name.ChangeCodepage(65001);
    if (!CleanEntryName(name) || !work_->names.insert(name.c_str()).second) {
        error << "Bad name for a file in an archive, or given twice: " << name;
        return false;
    }
    zip_fileinfo info{};
    info.dosDate = 1 << 21 | 1 << 16;   // 1980-01-01
    info.external_fa = 0100644u << 16;  // a file that everybody may read
    constexpr uLong kMadeOn = 3 << 8 | 20, kUtf8Name = 1 << 11;
    const bool isHuge = source.FileSize64() >= UINT_MAX;
    bool ok = zipOpenNewFileInZip4_64(work_->zip, name, &info, nullptr, 0, nullptr, 0, nullptr, Z_DEFLATED,
                                      Z_DEFAULT_COMPRESSION, 0, -MAX_WBITS, DEF_MEM_LEVEL, Z_DEFAULT_STRATEGY,
                                      nullptr, 0, kMadeOn, kUtf8Name, isHuge) == ZIP_OK;
    const long long total = source.FileSize64() - source.PosActual64();
    long long done = 0;
    std::vector<char> block(1 << 18);
    while (ok) {
        const long long n = source.ReadUpTo(block.data(), static_cast<long long>(block.size()));
        if (n == 0) break;
        done += n;
        ok = zipWriteInFileInZip(work_->zip, block.data(), static_cast<unsigned>(n)) == ZIP_OK &&
             !TMonitorProc::HayStop(monitor);
    }
    ok = zipCloseFileInZip(work_->zip) == ZIP_OK && ok && done == total;
    if (ok) return true;
    // What is half written can't be taken back.
    work_->failure = true;
    if (TMonitorProc::HayStop(monitor))
        error << Told("Operation canceled");
    else
        error << "Can't copy into the archive: " << name;
    return false;
}

bool TZipWrite::CloseCreate(DString* error) {
    if (!work_) return false;
    const std::unique_ptr<ArchiveWork> work = std::move(work_);
    if (zipClose(std::exchange(work->zip, nullptr), nullptr) != ZIP_OK) work->failure = true;
    if (!work->failure) return work->fichero.CierraEx(true, error);
    if (error) *error << "Can't write " << work->fichero.Nombre();
    return false;
}
