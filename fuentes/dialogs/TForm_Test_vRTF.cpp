/*
 * Paints a loaded page into a paint box and scrolls it by pixels. ShowPage builds the painter
 * before the modal loop starts; the scroll bar, the wheel and the scrolling keys end in ScrollTo,
 * which limits the offset and asks for a new paint. Painting in turn measures the page's height,
 * which that limit depends on.
 */
#include "dialogs/TForm_Test_vRTF.h"

#include "canvas/TSkinVarnoGPS.h"
#include "drawing/IDCPaintBox.h"
#include "elements/richtext/PagePainter.h"
#include "vcl/controls/Panels.h"
#include "vcl/painting/TPaintBox.h"

namespace {
constexpr int kMargin = 12, kSmallStep = 16;
}

TForm_Test_vRTF::TForm_Test_vRTF(TControl* owner) : TForm(owner) {
    Create_wx();
    Bind(wxEVT_CHAR_HOOK, &TForm_Test_vRTF::OnKey, this);
}

TForm_Test_vRTF::~TForm_Test_vRTF() = default;

void TForm_Test_vRTF::DeclareControls() {
    Find(PaintBox, "PaintBox");
    Find(ScrollBar1, "ScrollBar1");
    DeclareEventVCL(&TForm_Test_vRTF::PaintBoxPaint, "TForm_Test_vRTF::PaintBoxPaint");
    DeclareEventVCL(&TForm_Test_vRTF::ScrollBar1Change, "TForm_Test_vRTF::ScrollBar1Change");
    DeclareEventVCL(&TForm_Test_vRTF::FormMouseWheel, "TForm_Test_vRTF::FormMouseWheel");
}

bool TForm_Test_vRTF::ShowPage(const TStringNomFitx& file, DString& error) {
    {
        RichPage page;
        // A failed load returns before page_ is touched, so an earlier painter stays as it was.
        if (!page.Load(file, error)) return false;
        page_ = std::make_unique<PagePainter>(page, file.Obten_Carpeta());
    }
    offset_ = 0;
    SetTitle(file.nom_fitx_ext());
    ShowModal();
    return true;
}

void TForm_Test_vRTF::PaintBoxPaint(TvclObject*) {
    IDCPaintBox dc(PaintBox, true);
    dc.Borra_Fondo(SkinVarnoGPS[TSkinVarnoGPS::BackgroundWin]);
    if (!page_) return;
    page_->ink = SkinVarnoGPS[TSkinVarnoGPS::TextWin];
    const wxSize size = PaintBox->GetClientSize();
    // The margins above and below, 2 * 12 = 24 pixels, count as part of the height that can be
    // scrolled.
    height_ = page_->Paint(dc, {kMargin, kMargin, size.x - kMargin, size.y}, offset_) + 2 * kMargin;
    ScrollBar1->SmallChange = kSmallStep;
    dc.ActuScrollPostPaint(ScrollBar1, height_, offset_);
    ScrollTo(offset_);  // the page may have turned out shorter
}

void TForm_Test_vRTF::ScrollTo(int offset) {
    // A page of 1000 pixels in a box of 400 allows offsets from 0 to 600. A page shorter than the
    // box gives a negative limit, which the outer max turns into 0.
    offset = std::max(0, std::min(offset, height_ - PaintBox->GetClientSize().y));
    // Only a changed offset repaints; otherwise PaintBoxPaint, which calls this method, would
    // repaint without end. CallAfter puts the invalidation off until the running paint event is
    // over.
    if (std::exchange(offset_, offset) != offset) PaintBox->CallAfter([this] { PaintBox->Invalidate(); });
}

void TForm_Test_vRTF::ScrollBar1Change(TvclObject*) { ScrollTo(ScrollBar1->Position); }

void TForm_Test_vRTF::FormMouseWheel(TvclObject*, TShiftState, int rotation, TPointIG&, bool& handled) {
    // Only the sign of the rotation counts: an event moves the page 16 pixels, however far the
    // wheel turned.
    ScrollTo(offset_ + (rotation < 0 ? kSmallStep : -kSmallStep));
    handled = true;
}

void TForm_Test_vRTF::OnKey(wxKeyEvent& e) {
    const int page = PaintBox->GetClientSize().y;
    // Home and End step by the whole height and rely on ScrollTo to stop at the edge.
    const std::pair<int, int> steps[] = {{WXK_UP, -kSmallStep}, {WXK_DOWN, kSmallStep}, {WXK_PAGEUP, -page},
                                         {WXK_PAGEDOWN, page},  {WXK_HOME, -height_},   {WXK_END, height_}};
    for (const auto& [key, step] : steps)
        if (key == e.GetKeyCode()) return ScrollTo(offset_ + step);
    // The hook sees keys before the controls do, so those not used here must be passed on.
    e.Skip();
}
