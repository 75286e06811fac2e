#pragma once
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>
#include <vector>

// Takes the lines of tables apart.
namespace words {

inline std::string Trim(std::string_view t) {
    const size_t first = t.find_first_not_of(' ');
    return first == t.npos ? "" : std::string(t.substr(first, t.find_last_not_of(' ') - first + 1));
}

// The parts come trimmed; empty ones count.
inline std::vector<std::string> Split(std::string_view t, char separator) {
    std::vector<std::string> parts;
    for (size_t end; (end = t.find(separator)) != t.npos; t.remove_prefix(end + 1))
        parts.push_back(Trim(t.substr(0, end)));
    parts.push_back(Trim(t));
    return parts;
}

inline bool Number(const std::string& t, double& v) {
    const auto r = std::from_chars(t.data(), t.data() + t.size(), v);
    return r.ec == std::errc() && r.ptr == t.data() + t.size() && std::isfinite(v);
}

// For names that the program compares without case.
inline std::string Small(std::string t) {
    for (char& c : t)
        if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
    return t;
}

}  // namespace words
