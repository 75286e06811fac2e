#pragma once
#include "geo/clipping/PolygonClip.h"
#include "vectormaps/cell/TDibVect.h"

// Polygons as a cell can store them: each one ring of at most 2,047 points.
//
// A hole is joined to the ring around it by a way there and back, and a polygon with too many points is cut
// in two. Both kinds of edges are marked as TDibVect::IsCutEdge reads them.

// `rings` lie within the cell, and their holes are flagged and run the other way round.
std::vector<std::vector<GridPoint>> GridPolygons(const gpc_polygon& rings, const TDibVect& cell);

TRectIGd BoxOf(std::span<const vector2D> points);  // of one at least
TRectIGd BoxOf(const gpc_polygon& rings);
gpc_polygon PartInside(const gpc_polygon& rings, const TRectIGd& rect);
