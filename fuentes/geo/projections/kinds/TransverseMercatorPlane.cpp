#include "geo/projections/kinds/TransverseMercatorPlane.h"

#include <algorithm>
#include <cmath>

#include "base/CpuClones.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"

namespace {

constexpr double kRadiansPerDegree = 3.141592653589793 / 180;
constexpr double kDegreesPerRadian = 57.29577951308232;

// Longitudes beyond half a turn from the meridian come the other way round.
double NextTo(double lon, double meridian) {
    const double d = lon - meridian;
    return d > 180 ? lon - 360 : d < -180 ? lon + 360 : lon;
}

// Of a latitude, to the last digits, without a call or a branch: Taylor series of half the angle.
inline void SineCosine(double phi, double& s, double& c) {
    const double h = phi / 2, q = -h * h;
    double sh = 1, ch = 1;
    for (double k : {1 / 210.0, 1 / 156.0, 1 / 110.0, 1 / 72.0, 1 / 42.0, 1 / 20.0, 1 / 6.0})
        sh = 1 + q * k * sh;
    for (double k : {1 / 240.0, 1 / 182.0, 1 / 132.0, 1 / 90.0, 1 / 56.0, 1 / 30.0, 1 / 12.0, 1 / 2.0})
        ch = 1 + q * k * ch;
    sh *= h;
    s = 2 * sh * ch;
    c = 1 - 2 * sh * sh;
}

constexpr double kNear = 10 * kRadiansPerDegree;  // from the central meridian: there short series do

// What a series of TDatum adds to a latitude with this sine and cosine.
inline double Sum(const double (&p)[4], double s, double c) {
    const double c2 = 1 - 2 * s * s;
    return 2 * s * c * (p[0] + c2 * (p[1] + c2 * (p[2] + c2 * p[3])));
}

// The same for x + iy in the plane, with the sine and cosine of 2x and the hyperbolic ones of 2y.
inline void Sum(const double (&p)[4], double s, double c, double sh, double ch, double& x, double& y) {
    const double cr = c * ch, ci = -s * sh;
    double r = p[3] * cr + p[2], i = p[3] * ci;
    for (int k = 1; k >= 0; k--) {
        const double t = r * cr - i * ci + p[k];
        i = r * ci + i * cr;
        r = t;
    }
    const double sr = s * ch, si = c * sh;
    x = r * sr - i * si;
    y = r * si + i * sr;
}

}  // namespace

void TDatosProyTransversalMercator::Set_UTM(const TZona& zone) {
    originLon = zone.numero * 6 - 183;
    originLat = 0;
    falseNorthing = zone.Es_Sur() ? 10000000 : 0;
    falseEasting = 500000;
    escala = 0.9996;
}

TransverseMercatorPlane::TransverseMercatorPlane(const TDatum& datum,
                                                 const TDatosProyTransversalMercator& data)
    : valid_(datum.Valido()),
      series_(datum.tm),
      originLon_(data.originLon),
      x0_(data.falseEasting),
      y0_(data.falseNorthing),
      radio_(data.escala * datum.tm.radio) {
    if (data.originLat == 0) return;
    double x, y;
    Plain<true>(0, data.originLat * kRadiansPerDegree, x, y);
    y0_ -= y - y0_;
}

// From the ellipsoid to the sphere that keeps its angles, from there to the sphere's transverse Mercator
// plane, and by a series to the one that is true along the meridian. la: from the central meridian, in
// radians.
template <bool Near>
inline bool TransverseMercatorPlane::Plain(double la, double phi, double& x, double& y) const {
    double s, c, sl, kl;  // kl: 1 - cosine
    if constexpr (Near) {
        SineCosine(phi, s, c);
        const double q = la * la;
        sl = la * (1 - q / 6 * (1 - q / 20 * (1 - q / 42 * (1 - q / 72))));
        kl = q / 2 * (1 - q / 12 * (1 - q / 30 * (1 - q / 56)));
    } else {
        s = std::sin(phi), c = std::cos(phi), sl = std::sin(la);
        kl = 2 * std::sin(la / 2) * std::sin(la / 2);
    }
    const double d = Sum(series_.conformal, s, c);  // below a fifth of a degree
    const double sd = d * (1 - d * d / 6), cd = 1 - d * d / 2 * (1 - d * d / 12);
    const double sf = s * cd + c * sd, cf = c * cd - s * sd, cl = 1 - kl;

    const double b = cf * sl, b2 = b * b, h = 1 - b2, side = sf * cf * kl, front = 1 - cf * cf * kl;
    double u, v;
    if constexpr (Near) {
        const double r = side / front, q = r * r;
        u = phi + d + r * (1 - q * (1 / 3.0 - q * (1 / 5.0 - q / 7)));
        v = 1 / 15.0;
        for (double k : {1 / 13.0, 1 / 11.0, 1 / 9.0, 1 / 7.0, 1 / 5.0, 1 / 3.0, 1.0}) v = k + b2 * v;
        v *= b;
    } else {
        if (!(h > 1e-9)) return false;
        u = phi + d + std::atan2(side, front);
        v = std::atanh(b);
    }
    double du, dv;
    const double ih = 1 / h;
    Sum(series_.toPlane, 2 * sf * cf * cl * ih, (cf * cf * cl * cl - sf * sf) * ih, 2 * b * ih, (1 + b2) * ih,
        du, dv);
    x = x0_ + radio_ * (v + dv);
    y = y0_ + radio_ * (u + du);
    return true;
}

bool TransverseMercatorPlane::ToPlane(double lon, double lat, double& x, double& y) const {
    if (!valid_) return false;
    const double la = (NextTo(lon, originLon_) - originLon_) * kRadiansPerDegree,
                 phi = lat * kRadiansPerDegree;
    return std::fabs(la) <= kNear && std::fabs(lat) <= 90 ? Plain<true>(la, phi, x, y)
                                                          : Plain<false>(la, phi, x, y);
}

// In blocks that the compiler computes several points at a time, four where the processor has AVX2.
CPU_CLONES("avx2")
bool TransverseMercatorPlane::ToPlane(std::span<const TPuntoCoord> points, std::span<vector2D> xy) const {
    if (!valid_) return false;
    const TransverseMercatorPlane plain = *this;  // which no result can overwrite
    constexpr size_t kBlockSize = 64;
    double la[kBlockSize] = {}, phi[kBlockSize] = {}, x[kBlockSize], y[kBlockSize];
    for (size_t i = 0; i < points.size(); i += kBlockSize) {
        const size_t n = std::min(kBlockSize, points.size() - i);
        double far = 0;
        for (size_t j = 0; j < n; j++) {
            la[j] = (NextTo(points[i + j].Lon(), originLon_) - originLon_) * kRadiansPerDegree;
            phi[j] = points[i + j].Lat() * kRadiansPerDegree;
            far = std::max(far, std::fabs(la[j]));
        }
        if (far <= kNear) {
            for (size_t j = 0; j < kBlockSize; j++) plain.Plain<true>(la[j], phi[j], x[j], y[j]);
        } else {
            for (size_t j = 0; j < n; j++)
                if (!Plain<false>(la[j], phi[j], x[j], y[j])) x[j] = y[j] = NAN;
        }
        for (size_t j = 0; j < n; j++) xy[i + j].x = x[j], xy[i + j].y = y[j];
    }
    return true;
}

bool TransverseMercatorPlane::A_Grados(double x, double y, double& lon, double& lat) const {
    if (!valid_) return false;
    const double u = (y - y0_) / radio_, v = (x - x0_) / radio_, e = std::exp(2 * v);
    double du, dv;
    Sum(series_.fromPlane, std::sin(2 * u), std::cos(2 * u), (e - 1 / e) / 2, (e + 1 / e) / 2, du, dv);
    const double su = std::sin(u + du), cu = std::cos(u + du), sv = std::sinh(v + dv);
    const double c = std::copysign(std::hypot(cu, sv), cu), r = std::hypot(su, c);
    lat = (std::atan2(su, c) + Sum(series_.geographic, su / r, c / r)) * kDegreesPerRadian;
    lon = originLon_ + std::atan2(sv, std::fabs(cu)) * kDegreesPerRadian;
    return std::fabs(lat) < 90.01 && std::fabs(v) < 3;
}

bool Grados_a_TM(const TPuntoGrados& degrees, vector2D& xy, int datum,
                 const TDatosProyTransversalMercator& data) {
    return TransverseMercatorPlane(Datums->See(datum), data).ToPlane(degrees.x, degrees.y, xy.x, xy.y);
}

bool TM_a_Grados(const vector2D& xy, TPuntoGrados& degrees, int datum,
                 const TDatosProyTransversalMercator& data) {
    return TransverseMercatorPlane(Datums->See(datum), data).A_Grados(xy.x, xy.y, degrees.x, degrees.y);
}

double Calcula_M(double phi, int datum) {
    const double(&p)[4] = Datums->See(datum).arc;
    if (std::fabs(phi) < 1e-10) return 0;
    return p[0] * phi - p[1] * std::sin(2 * phi) + p[2] * std::sin(4 * phi) - p[3] * std::sin(6 * phi);
}

bool Calcula_vnu(double phi, double& nu, int datum) {
    const TDatum& d = Datums->See(datum);
    const double s = std::sin(phi), w = 1 - d.e2 * s * s;
    if (w < 0 || !d.Valido()) return false;
    nu = d.a / std::sqrt(w);
    return true;
}

double Calcula_u1(double M, int datum) { return M / Datums->See(datum).arc[0]; }
double Calcula_CasiniProj(double mu, int datum) {
    const double(&p)[4] = Datums->See(datum).pie;
    return mu + p[0] * std::sin(2 * mu) + p[1] * std::sin(4 * mu) + p[2] * std::sin(6 * mu) +
           p[3] * std::sin(8 * mu);
}
