/*
 * Loads one map's address index and answers queries in both directions: from an address to places,
 * and from a point or road segment to its address. Open turns the bytes into tables, and most
 * queries then pass through Guarded, which holds the lock and gives a fallback result when there
 * are no tables or they proved damaged. Forward queries pick a strategy of AddressSearch by which
 * parts of the address are filled in. Reverse ones first narrow the towns by their rectangles,
 * then look through those towns' street groups. Queries may call each other while the lock is
 * held, so it has to be recursive.
 */
#include "geocoding/index/TIndiceGeoCodesMPVF.h"

#include "base/TCodePageHelper.h"
#include "files/Warning_VarnoGPS.h"
#include "files/io/TFicheroThreaded.h"
#include "files/translations/TIdiomaDef.h"
#include "geo/positions/Distances.h"
#include "geocoding/index/AddressSearch.h"
#include "geocoding/index/RoadLookups.h"
#include "geocoding/index/SearchText.h"
#include "geocoding/index/TAreaElemGPS.h"
#include "polylines/feature/TExtRoutingInfo.h"
#include "vectormaps/fast/MpvfFormat.h"

using namespace addressindex;

namespace {

constexpr int kDamageWarning = 12001;
constexpr double kRoadMargin = 0.0002;  // degrees: a map's cells shift its roads a little

struct SegmentInTown {
    int town = -1;
    std::optional<TTramoCalle_v2> segment;  // empty: no town around has it, and `town` is the nearest of them
};

// Those whose rectangle holds the point. A village without an outline has one of 20 km, so that they overlap:
// the last is that whose middle is nearest.
std::vector<int> TownsAround(IndexTables& tables, const TPuntoCoord& point) {
    const AreaTable& areas = tables.Areas();
    std::vector<std::pair<double, int>> towns;
    for (const int area : tables.Areas().Around(point, kRoadMargin))
        if (areas.StoredLevel(area) == CityLevel)
            towns.emplace_back(Distancia(areas.GetRectCoordArea(area).Centro(), point), area);
    // Farthest first: distances of 900, 300 and 5000 metres become 5000, 900, 300. Busca_Tramo and
    // TownWithStreet both rely on the nearest town coming last.
    std::ranges::stable_sort(towns, std::greater(), &std::pair<double, int>::first);
    std::vector<int> found;
    for (const auto& [metres, area] : towns) found.push_back(area);
    return found;
}

SegmentInTown Busca_Tramo(IndexTables& tables, const TPuntoCoord& point, int segment) {
    SegmentInTown found;
    for (const int area : TownsAround(tables, point)) {
        // Overwritten in each round, so that after a fruitless search it holds the last town, the
        // nearest. It stays -1 if no town is around.
        found.town = area;
        const auto [first, end] = tables.GroupsOf(area);
        for (int group = first; group < end; group++)
            if ((found.segment = tables.LoadCache(group)->Busca_Tramo_por_Idtramo(area, segment)))
                return found;
    }
    return found;
}

// The street is a number within its group, so neither means anything without the other.
struct StreetInTown {
    int town;
    IndexTables::HeldGroup group;
    int street;
};

// Of a street's pieces without numbers the index keeps only one; the others are known by their name. That may
// have a type before or behind it, so the longest stored name within it wins.
std::vector<StreetInTown> StreetsNamed(IndexTables& tables, const TPuntoCoord& point, DString name,
                                       int codepage) {
    // The name is converted first, because folding and the stored search names both work in the
    // index's code page.
    name.ChangeCodepage(codepage);
    const std::string wanted = Folded(name.View(), codepage);
    std::vector<StreetInTown> found;
    size_t longest = 0;
    for (const int area : TownsAround(tables, point)) {
        const auto [first, end] = tables.GroupsOf(area);
        for (int number = first; number < end; number++) {
            const IndexTables::HeldGroup group = tables.LoadCache(number);
            const char* const names = group->SearchNames(codepage).data();
            for (auto [street, last] = group->StreetsOf(area); street < last; street++) {
                // The names lie in one buffer, each ended by a zero byte, which gives the view its
                // length.
                const std::string_view stored = names + group->NameStart(street);
                // An empty stored name must be left out, since any text starts with it. For "calle
                // mayor", a stored "mayor" fits at the end with 5 characters; a stored "calle
                // mayor" found later has 11 and replaces it. Names of equal length are all kept,
                // as several towns may have the street.
                if (stored.size() < longest || stored.empty() ||
                    !(wanted.starts_with(stored) || wanted.ends_with(stored)))
                    continue;
                if (stored.size() > longest) found.clear();
                found.push_back({area, group, street}), longest = stored.size();
            }
        }
    }
    return found;
}

// -1: no town around has the street. Where a road leads from one to the next under one name, its nearest
// stored piece tells.
int TownWithStreet(IndexTables& tables, TRedMapa* network, const TPuntoCoord& point, const DString& name,
                   int codepage) {
    const std::vector<StreetInTown> found = StreetsNamed(tables, point, name, codepage);
    if (found.empty()) return -1;
    // The streets were collected in the order of TownsAround, so the last belongs to the nearest
    // town that has the name.
    int town = found.back().town;
    // Without a network no distance can be measured, and with a single town in the list there is
    // nothing to decide.
    if (!network || std::ranges::count(found, town, &StreetInTown::town) == std::ssize(found)) return town;
    // If no piece gives a finite distance, the town chosen above stays.
    double nearest = std::numeric_limits<double>::infinity();
    for (const StreetInTown& candidate : found) {
        const TCalleCMP street = candidate.group->Street(candidate.street);
        const TRectCoordf bounds = tables.Areas().GetRectCoordArea(candidate.town);
        for (int i = 0; i < street.head.segments; i++)
            if (const double metres = DistanceTo(*network, street.Segment(i), bounds, point);
                metres < nearest)
                nearest = metres, town = candidate.town;
    }
    return town;
}

void GetAreaIdInfo(IndexTables& tables, int area, int codepage, TGeoCode& address) {
    const AreaTable& areas = tables.Areas();
    // From here on the area is the one TownOf gives, so its name, postcode, regions and country
    // belong together.
    area = areas.TownOf(area);
    std::string regions = areas.GetNameAreaRegions(area);
    if (areas.StoredLevel(area) >= CityLevel) {
        address.city = InPage(areas.Name(area), codepage);
        address.postcode = InPage(tables.Postcodes().BuscaPostCodePorArea(area), codepage);
    } else {
        // An area above a town has no city to fill in, so its name ends the chain of regions: "A"
        // and "B" give "A > B", and without regions just "B". City and postcode are left as they
        // were.
        regions.append(regions.empty() ? "" : " > ").append(areas.Name(area));
    }
    address.regions = InPage(regions, codepage);
    address.country = InPage(areas.GetNamePais(area), codepage);
}

}  // namespace

// No tables exist yet, so queries give their fallback results until Open succeeds.
TIndiceGeoCodesMPVF::TIndiceGeoCodesMPVF(TRedMapa* network, int codepage, const char* mapName)
    : network(network), codepage_(TCodePageHelper::Normalise(codepage)), mapName_(mapName) {}

// Defined here because the header only declares IndexTables and TAreaElemGPS, and a unique_ptr
// needs the whole type to delete it. The root element is declared last and so goes first, while
// the rest of the index still stands.
TIndiceGeoCodesMPVF::~TIndiceGeoCodesMPVF() = default;

// Runs a search under the lock and turns Damage into the result `none`. Other exceptions pass on
// to the caller, and the lock is released on the way. If a nested call meets the damage, it
// returns its own fallback and the outer search goes on with that.
template <class Result, class Search>
Result TIndiceGeoCodesMPVF::Guarded(Result none, Search search) {
    std::unique_lock lock(lock_);
    if (!tables_ || damaged_) return none;
    try {
        return search(*tables_);
    } catch (const Damage& damage) {
        damaged_ = true;
        // The warning is given after this call has let go of the lock; damaged_ is set before, so
        // that no other thread starts on the same tables in between.
        lock.unlock();
        Warning_VarnoGPS(kDamageWarning,
                         DString("Error Reading the geocodes index ") << mapName_ << ": " << damage.what(),
                         1);
        return none;
    }
}

// ---- In a map's file

bool TIndiceGeoCodesMPVF::Open(IndexBytes bytes, DString& error) {
    // The new tables must be complete before they replace the old ones: if their constructor
    // throws Damage, the former tables and the damage flag stay as they were. Success clears the
    // flag.
    const std::lock_guard lock(lock_);
    try {
        tables_ = std::make_unique<IndexTables>(std::move(bytes));
        damaged_ = false;
        return true;
    } catch (const Damage& damage) {
        error << damage.what();
        return false;
    }
}

bool TIndiceGeoCodesMPVF::Lee_Fitx(TFicheroThreaded& file, long long size, DString& error) {
    // A section can't reach past the end of the file: with 1000 bytes announced at position 4600
    // of a file of 5000, 400 are left.
    return Open({file, file.PosActual64(), std::min(size, file.FileSize64() - file.PosActual64())}, error);
}

bool TIndiceGeoCodesMPVF::ReadAtOnce(TFicheroZKV& file, long long size, DString& error) {
    const long long position = file.PosActual64();
    // The lower bound of 0 covers a position behind the end, where the difference would be
    // negative and no valid length for a string. After a failed read the bytes are emptied, and
    // Open judges what remains.
    std::string bytes(std::max(std::min(size, file.FileSize64() - position), 0LL), '\0');
    if (!file.LeeTokenBin(bytes.data(), std::ssize(bytes))) bytes.clear();
    return Open({std::move(bytes), position}, error);
}

// Here a section that can't be opened is an exception, not a false, and the reason becomes its
// message.
void TIndiceGeoCodesMPVF::Adopt(std::string section) {
    if (DString error; !Open({std::move(section), 0}, error)) throw std::runtime_error(error.c_str());
}

// The position is kept in the tables, so it has no effect before an index is open, and new tables
// from a later Open don't take it over.
void TIndiceGeoCodesMPVF::SetPoiSection(long long position) {
    if (tables_) tables_->poiSection = position;
}

void TIndiceGeoCodesMPVF::Guarda_Fitx(TFicheroZKV& file, const FuncStats&) {
    // Takes the lock without Guarded, so that a failure reaches the caller and can't pass for a
    // finished save.
    const std::lock_guard lock(lock_);
    if (!tables_) throw std::runtime_error("The address index is empty");
    // The copy is made for the file's present position, so nothing may be written between this
    // call and the output of the bytes.
    const std::string bytes = tables_->CopyFor(file.PosActual64());
    file.PonTokenBin(bytes.data(), std::ssize(bytes));
}

std::vector<LocalizedNameList> TIndiceGeoCodesMPVF::Countries() {
    std::vector<LocalizedNameList> countries;
    Guarded(false, [&](IndexTables& tables) {
        const AreaTable& areas = tables.Areas();
        // ChildAreas takes the lock a second time, and its order by name becomes the order of the
        // countries.
        for (const int area : ChildAreas(0))
            if (areas.StoredLevel(area) == CountryLevel && !areas.Name(area).empty())
                countries.push_back({{InPage(areas.Name(area), codepage_), ""}});
        return true;
    });
    return countries;
}

int TIndiceGeoCodesMPVF::GetLandCodePos(const DString& language) const {
    for (int i = 0; i < languageCodes.Numero(); i++)
        if (languageCodes[i] == language) return i;
    // Without a list of languages every name gets 0; with one, an unlisted language is an error.
    if (!languageCodes.Numero()) return 0;
    throw std::runtime_error((DString("Unknown language (") << language << ')').c_str());
}

void TIndiceGeoCodesMPVF::Guarda_PreListaPaises(TFicheroZKV& file, int mapVersion) {
    const std::vector<LocalizedNameList> countries = Countries();
    // The count is written as a short, which can't hold more than 32767.
    if (countries.size() > INT16_MAX) throw std::runtime_error("Max 32767 countries");
    file << short(countries.size());
    for (const LocalizedNameList& names : countries) {
        // Maps before this version have room for one name per country, without a count or
        // language, so the first is taken. Each list therefore needs at least one name.
        if (mapVersion < mpvf::WithLanguages) {
            file << names[0].name;
            continue;
        }
        if (names.size() > UINT8_MAX) throw std::runtime_error("Max 255 language names");
        file << uint8_t(names.size());
        for (const auto& [name, language] : names) file << name << uint8_t(GetLandCodePos(language));
    }
}

// ---- From an address to places

int TIndiceGeoCodesMPVF::Geocode_a_Coords(const TGeoCode& asked, VectorP<TGeoCode>& results, int flags,
                                          int limit, DString& next, const TPuntoCoord& reference) {
    // A copy, because the search changes the code page, sometimes the position, and for a second
    // attempt the names.
    TGeoCode query = asked;
    query.ChangeCodepage(codepage_);
    // The caller's list may already hold results, so only growth beyond this number shows that
    // this search added something.
    const int former = results.Numero();
    const int count = Guarded(-1, [&](IndexTables& tables) {
        // The flag for searching around a point only chooses a branch below and is kept from the
        // search itself.
        AddressSearch search(*this, tables, query, flags & ~SEARCH_AroundQuery, limit);
        const bool byWords = flags & (SEARCH_ByWords | SEARCH_ByLetters) && query.city.strlen();
        int matches;
        // The branches go from the most specific request down. A place wins over all else, a
        // postcode counts alone only if city, district and street are empty, and without a street
        // the areas themselves are sought.
        if (query.poi_type >= 0 || query.poi_name.strlen()) {
            matches = flags & SEARCH_ByWords ? search.FindPlacesByWords(reference, mapName_)
                                             : search.Busca_POIs(reference, mapName_);
        } else if (query.postcode.strlen() && !query.city.strlen() && !query.district.strlen() &&
                   !query.street.strlen() && !query.street_short.strlen()) {
            matches = search.FindPostcode();
        } else if (!query.street.strlen() && !query.street_short.strlen()) {
            matches = tables.areaTree >= 0 ? search.Busca_Area_Idx() : search.Busca_Area_Nom2();
            // Each further attempt runs only while nothing is found, so a looser match can't mix
            // with an exact one.
            if (search.found.empty() && query.city.strlen())
                matches = search.FindSettlement(reference, mapName_);
            if (search.found.empty() && byWords) matches = search.FindTownsByWords();
        } else if (flags & SEARCH_AroundQuery && query.area_index <= 0 && !query.city.strlen() &&
                   !query.postcode.strlen()) {
            query.position = TPuntoCoord();  // the streets get their own
            matches = search.FindStreetsAround(reference);
        } else {
            // An area already chosen by number beats the typed name, and also keeps the search
            // from straying to namesakes or to towns matched by words.
            const std::vector<int> areas =
                query.area_index > 0 ? std::vector{query.area_index} : search.Busca_Area_Nom();
            // Stays -1 if no area fits, which tells an unknown town from a known one without the
            // street.
            matches = -1;
            if (areas.size() > 1) {
                matches = search.FindStreetsOfNamesakes(areas);
            } else if (!areas.empty() && tables.Areas().Has(areas[0])) {
                const int town = tables.Areas().TownOf(areas[0]);
                matches = search.Busca_Calles(town);
                if (query.area_index <= 0) matches += search.FindHouseInNamesakes(town);
            }
            if (search.found.empty() && byWords && query.area_index <= 0)
                if (const int others = search.FindStreetsIn(search.TownsByWords())) matches = others;
        }
        // The search and what it found end with this lambda, so the list gets copies of its own.
        for (const TGeoCode& result : search.found)
            results.Anyade(std::make_unique<TGeoCode>(result).release());
        NextCharacters all(next.GetCodepage());  // with those of other towns and maps
        all.AddAll(next), all.AddAll(search.next);
        next = all.Text();
        return matches;
    });
    // The second attempt below runs only if this one neither matched nor appended anything.
    if (count > 0 || results.Numero() > former) return count;

    bool isOther = false;
    for (DString* name : {&query.city, &query.poi_name}) {  // a street is sought so by its letters
        // The names are changed only if the other spelling differs; the call below repeats the
        // whole search with them, and if neither differs there is no repeat.
        const std::string typed = Folded(name->View(), codepage_), other = WithoutUmlautE(typed);
        if (other != typed) *name = InPage(other, codepage_), isOther = true;
    }
    const int others = isOther ? Geocode_a_Coords(query, results, flags, limit, next, reference) : 0;
    // A vain second attempt doesn't hide the first answer: with 0 at first and -1 afterwards, 0 is
    // returned.
    return others > 0 ? others : count;
}

// ---- From a place to its address

bool TIndiceGeoCodesMPVF::Coord_a_Geocode(const TPuntoCoord& point, TGeoCode& address) {
    return Guarded(false, [&](IndexTables& tables) {
        // Starting at CountryLevel and asking for more means that a country alone is no answer.
        // The deepest area up to a town wins, and among equals the first. If none is found, the
        // address isn't touched.
        int deepest = -1, level = CountryLevel;
        for (const int area : tables.Areas().Around(point, 0))
            if (const int own = tables.Areas().StoredLevel(area); own > level && own <= CityLevel)
                deepest = area, level = own;
        if (deepest >= 0) GetAreaIdInfo(tables, deepest, codepage_, address);
        return deepest >= 0;
    });
}

bool TIndiceGeoCodesMPVF::IdTramo_a_Geocode(const TPuntoCoord& point, int segment, double fraction,
                                            TGeoCode& address) {
    return Guarded(false, [&](IndexTables& tables) {
        const SegmentInTown found = Busca_Tramo(tables, point, segment);
        // An unnumbered piece may be missing from the index, so the town is then sought by the
        // street name the caller left in the address. Failing that, the nearest town serves.
        const int named =
            found.segment ? -1 : TownWithStreet(tables, network, point, address.street, codepage_);
        if (found.town >= 0) GetAreaIdInfo(tables, named >= 0 ? named : found.town, codepage_, address);
        if (!found.segment) return false;
        // Only the first side is used. For numbers 10 to 20 a fraction of 0.25 gives 12.5, made
        // whole by TruncInt; a fraction of 1.3 is held at 1 and gives 20.
        const auto [first, last] = found.segment->sides[0];
        address.streetnum = TruncInt(std::lerp(double(first), double(last), std::clamp(fraction, 0.0, 1.0)));
        return true;
    });
}

bool TIndiceGeoCodesMPVF::GetGeocodesTramo(const TPuntoCoord& point, int segment, TExtRoutingInfo& numbers) {
    return Guarded(false, [&](IndexTables& tables) {
        const auto found =
            tables.version >= WithPostcodes ? Busca_Tramo(tables, point, segment).segment : std::nullopt;
        if (!found) return false;
        // A negative stored number is handed on as 0.
        const auto valid = [](int16_t number) { return std::max<int16_t>(number, 0); };
        const auto& [left, right] = found->sides;
        numbers.left_start_adress = valid(left.first), numbers.left_end_adress = valid(left.last);
        numbers.right_start_adress = valid(right.first), numbers.right_end_adress = valid(right.last);
        return true;
    });
}

// ---- Its areas

auto TIndiceGeoCodesMPVF::DescribeArea(int area) -> AreaFacts {
    return Guarded(AreaFacts(), [&](IndexTables& tables) {
        const AreaTable& areas = tables.Areas();
        // An unknown area gets the same empty facts as an index without tables, so callers needn't
        // check the number first.
        if (!areas.Has(area)) return AreaFacts();
        std::string postcodes;
        // Several postcodes are joined by colons, as in "28001:28002".
        for (const std::string_view postcode : tables.Postcodes().BuscaPostCodeListPorArea(area))
            postcodes.append(postcodes.empty() ? "" : ":").append(postcode);
        AreaFacts facts{InPage(areas.Name(area), codepage_), InPage(postcodes, codepage_),
                        areas.StoredLevel(area), areas.GetNumeroSubAreas(area), areas.GetRectCoordArea(area)};
        // The texts are for display, so they leave the index's code page for that of a new
        // DString; search results stay in the index's.
        for (DString* text : {&facts.name, &facts.postcodes}) text->ChangeCodepage(DString().GetCodepage());
        return facts;
    });
}

std::vector<int> TIndiceGeoCodesMPVF::ChildAreas(int area) {
    return Guarded(std::vector<int>(), [&](IndexTables& tables) {
        const AreaTable& areas = tables.Areas();
        std::vector<int> children;
        // Copied, because the list is sorted and must outlast the lock. Areas of the same name
        // keep their stored order.
        if (areas.Has(area)) children.assign(areas.Children(area).begin(), areas.Children(area).end());
        std::ranges::stable_sort(children, {}, [&](int child) { return areas.Name(child); });
        return children;
    });
}

int TIndiceGeoCodesMPVF::Calcula_ncalles(int area) {
    return Guarded(0, [&](IndexTables& tables) {
        // The total for the whole index is already at hand; for a single area its street groups
        // have to be loaded.
        if (!area) return tables.streetCount;
        int count = 0;
        const auto [first, end] = tables.GroupsOf(area);
        for (int group = first; group < end; group++) {
            const StreetGroup::Range streets = tables.LoadCache(group)->StreetsOf(area);
            count += streets.end - streets.first;
        }
        return count;
    });
}

// Made on first use and kept until the index goes, so the reference stays valid that long. No lock
// guards the creation.
TAreaElemGPS& TIndiceGeoCodesMPVF::AreaElement() {
    if (!rootElement_) rootElement_ = std::make_unique<TAreaElemGPS>(*this, 0, nullptr);
    return *rootElement_;
}

// ---- What it is

bool TIndiceGeoCodesMPVF::HayPOIs() const { return tables_ && tables_->poiSection > 0; }

// Looks at the tables without the lock or the damage flag, so the answer doesn't change when
// damage turns up later.
bool TIndiceGeoCodesMPVF::HasAreas() const { return tables_ && tables_->areaCount > 1; }

// The static empty string gives the reference something lasting to point at when there are no
// tables. Otherwise it points into the tables and ends with them.
const std::u16string& TIndiceGeoCodesMPVF::Keyboard() const {
    static const std::u16string none;
    return tables_ ? tables_->keyboard : none;
}

const char16_t* TIndiceGeoCodesMPVF::GetCountryKeyboard() const {
    return TIdiomaDef::GetStaticCountryKeyboard();
}

// Goes through the lock, so that no search in another thread loses its tables halfway.
void TIndiceGeoCodesMPVF::ClearGeocodeCache() {
    Guarded(false, [](IndexTables& tables) { return tables.Clear(), true; });
}

// Gives 0 without tables, and also after damage.
long long TIndiceGeoCodesMPVF::Memoria_Estimada() {
    return Guarded(0LL, [](IndexTables& tables) { return static_cast<long long>(tables.MemoryUsed()); });
}
