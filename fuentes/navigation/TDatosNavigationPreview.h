#pragma once
#include "elements/TElementoGPS.h"
#include "navigation/ElementRef.h"

class TDatosMovilMovingMap;

// What the navigation panel shows before a trip begins. The values are those of its parent, the map view.
class TDatosNavigationPreview : public TElementoGPS {
public:
    explicit TDatosNavigationPreview(TElementoGPS* parent) : TElementoGPS(OBJ_Navigation_Preview, parent) {}

    ElementRef<TDatosMovilMovingMap> movil;  // whose navigation it is

    void Nom__Elemento(DString& text) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
};
