#pragma once
#include "geo/plane/TRectIGd.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TProyeccion.h"

// An extent on the ground, and the bounds of what it holds on the plane of a projection.
struct TRectCoordProy {
    TRectCoord rect;
    TProyeccion proyeccion;
    TRectIGd plain;
};
