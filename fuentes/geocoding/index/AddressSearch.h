#pragma once
#include "geocoding/TGeoCode.h"
#include "geocoding/index/IndexTables.h"
#include "geocoding/index/SearchText.h"
#include "geocoding/index/TIndiceGeoCodesMPVF.h"

class SearchData;

// One question to an address index, which holds its lock meanwhile; see its Geocode_a_Coords. All texts are
// in the index's code page. Each search fills `found` and `next`, answers how many match, and throws
// addressindex::Damage.
class AddressSearch {
public:
    AddressSearch(const TIndiceGeoCodesMPVF& index, IndexTables& tables, const TGeoCode& query, int flags,
                  int limit)
        : index_(index), tables_(tables), query_(query), flags_(flags), limit_(limit) {}

    // ---- AreaSearch.cpp ----
    int Busca_Area_Idx();
    int Busca_Area_Nom2();  // in an index without a tree of areas
    int FindPostcode();     // the towns that have it
    // The towns of the query: several only where they share just that name.
    std::vector<int> Busca_Area_Nom();
    // Those that the query may mean in other words, the likeliest first: "Krems a.d. Donau", "V. N. Gaia".
    std::vector<int> TownsByWords();
    int FindTownsByWords();
    // ---- StreetSearch.cpp ----
    int Busca_Calles(int town);
    int FindStreetsIn(const std::vector<int>& towns, int enough = INT_MAX);
    // Those that have the house first, and each with its own postcode, which tells the towns apart.
    int FindStreetsOfNamesakes(const std::vector<int>& towns);
    // A town may have two names, "Krems" and "Krems an der Donau", each with some houses of a street: where
    // the one lacks the house, that of the other comes first.
    int FindHouseInNamesakes(int town);
    // In the towns around. Without one of that name, those that begin so; without these, those that hold it.
    int FindStreetsAround(const TPuntoCoord& place);
    // ---- PlaceSearch.cpp ----
    int Busca_POIs(const TPuntoCoord& reference, const DString& mapName);
    // The nearest whose names, and those of their categories, have words that begin with the typed ones.
    int FindPlacesByWords(const TPuntoCoord& reference, const DString& mapName);
    // Villages that belong to a town of another name, as the query's town.
    int FindSettlement(const TPuntoCoord& reference, const DString& mapName);

    std::vector<TGeoCode> found;
    DString next;

private:
    struct StreetMatches;

    std::string Normalised(std::string_view text) const {
        return addressindex::Normalised(text, index_.Codepage());
    }
    std::string Folded(std::string_view text) const { return addressindex::Folded(text, index_.Codepage()); }
    DString Text(std::string_view text) const { return addressindex::InPage(text, index_.Codepage()); }
    bool WantsPositions() const { return flags_ & (SEARCH_Place | SEARCH_Positions); }
    // Somebody who wants a position has no use for the marker alone.
    TGeoCode* AddMarker(std::string_view typed) {
        return !typed.empty() && (!flags_ || !found.empty()) ? &found.emplace_back() : nullptr;
    }

    std::string TypedArea() const;
    bool InCountry(int area);
    void SearchAreaTree(std::string_view typed, SearchData& search);
    bool HasAskedPostcode(int town);
    TGeoCode GetAreaData(int area);
    TPuntoCoord CentreOf(int area);
    TPuntoCoord MiddleOfStreets(int town);  // empty: it has none

    void MatchStreets(const IndexTables::HeldGroup& group, int town, std::string_view typed,
                      StreetMatches& matches);
    StreetMatches FindStreets(int town, std::string_view typed, int prefix, int suffix);
    StreetMatches FindStreetsWithType(int town, std::string_view typed);
    StreetMatches FindStreetsByWords(int town, std::string typed, bool byLetters);
    TGeoCode StreetAddress(const TCalleCMP& street, int town);
    int Busca_Tramo_por_cruce(const TCalleCMP& street, int town);

    const TIndiceGeoCodesMPVF& index_;
    IndexTables& tables_;
    const TGeoCode& query_;
    const int flags_, limit_;
};
