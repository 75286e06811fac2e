#pragma once
#include "geo/math/Vector2D.h"
#include "geo/plane/TRectIG.h"

// Rectangles of doubles on the map plane, and what a rectangle becomes when turned.
//
// TRectIGd, y growing upwards: left is the smallest x, top the largest y.
// Files and the script rely on the order of its fields.
struct TRectIGd {
    double left = 0, right = 0, top = 0, bottom = 0;

    constexpr TRectIGd() = default;
    constexpr TRectIGd(double left, double right, double top, double bottom)
        : left(left), right(right), top(top), bottom(bottom) {}
    constexpr TRectIGd(const vector2D& a, const vector2D& b)  // any two opposite corners
        : left(min_i(a.x, b.x)), right(max_i(a.x, b.x)), top(max_i(a.y, b.y)), bottom(min_i(a.y, b.y)) {}
    constexpr TRectIGd(const vector2D& bottomLeft, const TSizeIGd& size)
        : left(bottomLeft.x),
          right(bottomLeft.x + size.cx),
          top(bottomLeft.y + size.cy),
          bottom(bottomLeft.y) {}
    constexpr bool operator==(const TRectIGd&) const = default;

    constexpr double Ancho() const { return right - left; }
    constexpr double Alto() const { return top - bottom; }
    constexpr vector2D Centro() const { return {(left + right) / 2, (top + bottom) / 2}; }

    void Normalizate();
    void Inflate(double dx, double dy);
    void MultiplicatePor(double k);

    // Grow to hold a point or a rectangle too. What the rectangle held before always
    // counts: start from a first point, not from a new rectangle.
    void Crece_Incluyendo(double x, double y);
    void Crece_Incluyendo(const TRectIGd& r);
    void Incrementa(const TRectIGd& r) { Crece_Incluyendo(r); }

    // Edges are inside for a point in doubles, outside for one in floats.
    constexpr bool Contains(const vector2D& p) const {
        return left <= p.x && p.x <= right && bottom <= p.y && p.y <= top;
    }
    constexpr bool Contains(const vector2Df& p) const {
        return left < p.x && p.x < right && bottom < p.y && p.y < top;
    }
    bool Touches(const TRectIGd& r) const;

    // How many sides the segment ab crosses, corners not counted. The first crossing in the
    // order top, bottom, left, right goes to out1, the last other one to out2.
    int CalcInterseccion(const vector2D& a, const vector2D& b, vector2D& out1, vector2D& out2) const;

    // Its four corners: bottom left, bottom right, top right, top left.
    void Exporta_Perimetro(vector2D* corners) const;
};

bool Interseccion_Rect(const TRectIGd& a, const TRectIGd& b, TRectIGd& out);

// The rectangle of things kept in floats.
struct TRectIGf : TRectIGd {
    using TRectIGd::TRectIGd;
};

// y growing downwards: top is the smallest y.
struct TRectIGd_ydown {
    double left = 0, right = 0, top = 0, bottom = 0;

    void Crece_Incluyendo(const vector2D& p);
    void Rect_Excrito(TRectIG& out) const;  // the same edges in whole numbers
};

// A quadrilateral: its corners in order around it.
struct TRect4d {
    vector2D corner[4];

    void Importa(const TRectIG& r);  // left top, right top, right bottom, left bottom
    void Set_Extremos(const vector2D& a, const vector2D& b);  // opposite corners

    void Rect_Excrito(TRectIG& out) const;  // the rectangle around it
    void Rect_Excrito(TRectIGd& out) const;
    void Rect_Inscrito(TRectIG& out) const { Rect_Excrito(out); }
    void Rect_Medio(TRectIG& out) const;  // centred, with its area and the proportions of the one around it
    double Area() const;                  // the sign tells the turning sense of the corners
};
