#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/DString.h"

// The texts of `idioma.def` in one language, English where it has none.
//
// The file is UTF-8, or UTF-16 with its mark:
//
//     [Languages]
//     0=English
//     9=العربية|rtl
//     keyboard.9=ابت
//     [H Menu]            the section's letter and name
//     12                  an entry's number, then its text by language
//     0=Open
//     1=Abrir
//
// "\n", "\t" and "\\" stand for line end, tab and backslash; lines that begin with ";" are comments. What was
// read is kept in `idioma.fst` in the application-data folder, for as long as the file stays the same.
struct LanguageTexts {
    struct Language {
        std::string nombre;  // "" when the file doesn't offer it
        std::u16string keyboard;
        bool rightToLeft = false;
    };

    int idioma = 0;
    std::vector<Language> languages;
    std::string bloque;                       // the texts, each with its zero
    std::array<std::vector<int>, 26> places;  // in the block, by section and number; -1: none

    bool Lee(int language, int codepage, DString& error);  // English when that language isn't offered
    const char* Busca(char letter, int n) const;           // null when missing

    // the whole text as a number of an entry or language; -1: it is none
    static int Numero(std::string_view t);

private:
    bool Offer(int n) const {
        return n >= 0 && n < static_cast<int>(languages.size()) && !languages[n].nombre.empty();
    }
    bool ReadCache(const std::string& key);
    void SaveCache(const std::string& key) const;
};

int LanguageNumber(const DString& shortName);  // of "es"; 0, English, when there are no texts in it
