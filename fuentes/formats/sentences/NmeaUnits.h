#pragma once

#include <numbers>

// The units and datums that sentences speak in, for the sources of this folder.
namespace nmea {

inline constexpr double kMsPerKnot = 0.5148111111111111;  // the program's knot, as in TUnidades
inline constexpr double kKmhPerMs = 3.6;
inline constexpr double kMsPerMph = 0.44704;
inline constexpr double kRadiansPerDegree = std::numbers::pi / 180;
inline constexpr double kZeroCelsius = 273.15;
inline constexpr int kWgs84 = 0, kInternalDatum = -1;
inline constexpr float kNoAltitude = -9999;

inline double Metres(double value, const char* unit) { return (*unit | ' ') == 'f' ? value * 0.3048 : value; }

// A year's last two digits. Before they know the date, receivers send the first day of GPS time, in 1980, or
// one of 1999; a track without a date is sent as one of 1970.
inline int FullYear(int digits) {
    constexpr int kEpochYear = 70;
    return digits + (digits < kEpochYear ? 2000 : 1900);
}

}  // namespace nmea
