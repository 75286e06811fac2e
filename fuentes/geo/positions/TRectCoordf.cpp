/*
 * Keeps extents in compact form, as single-precision degrees or as the whole units of stored
 * points, and passes them to and from TRectCoord. Lleno tells a real extent from an empty one;
 * growing an empty one first sets all four sides from what is added. Sizes in metres rest on the
 * axis a of the current datum.
 */
#include "geo/positions/TRectCoordf.h"

#include <algorithm>

#include "geo/datums/TListaDatums.h"
#include "geo/positions/TRectCoord.h"

namespace {
constexpr double kRadiansPerDegree = 3.141592653589793 / 180;
constexpr float kTurn = 360;
}  // namespace

double WidthInDegrees(const TPuntoGrados& sw, const TPuntoGrados& ne) {
    // Parallels are longest near the equator, so the latitude closest to it is used, or 0 if the
    // extent straddles it. From 60 to 70 degrees north, 10 degrees wide, with a = 6,378,137, cos
    // 60 = 0.5 gives about 556,600 m.
    const double lat = (sw.y < 0) != (ne.y < 0) ? 0 : std::min(std::fabs(sw.y), std::fabs(ne.y));
    return std::fabs(sw.x - ne.x) * Datums->Actual()->a * std::cos(lat * kRadiansPerDegree) *
           kRadiansPerDegree;
}

// In degrees, single precision.

TRectCoordf& TRectCoordf::operator=(const TRectCoordi& r) {
    // Between 128 and 256 degrees a float moves in steps of about 0.000015, some 1.7 m on the
    // equator, so sides can shift by half of that.
    w = static_cast<float>(UnitsToDegrees(r.w)), s = static_cast<float>(UnitsToDegrees(r.s));
    e = static_cast<float>(UnitsToDegrees(r.e)), n = static_cast<float>(UnitsToDegrees(r.n));
    return *this;
}

void TRectCoordf::Exporta_RectCoord(TRectCoord& r) const {
    r.filled = Lleno();
    if (!r.filled) return;
    r.SW = TPuntoGrados(w, s);
    r.NE = TPuntoGrados(e, n);
}

void TRectCoordf::Importa_RectCoord(const TRectCoord& r) {
    Vacia();
    if (r.filled)
        *this = TRectCoordf(static_cast<float>(r.SW.x), static_cast<float>(r.SW.y),
                            static_cast<float>(r.NE.x), static_cast<float>(r.NE.y));
}

void TRectCoordf::Incrementa(const TPuntoCoord& p, double) {
    const float x = static_cast<float>(p.Lon()), y = static_cast<float>(p.Lat());
    if (!Lleno()) *this = TRectCoordf(x, y, x, y);
    w = std::min(w, x), s = std::min(s, y), e = std::max(e, x), n = std::max(n, y);
}

void TRectCoordf::Incrementa(const TRectCoordf& r) {
    if (!r.Lleno()) return;
    if (!Lleno()) *this = r;
    w = std::min(w, r.w), s = std::min(s, r.s), e = std::max(e, r.e), n = std::max(n, r.n);
}

// That of a view may go on beyond 180 degrees.
bool TRectCoordf::Punto_Interior(const TPuntoCoord& p, double margin) const {
    const float x = static_cast<float>(p.Lon()), y = static_cast<float>(p.Lat()),
                m = static_cast<float>(margin);
    // Both tests are strict, so a point on the border is inside only with a margin. A view from
    // 170 to 190 holds longitude -175, because one turn more makes it 185.
    const auto within = [&](float lon) { return w - m < lon && lon < e + m; };
    return s - m < y && y < n + m && (within(x) || within(x + kTurn) || within(x - kTurn));
}

bool TRectCoordf::Linea_Contacto(const TPuntoCoord& a, const TPuntoCoord& b) const {
    // The braces matter: minmax on a list returns values, while with two arguments it returns
    // references, which mustn't outlive what Lon() gives.
    const auto [x0, x1] = std::minmax({a.Lon(), b.Lon()});
    const auto [y0, y1] = std::minmax({a.Lat(), b.Lat()});
    const auto beside = [&](double turn) { return x1 + turn < w || x0 + turn > e; };
    // Only the line's bounding box is compared, so a slanting line that passes just outside a
    // corner can count as contact. Touching the border counts too.
    return !(y1 < s || y0 > n || (beside(0) && beside(kTurn) && beside(-kTurn)));
}

TPuntoCoord TRectCoordf::ExtremoSW() const {
    TPuntoCoord p;
    p.Set_xy(vector2D(w, s));
    return p;
}

TPuntoCoord TRectCoordf::ExtremoNE() const {
    TPuntoCoord p;
    p.Set_xy(vector2D(e, n));
    return p;
}

TPuntoCoord TRectCoordf::Centro() const {
    const TPuntoCoord a = ExtremoSW(), b = ExtremoNE();
    TPuntoCoord p;
    p.Set_xy(vector2D((a.Lon() + b.Lon()) / 2, (a.Lat() + b.Lat()) / 2));
    return p;
}

bool TRectCoordf::PuntoCentral(TPuntoCoord& p) const {
    // The sum is made in double, which keeps digits that a float would round off.
    if (Lleno()) p.Set_xy(vector2D((double{w} + e) * 0.5, (double{s} + n) * 0.5));
    return Lleno();
}

double TRectCoordf::Ancho() const { return WidthInDegrees({w, s}, {e, n}); }
double TRectCoordf::Alto() const {
    return std::fabs(double{s} - n) * Datums->Actual()->a * kRadiansPerDegree;
}
double TRectCoordf::Tamanyo() const { return std::max(Ancho(), Alto()); }

// In the units of stored points.

TRectCoordi::TRectCoordi(const TRectCoordf& r)
    : w(DegreesToUnits(r.w)), s(DegreesToUnits(r.s)), e(DegreesToUnits(r.e)), n(DegreesToUnits(r.n)) {}

void TRectCoordi::Exporta_RectCoord(TRectCoord& r) const {
    r.filled = Lleno();
    if (!r.filled) return;
    r.SW = ExtremoSW();
    r.NE = ExtremoNE();
}

void TRectCoordi::Importa_RectCoord(const TRectCoord& r) {
    Vacia();
    if (!r.filled) return;
    // These give stored points, so corners in UTM arrive converted.
    const TPuntoCoord a = r.ExtremoSW(), b = r.ExtremoNE();
    *this = TRectCoordi(a.lon, a.lat, b.lon, b.lat);
}

void TRectCoordi::Incrementa(const TPuntoCoord& p, double) {
    if (!Lleno()) *this = TRectCoordi(p.lon, p.lat, p.lon, p.lat);
    w = std::min(w, p.lon), s = std::min(s, p.lat), e = std::max(e, p.lon), n = std::max(n, p.lat);
}

bool TRectCoordi::Punto_Interior(const TPuntoCoord& p, int margin) const {
    // The sums need 64 bits, since a side near the limit of int32_t plus the margin would
    // overflow.
    const int64_t m = margin;
    return w - m < p.lon && p.lon < e + m && s - m < p.lat && p.lat < n + m;
}

TPuntoCoord TRectCoordi::ExtremoSW() const {
    TPuntoCoord p;
    p.lon = w, p.lat = s;
    return p;
}

TPuntoCoord TRectCoordi::ExtremoNE() const {
    TPuntoCoord p;
    p.lon = e, p.lat = n;
    return p;
}

bool TRectCoordi::PuntoCentral(TPuntoCoord& p) const {
    if (!Lleno()) return false;
    // 1,500,000,000 + 1,500,000,000 doesn't fit in 32 bits, but its half does. The division cuts
    // towards zero.
    p.lon = static_cast<int32_t>((int64_t{w} + e) / 2);
    p.lat = static_cast<int32_t>((int64_t{s} + n) / 2);
    return true;
}
