/*
 * Answers for the year and month nodes of the log book's tree. A period keeps only its bounds and
 * a reference to the book, and asks the book for the aggregates between them each time a field is
 * read, so the book must outlive it. A year hands out its months as children, and a month its
 * flights.
 */
#include "document/logbook/BookPeriods.h"

#include "commands/Commands.h"
#include "document/logbook/TLibro_de_Vuelos.h"
#include "files/translations/TIdiomaDef.h"

BookPeriod::BookPeriod(const TLibro_de_Vuelos& book, const TTemps& from, EIntervalosTemps length)
    : TElementoGPS(OBJ_LogBookDate, nullptr), start(from), end(from), book_(book) {
    // end was copied from the start, so this moves it one interval on: a month from 1 December
    // 2023 ends on 1 January 2024.
    end.IncreIntervalo(length);
}

TDibIG* BookPeriod::GetIcon(int& index, TStringNomFitx& file) {
    constexpr int kIconPeriod = 15;
    index = kIconPeriod, file = "";
    return nullptr;
}

int BookPeriod::SetMenuPopup(TVectorComandas& menu, EFlagsContextMenuElemGPS, int) {
    menu.Anyade_Comanda(CMD_Properties);
    menu.Anyade_Comanda(CMD_ListOfPoints, false, PtrIdiomaDef->Menu[21601]);  // "List"
    return true;
}

void BookPeriod::Obten_Campos_Props(TCampos& fields) { TLibro_de_Vuelos::AddAggregateFields(fields); }

bool BookPeriod::Retorna_Val_Campo_Global2(TEnumCampo field, TValCampo& value, TParamsRetValCampo& p) {
    return book_.DescribeAggregate(field, start, end, value, p);
}

int TMesesLibroVol::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    // Sorts a copy, because flights keeps the book's order. Flights with equal take-offs stay in
    // that order.
    std::vector<TCabeceraVol*> sorted = flights;
    std::ranges::stable_sort(sorted, [](const TCabeceraVol* a, const TCabeceraVol* b) { return *a < *b; });
    for (TCabeceraVol* flight : sorted) children.Anyade(flight);
    return int(sorted.size());
}

int TAnysLibroVol::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (auto& [number, month] : months) children.Anyade(month);
    return int(months.size());
}

bool TAnysLibroVol::Busca_Elemento_GPS(const TElementoGPS& e) const {
    return &e == this || std::ranges::any_of(months, [&](const auto& month) { return &month.second == &e; });
}
