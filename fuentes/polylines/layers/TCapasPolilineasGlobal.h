#pragma once
#include "polylines/layers/TCapasPolilineas.h"

// The global types: styles that layers take by their codes, from the table "types.dbf" in the data folder.
// None ships. `usa_tipos_globales` says here that it was read, `fija` that it couldn't be.
class TCapasPolilineasGlobal : public TCapasPolilineas {
public:
    bool Load_Types_dbf(TMonitorProc* monitor);                  // tries once
    TCapaPolilineas* BuscaGar(unsigned short code, int family);  // family: as `dim`
    TCapaPolilineas* BuscaGl(int) { return nullptr; }

    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;  // those in use
    bool TieneHijos() const override { return true; }
};

extern TCapasPolilineasGlobal CapasGlobal;
