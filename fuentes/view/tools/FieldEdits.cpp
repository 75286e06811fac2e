#include "view/tools/FieldEdits.h"

#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "tracks/TVolGPS.h"
#include "tracks/sections/TTramoTrack.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

enum UndoKeeps { KEEPS_Nothing = 0, KEEPS_Field = 1, KEEPS_Parent = 3 };

// What has to be kept, so that all that a change of the field does can be taken back; null: nothing.
TElementoGPS* HolderOf(TElementoGPS& e, TEnumCampo field) {
    const int keeps = e.PuedeEmpilarPropUndo(field);
    if (keeps == KEEPS_Nothing) return nullptr;
    if (keeps == KEEPS_Parent) return e.GetPadre() ? HolderOf(*e.GetPadre(), field) : nullptr;
    auto* const track = dynamic_cast<TVolGPS*>(e.GetPadreTipo(OBJ_Track));
    if (!track || track == &e) return &e;
    if (track->Vuelo_Firmado()) return track;  // the signature goes with the change
    const auto* section = dynamic_cast<const TTramoTrack*>(&e);
    if (section && (field == CAMPO_TrackAverageSpeed || !section->Datos())) return track;
    const auto* mark = dynamic_cast<const TRkBaliza*>(&e);
    const int point = section ? section->first : mark ? mark->Codigo : -1;
    return track->PuntoExiste(point) ? &track->puntos[point] : &e;
}

// A field's value doesn't bring back a signature, nor an altitude that was unknown.
// Visits of geocaches lie in a file of their own, so copies of the waypoint don't hold them.
bool IsKeptWhole(const TElementoGPS& e, TEnumCampo field) {
    if (field == CAMPO_WaypointVisit || field == CAMPO_WaypointVisitComment) return false;
    if (const auto* track = dynamic_cast<const TVolGPS*>(&e)) return track->Vuelo_Firmado();
    return e.Tipo() == OBJ_Waypoint || e.Tipo() == OBJ_TrackPoint || e.Tipo() == OBJ_Polyline;
}

// In a set it has no file of its own, but keeps its name.
bool HasNameOfFile(TElementoGPS& e) {
    return e.IsFile() || (e.Tipo() != OBJ_Multiple && e.PermisoBorrarArchivo());
}

// Each member of a multiple selection as one action, as far as a change of the field goes.
int RememberFor(TUndoEditElementoGPS& undo, TElementoGPS& e, TEnumCampo field) {
    int steps = 0;
    const TElementoGPS* last = nullptr;
    const auto remember = [&](TElementoGPS& member) {
        TElementoGPS* const holder = HolderOf(member, field);
        if (holder && std::exchange(last, holder) != holder)
            steps += undo.Empila(*holder, TUndoEditElementoGPS::MODIFIES, steps > 0);
    };
    if (auto* several = dynamic_cast<TElementoGPSMultipleProps*>(&e))
        for (TElementoGPS& member : several->elems) remember(member);
    else
        remember(e);
    return steps;
}

}  // namespace

int RememberField(TDatos_VarnoGPS& document, TElementoGPS& e, TEnumCampo field) {
    if (auto* several = dynamic_cast<TElementoGPSMultipleProps*>(&e)) {
        int steps = RememberFor(document.undo, e, field);
        if (steps) return steps;
        const TUndoEditElementoGPS::OneAction together(document.undo);  // layers can't be copied whole
        for (TElementoGPS& member : several->elems) steps += RememberField(document, member, field);
        return steps;
    }
    TElementoGPS* const holder = HolderOf(e, field);
    if (!holder || !document.Verifica_Objeto(holder)) return 0;
    const bool byField = holder == &e && e.PuedeEmpilarPropUndo(field) == KEEPS_Field;
    if (byField && !IsKeptWhole(e, field)) return document.undo.Empila_Propiedad(e, field);
    return document.undo.Empila(*holder, TUndoEditElementoGPS::MODIFIES, false) ||
           (byField && document.undo.Empila_Propiedad(e, field));  // a line of no map
}

int RememberWhole(TUndoEditElementoGPS& undo, TElementoGPS& e) { return RememberFor(undo, e, CAMPO_None); }

bool ChangeField(TDatos_VarnoGPS* document, TElementoGPS& e, TEnumCampo field, TValCampo& value) {
    DString error;
    const bool open = document && (&e == &document->selection || document->Verifica_Objeto(&e));
    // A position or what is attached lies in no tree; the change is one of the element that has it.
    TElementoGPS* edited = &e;
    while (edited->PuedeEmpilarPropUndo(field) == KEEPS_Parent && edited->GetPadre())
        edited = edited->GetPadre();
    std::optional<CompleteEdit> complete;
    if (open || (document && document->Verifica_Objeto(edited))) complete.emplace(document->undo, *edited);
    if (open && field == CAMPO_FileName && HasNameOfFile(e)) {
        if (!document->Renombra_Elemento(&e, value.texto)) return false;
    } else {
        TValCampo before;
        e.Retorna_Val_Campo_Global1(field, before, false, true);
        const bool same = before.texto == value.texto && e.Tipo() != OBJ_Multiple &&
                          field != CAMPO_WaypointVisit;  // which has a new date
        int steps = document && !value.objeto && !same ? RememberField(*document, e, field) : 0;
        value.Cambia_Unidades_SI(field);
        if (!e.Modifica_Campo_Global2(field, value, error) && error.strlen()) {
            while (steps-- > 0) document->undo.UndoCancel(e);
            return ShowMessage(error, MB_Error), false;
        }
    }
    if (document) document->Modificado_Objetos(false, &e);
    if (error.strlen() && e.Tipo() == OBJ_Multiple)
        ShowMessage(error, MB_Error);  // why some stay as they are
    return true;
}
