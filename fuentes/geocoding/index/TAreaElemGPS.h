#pragma once
#include <memory>

#include "elements/TElementoGPS.h"

class TIndiceGeoCodesMPVF;

// An area of a map's address index, in the data tree. Its children are made when they are first listed, and
// all live as long as the index, whatever tables that drops meanwhile.
class TAreaElemGPS : public TElementoGPS {
public:
    TAreaElemGPS(TIndiceGeoCodesMPVF& index, int area, TElementoGPS* parent);
    ~TAreaElemGPS() override;

    void Nom__Elemento(DString& text) override;
    bool TieneHijos() const override;
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* params) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    bool Incre_Extremos(TRectCoord& rect) override;
    TDibIG* GetIcon(int& icon, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    void Pinta_Elemento(IDCcoord& idc, TParamsSubTDib*, TTElementoGPS_Sels*) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& params) override;

private:
    TIndiceGeoCodesMPVF& index_;
    const int area_;
    int streets_ = -1;  // not yet counted
    std::vector<std::unique_ptr<TAreaElemGPS>> children_;
};
