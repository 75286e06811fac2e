#pragma once
#include "base/DString.h"
#include "base/Vectors.h"
#include "geo/plane/TPointIG.h"
#include "geo/plane/TRectIG.h"

class IDCcoord;

// The labels of a grid: one wherever a line crosses a frame inside the view, drawn together at the end.
class TGestorTags {
public:
    // `sample`: the longest label to be expected.
    TGestorTags(const TRectIG& frame, const char* sample, IDCcoord& dc);

    void Anyade(const TPointIG* points, int count, const char* text);
    void Pinta(IDCcoord& dc);  // nothing when there are too many to be read
    // How far apart the lines of a grid must be at least, so that there are not too many.
    static double LeastRoom(const TRectIG& frame);

private:
    struct TLabelsTag {
        int x, y;
        DString text;
    };
    static void SetFont(IDCcoord& dc);
    void Anyade_Lado_Hor(const TPointIG* points, int count, const char* text, int y);
    void Anyade_Lado_Vert(const TPointIG* points, int count, const char* text, int x);

    TRectIG frame_;
    int half_width_ = 0, half_height_ = 0;
    VectorP<TLabelsTag> labels_{100, 100};
};
