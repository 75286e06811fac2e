/*
 * Projects onto a cone that keeps angles, with one standard parallel and a scale or with two
 * parallels. Each kind's ComputeCone finds n and the m and t of a parallel; SetCone turns them
 * into a Cone, which GetCone hands out for each datum and both conversions use. Calculos empties
 * that store and tries datum -1, so it has to follow a change to the parallels, the scale or
 * originLat. The French zones are the two-parallel kind with numbers set in the constructor.
 */
#include "geo/projections/kinds/LambertConic.h"

#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

bool TBaseLambert::Calculos() {
    cones_.Vacia();
    return GetCone(-1);
}

const TBaseLambert::Cone* TBaseLambert::GetCone(int datum) const {
    return cones_.See(datum, [this](const TDatum& d, Cone& c) { return ComputeCone(d, c); });
}

double TBaseLambert::Calcula_m(double phi, double e2) {
    const double s = std::sin(phi);
    return std::cos(phi) / std::sqrt(1 - e2 * s * s);
}

// m and t are those of a parallel that the cone touches or, with the scale, cuts.
bool TBaseLambert::SetCone(const TDatum& d, Cone& c, double n, double m, double t, double scale) const {
    c.e = d.e;
    c.n = n;
    // Chosen so that r * n = a * scale * m at this parallel: its arc on the map is then as long as
    // on the ellipsoid, times the scale.
    c.k = d.a * scale * m / (n * std::pow(t, n));
    // Calcula_r uses n and k, so r0 must come after them.
    c.r0 = c.Calcula_r(Calcula_t(originLat * kRadiansPerDegree, d.e));
    // With n near 0 the cone is a cylinder, and with t near 0 the parallel is at the north pole;
    // neither gives a usable k.
    return std::fabs(n) > 1e-8 && m > 0 && t > 1e-5 && std::isfinite(c.k) && std::fabs(c.k) > 1e-3 &&
           std::isfinite(c.r0);
}

bool TBaseLambert::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const Cone* c = GetCone(datum);
    if (!c) return false;
    const double t = Calcula_t(g.y * kRadiansPerDegree, c->e);
    // t falls from 1 at the equator to 0 at the north pole and grows without bound towards the
    // south pole; the negation refuses NaN as well.
    if (!(t >= c->t_min && t < 1e10)) return false;
    const double r = c->Calcula_r(t);
    const double theta = c->n * LongitudeDifference(g.x, originLon);
    v.x = falseEasting + r * std::sin(theta);
    v.y = falseNorthing + c->r0 - r * std::cos(theta);
    return std::isfinite(r);
}

bool TBaseLambert::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const Cone* c = GetCone(datum);
    if (!c) return false;
    // With n < 0, k and r0 are negative too: s * c->k is then positive for the power below, and
    // atan2 gets the angle at the tip in the right quadrant.
    const double s = c->n < 0 ? -1 : 1, x = s * (v.x - falseEasting), y = s * (c->r0 - (v.y - falseNorthing));
    double phi;
    if (!LatitudeOfT(std::pow(std::hypot(x, y) / (s * c->k), 1 / c->n), c->e, phi)) return false;
    g.x = originLon + std::atan2(x, y) / c->n / kRadiansPerDegree;
    g.y = phi / kRadiansPerDegree;
    g.alt = static_cast<float>(v.z);
    return true;
}

TProyeccionLambert_1SP::TProyeccionLambert_1SP() : TBaseLambert(PROY_Lambert_1SP) {
    idName = "Lambert 1SP";
    originLat = 18, originLon = -77;
    falseEasting = 250000, falseNorthing = 150000;
}

bool TProyeccionLambert_1SP::ComputeCone(const TDatum& d, Cone& c) const {
    const double phi = originLat * kRadiansPerDegree;
    // The standard parallel is the origin's own, so r0 is a * scale * m / n: 3.078 a at 18 degrees
    // on a sphere with scale 1. Latitude 0 gives n = 0, which SetCone refuses.
    return SetCone(d, c, std::sin(phi), Calcula_m(phi, d.e2), Calcula_t(phi, d.e), escala);
}

void TProyeccionLambert_1SP::Guarda_IMP(DString& text) const {
    SaveValues(text, {originLat, originLon, falseEasting, falseNorthing, escala});
}

bool TProyeccionLambert_1SP::Lee_IMP(const TPalabrasStr& words) {
    return ReadValues(words, {&originLat, &originLon, &falseEasting, &falseNorthing, &escala});
}

void TProyeccionLambert_1SP::GetParams(TParamsProy& p, bool) {
    p.Anyade_Coord(originLat, "Latitude of Origin", true);
    p.Anyade_Coord(originLon, "Longitud of Origin", false);
    p.Anyade_Double(falseEasting, "False Easting");
    p.Anyade_Double(falseNorthing, "False Northing");
    p.Anyade_Double(escala, "Scale Factor");
}

bool TProyeccionLambert_1SP::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode,
                                              DString& error) {
    if (!ReadShared(data, newCode, TDatosProyeccion::CL_WithoutParallels, error)) return false;
    originLon = data.originLon, originLat = data.originLat;
    falseEasting = data.falseEasting, falseNorthing = data.falseNorthing;
    escala = data.escala;
    return Calculos();
}

TProyeccionLambert_2SP::TProyeccionLambert_2SP() : TwoParallels(PROY_Lambert_2SP) {
    idName = "Lambert 2SP";
    originLat = 15;
}

bool TProyeccionLambert_2SP::ComputeCone(const TDatum& d, Cone& c) const {
    const double phi1 = parallel1 * kRadiansPerDegree, phi2 = parallel2 * kRadiansPerDegree;
    const double m1 = Calcula_m(phi1, d.e2), m2 = Calcula_m(phi2, d.e2);
    const double t1 = Calcula_t(phi1, d.e), t2 = Calcula_t(phi2, d.e);
    // n is the slope of log m against log t, which keeps both parallels true to length; equal ones
    // would give 0/0. For 44 and 49 degrees it is about 0.7256, close to the sine of 46.5.
    const double n = std::fabs(phi1 - phi2) < 1e-10
                         ? std::sin(phi1)
                         : (std::log(m1) - std::log(m2)) / (std::log(t1) - std::log(t2));
    // Keeps the north pole itself off the map, as t is 0 there.
    c.t_min = 1e-8;
    // SetCone sees only the first parallel, so the second is checked here.
    return m2 > 0 && t2 > 0 && SetCone(d, c, n, m1, t1, 1);
}

bool TProyeccionLambert_2SP::Lee_OZI(const TPalabrasStr& words) {
    if (words.Numero < 8) return false;
    originLon = Datof(words[2]);
    falseEasting = Datof(words[4]), falseNorthing = Datof(words[5]);
    parallel1 = Datof(words[6]), parallel2 = Datof(words[7]);
    // The origin is put midway between the parallels: 44 and 49 give 46.5.
    originLat = (parallel1 + parallel2) / 2;
    return Calculos();
}

bool TProyeccionLambert_2SP::LeeParametros_E00(const DString& text, DString&) {
    // In the order of the text, where the origin's longitude comes before its latitude. With fewer
    // than six words the remaining parameters keep their values.
    double* const values[] = {&parallel1, &parallel2, &originLon, &originLat, &falseEasting, &falseNorthing};
    const TPalabrasStr words(text, "|", -1, true);
    for (int i = 0; i < words.Numero && i < 6; i++) *values[i] = Datof(words[i]);  // up to the "/"
    return Calculos();
}

const char* TProyeccionLambert_2SP::Nombre_Trad() const {
    return idName == "Lambert 2SP" ? "Lambert Conformal Conic" : idName.c_str();
}

void TProyeccionLambert_2SP::GetParams(TParamsProy& p, bool isPublic) {
    if (!isPublic || !publicSystem) TwoParallels::GetParams(p, isPublic);
}

// The zone types add a constructor and no fields, so the inherited Crea_Copia, which makes a plain
// LambertFranceProjection, loses none of their data. Datums has to exist before one of them is
// made.
LambertFranceProjection::LambertFranceProjection(EProyeccion newCode, const char* name, const char* datum,
                                                 const FrenchZone& zone)
    : name_(name) {
    codigo = newCode;
    idName = name;
    preferredDatum = Datums->Obten_Datum_Str(datum);
    parallel1 = zone.parallel1, parallel2 = zone.parallel2;
    originLat = zone.originLat, originLon = zone.originLon;
    falseEasting = zone.falseEasting, falseNorthing = zone.falseNorthing;
}

// The numbers follow the order of FrenchZone, with grados_latitud_paris as the longitude of
// origin. The origin itself comes out at x 600000, y 1200000; zones II and III add a million each
// to y.
TProyeccionLambert_I::TProyeccionLambert_I()
    : LambertFranceProjection(
          PROY_Lambert_I, "France Lambert I", "NTF France",
          {48.59852277777778, 50.39591166666666, 49.5, grados_latitud_paris, 600000, 1200000}) {
    otherNames = "(I) France Zone I";
}

TProyeccionLambert_II::TProyeccionLambert_II()
    : LambertFranceProjection(
          PROY_Lambert_II, "France Lambert II", "NTF France",
          {45.898918888888886, 47.696014444444444, 46.8, grados_latitud_paris, 600000, 2200000}) {
    otherNames = "(II) France Zone II";
}

TProyeccionLambert_III::TProyeccionLambert_III()
    : LambertFranceProjection(
          PROY_Lambert_III, "France Lambert III", "NTF France",
          {43.19929138888889, 44.99609388888889, 44.1, grados_latitud_paris, 600000, 3200000}) {
    otherNames = "(III) France Zone III";
}

TProyeccionLambert_IV::TProyeccionLambert_IV()
    : LambertFranceProjection(
          PROY_Lambert_IV, "France Lambert IV", "NTF France",
          {41.56038777777778, 42.76766333333333, 42.165, grados_latitud_paris, 234.358, 4185861.369}) {
    otherNames = "(IV) France Zone IV";
}

// The numbers of zone II, for all of France. The name depends on the language, so files may use the other
// ones.
TProyeccionLambert_II_etendu::TProyeccionLambert_II_etendu()
    : LambertFranceProjection(
          PROY_Lambert_II_etendu, PtrIdiomaDef->Opciones[263], "NTF France",  // "Lambert II étendu"
          {45.898918888888886, 47.696014444444444, 46.8, grados_latitud_paris, 600000, 2200000}) {
    otherNames = "France Lambert II etendu;Lambert II etendu;";
    // Longitude, latitude, x and y. The point is 1.8 degrees north of the origin, about 200 km,
    // and the bend of its parallel adds nearly 14: together the 213822 metres above 2200000.
    checkPoints = "7.737222222222222E,48.6N,998137,2413822";
}

TProyeccionLambert_93::TProyeccionLambert_93()
    : LambertFranceProjection(PROY_Lambert_93, "Lambert 93", "WGS84", {44, 49, 46.5, 3, 700000, 6600000}) {
    // Shown with a hyphen, while idName keeps the space.
    name_ = "Lambert-93";
    checkPoints = "7.736722222222222E,48.59997222222223N,1049052,6843777";
}
