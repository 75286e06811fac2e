#pragma once
#include <vector>

#include "geo/colours/TColorIG.h"
#include "geo/plane/TPointIG.h"

// The strip of triangles that a wide line is made of: mitred where it bends a little, cut off where it bends
// sharply, and with a point at each end unless it is closed.
struct TTiraLineaGL {
    std::vector<float> xy;          // of each vertex
    std::vector<float> along;       // how far it lies along the line, in pixels
    std::vector<uint32_t> colours;  // when the points have some
    bool closed = false;

    // Points nearer to the last one than a quarter of a great width are left out. False: nothing remains.
    bool Crea(const TPointIG* points, int n, const TColorIG* point_colours, int alpha, int width);
    int Numero() const { return int(along.size()); }
};
