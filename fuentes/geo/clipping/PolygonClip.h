#pragma once
#include <vector>

#include "geo/math/Vector2D.h"

// Boolean operations on polygons, by whatever clipping library the system has.
//
// A polygon is any number of closed contours. A point is inside when a ray from it crosses the
// contours an odd number of times, so the flags of the operands' contours aren't read. Results
// don't cross themselves, keep the operands' vertices, and run clockwise (y upwards) around
// outer contours, the other way around holes.
struct gpc_contour {
    std::vector<vector2D> vertex;
    bool hole = false;
};
using gpc_polygon = std::vector<gpc_contour>;
using gpc_tristrip = std::vector<std::vector<vector2D>>;

enum gpc_op { GPC_DIFF, GPC_INT, GPC_XOR, GPC_UNION };

// False, with an empty result, when the operation can't be done. result may be an operand.
bool gpc_polygon_clip(gpc_op op, const gpc_polygon& subject, const gpc_polygon& clip, gpc_polygon& result);

// Triangle strips that cover the polygon.
bool gpc_polygon_to_tristrip(const gpc_polygon& polygon, gpc_tristrip& strips);
