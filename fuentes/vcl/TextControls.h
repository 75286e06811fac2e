#pragma once
#include <wx/stattext.h>
#include <wx/textentry.h>

#include "vcl/TControl.h"

// The controls that show or take a text.

// The text of an edit or a combo box. A number with decimals is written with one of them.
class TTextMng {
public:
    TTextMng(TControl& owner, wxTextEntryBase& entry) : owner_(owner), entry_(entry) {}
    TTextMng& operator=(const DString& text);
    TTextMng& operator=(int number) { return *this = DString() << number; }
    TTextMng& operator=(double number) { return *this = DString() << number; }
    TTextMng& operator=(const TTextMng& o) { return *this = static_cast<DString>(o); }
    operator DString() const;
    bool operator==(const char* text) const { return DString(*this) == text; }

private:
    TControl& owner_;
    wxTextEntryBase& entry_;
};

class TLabel : public wxStaticText, public TControl {
public:
    class TFont {
    public:
        class TColorMng {  // of the text
        public:
            explicit TColorMng(TLabel& label) : label_(label) {}
            TColorMng& operator=(const TColorIG& colour);
            TColorMng& operator=(const TColorMng&) = delete;

        private:
            TLabel& label_;
        };
        explicit TFont(TLabel& label) : Color(label) {}
        TColorMng Color;
    };

    explicit TLabel(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TFont Font{*this};
    TOnEventMng OnClick{this, eOnClick};
};
