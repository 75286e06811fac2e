/*
 * Gives out names for temporary files in a locked folder of this run and deletes them again. The
 * folder is made when first asked for; Vacia removes it and gives up the lock, after which the
 * next request makes a new one. BaseFolder and OpenRunFolder expect mutex_ to be held by their
 * caller and don't take it, as a std::mutex can't be locked twice by one thread. The bound
 * functions run under it too, so they must not call back into this object.
 */
#include "files/folders/TGestorArchivosTemporales.h"

#include <algorithm>
#include <filesystem>

#include "base/FolderServices.h"
#include "files/folders/SafePaths.h"

namespace fs = std::filesystem;

// The temporary folder is the user's choice and may hold anything: only names like these are ours to delete.
static constexpr std::string_view kRunPrefix = "varnogps-run-";

TGestorArchivosTemporales GestorArchivosTemporales;

TGestorArchivosTemporales::TGestorArchivosTemporales() = default;
TGestorArchivosTemporales::~TGestorArchivosTemporales() { Vacia(); }
void TGestorArchivosTemporales::DeleteGlobals() { GestorArchivosTemporales.Vacia(); }

void TGestorArchivosTemporales::Bind(Settings settings) {
    const std::lock_guard lock(mutex_);
    settings_ = std::move(settings);
    // Makes the next Nuevo read the counter of the new settings.
    nt = 0;
}

TStringNomFitx TGestorArchivosTemporales::BaseFolder() const {
    TStringNomFitx folder = settings_.folder ? settings_.folder() : TStringNomFitx();
    // An empty or relative folder isn't used; the system's takes its place.
    if (folder.Path_Absoluto()) return folder;
    std::error_code error;
    const fs::path system = fs::temp_directory_path(error);
    return error ? "." : system.c_str();
}

const TStringNomFitx& TGestorArchivosTemporales::OpenRunFolder() {
    std::error_code error;
    // The folder may have been deleted from outside, so the lock alone isn't enough.
    if (lock_ && fs::is_directory(runFolder_.c_str(), error)) return runFolder_;
    std::string folder;
    for (const fs::path& base : {fs::path(BaseFolder().c_str()), fs::temp_directory_path(error)}) {
        fs::create_directories(base, error);
        if ((lock_ = FolderLock::CreatePrivate((base / kRunPrefix).c_str(), folder))) break;
    }
    runFolder_ = (folder + "/").c_str();
    return runFolder_;
}

TStringNomFitx TGestorArchivosTemporales::RunFolder() {
    const std::lock_guard lock(mutex_);
    return OpenRunFolder();
}

TStringNomFitx TGestorArchivosTemporales::Nuevo(const char* extension) {
    const std::lock_guard lock(mutex_);
    // At least 1, because 0 means that the counter hasn't been read.
    if (!nt) nt = settings_.readCounter ? std::max(settings_.readCounter(), 1) : 1;
    const DString suffix = extension && *extension ? PlainFileName(extension) : DString();
    TStringNomFitx name;
    do {
        name.Set_Path_y_Fitx(OpenRunFolder(), DString("TEMP") << nt << "." << suffix);
        // Runs from 1 to INT_MAX and then back to 1, without overflowing or reaching 0.
        nt = nt % INT_MAX + 1;
    } while (FactsOfFile(name).kind != FileFacts::Missing);
    if (settings_.storeCounter) settings_.storeCounter(nt);
    files_.insert(name.c_str());
    return name;
}

TStringNomFitx TGestorArchivosTemporales::Nuevo(const TStringNomFitx& name) {
    const std::lock_guard lock(mutex_);
    TStringNomFitx placed;
    placed.Set_Path_y_Fitx(OpenRunFolder(), PlainFileName(name.View()));
    files_.insert(placed.c_str());
    return placed;
}

void TGestorArchivosTemporales::Fin(const TStringNomFitx& name) {
    const std::lock_guard lock(mutex_);
    std::error_code error;
    // A name that wasn't given out here, or has been ended already, erases nothing, and its file
    // stays.
    if (files_.erase(name.c_str())) fs::remove(name.c_str(), error);
}

void TGestorArchivosTemporales::Vacia() {
    const std::lock_guard lock(mutex_);
    std::error_code error;
    // The lock is released after the deletion, so until then no other run can take the folder for
    // a dead one.
    if (lock_) fs::remove_all(runFolder_.c_str(), error);
    files_.clear();
    lock_.reset();
}

void TGestorArchivosTemporales::RemoveDeadRuns() {
    const std::lock_guard lock(mutex_);
    std::error_code error, ignored;
    // A folder is deleted if its lock can be had, and `dead` holds that lock meanwhile. A failed
    // deletion goes to `ignored` and doesn't end the loop.
    for (fs::directory_iterator entry(BaseFolder().c_str(), error), end; !error && entry != end;
         entry.increment(error))
        if (entry->path().filename().string().starts_with(kRunPrefix))
            if (const auto dead = FolderLock::TryLock(entry->path().c_str()))
                fs::remove_all(entry->path(), ignored);
}
