/*
 * Reads streets out of the bytes of a group, in which each record is a head, its segments and a
 * name that ends in a zero. The constructor walks through the records once, checks them and notes
 * where each begins and in which area it lies; later reading relies on that and checks nothing
 * again. TCalleCMP copies the head but reads segments and name from the group's bytes when asked.
 * Folded names and the list of segments by id are made on first use, so SearchNames must be called
 * before NameStart.
 */
#include "geocoding/index/StreetGroup.h"

#include "geocoding/index/AreaTable.h"
#include "geocoding/index/SearchText.h"

using namespace addressindex;

namespace {

// Numbers may fall along a side: from 20 to 10, number 16 is at -4 / -10 = 0.4. A side with one
// number would divide by zero, so it gives the start.
float CalcPropNumeros(int number, TTramoCalle_v2::Side side) {
    return side.first == side.last ? 0 : float(number - side.first) / float(side.last - side.first);
}

// Between its ends a side has every other number.
int NearestOn(TTramoCalle_v2::Side side, int number) {
    const auto [lowest, highest] = std::minmax({int(side.first), int(side.last)});
    if (number <= lowest || number >= highest) return std::clamp(number, lowest, highest);
    // On a side from 1 to 9, number 4 differs from the first by an odd 3 and becomes 3, while 5
    // stays. Numbers outside were clamped above, so 12 gives 9.
    return number - std::abs(number - side.first) % 2;
}

size_t NameOffset(const StreetHead& head, int version) {
    return sizeof head + head.segments * TTramoCalle_v2::StoredSize(version);
}

}  // namespace

TCalleCMP::TCalleCMP(const char* record, int version) : record_(record), version_(version) {
    std::memcpy(&head, record, sizeof head);
}

std::string_view TCalleCMP::Name() const { return record_ + NameOffset(head, version_); }

TTramoCalle_v2 TCalleCMP::Segment(int i) const {
    const int size = TTramoCalle_v2::StoredSize(version_);
    TTramoCalle_v2 segment;
    // Copied because a record may begin at any byte. Just the bytes that this version stores are
    // read; `i` isn't checked.
    std::memcpy(static_cast<void*>(&segment), record_ + sizeof head + i * size, size);
    return segment;
}

auto TCalleCMP::Busca_Tramo_por_num(int number) const -> std::optional<House> {
    constexpr int kAcrossTheStreet = 4;  // a house there is as good as one that is so many numbers further on
    if (!head.segments) return {};
    House nearest{Segment(0)};
    long long least = LLONG_MAX;
    for (int i = 0; i < head.segments; i++) {
        const TTramoCalle_v2 segment = Segment(i);
        for (const TTramoCalle_v2::Side side : segment.sides) {
            // A first number below 1 means a side without numbers. If no side has any, the result
            // is the first segment with number -1.
            if (side.first < 1) continue;
            const int there = NearestOn(side, number);
            // For 10, a side from 1 to 19 offers 9 at 1 + 4 = 5, and one from 14 to 20 offers 14
            // at 4, which wins. Of equals the first stays.
            const long long away =
                std::llabs(0LL + there - number) + (there % 2 == number % 2 ? 0 : kAcrossTheStreet);
            if (away < least) least = away, nearest = {segment, CalcPropNumeros(there, side), there};
        }
    }
    return nearest;
}

void TCalleCMP::GetIntervaloNumeracion(int& lowest, int& highest) const {
    lowest = highest = 0;
    for (int i = 0; version_ >= WithPostcodes && i < head.segments; i++)
        for (const TTramoCalle_v2::Side side : Segment(i).sides)
            for (const int number : {side.first, side.last})
                if (number > 0)
                    lowest = lowest ? std::min(lowest, number) : number, highest = std::max(highest, number);
}

// The count in the group's record isn't to be trusted: the bytes tell.
StreetGroup::StreetGroup(std::string records, int version, const AreaTable& areas, int firstArea)
    : records_(std::move(records)), version_(version) {
    int area = firstArea;
    for (size_t offset = 0; offset < records_.size();) {
        Require(records_.size() - offset >= sizeof(StreetHead), "street");
        const StreetHead head = TCalleCMP(&records_[offset], version).head;
        const size_t name = NameOffset(head, version);
        // A length beyond the name's offset is above zero, so the loop moves on. The zero must lie
        // within the record, as Name() reads up to it.
        Require(name < head.length && head.length <= records_.size() - offset &&
                    std::memchr(&records_[offset + name], 0, head.length - name),
                "street");
        offsets_.push_back(uint32_t(offset));
        areas_.push_back(area = areas.AreaOf(head.path, area));
        offset += head.length;
    }
}

auto StreetGroup::StreetsOf(int area) const -> Range {
    // The search by halves needs the areas in ascending order; an area without streets gives an
    // empty range.
    const auto streets = std::ranges::equal_range(areas_, area);
    return {int(streets.begin() - areas_.begin()), int(streets.end() - areas_.begin())};
}

std::optional<TTramoCalle_v2> StreetGroup::Busca_Tramo_por_Idtramo(int area, int segment) {
    if (segments_.empty()) {
        for (int i = 0; i < std::ssize(offsets_); i++) {
            const TCalleCMP street = Street(i);
            for (int k = 0; k < street.head.segments; k++)
                segments_.push_back({street.Segment(k).segment, i, k});
        }
        std::ranges::sort(segments_);
    }
    // Several streets may share a segment id, so the area decides among them.
    for (const SegmentPlace& place : std::ranges::equal_range(segments_, segment, {}, &SegmentPlace::id))
        if (areas_[place.street] == area) return Street(place.street).Segment(place.index);
    return {};
}

std::string_view StreetGroup::SearchNames(int codepage) {
    // `nameStarts_` marks the names as made, since even without streets it holds the first start.
    // It has one entry more than there are streets, which gives the end of the last name.
    if (!nameStarts_.empty()) return searchNames_;
    nameStarts_.push_back(0);
    for (int i = 0; i < std::ssize(offsets_); i++) {
        AppendFolded(searchNames_, Street(i).Name(), codepage);
        searchNames_ += '\0';
        nameStarts_.push_back(uint32_t(searchNames_.size()));
    }
    return searchNames_;
}
