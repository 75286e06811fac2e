/*
 * Gives several sources their target names, then makes the files one after another. Plan settles
 * the names before anything is written; Make calls the given function for each file and sorts the
 * outcome into made and failures.
 */
#include "mapindex/import/FilesToMake.h"

#include "base/TMonitorProc.h"
#include "elements/filetypes/FileNameDialog.h"

// Such as that of the grid that a model is made of.
static bool ReplacesProjectionOfOthers(const TStringNomFitx& name) {
    TStringNomFitx old;
    return FindReplaced(name, old) && old.es_extension("PRJ");
}

std::vector<FilesToMake::File> FilesToMake::Plan(const std::vector<TStringNomFitx>& sources,
                                                 const TStringNomFitx& target) {
    std::vector<File> plan;
    const auto isTaken = [&](const TStringNomFitx& name) {
        return std::ranges::any_of(plan, [&](const File& file) { return Dstrcmpi(file.target, name) == 0; });
    };
    for (const TStringNomFitx& source : sources) {
        TStringNomFitx own = target;
        if (!plan.empty()) own.Set_nom_fitx_sinext(source.nom_fitx_sinext());
        TStringNomFitx free = own;
        // Each try starts from own again, so suffixes don't pile up. If road.mpv is taken,
        // road-2.mpv is next, then road-3.mpv. The first file skips the projection test, as the
        // user chose its name.
        for (int n = 2; isTaken(free) || (!plan.empty() && ReplacesProjectionOfOthers(free)); n++)
            (free = own).StrcatNom(DString("-") << n);
        plan.push_back({source, free, plan.empty()});
    }
    return plan;
}

bool FilesToMake::Make(const std::function<bool(const File&, DString& error)>& make, DString& error,
                       TMonitorProc* monitor) {
    for (const File& file : files) {
        error = "";
        const bool done = make(file, error);
        if (done) made.push_back(file.target);
        // Looked at after the file is recorded, so one that was finished still counts. One cut
        // short isn't listed as a failure.
        if (TMonitorProc::HayStop(monitor)) return !made.empty();
        // The reason stays in error for the caller. With several files it goes to failures, and
        // the result is true even if none was made.
        if (!done && files.size() == 1) return false;
        if (!done) AddFailure(file.source, error);
    }
    return true;
}

void FilesToMake::AddFailure(const TStringNomFitx& file, const DString& why) {
    failures << "\n" << file.nom_fitx_ext() << ": " << why;
}
