#pragma once
#include <array>
#include <map>

#include "tools/PackData/PackData.h"

// The texts of data/idioma, and the check that each one that somebody names is there.
//
// A text is named by its section and number: `PtrIdiomaDef->Menu[12]`, `TIdiomaDefGPS::Menu(12)`, `T("Menu",
// 12)`, or "{H12}" where a text may stand. What it says must be seen there: its first words, at least, stand
// in quotes in a comment on that line, elsewhere in the statement, or just above it.

struct Text {
    Path file;
    int line = 0;
    std::vector<std::string> byLanguage;  // English first; "" where one is missing
};

using Texts = std::array<std::map<int, Text>, 26>;  // by the section's letter, then by number

void CheckTextsOfSource(Packing& p, const Texts& all, const Path& file);  // .h, .cpp, .def
// .vxml: menus, options, properties
void CheckTextsOfDescription(Packing& p, const Texts& all, const Path& file);
void CheckTextsOfData(Packing& p, const Texts& all, const Path& file);  // any other, without comments
