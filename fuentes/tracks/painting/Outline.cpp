/*
 * Reduces a stretch of a track to the few vertices that a picture needs. Tracer walks the box tree
 * in track order: Enter settles a box as a whole, by passing over it or drawing it as one line, or
 * has it opened, and Thin picks among the points of an opened leaf. Both hand their points to Add,
 * which may insert a cut at the 180th meridian and stores through Push. They share the state of
 * the pen, down_ and waiting_, so each step depends on the ones before it.
 */
#include "tracks/painting/Outline.h"

#include "geo/projections/DateLine.h"
#include "tracks/TrackCache.h"

namespace {

constexpr double kInvisibleGap = 1.5;  // pixels: a run this small is drawn whatever breaks it has
// A second, coarser test than the thinning distance, which kDetailedEnd lifts for the end of the
// track.
constexpr double kShortestStep = 9;    // |dx| + |dy|
constexpr int kDetailedEnd = 20;       // the last points may have shorter ones

class Tracer {
public:
    Tracer(Outline& out, const PointBlock& points, const BoxTree& boxes, const ScreenTransform& view,
           const Outline::Detail& detail)
        : out_(out), points_(points), boxes_(boxes), view_(view), detail_(detail) {}

    // Only whole points go through the tree; a fractional end is interpolated. From 2.5 to 7.25,
    // points 3 to 7 are walked, with a vertex halfway between 2 and 3 before them and one a
    // quarter of the way from 7 to 8 after them.
    void Trace(double from, double to) {
        first_ = int(std::ceil(from)), last_ = int(to);
        if (from < first_) AddBetween(from);
        boxes_.Walk(
            first_, last_, [&](const TrackBox& box, int begin, int end) { return Enter(box, begin, end); },
            [&](const TrackBox& box, int begin, int end) { Thin(box, begin, end); });
        if (to > last_) AddBetween(to);
        Lift();
    }

private:
    bool Usable(const TPuntVol& p) const {
        return p.Coord.Rellenado() && (p.Estado.valid_fix || !detail_.skip_invalid);
    }

    // Ends the line. A vertex that only started one is taken back with its place, so a lone point
    // leaves nothing and the two lists keep the same length.
    void Lift() {
        if (down_ && out_.vertices.back().starts) out_.vertices.pop_back(), out_.places.pop_back();
        down_ = false;
        waiting_ = -1;
    }

    void Push(int index, const TPuntoCoord& place, float fraction) {
        out_.vertices.push_back({index, !down_, fraction});
        out_.places.push_back(place);
        down_ = true;
    }

    // Ends the line at the meridian and starts another on its far side. down_ is cleared in
    // between, or a stroke would run across the whole map. Both vertices carry the index of the
    // point that the step leads to.
    void CrossDateLine(int index, const TPuntoCoord& place) {
        const auto [end, start] = DateLineCrossing(out_.places.back(), place);
        Push(index, end, 0);
        down_ = false;
        Push(index, start, 0);
    }

    // A waiting point becomes a vertex only now that a line really leaves it. It must go in before
    // the meridian is tested, since that test compares with the last place.
    void Add(int index, const TPuntoCoord& place, float fraction = 0) {
        if (waiting_ >= 0) {
            const int start = std::exchange(waiting_, -1);
            Push(start, points_[start].Coord, 0);
        }
        if (down_ && CrossesDateLine(place, out_.places.back())) CrossDateLine(index, place);
        Push(index, place, fraction);
    }

    void Add(const TrackBox::Vertex& vertex) {
        TPuntoCoord place;
        place.lon = vertex.lon, place.lat = vertex.lat;
        Add(vertex.index, place);
    }

    // Position 4.25 lies a quarter of the way from point 4 to point 5. The joined flag of the
    // later point tells whether there is a step at all; without one, or with an unusable end,
    // nothing is added.
    void AddBetween(double position) {
        const int i = int(position);
        const TPuntVol &a = points_[i], &b = points_[i + 1];
        if (b.Estado.joined && Usable(a) && Usable(b))
            Add(i, Between(a.Coord, b.Coord, position - i), float(position - i));
    }

    int LastUsable(const TrackBox& box) const { return detail_.skip_invalid ? box.last_valid : box.to.index; }

    // The line goes on from the last point of a box that was passed over.
    void Skip(const TrackBox& box, int end) {
        Lift();
        const int start = LastUsable(box);
        if (start < first_ || start > last_) return;
        // A break after the last usable point, up to the end of the box, cuts the line, so then
        // nothing waits.
        if (start == end || boxes_.Find(points_, TrackBox::kBreak, start + 1, end) < 0) waiting_ = start;
    }

    // The order of the tests matters. With thinning at 7, a box of 5 pixels passes if it holds no
    // break, but with one it must be below 1.5. Larger boxes must be short enough for one line and
    // stray less than a pixel from it, the bend of the projection included.
    bool IsOneLine(const TrackBox& box, const ScreenTransform::Sight& sight) const {
        const double size = box.Size() * sight.per_unit + (box.high - box.low) * sight.per_metre;
        if (box.flags & TrackBox::kBreak) return size < kInvisibleGap;
        if (size < detail_.thinning) return true;
        if (detail_.skip_invalid && box.flags & TrackBox::kInvalidFix) return false;
        return size < detail_.longest_line &&
               (box.stray + Bend(box)) * sight.per_unit + box.stray_up * sight.per_metre < 1;
    }

    // Returns true if the box must be opened, false if all that it gives has been dealt with here.
    bool Enter(const TrackBox& box, int begin, int end) {
        if (box.Empty() || LastUsable(box) < begin) {
            if (box.flags & TrackBox::kBreak) Lift();
            return false;
        }
        // Kept in a member because Thin takes its scale from the box entered last.
        sight_ = view_.Look(box, detail_.margin);
        if (!sight_.visible) return Skip(box, end), false;
        // A box stands for all its points, so one that may reach outside the range is opened.
        const bool within = (begin > first_ || first_ == 0) && end <= last_;
        if (!within || !IsOneLine(box, sight_)) return true;
        // With no line to go on from, the first point of the box has to start one, and it can do
        // so only if it is in the range and usable.
        if (!down_ && waiting_ < 0) {
            if (box.from.index < begin || !Usable(points_[box.from.index])) return true;
            Add(box.from);
        }
        if (LastUsable(box) == box.to.index)
            Add(box.to);
        else
            Add(box.last_valid, points_[box.last_valid].Coord);
        return false;
    }

    // The points of a leaf; the ends of stretches and its own last one always stay.
    void Thin(const TrackBox& box, int begin, int end) {
        // The cap keeps the products finite: an infinite scale times a zero difference would be
        // NaN.
        const double per_lat = std::min(sight_.per_unit, 1e9);
        // Degrees of longitude shrink towards the poles, to half at 60°. The southern edge serves
        // for the whole leaf.
        const double per_lon = per_lat * std::cos(box.south * (M_PI / TPuntoCoord::Limit));
        const TPuntVol* const points = points_.begin();
        const TPuntoCoord* kept = nullptr;
        TPuntoCoord start;
        // A copy, because Add may reallocate the list of places and leave a pointer into it
        // dangling.
        if (down_ || waiting_ >= 0) kept = &(start = down_ ? out_.places.back() : points[waiting_].Coord);
        int left_out = -1;
        // Adds the last point left out, so that the line reaches the true end of a stretch however
        // near the kept point is.
        const auto finish = [&] {
            if (left_out >= 0) Add(left_out, points[left_out].Coord);
            left_out = -1;
        };
        for (int i = begin; i <= end; i++) {
            const TPuntVol& point = points[i];
            // Tested before usability, because an unusable point breaks the line too. The old
            // stretch is finished before the pen is lifted, and without a kept point the next
            // usable one is taken unconditionally.
            if (!point.Estado.joined) finish(), Lift(), kept = nullptr;
            if (!Usable(point)) continue;
            if (kept) {
                const double dx = (double(point.Coord.lon) - kept->lon) * per_lon;
                const double dy = (double(point.Coord.lat) - kept->lat) * per_lat;
                // A step of 8.5 pixels straight across is left out here, though it exceeds a
                // thinning distance of 7. Among the last 20 points, from index 80 of 100, it
                // stays.
                const bool short_step =
                    std::abs(dx) + std::abs(dy) <= kShortestStep && i < points_.Numero() - kDetailedEnd;
                if (short_step || dx * dx + dy * dy < detail_.thinning * detail_.thinning) {
                    left_out = i;
                    continue;
                }
            }
            Add(i, point.Coord);
            kept = &point.Coord, left_out = -1;
        }
        finish();
    }

    Outline& out_;
    const PointBlock& points_;
    const BoxTree& boxes_;
    const ScreenTransform& view_;
    const Outline::Detail& detail_;
    int first_ = 0, last_ = 0;
    ScreenTransform::Sight sight_;  // of the box entered last
    bool down_ = false;             // the line goes on from the last vertex
    int waiting_ = -1;              // ... or from this point, which is no vertex yet
};

}  // namespace

Outline::Outline(const PointBlock& points, const BoxTree& boxes, const ScreenTransform& view,
                 const Detail& detail, double from, double to) {
    // A reversed range leaves both lists empty.
    if (from <= to) Tracer(*this, points, boxes, view, detail).Trace(from, to);
}
