#pragma once
#include <bitset>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "base/DString.h"

// Names as searches compare them. All texts here are bytes in the index's code page.
namespace addressindex {

// In capitals and without accents, as keys are stored.
std::string Normalised(std::string_view text, int codepage);
// The same for comparing two texts: "ß" is "SS", as many people write it.
void AppendFolded(std::string& out, std::string_view text, int codepage);
std::string Folded(std::string_view text, int codepage);
// Of a folded text: "SCHUETT", as people write who lack the key for "Schütt", is "SCHUTT".
std::string WithoutUmlautE(std::string_view folded);
// Of a folded text: "P.ZZA" or "B-DUL", which lack letters in the middle, are "PZZA" and "BDUL".
std::string WithoutGaps(std::string_view folded);
// Of a folded text: "RUA DE D. JOAO IV" may be "Rua Dom João IV" on the map.
std::string WithoutParticles(std::string_view folded);
std::string SharpS(int codepage);  // "ß" in stored keys; empty: the code page lacks it
// The stored keys that a normalised text may stand for: itself, and those with "ß" or "SS" in each place.
std::vector<std::string> SpellingsOf(const std::string& normalised, int codepage);

// Its words, cut at blanks, apostrophes and brackets, and joined by single blanks. A name is found by this
// text, and by what follows each blank in it.
std::string KeyWords(std::string_view normalised);
// The same of what is being typed: a blank at the end stays.
std::string TypedWords(std::string_view normalised);
template <class Visit>
void ForEachKey(std::string_view words, Visit visit) {
    for (size_t start = 0; start < words.size();
         start = std::min(words.find_first_of(" -", start), words.size()) + 1)
        visit(words.substr(start));
}

// Takes the first word off the text. Empty: there is none.
std::string_view TakeWord(std::string_view& text);
// What follows in a name when each typed word begins one of its words, in order; both texts are folded. It
// may join words or part them: "WIENERSTR" is "WIENER STRASSE". By letters one will do, and the short ones
// may be abbreviations.
std::optional<std::string_view> AfterWords(std::string_view name, std::string_view typed, bool byLetters,
                                           int codepage);

// Whether a name goes on behind the word in which this rest of it begins: "ET NORTH", not "ET".
bool HasMoreWords(std::string_view rest);

inline DString InPage(std::string_view text, int codepage) {
    return DString(text.data(), int(text.size()), codepage);
}

// The characters that may follow what was typed, for a keyboard that offers only useful keys.
class NextCharacters {
public:
    explicit NextCharacters(int codepage) : codepage_(codepage) {}

    void AddFirstOf(std::string_view text);  // which isn't empty
    void AddAll(DString text);
    DString Text() const;  // each once, in order

private:
    int codepage_;
    std::bitset<128> ascii_;
    std::set<std::string, std::less<>> others_;
};

}  // namespace addressindex
