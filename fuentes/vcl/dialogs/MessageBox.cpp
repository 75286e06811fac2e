#include "vcl/dialogs/MessageBox.h"

#include <wx/app.h>
#include <wx/window.h>

#include "base/System.h"
#include "base/TRegistra.h"
#include "files/translations/TIdiomaDef.h"

static wxWindow* InFront() {
    wxWindow* found = nullptr;
    for (wxWindow* w : wxTopLevelWindows)
        if (w->IsShownOnScreen() && !w->IsBeingDeleted() && (!found || w->HasFocus())) found = w;
    for (wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (w->IsTopLevel()) found = w;
    return found;
}

int Application_MessageBox(const char* texto, const char* title, int flags) {
    const DString t = texto;
    if (!wxTheApp) {
        RegistraComun(t);
        return 0;
    }
    const DString header = title && *title ? title : PtrIdiomaDef->ProgramName();
    void* const ventana = wxIsMainThread() ? InFront() : nullptr;
    return MessageBoxA(ventana, t, header, flags);
}
