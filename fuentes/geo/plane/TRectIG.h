#pragma once
#include "geo/plane/TPointIG.h"

struct TRectIGd;

// A rectangle in pixels, y growing downwards.
//
// All four edges count as inside, so a rectangle without width or height still
// holds points. Edges that leave the range of int stay at its end.
struct TRectIG {
    int left = 0, top = 0, right = 0, bottom = 0;

    constexpr TRectIG() = default;
    constexpr TRectIG(int left, int top, int right, int bottom)
        : left(left), top(top), right(right), bottom(bottom) {}
    constexpr TRectIG(const TPointIG& a, const TPointIG& b)  // any two opposite corners
        : left(min_i(a.x, b.x)), top(min_i(a.y, b.y)), right(max_i(a.x, b.x)), bottom(max_i(a.y, b.y)) {}
    constexpr TRectIG(const TPointIG& corner, const TSizeIG& size)
        : left(corner.x),
          top(corner.y),
          right(SaturateInt(int64_t{corner.x} + size.cx)),
          bottom(SaturateInt(int64_t{corner.y} + size.cy)) {}
    explicit TRectIG(const TRectIGd& r);

    // From the toolkit's rectangle: x, y, width, height.
    template <class Toolkit>
    requires requires(const Toolkit& r) { r.x + r.y + r.width + r.height; }
    TRectIG& operator=(const Toolkit& r) {
        return *this = TRectIG(TPointIG(r.x, r.y), TSizeIG{r.width, r.height});
    }
    constexpr bool operator==(const TRectIG&) const = default;

    constexpr int Ancho() const { return SaturateInt(int64_t{right} - left); }
    constexpr int Alto() const { return SaturateInt(int64_t{bottom} - top); }
    constexpr TPointIG Centro() const {
        return {int((int64_t{left} + right) / 2), int((int64_t{top} + bottom) / 2)};
    }
    int Area(bool inclusive) const;
    double Aspect() const;  // height / width; 10000 without width

    void Inflate(int dx, int dy);
    void Desplaza(int dx, int dy);
    void Desplaza(const TPointIG& d) { Desplaza(d.x, d.y); }
    TRectIG& operator+=(const TSizeIG& d);
    TRectIG& operator-=(const TSizeIG& d);
    void Normalize();
    void FlipaY(int height);  // as seen in a picture of that height whose y grows the other way
    void MultiplicatePor(double k);

    void Set_Center(const TPointIG& p);
    void SetWidthCenter(int width, int centre);
    void SetHeightCenter(int height, int centre);
    void Resize_Center(int width, int height);
    void Align_Left(const TRectIG& r) { Desplaza(SaturateInt(int64_t{r.left} - left), 0); }
    void Align_Right(const TRectIG& r) { Desplaza(SaturateInt(int64_t{r.right} - right), 0); }
    void Align_Top(const TRectIG& r) { Desplaza(0, SaturateInt(int64_t{r.top} - top)); }
    void Align_Bottom(const TRectIG& r) { Desplaza(0, SaturateInt(int64_t{r.bottom} - bottom)); }

    TRectIG RectCuadradoInscrito() const;  // the largest centred square
    // Splits into a left part a and a right part b at the given fraction of the width.
    void Divide_Rect_V(TRectIG& a, TRectIG& b, double fraction) const;

    void Crece_Incluyendo(const TPointIG& p, bool first);  // first: becomes the point itself
    void Crece_Incluyendo(const TRectIG& r);

    // Grow or shrink one dimension, symmetrically, to the aspect of another rectangle.
    void Crece_Copiando_Aspecto(const TRectIG& model);
    void Reduce_Copiando_Aspecto(const TRectIG& model);
    // Shrinks, never grows, to fit into a size with the same proportions.
    void Reduce_A(int maxWidth, int maxHeight, bool keepCentre);

    bool Touches(const TRectIG& r) const;
    bool TouchesPs(short l, short t, short r, short b) const { return Touches({l, t, r, b}); }
    bool Contains(const TRectIG& r) const;

    void SetMaxSize(const TRectIG& limit);  // limit of either y direction; all 0 when nothing is left
    // 0: nothing in common, all 0 now. 1: r contains it all, nothing changed. 2: cut.
    int ClipWith(const TRectIG& r);
};

// False when they have nothing in common; a shared edge is an intersection.
bool Interseccion_Rect(const TRectIG& a, const TRectIG& b, TRectIG& out);
