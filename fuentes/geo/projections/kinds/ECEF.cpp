/*
 * Turns latitude, longitude and altitude into X, Y and Z from the earth's centre and back. Both
 * ways take the major axis from datum 0 and the eccentricity from E2, so the datum argument has no
 * effect. The way out is a closed formula, the way back iterates on the latitude.
 */
#include "geo/projections/kinds/ECEF.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionECEF::TProyeccionECEF(EProyeccion code) : TProyeccionVirtual(code) { idName = "ECEF"; }

double TProyeccionECEF::E2() const { return codigo == PROY_ECEF_Sphere ? 0 : Datums->See(0).e2; }

bool TProyeccionECEF::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const {
    const double e2 = E2(), phi = g.y * kRadiansPerDegree, la = g.x * kRadiansPerDegree, s = std::sin(phi),
                 c = std::cos(phi);
    const double N = Datums->See(0).a / std::sqrt(1 - e2 * s * s);
    v = {(N + g.alt) * c * std::cos(la), (N + g.alt) * c * std::sin(la), ((1 - e2) * N + g.alt) * s};
    return true;
}

bool TProyeccionECEF::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const {
    const double e2 = E2(), a = Datums->See(0).a, p = std::hypot(v.x, v.y);
    if (p == 0) return false;
    // This first guess is exact at altitude 0, where z / p = (1 - e2) tan phi; on the sphere one
    // pass ends the loop.
    double phi = std::atan2(v.z, (1 - e2) * p), N = a, change = 1;
    for (int i = 0; i < 20 && change >= 1e-12; i++) {
        const double s = std::sin(phi);
        N = a / std::sqrt(1 - e2 * s * s);
        const double fresh = std::atan2(v.z + e2 * N * s, p);
        change = std::fabs(fresh - phi);
        phi = fresh;
    }
    g = TPuntoGrados(std::atan2(v.y, v.x) / kRadiansPerDegree, phi / kRadiansPerDegree, 0);
    // Near the axis p says little about the height, near the equator z does.
    const double s = std::sin(phi), c = std::cos(phi);
    // The brackets amount to (N + alt) * s and p to (N + alt) * c, so the two products add up to N
    // + alt.
    g.alt = static_cast<float>(p * c + (v.z + e2 * N * s) * s - N);
    return true;
}
