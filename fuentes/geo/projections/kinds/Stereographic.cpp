/*
 * Projects onto a plane that touches a sphere, through two helpers for radius 1 that both classes
 * share. The plain class scales them by the datum's major axis and takes latitudes as they are.
 * The oblique one first carries the place to a sphere that keeps the ellipsoid's angles, and on
 * the way back leaves the plane first and that sphere second. Its constants are kept for each
 * datum, so Calculos must run after a change of origin or scale, or the old ones stay in use.
 */
#include "geo/projections/kinds/Stereographic.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

namespace {

// The plane that touches a sphere of radius 1 at latitude phi0.
bool SphereToPlane(double phi0, double phi, double la, double& x, double& y) {
    const double s0 = std::sin(phi0), c0 = std::cos(phi0), s = std::sin(phi), c = std::cos(phi),
                 cl = std::cos(la);
    // One plus the cosine of the angle from the centre of the map: 2 there, for a scale of 1, and
    // near 0 at the opposite point, where x and y grow without bound and the caller must drop
    // them.
    const double D = 1 + s0 * s + c0 * c * cl;
    x = 2 / D * c * std::sin(la);
    y = 2 / D * (s * c0 - c * s0 * cl);
    return D > 1e-10;  // else the other side of the sphere
}

void PlaneToSphere(double phi0, double x, double y, double& phi, double& la) {
    const double s0 = std::sin(phi0), c0 = std::cos(phi0), r = std::hypot(x, y);
    // The centre has no direction, and the formulas below would divide by r.
    phi = phi0, la = 0;
    if (r <= 1e-16) return;
    // The angle from the centre of the map: r = 2 gives 90 degrees.
    const double c = 2 * std::atan(r / 2), sc = std::sin(c), cc = std::cos(c);
    // Rounding can carry the sine slightly past 1, where the arcsine would be NaN.
    phi = std::asin(std::fmax(-1, std::fmin(1, cc * s0 + y * sc * c0 / r)));
    la = std::atan2(x * sc, r * c0 * cc - y * s0 * sc);
}

}  // namespace

TProyeccionStereographic::TProyeccionStereographic() : TProyeccionVirtual(PROY_Stereographic) {
    idName = "Stereographic";
}

bool TProyeccionStereographic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->See(datum).a;
    double x, y;
    // The longitudes may differ by a whole turn here, since only the sine and cosine of the
    // difference are used.
    if (!SphereToPlane(originLat * kRadiansPerDegree, g.y * kRadiansPerDegree,
                       (g.x - originLon) * kRadiansPerDegree, x, y))
        return false;
    v.x = falseEasting + a * x, v.y = falseNorthing + a * y;
    return true;
}

bool TProyeccionStereographic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->See(datum).a;
    double phi, la;
    PlaneToSphere(originLat * kRadiansPerDegree, (v.x - falseEasting) / a, (v.y - falseNorthing) / a, phi,
                  la);
    g.x = originLon + la / kRadiansPerDegree, g.y = phi / kRadiansPerDegree;
    return true;
}

void TProyeccionStereographic::Guarda_IMP(DString& text) const {
    // Lee_IMP reads the values in this same order, so change both together.
    SaveValues(text, {originLat, originLon, falseEasting, falseNorthing});
}

bool TProyeccionStereographic::Lee_IMP(const TPalabrasStr& words) {
    return ReadValues(words, {&originLat, &originLon, &falseEasting, &falseNorthing});
}

void TProyeccionStereographic::GetParams(TParamsProy& p, bool isPublic) {
    if (isPublic && publicSystem) return;
    p.Anyade_Coord(originLat, "Latitude of Origin", true);
    p.Anyade_Coord(originLon, "Longitud of Origin", false);
    p.Anyade_Double(falseEasting, "False Easting");
    p.Anyade_Double(falseNorthing, "False Northing");
}

bool TProyeccionStereographic::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode,
                                                DString& error) {
    if (!ReadShared(data, newCode, TDatosProyeccion::CL_WithoutParallels, error)) return false;
    originLat = data.originLat, originLon = data.originLon;
    falseEasting = data.falseEasting, falseNorthing = data.falseNorthing;
    // Comes last because the oblique class overrides it to drop its old constants and test the new
    // values.
    return Calculos();
}

TProyeccionObliqueStereographic::TProyeccionObliqueStereographic() {
    codigo = PROY_ObliqueStereographic;
    idName = "Oblique Stereographic";
}

bool TProyeccionObliqueStereographic::Calculos() {
    spheres_.Vacia();
    // Working out one sphere at once tells whether the parameters can be used at all.
    return Esfera(-1);
}

const TProyeccionObliqueStereographic::AuthalicSphere* TProyeccionObliqueStereographic::Esfera(
    int datum) const {
    return spheres_.See(datum, [this](const TDatum& d, AuthalicSphere& s) {
        const double phi0 = originLat * kRadiansPerDegree, sine = std::sin(phi0), c2 = 1 - sine * sine;
        s.e = d.e;
        // The geometric mean of the two radii of curvature at the origin. With the scale in it,
        // the plane needs no other factor.
        s.R = escala * d.a * std::sqrt(1 - d.e2) / (1 - d.e2 * sine * sine);
        s.n = std::sqrt(1 + d.e2 * c2 * c2 / (1 - d.e2));
        s.chi0 = std::asin(sine / s.n);
        // Chosen so that the origin's latitude lands exactly on chi0. Without eccentricity n and c
        // are both 1 and the latitudes stay as they are.
        s.c = std::tan(s.chi0 / 2 + kPi / 4) * std::pow(Calcula_t(phi0, d.e), s.n);
        // NaN fails these comparisons too; Esfera then answers null and both conversions return
        // false.
        return s.R > 0 && s.c > 1e-9 && s.c < 1e9;
    });
}

bool TProyeccionObliqueStereographic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v,
                                                          int datum) const {
    const AuthalicSphere* s = Esfera(datum);
    if (!s) return false;
    const double chi =
        2 * std::atan(s->c / std::pow(Calcula_t(g.y * kRadiansPerDegree, s->e), s->n)) - kPi / 2;
    double x, y;
    // Here the shorter way round matters: the difference is multiplied by n, after which 360
    // degrees would no longer be a whole turn.
    if (!SphereToPlane(s->chi0, chi, s->n * LongitudeDifference(g.x, originLon), x, y)) return false;
    v.x = falseEasting + s->R * x, v.y = falseNorthing + s->R * y;
    return true;
}

bool TProyeccionObliqueStereographic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g,
                                                          int datum) const {
    const AuthalicSphere* s = Esfera(datum);
    if (!s) return false;
    double chi, la, phi;
    PlaneToSphere(s->chi0, (v.x - falseEasting) / s->R, (v.y - falseNorthing) / s->R, chi, la);
    // Solves the equation of chi for t, and the latitude follows from t.
    if (!LatitudeOfT(std::pow(s->c / std::tan(chi / 2 + kPi / 4), 1 / s->n), s->e, phi)) return false;
    g.x = originLon + la / s->n / kRadiansPerDegree, g.y = phi / kRadiansPerDegree;
    return true;
}

void TProyeccionObliqueStereographic::Guarda_IMP(DString& text) const {
    SaveValues(text, {originLat, originLon, falseEasting, falseNorthing, escala});
}

bool TProyeccionObliqueStereographic::Lee_IMP(const TPalabrasStr& words) {
    return ReadValues(words, {&originLat, &originLon, &falseEasting, &falseNorthing, &escala});
}

void TProyeccionObliqueStereographic::GetParams(TParamsProy& p, bool isPublic) {
    // Tested here as well as in the base, to keep the scale out too.
    if (isPublic && publicSystem) return;
    TProyeccionStereographic::GetParams(p, isPublic);
    p.Anyade_Double(escala, "Scale Factor");
}

bool TProyeccionObliqueStereographic::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode,
                                                       DString& error) {
    // Set before the call, which ends in Calculos and needs the new scale.
    escala = data.escala;
    return TProyeccionStereographic::LeeDatosStandard(data, newCode, error);
}
