/*
 * Walks once over the points and gathers in a StepSums the distances, times, extremes and flags of
 * a track, writing or filling the accumulated distance of the points on the way. For each point
 * Run first adds the step that leads to it, then sets its distance, and last lets AddPoint take in
 * the point itself. The state lives in the sums, with next as the place to go on from, so a later
 * call handles only new points. RunInRuns makes separate sums for blocks of points, which Append
 * joins again in their order.
 */
#include "tracks/analysis/StepPass.h"

#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

namespace {
constexpr double kUnrelatedPlaces = 1000000;  // metres: such a step of a receiver counts as none
constexpr double kWasOff = 20;                // times the mean interval
constexpr double kImpossibleSpeed = 1000;
constexpr double kRoughIsEnough = 1000;  // metres
constexpr double kLongStep = 100;        // metres: more than a resting receiver wanders
constexpr double kAltitudeSample = 50;

// One wild fix: neither the way out to it nor the way back was gone.
bool IsLeap(const TPuntVol& point, double metres, double taken) {
    // 5000 m in 2 s are a leap, being more than the 2000 m possible. Without a date or a time that
    // rises nothing can be said, and the step isn't one.
    return metres > kLongStep && point.Temps >= kYear1990 && taken > 0 && metres > kImpossibleSpeed * taken;
}
}  // namespace

double SecondsOfReading(const TPuntVol& before, const TPuntVol& point) {
    constexpr double kLongest = 10;
    // A reading weighs 10 seconds at most, so that a long pause can't dominate the mean; a time
    // that runs back weighs nothing.
    return std::clamp<double>(point.Temps - before.Temps, 0, kLongest);
}

bool IsGap(const PointBlock& points, int i) {
    constexpr double kRest = 60;  // seconds
    const TPuntVol& point = points[i];
    if (!point.Estado.joined || !points.IsFix(point)) return false;
    const TPuntVol& before = points[points.FixBefore(i)];
    // The distances can be compared exactly: a step that added nothing leaves the same sum in both
    // points.
    return point.Temps - before.Temps > kRest && point.DistAcum == before.DistAcum &&
           Distancia(before.Coord, point.Coord) > kLongStep;
}

void SensorSums::Add(float reading, double seconds) {
    max = std::max(max, reading);
    // Readings up to 1 count neither in the sum nor in the time, so coasting or a missing sensor
    // doesn't lower the mean.
    if (reading > 1) sum += reading * seconds, time += seconds;
}

void SensorSums::Add(const SensorSums& more) {
    sum += more.sum, time += more.time;
    max = std::max(max, more.max), highest = std::max(highest, more.highest);
}

void PlainExtent::Add(const TPuntoCoord& p) {
    if (!low.Rellenado()) low = high = p;
    low.lon = std::min(low.lon, p.lon), high.lon = std::max(high.lon, p.lon);
    low.lat = std::min(low.lat, p.lat), high.lat = std::max(high.lat, p.lat);
    low.alt = std::min(low.alt, p.alt), high.alt = std::max(high.alt, p.alt);
}

void PlainExtent::Add(const PlainExtent& more) {
    // The two corners of the other box stand for its whole content. An empty box must not be
    // added, as its corners are no places.
    if (more.low.Rellenado()) Add(more.low), Add(more.high);
}

bool PlainExtent::Widen(TRectCoord& r) const {
    if (!low.Rellenado()) return false;
    r.Incrementa(low);
    r.Incrementa(high);
    return true;
}

// Collects short steps until they make 50 m and only then takes the slope, since the noise of
// altitudes from point to point would add up to a false length. Two steps of 40 m, from 100 to 130
// and on to 160, settle as hypot(80, 60) = 100 m.
void SlopedLength::Add(double metres, float from, float to) {
    if (from_ <= -999) from_ = from;
    if (to > -999) to_ = to;
    if ((flat_ += metres) < kAltitudeSample) return;
    // Saved because the next line replaces the whole object. The following stretch starts at this
    // altitude, or at the next one known if it is missing.
    const float last = to_;
    *this = SlopedLength(Total());
    from_ = to_ = last;
}

// Closes the own open stretch at the seam and goes on with that of the other, which must follow
// directly.
void SlopedLength::Add(const SlopedLength& more) {
    const double before = Total();
    *this = more;
    settled_ += before;
}

double SlopedLength::Total() const {
    // Without an altitude at both ends the open stretch counts as flat.
    return settled_ + std::hypot(flat_, from_ > -999 && to_ > -999 ? to_ - from_ : 0);
}

// The run must be the one that follows these sums, because its next and last_placed replace
// theirs. The seam itself needs no check for rising times and distances: AddPoint compared the
// first point of the run with the one before it.
void StepSums::Append(const StepSums& run) {
    next = run.next, last_placed = run.last_placed;
    steps += run.steps, joined += run.joined, section_starts += run.section_starts, undated += run.undated;
    moving += run.moving, plain += run.plain, time += run.time;
    moving_3d.Add(run.moving_3d), plain_3d.Add(run.plain_3d);
    vario_min = std::min(vario_min, run.vario_min), vario_max = std::max(vario_max, run.vario_max);
    altitude_min = std::min(altitude_min, run.altitude_min);
    altitude_max = std::max(altitude_max, run.altitude_max);
    highest_temperature = std::max(highest_temperature, run.highest_temperature);
    cadence.Add(run.cadence), wheel.Add(run.wheel), pulse.Add(run.pulse);
    extent.Add(run.extent), valid_extent.Add(run.valid_extent);
    gps_altitudes |= run.gps_altitudes, baro_altitudes |= run.baro_altitudes;
    coordinate_altitudes |= run.coordinate_altitudes, ground |= run.ground;
    descriptions |= run.descriptions, headings |= run.headings;
    times_rise &= run.times_rise, distances_rise &= run.distances_rise;
}

StepPass::StepPass(PointBlock& points, bool distances_from_file)
    : points_(points),
      from_file_(distances_from_file),
      least_speed_(Config->TiempoReal.MinSpeed_Moving2),
      source_(ChosenAltitudeSource()) {}

// By the speed from the point before to the point after. Former distances of its own don't count. Without a
// time that rises nobody knows.
bool StepPass::IsMoving(int from, int i) const {
    const TPuntVol &a = points_[from], &point = points_[i];
    if (points_.TimeOf(point) <= points_.TimeOf(a)) return true;
    if (point.VelSuelo > 0) return point.VelSuelo >= least_speed_;
    const TPuntVol& next = points_[points_.FixAfter(i)];
    // Measures up to the fix after, if that is later, which evens out the error of a single
    // position; otherwise the step stands alone.
    const TPuntVol& b = next.Temps > point.Temps ? next : point;
    const double seconds = b.Temps - a.Temps;
    double metres = from_file_ ? b.DistAcum - a.DistAcum : -1;
    if (metres < 0) {  // mostly a rough distance is enough, which takes a third of the time
        metres = Distancia(a.Coord, b.Coord, DIST_Plane);
        // The exact distance is needed where the rough one could tip the decision. With a least
        // speed of 1 m/s and 10 s, 15 m are measured again, being less than 20, but 25 m are not.
        if (metres > kRoughIsEnough || metres < 2 * least_speed_ * seconds ||
            metres > kImpossibleSpeed / 2 * seconds)
            metres = Distancia(a.Coord, b.Coord);
    }
    const double speed = seconds < kSameMoment ? 0 : metres / seconds;
    // An impossible speed counts as standing still, and a slow one may yet be a turn, which
    // KeepsPace finds out.
    return (speed > kImpossibleSpeed ? 0 : speed) >= least_speed_ || KeepsPace(from, i);
}

// Who turns back where he came from is soon at the same place, too, but as fast as on the way there. A
// receiver that wanders has no pace, or hops to and fro.
bool StepPass::KeepsPace(int from, int i) const {
    constexpr double kEven = 1.1;
    const int around[] = {points_.FixBefore(from), from, i, points_.FixAfter(i)};
    double slowest = INFINITY, fastest = 0;
    for (size_t k = 1; k < std::size(around); k++) {
        const TPuntVol &a = points_[around[k - 1]], &b = points_[around[k]];
        const double seconds = b.Temps - a.Temps;
        if (seconds < kSameMoment) return false;
        const double speed = Distancia(a.Coord, b.Coord) / seconds;
        slowest = std::min(slowest, speed), fastest = std::max(fastest, speed);
    }
    const TPuntoCoord& turn = points_[i].Coord;
    // The last condition tells a turn from hopping. At places 0, 10, 20 and 10 the first lies
    // farther from the turn at 20 than the second, so he came straight on; at 20, 10, 20 and 10
    // the first lies on the turn itself.
    return slowest >= least_speed_ && fastest <= std::min(kEven * slowest, kImpossibleSpeed) &&
           Distancia(points_[around[0]].Coord, turn) > Distancia(points_[from].Coord, turn);
}

// Whether a long step was planned, with times by a speed if any. A receiver leaps, or was off meanwhile.
bool StepPass::IsDrawn(const TPuntVol& point, double metres, double taken) const {
    if (point.Temps < kYear1990 || taken == 0) return true;
    const int count = points_.Numero();
    const double interval = (points_[count - 1].Temps - points_[0].Temps) / count;
    // Asked only for steps of 1000 km or more. At 1000 m/s these take at least 1000 s, so with
    // dated points the mean interval must be 50 s or more.
    return metres <= kImpossibleSpeed * taken && taken <= kWasOff * interval;
}

double StepPass::AddStep(StepSums& sums, int i) {
    const TPuntVol &previous = points_[i - 1], &point = points_[i];
    const double seconds = SecondsOfReading(previous, point);
    sums.time += points_.TimeOf(point) - points_.TimeOf(previous);
    sums.steps++;
    sums.cadence.Add(float(point.GetRPMCadencia()), seconds);
    sums.wheel.Add(point.GetRPMVelocidad(), seconds);
    sums.pulse.Add(float(point.GetHRMPulso()), seconds);

    // An invalid fix has already given its time and sensor readings, but adds no climb rate or
    // distance.
    if (points_.IsInvalidFix(point)) return 0;
    saw_recorded_vario |= point.Vario > -100;
    AddClimbRate(points_, i, source_, sums.vario_min, sums.vario_max);

    // A point without a fix doesn't move last_placed, so the next fix is measured from the last
    // good one.
    if (sums.last_placed < 0 || !points_.IsFix(point)) return 0;
    const TPuntVol& start = points_[sums.last_placed];
    double flat = Distancia(start.Coord, point.Coord);
    const double taken = point.Temps - start.Temps;
    // Written as a negation so that a distance that is not a number also becomes 0.
    if (!(flat >= 0) || (flat >= kUnrelatedPlaces && !IsDrawn(point, flat, taken))) flat = 0;
    const float low = points_.AltitudeOf(start, source_), high = points_.AltitudeOf(point, source_);
    // The plain sums come before the tests for leaps and rest: they hold the steps that the moving
    // sums leave out.
    sums.plain += flat, sums.plain_3d.Add(flat, low, high);
    if (IsLeap(point, flat, taken)) return 0;
    // After a long step the track may turn back, so that its neighbours lie side by side.
    const bool clear = flat > kLongStep && flat >= least_speed_ * taken && flat <= kImpossibleSpeed * taken;
    if (!clear && !IsMoving(sums.last_placed, i)) return 0;
    sums.moving += flat, sums.moving_3d.Add(flat, low, high);
    return flat;
}

// On a treadmill or in a pool the points themselves know how far it was, each recording from its own start.
// Between two fixes their way is known.
double StepPass::AddToldStep(StepSums& sums, int i) {
    const auto told_by = [&](int k) { return points_[k].Coord.Rellenado() ? -1 : points_[k].DistAcum; };
    // Run overwrites the distance of a point after this call, so the value read from the previous
    // point is remembered in told_. It is read from the point itself only when that one wasn't
    // handled here just before.
    if (told_by_ != i - 1) told_ = i > 0 ? told_by(i - 1) : -1;
    told_by_ = i;
    const double before = told_, told = told_by(i);
    if (told < 0) return 0;
    told_ = told;
    if (before < 0 || sums.last_placed >= 0) return 0;
    // A fall means that a new recording began: 100, 150, 0 and 30 add 50, 0 and 30.
    const double metres = std::max(told - before, 0.0);
    sums.plain += metres, sums.plain_3d.Add(metres, TPuntVol::kNoAltitude, TPuntVol::kNoAltitude);
    sums.moving += metres, sums.moving_3d.Add(metres, TPuntVol::kNoAltitude, TPuntVol::kNoAltitude);
    return metres;
}

void StepPass::AddPoint(StepSums& sums, int i) {
    TPuntVol& point = points_[i];
    if (point.VerificaValores()) sums.extent.Add(point.Coord);
    // Moves last_placed on to this point, so AddStep must have measured its step before.
    if (points_.IsFix(point)) sums.valid_extent.Add(point.Coord), sums.last_placed = i;
    sums.gps_altitudes |= IsMeasuredAltitude(point.AlturaGPS);
    sums.baro_altitudes |= IsMeasuredAltitude(point.AlturaBaro);
    sums.coordinate_altitudes |= IsMeasuredAltitude(point.Coord.alt);
    sums.ground |= point.AlturaSuelo >= 1 && !point.Estado.painted_ground;
    sums.headings |= point.Estado.heading != 0;
    sums.undated += point.Temps < kYear1990;
    if (const float altitude = points_.AltitudeOf(point, source_); altitude >= -990) {
        sums.altitude_min = std::min(sums.altitude_min, altitude);
        sums.altitude_max = std::max(sums.altitude_max, altitude);
    }
    // The highest reading takes in points that aren't joined, too, whereas max grows only with
    // steps.
    sums.pulse.highest = std::max(sums.pulse.highest, float(point.GetHRMPulso()));
    sums.cadence.highest = std::max(sums.cadence.highest, float(point.GetRPMCadencia()));
    if (point.TieneTemperatura())
        sums.highest_temperature = std::max(sums.highest_temperature, point.GetTemperatura());
    if (const TDatosTramoTrack* section = point.DatosTramo()) {
        sums.section_starts++;
        sums.descriptions |= section->Nombre.strlen() > 0;
    }
    if (i == 0) return;
    sums.times_rise &= point.Temps >= points_[i - 1].Temps;
    sums.distances_rise &= point.DistAcum >= points_[i - 1].DistAcum;
}

void StepPass::Run(StepSums& sums, int end) {
    for (; sums.next < end; sums.next++) {
        const int i = sums.next;
        TPuntVol& point = points_[i];
        const bool joined = i > 0 && point.Estado.joined;
        // A break in the track: no distance is measured across it, and the sloped lengths must not
        // link the altitudes of both sides.
        if (!joined) sums.last_placed = -1, sums.moving_3d.Break(), sums.plain_3d.Break();
        sums.joined += joined;
        double added = joined ? AddStep(sums, i) : 0;
        if (!point.Coord.Rellenado()) [[unlikely]]
            added += AddToldStep(sums, i);
        if (!from_file_) {
            // Without distances from the file each point gets the way in motion so far, replacing
            // what it held.
            point.DistAcum = sums.start + sums.moving;
        } else if (point.DistAcum < 0) {
            // Only a missing distance is filled in, going on from the point before; the others
            // stay as the file gave them.
            point.DistAcum = i ? points_[i - 1].DistAcum + added : 0;
            filled_distances = true;
        }
        AddPoint(sums, i);
    }
}

void StepPass::RunInRuns(int begin, int end, int last_placed, std::vector<StepSums>& runs) {
    while (begin < end) {
        StepSums run;
        // The first step of a block starts at a fix of the block before, so the blocks must be
        // worked through in order.
        run.next = begin, run.last_placed = last_placed;
        // The sums of a block begin at 0, so the distance reached before it is carried along as an
        // offset.
        if (begin && !from_file_) run.start = points_[begin - 1].DistAcum;
        Run(run, begin = std::min(begin + kRun, end));
        last_placed = run.last_placed;
        runs.push_back(run);
    }
}
