/*
 * Shows a message over the program's front window, or only records it when there is no application
 * object.
 */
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
    // The focused window's top-level parent wins over the loop's find.
    for (wxWindow* w = wxWindow::FindFocus(); w; w = w->GetParent())
        if (w->IsTopLevel()) found = w;
    return found;
}

int Application_MessageBox(const char* text, const char* title, int flags) {
    const DString t = text;
    if (!wxTheApp) {
        RegistraComun(t);
        return 0;
    }
    const DString header = title && *title ? title : PtrIdiomaDef->ProgramName();
    // Windows may be looked at only from the main thread.
    void* const parent = wxIsMainThread() ? InFront() : nullptr;
    return MessageBoxA(parent, t, header, flags);
}
