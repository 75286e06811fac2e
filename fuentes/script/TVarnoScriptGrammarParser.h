#pragma once
#include "script/TTokenCS.h"

// Turns a script's text into its tree: a block of statements, and behind them the index of its functions.
// Failures throw TXErrorScript. Time and memory grow with the length of the text.
class TVarnoScriptGrammarParser {
public:
    static constexpr int kDeepest = 500;  // brackets and bodies within each other

    static void TokenString(std::string_view text, TTokenCS& root);
    static void Str2Tokens(std::string_view text, TTokenCS& root);  // the flat list
    static void TokenTree(TTokenCS& root);
};
