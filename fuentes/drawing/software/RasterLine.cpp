/*
 * Draws lines and polylines of any width, with dashes, joints and caps. Line cuts the segment to
 * the picture and then picks a way: Line1 for thin lines, Stroke for blended ones, HorizLine or
 * VertLine for straight ones and SweepLine for slanted ones. Polyline goes through Line for its
 * segments and sets discs on the points where they are wanted. The methods share the pen, the
 * pattern counter and clip, which Line narrows for one segment and then puts back.
 */
#include <algorithm>
#include <utility>

#include "drawing/PenAsBrush.h"
#include "drawing/software/TRasterizerZKV.h"
#include "geo/math/IntegerMath.h"

// Lines advance one pixel at a time along their longer side. An accumulator, in 1/256 of a pixel, tells when
// the shorter side moves.

void TRasterizerZKV16s::ClipLineP2(const TRectIG& rect, const TPointIG& p, TPointIG& q, int& vp, int& vq) {
    // Moves q along the line from p to the border of rect; p itself stays. With p (0, 0), q (200,
    // 100) and a last column of 100, the slope 0.5 gives (100, 50).
    const TPointIG old = q;
    const int bottom = rect.bottom - 1, right = rect.right - 1;
    if (q.x == p.x) {
        q.y = max_i(rect.top, min_i(q.y, bottom));
    } else {
        const double m = (double(q.y) - p.y) / (double(q.x) - p.x), c = p.y - p.x * m;
        if (q.x > right)
            q = {right, TruncInt(right * m + c)};
        else if (q.x < rect.left)
            q = {rect.left, TruncInt(rect.left * m + c)};
        // The first cut may still leave q too high or too low. If the last row is 40, (100, 50)
        // becomes (80, 40). The slope isn't 0 here, since ClipLine has turned away level lines
        // above or below.
        if (q.y > bottom)
            q = {TruncInt((bottom - c) / m), bottom};
        else if (q.y < rect.top)
            q = {TruncInt((rect.top - c) / m), rect.top};
    }
    // The value at q shrinks in step with its height: from 10 at p to 20 at the old q, half the
    // way leaves 15. A vp of 0 or less means there is no value to carry.
    if (vp > 0 && old.y != p.y)
        vq = TruncInt(vp + (double(vq) - vp) * (double(q.y) - p.y) / (double(old.y) - p.y));
}

// Returns 0 if nothing can be seen, otherwise 4, plus 1 if p1 was inside and 2 if p2 was. A
// missing bit tells the caller that this end was cut.
int TRasterizerZKV16s::ClipLine(const TPointIG& p1, const TPointIG& p2, TPointIG& q1, TPointIG& q2, int& v1,
                                int& v2, int margin) const {
    TRectIG rect = clip;
    if (margin >= 1) rect.Inflate(margin, margin);
    auto inside = [&rect](const TPointIG& p) {
        return p.x >= rect.left && p.x < rect.right && p.y >= rect.top && p.y < rect.bottom;
    };
    q1 = p1;
    q2 = p2;
    const bool in1 = inside(p1), in2 = inside(p2);
    if (in1 && in2) return 7;
    if (!in1 && !in2 &&
        ((p1.x < rect.left && p2.x < rect.left) || (p1.y < rect.top && p2.y < rect.top) ||
         (p1.x >= rect.right && p2.x >= rect.right) || (p1.y >= rect.bottom && p2.y >= rect.bottom)))
        return 0;
    if (!in2) ClipLineP2(rect, q1, q2, v1, v2);
    // The second cut runs against the q2 already moved, which still lies on the line but for
    // rounding.
    if (!in1) ClipLineP2(rect, q2, q1, v2, v1);
    // A line can pass a corner without touching the rectangle. From (-6, 5) to (5, -6) with the
    // corner at (0, 0), the cut ends at (-1, 0), still outside.
    if (!in1 && !in2 && !(inside(q1) && inside(q2))) return 0;
    return 4 + in1 + 2 * in2;
}

// Fills seven points: the four corners, the first again to close the ring, then both ends moved
// outwards by half the width. From (0, 0) to (10, 0) with half_left 3 the corners are (0, 3), (0,
// -3), (10, -3) and (10, 3), and the moved ends (-3, 0) and (13, 0). Without width or length it
// returns false and leaves the points untouched.
bool TRasterizerZKV16s::Calcula_Polygon_Segment(const TPointIG& q1, const TPointIG& q2,
                                                TPointIG* seven) const {
    const int64_t width = int64_t{half_left} * 2, dx = int64_t{q2.x} - q1.x, dy = int64_t{q2.y} - q1.y;
    const int length = LengthOf(dx, dy);
    if (width <= 0 || length <= 0) return false;
    auto part = [&](int64_t d) {
        return int(((d > 0 ? length >> 1 : -(length >> 1)) + d * width) / length >> 1);
    };
    const TPointIG across(part(dy), -part(dx)), along(part(dx), part(dy));
    const TPointIG points[] = {q1 - across, q1 + across, q2 + across, q2 - across,
                               q1 - across, q1 - along,  q2 + along};
    std::copy(std::begin(points), std::end(points), seven);
    return true;
}

// Finds how many pixels a slanted line takes along a row or column, on either side of its middle.
// Width 10 with ax 40 and ay 30 gives h 30 and a length of 50 quarters, rounded to 13: 6 on the
// left, the middle, 6 on the right.
void TRasterizerZKV16s::CalculTrigWidths2(int ax, int ay, int& left, int& right) const {
    const bool bordered = line_style == 1236 || line_style == 1237;
    int64_t g = bordered && border > 3 ? line_width - 2 * border : line_width;
    if (g > 3 && (ax | ay)) {
        int64_t h = ax < ay ? 4 * g * ax / ay : ax == ay ? 4 * g * (ay - 1) / ax : 4 * g * ay / ax;
        int length = LengthOf(h, 4 * g);
        g = (length >> 2) + (length >> 1 & 1);
    }
    left = int(g >> 1);
    right = int(g) - left - 1;
    // Narrow borders come off each side in whole pixels, after the slant. Wider ones were taken
    // from g before it and so grow with the slope.
    if (bordered && border < 4) {
        left -= border;
        right -= border;
    }
}

void TRasterizerZKV16s::Line1(const TPointIG& p1, const TPointIG& p2, unsigned pixel) {
    TPointIG q1, q2;
    // At -1 ClipLineP2 leaves it alone, so the same variable can stand for both ends.
    int no_value = -1;
    const int seen = ClipLine(p1, p2, q1, q2, no_value, no_value, 0);
    if (!seen) return;
    if (q1 == q2) return SetPixel(q1, pixel);
    // The end isn't drawn, but where the line goes on outside it reaches the edge.
    bool cut1 = !(seen & 1), cut2 = !(seen & 2);
    if (q1.x == q2.x || q1.y == q2.y) {
        Calcula_pLineDir(true, pixel, 0, nullptr, false, 0);
        return q1.y == q2.y ? HorizLineDirs(q1.x, q2.x, q1.y, cut2) : VertLineDirs(q1.x, q1.y, q2.y, cut2);
    }

    const int ax = std::abs(q2.x - q1.x), ay = std::abs(q2.y - q1.y);
    const bool steep = ax < ay;
    if (steep ? q2.y < q1.y : q2.x < q1.x) {
        std::swap(q1, q2);
        std::swap(cut1, cut2);
    }
    const int side = (steep ? q2.x < q1.x : q2.y < q1.y) ? -1 : 1;
    // How far the longer side goes for one step of the shorter, in 1/256: 10 by 4 gives 640, or
    // 2.5 pixels. The runs are then 3 and 2 pixels in turn. Straight lines have left above, so the
    // divisor isn't 0.
    const int inc = steep ? (ay << 8) / ax : (ax << 8) / ay;
    // In the end the shorter side may have moved a little too far.
    const int low = steep ? clip.left : clip.top, high = steep ? clip.right : clip.bottom;
    const int start = max_i(steep ? q1.y : q1.x, steep ? clip.top : clip.left);
    const int end = min_i(steep ? q2.y + 1 : q2.x + cut2, steep ? clip.bottom : clip.right);
    const int64_t across_step = steep ? 1 : stride, along_step = steep ? stride : 1;
    const bool solid = pattern_bits == 0xff;
    uint32_t* row = pixels + start * along_step;
    int across = steep ? q1.x : q1.y;
    for (int along = start, rest = inc; along < end; along++, rest -= 256, row += along_step) {
        if (rest <= 0) {
            across += side;
            rest += inc;
        }
        // The pattern is asked before the range, so that dashes also run on over pixels that are
        // left out.
        if ((solid || PatternOn()) && across >= low && across < high) row[across * across_step] = pixel;
    }
}

void TRasterizerZKV16s::Line(const TPointIG& p1, const TPointIG& p2, int round_start) {
    if (round_start && line_width >= 6) {
        // CircleSolid paints with the brush, so the pen has to stand in for it.
        PenAsBrush pen(*this);
        CircleSolid(p1, half_left);
    }
    if (line_width == 1 || half_left == 0) return Line1(p1, p2, pen_pixel);
    if (BlendsStrokes()) {
        const TPointIG ends[] = {p1, p2};
        return Stroke(ends, 2, false, nullptr);
    }

    TPointIG q1, q2, corners[7];
    int no_value = -1;
    // The margin keeps lines whose middle runs outside the picture but whose edge still reaches
    // into it.
    if (!ClipLine(p1, p2, q1, q2, no_value, no_value, line_width)) return;
    if (!Calcula_Polygon_Segment(q1, q2, corners)) return;
    hatch = nullptr;
    // From here on clip is narrowed, so the way out has to pass the last line, which restores it.
    // If NarrowClip fails it has changed nothing.
    if (!NarrowClip(corners, 1)) return;

    // Straight lines must be sorted out first: SweepLine divides by the shorter side.
    if (q1.y == q2.y)
        HorizLine(q1.x, q2.x, q1.y);
    else if (q1.x == q2.x)
        VertLine(q1.x, q1.y, q2.y);
    else
        SweepLine(q1, q2, corners[5], corners[6]);

    clip = clip_rect;
}

bool TRasterizerZKV16s::NarrowClip(const TPointIG* corners, int margin) {
    TRectIG around(corners[0], corners[1]);
    around.Crece_Incluyendo(corners[2], false);
    around.Crece_Incluyendo(corners[3], false);
    around.Inflate(margin, margin);
    // Cuts against clip_rect, not clip, so narrowing doesn't build on an earlier narrowing.
    const TRectIG cut(max_i(around.left, clip_rect.left), max_i(around.top, clip_rect.top),
                      min_i(around.right, clip_rect.right), min_i(around.bottom, clip_rect.bottom));
    if (cut.left >= cut.right || cut.top >= cut.bottom) return false;
    clip = cut;
    return true;
}

// Writes one slice across the line. With whole dashes the slice has a single place in the pattern,
// so the pattern is made solid while writing and the counter put back afterwards.
void TRasterizerZKV16s::Across(TLineDir writer, int a, int b, int c) {
    if (!WholeDashes()) return writer(*this, a, b, c);
    const unsigned counter = pattern_counter;
    const uint8_t bits = std::exchange(pattern_bits, uint8_t(0xff));
    writer(*this, a, b, c);
    pattern_counter = counter;
    pattern_bits = bits;
}

// Goes along the longer side and writes a slice at every pixel, first from q1 to the far end, then
// backwards from q1 to the near end. Both ends come from the points that Calcula_Polygon_Segment
// has moved outwards.
void TRasterizerZKV16s::SweepLine(TPointIG q1, TPointIG q2, TPointIG before, TPointIG after) {
    const int ax = std::abs(q2.x - q1.x), ay = std::abs(q2.y - q1.y);
    const bool steep = ax < ay;
    int left, right;
    CalculTrigWidths2(ax, ay, left, right);
    const TLineDir writer = Calcula_pLineDir(steep, pen_pixel, pen_alpha, &pen_colour, false, 0);

    if (steep ? q2.y < q1.y : q2.x < q1.x) {
        std::swap(q1, q2);
        // The outer ends have to change places with their points, or the walk would stop at the
        // wrong one.
        std::swap(before, after);
    }
    const int side = (steep ? q2.x < q1.x : q2.y < q1.y) ? -1 : 1;
    const int inc = steep ? (ay << 8) / ax : (ax << 8) / ay;
    const int start = steep ? q1.y : q1.x, middle = steep ? q1.x : q1.y;
    const int end = steep ? after.y : after.x, first = steep ? before.y : before.x;

    auto span = [&](int along, int across, bool edges) {
        const int a = across - left, b = across + right;
        if (PatternOn()) {
            // A writer of rows takes from, to and row, a writer of columns takes column, from and
            // to. The end isn't written, hence b + 1.
            steep ? Across(writer, a, b + 1, along) : Across(writer, along, a, b + 1);
        } else if (edges) {
            SetPixel(steep ? TPointIG(a, along) : TPointIG(along, a), pen_pixel);
            SetPixel(steep ? TPointIG(b, along) : TPointIG(along, b), pen_pixel);
        }
    };
    const unsigned first_step = pattern_counter;
    int across = middle;
    for (int along = start, rest = inc; along <= end; along++, rest -= 256) {
        if (rest <= 0) {
            across += side;
            rest += inc;
        }
        span(along, across, outline);
    }
    // The end before the start belongs to the first dash or gap.
    const bool whole = WholeDashes();
    const unsigned last_step = pattern_counter;
    across = middle - side;
    for (int along = start - 1, rest = inc; along >= first; along--) {
        rest -= 256;
        if (rest <= 0) {
            across -= side;
            rest += inc;
        }
        if (whole) pattern_counter = first_step;
        span(along, across, outline && steep);
    }
    // A line that follows goes on with the dashes from where the forward walk stopped, not from
    // the start of this one.
    if (whole) pattern_counter = last_step;
}

void TRasterizerZKV16s::HorizLine(int x1, int x2, int y) {
    const int top = y - half_left, bottom = y + half_right;
    const bool dashed = (line_style >= 1 && line_style <= 5) || line_style == 8;
    // The pattern has to advance along x, so a dashed line is written by columns, with one
    // PatternOn for the whole height.
    if (dashed && line_width >= 2) {
        const TLineDir writer = Calcula_pLineDir(false, pen_pixel, pen_alpha, &pen_colour, false, 0);
        for (int x = min_i(x1, x2); x < max_i(x1, x2); x++) {
            if (PatternOn()) {
                Across(writer, x, top, bottom + 1);
            } else if (outline) {
                SetPixel({x, top}, pen_pixel);
                SetPixel({x, bottom}, pen_pixel);
            }
        }
        return;
    }
    const TLineDir writer = Calcula_pLineDir(true, pen_pixel, pen_alpha, &pen_colour, line_style != 0, 0);
    for (int row = max_i(top, 0); row <= min_i(bottom, height - 1); row++)
        writer(*this, max_i(x1, 0), min_i(x2, width), row);
}

void TRasterizerZKV16s::VertLine(int x, int y1, int y2) {
    const int left = max_i(x - half_left, 0), right = min_i(x + half_right, width - 1);
    if (left > right) return;
    const TLineDir writer = Calcula_pLineDir(true, pen_pixel, pen_alpha, &pen_colour, line_style != 0, 0);
    // Rows are written one by one with one PatternOn each, so dashes run along the line. Both end
    // rows are included.
    for (int y = max_i(min_i(y1, y2), 0); y <= min_i(max_i(y1, y2), height - 1); y++) {
        if (PatternOn()) {
            writer(*this, left, right + 1, y);
        } else if (outline) {
            SetPixel({left, y}, pen_pixel);
            SetPixel({right, y}, pen_pixel);
        }
    }
}

void TRasterizerZKV16s::LineAlpha(const TPointIG& p1, const TPointIG& p2, int alpha) {
    // The writer takes no colour of its own; it has to be in span_colour before the call. The
    // height comes from p1 alone.
    MultiplicaColorAlpha(pen_pixel, std::clamp(alpha, 0, 255), span_colour);
    HorizLineDirAlphaPMs(p1.x, p2.x, p1.y);
}

void TRasterizerZKV16s::Polyline(const TPointIG* points, int n, bool closed, const TColorIG* colours) {
    if (n <= 0) return;
    // The last colour alone decides whether the coloured line counts as translucent.
    const bool translucent = colours && OpacityOf(colours[n - 1].Alpha()), dashed = pattern_bits != 0xff;
    if (line_width > 1 && (BlendsStrokes() || translucent || (dashed && line_width > minRadioBolas)))
        return Stroke(points, n, closed, colours);
    PenAsBrush pen(*this);
    const bool joints = line_width > minRadioBolas;
    if (joints) MakeJoint();
    auto joint = [&](int i) {
        if (joints) Joint(points[i]);
    };
    const bool caps = cap_style == 2 && !closed && !colours;
    if (caps) joint(0);
    // colours[i] belongs to the segment that ends in point i, so the first colour isn't used.
    for (int i = 1; i < n; i++) {
        if (colours) {
            SetPenColor(colours[i]);
            // The discs are painted with the brush and have to follow the new pen.
            brush_pixel = pen_pixel;
        }
        if (join_style == 2 && (colours || closed || i < n - 1)) joint(i);
        Line(points[i], points[i - 1], 0);
    }
    if (caps) joint(n - 1);
    // With two points the closing line would only repeat the first.
    if (closed && n > 2) {
        Line(points[n - 1], points[0], 0);
        if (join_style == 2) joint(0);
    }
}

// A disc exactly as wide as the line, whose rows lie as those of a horizontal line do.
void TRasterizerZKV16s::MakeJoint() {
    // Keeps how many pixels stay free at either side of each row, until the width changes. Width 5
    // gives 1, 0, 0, 0, 1.
    if (joint_width_ == line_width) return;
    joint_width_ = line_width;
    joint_.clear();
    const double radius = line_width / 2.0;
    for (int row = 0; row < line_width; row++) {
        const double y = row + 0.5 - radius, half = std::sqrt(radius * radius - y * y);
        const int free = RoundIntI(radius - half);
        // The limit leaves at least one pixel in a row, two if the width is even.
        joint_.push_back(min_i(free, (line_width - 1) / 2));
    }
}

// Needs MakeJoint for the current width beforehand, as it reads one entry per row.
void TRasterizerZKV16s::Joint(const TPointIG& p) {
    const int left = p.x - half_left, top = p.y - half_left;
    const TLineDir writer = Calcula_pLineDir(true, brush_pixel, 0, nullptr, true, 0);
    for (int row = max_i(0, clip.top - top); row < min_i(line_width, clip.bottom - top); row++)
        writer(*this, left + joint_[size_t(row)], left + line_width - joint_[size_t(row)], top + row);
}
