#include "vcl/lists/Lists.h"

#include <wx/dcclient.h>
#include <wx/renderer.h>
#include <wx/settings.h>

#include "vcl/forms/Forms.h"
#include "vcl/painting/TCanvas.h"
#include "vcl/toolkit/DesktopTheme.h"
#include "vcl/toolkit/Scrollbars.h"

namespace {

void PaintListItem(TControl& control, TCanvas& canvas, wxDC& dc, const wxRect& rect, int item,
                   bool selected) {
    TwxvclEventParams p;
    p.Index = item;
    p.Rect = {rect.x, rect.y, rect.x + rect.width, rect.y + rect.height};
    p.DrawState = selected ? 1 : 0;
    if (!canvas.Start(dc, false, &rect)) return;
    control.DoEvent(eOnDrawItem, nullptr, &p);
    canvas.End();
}

}  // namespace

// The combo box.

long TComboBox::TStyleMng::wxSyle() const {
    return style_ == csDropDown       ? wxCB_DROPDOWN | wxODCB_STD_CONTROL_PAINT
           : style_ == csDropDownList ? wxCB_READONLY | wxODCB_STD_CONTROL_PAINT
                                      : wxCB_READONLY;
}

TComboBox::TComboBox(TControl*) : TControl(this), canvas_(std::make_unique<TCanvas>()) {
    Canvas = canvas_.get();
    DfmData.Width = DfmData.Height = 10;
}

TComboBox::~TComboBox() = default;

TvclObject* TComboBox::Creat(TControl* parent) {
    if (DfmData.ComboStyle == csDropDown) Style = csDropDown;
    const TRectwxDlg r(DfmData, *parent);
    // One that is made too low keeps a narrow arrow for ever.
    const wxSize size = parent->DfmData.Layout == loPlaced ? r.Size() : wxDefaultSize;
    wxOwnerDrawnComboBox::Create(parent->Window(), GetID(), wxString(), r.Pos(), size, 0, nullptr,
                                 Style.wxSyle(), wxDefaultValidator, "comboBox");
    if (Style == csDropDownList) Bind(wxEVT_PAINT, &TComboBox::PaintAsChoice, this);
    return this;
}

// As the desktop's own choices look: one button with the text and an arrow.
void TComboBox::PaintAsChoice(wxPaintEvent&) {
    wxPaintDC dc(this);
    wxRendererNative& theme = wxRendererNative::Get();
    const wxRect all = GetClientSize();
    const int padding = FromDIP(7), state = !IsEnabled()     ? wxCONTROL_DISABLED
                                            : IsPopupShown() ? wxCONTROL_PRESSED
                                                             : wxCONTROL_NONE;
    const wxRect arrow(all.width - all.height + padding / 2, padding / 2, all.height - padding,
                       all.height - padding);
    const bool night = CurrentTheme.IsDark();  // the toolkit's own colours lag behind
    dc.SetBackground(night ? wxColour(CurrentTheme.panel) : GetParent()->GetBackgroundColour());
    dc.Clear();
    theme.DrawPushButton(this, dc, all, state);
    theme.DrawDropArrow(this, dc, arrow, state);
    if (HasFocus()) theme.DrawFocusRect(this, dc, wxRect(all).Deflate(padding / 2));
    dc.SetFont(GetFont());
    dc.SetTextForeground(
        wxSystemSettings::GetColour(IsEnabled() ? wxSYS_COLOUR_BTNTEXT : wxSYS_COLOUR_GRAYTEXT));
    if (night && IsEnabled()) dc.SetTextForeground(CurrentTheme.text);
    dc.DrawText(
        wxControl::Ellipsize(GetValue(), dc, wxELLIPSIZE_END, arrow.x - padding, wxELLIPSIZE_FLAGS_NONE),
        padding, (all.height - dc.GetCharHeight()) / 2);
}

bool TComboBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnChange && DfmData.ComboStyle == csDropDown)  // typing changes it too
        return BindEvent(kind, &TComboBox::OnSelected, wxEVT_COMBOBOX, wxEVT_TEXT);
    if (kind == eOnChange) return BindEvent(kind, &TComboBox::OnSelected, wxEVT_COMBOBOX);
    return kind == eOnDrawItem || TControl::CreaEvento_WX(kind);
}

void TComboBox::ShowPopup() {
    SetPopupMaxHeight(DropDownCount * (ItemHeight > 0 ? ItemHeight : GetCharHeight() + 2));
    wxOwnerDrawnComboBox::ShowPopup();
    KeepScrollbarsInSight(*GetVListBoxComboPopup());
}

void TComboBox::OnDrawItem(wxDC& dc, const wxRect& rect, int item, int flags) const {
    auto& self = const_cast<TComboBox&>(*this);
    if (Style == csOwnerDrawFixed && DfmData.BuscaEvento(eOnDrawItem))
        return PaintListItem(self, *canvas_, dc, rect, item, flags & wxODCB_PAINTING_SELECTED);
    if (!(flags & (wxODCB_PAINTING_SELECTED | wxODCB_PAINTING_CONTROL))) {
        // After the change between day and night the toolkit mixes the colours of both.
        dc.SetPen(*wxTRANSPARENT_PEN);
        dc.SetBrush(wxColour(CurrentTheme.window));
        dc.DrawRectangle(rect);
        dc.SetTextForeground(CurrentTheme.text);
    }
    wxOwnerDrawnComboBox::OnDrawItem(dc, rect, item, flags);
}

wxCoord TComboBox::OnMeasureItem(size_t item) const {
    return ItemHeight > 0 ? ItemHeight : wxOwnerDrawnComboBox::OnMeasureItem(item);
}

wxCoord TComboBox::OnMeasureItemWidth(size_t) const { return GetSize().x; }

// The list box.

TListBox::TListBox(TControl*) : TControl(this) {}

TListBox::~TListBox() = default;

TvclObject* TListBox::Creat(TControl* parent) {
    owner_drawn_ = DfmData.BuscaEvento(eOnDrawItem);
    const TRectwxDlg r(DfmData, *parent);
    PaintableList::Create(parent->Window(), GetID(), r.Pos(), r.Size(), "listBox");
    if (!owner_drawn_) return this;
    canvas_ = std::make_unique<TCanvas>();
    Canvas = canvas_.get();
    constexpr float kPoints = 0.66f;
    const int size = static_cast<int>(static_cast<float>(DfmData.ItemHeight) * kPoints);
    if (DfmData.Height >= 2 && size > 0) SetFont(wxFontInfo(size).FaceName("Arial").Bold());
    return this;
}

bool TListBox::CreaEvento_WX(eTipoEventos kind) {
    switch (kind) {
        case eOnClick:
            return BindEvent(kind, &TListBox::OnSelected, wxEVT_LISTBOX);
        case eOnDblClick:
            return BindEvent(kind, &TListBox::OnActivated, wxEVT_LISTBOX_DCLICK);
        case eOnDrawItem:
            return true;
        default:
            return TControl::CreaEvento_WX(kind);
    }
}

bool TListBox::PassesToToolkit(eTipoEventos kind) const { return kind != eOnKeyUp; }

void TListBox::OnDrawItem(wxDC& dc, const wxRect& rect, size_t item) const {
    if (owner_drawn_)
        PaintListItem(const_cast<TListBox&>(*this), *canvas_, dc, rect, static_cast<int>(item),
                      IsSelected(item));
    else
        PaintableList::OnDrawItem(dc, rect, item);
}

ValueMng<bool> TListBox::TSelectedMng::operator[](int i) const {
    TListBox& list = list_;
    const auto n = static_cast<size_t>(i);
    return {[&list, n] { return list.IsSelected(n); },
            [&list, n](bool on) { list.wxVListBox::Select(n, on); }};
}
