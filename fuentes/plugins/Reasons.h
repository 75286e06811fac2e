#pragma once

// Why a plug-in refuses a file, where its user can do something about it. Other hosts show these texts as
// they are; the program has each in its own languages (mapindex/host/Channels.cpp).
namespace reason {

inline constexpr const char* kNoGeoreference =
    "The TIF map you are trying to open has not geographic information in it. Try the Import Map option."
    "If this also fails, you will have to calibrate it manually to be able to open it.";
inline constexpr const char* kTurnedByMatrix =
    "The GeoTIFF is placed by a matrix, as turned images are, and these can't be read.";
inline constexpr const char* kTooFewPoints = "The GeoTIFF tells the place of a single point, but no scale.";

}  // namespace reason
