/*
 * Converts between degrees and plane metres on an equal-area cone with two standard parallels.
 * ComputeCone works out the numbers that depend on the ellipsoid, GetCone hands them out for each
 * datum from cones_, and both conversions fail when there are none. Those numbers rest on the
 * parallels and originLat, so Calculos must follow a change to these.
 */
#include "geo/projections/kinds/Albers.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionAlbers::TProyeccionAlbers() : TwoParallels(PROY_Albers) {
    originLat = parallel1 = 30, parallel2 = 45;
    idName = "Albers";
    otherNames = "Albers Conical Equal Area";
}

bool TProyeccionAlbers::Calculos() {
    cones_.Vacia();
    return GetCone(-1);
}

const TProyeccionAlbers::Cone* TProyeccionAlbers::GetCone(int datum) const {
    return cones_.See(datum, [this](const TDatum& d, Cone& c) { return ComputeCone(d, c); });
}

bool TProyeccionAlbers::ComputeCone(const TDatum& d, Cone& c) const {
    // The square of the parallel's radius, with the semi-major axis 1, and its q.
    const auto parallel = [&d](double degrees, double& m2, double& q) {
        const double s = std::sin(degrees * kRadiansPerDegree);
        m2 = (1 - s * s) / (1 - d.e2 * s * s);
        q = qsfnz(d.e, s);
    };
    double m1, m2, q1, q2;
    parallel(parallel1, m1, q1);
    parallel(parallel2, m2, q2);
    c.a = d.a;
    c.e = d.e;
    // Parallels that coincide would give 0/0; the sine is the limit there. On a sphere, where q is
    // twice the sine, 30 and 45 degrees give n = 0.25 / 0.4142 = 0.6036.
    c.n = std::fabs(parallel1 - parallel2) * kRadiansPerDegree > 1e-10
              ? (m1 - m2) / (q2 - q1)
              : std::sin(parallel1 * kRadiansPerDegree);
    c.C = m1 + c.n * q1;
    c.r0 = d.a * std::sqrt(c.C - c.n * qsfnz(d.e, std::sin(originLat * kRadiansPerDegree))) / c.n;
    // Parallels such as 30 and -30 give n = 0: the cone has become a cylinder and r0 has no finite
    // value.
    return std::fabs(c.n) > 1e-8 && std::isfinite(c.r0);
}

bool TProyeccionAlbers::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const Cone* c = GetCone(datum);
    if (!c) return false;
    const double r = c->a * std::sqrt(c->C - c->n * qsfnz(c->e, std::sin(g.y * kRadiansPerDegree))) / c->n;
    const double theta = c->n * LongitudeDifference(g.x, originLon);
    v.x = falseEasting + r * std::sin(theta);
    v.y = falseNorthing + c->r0 - r * std::cos(theta);
    return std::isfinite(r);
}

bool TProyeccionAlbers::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const Cone* c = GetCone(datum);
    if (!c) return false;
    // With n < 0, r0 is negative as well; turning both signs gives atan2 the angle at the tip in
    // the right quadrant.
    const double s = c->n < 0 ? -1 : 1, x = s * (v.x - falseEasting), y = s * (c->r0 - (v.y - falseNorthing));
    const double r = std::hypot(x, y) * c->n / c->a;
    double phi;
    if (!phi1z(c->e, (c->C - r * r) / c->n, phi)) return false;
    g.x = originLon + std::atan2(x, y) / c->n / kRadiansPerDegree;
    g.y = phi / kRadiansPerDegree;
    return true;
}
