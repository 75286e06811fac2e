#pragma once

class TProyeccion;
struct TRectCoord;
struct TRectIGd;

// The rectangle of a plane around all that one in degrees covers. The sides of the latter may be curved
// there, so that its corners alone don't tell how far it reaches. False: they can't be projected.
bool ProjectedBox(const TRectCoord& rect, const TProyeccion& projection, TRectIGd& box);
