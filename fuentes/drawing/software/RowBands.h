#pragma once
#include <algorithm>

#include "base/threads/Parallel.h"

// Calls draw(from, to) for the rows from `top` to before `bottom`: in bands for all cores, where as many
// pixels as these are worth it. The bands are drawn at the same time, in any order.
template <class Draw>
void DrawInBands(int top, int bottom, int64_t pixels, const Draw& draw) {
    constexpr int64_t kLeastShare = 500'000;
    const int64_t rows = int64_t{bottom} - top;
    if (rows <= 0) return;
    const int64_t bands =
        std::clamp<int64_t>(pixels / kLeastShare, 1, std::min<int64_t>(WorkerCount(), rows));
    ParallelFor(size_t(bands), [&](size_t k) {
        draw(top + int(rows * int64_t(k) / bands), top + int(rows * int64_t(k + 1) / bands));
    });
}
