#include "document/TDatos_VarnoGPS_PC.h"

#include "elements/filetypes/TElemsIO.h"

void TDatos_VarnoGPS_PC::SetWindow(DataWindow* v) {
    if (v)
        ElemsIO.SetCallbackMessageBox([v](const char* texto, const char* title, int flags) {
            return v->MessageBoxGPS(texto, title, flags);
        });
    else if (window_)
        ElemsIO.SetCallbackMessageBox({});
    window_ = v;
}

int TDatos_VarnoGPS_PC::AlertPopup(const char* campo, const char* valor, const char* unidad, int above) {
    return window_ ? window_->AlertPopup(campo, valor, unidad, above) : 0;
}
void TDatos_VarnoGPS_PC::FollowAlert(const char* field, const char* value, const char* unit) {
    if (window_) window_->FollowAlert(field, value, unit);
}
void TDatos_VarnoGPS_PC::Modificado_Objetos(bool fit, TElementoGPS* e) {
    if (window_) window_->Modificado_Objetos(fit, e);
}
void TDatos_VarnoGPS_PC::InvalidateAll(const TTipoInvalidate* tipo) {
    if (window_) window_->InvalidateAll(tipo);
}
void TDatos_VarnoGPS_PC::Invalidate(const TTipoInvalidate* tipo) {
    if (window_) window_->Invalidate(tipo);
}
double TDatos_VarnoGPS_PC::GetEscalaPorcent() { return window_ ? window_->GetEscalaPorcent() : 1; }
double TDatos_VarnoGPS_PC::GetEscalaMPix() { return window_ ? window_->GetEscalaMPix() : 1; }
