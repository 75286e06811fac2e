#pragma once
#include "elements/TElementoGPS.h"
#include "elements/fields/TValCampo.h"

// Values of extra fields that an element keeps beside its own, such as what a sensor told at a track point.
class TDatosExtraCampos : public TElementoGPS {
public:
    struct TDatoRegDEC {
        TEnumCampo campo;
        double valor = 0;
        DString texto;
    };

    explicit TDatosExtraCampos(TElementoGPS* owner);
    TDatosExtraCampos& operator=(const TDatosExtraCampos& others);  // the values only

    int Busca(TEnumCampo field) const;  // -1: absent

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& val, TParamsRetValCampo& p) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& val, DString& error) override;
    bool Get_Lista_Campo(IDCcoord* idc, TEnumCampo field, VectorP<TValCampo>& values) override;
    size_t MemoriaUsada() override;

    VectorS<TDatoRegDEC> datos{2, 10};
};
