/*
 * Leads the user from a chosen area to paper. Imprimir_Rect opens the form and hooks LayOut, Check
 * and the end of the dialog to it. Meanwhile layout_ is the shared state: LayOut rebuilds it from
 * the form's choices, Check judges it and Pinta draws it as frames. At the end it is dropped, and
 * Print gives the area and the choices to a MapPrintout, which makes a layout of its own for the
 * printer's paper.
 */
#include "view/export/TMarcosPaginasPrint.h"

#include <wx/app.h>

#include "canvas/IDC_VarnoGPS.h"
#include "dialogs/maps/PrinterSetup.h"
#include "dialogs/maps/TForm_Imprimir_Mapa.h"
#include "files/translations/TIdiomaDef.h"
#include "vcl/toolkit/PrintPreview.h"
#include "view/Messages.h"
#include "view/StatusTexts.h"
#include "view/TVisor_VarnoGPS.h"
#include "view/export/MapPrintout.h"

TMarcosPaginasPrint::TMarcosPaginasPrint(TVisor_VarnoGPS& view) : view_(view) {}
// Defined here because the header merely declares the form's class, and unique_ptr needs the whole
// type to delete it.
TMarcosPaginasPrint::~TMarcosPaginasPrint() = default;

void TMarcosPaginasPrint::Imprimir_Rect(const Sheet& area) {
    area_ = area;
    // The form is kept between uses and after it ends, since Print still reads its choices.
    // Orientation, scale and callbacks are set anew for every area.
    if (!form_) form_ = std::make_unique<TForm_Imprimir_Mapa>();
    form_->landscape = true;
    form_->severalPages = false;
    // The starting scale is the one at which the area fits one landscape page, in line with the
    // orientation set above.
    form_->scale =
        PageLayout(area, MapPrintout::RoomOn(PaperSize(true)), TForm_Imprimir_Mapa::kFitToPaper, false)
            .Scale();
    form_->onPreview = [this] { LayOut(); };
    form_->check = [this](DString& text) { return Check(text); };
    form_->onEnd = [this](int result) {
        // Dropped before the repaint, so that the frames vanish. Print is posted rather than
        // called, which lets the form's callback return first.
        layout_.reset();
        view_.Repaint();
        if (result == ANSWER_Ok) view_.Post([this] { Print(); });
    };
    form_->Init();
}

void TMarcosPaginasPrint::LayOut() {
    layout_.emplace(area_, MapPrintout::RoomOn(PaperSize(form_->landscape)), form_->scale,
                    form_->severalPages);
    view_.Repaint();
}

// False without a text means that nothing is laid out yet; false with a text, too many pages. When
// it returns true, a text is mere information: the number of pages, that the area is cut, or the
// scale that fitting gave.
bool TMarcosPaginasPrint::Check(DString& text) const {
    const auto& texts = PtrIdiomaDef->Printer;
    if (!layout_) return false;
    if (layout_->Pages() > PageLayout::kMostPages) {
        text.Dsprintf(texts[21902], PageLayout::kMostPages);  // "More than %d pages..."
        return false;
    }
    // "%d pages: %d across, %d down"
    if (layout_->Pages() > 1)
        text.Dsprintf(texts[21903], int(layout_->Pages()), layout_->Columns(),
                      layout_->Rows());  // "%d pages"
    // "Only the middle fits on one page."
    else if (layout_->CutsArea())
        text = texts[21904];
    else if (form_->scale <= 0)
        text = ScaleText(layout_->Scale());
    return true;
}

void TMarcosPaginasPrint::Print() {
    // Looked at when the posted call runs, as the view may have been emptied since the form ended.
    if (view_.Visor2DVacio()) return;
    wxPrintDialogData wanted(PageSetup().GetPrintData());
    wanted.GetPrintData().SetOrientation(form_->landscape ? wxLANDSCAPE : wxPORTRAIT);
    wanted.SetAllPages(true);
    wxPrinter printer(&wanted);
    DString error;
    {
        // The block ends the printout and the watch before a message is shown, so the error is
        // copied out of the printout.
        PrintPreviewWatch preview;
        MapPrintout printout(view_, area_, form_->scale, form_->severalPages);
        if (printer.Print(wxTheApp->GetTopWindow(), &printout)) {
            // Keeps what the user chose in the printer's dialog for the next time.
            PageSetup().SetPrintData(printer.GetPrintDialogData().GetPrintData());
            // "The map has been printed."
            if (!preview.Asked() && !printout.error.strlen())
                view_.Tool<StatusTexts>().Tell(PtrIdiomaDef->Printer[21906], true);
        }
        // Later findings replace earlier ones: a page that doesn't exist, then a preview program
        // that is missing. The printer's general error is used just when no other text is there.
        error = printout.error;
        if (printout.tilesMissing && !error.strlen()) TellTilesMissing();
        // "The map has no such page..."
        if (wxPrinter::GetLastError() == wxPRINTER_CANCELLED && !preview.Asked() && printout.MissesPages())
            error.Dsprintf(PtrIdiomaDef->Printer[21908], printout.PageCount());
        if (const std::string missing = PrintPreviewWatch::MissingProgram();
            preview.Asked() && !missing.empty())
            // "The preview opens in %s, which isn't installed..."
            error = WithName(PtrIdiomaDef->Printer[21907], missing.c_str());
    }
    // "The printer reported an error."
    if (!error.strlen() && wxPrinter::GetLastError() == wxPRINTER_ERROR) error = PtrIdiomaDef->Printer[21905];
    if (error.strlen()) ShowMessage(error, MB_Error);
}

void TMarcosPaginasPrint::Pinta(IDCcoord& dc) const {
    constexpr int kLineWidth = 2, kLetters = 20, kTextWithBackground = 5;
    // Draws nothing above the number of pages that Check refuses, which also bounds the loop.
    if (!layout_ || layout_->Pages() > PageLayout::kMostPages) return;
    dc.SetPen(TColoresIG::LtRed, int(kLineWidth * dc.screen_scale));
    dc.SetFont("Arial", kLetters);
    dc.SetBkMode(kTextWithBackground);
    dc.SetBkColor(TColoresIG::White);
    dc.SetTextColor(TColoresIG::LtRed);
    dc.ClearLabels();
    for (int index = 0; index < layout_->Pages(); index++) {
        const Sheet page = layout_->Page(index);
        const double right = page.width, bottom = page.height;
        std::vector<TPointIG> frame;
        // The first corner comes again at the end to close the frame.
        for (const vector2D& corner : {vector2D(0, 0), {right, 0}, {right, bottom}, {0, bottom}, {0, 0}}) {
            TPuntoCoord place;
            // Goes by way of coordinates because a page may have another projection than the view:
            // PageLayout can change to Mercator. Corners that can't be converted are left out, so
            // a frame may be partial.
            if (TPointIG p;
                page.projection.Proyeccion_a_Coords(page.PlaneAt(corner), place, -1) && dc.cvar(place, p))
                frame.push_back(p);
        }
        if (frame.empty()) continue;
        dc.Polyline(frame.data(), int(frame.size()));
        dc.TextOut(frame[0] + TPointIG(2 * kLineWidth, 2 * kLineWidth), DString() << index + 1);
    }
}
