/*
 * Checks that parallel loops reach each item exactly once, count finished pieces in a monitor, and
 * end early on a cancel or an exception.
 */
#include "base/threads/Parallel.h"

#include <gtest/gtest.h>

#include "base/TMonitorProc.h"

TEST(Parallel, DoesEachItemOnceAndCountsThePieces) {
    std::vector<int> done(1001);
    TMonitorProc monitor;
    const auto run = [&](size_t begin, size_t end) {
        ParallelFor(end - begin, [&](size_t i) { done[begin + i]++; });
    };
    EXPECT_TRUE(ParallelRuns(done.size(), 10, run, &monitor));
    EXPECT_EQ(done, std::vector(done.size(), 1));
    // 1001 items in pieces of 10 make 100 full pieces and one of a single item.
    EXPECT_EQ(monitor.Position, 101);
}

TEST(Parallel, StopsOnACancelAndOnAnException) {
    TMonitorProc monitor;
    EXPECT_FALSE(ParallelFor(
        100000, [&](size_t) { monitor.Cancelar(); }, &monitor));
    // The exception is thrown inside a piece and has to arrive in the calling thread.
    EXPECT_THROW(ParallelFor(100, [](size_t) { throw std::runtime_error("piece"); }), std::runtime_error);
}
