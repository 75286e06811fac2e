#pragma once
#include "tracks/sections/TTramoTrack.h"

// The glide between two thermals of a flight, or a climb without circles.
class TTransicion : public TTramoTrack {
public:
    TTransicion(TVolGPS& track, int first, int last);
    using TTramoTrack::SetRange;

    void Nom__Elemento(DString& text) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Retorna_Descripcion_Listas(DString& text) override;  // its duration, length and loss of altitude
    bool Pinta_Descripcion_Listas(IDC&, const TRectIG&) override { return false; }  // that text will do
    void Obten_Campos_Props(TCampos& fields) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    void Pinta(IDCcoord& dc) override;

private:
    bool Climbs() const;
};
