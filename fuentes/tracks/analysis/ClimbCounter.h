#pragma once
#include "tracks/PointBlock.h"
#include "tracks/analysis/ClimbSum.h"

// The climbs of a track, or its descents. None goes over a break: what lies between two stretches wasn't
// travelled. A copy can go on from where this one stands.
class ClimbCounter {
public:
    ClimbCounter(int first, bool ascent);

    bool SameSettings(const ClimbCounter& other) const;
    void Run(const PointBlock& points, int end);            // up to before that point
    float Total(const PointBlock& points, int last) const;  // if the track ended at a point not yet passed
    void PassedPointsGo(int count) { next_ -= count; }      // their climbs still count

private:
    int next_;
    float sign_, threshold_;
    AltitudeSource source_;
    bool started_ = false;
    double altitude_ = 0, time_ = 0, distance_ = 0;  // of the last point that has an altitude
    ClimbSum sum_;
};
