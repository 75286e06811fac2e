#pragma once
#include <span>
#include <vector>

// Heights of a grid as an edit found them, so that undo can put them back. The edit goes from row to row.
class FormerHeights {
public:
    struct Run {
        int column, row;  // of its first height
        std::vector<float> heights;
    };

    void Add(int column, int row, float height) {
        if (runs_.empty() || runs_.back().row != row ||
            runs_.back().column + int(runs_.back().heights.size()) != column)
            runs_.push_back({column, row, {}});
        runs_.back().heights.push_back(height);
    }
    std::span<const Run> Runs() const { return runs_; }
    size_t Bytes() const {
        size_t bytes = 0;
        for (const Run& run : runs_) bytes += sizeof run + run.heights.capacity() * sizeof(float);
        return bytes;
    }

private:
    std::vector<Run> runs_;
};
