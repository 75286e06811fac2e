#pragma once
#include <string>
#include <string_view>

#include "base/DString.h"

// Figures that a person reads have the decimal mark of the language in use: "4,2 km" in Spanish.
//
// Files, scripts, commands, web requests, coordinates and versions keep the point. What a person types is
// read with either one: `Datof(text, true)`.
char DecimalMark();

DString WithDecimalMark(DString text);  // in place of each point between two digits

// Without the marks between thousands: "2.962,06 m" becomes "2962,06 m". `decimal`: the mark before decimals,
// which a number with both marks, or with one twice, tells itself; 0: a single one is it.
// `mostThousands`: digits before a mark; no height has more than two, so that "987.123" has decimals.
constexpr size_t kGroupOfThousands = 3, kThousandsOfHeight = 2;
std::string WithoutGroups(std::string_view number, char decimal, size_t mostThousands = kGroupOfThousands);

// While one lives, programs read what this thread writes.
class FiguresForPrograms {
public:
    explicit FiguresForPrograms(bool really = true);
    ~FiguresForPrograms();
    static bool Wanted();
    FiguresForPrograms(const FiguresForPrograms&) = delete;
    FiguresForPrograms& operator=(const FiguresForPrograms&) = delete;

private:
    const bool before_;
};

inline char (*MarkOfLanguage)() = nullptr;  // the translations fill it in
