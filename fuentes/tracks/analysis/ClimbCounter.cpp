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

void ClimbCounter::Sample(const PointBlock& points, int i, bool is_last) {
    const TPuntVol& point = points[i];
    double altitude = points.AltitudeOf(point, source_);
    if (altitude < -1000) {
        if (!started_) return;
        altitude = altitude_;
    }
    const double change = started_ ? sign_ * (altitude - altitude_) : 0;
    started_ = true;
    altitude_ = altitude, time_ = point.Temps, distance_ = point.DistAcum;
    if (change > -threshold_) {
        climb_ += change;
        dip_ = change < 0 ? dip_ - change : 0;
    }
    if (change <= -threshold_ || dip_ > threshold_ || is_last) {
        if (climb_ > threshold_) total_ += climb_;
        climb_ = 0;
    }
}

void ClimbCounter::Run(const PointBlock& points, int end) {
    for (; next_ < end; next_++) {
        const TPuntVol& point = points[next_];
        if (points.AltitudeOf(point, source_) < -1000) continue;
        if (!started_ || point.Temps - time_ > kSampleSeconds || point.DistAcum - distance_ > kSampleMetres)
            Sample(points, next_, false);
    }
}

float ClimbCounter::Total(const PointBlock& points, int last) const {
    ClimbCounter rest = *this;
    rest.Run(points, last);
    rest.Sample(points, last, true);
    return float(rest.total_);
}
