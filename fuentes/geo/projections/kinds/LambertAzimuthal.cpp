#include "geo/projections/kinds/LambertAzimuthal.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

using TAzimutal = TProyeccionLambert_AzimuthalEqualArea;

TAzimutal::TProyeccionLambert_AzimuthalEqualArea() : TProyeccionVirtual(PROY_Lambert_Azimuthal) {
    nombre_id = "Lambert AzimuthalEqualArea";
    otros_nombres = "(A)Lambert Azimuthual Equal Area";
}

bool TAzimutal::Calculos() {
    esferas_.Vacia();
    return Esfera(-1);
}

const TAzimutal::TEsfera* TAzimutal::Esfera(int datum) const {
    return esferas_.Ver(datum, [this](const TDatum& d, TEsfera& s) { return Calcula_Esfera(d, s); });
}

bool TAzimutal::Calcula_Esfera(const TDatum& d, TEsfera& s) const {
    const double fi0 = lat_origen * rad_proy, seno = std::sin(fi0);
    s.e = d.e;
    s.qP = qsfnz(d.e, 1);
    s.Rq = d.a * std::sqrt(s.qP / 2);
    s.seno_beta0 = qsfnz(d.e, seno) / s.qP;
    s.cos_beta0 = std::sqrt(1 - s.seno_beta0 * s.seno_beta0);
    s.D = d.a * std::cos(fi0) / (std::sqrt(1 - d.e2 * seno * seno) * s.Rq * s.cos_beta0);
    return std::fabs(s.seno_beta0) < 0.9999999999999;
}

bool TAzimutal::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const TEsfera* s = Esfera(datum);
    if (!s) return false;
    const double seno = qsfnz(s->e, std::sin(g.y * rad_proy)) / s->qP;
    if (!(std::fabs(seno) < 0.9999999999999)) return false;
    const double coseno = std::sqrt(1 - seno * seno), la = Dif_Longitud(g.x, lon_origen);
    const double cl = coseno * std::cos(la), w = 1 + s->seno_beta0 * seno + s->cos_beta0 * cl;
    if (w < 1e-12) return false;  // the other side of the earth
    const double B = s->Rq * std::sqrt(2 / w);
    v.x = falso_este + B * s->D * coseno * std::sin(la);
    v.y = falso_norte + B / s->D * (s->cos_beta0 * seno - s->seno_beta0 * cl);
    return true;
}

bool TAzimutal::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const TEsfera* s = Esfera(datum);
    if (!s) return false;
    const double x = (v.x - falso_este) / s->D, y = (v.y - falso_norte) * s->D, r = std::hypot(x, y);
    if (r < 1e-4) {
        g.x = lon_origen, g.y = lat_origen;
        return true;
    }
    if (!(r <= 2 * s->Rq)) return false;
    const double C = 2 * std::asin(r / (2 * s->Rq)), sC = std::sin(C), cC = std::cos(C);
    double fi;
    if (!phi1z(s->e, s->qP * (cC * s->seno_beta0 + y * sC * s->cos_beta0 / r), fi)) return false;
    g.x = lon_origen + std::atan2(x * sC, r * s->cos_beta0 * cC - y * s->seno_beta0 * sC) / rad_proy;
    g.y = fi / rad_proy;
    return true;
}

void TAzimutal::GetParams(TParamsProy& p, bool) {
    p.Anyade_Coord(lat_origen, "Latitude of Origin", true);
    p.Anyade_Coord(lon_origen, "Longitud of Origin", false);
    p.Anyade_Double(falso_este, "False Easting");
    p.Anyade_Double(falso_norte, "False Northing");
}

void TAzimutal::Guarda_IMP(DString& texto) const {
    GuardaValores(texto, {lat_origen, lon_origen, falso_este, falso_norte});
}

bool TAzimutal::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&lat_origen, &lon_origen, &falso_este, &falso_norte});
}

bool TAzimutal::Lee_OZI(const TPalabrasStr& palabras) {
    falso_este = falso_norte = 0;
    return LeeValores(palabras, {&lat_origen, &lon_origen});
}

bool TAzimutal::LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion nuevo_codigo, DString& error) {
    if (!LeeComun(datos, nuevo_codigo, TDatosProyeccion::CL_Todas, error)) return false;
    lon_origen = datos.lon_origen, lat_origen = datos.lat_origen;
    falso_este = datos.falso_este, falso_norte = datos.falso_norte;
    return Calculos();
}
