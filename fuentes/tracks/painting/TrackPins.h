#pragma once
class IDCcoord;
class TVolGPS;
struct TPointIG;

inline constexpr int kPinReach = 200;  // pixels from a point within which its waypoint may show

// The point whose waypoint stands at the pixel, the topmost one: with its symbol, or else with its texts,
// too. -1: there is none. Main thread only.
int PickPin(TVolGPS& track, IDCcoord& dc, const TPointIG& pixel, bool withTexts);
