// Addresses and countries, as the open maps and the map index know them.
#include "document/TDatos_VarnoGPS.h"
#include "files/Warning_VarnoGPS.h"
#include "geocoding/TGeoCode.h"
#include "mapindex/index/TIndiceMapas.h"
#include "maps/mapset/TCjtoCharts.h"
#include "settings/TConfig.h"
#include "vectormaps/TMapaVectorialBase.h"

namespace {

// Names from a map may be in another code page, so they must pass through here before they are
// compared or stored. A fresh `DString` tells the program's own page, and the argument is a copy,
// which leaves the map's text as it was.
DString InProgramPage(DString text) {
    text.ChangeCodepage(DString().GetCodepage());
    return text;
}

// The user's position; the middle of the view while there is none.
TPuntoCoord ReferenceOf(TElementoGPS* root) {
    TPuntoCoord point;
    if (root) root->GetCoordProximityCenter(point);
    return point;
}

}  // namespace

bool TDatos_VarnoGPS::Coords_a_Geocode(const TPuntoCoord& point, float radius, TGeoCode& address, int mode,
                                       unsigned short projection, float scale, float heading) {
    constexpr int kWarningNumber = 12001;
    // An exception from the maps ends here as a warning and a plain false, so `GetLocalizacion`
    // need not catch anything either.
    try {
        return Mapas().Coords_a_Geocode(point, radius, address, mode, projection, scale, heading);
    } catch (...) {
        Warning_VarnoGPS(kWarningNumber, "TDatos_VarnoGPS::Coords_a_Geocode", 1);
        return false;
    }
}

bool TDatos_VarnoGPS::GetLocalizacion(const TPuntoCoord& point, DString& text, unsigned short projection) {
    TGeoCode address;
    return Coords_a_Geocode(point, 0, address, 0, projection) && address.A_StrTot(text);
}

bool TDatos_VarnoGPS::Geocode_a_Coords(const TGeoCode& address, VectorP<TGeoCode>& results, int flags,
                                       int limit, DString& next) {
    const TPuntoCoord here = ReferenceOf(Mapas().GetMain());
    // The current position needs no search: a copy of the query, placed at the reference point, is
    // added as the one result. Other queries search around their own position with
    // `SEARCH_AroundQuery`, else around the reference point.
    if (address.kind != TGeoCode::CurrentPosition)
        return Mapas().Geocode_a_Coords(address, results, flags, limit, next,
                                        flags & SEARCH_AroundQuery ? address.position : here) > 0;
    auto placed = std::make_unique<TGeoCode>(address);
    placed->position = here;
    results.Anyade(placed.release());
    return true;
}

int TDatos_VarnoGPS::GetAdvGeocodingCaps() {
    const TMapaVectorialBase* map = Mapas().GetDefaultRoutingMap();
    return (map && map->GetAdvGeocodingCaps() ? CAPS_Addresses : 0) |
           (Mapas().mapIndex->GetCountryListCount() ? CAPS_Countries : 0);
}

bool TDatos_VarnoGPS::GetCountryList(VectorS<DString>& countries, int& chosen) {
    // The setting is first brought to the general name. The two lists of a map run in parallel:
    // with "Spain" and "España" at the same index, a setting of "España" becomes "Spain".
    DString usual = Config->Mapa.DefaultCountry.d_str();
    for (const TMapa& map : Mapas().OpenMaps())  // it may have been chosen by the name in its own language
        for (int i = 0; map.vectorMap && i < map.vectorMap->localCountries.Numero(); i++)
            if (InProgramPage(map.vectorMap->localCountries[i]) == usual)
                Config->Mapa.DefaultCountry = InProgramPage(map.vectorMap->countries[i]).c_str();
    DString local = usual = Config->Mapa.DefaultCountry.d_str();
    if (const TMapaVectorialBase* map = Mapas().GetDefaultRoutingMap()) {
        // A country that the routing map lacks falls back to the map's first one. `Existe` covers
        // a map without countries, where both names become empty.
        int own = 0;
        for (int i = 0; i < map->countries.Numero(); i++)
            if (InProgramPage(map->countries[i]) == usual) own = i;
        usual = map->countries.Existe(own) ? InProgramPage(map->countries[own]) : DString();
        local = map->localCountries.Existe(own) ? InProgramPage(map->localCountries[own]) : DString();
    }

    VectorS<DString> indexed;
    Mapas().mapIndex->GetCountryList(indexed);
    // The set sorts the names and drops duplicates. A country that the index lists under its
    // general name is not added again from a map; others go in under their local name.
    std::set<DString> names;
    for (const DString& name : indexed) names.insert(name);
    for (const TMapa& map : Mapas().OpenMaps())
        for (int i = 0; map.vectorMap && i < map.vectorMap->countries.Numero(); i++)
            if (!names.contains(InProgramPage(map.vectorMap->countries[i])))
                names.insert(InProgramPage(map.vectorMap->localCountries[i]));

    countries.Vacia();
    // The first entry is chosen until a name matches, and -1 means an empty list. Both names are
    // tried below, because the list may hold the country under either.
    chosen = names.empty() ? -1 : 0;
    for (const DString& name : names)
        if (const int i = countries.Anyade(name); name == usual || name == local) chosen = i;
    Config->Mapa.DefaultCountry = names.empty() ? "" : usual.c_str();
    return !names.empty();
}
