#include "window/WrittenText.h"

#include <wx/arrstr.h>
#include <wx/textwrapper.h>

namespace downloader {

namespace {

constexpr int kSmallestFont = 6, kBeforeLink = 3;
constexpr wchar_t kRightToLeftMark = 0x200F;

struct wxLabelWrapper2 : wxTextWrapper {
    wxString text, lastLine;
    int lines = 1;

    int Width(const wxWindow& control) const {
        int width = 0;
        for (const wxString& line : wxSplit(text, '\n', '\0'))
            width = std::max(width, control.GetTextExtent(line).x);
        return width;
    }
    void OnOutputLine(const wxString& line) override { text += lastLine = line; }
    void OnNewLine() override {
        text += '\n';
        if (text[0] == kRightToLeftMark) text += kRightToLeftMark;  // it holds for one line
        lines++;
    }
};

}  // namespace

void Write(wxStaticText& control, const wxString& text, const wxRect& room, wxWindow* link) {
    wxFont font = control.GetParent()->GetFont();
    font.SetWeight(control.GetFont().GetWeight());
    for (int points = font.GetPointSize();; points--) {
        font.SetPointSize(points);
        control.SetFont(font);
        if (link) {
            wxFont plain = font;
            plain.SetWeight(wxFONTWEIGHT_NORMAL);
            link->SetFont(plain);
        }
        wxLabelWrapper2 wrapped;
        wrapped.Wrap(&control, text, room.width);
        const int height = control.GetTextExtent("Mg").y;
        wxPoint end(control.GetTextExtent(wrapped.lastLine).x + kBeforeLink, (wrapped.lines - 1) * height);
        if (link && end.x + link->GetSize().x > room.width) end = {0, end.y + height};
        if (end.y + height > room.height && points > kSmallestFont) continue;

        control.SetLabelText(wrapped.text);
        // Its own idea of its size is that of the letters before.
        control.SetSize(wxRect(room.GetPosition(),
                               wxSize(2, 0) + wxSize(wrapped.Width(control), wrapped.lines * height)));
        control.Show();
        if (link) {
            link->Move(room.GetPosition() + end);
            link->Show();
        }
        return;
    }
}

void WriteCentred(wxStaticText& control, const wxString& text, const wxRect& room) {
    Write(control, text, room);
    control.Move(room.x + (room.width - control.GetSize().x) / 2, room.y);
}

}  // namespace downloader
