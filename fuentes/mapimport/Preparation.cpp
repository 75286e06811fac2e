// Gathering a job's sources in its working folder.
#include "files/archives/Zip.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "mapimport/SourceJoining.h"
#include "mapimport/TMapImport.h"
#include "net/TDownloadData.h"
#include "net/TInternetZKV.h"

namespace {

// A temporary folder that lives as long as the object. The destructor removes it with what is left
// inside, also when an error ends the scope early.
class ScratchFolder : public TStringNomFitx {
public:
    ScratchFolder() {
        if (!SetTempPath()) FailWriting(*this);
        MakeFolder(*this);
    }
    ~ScratchFolder() { TFitxUtils::Borra_Carpeta(*this); }
};

// A delivery often wraps its files in one more folder.
TStringNomFitx Unwrapped(const TStringNomFitx& folder) {
    // Goes down one level, and only if there is exactly one subfolder; with none or several the
    // folder itself is meant.
    const FileNames inner = Subfolders(folder);
    return inner.size() == 1 ? inner[0] : folder;
}

void MoveFiles(const TStringNomFitx& from, const TStringNomFitx& to, const DString& pattern) {
    for (const TStringNomFitx& file : FilesLike(from, pattern)) {
        // Made inside the loop, so a pattern that matches nothing leaves no empty folder behind.
        MakeFolder(to);
        MoveOver(file, Inside(to, file.nom_fitx_ext()));
    }
}

}  // namespace

void TMapImport::DownloadFiles() {
    monitor.Process = "Downloading files";
    // Addresses and folders pair by position. Folders beyond the last address are fine: they hold
    // sources that needn't be fetched.
    if (sourceUrls.size() > sourceFolders.size()) FailJob("Configuration error, more url than folders");
    monitor.Start(int(sourceUrls.size()));
    for (size_t i = 0; i < sourceUrls.size(); i++) {
        // A folder that holds files counts as downloaded. That is why the transfer goes to a
        // scratch folder and is moved only when complete: a broken one left here would be taken
        // for the whole source by the next run.
        if (TFitxUtils::Num_Files_Carpeta(sourceFolders[i]) > 0) continue;
        const ScratchFolder scratch;
        TMonitorProcHijo transfer(&monitor, 1);
        TDownloadData download;
        download.url = sourceUrls[i], download.file = Inside(scratch, PlainFileName(sourceUrls[i].View()));
        DString error;
        Require(TInternetZKV::FuncDownloadData(&download, error, &transfer), monitor, error);
        MakeFolder(sourceFolders[i]);
        MoveOver(download.file, Inside(sourceFolders[i], download.file.nom_fitx_ext()));
    }
}

void TMapImport::Prepara_Lista_Carpetas() {
    // With nombre_fecha "A1" and a job file "iberia.cfg", the folders are output_A1 and, inside
    // temp_A1, iberia. Jobs that share a folder and a nombre_fecha thus share the output but not
    // the working folder.
    outputFolder = Inside(jobFolder, PlainFileName((DString("output_") << nombre_fecha).View()));
    workFolder = Inside(Inside(jobFolder, PlainFileName((DString("temp_") << nombre_fecha).View())),
                        PlainFileName(jobFile.nom_fitx_sinext().View()));
    MakeFolder(outputFolder), MakeFolder(workFolder);
    // The list stays empty here, as PrepareSources then skips the steps that read it.
    if (Has(JOB_KeepPreparedSources)) return;

    for (const TStringNomFitx& folder : sourceFolders) {
        // With JOB_Subfolders each subfolder is a source of its own. A folder without any, or a
        // job without the flag, contributes the folder itself.
        const FileNames parts = Has(JOB_Subfolders) ? Subfolders(folder) : FileNames();
        std::ranges::transform(parts, back_inserter(preparedFolders), Unwrapped);
        if (parts.empty()) preparedFolders.push_back(folder);
    }
    for (const TStringNomFitx& folder : replacedFolders)
        for (const TStringNomFitx& part : Subfolders(folder))
            if (part.nom_fitx_ext().strstrpos("ax", 1) < 0) preparedFolders.push_back(Unwrapped(part));
    for (const TStringNomFitx& folder : preparedFolders)
        if (!TFitxUtils::Verifica_Existencia_Carpeta(folder))
            FailJob(WithNames(PtrIdiomaDef->Fendrilo[23030], folder));  // "The folder %s doesn't exist."
}

void TMapImport::CopiaArchivosConfiguracion() {
    for (const DString& pattern : WordsOf(mapListConfigFiles))
        for (const TStringNomFitx& file : FilesLike(formatsFolder, pattern))
            Copy_File(file, Inside(workFolder, file.nom_fitx_ext()));
}

void TMapImport::UpgradeExternalFiles() {
    monitor.Process = "Upgrade External Files";
    // The additional folders are matched with the source folders by position, so their numbers
    // must agree unless there are none.
    if (!additionalFolders.empty() && additionalFolders.size() != sourceFolders.size())
        FailJob("Improper Additional folders");
    for (const DString& name : WordsOf(additionalMapList)) {
        // Without its folders: what is moved or deleted lies in those that the user has been asked about.
        const DString pattern = TStringNomFitx(DString(NombresParciales) << name << ".*").nom_fitx_ext();
        for (size_t i = 0; i < additionalFolders.size(); i++) {
            // Files move to the source folder of the same position, and those from a subfolder to
            // the subfolder of the same name, which MoveFiles creates if needed.
            MoveFiles(additionalFolders[i], sourceFolders[i], pattern);
            for (const TStringNomFitx& part : Subfolders(additionalFolders[i]))
                MoveFiles(part, Inside(sourceFolders[i], part.nom_fitx_ext()), pattern);
        }
        for (const TStringNomFitx& folder : replacedFolders) {
            FileNames parts = Subfolders(folder);
            // The folder itself is searched along with its subfolders.
            parts.push_back(folder);
            for (const TStringNomFitx& part : parts)
                std::ranges::for_each(FilesLike(part, pattern), TFitxUtils::Delete_File);
        }
        // Cancelling takes effect between two names, so the moves and deletions for one name are
        // carried through together.
        StopIfCancelled(monitor);
    }
}

void TMapImport::Descomprime_Archivos_GZ() {
    monitor.Process = "Descomprimiendo GZ";
    const auto unpack = [&](const TStringNomFitx& archive, const std::function<bool()>& work) {
        monitor.Detail = DString("Archivo: ") << archive.nom_fitx_ext();
        Require(work(), monitor,
                WithNames(PtrIdiomaDef->Fendrilo[23043], archive));  // "%s can't be unpacked."
    };
    for (const TStringNomFitx& folder : preparedFolders) {
        for (const TStringNomFitx& archive : FilesLike(folder, "*.tar.gz")) {
            const ScratchFolder scratch;
            unpack(archive, [&] { return Desen_TAR_GZ(archive, scratch, &monitor); });
            // Looked up before the move, which takes only the files at the top of the archive. If
            // it also holds folders, the archive is kept, because deleting it would lose their
            // contents.
            const bool allMoved = Subfolders(scratch).empty();
            MoveFiles(scratch, folder, "*");
            if (allMoved) TFitxUtils::Delete_File(archive);
        }
        for (const TStringNomFitx& archive : FilesLike(folder, "*.gz")) {
            const TStringNomFitx target = Inside(folder, archive.nom_fitx_sinext());
            // An existing target is left alone. The pattern also matches the .tar.gz archives kept
            // above; their target ends in .tar, which skips them.
            if (Exists(target) || target.es_extension("tar")) continue;
            // Unpacked under a provisional name: a half-written target would pass the test above
            // on the next run and be taken for complete. The archive is deleted only after Finish.
            PartialFile unpacked(target);
            unpack(archive, [&] { return Desen_GZ(archive, unpacked.name); });
            unpacked.Finish();
            TFitxUtils::Delete_File(archive);
        }
    }
}

void TMapImport::Unifica_Todos_Archivos(const DString& names, bool auxiliary) {
    // If each folder is an auxiliary one, they count as main folders: the call with auxiliary
    // false takes them all and the one with true takes none. In a mixed list each call takes its
    // own kind.
    const bool allAuxiliary = std::ranges::all_of(preparedFolders, EsCarpetaAx);
    for (const DString& name : WordsOf(names))
        for (const std::string_view extension : {"shp", "dbf"}) {
            FileNames sources;
            for (const TStringNomFitx& folder : preparedFolders) {
                if ((!allAuxiliary && EsCarpetaAx(folder)) != auxiliary) continue;
                const FileNames found =
                    FilesLike(folder, DString(NombresParciales) << name << '.' << extension.data());
                // One file per folder, the first that matches.
                if (!found.empty()) sources.push_back(found[0]);
            }
            if (sources.empty()) continue;
            const TStringNomFitx target = WorkFile(name, extension.data());
            monitor.Detail = target.nom_fitx_ext();
            MakeIfOutdated(target, sources, [&] {
                if (extension == "shp") return JoinShapes(sources, target, monitor);
                // Removed before the table is joined anew, so that no dbfok file of a former table
                // stays beside the new one.
                TFitxUtils::Delete_File(WorkFile(name, "dbfok"));
                JoinTables(sources, target, Has(JOB_CompatibleTables), monitor);
            });
        }
}

void TMapImport::JoinFiles() {
    monitor.Process = PtrIdiomaDef->Fendrilo[8];  // "Joining the source files"
    // In an OpenStreetMap job replacedFolders can name files, which are copied at the end of this
    // method. They can make up the job alone, so neither a source folder nor a matching source is
    // then required.
    const bool loneFiles = formatoFuentes == SourceFormat::OpenStreetMap && !replacedFolders.empty();
    if (preparedFolders.empty() && !loneFiles) FailMissingKey(jobFile, "src1");
    PrepareSourceFolders();
    if (formatoFuentes == SourceFormat::Shapefiles) {
        Unifica_Todos_Archivos(mapList, false);
        Unifica_Todos_Archivos(mapListAux, true);
        return;
    }

    FileNames sources;
    // Formats other than shapefiles end in a single text, theMap, joined in the order of the names
    // and, within a name, of the folders.
    for (const DString& name : WordsOf(DString(mapList) << ',' << mapListAux))
        for (const TStringNomFitx& folder : preparedFolders)
            std::ranges::copy(FilesLike(folder, DString(NombresParciales) << name), back_inserter(sources));
    if (sources.empty() && !loneFiles)
        FailMissingFile(Inside(preparedFolders[0], DString(NombresParciales) << mapList));
    if (formatoFuentes == SourceFormat::OpenStreetMap && sources.size() > 1)
        FailJob(WithNames(PtrIdiomaDef->Fendrilo[22510],
                          sources[1]));  // "An OpenStreetMap job takes one file..."
    const TStringNomFitx target = Inside(workFolder, PlainFileName(theMap.View()));
    monitor.Detail = theMap;
    if (!sources.empty()) MakeIfOutdated(target, sources, [&] { JoinTexts(sources, target, monitor); });
    if (loneFiles)
        for (const TStringNomFitx& file : replacedFolders)
            Copy_File(file, Inside(workFolder, file.nom_fitx_ext()));
}

void TMapImport::DeleteSources() const {
    for (const FileNames* folders : {&sourceFolders, &replacedFolders, &additionalFolders})
        for (const TStringNomFitx& folder : *folders)
            if (!LiesBelow(outputFolder, folder)) TFitxUtils::Borra_Carpeta(folder);
    TFitxUtils::Borra_Carpeta(workFolder);
}
