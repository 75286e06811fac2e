/*
 * Maps the earth onto a plane about one point so that areas keep their size. Latitudes go first to
 * a sphere of the ellipsoid's area, whose numbers ComputeSphere derives and Esfera hands out for
 * each datum; the conversions fail without them. They depend on originLat, so Calculos has to
 * follow a change to it, while originLon and the false origin are read afresh at each conversion.
 */
#include "geo/projections/kinds/LambertAzimuthal.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

using Azimuthal = TProyeccionLambert_AzimuthalEqualArea;

Azimuthal::TProyeccionLambert_AzimuthalEqualArea() : TProyeccionVirtual(PROY_Lambert_Azimuthal) {
    idName = "Lambert AzimuthalEqualArea";
    otherNames = "(A)Lambert Azimuthual Equal Area";
}

bool Azimuthal::Calculos() {
    spheres_.Vacia();
    return Esfera(-1);
}

const Azimuthal::AuthalicSphere* Azimuthal::Esfera(int datum) const {
    return spheres_.See(datum, [this](const TDatum& d, AuthalicSphere& s) { return ComputeSphere(d, s); });
}

bool Azimuthal::ComputeSphere(const TDatum& d, AuthalicSphere& s) const {
    const double phi0 = originLat * kRadiansPerDegree, sine = std::sin(phi0);
    s.e = d.e;
    s.qP = qsfnz(d.e, 1);
    s.Rq = d.a * std::sqrt(s.qP / 2);
    s.sin_beta0 = qsfnz(d.e, sine) / s.qP;
    s.cos_beta0 = std::sqrt(1 - s.sin_beta0 * s.sin_beta0);
    // On a sphere qP is 2, Rq is the radius and D comes out as 1. About a pole cos_beta0 goes to 0
    // and D has no usable value, hence the refusal below.
    s.D = d.a * std::cos(phi0) / (std::sqrt(1 - d.e2 * sine * sine) * s.Rq * s.cos_beta0);
    return std::fabs(s.sin_beta0) < 0.9999999999999;
}

bool Azimuthal::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const AuthalicSphere* s = Esfera(datum);
    if (!s) return false;
    const double sine = qsfnz(s->e, std::sin(g.y * kRadiansPerDegree)) / s->qP;
    // The negation makes NaN fail too; the poles themselves are refused.
    if (!(std::fabs(sine) < 0.9999999999999)) return false;
    const double cosine = std::sqrt(1 - sine * sine), la = LongitudeDifference(g.x, originLon);
    // w is 1 plus the cosine of the angular distance from the origin: 2 at the origin, 1 at 90
    // degrees, 0 at the opposite point, where B would be infinite.
    const double cl = cosine * std::cos(la), w = 1 + s->sin_beta0 * sine + s->cos_beta0 * cl;
    if (w < 1e-12) return false;  // the other side of the earth
    const double B = s->Rq * std::sqrt(2 / w);
    v.x = falseEasting + B * s->D * cosine * std::sin(la);
    v.y = falseNorthing + B / s->D * (s->cos_beta0 * sine - s->sin_beta0 * cl);
    return true;
}

bool Azimuthal::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const AuthalicSphere* s = Esfera(datum);
    if (!s) return false;
    const double x = (v.x - falseEasting) / s->D, y = (v.y - falseNorthing) * s->D, r = std::hypot(x, y);
    // Nearer than a tenth of a millimetre; further down r is a divisor.
    if (r < 1e-4) {
        g.x = originLon, g.y = originLat;
        return true;
    }
    // The opposite point would lie at 2 Rq, the rim of the map; beyond it asin has no value.
    if (!(r <= 2 * s->Rq)) return false;
    const double C = 2 * std::asin(r / (2 * s->Rq)), sC = std::sin(C), cC = std::cos(C);
    double phi;
    if (!phi1z(s->e, s->qP * (cC * s->sin_beta0 + y * sC * s->cos_beta0 / r), phi)) return false;
    g.x = originLon + std::atan2(x * sC, r * s->cos_beta0 * cC - y * s->sin_beta0 * sC) / kRadiansPerDegree;
    g.y = phi / kRadiansPerDegree;
    return true;
}

void Azimuthal::GetParams(TParamsProy& p, bool) {
    p.Anyade_Coord(originLat, "Latitude of Origin", true);
    p.Anyade_Coord(originLon, "Longitud of Origin", false);
    p.Anyade_Double(falseEasting, "False Easting");
    p.Anyade_Double(falseNorthing, "False Northing");
}

void Azimuthal::Guarda_IMP(DString& text) const {
    // Lee_IMP takes the values in this same order, so the two must change together.
    SaveValues(text, {originLat, originLon, falseEasting, falseNorthing});
}

bool Azimuthal::Lee_IMP(const TPalabrasStr& words) {
    return ReadValues(words, {&originLat, &originLon, &falseEasting, &falseNorthing});
}

bool Azimuthal::Lee_OZI(const TPalabrasStr& words) {
    // Only the latitude and longitude are read here, so an earlier false origin must not remain.
    falseEasting = falseNorthing = 0;
    return ReadValues(words, {&originLat, &originLon});
}

bool Azimuthal::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode, DString& error) {
    if (!ReadShared(data, newCode, TDatosProyeccion::CL_All, error)) return false;
    originLon = data.originLon, originLat = data.originLat;
    falseEasting = data.falseEasting, falseNorthing = data.falseNorthing;
    return Calculos();
}
