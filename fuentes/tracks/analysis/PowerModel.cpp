/*
 * Turns what is known at a point of a track into watts. The constructor gathers the rider's
 * figures, the activity and the method once; after that the points can be asked in any order, as
 * nothing here changes the model. Measured works from climbing and air drag, and its result is
 * handed to Estimated, which uses it for one method and otherwise chooses between pulse, speed and
 * slope. Both end at zero or above.
 */
#include "tracks/analysis/PowerModel.h"

#include "elements/fields/Fields.h"
#include "settings/TConfig.h"
#include "tracks/TrackCache.h"
#include "tracks/fields/FieldTexts.h"

namespace {

constexpr double kJoulesPerCalorie = 4.187f, kWattsPerKilojouleMinute = 16.666f;
constexpr double kKmhPerMs = 3.6f, kKmPerMile = 1.609344f;

int ActivityOf(const TVolGPS& track) {
    int activity = TCategoria::Get_Default_Value(CAMPO_CategoryActivity);
    // Of several categories of activity the last one with a value wins; negative values count as
    // unset.
    for (const TCategoria& category : track.categorias)
        if (category.campo == CAMPO_CategoryActivity && category.valor >= 0) activity = category.valor;
    return activity;
}

}  // namespace

PowerModel::PowerModel(const TVolGPS& track, int chosen)
    : method(chosen < 0 ? int(Config->TiempoReal.Metodo_Energia_Estimada) : chosen),
      activity(ActivityOf(track)),
      age(track.edad),
      female(track.sexo != 0),
      mass(track.peso),
      vo2max(track.vo2max),
      drag(track.coef_arrastre) {}

bool PowerModel::Cycling() const {
    return activity == kActivityCycling || activity == kActivityMountainBike ||
           activity == kActivityRoadBike || activity == kActivityCycleTouring;
}

// By an engine, the wind or his height: his speed says nothing about his effort.
bool PowerModel::Carried() const {
    return (activity >= kActivityMotorcycle && activity <= kActivityBoat) ||
           (activity >= kActivityParagliding && activity <= kActivityCar);
}

double PowerModel::BySpeed(double speed) const {
    double cost = kJoulesPerCalorie;  // for a kilogram and a metre
    // The share for cycling rises from 0.4 at 20 km/h to 0.4857 at 35 and stays there. At 10 m/s,
    // or 36 km/h, 75 kg come to about 1525 W.
    if (Cycling()) cost *= std::clamp((kKmhPerMs * speed - 20) * 0.0857 / 15 + 0.4, 0.4, 0.4857);
    if (activity == kActivityWalking || activity == kActivityHiking) cost = 3.47521f;
    return speed * mass * cost;
}

// The regressions of Keytel and others (2005), in kilojoules a minute.
double PowerModel::ByPulse(double pulse) const {
    double rate;
    if (method == kByPulse)
        rate = female ? 0.4472 * pulse - 20.4022 - 0.1263 * mass + 0.074 * age
                      : 0.6309 * pulse - 55.0969 + 0.1988 * mass + 0.2017 * age;
    else
        rate = female ? 0.38 * vo2max + 0.274 * age - 59.3954 + 0.103 * mass + 0.45 * pulse
                      : 0.404 * vo2max + 0.271 * age - 95.7735 + 0.394 * mass + 0.634 * pulse;
    return rate * kWattsPerKilojouleMinute;
}

double PowerModel::BySpeedAndSlope(double speed, double slope) const {
    const double kmh = speed * kKmhPerMs, mph = kmh / kKmPerMile;
    const double pounds = mass / 0.45359237;
    if (Cycling()) return (0.0083 * mph * mph * mph + (slope + 0.0053f) * pounds * mph) * 7.2f;
    // On foot, by the oxygen that runners need. Going down saves most at some 10 %: further down one brakes.
    constexpr double kEasiest = -10;
    // At -10 % the slope takes away 0.45 of the speed's part, so 55 % of the cost on the level
    // remains, and no steeper descent goes below that.
    const double percent = std::max(slope * 100, kEasiest);
    return ((percent * kmh * 9 / 200 + kmh) * 1000 / 60 + 17.5) * 0.016666667f * mass * kJoulesPerCalorie;
}

float PowerModel::Measured(const TPuntVol& point, float speed, float climb_rate) const {
    // A cadence of 0 means that he isn't pedalling, so whatever moves him isn't his power.
    if (point.GetRPMCadencia() == 0) return 0;
    return float(std::max(mass * climb_rate * kGravity + double(speed) * speed * speed * drag, 0.0));
}

float PowerModel::Estimated(const TPuntVol& point, float speed, float slope, float measured) const {
    if (point.GetRPMCadencia() == 0) return 0;
    double watts = 0;
    // The order matters: a recorded pulse counts even for somebody who is carried, and a pulse
    // method without a pulse at this point falls back on speed and slope. A method that matches
    // nothing gives 0.
    if (method == kPhysics)
        watts = measured;
    else if (UsesPulse() && point.TieneHRMPulso())
        watts = ByPulse(point.GetHRMPulso());
    else if (Carried())
        watts = 0;
    else if (method == kBySpeed)
        watts = BySpeed(speed);
    else if (UsesPulse() || method == kBySpeedAndSlope)
        watts = BySpeedAndSlope(speed, slope);
    return float(std::max(watts, 0.0));
}
