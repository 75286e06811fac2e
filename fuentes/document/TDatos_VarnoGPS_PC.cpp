/*
 * Passes the document's requests for popups, repaints and scales on to the main window, and does
 * without one: notices are dropped, AlertPopup answers 0 and both scales are 1. SetWindow also
 * routes the message boxes of ElemsIO to that window.
 */
#include "document/TDatos_VarnoGPS_PC.h"

#include "elements/filetypes/TElemsIO.h"

void TDatos_VarnoGPS_PC::SetWindow(DataWindow* window) {
    // A null window clears the callback only if this document had a window, so one that never had
    // any leaves a callback set elsewhere alone.
    if (window)
        ElemsIO.SetCallbackMessageBox([window](const char* text, const char* title, int flags) {
            return window->MessageBoxGPS(text, title, flags);
        });
    else if (window_)
        ElemsIO.SetCallbackMessageBox({});
    window_ = window;
}

int TDatos_VarnoGPS_PC::AlertPopup(const char* field, const char* value, const char* unit, int above) {
    return window_ ? window_->AlertPopup(field, value, unit, above) : 0;
}
void TDatos_VarnoGPS_PC::FollowAlert(const char* field, const char* value, const char* unit) {
    if (window_) window_->FollowAlert(field, value, unit);
}
void TDatos_VarnoGPS_PC::Modificado_Objetos(bool fit, TElementoGPS* e) {
    if (window_) window_->Modificado_Objetos(fit, e);
}
void TDatos_VarnoGPS_PC::InvalidateAll(const TTipoInvalidate* type) {
    if (window_) window_->InvalidateAll(type);
}
void TDatos_VarnoGPS_PC::Invalidate(const TTipoInvalidate* type) {
    if (window_) window_->Invalidate(type);
}
double TDatos_VarnoGPS_PC::GetEscalaPorcent() { return window_ ? window_->GetEscalaPorcent() : 1; }
double TDatos_VarnoGPS_PC::GetEscalaMPix() { return window_ ? window_->GetEscalaMPix() : 1; }
