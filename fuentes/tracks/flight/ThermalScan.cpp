/*
 * Walks a track's points once and turns them into a list of climbs and straight stretches. Each
 * fix goes first to the course follower, which recognises a long straight stretch and closes an
 * open climb with it, then, outside such a stretch, to the altitude follower, which opens a climb
 * and closes it after too much loss. Closed sections are appended to the list, and thermals also
 * feed a running wind estimate. Run moves the lasting state up to the point before the last and
 * finishes on a copy, so a kept scan can resume when points are added.
 */
#include "tracks/flight/ThermalScan.h"

#include "geo/positions/Distances.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/flight/TTermica.h"
#include "tracks/flight/WindPass.h"
#include "tracks/sections/FormerSections.h"
#include "tracks/sections/TTransicion.h"

namespace {

constexpr double kMostDeviation = 1;   // radians, within a straight stretch
constexpr double kShortestGlide = 60;  // seconds
constexpr int kLeastGlideSteps = 6, kLeastThermalPoints = 4, kLeastFlightPoints = 10;
constexpr float kMostLoss = 100;  // metres below the top, within a thermal
// Altitudes at or below this count as missing.
constexpr float kNoAltitude = -999;

// Who waits for the next flight, or walks, keeps his altitude; who hovers against the wind sinks.
bool IsOnGround(const PointBlock& points, int first, int last, AltitudeSource source) {
    // Speed is taken from the straight line between the ends: 90 s allow less than 180 m. A
    // missing altitude at either end counts as a kept one.
    constexpr double kWalk = 2;      // m/s
    constexpr float kMostWave = 10;  // metres that altitudes wander
    const TPuntVol &start = points[first], &end = points[last];
    const float from = points.AltitudeOf(start, source), to = points.AltitudeOf(end, source);
    return Distancia(start.Coord, end.Coord) < kWalk * (end.Temps - start.Temps) &&
           (std::abs(to - from) < kMostWave || from <= kNoAltitude || to <= kNoAltitude);
}

void Append(std::unique_ptr<TTramoTrack> section, TListaTramosVol& list) {
    // The number is set before release() empties the pointer; numbers start at 1.
    section->number = list.Numero() + 1;
    list.Anyade(section.release());
}

}  // namespace

ThermalScan::ThermalScan(const TVolGPS& track, int first)
    : source_(ChosenAltitudeSource()),
      least_climb_(Config->Tracks.Minimum_Altitude_Thermal),
      next_(first),
      stretch_start_(first),
      course_(track.Calcula_Rumbo_Punto(first)) {}

// The last point's course, and the end of a thermal that goes on, may still change.
void ThermalScan::Run(TVolGPS& track, int last, TListaTramosVol& list) {
    // Sections past settled_sections_ come from the copy of the last run and are only provisional.
    FormerSections sections(list, settled_sections_);
    for (; next_ < last; next_++) Visit(track, next_, sections);
    // Counted before the copy below appends its provisional sections.
    settled_sections_ = list.Numero();
    // The copy takes the wind estimate along too, so a thermal that is closed early here leaves no
    // trace in the lasting state.
    ThermalScan rest = *this;
    rest.Visit(track, last, sections);
    rest.EndThermal(track, last, sections);
}

// The course comes first: when it finds a glide it closes the thermal, and the altitude is then
// left alone until the glide ends.
void ThermalScan::Visit(TVolGPS& track, int i, FormerSections& sections) {
    if (!track.puntos.IsFix(track.puntos[i])) return;
    FollowCourse(track, i, sections);
    if (!straight_) FollowAltitude(track, i, sections);
}

void ThermalScan::FollowCourse(TVolGPS& track, int i, FormerSections& sections) {
    const int next = track.puntos.FixAfter(i);
    // The last fix has no next one and takes the mean course, so it never ends a stretch.
    const double course =
        next == i ? course_ : CourseBetween(track.puntos[i].Coord, track.puntos[next].Coord);
    const double deviation = Diferencia_Rumbos(course, course_);
    if (std::abs(deviation) > kMostDeviation) {
        if (straight_) {
            const TListaTramosVol& list = sections.list;
            // A stretch may have begun before the top of the thermal that it closed. With a
            // stretch from point 40 and a thermal up to 46, the glide starts at 46.
            const int start = std::max(stretch_start_, list.Numero() ? list[list.Numero() - 1].last : 0);
            if (!IsOnGround(track.puntos, start, i, source_)) AddStretch(track, start, i, sections);
        }
        straight_ = false, stretch_start_ = i, course_ = course;
        return;
    }
    // A running mean: the second point of a stretch moves it by half its deviation, the third by a
    // third. Slow bends are thus followed, while a circle soon exceeds kMostDeviation.
    course_ += deviation / (i - stretch_start_ + 1);
    if (straight_ || i - stretch_start_ < kLeastGlideSteps) return;
    straight_ = track.puntos[i].Temps - track.puntos[stretch_start_].Temps > kShortestGlide;
    // The thermal ends at its top, as what follows belongs to the glide. Without an open thermal
    // top_point_ means nothing, and EndThermal returns before using it.
    if (straight_) EndThermal(track, top_point_, sections);
}

void ThermalScan::FollowAltitude(TVolGPS& track, int i, FormerSections& sections) {
    const float altitude = track.puntos.AltitudeOf(track.puntos[i], source_);
    if (altitude <= kNoAltitude) return;
    if (thermal_start_ >= 0) {
        if (altitude > top_) top_ = altitude, top_point_ = i;
        if (top_ - altitude <= kMostLoss) return;
        // EndThermal also resets low_, so the code below takes this very point as the new low.
        EndThermal(track, top_point_ - 1, sections);
    }
    // Of equally low points the last one counts, which leaves level flight out of the climb.
    if (altitude <= low_) low_ = altitude, low_point_ = i;
    // The thermal starts at the low point, not here: with a low of 800 m at point 20 and a minimum
    // of 50 m, 851 m at point 28 opens it from 20.
    if (altitude - low_ > least_climb_) thermal_start_ = low_point_, top_ = altitude, top_point_ = i;
}

void ThermalScan::AddStretch(TVolGPS& track, int first, int last, FormerSections& sections) {
    auto stretch = sections.Take<TTransicion>(first);
    if (!stretch) stretch = std::make_unique<TTransicion>(track, first, last);
    stretch->SetRange(first, last);
    Append(std::move(stretch), sections.list);
}

// The next climb counts from a later point.
void ThermalScan::EndThermal(TVolGPS& track, int last, FormerSections& sections) {
    low_ = INFINITY;
    // The thermal is closed even if one of the checks below then drops it.
    const int first = std::exchange(thermal_start_, -1);
    if (first < 0 || last - first + 1 < kLeastThermalPoints) return;
    const TPuntVol &start = track.puntos[first], &end = track.puntos[last];
    if (end.Temps - start.Temps < kSameMoment || !track.con_posiciones || track.distancia <= 0) return;
    auto thermal = sections.Take<TTermica>(first);
    if (!thermal) thermal = std::make_unique<TTermica>(&track);
    thermal->Calculate(first, last);
    // Returns before the wind is estimated, so that a climb without circles doesn't disturb it.
    if (thermal->axis.empty()) return AddStretch(track, first, last, sections);
    for (int i = first; i <= last; i++)
        if (track.puntos.IsFix(track.puntos[i]))
            wind_.Recalcula(track.Velocidad_Punto(i), CourseAt(track, i), wind_speed_, wind_direction_,
                            track.puntos[i].Temps);
    thermal->drift_speed = wind_speed_;
    // Wind is named by where it comes from and drift by where it goes, hence the half turn.
    thermal->drift_direction = Normaliza_AnguloRad(wind_direction_ + M_PI);
    Append(std::move(thermal), sections.list);
}

void TVolGPS::Calcula_Termicas(int first, int last) {
    // Dropped before any return, so that ExtendThermals can't go on with a scan that no longer
    // fits the list.
    cache_->thermals.reset();
    const bool whole = first <= 0 && last < 0;
    first = std::max(first, 0);
    if (!puntos.Existe(last)) last = puntos.Numero() - 1;
    if (puntos.Numero() < kLeastFlightPoints || first > last) return tramos->Vacia();
    const auto scan = std::make_shared<ThermalScan>(*this, first);
    scan->Run(*this, last, *tramos);
    // A scan of a part isn't kept; ExtendThermals then starts anew with -1, -1, which counts as
    // the whole track.
    if (whole) cache_->thermals = scan;
}

void ExtendThermals(TVolGPS& track) {
    ThermalScan* scan = track.Cache().thermals.get();
    scan ? scan->Run(track, track.NumeroPuntos() - 1, *track.tramos) : track.Calcula_Termicas(-1, -1);
}

void TVolGPS::Calcula_Balizas_Termicas(TBalizas& set) {
    if (!CatchUp(*this)) return;
    if (Config->Tracks.TrackLegMode == kThermals) return void(tramos->Calcula_Balizas_Termicas(set));
    if (puntos.Numero() < kLeastFlightPoints) return;
    // In other modes `tramos` holds other sections, so the thermals go into a list of their own.
    TListaTramosVol found;
    ThermalScan(*this, 0).Run(*this, puntos.Numero() - 1, found);
    found.Calcula_Balizas_Termicas(set);
}
