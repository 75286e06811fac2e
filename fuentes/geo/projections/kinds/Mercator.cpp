/*
 * Works out Mercator coordinates on the sphere and on the ellipsoid, both scaled by the datum's
 * major axis. Eastings are proportional to the longitude, so the work lies in the northing:
 * SphereY gives it for radius 1, and the elliptical formulas take off a term that depends on the
 * eccentricity. The elliptical class keeps one eccentricity for every datum; the exchange
 * functions go by way of the latitude to the northing that the datum's own eccentricity would
 * give, or back.
 */
#include "geo/projections/kinds/Mercator.h"

#include "base/TUnidades.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

namespace {

constexpr double kEccentricity = 0.08181919084262188;  // WGS 84

// False at the poles, which lie endlessly far.
bool SphereY(double phi, double& y) {
    const double t = std::tan(phi / 2 + kPi / 4);
    y = std::log(t);
    return t >= 1e-9;
}

// An inv_f of 0 stands for a sphere and gives eccentricity 0.
double EccentricityOf(const TDatum& datum) {
    const double flattening = datum.inv_f > 0 ? 1 / datum.inv_f : 0;
    return std::sqrt(flattening * (2 - flattening));
}

double EllipticalNorthing(double phi, double radius, double eccentricity) {
    double y = 0;
    SphereY(phi, y);
    // The bracket is minus the logarithm of Calcula_t, which is why LatitudeOfT can undo it from
    // exp(-y).
    return radius * (y - eccentricity * std::atanh(eccentricity * std::sin(phi)));
}

// The northing of the same parallel on an ellipsoid of another eccentricity.
double Exchanged(double northing, const TProyeccion& projection, int datum, bool fromUsual) {
    if (projection.Get_Proyeccion() != PROY_Mercator_Elliptical ||
        !DiffersFromUsualMercator(PROY_Mercator_Elliptical, datum))
        return northing;
    const TDatum& d = Datums->See(datum);
    const TOffsetsProyeccion& units = projection.Offsets();
    const double metres = Unidades.Convierte(1, MAG_Distance, units.xyUnit, UNI_Metre);
    const double usual = EccentricityOf(d);
    double phi = 0;
    // The formula counts metres from the equator, so the offset is added and the unit converted
    // first, and both are undone at the end. A northing without a latitude comes back as it was.
    if (!LatitudeOfT(std::exp(-(northing + units.offsets.y) * metres / d.a),
                     fromUsual ? usual : kEccentricity, phi))
        return northing;
    return EllipticalNorthing(phi, d.a, fromUsual ? kEccentricity : usual) / metres - units.offsets.y;
}

}  // namespace

double NorthingFromUsual(double northing, const TProyeccion& projection, int datum) {
    return Exchanged(northing, projection, datum, true);
}

double NorthingToUsual(double northing, const TProyeccion& projection, int datum) {
    return Exchanged(northing, projection, datum, false);
}

bool DiffersFromUsualMercator(EProyeccion ours, int datum) {
    constexpr double kSameEllipsoid = 1e-6;
    const TDatum& d = Datums->See(datum);
    // The tolerance lets GRS 80 pass for WGS 84, as their eccentricities differ by about 2e-10; an
    // inverse flattening of 297 differs by 1.7e-4 and counts as another ellipsoid.
    const bool otherEllipsoid = std::fabs(EccentricityOf(d) - kEccentricity) > kSameEllipsoid;
    return (ours == PROY_Mercator && (otherEllipsoid || d.dx || d.dy || d.dz)) ||
           (ours == PROY_Mercator_Elliptical && otherEllipsoid);
}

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
    // Put this way round, the test refuses NaN as well. Up to 500 the exponential below still fits
    // a double.
    if (!(std::fabs(y) <= 500)) return false;
    g = TPuntoGrados(v.x / a / kRadiansPerDegree, 2 * (std::atan(std::exp(y)) - kPi / 4) / kRadiansPerDegree,
                     static_cast<float>(v.z));
    return true;
}

// Does for many points what Grados_a_Proyeccion does for one, with a single look at the datum. A
// point that is not filled in or can't be projected becomes NAN and the rest go on, so false means
// that at least one failed. xy must be at least as long as points.
bool TProyeccionMercator::Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy,
                                  int datum) const {
    const double a = Datums->See(datum).a;
    bool all = true;
    for (size_t i = 0; i < points.size(); i++) {
        double y;
        const bool ok = points[i].Rellenado() && SphereY(points[i].Lat() * kRadiansPerDegree, y);
        xy[i] = ok ? vector2D(a * points[i].Lon() * kRadiansPerDegree, a * y) : vector2D(NAN, NAN);
        all &= ok;
    }
    return all;
}

void TProyeccionMercator::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    // The map stretches lengths by the inverse of this: at 60 degrees the factor is 0.5, a metre
    // of map being half a metre of ground.
    kx = ky = std::cos(p.Lat() * kRadiansPerDegree);
}

TProyeccionMercatorElliptical::TProyeccionMercatorElliptical()
    : TProyeccionVirtual(PROY_Mercator_Elliptical) {
    idName = "Elliptical Mercator";
}

bool TProyeccionMercatorElliptical::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->See(datum).a, phi = g.y * kRadiansPerDegree;
    double y;
    if (!SphereY(phi, y)) return false;
    v = {a * g.x * kRadiansPerDegree, a * (y - kEccentricity * std::atanh(kEccentricity * std::sin(phi))),
         g.alt};
    return true;
}

bool TProyeccionMercatorElliptical::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->See(datum).a, y = v.y / a;
    if (!(std::fabs(y) <= 500)) return false;
    double phi;
    // exp(-y) is the t of the latitude. It must be solved with the same eccentricity as on the way
    // there, not the datum's, or the round trip would not close.
    if (!LatitudeOfT(std::exp(-y), kEccentricity, phi)) return false;
    g = TPuntoGrados(v.x / a / kRadiansPerDegree, phi / kRadiansPerDegree, static_cast<float>(v.z));
    return true;
}

void TProyeccionMercatorElliptical::Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const {
    // The sphere's cosine serves here too; the eccentricity is left out.
    kx = ky = std::cos(p.Lat() * kRadiansPerDegree);
}
