#pragma once
#include <memory>

#include "document/collections/FileCollection.h"

class TManagerFilesMain;
class TRuta;

// The open routes, among them the one that is navigated on the roads and the itinerary.
class TVecRutas : public CollectionOf<TRuta> {
public:
    explicit TVecRutas(TElementoGPS* parent, bool = false);
    ~TVecRutas() override;

    const std::unique_ptr<TManagerFilesMain> folder;  // not shown in the tree

    // Answers its position. The further routes that were read with it follow at the end.
    int Anyade(TRuta& route, int position = -1, bool own = true);
    TRuta* BuscaRutaNav();      // the first one that follows roads; null: none
    TRuta* BuscaRutaItin();     // null: none
    TRuta* GetRutaItinerary();  // makes it when there is none
    void ActuVisNocturna();     // the manoeuvres take the symbols of day or night

    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;
    // as waypoint files too
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams* p) override;
    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
    bool Aceptas_Drag(TElementoGPS& e, bool copy) override;
    bool Inserta_Hijo(TElementoGPS& child, TParamsInsertaHijo& p, DString& error) override;
    TTipoObjetoGPS Tipo_Obj_Hijo() const override { return OBJ_Route; }
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS flags, int index) override;

private:
    TRuta& AddNewRoute();
};

// Moves a manoeuvre's symbol into the pack of the day or the night, as the setting says.
void RefreshNavigateSymbol(DString& symbol);
