#pragma once
#include "document/TDatos_VarnoGPS.h"
#include "elements/lifetime/RefElemento.h"
#include "tracks/TTrackRutaBase.h"

// A track or route that was begun without a point, to be drawn on the map. When its editor ends before the
// first click, nothing of it stays.
struct NewDrawing {
    RefElemento element;
    int undoSteps = 0;  // once it was made

    void Begin(TElementoGPS& made, const TDatos_VarnoGPS& document) {
        element = &made, undoSteps = document.undo.Numero();
    }
    bool IsUntouched(const TDatos_VarnoGPS& document) const {
        const auto* line = dynamic_cast<const TTrackRutaBase*>(static_cast<TElementoGPS*>(element));
        return line && !line->NumeroPuntos() && document.undo.LastElement() == line &&
               document.undo.Numero() == undoSteps;
    }
};
