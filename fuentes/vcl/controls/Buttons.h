#pragma once
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/checklst.h>
#include <wx/radiobox.h>
#include <wx/radiobut.h>

#include "vcl/lists/ItemLists.h"
#include "vcl/TControl.h"
#include "vcl/TValorMng.h"

// Buttons, and the controls that one ticks or chooses with.

// Closes the dialog around a button that has a modal result, after its click.
void Cierra_Con_ModalResult(TControl& button);

class TButton : public wxButton, public TControl {
public:
    explicit TButton(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    int& ModalResult = DatosDFM.ModalResult;  // 0, 333: none
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnPressed(wxCommandEvent&);
};

// A button that stands for a command; the lists of data make them as they need.
class TButtonGlobs : public TButton {
public:
    using TButton::TButton;
    int Command = 0;
};

class TCheckBox : public wxCheckBox, public TControl {
public:
    explicit TCheckBox(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TValorMng<bool> Checked{[this] { return GetValue(); }, [this](bool on) { SetValue(on); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnClicked(wxCommandEvent&) { DoEvent(eOnClick); }
};

class TRadioButton : public wxRadioButton, public TControl {
public:
    explicit TRadioButton(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TValorMng<bool> Checked{[this] { return GetValue(); }, [this](bool on) { SetValue(on); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnSelected(wxCommandEvent&) { DoEvent(eOnClick); }
};

// A choice of exactly two; form code gives the items their texts.
class TRadioGroup : public wxRadioBox, public TControl {
public:
    explicit TRadioGroup(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    TwxvclItemsA* const Items = &items_;
    TValorMng<int> ItemIndex{[this] { return GetSelection(); }, [this](int i) { SetSelection(i); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnSelected(wxCommandEvent&) { DoEvent(eOnClick); }
    TwxvclItemsR items_{*this};
};

// A list whose items are ticked: `list->Checked[3] = true;`
class TCheckListBox : public wxCheckListBox, public TControl {
public:
    class TCheckedMng {
    public:
        explicit TCheckedMng(TCheckListBox& list) : list_(list) {}
        TValorMng<bool> operator[](int i) const;

    private:
        TCheckListBox& list_;
    };

    explicit TCheckListBox(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PasaAlToolkit(eTipoEventos kind) const override { return kind != eOnKeyUp; }

    TwxvclItemsA* const Items = &items_;
    TValorMng<int> ItemIndex{[this] { return GetSelection(); }, [this](int i) { SetSelection(i); }};
    TCheckedMng Checked{*this};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnToggled(wxCommandEvent&) { DoEvent(eOnClick); }
    TwxvclItemsL items_{*this};
};
