/*
 * Draws lines with soft edges by sharing each step between two neighbouring pixels according to
 * where the edge lies. Line1AA handles a single line, or with solid above 0 a band of that many
 * full pixels between two soft edges. LineAA and PolylineAA pass their points on to Stroke, or to
 * Polyline for dashes.
 */
#include <utility>

#include "drawing/software/TRasterizerZKV.h"

void TRasterizerZKV16s::Line1AA(const TPointIG& p1, const TPointIG& p2, unsigned pixel, int solid,
                                int direction, const TPointIG* before, const TPointIG* after) {
    TPointIG q1 = p1, q2 = p2;
    if (solid == 0) {
        int no_value = -1;
        const int seen = ClipLine(p1, p2, q1, q2, no_value, no_value, 0);
        if (!seen) return;
        // A cut end lies at the border, so there is nothing to run on to beyond it.
        if (!(seen & 1)) before = nullptr;
        if (!(seen & 2)) after = nullptr;
    }
    const int64_t ax = std::abs(int64_t{q2.x} - q1.x), ay = std::abs(int64_t{q2.y} - q1.y);
    if (ax == 0 && ay == 0) return;
    // Level, upright and diagonal lines meet whole pixels and need no blending.
    if (solid == 0 && (ax == 0 || ay == 0 || ax == ay)) return Line1(p1, p2, pixel);
    if (direction < 0) direction = std::abs(int64_t{p2.y} - p1.y) <= std::abs(int64_t{p2.x} - p1.x);

    // `along` counts the steps, `across` is where the edge lies.
    const bool by_x = direction != 0;
    const int64_t length = by_x ? ax : ay, slope_length = by_x ? ay : ax;
    if (length == 0) return;
    // The inside is filled across the direction of travel, so the writer is set up for the other
    // axis.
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
        // The edge is in 1/65536 of a pixel. A slope of 1 in 4 has step 16384, so after one step
        // part is 64: the first pixel gets 191, the next 64. Falling edges work alike, as the
        // shift rounds down.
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
    // Neighbouring points lengthen the edge at either end, by their distance along the same axis.
    const int steps = SaturaInt(length + run_on(after, q2)), back = run_on(before, q1);
    for (int k = 1; k < steps; k++) pair(k);
    for (int k = 1; k < back; k++) pair(-k);
    if (solid == 0) SetPixel(q2, pixel);
}

void TRasterizerZKV16s::LineAA(const TPointIG& p1, const TPointIG& p2) {
    const TPointIG ends[] = {p1, p2};
    PolylineAA(ends, 2, false);
}

// Dashes have no soft edges, unless they are translucent.
void TRasterizerZKV16s::PolylineAA(const TPointIG* points, int n, bool closed, const TColorIG* colours) {
    const bool dashed = (line_style >= 1 && line_style <= 5) || line_style == 8;
    dashed ? Polyline(points, n, closed, colours) : Stroke(points, n, closed, colours);
}
