/*
 * Draws lines whose width changes from one end to the other. Soft or blended ones go to Stroke
 * with a width for each point. Of the others, plain ones become a four-cornered polygon with
 * corners from Calculos_LineaTrap, while dashed ones are built from spans across the line by
 * TaperDashed. The drawing routines set the pen's width and style as they go and read half_right,
 * half_left and border back, so the pen is left with the last width that was set.
 */
#include <utility>

#include "drawing/PenAsBrush.h"
#include "drawing/software/TRasterizerZKV.h"
#include "geo/math/IntegerMath.h"

// Finds the corners of the band that touches a circle at each end; the circles are flattened by
// `scale`, in 65536ths. It expects w1 to be the wider end, and gives false when there is no
// direction or the line is too long.
bool Calculos_LineaTrap(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale, int threshold,
                        TPointIG* four) {
    const int64_t dx = int64_t{p2.x} - p1.x, dy = int64_t{p2.y} - p1.y;
    // At most 20000 each way, the sum of the squares is 800 million and still fits the int that
    // the root takes.
    if (std::abs(dx) > 20000 || std::abs(dy) > 20000 || (dx == 0 && dy == 0) || scale == 0) return false;
    const int64_t length = IsqrtR(int(dx * dx + dy * dy));
    const int64_t wide = w1 > 1 ? w1 >> 1 : 1, narrow = w2 >> 1;
    const bool tapers = narrow < wide;

    // The direction of the line, and how far its edges touch the circle of the wide end from the middle:
    // `ahead` along it and `aside` across it.
    int64_t dir_x, dir_y, ahead, aside;
    if (tapers) {
        // The edges meet beyond the narrow end. With a length of 100 and half widths of 10 and 5,
        // that is 200 from the start.
        const int64_t apex = length + narrow * length / (wide - narrow);
        // Dividing by the scale undoes the flattening, so that the ends are true circles while the
        // touching points are worked out.
        const int64_t v = SaturateInt((dy * apex / length) * 65536 / scale),
                      h = SaturateInt(dx * apex / length);
        const int64_t w = IsqrtR64(AddSaturated(v * v, h * h));
        if (w == 0) return false;
        // A tangent from a point at distance w touches the circle at wide * wide / w along the
        // axis. For a radius of 100 and a distance of 500 that is 20 ahead and about 98 aside.
        ahead = wide * wide / w;
        aside = IsqrtR(SaturateInt(wide * wide - ahead * ahead));
        dir_y = v * 65536 / w;
        dir_x = h * 65536 / w;
    } else {
        dir_x = dx * 65536 / length;
        dir_y = dy * 65536 / length;
        aside = wide;
        ahead = 0;
    }
    // Takes off 32 bits in all, 16 of the direction and 16 of the scale, in two parts to keep the
    // product smaller.
    auto squash = [scale](int64_t y) { return int(scale * (y >> 14) >> 18); };
    const TPointIG a(int((dir_x * ahead - dir_y * aside) >> 16), squash(dir_x * aside + dir_y * ahead));
    const TPointIG b(int((dir_y * aside + dir_x * ahead) >> 16), squash(dir_y * ahead - dir_x * aside));
    auto shrunk = [&](const TPointIG& p) {
        // Where the wide end's corners nearly meet, the narrow end keeps the same offsets, as
        // shrinking them could round the line away.
        if (!tapers || Distancia2(a, b) <= threshold) return p;
        return TPointIG(int(p.x * narrow / wide), int(p.y * narrow / wide));
    };
    four[0] = p1 + a;
    four[1] = p1 + b;
    // Corners 0 and 2 lie on one side of the line and 1 and 3 on the other, so an outline has to
    // go 0, 1, 3, 2.
    four[2] = p2 + shrunk(a);
    four[3] = p2 + shrunk(b);
    return true;
}

void TRasterizerZKV16s::SetWidthAndStyle(int width) {
    SetLineWidth(width);
    // The style is set again after each change of width, before the measures that LineaTrapz
    // compares are read.
    SetLineStyle(line_style);
}

void TRasterizerZKV16s::LineaTrapz(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale,
                                   bool smooth) {
    // From here on w1 is the larger width, as Calculos_LineaTrap needs.
    if (w1 < w2) return LineaTrapz(p2, w2, p1, w1, scale, smooth);
    if (p1 == p2) return;
    if (smooth || BlendsStrokes()) return LineaTrapzAA(p1, w1, p2, w2);
    if (w1 == 1 && w2 == 1) return Line1(p1, p2, pen_pixel);
    SetWidthAndStyle(w1);
    const int right1 = half_right, border1 = border;
    SetWidthAndStyle(w2);
    const int right2 = half_right, border2 = border;
    if (line_style == 8 || pattern_bits != 0xff) return TaperDashed(p1, w1, p2, w2, scale);

    // A hatch left from a brush would make HorizLineDirs skip pixels inside the line.
    hatch = nullptr;
    const int64_t ax = std::abs(int64_t{p2.x} - p1.x), ay = std::abs(int64_t{p2.y} - p1.y);
    int free = 0, free_step = 0;
    if (border1 >= 2 && border2 >= 2) {
        w1 = 2 * right1;
        w2 = 2 * right2;
    } else if (line_style == 1236 || line_style == 1237) {
        free = 1024;
        // In 1024ths of a pixel for each row: a border of 3 over 100 rows gives 2 * 1024 / 100 =
        // 20. The height isn't 0 here, since the points differ and it is at least the width.
        if (ax <= ay && border1 > 1) free_step = int((int64_t{border1} - 1) * 1024 / ay);
    }
    TPointIG c[4];
    if (!Calculos_LineaTrap(p1, w1, p2, w2, scale, 8, c)) return;
    if (line_style >= 1235 && line_style <= 1238 && Distancia2(c[0], c[1]) < 8 &&
        Distancia2(c[2], c[3]) < 8) {
        SetLineWidth(3);
        return Line(p1, p2, 0);
    }
    const TPointIG shape[] = {c[0], c[1], c[3], c[2], c[0]};
    inset = free;
    inset_step = free_step;
    ay < ax ? PolygonX(shape, 5, pen_pixel, false, 0) : PolygonY(shape, 5, pen_pixel, false, 0);
    // Put back at once, so that later polygons don't get this line's inset.
    inset = inset_step = 0;
}

// A tapered line by spans across it, for dashes. Some pause to the two edges of the line.
void TRasterizerZKV16s::TaperDashed(const TPointIG& p1, int w1, const TPointIG& p2, int w2, int scale) {
    const double dx = double(p2.x) - p1.x, dy = double(p2.y) - p1.y, squared = dx * dx + dy * dy;
    // The width as it looks under the vertical scale, weighted by direction. At half scale, a
    // width of 10 is 5 for a line across and 10 for one straight down.
    auto apparent = [&](int w) {
        return TruncInt(double(int64_t{w} * scale >> 16) * dx * dx / squared) +
               TruncInt(w * dy * dy / squared);
    };
    int seen1 = apparent(w1), seen2 = apparent(w2);
    auto plain = [&] {
        SetWidthAndStyle(min_i(seen1, seen2));
        Line(p1, p2, 0);
    };
    if (std::abs(dy) < 6 || std::abs(seen1 - seen2) < 2 || max_i(seen1, seen2) < 3) return plain();
    TPointIG q1, q2;
    if (!ClipLine(p1, p2, q1, q2, seen1, seen2, 0)) return;
    SetWidthAndStyle(min_i(seen1, seen2));
    const int cx = std::abs(q2.x - q1.x), cy = std::abs(q2.y - q1.y);
    // Tested again, because clipping may have left too little of the line to show a taper.
    if (cy <= 5 || std::abs(seen1 - seen2) <= 1) return plain();

    const bool steep = cy >= cx;
    // The loop below only counts upwards, so the ends are exchanged along with their widths.
    if (steep ? q2.y < q1.y : q2.x < q1.x) {
        std::swap(q1, q2);
        std::swap(seen1, seen2);
    }
    const int length = steep ? cy : cx, shift = steep ? cx : cy;
    // A span along an axis crosses a slanting line at an angle and must be longer than the line is
    // wide: at 45 degrees a width of 10 brings in an equal offset of 10.
    auto half = [&](int w) { return LengthOf(w, int64_t{w} * shift / length) >> 1; };
    const int half1 = half(seen1), half2 = half(seen2);
    // One edge of the line, followed with whole numbers. `rest` loses 256 for each row or column,
    // and at 0 or below the edge moves by one pixel. Moving 25 over 100 rows gives an inc of 1024,
    // so it moves every fourth row.
    struct TSide {
        int at, side, inc, rest;
        TSide(int from, int to, int length)
            : at(from),
              side((to > from) - (to < from)),
              inc(side ? (length << 8) / std::abs(to - from) : 10000),
              rest(inc) {}
        void Step() {
            if (rest > 0) return;
            at += side;
            rest += inc;
        }
    };
    const int from = steep ? q1.x : q1.y, to = steep ? q2.x : q2.y, start = steep ? q1.y : q1.x;
    TSide low(from - half1, to - half2, length), high(from + half1, to + half2, length);
    // Steep lines are made of horizontal spans, the others of vertical ones. This also loads the
    // colour that the writer reads, so it comes before the loop.
    const TLineDir writer = Calcula_pLineDir(steep, pen_pixel, pen_alpha, &pen_colour, false, 0);
    for (int along = start; along <= start + length; along++, low.rest -= 256, high.rest -= 256) {
        low.Step();
        high.Step();
        if (PatternOn()) {
            steep ? Across(writer, low.at, high.at, along) : Across(writer, along, low.at, high.at);
        } else if (outline) {
            SetPixel(steep ? TPointIG(low.at, along) : TPointIG(along, low.at), pen_pixel);
            SetPixel(steep ? TPointIG(high.at - 1, along) : TPointIG(along, high.at - 1), pen_pixel);
        }
    }
}

void TRasterizerZKV16s::PolylineTrapz(const TPointIG* points, const int* widths, int n, int scale,
                                      bool smooth) {
    if (n <= 0) return;
    if (smooth || BlendsStrokes()) return PolylineTrapzAA(points, widths, n, 0);
    PenAsBrush pen(*this);
    const int less = line_style == 1236 || line_style == 1237 ? -1 : 0;
    for (int i = 0; i < n; i++) {
        // Needed in each round, as it sets half_left for the joint and LineaTrapz leaves another
        // width behind.
        SetWidthAndStyle(widths[i]);
        if (widths[i] > 5 && InDash())
            EllipseSolid(points[i], half_left, int(int64_t{scale} * half_left >> 16) + less, true);
        if (i > 0) LineaTrapz(points[i - 1], widths[i - 1], points[i], widths[i], scale, smooth);
    }
}

void TRasterizerZKV16s::LineaTrapzAA(const TPointIG& p1, int w1, const TPointIG& p2, int w2) {
    const TPointIG ends[] = {p1, p2};
    const int widths[] = {w1, w2};
    // Stroke prefers given widths to pictures and dashes, so such a line is drawn whole.
    Stroke(ends, 2, false, nullptr, widths);
}

void TRasterizerZKV16s::PolylineTrapzAA(const TPointIG* points, const int* widths, int n, int) {
    Stroke(points, n, false, nullptr, widths);
}
