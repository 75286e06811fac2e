// The streets of one town by what has been typed of their names; their houses and crossings.
#include "geo/positions/Distances.h"
#include "geocoding/index/AddressSearch.h"
#include "geocoding/index/RoadLookups.h"

using namespace addressindex;

namespace {

constexpr size_t kLeastTyped = 2;  // for any to be listed when there are too many
constexpr double kReach = 0.1;     // of the towns around a place, degrees
// 0.1 times 8 four times is 409.6 degrees. Multiplying by 8 is exact in a double, so the widening
// loop in FindStreetsAround meets this very value as its last step.
constexpr double kFarther = 8, kWholeEarth = kReach * kFarther * kFarther * kFarther * kFarther;

// -1: any
int FindType(const std::vector<std::string>& types, const DString& wanted) {
    // The comparison is exact, and a type that the index lacks gives -1 too, so it filters
    // nothing.
    const auto found = wanted.strlen() ? std::ranges::find(types, wanted.View()) : types.end();
    return found == types.end() ? -1 : int(found - types.begin());
}

std::string_view TypeText(const std::vector<std::string>& types, int type) {
    // A number outside the list stands for no type and gives an empty text.
    return type >= 0 && type < std::ssize(types) ? types[type].c_str() : "";
}

}  // namespace

struct AddressSearch::StreetMatches {
    int prefix, suffix;
    NextCharacters next;
    // Counts all matches, also those that weren't put into a list because there were too many.
    int count = 0;
    std::vector<TCalleCMP> whole{}, ending{}, others{};  // by how much of the name was typed
    std::vector<IndexTables::HeldGroup> groups{};        // which they point into
};

void AddressSearch::MatchStreets(const IndexTables::HeldGroup& group, int town, std::string_view typed,
                                 StreetMatches& matches) {
    auto [street, last] = group->StreetsOf(town);
    // SearchNames comes first, because it makes the starts that NameStart reads.
    const char* names = group->SearchNames(index_.Codepage()).data();
    const char* const end = names + group->NameStart(last);
    const bool filtered = matches.prefix >= 0 || matches.suffix >= 0;
    matches.groups.push_back(group);
    for (; street < last; street++) {
        const char* from = names + group->NameStart(street);
        // One search runs through the names of the whole town at once, and the loop below then
        // moves on to the street that holds the hit. Streets without one are jumped over, and only
        // the first hit in a name counts.
        const auto* hit = static_cast<const char*>(memmem(from, end - from, typed.data(), typed.size()));
        // Nothing from here to the end of the town matches, so the search is over, not just this
        // street.
        if (!hit) return;
        while (names + group->NameStart(street + 1) <= hit) street++;
        if (filtered) {
            const StreetHead head = group->Street(street).head;
            if ((matches.prefix >= 0 && head.prefix != matches.prefix) ||
                (matches.suffix >= 0 && head.suffix != matches.suffix))
                continue;
        }
        // The last byte of a name's range is its zero, hence the -1.
        const std::string_view rest(hit + typed.size(), names + group->NameStart(street + 1) - 1);
        if (flags_ & SEARCH_WholeNames && HasMoreWords(rest)) continue;
        matches.count++;
        // For "MAYOR", the name "MAYOR" is whole and "PLAZA MAYOR" is ending.
        if (rest.empty()) {
            (hit == names + group->NameStart(street) ? matches.whole : matches.ending)
                .push_back(group->Street(street));
            continue;
        }
        // Comes before the test of the limit, so the next characters are those of all matches. The
        // streets themselves are dropped beyond it, since Busca_Calles lists no others once there
        // are too many.
        matches.next.AddFirstOf(rest);
        if (matches.count <= limit_) matches.others.push_back(group->Street(street));
    }
}

auto AddressSearch::FindStreets(int town, std::string_view typed, int prefix, int suffix) -> StreetMatches {
    StreetMatches matches{prefix, suffix, NextCharacters(index_.Codepage())};
    const auto [first, end] = tables_.GroupsOf(town);
    for (int group = first; group < end; group++)
        MatchStreets(tables_.LoadCache(group), town, typed, matches);
    return matches;
}

// Streets are kept by their bare names, but people also type "Calle Mayor" or "High Street".
auto AddressSearch::FindStreetsWithType(int town, std::string_view typed) -> StreetMatches {
    const auto& [prefixes, suffixes] = tables_.Types();
    for (int i = 0; i < std::ssize(prefixes); i++) {
        std::string type = Folded(prefixes[i]);
        if (!type.empty() && !type.ends_with('\'')) type += ' ';
        // Something must be left to search for behind the type: "CALLE MAYOR" goes on as "MAYOR"
        // with this prefix, but "CALLE " alone doesn't. The first type that finds a street ends
        // the search.
        if (type.empty() || type.size() >= typed.size() || !typed.starts_with(type)) continue;
        if (StreetMatches found = FindStreets(town, typed.substr(type.size()), i, -1); found.count)
            return found;
    }
    for (int i = 0; i < std::ssize(suffixes); i++) {
        const std::string type = ' ' + Folded(suffixes[i]);
        // A size below 2 is the blank alone, from an empty type.
        if (type.size() < 2 || type.size() >= typed.size() || !typed.ends_with(type)) continue;
        if (StreetMatches found = FindStreets(town, typed.substr(0, typed.size() - type.size()), -1, i);
            found.count)
            return found;
    }
    return {-1, -1, NextCharacters(index_.Codepage())};
}

// "R. Miguel Bombarda" is "Rua de Miguel Bombarda", and by letters "Haywards Pl" is "Hayward's Place".
auto AddressSearch::FindStreetsByWords(int town, std::string typed, bool byLetters) -> StreetMatches {
    StreetMatches matches{-1, -1, NextCharacters(index_.Codepage())};
    // The names get the same treatment below; otherwise a true "UE" in both would no longer match.
    if (byLetters) typed = WithoutUmlautE(typed);
    const auto& [prefixes, suffixes] = tables_.Types();
    const auto [first, end] = tables_.GroupsOf(town);
    for (int number = first; number < end; number++) {
        const IndexTables::HeldGroup group = tables_.LoadCache(number);
        const char* const names = group->SearchNames(index_.Codepage()).data();
        matches.groups.push_back(group);
        for (auto [street, last] = group->StreetsOf(town); street < last; street++) {
            const TCalleCMP found = group->Street(street);
            // The types are part of the text here, so they may be typed, shortened or left out.
            // Blanks at the end are cut off, as they would make a name typed in full look
            // unfinished.
            std::string name = Folded(TypeText(prefixes, found.head.prefix));  // "Calle Mayor"
            name.append(" ").append(names + group->NameStart(street));
            name.append(" ").append(Folded(TypeText(suffixes, found.head.suffix)));
            while (name.ends_with(' ')) name.pop_back();
            if (byLetters) name = WithoutUmlautE(name);
            // The rest points into `name`, so it must be used before this round of the loop ends.
            const std::optional<std::string_view> rest =
                AfterWords(name, typed, byLetters, index_.Codepage());
            if (!rest || (flags_ & SEARCH_WholeNames && HasMoreWords(*rest))) continue;
            matches.count++;
            // Nothing goes into `whole` here, even if all of the name was typed. Busca_Calles
            // therefore takes no street found this way for a crossing.
            if (!rest->empty()) matches.next.AddFirstOf(*rest);
            (rest->empty() ? matches.ending : matches.others).push_back(found);
        }
    }
    // the shortest name comes first
    std::ranges::stable_sort(matches.ending, std::greater(),
                             [](const TCalleCMP& street) { return street.Name().size(); });
    return matches;
}

TGeoCode AddressSearch::StreetAddress(const TCalleCMP& street, int town) {
    const AreaTable& areas = tables_.Areas();
    // Starts as a copy of the query, so whatever isn't set below stays as it was asked.
    TGeoCode result = query_;
    result.area_index = town;
    result.city = Text(areas.Name(town));
    result.country = Text(areas.GetCountryName(town));
    result.prefix = Text(TypeText(tables_.Types().prefixes, street.head.prefix));
    result.suffix = Text(TypeText(tables_.Types().suffixes, street.head.suffix));
    result.street_short = Text(street.Name());
    // A prefix that ends in an apostrophe is joined to the name without a blank.
    std::string whole(result.prefix.View());
    if (!whole.empty() && !whole.ends_with('\'')) whole += ' ';
    whole += street.Name();
    if (result.suffix.strlen()) whole.append(" ").append(result.suffix.View());
    result.street = Text(whole);
    street.GetIntervaloNumeracion(result.number_low, result.number_high);
    const bool asksHouse = query_.streetnum > 0 && tables_.version >= WithPostcodes;
    // If just a position is wanted, the house nearest to number 1 gives it.
    const auto house = asksHouse || WantsPositions()
                           ? street.Busca_Tramo_por_num(std::max(query_.streetnum, 1))
                           : std::nullopt;
    // The number found may differ from the one asked for, so callers compare the two to learn
    // whether the house exists. In an index without numbers the query's value stays.
    if (asksHouse) result.streetnum = house ? house->number : -1;  // it names the house that it leads to
    // The town's, whatever was typed; of several, the one that was asked for.
    if (query_.postcode.strlen() && !HasAskedPostcode(town))
        result.postcode = Text(tables_.Postcodes().BuscaPostCodePorArea(town));
    if (house && WantsPositions()) {
        result.segment_id = house->segment.segment;
        // Without a network, or if the point can't be had, the position remains the query's.
        if (index_.network)
            InterpolaCoords(*index_.network, house->segment, house->fraction, areas.GetRectCoordArea(town),
                            result.position);
    }
    return result;
}

int AddressSearch::Busca_Tramo_por_cruce(const TCalleCMP& street, int town) {
    if (tables_.version < WithPostcodes || !index_.network) return 0;
    const bool any = query_.crossing == TGeoCode::kAnyCrossing || query_.crossing == " ";
    // An empty text is found in each name, so all crossings match.
    const std::string typed = any ? "" : Folded(query_.crossing.View());
    const TGeoCode own = StreetAddress(street, town);
    // Roads without a name and the street itself count as known, so they don't appear as
    // crossings.
    std::set<std::string> known{"", Folded(own.street.View()), Folded(street.Name())};
    for (int i = 0; i < street.head.segments; i++)
        for (RoadAtJunction& road : RoadsAlong(*index_.network, street.Segment(i))) {
            road.name.ChangeCodepage(index_.Codepage());
            const std::string name = Folded(road.name.View());
            // A name is noted even if it doesn't match, so each road is compared once and only its
            // first junction is taken.
            if (!known.insert(name).second || name.find(typed) == name.npos || std::ssize(found) >= limit_)
                continue;
            TGeoCode& crossing = found.emplace_back();
            crossing.country = own.country, crossing.city = own.city;
            // The roles are swapped: the road that crosses becomes the street, and the street
            // searched for becomes the crossing.
            crossing.street = road.name, crossing.crossing = own.street;
            crossing.position = road.junction;
        }
    return int(found.size());
}

// Tries ever looser ways until one finds something: the text within names, then without a type
// typed in it, then word by word, and last by letters. Returns how many streets match, which may
// be more than `found` holds.
int AddressSearch::Busca_Calles(int town) {
    const std::string typed =
        Folded((query_.street_short.strlen() ? query_.street_short : query_.street).View());
    const int prefix = FindType(tables_.Types().prefixes, query_.prefix),
              suffix = FindType(tables_.Types().suffixes, query_.suffix);
    StreetMatches matches = FindStreets(town, typed, prefix, suffix);
    // A type given in its own field has been used as a filter already, so none is looked for in
    // the text.
    if (!matches.count && prefix < 0 && suffix < 0) matches = FindStreetsWithType(town, typed);
    if (!matches.count && flags_ & (SEARCH_ByWords | SEARCH_ByLetters))
        matches = FindStreetsByWords(town, typed, flags_ & SEARCH_ByLetters);
    // Each form is made from the typed text itself, not from the one before, and is tried only if
    // it differs.
    for (const auto otherwise : {WithoutGaps, WithoutParticles})
        if (const std::string other = otherwise(typed);
            !matches.count && flags_ & SEARCH_ByLetters && other != typed)
            matches = FindStreetsByWords(town, other, true);
    next = matches.next.Text();
    // A crossing needs a street typed in full, and the first one is taken. Without one the query
    // goes on as a plain search for streets.
    if (query_.crossing.strlen() && !matches.whole.empty())
        return Busca_Tramo_por_cruce(matches.whole[0], town);

    // A map may know a street with and without "de", and half of its houses at each.
    const auto hasHouse = [&](const TCalleCMP& street) {
        const auto house = street.Busca_Tramo_por_num(query_.streetnum);
        return house && house->number == query_.streetnum;
    };
    const std::string bare = WithoutParticles(typed);
    // None of the streets typed in full has the house, so those whose names differ just by
    // particles are asked too.
    if (query_.streetnum > 0 && prefix < 0 && suffix < 0 && !matches.whole.empty() &&
        std::ranges::none_of(matches.whole, hasHouse)) {
        StreetMatches twins = FindStreetsByWords(town, bare, false);
        // The search by words also finds longer names, so only names equal without particles stay,
        // and of these the ones with the house.
        std::erase_if(twins.ending, [&](const TCalleCMP& street) {
            return WithoutParticles(Folded(street.Name())) != bare || !hasHouse(street);
        });
        matches.count += int(twins.ending.size());
        matches.whole.insert(matches.whole.end(), twins.ending.begin(), twins.ending.end());
        // The added streets point into these groups, which must be held as long as the others.
        matches.groups.insert(matches.groups.end(), twins.groups.begin(), twins.groups.end());
    }

    const bool tooMany = matches.count > limit_;
    // With a limit of 10 and 50 matches, up to 20 streets typed to their end are listed and no
    // others. A single typed character lists none.
    const size_t most = !tooMany                     ? matches.count
                        : typed.size() < kLeastTyped ? 0
                                                     : 2 * size_t(std::max(limit_, 0));
    // Both lists are taken backwards: FindStreetsByWords sorts the longest names first, so that
    // here the shortest lead.
    std::vector<TCalleCMP> listed(matches.whole.rbegin(), matches.whole.rend());
    listed.insert(listed.end(), matches.ending.rbegin(), matches.ending.rend());
    if (!tooMany) listed.insert(listed.end(), matches.others.begin(), matches.others.end());
    found.reserve(std::min(most, listed.size()) + 1);
    for (const TCalleCMP& street : listed | std::views::take(most))
        found.push_back(StreetAddress(street, town));
    if (!tooMany)  // the street as it was typed, then those that have the house
        std::ranges::stable_sort(found, {}, [&](const TGeoCode& result) {
            const auto isTyped = [&](const DString& name) {
                return bare == WithoutParticles(Folded(name.View()));
            };
            const bool asTyped = isTyped(result.street) || isTyped(result.street_short);
            const bool hasHouse = query_.streetnum > 0 && result.streetnum == query_.streetnum;
            // False sorts before true. With a number, "Calle Mayor" for a typed "MAYOR" leads even
            // without the house, and "Plaza Nueva Mayor" with it comes later. Without a number the
            // first two parts are the same for all, and the length decides.
            return std::tuple(query_.streetnum > 0 && !asTyped, !hasHouse, result.street.strlen());
        });

    // The marker stands for the matches that weren't listed.
    if (TGeoCode* marker = std::ssize(found) < matches.count ? AddMarker(typed) : nullptr) {
        marker->street = TGeoCode::kMoreMarker;
        marker->city = query_.city, marker->district = query_.district, marker->area_index = town;
    }
    return matches.count;
}

int AddressSearch::FindStreetsIn(const std::vector<int>& towns, int enough) {
    NextCharacters following(index_.Codepage());
    for (const int town : towns) {
        // Tested between towns, so the last one may take the result beyond `enough`.
        if (std::ssize(found) >= enough) break;
        // Each town gets a search of its own, because Busca_Calles sorts and counts all that is in
        // `found`. The limit thus holds for each town, not for the sum.
        AddressSearch streets(index_, tables_, query_, flags_, limit_);
        streets.Busca_Calles(town);
        following.AddAll(streets.next);
        std::ranges::copy_if(streets.found, std::back_inserter(found),
                             [](const TGeoCode& street) { return !street.IsMoreMarker(); });
    }
    next = following.Text();
    return int(found.size());
}

int AddressSearch::FindStreetsOfNamesakes(const std::vector<int>& towns) {
    FindStreetsIn(towns);
    for (TGeoCode& street : found)
        if (!street.postcode.strlen())
            street.postcode = Text(tables_.Postcodes().BuscaPostCodePorArea(street.area_index));
    // Streets with the house come first, and the order within both parts stays. Without a number
    // asked for, StreetAddress has left the query's own value, so those streets count as equal.
    std::ranges::stable_partition(
        found, [&](const TGeoCode& street) { return street.streetnum == query_.streetnum; });
    return int(found.size());
}

int AddressSearch::FindHouseInNamesakes(int town) {
    const auto lacksHouse = [&](const TGeoCode& street) { return street.streetnum != query_.streetnum; };
    // Expects the town's own results in `found`, with the best in front; if that one has the
    // house, there is nothing to do.
    if (query_.streetnum <= 0 || found.empty() || !lacksHouse(found[0])) return 0;
    AreaTable& areas = tables_.Areas();
    // The blank makes whole words count: "FRANKFURT " begins "FRANKFURT AM MAIN ", but "FRANK "
    // doesn't begin "FRANKFURT ".
    const auto nameOf = [&](int area) { return Folded(areas.Name(area)) + ' '; };
    const std::string name = nameOf(town);
    std::vector<int> namesakes;
    for (const int area : areas.Around(CentreOf(town), kReach)) {
        const std::string other = nameOf(area);
        if (area != town && areas.GetNivelArea2(area) >= CityLevel && areas.TownOf(area) == area &&
            InCountry(area) && (name.starts_with(other) || other.starts_with(name)))
            namesakes.push_back(area);
    }
    AddressSearch there(index_, tables_, query_, flags_, limit_);
    there.FindStreetsIn(namesakes);
    // Keeps the houses in a street of the same full name as the best result here.
    std::erase_if(there.found, [&](const TGeoCode& street) {
        return lacksHouse(street) || street.street != found[0].street;
    });
    // They go in front of the town's own streets, and only their number is returned.
    found.insert(found.begin(), there.found.begin(), there.found.end());
    return int(there.found.size());
}

int AddressSearch::FindStreetsAround(const TPuntoCoord& place) {
    const auto nameOf = [this](const DString& street) { return WithoutParticles(Folded(street.View())); };
    const std::string typed = nameOf(query_.street);
    AreaTable& areas = tables_.Areas();
    // Wider circles hold the smaller ones again; a town noted here isn't asked twice.
    std::set<int> asked;
    const double farthest = flags_ & SEARCH_FarStreets ? kWholeEarth : kReach;
    // The circle grows only while nothing is found, and without SEARCH_FarStreets it is drawn
    // once.
    for (double reach = kReach; reach <= farthest && found.empty(); reach *= kFarther) {
        std::vector<int> towns;
        for (const int area : areas.Around(place, reach))
            if (areas.GetNivelArea2(area) >= CityLevel && InCountry(area))
                if (const int town = areas.TownOf(area); asked.insert(town).second) towns.push_back(town);
        std::ranges::sort(towns);
        // In the first circle all towns are asked, since the nearest street may be in any of them.
        // Farther out the search stops once the limit is reached.
        FindStreetsIn(towns, reach > kReach ? limit_ : INT_MAX);
    }
    const auto keepWhere = [&](auto matches) {  // if there are any
        const auto differs = [&](const TGeoCode& street) {
            return !matches(nameOf(street.street)) && !matches(nameOf(street.street_short));
        };
        // If no street fits, all stay, so a stricter test can't empty the result.
        if (!std::ranges::all_of(found, differs)) std::erase_if(found, differs);
    };
    // First narrowed to names that begin with the typed text, then to those equal to it. Particles
    // are ignored, and the name may be with or without its types.
    keepWhere([&](const std::string& name) { return name.starts_with(typed); });
    keepWhere([&](const std::string& name) { return name == typed; });
    std::ranges::stable_sort(found, {}, [&](const TGeoCode& street) {
        const bool lacksHouse = query_.streetnum > 0 && street.streetnum != query_.streetnum;
        return std::pair(lacksHouse, Distancia(street.position, place));
    });
    // Cut after sorting, so that streets with the house and the nearest ones remain; a negative
    // limit leaves none.
    found.resize(std::min(found.size(), size_t(std::max(limit_, 0))));
    return int(found.size());
}
