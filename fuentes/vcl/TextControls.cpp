#include "vcl/TextControls.h"

#include "vcl/Forms.h"

TTextMng& TTextMng::operator=(const DString& text) {
    if (owner_.Ventana()->GetHandle())
        entry_.SetValue(text);
    else
        owner_.DatosDFM.Text = text;
    return *this;
}

TTextMng::operator DString() const {
    return owner_.Ventana()->GetHandle() ? DString(entry_.GetValue()) : owner_.DatosDFM.Text;
}

TvclObject* TLabel::Creat(TControl* parent) {
    const TRectwxDlg r(DatosDFM, *parent);
    long style = DatosDFM.Alignment == 1   ? wxALIGN_RIGHT | wxST_NO_AUTORESIZE
                 : DatosDFM.Alignment == 2 ? wxALIGN_CENTRE_HORIZONTAL | wxST_NO_AUTORESIZE
                                           : 0;
    if (DatosDFM.WordWrap) style |= wxST_NO_AUTORESIZE;
    wxStaticText::Create(parent->Ventana(), GetID(), DatosDFM.Caption, r.Pos(), r.Size(), style);
    return this;
}

// The click comes from how the button is released.
bool TLabel::CreaEvento_WX(eTipoEventos kind) {
    return TControl::CreaEvento_WX(kind == eOnClick ? eOnMouseUp : kind);
}

TLabel::TFont::TColorMng& TLabel::TFont::TColorMng::operator=(const TColorIG& colour) {
    label_.SetForegroundColour(colour);
    return *this;
}
