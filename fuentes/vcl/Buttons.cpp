/*
 * Runs a button's click handler and then closes its dialog with the button's modal result, if it
 * has one.
 */
#include "vcl/Buttons.h"

#include "vcl/Forms.h"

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
    // Bound even without a handler, or a plain button with a modal result would not close its
    // dialog.
    CreaEvento_WX(eOnClick);  // for the modal result, whoever handles the click
    return this;
}

bool TButton::CreaEvento_WX(eTipoEventos kind) {
    if (kind == eOnClick) return Enlaza(kind, &TButton::OnPressed, wxEVT_BUTTON);
    return TControl::CreaEvento_WX(kind);
}

void TButton::OnPressed(wxCommandEvent&) {
    // The handler may delete this button; the weak reference then turns null and no member is
    // touched.
    const wxWeakRef<wxWindow> alive = this;
    DoEvent(eOnClick);
    if (alive) Cierra_Con_ModalResult(*this);
}
