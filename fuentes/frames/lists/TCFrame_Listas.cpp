#include "frames/lists/TCFrame_Listas.h"

#include "commands/Commands.h"
#include "files/translations/TIdiomaDef.h"
#include "frames/lists/TFrame_Lista_Elementos.h"
#include "frames/lists/TFrame_Listas.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/tools/NewDrawing.h"

TCFrame_Listas* TCFrame_Listas::ShowList(TGestorFormsPpal& panels, TVisor_VarnoGPS& view,
                                         TElementoGPS& element, const TCampos* fields, const char* title,
                                         int kind, int mode) {
    auto* panel = panels.Find<TCFrame_Listas>();
    if (!panel && !panels.Muestra_Frame(panel = new TCFrame_Listas, CMD_ListOfPoints)) return nullptr;
    panel->frame->Activa(element, view, KindOfList(element, kind, mode), fields, title);
    if (view.GetObjetoEditando() != &element) panel->frame->table->StringGrid_SetFocus();
    return panel;
}

TCFrame_Listas::~TCFrame_Listas() { delete frame; }  // while its list is still here

void TCFrame_Listas::Construct() {
    frame = new TFrame_Listas(this, list);
    frame->onElementGone = [this] { CloseWhenFree(); };
}

void TCFrame_Listas::GetTitle(DString& title) { title = PtrIdiomaDef->Menu[21601]; }  // "List"

TFrame* TCFrame_Listas::GetFrame() { return frame; }

bool TCFrame_Listas::QueryClose() {
    frame->table->EndEditor();
    return true;
}

void TCFrame_Listas::TakeTyped() { frame->table->TakeTyped(); }

// The list is the window of the route's editor. Who makes room on the map by closing it keeps his new route.
void TCFrame_Listas::Closing() {
    TElementoGPS* const element = list.Element();
    if (!element) return;
    TVisor_VarnoGPS& view = list.View();
    view.Post([&view, listed = RefElemento(element)] {
        if (listed && view.Estado() == VIEW_EditingRoute && view.GetObjetoEditando() == listed) {
            view.Tool<NewDrawing>().Keep();
            view.Aborta();
        }
        view.Invalidate(nullptr);
    });
}

// Another list may be asked for meanwhile.
void TCFrame_Listas::CloseWhenFree() {
    list.CancelWork();
    CallAfter([this] {
        if (!list.Element() && !frame->IsAsking()) CloseFrame8_delay();
    });
}

void TCFrame_Listas::Datos_Modificados(TElementoGPS* changed, EFlgaDatosModificados what) {
    if (!list.Element()) return CloseWhenFree();
    if (what == DM_OnlyOnTop) return;
    if (!changed) list.Init_Header();  // units may be others
    if (list.Concerns(changed)) list.Actu_Lista();
    frame->Actu_Titulo();
    frame->Follow();
}

void TCFrame_Listas::Set_Seleccionado(TElementoGPS&, long long) {
    if (list.Outgrown()) list.Actu_Lista();
    list.TakeSelectionOfView(true);
    frame->Follow();
}

void TCFrame_Listas::InvalidateAll(const TTipoInvalidate*) { frame->table->Invalidate2(); }

void TCFrame_Listas::NewPosition() {
    if (frame->table->IsEditing() || frame->IsAsking()) return;
    list.NewPosition();
    frame->Follow();
}

// A click on nothing selects nothing, of which the panels only hear this way.
void TCFrame_Listas::Actu_Checks_Global_Frame() {
    if (list.Element() && list.SelCount() && !list.View().GetObjetoSeleccionado()) {
        list.TakeSelectionOfView(true);
        frame->Follow();
    }
    frame->EnableButtons();
}

void TCFrame_Listas::TranslateTexts() { frame->Traduce_Todo(); }

// A page of the list while the user works in it, else one that replays the flights.
bool TCFrame_Listas::IsForTheView(int command) const {
    return command == CMD_SaveAsWebPage && !frame->HasFocusInside();
}

int TCFrame_Listas::GetCommandState(int command, const char*) {
    return IsForTheView(command) ? -1 : frame->GetCommandState(command);
}

bool TCFrame_Listas::Ejecuta_Comanda(int command, const char*) {
    return !IsForTheView(command) && frame->Ejecuta_Comanda(command);
}

bool TCFrame_Listas::DropFiles(TDragDropDataZKV& drag) { return frame->table->DropFiles(drag); }
bool TCFrame_Listas::DragOver(TDragDropDataZKV& drag) { return frame->table->iDragOver(drag); }
