/*
 * Judges each new point of a track by the step that leads to it and by the speeds kept before.
 * Pass is the way in for live points: once the ring of entries is full it asks Judge, answers the
 * substitute speed for an aberrant point and otherwise hands the point to Keep. Until then it only
 * collects and answers 0. The TVolGPS methods at the end pick the points and pass them to the
 * track's own speed_filter, whose state carries over from call to call until it is reset.
 */
#include "tracks/analysis/SpeedFilter.h"

#include "elements/lifetime/TThreadBlockElem.h"
#include "geo/positions/Distances.h"
#include "tracks/TTipoMovingMap.h"
#include "tracks/TrackCache.h"

namespace {

constexpr double kLongestJump = 100000, kHighestSpeed = 500;
constexpr float kHighestAcceleration = 11.11f;
constexpr TTipoMovingMap kOnlyJumpsCount = MOBILE_Player;

// A time that stands still or runs back counts as no acceleration. From 10 to 30 m/s within 1 s
// gives 20, above the limit; within 2 s it gives 10, below it.
float Acceleration(float speed, double former_speed, double seconds) {
    return seconds > 0 ? float((speed - former_speed) / seconds) : 0;
}

}  // namespace

bool SpeedFilter::Judge(const TPuntVol& previous, const TPuntVol& point, TTipoAberracion& kind,
                        TTipoMovingMap mobile) const {
    const double metres = Distancia(previous.Coord, point.Coord), seconds = point.Temps - previous.Temps;
    kind = metres > kLongestJump ? ABERR_Jump : ABERR_None;
    if (kind == ABERR_Jump) return true;
    if (mobile == kOnlyJumpsCount || seconds <= 0) return false;
    const double speed = metres / seconds;
    if (cache_lleno) kind = JudgeAcceleration(float(speed), point.Temps, mobile);
    // Comes last so that speed wins over acceleration: 600 m in 1 s is ABERR_Speed either way. An
    // aberrant acceleration shows only in kind, while the answer stays false.
    if (speed > kHighestSpeed) kind = ABERR_Speed;
    return kind == ABERR_Speed;
}

TTipoAberracion SpeedFilter::JudgeAcceleration(float speed, double time, TTipoMovingMap mobile) const {
    if (cache_ultimo < 0 || mobile == kOnlyJumpsCount || cache_vel_sustituta == -1) return ABERR_None;
    const Entry& newest = entries[cache_ultimo];
    if (newest.cache_vel == -1) return ABERR_None;
    const float acceleration = Acceleration(speed, newest.cache_vel, time - newest.cache_tiempo);
    return std::abs(acceleration) > kHighestAcceleration ? ABERR_Acceleration : ABERR_None;
}

void SpeedFilter::Keep(const TPuntVol& previous, const TPuntVol& point, float speed) {
    float acceleration = 0;
    if (cache_ultimo >= 0) {
        const Entry& newest = entries[cache_ultimo];
        acceleration = Acceleration(speed, newest.cache_vel, point.Temps - newest.cache_tiempo);
    } else if (const double seconds = point.Temps - previous.Temps; seconds > 0) {
        // With an empty ring there is no former speed, so the speed by the two positions stands in
        // for it.
        acceleration = Acceleration(speed, Distancia(previous.Coord, point.Coord) / seconds, seconds);
    }
    cache_ultimo = (cache_ultimo + 1) % kSize;
    entries[cache_ultimo] = {speed, acceleration, point.Temps, point.Coord};
    if (!cache_lleno) {
        // Must run before the ring counts as full. If two of ten entries are dropped, cache_ultimo
        // falls back to 7, and slots 8 and 9 are filled again before the next check.
        DropImplausibleStart();
        cache_lleno = cache_ultimo == kSize - 1;
        if (!cache_lleno) return;
    }
    // The slot after the newest is the next to be overwritten, so it holds the oldest entry.
    cache_primero = (cache_ultimo + 1) % kSize;
    cache_vel_max = std::max(cache_vel_max, speed);
}

void SpeedFilter::DropImplausibleStart() {
    if (cache_lleno || cache_ultimo != kSize - 1) return;
    const auto end = std::remove_if(entries.begin(), entries.end(), [](const Entry& entry) {
        return std::abs(entry.cache_acel) > kHighestAcceleration;
    });
    std::fill(end, entries.end(), Entry());
    cache_ultimo = int(end - entries.begin()) - 1;
}

float SpeedFilter::Pass(const TPuntVol& previous, const TPuntVol& point, float speed, TTipoAberracion& kind,
                        TTipoMovingMap mobile) {
    if (cache_lleno) {
        Judge(previous, point, kind, mobile);
        if (kind != ABERR_None) return cache_vel_sustituta;
    }
    // While the ring is filling nobody has judged the point, and kind is still what the caller
    // passed in.
    if (kind == ABERR_None) Keep(previous, point, speed);
    return cache_lleno ? speed : 0;
}

// ---- The track's own filter, for live points

TVolGPS& TVolGPS::Init_Cache_Aberracion() {
    speed_filter = {};
    return *this;
}

void TVolGPS::Cache_Aberracion_Calcula_Velocidad(float& speed, int i, TTipoAberracion& kind,
                                                 TTipoMovingMap mobile) {
    TThreadBlockElem block(*this, false, "TVolGPS::Cache_Aberracion_Calcula_Velocidad");
    if (i >= 1 && puntos.Existe(i)) speed = speed_filter.Pass(puntos[i - 1], puntos[i], speed, kind, mobile);
}

bool TVolGPS::Aberracion_2_Puntos(const TPuntVol& previous, const TPuntVol& next, TTipoAberracion& kind,
                                  TTipoMovingMap mobile) const {
    return speed_filter.Judge(previous, next, kind, mobile);
}

TTipoAberracion TVolGPS::Cache_Aberracion_Check_Aceleracion(float speed, TTipoMovingMap mobile) const {
    // The last point must not have been kept yet: otherwise no time has passed since the newest
    // entry and the acceleration comes out as 0.
    return puntos.Numero() ? speed_filter.JudgeAcceleration(speed, puntos.Last().Temps, mobile) : ABERR_None;
}

void TVolGPS::Cache_Aberracion_Guarda_Ultimo_Punto(float speed) {
    if (puntos.Numero() >= 2) speed_filter.Keep(puntos[puntos.Numero() - 2], puntos.Last(), speed);
}

TVolGPS& TVolGPS::Cache_Aberracion_Check_Aceleracion_Al_Iniciar() {
    speed_filter.DropImplausibleStart();
    return *this;
}
