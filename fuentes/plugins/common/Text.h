#pragma once
#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Takes texts apart without copying them, and needs no library. No locale counts; letter case is ASCII's.
namespace text {

inline std::string_view Trim(std::string_view t) {
    while (!t.empty() && (t.front() == ' ' || t.front() == '\t')) t.remove_prefix(1);
    while (!t.empty() && (t.back() == ' ' || t.back() == '\t')) t.remove_suffix(1);
    return t;
}

inline std::string_view Before(std::string_view t, char end) { return t.substr(0, t.find(end)); }

// "" without the marker.
inline std::string_view After(std::string_view t, std::string_view marker) {
    const size_t at = t.find(marker);
    return at == t.npos ? std::string_view() : t.substr(at + marker.size());
}

// A run of separators counts as one.
inline void Split(std::string_view t, char separator, std::vector<std::string_view>& words) {
    words.clear();
    while (!t.empty()) {
        const std::string_view word = Before(t, separator);
        if (!word.empty()) words.push_back(word);
        t.remove_prefix(std::min(word.size() + 1, t.size()));
    }
}

inline std::vector<std::string_view> Split(std::string_view t, char separator) {
    std::vector<std::string_view> words;
    Split(t, separator, words);
    return words;
}

// The lines that aren't blank, trimmed. Between double quotes no line ends.
inline std::vector<std::string_view> Lines(std::string_view t) {
    std::vector<std::string_view> lines;
    bool quoted = false;
    for (size_t start = 0, i = 0; i <= t.size(); i++) {
        if (i < t.size() && t[i] == '"') quoted = !quoted;
        if (i < t.size() && (quoted || (t[i] != '\r' && t[i] != '\n'))) continue;
        if (const std::string_view line = Trim(t.substr(start, i - start)); !line.empty())
            lines.push_back(line);
        start = i + 1;
    }
    return lines;
}

inline char Capital(char c) { return c >= 'a' && c <= 'z' ? char(c - 'a' + 'A') : c; }

inline std::string Capitals(std::string_view t) {
    std::string capitals(t);
    std::ranges::transform(capitals, capitals.begin(), Capital);
    return capitals;
}

inline bool StartsInAnyCase(std::string_view t, std::string_view start) {
    return std::ranges::equal(t.substr(0, start.size()), start, {}, Capital, Capital);
}

inline std::string Replaced(std::string t, std::string_view what, std::string_view by) {
    for (size_t i = 0; (i = t.find(what, i)) != t.npos; i += by.size()) t.replace(i, what.size(), by);
    return t;
}

inline std::string WithFinalSlash(std::string t) { return t.empty() || t.ends_with('/') ? t : t + '/'; }

// The number that a text begins with; 0 when there is none, or none that the type holds.
template <class T, class... Base>
T Leading(std::string_view t, Base... base) {
    while (!t.empty() && (t.front() == ' ' || t.front() == '\t' || t.front() == '+')) t.remove_prefix(1);
    T number = 0;
    std::from_chars(t.data(), t.data() + t.size(), number, base...);
    return number;
}

inline int Integer(std::string_view t) { return Leading<int>(t); }

inline double Decimal(std::string_view t) {
    const double number = Leading<double>(t);
    return std::isfinite(number) ? number : 0;
}

// With or without "0x".
inline int Hexadecimal(std::string_view t) {
    t = Trim(t);
    return int(Leading<uint32_t>(StartsInAnyCase(t, "0x") ? t.substr(2) : t, 16));
}

inline std::string Fixed(double number, int decimals) {
    char digits[400];
    return {digits, std::to_chars(digits, std::end(digits), number, std::chars_format::fixed, decimals).ptr};
}

// With zeros in front, up to `width` digits.
inline std::string Padded(unsigned number, size_t width, int base = 10) {
    char digits[32];
    const std::string plain(digits, std::to_chars(digits, std::end(digits), number, base).ptr);
    return std::string(width - std::min(width, plain.size()), '0') + plain;
}

}  // namespace text
