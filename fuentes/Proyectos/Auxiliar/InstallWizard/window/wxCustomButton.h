#pragma once
#include <wx/control.h>

#include <functional>

namespace downloader {

// A text on a rounded surface, or a link that goes on with a sentence. It answers the mouse, the space bar
// and the return key. A label that is too long for it is written smaller.
class wxCustomButton : public wxControl {
public:
    enum Text_Style { Plain, Underlined };
    struct Colours {
        wxColour background, pressedBackground, text, pressedText;
    };

    // A link is as large as its label.
    wxCustomButton(wxWindow* parent, const wxRect& place, const Colours& colours, Text_Style style,
                   const wxString& label, const wxString& name, std::function<void()> clicked);

    void SetLabel(const wxString& label) override;
    wxString GetLabel() const override { return label_; }
    bool SetFont(const wxFont& font) override;
    bool Enable(bool enable = true) override;

private:
    void Press();
    void Release();
    void Key(wxKeyEvent& event);
    void Paint();

    Colours colours_;
    Text_Style style_;
    wxString label_;
    std::function<void()> clicked_;
    bool pressed_ = false;
};

}  // namespace downloader
