#include "tracks/analysis/ClimbCounter.h"

#include "settings/TConfig.h"

namespace {
constexpr double kSampleSeconds = 10, kSampleMetres = 50;
}

ClimbCounter::ClimbCounter(int first, bool ascent)
    : next_(first),
      sign_(ascent ? 1 : -1),
      threshold_(Config->Tracks.Minumum_Altitude_Acumulation),
      source_(ChosenAltitudeSource()) {}

bool ClimbCounter::SameSettings(const ClimbCounter& other) const {
    return threshold_ == other.threshold_ && source_ == other.source_;
}

void ClimbCounter::Sample(double altitude) {
    climb_ = std::max(climb_ + sign_ * (altitude - altitude_), 0.0);  // it begins at its foot
    top_ = std::max(top_, climb_);
    altitude_ = altitude;
    if (top_ - climb_ > threshold_) EndClimb();
}

void ClimbCounter::EndClimb() {
    if (top_ > threshold_) total_ += top_;
    climb_ = top_ = 0;
}

void ClimbCounter::EndStretch() {
    if (!std::exchange(started_, false)) return;
    Sample(latest_);
    EndClimb();
}

void ClimbCounter::Run(const PointBlock& points, int end) {
    for (; next_ < end; next_++) {
        const TPuntVol& point = points[next_];
        if (!point.Estado.joined) EndStretch();
        const double altitude = points.AltitudeOf(point, source_);
        if (altitude < -1000) continue;
        latest_ = altitude;
        if (!started_)
            altitude_ = altitude;
        else if (point.Temps - time_ > kSampleSeconds || point.DistAcum - distance_ > kSampleMetres)
            Sample(altitude);
        else
            continue;
        started_ = true, time_ = point.Temps, distance_ = point.DistAcum;
    }
}

float ClimbCounter::Total(const PointBlock& points, int last) const {
    ClimbCounter rest = *this;
    rest.Run(points, last + 1);
    rest.EndStretch();
    return float(rest.total_);
}
