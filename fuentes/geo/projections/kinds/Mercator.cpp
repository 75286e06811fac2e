#include "geo/projections/kinds/Mercator.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

namespace {

constexpr double kEccentricity = 0.08181919084262188;  // WGS 84

// False at the poles, which lie endlessly far.
bool SphereY(double fi, double& y) {
    const double t = std::tan(fi / 2 + kPi / 4);
    y = std::log(t);
    return t >= 1e-9;
}

}  // namespace

TProyeccionMercator::TProyeccionMercator() : TProyeccionVirtual(PROY_Mercator) { idName = "Mercator"; }

bool TProyeccionMercator::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->See(datum).a;
    double y;
    if (!SphereY(g.y * kRadiansPerDegree, y)) return false;
    v = {a * g.x * kRadiansPerDegree, a * y, g.alt};
    return true;
}

bool TProyeccionMercator::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->See(datum).a, y = v.y / a;
    if (!(std::fabs(y) <= 500)) return false;
    g = TPuntoGrados(v.x / a / kRadiansPerDegree, 2 * (std::atan(std::exp(y)) - kPi / 4) / kRadiansPerDegree,
                     static_cast<float>(v.z));
    return true;
}

bool TProyeccionMercator::Project(std::span<const TPuntoCoord> puntos, std::span<vector2D> xy,
                                  int datum) const {
    const double a = Datums->See(datum).a;
    bool all = true;
    for (size_t i = 0; i < puntos.size(); i++) {
        double y;
        const bool ok = puntos[i].Rellenado() && SphereY(puntos[i].Lat() * kRadiansPerDegree, y);
        xy[i] = ok ? vector2D(a * puntos[i].Lon() * kRadiansPerDegree, a * y) : vector2D(NAN, NAN);
        all &= ok;
    }
    return all;
}

void TProyeccionMercator::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = std::cos(p.Lat() * kRadiansPerDegree);
}

TProyeccionMercatorElliptical::TProyeccionMercatorElliptical()
    : TProyeccionVirtual(PROY_Mercator_Elliptical) {
    idName = "Elliptical Mercator";
}

bool TProyeccionMercatorElliptical::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->See(datum).a, fi = g.y * kRadiansPerDegree;
    double y;
    if (!SphereY(fi, y)) return false;
    v = {a * g.x * kRadiansPerDegree, a * (y - kEccentricity * std::atanh(kEccentricity * std::sin(fi))),
         g.alt};
    return true;
}

bool TProyeccionMercatorElliptical::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->See(datum).a, y = v.y / a;
    if (!(std::fabs(y) <= 500)) return false;
    double fi;
    if (!LatitudeOfT(std::exp(-y), kEccentricity, fi)) return false;
    g = TPuntoGrados(v.x / a / kRadiansPerDegree, fi / kRadiansPerDegree, static_cast<float>(v.z));
    return true;
}

void TProyeccionMercatorElliptical::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = std::cos(p.Lat() * kRadiansPerDegree);
}
