// How a track moves at one of its points.
#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"

namespace {

constexpr double kImpossibleSpeed = 1000;
constexpr double kEarthRadius = 6371000;
constexpr int kWindLookBack = 40;  // points

// b minus a in stored units, the short way round.
double LongitudeDifference(const TPuntoCoord& a, const TPuntoCoord& b) {
    // Limit stands for half a turn. From 179° to -179° the plain difference is -358°, and the
    // remainder by 360° makes it 2°.
    const double d = double(b.lon) - a.lon;
    return std::abs(d) > TPuntoCoord::Limit ? std::remainder(d, 2.0 * TPuntoCoord::Limit) : d;
}

// Speeds beyond the limit become 0 instead of being capped. The callers rule out a time of about
// zero first, since this divides by it.
float PlausibleSpeed(double metres, double seconds) {
    const double speed = metres / seconds;
    return speed > kImpossibleSpeed ? 0 : float(speed);
}

// A negative wind speed means none on record. If the 40 points before have none either, the point
// returned has a negative one too, and that reaches the caller.
const TPuntVol& PointWithWind(const PointBlock& points, int i) {
    int k = i;
    while (k > 0 && k > i - kWindLookBack && points[k].VelViento() < 0) k--;
    return points[k];
}

// The points nearest to `centre` that lie `reach` metres behind and ahead of it, or else its stretch's ends.
std::pair<int, int> SlopeWindow(const TVolGPS& track, int centre, double reach) {
    const TPuntVol *const begin = track.puntos.begin(), *const here = begin + centre;
    const TPuntVol* const last = track.puntos.end() - 1;
    const auto far_behind = [&](const TPuntVol& p) { return here->DistAcum - p.DistAcum >= reach; };
    const auto near_ahead = [&](const TPuntVol& p) { return p.DistAcum - here->DistAcum < reach; };
    const TPuntVol *back = here, *ahead = here;
    if (DistancesRise(track)) {
        // Both searches halve the range, which works only while distances rise. With distances 0,
        // 40, 80 and 120, reach 50 and the centre at 80, the back end is the point at 0, the last
        // one far enough, and the front end is the last point, at 120, as none lies 50 ahead. The
        // max keeps the back end at the first point when none is far enough.
        back = std::max(std::partition_point(begin, here + 1, far_behind), begin + 1) - 1;
        ahead = std::partition_point(here, last, near_ahead);
        int first = int(back - begin), end = int(ahead - begin);
        // Fewer joined steps than steps in all means that there are breaks. The window then starts
        // no earlier than the last break up to the centre, and ends just before the next one.
        if (CurrentSums(track)->joined < int(last - begin)) {
            first = std::max(FindPoint(track, TrackBox::kBreak, first + 1, centre, true), first);
            if (const int next = FindPoint(track, TrackBox::kBreak, centre + 1, end); next >= 0)
                end = next - 1;
        }
        return {first, end};
    }
    while (back > begin && back->Estado.joined && !far_behind(*back)) back--;
    while (ahead < last && ahead[1].Estado.joined && near_ahead(*ahead)) ahead++;
    return {int(back - begin), int(ahead - begin)};
}

}  // namespace

// Metres east and north on a flat map, with the longitudes shrunk by the cosine of the middle
// latitude, so it suits points near each other. If a position is missing the result is zero, just
// as for two equal places.
vector2D MetresBetween(const TPuntoCoord& a, const TPuntoCoord& b) {
    if (!a.Rellenado() || !b.Rellenado()) return {0, 0};
    constexpr double kRadians = M_PI / TPuntoCoord::Limit;
    const double middle = (double(a.lat) + b.lat) / 2 * kRadians;
    return vector2D(LongitudeDifference(a, b) * std::cos(middle), double(b.lat) - a.lat) *
           (kRadians * kEarthRadius);
}

// Radians clockwise from north, from -π to π: due east, with y at 0, gives π/2. Two equal places
// give 0.
double CourseBetween(const TPuntoCoord& a, const TPuntoCoord& b) {
    const vector2D way = MetresBetween(a, b);
    return std::atan2(way.x, way.y);
}

// If one position is missing the other is returned, whatever the fraction. Whatever else the
// position holds comes from b. The remainder brings a longitude that has crossed the date line
// back into range.
TPuntoCoord Between(const TPuntoCoord& a, const TPuntoCoord& b, double fraction) {
    if (!a.Rellenado() || !b.Rellenado()) return a.Rellenado() ? a : b;
    TPuntoCoord p = b;
    const double lon = a.lon + LongitudeDifference(a, b) * fraction;
    p.lon = int32_t(std::llround(std::remainder(lon, 2.0 * TPuntoCoord::Limit)));
    p.lat = int32_t(std::llround(a.lat + (double(b.lat) - a.lat) * fraction));
    return p;
}

// ---- Speeds

namespace {

// m/s²: what gains or loses more speed is a leap of the receiver. After a start it had no place to go by.
constexpr double kHighestGain = 4, kHardestBraking = 11.11, kHardestBrakingAfterStart = 4;

// Whether it is much faster than the way before that point, or after it.
bool StandsOut(const PointBlock& points, int i, float speed) {
    // Comparing products instead of quotients avoids dividing by a time of zero. At either end of
    // the track one of the two windows shrinks to the point itself, and 0 > 0 is false.
    constexpr double kMuchFaster = 1.5;
    const auto faster = [speed](const TPuntVol& a, const TPuntVol& b) {
        return speed * (b.Temps - a.Temps) > kMuchFaster * (b.DistAcum - a.DistAcum);
    };
    return faster(points[std::max(i - kLeapReach, 0)], points[i]) ||
           faster(points[i], points[std::min(i + kLeapReach, points.Numero() - 1)]);
}

// There the speed holds a step that nothing before it tells to be wild, mixed with the next one.
bool IsBesideStart(const PointBlock& points, int i) {
    // FixBefore gives back its own argument when no fix goes before, so this holds for the first
    // fix of a stretch and for the second.
    const int from = points.FixBefore(i);
    return points.FixBefore(from) == from;
}

// A wild fix, or one that catches up after a rest, isn't what was ridden: then the usual speed around it.
float SpeedWithoutLeap(const PointBlock& points, int i, float speed) {
    std::array<float, 2 * kLeapReach + 1> around;
    int count = 0;
    bool leaps = false;
    double former_seconds = 0, hardest = kHardestBraking;
    const auto goes_on = [&](int k) { return points.Existe(k) && points[k].Estado.joined; };
    int first = i, end = i + 1;  // of its own stretch
    while (first > std::max(i - kLeapReach, 0) && goes_on(first)) first--;
    while (end <= i + kLeapReach && goes_on(end)) end++;
    // Collects the speeds of the steps around the point and looks for a change between neighbours
    // that no rider manages. Rows without a fix, or at the same moment as the fix before, are left
    // out.
    for (int k = first; k < end; k++) {
        const int from = points.FixBefore(k);
        const TPuntVol &point = points[k], &before = points[from];
        const double seconds = point.Temps - before.Temps;
        if (!points.IsFix(point) || seconds < kSameMoment) continue;
        const auto own =
            point.VelSuelo > 0 ? point.VelSuelo : float((point.DistAcum - before.DistAcum) / seconds);
        // The speed of a step belongs to its middle, and two middles lie half the sum of both
        // durations apart. From 5 to 11 m/s with steps of 1 s the gain is 6 / 2 * 2 = 6 m/s²,
        // above 4, so it is a leap.
        const double gain = count ? (own - around[count - 1]) / (former_seconds + seconds) * 2 : 0;
        leaps |= gain > kHighestGain || gain < -hardest;
        // Set after the test, because it is meant for the next step: only a loss of speed right
        // after the first step of a stretch is held to the stricter limit.
        hardest = count || points.FixBefore(from) != from ? kHardestBraking : kHardestBrakingAfterStart;
        around[count++] = own, former_seconds = seconds;
    }
    if (!leaps) return speed;
    // A leap needs two speeds, so count isn't zero here. Of 5, 6, 20, 6 and 5 m/s the median is 6.
    // The min sees to it that the correction can lower a speed but not raise it.
    const auto middle = around.begin() + count / 2;
    std::nth_element(around.begin(), middle, around.begin() + count);
    return std::min(*middle, speed);
}

bool IsBesideSamePlace(const PointBlock& points, int i) {
    const TPuntVol* const point = points.begin() + i;
    return (i > 0 && point[-1].Coord == point->Coord) ||
           (i < points.Numero() - 1 && point[1].Coord == point->Coord);
}

// Some recorders write rows more often than their receiver finds a place. These repeat the last one, and then
// leap: their speed is that from place to place. Nobody who stood is so far off in the last of the steps, and
// where speeds are on record these tell.
std::optional<float> SpeedBetweenPlaces(const PointBlock& points, int i) {
    constexpr int kFewestRows = 3, kMostRows = 100;
    constexpr double kMuchFaster = 1.5;
    const auto repeats = [&](int k) {
        return points[k].Coord == points[i].Coord &&
               std::abs(points[k].Temps - points[i].Temps) <= kLongestRepeat;
    };
    // Widens the run of rows at this place first forwards, then backwards. The forward part comes
    // first because without a leap at its end there is nothing to work out. kMostRows bounds the
    // cost where somebody rests for long.
    int first = i, last = i, rows = 1;
    for (int k; rows < kMostRows && (k = points.FixAfter(last)) > last && repeats(k); last = k) rows++;
    const int next = points.FixAfter(last);
    // Either no fix follows in this stretch, or the place stays the same for too long or over too
    // many rows: then there is no leap whose way could be shared out.
    if (next == last || points[next].Coord == points[i].Coord) return {};
    for (int k; rows < kMostRows && (k = points.FixBefore(first)) < first && repeats(k); first = k) rows++;
    if (rows == kMostRows || rows < kFewestRows || points[first].VelSuelo > 0 || points[next].VelSuelo > 0)
        return {};
    // Three rows at one place at 0, 1 and 2 s and the next place 30 m on at 3 s give 30 m in 3 s,
    // thus 10 m/s for the rows between. The last step takes 1 s, and 30 m is more than the 4 * 1²
    // = 4 m below which he may have been standing.
    const double seconds = points[next].Temps - points[first].Temps,
                 step = points[next].Temps - points[last].Temps,
                 metres = points[next].DistAcum - points[first].DistAcum;
    if (seconds < kSameMoment || seconds >= kLongestRepeat || metres <= kHighestGain * step * step) return {};
    // After a wild place it is another matter.
    const TPuntVol &before = points[points.FixBefore(first, rows)], &start = points[first];
    // The way there, over as many fixes as the run has rows, must have been ridden at no less than
    // two thirds of the new speed. Without such a way nothing confirms the leap, and the ordinary
    // speed is used.
    const double came = start.DistAcum - before.DistAcum;
    if (came <= 0 || metres * (start.Temps - before.Temps) > kMuchFaster * came * seconds) return {};
    return PlausibleSpeed(metres, seconds);
}

}  // namespace

// A speed on record goes before a computed one, and rows that repeat a place are looked at before
// their neighbours are, since the step between equal places would give too little. Both kinds of
// speed then pass the search for leaps.
float TVolGPS::Velocidad_Punto(int i) const {
    if (!puntos.Existe(i) || puntos.IsInvalidFix(puntos[i])) return 0;
    if (puntos[i].VelSuelo <= 0 && IsBesideSamePlace(puntos, i) && puntos.IsFix(puntos[i]))
        if (const auto speed = SpeedBetweenPlaces(puntos, i)) return *speed;
    const float speed = puntos[i].VelSuelo > 0 ? puntos[i].VelSuelo : Velocidad_Punto_Inst(i, 1);
    // Up to 4 m/s a speed stays as it is. The cheap tests come before SpeedWithoutLeap, which has
    // to go through all the steps around.
    if (speed <= kHighestGain || !(StandsOut(puntos, i, speed) || IsBesideStart(puntos, i))) return speed;
    return SpeedWithoutLeap(puntos, i, speed);
}

// Of a track without any position the rows themselves tell how far it was.
static float SpeedByDistances(const PointBlock& points, int i, int reach) {
    // The window stops at breaks, so time and distance belong to one stretch. A distance that
    // falls counts as 0.
    int from = i, to = i;
    while (from > std::max(i - reach, 0) && points[from].Estado.joined) from--;
    while (to < i + reach && points.AreJoined(to, to + 1)) to++;
    const double seconds = points.TimeAt(to) - points.TimeAt(from);
    return seconds < kSameMoment
               ? 0
               : PlausibleSpeed(std::max(points[to].DistAcum - points[from].DistAcum, 0.0), seconds);
}

// An index out of range is moved to the nearest end instead of being refused. The speed spans up
// to `reach` fixes on either side; at the end of a stretch one side is the point itself, and the
// other alone counts.
float TVolGPS::Velocidad_Punto_Inst(int i, int reach) const {
    if (!puntos.Numero()) return 0;
    i = std::clamp(i, 0, puntos.Numero() - 1);
    if (!puntos.IsFix(puntos[i])) return con_posiciones ? 0 : SpeedByDistances(puntos, i, reach);
    const TPuntVol& a = puntos[reach == 1 ? puntos.FixBefore(i) : puntos.FixBefore(i, reach)];
    const TPuntVol& b = puntos[reach == 1 ? puntos.FixAfter(i) : puntos.FixAfter(i, reach)];
    const double seconds = b.Temps - a.Temps;
    if (seconds < kSameMoment) return 0;
    double metres = b.DistAcum - a.DistAcum;
    // Running distances that fall, or are negative at the start of the span, can't be subtracted,
    // so the straight line takes their place.
    if (metres < 0 || a.DistAcum < -0.9) metres = std::max(Distancia(a.Coord, b.Coord), 0.0);
    return PlausibleSpeed(metres, seconds);
}

// Takes the second running distance, over the one step that ends at the point. The first point has
// no such step and gives 0, as does a track of three points or fewer.
float TVolGPS::Velocidad_Varno_Media(int i) const {
    i = std::min(i, puntos.Numero() - 1);
    if (puntos.Numero() <= 3 || i < 1) return 0;
    const double seconds = puntos[i].Temps - puntos[i - 1].Temps;
    if (std::abs(seconds) < kSameMoment) return 0;
    return PlausibleSpeed(puntos[i].DistAcum2() - puntos[i - 1].DistAcum2(), seconds);
}

// An altitude below -1000 m means unknown, so both ends move towards the point until they have
// one. After a break the rate starts from nothing and is 0, while a break ahead just cuts the
// window off at the point. From 100 m to 108 m in 8 s gives 1 m/s.
float ClimbRate(const PointBlock& points, int i, int reach, AltitudeSource source) {
    int a = points.RowBeside(i, -reach), b = points.RowBeside(i, reach);
    if (!points.AreJoined(a, i)) return 0;
    if (!points.AreJoined(i, b)) b = i;
    double low, high;
    while ((low = points.AltitudeOf(points[a], source)) < -1000 && a < i) a++;
    while ((high = points.AltitudeOf(points[b], source)) < -1000 && b > i) b--;
    const double seconds = points[b].Temps - points[a].Temps;
    if (low < -1000 || high < -1000 || std::abs(seconds) < kSameMoment) return 0;
    return float((high - low) / seconds);
}

namespace {

// Recorders that lose their satellites write altitudes that leap, and come back within seconds.
bool AltitudeLeaps(const PointBlock& points, int i, AltitudeSource source) {
    constexpr double kHighestAcceleration = 11.11, kRounding = 5;  // m/s², metres
    constexpr double kSettling = 5;                                // seconds without a leap
    double later_rate = 0, later_middle = 0, later_seconds = 0;    // of the step after that from a to b
    // Goes backwards from the step after the point and compares the climb rates of neighbouring
    // steps. Where an altitude is missing or the time is too short the step is widened: an unknown
    // upper end gives way to the row before, an unknown lower end is skipped.
    for (int b = std::min(i + 1, points.Numero() - 1), a = b - 1; a >= 0; a--) {
        if (!points[a + 1].Estado.joined) return false;
        const double low = points.AltitudeOf(points[a], source), high = points.AltitudeOf(points[b], source);
        const double seconds = points[b].Temps - points[a].Temps;
        if (high < -1000) b = a;
        if (low < -1000 || high < -1000 || seconds < kSameMoment) continue;
        const double rate = (high - low) / seconds, middle = (points[a].Temps + points[b].Temps) / 2;
        const double change = std::abs(later_rate - rate);
        // Two steps of 0.2 s, level and then 1 m up, change the rate by 5 m/s within 0.2 s, which
        // is more than 11.11 * 0.2 = 2.2. But 5 * 0.2 is 1 m, within the 5 m of rounding. With 30
        // m in steps of 1 s both limits are passed.
        if (later_seconds > 0 && change > kHighestAcceleration * (later_middle - middle) &&
            change * std::min(seconds, later_seconds) > kRounding)
            return true;
        if (points[i].Temps - points[a].Temps > kSettling) return false;
        later_rate = rate, later_middle = middle, later_seconds = seconds, b = a;
    }
    return false;
}

}  // namespace

void AddClimbRate(const PointBlock& points, int i, AltitudeSource source, float& lowest, float& highest) {
    if (points.IsInvalidFix(points[i])) return;
    const bool recorded = points[i].Vario > -100;
    const float rate = recorded ? points[i].Vario : ClimbRate(points, i, 1, source);
    // Most rates don't widen the range, and leaving here spares them the costly search for leaps.
    // Thus a leap is looked for just when it could spoil the extremes.
    if (rate >= lowest && rate <= highest) return;
    if (recorded || !AltitudeLeaps(points, i, source))
        lowest = std::min(lowest, rate), highest = std::max(highest, rate);
}

float TVolGPS::Vario(int i) const {
    if (!puntos.Existe(i) || puntos.IsInvalidFix(puntos[i])) return 0;
    // Values of -100 or below mean that none was recorded; a recorded one is returned without the
    // test for leaps.
    if (puntos[i].Vario > -100) return puntos[i].Vario;
    constexpr float kGentle = 2;  // m/s: a leap gives more
    const float rate = Calcula_Vario(i, 1);
    return std::abs(rate) > kGentle && AltitudeLeaps(puntos, i, ChosenAltitudeSource()) ? 0 : rate;
}

float TVolGPS::Calcula_Vario(int i, int reach) const {
    return ClimbRate(puntos, i, reach, ChosenAltitudeSource());
}

float TVolGPS::Vel_Viento_Punto(int i) const {
    return puntos.Existe(i) ? PointWithWind(puntos, i).VelViento() : -1;
}

int TVolGPS::Dir_Viento_Punto(int i) const {
    return puntos.Existe(i) ? PointWithWind(puntos, i).DirViento() : -1;
}

// ---- Directions

float TVolGPS::Rumbo_Punto(int i) const {
    if (!puntos.Existe(i)) return 0;
    // The heading is stored in steps of two degrees: 45 stands for 90°, which is 1.57 radians.
    const int heading = puntos[i].Estado.heading;
    return heading == TFlagsPunt::kNoHeading ? Calcula_Rumbo_Punto(i)
                                             : float(heading * 2 * kRadiansPerDegree);
}

float TVolGPS::Calcula_Rumbo_Punto(int i) const {
    if (!puntos.Existe(i) || !puntos.IsFix(puntos[i])) return 0;
    // The course looks ahead to the next fix. The last fix of a stretch has none and takes the
    // course by which it was reached; a lone fix gives 0.
    const int next = puntos.FixAfter(i), from = next == i ? puntos.FixBefore(i) : i;
    return from == next ? 0 : float(Demora_Coords(puntos[from].Coord, puntos[next].Coord, false));
}

float TVolGPS::Calcula_Angulo_Giro(int i) const {
    constexpr double kSamePlace = 0.0001;
    if (i <= 0 || i >= puntos.Numero() - 2 || !puntos.IsFix(puntos[i])) return 0;
    const vector2D out = MetresBetween(puntos[i].Coord, puntos[puntos.FixAfter(i)].Coord);
    if (out.norma() < kSamePlace) return 0;
    vector2D in(0, 0);
    // Repeated positions have no direction, so the way in starts from the nearest earlier fix that
    // lies elsewhere in the same stretch. Point 0 is tried only for the turn at point 1.
    for (int j = i - 1; (j >= 1 || j == i - 1) && puntos[j + 1].Estado.joined && in.norma() < kSamePlace; j--)
        if (puntos.IsFix(puntos[j])) in = MetresBetween(puntos[j].Coord, puntos[i].Coord);
    // The cross and dot products give the signed angle between both ways, from -π to π, without
    // the lengths being normalised.
    return in.norma() < kSamePlace ? 0 : float(std::atan2(Producto_Vectorial(in, out), in * out));
}

void TVolGPS::Obten_Velocidad_vec3D(vector3D& v, int i) const {
    v = {0, 0, 0};
    if (!puntos.Existe(i) || !puntos.IsFix(puntos[i])) return;
    const TPuntVol &a = puntos[puntos.FixBefore(i)], &b = puntos[puntos.FixAfter(i)];
    const double seconds = b.Temps - a.Temps;
    if (seconds < kSameMoment) return;
    const vector2D in = MetresBetween(a.Coord, puntos[i].Coord),
                   out = MetresBetween(puntos[i].Coord, b.Coord);
    const vector2D chord = in + out;
    // The direction is that of the chord, but the length that of the way through the point. With 3
    // m east and then 4 m north in 2 s the chord is 5 m and the detour 1.4, so the speed is 3.5
    // m/s instead of 2.5. A chord of a metre or less is left alone, as turning back would make the
    // quotient huge.
    const double detour = chord.norma() > 1 ? (in.norma() + out.norma()) / chord.norma() : 1;
    v = {chord * (detour / seconds), 0};
}

void TVolGPS::AceleracionesRadios_Punto(int i, float& radius, float& sideways, float& forward, bool exact,
                                        vector3D& acceleration) const {
    constexpr double kDenseInterval = 1.5;  // seconds; sparser points get a narrower window
    acceleration = {0, 0, 0};
    radius = sideways = forward = 0;
    if (i < 2 || !puntos.Existe(i)) return;
    const int reach = exact ? 4 : 3, end = puntos.Numero() - 1;
    int first = std::max(i - reach, 1), last = std::min(i + reach, end);
    // At `reach` 3 the full window has six steps; if they take more than 9 s the points are
    // sparse, and far ones would blur the curve. The two loops below then cut the window at
    // breaks.
    if (!exact && puntos[last].Temps - puntos[first].Temps > kDenseInterval * (last - first))
        first = i - 1, last = std::min(i + 1, end);
    while (!puntos.AreJoined(first, i)) first++;
    while (!puntos.AreJoined(i, last)) last--;

    int terms = 0;
    vector3D before, after;
    for (int j = first, previous = -1; j <= last; j++) {
        if (!puntos.IsFix(puntos[j])) continue;
        Obten_Velocidad_vec3D(after, j);
        const double seconds = previous < 0 ? 0 : puntos[j].Temps - puntos[previous].Temps;
        // Averages the changes of velocity from fix to fix. The first fix has nothing to be
        // compared with, and rows without a fix are bridged by measuring the time from the last
        // one used.
        if (seconds > kSameMoment) acceleration = acceleration + (after - before) / seconds, terms++;
        before = after, previous = j;
    }
    if (!terms) return;
    acceleration = acceleration / terms;
    const double course = Calcula_Rumbo_Punto(i), speed = Velocidad_Punto_Inst(i, 1);
    // Turns the acceleration from east and north into the direction of travel. Heading north, with
    // course 0, forward is y and sideways is x, so right is positive. The radius has the same
    // sign: 10 m/s with 2 m/s² gives 50 m, and 0 stands for straight on.
    forward = float(acceleration.x * std::sin(course) + acceleration.y * std::cos(course));
    sideways = float(acceleration.x * std::cos(course) - acceleration.y * std::sin(course));
    if (std::abs(sideways) >= 0.0001) radius = float(speed * speed / sideways);
}

// ---- Slopes and power

float TVolGPS::Calcula_Fineza_Punto(int i) const {
    const float vario = Vario(i);
    // Metres forward for each metre of height lost, positive when sinking: 20 m/s at -2 m/s gives
    // 10. Nearly level, where the quotient would grow without bound, it is 0.
    return std::abs(vario) < 0.01 ? 0 : -Velocidad_Punto(i) / vario;
}

float TVolGPS::Calcula_Fineza_Punto_Media(int i, int reach) const {
    const float vario = Calcula_Vario(i, reach), speed = Velocidad_Punto_Inst(i, reach);
    return std::abs(vario) < 0.01 || speed < 0.5 ? 0 : -speed / vario;
}

bool IsLongLeg(const PointBlock& points, int i, double reach) {
    return i > 0 && points[i].Estado.joined && points[i].DistAcum - points[i - 1].DistAcum >= reach;
}

float SlopeBetween(const PointBlock& points, int back, int ahead, AltitudeSource source) {
    constexpr int kFewMissing = 8;
    const auto skip_back = [&](int& i, int first) {  // such a row has the distance of the one before
        while (i > first && points[i].Estado.joined && points.IsInvalidFix(points[i])) i--;
    };
    skip_back(back, 0), skip_back(ahead, back);
    back = std::clamp(points.UnknownAltitudes(source), back, ahead);
    double low = points.AltitudeOf(points[back], source), high = points.AltitudeOf(points[ahead], source);
    // Each end gives up after eight more rows, which bounds the cost in a gap of altitudes. The
    // run is measured afterwards, between the rows whose altitudes were used.
    for (int k = 0; k < kFewMissing && low < -1000 && back < ahead; k++)
        low = points.AltitudeOf(points[++back], source);
    for (int k = 0; k < kFewMissing && high < -1000 && back < ahead; k++)
        high = points.AltitudeOf(points[--ahead], source);
    const double run = points[ahead].DistAcum - points[back].DistAcum;
    if (run < 0.001 || low < -1000 || high < -1000) return 0;
    // A rise of 6 m over 120 m gives 0.05. Short runs with rough altitudes are held to 200 %
    // either way.
    return float(std::clamp((high - low) / run, -2.0, 2.0));
}

float TVolGPS::Calcula_Pendiente_Punto(int i) const {
    if (!puntos.Existe(i)) return 0;
    // A negative distance isn't one to measure from. The row before takes over, and the decrement
    // makes it the centre for all that follows.
    if (puntos[i].DistAcum < 0 && (i == 0 || puntos[--i].DistAcum < 0)) return 0;
    auto [back, ahead] = SlopeWindow(*this, i, Config->Tracks.Slope_Distance_To_Use);
    while (puntos[ahead].DistAcum < 0) ahead--;
    // A single step as long as the whole reach has a slope of its own. The window then ends at the
    // point, so that what comes after doesn't mix in.
    if (IsLongLeg(puntos, i, Config->Tracks.Slope_Distance_To_Use)) ahead = i;
    return SlopeBetween(puntos, back, ahead, ChosenAltitudeSource());
}

float TVolGPS::Potencia_Punto(int i) const {
    if (!puntos.Existe(i)) return 0;
    return PowerModel(*this).Measured(puntos[i], Velocidad_Punto(i), Calcula_Vario(i, 4));
}

float TVolGPS::Potencia_Estimada_Punto(int i, int method, float slope) const {
    if (!puntos.Existe(i)) return 0;
    const PowerModel power(*this, method);
    // The slope passed in gives way to the track's own if it is the marker kSlopeOfTrack or lower,
    // and also with the methods that use the pulse, whatever the caller gave.
    if (slope <= kSlopeOfTrack || power.UsesPulse()) slope = Calcula_Pendiente_Punto(i);
    const float speed = Velocidad_Punto(i);
    return power.Estimated(puntos[i], speed, slope, power.Measured(puntos[i], speed, Calcula_Vario(i, 4)));
}

float TVolGPS::Energia_Entre_Puntos(int first, int last, float slope) const {
    double joules = 0;
    // Each step counts with the power at its later end, so `first` itself adds nothing: 200 W at a
    // point 5 s after the one before add 1000 J.
    for (int i = std::max(first, 0) + 1; i <= last && puntos.Existe(i); i++)
        joules += Potencia_Estimada_Punto(i, -1, slope) * (puntos.TimeAt(i) - puntos.TimeAt(i - 1));
    return float(joules);
}
