#include "vcl/controls/Buttons.h"

#include "vcl/forms/Forms.h"

void Cierra_Con_ModalResult(TControl& button) {
    const int result = button.DatosDFM.ModalResult;
    if (result == 0 || result == TDataDFM().ModalResult) return;
    TwxVCLform* form = button.GetForm();
    if (!form || !form->Ventana()) return;
    form->ModalResult = result;
    form->Ventana()->Close();
}

TvclObject* TButton::Creat(TControl* parent) {
    const TRectwxDlg r(DatosDFM, *parent);
    wxButton::Create(parent->Ventana(), GetID(), DatosDFM.Caption, r.Pos(), r.Size());
    CreaEvento_WX(eOnClick);  // for the modal result, whoever handles the click
    return this;
}

bool TButton::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TButton::OnPressed, wxEVT_BUTTON);
    return TControl::CreaEvento_WX(kind);
}

void TButton::OnPressed(wxCommandEvent&) {
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClick);
    if (alive) Cierra_Con_ModalResult(*this);
}

TvclObject* TCheckBox::Creat(TControl* parent) {
    const TRectwxDlg r(DatosDFM, *parent);
    wxCheckBox::Create(parent->Ventana(), GetID(), DatosDFM.Caption, r.Pos(), r.Size());
    return this;
}

bool TCheckBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TCheckBox::OnClicked, wxEVT_CHECKBOX);
    return TControl::CreaEvento_WX(kind);
}

TvclObject* TRadioButton::Creat(TControl* parent) {
    const TRectwxDlg r(DatosDFM, *parent);
    wxRadioButton::Create(parent->Ventana(), GetID(), DatosDFM.Caption, r.Pos(), r.Size());
    return this;
}

bool TRadioButton::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TRadioButton::OnSelected, wxEVT_RADIOBUTTON);
    return TControl::CreaEvento_WX(kind);
}

// The long texts keep room for those of the form.
TvclObject* TRadioGroup::Creat(TControl* parent) {
    const wxString items[] = {"option 1---------------------------Z", "option 2---------------------------Z"};
    const TRectwxDlg r(DatosDFM, *parent);
    wxRadioBox::Create(parent->Ventana(), GetID(), DatosDFM.Caption, r.Pos(), r.Size(), 2, items, 0,
                       wxRA_SPECIFY_ROWS);
    return this;
}

bool TRadioGroup::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TRadioGroup::OnSelected, wxEVT_RADIOBOX);
    return TControl::CreaEvento_WX(kind);
}

TvclObject* TCheckListBox::Creat(TControl* parent) {
    const TRectwxDlg r(DatosDFM, *parent);
    wxCheckListBox::Create(parent->Ventana(), GetID(), r.Pos(), r.Size(), 0, nullptr);
    return this;
}

bool TCheckListBox::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TCheckListBox::OnToggled, wxEVT_CHECKLISTBOX);
    return TControl::CreaEvento_WX(kind);
}

TValorMng<bool> TCheckListBox::TCheckedMng::operator[](int i) const {
    const auto n = static_cast<unsigned>(i);
    return {[&list = list_, n] { return list.IsChecked(n); },
            [&list = list_, n](bool on) { list.Check(n, on); }};
}
