#pragma once
#include <string>
#include <vector>

#include "base/TStringNomFitx.h"

class TFicheroZKV;

// Replaces several files on disk together, or none: a shapefile's three, a grid and its header.
//
// Write each new file under the name that Stage gives, close it, then Commit. Until then the old files are
// untouched; without a Commit the staged ones are deleted. A failure within Commit puts the old files back.
// Each single file is whole, old or new, even after a crash.
class FileTransaction {
public:
    FileTransaction();
    FileTransaction(const FileTransaction&) = delete;
    FileTransaction& operator=(const FileTransaction&) = delete;
    ~FileTransaction();

    // A free name beside `target`, with the same extension. Asked twice for one target, it gives the same.
    TStringNomFitx Stage(const TStringNomFitx& target);
    // For a file that a writer puts beside a staged one by itself, under its name and that extension.
    void StageWith(const TStringNomFitx& staged, const char* extension, const TStringNomFitx& target);
    void Remove(const TStringNomFitx& target);  // is deleted with the Commit, if it exists
    bool Commit(DString& error);                // the reason is appended

private:
    struct Change {
        std::string target, staged;  // nothing staged: the target goes
        std::string kept;            // where the old file waits during the Commit
        bool done = false;
    };

    bool SayWhole();
    bool Apply(Change& change);
    void RollBack();
    void Discard();

    const unsigned number_;  // no other of this process has it
    std::vector<Change> changes_;
    std::string mark_;  // see Leftovers.h
};

// Closes a staged file. A failure's reason names the target, and is told without `whole` too.
bool CloseStaged(TFicheroZKV& file, bool whole, const TStringNomFitx& target, DString& error);
