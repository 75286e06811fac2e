#pragma once
#include <initializer_list>

#include "geo/colours/TColorIG.h"
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIG.h"

class IDC;
class TDibIGrasterizable;
struct _cairo;

// Shapes with smooth edges at fractions of a pixel, for painted controls.
//
// They go into the picture that a context is painting in software, in its units and within the clip that it
// has at the start; the context's own drawing may come in between.
class SmoothShapes {
public:
    explicit SmoothShapes(IDC& dc);
    ~SmoothShapes();
    SmoothShapes(const SmoothShapes&) = delete;
    SmoothShapes& operator=(const SmoothShapes&) = delete;

    void Line(const vector2D& from, const vector2D& to, TColorIG colour, double width = 1);
    void Ring(const vector2D& centre, double radius, TColorIG colour, double width = 1);
    void Disc(const vector2D& centre, double radius, TColorIG colour);
    void Polygon(std::initializer_list<vector2D> corners, TColorIG colour);
    void RoundedBox(const TRectIG& box, double radius, TColorIG fill, TColorIG border);  // all inside the box
    void Picture(TDibIGrasterizable& picture, const TRectIG& box, bool smooth);  // stretched, and opaque

private:
    void Stroke(TColorIG colour, double width);
    void Fill(TColorIG colour);

    _cairo* cairo_;
};

TColorIG Blend(TColorIG ground, TColorIG ink, float shareOfInk);
