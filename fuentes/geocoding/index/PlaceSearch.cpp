// Places by category, by any word of their names, and by several words of these and of their categories'
// names.
#include "geo/positions/Distances.h"
#include "geocoding/index/AddressSearch.h"
#include "geocoding/index/TPOI.h"
#include "geocoding/index/TernarySearchTree.h"

using namespace addressindex;

namespace {

constexpr double kBranchReach = 50000;  // metres
constexpr int kThisBranch = 1;          // as `poi_detail`: the one at the query's position
constexpr int kLowestCategory = 0x1000, kHighestCategory = 0xFFFF, kGroupMask = 0xFF, kCoordinateBits = 32;

struct PlaceSection {
    long long tree;
    bool withCategories, empty;
    PoiGrid grid;
};

// Takes the cursor by value and reads the fields in their stored order. The bit counts must stay
// below 32, since a shift of a 32-bit number by more is undefined. A tree that begins right behind
// the head means that there are no places.
PlaceSection ReadHead(IndexCursor in) {
    PlaceSection section;
    PoiGrid& grid = section.grid;
    section.tree = in.Count();
    section.withCategories = in.Read<uint8_t>() & kPoiKeysHaveCategory;
    for (uint8_t* field : {&grid.lonBits, &grid.latBits, &grid.shift}) *field = in.Read<uint8_t>();
    for (int32_t* field : {&grid.lon, &grid.lat}) *field = in.Read<int32_t>();
    Require(std::max({grid.lonBits, grid.latBits, grid.shift}) < kCoordinateBits, "places");
    section.empty = section.tree == in.position;
    return section;
}

// A category that ends in 00 stands for its whole group.
std::string CategoryPattern(int category) {
    if (category < kLowestCategory || category > kHighestCategory) return std::string(kCategoryDigits, '?');
    const std::string digits = DString().Dsprintf("%X", category).c_str();
    return category & kGroupMask ? digits : digits.substr(0, 2) + "??";
}

// "Mohren Apotheke" may be written with a hyphen, and "Wienertor-Apotheke" without. False: it is one word.
bool JoinAnyhow(std::string& words) {
    constexpr char kAnyCharacter = '?';
    const std::string typed = words;
    // The first and last characters stay as typed. Adding to i rather than subtracting from the
    // size keeps an empty text from wrapping around.
    for (size_t i = 1; i + 1 < words.size(); i++)
        if (words[i] == ' ' || words[i] == '-') words[i] = kAnyCharacter;
    return words != typed;
}

// The `most` nearest; beyond the reach only while there are too few.
std::vector<TPuntoCoord> NearestBranches(const TPOI& poi, const TPuntoCoord& centre, size_t most) {
    std::vector<std::pair<double, int>> near;
    for (int i = 0; i < std::ssize(poi.points); i++)
        if (const double metres = Distancia(centre, poi.points[i]);
            metres <= kBranchReach || near.size() < most)
            near.emplace_back(metres, i);
    // The index behind the distance keeps branches at equal distances in their stored order.
    std::ranges::sort(near);
    std::vector<TPuntoCoord> branches;
    for (const auto& [metres, i] : near | std::views::take(most)) branches.push_back(poi.points[i]);
    return branches;
}

// One row of the list before it becomes a result. Rows are sorted by ascending order, which is a
// distance in metres, or its negative where the farthest comes first.
struct Place {
    std::string name;
    int category, branches;
    TPuntoCoord position;
    double order;  // in the list
};

void Describe(const Place& place, const TPuntoCoord& reference, const DString& mapName, int codepage,
              TGeoCode& result) {
    result.poi_name = InPage(place.name, codepage), result.poi_type = place.category,
    result.poi_detail = place.branches;
    result.position = place.position, result.source = mapName;
    // A row that stands for several branches has no single distance and gets -1.
    result.distance = place.branches > 1 ? -1 : Distancia(reference, place.position);
}

using Words = std::vector<std::string_view>;

// The words are views into the folded text, which has to outlive them.
Words WordsOf(std::string_view folded) {
    Words words;
    for (std::string_view word = TakeWord(folded); !word.empty(); word = TakeWord(folded))
        words.push_back(word);
    return words;
}

// Of the typed words, those that begin none of the others.
Words Without(Words typed, const Words& others) {
    // Typed "apo" and "wien" against "apotheke" leave "wien". An empty result means that all typed
    // words were found.
    std::erase_if(typed, [&](std::string_view word) {
        return std::ranges::any_of(others, [&](std::string_view other) { return other.starts_with(word); });
    });
    return typed;
}

}  // namespace

// Looks the typed name up in the tree of places, where a key may start with four digits of
// category. Exact hits are listed first and others fill up to the limit. Returns the search's
// total, or -1 if the index has no places.
int AddressSearch::Busca_POIs(const TPuntoCoord& reference, const DString& mapName) {
    if (tables_.poiSection < 0) return -1;
    const PlaceSection section = ReadHead({tables_.bytes, tables_.poiSection});
    if (section.empty) return -1;
    const std::string name = Normalised(query_.poi_name.View());
    SearchData search(POIIdx, tables_.version >= WithPackedItems, limit_, index_.Codepage());
    const std::string category = section.withCategories ? CategoryPattern(query_.poi_type) : "";
    std::string typed = TypedWords(name);
    search.SearchSpellings(tables_.bytes, section.tree, category, typed);
    // The joined spelling is tried only when the typed one finds nothing, and JoinAnyhow has by
    // then changed the text in place.
    if (!search.total && JoinAnyhow(typed))
        search.SearchSpellings(tables_.bytes, section.tree, category, typed);
    next = search.next.Text();

    std::vector<Place> places;
    std::unordered_set<int> seen;
    // A poi_detail of 1 or more asks for the branches of one chain. Otherwise the flag decides
    // whether a chain is split into a row for each branch or stays one row with their count.
    const bool wantsBranches = query_.poi_detail >= 1, parted = !wantsBranches && flags_ & SEARCH_Branches;
    const size_t most = size_t(std::max(wantsBranches ? 2 * limit_ : limit_, 0));
    const auto list = [&](const TstItem& item, int record) {
        // One record can be reached through several keys, and is listed once.
        if (!seen.insert(record).second) return;
        const TPOI poi = TPOI::Read({tables_.bytes, record}, section.grid, wantsBranches || parted);
        // The key's first digits are read back as a hexadecimal number: "2103" gives 0x2103.
        const int category =
            section.withCategories ? DString(item.key.c_str(), kCategoryDigits).ahextoi() : -1;
        if (!wantsBranches) {
            for (const TPuntoCoord& point : parted ? NearestBranches(poi, reference, most) : poi.points)
                places.push_back(
                    {poi.name, category, parted ? 1 : poi.count, point, Distancia(reference, point)});
            return;
        }
        const bool thisOne = query_.poi_detail == kThisBranch;
        // The search also finds similar names, so the chain must have the same folded name. Unless
        // the branch at the query's position is meant, its number of branches must match too: a
        // poi_detail of 12 picks the chain that has 12.
        if (Folded(poi.name) != Folded(name) || !(thisOne || query_.poi_detail == poi.count)) return;
        // The branches of a chain are listed from the farthest; one that is asked for again comes first.
        const TPuntoCoord& centre = thisOne ? query_.position : reference;
        for (const TPuntoCoord& branch : NearestBranches(poi, centre, most))
            places.push_back({poi.name, category, 1, branch, Distancia(centre, branch) * (thisOne ? 1 : -1)});
    };
    for (const TstItem& item : search.exact)
        for (const int record : item.entries) list(item, record);
    if (!wantsBranches && !search.Full())
        for (const TstItem& item : search.results)
            for (const int record : item.entries)
                if (std::ssize(seen) < limit_) list(item, record);

    // A stable sort keeps exact hits before the others at equal distances.
    std::ranges::stable_sort(places, {}, &Place::order);
    // Each split chain may bring as many rows as the whole list can hold, so the list is cut after
    // sorting.
    if (parted) places.resize(std::min(places.size(), most));
    // One more than the places, for the marker below.
    found.reserve(places.size() + 1);
    for (const Place& place : places)
        Describe(place, reference, mapName, index_.Codepage(), found.emplace_back());
    if (places.size() >= most || search.results.size() >= most)
        if (TGeoCode* marker = AddMarker(name)) marker->poi_name = TGeoCode::kMoreMarker;
    return search.total;
}

// Finds places whose names hold the typed words in any order, also where some of the words name
// the category instead. The tree is searched by a single word, and the others are checked against
// each place's own name. Returns the number of places before the cut to the limit.
int AddressSearch::FindPlacesByWords(const TPuntoCoord& reference, const DString& mapName) {
    constexpr int kMostRead = 10000;
    if (tables_.poiSection < 0) return -1;
    const PlaceSection section = ReadHead({tables_.bytes, tables_.poiSection});
    const std::string name = Folded(query_.poi_name.View());
    const Words typed = WordsOf(name);
    if (section.empty || typed.empty()) return -1;
    const size_t most = size_t(std::max(limit_, 0));
    std::vector<Place> places;
    std::unordered_set<int> seen;
    // One allowance for all searches of this call. Once it is used up, what was found so far is
    // listed.
    int mayRead = kMostRead;
    const auto find = [&](const std::string& category, Words words) {
        const auto search = [&](std::string_view word) {
            SearchData keys(POIIdx, tables_.version >= WithPackedItems, mayRead, index_.Codepage());
            keys.SearchSpellings(tables_.bytes, section.tree, category, std::string(word));
            return keys;
        };
        // The longest word leads to few, unless it is a common one.
        std::ranges::sort(words, std::greater(), &std::string_view::size);
        // With no words left, because the category's names took them all, the category alone
        // selects the keys.
        SearchData keys = search(words.empty() ? "" : words[0]);
        // A search that fills its limit may have missed places, so the next shorter word is tried.
        // The last search counts even if it is full too.
        for (size_t i = 1; i < words.size() && keys.Full(); i++) keys = search(words[i]);
        for (const auto* items : {&keys.exact, &keys.results})
            for (const TstItem& item : *items)
                for (const int record : item.entries) {
                    if (mayRead-- <= 0) return;
                    const TPOI poi = TPOI::Read({tables_.bytes, record}, section.grid, true);
                    const std::string own = Folded(poi.name);
                    // The record is marked as seen only after its name has passed. A place called
                    // "Mohren" fails for "mohren apotheke" at first, but must still be found when
                    // the category has taken "apotheke" and only "mohren" is left.
                    if (!Without(words, WordsOf(own)).empty() || !seen.insert(record).second) continue;
                    const int kind =
                        section.withCategories ? DString(item.key.c_str(), kCategoryDigits).ahextoi() : -1;
                    for (const TPuntoCoord& point : NearestBranches(poi, reference, most))
                        places.push_back({poi.name, kind, 1, point, Distancia(reference, point)});
                }
    };
    find(section.withCategories ? CategoryPattern(query_.poi_type) : "", typed);
    std::vector<int> wholeKinds;
    if (section.withCategories && query_.poi_type < 0 && index_.kindsOfPlaces)
        for (auto& [category, names] : index_.kindsOfPlaces()) {
            names.ChangeCodepage(index_.Codepage());
            const std::string kind = Folded(names.View());
            // The bars make a name count only as a whole: in "|bar|cafe|" a typed "cafe" is found,
            // "caf" isn't.
            if (('|' + kind + '|').find('|' + name + '|') != kind.npos) wholeKinds.push_back(category);
            // The category must account for at least one typed word; the rest are then looked for
            // within it. Its digits are used as they are, so one ending in 00 doesn't widen to its
            // group here.
            if (const Words others = Without(typed, WordsOf(kind)); others.size() < typed.size())
                find(DString().Dsprintf("%04X", category).c_str(), others);
        }
    // Places without a name can only answer a text that is nothing but a category's name.
    if (!wholeKinds.empty() && index_.namelessPlaces)
        for (const auto& [category, point] : index_.namelessPlaces(wholeKinds, reference))
            places.push_back({"", category, 1, point, Distancia(reference, point)});
    std::ranges::stable_sort(places, {}, &Place::order);
    found.reserve(std::min(places.size(), most));
    for (const Place& place : places | std::views::take(most))
        Describe(place, reference, mapName, index_.Codepage(), found.emplace_back());
    return int(places.size());
}

int AddressSearch::FindSettlement(const TPuntoCoord& reference, const DString& mapName) {
    TGeoCode village;
    village.poi_name = query_.city, village.poi_type = kSettlements;
    AddressSearch places(index_, tables_, village, flags_ | (WantsPositions() ? SEARCH_Branches : 0), limit_);
    places.Busca_POIs(reference, mapName);
    // In an index whose keys have no categories each place has -1, so none of them remains.
    std::erase_if(places.found, [](const TGeoCode& place) { return !IsSettlement(place.poi_type); });
    found = std::move(places.found);
    return int(found.size());
}
