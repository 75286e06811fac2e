#pragma once
#include <algorithm>
#include <functional>
#include <string>

// Puts Arabic and Hebrew into the form in which they are drawn, letter after letter from the left.

// Arabic letters take the form that their neighbours ask for. Lam and alef at the start of a word become one;
// the text keeps its length with spaces at its end, and the answer is how many.
int ArabizeText(std::u16string& text);
bool ArabizeIsFromTheSet1(char16_t c);  // joins the letter after it
bool ArabizeIsFromTheSet2(char16_t c);  // only joins the letter before it

// Turns Hebrew words round, with the spaces between and behind them. Works on anything that has characters.
template <class Text, class Character = std::identity>
void HebrewizeText(Text&& text, Character character = {}) {
    const auto hebrew = [&](const auto& x) { return char32_t(character(x)) - 0x0590 < 0x70; };
    for (auto i = text.begin(); i != text.end();) {
        i = std::find_if(i, text.end(), hebrew);
        const auto end = std::find_if_not(i, text.end(), [&](const auto& x) {
            return hebrew(x) || character(x) == U' ';
        });
        std::reverse(i, end);
        i = end;
    }
}

// Turns Arabic words round, with the spaces between them. Digits stay as they are.
bool IsArabic(char32_t c);
template <class Text, class Character = std::identity>
void TurnArabicWords(Text&& text, Character character = {}) {
    const auto arabic = [&](const auto& x) { return IsArabic(character(x)); };
    for (auto i = text.begin(); i != text.end();) {
        i = std::find_if(i, text.end(), arabic);
        auto end = i;
        for (auto next = i; next != text.end() && (arabic(*next) || character(*next) == U' '); ++next)
            if (arabic(*next)) end = next + 1;
        std::reverse(i, end);
        i = end;
    }
}
