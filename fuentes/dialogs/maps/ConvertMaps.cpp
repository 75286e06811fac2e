/*
 * Converts a list of maps to RMAP images, each beside its source, and asks for a compression
 * level. Convierte_Charts lets Plan pair sources with targets, asks about targets that exist, and
 * hands the Job to func_guardar_todos_ecw through Ejecuta_Proceso_Lento. That function converts
 * map after map and gathers the failures into one error text.
 */
#include "dialogs/maps/ConvertMaps.h"

#include <set>

#include "base/CarefulQuestion.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/FormFields.h"
#include "dialogs/TForm_InputDialog.h"
#include "elements/filetypes/OpeningErrors.h"
#include "files/folders/SafePaths.h"
#include "files/translations/FirstLines.h"
#include "files/translations/TIdiomaDef.h"
#include "maps/element/TMapa.h"
#include "settings/TConfig.h"
#include "vcl/dialogs/MessageBox.h"

namespace {

// It lives on the stack of Convierte_Charts and reaches the process as a bare void*, so the type
// there must stay the same.
struct Job {
    struct Conversion {
        TStringNomFitx source, target;
        bool replaces = false;
    };
    std::vector<Conversion> conversions;
    DString options;
};

bool Convert(const Job::Conversion& conversion, const char* options, DString& error, TMonitorProc& monitor) {
    TMapa map;
    // A map whose image is the target already counts as done below. Writing it would replace the
    // very file that it is read from.
    if (!map.Lee(conversion.source, error, nullptr)) return false;
    // it is one already
    if (TStringNomFitx image; map.Obten_Path_Dib(image) && image == conversion.target) return true;
    TMonitorProcHijo part(&monitor, 1);
    // "Loading map "
    monitor.Process = DString(PtrIdiomaDef->Mapas[20905]) << conversion.source.nom_fitx_ext();
    if (!map.Crea__TDib(error, false, &part, nullptr)) return false;
    // "Saving to RMAP: "
    monitor.Process = DString(PtrIdiomaDef->Mapas[20906]) << conversion.target.nom_fitx_ext();
    return map.GravateComo(conversion.target, error, &part, options);
}

// A damaged one doesn't hold up those that come after it.
bool func_guardar_todos_ecw(void* data, DString& error, TMonitorProc* monitor) {
    const Job& job = *static_cast<Job*>(data);
    monitor->Start(static_cast<int>(job.conversions.size()));
    std::vector<DString> failed;
    for (const Job::Conversion& conversion : job.conversions) {
        DString why;
        const bool done = !monitor->HayStop() && Convert(conversion, job.options, why, *monitor);
        // Asked again after Convert, because a stop in the middle makes that fail too, and this is
        // no damaged map to report.
        if (monitor->HayStop()) return false;
        if (done) continue;
        why = WhyNotOpened(conversion.source, why);
        const DString name = conversion.source.nom_fitx_ext();
        failed.push_back(why.strstr(name) < 0 ? DString(name) << ": " << why : why);
    }
    error = FirstLines(failed);
    return failed.empty();
}

// Maps that have the format already are left out, and so is a second one of the same name.
Job Plan(const VectorS<TStringNomFitx>& files) {
    Job job;
    std::set<std::string> taken;
    // The RMAP files of the list claim their names first, wherever they stand in it. Given a.tif,
    // a.png, b.RMAP and b.tif, with no other files about, only a.tif is converted: a.png wants the
    // same target, and b.tif would overwrite b.RMAP.
    for (const TStringNomFitx& file : files)
        if (file.es_extension("RMAP")) taken.insert(file.c_str());
    for (const TStringNomFitx& file : files) {
        Job::Conversion conversion{file, file};
        conversion.target.Cambia_Ext("RMAP");
        conversion.replaces = FindSideFile(file, "RMAP", conversion.target);
        if (!file.es_extension("RMAP") && taken.insert(conversion.target.c_str()).second)
            job.conversions.push_back(conversion);
    }
    return job;
}

}  // namespace

bool Convierte_Charts(const VectorS<TStringNomFitx>& files, const char* format, const char* options) {
    if (Dstrcmpi(format, "RMAP") != 0) {
        // "Maps can't be written as %s..."
        forms::ShowError(DString().Dsprintf(PtrIdiomaDef->Mapas[20907], format));
        return false;
    }
    Job job = Plan(files);
    job.options = options;
    // Counted before the answer "No" takes out more, so that the note at the end tells only of
    // what Plan left out.
    const int leftOut = files.Numero() - static_cast<int>(job.conversions.size());
    if (const int existing =
            static_cast<int>(std::ranges::count(job.conversions, true, &Job::Conversion::replaces))) {
        // "Files of these names exist already:..."
        const int answer = Application_MessageBox(DString().Dsprintf(PtrIdiomaDef->DudazUZI[21904], existing),
                                                  nullptr, MB_YesNoCancel | MB_Warning | MB_NoFirst);
        // Only a clear Yes or No goes on. No converts just the maps whose target doesn't exist
        // yet.
        if (answer != ANSWER_Yes && answer != ANSWER_No) return false;
        if (answer == ANSWER_No)
            std::erase_if(job.conversions, [](const Job::Conversion& c) { return c.replaces; });
    }
    DString error;
    // "Converting maps"
    if (!Ejecuta_Proceso_Lento(func_guardar_todos_ecw, &job, error, PtrIdiomaDef->Mapas[66],
                               PtrIdiomaDef->ProgramName())) {
        forms::ShowError(error);
        return false;
    }
    // "Maps left out because they are RMAP files..."
    if (leftOut) forms::ShowNote(DString().Dsprintf(PtrIdiomaDef->Mapas[20909], leftOut));
    return true;
}

double Pregunta_Compresion() {
    DString answer;
    answer << static_cast<int>(Config->Mapa.ECW_Compresion.GetValor());
    // "Compression (1 keeps all; 30 makes the..."
    while (Execute_Dialog_Input(PtrIdiomaDef->Mapas[97], PtrIdiomaDef->ProgramName(), answer)) {
        const std::optional<double> typed = forms::ParseNumber(answer);
        // What isn't a number brings the question back with the same text; only cancelling leaves
        // the loop. A number below 1 counts as 1, so 0.5 is remembered and returned as 1.
        if (!typed) continue;
        Config->Mapa.ECW_Compresion = static_cast<float>(std::max(*typed, 1.0));
        return std::max(*typed, 1.0);
    }
    return -1;
}
