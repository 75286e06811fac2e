/*
 * Keeps a list of addresses, stores it as one line per entry, and shows it on the map and as an
 * itinerary. The format of a line is left to TGeoCode; here are the file, its code page mark and
 * the ownership of the entries. Setting the home and converting the datum save at once through
 * SaveChange, while sorting and the itinerary change only what is in memory.
 */
#include "geocoding/TListaGeoCodes.h"

#include "canvas/IDCcoord.h"
#include "drawing/bitmaps/TDibIG.h"
#include "elements/fields/Fields.h"
#include "elements/fields/TValCampo.h"
#include "files/TFicheroZKV.h"
#include "files/Warning_VarnoGPS.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"

namespace {

constexpr char kExtension[] = "gwpt";
// Shared by Pinta and Busca_En, so that a symbol that isn't drawn for its scale can't be hit
// either.
constexpr double kCoarsestScale = 50;  // metres per pixel
constexpr int kSavingWarning = 49001;

}  // namespace

// ---- Its file

bool TListaGeoCodes::Lee(const TStringNomFitx& name, DString& error, TMonitorProc*) {
    TFicheroZKV file;
    if (!name.es_extension(kExtension) ||
        !file.Abre(name, TFicheroZKV::MF_Read | TFicheroZKV::MF_Text, &error))
        return false;
    // A line that Lee_Str_wptg refuses is skipped and its entry freed; an accepted one passes to
    // `entries`.
    for (DString line; file.get_linea_CR(line);)
        if (auto entry = std::make_unique<TGeoCode>(); entry->Lee_Str_wptg(line))
            entries.Anyade(entry.release());
    return true;
}

bool TListaGeoCodes::GravateComo(const TStringNomFitx& name, DString& error, TMonitorProc*, const char*) {
    TFicheroZKV file;
    if (!name.es_extension(kExtension) ||
        !file.Abre(name, TFicheroZKV::MF_Write | TFicheroZKV::MF_Text, &error))
        return false;
    // The mark names the program's code page, into which Guarda_Str_wptg converts each text.
    file.Guarda_BOM(DString().GetCodepage());
    DString lines;
    for (const TGeoCode& entry : entries) {
        entry.Guarda_Str_wptg(lines);
        lines << "\r\n";
    }
    file.PonTokenBin(lines.c_str(), lines.strlen());
    return file.CierraEx(true, &error);
}

void TListaGeoCodes::SaveChange() {
    if (DString error; nombre.strlen() && !GravateComo(nombre, error, nullptr, nullptr))
        Warning_VarnoGPS(kSavingWarning, error, 1);
}

// ---- Its entries

TGeoCode* TListaGeoCodes::GetHome() {
    for (TGeoCode& entry : entries)
        if (entry.kind == TGeoCode::Home) return &entry;
    return nullptr;
}

void TListaGeoCodes::Anyade_Home(const TGeoCode& address) {
    // Copied before the former homes go, since `address` may be one of them.
    auto home = std::make_unique<TGeoCode>(address);
    home->kind = TGeoCode::Home;
    home->name = PtrIdiomaDef->MovingMap[109];  // "Home"
    // The copied symbol belongs to the kind the address had.
    home->ForgetSymbol();
    while (const TGeoCode* former = GetHome()) entries.EliminaP(former);
    entries.Anyade(home.release(), 0);
    SaveChange();
}

int func_reordenar_geocodes(const TGeoCode& a, const TGeoCode& b, void*) {
    const bool aIsHome = a.kind == TGeoCode::Home, bIsHome = b.kind == TGeoCode::Home;
    // If only a is home this gives 0 - 1 = -1, which puts it first.
    if (aIsHome || bIsHome) return bIsHome - aIsHome;
    for (const auto text : {&TGeoCode::name, &TGeoCode::city, &TGeoCode::street, &TGeoCode::street_short})
        if (const int order = (a.*text).Strcmp(b.*text)) return order;
    // Equal texts leave the order to the entries' addresses in memory, which gives the sort a
    // definite answer.
    return std::less()(&b, &a) - std::less()(&a, &b);
}

void TListaGeoCodes::Cambia_Datums_Todo(int from, int to) {
    for (TGeoCode& entry : entries) entry.Cambia_Datums_Todo(from, to);
    if (Numero()) SaveChange();  // the file names no datum
}

void TListaGeoCodes::Sort_By(int) { entries.QuickSortF(0, Numero() - 1, func_reordenar_geocodes); }

int TListaGeoCodes::ObtenHijos_Adv(VectorP<TElementoGPS>& children, TObtenHijosParams*) {
    for (TGeoCode& entry : entries) children.Anyade(entry);
    return children.Numero();
}

bool TListaGeoCodes::Busca_Elemento_GPS(const TElementoGPS& element) const {
    // Compared by address in memory, as operator== would take another entry at the same position
    // for this one.
    for (const TGeoCode& entry : entries)
        if (&entry == &element) return true;
    return &element == this;
}

// ---- As an itinerary

void TListaGeoCodes::RefreshItinerary(const TGeoCode& start) {
    TPuntoCoord from = start.position;
    double total = 0;
    for (TGeoCode& entry : entries) {
        entry.itinerary_time = -1;
        // A running total: legs of 300 and 200 metres give 300 and 500. A negative answer of
        // Distancia adds nothing.
        entry.distance = total += std::max(Distancia(from, entry.position), 0.0);
        from = entry.position;
    }
}

void TListaGeoCodes::FormateaDistancia(int entry, DString& text) const {
    TValCampo value(entries[entry].distance, "", nullptr);
    TParamsRetValCampo params{.con_unidad = true};
    Prepara_String_Campo_S(CAMPO_NavDistanceToNextPoint, value, params, MAG_Distance);
    text = value.texto;
}

void TListaGeoCodes::FormateaTiempo(int entry, DString& text) const {
    TDifTemps(entries[entry].itinerary_time).A_str_Hora(text, true, true, false, false);
    // "02:05" becomes "02 h 05", to which the minutes' unit is added.
    text.Sustituye(":", DString(" ") << Unidades.Nombre_Unidad(UNI_Hour) << ' ');
    text << ' ' << Unidades.Nombre_Unidad(UNI_Minute);
}

// ---- On the map

void TListaGeoCodes::Pinta(IDCcoord& idc) {
    if (idc.EscalaMpix() > kCoarsestScale) return;
    // From the last to the first, so the first entries end up on top.
    for (int i = Numero(); i-- > 0;) {
        TPointIG centre;
        if (!idc.visible_rect.Punto_Interior(entries[i].position) || !idc.cvar(entries[i].position, centre))
            continue;
        const TDibIG* symbol = entries[i].CalculaSimbolo();
        if (!symbol) continue;
        // A bitmap stored from top to bottom has a negative height.
        const TRectIG source(0, 0, symbol->Width(), std::abs(symbol->Height()));
        const int width = TruncInt(source.right * idc.screen_scale),
                  height = TruncInt(source.bottom * idc.screen_scale);
        const TPointIG corner(centre.x - width / 2, centre.y - height / 2);
        idc.StretchDIBits_Transparent({corner, TSizeIG{width, height}}, source, *symbol);
    }
}

TGeoCode* TListaGeoCodes::Busca_En(IDCcoord& idc, int radiusPixels, const TPointIG& pixel) {
    if (idc.EscalaMpix() > kCoarsestScale) return nullptr;
    // The offsets across and down are added, not squared: with a radius of 10, a pixel off by 6
    // and 3 hits, one off by 6 and 5 doesn't.
    for (int i = Numero(); i-- > 0;)
        if (vector2D at; idc.cvar(entries[i].position, at) &&
                         std::abs(at.x - pixel.x) + std::abs(at.y - pixel.y) < radiusPixels)
            return &entries[i];
    return nullptr;
}
