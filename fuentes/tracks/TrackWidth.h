#pragma once

inline constexpr int kWidestTrack =
    100;  // pixels. Files may ask for anything, and wide lines take their time
