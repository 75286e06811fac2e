/*
 * Records the changes that commands make to the data of the view, so that they can be undone, and
 * works out which track, point, map or waypoint file a command is meant for. Changes to an element
 * pass through ChangeElement, which stores the old state, runs the given function and settles what
 * happens to a signature; new files pass through AddNamedFile, which hands them to the document.
 * Both use the document's undo stack, and unless a step is grouped with the one before, they first
 * finish the removals still waiting. The row builders at the end join the search for the target to
 * a command's function, so that it runs only when there is a target.
 */
#include "view/commands/Edits.h"

#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/TForm_MessageBox_Check.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "elements/SignatureQuestion.h"
#include "elements/filetypes/NamesToSave.h"
#include "elements/filetypes/TElemsIO.h"
#include "elements/lifetime/RefElemento.h"
#include "elements/undo/MeasuredUndo.h"
#include "files/ini/TvarConfig.h"
#include "files/translations/TIdiomaDef.h"
#include "tracks/TVolGPS.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/sections/TTramoTrack.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/tools/Removals.h"
#include "view/tools/ViewMouse.h"
#include "waypoints/TBalizas.h"

namespace {

// Whose signature covers the element: a track's covers its points, too.
TElementoGPS& SignedFile(TElementoGPS& e) {
    TElementoGPS* const track = e.GetPadreTipo(OBJ_Track);
    return track ? *track : e;
}

// Only a signed track asks, so only tracks are compared.
unsigned long long VersionOf(const TElementoGPS& file) {
    const auto* track = dynamic_cast<const TVolGPS*>(&file);
    // Other elements give 0 before and after a change, so they compare as unchanged.
    return track ? track->Version() : 0;
}

// An undo step that calls a function instead of restoring a copy. Its reference to the element
// turns empty when the element is gone, and the step then does nothing.
class UndoByCall : public MeasuredUndo {
public:
    UndoByCall(TElementoGPS& e, std::function<void()> back, size_t bytes)
        : element_(&e), back_(std::move(back)), bytes_(bytes) {}

    // The step can't measure what the function holds, so the caller states that part.
    size_t Bytes() override { return sizeof *this + bytes_; }
    TElementoGPS* Element() const override { return element_; }
    bool IsGone() const override { return !element_; }
    bool Undo() override {
        // This must come before the call, since the function may hold a plain reference to the
        // element, as the one of RememberNewMap does.
        if (IsGone()) return false;
        back_();
        // The function may have removed the element itself, so the reference is read again before
        // the element is marked as changed.
        if (TElementoGPS* const e = element_) e->TeModifique();
        return true;
    }

private:
    const RefElemento element_;
    const std::function<void()> back_;
    const size_t bytes_;
};

}  // namespace

void RememberHow(TVisor_VarnoGPS& view, TElementoGPS& e, std::function<void()> back, size_t bytes,
                 bool grouped) {
    if (!grouped) view.Tool<Removals>().Finish();
    auto step = std::make_unique<UndoByCall>(e, std::move(back), bytes);
    // The stack owns the step only if it accepts it. Releasing it earlier would leak a refused
    // one, which the unique_ptr now destroys.
    if (view.Datos().undo.Empila_UndoV(step.get(), grouped)) static_cast<void>(step.release());
}

void RememberNewMap(TVisor_VarnoGPS& view, TElementoGPS& map) {
    RememberHow(view, map, [&view, &map] { view.Elimina_Objeto(map); });
}

bool TellIfReadOnly(TVisor_VarnoGPS& view, const TElementoGPS& e) {
    // The search climbs from the element through its parents to the read-only file, as the message
    // has to name that file and not, say, a point in it.
    const TElementoGPS* file = &e;
    while (file && !(file->bits.solo_lectura && file->IsFile())) file = file->padre;
    // "%s is read-only. To change it, save it under another name."
    if (file)
        view.Tool<StatusTexts>().Tell(WithName(PtrIdiomaDef->Balizas[20324], file->nombre.nom_fitx_ext()),
                                      true);
    // The element itself gives the answer; the search above only serves the message.
    return e.EsSoloLectura();
}

// Whether a signature is at stake shows when the change is made: what changes nothing asks nothing. Only a
// copy of the whole file brings it back.
bool ChangeElement(TVisor_VarnoGPS& view, TElementoGPS& e, const std::function<bool()>& change,
                   bool grouped) {
    if (TellIfReadOnly(view, e)) return false;
    if (!grouped) view.Tool<Removals>().Finish();
    TUndoEditElementoGPS& undo = view.Datos().undo;
    TElementoGPS& file = SignedFile(e);
    const CompleteEdit complete(undo, e);
    // Signature, flag and version must be read before the change, as they are compared with or put
    // back after it.
    const int signature = file.Tipo_Firma();
    const bool wasChanged = file.bits.modificado;
    const auto version = VersionOf(file);
    const bool remembered =
        undo.Empila(signature == TVolGPS::kUnsigned ? e : file, TUndoEditElementoGPS::MODIFIES, grouped);
    // False means that nothing was changed, so the step is dropped. If none was stored, cancelling
    // would hit an earlier one.
    if (!change()) {
        if (remembered) undo.UndoCancel(e);
        return false;
    }
    // Only a foreign signature leads to the question, and only if the track's version moved: 7
    // before and 7 after asks nothing.
    const bool asks = signature == TVolGPS::kForeignSignature && VersionOf(file) != version;
    const bool confirmed = !asks || AskToLoseSignature({&file});
    if (asks && confirmed) file.Cancela_Firma(TVolGPS::kDropAnySignature);
    // After a refusal the old state is restored, and the flag is put back so that a file without
    // changes doesn't count as changed. The view is told in either case.
    if (!confirmed && undo.TakeBack()) file.bits.modificado = wasChanged;
    view.Modificado_Objetos(false, &e);
    return confirmed;
}

TStringNomFitx UnusedName(TVisor_VarnoGPS& view, const TStringNomFitx& wanted) {
    // The cast selects the overload for elements; without it this function would call itself
    // without end.
    return UnusedName(static_cast<TElementoGPS&>(view), wanted);
}

TElementoGPS* AddNewFile(TVisor_VarnoGPS& view, std::unique_ptr<TElementoGPS> file, bool grouped) {
    // A file without a name keeps it empty.
    if (file->nombre.strlen()) file->nombre = UnusedName(view, file->nombre);
    return AddNamedFile(view, std::move(file), grouped);
}

TElementoGPS* AddNamedFile(TVisor_VarnoGPS& view, std::unique_ptr<TElementoGPS> file, bool grouped) {
    if (!grouped) view.Tool<Removals>().Finish();
    const CompleteEdit complete(view.Datos().undo, *file);
    file->bits.nuevo = true;
    // The document gets the bare pointer while file still owns it, so a refused file is destroyed
    // on return. Only after success does release hand it over, and the undo step is stored after
    // that, so a failure leaves none behind.
    if (DString error; !view.Datos().Anyade_Objeto(file.get(), error)) {
        view.ShowError(error);
        return nullptr;
    }
    TElementoGPS* const added = file.release();
    added->TeModifique();
    view.Datos().undo.Empila(*added, TUndoEditElementoGPS::CREATES, grouped);
    view.Modificado_Objetos(false, added);
    // Editing a track or route ends before the new file becomes the selected object.
    LeaveTrackOrRoute(view);
    view.SetObjetoSeleccionado(added, -1, true);
    return added;
}

void LeaveTrackOrRoute(TVisor_VarnoGPS& view) {
    if (view.Estado() == VIEW_EditingTrack || view.Estado() == VIEW_EditingRoute) view.Aborta2();
}

TRectCoord SeenArea(TVisor_VarnoGPS& view) {
    TRectCoord seen;
    // Without something to show, or if the conversion fails, the result is an empty default area,
    // which callers must expect.
    if (view.Visor2DVacio() || !view.idc.cvar_inv(view.idc.GetClientRectV(), seen)) return {};
    return seen;
}

bool HasMapToDrawOn(TVisor_VarnoGPS& view) {
    if (!view.Visor2DVacio()) return true;
    ShowMessage(PtrIdiomaDef->DudazUZI[68], MB_Error);  // "Open a map or some data first."
    return false;
}

void ShowNotice(const char* text, TboolConfig& stillWanted) {
    // The dialog works on a plain copy, and the setting is written once it has closed. An
    // unattended run shows nothing and leaves the setting alone.
    bool again = stillWanted;
    if (!again || TElemsIO::Unattended::Now()) return;
    TForm_MessageBox_Check().Ejecuta(text, PtrIdiomaDef->ProgramName(), MB_Question, again);
    stillWanted = again;
}

void CloseAllOf(TVisor_VarnoGPS& view, TElementoGPS& collection, const TElementoGPS* except) {
    // The files are gathered first and closed in one call, so that no index is used while the
    // collection shrinks. A null except spares none.
    VectorP<TElementoGPS> files(10, 100, false);
    for (int i = collection.Numero() - 1; i >= 0; i--)
        if (collection.ElemN(i) != except) files.Anyade(collection.ElemN(i));
    view.CloseFiles(files);
}

DString TitleOf(const CommandCall& call) {
    constexpr std::string_view kAsks = "...";
    DString name;
    NomComanda(call.id, name);
    // Menu names that end in dots lose them in a title: "Open map..." has 11 characters and keeps
    // the first 8.
    return name.View().ends_with(kAsks) ? name.SubString(0, name.strlen() - int(kAsks.size())) : name;
}

TMapa* MapOf(const CommandCall& call) {
    return call.element ? call.view.Datos().Busca_MapaRel(call.element->GetPadreTipo(OBJ_Map)) : nullptr;
}

TBalizas& WaypointsFor(const CommandCall& call) {
    // The nearest choice wins: the file the element belongs to, then the first waypoint file in a
    // selected collection, then the active file or, without one, that of BalizasUserC.
    TElementoGPS* const e = call.element;
    if (auto* file = e ? dynamic_cast<TBalizas*>(e->GetPadreTipo(OBJ_WaypointFile)) : nullptr) return *file;
    VectorP<TElementoGPS> held(2, 2, false);
    if (auto* set = dynamic_cast<TConjuntoElemsGPS*>(e)) set->GetElementosTipo(OBJ_WaypointFile, held);
    if (held.Numero()) return static_cast<TBalizas&>(held[0]);
    TVecBalizas& open = call.view.Datos().Balizas();
    TBalizas& usual = open.Active() ? *open.Active() : *open.BalizasUserC();
    // An empty default gives way to the first visible file that has waypoints; if there is none,
    // the empty one is used after all.
    if (!usual.Numero())
        for (TBalizas& file : open)
            if (file.bits.visible && file.Numero()) return file;
    return usual;
}

TElementoGPS* SelectedInEditor(const CommandCall& call) {
    TVisor_VarnoGPS& view = call.view;
    TElementoGPS* const e = call.element;
    // The selected part is an index into the selected object, so it counts only if the route is
    // both edited and selected. If it leads to no waypoint, the route itself is returned.
    const bool edits = e && view.Estado() == VIEW_EditingRoute && e == view.GetObjetoEditando();
    TElementoGPS* const waypoint =
        edits && e == view.GetObjetoSeleccionado() ? e->ElemN(int(view.selectedPart)) : nullptr;
    return waypoint ? waypoint : e;
}

TVolGPS* TrackOf(const CommandCall& call) {
    TElementoGPS* e = call.element;
    // A section knows its track and a point has it as parent; the rest must be a track itself, or
    // the result is null.
    if (const auto* section = dynamic_cast<TTramoTrack*>(e)) return section->track;
    if (e && e->Tipo() == OBJ_TrackPoint) e = e->GetPadre();
    return dynamic_cast<TVolGPS*>(e);
}

int PointOf(const CommandCall& call) {
    TVolGPS* const track = TrackOf(call);
    if (!track) return -1;
    if (call.element->Tipo() == OBJ_TrackPoint) return track->Indice_Subobjeto(call.element);
    const int point = int(call.view.selectedPart);
    // The selected part says nothing about a track that isn't selected, and may also lie outside
    // its points; both cases give -1.
    return call.view.Datos().selected == track && track->PuntoExiste(point) ? point : -1;
}

int PointAtClick(const CommandCall& call, TVolGPS& track, int point) {
    const double between = call.view.Tool<ViewMouse>().betweenPoints;
    // The value lies between two points: 4.3 is past point 4 and needs point 5 to exist before
    // PointOnLine is asked. A negative value, or one with no next point, keeps the point that was
    // passed in.
    return between < 0 || !track.PuntoExiste(int(between) + 1) ? point : PointOnLine(track, between);
}

CommandState WithTrack(const CommandCall& call) { return {TrackOf(call) != nullptr}; }

CommandRow TrackRow(TComandasVarnoGPS id, std::function<void(CommandCall&, TVolGPS&)> run) {
    // The function is captured by value because the row outlives this call. The track is looked up
    // again on running, so the function never gets a null one.
    const auto withTrack = [run](CommandCall& call) {
        if (TVolGPS* track = TrackOf(call)) run(call, *track);
    };
    return {id, TABLE_Element, withTrack, WithTrack};
}

CommandRow PointRow(TComandasVarnoGPS id, std::function<void(CommandCall&, TVolGPS&, int)> run) {
    const auto withPoint = [run](CommandCall& call) {
        // TrackOf can't be null here, since PointOf gives -1 without a track.
        if (const int point = PointOf(call); point >= 0) run(call, *TrackOf(call), point);
    };
    return {id, TABLE_Element, withPoint,
            [](const CommandCall& call) { return CommandState{PointOf(call) >= 0}; }};
}

CommandRow TrackChangeRow(TComandasVarnoGPS id, bool (*change)(TVolGPS&)) {
    return TrackRow(id, [change](CommandCall& call, TVolGPS& track) {
        // What the function returns decides, through ChangeElement, whether the undo step is kept:
        // false drops it.
        ChangeElement(call.view, track, [&] { return change(track); });
    });
}
