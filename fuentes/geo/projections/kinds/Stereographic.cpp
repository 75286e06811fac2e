#include "geo/projections/kinds/Stereographic.h"

#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

namespace {

// The plane that touches a sphere of radius 1 at latitude fi0.
bool Esfera_a_Plano(double fi0, double fi, double la, double& x, double& y) {
    const double s0 = std::sin(fi0), c0 = std::cos(fi0), s = std::sin(fi), c = std::cos(fi),
                 cl = std::cos(la);
    const double D = 1 + s0 * s + c0 * c * cl;
    x = 2 / D * c * std::sin(la);
    y = 2 / D * (s * c0 - c * s0 * cl);
    return D > 1e-10;  // else the other side of the sphere
}

void Plano_a_Esfera(double fi0, double x, double y, double& fi, double& la) {
    const double s0 = std::sin(fi0), c0 = std::cos(fi0), r = std::hypot(x, y);
    fi = fi0, la = 0;
    if (r <= 1e-16) return;
    const double c = 2 * std::atan(r / 2), sc = std::sin(c), cc = std::cos(c);
    fi = std::asin(std::fmax(-1, std::fmin(1, cc * s0 + y * sc * c0 / r)));
    la = std::atan2(x * sc, r * c0 * cc - y * s0 * sc);
}

}  // namespace

TProyeccionStereographic::TProyeccionStereographic() : TProyeccionVirtual(PROY_Stereographic) {
    nombre_id = "Stereographic";
}

bool TProyeccionStereographic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const double a = Datums->Ver(datum).a;
    double x, y;
    if (!Esfera_a_Plano(lat_origen * rad_proy, g.y * rad_proy, (g.x - lon_origen) * rad_proy, x, y))
        return false;
    v.x = falso_este + a * x, v.y = falso_norte + a * y;
    return true;
}

bool TProyeccionStereographic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const double a = Datums->Ver(datum).a;
    double fi, la;
    Plano_a_Esfera(lat_origen * rad_proy, (v.x - falso_este) / a, (v.y - falso_norte) / a, fi, la);
    g.x = lon_origen + la / rad_proy, g.y = fi / rad_proy;
    return true;
}

void TProyeccionStereographic::Guarda_IMP(DString& texto) const {
    GuardaValores(texto, {lat_origen, lon_origen, falso_este, falso_norte});
}

bool TProyeccionStereographic::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&lat_origen, &lon_origen, &falso_este, &falso_norte});
}

void TProyeccionStereographic::GetParams(TParamsProy& p, bool publica) {
    if (publica && sistema_publico) return;
    p.Anyade_Coord(lat_origen, "Latitude of Origin", true);
    p.Anyade_Coord(lon_origen, "Longitud of Origin", false);
    p.Anyade_Double(falso_este, "False Easting");
    p.Anyade_Double(falso_norte, "False Northing");
}

bool TProyeccionStereographic::LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion nuevo_codigo,
                                                DString& error) {
    if (!LeeComun(datos, nuevo_codigo, TDatosProyeccion::CL_Sin_Paralelos, error)) return false;
    lat_origen = datos.lat_origen, lon_origen = datos.lon_origen;
    falso_este = datos.falso_este, falso_norte = datos.falso_norte;
    return Calculos();
}

TProyeccionObliqueStereographic::TProyeccionObliqueStereographic() {
    codigo = PROY_ObliqueStereographic;
    nombre_id = "Oblique Stereographic";
}

bool TProyeccionObliqueStereographic::Calculos() {
    esferas_.Vacia();
    return Esfera(-1);
}

const TProyeccionObliqueStereographic::TEsfera* TProyeccionObliqueStereographic::Esfera(int datum) const {
    return esferas_.Ver(datum, [this](const TDatum& d, TEsfera& s) {
        const double fi0 = lat_origen * rad_proy, seno = std::sin(fi0), c2 = 1 - seno * seno;
        s.e = d.e;
        s.R = escala * d.a * std::sqrt(1 - d.e2) / (1 - d.e2 * seno * seno);
        s.n = std::sqrt(1 + d.e2 * c2 * c2 / (1 - d.e2));
        s.chi0 = std::asin(seno / s.n);
        s.c = std::tan(s.chi0 / 2 + pi_proy / 4) * std::pow(Calcula_t(fi0, d.e), s.n);
        return s.R > 0 && s.c > 1e-9 && s.c < 1e9;
    });
}

bool TProyeccionObliqueStereographic::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v,
                                                          int datum) const {
    const TEsfera* s = Esfera(datum);
    if (!s) return false;
    const double chi = 2 * std::atan(s->c / std::pow(Calcula_t(g.y * rad_proy, s->e), s->n)) - pi_proy / 2;
    double x, y;
    if (!Esfera_a_Plano(s->chi0, chi, s->n * Dif_Longitud(g.x, lon_origen), x, y)) return false;
    v.x = falso_este + s->R * x, v.y = falso_norte + s->R * y;
    return true;
}

bool TProyeccionObliqueStereographic::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g,
                                                          int datum) const {
    const TEsfera* s = Esfera(datum);
    if (!s) return false;
    double chi, la, fi;
    Plano_a_Esfera(s->chi0, (v.x - falso_este) / s->R, (v.y - falso_norte) / s->R, chi, la);
    if (!Latitud_de_t(std::pow(s->c / std::tan(chi / 2 + pi_proy / 4), 1 / s->n), s->e, fi)) return false;
    g.x = lon_origen + la / s->n / rad_proy, g.y = fi / rad_proy;
    return true;
}

void TProyeccionObliqueStereographic::Guarda_IMP(DString& texto) const {
    GuardaValores(texto, {lat_origen, lon_origen, falso_este, falso_norte, escala});
}

bool TProyeccionObliqueStereographic::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&lat_origen, &lon_origen, &falso_este, &falso_norte, &escala});
}

void TProyeccionObliqueStereographic::GetParams(TParamsProy& p, bool publica) {
    if (publica && sistema_publico) return;
    TProyeccionStereographic::GetParams(p, publica);
    p.Anyade_Double(escala, "Scale Factor");
}

bool TProyeccionObliqueStereographic::LeeDatosStandard(const TDatosProyeccion& datos,
                                                       EProyeccion nuevo_codigo, DString& error) {
    escala = datos.escala;
    return TProyeccionStereographic::LeeDatosStandard(datos, nuevo_codigo, error);
}
