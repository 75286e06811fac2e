#pragma once
#include <string>
#include <string_view>
#include <vector>

// Puts Arabic and Hebrew into the form in which they are drawn, letter after letter from the left.

// Arabic letters take the form that their neighbours ask for. Lam and alef at the start of a word become one;
// the text keeps its length with spaces at its end, and the answer is how many.
int ArabizeText(std::u16string& text);
bool ArabizeIsFromTheSet1(char16_t c);  // joins the letter after it
bool ArabizeIsFromTheSet2(char16_t c);  // only joins the letter before it

// A line in the order in which it is drawn, from the left. Hebrew and Arabic run from right to left with the
// signs and numbers between and behind their words, and brackets there turn round; so does the whole line,
// but for other words, when it is `leftwards`.
struct TShownCharacter {
    int source;  // where it stands in the text
    char32_t character;
};
std::vector<TShownCharacter> HebrewizeText(std::u32string_view text, bool leftwards);

// A whole name, letter after letter in that form and order, for who places each letter himself.
std::u16string ShownLetters(std::u16string text);
