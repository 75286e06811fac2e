/*
 * Sums up runs of a track's points in boxes and joins these in pairs up to one root, so that
 * searches can skip whole runs. Build and Extend make leaves from points, each leaf starting from
 * the last place of the one before, so leaves must be made in ascending order; JoinLeaves then
 * renews the levels above. Replace redoes only the leaves that an edit touches and shifts the
 * point numbers in the rest. `starts_` holds one entry more than there are leaves, the end of the
 * last.
 */
#include "tracks/BoxTree.h"

namespace {

using Vertex = TrackBox::Vertex;
constexpr int kLargestLeaf = 4 * BoxTree::kRun;

Vertex VertexOf(const PointBlock& points, int i, AltitudeSource source) {
    const TPuntVol& point = points.begin()[i];
    const float altitude = point.Altura(source);
    return {i, point.Coord.lon, point.Coord.lat, altitude > -999 ? altitude : 0};
}

// The altitudes come before the sides: Empty() looks at the sides, and the first vertex must
// replace the initial 0 of `low` and `high` rather than be compared with it.
void Cover(TrackBox& box, const Vertex& v) {
    box.low = box.Empty() ? v.altitude : std::min(box.low, v.altitude);
    box.high = box.Empty() ? v.altitude : std::max(box.high, v.altitude);
    box.west = std::min(box.west, v.lon), box.east = std::max(box.east, v.lon);
    box.south = std::min(box.south, v.lat), box.north = std::max(box.north, v.lat);
}

// Measures how far vertices lie from the line between the ends of a box.
class Chord {
public:
    // With both ends at one place `inverse_` is 0, so Measure gets t = 0 and takes the distance
    // from that place.
    explicit Chord(const TrackBox& box)
        : from_(box.from),
          dx_(double(box.to.lon) - from_.lon),
          dy_(double(box.to.lat) - from_.lat),
          dz_(box.to.altitude - from_.altitude),
          inverse_(dx_ || dy_ ? 1 / (dx_ * dx_ + dy_ * dy_) : 0) {}

    void Measure(const Vertex& v) {
        const double x = double(v.lon) - from_.lon, y = double(v.lat) - from_.lat;
        // Clamped to the stretch between the ends: a vertex beyond an end is measured from that
        // end. The altitude is compared at the same t.
        const double t = std::clamp((x * dx_ + y * dy_) * inverse_, 0.0, 1.0);
        const double ex = x - t * dx_, ey = y - t * dy_;
        squared_ = std::max(squared_, ex * ex + ey * ey);
        up_ = std::max(up_, std::abs(v.altitude - from_.altitude - t * dz_));
    }
    float Stray() const { return float(std::sqrt(squared_)); }
    float StrayUp() const { return float(up_); }

private:
    Vertex from_;
    double dx_, dy_, dz_, inverse_, squared_ = 0, up_ = 0;
};

// The halves' lines meet at a.to, so neither lies farther from the new line than a.to does. That
// distance plus the larger stray of the halves is an upper bound: with a.to 5 off and strays of 2
// and 3, it is 8.
TrackBox Join(const TrackBox& a, const TrackBox& b) {
    TrackBox box = a.Empty() ? b : a;
    box.flags = a.flags | b.flags;
    box.last_valid = b.last_valid;
    if (a.Empty() || b.Empty()) return box;
    // Two opposite corners are enough to take in the whole box of `b`.
    Cover(box, {0, b.west, b.south, b.low});
    Cover(box, {0, b.east, b.north, b.high});
    box.to = b.to;
    Chord chord(box);
    chord.Measure(a.to);
    box.stray = chord.Stray() + std::max(a.stray, b.stray);
    box.stray_up = chord.StrayUp() + std::max(a.stray_up, b.stray_up);
    return box;
}

}  // namespace

int BoxTree::FlagsOf(const TPuntVol& point) {
    int flags = point.Estado.joined ? 0 : TrackBox::kBreak;
    if (point.DatosTramo()) flags |= TrackBox::kSectionStart;
    if (point.Baliza()) flags |= TrackBox::kWaypoint;
    // Either flag also tells MakeLeaf that the point has a place.
    if (point.Coord.Rellenado())
        flags |= point.Estado.valid_fix ? TrackBox::kValidFix : TrackBox::kInvalidFix;
    return flags;
}

// A leaf without places is empty, but its `to` still passes on the last place before it.
TrackBox BoxTree::MakeLeaf(const PointBlock& points, int leaf) const {
    TrackBox box;
    if (leaf > 0) box.to = levels_[0][leaf - 1].to, box.last_valid = levels_[0][leaf - 1].last_valid;
    const int valid_before = box.last_valid;

    // One more than a leaf may hold, for the last place before it.
    Vertex vertices[kLargestLeaf + 1];
    int count = 0;
    if (box.to.index >= 0) vertices[count++] = box.to;
    for (int i = Begin(0, leaf), end = End(0, leaf); i <= end; i++) {
        const int flags = FlagsOf(points.begin()[i]);
        // No step leads to the first point of the track, so it can't be a break.
        box.flags |= i == 0 ? flags & ~TrackBox::kBreak : flags;
        if (flags & (TrackBox::kValidFix | TrackBox::kInvalidFix))
            vertices[count++] = VertexOf(points, i, source_);
        if (flags & TrackBox::kValidFix) box.last_valid = i;
    }
    if (!(box.flags & (TrackBox::kValidFix | TrackBox::kInvalidFix))) return box;

    box.from = vertices[0], box.to = vertices[count - 1];
    Chord chord(box);
    for (const Vertex& v : std::span(vertices, count)) Cover(box, v), chord.Measure(v);
    // A step between valid fixes may pass over invalid ones and start before `from`. If 30 is
    // valid, 31 invalid and the leaf begins with a valid 32, `from` is 31, but the step comes from
    // 30, which the box must cover too.
    if (valid_before >= 0 && valid_before != box.from.index && box.flags & TrackBox::kValidFix) {
        const Vertex start = VertexOf(points, valid_before, source_);  // of the step over invalid fixes
        Cover(box, start), chord.Measure(start);
    }
    box.stray = chord.Stray(), box.stray_up = chord.StrayUp();
    return box;
}

void BoxTree::Build(const PointBlock& points) {
    levels_.clear();
    starts_.clear();
    count_ = 0;
    source_ = ChosenAltitudeSource();
    Extend(points);
}

// The last leaf is filled up to kRun points and made anew. With 40 points known, `starts_` is 0,
// 32, 40; growing to 100 makes it 0, 32, 64, 96, 100. A last leaf that already holds more than
// kRun keeps its points, and the next begins at `known`.
void BoxTree::Extend(const PointBlock& points) {
    if (!points.Numero()) return;
    if (starts_.empty()) levels_.emplace_back(), starts_ = {0, 0};
    const int first = Leaves() - 1, known = count_;
    starts_.pop_back();
    count_ = points.Numero();
    for (int start = std::max(starts_[first] + kRun, known); start < count_; start += kRun)
        starts_.push_back(start);
    starts_.push_back(count_);
    levels_[0].resize(Leaves());
    for (int leaf = first; leaf < Leaves(); leaf++) levels_[0][leaf] = MakeLeaf(points, leaf);
    JoinLeaves(first, Leaves());
}

void BoxTree::JoinLeaves(int first, int end) {
    for (size_t level = 1; levels_[level - 1].size() > 1; level++) {
        // Must come before `below` is taken, as growing `levels_` may move the vectors in it.
        if (level == levels_.size()) levels_.emplace_back();
        const std::vector<TrackBox>& below = levels_[level - 1];
        // The range widens to whole parents: leaves 5 and 6 (`end` 7) need nodes 2 and 3, then
        // node 1, then the root.
        first /= 2, end = (end + 1) / 2;
        levels_[level].resize((below.size() + 1) / 2);
        for (int node = first; node < end; node++)
            levels_[level][node] = 2 * size_t(node) + 1 < below.size()
                                       ? Join(below[2 * node], below[2 * node + 1])
                                       : below[2 * node];
    }
}

bool BoxTree::Replace(const PointBlock& points, int first, int removed, int added) {
    const int grown = added - removed, unchanged = first + removed;
    if (!count_ || count_ + grown != points.Numero() || source_ != ChosenAltitudeSource()) return false;
    const int from = LeafOf(std::max(first - 1, 0)), to = LeafOf(std::min(unchanged, count_ - 1));
    const int begin = starts_[from], leaves = to - from + 1, held = starts_[to + 1] + grown - begin;
    // Each leaf must keep a point, and none may outgrow the array in MakeLeaf. Removing all points
    // ends here too.
    if (held < leaves || held > leaves * kLargestLeaf) return false;

    count_ += grown;
    // Shares the points out evenly: 100 in three leaves start at 0, 33 and 66 from `begin`.
    for (int leaf = from + 1; leaf <= to; leaf++)
        starts_[leaf] = begin + int(int64_t{held} * (leaf - from) / leaves);
    for (int leaf = to + 1; leaf <= Leaves(); leaf++) starts_[leaf] += grown;
    const auto move = [&](int& point) { point += point >= unchanged ? grown : 0; };
    // Shifted before the leaves are compared below; otherwise each later leaf would seem changed.
    if (grown)
        for (std::vector<TrackBox>& level : levels_)
            for (TrackBox& box : level) move(box.from.index), move(box.to.index), move(box.last_valid);

    int end = from;  // a leaf also knows the last place before it
    // Goes on beyond `to` until a leaf passes on the same last place and last valid fix as before,
    // since the next leaf then stays right.
    for (bool passes_on = true; end < Leaves() && (end <= to || passes_on); end++) {
        const TrackBox before = std::exchange(levels_[0][end], MakeLeaf(points, end));
        const TrackBox& now = levels_[0][end];
        passes_on = now.to != before.to || now.last_valid != before.last_valid;
    }
    JoinLeaves(from, end);
    return true;
}

const TrackBox& BoxTree::Root() const {
    static const TrackBox nothing;
    return count_ ? levels_.back()[0] : nothing;
}

size_t BoxTree::Bytes() const {
    size_t bytes = 0;
    for (const auto& level : levels_) bytes += level.size() * sizeof(TrackBox);
    return bytes;
}

int BoxTree::Find(const PointBlock& points, int flags, int first, int last, bool backwards) const {
    return count_ && first <= last ? FindIn(points, Top(), 0, flags, first, last, backwards) : -1;
}

int BoxTree::FindIn(const PointBlock& points, int level, int node, int flags, int first, int last,
                    bool backwards) const {
    // A node's flags cover all of its points, also those outside the range, so a child may still
    // find nothing and the other must be tried. Meets also turns down a second child that doesn't
    // exist.
    if (!Meets(level, node, first, last) || !(levels_[level][node].flags & flags)) return -1;
    if (level > 0) {
        const int found = FindIn(points, level - 1, 2 * node + backwards, flags, first, last, backwards);
        return found >= 0 ? found
                          : FindIn(points, level - 1, 2 * node + !backwards, flags, first, last, backwards);
    }
    const int begin = std::max(Begin(0, node), first), end = std::min(End(0, node), last);
    for (int k = 0; k <= end - begin; k++) {
        const int i = backwards ? end - k : begin + k;
        if (FlagsOf(points[i]) & flags) return i;
    }
    return -1;
}
