#pragma once
#include <memory>
#include <set>
#include <string>

#include "base/DString.h"
#include "base/FolderServices.h"
#include "base/TStringNomFitx.h"
#include "document/TPerfil.h"

class TVisor_VarnoGPS;

// The workspace that takes the user back to where he left off: "default.cjt" among his settings. Without it
// the factory's, "default0.cjt", shows the world.

struct AutomaticSaving {
    bool started = false;  // before that it would replace the last run's workspace
    int beats = 0;
    TStringNomFitx closedForNow;           // lists what CloseForNow has closed: the next start opens that
    TStringNomFitx aside;                  // where the workspace lies that was opened
    std::unique_ptr<FolderLock> starting;  // until that is written anew, other copies that start open it, too
};

// Files that an opened workspace lists and that couldn't be opened, as their disk isn't there. The next one
// that is saved lists them again.
class AbsentFiles {
public:
    void Failed(const TStringNomFitx& name) { failed_.emplace(name.c_str()); }  // to open, though it is there
    void Note(TPerfil workspace);                                               // with whole names
    void Forget(const TStringNomFitx& name);  // the user has opened it himself, and closes it
    void AddTo(TPerfil& workspace) const;

private:
    struct Entry {
        size_t list, position;  // as TPerfil::Lists has them
        TFitxPerfil file;
    };
    std::vector<Entry> entries_;
    std::set<std::string> failed_;
};

// It is put aside once it is read, so that a file that crashes the program isn't opened at every start. One
// whose start was cut short, as by a power cut, is tried once more.
void OpenAutomaticWorkspace(TVisor_VarnoGPS& view);
void OpenFactoryWorkspace(TVisor_VarnoGPS& view);
// If the settings ask for it. While it is empty no workspace lists it.
void OpenFileOfNewWaypoints(TVisor_VarnoGPS& view);
// For an end before all is open: the next start finds it in its place.
void PutBackAutomaticWorkspace(TVisor_VarnoGPS& view);
// If the settings ask for it. A failure is a warning, and its reason the answer; the former one then stays.
DString SaveAutomaticWorkspace(TVisor_VarnoGPS& view);
