#pragma once
#include <span>
#include <vector>

#include "geo/plane/TRectIGd.h"

// Long lines and rings, cut at the sides of a window or of a map cell before they are drawn or stored.
//
// Most lie wholly on one side of the border, which is found first. Points on the border are inside.
// For polygons with holes, and where pieces have to come apart, see Tgpc_polygon.h.

struct ClippedStretches {
    std::vector<vector2D> puntos;  // of all pieces, one behind the other
    std::vector<size_t> finales;   // where each piece ends
};

// Appends the pieces of a line that lie inside.
void ClipToWindow(std::span<const vector2D> line, const TRectIGd& window, ClippedStretches& stretches);

// What a filled ring covers inside, as one ring that may run along the border. Empty: nothing. The first
// point isn't repeated at the end.
void ClipRing(std::span<const vector2D> ring, const TRectIGd& window, std::vector<vector2D>& inside);
