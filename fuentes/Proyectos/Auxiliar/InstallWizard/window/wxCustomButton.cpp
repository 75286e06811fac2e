#include "window/wxCustomButton.h"

#include <wx/dcclient.h>
#include <wx/renderer.h>

#include "vcl/toolkit/DesktopTheme.h"

namespace downloader {

namespace {
const wxColour kDisabledByDay(201, 210, 138), kDisabledOnDark(88, 96, 48);
constexpr int kCornerRadius = 10, kMargin = 6, kSmallestFont = 6, kUnderline = 2, kFocusMargin = 3;
}  // namespace

wxCustomButton::wxCustomButton(wxWindow* parent, const wxRect& place, const Colours& colours,
                               Text_Style style, const wxString& label, const wxString& name,
                               std::function<void()> clicked)
    : colours_(colours), style_(style), clicked_(std::move(clicked)) {
    SetBackgroundStyle(wxBG_STYLE_TRANSPARENT);
    Create(parent, wxID_ANY, place.GetPosition(), place.GetSize(), wxBORDER_NONE, wxDefaultValidator, name);
    SetLabel(label);
    SetCursor(wxCURSOR_HAND);
    Bind(wxEVT_PAINT, [this](wxPaintEvent&) { Paint(); });
    Bind(wxEVT_LEFT_DOWN, [this](wxMouseEvent&) { Press(); });
    Bind(wxEVT_LEFT_DCLICK, [this](wxMouseEvent&) { Press(); });
    Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) { Release(); });
    Bind(wxEVT_KEY_DOWN, &wxCustomButton::Key, this);
    for (const auto& focus : {wxEVT_SET_FOCUS, wxEVT_KILL_FOCUS})
        Bind(focus, [this](wxFocusEvent& event) { Refresh(), event.Skip(); });
}

void wxCustomButton::SetLabel(const wxString& label) {
    label_ = label;
    if (style_ == Underlined) {
        const wxSize text = wxClientDC(this).GetMultiLineTextExtent(label_);
        SetSize(text.x + 2, text.y + kUnderline);
    }
    Refresh();
}

bool wxCustomButton::SetFont(const wxFont& font) {
    const bool changed = wxControl::SetFont(font);
    SetLabel(label_);
    return changed;
}

bool wxCustomButton::Enable(bool enable) {
    const bool changed = wxControl::Enable(enable);
    SetCursor(enable ? wxCURSOR_HAND : wxCURSOR_ARROW);
    Refresh();
    return changed;
}

void wxCustomButton::Press() {
    pressed_ = true;
    colours_.text = colours_.pressedText;  // a link that has been followed keeps it
    SetFocus();
    Refresh();
}

void wxCustomButton::Release() {
    pressed_ = false;
    Refresh();
    clicked_();
}

void wxCustomButton::Key(wxKeyEvent& event) {
    const int key = event.GetKeyCode();
    if (key == WXK_SPACE || key == WXK_RETURN || key == WXK_NUMPAD_ENTER)
        clicked_();
    else
        event.Skip();
}

void wxCustomButton::Paint() {
    wxPaintDC dc(this);
    wxRect all(GetClientSize());
    const wxColour disabled = CurrentTheme.IsDark() ? kDisabledOnDark : kDisabledByDay;

    const wxColour surface = pressed_                         ? colours_.pressedBackground
                             : IsEnabled() || style_ != Plain ? colours_.background
                                                              : disabled;
    if (style_ == Plain) {
        dc.SetPen(surface);
        dc.SetBrush(surface);
        dc.DrawRoundedRectangle(all, kCornerRadius);
    }

    wxFont font = GetFont();
    dc.SetFont(font);
    wxSize text = dc.GetMultiLineTextExtent(label_);
    while (style_ == Plain && (text.x > all.width - 2 * kMargin || text.y > all.height) &&
           font.GetPointSize() > kSmallestFont) {
        font.SetPointSize(font.GetPointSize() - 1);
        dc.SetFont(font);
        text = dc.GetMultiLineTextExtent(label_);
    }
    dc.SetTextForeground(IsEnabled() || style_ == Plain ? colours_.text : disabled);
    const wxRect place(style_ == Plain ? (all.width - text.x) / 2 : 0,
                       style_ == Plain ? (all.height - text.y) / 2 : 0, text.x, text.y);
    dc.DrawLabel(label_, place, wxALIGN_CENTRE);
    if (style_ == Underlined) {
        dc.SetPen(dc.GetTextForeground());
        dc.DrawLine(place.GetLeft(), place.GetBottom(), place.GetRight() + 1, place.GetBottom());
    }
    if (HasFocus())
        wxRendererNative::Get().DrawFocusRect(this, dc, style_ == Plain ? all.Deflate(kFocusMargin) : all);
}

}  // namespace downloader
