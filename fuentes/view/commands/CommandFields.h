#pragma once
#include <ranges>
#include <string>
#include <vector>

// A command's parameter that holds several fields. People write "a|b" or "a,b"; scripts join the fields by a
// character that no file name has, so that each arrives whole.

inline constexpr char kFieldSeparator = '\x1f';

inline char SeparatorOf(std::string_view param, char usual) {
    return param.find(kFieldSeparator) == param.npos ? usual : kFieldSeparator;
}

inline std::vector<std::string> CommandFields(std::string_view param, char usual) {
    std::vector<std::string> fields;
    for (const auto field : std::views::split(param, SeparatorOf(param, usual)))
        fields.emplace_back(field.begin(), field.end());
    return fields;
}
