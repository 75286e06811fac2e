/*
 * Adds up a track's figures up to the point that is being played. GoTo goes on from where it is,
 * or from the nearest stored stage, and lets GoOn move the sums in steps; GoOn has Pass add the
 * plain totals and runs the climb counters itself. The sums belong to one version of the track, so
 * IsOf has to be asked before they are used again.
 */
#include "navigation/mobile/PlayedFigures.h"

#include "tracks/TVolGPS.h"

namespace {
constexpr int kStage = 1024;  // points
}

PlayedFigures::Sums::Sums(const TVolGPS& track)
    : energy(track),
      ascent{ClimbCounter(0, true)},
      descent{ClimbCounter(0, false)},
      sectionAscent(ascent),
      sectionDescent(descent) {}

void PlayedFigures::Sums::Pass(const TVolGPS& track, int to) {
    const PointBlock& points = track.puntos;
    energy.Run(track, to + 1, false);
    while (point < to) {
        point++;
        highestAltitude = std::max(highestAltitude, points.AltitudeOf(points[point]));
        highestPower = std::max(highestPower, track.Potencia_Estimada_Punto(point));
    }
    TrackTotals soFar;
    energy.Publish(soFar);
    highestSpeed = soFar.velocidad_max;
    total.metres = track.Distancia_Total_Hasta(to);
    total.seconds = std::max(points[to].Temps - points[0].Temps, 0.0);
    total.moving = std::max(total.seconds - soFar.tiempo_parado.segs, 0.0);
    total.joules = soFar.energia_estimada;
}

void PlayedFigures::Sums::GoOn(const TVolGPS& track, int to) {
    // When a new section begins, the sums first stop at its start, so that `before` holds exactly
    // what came earlier.
    if (const int start = track.Punto_Inicio_Tramo(to); start != section) {
        Pass(track, start);
        section = start, before = total;
        sectionAscent = {ClimbCounter(start, true)}, sectionDescent = {ClimbCounter(start, false)};
    }
    Pass(track, to);
    for (Climb* climb : {&ascent, &descent, &sectionAscent, &sectionDescent}) {
        climb->counter.Run(track.puntos, to);
        climb->metres = climb->counter.Total(track.puntos, to);
    }
}

JourneyTotals PlayedFigures::Sums::Since(const JourneyTotals& start, const Climb& up,
                                         const Climb& down) const {
    return {.metres = total.metres - start.metres,
            .seconds = total.seconds - start.seconds,
            .moving = total.moving - start.moving,
            .joules = total.joules - start.joules,
            .climb = up.metres,
            .descent = down.metres};
}

PlayedFigures::PlayedFigures(const TVolGPS& track) : version_(track.Version()), now_(track) {
    now_.GoOn(track, 0);
    stages_.push_back(now_);
}

bool PlayedFigures::IsOf(const TVolGPS& track) const { return version_ == track.Version(); }

void PlayedFigures::GoTo(const TVolGPS& track, int point) {
    const int stage = std::min(point / kStage, int(stages_.size()) - 1);
    // Going back from 3000 to 2500 copies the stage at 2048 and adds 452 points.
    if (now_.point > point || now_.point < stage * kStage) now_ = stages_[stage];
    while (now_.point < point) {
        const int next = now_.point / kStage + 1;
        // Steps end at each multiple of 1024, which keeps stage i at point i * 1024.
        now_.GoOn(track, std::min(point, next * kStage));
        if (now_.point == int(stages_.size()) * kStage) stages_.push_back(now_);
    }
}
