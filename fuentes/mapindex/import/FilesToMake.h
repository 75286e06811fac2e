#pragma once
#include <functional>
#include <vector>

#include "base/TStringNomFitx.h"

class TMonitorProc;

// Several files that are made in one go, each of its own source, and what became of them. Asks nothing, so a
// worker may make them.
struct FilesToMake {
    struct File {
        TStringNomFitx source, target;
        bool chosen = false;  // the user has named the target, and agreed to replace what was there
    };

    // The first becomes `target`, the others lie beside it under their own names; no two have the same, in
    // any letter case. None takes the place of a projection file that belongs to something else.
    static std::vector<File> Plan(const std::vector<TStringNomFitx>& sources, const TStringNomFitx& target);

    // What can't be made keeps none of the others back. False: it was the only one, or the user has cancelled
    // before any was made.
    bool Make(const std::function<bool(const File&, DString& error)>& make, DString& error,
              TMonitorProc* monitor);
    void AddFailure(const TStringNomFitx& file, const DString& why);

    std::vector<File> files;
    std::vector<TStringNomFitx> made;
    DString failures;  // a line for each file, with the reason
    DString notes;     // what saving had to tell of those that were made
};
