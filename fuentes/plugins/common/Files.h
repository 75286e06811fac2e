#pragma once
#include <optional>
#include <string>

// Where a plug-in finds its files and settings. Its copy of the lower floors knows none of the program's
// folders, so it starts from the place of its own file.

std::optional<std::string> ReadWholeFile(const std::string& path, long long limit = -1);
std::string DataFile(const std::string& name);  // in the program's data folder

// A key of the user's "gps.ini", as it stands on the disk now.
struct Setting {
    const char* key;
    const char* standard;
    const char* section = "PlugIns";

    std::string Value() const;
};

inline constexpr Setting kPlugInServer{"Server", "https://www.varnogps.invalid/"};
inline constexpr Setting kSupportSite{"SupportSite", "https://support.varnogps.invalid/"};
inline constexpr Setting kTokenMapServer{"TokenMapServer", "maps.token-service.invalid"};
inline constexpr Setting kTokenServer{"TokenServer", "https://token-service.invalid/"};
inline constexpr Setting kTokenAccessKey{"AccessKey", ""};
