#pragma once
#include <cmath>

// What the formulas of several projections share. e is the first eccentricity of the ellipsoid; angles are
// radians unless told otherwise.

constexpr double kPi = 3.141592653589793;
constexpr double kRadiansPerDegree = kPi / 180;

// The way from a meridian to a longitude, both in degrees, by the shorter side.
inline double LongitudeDifference(double lon, double meridian) {
    const double d = lon - meridian;
    return (std::fabs(d) <= 180 ? d : std::remainder(d, 360)) * kRadiansPerDegree;
}

// Conformal projections see a latitude as t: 1 on the equator, 0 at the north pole.
double Calcula_t(double phi, double e);
bool LatitudeOfT(double t, double e, double& phi);

// Equal-area projections see it as q: the area between the equator and the parallel.
double qsfnz(double e, double sine);
bool phi1z(double e, double q, double& phi);
