#pragma once
#include <string>

// Puts Arabic and Hebrew into the form in which they are drawn, letter after letter from the left.

// Arabic letters take the form that their neighbours ask for. Lam and alef at the start of a word become one;
// the text keeps its length with spaces at its end, and the answer is how many.
int ArabizeText(std::u16string& text);
bool ArabizeIsFromTheSet1(char16_t c);  // joins the letter after it
bool ArabizeIsFromTheSet2(char16_t c);  // only joins the letter before it

// Turns Hebrew words, with the spaces between and behind them, round.
void HebrewizeText(std::u16string& text);
// Turns Arabic words round, with the spaces between them; they have their forms by now.
void TurnArabicWords(std::u16string& text);
