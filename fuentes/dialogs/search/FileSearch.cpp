#include "dialogs/search/FileSearch.h"

#include <map>

#include "base/TMonitorProc.h"
#include "base/threads/Parallel.h"
#include "base/threads/TProcesosLentos.h"
#include "dem3d/relief/TRelieves.h"
#include "dialogs/search/NearestPlace.h"
#include "document/TDatos_VarnoGPS.h"
#include "document/collections/TConjuntoElemsGPS.h"
#include "document/collections/TVecBalizas.h"
#include "document/collections/TVecRutas.h"
#include "document/collections/TVecVuelos.h"
#include "elements/filetypes/TElemsIO.h"
#include "files/folders/TFitxUtils.h"
#include "files/markup/HtmlText.h"
#include "files/translations/TIdiomaDef.h"
#include "formats/FileReading.h"
#include "formats/TrackPoints.h"
#include "formats/gpx/KeptGpx.h"
#include "geo/positions/Distances.h"
#include "geocoding/TypedAddress.h"
#include "geocoding/index/SearchText.h"
#include "maps/mapset/TCjtoCharts.h"
#include "routing/guidance/NavigationSymbols.h"
#include "settings/TConfig.h"
#include "tracks/TTrackRutaBase.h"
#include "tracks/TVolGPS.h"
#include "vectormaps/TMapaVectorialBase.h"
#include "waypoints/TBalizas.h"
#include "waypoints/routes/TRuta.h"

namespace {

// A file of several kinds of data is each that it holds; one that the index doesn't know may be any.
int KindsOfData(const TItemElemRectRet& item) {
    const int held = (item.tracks ? FIND_Tracks : 0) | (item.routes ? FIND_Routes : 0) |
                     (item.waypointFiles ? FIND_WaypointFiles : 0);
    return held ? held : FIND_Tracks | FIND_Routes | FIND_WaypointFiles;
}

int KindsOf(const TItemElemRectRet& item) {
    switch (item.kind) {
        case OBJ_Track:
            return FIND_Tracks;
        case OBJ_Route:
            return FIND_Routes;
        case OBJ_WaypointFile:
            return FIND_WaypointFiles;
        case OBJ_Exchange:
            return KindsOfData(item);
        case OBJ_PhotoFolder:
            return FIND_Photos;
        case OBJ_Dem:
        case OBJ_ElevationModel:
            return FIND_ElevationModels;
        default:
            return item.remote ? FIND_WebMaps : FIND_Maps;
    }
}

bool HoldsWaypoints(const TIndexElemRect& entry) {
    return entry.kind == OBJ_WaypointFile || entry.kind == OBJ_Route || entry.kind == OBJ_Exchange;
}

// ---- What is open is found wherever its file lies, and comes first

// What it is called, or the lines in a set are: as they are shown, and as they came.
void AddTitles(TElementoGPS& e, const TStringNomFitx& file, DString& titles) {
    constexpr int kLongest = 1000;  // of a set of very many
    if (e.Tipo() == OBJ_ElementSet)
        for (int i = 0; i < e.Numero(); i++)
            if (TElementoGPS* const member = e.ElemN(i)) AddTitles(*member, file, titles);
    if (e.Tipo() == OBJ_WaypointFile || titles.strlen() > kLongest) return;
    const auto* const line = dynamic_cast<const TTrackRutaBase*>(&e);
    DString shown;
    e.Nom__Elemento(shown);
    for (const DString& title : {shown, line ? GivenGpxName(*line, e.nombre) : DString()})
        if (title != file.nom_fitx_ext() && title != file.nom_fitx_sinext() && titles.strstr(title) < 0)
            titles << (titles.strlen() ? ", " : "") << title;
}

std::vector<TItemElemRectRet> OpenFiles(TDatos_VarnoGPS& document) {
    std::vector<TItemElemRectRet> files;
    for (TElementoGPS* collection : std::initializer_list<TElementoGPS*>{
             &document.Mapas(), &document.Tracks(), &document.Balizas(), &document.Rutas(),
             &document.ElementSets(), &document.Relieves()})
        for (int i = 0; i < collection->Numero(); i++) {
            TElementoGPS* const e = collection->ElemN(i);
            const auto* const map = dynamic_cast<TMapa*>(e);
            if (!e || !e->nombre.strlen() || (e->padre && e->padre != collection) || (map && map->backdrop))
                continue;
            TItemElemRectRet& file = files.emplace_back();
            file.file = e->nombre;
            file.kind = TipoExtension(e->nombre, OBJ_None, TA_None, true);
            file.tracks = e->Tipo() == OBJ_Track;
            file.routes = e->Tipo() == OBJ_Route;
            file.waypointFiles = e->Tipo() == OBJ_WaypointFile;
            AddTitles(*e, e->nombre, file.title);
            e->Incre_Extremos(file.extent);
        }
    return files;
}

bool IsGround(const TItemElemRectRet& item) {
    return KindsOf(item) & (FIND_Maps | FIND_WebMaps | FIND_ElevationModels);
}

// Without a name only what lies around the place is sought: maps that cover it, the others within the radius.
bool LiesNear(const TItemElemRectRet& item, const FileSearch::Question& question) {
    if (question.name.strlen() || question.radius < 0) return true;
    const double away = DistanceToArea(item.extent, question.point);
    return away >= 0 && away <= (IsGround(item) ? 0 : question.radius);
}

void PutFirst(std::vector<TItemElemRectRet> open, const SoughtName& sought,
              std::vector<TItemElemRectRet>& items) {
    std::erase_if(open, [&](TItemElemRectRet& file) {
        const auto listed = std::ranges::find(items, file.file.View(),
                                              [](const TItemElemRectRet& item) { return item.file.View(); });
        if (listed != items.end()) return file = *listed, items.erase(listed), false;
        const SoughtName::Match match = sought.InFile(file.file, file.title);
        file.asTyped = match == SoughtName::AsTyped;
        return match == SoughtName::No;
    });
    items.insert(items.begin(), open.begin(), open.end());
}

// An address names its map by the bare file name.
TStringNomFitx FileOf(TDatos_VarnoGPS& document, const TGeoCode& address) {
    TStringNomFitx file = address.source;
    for (const TMapa* map : document.Mapas().DisplayOrder())
        if (map->nombre.nom_fitx_ext() == file.nom_fitx_ext()) return map->nombre;
    if (!file.Path_Absoluto() && !document.Mapas().mapIndex->Busca_Mapa_ConNombre(file)) return {};
    return file;
}

// The user's own, those of the open maps, and those of the others in his folders. "" stands for the open
// maps. A search stops at the first map that answers.
std::vector<DString> CountriesOf(TDatos_VarnoGPS& document) {
    std::vector<DString> countries;
    const auto add = [&](DString country) {
        country.ChangeCodepage(DString().GetCodepage());
        if (country.strlen() && std::ranges::find(countries, country) == countries.end())
            countries.push_back(country);
    };
    add(Config->Mapa.DefaultCountry.d_str());
    for (const TMapa* map : document.Mapas().DisplayOrder())
        for (int i = 0; map->vectorMap && i < map->vectorMap->countries.Numero(); i++)
            add(map->vectorMap->countries[i]);
    VectorS<DString> indexed;
    document.Mapas().mapIndex->GetCountryList(indexed);
    for (const DString& country : indexed) add(country);
    if (countries.empty()) countries.emplace_back();
    return countries;
}

std::string FoldedName(DString name) {
    const int codepage = DString().GetCodepage();
    name.ChangeCodepage(codepage);
    return addressindex::Folded(name.View(), codepage);
}

bool SameName(const DString& a, const DString& b) { return FoldedName(a) == FoldedName(b); }

// "Mill Lane 4 9490 Wells": by its postcode alone a town is found under any name, and its own one may begin
// that of a street.
bool IsTownTakenForStreet(const TGeoCode& found, const TGeoCode& typed) {
    const std::string town = FoldedName(found.city);
    return typed.postcode.strlen() && typed.city.strlen() && typed.street.strlen() &&
           town.starts_with(FoldedName(typed.street)) && !town.starts_with(FoldedName(typed.city));
}

// Around its position, if it has one.
std::vector<TGeoCode> AddressesLike(TDatos_VarnoGPS& document, TGeoCode query, int how = 0) {
    constexpr int kMostAddresses = 100;
    const int flags =
        how | SEARCH_Positions | SEARCH_Branches | (query.position.Rellenado() ? SEARCH_AroundQuery : 0);
    VectorP<TGeoCode> addresses(kMostAddresses, kMostAddresses);
    for (const DString& country : CountriesOf(document)) {
        DString nextLetters;
        query.country = country;
        document.Geocode_a_Coords(query, addresses, flags, kMostAddresses, nextLetters);
    }
    std::vector<TGeoCode> found;
    for (const TGeoCode& address : addresses)
        if (!address.IsMoreMarker() && !IsTownTakenForStreet(address, query)) found.push_back(address);
    return found;
}

// Several countries or maps may have led to one place, a village is an address, too, and a shop may be on the
// map by itself and as its building.
using KnownPlaces = std::multimap<DString, TPuntoCoord>;

bool IsKnown(const KnownPlaces& known, const DString& name, const TPuntoCoord& position) {
    constexpr double kSamePlace = 50;  // metres
    const auto [first, last] = known.equal_range(name);
    return std::any_of(first, last,
                       [&](const auto& other) { return Distancia(other.second, position) < kSamePlace; });
}

void AddAddresses(TDatos_VarnoGPS& document, const std::vector<TGeoCode>& addresses, SearchKinds sort,
                  KnownPlaces& known, std::vector<FoundItem>& found, bool asTyped = true) {
    for (const TGeoCode& address : addresses) {
        if (found.size() >= FileSearch::kMostResults) return;
        DString text;
        address.A_StrTot(text);
        const DString& named = address.poi_name.strlen() ? address.poi_name : text;
        if (IsKnown(known, named, address.position)) continue;
        known.emplace(named, address.position);
        FoundItem& item = found.emplace_back();
        item.file = FileOf(document, address);
        item.kind = OBJ_Address;
        item.sort = sort;
        item.name = text;
        item.asTyped = asTyped;
        if (address.position.Rellenado()) item.extent.Incrementa(address.position);
    }
}

// ---- Addresses as people type them

DString TownAt(TDatos_VarnoGPS& document, const TPuntoCoord& point) {
    constexpr float kRoadsAround = 500;  // metres
    TGeoCode here;
    const bool found =
        point.Rellenado() && document.Coords_a_Geocode(point, kRoadsAround, here, REVERSE_WithArea);
    return found ? here.city : DString();
}

// Those that the roads in and around a village belong to, the likeliest first. One point may lie beside an
// unnamed road, which belongs to none.
std::vector<DString> TownsAround(TDatos_VarnoGPS& document, const TPuntoCoord& village) {
    constexpr int kDirections = 8;
    constexpr double kVillageRadius = 300;  // metres
    std::vector<DString> towns;
    for (int i = 0; i <= kDirections; i++) {
        TPuntoCoord point = village;
        if (i)
            Calcula_Punto_con_Rumbo_y_Dist(village, point, 2 * std::numbers::pi * i / kDirections,
                                           kVillageRadius);
        const DString town = TownAt(document, point);
        if (town.strlen() && std::ranges::find(towns, town) == towns.end()) towns.push_back(town);
    }
    return towns;
}

// Towns and villages of just that name.
std::vector<TGeoCode> TownsNamed(TDatos_VarnoGPS& document, const DString& name) {
    TGeoCode query;
    query.city = name;
    std::vector<TGeoCode> towns = AddressesLike(document, query);
    std::erase_if(towns, [&](const TGeoCode& town) {
        return !town.position.Rellenado() ||
               !SameName(town.poi_name.strlen() ? town.poi_name : town.city, name);
    });
    return towns;
}

// Streets are kept under their town, but people name the village: "Mill Lane 5, Village".
std::vector<TGeoCode> StreetsOfVillage(TDatos_VarnoGPS& document, TGeoCode typed, int how) {
    const DString name = std::exchange(typed.city, {});
    typed.postcode = "";
    for (const TGeoCode& village : TownsNamed(document, name))
        for (const DString& town : TownsAround(document, village.position)) {
            if (SameName(town, name)) continue;
            typed.city = town;
            if (std::vector<TGeoCode> streets = AddressesLike(document, typed, how); !streets.empty())
                return streets;
        }
    return {};
}

// Where a village has no streets, its name stands for one: "Village 5, Town", "Village 5".
std::vector<TGeoCode> VillagesLikeStreets(TDatos_VarnoGPS& document, const TGeoCode& typed,
                                          const DString& text) {
    constexpr double kFarthest = 10000;  // metres from its town
    if (typed.streetnum > 0 && text.strstr(DString(typed.street) << " " << typed.streetnum) < 0) return {};
    const bool onlyNumber = std::ranges::all_of(typed.city.View(), Disdigit);
    std::vector<TGeoCode> villages = TownsNamed(document, typed.street), towns;
    if (!onlyNumber && !villages.empty()) towns = TownsNamed(document, typed.city);
    std::erase_if(villages, [&](const TGeoCode& village) {
        return !onlyNumber && std::ranges::none_of(towns, [&](const TGeoCode& town) {
            return Distancia(town.position, village.position) < kFarthest;
        });
    });
    return villages;
}

// Whether one is of the street that was typed. One that has the number as well comes first: of neighbouring
// maps that both know the street, one may lack the house.
bool PutMeantFirst(std::vector<TGeoCode>& found, const TGeoCode& typed) {
    const auto isTyped = [&](const DString& street) {
        using addressindex::WithoutParticles;
        return WithoutParticles(FoldedName(street)) == WithoutParticles(FoldedName(typed.street));
    };
    const auto isMeant = [&](const TGeoCode& address) {
        return isTyped(address.street) || isTyped(address.street_short);
    };
    std::ranges::stable_partition(found, [&](const TGeoCode& address) {
        return typed.streetnum > 0 && address.streetnum == typed.streetnum && isMeant(address);
    });
    return std::ranges::any_of(found, isMeant);
}

// "Mill Lane 1462 Wells": if the map knows that house, it is no postcode.
std::vector<TGeoCode> HouseLikePostcode(TDatos_VarnoGPS& document, TGeoCode typed, int how,
                                        std::vector<TGeoCode> streets) {
    if (typed.streetnum > 0 || !typed.city.strlen()) return streets;
    typed.streetnum = std::atoi(std::exchange(typed.postcode, {}).c_str());
    if (typed.streetnum <= 0) return streets;
    std::vector<TGeoCode> houses = AddressesLike(document, typed, how);
    const bool isKnown = PutMeantFirst(houses, typed) && houses[0].streetnum == typed.streetnum;
    return isKnown ? houses : streets;
}

// The first reading that leads anywhere counts. A street alone is sought in the towns around the point.
std::vector<TGeoCode> FindTypedAddress(TDatos_VarnoGPS& document, const FileSearch::Question& question,
                                       int how) {
    const std::vector<TGeoCode> asTyped = ReadTypedAddress(question.name);
    std::vector<TGeoCode> readings = asTyped;
    for (TGeoCode& street : ReadTypedStreet(question.name))
        if ((street.position = question.point).Rellenado()) readings.push_back(street);
    if (const DString here = TownAt(document, question.point); here.strlen())
        for (const TGeoCode& nearby : ReadTypedAddress(DString(question.name) << ", " << here))
            readings.push_back(nearby);
    std::vector<TGeoCode> found;
    // "Mill Lane 9" isn't in the town whose postcode begins so.
    std::erase_if(readings, [](const TGeoCode& reading) {
        return reading.city.strlen() < kShortestPostcode && Disdigit(*reading.city.c_str());
    });
    for (const TGeoCode& reading : readings) {
        found = AddressesLike(document, reading, how);
        if (found.empty()) continue;
        if (PutMeantFirst(found, reading)) return HouseLikePostcode(document, reading, how, found);
        break;  // only names that hold what was typed
    }
    std::vector<TGeoCode> villages;
    for (const TGeoCode& reading : asTyped) {
        if (!reading.city.strlen() || !reading.street.strlen()) continue;
        if (found.empty()) found = StreetsOfVillage(document, reading, how);
        std::ranges::move(VillagesLikeStreets(document, reading, question.name),
                          std::back_inserter(villages));
    }
    found.insert(found.begin(), villages.begin(), villages.end());
    std::vector<TGeoCode> towns;  // they go before streets that only hold their name
    for (const TGeoCode& town : ReadTypedTown(question.name))
        if (towns.empty()) towns = AddressesLike(document, town);
    found.insert(found.begin(), towns.begin(), towns.end());
    return found;
}

// "2º Dto", "Top 4", "R/C", but not "Wells 4", which is a part of the town.
bool IsWithinHouse(TDatos_VarnoGPS& document, const DString& line) {
    const DString name = WithoutDoor(line);
    return name != line && (!name.strlen() || TownsNamed(document, name).empty());
}

// With a floor, a district or a country between and behind; without its town it is sought in those around the
// point. None where a later line names a street better: the first one is a place then.
std::vector<TGeoCode> FindAddressOfLetter(TDatos_VarnoGPS& document, const FileSearch::Question& question,
                                          int how) {
    std::vector<TGeoCode> readings = ReadTypedLetter(question.name);
    const std::vector<TGeoCode> anywhere = ReadTypedLetter(DString(question.name) << ", -");
    const bool namesNoTown = std::ranges::all_of(
        readings, [&](const TGeoCode& reading) { return IsWithinHouse(document, reading.city); });
    if (namesNoTown && !anywhere.empty() && question.point.Rellenado()) {
        TGeoCode& street = readings.emplace_back(anywhere[0]);
        street.city = street.postcode = "", street.position = question.point;
    }
    std::vector<TGeoCode> similar;
    for (const TGeoCode& reading : readings) {
        std::vector<TGeoCode> found = AddressesLike(document, reading, how);
        const bool isFirst = SameName(reading.street, readings[0].street),
                   isMeant = PutMeantFirst(found, reading);
        if (isMeant) return isFirst ? found : std::vector<TGeoCode>();
        if (isFirst && similar.empty()) similar = std::move(found);  // else "2. Stock" may be Stock Lane
    }
    return similar;
}

std::vector<TGeoCode> FindAddress(TDatos_VarnoGPS& document, const FileSearch::Question& question) {
    std::vector<TGeoCode> addresses;
    for (const int how : kWaysToFindStreets)
        if (addresses.empty()) addresses = FindTypedAddress(document, question, how);
    for (const int how : kWaysToFindStreets)
        if (addresses.empty()) addresses = FindAddressOfLetter(document, question, how);
    const FileSearch::Question house{question.point, -1, WithoutFlat(question.name)};
    if (!house.name.strlen()) return addresses;
    for (const int how : kWaysToFindStreets)  // "Rue du 8 Mai" isn't "Rue du Lac 8"
        if (addresses.empty()) addresses = FindTypedAddress(document, house, how | SEARCH_WholeNames);
    for (const int how : kWaysToFindStreets)
        if (addresses.empty()) addresses = FindAddressOfLetter(document, house, how | SEARCH_WholeNames);
    return addresses;
}

// Without its town, and not around the point: the nearest first.
std::vector<TGeoCode> FindFarStreet(TDatos_VarnoGPS& document, const FileSearch::Question& question) {
    std::vector<TGeoCode> found;
    for (TGeoCode& street : ReadTypedStreet(question.name)) {
        if (!found.empty() || !question.point.Rellenado()) break;
        street.position = question.point;
        found = AddressesLike(document, street, SEARCH_FarStreets);
        std::ranges::stable_sort(
            found, {}, [&](const TGeoCode& far) { return Distancia(question.point, far.position); });
        PutMeantFirst(found, street);
    }
    return found;
}

// ---- Restaurants, shops and the like

// What maps call a kind of place that people also know by another word. Empty: nothing else.
DString KindOnMaps(const DString& typed) {
    const DString all = PtrIdiomaDef->DudazUZI[21617];  // "petrol=fuel,petrol station=..."
    VectorS<DString> words;
    all.Separa_En_Palabras(",", words);
    DString word, kind;
    for (const DString& pair : words)
        if (pair.Separa_Por_Asignacion(word, kind) && SameName(word, typed)) return kind;
    return {};
}

// The nearest to the point first.
std::vector<TGeoCode> PlacesNamed(TDatos_VarnoGPS& document, const DString& name, const TPuntoCoord& point,
                                  int how) {
    TGeoCode query;
    query.poi_name = name, query.position = point;
    std::vector<TGeoCode> places = AddressesLike(document, query, how);
    if (how & SEARCH_ByWords && (query.poi_name = KindOnMaps(name)).strlen())
        std::ranges::move(AddressesLike(document, query, how), std::back_inserter(places));
    const std::string_view typed = name.View();
    // Maps call a kind "doctor" or "pharmacy".
    for (const auto& [plural, one] : {std::pair("ies", "y"), {"s", ""}, {"es", ""}})
        if (how & SEARCH_ByWords && places.empty() && typed.ends_with(plural) && typed != plural) {
            std::string kind(typed.substr(0, typed.rfind(plural)));
            places = PlacesNamed(document, (kind += one).c_str(), point, how);
        }
    if (point.Rellenado())
        std::ranges::stable_sort(places, {},
                                 [&](const TGeoCode& place) { return Distancia(point, place.position); });
    return places;
}

// The first line that is one, "Wells" or "9490 Wells".
std::vector<TGeoCode> TownOfLetter(TDatos_VarnoGPS& document, const DString& text) {
    std::vector<TGeoCode> towns;
    VectorS<DString> lines;
    text.Separa_En_Palabras_SinEspacios(",", lines);
    for (const DString& line : lines) {
        if (towns.empty()) towns = TownsNamed(document, line);
        for (const TGeoCode& town : ReadTypedTown(line))
            if (towns.empty()) towns = AddressesLike(document, town);
    }
    return towns;
}

// "Wells, England", "9490 Wells, England": as on a letter, the country isn't looked at. It has no number.
std::vector<TGeoCode> TownBeforeCountry(TDatos_VarnoGPS& document, const DString& text) {
    const std::string_view line = text.View();
    const size_t comma = line.find(',');
    if (comma == line.npos || std::ranges::any_of(line.substr(comma), Disdigit)) return {};
    return TownOfLetter(document, std::string(line.substr(0, comma)).c_str());
}

// "Wells, England": the street of Wells that is named after England isn't meant.
bool NamesCountryBehind(TDatos_VarnoGPS& document, const DString& text) {
    const std::string_view line = text.View();
    DString behind = std::string(line.substr(line.find(',') + 1)).c_str();
    behind.Saca_Espacios_AntesDespues();
    return std::ranges::any_of(CountriesOf(document),
                               [&](const DString& country) { return SameName(country, behind); });
}

// Where the name ends: at the first comma, or else at any blank, the last one first.
std::vector<size_t> EndsOfName(std::string_view text) {
    if (const size_t comma = text.find(','); comma != text.npos) return {comma};
    std::vector<size_t> blanks;
    for (size_t i = text.size(); i-- > 1;)
        if (text[i] == ' ') blanks.push_back(i);
    return blanks;
}

// "Mill Lane, 5, Wells" names no place, but "Al Capone, 5, Mill Lane, Wells" does.
bool IsStreetWithTown(TDatos_VarnoGPS& document, const std::string& text) {
    const size_t behindNumber = text.find(',', text.find(',') + 1);
    if (ReadTypedStreet(text.substr(0, behindNumber).c_str()).empty()) return false;
    const std::vector<TGeoCode> readings = ReadTypedLetter(text.c_str());
    return !readings.empty() && !TownsNamed(document, readings[0].city).empty();
}

std::vector<TGeoCode> PlacesAround(TDatos_VarnoGPS& document, const DString& name,
                                   const std::vector<TGeoCode>& around, int how) {
    constexpr double kFarthest = 10000;  // metres from the middle of its town
    if (around.empty()) return {};
    std::vector<TGeoCode> places = PlacesNamed(document, name, around[0].position, how);
    std::erase_if(places, [&](const TGeoCode& place) {
        return std::ranges::none_of(around, [&](const TGeoCode& there) {
            return Distancia(there.position, place.position) < kFarthest;
        });
    });
    return places;
}

// "Al Capone Krems", "Al Capone, Mill Lane 5, Krems". Where the map lacks the place, its address is the
// answer; where it lacks the street there, the town will do.
std::vector<TGeoCode> FindPlaceWithAddress(TDatos_VarnoGPS& document, const FileSearch::Question& question,
                                           int how) {
    const std::string text(question.name.View());
    for (const size_t end : EndsOfName(text)) {
        DString where = text.substr(end + 1).c_str();
        where.Saca_Espacios_AntesDespues();
        const bool isAddress = where.strchr(',') >= 0;
        const DString name = text.substr(0, end).c_str();
        std::vector<TGeoCode> places = PlacesNamed(document, name, {}, how);
        if (!where.strlen()) return places;
        if (places.empty() && !isAddress) continue;
        if (places.empty() && IsStreetWithTown(document, text)) return {};
        std::vector<TGeoCode> around = TownsNamed(document, where);
        if (around.empty() && text[end] == ',') around = FindAddress(document, {question.point, -1, where});
        if (places.empty() && around.empty() && isAddress)  // there may be two lines of names
            return FindPlaceWithAddress(document, {question.point, -1, where}, how);
        if (places.empty()) return around;
        places = PlacesAround(document, name, around, how);
        if (places.empty() && isAddress)
            places = PlacesAround(document, name, TownOfLetter(document, where), how);
        if (!places.empty()) return places;
    }
    return {};
}

// Reads it.
double DistanceToFile(const FoundItem& item, const TPuntoCoord& place) {
    const TElemsIO::Unattended askNothing;
    VectorP<TElementoGPS> elements;
    DString ignored;
    double least = -1;
    if (ReadFile(item.kind, item.file, nullptr, elements, ignored, nullptr))
        for (TElementoGPS& element : elements)
            if (const double away = DistanceToElement(element, place);
                away >= 0 && (least < 0 || away < least))
                least = away;
    return least;
}

// An address that was copied from a letter or a table: its lines or cells are parted as by commas.
DString OnOneLine(const DString& text) {
    std::string line(text.View());
    std::erase(line, '\r');
    line.resize(line.find_last_not_of(" \t\n") + 1);
    std::ranges::replace(line, '\n', ',');
    std::ranges::replace(line, '\t', ',');
    return DString(line.c_str());
}

// Its N and E would begin the names of streets. Whole degrees are rather a house in a town of numbered
// streets, "150 W 50 N".
bool IsExactPosition(const DString& text) {
    TPuntoGrados place;
    DString ignored;
    return place.LeeEx(text, ignored) && (place.x != std::trunc(place.x) || place.y != std::trunc(place.y));
}

// Behind the wait window.
void RunJob(std::function<void(TMonitorProc*)> job) {
    DString error;
    const auto run = [](void* data, DString&, TMonitorProc* monitor) {
        return (*static_cast<decltype(job)*>(data))(monitor), true;
    };
    Ejecuta_Proceso_Lento(run, &job, error, PtrIdiomaDef->DudazUZI[182],  // "Search"
                          PtrIdiomaDef->ProgramName());
}

// "Church of St Mary": it goes before Church Lane, which has only some of these words.
void PutPlaceFirst(const SoughtName& sought, std::vector<FoundItem>& found) {
    const auto holdsAll = [&](const FoundItem& item) {
        return sought.InText(item.name, {}) != SoughtName::No;
    };
    const auto isPlace = [&](const FoundItem& item) { return item.sort == FIND_Places && holdsAll(item); };
    if (std::ranges::none_of(found, isPlace)) return;
    const auto rest = std::ranges::stable_partition(
        found, [&](const FoundItem& item) { return item.sort != FIND_Addresses || holdsAll(item); });
    for (FoundItem& street : rest) street.asTyped = false;
}

}  // namespace

std::vector<FoundItem> FileSearch::Run(TDatos_VarnoGPS& document, const Question& asked) {
    Question question = asked;
    question.name = OnOneLine(asked.name);
    if (IsExactPosition(asked.name)) question.kinds &= ~(FIND_Addresses | FIND_Places);
    std::vector<FoundItem> found = Collect(document, question);
    Measure(document, question.point, found);
    if (question.radius >= 0)
        std::ranges::stable_sort(found, {}, [](const FoundItem& item) {
            return std::pair(!item.asTyped, item.distance < 0 ? HUGE_VAL : item.distance);
        });
    return found;
}

// An area may be far wider than the line in it. So files that aren't open are read, the nearest first, as far
// as that takes some seconds. How far the others are is unknown.
void FileSearch::Measure(TDatos_VarnoGPS& document, const TPuntoCoord& from, std::vector<FoundItem>& found) {
    constexpr size_t kMostRead = 1000;
    constexpr uintmax_t kMostBytes = 300'000'000;
    std::vector<FoundItem*> closed;
    for (FoundItem& item : found) {
        TElementoGPS* const open = item.name.strlen() ? nullptr : document.Busca_Elemento_GPS_nom(item.file);
        item.distance = open ? DistanceToElement(*open, from) : DistanceToArea(item.extent, from);
        const bool isLine = item.sort & (FIND_Tracks | FIND_Routes | FIND_WaypointFiles);
        if (!open && isLine && item.distance >= 0) closed.push_back(&item);
    }
    std::ranges::stable_sort(closed, {}, &FoundItem::distance);
    uintmax_t bytes = 0;
    const auto mayBeRead = [&](const FoundItem* item) {
        std::error_code gone;
        const uintmax_t size = std::filesystem::file_size(item->file.c_str(), gone);
        return gone || (bytes += size) <= kMostBytes;
    };
    const std::vector<FoundItem*> read(
        closed.begin(),
        std::find_if_not(closed.begin(), closed.begin() + std::min(closed.size(), kMostRead), mayBeRead));
    std::vector<double> distances(closed.size(), -1);
    if (!read.empty())
        RunJob([&](TMonitorProc* monitor) {
            ParallelFor(
                read.size(), [&](size_t i) { distances[i] = DistanceToFile(*read[i], from); }, monitor);
        });
    for (size_t i = 0; i < closed.size(); i++) closed[i]->distance = distances[i];
}

std::vector<FoundItem> FileSearch::Collect(TDatos_VarnoGPS& document, const Question& question) {
    TIndiceMapas& index = *document.Mapas().mapIndex;
    index.NoticeNewFiles();
    const bool named = question.name.strlen() > 0;
    std::vector<FoundItem> found, byWords;  // those don't take the place of the others
    std::vector<TItemElemRectRet> items =
        index.Busca_Lista_Objetos_En(question.point, question.name, named ? -1 : question.radius);
    std::vector<TItemElemRectRet> open = OpenFiles(document);
    std::erase_if(open, [&](const TItemElemRectRet& file) { return !LiesNear(file, question); });
    PutFirst(open, index.Sought(question.name), items);
    for (const TItemElemRectRet& item : items) {
        const int kinds = KindsOf(item);
        if (kinds & question.kinds && (document.Busca_Elemento_GPS_nom(item.file) ||  // perhaps never saved
                                       TFitxUtils::Verifica_Existencia_Archivo(item.file)))
            (item.asTyped ? found : byWords).push_back({item, {}, SearchKinds(kinds & -kinds)});
    }
    if (!named) return found;

    if (question.kinds & FIND_Waypoints) {
        std::vector<TIndexElemRect> files;
        for (const TIndexElemRect* entry : index.Busca_Lista_Objetos_EnK(question.point, nullptr, -1))
            if (HoldsWaypoints(*entry)) files.push_back(*entry);
        // As they are now, which may not be saved yet.
        openNow_.clear();
        for (TElementoGPS* collection : std::initializer_list<TElementoGPS*>{
                 &document.Tracks(), &document.Balizas(), &document.Rutas(), &document.ElementSets()})
            for (int i = 0; i < collection->Numero(); i++)
                if (TElementoGPS* const element = collection->ElemN(i); element && element->nombre.strlen())
                    AddWaypoints(*element, openNow_[element->nombre.c_str()]);
        for (const TItemElemRectRet& file : open)
            if (openNow_.contains(file.file.c_str()) &&
                std::ranges::none_of(files, [&](const TIndexElemRect& entry) {
                    return entry.file.View() == file.file.View();
                }))
                files.push_back(file);
        RunJob([&](TMonitorProc* monitor) {
            FindWaypoints(files, index.Sought(question.name), found, monitor);
        });
    }
    KnownPlaces known;
    const auto asked = document.Mapas().KeepAskedMaps();
    if (question.kinds & FIND_Addresses) {
        std::vector<TGeoCode> addresses;
        if (NamesCountryBehind(document, question.name))
            addresses = TownBeforeCountry(document, question.name);
        if (addresses.empty()) addresses = FindAddress(document, question);
        AddAddresses(document, addresses, FIND_Addresses, known, found);
    }
    const bool onlyPlace = found.empty() && byWords.empty();
    const auto addPlaces = [&](int how) {
        if (!(question.kinds & FIND_Places)) return;
        std::vector<TGeoCode> places = PlacesNamed(document, question.name, question.point, how);
        if (onlyPlace && (how || places.empty()))
            std::ranges::move(FindPlaceWithAddress(document, question, how), std::back_inserter(places));
        AddAddresses(document, places, FIND_Places, known, found, !how);
    };
    addPlaces(0);
    if (question.kinds & FIND_Addresses && found.empty() && byWords.empty())
        AddAddresses(document, TownBeforeCountry(document, question.name), FIND_Addresses, known, found);
    addPlaces(SEARCH_ByWords);
    if (question.kinds & FIND_Addresses && question.radius < 0 && found.empty() && byWords.empty())
        AddAddresses(document, FindFarStreet(document, question), FIND_Addresses, known, found);
    PutPlaceFirst(index.Sought(question.name), found);
    const auto others = std::ranges::stable_partition(found, &FoundItem::asTyped);
    found.insert(others.begin(), byWords.begin(), byWords.end());
    return found;
}

void FileSearch::FindWaypoints(const std::vector<TIndexElemRect>& files, const SoughtName& sought,
                               std::vector<FoundItem>& found, TMonitorProc* monitor) {
    ReadChanged(files, monitor);
    std::vector<FoundItem> byWords;
    for (const TIndexElemRect& entry : files) {
        const auto file = known_.find(entry.file.c_str());
        const auto open = openNow_.find(entry.file.c_str());
        if (file == known_.end() && open == openNow_.end()) continue;
        const SoughtName::Words ofFile = sought.WordsOfFile(entry.file);
        for (const Waypoint& waypoint : open != openNow_.end() ? open->second : file->second.waypoints) {
            if (found.size() >= kMostResults) return;
            const SoughtName::Match match = sought.InText(waypoint.text, ofFile);
            if (!match || (match == SoughtName::ByWords && byWords.size() >= kMostResults)) continue;
            FoundItem& item = (match == SoughtName::AsTyped ? found : byWords).emplace_back();
            item.file = entry.file;
            item.kind = OBJ_Waypoint;
            item.date = entry.date;
            item.sort = FIND_Waypoints;
            item.name = waypoint.text;
            item.asTyped = match == SoughtName::AsTyped;
            item.extent.Incrementa(waypoint.position);
        }
    }
    const size_t room = kMostResults - std::min(kMostResults, found.size());
    std::ranges::move(byWords | std::views::take(room), std::back_inserter(found));
}

// On all cores. After a cancel some are still unknown.
void FileSearch::ReadChanged(const std::vector<TIndexElemRect>& files, TMonitorProc* monitor) {
    std::vector<std::pair<std::string, KnownFile>> changed;
    for (const TIndexElemRect& entry : files) {
        std::error_code gone;
        KnownFile now{std::filesystem::last_write_time(entry.file.c_str(), gone),
                      std::filesystem::file_size(entry.file.c_str(), gone),
                      {}};
        const auto before = known_.find(entry.file.c_str());
        if (!gone && before != known_.end() && before->second.changed == now.changed &&
            before->second.size == now.size)
            continue;
        if (before != known_.end()) known_.erase(before);
        if (!gone) changed.emplace_back(entry.file.c_str(), std::move(now));
    }
    std::vector<char> read(changed.size());
    ParallelFor(
        changed.size(),
        [&](size_t i) {
            auto& [name, file] = changed[i];
            if (monitor) monitor->Detail = TStringNomFitx(name.c_str()).nom_fitx_ext();
            file.waypoints = WaypointsOf(name.c_str());
            read[i] = true;
        },
        monitor);
    for (size_t i = 0; i < changed.size(); i++)
        if (read[i]) known_.insert(std::move(changed[i])), filesRead++;
}

std::vector<FileSearch::Waypoint> FileSearch::WaypointsOf(const TStringNomFitx& file) {
    const TElemsIO::Unattended askNothing;
    VectorP<TElementoGPS> read;
    DString ignored;
    std::vector<Waypoint> waypoints;
    if (ReadFile(TipoExtension(file, OBJ_None, TA_None, true), file, nullptr, read, ignored, nullptr))
        for (TElementoGPS& element : read) AddWaypoints(element, waypoints);
    return waypoints;
}

// Those of a list or a track, the stops of a route, or those of all in a set.
void FileSearch::AddWaypoints(TElementoGPS& element, std::vector<Waypoint>& waypoints) {
    const auto add = [&](const TBaliza& waypoint) {
        DString text = waypoint.nombre;
        const DString description = TextOfHtml(waypoint.GetSubString(TBaliza::Description));
        if (!text.strlen())
            text = description;
        else if (description.strlen() && text != description)
            text << "  " << description;
        if (text.strlen()) waypoints.push_back({std::move(text), waypoint.Coord});
    };
    if (element.Tipo() == OBJ_ElementSet) {
        for (int i = 0; i < element.Numero(); i++)
            if (TElementoGPS* const member = element.ElemN(i)) AddWaypoints(*member, waypoints);
    } else if (const auto* const track = dynamic_cast<TVolGPS*>(&element)) {
        for (const TPuntVol& point : track->puntos)
            if (const TBaliza* const waypoint = StoredWaypoint(point)) add(*waypoint);
    } else if (const auto* const route = dynamic_cast<TRuta*>(&element)) {
        for (int i = 0; route->Existe(i); i = StopFrom(*route, i + 1)) add((*route)[i]);
        if (route->otherRoutes)
            for (TRuta& other : *route->otherRoutes) AddWaypoints(other, waypoints);
    } else if (const auto* const list = dynamic_cast<TBalizasBase*>(&element)) {
        waypoints.reserve(waypoints.size() + size_t(list->Numero()));
        for (const TBaliza& waypoint : *list) add(waypoint);
    }
}
