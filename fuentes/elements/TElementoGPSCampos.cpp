// The fields that every element has, as values, texts and paint.
#include "elements/TElementoGPS.h"

// Answers false and leaves the value as it was, so a caller has to look at the result before it
// reads the value.
bool TElementoGPS::Retorna_Val_Campo_Global1(TEnumCampo, TValCampo&, bool, bool) { return false; }
bool TElementoGPS::Retorna_Val_Campo_Global2(TEnumCampo, TValCampo&, TParamsRetValCampo&) { return false; }
TElementoGPS* TElementoGPS::Retorna_Val_Campo_Elemento(TEnumCampo) { return nullptr; }
void TElementoGPS::InflaSubCampos(TCampos&) {}
bool TElementoGPS::Campo_Global_Editable(TEnumCampo) const { return false; }
// Adds nothing to the list and answers false, in step with Hay_Lista_Campo; a type that overrides
// one has to keep both in agreement.
bool TElementoGPS::Get_Lista_Campo(IDCcoord*, TEnumCampo, VectorP<TValCampo>&) { return false; }
bool TElementoGPS::Hay_Lista_Campo(TEnumCampo) { return false; }
TEnumTipoMagnitudes TElementoGPS::Magnitud_Campo(TEnumCampo) const { return TEnumTipoMagnitudes(0); }
int TElementoGPS::GetComandaCampo(TEnumCampo, DString&) { return -1; }
bool TElementoGPS::PintaPropiedad(IDC&, const TRectIG&, TColorIG&, TColorIG&, TEnumCampo, TValCampo*, bool) {
    return false;
}
bool TElementoGPS::HayPintaPropiedad(TEnumCampo) { return false; }
