#pragma once
#include "polylines/feature/TPolilineaCoords.h"

// Of one ring, whose last vertex repeats the first.
bool IsClosedArea(const TPolilineaCoords& feature);

// A closed area stays closed.
void RemoveCorners(TPolilineaCoords& feature, int first, int count);
