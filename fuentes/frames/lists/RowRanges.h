#pragma once
#include <vector>

// A set of rows, kept as runs: all of ten million take as little as one.
class RowRanges {
public:
    struct Range {
        int first, end;  // `end` is excluded
        bool operator==(const Range&) const = default;
    };

    bool operator==(const RowRanges&) const = default;
    int Count() const;
    int First() const { return ranges_.empty() ? -1 : ranges_.front().first; }
    bool Contains(int row) const;

    void Clear() { ranges_.clear(); }
    void Add(int first, int end);
    void Remove(int first, int end);
    void Toggle(int row) { Contains(row) ? Remove(row, row + 1) : Add(row, row + 1); }
    void Assign(std::vector<int> rows);  // in any order; negative ones are left out

    template <class Visit>
    void ForEach(Visit visit) const {
        for (const Range& range : ranges_)
            for (int row = range.first; row < range.end; row++) visit(row);
    }

private:
    std::vector<Range> ranges_;  // ascending, and none touches the next
};
