#include "geo/projections/kinds/LambertConic.h"

#include "files/translations/TIdiomaDef.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/projections/TDatosProyeccion.h"
#include "geo/projections/kinds/ProjectionFormulas.h"

bool TBaseLambert::Calculos() {
    conos_.Vacia();
    return Cono(-1);
}

const TBaseLambert::TCono* TBaseLambert::Cono(int datum) const {
    return conos_.Ver(datum, [this](const TDatum& d, TCono& c) { return Calcula_Cono(d, c); });
}

double TBaseLambert::Calcula_m(double fi, double e2) {
    const double s = std::sin(fi);
    return std::cos(fi) / std::sqrt(1 - e2 * s * s);
}

// m and t are those of a parallel that the cone touches or, with the scale, cuts.
bool TBaseLambert::Fija_Cono(const TDatum& d, TCono& c, double n, double m, double t, double escala) const {
    c.e = d.e;
    c.n = n;
    c.k = d.a * escala * m / (n * std::pow(t, n));
    c.r0 = c.Calcula_r(Calcula_t(lat_origen * rad_proy, d.e));
    return std::fabs(n) > 1e-8 && m > 0 && t > 1e-5 && std::isfinite(c.k) && std::fabs(c.k) > 1e-3 &&
           std::isfinite(c.r0);
}

bool TBaseLambert::Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const {
    const TCono* c = Cono(datum);
    if (!c) return false;
    const double t = Calcula_t(g.y * rad_proy, c->e);
    if (!(t >= c->t_min && t < 1e10)) return false;
    const double r = c->Calcula_r(t);
    const double theta = c->n * Dif_Longitud(g.x, lon_origen);
    v.x = falso_este + r * std::sin(theta);
    v.y = falso_norte + c->r0 - r * std::cos(theta);
    return std::isfinite(r);
}

bool TBaseLambert::Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const {
    const TCono* c = Cono(datum);
    if (!c) return false;
    const double s = c->n < 0 ? -1 : 1, x = s * (v.x - falso_este), y = s * (c->r0 - (v.y - falso_norte));
    double fi;
    if (!Latitud_de_t(std::pow(std::hypot(x, y) / (s * c->k), 1 / c->n), c->e, fi)) return false;
    g.x = lon_origen + std::atan2(x, y) / c->n / rad_proy;
    g.y = fi / rad_proy;
    g.alt = static_cast<float>(v.z);
    return true;
}

TProyeccionLambert_1SP::TProyeccionLambert_1SP() : TBaseLambert(PROY_Lambert_1SP) {
    nombre_id = "Lambert 1SP";
    lat_origen = 18, lon_origen = -77;
    falso_este = 250000, falso_norte = 150000;
}

bool TProyeccionLambert_1SP::Calcula_Cono(const TDatum& d, TCono& c) const {
    const double fi = lat_origen * rad_proy;
    return Fija_Cono(d, c, std::sin(fi), Calcula_m(fi, d.e2), Calcula_t(fi, d.e), escala);
}

void TProyeccionLambert_1SP::Guarda_IMP(DString& texto) const {
    GuardaValores(texto, {lat_origen, lon_origen, falso_este, falso_norte, escala});
}

bool TProyeccionLambert_1SP::Lee_IMP(const TPalabrasStr& palabras) {
    return LeeValores(palabras, {&lat_origen, &lon_origen, &falso_este, &falso_norte, &escala});
}

void TProyeccionLambert_1SP::GetParams(TParamsProy& p, bool) {
    p.Anyade_Coord(lat_origen, "Latitude of Origin", true);
    p.Anyade_Coord(lon_origen, "Longitud of Origin", false);
    p.Anyade_Double(falso_este, "False Easting");
    p.Anyade_Double(falso_norte, "False Northing");
    p.Anyade_Double(escala, "Scale Factor");
}

bool TProyeccionLambert_1SP::LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion nuevo_codigo,
                                              DString& error) {
    if (!LeeComun(datos, nuevo_codigo, TDatosProyeccion::CL_Sin_Paralelos, error)) return false;
    lon_origen = datos.lon_origen, lat_origen = datos.lat_origen;
    falso_este = datos.falso_este, falso_norte = datos.falso_norte;
    escala = datos.escala;
    return Calculos();
}

TProyeccionLambert_2SP::TProyeccionLambert_2SP() : TwoParallels(PROY_Lambert_2SP) {
    nombre_id = "Lambert 2SP";
    lat_origen = 15;
}

bool TProyeccionLambert_2SP::Calcula_Cono(const TDatum& d, TCono& c) const {
    const double fi1 = paralelo1 * rad_proy, fi2 = paralelo2 * rad_proy;
    const double m1 = Calcula_m(fi1, d.e2), m2 = Calcula_m(fi2, d.e2);
    const double t1 = Calcula_t(fi1, d.e), t2 = Calcula_t(fi2, d.e);
    const double n = std::fabs(fi1 - fi2) < 1e-10
                         ? std::sin(fi1)
                         : (std::log(m1) - std::log(m2)) / (std::log(t1) - std::log(t2));
    c.t_min = 1e-8;
    return m2 > 0 && t2 > 0 && Fija_Cono(d, c, n, m1, t1, 1);
}

bool TProyeccionLambert_2SP::Lee_OZI(const TPalabrasStr& palabras) {
    if (palabras.Numero < 8) return false;
    lon_origen = Datof(palabras[2]);
    falso_este = Datof(palabras[4]), falso_norte = Datof(palabras[5]);
    paralelo1 = Datof(palabras[6]), paralelo2 = Datof(palabras[7]);
    lat_origen = (paralelo1 + paralelo2) / 2;
    return Calculos();
}

bool TProyeccionLambert_2SP::LeeParametros_E00(const DString& texto, DString&) {
    double* const valores[] = {&paralelo1, &paralelo2, &lon_origen, &lat_origen, &falso_este, &falso_norte};
    const TPalabrasStr palabras(texto, "|", -1, true);
    for (int i = 0; i < palabras.Numero && i < 6; i++) *valores[i] = Datof(palabras[i]);  // up to the "/"
    return Calculos();
}

const char* TProyeccionLambert_2SP::Nombre_Trad() const {
    return nombre_id == "Lambert 2SP" ? "Lambert Conformal Conic" : nombre_id.c_str();
}

void TProyeccionLambert_2SP::GetParams(TParamsProy& p, bool publica) {
    if (!publica || !sistema_publico) TwoParallels::GetParams(p, publica);
}

TProyeccionLambert_Francia::TProyeccionLambert_Francia(EProyeccion nuevo_codigo, const char* nombre,
                                                       const char* datum, const TZonaFrancia& zona)
    : nombre_(nombre) {
    codigo = nuevo_codigo;
    nombre_id = nombre;
    datum_preferido = Datums->Obten_Datum_Str(datum);
    paralelo1 = zona.paralelo1, paralelo2 = zona.paralelo2;
    lat_origen = zona.lat_origen, lon_origen = zona.lon_origen;
    falso_este = zona.falso_este, falso_norte = zona.falso_norte;
}

TProyeccionLambert_I::TProyeccionLambert_I()
    : TProyeccionLambert_Francia(
          PROY_Lambert_I, "France Lambert I", "NTF France",
          {48.59852277777778, 50.39591166666666, 49.5, grados_latitud_paris, 600000, 1200000}) {
    otros_nombres = "(I) France Zone I";
}

TProyeccionLambert_II::TProyeccionLambert_II()
    : TProyeccionLambert_Francia(
          PROY_Lambert_II, "France Lambert II", "NTF France",
          {45.898918888888886, 47.696014444444444, 46.8, grados_latitud_paris, 600000, 2200000}) {
    otros_nombres = "(II) France Zone II";
}

TProyeccionLambert_III::TProyeccionLambert_III()
    : TProyeccionLambert_Francia(
          PROY_Lambert_III, "France Lambert III", "NTF France",
          {43.19929138888889, 44.99609388888889, 44.1, grados_latitud_paris, 600000, 3200000}) {
    otros_nombres = "(III) France Zone III";
}

TProyeccionLambert_IV::TProyeccionLambert_IV()
    : TProyeccionLambert_Francia(
          PROY_Lambert_IV, "France Lambert IV", "NTF France",
          {41.56038777777778, 42.76766333333333, 42.165, grados_latitud_paris, 234.358, 4185861.369}) {
    otros_nombres = "(IV) France Zone IV";
}

// The numbers of zone II, for all of France. The name depends on the language, so files may use the other
// ones.
TProyeccionLambert_II_etendu::TProyeccionLambert_II_etendu()
    : TProyeccionLambert_Francia(
          PROY_Lambert_II_etendu, PtrIdiomaDef->Opciones[263], "NTF France",  // "Lambert II étendu"
          {45.898918888888886, 47.696014444444444, 46.8, grados_latitud_paris, 600000, 2200000}) {
    otros_nombres = "France Lambert II etendu;Lambert II etendu;";
    puntos_comprobacion = "7.737222222222222E,48.6N,998137,2413822";
}

TProyeccionLambert_93::TProyeccionLambert_93()
    : TProyeccionLambert_Francia(PROY_Lambert_93, "Lambert 93", "WGS84", {44, 49, 46.5, 3, 700000, 6600000}) {
    nombre_ = "Lambert-93";
    puntos_comprobacion = "7.736722222222222E,48.59997222222223N,1049052,6843777";
}
