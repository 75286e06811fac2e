#pragma once
#include <wx/print.h>

#include <optional>

#include "vcl/toolkit/ChosenPages.h"
#include "view/export/PageLayout.h"
#include "view/export/SheetPainter.h"

// Prints an area of the map, one page at a time, with the scale and the page's number below each.
//
// The pages are laid out for the paper that the user ends up with in the printer's dialog.
class MapPrintout : public wxPrintout {
public:
    MapPrintout(TVisor_VarnoGPS& view, const Sheet& area, double scale, bool severalPages);

    // What the map may take of a sheet of paper, within the margins of the page setup. Millimetres.
    static vector2D RoomOn(const vector2D& paper);

    void OnPreparePrinting() override;
    void GetPageInfo(int* first, int* last, int* from, int* to) override;
    bool HasPage(int page) override { return page >= 1 && page <= PageCount(); }
    bool OnPrintPage(int page) override;
    void OnEndPrinting() override { painter_.reset(); }

    int PageCount() const;
    bool MissesPages() const { return layout_ && !anyPage_; }  // none of those that the user chose exists

    DString error;
    bool tilesMissing = false;  // on any page

private:
    TVisor_VarnoGPS& view_;
    const Sheet area_;
    const double scale_;
    const bool severalPages_;
    vector2D paper_;
    std::optional<PageLayout> layout_;
    std::optional<SheetPainter> painter_;
    bool anyPage_ = false;
    ChosenPages pages_{*this};
};

DString ScaleText(double scale);  // "1:25 000"
