/*
 * Puts the decimal mark of the language into figures, and takes the marks between thousands out of
 * them. A flag for each thread, which FiguresForPrograms sets while it lives, makes the mark a
 * point.
 */
#include "base/DecimalMark.h"

#include <algorithm>

static thread_local bool forPrograms = false;

// An inner scope with false doesn't lift an outer one, and each puts back what it found, so they
// must end in reverse order.
FiguresForPrograms::FiguresForPrograms(bool really) : before_(forPrograms) { forPrograms |= really; }
FiguresForPrograms::~FiguresForPrograms() { forPrograms = before_; }
bool FiguresForPrograms::Wanted() { return forPrograms; }

char DecimalMark() { return forPrograms || !MarkOfLanguage ? '.' : MarkOfLanguage(); }

DString WithDecimalMark(DString text) {
    const char mark = DecimalMark();
    const CDString& read = text;
    for (int i = 1, end = text.strlen() - 1; mark != '.' && i < end; i++)
        if (read[i] == '.' && Disdigit(read[i - 1]) && Disdigit(read[i + 1])) text[i] = mark;
    return text;
}

// Of a mark as it stands between thousands: a blank, a point, or a quote; 0: `text` begins with none.
static size_t GroupMarkLength(std::string_view text) {
    for (const std::string_view mark : {" ", ",", ".", "'", "\u00A0", "\u202F", "\u2019"})
        if (text.starts_with(mark)) return mark.size();
    return 0;
}

std::string WithoutGroups(std::string_view value, char decimal, size_t mostThousands) {
    // A number that begins with 0, such as "0.125", has no thousands.
    if (value.substr(std::min(value.find_first_of("0123456789"), value.size())).starts_with('0'))
        return std::string(value);
    const auto digitsAt = [&](size_t i) {
        return std::min(value.find_first_not_of("0123456789", i), value.size()) - i;
    };
    const size_t first = value.find_first_of(",."), last = value.find_last_of(",.");
    // In "2.962,06" the last mark, the comma, is the decimal one. In "1.234.567" the point comes
    // twice, so it groups and the comma would be decimal.
    if (first != last) decimal = value[first] != value[last] ? value[last] : value[last] == ',' ? '.' : ',';
    std::string number;
    for (size_t i = 0, group = 0; i < value.size(); i++) {
        const bool isDigit = value[i] >= '0' && value[i] <= '9';
        const size_t mark =
            !isDigit && group && group <= mostThousands ? GroupMarkLength(value.substr(i)) : 0;
        const bool mayGroup = decimal ? value[i] != decimal : value[i] != ',' && value[i] != '.';
        group = isDigit ? group + 1 : 0;
        // Only a mark before exactly three digits goes: "1,5" and "1,2345" stay whole. The loop's
        // own step passes the mark's last byte.
        if (mark && mayGroup && digitsAt(i + mark) == kGroupOfThousands)
            i += mark - 1;
        else
            number += value[i];
    }
    return number;
}
