#include "dialogs/maps/PrinterSetup.h"

#include <wx/app.h>
#include <wx/paper.h>
#include <wx/printdlg.h>

#include "vcl/toolkit/TopWindows.h"

wxPageSetupDialogData& PageSetup() {
    // never deleted: the toolkit ends before it would be
    static auto* const setup = new wxPageSetupDialogData;
    return *setup;
}

// The print data know it: the page setup's own size may be that of an earlier paper.
vector2D PaperSize(bool landscape) {
    constexpr double kOfMm = 10;  // tenths
    const wxPrintData& chosen = PageSetup().GetPrintData();
    if (chosen.GetPaperId() == wxPAPER_NONE && chosen.GetPaperSize().x <= 0)
        PageSetup().SetPaperSize(wxPAPER_A4);
    const wxPaperSize id = chosen.GetPaperId();
    const wxSize size = id == wxPAPER_NONE ? chosen.GetPaperSize() : wxThePrintPaperDatabase->GetSize(id);
    const double shorter = std::min(size.x, size.y) / kOfMm, longer = std::max(size.x, size.y) / kOfMm;
    return landscape ? vector2D(longer, shorter) : vector2D(shorter, longer);
}

bool Ejecuta_Print_Dialog() {
    wxPageSetupDialog dialog(wxGetTopLevelParent(wxWindow::FindFocus()), &PageSetup());
    wxTheApp->CallAfter([] { TranslateTitle("Page Setup"); });
    if (dialog.ShowModal() != wxID_OK) return false;
    PageSetup() = dialog.GetPageSetupDialogData();
    return true;
}
