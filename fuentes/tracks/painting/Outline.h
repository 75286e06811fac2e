#pragma once
#include <vector>

#include "tracks/painting/ScreenTransform.h"

// The vertices that a picture needs of a track: none of what is out of sight, and one line for a run that the
// screen can't tell from one. In a flat view they don't depend on where the window lies.
struct Outline {
    struct Detail {
        int margin = 10;                 // pixels around the area that count as seen
        double thinning = 7;             // points nearer than so many pixels are left out
        double longest_line = INFINITY;  // pixels of a straight run that may become one line
        bool skip_invalid = true;
    };
    struct Vertex {
        int index;           // of its point, or of the one before it
        bool starts;         // no line leads to it
        float fraction = 0;  // of the way to the next point
    };

    // Between two positions.
    Outline(const PointBlock& points, const BoxTree& boxes, const ScreenTransform& view, const Detail& detail,
            double from, double to);

    std::vector<Vertex> vertices;
    std::vector<TPuntoCoord> places;  // one for each
};
