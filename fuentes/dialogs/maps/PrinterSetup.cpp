#include "dialogs/maps/PrinterSetup.h"

#include <wx/app.h>
#include <wx/printdlg.h>

#include "vcl/toolkit/TopWindows.h"

wxPageSetupDialogData& PageSetup() {
    // never deleted: the toolkit ends before it would be
    static auto* const setup = new wxPageSetupDialogData;
    return *setup;
}

bool Ejecuta_Print_Dialog() {
    wxPageSetupDialog dialog(wxGetTopLevelParent(wxWindow::FindFocus()), &PageSetup());
    wxTheApp->CallAfter([] { TranslateTitle("Page Setup"); });
    if (dialog.ShowModal() != wxID_OK) return false;
    PageSetup() = dialog.GetPageSetupDialogData();
    return true;
}
