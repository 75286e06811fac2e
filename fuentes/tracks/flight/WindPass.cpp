// Wind, airspeed and speed to fly at the points of a track.
#include "tracks/flight/WindPass.h"

#include "tracks/TrackCache.h"
#include "tracks/flight/TPolar.h"

namespace {

// One measured value is enough. Derived ones don't count, or a second pass would take the first
// one's results for measurements.
bool HasOwnAirSpeed(std::span<const TPuntVol> points) {
    constexpr float kLeastAirSpeed = 0.1f;
    return std::ranges::any_of(points, [](const TPuntVol& point) {
        return point.VelAire() > kLeastAirSpeed && !point.HasDerivedAirSpeed();
    });
}

}  // namespace

float CourseAt(const TVolGPS& track, int i) {
    const PointBlock& points = track.puntos;
    // Without a recorded heading the line from the fix before to the fix after gives the course:
    // with equal steps of 10 and 30 degrees, 20. At the last fix it is that of the step before,
    // and changes when a point is added.
    if (points[i].Estado.heading != TFlagsPunt::kNoHeading) return track.Rumbo_Punto(i);
    return float(CourseBetween(points[points.FixBefore(i)].Coord, points[points.FixAfter(i)].Coord));
}

WindPass::WindPass(const TVolGPS& track) : derives_air_speed_(!HasOwnAirSpeed(track.puntos.Block())) {}

void WindPass::Run(TVolGPS& track) {
    const int last = track.NumeroPuntos() - 1;
    if (next_ > last) return;
    // Points that came since the last run may bring an airspeed of their own; from then on none is
    // derived any more.
    derives_air_speed_ = derives_air_speed_ && !HasOwnAirSpeed(track.puntos.Block().subspan(next_ + 1));
    // With a last point of 100 and a reach of 2, say, the points up to 97 are settled and 98 to
    // 100 are left to the copy.
    for (; next_ < last - kLeapReach; next_++) Visit(track, next_);
    WindPass unsettled(*this);  // points still to come may change these speeds
    for (int i = next_; i <= last; i++) unsettled.Visit(track, i);
}

void WindPass::Visit(TVolGPS& track, int i) {
    TPuntVol& point = track.puntos[i];
    const bool fix = track.puntos.IsFix(point);
    const float speed = track.Velocidad_Punto(i), heading = CourseAt(track, i);
    // Points that are no fixes, and tracks without dates, don't feed the estimate, yet the newest
    // one is still written to them below.
    if (fix && !track.sin_fecha) estimator_.Recalcula(speed, heading, speed_, direction_, point.Temps);
    // Whole degrees, cut off: 1.58 radians are 90.5 degrees and give 90.
    point.SetDerivedWind(speed_, int(direction_ / kRadiansPerDegree));
    if (!derives_air_speed_) return;
    // A speed of -1 means that there is no estimate yet, and counts as calm.
    const double wind = std::max(speed_, 0.0f);
    // The wind direction is where it comes from, so the cosine is positive against the wind. A
    // ground speed of 10 and a head wind of 5 make sqrt(100 + 25 + 100) = 15; a tail wind makes 5.
    // The floor at 0 below catches rounding when both nearly cancel out.
    const double head_wind = wind * std::cos(point.DirViento() * kRadiansPerDegree - heading);
    point.SetDerivedAirSpeed(
        float(std::sqrt(std::max(speed * speed + wind * wind + 2 * speed * head_wind, 0.0))));
}

bool HasOwnWinds(const TVolGPS& track) {
    return std::ranges::any_of(track.puntos.Block(), [](const TPuntVol& point) {
        return point.VelViento() > 0 && !point.HasDerivedWind();
    });
}

bool HasOwnAirSpeeds(const TVolGPS& track) { return HasOwnAirSpeed(track.puntos.Block()); }

bool TVolGPS::Calcula_Vientos() {
    cache_->Changed(true);
    // Has to follow Changed, so that the epoch takes the new version.
    cache_->epoch = cache_->version.load();  // all is painted and ranged anew, but the boxes still hold
    cache_->wind = std::make_shared<WindPass>(*this);
    cache_->wind->Run(*this);
    return true;
}

TPolar* TVolGPS::Abre_Polar() {
    TrackCache::Polar& kept = cache_->polar;
    if (kept.name != nombre_polar) {
        // The name is kept even if reading fails and `own` is dropped, so a bad file isn't read
        // again until the name changes.
        kept = {nombre_polar, std::make_shared<TPolar>()};
        if (DString ignored; !nombre_polar.strlen() || !kept.own->Lee(nombre_polar, ignored))
            kept.own.reset();
    }
    if (kept.own) return kept.own.get();
    // A file that is missing is looked for once, not for each point.
    return GetDefaultPolar(std::exchange(kept.asked_in, cache_->epoch) != cache_->epoch);
}

float TVolGPS::Calcula_VelocidadMcCready(int i) {
    const TPolar* polar = puntos.Existe(i) ? Abre_Polar() : nullptr;
    if (!polar) return 0;
    const float expected_climb = std::max(Vario(i), 0.0f);  // sinking is no reason to fly slower
    // The polar gets its angles in radians, whereas the points hold the wind direction in degrees.
    return float(polar->Vel_McCready(expected_climb, Rumbo_Punto(i), Vel_Viento_Punto(i),
                                     Dir_Viento_Punto(i) * kRadiansPerDegree));
}
