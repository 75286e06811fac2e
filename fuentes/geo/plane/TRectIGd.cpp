/*
 * Edge arithmetic for rectangles whose y grows upwards or downwards, and for quadrilaterals.
 * Growing, clipping and touching come down to comparing edges, so they count on left <= right and,
 * for TRectIGd, bottom <= top; Normalizate restores that order. A turned rectangle is kept as four
 * corners in TRect4d, and Rect_Excrito and Rect_Medio bring it back to an upright one.
 */
#include "geo/plane/TRectIGd.h"

#include <cmath>
#include <utility>

#include "geo/plane/Segments.h"

void TRectIGd::Normalizate() {
    // Afterwards Ancho and Alto are not negative. top is the larger y here, so the test for it
    // runs the other way round.
    if (left > right) std::swap(left, right);
    if (top < bottom) std::swap(top, bottom);
}

void TRectIGd::Inflate(double dx, double dy) {
    // Negative amounts shrink, and nothing stops the edges from passing each other.
    left -= dx;
    right += dx;
    bottom -= dy;
    top += dy;
}

void TRectIGd::MultiplicatePor(double k) {
    // Scales about the origin, not the centre, so the rectangle moves too. A negative k reverses
    // the order of the edges.
    left *= k;
    right *= k;
    top *= k;
    bottom *= k;
}

void TRectIGd::Crece_Incluyendo(double x, double y) {
    left = min_i(left, x);
    right = max_i(right, x);
    bottom = min_i(bottom, y);
    top = max_i(top, y);
}

void TRectIGd::Crece_Incluyendo(const TRectIGd& r) {
    Crece_Incluyendo(r.left, r.top);
    Crece_Incluyendo(r.right, r.bottom);
}

bool TRectIGd::Touches(const TRectIGd& r) const {
    // Apart only if both edges of r lie beyond the same side, so r may come with its edges
    // swapped. A shared edge touches.
    return !((r.left < left && r.right < left) || (r.left > right && r.right > right) ||
             (r.top < bottom && r.bottom < bottom) || (r.top > top && r.bottom > top));
}

int TRectIGd::CalcInterseccion(const vector2D& a, const vector2D& b, vector2D& out1, vector2D& out2) const {
    vector2D leftTop{left, top}, rightTop{right, top}, leftBottom{left, bottom}, rightBottom{right, bottom};
    const vector2D sides[4][2] = {
        {leftTop, rightTop}, {leftBottom, rightBottom}, {leftTop, leftBottom}, {rightTop, rightBottom}};
    segmento2D ab(a, b - a);
    int found = 0;
    for (const auto& side : sides) {
        vector2D crossing;
        if (Interseccion(ab, {side[0], side[1] - side[0]}, crossing, -1) != 1) continue;
        (found++ ? out2 : out1) = crossing;
    }
    return found;
}

void TRectIGd::Exporta_Perimetro(vector2D* corners) const {
    corners[0] = {left, bottom};
    corners[1] = {right, bottom};
    corners[2] = {right, top};
    corners[3] = {left, top};
}

bool Interseccion_Rect(const TRectIGd& a, const TRectIGd& b, TRectIGd& out) {
    // Built apart from out, so out may be a or b.
    TRectIGd r(max_i(a.left, b.left), min_i(a.right, b.right), min_i(a.top, b.top),
               max_i(a.bottom, b.bottom));
    if (r.left > r.right) {
        out.left = r.left;
        out.right = r.right;
        return false;
    }
    out = r;
    return !(r.bottom > r.top);
}

void TRectIGd_ydown::Crece_Incluyendo(const vector2D& p) {
    left = min_i(left, p.x);
    right = max_i(right, p.x);
    top = min_i(top, p.y);
    bottom = max_i(bottom, p.y);
}

void TRectIGd_ydown::Rect_Excrito(TRectIG& out) const {
    out = {RoundIntI(left), RoundIntI(top), RoundIntI(right), RoundIntI(bottom)};
}

void TRect4d::Importa(const TRectIG& r) {
    corner[0] = {double(r.left), double(r.top)};
    corner[1] = {double(r.right), double(r.top)};
    corner[2] = {double(r.right), double(r.bottom)};
    corner[3] = {double(r.left), double(r.bottom)};
}

void TRect4d::Set_Extremos(const vector2D& a, const vector2D& b) {
    // For a = (0, 0) and b = (2, 1) the corners turn the other way than those of Importa, and Area
    // gives +2 instead of -2.
    corner[0] = a;
    corner[1] = {a.x, b.y};
    corner[2] = b;
    corner[3] = {b.x, a.y};
}

void TRect4d::Rect_Excrito(TRectIG& out) const {
    // The first corner replaces whatever out held before.
    for (int i = 0; i < 4; i++)
        out.Crece_Incluyendo({RoundIntI(corner[i].x), RoundIntI(corner[i].y)}, i == 0);
}

void TRect4d::Rect_Excrito(TRectIGd& out) const {
    out = {corner[0], corner[0]};
    for (const vector2D& c : corner) out.Crece_Incluyendo(c.x, c.y);
}

double TRect4d::Area() const {
    double area = 0;
    for (int i = 0; i < 4; i++) {
        // Sums the signed strips between each side and the x axis; (i + 3) % 4 is the corner
        // before, so corner 0 pairs with corner 3.
        const vector2D &p = corner[i], &before = corner[(i + 3) % 4];
        area += (p.y + before.y) / 2 * (p.x - before.x);
    }
    return area;
}

void TRect4d::Rect_Medio(TRectIG& out) const {
    TRectIG box;
    Rect_Excrito(box);
    out = box;
    if (box.Alto() < 1) return;
    double aspect = double(box.Ancho()) / box.Alto();
    // From width * height = area and width / height = aspect. A square of area 200 standing on its
    // tip has a box of 20 by 20; the height is 14.14, and 7 to each side of the centre remain.
    double height = std::sqrt(std::fabs(Area()) / aspect);
    out = {box.Centro(), box.Centro()};
    out.Inflate(TruncInt(aspect * height * 0.5), TruncInt(height * 0.5));
}
