// Points that can't be right, stops at both ends, and points without a fix.
#include "elements/fields/Fields.h"
#include "geo/positions/Distances.h"
#include "geo/projections/TProyeccion.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/editing/PointWaypoints.h"
#include "tracks/editing/TPuntVolAVG.h"

namespace {

constexpr double kLongestSpan = 153792000, kYear1985 = 473389261;  // seconds
constexpr double kWildJump = 500000, kWildSpeed = 400, kWildFirstSpeed = 200 / 3.6;
constexpr float kHighestAltitude = 10000;

// By the straight steps: the distances along the track leave out those that are too fast to count.
std::vector<bool> FindAberrant(const PointBlock& points) {
    std::vector<bool> aberrant(points.Numero());
    if (!points.Numero()) return aberrant;
    const auto [earliest, latest] =
        std::ranges::minmax(points | std::views::transform([](const TPuntVol& p) { return p.Temps.segs; }));
    double back = 0, back_speed = 0;
    int left = 0;  // the first point elsewhere, after a step that no one can make
    for (int i = 0; i < points.Numero(); i++) {
        const TPuntVol& point = points[i];
        const bool goes_on =
            points.Existe(i + 1) && points[i + 1].Estado.joined && points[i + 1].Coord.Verifica_NoAberrante();
        const double ahead = goes_on ? std::max(Distancia(point.Coord, points[i + 1].Coord), 0.0) : 0;
        const double seconds = goes_on ? points[i + 1].Temps - point.Temps : 0;
        const bool timed = goes_on && point.Temps >= kYear1985 && latest > earliest;
        const double speed = timed ? ahead / std::max(seconds, 0.1) : 0;
        aberrant[i] = (point.Coord.Rellenado() && !point.Coord.Verifica_NoAberrante()) ||
                      (latest - earliest > kLongestSpan && point.Temps < kYear1985) ||
                      (i == 0 && (ahead > kWildJump || speed > kWildFirstSpeed)) ||
                      std::min(speed, back_speed) > kWildSpeed || std::min(ahead, back) > kWildJump;
        back = ahead, back_speed = timed ? ahead / std::max(seconds, 1.0) : 0;
        if (ahead <= kWildJump || back_speed <= kWildSpeed) continue;
        // A receiver that has lost its place for a while comes back as suddenly.
        const bool returns = left && Distancia(points[left - 1].Coord, points[i + 1].Coord) < kWildJump;
        if (returns) std::fill(aberrant.begin() + left, aberrant.begin() + i + 1, true);
        left = returns ? 0 : i + 1;
    }
    return aberrant;
}

// From a doubtful point on, eight points become one.
void SmoothDoubtfulPoints(TVolGPS& track) {
    constexpr int kEnoughSatellites = 5, kLevel = 3, kGroup = 1 << kLevel;
    PointBlock& points = track.puntos;
    std::vector<int> group_ends;
    SpeedFilter filter;
    for (int i = 1, members = 0; i < points.Numero(); i++) {
        TTipoAberracion kind = ABERR_None;
        filter.cache_vel_sustituta = track.Velocidad_Punto(i);
        filter.Pass(points[i - 1], points[i], filter.cache_vel_sustituta, kind, TTipoMovingMap{});
        const int satellites = points[i].Estado.satellites;
        if (!points[i].Estado.joined) members = 0;
        if (members || kind != ABERR_None || (satellites >= 0 && satellites < kEnoughSatellites)) members++;
        if (points[i].EsProtected()) members = 0;
        if (members == kGroup) group_ends.push_back(i), members = 0;
    }

    if (group_ends.empty()) return;
    std::vector<bool> goes(points.Numero());
    for (int end : group_ends) {
        TPuntVolAVG average;
        average.Increase(kLevel);
        for (int i = end - kGroup + 1; i <= end; i++) average << points[i], goes[i] = i < end;
        points[end] = average.point;
    }
    track.RemovePoints([&](int i) { return goes[i]; });
    track.Init_Cache_Aberracion();
    track.CancelaFirmaIGC_Borrando();
    track.TeModifique();
}

constexpr double kWalking = 5 / 3.6, kPlaceSize = 150;  // m/s, metres

// One wild fix: nobody turns back at once at such a speed.
bool IsStray(const PointBlock& points, int i) {
    constexpr double kTooFast = 100 / 3.6, kFarther = 3;  // times, than the way past it
    if (!points.IsFix(points[i])) return false;
    const TPuntVol &before = points[points.FixBefore(i)], &after = points[points.FixAfter(i)];
    const auto leap = [](const TPuntVol& from, const TPuntVol& to) {
        const double metres = Distancia(from.Coord, to.Coord);
        return metres > std::max(kPlaceSize, kTooFast * (to.Temps - from.Temps)) ? metres : 0;
    };
    const double there = leap(before, points[i]);
    return there > 0 &&
           std::min(there, leap(points[i], after)) > kFarther * Distancia(before.Coord, after.Coord);
}

constexpr double kStray = 25;  // metres by which the fixes of a receiver at rest may differ

// What counts as a stop at that end, as a share of what does for a glider: a walker is never faster than one
// who waits for the wind, and who cycles later may swim first. Half of the way there was done at the speed
// that tells. Only what leads farther than fixes stray is a way: in hours at rest they add up to kilometres.
double ScaleOfStops(const PointBlock& points, int start, int step) {
    constexpr double kGlider = 20 / 3.6, kLeast = 0.1, kEnoughWay = 2000;
    std::vector<std::pair<double, double>> steps;  // speed, length
    double whole = 0;
    for (int i = start + step, from = start; points.Existe(i) && whole < kEnoughWay; i += step) {
        const double seconds = std::abs(points[i].Temps - points[from].Temps),
                     metres = Distancia(points[from].Coord, points[i].Coord);
        const bool joined = points[std::max(i, i - step)].Estado.joined;
        if (joined && metres >= 0 && metres < kStray) continue;
        from = i;
        if (!joined || seconds <= 0 || metres <= seconds * kGlider * kLeast) continue;
        steps.emplace_back(metres / seconds, metres);
        whole += metres;
    }
    std::ranges::sort(steps);
    double done = 0, speed = 0;
    for (const auto& [own, metres] : steps)
        if ((done += metres) >= whole / 2) {
            speed = own;
            break;
        }
    return std::clamp(speed / kGlider, kLeast, 1.0);
}

// Whether a way begins there: it gets farther than a receiver's fixes stray, and faster than who is at rest.
bool SetsOut(const PointBlock& points, int start, int step, double scale) {
    const double farthest = kStray * scale, speed = kWalking * scale;
    for (int i = start + step; points.Existe(i); i += step) {
        const double at_rest = std::abs(points[i].Temps - points[start].Temps) * speed;
        if (Distancia(points[start].Coord, points[i].Coord) > std::max(farthest, at_rest)) return true;
        if (at_rest > farthest) return false;
    }
    return false;
}

// Who has no position, or whose neighbour has none, may have gone anywhere.
bool IsAtRest(const TVolGPS& track, int i, double scale) {
    constexpr double kClimbing = 2;
    for (const int near : {i - 1, i, i + 1})
        if (track.puntos.Existe(near) && !track.puntos[near].Coord.Verifica_NoAberrante()) return false;
    return track.Velocidad_Punto_Inst(i, 1) <= kWalking * scale && std::abs(track.Vario(i)) <= kClimbing;
}

// The first point from `start` on where a stay in a small place ends, or the index beyond the track's end.
int LeavesThePlace(const TVolGPS& track, int start, int step, double scale) {
    const PointBlock& points = track.puntos;
    constexpr double kHeight = 30;
    const double size = kPlaceSize * scale;
    PlainExtent place;
    int i = start;
    for (; points.Existe(i); i += step) {
        if (!points[i].Coord.Verifica_NoAberrante()) {
            if (std::abs(points[i].DistAcum - points[start].DistAcum) > size) break;  // on a treadmill
            continue;
        }
        place.Add(points[i].Coord);
        const vector2D extent = MetresBetween(place.low, place.high);
        if (std::max(std::abs(extent.x), extent.y) > size || place.high.alt - place.low.alt > kHeight) break;
        if (!IsAtRest(track, i, scale) && SetsOut(points, i, step, scale)) break;
    }
    return i;
}

// Calls fill(point, a, b, fraction) for each point that isn't good, between the good ones around it; before
// the first and after the last good one, both are the same.
template <class Good, class Fill>
bool FillGaps(PointBlock& points, Good good, Fill fill) {
    int a = -1;
    for (int b = 0; b < points.Numero(); b++) {
        if (!good(points[b])) continue;
        for (int i = a + 1; i < b; i++)
            fill(points[i], points[a < 0 ? b : a], points[b], double(i - a) / (b - a));
        a = b;
    }
    for (int i = a + 1; a >= 0 && i < points.Numero(); i++) fill(points[i], points[a], points[a], 0.0);
    return a >= 0;
}

// Between two fixes, by the accelerations, bent so that the way ends at the second.
void Reckon(TVolGPS& track, int first, int last) {
    PointBlock& points = track.puntos;
    const double seconds = points[last].Temps - points[first].Temps;
    TProyeccion plane;
    plane.Set_Proyeccion_TM_en(points[first].Coord.Lon());
    vector3D start, end;
    if (seconds <= 0.01 || !plane.Coords_a_Proyeccion(points[first].Coord, start, -1) ||
        !plane.Coords_a_Proyeccion(points[last].Coord, end, -1))
        return;
    start.z = points[first].Altura(), end.z = points[last].Altura();

    // The velocity at the first fix: from its neighbours when they are fixes, else towards the next one.
    vector3D velocity = (end - start) / seconds;
    if (first > 0 && points[first - 1].Estado.valid_fix) {
        const double before = points[first].Temps - points[first - 1].Temps;
        if (before >= kSameMoment)
            velocity = {MetresBetween(points[first - 1].Coord, points[first].Coord) / before, 0};
    }
    std::vector<vector3D> way{start};
    for (int i = first + 1; i <= last; i++) {
        const double step = points[i].Temps - points[i - 1].Temps;
        velocity = velocity + points[i].Aceleraciones() * step;
        way.push_back(way.back() + velocity * step);
    }
    for (int i = first + 1; i < last; i++) {
        const vector3D place =
            way[i - first] + (end - way.back()) * ((points[i].Temps - points[first].Temps) / seconds);
        if (!plane.Proyeccion_a_Coords(place, points[i].Coord, -1)) continue;
        points[i].SetAltura(float(place.z));
        points[i].Estado.valid_fix = true;
    }
}

}  // namespace

void TVolGPS::Busca_Puntos_Aberrantes(VectorO<int>& list) const {
    list.Vacia();
    const std::vector<bool> aberrant = FindAberrant(puntos);
    for (int i = 0; i < puntos.Numero(); i++)
        if (aberrant[i]) list.Anyade(i);
}

void TVolGPS::Elimina_Puntos_Aberrantes() {
    const std::vector<bool> aberrant = FindAberrant(puntos);
    bool changed = std::ranges::find(aberrant, true) != aberrant.end();
    if (changed) RemovePoints([&](int i) { return aberrant[i]; });
    for (TPuntVol& point : puntos)
        for (float* altitude : {&point.AlturaGPS, &point.AlturaBaro, &point.Coord.alt})
            if (*altitude > kHighestAltitude) *altitude = TBaliza::kNoAltitude, changed = true;
    if (changed) {
        CancelaFirmaIGC_Borrando();
        TeModifique();
    }
    if (Config->TiempoReal.Proteccion_Aberrantes) SmoothDoubtfulPoints(*this);
}

std::optional<std::pair<int, int>> PointsBetweenStops(TVolGPS& track) {
    constexpr int kUnsettledFixes = 3;  // the first ones of a receiver
    constexpr double kUnsettledTime = 30;
    const PointBlock& points = track.puntos;
    const int count = points.Numero();
    if ((!track.Vuelo_con_Alturas() && !track.con_posiciones) || count <= kUnsettledFixes) return {};
    if (points[count - 1].Temps == points[0].Temps) return {};  // without times all seems at rest

    std::vector<int> sound;
    for (int i = 0; i < count; i++)
        if (!IsStray(points, i)) sound.push_back(i);
    if (std::ssize(sound) < count) {  // beside the way to a stray point and back, all else would be a stop
        TVolGPS others;
        others.Asigna_Vuelo(track);
        others.RemovePoints([&](int i) { return IsStray(points, i); });
        others.TeModifique();
        auto stay = PointsBetweenStops(others);
        if (stay) stay = {sound[stay->first], stay->second ? sound[stay->second - 1] + 1 : 0};
        return stay;
    }

    int settled = kUnsettledFixes;
    while (settled > 0 && points[settled].Temps - points[0].Temps > kUnsettledTime) settled--;
    const double at_start = ScaleOfStops(points, settled, 1), at_end = ScaleOfStops(points, count - 1, -1);
    int first = LeavesThePlace(track, settled, 1, at_start);
    if (first == count) return {};  // it never goes anywhere
    while (first > 0 && !IsAtRest(track, first, at_start)) first--;
    int end = std::max(LeavesThePlace(track, count - 1, -1, at_end), 0);
    while (end < count && !IsAtRest(track, end, at_end)) end++;
    // A point that stands alone ends the way to it.
    if (end > 0 && end < count && Distancia(points[end - 1].Coord, points[end].Coord) > kPlaceSize * at_end)
        end++;
    return std::pair(first, end);
}

bool TVolGPS::Elimina_Parado_Despegue_Aterrizaje(bool only_check) {
    const auto stay = PointsBetweenStops(*this);
    if (!stay) return false;
    const auto [first, end] = *stay;
    if (only_check) return first > 0 || end < puntos.Numero() - 2;

    if (end < first + 2) return false;  // a slow walk would lose all its points
    const auto goes = [first = first, end = end](int i) { return i < first || i >= end; };
    MoveWaypointsOff(*this, goes);
    RemovePoints(goes);
    CancelaFirmaIGC_Borrando();
    TeModifique();
    return false;
}

bool TVolGPS::Elimina_Puntos_Intervalo_Temps() {
    constexpr int kEveryTenth = 10;
    for (int i = 0; i < puntos.Numero(); i++)
        if (i % kEveryTenth) puntos[i].Estado.valid_fix = false, puntos[i].Estado.LetraIGC = 'V';
    NotifyLater(*this);
    return true;
}

void TVolGPS::Interpola_Puntos_Erroneos() {
    const auto fill_place = [](TPuntVol& point, const TPuntVol& a, const TPuntVol& b, double fraction) {
        point.Coord = Between(a.Coord, b.Coord, fraction);
        point.Coord.alt = a.Coord.alt;
    };
    const auto fill_altitude = [](TPuntVol& point, const TPuntVol& a, const TPuntVol& b, double fraction) {
        if (&a == &b)
            point.AlturaGPS = a.Altura();
        else
            point.SetAlturaGPS(std::lerp(a.Altura(), b.Altura(), float(fraction)));
    };
    if (!FillGaps(
            puntos, [](const TPuntVol& p) { return p.Estado.valid_fix; }, fill_place))
        return;
    FillGaps(
        puntos, [](const TPuntVol& p) { return p.Estado.valid_altitude; }, fill_altitude);
    recalcular = true;
    cache_->Changed(false);
}

bool TVolGPS::Calcula_Aceleraciones_Puntos() {
    constexpr int kColumns = 8;
    for (int i = 0; i < puntos.Numero(); i++) {
        float radius, sideways, forward;
        vector3D acceleration;
        AceleracionesRadios_Punto(i, radius, sideways, forward, true, acceleration);
        puntos[i].SetAccelerations(acceleration);
    }
    for (TEnumCampo field : {CAMPO_AccelerationX, CAMPO_AccelerationY, CAMPO_AccelerationZ})
        campos_punto.Anyade(field, kColumns);
    extra.i_record = "";
    TeModifique();
    return true;
}

bool TVolGPS::Calculate_Intermediate_Points_Acc() {
    for (int i = 0, previous = -1; i < puntos.Numero(); i++) {
        if (!puntos[i].Estado.valid_fix) continue;
        if (previous >= 0 && i > previous + 1) Reckon(*this, previous, i);
        previous = i;
    }
    TeModifique();
    return true;
}
