#include "view/files/NewFiles.h"

#include "elements/filetypes/FileNameDialog.h"
#include "files/translations/TIdiomaDef.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"

void AskBeforeReplacing(FilesToMake& job) {
    constexpr int kMostNamed = 10;
    TStringNomFitx old;
    const auto replaces = [&](const FilesToMake::File& file) {
        return !file.chosen && FindReplaced(file.target, old);
    };
    DString names;
    int count = 0;
    for (const FilesToMake::File& file : job.files)
        if (replaces(file) && ++count <= kMostNamed) names << "\n" << old.nom_fitx_ext();
    if (count > kMostNamed) names << "\n...";
    // "Files of these names exist already: %d. Replace them? With No they stay as they are."
    if (count && !AskCarefully(DString().Dsprintf(PtrIdiomaDef->DudazUZI[21904], count) << "\n" << names))
        std::erase_if(job.files, replaces);
}

TElementoGPS* OpenAndTell(TVisor_VarnoGPS& view, const FilesToMake& job) {
    TElementoGPS* const opened =
        job.made.empty() ? nullptr : view.Abre_Archivo(job.made.front(), nullptr, nullptr, OPEN_MakeVisible);
    if (job.made.size() > 1)  // "%d files were made. They lie in %s."
        view.Tool<StatusTexts>().Tell(DString().Dsprintf(PtrIdiomaDef->DudazUZI[21905], int(job.made.size()),
                                                         job.made.back().npath().c_str()),
                                      true);
    // "These files could not be imported:"
    if (job.failures.strlen()) ShowMessage(DString(PtrIdiomaDef->Mapas[21103]) << job.failures, MB_Error);
    if (job.notes.strlen()) ShowNote(job.notes);
    return opened;
}
