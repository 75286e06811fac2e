#pragma once
#include <map>
#include <vector>

#include "base/TTemps.h"
#include "elements/TElementoGPS.h"

class TCabeceraVol;
class TLibro_de_Vuelos;

// A stretch of time of the log book in the data tree, with the aggregates of the flights that took off within
// it. It holds its start, but not its end. The book makes them, and keeps only those with flights.
class BookPeriod : public TElementoGPS {
public:
    BookPeriod(const TLibro_de_Vuelos& book, const TTemps& start, EIntervalosTemps length);

    TTemps start, end;

    TDibIG* GetIcon(int& index, TStringNomFitx& file) override;
    int SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) override;
    void Obten_Campos_Props(TCampos& fields) override;
    bool Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) override;

private:
    const TLibro_de_Vuelos& book_;
};

class TMesesLibroVol : public BookPeriod {
public:
    TMesesLibroVol(const TLibro_de_Vuelos& book, int year, int month)
        : BookPeriod(book, {year, month, 1, 0, 0, 0}, IT_Month) {}

    std::vector<TCabeceraVol*> flights;  // the book's, in its order

    void Nom__Elemento(DString& text) override { start.A_str_mm_aa(text, "-"); }
    bool TieneHijos() const override { return !flights.empty(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;  // the earliest first
};

class TAnysLibroVol : public BookPeriod {
public:
    TAnysLibroVol(const TLibro_de_Vuelos& book, int year)
        : BookPeriod(book, {year, 1, 1, 0, 0, 0}, IT_Year) {}

    std::map<int, TMesesLibroVol> months;  // by their numbers

    void Nom__Elemento(DString& text) override { text = start.Anyo; }
    bool TieneHijos() const override { return !months.empty(); }
    int ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) override;
    bool Busca_Elemento_GPS(const TElementoGPS& e) const override;
};
