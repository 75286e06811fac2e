#include "charts/graphs/GraphValues.h"

#include <algorithm>
#include <cmath>
#include <numeric>

void GraphValues::Append(double value) {
    // For the time being an unknown value repeats the last one; the next known value turns such a
    // gap into a slope.
    if (!std::isfinite(value)) [[unlikely]] {
        value = values_.empty() ? 0 : values_.back();
    } else {
        if (known_.empty()) [[unlikely]] {
            std::ranges::fill(values_, value);
            indexed_ = 0;
        }
        if (known_.empty() || known_.back().end != Size()) [[unlikely]] {
            if (!known_.empty()) Bridge(known_.back().end, value);
            known_.push_back({Size(), Size()});
        }
        known_.back().end++;
    }
    values_.push_back(value);
}

// From `first` to the end none is known; `next` follows.
void GraphValues::Bridge(int first, double next) {
    // Append calls this before it stores `next`, so Size() is the index `next` will get. With 10
    // at index 3, unknowns at 4 and 5 and 40 to follow, there are 3 steps, and the two become 20
    // and 30.
    const double before = (*this)[first - 1], steps = Size() - first + 1;
    for (int i = first; i < Size(); i++)
        values_[size_t(i)] = std::lerp(before, next, (i - first + 1) / steps);
    indexed_ = std::min(indexed_, first);
}

// The run before the first one that starts after `i` is the only one that can hold it.
bool GraphValues::Knows(int i) const {
    const auto after = std::ranges::upper_bound(known_, i, {}, &Run::first);
    return after != known_.begin() && i < std::prev(after)->end;
}

void GraphValues::Truncate(int count) {
    if (count >= Size()) return;
    values_.resize(size_t(count));
    indexed_ = std::min(indexed_, count);
    while (!known_.empty() && known_.back().first >= count) known_.pop_back();
    if (known_.empty()) return;
    known_.back().end = std::min(known_.back().end, count);
    // Unknown values at the new end sloped towards a value that has been cut off; now they repeat
    // the last known one, just as Append would have left them.
    Bridge(known_.back().end, (*this)[known_.back().end - 1]);  // what followed is gone
}

// Level -1 is that of the values themselves.
inline GraphValues::Extremes GraphValues::Cell(int level, int i) const {
    return level < 0 ? Extremes{i, i} : pyramid_[size_t(level)][size_t(i)];
}

inline void GraphValues::Widen(Extremes& all, const Extremes& part) const {
    if ((*this)[part.lowest] < (*this)[all.lowest]) all.lowest = part.lowest;
    if ((*this)[part.highest] > (*this)[all.highest]) all.highest = part.highest;
}

// Only whole blocks have a cell.
void GraphValues::Index() {
    int level = 0;
    // Blocks that lie wholly before `indexed_` are kept, so after an addition only the later ones
    // are worked out, on each level in turn.
    for (int cells = Size() / kBlock, valid = indexed_ / kBlock; cells;
         cells /= kBlock, valid /= kBlock, level++) {
        if (level == std::ssize(pyramid_)) pyramid_.emplace_back();
        pyramid_[size_t(level)].resize(size_t(cells));
        for (int i = valid; i < cells; i++) {
            Extremes block = Cell(level - 1, i * kBlock);
            for (int k = 1; k < kBlock; k++) Widen(block, Cell(level - 1, i * kBlock + k));
            pyramid_[size_t(level)][size_t(i)] = block;
        }
    }
    // After a truncation there may be fewer levels than before.
    pyramid_.resize(size_t(level));
    indexed_ = Size();
}

// Takes single cells at both ends until the range is aligned to blocks, then goes up a level. If
// kBlock were 10, 7 to 34 would take 7 to 9 and 30 to 33 singly, then two cells of the next level.
// An empty range gives `first` for both.
GraphValues::Extremes GraphValues::ExtremesOf(int first, int end) const {
    Extremes all{first, first};
    for (int level = -1; first < end; level++, first /= kBlock, end /= kBlock) {
        while (first < end && first % kBlock) Widen(all, Cell(level, first++));
        while (first < end && end % kBlock) Widen(all, Cell(level, --end));
    }
    return all;
}

void GraphAbscissas::Index() {
    constexpr double kLargestWhole = 1e15;
    while (!runs_.empty() && runs_.back().first >= indexed_) runs_.pop_back();
    // With no run left the divisor starts again from 0, since gcd(0, v) is v. Otherwise the last
    // run is cut back to what was indexed, and the loop continues it.
    if (runs_.empty())
        divisor_ = 0;
    else
        runs_.back().end = indexed_;
    for (int i = indexed_; i < Size(); i++) {
        const double value = (*this)[i];
        // Equal neighbours stay in one run; only a fall opens another. Index 0 always opens one,
        // so back() on the next line has something to return.
        if (i == 0 || value < (*this)[i - 1]) runs_.push_back({i, i});
        runs_.back().end = i + 1;
        // Fractions are cut off, and larger values left out so that the conversion fits. 1000 and
        // 1500 give 500; once it is 1 it can't change any more.
        if (divisor_ != 1 && std::abs(value) < kLargestWhole) divisor_ = std::gcd(divisor_, int64_t(value));
    }
    // Has to come last, because it moves `indexed_` to the end and the loop above starts from it.
    GraphValues::Index();
}

// The range has to lie within one run, as the search needs ascending values. Returns `end` if all
// are smaller.
int GraphAbscissas::FirstAtLeast(int first, int end, double value) const {
    return int(std::lower_bound(values_.begin() + first, values_.begin() + end, value) - values_.begin());
}
