#include "tracks/analysis/EnergyPass.h"

#include "settings/TConfig.h"
#include "tracks/TTipoMovingMap.h"
#include "tracks/TrackCache.h"

namespace {
constexpr int kPowerReach = 4;        // points each way, for the climb rate
constexpr float kLeastClimb = 0.01f;  // m/s
}  // namespace

EnergyPass::EnergyPass(const TVolGPS& track)
    : inputs_{PowerModel(track), Config->TiempoReal.MinSpeed_Moving2, Config->Tracks.Slope_Distance_To_Use,
              ChosenAltitudeSource()} {}

void EnergyPass::SlideWindow(const TVolGPS& track, int i) {
    const PointBlock& points = track.puntos;
    const double here = points[i].DistAcum;
    while (back_ < i && here - points[back_ + 1].DistAcum >= inputs_.slope_reach) back_++;
    ahead_ = std::max(ahead_, i);
    while (ahead_ < points.Numero() - 1 && points[ahead_].DistAcum - here < inputs_.slope_reach) ahead_++;
}

void EnergyPass::AddStep(const TVolGPS& track, int i, float slope) {
    const TPuntVol &previous = track.puntos[i - 1], &point = track.puntos[i];
    const double seconds = point.Temps - previous.Temps;
    time_falls_ |= seconds < 0;

    const float speed = track.Velocidad_Punto(i);
    if (filter_.Pass(previous, point, speed, aberration_, MOBILE_Receiver) < inputs_.least_speed)
        stopped_ += seconds;

    const PowerModel& power = inputs_.power;
    const float measured =
        power.Measured(point, speed, ClimbRate(track.puntos, i, kPowerReach, inputs_.source));
    const double energy = std::max(measured * seconds, 0.0);
    const double estimated = std::max(power.Estimated(point, speed, slope, measured) * seconds, 0.0);
    energy_ += energy, estimated_ += estimated;
    const float vario = point.Vario > -100 ? point.Vario : ClimbRate(track.puntos, i, 1, inputs_.source);
    if (vario > kLeastClimb)
        climbing_ += seconds, energy_climbing_ += energy, estimated_climbing_ += estimated;
    slope_min_ = std::min(slope_min_, slope), slope_max_ = std::max(slope_max_, slope);
}

void EnergyPass::Run(const TVolGPS& track, int end, bool settled_only) {
    const bool slides = DistancesRise(track);
    const int last = track.NumeroPuntos() - 1;
    for (; next_ < end; next_++) {
        const int i = next_;
        if (slides) SlideWindow(track, i);
        if (settled_only && slides && std::max(ahead_, i + kPowerReach) >= last) return;
        if (settled_only && !slides) return;
        if (!track.puntos[i].Estado.joined) continue;
        AddStep(track, i,
                slides ? SlopeBetween(track.puntos, back_, ahead_, inputs_.source)
                       : track.Calcula_Pendiente_Punto(i));
    }
}

void EnergyPass::Publish(TVolGPS& track) const {
    track.velocidad_max = filter_.cache_vel_max;
    track.tiempo_parado = time_falls_ ? 0 : stopped_;
    track.tiempo_subiendo = climbing_;
    track.energia = energy_, track.energia_subiendo = energy_climbing_;
    track.energia_estimada = estimated_, track.energia_estimada_subiendo = estimated_climbing_;
    track.pendiente_min = slope_min_, track.pendiente_max = slope_max_;
}
