#pragma once
#include "geocoding/TGeoCode.h"

// A list of addresses in a ".gwpt" file: the user's destinations with his home, the last ones, an itinerary.
//
// `nombre` is its file. Anyade_Home writes it at once; who changes `entries` himself calls GravateI. Main
// thread only.
class TListaGeoCodes : public TElementoGPS {
public:
    TListaGeoCodes() : TElementoGPS(OBJ_Other, nullptr) {}

    VectorP<TGeoCode> entries{100, 100};

    bool Lee(const TStringNomFitx& file, DString& error, TMonitorProc*) override;  // appends
    bool GravateComo(const TStringNomFitx& file, DString& error, TMonitorProc*, const char*) override;

    TGeoCode* GetHome();                        // null: none
    void Anyade_Home(const TGeoCode& address);  // a copy, in place of the former one
    void Sort_By(int = 0);                      // home first, then by name, city and street

    // The distances of an itinerary, in straight lines.
    void RefreshItinerary(const TGeoCode& start);
    void FormateaDistancia(int entry, DString& text) const;
    void FormateaTiempo(int entry, DString& text) const;  // "02 h 05 min"

    // The symbols only show on a close view.
    void Pinta(IDCcoord& idc);
    TGeoCode* Busca_En(IDCcoord& idc, int radiusPixels, const TPointIG& pixel);

    int Numero() const override { return entries.Numero(); }
    TGeoCode* ElemN(int i) override { return entries.Existe(i) ? &entries[i] : nullptr; }
    bool TieneHijos() const override { return Numero() > 0; }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& element) const override;
    void Cambia_Datums_Todo(int from, int to) override;

private:
    void SaveChange();
};

int func_reordenar_geocodes(const TGeoCode& a, const TGeoCode& b, void* = nullptr);
