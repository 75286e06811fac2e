#include "view/tools/FieldEdits.h"

#include "document/TDatos_VarnoGPS.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "view/Messages.h"
#include "view/TVisor_VarnoGPS.h"

namespace {

enum UndoKeeps { KEEPS_Nothing = 0, KEEPS_Field = 1, KEEPS_Parent = 3 };

void RememberBefore(TUndoEditElementoGPS& undo, TElementoGPS& e, TEnumCampo field) {
    if (e.Tipo() == OBJ_Multiple) return void(RememberWhole(undo, e));
    const int keeps = e.PuedeEmpilarPropUndo(field);
    if (keeps == KEEPS_Field)
        undo.Empila_Propiedad(e, field);
    else if (TElementoGPS* whole = keeps == KEEPS_Parent ? e.GetPadre() : &e; whole && keeps != KEEPS_Nothing)
        undo.Empila(*whole, TUndoEditElementoGPS::MODIFICA, false);
}

}  // namespace

int RememberWhole(TUndoEditElementoGPS& undo, TElementoGPS& e) {
    auto* several = dynamic_cast<TElementoGPSMultipleProps*>(&e);
    if (!several) return undo.Empila(e, TUndoEditElementoGPS::MODIFICA, false);
    int steps = 0;
    for (TElementoGPS& member : several->elems)
        steps += undo.Empila(member, TUndoEditElementoGPS::MODIFICA, steps > 0);
    return steps;
}

bool ChangeField(TDatos_VarnoGPS* document, TElementoGPS& e, TEnumCampo field, TValCampo& value) {
    const bool open = document && (&e == &document->seleccion || document->Verifica_Objeto(&e));
    if (open && field == CAMPO_FileName && e.IsFile()) {
        if (!document->Renombra_Elemento(&e, value.texto)) return false;
    } else {
        TValCampo before;
        e.Retorna_Val_Campo_Global1(field, before, false, true);
        const bool same = before.texto == value.texto && e.Tipo() != OBJ_Multiple;
        if (open && !value.objeto && !same) RememberBefore(document->undo, e, field);
        value.Cambia_Unidades_SI(field);
        if (DString error; !e.Modifica_Campo_Global2(field, value, error) && error.strlen())
            return ShowMessage(error, MB_Error), false;
    }
    if (document) document->Modificado_Objetos(false, &e);
    return true;
}
