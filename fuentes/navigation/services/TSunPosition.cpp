/*
 * Computes sunrise and sunset for a place and day, and on request the sun's position at a given
 * time. Both calcSun methods first ask MustRecalculate, which stores the place and time in
 * members; the CalSun methods read them from there, so they must not run before it. Each method
 * works out its hours as plain numbers and leaves it to SetDay to turn them into times or to mark
 * a day without sunrise. IsSunOn then relies on that stored result alone.
 */
#include "navigation/services/TSunPosition.h"

#include <numbers>

namespace {

constexpr double kPi = std::numbers::pi, kDegreesPerRadian = 180 / kPi;
constexpr double kDay = 86400, kMinutesADay = 1440;
constexpr double kJulianDayOf1970 = 2440587.5;
constexpr double kZenithAtSunrise = 90.833;  // with refraction and the sun's radius
constexpr double kZenithAtNight = 108;
// The sun crosses a degree of longitude in 4 minutes, so 0.1 shifts its times by at most 24
// seconds.
constexpr double kSamePlace = 0.1;  // degrees
constexpr int kSameMinutes = 3;

double Sin(double degrees) { return std::sin(degrees / kDegreesPerRadian); }
double Cos(double degrees) { return std::cos(degrees / kDegreesPerRadian); }
double Tan(double degrees) { return std::tan(degrees / kDegreesPerRadian); }
// The clamp avoids NaN where the sun does not rise or set: 1.2 gives 0 degrees, -1.2 gives 180.
double Acos(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)) * kDegreesPerRadian; }
// Unlike fmod, never negative for a positive period: Wrap(-30, 360) is 330.
double Wrap(double value, double period) { return value - period * std::floor(value / period); }

TTempsUTC Midnight(const TTempsUTC& t) { return {t.Anyo, t.Mes, t.Dia, 0, 0, 0}; }
double JulianDay(const TTempsUTC& t) { return t.Segs1970() / kDay + kJulianDayOf1970; }

// ---- The formulas of NOAA's solar calculator

struct Orbit {
    double declination;     // degrees
    double equationOfTime;  // minutes
};

Orbit OrbitAt(double julianDay) {
    // Julian centuries since noon on the first day of 2000, the unit of all the series below.
    const double t = (julianDay - 2451545) / 36525;
    const double meanLongitude = Wrap(280.46646 + t * (36000.76983 + 0.0003032 * t), 360);
    const double anomaly = 357.52911 + t * (35999.05029 - 0.0001537 * t);
    const double e = 0.016708634 - t * (0.000042037 + 0.0000001267 * t);
    const double centre = Sin(anomaly) * (1.914602 - t * (0.004817 + 0.000014 * t)) +
                          Sin(2 * anomaly) * (0.019993 - 0.000101 * t) + Sin(3 * anomaly) * 0.000289;
    const double node = 125.04 - 1934.136 * t;
    const double apparentLongitude = meanLongitude + centre - 0.00569 - 0.00478 * Sin(node);
    const double obliquity =
        23 + (26 + (21.448 - t * (46.815 + t * (0.00059 - t * 0.001813))) / 60) / 60 + 0.00256 * Cos(node);
    const double y = Tan(obliquity / 2) * Tan(obliquity / 2);
    const double equation = y * Sin(2 * meanLongitude) - 2 * e * Sin(anomaly) +
                            4 * e * y * Sin(anomaly) * Cos(2 * meanLongitude) -
                            y * y * Sin(4 * meanLongitude) / 2 - 1.25 * e * e * Sin(2 * anomaly);
    // The equation is in radians and the earth turns a degree in 4 minutes: 0.05 becomes 11.5
    // minutes.
    return {std::asin(Sin(obliquity) * Sin(apparentLongitude)) * kDegreesPerRadian,
            4 * equation * kDegreesPerRadian};
}

// Beyond 1 the sun stays down, below -1 up.
double CosOfHourAngleAtSunrise(double latitude, double declination) {
    // At the equator with declination 0 this is -0.0145, an angle of 90.833 degrees, so half a day
    // lasts 6 h 3 min.
    return Cos(kZenithAtSunrise) / (Cos(latitude) * Cos(declination)) - Tan(latitude) * Tan(declination);
}

double Refraction(double elevation) {
    if (elevation > 85) return 0;
    const double t = Tan(elevation), h = elevation;
    // The middle branch spans the horizon, where t is 0 and the others would divide by it. At 0
    // degrees it gives 1735 arc seconds, 0.48 degrees.
    const double arcSeconds = h > 5        ? 58.1 / t - 0.07 / std::pow(t, 3) + 0.000086 / std::pow(t, 5)
                              : h > -0.575 ? 1735 + h * (-518.2 + h * (103.4 + h * (-12.79 + h * 0.711)))
                                           : -20.774 / t;
    return arcSeconds / 3600;
}

}  // namespace

void TSunPosition::SetAlgorithm(SunPositionAlgotithm algorithm) {
    Algoritmo = algorithm;
    // Forgets the last question, so that the next one is calculated with the new algorithm even
    // for the same place and day.
    asked_ = {};
}

bool TSunPosition::MustRecalculate(const TPuntoCoord& place, bool withTime, const TTempsUTC& time) {
    const bool near =
        std::abs(place.Lon() - Longitud) <= kSamePlace && std::abs(place.Lat() - Latitud) <= kSamePlace;
    // After a calculation for 10:00, 10:02 keeps the answer and 10:03 does not.
    const bool soon = time.Hora * 60 + time.Minuto < asked_.Hora * 60 + asked_.Minuto + kSameMinutes;
    if (Mismo_Dia(time, asked_) && near && (!withTime || soon)) return false;
    // Stored only when recalculating, so small moves add up against the last calculated place. A
    // caller that gets true must calculate, or the old results would pass for this question.
    asked_ = time;
    Longitud = place.Lon(), Latitud = place.Lat();
    return true;
}

void TSunPosition::calcSun(const TPuntoCoord& place, int day, int month, int year) {
    if (!MustRecalculate(place, false, {year, month, day, 0, 0, 0})) return;
    if (Algoritmo != SUN_Serviastro) CalSunNOAAFull();
    // Runs last, so the sunrise and sunset kept are its own with every algorithm; the NOAA run
    // before it fills the public fields.
    CalSunServiastro();
}

void TSunPosition::calcSun(const TPuntoCoord& place, const TTempsUTC& time) {
    if (!MustRecalculate(place, true, time)) return;
    Algoritmo == SUN_NoaaFull ? CalSunNOAAFull() : Algoritmo == SUN_Noaa ? CalSunNOAA() : CalSunServiastro();
}

bool TSunPosition::IsSunOn(const TTempsUTC& time) const {
    if (Salida.Es_NULL()) return polarDay_;
    // Wrapping makes the answer hold for nearby days: with sunrise at 5:00 and sunset at 20:00,
    // noon the next day is 31 hours on, wrapped to 7, which is less than 15.
    const double sinceSunrise = Wrap(time - Salida, kDay);
    return sinceSunrise > 0 && sinceSunrise < Puesta - Salida;
}

// The hours are UTC, and may lie outside the day.
void TSunPosition::SetDay(double riseHours, double setHours, double declination) {
    const double cosine = CosOfHourAngleAtSunrise(Latitud, declination);
    // Matters only when Salida stays empty; on an ordinary day it merely tells that the day is
    // longer than about 12 hours.
    polarDay_ = cosine < 0;
    Salida = Puesta = {};
    if (!(std::abs(cosine) < 1)) return;
    Salida = Midnight(asked_) + TDifTemps(std::round(Wrap(riseHours, 24) * 3600));
    // Uses the hours before wrapping, to keep the length of the day: -2 and 10 give a sunrise at
    // 22:00 and a sunset 12 hours later, on the next date.
    Puesta = Salida + TDifTemps(std::round((setHours - riseHours) * 3600));
}

void TSunPosition::CalSunNOAA() {
    const double day = JulianDay(Midnight(asked_));
    // A first estimate of noon in UTC minutes; longitude 30 gives 720 - 120 = 600, or 10:00,
    // before the equation of time.
    Mediodia = kMinutesADay / 2 - 4 * Longitud - OrbitAt(day + 0.5 - Longitud / 360).equationOfTime;
    const auto minutes = [&](int side) {  // -1: of sunrise
        double estimate = Mediodia;
        // The orbit depends on the hour sought: the first pass takes it at noon, the second at the
        // sunrise or sunset just found.
        for (int pass = 0; pass < 2; pass++) {
            const Orbit orbit = OrbitAt(day + estimate / kMinutesADay);
            const double hourAngle = Acos(CosOfHourAngleAtSunrise(Latitud, orbit.declination));
            estimate = kMinutesADay / 2 + 4 * (side * hourAngle - Longitud) - orbit.equationOfTime;
        }
        return estimate;
    };
    const Orbit atNoon = OrbitAt(day + Mediodia / kMinutesADay);
    Declinacion = atNoon.declination, Ecuacion_Tiempo = atNoon.equationOfTime;
    SetDay(minutes(-1) / 60, minutes(1) / 60, Declinacion);
}

void TSunPosition::CalSunNOAAFull() {
    CalSunNOAA();
    const Orbit orbit = OrbitAt(JulianDay(asked_));
    const double solarMinutes = (asked_ - Midnight(asked_)) / 60 + orbit.equationOfTime + 4 * Longitud;
    // Zero at solar noon, negative in the morning: 900 solar minutes give 225 - 180 = 45 degrees.
    const double hourAngle = Wrap(solarMinutes, kMinutesADay) / 4 - 180;
    const double zenith =
        Acos(Sin(Latitud) * Sin(orbit.declination) + Cos(Latitud) * Cos(orbit.declination) * Cos(hourAngle));
    Azimut = Latitud > 0 ? 180 : 0;
    // With the sun overhead or at a pole the divisor nears 0, and the default direction above
    // stands.
    if (const double divisor = Cos(Latitud) * Sin(zenith); std::abs(divisor) > 0.001) {
        const double fromSouth = Acos((Sin(Latitud) * Cos(zenith) - Sin(orbit.declination)) / divisor);
        // Acos cannot tell morning from afternoon, so the hour angle picks the side: 45 degrees
        // from south is 135 before noon and 225 after.
        Azimut = 180 + (hourAngle > 0 ? fromSouth : -fromSouth);
    }
    Cenit = zenith - Refraction(90 - zenith);
    Elevacion = 90 - Cenit;
    Cos_Cenit = std::max(Cos(Cenit), 0.0);
    // Comes last so that Cenit and Cos_Cenit keep their values. Azimut is the one to test for
    // night, as an elevation of -1 also occurs at twilight.
    if (Cenit >= kZenithAtNight) Azimut = Elevacion = -1;
}

// A compact series for the sun's orbit. Its declination is carried on to the hours of sunrise and sunset.
void TSunPosition::CalSunServiastro() {
    using std::sin, std::cos;
    const double day = JulianDay(Midnight(asked_)), d = day - 2444000.5;
    const double anomaly = Wrap(0.0172019 * d + 2.12344, 2 * kPi), perihelion = 4.93204 + d * 8.22e-7;
    const double longitude =
        anomaly + 0.033436 * sin(anomaly) + 0.00034936441 * sin(2 * anomaly) + perihelion;
    const double years = (day - 2415020.5) / 365.2422;
    const double obliquity = 23.452294 - (0.46845 * years + 5.9e-7 * years * years) / 3600;
    const double declination = std::asin(Sin(obliquity) * sin(longitude)) * kDegreesPerRadian;
    // The rate of change of the declination in degrees an hour, at most about 0.016.
    const double perHour = Sin(obliquity) * 0.9856 * cos(longitude) / Cos(declination) / 24;
    const double mean = anomaly + perihelion;
    // In hours, and with the opposite sign to equationOfTime: here a positive value makes noon
    // later.
    const double equation = (12.7187015 * sin(4 * mean) - 591.43 * sin(2 * mean) + 459.778 * sin(anomaly) +
                             4.8041056 * sin(2 * anomaly)) /
                            3600;

    const double noon = 12 + equation - Longitud / 15;
    const auto halfDay = [&](double hours) {
        return Acos(CosOfHourAngleAtSunrise(Latitud, declination + perHour * hours)) / 15;
    };
    const auto wholeMinutes = [](double hours) { return std::round(hours * 60) / 60; };
    // The inner halfDay uses the declination at noon to estimate the event; the outer one repeats
    // it with the declination at that hour.
    SetDay(wholeMinutes(noon - halfDay(noon - halfDay(noon))),
           wholeMinutes(noon + halfDay(noon + halfDay(noon))), declination + perHour * noon);
}
