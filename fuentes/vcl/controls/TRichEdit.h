#pragma once
#include <wx/richtext/richtextctrl.h>

#include "vcl/TControl.h"

// An edit for text with styles and pictures. Form code works on it with the toolkit's own operations.
class TRichEdit : public wxRichTextCtrl, public TControl {
public:
    explicit TRichEdit(TControl* = nullptr) : TControl(this) {}
    TvclObject* Creat(TControl* parent) override;
    bool CreaEvento_WX(eTipoEventos kind) override;
    bool PassesToToolkit(eTipoEventos) const override { return true; }

    TPointIG getCaretPos() const;  // column and line

private:
    void OnTextChanged(wxCommandEvent&) { DoEvent(eOnChange); }
};
