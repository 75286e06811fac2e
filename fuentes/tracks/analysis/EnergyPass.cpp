/*
 * Walks the points of a track in order and adds up energy, time climbing, time standing, the
 * highest speed and the range of slopes. For each point Run moves the slope window, deals with a
 * break, updates the speed and then adds the step from the point before, which relies on that
 * speed. All state stays with the pass, so that a later Run goes on from the next point. Publish
 * copies the results into the totals.
 */
#include "tracks/analysis/EnergyPass.h"

#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

namespace {
constexpr int kPowerReach = 4;        // points each way, for the climb rate
constexpr float kLeastClimb = 0.01f;  // m/s
}  // namespace

EnergyPass::EnergyPass(const TVolGPS& track)
    : inputs_{PowerModel(track), Config->TiempoReal.MinSpeed_Moving2, Config->Tracks.Slope_Distance_To_Use,
              ChosenAltitudeSource(), track.con_posiciones} {}

// Both ends only move forward, which keeps the whole walk linear but needs distances that never
// fall. With a reach of 50 m and points at 0, 30, 60 and 90 m, the window of the last one starts
// at 30 m. Neither end crosses into another stretch.
void EnergyPass::SlideWindow(const TVolGPS& track, int i) {
    const PointBlock& points = track.puntos;
    const double here = points[i].DistAcum;
    const auto goes_on = [&] { return ahead_ < points.Numero() - 1 && points[ahead_ + 1].Estado.joined; };
    if (!points[i].Estado.joined) back_ = i;
    while (back_ < i && here - points[back_ + 1].DistAcum >= inputs_.slope_reach) back_++;
    ahead_ = std::max(ahead_, i);
    while (goes_on() && points[ahead_].DistAcum - here < inputs_.slope_reach) ahead_++;
}

bool HasMovedOn(const TPuntVol& from, const TPuntVol& to, float slowest) {
    constexpr double kWandering = 15;  // metres, of a receiver that stands
    // At a slowest speed of 0.5 m/s, a step of 60 s needs 30 m; one of 20 s needs 15 m, not 10.
    return Distancia(from.Coord, to.Coord) >= std::max(slowest * (to.Temps - from.Temps), kWandering);
}

bool HasRested(const TPuntVol& from, const TPuntVol& to, const PointBlock& way, int last) {
    constexpr double kLongStep = 20, kReach = 600, kIntervals = 20, kShareOfMeanSpeed = 0.25;
    const double seconds = to.Temps - from.Temps;
    if (seconds <= kLongStep || !way.Existe(last)) return false;
    const auto ago = [&](int i) { return std::abs(way[last].Temps - way[i].Temps); };
    int first = last, steps = 0;
    for (int i; (i = way.FixBefore(first)) < first && ago(i) <= kReach; first = i) steps++;
    // Both comparisons are multiplied out, so without earlier fixes they divide by nothing and the
    // answer is false. With a fix every 2 s over 600 s at 4 m/s on average, a step counts as rest
    // if it lasts over 40 s and advances at less than 1 m/s.
    return seconds * steps > kIntervals * ago(first) &&
           Distancia(from.Coord, to.Coord) * ago(first) <
               kShareOfMeanSpeed * (way[last].DistAcum - way[first].DistAcum) * seconds;
}

// Of a treadmill or trainer, whose points have no place: the recorder was halted.
static bool WasPaused(const TPuntVol& from, const TPuntVol& to, float slowest) {
    constexpr double kLongStep = 60;
    const double seconds = to.Temps - from.Temps;
    return seconds > kLongStep && from.DistAcum >= 0 && to.DistAcum - from.DistAcum < slowest * seconds;
}

// Where speeds are on record, none is one of 0.
static bool IsRecordedStop(const PointBlock& points, int before, int i) {
    return points[i].VelSuelo == 0 &&
           (points[before].VelSuelo > 0 || points[points.FixAfter(i)].VelSuelo > 0);
}

// Ways that took no time, as those of drawn pieces, count in no speed.
void EnergyPass::EndMoment(const PointBlock& points, int last) {
    constexpr double kLongestSecond = 340;  // metres: some recorders tell whole seconds only
    // `moment_` is the first of the points that share a time, so this is all the way covered
    // without the clock moving on.
    const double metres = points[last].DistAcum - points[moment_].DistAcum;
    if (metres > kLongestSecond && points.IsFix(points[last])) timeless_way_ += metres;  // not of a pool
}

double EnergyPass::TimelessWay(const PointBlock& points) const {
    EnergyPass ended = *this;
    // The last moment may still be open, as later points can share its time; it is closed on the
    // copy only.
    if (next_ > moment_) ended.EndMoment(points, next_ - 1);
    return ended.timeless_way_;
}

// From one fix to the next.
void EnergyPass::AddMotion(const TVolGPS& track, int from, int i) {
    const TPuntVol &previous = track.puntos[from], &point = track.puntos[i];
    // Time counts from the latest one seen, so a clock that goes back adds nothing twice: after
    // 100, 90 and 105 s, the last step has 5 s, not 15.
    const double time = track.puntos.TimeOf(point),
                 later = time - std::max(track.puntos.TimeOf(previous), latest_);
    if (time > track.puntos.TimeOf(previous)) EndMoment(track.puntos, from), moment_ = i;
    const bool stands = speed_ < inputs_.least_speed || IsRecordedStop(track.puntos, from, i);
    if ((stands && !HasMovedOn(previous, point, inputs_.least_speed)) ||
        HasRested(previous, point, track.puntos, from))
        stopped_ += std::max(later, 0.0);
    latest_ = std::max(latest_, time);
}

// The fixes jitter: only a speed that was held for some seconds counts, unless the recorder measured it.
void EnergyPass::NoteSpeed(const PointBlock& points, int i) {
    constexpr double kHeld = 3;
    const TPuntVol& fix = points[i];
    if (fix.VelSuelo > 0) top_speed_ = std::max(top_speed_, speed_);
    const int from = points.FixBefore(i);
    if (from < i && fix.DistAcum == points[from].DistAcum) return;  // some repeat a place for a while
    if (speed_ <= top_speed_) {
        slower_at_ = fix.Temps, faster_.clear();
        return;
    }
    while (!faster_.empty() && faster_.back().speed >= speed_) faster_.pop_back();
    faster_.push_back({fix.Temps, speed_});
    std::erase_if(faster_, [&](const Moment& m) { return m.time < fix.Temps - kHeld; });
    // Say the top is 5, last undercut at 10 s, and 8, 7 and 9 m/s follow at 11, 12 and 14 s, none
    // of them measured. At 14 s the queue holds 7 and 9, and the top becomes 7, the speed held
    // throughout.
    if (slower_at_ < fix.Temps - kHeld) top_speed_ = std::max(top_speed_, faster_.front().speed);
}

// Who rests, or has nothing on record, isn't moving.
void EnergyPass::PassBreak(const TVolGPS& track, int i) {
    // Run adds no step without a point before, so a break brings no energy, climbing time or
    // slope. Its time goes to the stops below.
    before_ = -1;
    slower_at_ = -INFINITY, faster_.clear();
    const PointBlock& points = track.puntos;
    if (i == 0) return;
    EndMoment(track.puntos, i - 1), moment_ = i;
    const double time = points.TimeAt(points.IsSensorRow(points[i]) ? points.RowBeside(i, 1) : i);
    stopped_ += std::max(time - std::max(points.TimeAt(i - 1), latest_), 0.0);
    latest_ = std::max(latest_, time);
}

void EnergyPass::AddStep(const TVolGPS& track, int i, float slope) {
    const PointBlock& points = track.puntos;
    const TPuntVol& point = points[i];
    const double seconds = points.TimeOf(point) - points.TimeAt(before_);

    const bool fix = points.IsFix(point);
    // Kept to see below whether this very step added standing time; if so, the power is reckoned
    // with a speed of 0.
    const double stopped = stopped_;
    if (const int from = points.FixBefore(i); fix && from < i) AddMotion(track, from, i);
    if (!inputs_.placed && WasPaused(points[before_], point, inputs_.least_speed)) stopped_ += seconds;
    // Rows of the pulse between two fixes have no speed of their own.
    const float moving = !fix && point.VelSuelo > 0 ? point.VelSuelo : speed_,
                speed = stopped_ > stopped ? 0 : moving;  // whoever goes on at once has rested all the same
    const PowerModel& power = inputs_.power;
    const float measured =
        power.Measured(point, speed, ClimbRate(track.puntos, i, kPowerReach, inputs_.source));
    // Negative power isn't taken off the sum: 150 W over 2 s add 300 J, -50 W add nothing.
    const double energy = std::max(measured * seconds, 0.0);
    const double estimated = std::max(power.Estimated(point, speed, slope, measured) * seconds, 0.0);
    energy_ += energy, estimated_ += estimated;
    const float vario = point.Vario > -100 ? point.Vario : ClimbRate(track.puntos, i, 1, inputs_.source);
    if (vario > kLeastClimb)
        climbing_ += seconds, energy_climbing_ += energy, estimated_climbing_ += estimated;
    slope_min_ = std::min(slope_min_, slope), slope_max_ = std::max(slope_max_, slope);
}

// Until the next place nobody knows whether he stands there.
static bool MayBeRepeated(const PointBlock& points, int i) {
    const TPuntVol &last = points.Last(), &point = points[i];
    return last.Coord == point.Coord && std::abs(last.Temps - point.Temps) <= kLongestRepeat;
}

void EnergyPass::Run(const TVolGPS& track, int end, bool settled_only) {
    const bool slides = DistancesRise(track);
    const int last = track.NumeroPuntos() - 1;
    for (; next_ < end; next_++) {
        const int i = next_;
        if (slides) SlideWindow(track, i);
        // A point is settled only when no window around it reaches the last point. Of 100 points,
        // 88 is the last index that can pass, as 89 + 10 is 99. `next_` stays at the refused
        // point, where a later run takes up again.
        if (settled_only && slides && std::max(ahead_, i + std::max(kPowerReach, kLeapReach)) >= last) return;
        if (settled_only && (!slides || MayBeRepeated(track.puntos, i))) return;
        if (!track.puntos[i].Estado.joined || IsGap(track.puntos, i)) PassBreak(track, i);
        // `before_` stays as it was, so the next valid point's step also covers the time of those
        // left out.
        if (track.puntos.IsInvalidFix(track.puntos[i])) continue;
        if (!inputs_.placed || track.puntos.IsFix(track.puntos[i]))
            speed_ = track.Velocidad_Punto(i), NoteSpeed(track.puntos, i);
        if (before_ >= 0)
            AddStep(track, i,
                    slides ? SlopeBetween(track.puntos, back_,
                                          IsLongLeg(track.puntos, i, inputs_.slope_reach) ? i : ahead_,
                                          inputs_.source)
                           : track.Calcula_Pendiente_Punto(i));
        before_ = i;
    }
}

void EnergyPass::Publish(TrackTotals& totals) const {
    // The timeless way isn't handed over here, as its last moment may be open; TimelessWay answers
    // for it.
    totals.velocidad_max = top_speed_;
    totals.tiempo_parado = stopped_;
    totals.tiempo_subiendo = climbing_;
    totals.energia = energy_, totals.energia_subiendo = energy_climbing_;
    totals.energia_estimada = estimated_, totals.energia_estimada_subiendo = estimated_climbing_;
    totals.pendiente_min = slope_min_, totals.pendiente_max = slope_max_;
}
