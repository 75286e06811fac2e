/*
 * Compares the spatial index with a plain walk over the same boxes after many random moves, and
 * checks large and invalid coordinates. The vector of entries is the reference: each edit is made
 * in it and in the index together, and then both must give the same answers.
 */
#include "geo/index/BoxIndex.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

namespace {

// The gap on each axis is zero within the box's span; for a span of 2 to 4, x = 7 gives 3.
double Distance(const IndexBox& b, double x, double y) {
    return std::hypot(std::max({b.minX - x, 0.0, x - b.maxX}), std::max({b.minY - y, 0.0, y - b.maxY}));
}

TEST(BoxIndex, AnswersAsAWalkDoesAfterRandomEdits) {
    // A fixed seed, so that a failure can be repeated.
    std::mt19937 random(3);
    const auto anyBox = [&] { return IndexBox::Around(random() % 200, random() % 200, random() % 6); };
    std::vector<BoxIndex::Entry> all;
    // The id equals the position in the vector; all[id] below and the ascending order of touching
    // rest on this.
    for (BoxIndex::Id id = 0; id < 500; id++) all.push_back({anyBox(), id});
    BoxIndex index;
    index.Build(all);
    for (int round = 0; round < 100; round++) {
        BoxIndex::Entry& moved = all[random() % all.size()];
        // An entry is found by its old box as well as its id, so it has to go before the box
        // changes.
        ASSERT_TRUE(index.Remove(moved.box, moved.id));
        index.Insert(moved.box = anyBox(), moved.id);

        const IndexBox window = anyBox();
        std::vector<BoxIndex::Id> touching, visited;
        for (const auto& e : all)
            if (e.box.Touches(window)) touching.push_back(e.id);
        EXPECT_EQ(index.TouchingSorted(window), touching);

        double last = 0;
        index.ForEachByDistance(window.minX, window.minY, [&](BoxIndex::Id id, double distance) {
            EXPECT_NEAR(distance, Distance(all[id].box, window.minX, window.minY), 1e-9);
            // Compares with the distance before and stores the new one in one step.
            EXPECT_GE(distance, std::exchange(last, distance));
            visited.push_back(id);
            return true;
        });
        // Together the two sizes prove that no entry was missed and none came twice.
        EXPECT_EQ(std::set(visited.begin(), visited.end()).size(), all.size());
        EXPECT_EQ(visited.size(), all.size());
    }
}

TEST(BoxIndex, LosesNoLargeCoordinateAndTakesNoInvalidBox) {
    BoxIndex index;
    EXPECT_TRUE(index.Nearest(0, 0).empty());
    // 2^30 - 1 does not fit in the 24 bits of a float's significand, so an index that stored
    // floats would move this box.
    const IndexBox far = IndexBox::Around(1073741823, -536870911);
    index.Insert(far, 7);
    index.Insert(IndexBox::Around(NAN, 0), 8);
    EXPECT_EQ(index.Size(), 1u);
    EXPECT_EQ(index.TouchingSorted(far), index.Nearest(0, 0, 5));
    // The box is there, but under id 7: both must match.
    EXPECT_FALSE(index.Remove(far, 8));
}

}  // namespace
