/*
 * Turns typed text into possible addresses, often several readings of one text with the preferred
 * ones first. The text is cut at commas into fields and these into words, from which number signs
 * are dropped; then house number and postcode are taken off the ends of the words, and Address
 * puts the rest together. ReadBothWays runs a reader over the text as typed and again with lone
 * dashes as commas, then adds readings with longer postcodes. WithoutDoor and WithoutFlat give
 * back a shorter text instead.
 */
#include "geocoding/TypedAddress.h"

#include <algorithm>
#include <span>
#include <string>

#include "base/TCodePageHelper.h"

namespace {

using Words = std::vector<std::string>;

constexpr std::string_view kCommas = "|;,\r\n";
constexpr size_t kMostWords = 10;  // that are tried as an address without commas

Words Split(std::string_view text, std::string_view separators) {
    Words parts;
    while (!text.empty()) {
        const size_t end = std::min(text.find_first_of(separators), text.size());
        if (end) parts.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

bool BeginsWithDigit(std::string_view word) { return !word.empty() && Disdigit(word[0]); }

// "nº", "Nr.", "No:", "д.": a number follows. "Nova", "N" and "NW" are names.
bool IsNumberSign(const std::string& word) {
    // Compared in UTF-16, because "º" may take several bytes in the typed text. "Nr." passes for
    // its full stop within four letters; "Nova" has no sign, and "NW" has the wrong second letter.
    const std::u16string letters = TCodePageHelper::A_UTF16(word, 0);
    constexpr size_t kLongest = 4;
    return letters == u"#" || letters == u"№" || letters == u"д." || letters == u"дом" ||
           ((letters[0] == u'n' || letters[0] == u'N') && letters.size() > 1 &&
            ((letters.size() == 2 && std::u16string_view(u".º°oOrR").find(letters[1]) != letters.npos) ||
             (letters.size() <= kLongest && letters.find_first_of(u".º°:") != letters.npos)));
}

// "12 bis": a second house of that number.
bool IsSecondHouse(const std::string& word) {
    constexpr std::string_view kWords[] = {"bis", "ter", "quater"};
    return std::ranges::any_of(kWords, [&](std::string_view name) {
        return std::ranges::equal(word, name, {}, [](char c) { return std::tolower(uint8_t(c)); });
    });
}

// "Str.4" and "nº4" are two words; those that only say that a number follows, or that there is none, are left
// out.
Words WordsOf(std::string_view text) {
    const std::u16string glued = TCodePageHelper::A_UTF16(text, 0);
    std::u16string apart;
    for (const char16_t c : glued) {
        const auto isDigit = [](char16_t d) { return d >= u'0' && d <= u'9'; };
        const size_t length = apart.size();
        // A digit after a sign starts a new word, "Str.4" to "Str. 4", but not when a digit stands
        // before the sign: "1.4" stays whole.
        if (isDigit(c) && length && std::u16string_view(u".º°#№:").find(apart.back()) != apart.npos &&
            (length < 2 || !isDigit(apart[length - 2])))
            apart += u' ';
        apart += c;
    }
    Words words = Split(TCodePageHelper::FromUtf16(apart, 0), " \t");
    // Backwards, so erasing a word doesn't shift those still to be looked at. "Mayor nº4 bis" is
    // first cut to "Mayor nº 4", then to "Mayor 4".
    for (size_t i = words.size(); i-- > 0;) {
        const bool beforeNumber = i + 1 < words.size() && BeginsWithDigit(words[i + 1]);
        if (words[i] == "s/n" || words[i] == "S/N" || (beforeNumber && IsNumberSign(words[i])) ||
            (!beforeNumber && i && BeginsWithDigit(words[i - 1]) && IsSecondHouse(words[i])))
            words.erase(words.begin() + std::ptrdiff_t(i));
    }
    return words;
}

DString Joined(const Words& words) {
    std::string text;
    for (const std::string& word : words) text += (text.empty() ? "" : " ") + word;
    return DString(text.c_str());
}

size_t DigitsAtStart(const std::string& word) {
    return size_t(std::ranges::find_if_not(word, Disdigit) - word.begin());
}

// "4", "23a", "11-13", "3/5", "36a-b"; not "5th".
bool IsHouseNumber(const std::string& word) {
    // Two letters side by side make it a word: "5th" fails by "th", while the dash parts a and b
    // in "36a-b". In UTF-16 an accented letter counts once, not as two bytes.
    const std::u16string letters = TCodePageHelper::A_UTF16(word, 0);
    const auto isLetter = [](char16_t c) { return !(c >= u'0' && c <= u'9') && c != u'-' && c != u'/'; };
    const auto areLetters = [&](char16_t a, char16_t b) { return isLetter(a) && isLetter(b); };
    return DigitsAtStart(word) && std::ranges::adjacent_find(letters, areLetters) == letters.end();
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

// The last words that are a house number together: "12 a", "11 - 13", "36 a-b". Two numbers aren't one.
size_t WordsOfNumber(const Words& words) {
    constexpr size_t kMost = 3;
    // The longest match comes first: "Lane 36 a-b" gives 2 words, where the last alone wouldn't
    // begin with a digit. "11 13" joined would read 1113, so `parted` refuses it and only "13"
    // counts.
    for (size_t count = std::min(kMost, words.size()); count; count--) {
        std::string joined;
        bool parted = false;
        for (const std::string& word : std::span(words).last(count)) {
            parted |= !joined.empty() && Disdigit(joined.back()) && Disdigit(word[0]);
            joined += word;
        }
        if (!parted && IsHouseNumber(joined)) return count;
    }
    return 0;
}

// Out of a street, which keeps its name. "": it has none.
std::string TakeHouseNumber(Words& street) {
    const size_t count = WordsOfNumber(street);
    // Without a number at the end the first word is tried, as in "4 Mill Lane"; likewise when the
    // whole street looks like a number, such as "12 a".
    if (!count || count == street.size()) return TakeFromEnds(street, IsHouseNumber);
    // Of "11 - 13" only "11" is returned, but all three words go.
    const std::string number = street[street.size() - count];
    street.resize(street.size() - count);
    return number;
}

TGeoCode Address(Words town, Words street, const std::string& house) {
    TGeoCode address;
    address.kind = TGeoCode::FreeText;
    if (town.size() == 1 && IsPostcode(town[0]))
        address.postcode = Joined(std::exchange(town, {}));
    else
        address.postcode = TakeFromEnds(town, IsPostcode).c_str();
    // atoi stops at the letter: "23a" gives 23. Without a house the number stays -1.
    if (!house.empty()) address.streetnum = std::atoi(house.c_str());
    address.city = Joined(town);
    if (street.size() && street.back().size() > 1 && street.back().ends_with('.'))
        street.back().pop_back();  // "Mill Str." is the beginning of a name
    address.street = Joined(street);
    return address;
}

// Where both ends may be the number, first the last one: "12 Rue du 8 Mai 1945".
void Add(const Words& town, const Words& street, std::vector<TGeoCode>& readings) {
    Words name = street;
    const std::string house = TakeHouseNumber(name);
    readings.push_back(Address(town, name, house));
    // "12 Rue du 8 Mai 1945" first gives house 1945; as "12" is still in front, a second reading
    // has house 12 and keeps 1945 in the name.
    if (name.size() > 1 && name.size() < street.size() && IsHouseNumber(name[0]))
        readings.push_back(Address(town, {street.begin() + 1, street.end()}, street[0]));
}

// "4000-450 Porto", "London SW1A 2AA", "1012 AB Amsterdam": what holds digits around a town's name may be its
// postcode.
void AddWithLongPostcodes(std::vector<TGeoCode>& readings) {
    const auto hasDigit = [](const std::string& word) { return std::ranges::any_of(word, Disdigit); };
    constexpr int kLeast = 5;  // letters and digits; with fewer it is a house number, "Village 4"
    // Fixed before the loop, which appends to `readings`; the originals stay ahead of what it
    // adds.
    const size_t count = readings.size();
    for (size_t i = 0; i < count; i++) {
        TGeoCode reading = readings[i];
        Words town = WordsOf(reading.city.View()), code = WordsOf(reading.postcode.View());
        auto name = std::ranges::find_if_not(town, hasDigit);
        const bool follows = !code.empty() || name != town.begin();
        // "1012 AB Amsterdam" arrives with postcode 1012 and city "AB Amsterdam"; the two letters
        // move over to the postcode. They need a code before them and a word after them.
        if (follows && town.end() - name > 1 && name->size() == 2) name++;  // the letters of a Dutch one
        // Back from the end to the last word without a digit: "London SW1A 2AA" keeps "London",
        // and "SW1A 2AA" with its 7 signs passes kLeast.
        const auto end = std::find_if_not(town.rbegin(), std::reverse_iterator(name), hasDigit).base();
        if (name == town.begin() && end == town.end()) continue;
        code.insert(code.end(), town.begin(), name);
        code.insert(code.end(), end, town.end());
        reading.postcode = Joined(code), reading.city = Joined({name, end});
        const auto isSign = [](char c) { return c != ' ' && c != '-'; };
        if (std::ranges::count_if(reading.postcode.View(), isSign) >= kLeast) readings.push_back(reading);
    }
    // Without commas it might swallow the house number.
    std::stable_partition(readings.begin() + std::ptrdiff_t(count), readings.end(),
                          [](const TGeoCode& reading) { return reading.streetnum > 0; });
}

// Each field returned has at least one word, which callers rely on when they look at the first
// one. "Mill Lane, s/n, Wells" gives two fields.
std::vector<Words> FieldsOf(const DString& text) {
    std::vector<Words> fields;
    for (const std::string& field : Split(text.View(), kCommas))
        if (Words words = WordsOf(field); !words.empty()) fields.push_back(std::move(words));
    return fields;
}

std::vector<TGeoCode> ReadPlainly(const DString& text) {
    std::vector<TGeoCode> readings;
    const std::vector<Words> fields = FieldsOf(text);
    if (fields.empty()) return readings;

    const auto isNumber = [&](size_t field) { return WordsOfNumber(fields[field]) == fields[field].size(); };
    // A town may have a postcode that begins like the house.
    const bool houseFirst =
        fields.size() > 1 && isNumber(0) && DigitsAtStart(fields[0][0]) < kShortestPostcode;
    TGeoCode plain;
    if (!houseFirst && plain.ParseString(text)) readings.push_back(plain);
    if (fields.size() > 1) {
        for (const int number : {1, 0})  // "Mill Lane, 4, Town", "4, Mill Lane, Town"
            if (fields.size() > 2 && isNumber(number))
                readings.push_back(Address(fields[2], fields[1 - number], fields[number][0]));
        Add(fields[1], fields[0], readings);
        if (!houseFirst) Add(fields[0], fields[1], readings);
        return readings;
    }
    const Words& words = fields[0];
    // Without commas each gap between words may part town and street, in both orders. Ten words or
    // more are split only at the first nine gaps, which bounds the number of readings.
    for (size_t i = 1; i < std::min(words.size(), kMostWords); i++) {
        const Words first(words.begin(), words.begin() + std::ptrdiff_t(i)),
            rest(words.begin() + std::ptrdiff_t(i), words.end());
        Add(rest, first, readings);
        Add(first, rest, readings);
    }
    return readings;
}

// "Mill Lane 8 / Top 3", "Mill Lane 8 2nd floor": what follows the house number, unless it is a name as in
// "Rue du 8 Mai", goes.
void CutDoor(Words& street) {
    for (size_t i = 1; i < street.size(); i++) {
        // The "a" after the last word counts as a name, so a plain number at the end is left
        // alone.
        const std::string next = i + 1 < street.size() ? street[i + 1] : "a";
        const bool isName = std::isalpha(uint8_t(next[0])) || next[0] & 0x80;
        // In "Mill Lane 8 2nd floor" a digit follows 8, so the rest is cut. "Rue du 8 Mai" goes
        // on, as a letter follows; with a slash, "8/3 Top", it is cut to 8 anyway.
        if (!BeginsWithDigit(street[i]) || (isName && street[i].find('/') == std::string::npos)) continue;
        street.resize(i + 1);
        street[i] = std::to_string(std::atoi(street[i].c_str()));
        return;
    }
}

std::vector<TGeoCode> ReadLetter(const DString& text) {
    std::vector<TGeoCode> readings;
    std::vector<Words> fields = FieldsOf(text);
    for (size_t i = 0; i + 1 < fields.size(); i++) {
        Words street = fields[i], &next = fields[i + 1];
        CutDoor(street);
        std::string house = TakeHouseNumber(street);
        if (!i && house.empty()) {
            // Only the first field may have its number after the comma, "Mill Lane, 4 Wells". The
            // number leaves `next`, so that it isn't read as part of the town. Without one nothing
            // is read at all.
            if (!IsHouseNumber(next[0])) return {};
            house = next[0], next.erase(next.begin());
        }
        for (size_t town = i + 1; !house.empty() && town < fields.size(); town++)
            if (!fields[town].empty()) readings.push_back(Address(fields[town], street, house));
    }
    return readings;
}

// Many write a dash or a slash for a comma: "Mill Lane, 4 - Wells". Between two house numbers it is none.
DString WithCommas(const DString& text) {
    Words words = Split(text.View(), " ");
    for (size_t i = 1; i + 1 < words.size(); i++) {
        const std::u16string sign = TCodePageHelper::A_UTF16(words[i], 0);
        // "11 - 13" stays one number, but in "11 - 9490" the digits are a postcode's and the dash
        // parts.
        const bool joins = IsHouseNumber(words[i - 1]) && IsHouseNumber(words[i + 1]) &&
                           DigitsAtStart(words[i + 1]) < kShortestPostcode;
        if (sign.size() == 1 && std::u16string_view(u"-–—/").find(sign[0]) != sign.npos && !joins)
            words[i].assign(1, ',');
    }
    return Joined(words);
}

// Names may hold dashes, too: as it was typed comes first.
std::vector<TGeoCode> ReadBothWays(const DString& text, std::vector<TGeoCode> (*read)(const DString&)) {
    std::vector<TGeoCode> readings = read(text);
    if (const DString other = WithCommas(text); other.strchr(',') >= 0 && other != text)
        for (const TGeoCode& reading : read(other)) readings.push_back(reading);
    AddWithLongPostcodes(readings);
    return readings;
}

// "Mill Lane 4 Flat 2", "4 Mill Lane Flat 2". False: nothing follows the house.
bool CutFlat(Words& words) {
    constexpr size_t kShortestStreet = 2;  // "4 Lane"
    const bool numberFirst = BeginsWithDigit(words[0]);
    // "4 Mill Lane Flat 2" is searched from the fourth word on, so a number found there is the
    // flat's, and the word before it goes too. In "Mill Lane 4 Flat 2" the first number is the
    // house's, and all after it goes.
    const size_t from = std::min(numberFirst ? kShortestStreet + 1 : 1, words.size());
    const auto number = std::find_if(words.begin() + std::ptrdiff_t(from), words.end(), BeginsWithDigit);
    const auto flat = number == words.end() || numberFirst ? number : number + 1;
    if (flat == words.end()) return false;
    words.erase(numberFirst ? flat - 1 : flat, words.end());
    return true;
}

}  // namespace

std::vector<TGeoCode> ReadTypedAddress(const DString& text) { return ReadBothWays(text, ReadPlainly); }
std::vector<TGeoCode> ReadTypedLetter(const DString& text) { return ReadBothWays(text, ReadLetter); }

DString WithoutDoor(const DString& line) {
    constexpr size_t kMostDigits = 2;
    Words words = Split(line.View(), " ");
    // "Mill Lane 12 a" loses "a" here and "12" below; "9490" stays, having more than two digits.
    if (!words.empty() && words.back().size() == 1 && std::isalpha(uint8_t(words.back()[0])))
        words.pop_back();
    std::erase_if(words, [](const std::string& word) {
        const size_t digits = DigitsAtStart(word);
        return (digits && digits <= kMostDigits) || word.find('/') == 1;
    });
    return Joined(words);
}

DString WithoutFlat(const DString& text) {
    std::string outside;
    for (int depth = 0; const char c : text.View()) {
        // Counted up before and down after the test, so both brackets go with what they hold. A
        // closing one without its partner stays.
        depth += c == '(';
        if (!depth) outside += c;
        depth -= c == ')' && depth;
    }
    bool isCut = std::ssize(outside) < text.strlen();
    std::vector<Words> fields = FieldsOf(DString(outside.c_str()));
    // Only one field, the first that has a flat, is cut, and only where commas tell the parts
    // apart.
    for (Words& field : fields)
        if (fields.size() > 1 && CutFlat(field)) {
            isCut = true;
            break;
        }
    DString rest;
    for (const Words& field : fields) rest << (rest.strlen() ? ", " : "") << Joined(field);
    return isCut ? rest : DString();
}

std::vector<TGeoCode> ReadTypedStreet(const DString& text) {
    std::vector<TGeoCode> readings;
    const Words fields = Split(text.View(), kCommas);
    Words words = fields.empty() ? Words() : WordsOf(fields[0]);
    // A second field is accepted only when it is wholly a number, as in "Mill Lane, 4"; a town
    // there makes the answer empty.
    const Words rest = fields.size() == 2 ? WordsOf(fields[1]) : Words();
    if (words.empty() || (fields.size() > 1 && (rest.empty() || WordsOfNumber(rest) != rest.size())))
        return {};
    words.insert(words.end(), rest.begin(), rest.end());
    Add({}, words, readings);
    return readings;
}

std::vector<TGeoCode> ReadTypedTown(const DString& text) {
    const std::vector<Words> fields = FieldsOf(text);
    if (fields.size() != 1) return {};
    std::vector<TGeoCode> readings = {Address(fields[0], {}, "")};
    AddWithLongPostcodes(readings);
    // "Vaduz" lacks a postcode and "9490" a town; only a text with both, such as "9490 Vaduz", is
    // kept.
    std::erase_if(readings,
                  [](const TGeoCode& town) { return !town.city.strlen() || !town.postcode.strlen(); });
    return readings;
}
