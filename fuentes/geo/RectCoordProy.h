#pragma once
#include "geo/Proyeccion.h"
#include "geo/RectCoord.h"
#include "geo/RectIGd.h"

// An extent on the ground, and the bounds of what it holds on the plane of a projection.
struct TRectCoordProy {
    TRectCoord rect;
    TProyeccion proyeccion;
    TRectIGd plano;
};
