#pragma once
#include <cstdint>
#include <span>
#include <vector>

// The values of a series on one axis, side by side, with what answers questions about them in logarithmic
// time.
//
// Values are only added and cut at the end; Index() must follow before the next question. One that isn't
// finite lies between its neighbours. Ranges are from `first` up to, but without, `end`.
class GraphValues {
public:
    int Size() const { return int(values_.size()); }
    double operator[](int i) const { return values_[size_t(i)]; }
    struct Run {
        int first, end;
    };
    std::span<const Run> Known() const { return known_; }  // where values were finite
    bool Knows(int i) const;
    void Reserve(int count) { values_.reserve(size_t(count)); }
    void Append(double value);
    void Truncate(int count);
    void Index();  // costs what has changed since the last time

    struct Extremes {
        int lowest, highest;  // indexes
    };
    Extremes ExtremesOf(int first, int end) const;  // of a range that isn't empty

protected:
    std::vector<double> values_;
    int indexed_ = 0;

private:
    static constexpr int kBlock = 8;
    void Bridge(int first, double next);
    Extremes Cell(int level, int i) const;
    void Widen(Extremes& all, const Extremes& part) const;

    std::vector<std::vector<Extremes>> pyramid_;  // each cell sums up a block of the level below
    std::vector<Run> known_;
};

// The values on an X axis. They rise, but for jumps back such as that of the time of day at midnight.
class GraphAbscissas : public GraphValues {
public:
    void Index();

    std::span<const Run> Runs() const { return runs_; }        // none of them falls
    int FirstAtLeast(int first, int end, double value) const;  // within a run; `end`: none
    int64_t CommonDivisor() const { return divisor_; }         // of their whole parts; 0: all are 0

private:
    std::vector<Run> runs_;
    int64_t divisor_ = 0;
};
