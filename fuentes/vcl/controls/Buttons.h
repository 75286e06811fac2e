#pragma once
#include <wx/button.h>
#include <wx/checkbox.h>
#include <wx/checklst.h>
#include <wx/radiobut.h>

#include "vcl/TControl.h"
#include "vcl/ValueMng.h"
#include "vcl/controls/Panels.h"
#include "vcl/lists/ItemLists.h"

// Buttons, and the controls that one ticks or chooses with.

// Closes the dialog around a button that has a modal result, after its click.
void CloseWithModalResult(TControl& button);

// One of a Kind (bkOK, bkCancel, bkClose) has the usual caption. Cancel and Close close their dialog; OK is
// pressed by Enter, and closes it unless the description names a handler, which then calls Finish.
class TButton : public wxButton, public TControl {
public:
    explicit TButton(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    int& ModalResult = DfmData.ModalResult;  // 0, 333: none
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

    ValueMng<bool> Checked{[this] { return GetValue(); }, [this](bool on) { SetValue(on); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnClicked(wxCommandEvent&) { DoEvent(eOnClick); }
};

class TRadioButton : public wxRadioButton, public TControl {
public:
    explicit TRadioButton(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;

    ValueMng<bool> Checked{[this] { return GetValue(); }, [this](bool on) { SetValue(on); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnSelected(wxCommandEvent&) { DoEvent(eOnClick); }
};

// One choice out of its items, which form code adds. ItemIndex is -1 until one is chosen.
class TRadioGroup : public TGroupBox {
public:
    using TGroupBox::TGroupBox;
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    void SetFocus() override { items_.Focus(); }

    TwxvclItemsA* const Items = &items_;
    ValueMng<int> ItemIndex{[this] { return items_.Chosen(); }, [this](int i) { items_.Choose(i); }};
    TOnEventMng OnClick{this, eOnClick};

private:
    class Buttons : public TwxvclItemsA {
    public:
        explicit Buttons(TRadioGroup& group) : group_(group) {}
        void Clear() override;
        int InsertObjectV(int index, const DString& text, void* data) override;  // always at the end
        void AppendVecString(const wxArrayString& texts) override;
        void Delete(int index) override;
        int GetCount() const override { return static_cast<int>(rows_.size()); }
        void* GetClientData(int index) const override { return rows_.at(index).data; }
        void SetClientData(int index, void* data) override { rows_.at(index).data = data; }
        DString GetString(int index) const override { return rows_.at(index).button->Caption; }
        int Chosen() const;
        void Choose(int index);
        void Focus();  // the chosen one, or the first

    private:
        struct Row {
            TRadioButton* button;  // a control of the group
            void* data;
        };
        TRadioGroup& group_;
        std::vector<Row> rows_;
    };
    void OnSelected(TvclObject*);

    Buttons items_{*this};
    int told_ = -1;                  // the choice that the form knows
    wxRadioButton* none_ = nullptr;  // hidden: the toolkit always has one of them on
};

// A list whose items are ticked: `list->Checked[3] = true;`
class TCheckListBox : public wxCheckListBox, public TControl {
public:
    class TCheckedMng {
    public:
        explicit TCheckedMng(TCheckListBox& list) : list_(list) {}
        ValueMng<bool> operator[](int i) const;

    private:
        TCheckListBox& list_;
    };

    explicit TCheckListBox(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos kind) const override { return kind != eOnKeyUp; }

    TwxvclItemsA* const Items = &items_;
    ValueMng<int> ItemIndex{[this] { return GetSelection(); }, [this](int i) { SetSelection(i); }};
    TCheckedMng Checked{*this};
    TOnEventMng OnClick{this, eOnClick};

private:
    void OnToggled(wxCommandEvent&) { DoEvent(eOnClick); }
    TwxvclItemsL items_{*this};
};
