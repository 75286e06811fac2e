/*
 * Undoes a drawing that ended too early: Begin notes the element and the number of undo steps, and
 * End takes steps back while the element has too few points and the newest step is its own.
 */
#include "view/tools/NewDrawing.h"

#include "document/TDatos_VarnoGPS.h"
#include "polylines/set/TCjtoPolilineasCoords.h"
#include "tracks/TTrackRutaBase.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/Removals.h"

void NewDrawing::Begin(TElementoGPS& made) {
    element_ = &made;
    undoSteps_ = view_.Datos().undo.Numero();
}

bool NewDrawing::IsOnlyBegun() const {
    const TUndoEditElementoGPS& undo = view_.Datos().undo;
    const TElementoGPS* changed = element_;
    int points = 0, enough = 2;
    if (const auto* line = dynamic_cast<const TTrackRutaBase*>(changed)) {
        points = line->NumeroPuntos();
    } else if (const auto* feature = dynamic_cast<const TPolilineaCoords*>(changed)) {
        points = feature->puntos.Numero();
        if (feature->tipo == POLIL__PUNTO) enough = 1;
        // The undo step of a feature names its set, so that is what gets compared.
        changed = feature->OwnerSet();
    }
    return changed && points < enough && undo.LastElement() == changed && undo.Numero() <= undoSteps_ + 1;
}

void NewDrawing::End() {
    Removals& removals = view_.Tool<Removals>();
    // Undo returning false ends the loop.
    while (!removals.Waiting() && IsOnlyBegun() && removals.Undo()) {
    }
    element_ = {};
}
