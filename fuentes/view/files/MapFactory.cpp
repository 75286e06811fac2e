/*
 * Runs the map factory's job files and the check of the maps they make, each behind a wait window.
 * RunFendrilo asks first if folders are at risk, notes which maps exist, and lets WithoutMaps
 * close the user's maps around the import and the check. Only when those are open again does it
 * open the new map or tell the result. Ejecuta_Control_Calidad uses the same check without an
 * import. The slow functions get their data through a void pointer to a local of the caller, which
 * waits for them.
 */
#include "view/files/MapFactory.h"

#include "base/MessageBoxCodes.h"
#include "base/threads/TProcesosLentos.h"
#include "commands/Commands.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/TPerfil.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/TMapImport.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/files/Saving.h"

namespace {

// `mayDelete` is set only after folders at risk were found, and the job runs with it only if the
// user agrees. `close` is read after the job: true ends the program.
struct ImportMapsData {
    TStringNomFitx file;
    bool mayDelete = false, close = false;
};

bool func_import_maps(void* data, DString& error, TMonitorProc* monitor) {
    auto& job = *static_cast<ImportMapsData*>(data);
    // Stands in when there is no monitor, as MapImport takes a reference.
    TMonitorProc own;
    return TMapImport::MapImport(job.file, monitor ? *monitor : own, error, job.close, job.mayDelete);
}

bool func_quality_control(void* data, DString&, TMonitorProc* monitor) {
    auto& [maps, map] = *static_cast<std::pair<TCjtoCharts*, TMapa*>*>(data);
    TMonitorProc own;
    return map ? maps->QualityControl(*map, monitor ? *monitor : own)
               : maps->QualityControl(monitor ? *monitor : own);
}

// Null: all that are open. False: cancelled, or the report couldn't be written.
bool Check(TVisor_VarnoGPS& view, TMapa* map) {
    std::pair data(&view.Datos().Mapas(), map);
    DString ignored;
    return Ejecuta_Proceso_Lento(func_quality_control, &data, ignored, PtrIdiomaDef->Fendrilo[22512],
                                 PtrIdiomaDef->ProgramName());  // "Checking VMAPs..."
}

void ShowError(const char* text) { ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), MB_Error); }

VectorP<TElementoGPS> UsersMaps(TVisor_VarnoGPS& view) {
    VectorP<TElementoGPS> maps(10, 10, false);
    for (TMapa* map : view.Datos().Mapas().DisplayOrder())
        if (!map->backdrop && !map->Es_Dem()) maps.Anyade(map);
    return maps;
}

// False: the user wants to keep one.
bool CloseMaps(TVisor_VarnoGPS& view) {
    const VectorP<TElementoGPS> maps = UsersMaps(view);
    return !maps.Numero() || view.CloseFiles(maps);
}

// The user's maps are closed meanwhile, with the usual questions, and open again afterwards.
void WithoutMaps(TVisor_VarnoGPS& view, const std::function<void()>& job) {
    // Asked before closing, as afterwards there are none left to count. The maps are opened again
    // even if the user refuses to close one, since others may be closed by then. `noEdits` lives
    // to the end of the function and so covers both the closing and the reopening.
    const bool any = UsersMaps(view).Numero();
    const TPerfil before = OpenMaps(view);
    const TUndoEditElementoGPS::Unnoticed noEdits(view.Datos().undo);
    if (CloseMaps(view)) job();
    if (any) view.Abrir_Perfil(before, nullptr);
}

bool MayDeleteIn(const FileNames& folders) {
    DString list;
    for (const TStringNomFitx& folder : folders) list << "\n" << folder;
    // "This job deletes or replaces files in..."
    return AskCarefully(WithNames(PtrIdiomaDef->Fendrilo[22508], list));
}

// A ".quality" file stands beside its maps. For another job the name comes from "version.ini" next
// to it: with nombre_fecha=X1 the maps lie in "output_X1".
TStringNomFitx FolderOfMaps(const TStringNomFitx& jobFile) {
    const TStringNomFitx folder = jobFile.npath();
    return jobFile.es_extension("quality")
               ? folder
               : Inside(folder, DString("output_")
                                    << ReadKeys(Inside(folder, "version.ini"))["nombre_fecha"]);
}

// None while the job's settings can't be read: the job itself will say so.
FileNames MapsOf(const TStringNomFitx& jobFile) try {
    return FilesLike(FolderOfMaps(jobFile), "*.vmap");
} catch (const std::runtime_error&) {
    return {};
}

void TellDone(const DString& text) {
    ElemsIO.MessageBoxIO(text, PtrIdiomaDef->ProgramName(), MB_Information);
}

// A batch makes several: where they lie is told instead.
void OpenTheNewOne(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile, const FileNames& before) {
    // What is new is found by name: with a and b before and a, b and c now, c is opened. If
    // nothing was added, as after a refusal to close the maps, it ends without a word.
    FileNames made = MapsOf(jobFile);
    std::erase_if(made, [&](const TStringNomFitx& file) {
        return std::ranges::any_of(before, [&](const auto& old) { return old.View() == file.View(); });
    });
    if (made.empty()) return;
    // "%d maps were made. They lie in %s."
    if (made.size() != 1)
        return TellDone(DString().Dsprintf(PtrIdiomaDef->Fendrilo[23026], int(made.size()),
                                           FolderOfMaps(jobFile).c_str()));
    VectorS<TStringNomFitx> files;
    files.Anyade(made[0]);
    view.Abre_Archivos(files, nullptr, OPEN_MakeVisible);
}

void TellOtherJob(const TStringNomFitx& jobFile) {
    if (jobFile.es_extension("creatorX"))  // "The maps are linked: routes now cross from one to the other..."
        TellDone(
            WithNames(PtrIdiomaDef->Fendrilo[23027], Inside(jobFile.npath(), ReadKeys(jobFile)["path"])));
    else  // "The job %s is done."
        TellDone(WithNames(PtrIdiomaDef->Fendrilo[23028], jobFile.nom_fitx_ext()));
}

// Opens, checks and closes one map at a time, so that each is checked alone. A map "a.vmap" counts
// as done when "Quality/a.mpvf_quality" exists, so a check that was cancelled goes on from there
// the next time. The handler also catches what reading the job's folder throws.
void CheckNewMaps(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile) try {
    const TStringNomFitx folder = FolderOfMaps(jobFile);
    for (const TStringNomFitx& file : FilesLike(folder, "*.vmap")) {
        if (Exists(Inside(Inside(folder, "Quality"), file.nom_fitx_sinext() << ".mpvf_quality"))) continue;
        auto* map = dynamic_cast<TMapa*>(view.Abre_Archivo(file, nullptr, "/norecent"));
        if (!map) continue;
        const bool checked = !map->vectorMap || Check(view, map);
        // CloseMaps stands first so that the map is closed even when its check was cancelled.
        // Either failure ends the whole round, not just this map.
        if (!CloseMaps(view) || !checked) return;
    }
} catch (const std::runtime_error& failure) {
    ShowError(failure.what());
}

}  // namespace

void Ejecuta_Control_Calidad(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile) {
    if (jobFile.nom_fitx_sinext() == "international" && jobFile.es_extension("quality"))
        Check(view, nullptr);
    else
        WithoutMaps(view, [&] { CheckNewMaps(view, jobFile); });
}

void RunFendrilo(TVisor_VarnoGPS& view, const TStringNomFitx& jobFile) {
    const FileNames atRisk = TMapImport::FoldersAtRisk(jobFile);
    ImportMapsData job{jobFile, !atRisk.empty()};
    if (job.mayDelete && !MayDeleteIn(atRisk)) return;

    const bool makesRoadMaps = TMapImport::MakesRoadMaps(jobFile);
    // Listed before the job runs, or its own maps would pass for old ones.
    const FileNames before = makesRoadMaps ? MapsOf(jobFile) : FileNames();
    bool done = false;
    WithoutMaps(view, [&] {
        DString error;
        done = Ejecuta_Proceso_Lento(func_import_maps, &job, error, PtrIdiomaDef->Fendrilo[13],
                                     PtrIdiomaDef->ProgramName());  // "Importing maps"
        if (!done)
            ShowError(error);
        else if (makesRoadMaps)
            CheckNewMaps(view, jobFile);
    });
    // Ending the program goes before all else. `done` stays false when the user kept a map open,
    // and then TellOtherJob isn't reached.
    if (job.close)
        view.Post_Ejecuta_Comanda_ObjD(CMD_Exit);
    else if (makesRoadMaps)
        OpenTheNewOne(view, jobFile, before);  // a batch that fails may have made some
    else if (done)
        TellOtherJob(jobFile);
}
