/*
 * Changes and searches a set of rows kept as sorted runs. Binary search finds the runs concerned,
 * and adding replaces them by one. Removing cuts them out and adds back what sticks out on either
 * side.
 */
#include "frames/lists/RowRanges.h"

#include <algorithm>

int RowRanges::Count() const {
    int count = 0;
    for (const Range& range : ranges_) count += range.end - range.first;
    return count;
}

bool RowRanges::Contains(int row) const {
    const auto range = std::ranges::upper_bound(ranges_, row, {}, &Range::end);
    return range != ranges_.end() && range->first <= row;
}

void RowRanges::Add(int first, int end) {
    if (first >= end) return;
    // Runs that merely touch are merged too: with 0–3 and 5–8, ends excluded, adding 3–5 leaves
    // 0–8.
    const auto from = std::ranges::lower_bound(ranges_, first, {}, &Range::end);
    const auto to = std::ranges::upper_bound(ranges_, end, {}, &Range::first);
    if (from < to) {
        first = std::min(first, from->first);
        end = std::max(end, to[-1].end);
    }
    ranges_.insert(ranges_.erase(from, to), {first, end});
}

void RowRanges::Remove(int first, int end) {
    const auto from = std::ranges::upper_bound(ranges_, first, {}, &Range::end);
    // Runs that merely touch stay whole here. Removing 4–6 from 0–10 leaves 0–4 and 6–10.
    const auto to = std::ranges::lower_bound(ranges_, end, {}, &Range::first);
    if (first >= end || from >= to) return;
    const Range before{from->first, first}, after{end, to[-1].end};
    ranges_.erase(from, to);
    Add(before.first, before.end);
    Add(after.first, after.end);
}

void RowRanges::Assign(std::vector<int> rows) {
    std::ranges::sort(rows);
    Clear();
    for (const int row : rows)
        if (row >= 0) Add(row, row + 1);
}
