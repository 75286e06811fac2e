#include "view/tools/Insertion.h"

#include "elements/lifetime/RefElemento.h"
#include "elements/undo/TUndoEditElementoGPS.h"

namespace {

// Then it is a change of the target, and makes no element that undo could take out.
bool MergesInto(const TElementoGPS& target, const TElementoGPS& e) {
    const TTipoObjetoGPS kind = target.Tipo();
    return kind == OBJ_Track || kind == OBJ_Ruta || kind == OBJ_Polilinea ||
           (kind == OBJ_Balizas && e.Tipo() != OBJ_Baliza);
}

}  // namespace

TElementoGPS* InsertWithUndo(TUndoEditElementoGPS& undo, TElementoGPS& target, int position, TElementoGPS& e,
                             bool join, DString& error) {
    const bool merges = MergesInto(target, e);
    const bool remembered = merges && undo.Empila(target, TUndoEditElementoGPS::MODIFICA, join);
    TParamsInsertaHijo where{.pos = position};
    const RefElemento inserted = &e;
    if (!target.Inserta_Hijo(e, where, error)) {
        if (remembered) undo.UndoCancel(target);
        return nullptr;
    }
    TElementoGPS* const child = inserted ? &e : where.copiado;
    if (merges || !child) return &target;
    undo.Empila(*child, TUndoEditElementoGPS::CREA, join);
    return child;
}

bool TakesOver(const TElementoGPS& target, const TElementoGPS& e) {
    return target.Tipo() != OBJ_Track || e.Tipo() != OBJ_Track;  // tracks are joined point by point
}
