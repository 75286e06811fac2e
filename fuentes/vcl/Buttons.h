#pragma once
#include <wx/button.h>

#include "vcl/TControl.h"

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
