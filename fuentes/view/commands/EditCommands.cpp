// The commands that delete, and that take a change back.
#include "document/TDatos_VarnoGPS.h"
#include "document/folders/TManagerFilesMain.h"
#include "elements/EachOf.h"
#include "elements/lifetime/RefElemento.h"
#include "files/folders/TFitxUtils.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/commands/Edits.h"
#include "view/commands/FileCommands.h"
#include "view/files/Saving.h"
#include "view/tools/LineEditor.h"
#include "view/tools/Removals.h"
#include "view/tools/RoadRouteDraft.h"
#include "waypoints/TBaliza.h"

namespace {

using Call = const CommandCall&;
// These are single bits of a mask, to be tested with &, not compared.
constexpr int kMayCut = 2, kMayDelete = 8;  // of PuedeCopiarCortarPegarBorrar

bool Confirmed(const CommandCall& call, const char* question, TElementoGPS& e) {
    DString name;
    e.Nom__Elemento(name);
    // A forced command skips the dialog, because the question is only evaluated when IsForced is
    // false.
    return IsForced(call.param) || AskYesNo(WithName(question, name));
}

bool HasSelectedPoints(const TElementoGPS* e) {
    // Null and elements of other kinds fail the cast and give false, so callers needn't check
    // first.
    const auto* track = dynamic_cast<const TVolGPS*>(e);
    return track &&
           std::ranges::any_of(track->puntos, [](const TPuntVol& p) { return bool(p.Estado.selected); });
}

// What the folders of the data tree list is on the disk, open or not: there only the file itself can go.
bool IsListed(const TElementoGPS* e) {
    // A multiple selection is judged by the type that Tipo_Obj_0 gives, a single element by its
    // own.
    const auto* several = dynamic_cast<const TElementoGPSMultipleProps*>(e);
    return e && (several ? several->Tipo_Obj_0() : e->Tipo()) == OBJ_DataFolder;
}

bool IsDeletableFile(TElementoGPS* e) {
    // Folders of the tree fail here, as do files whose root forbids deleting; anything that isn't
    // an entry of the tree fails the cast.
    const auto* entry = dynamic_cast<const TManagerFiles*>(e);
    return entry && entry->tipo_nodo == TManagerFiles::NODE_File && e->PermisoBorrarArchivo() &&
           !entry->raiz->sin_borrar;
}

// What is removed has a file of its own, which stays.
bool OnlyCloses(const TElementoGPS* e) {
    // A file that was never saved has nothing on the disk, so it fails here and gets the sterner
    // question.
    return e->GetPersistentElem() == e && TFitxUtils::Verifica_Existencia_Archivo(e->nombre);
}

bool HasSelectedLinePoints(Call call) { return call.view.Tool<LineEditor>().HasSelectionOf(call.element); }

bool HasChanges(const TElementoGPS& file) {
    // A file that is being calibrated counts as changed even if its own flag isn't set yet.
    return file.IsFile() && (file.Modificado() || IsBeingCalibrated(file));
}

// Whether to give up its changes: the only question then.
bool ClosingAsks(Call call) {
    // With points selected, Delete removes those and not the file, so this answers false and the
    // ordinary question is asked. The element must not be null.
    const TElementoGPS& e = *call.element;
    return HasChanges(e) && !e.bits.autoguardar && !HasSelectedLinePoints(call) && !HasSelectedPoints(&e);
}

// Points that are selected go before their line or track. A file with changes isn't dropped unasked.
void Delete(CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    // While a route is edited, its selected waypoint takes the place of the route, so that the key
    // doesn't remove the whole route.
    call.element = SelectedInEditor(call);
    // The order matters: selected points come before the element that holds them, and a changed
    // file must be caught before the last branch, which removes without CloseFile.
    if (HasSelectedLinePoints(call))
        view.Key_Delete();
    else if (HasSelectedPoints(call.element))
        view.Ejecuta_Comanda_Obj(CMD_DeleteSelectedPoints, call.element);
    else if (IsListed(call.element))
        view.Ejecuta_Comanda_Obj(CMD_DeleteFromDisk, call.element);
    else if (call.element == &view.Datos().selection)
        view.Ejecuta_Comanda_MultpObj(CMD_DeleteWaypoint);
    else if (call.element && HasChanges(*call.element))
        view.CloseFile(*call.element);
    else if (call.element)
        view.Elimina_Objeto(*call.element);
}

CommandState CanDelete(Call call) {
    TElementoGPS* const e = call.element;
    // One entry that may not be deleted, such as a folder, disables the command for the whole
    // selection.
    if (IsListed(e)) return {std::ranges::all_of(EachOf(*e), IsDeletableFile)};
    // A polyline needs only the cut bit. A mask of 2 therefore lets a polyline go, but not another
    // element, as 2 & 8 is 0.
    const int needed = e && e->Tipo() == OBJ_Polyline ? kMayCut : kMayDelete;
    // A multiple selection passes without a look at its members. A file needs only a parent and
    // passes even if read-only, while other elements also need the bit and must be writable.
    return {e && (e->Tipo() == OBJ_Multiple ||
                  (e->GetPadre() &&
                   (e->IsFile() || (e->PuedeCopiarCortarPegarBorrar() & needed && !e->EsSoloLectura()))))};
}

void Click_Command_Popup_Waypoints_Eliminar(CommandCall& call) {
    TElementoGPS* e = call.element;
    if (e->Tipo() == OBJ_Route && call.view.selectedPart >= 0) e = e->ElemN(int(call.view.selectedPart));
    // The reference turns empty if the waypoint goes away while the question is open, which is why
    // it is tested again after the answer.
    const RefElemento waypoint = call.view.Datos().Busca_Waypoint(e);
    if (waypoint && waypoint->EsSoloLectura()) return;
    // "Do you really want to delete the waypoint %s?"
    if (waypoint && Confirmed(call, PtrIdiomaDef->Balizas[3], *waypoint) && waypoint)
        call.view.Elimina_Objeto(*waypoint);
}

void Click_Command_Popup_Archivo_Eliminar(CommandCall& call) {
    if (call.element->Tipo() == OBJ_Waypoint) return Click_Command_Popup_Waypoints_Eliminar(call);
    const RefElemento e = call.element;
    // The state is tested here too, so that running the command while it is disabled does nothing.
    if (!CanDelete(call).enabled) return;
    // The mild question needs every element to have its file on the disk; a single one without it
    // brings the sterner text.
    const char* question = std::ranges::all_of(EachOf(*e), OnlyCloses)
                               // "Remove %s from the open data? Nothing on the..."
                               ? PtrIdiomaDef->DudazUZI[20814]
                               // "Do you really want to delete %s?"
                               : PtrIdiomaDef->DudazUZI[20807];
    // Listed files and changed files skip this question. The reference is tested last, because the
    // element may vanish while the dialog is open.
    if ((IsListed(e) || ClosingAsks(call) || Confirmed(call, question, *e)) && e) Delete(call);
}

void Click_Command_Edit_Undo(CommandCall& call) {
    call.view.Tool<StatusTexts>().ForgetChanges();
    // Undoing goes through Removals because a removal may still be waiting there, outside the undo
    // stack; CanUndo looks at both for the same reason. The route draft is only told if something
    // was undone.
    if (call.view.Tool<Removals>().Undo()) call.view.Tool<RoadRouteDraft>().AfterUndo();
}

CommandState CanUndo(Call call) {
    return {call.view.Datos().undo.CanUndo() || call.view.Tool<Removals>().Waiting()};
}

void Click_Command_Edit_Redo(CommandCall& call) {
    // Redo exists only for the line editor, and only while it has lines.
    if (LineEditor& editor = call.view.Tool<LineEditor>(); editor.lines) editor.RedoStep();
}

CommandState CanRedo(Call call) {
    LineEditor& editor = call.view.Tool<LineEditor>();
    return {editor.lines && editor.CanRedo()};
}

}  // namespace

CommandRows EditCommands() {
    // Delete asks nothing by itself, whereas removing from the open data puts its question first
    // and then calls it.
    return {
        {CMD_Delete, TABLE_AnyElement, Delete, CanDelete},
        {CMD_RemoveAttachment, TABLE_Element, Delete},
        {CMD_RemoveFromOpenData, TABLE_Element, Click_Command_Popup_Archivo_Eliminar, CanDelete},
        {CMD_DeleteWaypoint, TABLE_Element, Click_Command_Popup_Waypoints_Eliminar},
        {CMD_Undo, TABLE_Desktop, Click_Command_Edit_Undo, CanUndo},
        {CMD_Redo, TABLE_Desktop, Click_Command_Edit_Redo, CanRedo},
    };
}
