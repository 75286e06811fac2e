#pragma once
#include "elements/TElementoGPS.h"

class TDatos_VarnoGPS;

// The node of the data tree under which all open data is listed.
class TLoadedElements : public TElementoGPS {
public:
    explicit TLoadedElements(TDatos_VarnoGPS& data);

    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    bool TieneHijos() const override { return true; }
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Desplaza_Orden_hijo(TElementoGPS* child, int steps) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

private:
    TDatos_VarnoGPS& data_;
    bool shown_ = false;  // children were shown: it was opened once by itself
};
