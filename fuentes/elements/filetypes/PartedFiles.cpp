/*
 * Keeps two running copies of the program from overwriting each other's lists. The caller first
 * takes the folder's lock with WaitForFolder, then lets GiveWayToOthers rename the element if its
 * file has changed, and saves while it still holds the lock.
 */
#include "elements/filetypes/PartedFiles.h"

#include <cerrno>
#include <chrono>
#include <thread>

#include "elements/TElementoGPS.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/FreeNames.h"
#include "files/io/FileStamps.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/TConfig.h"

std::unique_ptr<FolderLock> WaitForFolder(const DString& folder) {
    constexpr std::chrono::milliseconds kPause(50);
    constexpr int kMostTries = 40;
    const DString itself = DString(folder) << "/.";  // also behind a link
    for (int i = 0; i < kMostTries; i++) {
        if (auto lock = FolderLock::TryLock(itself)) return lock;
        // Only a lock that somebody else holds is worth waiting for, 40 times 50 ms or about two
        // seconds; another error ends it at once.
        if (errno != EWOULDBLOCK) break;
        std::this_thread::sleep_for(kPause);
    }
    return nullptr;
}

void GiveWayToOthers(TElementoGPS& e) {
    constexpr int kWarningChangedElsewhere = 33005;
    if (!FileStamps::ChangedElsewhere(e.nombre)) return;
    const TStringNomFitx theirs = e.nombre;
    e.nombre = FreeNameBeside(theirs, PtrIdiomaDef->DudazUZI[20204]);  // "new"
    Config->Flush();
    // Read afresh from the file, because Config holds only what this copy knows.
    TConfiguracion stored(Config->File());  // a third copy may have parted from them, too
    stored.Init();
    DString parted;
    stored.GetValorStr(kPartedFilesSection, kPartedFiles, parted);
    parted << theirs << "|" << e.nombre << "|";
    Config->SetValorStr(kPartedFilesSection, kPartedFiles, parted);
    Config->Flush();
    // "%s has been changed by somebody else. What..."
    const DString text = DString().Dsprintf(PtrIdiomaDef->DudazUZI[20811], theirs.nom_fitx_ext().c_str(),
                                            e.nombre.nom_fitx_ext().c_str());
    Warning_VarnoGPS(kWarningChangedElsewhere, text, 1);
}
