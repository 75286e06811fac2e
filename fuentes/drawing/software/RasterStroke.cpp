/*
 * Draws soft-edged lines by gathering how much of each pixel they cover in the thread's
 * StrokeMask, and painting that once at the end. So a translucent line is no darker where its
 * pieces overlap. Stroke finds the area that the line can reach, begins the mask there, adds the
 * pieces in order, cuts out the hollow middle if there is one, and paints. LineAA and PolylineAA
 * lead to it, and DashPiece splits a piece into dashes, with pattern_counter carrying the pattern
 * from piece to piece.
 */
#include <algorithm>
#include <climits>
#include <cmath>
#include <span>

#include "drawing/software/StrokeMask.h"
#include "drawing/software/TRasterizerZKV.h"

namespace {

constexpr int kOpaque = 255;
constexpr int kMiddle = 240, kFaintMiddle = 120;  // of the lines that fade to their edges

// Lines of an even width run between the pixels.
double Shift(int width) { return width % 2 ? 0 : -0.5; }

}  // namespace

int TRasterizerZKV16s::StrokeWidth() const {
    // Both borders are taken off here: a width of 10 with a border of 2 leaves 6. The result is at
    // least 1.
    const bool bordered = line_style == 1236 || line_style == 1237;
    return max_i(bordered ? line_width - 2 * border : line_width, 1);
}

void TRasterizerZKV16s::Stroke(const TPointIG* points, int n, bool closed, const TColorIG* colours,
                               const int* widths) {
    if (n <= 0) return;
    // The widest point decides, so that the area has room for each piece.
    const int width = widths ? *std::max_element(widths, widths + n) : StrokeWidth();
    TRectIG around(INT_MAX, INT_MAX, INT_MIN, INT_MIN);
    for (const TPointIG& p : std::span(points, size_t(n)))
        around = {min_i(around.left, p.x), min_i(around.top, p.y), max_i(around.right, p.x),
                  max_i(around.bottom, p.y)};
    // Two more pixels than half the width, for the soft edge and the shift of even widths. It has
    // 64 bits so that points near the limits of int don't overflow before they are clipped.
    const int64_t reach = width / 2 + 2;
    const TRectIG area(SaturateInt(std::max<int64_t>(around.left - reach, clip.left)),
                       SaturateInt(std::max<int64_t>(around.top - reach, clip.top)),
                       SaturateInt(std::min<int64_t>(around.right + reach, clip.right)),
                       SaturateInt(std::min<int64_t>(around.bottom + reach, clip.bottom)));
    if (area.left >= area.right || area.top >= area.bottom) return;

    StrokeMask& mask = StrokeMask::OfThread();
    mask.Begin(pixels, stride, area, Fades() ? line_style == 1241 ? kFaintMiddle : kMiddle : 0,
               colours || (line_picture && !line_picture->tinted));
    const bool dashed = pattern_bits != 0xff;
    double along = 0;
    auto piece = [&](int from, int to) {
        // A piece takes the colour of the point where it ends.
        const uint32_t colour = colours ? PixelOf(colours[to]) : 0;
        if (widths)
            mask.Add({double(points[from].x), double(points[from].y), double(points[to].x),
                      double(points[to].y), float(widths[from]) / 2, float(widths[to]) / 2, false, false,
                      colour});
        else if (line_picture)
            mask.Add(from > 0 ? &points[from - 1] : nullptr, points[from], points[to], width, *line_picture,
                     along, colours ? colour : pen_pixel);
        else if (dashed)
            DashPiece(mask, points[from], points[to], width, colour);
        else
            mask.Add(points[from], points[to], width, colour);
        // A picture goes on where the last piece left it, instead of starting again at each point.
        if (line_picture) along += (points[to].vec2D() - points[from].vec2D()).norma();
    };
    // A single point is a piece without length, which the mask draws as a round dot; dashes and
    // pictures draw nothing for it.
    if (n == 1) piece(0, 0);
    for (int i = 1; i < n; i++) piece(i - 1, i);
    // With two points the closing piece would only cover the first one again.
    if (closed && n > 2) piece(n - 1, 0);
    // Cutting waits until all pieces are in, or a later piece would fill the hollow of an earlier
    // one at the joint.
    for (int i = closed ? 0 : 1; i < n && hollow > 0; i++)
        mask.Cut(points[i > 0 ? i - 1 : n - 1], points[i], hollow);
    const int alpha = colours ? OpacityOf(colours[n - 1].Alpha()) : pen_alpha;
    // An alpha of 0 paints at full strength here, and so does a fading line, whose mask already
    // holds its reduced cover.
    mask.Paint(pen_pixel, alpha && !Fades() ? alpha : kOpaque);
}

// The dashes of one piece. They go on in the next one.
void TRasterizerZKV16s::DashPiece(StrokeMask& mask, const TPointIG& a, const TPointIG& b, int width,
                                  uint32_t colour) {
    const double dx = double(b.x) - a.x, dy = double(b.y) - a.y, length = std::sqrt(dx * dx + dy * dy);
    double from, to;
    const bool seen = length > 0 && mask.Seen(a.x, a.y, b.x, b.y, width, from, to);
    const int64_t start = pattern_counter, unit = int64_t{1} << pattern_shift;
    // The pattern advances even if the piece is out of sight, so the dashes in view don't depend
    // on what is clipped.
    pattern_counter += unsigned(int64_t(length + 0.5));
    if (!seen) return;
    // The step's unit picks a bit of the pattern: with units of 4 and a mask of 7, step 13 looks
    // at bit 3. Steps before the start may be negative and wrap round to the last bits.
    auto on = [&](int64_t step) { return pattern_bits >> (pattern_mask & step >> pattern_shift) & 1; };
    const double shift = Shift(width), half = width / 2.0, ux = dx / length, uy = dy / length;
    auto add = [&](double begin, double end, double aside, double half_width, bool flat_a, bool flat_b) {
        const double x = a.x + shift - uy * aside, y = a.y + shift + ux * aside;
        mask.Add({x + ux * begin, y + uy * begin, x + ux * end, y + uy * end, float(half_width),
                  float(half_width), flat_a, flat_b, colour});
    };
    // Steps are counted from where the first dash began.
    const int64_t last = int64_t(double(start) + length * to);
    // Starts at the unit that holds the first visible step, so a long hidden stretch costs
    // nothing: with start 10, units of 4 and 3 pixels hidden, 13 is rounded down to 12.
    for (int64_t step = (start + int64_t(length * from)) / unit * unit; step <= last; step += unit) {
        const double begin = std::max(0.0, double(step - start)),
                     end = std::min(length, double(step - start + unit));
        if (end <= begin) continue;
        // Round where the line bends within a dash, but not into the gap.
        const bool first = unit < half || !on(begin > 0 ? step - 1 : start - int64_t(half));
        // Where a unit is shorter than half the width, both ends are flat, as round ones would
        // fill the gaps.
        const bool final = unit < half || !on(end < length ? step + unit : start + int64_t(length + half));
        if (on(step)) {
            add(begin, end, 0, half, first, final);
        } else if (outline) {
            // A gap shows the two edges as lines one pixel wide: at a width of 6 they run 2.5 from
            // the middle.
            for (double side : {-1.0, 1.0}) add(begin, end, side * (half - 0.5), 0.5, true, true);
        }
    }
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
