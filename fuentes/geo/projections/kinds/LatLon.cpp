/*
 * Uses degrees themselves as plane coordinates, or multiplies them into metres. The first
 * projection has one factor for both axes, Unit, which follows the datum's major axis when
 * usesMetres is set; the second has two fixed factors and ignores the datum. Neither stores
 * derived numbers, so a change to usesMetres takes effect at once.
 */
#include "geo/projections/kinds/LatLon.h"

#include "files/translations/TIdiomaDef.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionLatLon::TProyeccionLatLon(bool metres) : TProyeccionVirtual(PROY_LatLon) {
    idName = "Lat/Long";
    usesMetres = metres;
}

// "Latitude/Longitude"
const char* TProyeccionLatLon::Nombre_Trad() const { return PtrIdiomaDef->Mapas[21]; }

double TProyeccionLatLon::Unit(int datum) const {
    // With a major axis of 6378137 a degree makes about 111319.49 metres.
    return usesMetres ? Datums->See(datum).a * kRadiansPerDegree : 1;
}

bool TProyeccionLatLon::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double k = Unit(datum);
    v = {g.x * k, g.y * k, g.alt};
    return true;
}

bool TProyeccionLatLon::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double k = Unit(datum);
    g = TPuntoGrados(v.x / k, v.y / k, static_cast<float>(v.z));
    // Fails in metres when the datum's major axis isn't positive.
    return k > 0;
}

bool TProyeccionLatLon::Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy,
                                int datum) const {
    // An unfilled point gets NaN and makes the result false, but the others are still converted.
    // xy must be at least as long as points; no points at all give true.
    const double k = Unit(datum);
    bool all = true;
    for (size_t i = 0; i < points.size(); i++) {
        const bool ok = points[i].Rellenado();
        xy[i] = ok ? vector2D(points[i].Lon() * k, points[i].Lat() * k) : vector2D(NAN, NAN);
        all &= ok;
    }
    return all;
}

void TProyeccionLatLon::GetParams(TParamsProy& p, bool isPublic) {
    if (!isPublic) p.Anyade_NS(usesMetres, "Meters");
}

void TProyeccionLatLon::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    // ky comes first because kx is a share of it: half at 60 degrees of latitude.
    ky = usesMetres ? 1 : 111323.87156969607;  // metres in a degree
    kx = std::cos(p.Lat() * kRadiansPerDegree) * ky;
}

namespace {
// pi as others of its kind use it
constexpr double kYPerDegree = static_cast<float>(kPi) * 6378137.0 / 180;
// The share is the same at every latitude, so a degree of longitude is about 76627 metres
// everywhere.
constexpr double kXPerDegree = kYPerDegree * 0.6883545593117408;
}  // namespace

TProyeccionEquirectangular::TProyeccionEquirectangular() : TProyeccionVirtual(PROY_Equirectangular) {
    idName = "Equirectangular";
}

bool TProyeccionEquirectangular::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const {
    v = {g.x * kXPerDegree, g.y * kYPerDegree, g.alt};
    return true;
}

bool TProyeccionEquirectangular::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const {
    g = TPuntoGrados(v.x / kXPerDegree, v.y / kYPerDegree, static_cast<float>(v.z));
    return true;
}
