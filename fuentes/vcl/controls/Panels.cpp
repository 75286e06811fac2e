/*
 * Creates the toolkit windows behind panels, group boxes, sliders, scroll bars, gauges, tool bars
 * and image lists from the values in DfmData, and turns their events into the program's own
 * through DoEvent. A window exists only after Creat; the bevel and the slider's limits can be set
 * earlier, and are then just stored for Creat to use. A panel answers a new client size by raising
 * eOnResize first and laying out its children afterwards.
 */
#include "vcl/controls/Panels.h"

#include <wx/dcclient.h>

#include <algorithm>

#include "vcl/forms/Forms.h"

// Panels.

TPanel::TPanel(TControl*) : TwxVCLsize(this) { Bind(wxEVT_SIZE, &TPanel::DoOnResize, this); }

TvclObject* TPanel::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxPanel::Create(parent->Window(), GetID(), r.Pos(), r.Size(), wxTAB_TRAVERSAL | wxBORDER_NONE);
    // Not without effect: it reads DfmData.BevelOuter and assigns it through TBevelMng, which
    // binds the paint handler if the form description asks for a border.
    BevelOuter = BevelOuter;
    return this;
}

// The constructor has bound wxEVT_SIZE already, so eOnResize needs no further binding.
bool TPanel::CreaEvento_WX(eTipoEventos kind) { return kind == eOnResize || TControl::CreaEvento_WX(kind); }

TPanel::TBevelMng& TPanel::TBevelMng::operator=(TBevelCut bevel) {
    panel_.DfmData.BevelOuter = bevel;
    // The handler stays bound when the bevel goes back to bvNone; OnPaint then returns without
    // drawing.
    if (bevel != bvNone) panel_.CreateEventPaint();
    if (panel_.GetHandle()) panel_.Refresh();
    return *this;
}

void TPanel::CreateEventPaint() {
    // Binds once, however often a bevel is set. OnPaint is virtual, so a TGroupBox gets its own
    // version.
    if (!std::exchange(paint_bound_, true)) Bind(wxEVT_PAINT, &TPanel::OnPaint, this);
}

void TPanel::AplyPadding(wxRect& area) const {
    // The border takes one pixel on each side before the padding counts. With a border and a
    // padding of 4 all round, 100 by 50 at 0,0 becomes 90 by 40 at 5,5.
    if (DfmData.BevelOuter != bvNone) area.Deflate(1);
    const auto& p = DfmData.Padding;
    area = {area.x + p.left, area.y + p.top, area.width - p.left - p.right, area.height - p.top - p.bottom};
}

void TPanel::OnPaint(wxPaintEvent&) {
    // Must be made even when nothing is drawn: on Windows the area otherwise stays invalid and
    // paint events keep coming.
    wxPaintDC dc(this);
    if (DfmData.BevelOuter == bvNone) return;
    const wxRect rect = GetClientSize();  // the toolkit has filled it already
    if (BorderColor == -1) return DrawRectBorder_Raised(dc, rect);
    dc.SetBrush(*wxTRANSPARENT_BRUSH);
    dc.SetPen(wxColour(TColorIG(static_cast<uint32_t>(BorderColor))));
    dc.DrawRectangle(rect);
}

// Light from the top left.
void TPanel::DrawRectBorder_Raised(wxDC& dc, const wxRect& r) const {
    // DrawLine leaves out its end point, so each line starts where the one before ended, and the
    // four close the frame without a gap.
    dc.SetPen(*wxWHITE_PEN);
    dc.DrawLine(r.GetBottomLeft(), r.GetTopLeft());
    dc.DrawLine(r.GetTopLeft(), r.GetTopRight());
    dc.SetPen(wxColour(0xA0A0A0));
    dc.DrawLine(r.GetTopRight(), r.GetBottomRight());
    dc.DrawLine(r.GetBottomRight(), r.GetBottomLeft());
}

void TPanel::DoOnResize(wxSizeEvent& e) {
    e.Skip();
    // If the handler resizes the panel, the event arrives here again while resizing_ is set, and
    // is dropped to prevent recursion.
    if (resizing_ || !FormVCL) return;
    const wxSize client = GetClientSize();
    if (client == client_) return;
    client_ = client;
    // Clears resizing_ however the function is left. If the panel is gone, so is the flag that the
    // reference points to, and it must not be written.
    struct Guard {
        bool& flag;
        const wxWeakRef<wxWindow> panel;  // the handler may delete it
        ~Guard() {
            if (panel) flag = false;
        }
    } const guard{resizing_, this};
    guard.flag = true;
    DoEvent(eOnResize);
    // After the handler, so that what it changed is laid out too.
    if (guard.panel) RelayoutVCL();
}

TvclObject* TGroupBox::Creat(TControl* parent) {
    TPanel::Creat(parent);
    // The frame depends on the Layout and not on the bevel, so painting is bound even with bvNone.
    CreateEventPaint();
    title_ = new wxStaticText(this, 1, DfmData.Caption, {DfmData.Layout == loPlaced ? 12 : 0, 0});
    if (DfmData.Layout != loPlaced) title_->SetFont(title_->GetFont().Bold());
    title_->Show(DfmData.Caption.strlen());
    // TitleSize measures with the title's current font, so the bold font has to be set before
    // this.
    if (DfmData.Layout != loPlaced) title_->SetSize(TitleSize() + wxSize(1, 0));
    return this;
}

wxSize TGroupBox::TitleSize() const {
    return title_ && title_->IsShown() ? title_->GetTextExtent(title_->GetLabelText()) : wxSize(0, 0);
}

void TGroupBox::AplyPadding(wxRect& area) const {
    // Replaces the panel's border and padding instead of adding to them: 5 pixels at the left, top
    // and right, 10 at the bottom. 200 by 100 at 0,0 becomes 190 by 85 at 5,5.
    area = {area.x + 5, area.y + 5, area.width - 10, area.height - 15};
}

void TGroupBox::SetCaption(const char* text) {
    TPanel::SetCaption(text);
    // Before Creat there is no title yet; Creat makes it from DfmData.Caption.
    if (!title_) return;
    title_->SetLabel(DfmData.Caption);
    title_->Show(DfmData.Caption.strlen());
    if (DfmData.Layout != loPlaced) title_->SetSize(TitleSize() + wxSize(1, 0));
}

// The title hides the part of the line behind it.
void TGroupBox::OnPaint(wxPaintEvent&) {
    wxPaintDC dc(this);
    const wxRect rect = GetClientSize();
    if (DfmData.Layout != loPlaced) return;
    // Starts 5 pixels down, so that the title, at the top edge, lies across the line. In a box 100
    // high the frame is 92 high and leaves 3 below.
    DrawRectBorder_Raised(dc, {rect.x + 5, rect.y + 5, rect.width - 10, rect.height - 8});
}

// Bars.

TvclObject* TTrackBar::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    // The slider starts at its minimum, and its range is never empty: with both limits 0 it runs
    // from 0 to 1.
    wxSlider::Create(parent->Window(), GetID(), min_, min_, std::max(min_ + 1, DfmData.Max), r.Pos(),
                     r.Size(), DfmData.Height > DfmData.Width ? wxSL_VERTICAL : wxSL_HORIZONTAL);
    return this;
}

bool TTrackBar::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange)
        return BindEvent(kind, &TTrackBar::OnMoved, wxEVT_SCROLL_CHANGED, wxEVT_SCROLL_THUMBTRACK);
    return TControl::CreaEvento_WX(kind);
}

void TTrackBar::OnMoved(wxScrollEvent&) { DoEvent(eOnChange); }

void TTrackBar::Limit(int min, int max) {
    min_ = min;
    DfmData.Max = max;
    // Limits that cross are only stored until the other one follows. With Max 10, setting Min to
    // 50 leaves the slider alone; setting Max to 100 then applies 50 to 100.
    if (GetHandle() && min < max) SetRange(min, max);
}

TvclObject* TScrollBar::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    const bool vertical = DfmData.Height > DfmData.Width || Kind == 1;
    // Only the length comes from the form description; the thickness is the toolkit's default.
    wxScrollBar::Create(parent->Window(), GetID(), r.Pos(),
                        vertical ? wxSize(wxDefaultCoord, r.height) : wxSize(r.width, wxDefaultCoord),
                        vertical ? wxSB_VERTICAL : wxSB_HORIZONTAL);
    PlaceParts(0);
    return this;
}

bool TScrollBar::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange)
        return BindEvent(kind, &TScrollBar::OnMoved, wxEVT_SCROLL_CHANGED, wxEVT_SCROLL_THUMBTRACK,
                         wxEVT_SCROLL_PAGEUP, wxEVT_SCROLL_PAGEDOWN, wxEVT_SCROLL_LINEUP,
                         wxEVT_SCROLL_LINEDOWN);
    return TControl::CreaEvento_WX(kind);
}

void TScrollBar::OnMoved(wxScrollEvent&) { DoEvent(eOnChange); }

// PageSize is both the thumb's size and the step of a page. With Max 100 and PageSize 10 the thumb
// gets no further than 90.
void TScrollBar::PlaceParts(int position) { SetScrollbar(position, PageSize, Max, PageSize); }

void TScrollBar::iSetPosition(int position) {
    const int before = GetThumbPosition();
    PlaceParts(position);
    // Assigning the position already held still applies a changed Max or PageSize, but raises
    // nothing.
    if (position != before) DoEvent(eOnChange);
}

void TScrollBar::pe_iSetPosition(void* position) {
    // The pointer is the number itself and is never dereferenced.
    PlaceParts(static_cast<int>(reinterpret_cast<intptr_t>(position)));
}

TvclObject* TProgressBar::Creat(TControl* parent) {
    constexpr int kRange = 33;
    const TRectwxDlg r(DfmData, *parent);
    wxGauge::Create(parent->Window(), GetID(), kRange, r.Pos(), r.Size());
    return this;
}

void TProgressBar::SetMax(int max) {
    SetRange(std::max(max, 1));
    // Clamps the old value to the new range: 70 becomes 40 when the maximum drops to 40.
    SetPosition(GetValue());
}

void TProgressBar::SetPosition(int position) { SetValue(std::clamp(position, 0, GetRange())); }

TvclObject* TToolBar::Creat(TControl* parent) {
    const TRectwxDlg r(DfmData, *parent);
    wxToolBar::Create(parent->Window(), GetID(), r.Pos(), r.Size(), wxTB_HORIZONTAL | wxBORDER_NONE);
    return this;
}

TvclObject* TImageList::Creat(TControl*) {
    constexpr int kUsual = 16;
    Width = DfmData.Width > 0 ? DfmData.Width : kUsual;
    Height = DfmData.Height > 0 ? DfmData.Height : kUsual;
    wxImageList::Create(Width, Height);
    return this;
}
