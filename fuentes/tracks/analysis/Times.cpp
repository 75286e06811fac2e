// Between times, distances and the points of a track.
#include "elements/attachments/TContenedor.h"
#include "elements/fields/TValCampo.h"
#include "elements/lifetime/TThreadBlockElem.h"
#include "geo/positions/Distances.h"
#include "tracks/TDatosPuntoTrack.h"
#include "tracks/TrackCache.h"

namespace {

using Data = TDatosPuntoTrack;

// The first point that passes the test, else their number.
template <class Test>
int FirstPoint(const PointBlock& points, bool in_order, Test passes) {
    // Halving the range only works when the points that fail the test come before those that pass,
    // which holds if the tested times or distances rise. Otherwise the points are looked through
    // one by one. Either way, the end is what comes back when none passes, which makes the result
    // their number.
    const TPuntVol* found = in_order ? std::partition_point(points.begin(), points.end(), std::not_fn(passes))
                                     : std::find_if(points.begin(), points.end(), passes);
    return int(found - points.begin());
}

// Until a height is known it is taken to be the first that is, as in the 3D view.
float KnownAltitude(const TPuntVol& p, float own, AltitudeSource source) {
    // Only a height of exactly zero is doubted. It is kept when the source confirms it or when no
    // other source has one.
    return own == 0 && IsAltitudeUnknown(p, source) ? AltitudeFromOthers(p).value_or(own) : own;
}
float ShownAltitude(const TPuntVol& p) { return KnownAltitude(p, p.Altura(), ChosenAltitudeSource()); }
float GpsAltitude(const TPuntVol& p) {
    // At -8000 or below the point has no GPS height of its own, so its general one stands in.
    return KnownAltitude(p, p.AlturaGPS > -8000 ? p.AlturaGPS : p.Altura(), AltitudeSource::Gps);
}
float BaroAltitude(const TPuntVol& p) {
    return KnownAltitude(p, p.AlturaGPS > -8000 ? p.AlturaBaro : p.Altura(), AltitudeSource::Barometric);
}

void FillAtStart(const TVolGPS& track, Data& data) {
    // The track may begin with points that have no place, so place and heights come from the first
    // fix, while the vario is that of point 0.
    const TPuntVol& point = track.puntos[track.puntos.FirstFix()];
    data.position = point.Coord;
    data.position.alt = ShownAltitude(point);
    data.distance = 0;
    data.gps_altitude = GpsAltitude(point), data.baro_altitude = BaroAltitude(point);
    data.ground_altitude = point.AlturaSuelo;
    data.vario = track.Vario(0);
    data.air_speed = point.VelAire();
    data.speed = 0;
}

// A moment between two points, a and b.
struct Moment {
    TVolGPS& track;
    double time;
    int a, b;
    // 0 at a and 1 at b.
    double fraction;

    Moment(TVolGPS& of, double seconds, int from, int to) : track(of), time(seconds), a(from), b(to) {
        const double start = track.puntos.TimeAt(a), end = track.puntos.TimeAt(b);
        // With a at 100 s and b at 104 s, 101 s gives 0.25. Times outside the two are held to the
        // nearer end. Points that share a time give 0, which avoids a division by zero and leaves
        // the values of a.
        fraction = end > start ? std::clamp((time - start) / (end - start), 0.0, 1.0) : 0;
    }
    Moment BetweenFixes() const;

    const TPuntVol& Point(int i) const { return track.puntos[i]; }
    template <class Value>
    auto Mix(Value value) const {
        // The test value takes an index here, but a point in MixKnown. The mix is computed in
        // double and cast back to the type that the value has at a.
        const auto first = value(a);
        return decltype(first)(first + (value(b) - first) * fraction);
    }
    // What one end lacks isn't mixed with its mark for "none".
    template <class Value>
    float MixKnown(Value value, float none_below) const {
        const float first = value(Point(a)), second = value(Point(b));
        // If one end is unknown the larger value is the known one: -1000 and 850 give 850, not
        // something between. If both are unknown a mark below the limit remains. A value equal to
        // the limit counts as known.
        if (first < none_below || second < none_below) return std::max(first, second);
        return float(first + (second - first) * fraction);
    }

    void FillPosition(Data& data) const;
    void FillValues(Data& data) const;
    void FillReadings(Data& data) const;
    void FillSection(Data& data) const;
    std::optional<double> Course(int from, int to) const;
    void FillCourse(Data& data) const;
};

// The same moment between the fixes around it: points without one have no place and no speed.
Moment Moment::BetweenFixes() const {
    // From a moment between points 4 and 5, with fixes only at 3 and 7, the search goes outwards
    // to 3 and 7, and the constructor works out the fraction anew over that longer time.
    const PointBlock& points = track.puntos;
    if (!track.con_posiciones) return *this;
    int from = a, to = b;
    while (from > 0 && !points.IsFix(points[from])) from--;
    while (to < points.Numero() - 1 && !points.IsFix(points[to])) to++;
    // Before the first fix or after the last, one search ends on a point without a place. Both
    // ends then become the same fix, and the fraction becomes 0.
    if (!points.IsFix(points[from])) from = to;
    if (!points.IsFix(points[to])) to = from;
    return {track, time, from, to};
}

void Moment::FillPosition(Data& data) const {
    const TPuntVol &from = Point(a), &to = Point(b);
    data.position = Between(from.Coord, to.Coord, fraction);
    // Set after the place, which is assigned as a whole, because an unknown height must not be
    // mixed.
    data.position.alt = MixKnown(ShownAltitude, -999);
    double length = to.DistAcum - from.DistAcum;
    // Joined points may have the same distance though their places differ, so the length is then
    // measured between the places. A negative answer is raised to 0, so that the distance can't
    // run backwards.
    if (length == 0 && track.puntos.AreJoined(a, b)) length = std::max(Distancia(from.Coord, to.Coord), 0.0);
    // From 1200 m to 1260 m, a fraction of 0.25 gives 1215 m.
    data.distance = from.DistAcum + length * fraction;
}

void Moment::FillValues(Data& data) const {
    // What isn't wanted is left as the caller had it, apart from the few values that
    // Datos_Por_Tiempo resets beforehand.
    const unsigned wanted = data.wanted;
    if (wanted & Data::kBank)
        data.bank = Mix([&](int i) {
            float radius, sideways, forward;
            vector3D acceleration;
            track.AceleracionesRadios_Punto(i, radius, sideways, forward, false, acceleration);
            // In a level turn the tangent of the bank is the sideways acceleration over gravity,
            // so one as large as gravity gives 45 degrees, here in radians.
            return float(std::atan(sideways / kGravity));
        });
    if (wanted & Data::kGroundAltitude)
        data.ground_altitude = Mix([&](int i) { return Point(i).AlturaSuelo; });
    if (wanted & Data::kSpeed) data.speed = Mix([&](int i) { return track.Velocidad_Punto(i); });
    if (wanted & Data::kAirSpeed) data.air_speed = Mix([&](int i) { return Point(i).VelAire(); });
    if (wanted & Data::kVario) data.vario = Mix([&](int i) { return track.Vario(i); });
    if (wanted & Data::kGpsAltitude) data.gps_altitude = MixKnown(GpsAltitude, -999);
    if (wanted & Data::kBaroAltitude) data.baro_altitude = MixKnown(BaroAltitude, -999);
}

void Moment::FillReadings(Data& data) const {
    if (data.wanted & Data::kHeartRate)
        data.heart_rate = MixKnown([](const TPuntVol& p) { return float(p.GetHRMPulso()); }, 0);
    if (!(data.wanted & Data::kField)) return;
    // Either end may lack the field. The mix needs both; otherwise the one that has it counts
    // alone, and without either the value is 0.
    const auto first = track.PointValue(data.field, a), second = track.PointValue(data.field, b);
    data.field_value =
        first && second ? std::lerp(*first, *second, fraction) : first.value_or(second.value_or(0));
}

void Moment::FillSection(Data& data) const {
    data.attachments = track.puntos[b].GetContenedor();
    // Attachments of the point itself go before those of its section. The time in the section is
    // then left as it was.
    if (data.attachments) return;
    // The section is that of b, the point at which the interval ends.
    const TPuntVol& start = Point(track.Punto_Inicio_Tramo(b));
    if (start.DatosTramo()) data.attachments = start.DatosTramo()->Contenedor.get();
    data.time_in_section = time - start.Temps;
}

// Counter-clockwise from east.
std::optional<double> Moment::Course(int from, int to) const {
    const vector2D step = MetresBetween(Point(from).Coord, Point(to).Coord);
    // A step of at most 0.1 m along both axes tells no direction, nor does one from a point to
    // itself.
    if (std::abs(step.x) <= 0.1 && std::abs(step.y) <= 0.1) return {};
    return step.Angulo();
}

void Moment::FillCourse(Data& data) const {
    const std::optional<double> own = Course(a, b);
    // The course stays at the 0 that Datos_Por_Tiempo has set.
    if (!own) return;
    double course = *own;
    // The course of a leg is taken to hold at the middle of its time. Between two middles it turns
    // evenly, so it doesn't jump at each point.
    const auto middle = [&](int from, int to) { return (Point(from).Temps + Point(to).Temps) / 2; };
    const double here = middle(a, b);
    // In the first half of the leg the neighbour is the leg before it, in the second half the one
    // after it.
    const int from = here > time ? track.puntos.FixBefore(a) : b;
    const int to = here > time ? a : track.puntos.FixAfter(b);
    if (const auto other = Course(from, to); other && data.wanted & Data::kSmoothCourse) {
        // Negative for the leg before, as is the time since the middle, so that their quotient is
        // positive in both cases.
        const double span = middle(from, to) - here;
        // The remainder takes the shorter way round: from 350 to 10 degrees it is +20, not -340.
        // With the middles at 105 s and 115 s, a fifth of that turn is made at 107 s.
        if (span != 0) course += std::remainder(*other - course, 2 * M_PI) * (time - here) / span;
        course = Normaliza_AnguloRad(course);
    }
    data.course =
        float(data.wanted & Data::kAsBearing ? Normaliza_AnguloRad(AnguloMat_a_Rumbo(course)) : course);
}

}  // namespace

TTempsUTC TVolGPS::Hora__Salida() const {
    // The start from the summary goes before the first point's time. For the landing it is the
    // other way round: there the points go first.
    if (salida_resumen.Es_Valido() || !puntos.Numero()) return salida_resumen;
    return TTemps(puntos.TimeAt(0));
}

TTempsUTC TVolGPS::Hora__Llegada() const {
    return puntos.Numero() ? TTempsUTC(TTemps(puntos.TimeOf(puntos.Last()))) : llegada_resumen;
}

TTempsUTC TVolGPS::Temps_Punt_UTC(int i) const {
    if (!puntos.Numero()) return {};
    // An index outside the track means its first or last point.
    return TTemps(puntos[std::clamp(i, 0, puntos.Numero() - 1)].Temps);
}

TDifTemps TVolGPS::Duracion() const {
    // With points the summary's start plays no part, so this may differ from Hora__Llegada less
    // Hora__Salida.
    if (puntos.Numero()) return puntos.TimeOf(puntos.Last()) - puntos.TimeAt(0);
    return llegada_resumen.Es_Valido() ? llegada_resumen - salida_resumen : TDifTemps();
}

TDifTemps TVolGPS::Duracion_Entre_Puntos(int first, int last) const {
    const int end = puntos.Numero() - 1;
    // Negative if the last index comes before the first, and 0 without points.
    return end < 0 ? 0 : puntos.TimeAt(std::clamp(last, 0, end)) - puntos.TimeAt(std::clamp(first, 0, end));
}

TDifTemps TVolGPS::Duracion_Entre_Posiciones(double from_distance, double to_distance) const {
    if (!puntos.Numero()) return 0;
    const auto time_at = [&](double distance) {
        // The first point at or beyond the distance, or the last point of the track.
        const int i = Posicion_Distancia(distance);
        const double speed = Velocidad_Punto(i);
        // Goes back from that point at its own speed: if it lies at 1000 m and 200 s with 10 m/s,
        // 950 m was reached at 195 s. Beyond the end the same sum goes forwards. A point at rest
        // gives its own time.
        return puntos.TimeAt(i) - (speed > 0 ? (Distancia_Total_Hasta(i) - distance) / speed : 0);
    };
    return time_at(to_distance) - time_at(from_distance);
}

double TVolGPS::Posicion_TiempoF(const TTempsUTC& t, bool outside) const {
    // A calendar time keeps its seconds as a float, which may put a point's own time just beyond the ends.
    double time = t.Segs1970();
    if (puntos.Numero())
        for (double end : {puntos.TimeAt(0), puntos.TimeOf(puntos.Last())})
            if (std::abs(time - end) < 1e-5) time = end;
    return Posicion_TiempoFd(time, outside);
}

double TVolGPS::Posicion_TiempoFd(const TTemps64_UTC& t, bool outside) const {
    // The answer is an index with a fraction, so -1 is free to mean "not on the track".
    if (!puntos.Numero() || (!outside && (t < puntos.TimeAt(0) || t > puntos.TimeOf(puntos.Last()))))
        return -1;
    // A point less than kSameMoment before the time sought is still accepted as the one at that
    // time.
    const int i = FirstPoint(puntos, TimesRise(*this),
                             [&](const TPuntVol& p) { return t - puntos.TimeOf(p) < kSameMoment; });
    // After the last of 10 points this is 9.5: more than any real position, and yet its whole part
    // is the last index.
    if (i == puntos.Numero()) return i - 0.5;
    if (i == 0 || t >= puntos.TimeAt(i) - 1e-5) return i;
    const double before = puntos.TimeAt(i - 1), span = puntos.TimeAt(i) - before;
    // A quarter of the time between points 4 and 5 gives 4.25. Points that practically share a
    // time give the earlier one, as the quotient would mean nothing.
    return i - 1 + (span > kSameMoment ? (t - before) / span : 0);
}

double TVolGPS::Posicion_Metros_Tiempo(TTempsUTC& t, bool outside) const {
    const double position = Posicion_TiempoF(t, outside);
    if (position < 0 || puntos.Numero() < 2) return -1;
    const int i = int(position);
    // The caller's time is moved to the first point when the position is there, which matters for
    // times before the track.
    if (position == 0) t = Temps_Punt_UTC(0);
    if (i >= puntos.Numero() - 2) return puntos[i].DistAcum;
    return std::lerp(puntos[i].DistAcum, puntos[i + 1].DistAcum, position - i);
}

int TVolGPS::Posicion_Distancia(double distance) const {
    const int i =
        FirstPoint(puntos, DistancesRise(*this), [&](const TPuntVol& p) { return p.DistAcum >= distance; });
    // Beyond the end it is the last point. Without points it is -1.
    return std::min(i, puntos.Numero() - 1);
}

int TVolGPS::NPunt_Vol(const TTempsUTC& t) const {
    const double time = t.Segs1970();
    // Strictly after the time, so a point at exactly that time is passed over: with points at 0, 1
    // and 2 s, 1 s gives the third.
    const int i =
        FirstPoint(puntos, TimesRise(*this), [&](const TPuntVol& p) { return puntos.TimeOf(p) > time; });
    return std::min(i, puntos.Numero() - 1);
}

double TVolGPS::Distancia_Total_Hasta(int i) const {
    return i < 0 || puntos.Numero() < 2 ? 0 : puntos[std::min(i, puntos.Numero() - 1)].DistAcum;
}

bool TVolGPS::IsMarkedByDistance() const {
    constexpr double kLongestMoment = 100;  // metres; some fixes share a second
    int start = 0;
    // Looks for times that don't tell places apart. `start` is the first of the points that share
    // a moment, and more than 100 m within one moment settles it. Without dates no search is
    // needed.
    for (int i = 0; i < puntos.Numero() && !sin_fecha; i++) {
        const double later = puntos.TimeAt(i) - puntos.TimeAt(start);
        // A clock that goes back gives a negative value here and so stays in the same moment.
        if (later >= kSameMoment)
            start = i;
        else if (puntos[i].DistAcum - puntos[start].DistAcum > kLongestMoment)
            return true;
    }
    return sin_fecha;
}

bool TVolGPS::InInterval(const TIntervalSubtrack& interval, int i) const {
    if (!interval.by_distance) return interval.time.Pertenece(puntos.TimeAt(i));
    const double distance = Distancia_Total_Hasta(i);
    return distance >= interval.start_distance && distance <= interval.end_distance;
}

bool TVolGPS::Intervalo_a_Punts(const TIntervalSubtrack& interval, double& from, double& to) const {
    if (!puntos.Numero() || interval.Es_NULL()) return false;
    if (interval.by_distance) {
        // By distance the ends are whole points; by time they may lie between two.
        from = Posicion_Distancia(interval.start_distance);
        to = Posicion_Distancia(interval.end_distance);
        return true;
    }
    from = Posicion_TiempoFd(interval.time.ini, false);
    to = Posicion_TiempoFd(interval.time.fin, false);
    const double start = puntos.TimeAt(0);
    // Needed because an interval that holds the whole track also has both ends outside it.
    const bool covers = interval.time.ini < start && interval.time.fin > start;
    // On a track from 100 s to 200 s, the interval from 210 to 300 fails here, while that from 50
    // to 300 becomes the whole track.
    if (from < 0 && to < 0 && !covers) return false;
    if (from < 0) from = 0;
    if (to < 0) to = puntos.Numero() - 1;
    return true;
}

bool TVolGPS::Datos_Por_Tiempo(const TTempsUTC& t, TDatosPuntoTrack& data) {
    TThreadBlockElem block(*this, false, "TVolGPS::Datos_Por_Tiempo");
    if (puntos.Numero() < 2) return false;
    // The steps below skip what isn't wanted or can't be told, so values from an earlier call
    // would remain.
    data.course = data.bank = data.heart_rate = 0;
    data.field_value = 0;
    data.attachments = nullptr;
    data.beyond_end = false;
    const double position = Posicion_TiempoF(t, true);
    data.interpolated = position > 0;
    if (!data.interpolated) {
        FillAtStart(*this, data);
        // At the first point's time the fraction is 0, so these are its own readings, or those of
        // the second point where the first has none.
        Moment(*this, puntos.TimeAt(0), 0, 1).FillReadings(data);
        return true;
    }

    // Position 3.4 lies between points 3 and 4. At the last point, or after it, the last two are
    // taken.
    const int b = std::min(int(position) + 1, puntos.Numero() - 1);
    const double end = puntos.TimeAt(b);
    // One second of grace is given after the last point. Later than that the moment is held at the
    // end, and the time in the section stops growing.
    data.beyond_end = t.Segs1970() > end + 1;
    const Moment moment(*this, data.beyond_end ? end : t.Segs1970(), b - 1, b);
    // Place, speed and course need fixes. Readings and sections belong to the points themselves,
    // even to those without a place, and so use the unwidened moment.
    const Moment moving = moment.BetweenFixes();
    data.flags = puntos[b].Estado;
    if (data.wanted & Data::kPosition) moving.FillPosition(data);
    moving.FillValues(data);
    moment.FillReadings(data);
    if (data.wanted & Data::kSection) moment.FillSection(data);
    if (data.wanted & (Data::kCourse | Data::kSmoothCourse)) moving.FillCourse(data);
    return true;
}

// ---- Playback: to the nearest start of a section or point with a waypoint

void TVolGPS::Rew_Previus(TTempsUTC& t) {
    constexpr double kLeadIn = 10;  // seconds before a waypoint
    // Found before the sections are asked, as they may move the time.
    const int i = Posicion_TiempoI(t, false);
    if (i < 0) return;
    const bool at_section = tramos->Rew_Previus(t);
    const int point = FindPoint(*this, TrackBox::kWaypoint, 0, i - 1, true);
    if (point < 0) return;
    const double time = puntos[point].Temps - kLeadIn;
    // The later of the two is the nearer one when going back: a section at 300 s loses to a
    // waypoint at 350 s, which leads to 340 s.
    if (!at_section || t.Segs1970() <= time) t = TTemps(time);
}

void TVolGPS::FF_Next(TTempsUTC& t) {
    const int i = Posicion_TiempoI(t, false);
    if (i < 0) return;
    const bool at_section = tramos->FF_Next(t);
    const int point = FindPoint(*this, TrackBox::kWaypoint, i + 1, INT_MAX);
    // Going forwards the earlier one is nearer, and there is no lead-in: the time becomes that of
    // the point.
    if (point >= 0 && (!at_section || t.Segs1970() >= puntos[point].Temps)) t = Temps_Punt_UTC(point);
}
