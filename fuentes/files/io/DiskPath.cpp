/*
 * Finds the file on disk that a written name stands for. DiskPath tries the name as it is, then
 * with slashes; what is still missing under the folder from Ret_Path_Exe is matched by
 * WithoutCase, and the rest goes to OriginalSpelling. Both work part by part and keep a part as
 * written when nothing matches.
 */
#include "files/io/DiskPath.h"

#include <sys/stat.h>
#include <unistd.h>
#include <algorithm>
#include <filesystem>

#include "base/TCodePageHelper.h"
#include "base/TStringNomFitx.h"

namespace fs = std::filesystem;

// The path with each part spelt as on the disk, or as it came.
static std::string WithoutCase(const std::string& folder, const std::string& rest) {
    std::string path = folder;
    size_t i = 0;
    while (i < rest.size()) {
        const size_t end = std::min(rest.find('/', i), rest.size());
        const std::string part = rest.substr(i, end - i);
        i = end + 1;
        if (part.empty()) continue;
        std::string found = part;
        std::error_code ec;
        // The folder is searched only when the part isn't there as spelt; one that can't be read
        // leaves the part unchanged.
        if (!fs::exists(path + part, ec)) {
            for (fs::directory_iterator it(path, ec), last; !ec && it != last; it.increment(ec)) {
                const std::string name = it->path().filename();
                if (Dstrcmpi(name.c_str(), part.c_str()) == 0) found = name;
            }
        }
        path += found;
        // Puts back the slash that followed the part: in "a/b", `i` is 2 after "a", but 4, past
        // the size of 3, after "b".
        if (i <= rest.size()) path += '/';
    }
    return path;
}

static bool Exists(const std::string& path) {
    struct stat st;
    return lstat(path.c_str(), &st) == 0;
}

std::string OriginalSpelling(const std::string& path) {
    constexpr int kUtf8 = 65001, kEightBit = 1252;
    const auto isAscii = [](std::string_view text) {
        return std::ranges::none_of(text, [](char c) { return c & 0x80; });
    };
    if (isAscii(path) || Exists(path)) return path;
    std::string found;
    for (size_t i = 0; i < path.size();) {
        const size_t end = std::min(path.find('/', i), path.size());
        std::string part = path.substr(i, end - i), original;
        // `found` holds the parts already settled, so each one is tested in the folder really
        // reached, and converted only if that leads to something.
        if (!isAscii(part) && !Exists(found + part) &&
            TCodePageHelper::Convierte(part, kUtf8, kEightBit, original) && Exists(found + original))
            part = original;
        found += part;
        if (end < path.size()) found += '/';
        i = end + 1;
    }
    return found;
}

std::string DiskPath(const TStringNomFitx& name) {
    std::string path = name.c_str();
    struct stat st;
    if (path.empty() || lstat(path.c_str(), &st) == 0) return path;
    std::replace(path.begin(), path.end(), '\\', '/');
    std::string data = TStringNomFitx::Ret_Path_Exe().c_str();
    if (!data.empty() && data.back() != '/') data += '/';
    // A bare "/" is left out, or every absolute path would be matched without case.
    if (data.size() > 1 && path.starts_with(data) && lstat(path.c_str(), &st) != 0)
        return WithoutCase(data, path.substr(data.size()));
    return OriginalSpelling(path);
}

bool IsReadOnly(const char* path) {
    struct stat st;
    if (stat(path, &st) != 0) return false;
    // The bits are looked at first because access lets root write whatever they say.
    return (st.st_mode & 0222) == 0 || access(path, W_OK) != 0;
}
