#pragma once
#include <wx/stattext.h>
#include <wx/textctrl.h>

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

class TEdit : public wxTextCtrl, public TControl {
public:
    // Where the selection starts, or how long it is, in characters. Assigning one keeps the other.
    class TSelMng {
    public:
        TSelMng(TEdit& edit, bool length) : edit_(edit), length_(length) {}
        TSelMng& operator=(int value);
        TSelMng& operator=(const TSelMng& o) { return *this = static_cast<int>(o); }
        operator int() const;

    private:
        TEdit& edit_;
        bool length_;
        int value_ = 0;  // as assigned last
    };
    class TPasswordCharMng {  // any character hides the text, "" shows it
    public:
        explicit TPasswordCharMng(TEdit& edit) : edit_(edit) {}
        TPasswordCharMng& operator=(const char* character);
        TPasswordCharMng& operator=(const TPasswordCharMng&) = delete;

    private:
        TEdit& edit_;
    };

    explicit TEdit(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TTextMng Text{*this, *this};
    TSelMng SelStart{*this, false}, SelLength{*this, true};
    TPasswordCharMng PasswordChar{*this};
    TOnEventMng OnChange{this, eOnChange}, OnExit{this, eOnExit}, OnKeyDown{this, eOnKeyDown},
        OnKeyPress{this, eOnKeyPress};

protected:
    void CreateText(TControl& parent, long style);

private:
    void OnTextChanged(wxCommandEvent& e);
};

class TMaskEdit : public TEdit {  // applies no mask
public:
    using TEdit::TEdit;
};

class TMemo : public TEdit {  // of several lines
public:
    using TEdit::TEdit;
    TvclObject* Creat(TControl* parent) override;
};

// An edit with its caption above. The label is no control of the form: it comes and goes with the edit.
class TLabeledEdit : public TEdit {
public:
    explicit TLabeledEdit(TControl* = nullptr);
    ~TLabeledEdit() override;
    TvclObject* Creat(TControl* parent) override;
    void SetCaption(const char* text) override;
    bool Show(bool show = true) override;

    TLabel* EditLabel() const { return label_; }

private:
    wxWeakRef<TLabel> label_;  // the toolkit may destroy it first
};
