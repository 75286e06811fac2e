#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

class TMonitorProc;

// Walks the entries of a folder, sorted by name; the object itself is the full name of the current one.
//
//     TIteradorFitx it(folder);          // or "folder/*.gpx"
//     while (it.Siguiente()) Lee(it);
//
// "*" and "?" match, and letter case counts; "*.*", no file part and a folder's bare name mean all. Hidden
// entries are left out. Folders inside archives and on a server ("FTP1:") are walked in the same way.
class TIteradorFitx : public TStringNomFitx {
public:
    // a cancelled monitor ends the walk
    explicit TIteradorFitx(const TStringNomFitx& pattern, TMonitorProc* = nullptr);

    bool Siguiente();
    bool IsFolder = false;

    bool Siguiente2(bool& isFolder);           // with hidden entries, "." and ".."
    bool IsListed() const { return listed_; }  // false: the folder couldn't be read

private:
    struct Entry {
        std::string nombre;
        bool carpeta;
    };
    bool ReadDisk();  // false: no such folder there, or none to read
    bool Lee_Archivo();
    bool ReadFtp();

    TStringNomFitx folder_;  // with its final "/"
    std::string pattern_;
    std::vector<Entry> entries_;
    size_t i_ = 0;
    bool listed_;
    TMonitorProc* monitor_;
};

// Calls f for all that a folder holds, hidden entries too when told, and after each sub-folder for what is in
// it. Ends, and answers true, when f does. A folder that is linked into itself is not entered again.
// One that can't be read is passed over; `unreadable` gets its name.
bool WalkFolder(const TStringNomFitx& folder, bool subfolders, bool hiddenOnes,
                const std::function<bool(const TStringNomFitx& f, bool isFolder)>& f,
                TStringNomFitx* unreadable = nullptr);

bool MatchesPattern(const char* name, const char* pattern);  // "*" and "?"; letter case counts
