#pragma once

class TElementoGPS;
struct TPuntoCoord;
struct TRectCoord;

// Metres from a place to the nearest of what lies elsewhere; negative: unknown.

double DistanceToArea(const TRectCoord& area, const TPuntoCoord& place);  // 0 within it
// To the line of a track or route or to a waypoint, also of those in a set; of anything else to its area.
double DistanceToElement(TElementoGPS& element, const TPuntoCoord& place);
