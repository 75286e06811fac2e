#pragma once
#include "tracks/PointBlock.h"

// Adds up the climbs of a track, or its descents, without the noise of its altitudes: it takes a sample every
// 10 seconds or 50 metres, and counts a climb from its foot to its top when it exceeds the threshold of the
// settings. A climb goes on through smaller dips, but not over a break: what lies between two stretches
// wasn't travelled. A copy can go on from where this one stands.
class ClimbCounter {
public:
    ClimbCounter(int first, bool ascent);

    bool SameSettings(const ClimbCounter& other) const;
    void Run(const PointBlock& points, int end);            // up to before that point
    float Total(const PointBlock& points, int last) const;  // if the track ended at a point not yet passed
    void PassedPointsGo(int count) { next_ -= count; }      // their climbs still count

private:
    void Sample(double altitude);
    void EndClimb();
    void EndStretch();

    int next_;
    float sign_, threshold_;
    AltitudeSource source_;
    bool started_ = false;
    double altitude_ = 0, time_ = 0, distance_ = 0;  // of the last sample
    double latest_ = 0;                              // altitude
    double climb_ = 0, top_ = 0, total_ = 0;         // the present one, and what it had come to
};
