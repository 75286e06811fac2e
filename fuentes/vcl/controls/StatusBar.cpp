/*
 * Manages the fields of a status bar, which are either texts shown by the toolkit or paint boxes
 * laid over a field. A panel comes into being when its index is first asked for. A paint box
 * reports to OnPaintUnPanel, which raises eOnDrawPanel on the bar with the panel and its area. The
 * boxes are placed again whenever the bar is resized or gets more fields.
 */
#include "vcl/controls/StatusBar.h"

#include "vcl/painting/TPaintBox.h"

TStatusPanel::TTextMng& TStatusPanel::TTextMng::operator=(const DString& text) {
    panel_.text_ = text;
    panel_.bar_.SetStatusText(text, panel_.Index);
    // An owner-drawn panel may paint this text, so its box is drawn again.
    if (panel_.box_) panel_.box_->Invalidate();
    return *this;
}

void TStatusPanel::SetStyle(TStatusPanelStyle style) {
    if (style == TStatusPanelStyle::Text) {
        delete std::exchange(box_, nullptr);
    } else if (!box_) {
        box_ = new TPaintBox;
        // Needed before the first painting: OnPaintUnPanel ignores a box without a panel.
        box_->panel = this;
        box_->Parent = &bar_;
        box_->OnPaint.AddEvent_RunTime({&TStatusBar::OnPaintUnPanel, &bar_});
        DoOnResize();
    }
}

void TStatusPanel::DoOnResize() {
    wxRect field;
    // Without such a field in the bar, the box stays where it is.
    if (box_ && bar_.GetFieldRect(Index, field)) box_->SetSize(field);
}

TvclObject* TStatusBar::Creat(TControl* parent) {
    wxStatusBar::Create(parent->Window(), GetID(), wxSTB_SIZEGRIP, "statusBar");
    Align = 2;
    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        OnResizePanels(this);
        e.Skip();
    });
    return this;
}

bool TStatusBar::CreaEvento_WX(eTipoEventos kind) {
    return kind == eOnDrawPanel || TControl::CreaEvento_WX(kind);  // the panels' paint boxes raise it
}

TStatusPanel& TStatusBar::TPanelsMng::TItemsMng::operator[](int i) {
    while (bar_.panels_.Numero() <= i) bar_.panels_.Anyade(new TStatusPanel(bar_, bar_.panels_.Numero()));
    // More fields change the widths of those already there, so their boxes have to move. Items[3]
    // on an empty bar makes panels 0 to 3 and four fields.
    if (bar_.GetFieldsCount() <= i) {
        bar_.SetFieldsCount(i + 1);
        bar_.OnResizePanels(&bar_);
    }
    return bar_.panels_[i];
}

TStatusBar::TSimpleTextMng& TStatusBar::TSimpleTextMng::operator=(const DString& text) {
    // Goes straight to the field; the text that Panels.Items[0] remembers stays as it was.
    bar_.SetStatusText(text, 0);
    return *this;
}

void TStatusBar::OnResizePanels(TvclObject*) {
    for (TStatusPanel& panel : panels_) panel.DoOnResize();
}

void TStatusBar::OnPaintUnPanel(TvclObject* sender) {
    auto* box = dynamic_cast<TPaintBox*>(sender);
    if (!box || !box->panel) return;
    const wxSize size = box->GetClientSize();
    TwxvclEventParams p;
    p.Source = box->panel;
    p.Rect = {0, 0, size.x, size.y};
    Canvas = box->Canvas;
    // The handler may delete the bar; Canvas is then gone and must not be cleared.
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnDrawPanel, this, &p);
    if (alive) Canvas = nullptr;
}
