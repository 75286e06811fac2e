// Which point of a track lies at a place, and where a mobile is on it.
#include "formats/TrackAltitudes.h"
#include "geo/plane/Segments.h"
#include "geo/positions/Distances.h"
#include "geo/projections/DateLine.h"
#include "geo/projections/TProyeccion.h"
#include "polylines/feature/TDatosBuscarPunto.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/painting/ScreenTransform.h"
#include "waypoints/TBalizas.h"

namespace {

// Finds points, legs and positions on a track near a given place, and derives the remaining slopes
// and times for a route. The searches go through the track's boxes, passing over those whose lower
// bound on the distance exceeds the best match so far; such a bound must therefore not be too
// high, or a nearer point is lost. Searches for places measure in metres on the sphere, while
// following a route leg works in the units of a projection, with the mobile's expected distance
// and course to choose between nearby parts. The two constants convert stored coordinates, in
// which a full turn is twice the limit.
constexpr double kTurn = 2.0 * TPuntoCoord::Limit, kRadiansPerUnit = 2 * M_PI / kTurn;

// How far a value lies outside a range, and 0 within it: for 10 to 20, the value 25 gives 5.
double Gap(double low, double high, double value) { return std::max({low - value, value - high, 0.0}); }

// Also tries the longitude a full turn to either side. In degrees, a box from 170 to 175 and a
// place at -179 are 6 apart, since -179 is the same as 181.
double LongitudeGap(double west, double east, double lon) {
    return std::min({Gap(west, east, lon), Gap(west, east, lon - kTurn), Gap(west, east, lon + kTurn)});
}

// Never more than `Distancia` from a place to anything in a box: the haversine, without its sines.
class SphereBound {
public:
    explicit SphereBound(const TPuntoCoord& place)
        : place_(place), cos_(std::cos(place.lat * kRadiansPerUnit)) {}

    double operator()(const TrackBox& box) const { return To(box.west, box.east, box.south, box.north); }
    // A single point is a box without extent, so one formula serves both.
    double operator()(const TPuntoCoord& p) const { return To(p.lon, p.lon, p.lat, p.lat); }

private:
    static double HalfSine(double units) {
        // More than half a turn is no distance on a sphere, so the angle is capped before it is
        // halved.
        const double x = std::min(units * kRadiansPerUnit, M_PI) / 2;
        // The first two terms of the sine series, which for a positive angle do not exceed the
        // sine.
        return x * (1 - x * x / 6);
    }
    double To(double west, double east, double south, double north) const {
        constexpr double kEarthDiameter = 2 * 6371000, kRounding = 0.06;
        const double farthest = std::max(std::abs(south - place_.lat), std::abs(north - place_.lat));
        // A cosine changes by no more than the angle does, so this is at most the cosine of any
        // latitude in the box. With a cosine of 0.5 at the place and a box reaching 0.1 radians
        // away it is 0.4.
        const double least_cos = std::max(cos_ - farthest * kRadiansPerUnit, 0.0);
        const double y = HalfSine(Gap(south, north, place_.lat)),
                     x = HalfSine(LongitudeGap(west, east, place_.lon));
        // Leaving out the arcsine makes the result smaller still, and the last term covers
        // rounding. It can thus be slightly negative for a place on the spot itself.
        return kEarthDiameter * std::sqrt(y * y + std::max(cos_, 0.0) * least_cos * x * x) - kRounding;
    }

    TPuntoCoord place_;
    double cos_;
};

// The nearest to a place of the points that it is shown; of those as near, the one nearest to `number`.
class NearestOf {
public:
    // `best` starts at the reach, so only what is nearer than that is found. The place is held by
    // reference and must outlive the object.
    NearestOf(const TVolGPS& track, const TPuntoCoord& place, double reach, int number = 0)
        : bound(place), best(reach), track_(track), place_(place), number_(number) {}

    void Measure(int i) {
        const TPuntoCoord& place = track_.puntos[i].Coord;
        // The bound is cheaper than the true distance and spares it for points that cannot win.
        if (!place.Rellenado() || bound(place) > best) return;
        const double away = Distancia(place_, place);
        // Equally near points compete only once something is found. With 50 as the number, point
        // 40 displaces point 10.
        if (away < best || (away == best && found >= 0 && std::abs(i - number_) < std::abs(found - number_)))
            best = away, found = i;
    }

    const SphereBound bound;
    double best;  // metres
    int found = -1;

private:
    const TVolGPS& track_;
    const TPuntoCoord& place_;
    const int number_;
};

// The search for a mobile's place on one leg, in the units of a projection.
class LegSearch {
public:
    using enum TDatosBuscarPunto::Flags;

    // `search.proyeccion` must be set by now. Distances along the leg are counted from its first
    // point, but the end of the round trip is judged by the whole track's length.
    LegSearch(const TVolGPS& track, TDatosBuscarPunto& search)
        : track_(track),
          search_(search),
          projection_(search.proyeccion),
          start_(track.Distancia_Total_Hasta(search.ini_rango)),
          total_(track.Distancia_Total_Hasta(track.NumeroPuntos() - 1)),
          closing_(2 * Config->Rutas.Radio_Default_Balizas_Ruta) {}

    bool Run(const TPuntoCoord& position) {
        if (!projection_.Coords_a_Proyeccion(position, here_, -1)) return false;
        gap_ = GapAtDateLine(projection_, position);
        search_.CalcDistMax();
        // From here on distances are in projection units, and this one shrinks with each match.
        best_ = std::sqrt(double(search_.dist_max2));
        if (HasCourse()) search_.rumbo_ok = false, best_ = std::min(best_, kCourseReach);
        search_.idx_punto = search_.idx_segmento = -1;
        // Needs the final tolerance, as the scale is measured at its corners.
        MeasureUnits(position);

        // Vertices go first and leave their distance in `best_`, so a segment has to beat the
        // vertex to replace it.
        if (search_.flags & Vertices) Visit(search_.ini_rango, &LegSearch::TryVertex);
        // The second flag allows segments only when no vertex matched. They are visited by their
        // end point, hence the start one further on.
        if (search_.flags & Segments || (search_.flags & SegmentsIfNoVertex && vertex_ < 0))
            Visit(search_.ini_rango + 1, &LegSearch::TrySegment);
        if (vertex_ < 0 && segment_ < 0) return false;
        Answer();
        return true;
    }

private:
    static constexpr double kCourseReach = 30;  // with a course only so near a point counts
    static constexpr double kCheckedReach = 50, kFarAlong = 100;

    bool HasCourse() const { return search_.rumbo_ref >= 0; }
    double Along(int i) const { return track_.Distancia_Total_Hasta(i) - start_; }
    // A reference of -1 means that no distance is expected, and then nothing misses.
    bool Misses(double along) const {
        return search_.dist_ref != -1 && std::abs(along - search_.dist_ref) > kFarAlong;
    }
    // Near the start, the end of a round trip is no match.
    bool ClosesLoop(int i) const { return search_.dist_ref <= closing_ && Along(i) > total_ - closing_; }
    // Courses agree when they differ by less than a quarter turn.
    bool Agrees(int i) const {
        return std::abs(Diferencia_Rumbos(search_.rumbo_ref, track_.Rumbo_Punto(i))) < M_PI / 2;
    }
    // The short way round the world from the mobile.
    bool Project(int i, vector2D& p) const {
        // Fails for points without coordinates and for those that the projection cannot show. The
        // others are moved to the copy of the world that is nearest to the mobile.
        const TPuntoCoord& place = track_.puntos[i].Coord;
        if (!place.Rellenado() || !projection_.Coords_a_Proyeccion(place, p, -1)) return false;
        p = here_ + WayAcrossGap(here_, p, gap_);
        return true;
    }

    // How many stored units one of the projection's may be, anywhere within the tolerance.
    void MeasureUnits(const TPuntoCoord& position) {
        constexpr double kSafety = 1.2;
        place_ = position;
        // Takes the largest scale found at the four corners of the tolerance square. A corner
        // without coordinates gives infinity, which makes the bounds in Visit 0, so that no box is
        // passed over for it.
        for (const vector2D corner : {vector2D(1, 1), vector2D(1, -1), vector2D(-1, 1), vector2D(-1, -1)}) {
            TPuntoCoord p;
            const bool known = best_ > 0 && projection_.Proyeccion_a_Coords(here_ + corner * best_, p, -1);
            units_.x =
                std::max(units_.x, known ? (LongitudeGap(p.lon, p.lon, place_.lon) + 2) / best_ : INFINITY);
            units_.y = std::max(units_.y, known ? (Gap(p.lat, p.lat, place_.lat) + 2) / best_ : INFINITY);
        }
        // A larger scale only lowers the bounds: more boxes are looked at, but none is lost.
        units_ = units_ * kSafety;
    }

    void Visit(int first, void (LegSearch::*try_point)(int)) {
        // Turns the gap in stored units into the least possible distance in projection units. The
        // greater of the two axes is still a lower bound, and the slack is taken off first.
        const auto bound = [&](const TrackBox& box) {
            const double slack = Bend(box) + 2;
            return std::max((LongitudeGap(box.west, box.east, place_.lon) - slack) / units_.x,
                            (Gap(box.south, box.north, place_.lat) - slack) / units_.y);
        };
        track_.Boxes().Nearest(first, search_.fin_rango, best_, bound,
                               [&](const TrackBox&, int begin, int end) {
                                   for (int i = begin; i <= end; i++) (this->*try_point)(i);
                               });
    }

    void TryVertex(int i) {
        vector2D p;
        if (!Project(i, p)) return;
        const double away = distancia(p, here_);
        // Of equally near vertices the lowest number wins, whatever order the boxes come in. One
        // exactly at the tolerance does not match, as `vertex_` is still -1.
        if (away > best_ || (away == best_ && i > vertex_)) return;
        // Near the mobile, a point more than kFarAlong from the expected distance belongs to
        // another pass over the same ground. Farther off the expectation is not applied.
        if ((away < kCheckedReach && Misses(Along(i))) || (HasCourse() && !Agrees(i))) return;
        if (HasCourse()) search_.rumbo_ok = true;
        if (!ClosesLoop(i)) vertex_ = i, best_ = away;
    }

    void TrySegment(int end) {
        const int i = end - 1;
        vector2D a, b, foot;
        if (!Project(i, a) || !Project(end, b)) return;
        if (gap_ > 0 && std::abs(b.x - a.x) > gap_ / 2) return;  // it passes at the back of the world
        const double away = Distancia_Punto_Segmento(here_, a, b, &foot);
        // A negative distance is no result. At the same distance as the best vertex the segment
        // loses, because `segment_` is still -1; so a foot that falls on a vertex leaves that
        // vertex as the match.
        if (away < 0 || away > best_ || (away == best_ && i > segment_)) return;
        // On a long segment both ends can be far from the expected place that lies between them.
        // From 1000 to 1500 with 1250 expected, each end is 250 off, yet the segment is right.
        const bool expected_here = search_.dist_ref >= Along(i) && search_.dist_ref <= Along(end);
        if (away < kCheckedReach && !expected_here && Misses(Along(i)) && Misses(Along(end))) return;
        if ((HasCourse() && !Agrees(end)) || ClosesLoop(i)) return;
        segment_ = i, foot_ = foot, best_ = away;
    }

    void Answer() {
        const int i = segment_ >= 0 ? segment_ : vertex_;
        search_.idx_segmento = segment_;
        // The point is counted from the start of the leg, whereas the segment keeps its number in
        // the track. One of the two is -1.
        search_.idx_punto = segment_ >= 0 ? -1 : vertex_ - search_.ini_rango;
        TPuntoCoord match = track_.puntos[i].Coord;
        // The foot may lie on a shifted copy of the world, so its longitude is brought back into
        // the normal range.
        if (segment_ >= 0) projection_.Proyeccion_a_Coords(foot_, match, -1), match = WithinHalfTurn(match);
        if (search_.flags & (WantPosition | WantDistance)) search_.punto = match;
        if (search_.flags & WantDistance)
            search_.dist_origen = float(Along(i) + Distancia(track_.puntos[i].Coord, match));
        if (!(search_.flags & SegmentsIfNoVertex)) return;
        // The course is taken some way ahead of the match, but not from a point before it.
        const int ahead = track_.Posicion_Distancia(track_.Distancia_Total_Hasta(i) + search_.dist_rumbo);
        search_.rumbo = track_.Rumbo_Punto(std::max(ahead - 1, i));
    }

    const TVolGPS& track_;
    TDatosBuscarPunto& search_;
    const TProyeccionStock projection_;
    const double start_, total_, closing_;
    TPuntoCoord place_;
    vector2D here_, foot_, units_{0, 0};
    double best_ = 0, gap_ = 0;
    int vertex_ = -1, segment_ = -1;
};

}  // namespace

int TVolGPS::Localiza_Punto(int from, const TPuntoCoord& position, float radius, int first,
                            float* distance) const {
    // A negative start means the first point.
    from = std::max(from, 0);
    if (!puntos.Existe(from) || !position.Rellenado()) return -1;
    const int last = puntos.Numero() - 1;
    // The reach is unlimited only when the nearest point is wanted together with its distance, so
    // that the distance can be told even beyond the radius.
    NearestOf nearest(*this, position, first == 1 || !distance ? radius : INFINITY);
    const SphereBound& bound = nearest.bound;
    int& found = nearest.found;

    if (first == 1) {
        // Walks in track order and stops at the first point inside the radius, though later ones
        // may be nearer.
        Boxes().Walk(
            from, last,
            [&](const TrackBox& box, int, int) { return found < 0 && !box.Empty() && bound(box) < radius; },
            [&](const TrackBox&, int begin, int end) {
                for (int i = begin; i <= end && found < 0; i++) nearest.Measure(i);
            });
        // Nothing is in reach, but the caller wants a distance: the second search fills it in and
        // still returns -1.
        if (found < 0 && distance) return Localiza_Punto(from, position, radius, 0, distance);
    } else {
        Boxes().Nearest(from, last, nearest.best, bound, [&](const TrackBox&, int begin, int end) {
            for (int i = begin; i <= end; i++) nearest.Measure(i);
        });
    }
    if (found >= 0 && distance) *distance = float(nearest.best);
    // For a radius of 50 and a nearest point at 80, the distance becomes 80 and the result is -1.
    return nearest.best < radius ? found : -1;
}

int NearestPoint(const TVolGPS& track, const TPuntoCoord& place, double metres, const PointFilter& counts,
                 int number) {
    if (!track.NumeroPuntos() || !place.Rellenado()) return -1;
    NearestOf nearest(track, place, metres, number);
    track.Boxes().Nearest(0, track.NumeroPuntos() - 1, nearest.best, nearest.bound,
                          [&](const TrackBox&, int begin, int end) {
                              // The filter is asked before measuring, so a point that does not
                              // count cannot narrow the search.
                              for (int i = begin; i <= end; i++)
                                  if (counts(i)) nearest.Measure(i);
                          });
    return nearest.found;
}

static TPuntoCoord PlaceBetween(const TPuntVol& before, const TPuntVol& after, double part) {
    TPuntoCoord place = Between(before.Coord, after.Coord, part);
    const float behind = before.Altura(), ahead = after.Altura();
    // An altitude is interpolated only between two known ones; otherwise it would mix in the mark
    // for none.
    place.alt = IsAltitude(behind) && IsAltitude(ahead) ? std::lerp(behind, ahead, float(part))
                                                        : TBaliza::kNoAltitude;
    return place;
}

// The whole part is a point's number and the rest the share of the way to the next: 3.25 is a
// quarter of the way from 3 to 4. The point after it must exist.
TPuntoCoord PlaceOnLine(const TVolGPS& track, double position) {
    const int before = int(position);
    return PlaceBetween(track.puntos[before], track.puntos[before + 1], position - before);
}

// `metres` is the reach on entry and the distance found on return; with no match it and `passage`
// stay unchanged. The result is the number of the leg's end point.
int NearestLeg(const TVolGPS& track, const TPuntoCoord& place, double& metres, TPuntoCoord& passage) {
    if (!track.NumeroPuntos() || !place.Rellenado()) return -1;
    int found = -1;
    const auto measure = [&](int i) {
        const TPuntVol &before = track.puntos[i - 1], &point = track.puntos[i];
        if (!point.Estado.joined || !before.Coord.Rellenado() || !point.Coord.Rellenado()) return;
        // Plane vectors in metres with the place as origin, so the foot of the perpendicular
        // follows from a dot product.
        const vector2D from = MetresBetween(place, before.Coord),
                       leg = MetresBetween(place, point.Coord) - from;
        // Clamped so that the foot stays on the leg; a leg without length uses its first point.
        // From (-30, 40) along (100, 0) the part is 3000 / 10000 = 0.3.
        const double length2 = leg.norma2(),
                     part = length2 > 0 ? std::clamp(-(from * leg) / length2, 0.0, 1.0) : 0;
        const TPuntoCoord there = PlaceBetween(before, point, part);
        const double away = Distancia(place, there);
        if (away < metres) metres = away, found = i, passage = there;
    };
    track.Boxes().Nearest(0, track.NumeroPuntos() - 1, metres, SphereBound(place),
                          [&](const TrackBox&, int begin, int end) {
                              // The first point has no leg leading to it.
                              for (int i = std::max(begin, 1); i <= end; i++) measure(i);
                          });
    return found;
}

bool TVolGPS::Primer_Punto_ValidoXY(TPuntoCoord& position) const {
    // If no fix of the track is valid, the invalid ones count as well.
    const int counted = TrackBox::kValidFix | (puntos.all_fixes_count ? TrackBox::kInvalidFix : 0);
    const int i = FindPoint(*this, counted, 0, INT_MAX);
    if (i >= 0) position = puntos[i].Coord;
    return i >= 0;
}

// Stops at the last existing point when there is no fix in that direction, so the result need not
// be one. A step of 0 returns at once.
int TVolGPS::BuscaPuntoXYvalid(int i, int step) const {
    while (step && puntos.Existe(i) && !puntos.IsFix(puntos[i]) && puntos.Existe(i + step)) i += step;
    return i;
}

int TVolGPS::BalizaAsociable(const TBaliza& waypoint, float& radius) const {
    radius = waypoint.Radio.AsFloat();
    // A radius of up to 1 is treated as not set and replaced by the configured one. The caller
    // gets back the value that was used.
    if (radius <= 1) radius = Config->Balizas.Wpt_Distance_Atach_ToTrack;
    return Localiza_Punto(0, waypoint.Coord, radius);
}

// True for an empty set, and false as soon as one waypoint lies too far from the track.
bool TVolGPS::BalizasAsociable(const TBalizas& set) const {
    float radius;
    for (const TBaliza& waypoint : set)
        if (BalizaAsociable(waypoint, radius) < 0) return false;
    return true;
}

// ---- Navigating along it

bool TVolGPS::Localiza_Punto_Polilinea(int leg, const TPuntoCoord& position, TDatosBuscarPunto& search) {
    const TBalizasBase& waypoints = *waypoint_holder;
    if (!waypoints.Existe(leg)) return false;
    // A waypoint's Codigo is used as the number of its point. The last leg has no next waypoint
    // and runs to the end of the track.
    search.ini_rango = waypoints[leg].Codigo;
    search.fin_rango = waypoints.Existe(leg + 1) ? waypoints[leg + 1].Codigo : puntos.Numero() - 1;
    if (!puntos.Existe(search.ini_rango) || !puntos.Existe(search.fin_rango)) return false;
    if (!search.proyeccion) search.proyeccion = proy_puntos;
    Calcula_Puntos_Proy(search.proyeccion);
    // The search needs a projection, so without one there is no result.
    return search.proyeccion && LegSearch(*this, search).Run(position);
}

double TVolGPS::Distancia_entre_wpt(int from, int to) const {
    const TBalizasBase& waypoints = *waypoint_holder;
    if (!waypoints.Existe(from) || !waypoints.Existe(to)) return -1;
    // Negative when the second waypoint comes before the first on the track.
    return Distancia_Total_Hasta(waypoints[to].Codigo) - Distancia_Total_Hasta(waypoints[from].Codigo);
}

bool TVolGPS::CalculaPendientes_Ruta(int leg, double to_next, double to_end, double here, float& end,
                                     float& next, float& ahead) const {
    constexpr float kNoSlope = -10;
    const TBalizasBase& waypoints = *waypoint_holder;
    if (!waypoints.Existe(leg + 1) || !puntos.Numero()) return false;
    const float altitude = puntos[Posicion_Distancia(here)].Coord.alt;
    const auto slope = [&](const TPuntoCoord& to, double run) {
        // Rise over run: 50 m higher after 1000 m is 0.05. A run of 0 gives the mark for no slope
        // instead of a division by zero.
        return run == 0 ? kNoSlope : float((to.alt - altitude) / run);
    };
    const double reach = Config->Tracks.DistanceForSlopeNextDist;
    next = slope(waypoints[leg + 1].Coord, to_next);
    end = slope(waypoints[waypoints.Numero() - 1].Coord, to_end);
    // The height ahead is that of the track, not of a waypoint, at the configured distance from
    // here.
    ahead = slope(puntos[Posicion_Distancia(here + reach)].Coord, reach);
    return true;
}

bool TVolGPS::CalculaTiempos_Ruta(int leg, double to_next, TDifTemps& next, TDifTemps& end, float speed,
                                  float here) const {
    const TBalizasBase& waypoints = *waypoint_holder;
    if (!waypoints.Existe(leg) || !waypoints.Existe(leg + 1) || !puntos.Numero()) return false;
    const int i = Posicion_Distancia(here), last = puntos.Numero() - 1;
    if (speed > 0) {
        // With a speed given, the recorded times play no part: 6000 m left at 5 m/s are 1200 s.
        end = (Distancia_Total_Hasta(last) - Distancia_Total_Hasta(i)) / speed;
        next = to_next / speed;
        return true;
    }
    if (Duracion_Entre_Puntos(0, last) <= 0) return false;  // it has no times
    const double recorded = Velocidad_Punto(i);
    // Recorded durations start at a point, not at the mobile. The way between the two is added at
    // the speed recorded there, and left out if that is 0.
    const double to_point = recorded > 0 ? (Distancia_Total_Hasta(i) - here) / recorded : 0;
    end = Duracion_Entre_Puntos(i, last) + to_point;
    next = Duracion_Entre_Puntos(i, waypoints[leg + 1].Codigo) + to_point;
    return true;
}
