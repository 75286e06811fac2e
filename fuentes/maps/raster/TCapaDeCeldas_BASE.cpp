/*
 * Picks the cells to paint in a 3D view, nearest to the eye first, without visiting the whole
 * range. Rows are opened outwards from the eye's row; each is cut to the stretch between the two
 * side edges and then walked by up to two walkers, which wait in a priority queue. Taking the
 * nearest walker, once no unopened row could hold a nearer cell, gives the order by distance.
 */
#include "maps/raster/TCapaDeCeldas_BASE.h"

#include <algorithm>
#include <queue>

#include "geo/math/Rounding.h"

namespace {

struct Span {
    int first, last;
    bool Empty() const { return first > last; }
};

// The part of a row that passes a test whose answer changes at most once along it.
template <class Test>
Span Narrow(Span span, Test passes) {
    if (span.Empty()) return span;
    const bool firstPasses = passes(span.first);
    // Equal answers at both ends settle the whole row, since the answer can't change and then
    // change back.
    if (firstPasses == passes(span.last)) return firstPasses ? span : Span{1, 0};
    // `low` keeps the answer of the first end and `high` that of the last, until they are
    // neighbours. With 0 to 9 passing from 6 on, the middles 4, 6 and 5 leave them at 5 and 6, so
    // 6 to 9 comes back.
    int low = span.first, high = span.last;
    while (high - low > 1) {
        const int middle = low + (high - low) / 2;
        (passes(middle) == firstPasses ? low : high) = middle;
    }
    return firstPasses ? Span{span.first, low} : Span{high, span.last};
}

// Walks along one row, away from the eye.
struct Walker {
    double distance;
    int x, y, step, end;
    // A priority_queue gives its greatest element, so the comparison is reversed to get the
    // smallest distance.
    bool operator<(const Walker& other) const { return distance > other.distance; }
};

}  // namespace

float TCapaDeCeldas_BASE::Producto_Vectorial_4(const vector2D& u, const vector2D& v, int sign) {
    for (const vector2D& corner : {v, v + vector2D(1, 0), v + vector2D(1, 1), v + vector2D(0, 1)})
        if (Producto_Vectorial(u, corner) * sign > 0) return 1;
    return -1;
}

int TCapaDeCeldas_BASE::DecideCeldasPintar3D(int y0, int y1, int x0, int x1,
                                             std::vector<TCeldaPorPintar>& cells, const vector2D (&points)[5],
                                             int sign, int maxCells) {
    if (y0 > y1 || x0 > x1) return 0;
    const vector2D leftEdge = points[1] - points[4], rightEdge = points[2] - points[3];
    const int eyeX = TruncInt(points[0].x), eyeY = TruncInt(points[0].y);
    const auto distance = [&](int x, int y) { return std::hypot(double(x) - eyeX, double(y) - eyeY); };

    std::priority_queue<Walker> nearest;
    const auto openRow = [&](int y) {
        Span span = Narrow({x0, x1}, [&](int x) {
            return Producto_Vectorial_4(leftEdge, vector2D(x, y) - points[4], sign) > 0;
        });
        span = Narrow(span, [&](int x) {
            return Producto_Vectorial_4(rightEdge, vector2D(x, y) - points[3], -sign) > 0;
        });
        if (span.Empty()) return;
        const int x = std::clamp(eyeX, span.first, span.last);
        nearest.push({distance(x, y), x, y, 1, span.last});
        // The walker to the left starts one cell further on, so that the same cell isn't chosen
        // twice.
        if (x > span.first) nearest.push({distance(x - 1, y), x - 1, y, -1, span.first});
    };

    // A row is looked at once it could hold the next cell.
    const int nearestColumn = std::clamp(eyeX, x0, x1);
    // The distance at the column closest to the eye is a lower bound for the whole row, so a row
    // beyond the best walker can wait.
    const auto mayBeNext = [&](int y) {
        return nearest.empty() || distance(nearestColumn, y) <= nearest.top().distance;
    };
    int above = std::clamp(eyeY, y0, y1), below = above + 1, chosen = 0;
    while (chosen < maxCells) {
        const bool goUp = above >= y0 && mayBeNext(above), goDown = below <= y1 && mayBeNext(below);
        if (goUp) openRow(above--);
        if (goDown) openRow(below++);
        if (goUp || goDown) continue;
        if (nearest.empty()) break;

        Walker walker = nearest.top();
        nearest.pop();
        cells.push_back({walker.x, walker.y, float(walker.distance)});
        chosen++;
        if (walker.x == walker.end) continue;
        walker.x += walker.step;
        walker.distance = distance(walker.x, walker.y);
        nearest.push(walker);
    }
    return chosen;
}
