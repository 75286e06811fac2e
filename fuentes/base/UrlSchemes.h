#pragma once
#include <algorithm>
#include <cctype>
#include <string_view>

// "https://…", "file:/…" or "mailto:…". A server with its port has none, nor has a path on a drive.
inline bool HasScheme(std::string_view address) {
    const std::string_view name = address.substr(0, address.find(':'));
    const auto fits = [](unsigned char c) { return std::isalnum(c) || c == '+' || c == '-' || c == '.'; };
    if (name.size() < 2 || name.size() == address.size() || !std::ranges::all_of(name, fits)) return false;
    return name == "mailto" || address.substr(name.size() + 1).starts_with('/');
}

// Lets the desktop start a program for the addresses of a scheme ("varnoinstallwizard"), which get its first
// argument. The program stays out of the menus. Does nothing when it is so already; false: it can't be
// written.
bool RegisterUrlScheme(const char* scheme, const char* program);
