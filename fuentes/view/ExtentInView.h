#pragma once
#include <span>

#include "geo/positions/TRectCoord.h"

class TElementoGPS;

// The box that shows all of these; empty: none has a place. What lies together on both sides of the 180th
// meridian has one that goes on beyond 180 degrees, not round the world.
TRectCoord ExtentInView(std::span<TElementoGPS* const> elements);
inline TRectCoord ExtentInView(TElementoGPS& e) {
    TElementoGPS* const one[] = {&e};
    return ExtentInView(one);
}
