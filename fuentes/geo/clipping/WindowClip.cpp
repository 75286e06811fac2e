/*
 * Cuts lines and rings at a window's borders. Both entry points first compare the extent of the
 * points with the window, which settles the cases wholly outside or inside without cutting. A line
 * is then followed segment by segment and comes out as separate pieces; a ring passes through one
 * Cut for each border it crosses and stays a single ring.
 */
#include "geo/clipping/WindowClip.h"

#include <algorithm>
#include <utility>

namespace {

// The sides beyond which a point lies, as bits.
enum { Left = 1, Right = 2, Bottom = 4, Top = 8 };

int SidesOf(const vector2D& p, const TRectIGd& r) {
    return (p.x < r.left) * Left | (p.x > r.right) * Right | (p.y < r.bottom) * Bottom | (p.y > r.top) * Top;
}

// The sides beyond which any of the points lies, and those beyond which all of them do.
void SidesOf(std::span<const vector2D> points, const TRectIGd& r, int& any, int& all) {
    // Without points, all is merely something other than zero, so that callers stop at once.
    any = 0, all = Left;
    if (points.empty()) return;
    vector2D smallest = points[0], largest = points[0];
    for (const vector2D& p : points) {
        smallest.x = p.x < smallest.x ? p.x : smallest.x, largest.x = p.x > largest.x ? p.x : largest.x;
        smallest.y = p.y < smallest.y ? p.y : smallest.y, largest.y = p.y > largest.y ? p.y : largest.y;
    }
    // The extremes are enough: with a window from 0 to 10 and x from 12 to 15, even the smallest
    // is beyond the right side, so all points are.
    any = SidesOf(smallest, r) | SidesOf(largest, r);
    all = SidesOf(smallest, r) & SidesOf(largest, r);
}

// Shortens a segment to what lies inside (Liang and Barsky); false when nothing does.
bool Shorten(vector2D& a, vector2D& b, const TRectIGd& r) {
    const vector2D d = b - a;
    double from = 0, end = 1;
    for (const auto& [step, rest] :
         {std::pair{-d.x, a.x - r.left}, {d.x, r.right - a.x}, {-d.y, a.y - r.bottom}, {d.y, r.top - a.y}}) {
        // A negative step means the segment comes in over this border, a positive one that it goes
        // out. From x = -5 to 15 in a window from 0 to 10, from becomes 0.25 and end 0.75. A
        // segment parallel to the border has no crossing, only a side.
        if (step < 0) from = std::max(from, rest / step);
        if (step > 0) end = std::min(end, rest / step);
        if (step == 0 && rest < 0) return false;
    }
    if (from > end) return false;
    // b goes first, because it is reckoned from the a that the next line moves.
    if (end < 1) b = a + d * end;
    if (from > 0) a = a + d * from;
    return true;
}

// What lies on the inner side of one border (Sutherland and Hodgman). axis: the coordinate that it limits.
void Cut(const std::vector<vector2D>& entered, std::vector<vector2D>& out, int axis, double limit,
         double sign) {
    out.clear();
    if (entered.empty()) return;
    // The ring is closed, so the last point comes before the first.
    vector2D before = entered.back();
    double distanceBefore = sign * (before[axis] - limit);
    for (const vector2D& p : entered) {
        const double d = sign * (p[axis] - limit);
        if ((d < 0) != (distanceBefore < 0)) {
            // One distance is negative and the other isn't, so the divisor can't be zero. From -2
            // to 6 across 0 the share is 0.25. The limit is then set outright, to keep rounding
            // from leaving the point beside the border.
            vector2D crossing = before + (p - before) * (distanceBefore / (distanceBefore - d));
            crossing[axis] = limit;
            out.push_back(crossing);
        }
        if (d >= 0) out.push_back(p);
        before = p, distanceBefore = d;
    }
}

}  // namespace

void ClipToWindow(std::span<const vector2D> line, const TRectIGd& window, ClippedStretches& stretches) {
    int any, all;
    SidesOf(line, window, any, all);
    if (all || line.size() < 2) return;
    std::vector<vector2D>& points = stretches.puntos;
    if (!any) {
        points.insert(points.end(), line.begin(), line.end());
        stretches.finales.push_back(points.size());
        return;
    }
    size_t start = points.size();  // of the piece that is being built
    const auto finish = [&] {
        if (points.size() > start) stretches.finales.push_back(points.size());
        start = points.size();
    };
    int sides = SidesOf(line[0], window);
    if (!sides) points.push_back(line[0]);
    for (size_t i = 1; i < line.size(); i++) {
        // Here sides belongs to the previous point. The inner loop leaves in it the bits of the
        // first point outside, which the next round starts from.
        if (!sides) {  // all that follow inside
            size_t n = i;
            while (n < line.size() && !(sides = SidesOf(line[n], window))) n++;
            points.insert(points.end(), line.begin() + i, line.begin() + n);
            if (n == line.size()) break;
            vector2D a = line[n - 1], b = line[n];
            Shorten(a, b, window);
            points.push_back(b);
            finish();
            i = n;
            continue;
        }
        const int before = std::exchange(sides, SidesOf(line[i], window));
        vector2D a = line[i - 1], b = line[i];
        // Beyond a common side nothing can be inside. Otherwise the segment may still miss the
        // window at a corner, which Shorten finds out.
        if ((sides & before) || !Shorten(a, b, window)) continue;
        points.push_back(a);
        points.push_back(b);
        // A point outside means the segment went right through and the piece is complete;
        // otherwise it stays open for the points that follow.
        if (sides) finish();
    }
    finish();
}

void ClipRing(std::span<const vector2D> ring, const TRectIGd& window, std::vector<vector2D>& inside) {
    int any, all;
    SidesOf(ring, window, any, all);
    // ring mustn't view the contents of inside, which are gone from here on.
    inside.clear();
    if (all) return;
    inside.assign(ring.begin(), ring.end());
    std::vector<vector2D> other;
    const struct {
        int side, axis;
        double limit, sign;
    } borders[] = {{Left, 0, window.left, 1},
                   {Right, 0, window.right, -1},
                   {Bottom, 1, window.bottom, 1},
                   {Top, 1, window.top, -1}};
    for (const auto& b : borders) {
        // any is from the uncut ring and still holds: a cut only adds points between existing
        // ones, so it can't reach over a further border.
        if (!(any & b.side)) continue;
        Cut(inside, other, b.axis, b.limit, b.sign);
        inside.swap(other);
    }
}
