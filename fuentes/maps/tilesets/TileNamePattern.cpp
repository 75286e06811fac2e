#include "maps/tilesets/TileNamePattern.h"

#include <charconv>

#include "base/DString.h"

namespace {

constexpr int kMaxWidth = 20;

int Base(char letter) { return letter == 'x' || letter == 'X' ? 16 : 10; }

bool SkipText(std::string_view& name, std::string_view text) {
    if (name.size() < text.size() || (!text.empty() && Dstrncmpi(name.data(), text.data(), int(text.size()))))
        return false;
    name.remove_prefix(text.size());
    return true;
}

}  // namespace

void TileNamePattern::SetPlain(std::string_view name) {
    *this = {};
    texts_[0] = name;
}

bool TileNamePattern::Parse(std::string_view pattern) {
    *this = {};
    size_t count = 0;
    const auto at = [&](size_t i) { return i < pattern.size() ? pattern[i] : '\0'; };
    for (size_t i = 0; i < pattern.size(); i++) {
        if (pattern[i] != '%' || at(++i) == '%') {
            texts_[count] += pattern[i];
            continue;
        }
        if (count == 2) return false;
        Conversion& conversion = conversions_[count++];
        if (at(i) == '0') conversion.padding = '0';
        for (; Disdigit(at(i)) && conversion.width <= kMaxWidth; i++)
            conversion.width = conversion.width * 10 + (at(i) - '0');
        conversion.letter = at(i);
        if (conversion.width > kMaxWidth || !at(i) || !std::strchr("diuxX", at(i))) return false;
    }
    plain_ = false;
    return count == 2;
}

std::string TileNamePattern::Name(long long first, long long second) const {
    std::string name = texts_[0];
    for (size_t i = 0; i < 2 && !plain_; i++) {
        const Conversion& conversion = conversions_[i];
        const long long value = i ? second : first;
        char buffer[24];
        std::string digits(buffer,
                           std::to_chars(buffer, std::end(buffer), value, Base(conversion.letter)).ptr);
        if (conversion.letter == 'X')
            for (char& c : digits) c = char(std::toupper(c));
        if (const int missing = conversion.width - int(digits.size()); missing > 0)
            digits.insert(value < 0 && conversion.padding == '0' ? 1 : 0, size_t(missing),
                          conversion.padding);
        name += digits + texts_[i + 1];
    }
    return name;
}

bool TileNamePattern::ReadNumbers(std::string_view name, int& first, int& second) const {
    const std::string_view start = std::string_view(texts_[0]).substr(texts_[0].rfind('/') + 1);
    if (plain_ || !SkipText(name, start)) return false;
    const auto number = [&](const Conversion& conversion, bool upToWidth, int& value) {
        const size_t length = upToWidth ? std::min(name.size(), size_t(conversion.width)) : name.size();
        const auto [end, problem] =
            std::from_chars(name.data(), name.data() + length, value, Base(conversion.letter));
        name.remove_prefix(size_t(end - name.data()));
        return problem == std::errc();
    };
    return number(conversions_[0], texts_[1].empty(), first) && SkipText(name, texts_[1]) &&
           number(conversions_[1], false, second);
}
