#include "geocoding/index/SearchText.h"

#include "base/TCodePageHelper.h"

namespace addressindex {

namespace {
bool IsAscii(char c) { return c >= 0; }
}  // namespace

void AppendNormalised(std::string& out, std::string_view text, int codepage) {
    if (std::ranges::all_of(text, IsAscii)) {
        for (const char c : text) out += c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c;
        return;
    }
    DString letters = InPage(text, codepage);
    letters.A_Mayusculas();
    letters.SimplificaAcentosEnyesEtc();
    letters.A_Mayusculas();
    out += letters.Vista();
}

std::string Normalised(std::string_view text, int codepage) {
    std::string out;
    AppendNormalised(out, text, codepage);
    return out;
}

std::string KeyWords(std::string_view normalised) {
    std::string words;
    bool gap = false;
    for (const char c : normalised) {
        if (c == ' ' || c == '\'' || c == '(' || c == ')') {
            gap = !words.empty();
            continue;
        }
        if (std::exchange(gap, false)) words += ' ';
        words += c;
    }
    return words;
}

std::string TypedWords(std::string_view normalised) {
    std::string words = KeyWords(normalised);
    if (!words.empty() && normalised.ends_with(' ')) words += ' ';
    return words;
}

void NextCharacters::AddFirstOf(std::string_view text) {
    if (IsAscii(text[0])) {
        ascii_[size_t(text[0])] = true;
        return;
    }
    const std::string_view letter =
        text.substr(0, TCodePageHelper::Bytes_Caracter(text.data(), int(text.size()), codepage_));
    if (!others_.contains(letter)) others_.emplace(letter);
}

DString NextCharacters::Text() const {
    std::string all;
    for (size_t c = 1; c < ascii_.size(); c++)
        if (ascii_[c]) all += char(c);
    for (const std::string& letter : others_) all += letter;
    DString text = InPage(all, codepage_);
    text.ExpandeEnyesStrassenEtc();
    return text;
}

}  // namespace addressindex
