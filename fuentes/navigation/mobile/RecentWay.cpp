/*
 * Keeps running sums of distance and time over the steps of a growing track that lie in a time
 * window, and divides them into a speed. Each call adds the steps that came since the last one and
 * takes off those grown too old, while a new track, layout, epoch or setting starts the sums
 * afresh. Whether a step counts is worked out again when it leaves, so it must be judged as when
 * it came.
 */
#include "navigation/mobile/RecentWay.h"

#include "elements/fields/Fields.h"
#include "geo/positions/Distances.h"
#include "tracks/TVolGPS.h"
#include "tracks/TrackCache.h"

double RecentWay::Speed(const TVolGPS& track, double seconds, float slowest) {
    const PointBlock& points = track.puntos;
    const int last = points.Numero() - 1;
    const auto isOld = [&](int i) { return points[last].Temps - points[i].Temps > seconds; };
    if (const Source now{&track, points.Layout(), EpochOf(track, CAMPO_Speed), seconds, slowest};
        now != source_ || first_ >= summedUpTo_) {  // all anew now and then: rounding adds up
        *this = {};
        source_ = now;
        first_ = last_ = summedUpTo_ = last;
        while (first_ > 0 && !isOld(first_ - 1)) Count(track, first_--, 1);
    }
    while (last_ < last) Count(track, ++last_, 1);
    while (first_ < last && isOld(first_)) Count(track, ++first_, -1);
    return steps_ ? metres_ / seconds_ : -1;
}

// The places of a receiver that stands wander from second to second, but not away.
bool RecentWay::GetsOn(const TVolGPS& track, int step) const {
    constexpr double kWandering = 10;  // seconds
    const PointBlock& points = track.puntos;
    int since = step - 1;
    // With joined points a second apart and step 20, this stops at point 10, the first that is 10
    // s older.
    while (since > 0 && points[since].Estado.joined && points[step].Temps - points[since].Temps < kWandering)
        since--;
    return Distancia(points[since].Coord, points[step].Coord) >=
           source_.slowest * (points[step].Temps - points[since].Temps);
}

void RecentWay::Count(const TVolGPS& track, int step, int times) {
    const TPuntVol &from = track.puntos[step - 1], &to = track.puntos[step];
    const double metres = to.DistAcum - from.DistAcum, seconds = to.Temps - from.Temps;
    if (!to.Estado.joined || seconds <= 0 || metres < source_.slowest * seconds || !GetsOn(track, step))
        return;
    steps_ += times;
    metres_ += times * metres, seconds_ += times * seconds;
}
