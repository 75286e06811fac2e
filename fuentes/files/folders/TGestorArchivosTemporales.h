#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_set>

#include "base/TStringNomFitx.h"

class FolderLock;

// Names for temporary files, which are deleted when they are ended, and at the latest when the program ends.
//
// They lie in a folder of this run's own, below the temporary folder, that only the user can enter. The run
// holds a lock on it; folders whose lock nobody holds are left from a crash. Any thread may call.
class TGestorArchivosTemporales {
public:
    TGestorArchivosTemporales();
    ~TGestorArchivosTemporales();

    TStringNomFitx Nuevo(const char* extension);       // "TEMP12.gpx", which no file has yet
    TStringNomFitx Nuevo(const TStringNomFitx& name);  // with its file part, even if that is in use
    void Fin(const TStringNomFitx& name);              // deletes the file, if the name came from here
    void Vacia();                                      // deletes all, and the run's folder
    static void DeleteGlobals();

    TStringNomFitx RunFolder();  // with its final "/"; made at first use
    void RemoveDeadRuns();

    // Bound by the settings. Without them: the system's temporary folder, and numbers from 1.
    struct Settings {
        std::function<TStringNomFitx()> folder;
        std::function<int()> readCounter;
        std::function<void(int)> storeCounter;
    };
    void Bind(Settings settings);

private:
    TStringNomFitx BaseFolder() const;
    const TStringNomFitx& OpenRunFolder();

    std::mutex mutex_;
    Settings settings_;
    std::unordered_set<std::string> files_;
    int nt = 0;  // the next number; 0: not read yet
    TStringNomFitx runFolder_;
    std::unique_ptr<FolderLock> lock_;
};

extern TGestorArchivosTemporales GestorArchivosTemporales;
