#pragma once

// pixels. Files may ask for anything, and wide lines take their time
inline constexpr int kWidestTrack = 100;
