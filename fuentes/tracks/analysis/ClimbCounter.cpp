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
    const double change = sign_ * (altitude - altitude_);
    altitude_ = altitude;
    if (change > -threshold_) {
        climb_ += change;
        dip_ = change < 0 ? dip_ - change : 0;
    }
    if (change <= -threshold_ || dip_ > threshold_) EndClimb();
}

void ClimbCounter::EndClimb() {
    if (climb_ > threshold_) total_ += climb_;
    climb_ = 0;
}

void ClimbCounter::EndStretch() {
    if (!std::exchange(started_, false)) return;
    Sample(latest_);
    EndClimb();
    dip_ = 0;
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
