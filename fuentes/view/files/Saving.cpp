// Saving and closing files.
#include <algorithm>
#include <unordered_set>

#include "base/TRegistra.h"
#include "base/threads/TProcesosLentos.h"
#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/TForm_Guardar_Todo.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/FileCollection.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/EachOf.h"
#include "elements/filetypes/Losses.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/Warning_VarnoGPS.h"
#include "files/folders/TFitxUtils.h"
#include "files/folders/TGestorArchivosTemporales.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/RelativeLinks.h"
#include "maps/element/TMapa.h"
#include "maps/mapset/TCjtoCharts.h"
#include "tracks/TTrackRutaBase.h"
#include "view/Messages.h"
#include "view/PendingDialogs.h"
#include "view/TPilaZoomsPrevios.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/WindowCallbacks.h"
#include "view/commands/PhotoCommands.h"
#include "view/files/AutomaticWorkspace.h"
#include "view/files/BackgroundListing.h"
#include "view/files/MovedWaypoints.h"
#include "view/files/Saving.h"
#include "view/files/UnsavedChanges.h"
#include "view/navigation/LiveInput.h"
#include "view/navigation/RouteDetail.h"
#include "view/terrain/SceneCommands.h"
#include "view/tools/Insertion.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "view/tools/TLineaMedicionDistancia.h"
#include "waypoints/TBalizas.h"

namespace {

constexpr int kWarningNoFile = 33100;
constexpr int kBothScrollBars = 3;

// What a workspace doesn't tell of the data that is closed for now.
struct ClosedForNow {
    // `pending` is true from NoteOpen until OpenAgain takes the struct out of the view. Until then
    // CloseForNow doesn't note the selection anew, and CloseAll leaves no undo step.
    bool pending = false, newWaypoints = false;  // the latter: whether their file was open
    // A name and not a pointer, as the element is closed in between. It is empty if nothing was
    // selected.
    TStringNomFitx selected;
    std::vector<std::unique_ptr<TElementoGPS>> changed;  // and not saved
};

// One that was emptied has its file still, and what was in it would be back at the next start.
bool WasNeverFilled(const TElementoGPS& file) {
    // A track or route is empty without points, a waypoint file or a set without children. Other
    // kinds, such as a map, don't count as empty here.
    const auto* line = dynamic_cast<const TTrackRutaBase*>(&file);
    const bool isList = file.Tipo() == OBJ_WaypointFile || file.Tipo() == OBJ_ElementSet;
    const bool isEmpty = line ? !line->NumeroPuntos() : isList && !file.Numero();
    return isEmpty && !HasFile(file);
}

// Its panel closes with the map.
bool GivesUpCalibration(const TElementoGPS* file) {
    // "Leave the calibration without saving it?"
    return !file || !IsBeingCalibrated(*file) || AskCarefully(PtrIdiomaDef->Mapas[41]);
}

// True if all was saved or the user chose not to. The guard lasts as long as the if statement, so
// it has ended when the failure is announced below.
bool SaveAllToClose(TVisor_VarnoGPS& view) {
    if (const QuietChanges quiet(view); view.GuardarTodo(true)) return true;
    view.Modificado_Objetos(false, nullptr);  // all stays open, and some may be saved under new names
    return false;
}

// With the folder or the set that they are in.
std::vector<std::unique_ptr<TElementoGPS>> TakeOutChanged(TVisor_VarnoGPS& view) {
    // A change deep in a set is found at its own element, but what is taken out is the outermost
    // element that holds it.
    VectorP<TElementoGPS> changed(10, 10, false);
    view.Datos().Obten_Modificados(changed);
    std::vector<RefElemento> files;
    for (TElementoGPS& e : changed) {
        // The climb ends below the document's own collection for the parent's kind. A changed
        // track in a set goes up to the set; a track that lies directly in the collection of
        // tracks stays as it is.
        TElementoGPS* file = &e;
        while (file->padre && view.Datos().Collection(file->padre->Tipo()) != file->padre) file = file->padre;
        files.emplace_back(file);
    }
    std::vector<std::unique_ptr<TElementoGPS>> taken;
    // Two changed members of one set both lead to that set, so it can be in the list twice. A null
    // result of TakeOut is left out.
    for (const RefElemento& file : files)
        if (auto out = file ? view.Tool<Removals>().TakeOut(*file) : nullptr) taken.push_back(std::move(out));
    return taken;
}

// Maps and photos go on reading their files.
bool IsReadWhole(const TElementoGPS& file) {
    return dynamic_cast<const TBalizasBase*>(&file) || file.Tipo() == OBJ_ElementSet;
}

// Instead of what was opened from their files meanwhile, unless that has changed as well: that keeps its
// file.
void AddAgain(TVisor_VarnoGPS& view, std::vector<std::unique_ptr<TElementoGPS>> changed,
              const TMapa* made = nullptr) {
    TDatos_VarnoGPS& document = view.Datos();
    // If nothing is open under the name, the element is just added. An unchanged namesake is taken
    // out first, unless it is `made`. A changed one stays, and the returning element leaves its
    // file to it, if it is of a kind that was read whole.
    for (auto& file : changed) {
        TElementoGPS* const open = document.Busca_Elemento_GPS_nom(file->nombre);
        const bool bothChanged = open && open->Modificado();
        if (open && open != made && !bothChanged)
            if (auto out = view.Tool<Removals>().TakeOut(*open)) view.PostDeleteElem(*out.release());
        // Ownership passes to the document only if it accepts the element: the release stands in
        // the else branch, and runs there whether or not both have changed. A refused element
        // still belongs to `changed`.
        if (DString error; !document.Anyade_Objeto(file.get(), error))
            view.ShowError(error);
        else if (TElementoGPS& returned = *file.release(); bothChanged && IsReadWhole(returned))
            LeaveFile(returned);
    }
}

}  // namespace

bool IsBeingCalibrated(const TElementoGPS& e) {
    const auto* map = dynamic_cast<const TMapa*>(&e);
    return map && map->calibrationDisplay;
}

bool NeedsName(const TElementoGPS& file) { return !file.nombre.strlen() || file.bits.nuevo; }

// If no name is needed, this is true without a look at the disk, even if the file was deleted
// since. Otherwise the name must be absolute and lead to an existing file or folder.
bool HasFile(const TElementoGPS& file) {
    return !NeedsName(file) ||
           (file.nombre.Path_Absoluto() && (TFitxUtils::Verifica_Existencia_Archivo(file.nombre) ||
                                            TFitxUtils::Verifica_Existencia_Carpeta(file.nombre)));
}

// The calibration is asked about first, as it may be unsaved though the map has no other change.
// What is unchanged or was never filled then passes without a question.
bool SavedOrGivenUp(TElementoGPS& file) {
    if (!GivesUpCalibration(&file)) return false;
    if (!file.Modificado() || WasNeverFilled(file)) return true;
    if (file.Tipo() == OBJ_PhotoFolder) return SavePhotosOrGiveUp(file);
    return ElemsIO.Guarda_Elemento_Preguntando(file);
}

bool TVisor_VarnoGPS::SaveFile(TElementoGPS& e, bool closeAfter) {
    Tool<Removals>().Finish();
    // Nothing is written for an empty element without a name. To save it counts as done, and to
    // close it just removes it.
    if (e.Es_Vacio() && NeedsName(e)) return !closeAfter || Elimina_Objeto(e);
    // A member can't be written apart from its set, so the set is saved in its place, going up one
    // level per call if sets are nested. With `closeAfter` only the member is removed then; the
    // set stays open.
    if (TElementoGPS* set =
            e.padre && e.padre->Tipo() == OBJ_ElementSet && e.padre->IsFile() ? e.padre : nullptr)
        return SaveFile(*set) && (!closeAfter || Elimina_Objeto(e));
    if (!e.IsFile()) {
        Warning_VarnoGPS(kWarningNoFile, DString("---> Save File (!IsFile) : ") << e.nombre, 1);
        return false;
    }
    RegistraComun(DString("---> Save File : ") << e.nombre);
    // Read before saving, which may give the element its name and so change the answer.
    const bool gotName = NeedsName(e);
    DetailWhole(*this, e);
    // `kept` lasts through the save and ends with this statement, before anything is closed or
    // announced.
    if (const MovedWaypoints::InOldFiles kept(Tool<MovedWaypoints>(), &e); !SaveInOwnFile(e)) return false;
    if (gotName) Datos().ClearManagerFiles();
    if (closeAfter) return Elimina_Objeto(e);
    Modificado_Objetos(false, &e);
    return true;
}

// What lay in a file with others goes on in its own; the former file stays as it is.
static void GoOnAlone(TElementoGPS& e, const TStringNomFitx& nameInSet) {
    auto* const set = dynamic_cast<TConjuntoElemsGPS*>(e.padre);
    if (!set || set->IsRoot()) return;
    // The set needs something in the place of the element that leaves it: what its file holds, or
    // else a copy as the element is now, under its former name and with its links settled for the
    // set. If neither can be had, nothing is exchanged.
    std::unique_ptr<TElementoGPS> stays = set->ReadAgain(e);
    if (!stays && (stays = CopyOf(e))) {
        stays->nombre = nameInSet;
        SettleLinks(*stays, *set);
    }
    if (stays) set->Exchange(e, std::move(stays));
}

bool TVisor_VarnoGPS::SaveFileAs(TElementoGPS& e) {
    Tool<Removals>().Finish();
    DetailWhole(*this, e);
    // A copy, since saving changes the name in the element. If the name is the same afterwards,
    // the element stays where it is in its set.
    const TStringNomFitx former = e.nombre;
    const bool saved = ElemsIO.Guarda_Elemento_Como(e);
    if (saved && e.nombre != former) GoOnAlone(e, former);
    // Of several elements some may have been saved before one failed, so the views are told in
    // that case as well.
    if (!saved && e.Tipo() != OBJ_Multiple) return false;
    Datos().ClearManagerFiles();
    Modificado_Objetos(false, nullptr);  // some of several may bear their new names
    return saved;
}

void TVisor_VarnoGPS::SaveFiles(const VectorP<TElementoGPS>& files) {
    PendingDialogs& pending = Tool<PendingDialogs>();
    if (!pending.onFileOpen) {  // names are asked for at once
        VectorP<TElementoGPS> due(10, 10, false);
        for (const TElementoGPS& file : files)
            if (!file.bits.autoguardar) due.Anyade(const_cast<TElementoGPS*>(&file));
        // The pointer is checked before it is used. False comes back only for an element that is
        // still there, wasn't saved and still has a persistent element.
        ElemsIO.SaveEach(due, [this](TElementoGPS& file) {
            return !Verifica_Objeto(&file) || SaveFile(file) || !file.GetPersistentElem();
        });
        Datos().ClearManagerFiles();
        return Modificado_Objetos(false, nullptr);
    }
    for (const TElementoGPS& file : files)
        if (!file.bits.autoguardar) pending.PushDlgStats(DLG_Save, const_cast<TElementoGPS*>(&file));
    pending.PopDlgStats();
}

static bool SaveAll(TVisor_VarnoGPS& view, VectorP<TElementoGPS>& changed) {
    bool saved = false;
    {
        // The inner block ends this guard before the automatic saving below, which makes one of
        // its own.
        const MovedWaypoints::InOldFiles kept(view.Tool<MovedWaypoints>());
        saved = view.Datos().Guarda_Elementos(changed, true);
    }
    view.Guarda_Elementos_autoguardar();  // without what is in its new file now
    return saved;
}

bool TVisor_VarnoGPS::GuardarTodo(bool offerNo) {
    Tool<Removals>().Finish();
    VectorP<TElementoGPS> changed(10, 10, false);
    Datos().Obten_Modificados(changed);
    // Backwards, as a removal moves up what follows: if number 1 of three goes, number 2 has been
    // looked at already. Without `offerNo` the loop doesn't run, and files that were never filled
    // are saved like others.
    for (int i = changed.Numero(); offerNo && i-- > 0;)
        if (WasNeverFilled(changed[i])) changed.Elimina(i);
    if (!changed.Numero()) return true;
    // One file that doesn't save itself is enough for the question; if all do, they are saved
    // without it.
    bool ask = false;
    for (const TElementoGPS& file : changed) ask |= !file.bits.autoguardar;
    if (ask && !TForm_Guardar_Todo().Ejecuta(changed, offerNo)) return false;
    // If the new file of moved waypoints is left out while the list they came from is saved, they
    // have to be back in the list before it is written. So this comes after the user's choice and
    // before the saving.
    if (offerNo)
        Tool<MovedWaypoints>().ReturnThose([&](const TElementoGPS& file, const TElementoGPS& list) {
            return changed.Busca_Numero(&file) < 0 && changed.Busca_Numero(&list) >= 0;
        });
    for (TElementoGPS& file : changed) DetailWhole(*this, file);
    // The list may be empty now, if the user chose to save nothing. That is a success, so that
    // closing can go on.
    const bool saved = !changed.Numero() || SaveAll(*this, changed);
    Modificado_Objetos(false, nullptr);
    return saved;
}

bool TVisor_VarnoGPS::Guarda_Elementos_autoguardar() {
    Tool<Removals>().Finish();
    SaveAutomaticWorkspace(*this);
    const auto nameOfActive = [this] {
        const TBalizas* const active = Datos().Balizas().Active();
        return active ? active->nombre : TStringNomFitx();
    };
    // The active list is compared by name before and after, as saving may put another in its
    // place. The title and the list are brought up to date only if the name differs.
    const TStringNomFitx before = nameOfActive();
    const MovedWaypoints::InOldFiles kept(Tool<MovedWaypoints>());
    const bool saved = Datos().Guarda_Elementos_autoguardar();
    if (!(nameOfActive() == before)) SetTitulo(), Datos_Modificados(&Datos().Balizas());  // it gave way
    return saved;
}

// ---- Closing

static bool MayClose(TVisor_VarnoGPS& view, TElementoGPS& file) {
    if (file.Modificado()) DetailWhole(view, file);
    // It lasts until the result is known, so it covers a save that SavedOrGivenUp makes.
    const MovedWaypoints::InOldFiles kept(view.Tool<MovedWaypoints>(), &file);
    return SavedOrGivenUp(file);
}

bool TVisor_VarnoGPS::CloseFile(TElementoGPS& e, bool ignoreMap) {
    // As with a single one, the file that holds it is closed: nothing is deleted from it.
    if (&e == &Datos().selection) return CloseFiles(FilesOf(e));
    // A member stands for the file that holds it. The reference is tested only after Removals has
    // finished, which may have removed the file.
    const RefElemento file = e.GetPersistentElem();
    Tool<Removals>().Finish();
    if (!file || !MayClose(*this, *file) || !Elimina_Objeto(*file, false, ignoreMap)) return false;
    Tool<MovedWaypoints>().GivenUp();
    return true;
}

// A list that was saved before its waypoints' new file was given up.
static void SaveWhatReturns(TVisor_VarnoGPS& view, const std::vector<RefElemento>& closing) {
    // The answers are read off the files: one that still has changes after the questions was given
    // up, the others count as saved.
    std::unordered_set<const TElementoGPS*> saved, givenUp;
    for (const RefElemento& file : closing)
        if (file) (file->Modificado() ? givenUp : saved).insert(file);
    view.Tool<MovedWaypoints>().ReturnThose([&](const TElementoGPS& file, const TElementoGPS& list) {
        return givenUp.contains(&file) && saved.contains(&list);
    });
    // Waypoints that came back change a list that was just saved. If list A was saved and their
    // new file B was not, they return to A, and A is written again without a question.
    for (const RefElemento& file : closing)
        if (saved.contains(file) && file->Modificado()) SaveInOwnFile(*file);
}

using Elements = std::unordered_set<const TElementoGPS*>;

// A set is whole if each of its members is chosen or is itself a whole set. An empty set inside
// another is whole too, and so doesn't keep the outer one open.
static bool IsWholeAmong(const Elements& closing, TElementoGPS& e) {
    if (closing.contains(&e)) return true;
    if (e.Tipo() != OBJ_ElementSet) return false;
    for (int i = 0; i < e.Numero(); i++)
        if (TElementoGPS* const member = e.ElemN(i); member && !IsWholeAmong(closing, *member)) return false;
    return true;
}

// Those of members of a set too, unless more is in them: then `staying` gets their names.
static std::vector<RefElemento> FilesToClose(const VectorP<TElementoGPS>& list, DString& staying) {
    Elements closing, known;
    for (const TElementoGPS& e : list) closing.insert(&e);
    std::vector<RefElemento> files;
    for (int i = list.Numero() - 1; i >= 0; i--) {
        if (!list.Existe(i) || !(list[i].IsFile() || IsMemberOfSet(list[i]))) continue;
        TElementoGPS* const file = list[i].GetPersistentElem();
        // Several chosen elements of one file lead to the same file, which is looked at once. If a
        // set holds three tracks and two are chosen, its name goes to `staying`; with all three it
        // is closed.
        if (!file || !known.insert(file).second) continue;
        if (IsWholeAmong(closing, *file))
            files.emplace_back(file);
        else
            staying << (staying.strlen() ? ", " : "") << file->nombre.nom_fitx_ext();
    }
    return files;
}

// All questions come before the first file is closed: who cancels one keeps all.
bool TVisor_VarnoGPS::CloseFiles(const VectorP<TElementoGPS>& list) {
    DString staying;
    const std::vector<RefElemento> files = FilesToClose(list, staying);
    Tool<Removals>().Finish();
    bool all = true;
    // The count tells the removals below whether one of them has left an undo step. With 5 steps
    // before, the first passes false; once there are 6, the others pass true.
    const int steps = Datos().undo.Numero();
    {
        const QuietChanges quiet(*this);
        // The first refusal ends the questions. A file that is gone meanwhile counts as agreed.
        all = std::ranges::all_of(files, [this](const RefElemento& file) {
            return !Verifica_Objeto(file) || MayClose(*this, *file);
        });
        if (all) SaveWhatReturns(*this, files);
        if (all)
            for (const RefElemento& file : files) {
                // Checked again, as saving what returns and the removals before this one come
                // after the questions. A removal that fails doesn't stop the others, but makes the
                // result false.
                if (!Verifica_Objeto(file)) continue;
                all &= Elimina_Objeto(*file, Datos().undo.Numero() > steps);
            }
    }
    Tool<MovedWaypoints>().GivenUp();
    Modificado_Objetos(false, nullptr);
    // "Not closed, because other things are in the same file: %s"
    if (all && staying.strlen()) ShowMessage(WithName(PtrIdiomaDef->Menu[22618], staying), MB_Information);
    return all;
}

// The list is empty afterwards, so a second call adds nothing twice. Both KeepUnsavedChanges and
// Clear_All_b call this as the program ends.
void BringBackChanged(TVisor_VarnoGPS& view) {
    AddAgain(view, std::exchange(view.Tool<ClosedForNow>().changed, {}));
}

bool TVisor_VarnoGPS::Clear_All_b(bool closing) {
    if (closing) BringBackChanged(*this);  // to be asked about
    // At the end the panels have asked already.
    if (!closing && !GivesUpCalibration(Datos().Mapas().Primario())) return false;
    // A refusal returns here while everything is still open; the moving map is stopped only after
    // the last question.
    if (!AskToStopMovingMap(*this, closing) || !SaveAllToClose(*this)) return false;
    if (closing && Window().onCloseForNow) Window().onCloseForNow();  // what they list may have a new name
    StopMovingMap(*this);
    Clear_All_2(*this, closing);
    return true;
}

// Nothing is closed here. The callers still have to note what is open and write the workspace
// before Clear_All_2 empties the document.
static bool MayCloseAll(TVisor_VarnoGPS& view) {
    if (!GivesUpCalibration(view.Datos().Mapas().Primario()) || !AskToStopMovingMap(view, false) ||
        !SaveAllToClose(view))
        return false;
    StopMovingMap(view);
    return true;
}

static ClosedForNow NoteOpen(TVisor_VarnoGPS& view) {
    TElementoGPS* const selected = view.GetObjetoSeleccionado();
    // For a selected waypoint or other part of a file the file's name is noted, since that is what
    // OpenAgain looks for.
    const TElementoGPS* const file =
        selected && !selected->IsFile() ? selected->GetPersistentElem() : selected;
    return {true, view.Datos().Balizas().Active() != nullptr, file ? file->nombre : "", {}};
}

bool CloseForNow(TVisor_VarnoGPS& view, TStringNomFitx& workspace) {
    if (!MayCloseAll(view)) return false;
    workspace = GestorArchivosTemporales.Nuevo(kOpenAgain);
    // Written while everything is still open. If that fails, nothing is closed.
    if (DString error; !view.Guarda_Perfil(workspace, error)) {
        view.ShowError(error);
        return false;
    }
    auto& closed = view.Tool<ClosedForNow>();
    // A second call before OpenAgain keeps the first selection and workspace name. Noting them
    // again would also destroy the changed elements that `changed` holds already; Clear_All_2
    // appends to these.
    if (!closed.pending) {
        closed = NoteOpen(view);
        view.Tool<AutomaticSaving>().closedForNow = workspace;
    }
    if (view.Window().onCloseForNow) view.Window().onCloseForNow();
    Clear_All_2(view, false, &closed.changed);
    return true;
}

void ShowIfOutOfSight(TVisor_VarnoGPS& view, TMapa& map) {
    TRectCoord seen, extent;
    map.Incre_Extremos(extent);
    // The map is left where it is if any part of its extent touches the visible area. Without a
    // visible area the view goes to it.
    if (!view.Obten_Rect_Pantalla(seen) || !seen.Rect_Contacto(extent))
        view.Zoom_To_it(&map, -1, 0, false, false);
}

void OpenAgain(TVisor_VarnoGPS& view, const TStringNomFitx& workspace, TMapa* made, bool wasOpen) {
    // A reference, as the map may be gone once the workspace is open; the view then returns to the
    // former selection.
    const RefElemento map = made;
    ClosedForNow closed = std::exchange(view.Tool<ClosedForNow>(), {});
    view.Tool<AutomaticSaving>().closedForNow = "";
    // Before the workspace is opened: afterwards AddAgain would take out again what that has just
    // read under the same names.
    AddAgain(view, std::move(closed.changed), made);
    DString error;
    if (!view.Abrir_Perfil(workspace, error, nullptr, false))
        view.ShowError(error);
    else if (closed.newWaypoints)
        OpenFileOfNewWaypoints(view);
    if (view.Window().onOpenAgain) view.Window().onOpenAgain();
    // Without a new map the former selection returns, if it is found by its name. A map that was
    // open before is selected instead. Only a map that is new goes to the front, becomes the
    // primary one and is zoomed to.
    if (!map || wasOpen) {
        TElementoGPS* const selected = map ? static_cast<TElementoGPS*>(map)
                                       : closed.selected.strlen()
                                           ? view.Datos().Busca_Elemento_GPS_nom(closed.selected)
                                           : nullptr;
        if (selected) view.SetObjetoSeleccionado(selected, -1, true);
        if (map) ShowIfOutOfSight(view, *made);
        return;
    }
    view.Datos().Mapas().Pon_Delante(made);
    view.Datos().Mapas().Set_Primario(made);
    view.Set_IDC_Projection();
    view.Modificado_Objetos(false, nullptr, DM_Opened);  // the window's title and the properties name it
    view.Zoom_To_it(map, -1, 0, false, false);
}

namespace {

class ClosedAll : public MeasuredUndo {
public:
    // To be made before Clear_All_2, while the selection and the open files can still be noted. If
    // the workspace can't be written, `kept` stays false and CloseAll leaves no undo step.
    explicit ClosedAll(TVisor_VarnoGPS& view)
        : closed(NoteOpen(view)), view_(view), workspace_(GestorArchivosTemporales.Nuevo(kOpenAgain)) {
        DString ignored;
        kept = view.Guarda_Perfil(workspace_, ignored);
    }
    // Elements with unsaved changes live on in this step, so their memory counts as its own.
    size_t Bytes() override {
        size_t bytes = sizeof *this;
        for (const auto& file : closed.changed) bytes += file->MemoriaUsada();
        return bytes;
    }
    bool Undo() override {
        // The lambda runs later, perhaps when this step is gone, so it takes the data and a copy
        // of the workspace's name with it. ClosedForNow can only be moved; the shared pointer
        // keeps the lambda copyable.
        auto all = std::make_shared<ClosedForNow>(std::move(closed));
        view_.Post([&view = view_, all, workspace = workspace_] {
            view.Tool<ClosedForNow>() = std::move(*all);
            OpenAgain(view, workspace, nullptr);
        });
        return true;
    }

    ClosedForNow closed;
    bool kept = false;

private:
    TVisor_VarnoGPS& view_;
    const TStringNomFitx workspace_;
};

}  // namespace

bool CloseAll(TVisor_VarnoGPS& view) {
    if (view.Tool<ClosedForNow>().pending) return view.Clear_All_b(false);  // more comes back by itself
    if (!MayCloseAll(view)) return false;
    auto step = std::make_unique<ClosedAll>(view);
    // Without a workspace nothing could be opened again, so the unsaved changes go with the rest.
    Clear_All_2(view, false, step->kept ? &step->closed.changed : nullptr);
    // Only now, as Clear_All_2 clears the undo list, and as the step's size includes the elements
    // it has just received. If the list doesn't take the step, it is deleted here with them.
    if (step->kept && view.Datos().undo.Empila_UndoV(step.get(), false)) static_cast<void>(step.release());
    return true;
}

void Clear_All_2(TVisor_VarnoGPS& view, bool closing, std::vector<std::unique_ptr<TElementoGPS>>* changed) {
    TDatos_VarnoGPS& document = view.Datos();
    RegistraComun("Clear_All_2");
    // While the active list is still there; the collections are emptied further down.
    document.Balizas().KeepNameOfActive();
    EmptyMovingMap(view, closing);
    view.Tool<Removals>().Finish();
    view.Tool<BackgroundListing>().CancelAll();
    // The workspace is saved while the files are still open, since it would list nothing after
    // they are closed.
    if (closing) {
        StopSimulator3D(view);  // the next start has none
        if (const DString error = SaveAutomaticWorkspace(view);
            error.strlen())  // nobody will see the status line
            ElemsIO.MessageBoxIO(error, PtrIdiomaDef->ProgramName(), MB_Error);
        view.Tool<AutomaticSaving>().started = false;  // nothing is open from here on
    }
    if (!closing) view.Aborta2();
    view.Tool<LineEditor>().lines = nullptr;  // they go with their map
    // What points to elements is let go before these are destroyed: the selection, the measuring,
    // the former zooms and the camera's anchor.
    document.selection.elems.Vacia();
    view.SetObjetoSeleccionado(nullptr, -1, false);
    view.Tool<TLineaMedicionDistancia>().Cancel();
    view.Tool<TPilaZoomsPrevios>() = {};
    view.Tool<AbsentFiles>() = {};
    document.cameraAnchor = nullptr;
    view.idc.Proyeccion_NULL();
    view.idc.modo = MODE_Flat;
    {
        const TRelojTierra hourglass;
        const QuietChanges quiet(view);
        // The undo steps go before the elements that they may refer to.
        document.undo.Clear();
        // What is to survive is taken out first, since emptying the collections ends the rest. It
        // is appended, so what the list held before stays in it.
        if (changed) std::ranges::move(TakeOutChanged(view), std::back_inserter(*changed));
        for (TElementoGPS* collection : std::initializer_list<TElementoGPS*>{
                 &document.ElementSets(), &document.Balizas(), &document.Rutas(), &document.Tracks(),
                 document.Collection(OBJ_ElevationModelSet), document.Collection(OBJ_PhotoSet),
                 &document.Mapas()})
            if (collection) collection->Vacia();
    }
    // After the emptying, as a copy goes if its element is gone or has no changes. Those that
    // KeepUnsavedChanges has written are in a list of their own and stay.
    if (closing) DropSavedCopies(view);
    view.idc.DisableScrolls(kBothScrollBars);
    // Told once, after the guard above has ended.
    view.Modificado_Objetos(false, nullptr);
}
