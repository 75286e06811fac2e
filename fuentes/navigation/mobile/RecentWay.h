#pragma once

class TVolGPS;

// How fast one has travelled of late on a track that grows, with the stops left out.
//
// Asked at each position, it costs the steps that have come and gone since, and not all of that time.
class RecentWay {
public:
    // m/s of the steps that begin at most `seconds` before the last point, and are at least as fast as
    // `slowest`. Negative: there are none.
    double Speed(const TVolGPS& track, double seconds, float slowest);

private:
    struct Source {  // the sums hold while it stays the same
        const TVolGPS* track = nullptr;
        unsigned layout = 0;
        unsigned long long epoch = 0;
        double seconds = 0;
        float slowest = 0;
        bool operator==(const Source&) const = default;
    };
    bool GetsOn(const TVolGPS& track, int step) const;
    void Count(const TVolGPS& track, int step, int times);  // the step that ends at that point

    Source source_;
    int first_ = 0, last_ = 0;  // the points between which steps were looked at
    int summedUpTo_ = 0;        // ... when all were
    int steps_ = 0;             // that count
    double metres_ = 0, seconds_ = 0;
};
