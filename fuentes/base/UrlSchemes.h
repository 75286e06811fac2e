#pragma once
#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>

// "https://…", "file:/…" or "mailto:…". A server with its port has none, nor has a path on a drive.
inline bool HasScheme(std::string_view address) {
    const std::string_view name = address.substr(0, address.find(':'));
    const auto fits = [](unsigned char c) { return std::isalnum(c) || c == '+' || c == '-' || c == '.'; };
    if (name.size() < 2 || name.size() == address.size() || !std::ranges::all_of(name, fits)) return false;
    return name == "mailto" || address.substr(name.size() + 1).starts_with('/');
}

// "page.html", "photos/hut.jpg" or "../hut.pdf": a file that lies beside the one that names it. "example.org"
// and "localhost:8080" are hosts, and so is what comes before another "/" and has a dot.
inline bool IsFileReference(std::string_view address) {
    constexpr std::string_view kEndings[] = {
        "htm", "html", "xhtml", "pdf", "txt", "doc", "docx", "odt", "rtf", "jpg", "jpeg", "png", "gif",
        "bmp", "svg",  "webp",  "tif", "mp3", "wav", "ogg",  "mp4", "avi", "mpg", "gpx",  "kml", "vgs"};
    if (address.starts_with("./") || address.starts_with("../")) return true;
    const std::string_view path = address.substr(0, address.find_first_of("?#")),
                           first = path.substr(0, path.find_first_of("/\\"));
    std::string ending(path.substr(path.rfind('.') + 1));
    std::ranges::transform(ending, ending.begin(), [](unsigned char c) { return std::tolower(c); });
    return !path.starts_with('/') && path.find(':') == path.npos && path.find('.') != path.npos &&
           (first.size() == path.size() || (first.find('.') == first.npos && first != "localhost")) &&
           std::ranges::find(kEndings, ending) != std::end(kEndings);
}

// Lets the desktop start a program for the addresses of a scheme ("varnoinstallwizard"), which get its first
// argument. The program stays out of the menus. Does nothing when it is so already; false: it can't be
// written.
bool RegisterUrlScheme(const char* scheme, const char* program);
