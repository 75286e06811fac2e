#pragma once
#include "geo/math/Vector3D.h"
#include "geo/plane/TPointIG.h"

// Lines and polygons that cross the horizon of a tilted view.
//
// The pixel of a point behind the viewer is meaningless, but it still lies on the line to its
// neighbours: so it is moved along that line to a limit row, usually the bottom of the screen.

void ClipaLineaPerspectiva(TPointIG& moved, const TPointIG& fixed, int row);

// A segment between two points (x, y, w), not yet divided by w, to pixels. False when it lies
// behind the viewer as a whole. flat: the view isn't tilted, w doesn't count.
bool ClipSegmentW(const vector3D& a, const vector3D& b, bool flat, int bottomRow, TPointIG& outA,
                  TPointIG& outB);

// A polyline or polygon with a flag for each point: 1 in front, 0 to be moved to the row. A corner
// of a polygon that becomes two points needs room for one more in both arrays: mayInsert. It is
// used once at most; other such corners become the point half-way.
void ClipPerspectiveYDownW(int& count, int row, bool closed, TPointIG* points, char* flags, bool mayInsert);
