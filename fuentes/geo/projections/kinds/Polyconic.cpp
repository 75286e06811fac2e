/*
 * Projects a sphere with the datum's major axis onto the polyconic plane and back; the central
 * meridian is the only parameter that it saves and reads. The way there is a closed formula, the
 * way back looks for the latitude step by step and then derives the longitude from it. Both treat
 * the equator apart, where the formulas would divide by a tangent of zero.
 */
#include "geo/projections/kinds/Polyconic.h"

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TRectCoord.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

TProyeccionPolyconic::TProyeccionPolyconic() : TProyeccionVirtual(PROY_Polyconic) {
    idName = "Polyconic";
    otherNames = "Polyconic (American)";
}

bool TProyeccionPolyconic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->See(datum).a, phi = g.y * kRadiansPerDegree,
                 la = LongitudeDifference(g.x, originLon);
    // These are the values for the equator itself, the limit of the formulas below.
    v.x = la, v.y = kPi;
    if (std::fabs(phi) > 1e-10) {
        const double E = la * std::sin(phi), t = std::tan(phi);
        v.x = std::sin(E) / t;
        v.y += (1 - std::cos(E)) / t + phi;
    }
    v.x *= a, v.y *= a;
    return true;
}

bool TProyeccionPolyconic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->See(datum).a, A = v.y / a - kPi, B = v.x / a;
    double phi = A, la = B;
    if (std::fabs(A) <= 1e-10) {
        phi = 0;
    } else {
        double change = 1;
        for (int i = 0; i < 10 && std::fabs(change) > 1e-10; i++) {
            const double t = std::tan(phi);
            // Newton's method, starting from phi = A, which is already exact on the central
            // meridian, where B is 0.
            change = (A * (phi * t + 1) - phi - 0.5 * (B * B + A * A + phi * phi) * t) / ((phi - A) / t - 1);
            phi -= change;
        }
        // NaN fails this test too, as does a latitude beyond the pole.
        if (!(std::fabs(change) <= 1e-10 && std::fabs(phi) < kPi / 2 + 1e-10)) return false;
        // An x too far out makes the arcsine NaN, which the return value reports.
        la = std::asin(B * std::tan(phi)) / std::sin(phi);
    }
    g.x = originLon + la / kRadiansPerDegree, g.y = phi / kRadiansPerDegree;
    return std::isfinite(la);
}

void TProyeccionPolyconic::Guarda_IMP(DString& text) const { SaveValues(text, {originLon}); }

bool TProyeccionPolyconic::Lee_IMP(const TPalabrasStr& words) { return ReadValues(words, {&originLon}); }

bool TProyeccionPolyconic::Lee_OZI(const TPalabrasStr& words) {
    if (words.Numero < 3) return false;
    originLon = Datof(words[2]);
    return true;
}

void TProyeccionPolyconic::GetParams(TParamsProy& p, bool) { p.Anyade_Coord(originLon, "Lon Origin", false); }

bool TProyeccionPolyconic::LeeDatosStandard(const TDatosProyeccion& data, EProyeccion newCode,
                                            DString& error) {
    originLon = data.originLon;
    preferredDatum = data.preferredDatum;
    return TProyeccionVirtual::LeeDatosStandard(data, newCode, error);
}

bool TProyeccionPolyconic::Corta_Rect_Rejilla(TRectCoord& r) const {
    // With the meridian at -100 the limits are -190.5 and -9.5.
    r.Excluye_Longs(originLon - 90.5, originLon + 90.5);
    return true;
}
