#include "geo/projections/kinds/Mercator.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

namespace {

constexpr double e = 0.08181919084262188;  // WGS 84

// False at the poles, which lie endlessly far.
bool Y_Esfera(double fi, double& y) {
    const double t = std::tan(fi / 2 + pi_proy / 4);
    y = std::log(t);
    return t >= 1e-9;
}

}  // namespace

TProyeccionMercator::TProyeccionMercator() : TProyeccionVirtual(PROY_Mercator) { nombre_id = "Mercator"; }

bool TProyeccionMercator::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->Ver(datum).a;
    double y;
    if (!Y_Esfera(g.y * rad_proy, y)) return false;
    v = {a * g.x * rad_proy, a * y, g.alt};
    return true;
}

bool TProyeccionMercator::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->Ver(datum).a, y = v.y / a;
    if (!(std::fabs(y) <= 500)) return false;
    g = TPuntoGrados(v.x / a / rad_proy, 2 * (std::atan(std::exp(y)) - pi_proy / 4) / rad_proy,
                     static_cast<float>(v.z));
    return true;
}

bool TProyeccionMercator::Proyecta(std::span<const TPuntoCoord> puntos, std::span<vector2D> xy,
                                   int datum) const {
    const double a = Datums->Ver(datum).a;
    bool todos = true;
    for (size_t i = 0; i < puntos.size(); i++) {
        double y;
        const bool ok = puntos[i].Rellenado() && Y_Esfera(puntos[i].Lat() * rad_proy, y);
        xy[i] = ok ? vector2D(a * puntos[i].Lon() * rad_proy, a * y) : vector2D(NAN, NAN);
        todos &= ok;
    }
    return todos;
}

void TProyeccionMercator::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = std::cos(p.Lat() * rad_proy);
}

TProyeccionMercatorElliptical::TProyeccionMercatorElliptical()
    : TProyeccionVirtual(PROY_Mercator_Elliptical) {
    nombre_id = "Elliptical Mercator";
}

bool TProyeccionMercatorElliptical::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->Ver(datum).a, fi = g.y * rad_proy;
    double y;
    if (!Y_Esfera(fi, y)) return false;
    v = {a * g.x * rad_proy, a * (y - e * std::atanh(e * std::sin(fi))), g.alt};
    return true;
}

bool TProyeccionMercatorElliptical::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->Ver(datum).a, y = v.y / a;
    if (!(std::fabs(y) <= 500)) return false;
    double fi;
    if (!Latitud_de_t(std::exp(-y), e, fi)) return false;
    g = TPuntoGrados(v.x / a / rad_proy, fi / rad_proy, static_cast<float>(v.z));
    return true;
}

void TProyeccionMercatorElliptical::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    kx = ky = std::cos(p.Lat() * rad_proy);
}
