#include <utility>

#include "drawing/PenAsBrush.h"
#include "drawing/software/TRasterizerZKV.h"

void TRasterizerZKV16s::Line1AA(const TPointIG& p1, const TPointIG& p2, unsigned pixel, int solid,
                                int direction, const TPointIG* before, const TPointIG* after) {
    TPointIG q1 = p1, q2 = p2;
    if (solid == 0) {
        int no_value = -1;
        const int seen = ClipLine(p1, p2, q1, q2, no_value, no_value, 0);
        if (!seen) return;
        if (!(seen & 1)) before = nullptr;
        if (!(seen & 2)) after = nullptr;
    }
    const int64_t ax = std::abs(int64_t{q2.x} - q1.x), ay = std::abs(int64_t{q2.y} - q1.y);
    if (ax == 0 && ay == 0) return;
    if (solid == 0 && (ax == 0 || ay == 0 || ax == ay)) return Line1(p1, p2, pixel);
    if (direction < 0) direction = std::abs(int64_t{p2.y} - p1.y) <= std::abs(int64_t{p2.x} - p1.x);

    // `along` counts the steps, `across` is where the edge lies.
    const bool by_x = direction != 0;
    const int64_t length = by_x ? ax : ay, slope_length = by_x ? ay : ax;
    if (length == 0) return;
    Calcula_pLineDir(!by_x, pixel, 0, nullptr, false, 0);
    auto at = [by_x](int along, int across) {
        return by_x ? TPointIG(along, across) : TPointIG(across, along);
    };
    auto inner = [&](int along, int from, int to) {
        by_x ? VertLineDirs(along, from, to, true) : HorizLineDirs(from, to, along, true);
    };

    const int along = by_x ? q1.x : q1.y, across = by_x ? q1.y : q1.x;
    const int dir = (by_x ? q2.x < q1.x : q2.y < q1.y) ? -1 : 1,
              side = (by_x ? q2.y < q1.y : q2.x < q1.x) ? -1 : 1;
    const int64_t step = side * ((slope_length << 16) / length);
    auto pair = [&](int k) {  // k steps from q1
        const int64_t edge = (int64_t{across} << 16) + k * step;
        const int row = along + k * dir, first = int(edge >> 16), part = int(edge >> 8 & 0xff);
        SetPixelAlpha(at(row, first), pixel, uint8_t(255 - part));
        if (solid > 0) inner(row, first + 1, first + solid);
        SetPixelAlpha(at(row, first + 1 + solid), pixel, uint8_t(part));
    };
    auto run_on = [&](const TPointIG* beyond, const TPointIG& q) {
        return beyond ? SaturaInt(std::abs(by_x ? int64_t{beyond->x} - q.x : int64_t{beyond->y} - q.y)) : 0;
    };

    if (solid == 0)
        SetPixel(q1, pixel);
    else
        inner(along, across, across + solid);
    const int steps = SaturaInt(length + run_on(after, q2)), back = run_on(before, q1);
    for (int k = 1; k < steps; k++) pair(k);
    for (int k = 1; k < back; k++) pair(-k);
    if (solid == 0) SetPixel(q2, pixel);
}

void TRasterizerZKV16s::LineAA(const TPointIG& p1, const TPointIG& p2) {
    if (line_width == 1) return Line1AA(p1, p2, pen_pixel, 0, -1, nullptr, nullptr);
    // Neither dashes nor translucent lines have soft edges.
    if ((line_style >= 1 && line_style <= 5) || pen_alpha) return Line(p1, p2, 0);
    const int solid = line_style == 1235 || line_style == 1238 ? line_width : line_width - 2 * border;
    if (solid < 2) return Line1AA(p1, p2, pen_pixel, 0, -1, nullptr, nullptr);
    const int64_t ax = std::abs(int64_t{p2.x} - p1.x), ay = std::abs(int64_t{p2.y} - p1.y);
    if (ax == 0 || ay == 0 || ax == ay) return Line(p1, p2, 0);

    TPointIG q1, q2, corners[7];
    int no_value = -1;
    if (!ClipLine(p1, p2, q1, q2, no_value, no_value, line_width)) return;
    if (!Calcula_Polygon_Segment(q1, q2, corners) || !NarrowClip(corners, line_width <= 5)) return;
    const bool by_x = ay < ax;
    int left, right;
    CalculTrigWidths2(SaturaInt(ax), SaturaInt(ay), left, right);
    const TPointIG* before = &corners[5];
    const TPointIG* after = &corners[6];
    if (by_x ? q2.x < q1.x : q2.y < q1.y) {
        std::swap(q1, q2);
        std::swap(before, after);
    }
    const TPointIG edge = by_x ? TPointIG(0, left) : TPointIG(left, 0);
    Line1AA(q1 - edge, q2 - edge, pen_pixel, left + right, by_x, before, after);
    clip = clip_rect;
}

void TRasterizerZKV16s::PolylineAA(const TPointIG* points, int n, bool closed) {
    if ((line_style >= 1 && line_style <= 5) || line_style == 8 || Fades() || (pen_alpha && line_width > 1))
        return Polyline(points, n, closed, nullptr);
    last_segment_.reset();
    if (n <= 0) return;
    PenAsBrush pen(*this);
    const bool balls = line_width >= minRadioBolas && pen_alpha == 0;
    if (balls && cap_style == 2 && !closed) {
        CircleSolidAA(points[0], half_left);
        CircleSolidAA(points[n - 1], half_left);
    }
    for (int i = 1; i < n; i++) {
        if (balls && join_style == 2 && i < n - 1) CircleSolidAA(points[i], half_left);
        LineAA(points[i], points[i - 1]);
    }
    if (closed && n > 2) {
        LineAA(points[n - 1], points[0]);
        if (join_style == 2 && pen_alpha == 0) CircleSolidAA(points[0], half_left);
    }
}
