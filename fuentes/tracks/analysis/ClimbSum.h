#pragma once

// Adds up climbs, or descents, without the noise of the altitudes. It takes a sample every 10 seconds or 50
// metres: a climb counts when its samples rise by more than the threshold, and goes on through smaller dips.
// Then it counts from its foot to its top, wherever between the samples these are.
class ClimbSum {
public:
    void Step(double climb, double seconds, double metres, double threshold);
    void EndStretch(double threshold);
    double Total(double threshold) const;    // if the way ended here
    double Pending(double threshold) const;  // a present climb that doesn't count yet

private:
    void Sample(double threshold);
    void EndClimb(double threshold);

    double altitude_ = 0, sample_ = 0;          // above the start of the stretch
    double seconds_ = 0, metres_ = 0;           // since the last sample
    double lowest_ = 0, highest_ = 0;           // since then
    double foot_ = 0, top_ = 0;                 // of the present climb's samples
    double lowest_foot_ = 0, highest_top_ = 0;  // with the points around them
    double total_ = 0;
};
