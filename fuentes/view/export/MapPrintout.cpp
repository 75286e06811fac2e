/*
 * Prints map pages through the toolkit's callbacks. OnPreparePrinting measures the paper and
 * builds the layout that the later steps read; if it can't, OnPrintPage refuses to print.
 * OnPrintPage paints a page into a bitmap, sets it at the margin and writes scale and page number
 * below. The painter is made with the first page and kept until OnEndPrinting, so its wait window
 * and step count span the job. Once error has a text, further pages are refused.
 */
#include "view/export/MapPrintout.h"

#include <cairo/cairo.h>

#include "dialogs/maps/PrinterSetup.h"
#include "drawing/bitmaps/TDibIGrasterizable.h"
#include "files/translations/TIdiomaDef.h"
#include "settings/NightColours.h"

namespace {

constexpr double kMmPerInch = 25.4;
// RoomOn takes kFooter off the map's height, so it has to hold the 1 mm gap and the letters that
// OnPrintPage puts there: 1 + 3 of 5 mm.
constexpr int kLeastMargin = 10, kFooter = 5, kLetters = 3, kLeastRoom = 20;  // millimetres

wxPoint Margin(const wxPoint& chosen) {
    return {std::max(chosen.x, kLeastMargin), std::max(chosen.y, kLeastMargin)};
}

int Pixels(double mm) { return int(std::lround(mm * PageLayout::kPixelsPerMm)); }

// Turns four bytes a pixel, blue first, into the toolkit's three, red first; the fourth is
// dropped. The image isn't cleared beforehand, as the loops write all of it.
wxImage ImageOf(const TDibIG& picture) {
    wxImage image(picture.Width(), std::abs(picture.Height()), false);
    unsigned char* to = image.GetData();
    for (int y = 0; y < image.GetHeight(); y++) {
        const uint8_t* from = picture.mem->Row(y);
        for (int x = picture.Width(); x > 0; x--, from += 4, to += 3)
            to[0] = from[2], to[1] = from[1], to[2] = from[0];
    }
    return image;
}

// In landscape the toolkit leaves the origin some millimetres off the paper's corner: it takes back the
// printer's margins as if the page were upright. Whichever way the page is turned, the nearest corner is the
// right one.
void MoveOriginToCorner(wxDC& dc, const vector2D& paper) {
    // Cairo's units on paper are points, so 30 mm are about 85. On A4, with edges at 0, 595 and
    // 842, an origin at (12, 830) snaps to (0, 842).
    constexpr double kPointsPerMm = 72 / kMmPerInch, kLargestMargin = 30 * kPointsPerMm;
    auto* const cairo = static_cast<cairo_t*>(dc.GetImpl()->GetCairoContext());
    if (!cairo) return;
    double x = 0, y = 0;
    cairo_user_to_device(cairo, &x, &y);
    for (double* along : {&x, &y})
        for (const double edge : {0.0, paper.x * kPointsPerMm, paper.y * kPointsPerMm})
            if (std::abs(*along - edge) < kLargestMargin) *along = edge;
    // Back in user units the corner is an offset from the present origin, which is what the
    // translation needs.
    cairo_device_to_user(cairo, &x, &y);
    cairo_translate(cairo, x, y);
}

}  // namespace

DString ScaleText(double scale) {
    constexpr int kGroup = 3;
    std::string digits = std::to_string(std::llround(scale));
    // Goes from the right, so that an insertion doesn't shift the places still to come: 1234567
    // becomes 1234 567, then 1 234 567. Stopping at 0 avoids a leading space.
    for (int at = int(digits.size()) - kGroup; at > 0; at -= kGroup) digits.insert(size_t(at), " ");
    return DString("1:") << digits.c_str();
}

MapPrintout::MapPrintout(TVisor_VarnoGPS& view, const Sheet& area, double scale, bool severalPages)
    : wxPrintout("VarnoGPS"), view_(view), area_(area), scale_(scale), severalPages_(severalPages) {}

// Upright A4 with the least margins leaves 190 by 272 mm. The lower limit keeps the room above
// zero, since PageLayout divides by it.
vector2D MapPrintout::RoomOn(const vector2D& paper) {
    const wxPoint margins =
        Margin(PageSetup().GetMarginTopLeft()) + Margin(PageSetup().GetMarginBottomRight());
    return {std::max<double>(paper.x - margins.x, kLeastRoom),
            std::max<double>(paper.y - margins.y - kFooter, kLeastRoom)};
}

void MapPrintout::OnPreparePrinting() {
    int across = 0, down = 0;
    GetPPIPrinter(&across, &down);
    const wxRect paper = GetPaperRectPixels();
    if (across <= 0 || down <= 0 || paper.IsEmpty()) return;
    // Dots to millimetres: 4960 dots at 600 an inch are 210 mm.
    paper_ = {paper.width * kMmPerInch / across, paper.height * kMmPerInch / down};
    layout_.emplace(area_, RoomOn(paper_), scale_, severalPages_);
}

int MapPrintout::PageCount() const {
    return int(std::min<long long>(layout_ ? layout_->Pages() : 1, PageLayout::kMostPages));
}

void MapPrintout::GetPageInfo(int* first, int* last, int* from, int* to) {
    *first = *from = 1;
    *last = *to = layout_ ? PageCount() : PageLayout::kMostPages;
}

bool MapPrintout::OnPrintPage(int page) {
    if (!layout_ || !HasPage(page) || error.strlen()) return false;
    // Set before painting: MissesPages asks whether an existing page was requested, not whether it
    // came out well.
    anyPage_ = true;
    // "Printing the map"
    if (!painter_)
        painter_.emplace(view_, SheetContent::WholeView, PageCount(), PtrIdiomaDef->Printer[21900]);
    const Sheet sheet = layout_->Page(page - 1);
    TDibIGrasterizable picture;
    {
        const DayColours onPaper;
        // Paint also returns false when the user cancels, with a text in error that stops the
        // pages after this one.
        if (!painter_->Paint(sheet, picture, error)) {
            pages_.Cancel();
            return false;
        }
        tilesMissing = painter_->tilesMissing;
    }

    wxDC& dc = *GetDC();
    MoveOriginToCorner(dc, paper_);
    int across = 0, down = 0;
    GetPPIPrinter(&across, &down);
    // Makes one drawing unit a sheet pixel: at 600 dots an inch, 600 / 25.4 / 8 = 2.95 dots. The
    // vertical scale allows for printers whose two resolutions differ.
    const double dotsPerPixel = across / kMmPerInch / PageLayout::kPixelsPerMm;
    dc.SetUserScale(dotsPerPixel, dotsPerPixel * down / across);
    const wxPoint margin = Margin(PageSetup().GetMarginTopLeft());
    const wxRect place(Pixels(margin.x), Pixels(margin.y), sheet.width, sheet.height);
    dc.DrawBitmap(wxBitmap(ImageOf(picture)), place.GetTopLeft());

    dc.SetFont(wxFont(wxFontInfo(wxSize(0, Pixels(kLetters)))));
    dc.DrawText(ScaleText(layout_->Scale()), place.x, place.GetBottom() + Pixels(1));
    // Pages run row by row: with 2 columns, page 5 is in row 3, column 1.
    if (PageCount() == 1) return true;
    // "Page %d of %d (row %d, column %d)"
    const wxString number =
        DString().Dsprintf(PtrIdiomaDef->Printer[21901], page, PageCount(),
                           (page - 1) / layout_->Columns() + 1, (page - 1) % layout_->Columns() + 1);
    dc.DrawText(number, place.GetRight() - dc.GetTextExtent(number).x, place.GetBottom() + Pixels(1));
    return true;
}
