#pragma once
#include "elements/TElementoGPS.h"
#include "routing/network/NetworkRecords.h"

class TRedMapa;

// The node or link that was last picked on a road network, for the property sheet. A link's speed can be
// changed there. Main thread only.
class TElementoRedSeleccionado : public TElementoGPS {
public:
    TElementoRedSeleccionado() : TElementoGPS(OBJ_Other, nullptr) {}

    TRedMapa* network = nullptr;  // null: nothing is picked
    int node = kNoNode;           // kNoNode: a link is
    TCarretPunt onRoad;

    void Nom__Elemento(DString& text) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo&) override;
    bool Campo_Global_Editable(TEnumCampo field) const override;
    bool Modifica_Campo_Global2(TEnumCampo field, TValCampo& value, DString& error) override;
};

TElementoRedSeleccionado& SelectedRoad();
