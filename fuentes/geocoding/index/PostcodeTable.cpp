/*
 * Answers which postcodes an area has and which areas share a postcode. The entries stay as
 * stored, and two lists of entry numbers, sorted by area and by text, serve binary searches from
 * either side. The texts returned are views into the table's own slots and last no longer than it
 * does.
 */
#include "geocoding/index/PostcodeTable.h"

PostcodeTable::PostcodeTable(std::string slots, size_t width, std::vector<int> areas)
    : slots_(std::move(slots)), width_(width), areas_(std::move(areas)), byArea_(areas_.size()) {
    std::iota(byArea_.begin(), byArea_.end(), 0);
    byText_ = byArea_;
    // The entry number breaks ties, so an area's postcodes keep their stored order and the first
    // one stays first.
    std::ranges::sort(byArea_, {}, [&](int entry) { return std::pair(areas_[entry], entry); });
    std::ranges::sort(byText_, {}, [&](int entry) { return std::pair(Text(entry), entry); });
}

std::string_view PostcodeTable::Text(int entry) const {
    const std::string_view slot(&slots_[entry * width_], width_);
    // A text that fills its slot has no zero, and is then taken whole.
    return slot.substr(0, slot.find('\0'));
}

std::vector<std::string_view> PostcodeTable::BuscaPostCodeListPorArea(int area) const {
    std::vector<std::string_view> postcodes;
    for (const int entry : std::ranges::equal_range(byArea_, area, {}, [&](int e) { return areas_[e]; }))
        postcodes.push_back(Text(entry));
    return postcodes;
}

std::string_view PostcodeTable::BuscaPostCodePorArea(int area) const {
    const auto first = std::ranges::lower_bound(byArea_, area, {}, [&](int entry) { return areas_[entry]; });
    return first != byArea_.end() && areas_[*first] == area ? Text(*first) : "";
}

std::vector<int> PostcodeTable::AreasWith(std::string_view postcode) const {
    std::vector<int> areas;
    for (const int entry : std::ranges::equal_range(byText_, postcode, {}, [&](int e) { return Text(e); }))
        areas.push_back(areas_[entry]);
    return areas;
}
