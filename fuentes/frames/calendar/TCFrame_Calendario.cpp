/*
 * Connects the calendar frame to the main window's panels. Construct creates the frame and shows
 * the date of what is already selected; after that, changes of data, selections and drags are
 * passed on to it, and the answer to a drag is read back from the drag data.
 */
#include "frames/calendar/TCFrame_Calendario.h"

#include "document/TDatos_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/calendar/TFrame_Calendario.h"
#include "frames/properties/ElementEditing.h"
#include "vcl/input/DragAndDrop.h"

void TCFrame_Calendario::Construct() {
    frame_ = new TFrame_Calendario(this);
    TDatos_VarnoGPS* document = OpenData();
    if (document && document->selected && document->Verifica_Objeto(document->selected))
        frame_->Set_Seleccionado(*document->selected);
}

void TCFrame_Calendario::GetTitle(DString& title) {
    title = PtrIdiomaDef->Fendrilo[20922];  // "Calendar of the open data"
}
TFrame* TCFrame_Calendario::GetFrame() { return frame_; }
void TCFrame_Calendario::Datos_Modificados(TElementoGPS*, EFlgaDatosModificados) { frame_->DataChanged(); }
void TCFrame_Calendario::Set_Seleccionado(TElementoGPS& element, long long) {
    frame_->Set_Seleccionado(element);
}
// Texts are looked up while painting, so emptying the stored days and repainting is enough.
void TCFrame_Calendario::TranslateTexts() { frame_->DataChanged(); }

bool TCFrame_Calendario::DragOver(TDragDropDataZKV& drag) {
    frame_->iDragOver(drag);
    return drag.accept;
}

// Files from outside are the main window's to open.
bool TCFrame_Calendario::DropFiles(TDragDropDataZKV& drag) {
    frame_->DropFiles(drag);
    return drag.source != nullptr;
}
