#pragma once
#include <wx/stattext.h>

#include "vcl/TControl.h"

// The controls that show or take a text.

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
