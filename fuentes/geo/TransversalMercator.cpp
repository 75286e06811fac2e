#include "geo/TransversalMercator.h"

#include <algorithm>
#include <cmath>

#include "geo/ListaDatums.h"
#include "geo/PuntoCoord.h"

namespace {

constexpr double rad = 3.141592653589793 / 180;
constexpr double grados_por_rad = 57.29577951308232;

// s and c: sine and cosine of the latitude. The other sines follow from them.
double Arco(const TDatum& d, double fi, double s, double c) {
    double s2 = 2 * s * c, c2 = 1 - 2 * s * s;
    double s4 = 2 * s2 * c2, c4 = 1 - 2 * s2 * s2;
    return d.arco[0] * fi - d.arco[1] * s2 + d.arco[2] * s4 - d.arco[3] * (s4 * c2 + c4 * s2);
}

double Arco(const TDatum& d, double fi) {
    return std::fabs(fi) < 1e-10 ? 0 : Arco(d, fi, std::sin(fi), std::cos(fi));
}

double Pie(const TDatum& d, double mu) {
    double s = std::sin(2 * mu), c = std::cos(2 * mu);
    double s4 = 2 * s * c, c4 = 1 - 2 * s * s;
    return mu + d.pie[0] * s + d.pie[1] * s4 + d.pie[2] * (s4 * c + c4 * s) + d.pie[3] * 2 * s4 * c4;
}

// Longitudes beyond half a turn from the meridian come the other way round.
double Junto_a(double lon, double meridiano) {
    const double d = lon - meridiano;
    return d > 180 ? lon - 360 : d < -180 ? lon + 360 : lon;
}

// Of a latitude, to the last digits, without a call or a branch: Taylor series of half the angle.
inline void SenoCoseno(double fi, double& s, double& c) {
    const double h = fi / 2, q = -h * h;
    double sh = 1, ch = 1;
    for (double k : {1 / 210.0, 1 / 156.0, 1 / 110.0, 1 / 72.0, 1 / 42.0, 1 / 20.0, 1 / 6.0})
        sh = 1 + q * k * sh;
    for (double k : {1 / 240.0, 1 / 182.0, 1 / 132.0, 1 / 90.0, 1 / 56.0, 1 / 30.0, 1 / 12.0, 1 / 2.0})
        ch = 1 + q * k * ch;
    sh *= h;
    s = 2 * sh * ch;
    c = 1 - 2 * sh * sh;
}

}  // namespace

void TDatosProyTransversalMercator::Set_UTM(const TZona& zona) {
    lon_origen = zona.numero * 6 - 183;
    lat_origen = 0;
    falso_norte = zona.Es_Sur() ? 10000000 : 0;
    falso_este = 500000;
    escala = 0.9996;
}

TPlanoTransversalMercator::TPlanoTransversalMercator(const TDatum& datum,
                                                     const TDatosProyTransversalMercator& datos)
    : datum_(datum), datos_(datos), M0_(Arco(datum, datos.lat_origen * rad)) {}

// s, c: sine and cosine of the latitude fi.
inline void TPlanoTransversalMercator::Serie(double lon, double fi, double s, double c, double& x,
                                             double& y) const {
    const TDatum& d = datum_;
    const double t = s / c, k = datos_.escala, ep2 = d.ep2, nu = k * d.a / std::sqrt(1 - d.e2 * s * s);
    const double T = t * t, C = ep2 * c * c, A = (lon - datos_.lon_origen) * rad * c, A2 = A * A;
    x = datos_.falso_este + nu * A *
                                (1 + A2 * ((1 - T + C) * (1 / 6.0) +
                                           A2 * (5 - 18 * T + T * T + 72 * C - 58 * ep2) * (1 / 120.0)));
    y = datos_.falso_norte + k * (Arco(d, fi, s, c) - M0_) +
        nu * t * A2 *
            (0.5 + A2 * ((5 - T + 9 * C + 4 * C * C) * (1 / 24.0) +
                         A2 * (61 - 58 * T + T * T + 600 * C - 330 * ep2) * (1 / 720.0)));
}

bool TPlanoTransversalMercator::A_Plano(double lon, double lat, double& x, double& y) const {
    if (!datum_.Valido()) return false;
    const double fi = lat * rad;
    Serie(Junto_a(lon, datos_.lon_origen), fi, std::sin(fi), std::cos(fi), x, y);
    return true;
}

// In blocks that the compiler computes several points at a time.
bool TPlanoTransversalMercator::A_Plano(std::span<const TPuntoCoord> puntos, std::span<vector2D> xy) const {
    if (!datum_.Valido()) return false;
    constexpr size_t bloque = 64;
    double lon[bloque] = {}, lat[bloque] = {}, x[bloque], y[bloque];
    for (size_t i = 0; i < puntos.size(); i += bloque) {
        const size_t n = std::min(bloque, puntos.size() - i);
        for (size_t j = 0; j < n; j++) {
            lon[j] = Junto_a(puntos[i + j].Lon(), datos_.lon_origen);
            lat[j] = puntos[i + j].Lat() * rad;
        }
        for (size_t j = 0; j < bloque; j++) {
            double s, c;
            SenoCoseno(lat[j], s, c);
            Serie(lon[j], lat[j], s, c, x[j], y[j]);
        }
        for (size_t j = 0; j < n; j++) xy[i + j].x = x[j], xy[i + j].y = y[j];
    }
    return true;
}

bool TPlanoTransversalMercator::A_Grados(double x, double y, double& lon, double& lat) const {
    const TDatum& d = datum_;
    if (!d.Valido()) return false;
    const double M = M0_ + (y - datos_.falso_norte) / datos_.escala;
    const double fi = Pie(d, M / d.arco[0]), s = std::sin(fi), c = std::cos(fi), t = s / c;
    const double w = 1 - d.e2 * s * s, nu = d.a / std::sqrt(w), ep2 = d.ep2;
    const double T = t * t, C = ep2 * c * c, D = (x - datos_.falso_este) / (nu * datos_.escala), D2 = D * D;
    lat = (fi - t * w / (1 - d.e2) * D2 *
                    (0.5 + D2 * (-(5 + 3 * T + 10 * C - 4 * C * C - 9 * ep2) / 24 +
                                 D2 * (61 + 90 * T + 298 * C + 45 * T * T - 252 * ep2 - 3 * C * C) / 720))) *
          grados_por_rad;
    lon = datos_.lon_origen +
          D *
              (1 + D2 * (-(1 + 2 * T + C) / 6 +
                         D2 * (5 - 2 * C + 28 * T - 3 * C * C + 8 * ep2 + 24 * T * T) / 120)) /
              c * grados_por_rad;
    return std::fabs(lat) < 90.01 && std::fabs(lon) < 1800;
}

bool Grados_a_TM(const TPuntoGrados& grados, vector2D& xy, int datum,
                 const TDatosProyTransversalMercator& datos) {
    return TPlanoTransversalMercator(Datums->Ver(datum), datos).A_Plano(grados.x, grados.y, xy.x, xy.y);
}

bool TM_a_Grados(const vector2D& xy, TPuntoGrados& grados, int datum,
                 const TDatosProyTransversalMercator& datos) {
    return TPlanoTransversalMercator(Datums->Ver(datum), datos).A_Grados(xy.x, xy.y, grados.x, grados.y);
}

double Calcula_M(double fi, int datum) { return Arco(Datums->Ver(datum), fi); }

bool Calcula_vnu(double fi, double& nu, int datum) {
    const TDatum& d = Datums->Ver(datum);
    const double s = std::sin(fi), w = 1 - d.e2 * s * s;
    if (w < 0 || !d.Valido()) return false;
    nu = d.a / std::sqrt(w);
    return true;
}

double Calcula_u1(double M, int datum) { return M / Datums->Ver(datum).arco[0]; }
double Calcula_CasiniProj(double mu, int datum) { return Pie(Datums->Ver(datum), mu); }
