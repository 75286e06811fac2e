#pragma once
#include <cmath>

// What the formulas of several projections share. e is the first eccentricity of the ellipsoid; angles are
// radians unless told otherwise.

constexpr double pi_proy = 3.141592653589793;
constexpr double rad_proy = pi_proy / 180;

// The way from a meridian to a longitude, both in degrees, by the shorter side.
inline double Dif_Longitud(double lon, double meridiano) {
    const double d = lon - meridiano;
    return (std::fabs(d) <= 180 ? d : std::remainder(d, 360)) * rad_proy;
}

// Conformal projections see a latitude as t: 1 on the equator, 0 at the north pole.
double Calcula_t(double fi, double e);
bool Latitud_de_t(double t, double e, double& fi);

// Equal-area projections see it as q: the area between the equator and the parallel.
double qsfnz(double e, double seno);
bool phi1z(double e, double q, double& fi);
