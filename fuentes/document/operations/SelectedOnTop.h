#pragma once

// The selected track or route is painted over the others, so it takes the clicks on its line: as far beside
// it, in pixels.
inline constexpr float kCoveredBySelected = 4;
