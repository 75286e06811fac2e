// Towns and districts by what has been typed of their names.
#include "geocoding/index/AddressSearch.h"
#include "geocoding/index/RoadLookups.h"
#include "geocoding/index/TernarySearchTree.h"

using namespace addressindex;

namespace {

// Where in a name the typed text was found; the better first.
enum Rank { AtStart, AtSecondWord, Elsewhere };

// Example: in "bad krems" the typed "krems" is AtSecondWord and "ems" is Elsewhere. In a name
// without a blank, npos + 1 wraps to 0, so the second test repeats the first and fails again,
// which gives Elsewhere.
Rank RankOf(std::string_view words, std::string_view typed) {
    if (words.starts_with(typed)) return AtStart;
    return words.substr(words.find(' ') + 1).starts_with(typed) ? AtSecondWord : Elsewhere;
}

}  // namespace

// A district in the query takes precedence over its city, so both searches that use this text look
// for the smaller area first typed into the more specific field.
std::string AddressSearch::TypedArea() const {
    return Normalised((query_.district.strlen() ? query_.district : query_.city).View());
}

// A query without a country accepts every area. Otherwise the whole names must agree once
// normalised; a beginning of the country's name is not enough.
bool AddressSearch::InCountry(int area) {
    return !query_.country.strlen() ||
           Normalised(tables_.Areas().GetCountryName(area)) == Normalised(query_.country.View());
}

// Keys of the tree begin with the normalised country and kCitySeparator, so each country needs a
// search of its own. Without a country in the query, those directly below area 0 are tried, and
// the set keeps two that normalise alike from being searched twice. All searches fill the same
// `search`.
void AddressSearch::SearchAreaTree(std::string_view typed, SearchData& search) {
    const AreaTable& areas = tables_.Areas();
    std::set<std::string> countries;
    if (query_.country.strlen())
        countries.insert(Normalised(query_.country.View()));
    else if (areas.Has(0))
        for (const int country : areas.Children(0)) countries.insert(Normalised(areas.Name(country)));
    for (const std::string& country : countries)
        search.SearchSpellings(tables_.bytes, tables_.areaTree, country + kCitySeparator, std::string(typed));
    // The area numbers come from the index's data, and the accessors of AreaTable index their
    // vectors unchecked. Testing them here lets the callers use each entry directly.
    for (const auto* items : {&search.exact, &search.results})
        for (const TstItem& item : *items)
            for (const int area : item.entries) Require(areas.Has(area), "area of a name");
}

// An area without a rectangle has the centre of the one above it.
TPuntoCoord AddressSearch::CentreOf(int area) {
    const AreaTable& areas = tables_.Areas();
    // The climb ends before area 0, whose rectangle is never used: if nothing below it has one,
    // the answer is an empty point.
    int framed = area;
    while (framed > 0 && !areas.GetRectCoordArea(framed).Lleno()) framed = areas.GetParentArea(framed);
    if (framed <= 0) return {};
    const TRectCoordf& rect = areas.GetRectCoordArea(framed);
    TPuntoCoord centre;
    // The callback is optional and has the first say. When it finds nothing, a town falls back on
    // its streets, and then on the middle of the rectangle.
    if (index_.locateTown && index_.locateTown(TRectCoordi(rect), Text(areas.Name(area)), centre))
        return centre;
    // Only for an area that is its own town, since streets are looked up by town; a district goes
    // straight on to the rectangle.
    if (areas.TownOf(area) == area && (centre = MiddleOfStreets(area)).Rellenado()) return centre;
    centre.SetDegrees((double(rect.w) + rect.e) / 2, (double(rect.s) + rect.n) / 2);
    return centre;
}

// Of those with houses, if there are any. A few far ones don't count. They are kept by name, so the first
// ones lie all over the town.
TPuntoCoord AddressSearch::MiddleOfStreets(int town) {
    constexpr size_t kEnough = 30;
    std::vector<int> lons, lats;
    // Each street fits just one of the two passes: a house number above 0 belongs to the pass with
    // houses, the others to the one without. A street that has no place in the network adds
    // nothing.
    const auto take = [&](const TCalleCMP& street, bool withHouses) {
        const auto house = street.Busca_Tramo_por_num(1);
        TPuntoCoord place;
        if (house && (house->number > 0) == withHouses &&
            InterpolaCoords(*index_.network, house->segment, house->fraction,
                            tables_.Areas().GetRectCoordArea(town), place))
            lons.push_back(place.lon), lats.push_back(place.lat);
    };
    const auto [first, end] = tables_.GroupsOf(town);
    // Groups are loaded one by one, and both loops stop at kEnough places, so a large town doesn't
    // have all its streets read.
    const auto gather = [&](bool withHouses) {
        for (int number = first; number < end && lons.size() < kEnough; number++) {
            const IndexTables::HeldGroup group = tables_.LoadCache(number);
            for (auto [street, last] = group->StreetsOf(town); street < last && lons.size() < kEnough;
                 street++)
                take(group->Street(street), withHouses);
        }
    };
    if (index_.network) gather(true);
    // The second pass runs only when the first found no place at all; one street with houses is
    // enough to leave out those without.
    if (index_.network && lons.empty()) gather(false);
    // Also the way out when there is no network, as both passes are skipped then. It keeps the
    // medians below from reading empty vectors.
    if (lons.empty()) return {};
    // The median of each axis, taken separately, so the point need not lie on a street. Of the
    // longitudes 10, 11, 12, 13 and 90 it takes the one at 5 / 2 = 2, which is 12, where the mean
    // would be 27.2.
    for (std::vector<int>* all : {&lons, &lats})
        std::ranges::nth_element(*all, all->begin() + all->size() / 2);
    TPuntoCoord middle;
    middle.lon = lons[lons.size() / 2], middle.lat = lats[lats.size() / 2];
    return middle;
}

// A postcode may be kept with a district, so each of its areas is first raised to its town.
bool AddressSearch::HasAskedPostcode(int town) {
    return std::ranges::any_of(tables_.Postcodes().AreasWith(query_.postcode.View()),
                               [&](int area) { return tables_.Areas().TownOf(area) == town; });
}

// Of a town with several postcodes, the one that was asked for.
TGeoCode AddressSearch::GetAreaData(int area) {
    const AreaTable& areas = tables_.Areas();
    const PostcodeTable& postcodes = tables_.Postcodes();
    const int town = areas.TownOf(area);
    // Starting from the query keeps the fields that are not set below. Street and postcode are
    // emptied further down, as those typed need not belong to this area.
    TGeoCode result = query_;
    result.area_index = area;
    result.country = Text(areas.GetCountryName(area));
    result.regions = Text(areas.GetNameAreaRegions(area));
    result.city = Text(areas.Name(town));
    result.district = Text(town == area ? "" : areas.Name(area));
    result.street = result.postcode = "";
    // A town with two or more postcodes, none of them the one asked for, is left without, since
    // nothing here tells which applies. In the other cases the search climbs from the area to the
    // first one above that has a postcode, stopping short of area 0.
    if (town == area && HasAskedPostcode(town))
        result.postcode = query_.postcode;
    else if (town != area || postcodes.BuscaPostCodeListPorArea(area).size() < 2)
        for (int holder = area; holder > 0 && !result.postcode.strlen(); holder = areas.GetParentArea(holder))
            result.postcode = Text(postcodes.BuscaPostCodePorArea(holder));
    // Only on request, because CentreOf may have to load groups of streets.
    if (WantsPositions()) result.position = CentreOf(area);
    return result;
}

// Collects areas from the tree, exact matches first, narrows them by postcode, then sorts and
// converts them. The postcode step must come before the marker is decided, as that looks at how
// many are left.
int AddressSearch::Busca_Area_Idx() {
    const AreaTable& areas = tables_.Areas();
    const std::string typed = TypedWords(TypedArea());
    SearchData search(AreaIdx, tables_.version >= WithPackedItems, limit_, index_.Codepage());
    SearchAreaTree(typed, search);
    next = search.next.Text();

    // Towns before districts, then by rank, then by the place in that bucket.
    std::vector<std::tuple<bool, Rank, int, int>> listed;
    // An area can turn up under several keys; its first arrival counts, and exact matches are
    // listed before the others.
    std::unordered_set<int> seen;
    const auto list = [&](int area, bool exact) {
        // The insertion comes last in this condition, so a rejected area takes no arrival number.
        if (areas.GetNivelArea2(area) < CityLevel || !InCountry(area) || !seen.insert(area).second) return;
        const Rank rank = RankOf(KeyWords(Folded(areas.Name(area))), Folded(typed));
        const int arrival = int(seen.size());
        // A negative arrival reverses the order: exact matches arriving as 1, 2, 3 become -1, -2,
        // -3, and the third sorts first. Under AtStart this also puts all exact matches before the
        // rest, whose numbers are positive.
        listed.emplace_back(areas.TownOf(area) != area, rank,
                            exact || rank == AtSecondWord ? -arrival : arrival, area);
    };
    // A query that names an area_index accepts just that one of the exact matches, which separates
    // areas of the same name.
    for (const TstItem& item : search.exact)
        for (const int area : item.entries)
            if (query_.area_index < 0 || query_.area_index == area) list(area, true);
    // With too many to list, the user is to go on typing; unless only a blank can follow.
    if (search.Full() ? next == " " : std::ssize(listed) < limit_)
        for (const TstItem& item : search.results)
            for (const int area : item.entries)
                if (std::ssize(listed) < limit_) list(area, false);

    std::unordered_set<int> sharing;  // the postcode
    for (const int area : tables_.Postcodes().AreasWith(query_.postcode.View()))
        sharing.insert(areas.TownOf(area));
    const auto elsewhere = [&](const auto& entry) {
        return !sharing.contains(areas.TownOf(std::get<3>(entry)));
    };
    // The postcode narrows the list only if at least one listed town has it. A postcode that fits
    // none of them leaves the list as it was.
    if (!std::ranges::all_of(listed, elsewhere)) std::erase_if(listed, elsewhere);

    std::ranges::sort(listed);
    // With nothing typed no area is returned, but `next` and the answer are still set.
    if (!typed.empty())
        for (const auto& [district, rank, place, area] : listed) found.push_back(GetAreaData(area));
    if (std::ssize(listed) >= limit_ || search.Full())
        if (TGeoCode* marker = AddMarker(typed)) marker->city = TGeoCode::kMoreMarker;
    // Without a chosen area the answer is the count kept by the search, which can exceed the
    // number of addresses in `found`.
    return query_.area_index < 0 ? search.total : int(listed.size());
}

// Goes through the whole table and looks for the typed text anywhere in the folded names.
int AddressSearch::Busca_Area_Nom2() {
    const AreaTable& areas = tables_.Areas();
    const std::string typed = Folded(TypedArea());
    const bool chosen = flags_ & SEARCH_Place;
    NextCharacters following(index_.Codepage());
    std::vector<int> listed, partial;
    int hits = 0;
    // With SEARCH_Place the scan starts at the chosen area and ends at the first name equal to the
    // typed text, so of several namesakes the chosen one is met first.
    for (int area = chosen ? std::max(query_.area_index, 0) : 0; area < areas.Count(); area++) {
        if (areas.StoredLevel(area) < CityLevel || areas.Name(area).empty()) continue;
        const std::string name = Folded(areas.Name(area));
        // An empty typed text is found at 0 in every name, so then all towns and districts of the
        // country count as hits.
        const size_t at = name.find(typed), end = at + typed.size();
        if (at == name.npos || !InCountry(area)) continue;
        if (chosen && name == typed) return found.push_back(GetAreaData(area)), 1;
        if (name == typed)
            listed.push_back(area);
        else if (!chosen)
            partial.push_back(area);
        // Example: "kre" in "krems" ends at 3, so "ms" is passed on and its first character is
        // offered as a continuation.
        if (end < name.size()) following.AddFirstOf(std::string_view(name).substr(end));
        hits++;
    }
    next = following.Text();
    // Above the limit only the exact names are listed, while the answer still gives all hits.
    if (hits <= limit_) listed.insert(listed.end(), partial.begin(), partial.end());
    // Shorter town names first: "krems" with 5 letters before "krems an der donau" with 18
    // characters. Being stable, the sort leaves exact names before partial ones of equal length.
    std::ranges::stable_sort(listed, {}, [&](int area) { return areas.Name(areas.TownOf(area)).size(); });
    for (const int area : listed) found.push_back(GetAreaData(area));
    return hits;
}

int AddressSearch::FindPostcode() {
    // Several districts of a town may share the postcode; the set lets the town in once.
    std::unordered_set<int> towns;
    for (const int area : tables_.Postcodes().AreasWith(query_.postcode.View()))
        if (const int town = tables_.Areas().TownOf(area); InCountry(town) && towns.insert(town).second)
            found.push_back(GetAreaData(town));
    return int(found.size());
}

// A key may be only the end of a name: the town that has just that name wins over the others.
std::vector<int> AddressSearch::Busca_Area_Nom() {
    const AreaTable& areas = tables_.Areas();
    const std::string words = KeyWords(Normalised(query_.city.View()));
    const auto isNamedSo = [&](int area) { return KeyWords(Folded(areas.Name(area))) == Folded(words); };
    // A postcode decides alone if the country has it: the area that also bears the name wins,
    // otherwise the first one is taken. If no area is left, the name is searched as if no postcode
    // had been given.
    if (query_.postcode.strlen()) {
        std::vector<int> sharing = tables_.Postcodes().AreasWith(query_.postcode.View());
        std::erase_if(sharing, [&](int area) { return !InCountry(area); });
        const auto named = std::ranges::find_if(sharing, isNamedSo);
        if (!sharing.empty()) return {areas.TownOf(named == sharing.end() ? sharing[0] : *named)};
    }
    std::vector<int> candidates;
    if (tables_.areaTree >= 0) {
        SearchData search(AreaIdx, tables_.version >= WithPackedItems, 0, index_.Codepage());
        SearchAreaTree(words, search);
        for (const TstItem& item : search.exact)
            candidates.insert(candidates.end(), item.entries.begin(), item.entries.end());
    } else {
        for (int area = areas.Count(); area-- > 0;)
            if (isNamedSo(area)) candidates.push_back(area);
    }
    std::erase_if(candidates,
                  [&](int area) { return areas.GetNivelArea2(area) < CityLevel || !InCountry(area); });
    // false sorts before true, so the order is: a town of just that name, a district of just that
    // name, a town whose key only ends so, and a district of that kind.
    const auto rank = [&](int area) { return std::pair(!isNamedSo(area), areas.TownOf(area) != area); };
    const auto best = std::ranges::min_element(candidates, {}, rank);
    if (best == candidates.end()) return {};
    // Anything less than a town of just that name gives a single answer. Only full matches are
    // returned together, as the namesakes among which the streets must decide.
    if (rank(*best) > std::pair(false, false)) return {areas.TownOf(*best)};
    std::erase_if(candidates, [&](int area) { return rank(area) > std::pair(false, false); });
    return candidates;
}

// The tree is searched for one word, and the names it gives are then tested against all typed
// words.
std::vector<int> AddressSearch::TownsByWords() {
    constexpr int kMostNames = 1000;
    constexpr size_t kMostTowns = 20;
    const AreaTable& areas = tables_.Areas();
    const std::string words = Normalised(query_.city.View()), typed = Folded(words);
    std::string_view longest, rest = words;
    // Of equally long words the first stays: "Krems" in "Krems a.d. Donau", "Gaia" in "V. N.
    // Gaia". The longest is the least likely to be abbreviated and to fit too many names.
    for (std::string_view word = TakeWord(rest); !word.empty(); word = TakeWord(rest))
        if (word.size() > longest.size()) longest = word;
    if (longest.empty() || tables_.areaTree < 0) return {};
    SearchData search(AreaIdx, tables_.version >= WithPackedItems, kMostNames, index_.Codepage());
    SearchAreaTree(longest, search);

    // The order of the set is the order of likelihood: names with nothing left over first, then
    // the shorter, then the lower area number.
    std::set<std::tuple<bool, size_t, int>> towns;  // whether there is more of the name, and its length
    for (const auto* items : {&search.exact, &search.results})
        for (const TstItem& item : *items)
            for (const int area : item.entries) {
                if (areas.GetNivelArea2(area) < CityLevel || !InCountry(area)) continue;
                const std::string name = Folded(areas.Name(area));
                if (const auto after = AfterWords(name, typed, flags_ & SEARCH_ByLetters, index_.Codepage()))
                    towns.emplace(!after->empty(), name.size(), areas.TownOf(area));
            }
    // This local list hides the member `found`, which stays untouched here; FindTownsByWords fills
    // that one.
    std::vector<int> found;
    // A town can be in the set more than once, through its own name and those of its districts,
    // which differ in length. Its best entry counts.
    for (const auto& [isLonger, length, town] : towns)
        if (found.size() < kMostTowns && std::ranges::find(found, town) == found.end()) found.push_back(town);
    return found;
}

int AddressSearch::FindTownsByWords() {
    for (const int town : TownsByWords()) found.push_back(GetAreaData(town));
    return int(found.size());
}
