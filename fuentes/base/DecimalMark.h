#pragma once
#include "base/DString.h"

// Figures that a person reads have the decimal mark of the language in use: "4,2 km" in Spanish.
//
// Files, scripts, commands, web requests, coordinates and versions keep the point. What a person types is
// read with either one: `Datof(text, true)`.
char DecimalMark();

DString WithDecimalMark(DString text);  // in place of each point between two digits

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
