/*
 * Lets the embedded frame work on a copy of the projection, and hands the copy and the datum back
 * only after OK.
 */
#include "dialogs/coordinates/TForm_Proyeccion.h"

#include "dialogs/coordinates/TFrame_Proyecciones.h"

void TForm_Proyeccion::DeclareControls() {
    DeclareEventVCL(&TForm_Proyeccion::BotOkClick, "TForm_Proyeccion::BotOkClick");
    Embed(Frame_Proyecciones, "Frame_Proyecciones");
}

bool TForm_Proyeccion::Ejecuta(TProyeccion& projection, int* datum, const TRectCoord& place) {
    projection_ = projection;
    Frame_Proyecciones->place = place;
    // Without a datum from the caller, 0 is shown and the choice is dropped.
    Frame_Proyecciones->Init(projection_, datum ? *datum : 0, true);
    if (!Ask()) return false;
    projection = projection_;
    if (datum) *datum = datum_;
    return true;
}

void TForm_Proyeccion::BotOkClick(TvclObject*) {
    if (Frame_Proyecciones->Lee(datum_)) Finish();
}
