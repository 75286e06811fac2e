/*
 * Parses numbers, clocks and dates of text records, cuts lines into words, and builds records in a
 * buffer that goes to the file in blocks. Common shapes are handled directly, while unusual ones
 * go to from_chars, to_chars or Lee_Temps_GPX. The words are views into the given text, which must
 * outlive them. Times are seconds since 1970 and pass through CivilTime on their way to text.
 */
#include "formats/RecordText.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "base/TTemps.h"
#include "files/TFicheroZKV.h"
#include "geo/math/Rounding.h"

namespace {

constexpr int kExactDigits = 15;  // a double holds so many as a whole number
constexpr double kPowersOfTen[kExactDigits + 1] = {1,   1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                                   1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

// A character below '0' wraps to a huge unsigned number, so one comparison covers both ends.
bool IsDigit(char c) { return unsigned(c - '0') < 10; }
bool IsBlank(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

int TwoDigits(const char* text) { return (text[0] - '0') * 10 + text[1] - '0'; }

bool HasShape(std::string_view text, std::string_view shape) {  // "0" stands for any digit
    return text.size() >= shape.size() &&
           std::equal(shape.begin(), shape.end(), text.begin(),
                      [](char s, char c) { return s == '0' ? IsDigit(c) : s == c; });
}

}  // namespace

CivilTime::CivilTime(double seconds) {
    using namespace std::chrono;
    constexpr double kEarliest = -62135596800, kLatest = 253402300799;  // the years 1 to 9999
    // Rounded before it is split, so that 59.9996 seconds carry into 00:01:00 and don't show as
    // 60. The clamp keeps the product within what llround can return; NaN counts as 1970.
    const sys_time<milliseconds> time{
        milliseconds(std::llround(std::isnan(seconds) ? 0 : std::clamp(seconds, kEarliest, kLatest) * 1000))};
    // With floor, -1 second belongs to 1969-12-31 and lies 86399000 ms into that day, so no part
    // of the clock is negative.
    const sys_days midnight = floor<days>(time);
    const year_month_day date(midnight);
    year = int(date.year()), month = int(unsigned(date.month())), day = int(unsigned(date.day()));
    const int inDay = int((time - midnight).count());
    hour = inDay / 3600000, minute = inDay / 60000 % 60, second = inDay / 1000 % 60,
    millisecond = inDay % 1000;
}

double StartOfDay(int year, int month, int day) {
    // A day that the month lacks runs on into the next: 31 February 2023 gives 3 March.
    const std::chrono::sys_days date =
        std::chrono::year(std::clamp(year, 1, 9999)) / std::clamp(month, 1, 12) / std::clamp(day, 1, 31);
    return double(date.time_since_epoch().count()) * kSecondsPerDay;
}

double ParseReal(std::string_view text) {
    const char *at = text.data(), *const end = at + text.size();
    while (at < end && IsBlank(*at)) ++at;
    const bool negative = at < end && *at == '-';
    if (negative || (at < end && *at == '+')) ++at;

    const char* const start = at;
    uint64_t mantissa = 0;
    // A long number may wrap around here; its mantissa isn't used, since more than 15 digits are
    // read again by from_chars.
    for (; at < end && IsDigit(*at); ++at) mantissa = mantissa * 10 + unsigned(*at - '0');
    const auto whole = at - start;
    ptrdiff_t decimals = 0;
    if (at < end && *at == '.')
        for (++at; at < end && IsDigit(*at); ++at, ++decimals) mantissa = mantissa * 10 + unsigned(*at - '0');
    // Texts such as "nan" or "inf" end here, before from_chars could accept them.
    if (whole + decimals == 0) return 0;

    double value = 0;
    // from_chars starts behind the sign, as it takes no '+', and leaves `value` at 0 for a number
    // out of range such as 1e999. Otherwise "12.50" is 1250 / 100: two exact numbers and one
    // division.
    if (whole + decimals > kExactDigits || (at < end && (*at | ' ') == 'e'))
        std::from_chars(start, end, value);
    else
        value = double(mantissa) / kPowersOfTen[decimals];
    return negative ? -value : value;
}

int ParseInt(std::string_view text) {
    text = Trimmed(text);
    // from_chars takes no plus sign. On overflow or without digits it leaves `value` at 0.
    if (text.starts_with('+')) text.remove_prefix(1);
    int value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

double ParseClock(std::string_view text) {
    if (HasShape(text, "00:00:"))
        return TwoDigits(&text[0]) * 3600 + TwoDigits(&text[3]) * 60 + ParseReal(text.substr(6));
    // For clocks without leading zeros: "8:5:9" gives 28800 + 300 + 9 = 29109.
    std::string_view parts[3];
    if (SplitFields(text, ':', parts) < 3) return 0;
    return ParseInt(parts[0]) * 3600.0 + ParseInt(parts[1]) * 60.0 + ParseReal(parts[2]);
}

double ParseIsoTime(const CDString& stored) {
    const std::string_view text = Trimmed(stored.View());
    // Other zones and shapes go to Lee_Temps_GPX. ParseReal stops at the 'Z', so
    // "2024-03-05T08:05:09Z" gives 1709596800 + 29109 = 1709625909.
    if (HasShape(text, "0000-00-00T00:00:00") && text.back() == 'Z') {
        const int year = TwoDigits(&text[0]) * 100 + TwoDigits(&text[2]);
        const int month = TwoDigits(&text[5]), day = TwoDigits(&text[8]);
        if (year < 1900 || month < 1 || month > 12 || day < 1 || day > 31) return 0;
        return StartOfDay(year, month, day) + ParseClock(text.substr(11));
    }
    TTemps time;
    return Lee_Temps_GPX(DString(text.data(), int(text.size())), time) ? time.Segs1970() : 0;
}

std::string_view Trimmed(std::string_view text) {
    while (!text.empty() && IsBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && IsBlank(text.back())) text.remove_suffix(1);
    return text;
}

std::string_view From(std::string_view text, size_t start, size_t count) {
    // substr throws when the start lies beyond the end; at the end it gives an empty view.
    return text.substr(std::min(start, text.size()), count);
}

size_t SplitAtBlanks(std::string_view text, std::span<std::string_view> words) {
    const char *at = text.data(), *const end = at + text.size();
    size_t count = 0;
    // Characters are compared as unsigned, since bytes from 128 up may be negative as char and
    // would pass for blanks.
    while (count < words.size()) {
        while (at < end && static_cast<unsigned char>(*at) <= ' ') ++at;
        if (at == end) break;
        const char* const start = at;
        while (at<end&& static_cast<unsigned char>(*at)> ' ') ++at;
        words[count++] = {start, at};
    }
    return count;
}

size_t SplitFields(std::string_view text, char separator, std::span<std::string_view> words) {
    if (text.empty()) return 0;
    size_t count = 0;
    while (count < words.size()) {
        // "a,,b" gives "a", "" and "b", and "a," ends with an empty field. Fields beyond the span
        // are dropped.
        const size_t end = text.find(separator);
        words[count++] = text.substr(0, end);
        if (end == text.npos) break;
        text.remove_prefix(end + 1);
    }
    return count;
}

RecordText& RecordText::Fixed(double number, int decimals) {
    if (!std::isfinite(number)) number = 0;
    const double scaled = std::abs(number) * kPowersOfTen[std::min(decimals, kExactDigits)];
    if (scaled >= kPowersOfTen[kExactDigits] || decimals >= kExactDigits) {
        // Room for the largest double, of 309 digits, with its sign, its point and up to 89
        // decimals.
        char digits[400];
        const auto end =
            std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals).ptr;
        return *this << std::string_view(digits, end);
    }
    char digits[24], *at = std::end(digits);
    // Digits are set from the back: -12.346 with two decimals gives 1235, then "-12.35". What
    // rounds to zero gets no minus sign, so -0.001 becomes "0.00".
    auto rest = uint64_t(scaled + 0.5);
    const bool negative = number < 0 && rest > 0;
    for (int i = 0; i < decimals; i++, rest /= 10) *--at = char('0' + rest % 10);
    if (decimals > 0) *--at = '.';
    do *--at = char('0' + rest % 10);
    while (rest /= 10);
    if (negative) *--at = '-';
    return *this << std::string_view(at, std::end(digits));
}

RecordText& RecordText::Shortest(float number) {
    char digits[64];
    if (!std::isfinite(number)) number = 0;
    return *this << std::string_view(
               digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed).ptr);
}

RecordText& RecordText::Padded(int number, int width) {
    // The sign counts in the width: -5 in 3 gives "-05". A longer number is written whole.
    if (number < 0) text_.push_back('-'), width--;
    char digits[24];
    // Widened first, as the lowest int has no positive counterpart.
    const char* const end = std::to_chars(digits, std::end(digits), std::abs(int64_t{number})).ptr;
    for (auto length = end - digits; length < width; length++) text_.push_back('0');
    return *this << std::string_view(digits, end);
}

RecordText& RecordText::OneLine(std::string_view text) {
    for (const char c : text) text_.push_back(c == '\r' || c == '\n' ? ' ' : c);
    return *this;
}

RecordText& RecordText::Date(const CivilTime& time) {
    constexpr std::string_view kMonths = "JANFEBMARAPRMAYJUNJULAUGSEPOCTNOVDEC";
    // Month 3 starts at 6, "MAR"; a month outside 1 to 12 would miss the table.
    Padded(time.day, 2) << '-' << kMonths.substr(size_t(time.month - 1) * 3, 3) << '-';
    return Padded(time.year % 100, 2);
}

RecordText& RecordText::Clock(const CivilTime& time) {
    Padded(time.hour, 2) << ':';
    Padded(time.minute, 2) << ':';
    return Padded(time.second, 2);
}

RecordText& RecordText::IsoTime(double seconds) {
    const CivilTime time(seconds);
    Padded(time.year, 4) << '-';
    Padded(time.month, 2) << '-';
    Padded(time.day, 2) << 'T';
    Clock(time);
    if (time.millisecond) (*this << '.').Padded(time.millisecond, 3);
    return *this << 'Z';
}

bool RecordText::WriteTo(TFicheroZKV& file) {
    const bool written = file.PonTokenBin(text_.data(), static_cast<long long>(text_.size()));
    // Emptied even when the write fails, so the same text can't be sent again.
    text_.clear();
    return written;
}
