/*
 * Draws circles, discs, ellipses and rectangles with round corners. Shapes with a centre are first
 * checked against the picture, then stepped through by symmetry, so that one computed point serves
 * up to eight places. Filled shapes send rows to a writer chosen beforehand, outlines set single
 * pixels, and the soft versions blend the rim by its distance from the centre. Rounded rectangles
 * are put together from the two halves of a disc and a band between them.
 */
#include <algorithm>
#include <climits>

#include "drawing/software/TRasterizerZKV.h"
#include "geo/math/IntegerMath.h"

namespace {

// Whether anything of a round shape can lie in the picture.
bool Near(const TRasterizerZKV16& r, const TPointIG& c, int64_t rx, int64_t ry) {
    return c.x >= -rx && c.x <= r.width + rx && c.y >= -ry && c.y <= r.height + ry;
}

// The rows of a disc, by eighths: rows(half width, distance from the centre), once for both sides.
template <class Rows>
void StepDisc(int r, Rows rows) {
    // Each distance comes up once, which translucent ends rely on, since a repeated row would be
    // blended twice. For r 3 the calls are (0, 3), (3, 0), (3, 1) and (2, 2).
    int64_t d = 1 - int64_t{r}, de = 3, dse = 5 - 2 * int64_t{r};
    bool cap = true;
    for (int i = 0, y = r; y >= i; i++, de += 2) {
        // The row at distance y is given out only when y has just changed; later steps with the
        // same y would repeat it.
        if (cap) rows(i, y);
        if (i != y) rows(y, i);
        cap = d >= 0;
        if (cap) {
            y--;
            d += dse;
            dse += 4;
        } else {
            d += de;
            dse += 2;
        }
    }
}

struct TRounded {
    TRectIG rect, inner;  // the inner one reaches to the middle of the corners
    int r;

    // Corners can't be rounder than the rectangle allows.
    TRounded(const TRectIG& wanted, int diameter) {
        auto near = [](int x) { return std::clamp(x, -kFar, kFar); };
        rect = {near(wanted.left), near(wanted.top), near(wanted.right), near(wanted.bottom)};
        // A rectangle of 100 by 20 with diameter 30 gets r 10, which leaves inner without height.
        // A negative size gives r 0.
        r = max_i(min_i(diameter, min_i(rect.Ancho(), rect.Alto())) / 2, 0);
        inner = rect;
        inner.Inflate(-r, -r);
    }
    static constexpr int kFar = 1 << 29;  // beyond any picture, and sums of it still fit
};

}  // namespace

// Rim multiplies squares by 256, which leaves the range of int from a radius of 2897 on, so larger
// values take the 64-bit root.
int TRasterizerZKV16s::RootOf(int64_t n) { return n <= INT_MAX ? IsqrtR(int(n)) : SaturateInt(Isqrt64(n)); }

void TRasterizerZKV16s::CircleSolid(const TPointIG& c, int r) {
    if (!Near(*this, c, r, r)) return;
    const TLineDir writer = Calcula_pLineDir(true, brush_pixel, 0, nullptr, true, 0);
    StepDisc(r, [&](int half, int off) {
        const TPointIG from = c - TPointIG(half, off), to = c + TPointIG(half, off);
        // The writer stops before its end, so one is added, in 64 bits so that it can't overflow.
        writer(*this, from.x, SaturateInt(int64_t{to.x} + 1), from.y);
        // At distance 0 both rows are the same.
        if (off) writer(*this, from.x, SaturateInt(int64_t{to.x} + 1), to.y);
    });
}

void TRasterizerZKV16s::Circle(const TPointIG& c, int r) {
    if (r < 0 || !Near(*this, c, r, r)) return;
    int64_t d = int64_t{r} - 1;
    for (int x = 0, y = r; x <= y; x++) {
        for (const TPointIG& off : {TPointIG(x, y), TPointIG(y, x), TPointIG(-x, y), TPointIG(-y, x)}) {
            SetPixel(c + off);
            SetPixel(c - off);
        }
        // Below 1 the next point lies one pixel further in. Radius 2 starts with d 1 and gives (0,
        // 2), then (1, 2), before x passes y.
        if (d >= 1) {
            d -= 2 * int64_t{x} + 3;
        } else {
            d += 2 * (int64_t{y} - x) - 3;
            y--;
        }
    }
}

// How far from the centre the circle lies i pixels beside it, in 1/16 of a pixel.
int TRasterizerZKV16s::Rim(int r, int i) { return RootOf((int64_t{r} * r - int64_t{i} * i) * 256); }

void TRasterizerZKV16s::CircleAA(const TPointIG& c, int r) {
    if (!Near(*this, c, r, r)) return;
    for (int i = 0, in = r; i <= in; i++) {
        // With r 5 and i 2 the rim is 73, or 4 pixels and 9/16. So part is 144: the outer pixel
        // gets 144 and the inner one 111.
        const int rim = Rim(r, i), part = (rim & 15) << 4;
        in = rim >> 4;
        auto pair = [&](const TPointIG& outer, const TPointIG& inner) {
            SetPixelAlpha(c + outer, pen_pixel, uint8_t(part));
            SetPixelAlpha(c + inner, pen_pixel, uint8_t(255 - part));
        };
        const int out = in + 1;
        pair({i, out}, {i, in});
        pair({-i, out}, {-i, in});
        pair({i, -out}, {i, -in});
        pair({-i, -out}, {-i, -in});
        pair({out, i}, {in, i});
        pair({-out, i}, {-in, i});
        pair({out, -i}, {in, -i});
        pair({-out, -i}, {-in, -i});
    }
}

void TRasterizerZKV16s::CircleSolidAA(const TPointIG& c, int r) {
    if (!Near(*this, c, r, r)) return;
    const TLineDir writer = Calcula_pLineDir(true, brush_pixel, 0, nullptr, true, 0);
    // The loop ends by the rim found in the body, once i has passed the diagonal.
    for (int i = 0, a = r; i <= a; i++) {
        const int rim = Rim(r, i), part = (rim & 15) << 4;
        a = rim >> 4;
        auto blend = [&](int opacity, std::initializer_list<TPointIG> points) {
            // SetPixelAlpha_s is given only the place, so the colour is prepared first, once for
            // the eight points.
            MultiplicaColorAlpha(brush_pixel, opacity, span_colour);
            for (const TPointIG& p : points) SetPixelAlpha_s(c + p);
        };
        // The disc is an even number of pixels wide, from -a to a - 1, so the points on the right
        // lie one pixel nearer to the centre than those on the left.
        blend(part, {{i - 1, a + 1},
                     {-i, a + 1},
                     {a, i},
                     {i - 1, -a - 1},
                     {-i, -a - 1},
                     {-a - 1, -i},
                     {-a - 1, i},
                     {a, -i}});
        blend(255 - part,
              {{a - 1, i}, {-a, i}, {-i, -a}, {i - 1, -a}, {a - 1, -i}, {-i, a}, {-a, -i}, {i - 1, a}});
        auto rows = [&](int half, int off) {
            const TPointIG from = c - TPointIG(half, off), to = c + TPointIG(half, off);
            writer(*this, from.x, to.x, from.y);
            writer(*this, from.x, to.x, to.y);
        };
        rows(i, a);
        rows(a, i);
    }
}

void TRasterizerZKV16s::EllipseSolid(const TPointIG& c, int a, int b, bool solid) {
    const int rx = a > 1 ? a - 1 : 1, ry = b > 0 ? b : 1;
    if (!Near(*this, c, rx, ry)) return;
    const TLineDir writer = Calcula_pLineDir(true, brush_pixel, 0, nullptr, true, 0);
    // Plot4EllipsePoints reads the writer and the centre from these fields; without a writer it
    // draws the outline.
    ellipse_writer_ = solid ? writer : nullptr;
    ellipse_centre_ = c - TPointIG(0, 1);

    // From the sides to where the slope is one half, then from top and bottom. Cubes of the half axes come
    // up.
    using Big = __int128;
    const Big rx2 = Big{rx} * rx, ry2 = Big{ry} * ry;
    Big error = 0, x_change = ry2 * (1 - 2 * Big{rx}), y_change = rx2, stop_x = 2 * ry2 * rx, stop_y = 0;
    // Here y moves at every step and x follows when the error asks for it. With both half axes 2
    // this part plots (2, 0) and (2, 1), then stop_x is 8 and stop_y 16 and it ends.
    for (int x = rx, y = 0; stop_x >= stop_y; y++) {
        Plot4EllipsePoints(x, y);
        stop_y += 2 * rx2;
        error += y_change;
        y_change += 2 * rx2;
        if (2 * error + x_change > 0) {
            x--;
            stop_x -= 2 * ry2;
            error += x_change;
            x_change += 2 * ry2;
        }
    }
    // The same with the axes exchanged, so the error starts afresh. In that example it plots (0,
    // 2) and (1, 2).
    error = 0, x_change = ry2, y_change = rx2 * (1 - 2 * Big{ry}), stop_x = 0, stop_y = 2 * rx2 * ry;
    for (int x = 0, y = ry; stop_x <= stop_y; x++) {
        Plot4EllipsePoints(x, y);
        stop_x += 2 * ry2;
        error += x_change;
        x_change += 2 * ry2;
        if (2 * error + y_change > 0) {
            y--;
            stop_y -= 2 * rx2;
            error += y_change;
            y_change += 2 * rx2;
        }
    }
}

void TRasterizerZKV16s::Plot4EllipsePoints(int x, int y) {
    // The span would be empty, as its end isn't written.
    if (x == 0) return;
    const TPointIG low = ellipse_centre_ - TPointIG(x, y), high = ellipse_centre_ + TPointIG(x, y);
    if (ellipse_writer_) {
        ellipse_writer_(*this, low.x, high.x, high.y);
        ellipse_writer_(*this, low.x, high.x, low.y);
        return;
    }
    SetPixel(high);
    SetPixel({low.x, high.y});
    SetPixel(low);
    SetPixel({high.x, low.y});
}

// The rounded ends above and below the middle band, each row once: without a band both ends share two rows.
void TRasterizerZKV16s::RoundEnds(const TRectIG& inner, int r, TLineDir writer) {
    StepDisc(r, [&](int half, int off) {
        // Without a band, distance 0 already gives the rows top and top - 1, and distance 1 would
        // give the same two again.
        if (off == 1 && inner.top == inner.bottom) return;
        const int upper = inner.top - off, lower = inner.bottom + off - 1;
        writer(*this, inner.left - half, inner.right + half - 1, upper);
        // In a band one pixel high both ends meet in a single row at distance 0.
        if (lower != upper) writer(*this, inner.left - half, inner.right + half - 1, lower);
    });
}

void TRasterizerZKV16s::Rectangle_Arrodonit(const TRectIG& wanted, int diameter) {
    const auto [rect, inner, r] = TRounded(wanted, diameter);
    RoundEnds(inner, r, Calcula_pLineDir(true, brush_pixel, 0, nullptr, true, 0));
    // The band covers its first and last row a second time, which the version with alpha has to
    // avoid.
    Rectangle({rect.left, inner.top, rect.right, inner.bottom});
}

void TRasterizerZKV16s::Rectangle_Arrodonit_Alpha(const TRectIG& wanted, int diameter, int alpha) {
    const auto [rect, inner, r] = TRounded(wanted, diameter);
    RoundEnds(inner, r, Calcula_pLineDir2(true, brush_pixel, alpha, true, 0));
    // The ends have drawn the first and the last row of the band.
    RectangleA({rect.left, inner.top + 1, rect.right, inner.bottom - 1}, alpha);
}

void TRasterizerZKV16s::Rectangle_Arrodonit_Vacio(const TRectIG& wanted, int diameter) {
    const auto [rect, inner, r] = TRounded(wanted, diameter);
    // The sides and the corners follow one after the other with the same pen and pattern set up
    // here.
    Calcula_pLineDir(true, pen_pixel, 0, nullptr, false, line_style);
    HorizLineDirs(inner.left, inner.right - 1, rect.bottom - 1);
    VertLineDirs(rect.right - 1, inner.top, inner.bottom - 1);
    HorizLineDirs(inner.left, inner.right - 1, rect.top);
    VertLineDirs(rect.left, inner.top, inner.bottom - 1);

    const int64_t squared = int64_t{r} * r;
    auto miss = [squared](int64_t x, int64_t y) { return std::abs(x * x + y * y - squared); };
    for (int i = 0, y = r; i == 0 || i <= y; i++) {
        // The pattern is asked once for eight pixels, so dashes lie alike in the four corners.
        if (PatternOn()) {
            const int right = inner.right - 1, bottom = inner.bottom - 1;
            SetPixel({right + i, bottom + y});
            SetPixel({inner.left - i, bottom + y});
            SetPixel({right + i, inner.top - y});
            SetPixel({inner.left - i, inner.top - y});
            SetPixel({right + y, bottom + i});
            SetPixel({inner.left - y, bottom + i});
            SetPixel({right + y, inner.top - i});
            SetPixel({inner.left - y, inner.top - i});
        }
        // Goes inwards if that comes nearer to the circle. With r 5 the heights are 5, 5, 5, 4: at
        // i 2 the point (3, 4) misses by 0 and (3, 5) by 9.
        if (miss(i + 1, y - 1) < miss(i + 1, y)) y--;
    }
}
