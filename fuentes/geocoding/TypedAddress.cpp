#include "geocoding/TypedAddress.h"

#include <algorithm>
#include <string>

namespace {

using Words = std::vector<std::string>;

constexpr size_t kShortestPostcode = 4;  // digits
constexpr size_t kMostWords = 10;        // that are tried as an address without commas

Words Split(std::string_view text, std::string_view separators) {
    Words parts;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(separators), text.size());
        if (end) parts.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

Words WordsOf(std::string_view text) { return Split(text, " \t"); }

DString Joined(const Words& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return DString(text.c_str());
}

size_t DigitsAtStart(const std::string& word) {
    return size_t(std::ranges::find_if_not(word, Disdigit) - word.begin());
}

// "4", "23a"; not "5th".
bool IsHouseNumber(const std::string& word) {
    const size_t digits = DigitsAtStart(word);
    return digits && digits + 1 >= word.size();
}

// "9490", "LI-9490".
bool IsPostcode(const std::string& word) {
    const size_t start = word.find_last_of('-') + 1;  // 0 without one
    const std::string code = word.substr(start);
    return code.size() >= kShortestPostcode && DigitsAtStart(code) == code.size();
}

// Takes the first or last word out that `is` one of those; "" when there is none, or nothing else.
template <class Test>
std::string TakeFromEnds(Words& words, Test is) {
    if (words.size() < 2) return {};
    const auto found = is(words.back()) ? words.end() - 1 : is(words.front()) ? words.begin() : words.end();
    if (found == words.end()) return {};
    std::string taken = std::move(*found);
    words.erase(found);
    return taken;
}

TGeoCode Address(Words town, Words street, const std::string& number = {}) {
    TGeoCode address;
    address.kind = TGeoCode::FreeText;
    if (town.size() == 1 && IsPostcode(town[0]))
        address.postcode = Joined(std::exchange(town, {}));
    else
        address.postcode = TakeFromEnds(town, IsPostcode).c_str();
    const std::string house = number.empty() ? TakeFromEnds(street, IsHouseNumber) : number;
    if (!house.empty()) address.streetnum = std::atoi(house.c_str());
    address.city = Joined(town);
    address.street = Joined(street);
    return address;
}

}  // namespace

std::vector<TGeoCode> ReadTypedAddress(const DString& text) {
    std::vector<TGeoCode> readings;
    std::vector<Words> fields;
    for (const std::string& field : Split(text.Vista(), "|;,\r\n"))
        if (Words words = WordsOf(field); !words.empty()) fields.push_back(std::move(words));
    if (fields.empty()) return readings;

    TGeoCode plain;
    if (plain.ParseString(text)) readings.push_back(plain);
    if (fields.size() > 1) {
        const bool numberApart = fields.size() > 2 && fields[1].size() == 1 && IsHouseNumber(fields[1][0]);
        if (numberApart) readings.push_back(Address(fields[2], fields[0], fields[1][0]));
        readings.push_back(Address(fields[1], fields[0]));
        readings.push_back(Address(fields[0], fields[1]));
        return readings;
    }
    const Words& words = fields[0];
    for (size_t i = 1; i < std::min(words.size(), kMostWords); i++) {
        const Words first(words.begin(), words.begin() + std::ptrdiff_t(i)),
            rest(words.begin() + std::ptrdiff_t(i), words.end());
        readings.push_back(Address(rest, first));
        readings.push_back(Address(first, rest));
    }
    return readings;
}
