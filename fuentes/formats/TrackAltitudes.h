#pragma once

#include <string_view>

#include "tracks/TPuntVol.h"

// Altitudes of track points on their way into files and devices.

inline constexpr float kMissingAltitude = -9999;

inline bool IsAltitude(float metres) { return metres > -999; }

// False of what some files have for none, such as "NaN", and of a heading.
inline bool HasDigits(std::string_view text) { return text.find_first_of("0123456789") != text.npos; }

// A point's altitude on its way out. What its recorder marked invalid, and so counts nowhere, is none: files
// without such a mark would make a real one of it.
float StoredAltitude(const TPuntVol& point, AltitudeSource source = ChosenAltitudeSource());
// ... where a format has no word for none: between those of its neighbours, as graphs show it. None only in a
// track without any.
float FilledAltitude(const TPuntVol& point, AltitudeSource source = ChosenAltitudeSource());
