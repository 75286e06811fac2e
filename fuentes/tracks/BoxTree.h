#pragma once
#include <algorithm>
#include <vector>

#include "tracks/PointBlock.h"

// What is known of a run of points without looking at them. Places are in stored units; points with an empty
// position don't count. The step that leads into the run belongs to it, so its start may lie before the run.
struct TrackBox {
    enum Flag : uint8_t { kBreak = 1, kSectionStart = 2, kWaypoint = 4, kInvalidFix = 8, kValidFix = 16 };
    struct Vertex {
        int index = -1;  // -1: there is none
        int32_t lon = 0, lat = 0;
        float altitude = 0;  // 0 for none
        bool operator==(const Vertex&) const = default;
    };

    int32_t west = INT32_MAX, east = INT32_MIN, south = INT32_MAX, north = INT32_MIN;
    float low = 0, high = 0;
    Vertex from, to;
    float stray = 0, stray_up = 0;  // from the line between those two, at most; the second in metres
    int last_valid = -1;            // the last valid fix of the track up to the end of the run
    uint8_t flags = 0;

    bool Empty() const { return west > east; }
    double Size() const { return std::max(double(east) - west, double(north) - south); }
};

// A binary tree of boxes over the points of a track, in their order. Leaves hold kRun points, or a few times
// as many where some were put in later.
//
// It knows nothing of later changes to the points until it is told.
class BoxTree {
public:
    static constexpr int kRun = 32;

    void Build(const PointBlock& points);
    void Extend(const PointBlock& points);  // the last point that it knew may have changed, too
    // `removed` points from `first` on gave way to `added` others. False: it must be built anew.
    bool Replace(const PointBlock& points, int first, int removed, int added);
    int Count() const { return count_; }
    AltitudeSource Source() const { return source_; }
    const TrackBox& Root() const;
    size_t Bytes() const;

    // Goes through the points from `first` to `last` in order. enter(box, begin, end) answers whether to look
    // into a box; `begin` and `end` are its own first and last point, which may lie outside the range.
    // leaf(box, begin, end) gets what a leaf has within the range.
    template <class Enter, class Leaf>
    void Walk(int first, int last, Enter&& enter, Leaf&& leaf) const {
        if (count_ && first <= last) WalkNode(Top(), 0, first, last, enter, leaf);
    }

    // The same, the nearer box first, leaving out those whose bound(box) exceeds `limit`, which leaf lowers.
    template <class Bound, class Leaf>
    void Nearest(int first, int last, const double& limit, Bound&& bound, Leaf&& leaf) const {
        if (count_ && first <= last && !Root().Empty() && bound(Root()) <= limit)
            NearestNode(Top(), 0, first, last, limit, bound, leaf);
    }

    // The first, or with `backwards` the last, point of the range that has one of the flags; -1: none.
    int Find(const PointBlock& points, int flags, int first, int last, bool backwards = false) const;
    static int FlagsOf(const TPuntVol& point);

private:
    int Top() const { return int(levels_.size()) - 1; }
    int Leaves() const { return int(starts_.size()) - 1; }
    int Begin(int level, int node) const { return starts_[size_t(node) << level]; }
    int End(int level, int node) const {
        return starts_[std::min(size_t(node + 1) << level, starts_.size() - 1)] - 1;
    }
    int LeafOf(int point) const {
        return int(std::ranges::upper_bound(starts_, point) - starts_.begin()) - 1;
    }
    void JoinLeaves(int first, int end);  // the levels above them follow
    bool Meets(int level, int node, int first, int last) const {
        return node < int(levels_[level].size()) && Begin(level, node) <= last && End(level, node) >= first;
    }
    int FindIn(const PointBlock& points, int level, int node, int flags, int first, int last,
               bool backwards) const;
    TrackBox MakeLeaf(const PointBlock& points, int leaf) const;

    template <class Enter, class Leaf>
    void WalkNode(int level, int node, int first, int last, Enter& enter, Leaf& leaf) const {
        if (!Meets(level, node, first, last)) return;
        const TrackBox& box = levels_[level][node];
        const int begin = Begin(level, node), end = End(level, node);
        if (!enter(box, begin, end)) return;
        if (level == 0) return leaf(box, std::max(begin, first), std::min(end, last));
        WalkNode(level - 1, 2 * node, first, last, enter, leaf);
        WalkNode(level - 1, 2 * node + 1, first, last, enter, leaf);
    }

    template <class Bound, class Leaf>
    void NearestNode(int level, int node, int first, int last, const double& limit, Bound& bound,
                     Leaf& leaf) const {
        if (level == 0)
            return leaf(levels_[0][node], std::max(Begin(0, node), first), std::min(End(0, node), last));
        std::pair<double, int> children[2];
        int count = 0;
        for (int child : {2 * node, 2 * node + 1})
            if (Meets(level - 1, child, first, last) && !levels_[level - 1][child].Empty())
                children[count++] = {bound(levels_[level - 1][child]), child};
        if (count == 2 && children[1] < children[0]) std::swap(children[0], children[1]);
        for (int i = 0; i < count; i++)
            if (children[i].first <= limit)
                NearestNode(level - 1, children[i].second, first, last, limit, bound, leaf);
    }

    std::vector<std::vector<TrackBox>> levels_;  // the leaves first
    std::vector<int> starts_;                    // the first point of each leaf, and the end of the last
    int count_ = 0;
    AltitudeSource source_ = AltitudeSource::Gps;
};
