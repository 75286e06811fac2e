/*
 * Places the children of a control and turns the units of form descriptions into pixels.
 * RelayoutVCL sorts the children, then works through them with a shrinking rectangle: an aligned
 * child takes a strip of what is left, so the order decides who lies outermost. Children anchored
 * right or bottom are placed apart from it, by distances that CalcAnchors measures once through
 * TRectwxDlg. Resize events run inside the loop and may change the list of children.
 */
#include "vcl/forms/Layout.h"

#include <algorithm>
#include <vector>

#include "vcl/controls/TSplitter.h"
#include "vcl/forms/AutoLayout.h"
#include "vcl/forms/Forms.h"

void SetRectVCL(wxWindow& window, const wxRect& wanted) {
    // Too small a container can leave less than nothing.
    const wxRect r(wanted.x, wanted.y, std::max(wanted.width, 0), std::max(wanted.height, 0));
    window.SetSize(r.x, r.y, r.width, r.height, wxSIZE_AUTO);
    if (window.GetSize() == r.GetSize()) return;
    // The first try falls short where the window's minimum size is larger, so that is lowered and
    // the size set again.
    window.SetMinSize(wxSize(1, 1));
    window.SetSize(r.x, r.y, r.width, r.height, wxSIZE_AUTO);
}

// From description units to pixels. With the font that descriptions were drawn for, whose dialog units
// are 1.5 by 1.625 pixels, one unit is one pixel; with a larger font forms grow.

TRectwxDlg::TRectwxDlg(const TDataDFM& data, const TControl& control)
    : x(data.Left), y(data.Top), width(data.Width), height(data.Height) {
    ConvertDialogToPixels(control);
}

TRectwxDlg::TRectwxDlg(int width, int height, const TControl& control)
    : x(0), y(0), width(width), height(height) {
    ConvertDialogToPixels(control);
}

void TRectwxDlg::ConvertDialogToPixels(const TControl& control) {
    if (control.FormVCL) {
        const float scale = control.FormVCL->Scale;
        // A scale near zero leaves the units as pixels, a negative one is itself the factor, and a
        // positive one goes on to the window's font. With -1.5 a width of 101 becomes 151, the
        // fraction cut off.
        if (std::abs(scale) < 0.1f) return;
        if (scale < 0) {
            for (int* v : {&x, &y, &width, &height}) *v = static_cast<int>(static_cast<float>(*v) * -scale);
            return;
        }
    }
    const wxWindow* w = control.Window();
    if (!w) return;
    wxRect client = w->GetClientRect();
    control.AplyPadding(client);
    // These undo the font of the descriptions: at 1.5 pixels per unit 90 gives 135 and then 90
    // again; at 2 pixels it gives 180 and then 120.
    constexpr float kXFactor = 2.0f / 3, kYFactor = 8.0f / 13;
    const wxPoint pos = w->ConvertDialogToPixels(wxPoint(x, y));
    const wxSize size = w->ConvertDialogToPixels(wxSize(width, height));
    x = static_cast<int>(static_cast<float>(pos.x) * kXFactor + static_cast<float>(client.x));
    y = static_cast<int>(static_cast<float>(pos.y) * kYFactor + static_cast<float>(client.y));
    width = static_cast<int>(static_cast<float>(size.x) * kXFactor);
    height = static_cast<int>(static_cast<float>(size.y) * kYFactor);
}

// How far the control's far edges stay from those of its container, taken from the first layout.
void TDataDFM::CalcAnchors(const wxRect& container, TControl& parent) {
    const TRectwxDlg r(*this, parent);
    if (Anchors.left) AnchorDistance.left = r.x;
    if (Anchors.top) AnchorDistance.top = r.y;
    // In a container 400 wide, a control at 300 with width 80 keeps 20 from the right edge.
    if (Anchors.right) AnchorDistance.right = container.width - r.x - r.width;
    if (Anchors.bottom) AnchorDistance.bottom = container.height - r.y - r.height;
    AnchorsComputed = true;
}

// No alignment, top, bottom, left, right, client; a status bar gets the very bottom.
int TControl::func_ordear_controles(const TControl& a, const TControl& b, void*) {
    const TDataDFM &da = a.DfmData, &db = b.DfmData;
    if (da.Align != db.Align) return da.Align < db.Align ? -1 : 1;
    const bool bar_a = da.ClassName == "TStatusBar", bar_b = db.ClassName == "TStatusBar";
    // The status bar sorts first among the bottom ones because the first to be placed gets the
    // outermost strip.
    if (da.Align == 2 && bar_a != bar_b) return bar_a ? -1 : 1;
    return da.Order < db.Order ? -1 : da.Order > db.Order;
}

void TControl::RelayoutVCL() {
    if (!window_ || !window_->GetHandle()) return;
    wxRect area = window_->GetClientRect();
    AplyPadding(area);
    RelayoutVCL(area);
}

void TControl::RelayoutVCL(const wxRect& area) {
    if (HasLayout(*this)) return Arrange(*this);
    std::vector<TControl*> sorted;
    for (int i = 0; i < children_.Numero(); i++) {
        children_[i].DfmData.Order = i;
        sorted.push_back(&children_[i]);
    }
    std::ranges::sort(sorted,
                      [](const TControl* a, const TControl* b) { return func_ordear_controles(*a, *b) < 0; });

    wxRect left = area;
    for (TControl* child : sorted) {
        if (children_.Busca_Numero(child) < 0) continue;  // a resize handler has deleted or moved it
        wxWindow* w = child->Window();
        if (!w || !w->GetHandle()) continue;
        TDataDFM& data = child->DfmData;
        // Right or bottom anchors win over Align, and such a child takes nothing from the space
        // left to others.
        const bool anchored = data.Anchors.right || data.Anchors.bottom;
        // A hidden one may be shown after the container has grown.
        if (anchored && !data.AnchorsComputed) data.CalcAnchors(area, *this);
        if (!w->IsShown()) continue;
        wxRect r = w->GetRect();
        if (anchored) {
            // With area width 500 and distance 20 this is 480: a child at 300 that is anchored
            // left too becomes 180 wide, one of width 80 that isn't moves to 400.
            const int right = area.width - data.AnchorDistance.right;
            const int bottom = area.height - data.AnchorDistance.bottom;
            if (data.Anchors.right)
                (data.Anchors.left ? r.width : r.x) = right - (data.Anchors.left ? r.x : r.width);
            if (data.Anchors.bottom)
                (data.Anchors.top ? r.height : r.y) = bottom - (data.Anchors.top ? r.y : r.height);
        } else {
            enum { Top = 1, Bottom, Left, Right, Client };
            switch (data.Align) {
                case Top:
                    r = {left.x, left.y, left.width, r.height};
                    left.y += r.height;
                    left.height -= r.height;
                    break;
                case Bottom:
                    left.height -= r.height;
                    r = {left.x, left.y + left.height, left.width, r.height};
                    break;
                case Left:
                    r = {left.x, left.y, r.width, left.height};
                    left.x += r.width;
                    left.width -= r.width;
                    break;
                case Right:
                    left.width -= r.width;
                    r = {left.x + left.width, left.y, r.width, left.height};
                    break;
                case Client:
                    // Takes the rest without reducing it, so a second client child gets the same
                    // rectangle.
                    r = left;
                    break;
                default:
                    continue;
            }
        }
        SetRectVCL(*w, r);
        wxSizeEvent resized;
        child->DoOnResize(resized);
    }
}

TForm::TClientSizeMng::operator int() const {
    const wxSize size = form_.GetClientSize();
    return height_ ? size.y : size.x;
}

TForm::TClientSizeMng& TForm::TClientSizeMng::operator=(int pixels) {
    // Setting the client size needs both numbers, so the other one is read first and kept.
    wxSize size = form_.GetClientSize();
    (height_ ? size.y : size.x) = pixels;
    form_.SetClientSize(size);
    return *this;
}

// The form only grows: a control at Top 100 with Height 50 and a margin of 10 needs 160, so a
// ClientHeight of 120 becomes 160 and one of 200 stays.
void SetClientSize2(TForm* form, TControl* control, int height, int width) {
    if (!form || !control) return;
    const int h = control->Top + control->Height + height, w = control->Left + control->Width + width;
    if (form->ClientHeight < h) form->ClientHeight = h;
    if (form->ClientWidth < w) form->ClientWidth = w;
}
