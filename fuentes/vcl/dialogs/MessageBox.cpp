#include "vcl/dialogs/MessageBox.h"

#include <wx/app.h>
#include <wx/window.h>

#include "base/System.h"
#include "base/TRegistra.h"
#include "files/translations/TIdiomaDef.h"

static wxWindow* Delante() {
    wxWindow* hallada = nullptr;
    for (wxWindow* w : wxTopLevelWindows)
        if (w->IsShownOnScreen() && !w->IsBeingDeleted() && (!hallada || w->HasFocus())) hallada = w;
    for (wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (w->IsTopLevel()) hallada = w;
    return hallada;
}

int Application_MessageBox(const char* texto, const char* titulo, int flags) {
    const DString t = texto;
    if (!wxTheApp) {
        RegistraComun(t);
        return 0;
    }
    const DString cabecera = titulo && *titulo ? titulo : PtrIdiomaDef->ProgramName();
    void* const ventana = wxIsMainThread() ? Delante() : nullptr;
    return MessageBoxA(ventana, t, cabecera, flags);
}
