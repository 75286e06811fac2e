/*
 * Walks the points once, in order, and hands each change between neighbouring altitudes to a
 * ClimbSum. Descents are the same sum with the sign turned. Run goes on where it stopped, so
 * appended points need no new walk, and Total finishes on a copy to leave that position alone.
 */
#include "tracks/analysis/ClimbCounter.h"

#include "settings/TConfig.h"
#include "tracks/analysis/StepPass.h"

// A lap begins where and when the one before ends.
static bool IsBreak(const PointBlock& points, int i) {
    if (points[i].Estado.joined) return IsGap(points, i);
    return i == 0 || points[i].Coord != points[i - 1].Coord || points[i].Temps != points[i - 1].Temps;
}

ClimbCounter::ClimbCounter(int first, bool ascent)
    : next_(first),
      sign_(ascent ? 1 : -1),
      threshold_(Config->Tracks.Minumum_Altitude_Acumulation),
      source_(ChosenAltitudeSource()) {}

bool ClimbCounter::SameSettings(const ClimbCounter& other) const {
    return threshold_ == other.threshold_ && source_ == other.source_;
}

void ClimbCounter::Run(const PointBlock& points, int end) {
    for (; next_ < end; next_++) {
        const TPuntVol& point = points[next_];
        // This comes before the check of the altitude, so that a break at a point without one
        // still ends the stretch.
        if (IsBreak(points, next_) && std::exchange(started_, false)) sum_.EndStretch(threshold_);
        const double altitude = points.AltitudeOf(point, source_);
        if (altitude < -1000) continue;
        if (std::exchange(started_, true))
            sum_.Step(sign_ * (altitude - altitude_), point.Temps - time_, point.DistAcum - distance_,
                      threshold_);
        altitude_ = altitude, time_ = point.Temps, distance_ = point.DistAcum;
    }
}

float ClimbCounter::Total(const PointBlock& points, int last) const {
    ClimbCounter rest = *this;
    rest.Run(points, last + 1);
    return float(rest.sum_.Total(threshold_));
}
