/*
 * Keeps float boxes with their ids in a Boost R-tree. Stored boxes and the boxes asked about both
 * pass through Stored, which rounds them outwards, so a search may find too much but loses no box
 * that touches. Insert or Build creates the tree, and a null tree counts as empty. Both nearest
 * searches go through Tree::Nearest, which measures and sorts the hits itself.
 */
#include "geo/index/BoxIndex.h"

#define BOOST_ALLOW_DEPRECATED_HEADERS
#include <boost/geometry/algorithms/comparable_distance.hpp>
#include <boost/geometry/algorithms/equals.hpp>
#include <boost/geometry/geometries/box.hpp>
#include <boost/geometry/geometries/point.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <boost/geometry/strategies/strategies.hpp>
#include <boost/iterator/function_output_iterator.hpp>
#include <cmath>
#include <limits>

namespace {

namespace bg = boost::geometry;
namespace bgi = boost::geometry::index;

using Corner = bg::model::point<float, 2, bg::cs::cartesian>;
using Place = bg::model::point<double, 2, bg::cs::cartesian>;
using Box = bg::model::box<Corner>;
using Value = std::pair<Box, BoxIndex::Id>;

constexpr size_t kBoxesPerNode = 16;
constexpr double kFarthest = 1e18;  // areas still fit a float
constexpr float kInfinity = std::numeric_limits<float>::infinity();

float RoundDown(double v) {
    v = std::clamp(v, -kFarthest, kFarthest);
    const float f = float(v);
    return f > v ? std::nextafter(f, -kInfinity) : f;
}
float RoundUp(double v) { return -RoundDown(-v); }

Box Stored(const IndexBox& b) {
    return {{RoundDown(b.minX), RoundDown(b.minY)}, {RoundUp(b.maxX), RoundUp(b.maxY)}};
}

IndexBox Plain(const Box& b) {
    return {b.min_corner().get<0>(), b.min_corner().get<1>(), b.max_corner().get<0>(),
            b.max_corner().get<1>()};
}

double Distance(const Box& stored, double x, double y) {
    const IndexBox b = Plain(stored);
    const double dx = std::max({b.minX - x, 0.0, x - b.maxX}), dy = std::max({b.minY - y, 0.0, y - b.maxY});
    return std::sqrt(dx * dx + dy * dy);
}

}  // namespace

struct BoxIndex::Tree : bgi::rtree<Value, bgi::quadratic<kBoxesPerNode>> {
    using rtree::rtree;

    // The nearest first; among equals the lower id.
    std::vector<std::pair<double, Id>> Nearest(double x, double y, size_t count) const {
        std::vector<std::pair<double, Id>> found;
        count = std::min(count, size());
        // A point with an infinite or NaN coordinate gets no hits; that empty answer is also what
        // ends ForEachByDistance.
        if (!count || !std::isfinite(x) || !std::isfinite(y)) return found;
        query(bgi::nearest(Place(x, y), unsigned(count)),
              boost::make_function_output_iterator(
                  [&](const Value& v) { found.emplace_back(Distance(v.first, x, y), v.second); }));
        std::ranges::sort(found);
        return found;
    }
};

// Defined here, where Tree is complete, because unique_ptr can't destroy a type that is only
// declared.
BoxIndex::BoxIndex() = default;
BoxIndex::BoxIndex(BoxIndex&&) noexcept = default;
BoxIndex& BoxIndex::operator=(BoxIndex&&) noexcept = default;
BoxIndex::~BoxIndex() = default;

BoxIndex::Tree& BoxIndex::Writable() {
    if (!tree_) tree_ = std::make_unique<Tree>();
    return *tree_;
}

void BoxIndex::Build(std::span<const Entry> entries) {
    std::vector<Value> values;
    values.reserve(entries.size());
    for (const Entry& e : entries)
        if (e.box.Valid()) values.emplace_back(Stored(e.box), e.id);
    tree_ = std::make_unique<Tree>(values.begin(), values.end());
}

void BoxIndex::Insert(const IndexBox& box, Id id) {
    if (box.Valid()) Writable().insert({Stored(box), id});
}

// Rounds the box as Insert did, so equal input gives equal floats and matches. One call takes out
// one entry: a box inserted twice under one id needs two.
bool BoxIndex::Remove(const IndexBox& box, Id id) {
    return tree_ && box.Valid() && tree_->remove(Value{Stored(box), id});
}

void BoxIndex::Clear() { tree_.reset(); }

size_t BoxIndex::Size() const { return tree_ ? tree_->size() : 0; }

bool BoxIndex::Bounds(IndexBox& all) const {
    // Asks for the size, not the pointer, because Build without a valid box leaves a tree with no
    // entries.
    if (!Size()) return false;
    all = Plain(tree_->bounds());
    return true;
}

void BoxIndex::Touching(const IndexBox& box, std::vector<Id>& hits) const {
    if (!tree_ || !box.Valid()) return;
    tree_->query(bgi::intersects(Stored(box)),
                 boost::make_function_output_iterator([&](const Value& v) { hits.push_back(v.second); }));
}

std::vector<BoxIndex::Id> BoxIndex::TouchingSorted(const IndexBox& box) const {
    std::vector<Id> hits;
    Touching(box, hits);
    std::ranges::sort(hits);
    // unique drops only neighbours, so the sort has to come first.
    hits.erase(std::unique(hits.begin(), hits.end()), hits.end());
    return hits;
}

bool BoxIndex::ForEachTouching(const IndexBox& box, const std::function<bool(Id)>& visit) const {
    if (!tree_ || !box.Valid()) return true;
    // `visit` must not change the index, as that would invalidate the iterators.
    for (auto i = tree_->qbegin(bgi::intersects(Stored(box))), end = tree_->qend(); i != end; ++i)
        if (!visit(i->second)) return false;
    return true;
}

std::vector<BoxIndex::Id> BoxIndex::Nearest(double x, double y, size_t count) const {
    std::vector<Id> ids;
    if (tree_)
        for (const auto& [distance, id] : tree_->Nearest(x, y, count)) ids.push_back(id);
    return ids;
}

// The library's endless nearest search sorts all that it has seen at each step. Batches of growing size stay
// at n log n. A batch may cut through boxes of equal distance: those at its last distance wait for the next.
void BoxIndex::ForEachByDistance(double x, double y, const std::function<bool(Id, double)>& visit) const {
    constexpr size_t kFirstBatch = 8, kGrowth = 4;
    size_t visited = 0;
    // Each round asks afresh for the nearest 8, 32, 128 and so on, and `visited` skips what
    // earlier rounds gave. Boxes nearer than a batch's last distance sort the same way in the next
    // batch, so the position holds. With 10 boxes at distance 0, the first batch visits none; the
    // second has all 10, is complete and visits them.
    for (size_t count = kFirstBatch; visited < Size(); count *= kGrowth) {
        const auto batch = tree_->Nearest(x, y, count);
        if (batch.empty()) return;
        const bool complete = batch.size() == Size();
        for (; visited < batch.size() && (complete || batch[visited].first < batch.back().first); visited++)
            if (!visit(batch[visited].second, batch[visited].first)) return;
    }
}
