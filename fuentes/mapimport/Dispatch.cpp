// What a job file runs, by its extension.
#include "files/translations/TIdiomaDef.h"
#include "formats/dbf/TParserDBF.h"
#include "mapimport/MapLinking.h"
#include "mapimport/TMapImport.h"
#include "mapimport/generic/TMapImportCM.h"
#include "mapimport/navteq/TMapImportNavteq.h"
#include "mapimport/sheets/SheetImport.h"
#include "mapimport/teleatlas/Buildings.h"
#include "mapimport/teleatlas/TMapImportTeleatlas.h"

namespace {

// Gives the constructors of all job classes one signature, so that the table below can hold them
// as plain function pointers.
template <class Job>
std::unique_ptr<TMapImport> Make(const TStringNomFitx& file, TMonitorProc& monitor) {
    return std::make_unique<Job>(file, monitor);
}

// One row for each kind of road map: the extension of a single job, that of a batch, and the value
// of mapType that selects it within a batch.
struct Vendor {
    const char *extension, *batchExtension, *mapType;
    std::unique_ptr<TMapImport> (*make)(const TStringNomFitx&, TMonitorProc&);
};

constexpr Vendor kVendors[] = {{"ta_creator", "ta_creatorB", "TA", Make<TMapImportTeleatlas>},
                               {"nq_creator", "nq_creatorB", "NQ", Make<TMapImportNavteq>},
                               {"creator", "creatorB", nullptr, Make<TMapImportCM>}};

// The member pointer says which extension to compare. The answer points into the constant table,
// so it stays valid; null means no match.
const Vendor* VendorOf(const TStringNomFitx& file, const char* Vendor::*extension) {
    const auto found = std::ranges::find_if(
        kVendors, [&](const Vendor& vendor) { return file.es_extension(vendor.*extension); });
    return found == std::end(kVendors) ? nullptr : found;
}

// Those of a batch, or the file itself when it makes one road map.
FileNames RoadJobsOf(const TStringNomFitx& file) {
    constexpr int kMostJobs = 100;
    const Vendor* vendor = VendorOf(file, &Vendor::batchExtension);
    if (!vendor) return VendorOf(file, &Vendor::extension) ? FileNames{file} : FileNames{};
    const TDiccionarioZKV keys = ReadKeys(file);
    // mapType overrules the batch's own extension. "all.creatorB" with mapType NQ and map1 "north"
    // gives "north.nq_creator" in the same folder. An unknown value changes nothing, and the
    // generic row, having no type, can't be chosen this way.
    for (const Vendor& named : kVendors)
        if (named.mapType && keys["mapType"] == named.mapType) vendor = &named;
    FileNames jobs;
    // Counting stops at the first number without a name: with map1 and map3 only map1 runs. At
    // most 100 jobs are taken.
    for (DString name; jobs.size() < kMostJobs && (name = keys[DString("map") << jobs.size() + 1]).strlen();)
        jobs.push_back(Inside(file.npath(), name << '.' << vendor->extension));
    return jobs;
}

// Jobs that make no road map return early. The others run one after another, and the first failure
// ends the batch.
void Run(const TStringNomFitx& file, TMonitorProc& monitor, bool& close, bool mayDelete) {
    if (file.es_extension("creatorX")) return Unifica_Mapas(file, monitor);
    if (file.es_extension("ta_creatorE")) return Crea_Mapa_Edificios_Teleatlas(file, monitor);
    if (file.es_extension("cnig_creator")) return Importa_CNIG(file, monitor);
    if (DString error; file.es_extension("map_conversor"))
        return Require(TParserDBF::FormatConversion(file, &monitor, error), monitor, error);
    // "%s is no job that makes a map."
    if (!TMapImport::MakesRoadMaps(file))
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[23031], file.nom_fitx_ext()));

    const FileNames jobs = RoadJobsOf(file);
    for (const TStringNomFitx& name : jobs) {
        StopIfCancelled(monitor);
        // The lookup can't give null: RoadJobsOf returns only names with a vendor's single-job
        // extension.
        const std::unique_ptr<TMapImport> job = VendorOf(name, &Vendor::extension)->make(name, monitor);
        try {
            job->GenerateMap(mayDelete);
        } catch (const std::runtime_error& failure) {
            // The flag is read before the exception leaves, because job is destroyed on the way
            // out and the caller wants it after failures too. In a batch the last job that ran
            // decides.
            close = job->Has(JOB_CloseProgram);
            // In a batch the message would not show which map failed, so the job's name goes in
            // front.
            if (jobs.size() > 1) FailJob(name.nom_fitx_ext() << ": " << failure.what());
            throw;
        } catch (...) {
            close = job->Has(JOB_CloseProgram);
            throw;
        }
        close = job->Has(JOB_CloseProgram);
    }
}

}  // namespace

bool TMapImport::MakesRoadMaps(const TStringNomFitx& file) {
    return VendorOf(file, &Vendor::extension) || VendorOf(file, &Vendor::batchExtension);
}

// A job that can't be read has none: it fails before it deletes anything.
FileNames TMapImport::FoldersAtRisk(const TStringNomFitx& file) {
    // Declared outside the try, so folders of earlier jobs in a batch are still returned when a
    // later one can't be read.
    FileNames folders;
    try {
        for (const TStringNomFitx& name : RoadJobsOf(file)) {
            JobSettings job(name);
            // Only the settings are read here; no import job is made.
            job.LeeVersionIni(), job.LeeConfigData(), job.LeeMapConfig();
            std::ranges::copy(job.FoldersAtRisk(), back_inserter(folders));
        }
    } catch (const std::runtime_error&) {
    }
    return folders;
}

// The border for exceptions: whatever a job throws becomes false and a text in error.
bool TMapImport::MapImport(const TStringNomFitx& file, TMonitorProc& monitor, DString& error, bool& close,
                           bool mayDelete) {
    close = false;
    monitor.Numero = 1, monitor.Position = 0;
    TMonitorProcHijo work(&monitor, 1);
    try {
        // The path is made absolute first, since the names of a batch are built from its folder.
        Run(std::filesystem::absolute(PathOf(file)).c_str(), work, close, mayDelete);
        return true;
    } catch (const std::exception& failure) {
        error = failure.what();
    } catch (const char* text) {
        error = text;
    } catch (const DString& text) {
        error = text;
    } catch (...) {
        error = "";
    }
    // A stop by the user takes precedence over whatever text the interruption raised, and it also
    // keeps the program open.
    if (monitor.HayStop()) error = PtrIdiomaDef->DudazUZI[81], close = false;  // "Cancelled by the user"
    // "The job %s has failed"
    if (!error.strlen()) error = WithNames(PtrIdiomaDef->Fendrilo[22506], file.nom_fitx_ext());
    return false;
}
