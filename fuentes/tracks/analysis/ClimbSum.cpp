/*
 * Gathers small steps into samples and follows one climb by its foot and top. A climb enters the
 * total only when it ends, so Total ends it on a copy, while EndStretch resets everything but the
 * total.
 */
#include "tracks/analysis/ClimbSum.h"

#include <algorithm>

namespace {
constexpr double kSampleSeconds = 10, kSampleMetres = 50;
}

void ClimbSum::Step(double climb, double seconds, double metres, double threshold) {
    altitude_ += climb;
    seconds_ += seconds, metres_ += metres;
    lowest_ = std::min(lowest_, altitude_), highest_ = std::max(highest_, altitude_);
    if (seconds_ > kSampleSeconds || metres_ > kSampleMetres) Sample(threshold);
}

void ClimbSum::Sample(double threshold) {
    if (sample_ == foot_) lowest_foot_ = std::min(lowest_foot_, lowest_);
    if (sample_ == top_) highest_top_ = std::max(highest_top_, highest_);
    // With a threshold of 5, samples of 0, 20, 16, 30 and 24 make one climb: the dip of 4 is
    // passed over, the drop of 6 ends it, and 24 is the next foot.
    if (altitude_ <= foot_ || top_ - altitude_ > threshold) {
        EndClimb(threshold);
        foot_ = top_ = altitude_;
        lowest_foot_ = lowest_;
    } else if (altitude_ >= top_) {
        top_ = altitude_, highest_top_ = highest_;
    }
    sample_ = lowest_ = highest_ = altitude_;
    seconds_ = metres_ = 0;
}

void ClimbSum::EndClimb(double threshold) {
    if (top_ - foot_ > threshold) total_ += highest_top_ - lowest_foot_;
}

void ClimbSum::EndStretch(double threshold) {
    Sample(threshold);
    EndClimb(threshold);
    const double total = total_;
    *this = {};
    total_ = total;
}

double ClimbSum::Total(double threshold) const {
    ClimbSum ended = *this;
    ended.EndStretch(threshold);
    return ended.total_;
}

double ClimbSum::Pending(double threshold) const {
    return std::max(top_, altitude_) - foot_ > threshold ? 0 : std::max(altitude_ - foot_, 0.0);
}
