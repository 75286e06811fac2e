#include "document/TDatos_VarnoGPS_PC.h"

#include "elements/filetypes/TElemsIO.h"

void TDatos_VarnoGPS_PC::Set_Ventana(TVentanaDatos* v) {
    if (v)
        ElemsIO.SetCallbackMessageBox([v](const char* texto, const char* titulo, int flags) {
            return v->MessageBoxGPS(texto, titulo, flags);
        });
    else if (ventana_)
        ElemsIO.SetCallbackMessageBox({});
    ventana_ = v;
}

int TDatos_VarnoGPS_PC::AlertPopup(const char* campo, const char* valor, const char* unidad, int encima) {
    return ventana_ ? ventana_->AlertPopup(campo, valor, unidad, encima) : 0;
}
void TDatos_VarnoGPS_PC::Modificado_Objetos(bool encaja, TElementoGPS* e) {
    if (ventana_) ventana_->Modificado_Objetos(encaja, e);
}
void TDatos_VarnoGPS_PC::InvalidateAll(const TTipoInvalidate* tipo) {
    if (ventana_) ventana_->InvalidateAll(tipo);
}
void TDatos_VarnoGPS_PC::Invalidate(const TTipoInvalidate* tipo) {
    if (ventana_) ventana_->Invalidate(tipo);
}
double TDatos_VarnoGPS_PC::GetEscalaPorcent() { return ventana_ ? ventana_->GetEscalaPorcent() : 1; }
double TDatos_VarnoGPS_PC::GetEscalaMPix() { return ventana_ ? ventana_->GetEscalaMPix() : 1; }
