#pragma once
#include "elements/TElementoGPS.h"

class TDatos_VarnoGPS;

// The node of the data tree under which all open data is listed.
class TLoadedElements : public TElementoGPS {
public:
    explicit TLoadedElements(TDatos_VarnoGPS& datos);

    int ObtenHijos_Adv(VectorP<TElementoGPS>& hijos, TObtenHijosParams* p) override;
    bool TieneHijos() const override { return true; }
    TDibIG* GetIcon(int& indice, TStringNomFitx& fichero) override;
    bool Desplaza_Orden_hijo(TElementoGPS* hijo, int pasos) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int indice) override;

private:
    TDatos_VarnoGPS& data_;
    bool shown_ = false;  // children were shown: it was opened once by itself
};
