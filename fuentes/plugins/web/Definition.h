#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

inline constexpr std::string_view kImpSection = "[IMP]", kDemSection = "[DEM_DATA]";

// The text file that describes a web map: lines KEY=VALUE, then perhaps a section line and the calibration.
// Keys are asked for in capitals; the last of equal ones counts.
class Definition {
public:
    // `sectionLine` may be empty, for a definition without a calibration.
    bool Read(const std::string& path, std::string_view sectionLine, std::string& error);

    std::string Text(const char* key, const char* standard = "") const;
    int Integer(const char* key, int standard = 0) const;
    double Decimal(const char* key, double standard = 0) const;

    // A mandatory key is missing, and no section excuses it.
    bool Lacks(const char* key) const { return !hasSection_ && Text(key).empty(); }

private:
    std::map<std::string, std::string> values_;
    bool hasSection_ = false;
};

// What follows the section line; nothing without that line.
std::optional<std::string> EmbeddedCalibration(const std::string& path, std::string_view sectionLine);
