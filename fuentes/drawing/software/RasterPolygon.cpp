#include <algorithm>
#include <climits>
#include <utility>

#include "drawing/software/TRasterizerZKV.h"

// Polygons are filled row by row, between pairs of crossings in 1/1024 of a pixel. An edge has the rows from
// its upper end to before its lower one; only the lowest row of the whole polygon counts as well. PolygonX
// does the same by columns: below, a "row" is then a column and x is y.

// The edges of a closed ring, as far as they lie in the rows from first to last.
void TRasterizerZKV16s::AddRing(const TPointIG* points, int n, bool by_x, int first, int last, int lowest) {
    for (int i = 0, before = n - 1; i < n; before = i++) {
        TPointIG a = points[before], b = points[i];
        if (by_x) a = {a.y, a.x}, b = {b.y, b.x};
        if (a.y == b.y) continue;
        if (a.y > b.y) std::swap(a, b);
        const int from = max_i(a.y, first), to = min_i(b.y == lowest ? b.y : b.y - 1, last);
        if (from > to) continue;
        const int64_t slope = (int64_t{b.x} - a.x) * 1024 / (int64_t{b.y} - a.y);
        edges_.push_back({int64_t{a.x} * 1024 + (int64_t{from} - a.y) * slope, slope, from, to});
    }
}

// Calls fill(row, crossings, count) for every row, the crossings from left to right.
template <class Fill>
void TRasterizerZKV16s::ScanRows(int first, int last, Fill fill) {
    std::sort(edges_.begin(), edges_.end(), [](const TEdge& a, const TEdge& b) { return a.first < b.first; });
    int* crossings = SetBufferAuxInt(int(edges_.size()));
    if (active_.size() < edges_.size()) active_.resize(edges_.size());
    TEdge* const active = active_.data();
    const TEdge* next = edges_.data();
    const TEdge* const end = next + edges_.size();
    int count = 0;
    for (int row = first; row <= last; row++) {
        for (; next != end && next->first == row; next++) active[count++] = *next;
        // The order hardly changes from row to row.
        for (int i = 1; i < count; i++) {
            if (active[i - 1].x <= active[i].x) continue;
            const TEdge edge = active[i];
            int at = i;
            for (; at > 0 && active[at - 1].x > edge.x; at--) active[at] = active[at - 1];
            active[at] = edge;
        }
        int left = 0;
        for (int i = 0; i < count; i++) {
            TEdge& edge = active[i];
            crossings[i] = SaturateInt(edge.x);
            edge.x += edge.slope;
            if (edge.last == row) continue;
            if (left != i) active[left] = edge;
            left++;
        }
        fill(row, crossings, std::exchange(count, left));
    }
}

namespace {

struct TBounds {
    int left = INT_MAX, top = INT_MAX, right = INT_MIN, bottom = INT_MIN;

    TBounds(const TPointIG* points, int n) {
        for (int i = 0; i < n; i++) {
            left = min_i(left, points[i].x);
            right = max_i(right, points[i].x);
            top = min_i(top, points[i].y);
            bottom = max_i(bottom, points[i].y);
        }
    }
};

// Whether one span covers a row of that width, from its first pixel to its last.
bool CoversRow(const int* crossings, int count, int width) {
    if (count == 2) return crossings[0] >> 10 <= 0 && crossings[1] >> 10 >= width;
    const int64_t end = int64_t{width} * 1024;
    int seen = 0;
    bool covers = false;
    for (int i = 0; i + 1 < count; i += 2) {
        const int a = crossings[i], b = crossings[i + 1];
        if ((a < 0 && b < 0) || (a > end && b > end)) continue;
        if (seen++ == 0) covers = a < 1 && b >= end;
    }
    return covers && seen == 1;
}

}  // namespace

// One row with soft ends: the first and the last pixel are blended unless they are closer than `gap`.
void TRasterizerZKV16s::SoftSpan(bool by_x, int row, int a, int b, int gap, unsigned pixel, int alpha,
                                 TLineDir writer) {
    const int first = a >> 10, last = b >> 10;
    if (first > last) return;
    auto fill = [&](int from, int to) { by_x ? writer(*this, row, from, to) : writer(*this, from, to, row); };
    if (last - first < gap) return fill(first, last + 1);
    auto blend = [&](int at, int coverage) {
        SetPixelAlpha(by_x ? TPointIG(row, at) : TPointIG(at, row), pixel,
                      uint8_t(alpha ? coverage * alpha >> 8 : coverage));
    };
    blend(first, 255 - (a >> 2 & 0xff));
    blend(last, b >> 2 & 0xff);
    fill(first + 1, last);
}

int TRasterizerZKV16s::PolygonY(const TPointIG* points, int n, unsigned pixel, bool smooth, int alpha) {
    if (n <= 0) return 0;
    const TBounds box(points, n);
    int first = max_i(box.top, 0), last = min_i(box.bottom, height - 1);
    brush_origin = {box.left, box.top};
    const TLineDir writer = Calcula_pLineDir2(true, pixel, alpha, true, 0);
    // As long as it covers everything nothing is drawn: one clearing does in the end.
    bool covers = first == 0 && last == height - 1 && !inset && !hatch && alpha == 0 && !smooth &&
                  writer == TH_HorizLineDir;
    if (!covers && !inset) {
        first = max_i(first, clip.top);
        last = min_i(last, clip.bottom - 1);
    }

    edges_.clear();
    AddRing(points, n, false, first, last, box.bottom);
    ScanRows(first, last, [&](int row, const int* crossings, int count) {
        if (covers && !CoversRow(crossings, count, width)) {
            covers = false;
            if (stencil_mode != 3 && row > 0) Rectangle({0, 0, width, row}, pixel);
        }
        if (covers || (stencil_mode == 3 && !smooth)) return;
        for (int i = 0; i + 1 < count; i += 2) {
            const int a = crossings[i], b = crossings[i + 1];
            if (inset) inset += inset_step;
            if (smooth) {
                SoftSpan(false, row, SaturateInt(int64_t{a} + inset), SaturateInt(int64_t{b} - inset), 2,
                         pixel, alpha, writer);
                continue;
            }
            const int from = (a >> 10) + (inset >> 10), to = (b >> 10) + 1 - (inset >> 10);
            if (from <= to) writer(*this, from, to, row);
        }
    });
    if (!covers) return 1;
    if (stencil_mode != 3) Clear16(pixel);
    return 2;
}

int TRasterizerZKV16s::PolygonX(const TPointIG* points, int n, unsigned pixel, bool smooth, int alpha) {
    if (n <= 0) return 0;
    const TBounds box(points, n);
    const int first = max_i(box.left, clip.left), last = min_i(box.right, clip.right - 1);
    const TLineDir writer = Calcula_pLineDir2(false, pixel, alpha, true, 0);
    edges_.clear();
    AddRing(points, n, true, first, last, box.right);
    ScanRows(first, last, [&](int column, const int* crossings, int count) {
        for (int i = 0; i + 1 < count; i += 2) {
            const int a = crossings[i], b = crossings[i + 1];
            if (smooth) {
                SoftSpan(true, column, SaturateInt(int64_t{a} + inset), SaturateInt(int64_t{b} - inset), 3,
                         pixel, alpha, writer);
                continue;
            }
            const int from = (a >> 10) + (inset >> 10), to = (b >> 10) + 1 - (inset >> 10);
            if (from <= to) writer(*this, column, from, to);
        }
    });
    return 1;
}

int TRasterizerZKV16s::PolyPolygonY(const TPointIG* points, const int* counts, int rings, unsigned pixel,
                                    int alpha) {
    int total = 0;
    for (int i = 0; i < rings; i++) total += max_i(counts[i], 0);
    if (total <= 0) return 0;
    const TBounds box(points, total);
    const int first = max_i(box.top, clip.top), last = min_i(box.bottom, clip.bottom - 1);
    brush_origin = {box.left, box.top};
    const TLineDir writer = Calcula_pLineDir2(true, pixel, alpha, true, 0);
    edges_.clear();
    for (int i = 0; i < rings; i++) {
        if (counts[i] <= 0) continue;
        AddRing(points, counts[i], false, first, last, box.bottom);
        points += counts[i];
    }
    ScanRows(first, last, [&](int row, const int* crossings, int count) {
        for (int i = 0; i + 1 < count; i += 2)
            writer(*this, crossings[i] >> 10, (crossings[i + 1] >> 10) + 1, row);
    });
    return 1;
}

int TRasterizerZKV16s::PolygonAA(const TPointIG* points, int n, unsigned pixel) {
    return n >= 3 ? PolygonY(points, n, pixel, true, 0) : 0;
}
