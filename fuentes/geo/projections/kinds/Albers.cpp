#include "geo/projections/kinds/Albers.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionAlbers::TProyeccionAlbers() : TwoParallels(PROY_Albers) {
    lat_origen = paralelo1 = 30, paralelo2 = 45;
    nombre_id = "Albers";
    otros_nombres = "Albers Conical Equal Area";
}

bool TProyeccionAlbers::Calculos() {
    conos_.Vacia();
    return Cono(-1);
}

const TProyeccionAlbers::TCono* TProyeccionAlbers::Cono(int datum) const {
    return conos_.Ver(datum, [this](const TDatum& d, TCono& c) { return Calcula_Cono(d, c); });
}

bool TProyeccionAlbers::Calcula_Cono(const TDatum& d, TCono& c) const {
    // The square of the parallel's radius, with the semi-major axis 1, and its q.
    const auto paralelo = [&d](double grados, double& m2, double& q) {
        const double s = std::sin(grados * rad_proy);
        m2 = (1 - s * s) / (1 - d.e2 * s * s);
        q = qsfnz(d.e, s);
    };
    double m1, m2, q1, q2;
    paralelo(paralelo1, m1, q1);
    paralelo(paralelo2, m2, q2);
    c.a = d.a;
    c.e = d.e;
    c.n = std::fabs(paralelo1 - paralelo2) * rad_proy > 1e-10 ? (m1 - m2) / (q2 - q1)
                                                              : std::sin(paralelo1 * rad_proy);
    c.C = m1 + c.n * q1;
    c.r0 = d.a * std::sqrt(c.C - c.n * qsfnz(d.e, std::sin(lat_origen * rad_proy))) / c.n;
    return std::fabs(c.n) > 1e-8 && std::isfinite(c.r0);
}

bool TProyeccionAlbers::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const TCono* c = Cono(datum);
    if (!c) return false;
    const double r = c->a * std::sqrt(c->C - c->n * qsfnz(c->e, std::sin(g.y * rad_proy))) / c->n;
    const double theta = c->n * Dif_Longitud(g.x, lon_origen);
    v.x = falso_este + r * std::sin(theta);
    v.y = falso_norte + c->r0 - r * std::cos(theta);
    return std::isfinite(r);
}

bool TProyeccionAlbers::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const TCono* c = Cono(datum);
    if (!c) return false;
    const double s = c->n < 0 ? -1 : 1, x = s * (v.x - falso_este), y = s * (c->r0 - (v.y - falso_norte));
    const double r = std::hypot(x, y) * c->n / c->a;
    double fi;
    if (!phi1z(c->e, (c->C - r * r) / c->n, fi)) return false;
    g.x = lon_origen + std::atan2(x, y) / c->n / rad_proy;
    g.y = fi / rad_proy;
    return true;
}
