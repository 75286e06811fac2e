#pragma once
#include "base/TUnidades.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"

// Turns a field's numbers into texts. Lists of values make one of these and use it for all: the user's units
// and decimals are looked up once.
//
// A number in the international unit becomes one in the user's (or in the one that the value names), unless
// the request wants it as it is. Magnitudes without units keep their text.
class TFormatoCampo {
public:
    TFormatoCampo(TEnumCampo campo, TEnumTipoMagnitudes magnitud, const TParamsRetValCampo& p);
    void Formatea(TValCampo& val) const;

private:
    void A_Unidad(TValCampo& val, double& n) const;
    int Decimales(double& n, int unidad) const;

    TEnumCampo campo_;
    TEnumTipoMagnitudes magnitud_;
    TParamsRetValCampo p_;
    bool es_texto_, navegacion_;  // a distance to something ahead: fewer figures
    TEnumUnidades del_usuario_ = UNI_Nula, internacional_ = UNI_Nula;
    int decimales_ = 0, cifras_ = 0;
    double pocas_cifras_desde_ = 0;
};
