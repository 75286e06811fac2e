// The commands that open, save, close, rename and delete files, of whatever kind.
#include "view/commands/FileCommands.h"

#include <filesystem>
#include <set>

#include "base/FolderServices.h"
#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "dialogs/SelectDirectory.h"
#include "dialogs/TForm_InputDialog.h"
#include "document/FileNameIndex.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/EachOf.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "elements/filetypes/FileNameDialog.h"
#include "elements/filetypes/Losses.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/SafePaths.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/VolumeFiles.h"
#include "files/io/DiskPath.h"
#include "files/io/FileStamps.h"
#include "files/io/FileTransaction.h"
#include "files/translations/TIdiomaDef.h"
#include "net/http/HttpTransfer.h"
#include "settings/TConfig.h"
#include "view/Messages.h"
#include "view/WindowCallbacks.h"
#include "view/commands/CommandRow.h"
#include "view/commands/Edits.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/ElementFiles.h"
#include "view/files/Saving.h"
#include "view/terrain/SlowJob.h"
#include "view/tools/FieldEdits.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "waypoints/TBalizasBase.h"

namespace {

using Call = const CommandCall&;
// Opens, saves, closes, renames, copies, sends and deletes files on behalf of the view; the table
// at the end binds the commands to their handlers and states. Whatever leaves the program, by mail
// or as a copy in a folder, first passes through the functions that get changed files and their
// attachments saved, and these may ask the user. Removals that still wait are finished before
// files are written, renamed or deleted here by element. Deleting reads the open tracks and lists
// into undo records while their file still exists, and closes them once it has gone. Copying puts
// its targets in place in one transaction.
constexpr int kWarningNoFile = 33001;

// A folder counts as well, since an element may stand for one. An empty name is on no disk.
bool OnDisk(const TStringNomFitx& name) {
    return name.strlen() &&
           (TFitxUtils::Verifica_Existencia_Archivo(name) || TFitxUtils::Verifica_Existencia_Carpeta(name));
}

// Renaming goes by this too, not only deleting.
bool MayDelete(TElementoGPS& e) { return e.PermisoBorrarArchivo() && !e.bits.solo_lectura; }

// In a selection one element that belongs to a file is enough.
CommandState OfFile(Call call) {
    return {std::ranges::any_of(EachOf(*call.element), &TElementoGPS::GetPersistentElem)};
}
// Sending yields a single file name, so a multiple selection is refused.
CommandState OfOneFile(Call call) { return {call.element->Tipo() != OBJ_Multiple && OfFile(call).enabled}; }
// Not so one whose file was saved over by another element: that one's content lies there now.
bool ContentLiesInFile(const TElementoGPS& e) { return HasFile(e) && !(e.bits.nuevo && e.bits.modificado); }
bool LiesOnDisk(TElementoGPS* e) { return MayDelete(*e) && ContentLiesInFile(*e); }
CommandState OfDeletableFile(Call call) { return {MayDelete(*call.element)}; }
// One suitable element enables the command; the handler then picks the elements with the same test
// and leaves the others alone.
CommandState OfFileOnDisk(Call call) { return {std::ranges::any_of(EachOf(*call.element), LiesOnDisk)}; }

// ---- Opening

void Click_Command_Archivo_Abrir(CommandCall& call) {
    // With a parameter that file is opened directly. Otherwise the user chooses, and what is
    // selected afterwards counts as the element made.
    if (*call.param)
        call.made = call.view.Abre_Archivo(call.param, nullptr, "/mayrun", OPEN_MakeVisible);
    else if (call.view.FileOpen(nullptr, TA_General, nullptr))
        call.made = call.view.GetObjetoSeleccionado();
}

// The parameter's first letter names the list.
void Click_Command_Archivo_RecentFiles_n(CommandCall& call) {
    TConfigRecent& list = Config->GetConfigRecent(call.param);
    // Read again before the index is used, so that the entry comes from the list as stored now.
    list.ReadRecents();
    const ETipoArchivo type = list.Letter == 'M'   ? TA_Mapas
                              : list.Letter == 'T' ? TA_Vuelos
                              : list.Letter == 'W' ? TA_Balizas
                              : list.Letter == 'R' ? TA_Rutas
                                                   : TA_None;
    // The ids have to be consecutive: the first recent command gives index 0, the second 1.
    call.made =
        call.view.Abre_Archivo(list[call.id - CMD_RecentFile1], nullptr, "/mayrun", OPEN_MakeVisible, type);
}

// ---- Saving and closing

void Click_Command_Popup_Archivo_Guardar(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // The line editor is closed first, so that what was being drawn is part of what gets saved.
    view.Tool<LineEditor>().Finaliza_Edit_Track();
    // The selection is saved as a group of files. Any other element is saved through the file that
    // holds it, which may be an element above it; without such a file nothing is done.
    if (call.element == &view.Datos().selection)
        view.SaveFiles(FilesOf(*call.element));
    else if (TElementoGPS* file = call.element->GetPersistentElem())
        view.SaveFile(*file);
}

void Click_Command_Popup_Archivo_Guardar_Como(CommandCall& call) {
    call.view.Tool<LineEditor>().Finaliza_Edit_Track();
    // "Each is saved under its own name..."
    if (call.element->Tipo() == OBJ_Multiple) ShowMessage(PtrIdiomaDef->DudazUZI[13], MB_Ok);
    call.view.SaveFileAs(*call.element);
}

void Close(CommandCall& call) { call.view.CloseFile(*call.element); }

void CloseAllFiles(CommandCall& call) {
    // The factory workspace opens only if everything was closed; when CloseAll answers false, the
    // workspace stays.
    if (CloseAll(call.view)) OpenFactoryWorkspace(call.view);
}

CommandState WithChanges(Call call) {
    VectorP<TElementoGPS> changed(10, 10, false);
    call.view.Datos().Obten_Modificados(changed);
    // Removals that still wait count as changes, for they have yet to be finished.
    return {changed.Numero() > 0 || call.view.Tool<Removals>().Waiting()};
}

CommandState WithChangedTracks(Call call) {
    TElementoGPS& tracks = *call.view.Datos().Collection(OBJ_TrackSet);
    bool changed = call.view.Tool<Removals>().Waiting();
    for (int i = 0; i < tracks.Numero() && !changed; i++) {
        // What is tested is the file that holds the track, not the track itself. The search ends
        // at the first change.
        const TElementoGPS *track = tracks.ElemN(i), *file = track ? track->GetPersistentElem() : nullptr;
        changed = file && file->Modificado();
    }
    return {changed};
}

void SaveAllTracks(CommandCall& call) {
    call.view.Anula_ZoomPan();
    // Finished before the tracks are saved, so that the files are written without what was
    // removed.
    call.view.Tool<Removals>().Finish();
    call.view.Datos().Guarda_Vuelos_Preguntando(true);
    call.view.Datos_Modificados(nullptr);
}

// ---- Workspaces and sets

void Click_Command_Conjunto_Abrir(CommandCall& call) {
    call.view.FileOpen(call.param, TA_Perfiles, PtrIdiomaDef->Menu[25]);  // "Open a workspace"
}

void Click_Command_Conjunto_Guardar(CommandCall& call) {
    TStringNomFitx name(call.param);
    // If this answers false the command ends here, before a name is asked for.
    if (!call.view.GuardarTodo(true)) return;
    if (!name.strlen()) {
        // Only proposed when no name came with the command; the dialog replaces it with the one
        // chosen.
        name = DString(PtrIdiomaDef->Menu[1902]) << ".cjt";  // "Workspace"
        const char* title = PtrIdiomaDef->Menu[26];          // "Save the workspace"
        if (!Get_Nombre_Archivo(TA_Perfiles, name, GNA_Guardar, title)) return;
    }
    DString error;
    // The comma keeps the hourglass alive: a temporary lasts to the end of the full expression,
    // and so through the whole saving.
    const bool saved = (TRelojTierra(), call.view.Guarda_Perfil(name, error));
    if (saved) Nuevo_Archivo_Recent(name, OBJ_None, TA_Perfiles);
    if (!saved) call.view.ShowError(error);
}

void Click_Command_Conjuntos_Crear(CommandCall& call) {
    TConjuntoElemsGPS& sets = call.view.Datos().ElementSets();
    // The new set is stored in the call and tested in one go; with none made, nothing is announced
    // or selected.
    if (!(call.made = sets.CreaNuevo())) return;
    call.view.Datos_Modificados(&sets);
    call.view.SetObjetoSeleccionado(call.made, -1, true);
}

void Click_Command_Conjuntos_Cerrar_Todos(CommandCall& call) {
    call.view.CloseFiles(call.view.Datos().ElementSets().Members());
}

// ---- The file on the disk

void Click_Command_Popup_Archivo_Enviar_Email(CommandCall& call) {
    // An empty name means that there was no file, that the user refused, or that writing failed;
    // then no mail is begun.
    if (const TStringNomFitx file = FileToSend(call.view, *call.element); file.strlen())
        call.view.Datos().Envia_Archivo_Email(file);
}

void Click_Command_Popup_Archivo_FileExplorer(CommandCall& call) {
    // A path in the parameter takes precedence over the element's own.
    Show_File_Explorer(*call.param ? TStringNomFitx(call.param) : call.element->nombre);
}

// What isn't a file itself but has an editable title, such as an item within a file, gets a new
// title. Otherwise the element is renamed through the document.
void Click_Command_Popup_Archivo_Renombrar(CommandCall& call) {
    TElementoGPS& e = *call.element;
    DString name = e.nombre.nom_fitx_sinext();
    TValCampo title;
    const bool hasTitle = !e.IsFile() && e.Campo_Global_Editable(CAMPO_TrackTitle) &&
                          e.Retorna_Val_Campo_Global1(CAMPO_TrackTitle, title, false, true);
    // Proposes the present title where there is one, else the file name without its extension.
    if (hasTitle && title.texto.strlen()) name = title.texto;
    // "New name"
    if (!MayDelete(e) || !Execute_Dialog_Input(PtrIdiomaDef->Vuelos[209], PtrIdiomaDef->ProgramName(), name))
        return;
    // Comes after the dialog, so that cancelling leaves the waiting removals as they were.
    call.view.Tool<Removals>().Finish();
    // The condition is hasTitle; the value before it is merely declared here, so that it lives for
    // this statement.
    if (TValCampo typed(0, name, nullptr); hasTitle)  // by which one knows it within its file
        ChangeField(&call.view.Datos(), e, CAMPO_TrackTitle, typed);
    else if (call.view.Datos().Renombra_Elemento(&e, name))
        RegistraComun(DString("---> Rename Element : ") << e.nombre);
    call.view.Modificado_Objetos(false, nullptr);
}

// Tried as a file and then as a folder. An empty name is stopped before it reaches either call.
bool DeleteFromDisk(const TStringNomFitx& name) {
    return name.strlen() && (TFitxUtils::Delete_File(name) || TFitxUtils::Borra_Carpeta(name));
}

// A folder goes with all that it holds, also what the data tree doesn't list.
DString NameToDelete(const TElementoGPS& e) {
    namespace fs = std::filesystem;
    const DString name = e.nombre.nom_fitx_ext();
    std::error_code failed, unknown;
    // The error code keeps this from throwing. A plain file, or a path that can't be examined, is
    // listed by name alone.
    if (!fs::is_directory(e.nombre.c_str(), failed)) return name;
    int files = 0;
    // Counts the files at every depth but not the folders: two files beside a subfolder with three
    // give 5.
    for (fs::recursive_directory_iterator entry(e.nombre.c_str(), failed), end; !failed && entry != end;
         entry.increment(failed))
        files += !entry->is_directory(unknown);
    // "%s (the whole folder, files: %d)"
    return DString().Dsprintf(PtrIdiomaDef->DudazUZI[24231], name.c_str(), files);
}

// The open tracks and lists that were read from its file, which may be only listed, or from those in its
// folder.
std::vector<TElementoGPS*> ReadFrom(TDatos_VarnoGPS& document, TElementoGPS& file) {
    std::vector<TElementoGPS*> open;
    const auto take = [&open](TElementoGPS* e) {
        constexpr TTipoObjetoGPS kReadWhole[] = {OBJ_Track, OBJ_Route, OBJ_WaypointFile, OBJ_ElementSet};
        // Other kinds aren't taken, nor an element whose changed content no longer lies in the
        // file under its name.
        if (e && std::ranges::count(kReadWhole, e->Tipo()) && ContentLiesInFile(*e)) open.push_back(e);
    };
    if (!TFitxUtils::Verifica_Existencia_Carpeta(file.nombre)) {
        take(&file);
        // The element given may be a mere entry for the file, so the one that is open under the
        // same name is looked for.
        if (open.empty()) take(document.Busca_Elemento_GPS_nom(file.nombre));
        return open;
    }
    // The empty part adds a closing slash. Without it the folder "trips" would also match a file
    // in "trips-old", as the paths are compared by their beginning.
    const std::string folder = std::filesystem::path(ResolvedPath(file.nombre)) / "";
    for (TElementoGPS* all : std::initializer_list<TElementoGPS*>{
             &document.Tracks(), &document.Rutas(), &document.Balizas(), &document.ElementSets()})
        for (int i = 0; i < all->Numero(); i++)
            if (TElementoGPS* e = all->ElemN(i); e && ResolvedPath(e->nombre).starts_with(folder)) take(e);
    return open;
}

// Writes a deleted file again, as it was, once undo has brought back the track or list that was read from it.
// Until then it waits in memory, as they do: nothing of it is left on the disk.
class DeletedFile : public MeasuredUndo {
public:
    // Has to run before the file is deleted: the stamp, time, rights and content are all taken
    // from the disk here.
    DeletedFile(TVisor_VarnoGPS& view, TElementoGPS& e)
        : view_(view),
          element_(&e),
          name_(e.nombre),
          stamp_(FileStamps::Note(e.nombre)),
          wasChanged_(e.bits.modificado),
          states_(StatesOf(e)) {
        const std::string path = DiskPath(name_);
        std::error_code onPhone;
        time_ = std::filesystem::last_write_time(path, onPhone);
        rights_ = std::filesystem::status(path, onPhone).permissions();
        TFicheroZKV file;
        // If the file can't be opened, isWhole_ stays false and undo won't write anything from
        // this record.
        if (!file.Abre(name_, TFicheroZKV::MF_Read | TFicheroZKV::MF_Binary)) return;
        content_.resize(size_t(file.FileSize64()));
        // True only once the reading succeeded; Write relies on it.
        isWhole_ = file.LeeTokenBin(content_.data(), std::ssize(content_));
    }
    // Counts the file's content too, which undo holds in memory.
    size_t Bytes() override { return sizeof *this + content_.size(); }
    // Closes what is open of it, if it has gone. That is marked as changed: it is all that is left, until
    // undo has written the file, too.
    static void Close(std::unique_ptr<DeletedFile> file) {
        TVisor_VarnoGPS& view = file->view_;
        TElementoGPS* const e = file->element_;
        // Called whether or not deleting succeeded, so it looks for itself: while the name is
        // still on the disk the element stays open, and the record is freed on return.
        if (!view.Verifica_Objeto(e) || OnDisk(file->name_)) return;
        // Undo takes a plain pointer. Ownership is given up only if it accepted the record;
        // otherwise the unique_ptr still frees it.
        if (const CompleteEdit complete(view.Datos().undo, *e); view.Datos().undo.Empila_UndoV(file.get()))
            static_cast<void>(file.release());
        e->bits.modificado = true;
        view.Elimina_Objeto(*e);
    }
    // Answers true on every path, also when nothing is left to restore or the writing failed.
    bool Undo() override {
        TElementoGPS* const e = element_;
        if (!view_.Verifica_Objeto(e)) return true;
        view_.SetObjetoSeleccionado(e, -1, true);
        if (!(e->nombre == name_)) return true;  // it has left its file, which is open again
        if (DString error; OnDisk(name_)) {
            LeaveFile(*e);  // another one has the name meanwhile
        } else if (Write(error)) {
            // Close had marked the element as changed. With its file back it gets its earlier mark
            // again, so changes that were unsaved before the deletion still count as unsaved.
            e->bits.modificado = wasChanged_;
            Inherit(*e, states_);
        } else if (error.strlen()) {
            // The message is shown later, so the error is captured by value and the view instead
            // of this record, which may be gone by then.
            view_.Post([&view = view_, error] { view.ShowError(error); });
        }
        view_.Datos().ClearManagerFiles();
        return true;
    }

private:
    bool Write(DString& error) const {
        constexpr int kMode = TFicheroZKV::MF_Write | TFicheroZKV::MF_Binary | TFicheroZKV::MF_Safe;
        TFicheroZKV file;
        // An incomplete record isn't written, or a part of the file would stand on the disk under
        // its name as if it were the whole.
        if (!isWhole_) return false;
        TFitxUtils::Crea_Carpeta(name_, true);  // it may have gone with the file
        if (!file.Abre(name_, kMode, &error)) return false;
        file.PonTokenBin(content_.data(), std::ssize(content_));
        // Writing can still fail on closing, so the answer here decides whether the file counts as
        // restored.
        if (!file.CierraEx(true, &error)) return false;
        const std::string path = DiskPath(name_);
        std::error_code onPhone;
        std::filesystem::permissions(path, rights_, onPhone);
        // Set after the file is closed, because writing gives it a new time. Only if this succeeds
        // is the old stamp put back, as the stamp belongs to the file with its old time.
        std::filesystem::last_write_time(path, time_, onPhone);
        if (!onPhone) FileStamps::Recall(name_, stamp_);
        return true;
    }

    TVisor_VarnoGPS& view_;
    // A reference rather than a bare pointer: the element is closed and brought back while this
    // record waits.
    const RefElemento element_;
    const TStringNomFitx name_;
    const DString stamp_;
    const bool wasChanged_;
    const ContentStates states_;
    std::filesystem::file_time_type time_;
    std::filesystem::perms rights_;
    std::string content_;
    bool isWhole_ = false;
};

// Asks once for all the files, then deletes them one by one as a single step of undo. Files that
// couldn't be deleted are gathered and named in one message at the end.
void Click_Command_Popup_Archivo_Eliminar_Disk(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // Held by references that can be tested, since deleting one entry may close others of the
    // list.
    std::vector<RefElemento> files;
    for (TElementoGPS* e : EachOf(*call.element))
        if (LiesOnDisk(e)) files.emplace_back(e);
    // Joins names with commas: "a.trk" and then "b.gpx" give "a.trk, b.gpx".
    const auto append = [](DString& names, const DString& name) {
        names << (names.strlen() ? ", " : "") << name;
    };
    DString all, failed;
    for (const RefElemento& file : files) append(all, NameToDelete(*file));
    // "Delete from the disk? %s"
    if (files.empty() || (!IsForced(call.param) && !AskCarefully(WithName(PtrIdiomaDef->DudazUZI[104], all))))
        return;
    {
        const TRelojTierra hourglass;
        // Ends with this block, and so does the joint undo step; the view is told once, after
        // both.
        const QuietChanges quiet(view);
        view.Tool<Removals>().Finish();
        const TUndoEditElementoGPS::OneAction together(view.Datos().undo);
        for (const RefElemento& file : files) {
            // Gone already, for instance because it lay in a folder that was deleted before it.
            if (!file) continue;
            // Copied, because the element may be closed before its name is needed for the log or
            // the message.
            const TStringNomFitx name = file->nombre;
            std::vector<std::unique_ptr<DeletedFile>> open;
            // The records are made before the deletion since they read the files. A folder may
            // give several, a single file gives one at most.
            for (TElementoGPS* e : ReadFrom(view.Datos(), *file))
                open.push_back(std::make_unique<DeletedFile>(view, *e));
            const bool deleted = DeleteFromDisk(name);
            // Done even when deleting failed, for a folder may have lost some of its files. Each
            // record checks whether its own has gone.
            for (auto& one : open) DeletedFile::Close(std::move(one));
            if (!deleted) {
                append(failed, name.nom_fitx_ext());
                continue;
            }
            RegistraComun(DString("---> Delete File Disk : ") << name);
            // Removes what no record has closed, such as the entry of a folder or of a kind that
            // isn't kept for undo.
            if (view.Verifica_Objeto(file)) view.Elimina_Objeto(*file);
        }
    }
    view.Modificado_Objetos(false, nullptr);
    // "Couldn't delete %s"
    if (failed.strlen()) ShowMessage(WithName(PtrIdiomaDef->Menu[648], failed), MB_Error);
}

// What is open and changed of the files that are attached to it.
VectorP<TElementoGPS> ChangedAttachments(TVisor_VarnoGPS& view, TElementoGPS& e) {
    VectorS<TStringNomFitx> own, attached;
    e.Lista_Todos_Archivos(own, attached);
    // Resolved paths are compared, so that one file reached by two spellings still matches.
    std::set<std::string> names;
    for (const TStringNomFitx& name : attached) names.insert(ResolvedPath(name));
    VectorP<TElementoGPS> changed(10, 10, false);
    // Without attachments the document isn't searched, and the result is empty.
    if (!names.empty()) view.Datos().Obten_Modificados(changed);
    // Runs backwards, so that taking one out doesn't shift those still to be looked at.
    for (int i = changed.Numero(); i-- > 0;)
        if (!names.contains(ResolvedPath(changed[i].nombre))) changed.Elimina(i);
    return changed;
}

// The changes replace what the file holds, and may be meant for the copy alone.
bool MayBeSaved() {
    // "The file has to be saved first."
    return ShowMessage(PtrIdiomaDef->Menu[1155], MB_OkCancel | MB_Information) != ANSWER_Cancel;
}

// True only if each file of the element is saved in the end. A single file goes the way of
// EnsureObjSaved, which may propose a name; several get one question together.
bool EnsureAllSaved(TVisor_VarnoGPS& view, TElementoGPS& e) {
    view.Tool<Removals>().Finish();
    VectorP<TElementoGPS> files = FilesOf(e);
    if (files.Numero() == 1) return EnsureObjSaved(view, files[0]);
    VectorP<TElementoGPS> unsaved = ChangedAttachments(view, e);
    // Adds the files themselves to their changed attachments, leaving out one that is already
    // listed.
    for (TElementoGPS& file : files)
        if (!file.SavedOk() && unsaved.Busca_Numero(&file) < 0) unsaved.Anyade(file);
    if (!unsaved.Numero()) return true;
    if (!MayBeSaved()) return false;
    view.SaveFiles(unsaved);
    // Saving may be refused for one of the files, so each is asked again instead of relying on the
    // call.
    for (TElementoGPS& file : FilesOf(e))
        if (!file.SavedOk()) return false;
    return true;
}

// A file to be copied and the folder it is meant for; `attached` tells apart what a file refers to
// from what belongs to it.
struct SentFile {
    TStringNomFitx source, folder;
    bool attached;
};

// The source of each target. Of several files of one name, the later ones get " (2)" and so on; what lies in
// its folder already keeps its own. Attached ones take their folder along, where the copy finds them.
std::map<std::string, TStringNomFitx> CopiesOf(const std::vector<SentFile>& files) {
    std::map<std::string, TStringNomFitx> copies;
    // The first pass takes the files that lie in their target folder already, so that they hold
    // their names before the others compete for them.
    for (const bool liesThere : {true, false})
        for (const auto& [source, folder, attached] : files) {
            TStringNomFitx target = source.nom_fitx_ext();
            target.Set_Path(folder);
            // Skips what isn't on the disk, and whatever belongs to the other pass.
            if (!OnDisk(source) || SameFile(source, target) != liesThere) continue;
            const DString name = target.nom_fitx_sinext();
            // A name counts as taken only if a different file holds it; the same source listed
            // twice is no clash.
            const auto isTaken = [&] {
                const auto other = copies.find(target.c_str());
                return other != copies.end() && !SameFile(other->second, source);
            };
            if (attached && isTaken()) {
                target = source.nom_fitx_ext();
                // With "a/photo.jpg" and "b/photo.jpg" both attached and meant for one folder, the
                // second goes to "b/photo.jpg" within it.
                target.Set_Path(TStringNomFitx(folder) << TStringNomFitx(source.npath()).nom_fitx_ext());
            }
            // Starts from the bare name each time, so a third "walk.trk" becomes "walk (3).trk"
            // and not "walk (2) (3).trk".
            for (int n = 2; isTaken(); n++) target.Set_nom_fitx_sinext(DString(name) << " (" << n << ")");
            copies.emplace(target.c_str(), source);
        }
    // Left out only now: files already in place needn't be copied, but had to hold their names
    // until here.
    std::erase_if(copies, [](const auto& copy) { return SameFile(copy.second, copy.first.c_str()); });
    return copies;
}

// A member of a set has the set's file.
bool LiesInFile(TElementoGPS& e) {
    // One element without a file of its own or of its set is enough to refuse. The menu state and
    // the handler share this test.
    return std::ranges::all_of(EachOf(e),
                               [](const TElementoGPS* one) { return one->IsFile() || IsMemberOfSet(*one); });
}

// With the files that belong to them: a map's image, attachments. The parameter is the folder.
void Click_Command_Popup_SendTo_Other(CommandCall& call) {
    // May be null, as the command stands in a table that also serves calls without an element.
    TElementoGPS* const e = call.element;
    DString folder = call.param;
    // "Folder to copy it to"
    if (!e || !LiesInFile(*e) || !EnsureAllSaved(call.view, *e) ||
        (!*call.param && !SelectDirectory(nullptr, PtrIdiomaDef->Windows[17], folder)))
        return;
    std::vector<SentFile> files;
    for (TElementoGPS& file : FilesOf(*e)) {
        VectorS<TStringNomFitx> own, attached;
        file.Lista_Todos_Archivos(own, attached);
        // The file itself joins its companions. Should it be listed already, CopiesOf merges the
        // two entries.
        own.Anyade(file.nombre);
        for (const auto* list : {&own, &attached})
            for (const TStringNomFitx& name : *list)
                files.push_back({name, FolderInCopy(name, file.nombre, folder), list == &attached});
    }
    const auto copies = CopiesOf(files);
    // Asked once for all targets, and before anything is written.
    const bool replaces = std::ranges::any_of(copies, [](auto& copy) { return OnDisk(copy.first.c_str()); });
    if (replaces && !AskCarefully(PtrIdiomaDef->DudazUZI[21902])) return;  // "... Replace them?"
    std::vector<DString> stamps;
    // Taken before the copying and in the map's order, so that the loop afterwards can match stamp
    // and target by counting.
    for (const auto& [target, source] : copies) stamps.push_back(FileStamps::Note(target.c_str()));
    DString name;
    e->Nom__Elemento(name);
    const bool copied = RunSlowJob(name, [&](DString& error, TMonitorProc* monitor) {
        FileTransaction all;
        for (const auto& [target, source] : copies) {
            // A target may lie in a subfolder that doesn't exist yet, as with attachments that
            // take their folder along.
            TFitxUtils::Crea_Carpeta(TStringNomFitx(target.c_str()).Obten_Carpeta());
            // Each file is copied to the place that the transaction names. If one fails, the job
            // returns before Commit, which is what puts the targets in place.
            if (!TFitxUtils::Copy(source, all.Stage(target.c_str()), error, true, monitor)) return false;
        }
        return all.Commit(error);
    });
    // Where such a file is open, its next save has to ask.
    for (size_t i = 0; const auto& [target, source] : copies) FileStamps::Recall(target.c_str(), stamps[i++]);
    // "It has been copied."
    if (copied && !*call.param) ShowMessage(PtrIdiomaDef->Menu[1111], MB_Information);
}

void Click_Command_Popup_Archivo_QuitarFavorito(CommandCall& call) {
    // The file to remove comes in the parameter alone; without it nothing happens, even if an
    // element is given.
    if (!*call.param) return;
    Config->Files.Favorites_Files.Saca_Archivo(call.param);
    if (call.view.Window().onActu_Favoritos) call.view.Window().onActu_Favoritos(false);
}

}  // namespace

// Finds the switch anywhere in the parameter, which mustn't be null because strstr reads it.
bool IsForced(const char* param) { return std::strstr(param, "/force=1"); }

// True if the file is saved or has just been. An unsaved one costs a question, and refusing that
// or the save itself gives false.
bool EnsureObjSaved(TVisor_VarnoGPS& view, TElementoGPS& file) {
    view.Tool<Removals>().Finish();
    if (file.SavedOk()) return EnsureAttachedSaved(view, file);
    if (!MayBeSaved()) return false;
    // A name that is still to be chosen is proposed as one that phones and other programs read.
    const TStringNomFitx own = file.nombre;
    TStringNomFitx gpx = own;
    gpx.Cambia_Ext("gpx");
    // Proposed only for a waypoint or route kind that has no name yet, and only if GPX would lose
    // nothing of it; otherwise its own format stays.
    if (NeedsName(file) && dynamic_cast<TBalizasBase*>(&file) && !LostInFile(file, gpx).strlen())
        file.nombre = gpx;
    const bool saved = view.SaveFile(file) && file.SavedOk();
    // The save came to nothing, so the proposal is withdrawn. A name other than the proposal is
    // left alone.
    if (!saved && file.nombre == gpx) file.nombre = own;
    // The user has agreed to saving already, so the attachments follow without a second question.
    if (saved) EnsureAttachedSaved(view, file, true);
    return saved;
}

bool EnsureAttachedSaved(TVisor_VarnoGPS& view, TElementoGPS& e, bool isTold) {
    const VectorP<TElementoGPS> changed = ChangedAttachments(view, e);
    // With no changed attachments nothing is asked, and the answer is true.
    if (!changed.Numero()) return true;
    if (!isTold && !MayBeSaved()) return false;
    view.SaveFiles(changed);
    return true;
}

// Gives the name of a file ready to be sent, or an empty one if there is none. A member of a set
// is written to a GPX copy of its own, so that the rest of the set isn't sent along.
TStringNomFitx FileToSend(TVisor_VarnoGPS& view, TElementoGPS& e) {
    TElementoGPS* const file = e.GetPersistentElem();
    if (!file) return {};
    if (file->Tipo() != OBJ_ElementSet || file == &e)
        return EnsureObjSaved(view, *file) ? file->nombre : TStringNomFitx();
    // Climbs to the member directly below the set: from a point of a track in it, to that track.
    // The loop ends because the file found above is a set and isn't e itself.
    TElementoGPS* member = &e;
    while (member->padre->Tipo() != OBJ_ElementSet) member = member->padre;
    // A mail program may read it long after this program has ended, and with it its temporary files.
    std::error_code failed;
    const std::filesystem::path prefix = std::filesystem::temp_directory_path(failed) / "varnogps-sent-";
    std::string folder;
    // A new folder for each copy, so the file can keep a plain name without meeting an earlier
    // one.
    FolderLock::CreatePrivate(prefix.c_str(), folder);
    TStringNomFitx copy;
    copy.Set_Path_y_Fitx((folder + "/").c_str(),
                         PlainFileName(member->Get_Nom_Guardar_Como().nom_fitx_ext().View()));
    if (DString error; !WriteGpxCopy(*member, nullptr, copy, error))
        return view.ShowError(error), TStringNomFitx();
    return copy;
}

void Show_File_Explorer(const TStringNomFitx& name) {
    // A web address is passed on too, though it is not on the disk.
    if (OnDisk(name) || IsWebAddress(name.View())) {
        TFitxUtils::Show_File_Explorer(name);
        return;
    }
    Warning_VarnoGPS(kWarningNoFile, DString("Show_File_Explorer: no folder, no file. ") << name, 0);
    ShowMessage(WithName(PtrIdiomaDef->DudazUZI[50], name), MB_Error);  // "File not found: %s"
}

// Builds the rows anew on each call. Several ids share one handler, as with saving a file, a map
// or a route, where the element decides what is written.
CommandRows FileCommands() {
    CommandRows rows = {
        {CMD_OpenFile, TABLE_Desktop, Click_Command_Archivo_Abrir},
        {CMD_MakeRoadMap, TABLE_Global,
         [](CommandCall& call) {
             // The dialog is titled with the command's own name, so both change together in a
             // translation.
             DString title;
             NomComanda(CMD_MakeRoadMap, title);
             call.view.FileOpen(call.param, TA_Creadores, title);
         },
         [](Call call) { return CommandState{call.view.HasCommand(CMD_ImportMap)}; }},
        {CMD_SaveFile, TABLE_Element, Click_Command_Popup_Archivo_Guardar, OfFile},
        {CMD_SaveMap, TABLE_Element, Click_Command_Popup_Archivo_Guardar, OfFile},
        {CMD_SaveRoute, TABLE_Element, Click_Command_Popup_Archivo_Guardar, OfFile},
        {CMD_SaveAs, TABLE_Element, Click_Command_Popup_Archivo_Guardar_Como},
        {CMD_SaveAll, TABLE_Global, [](CommandCall& call) { call.view.GuardarTodo(false); }, WithChanges},
        {CMD_SaveAllTracks, TABLE_Desktop, SaveAllTracks, WithChangedTracks},
        {CMD_CloseFile, TABLE_Element, Close, OfFile},
        {CMD_CloseRoute, TABLE_Element, Close, OfFile},
        {CMD_CloseAll, TABLE_Global, CloseAllFiles},
        {CMD_OpenWorkspace, TABLE_Global, Click_Command_Conjunto_Abrir},
        {CMD_SaveWorkspace, TABLE_Global, Click_Command_Conjunto_Guardar, WithMap},
        {CMD_NewWorkspace, TABLE_Global, Click_Command_Conjuntos_Crear},
        {CMD_CloseWorkspace, TABLE_Global, Click_Command_Conjuntos_Cerrar_Todos,
         [](Call call) { return CommandState{call.view.Datos().ElementSets().Numero() > 0}; }},
        {CMD_RunScript, TABLE_Desktop,
         [](CommandCall& call) { call.view.FileOpen(call.param, TA_Scripts, TitleOf(call)); }},
        {CMD_SendToFolder, TABLE_AnyElement, Click_Command_Popup_SendTo_Other,
         [](Call call) { return CommandState{call.element && LiesInFile(*call.element)}; }},
        {CMD_RemoveFromFavourites, TABLE_AnyElement, Click_Command_Popup_Archivo_QuitarFavorito},
        {CMD_SendByEMail, TABLE_Element, Click_Command_Popup_Archivo_Enviar_Email, OfOneFile},
        {CMD_ShowInFileBrowser, TABLE_Element, Click_Command_Popup_Archivo_FileExplorer,
         [](Call call) { return CommandState{*call.param || HasFile(*call.element)}; }},
        {CMD_Rename, TABLE_Element, Click_Command_Popup_Archivo_Renombrar, OfDeletableFile},
        {CMD_DeleteFromDisk, TABLE_Element, Click_Command_Popup_Archivo_Eliminar_Disk, OfFileOnDisk},
    };
    // Adds one row per recent file. All share a handler that works out the entry from the id, so
    // the ids between the two ends must stay without gaps.
    for (TComandasVarnoGPS id = CMD_RecentFile1; id <= CMD_RecentFile10; id++)
        rows.push_back({id, TABLE_Global, Click_Command_Archivo_RecentFiles_n});
    return rows;
}
