#pragma once
#include <vector>

#include "geo/colours/TColorIG.h"
#include "geo/plane/TPointIG.h"

class IDCOpenGL;
struct TPenIG;
struct TRectIG;

// Draws a smooth, translucent or fading line as the software does, each pixel once. False: the pen draws it
// better in another way. `window`: in the coordinates of the points.
bool PaintStroke(IDCOpenGL& gl, const TRectIG& window, const TPenIG& pen, const TPointIG* points, int n,
                 bool smooth);

// The strip of triangles that a wide line is made of: mitred where it bends a little, cut off where it bends
// sharply, and with a point at each end unless it is closed.
struct GLLineStrip {
    std::vector<float> xy;          // of each vertex
    std::vector<float> along;       // how far it lies along the line, in pixels
    std::vector<uint32_t> colours;  // when the points have some
    bool closed = false;

    // Points nearer to the last one than a quarter of a great width are left out. False: nothing remains.
    bool Crea(const TPointIG* points, int n, const TColorIG* point_colours, int alpha, int width);
    int Numero() const { return int(along.size()); }
};
