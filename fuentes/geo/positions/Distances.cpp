/*
 * Measures distances in metres and bearings in radians, clockwise from north, between positions in
 * degrees, packed coordinates or UTM. Distancia_Grados picks the formula, from a rough sum to the
 * ellipsoid, and the overloads for packed coordinates convert and pass on to it. Ellipsoidal holds
 * the terms that distance and bearing share, with the datum taken from the global Datums, which
 * must be filled by then. Several functions answer -1 when there is no result, so callers have to
 * test for it.
 */
#include "geo/positions/Distances.h"

#include "base/DString.h"
#include "base/Vectors.h"
#include "geo/datums/TListaDatums.h"
#include "geo/math/Vector3D.h"

namespace {

constexpr double kPi = 3.141592653589793, kTwoPi = 6.283185307179586;
constexpr double kRadiansPerDegree = kPi / 180;
constexpr double kRadius = 6371000;
constexpr double kFalseNorthingSouth = 10000000;

// b - a the short way round.
double LonDifference(double a, double b) {
    const double d = b - a;
    // From 179 to -179 the plain difference is -358, and remainder makes it 2.
    return std::fabs(d) > 180 ? std::remainder(d, 360) : d;
}

double PlaneDistance(const TPuntoGrados& a, const TPuntoGrados& b) {
    // Only the latitude of a shrinks the longitudes, so swapping the points can change the result
    // slightly.
    const double dx = LonDifference(a.x, b.x) * std::cos(a.y * kRadiansPerDegree), dy = a.y - b.y;
    return std::sqrt(dx * dx + dy * dy) * kRadiansPerDegree * kRadius;
}

double SphereDistance(const TPuntoGrados& a, const TPuntoGrados& b) {
    // The points of a track mostly lie so near that the cosine below would be too coarse.
    constexpr double kNear = 9.5 / (kRadius * kRadiansPerDegree), kLeast = 0.5;
    // kNear is 9.5 m in degrees, about 0.0000854. The longitudes are compared as they are: points
    // on both sides of 180 miss this branch, and the cosine below copes with them.
    if (std::fabs(b.x - a.x) + std::fabs(b.y - a.y) < kNear)
        if (const double d = PlaneDistance(a, b); d > kLeast) return d;
    const double fa = a.y * kRadiansPerDegree, fb = b.y * kRadiansPerDegree;
    const double x =
        std::sin(fa) * std::sin(fb) + std::cos(fa) * std::cos(fb) * std::cos((b.x - a.x) * kRadiansPerDegree);
    // Rounding can lift the cosine of equal points above 1, where acos has no answer.
    if (x >= 1) return 0;
    if (x < 0.999999999999999) {
        // The lower bound does the same for points opposite each other.
        const double d = std::acos(std::max(x, -1.0)) * kRadius;
        if (d >= 10) return d;
    }
    return PlaneDistance(a, b);  // the cosine is too coarse here
}

// What distance and bearing on the ellipsoid share: half the chord and its parts along and
// across the mean meridian. difference is the difference of longitudes, in degrees.
struct Ellipsoidal {
    double fim, sinFim, w, v, D2, P, Q, s;

    Ellipsoidal(const TPuntoGrados& a, const TPuntoGrados& b, double difference, double e2) {
        // Half the difference, as in the half-angle formula for a sphere: with e2 = 0, v is 0, w
        // is 1 and s becomes the sine of half the angle between the points.
        const double h = difference * kRadiansPerDegree / 2;
        fim = (a.y + b.y) * kRadiansPerDegree / 2;
        sinFim = std::sin(fim);
        const double cos = std::cos(fim), t2 = sinFim * sinFim / (cos * cos);
        v = e2 * cos * cos;
        w = 1 + v;
        const double D = std::sin((b.y - a.y) * kRadiansPerDegree / (2 * w)) * std::cos(h),
                     U = cos * std::sin(h);
        D2 = D * D;
        P = D * (1 - v * U * U / 3 + v * D2 * (w - (5 - 4 * w) * t2) / 2);
        Q = U * (1 + v * D2 * ((2 * w + 7) * t2 + 1) / 6);
        s = std::sqrt(P * P + Q * Q);
    }
    double Distance(double a2_b) const {
        // The atan is the arcsine of s, so s must stay below 1 or the root fails; callers check it
        // first.
        return 2 * a2_b * std::atan(s / std::sqrt(1 - s * s)) / std::sqrt(w);
    }

    // Here `difference` is positive if b lies to the east.
    double Bearing(const TPuntoGrados& a, const TPuntoGrados& b, double difference) const {
        const double k = v * D2 / 6;
        // The tiny addend avoids a division by zero between points of equal latitude, where P is
        // 0.
        const double A = std::atan(Q / (P + 1e-13));
        const double H = std::atan(sinFim * std::tan(w * -difference * kRadiansPerDegree / 2) /
                                   std::cos((b.y - a.y) * kRadiansPerDegree / 2) * (1 + k));
        const double E = A - H / std::sqrt(w);  // from the meridian, but in which quarter?
        // Both points lie on one meridian: P is positive to the north, negative to the south and 0
        // for the same point. North comes out as a whole turn, not as 0.
        if (E == 0) return P > 0 ? kTwoPi : P < 0 ? kPi : 0;
        // The arctangents cover only half a turn, so the side on which b lies picks the rest. For
        // b due east on the equator E is about -pi/2, and the bearing pi/2.
        if (difference > 0) return E < 0 ? -E : kPi - E;
        if (difference < 0) return E > 0 ? kTwoPi - E : kPi - E;
        return E;
    }
};

double EllipsoidDistance(const TPuntoGrados& a, const TPuntoGrados& b) {
    const TDatum& d = Datums->See(0);
    const Ellipsoidal t(a, b, LonDifference(a.x, b.x), d.e2);
    return t.s < 1 ? t.Distance(d.a2_b) : SphereDistance(a, b);  // the series fails from pole to pole
}

// The bearing and, unless it is null, the distance. False: the series has no answer.
bool FindBearing(const TPuntoGrados& a, const TPuntoGrados& b, double& bearing, double* distance) {
    const TDatum& d = Datums->See(-1);
    const double difference = LonDifference(a.x, b.x);
    // The constructor takes the difference with the opposite sign to Bearing; the quarters chosen
    // there depend on it.
    const Ellipsoidal t(a, b, -difference, d.e2);
    // Written as a negation so that a NaN in s fails too. The outputs are then untouched, and
    // callers preset them to -1.
    if (!d.Valido() || !(1 - t.s * t.s >= 0)) return false;
    if (distance) *distance = t.Distance(d.a2_b);
    bearing = t.Bearing(a, b, difference);
    return true;
}

float QuickDistance(const TPuntoGrados& a, const TPuntoGrados& b) {
    // Adds the two legs without root or cosine, weighting longitude by 0.7 at every latitude. One
    // degree each way gives 1.7 * 111195 = 189031 m.
    return (std::fabs(static_cast<float>(a.y - b.y)) +
            std::fabs(static_cast<float>(LonDifference(a.x, b.x) * 0.7))) *
           0.017453292f * 6371000.0f;
}

bool HasAltitude(const TPuntoCoord& p) { return p.alt >= -950; }

}  // namespace

double Distancia_Grados(const TPuntoGrados& a, const TPuntoGrados& b, EAlgoritmoDistancia algorithm) {
    switch (algorithm) {
        case DIST_Normal:
        case DIST_Sphere:
            return SphereDistance(a, b);
        case DIST_Ellipsoid:
            return EllipsoidDistance(a, b);
        case DIST_Plane:
            return PlaneDistance(a, b);
        case DIST_Quick:
            return QuickDistance(a, b);
        default:
            // DIST_UTM also ends here, since Distancia deals with it before calling.
            return 0;
    }
}

double Distancia(const TPuntoCoord& a, const TPuntoCoord& b, EAlgoritmoDistancia algorithm) {
    constexpr int32_t kEmpty = 2147483631;
    // Latitudes above this mark stand for an empty point.
    if (a.lat > kEmpty || b.lat > kEmpty) return -1;
    if (algorithm == DIST_UTM) {
        TPuntoUTM ua, ub;
        a.A_UTM(ua), b.A_UTM(ub);
        return Distancia_UTM(ua, ub);
    }
    return Distancia_Grados({a.Lon(), a.Lat()}, {b.Lon(), b.Lat()}, algorithm);
}

double Distancia_UTM(const TPuntoUTM& a, const TPuntoUTM& b) {
    // Zones further apart are not brought into one grid; the way goes through degrees and the
    // sphere.
    if (std::abs(a.zona.numero - b.zona.numero) > 2) {
        TPuntoGrados ga, gb;
        DString error;
        if (!UTM_a_Grados(a, ga, -1, -1, error) || !UTM_a_Grados(b, gb, -1, -1, error)) return -1;
        return Distancia_Grados(ga, gb, DIST_Sphere);
    }
    vector2D xy;
    return DistanciaXY(a, b, xy) ? xy.norma() : -1;
}

bool DistanciaXY(const TPuntoUTM& a, const TPuntoUTM& b, vector2D& xy) {
    TPuntoUTM c = b;
    DString error;
    if (!Convierte_Zona__UTM(c, a.zona, error)) {
        xy = {0, 0};
        return false;
    }
    // Southern northings are counted from 10000000 at the equator. With a at 9999900 south and c
    // at 100 north, the sum is 100 - 9999900 + 10000000 = 200 m.
    xy = {c.x - a.x, c.y - a.y + (a.zona.Es_Sur() - c.zona.Es_Sur()) * kFalseNorthingSouth};
    return true;
}

bool DistanciaXY(const TPuntoCoord& a, const TPuntoCoord& b, vector2D& xy) {
    // xy keeps its old value here, while the failures further on set it to 0.
    if (!a.Verifica_NoAberrante() || !b.Verifica_NoAberrante()) return false;
    try {
        TPuntoUTM ua, ub;
        a.A_UTM(ua), b.A_UTM(ub);
        return DistanciaXY(ua, ub, xy);
    } catch (const TXErrorVectoresDG&) {
        xy = {0, 0};
        return false;
    }
}

double DistanciaAlts2(const TPuntoCoord& a, const TPuntoCoord& b, double distance) {
    // If either altitude is missing the flat distance comes back unchanged.
    return HasAltitude(a) && HasAltitude(b) ? std::hypot(distance, double{a.alt} - b.alt) : distance;
}

double DistanciaAlts(const TPuntoCoord& a, const TPuntoCoord& b, EAlgoritmoDistancia algorithm) {
    return DistanciaAlts2(a, b, Distancia(a, b, algorithm));
}

int DistanciaRomb(const TPuntoCoord& a, const TPuntoCoord& b) {
    constexpr int64_t kFar = 1 << 24, kWholeTurn = 2LL * TPuntoCoord::Limit;
    int64_t dx = int64_t{a.lon} - b.lon;
    // More than half a turn apart, the way round the other side is shorter.
    if (std::abs(dx) > kWholeTurn / 2) dx += dx > 0 ? -kWholeTurn : kWholeTurn;
    // 11/16 = 0.6875 stands in for the cosine of the latitude, so the whole estimate needs only
    // integers.
    dx = std::abs(dx * 11 >> 4);
    const int64_t dy = std::abs(int64_t{a.lat} - b.lat);
    if (dx > kFar || dy > kFar) return -1;
    // The scale is 1221 / 65536 per unit: a sum of 65536 units gives 1221. Shifting by 8 first
    // keeps the product small.
    return static_cast<int>(((dx + dy) >> 8) * 1221 >> 8);
}

double Demora_Coords(const TPuntoCoord& a, const TPuntoCoord& b, bool plane) {
    return Demora_Grados({a.Lon(), a.Lat()}, {b.Lon(), b.Lat()}, plane);
}

double Demora_Grados(const TPuntoGrados& a, const TPuntoGrados& b, bool plane) {
    // Stays -1 if the points coincide on the plane or the series has no answer.
    double bearing = -1;
    if (plane) {
        const double x = LonDifference(a.x, b.x) * std::cos(a.y * kRadiansPerDegree), y = b.y - a.y;
        if (std::fabs(x) >= 1e-8 || std::fabs(y) >= 1e-8)
            bearing = Normaliza_AnguloRad(AnguloMat_a_Rumbo(std::atan2(y, x)));
    } else {
        FindBearing(a, b, bearing, nullptr);
    }
    return static_cast<float>(bearing);
}

bool Demora_Dist_Grados(const TPuntoGrados& a, const TPuntoGrados& b, double& distance, double& bearing) {
    distance = bearing = -1;
    return FindBearing(a, b, bearing, &distance);
}

double Demora_Proys(const vector3D& a, const vector3D& b) {
    const double dx = b.x - a.x, dy = b.y - a.y;
    if (std::fabs(dx) + std::fabs(dy) < 0.1) return 0;
    // Not normalized: a point to the north-west gives -pi/4, where Demora_Grados gives a positive
    // angle.
    return static_cast<float>(AnguloMat_a_Rumbo(std::atan2(dy, dx)));
}

void Calcula_Punto_con_Rumbo_y_Dist(const TPuntoGrados& a, TPuntoGrados& b, double bearing, double distance) {
    // All that is needed of a is read before b is written, so both may be the same point.
    const double f1 = a.y * kRadiansPerDegree, l1 = a.x * kRadiansPerDegree, delta = distance / kRadius;
    const double sine = std::sin(f1) * std::cos(delta) + std::cos(f1) * std::sin(delta) * std::cos(bearing);
    // Rounding near a pole can push the sine just past 1, and asin would then give NaN.
    b.y = std::asin(std::clamp(sine, -1.0, 1.0)) / kRadiansPerDegree;
    b.x = (l1 + std::atan2(std::sin(bearing) * std::sin(delta) * std::cos(f1),
                           std::cos(delta) - std::sin(f1) * sine)) /
          kRadiansPerDegree;
    // 181 becomes -179.
    if (std::fabs(b.x) > 180) b.x = std::remainder(b.x, 360);
}

void Calcula_Punto_con_Rumbo_y_Dist(const TPuntoCoord& a, TPuntoCoord& b, double bearing, double distance) {
    TPuntoGrados g;
    Calcula_Punto_con_Rumbo_y_Dist(TPuntoGrados(a.Lon(), a.Lat()), g, bearing, distance);
    // The new point does not inherit the altitude of a.
    g.alt = 0;
    b = g;
}

void Calcula_Punto_con_Rumbo_y_Dist(const vector3D& a, vector3D& b, double bearing, double distance) {
    // Turns the bearing into an angle from the x axis: pi/2, east, becomes 0 and adds the distance
    // to x alone. z stays.
    const double angle = kPi / 2 - bearing;
    b = {a.x + distance * std::cos(angle), a.y + distance * std::sin(angle), a.z};
}

// Its own inverse, so it also turns a bearing into a mathematical angle.
double AnguloMat_a_Rumbo(double angle) { return kPi / 2 - angle; }

double Normaliza_AnguloRad(double angle) {
    // Keeps the loops below short for huge angles. The result lies from 0 to a whole turn, and a
    // whole turn itself stays.
    if (std::fabs(angle) > 100) angle = std::remainder(angle, kTwoPi);
    while (angle > kTwoPi) angle -= kTwoPi;
    while (angle < 0) angle += kTwoPi;
    return angle;
}

// The signed short way from b to a, at most pi in size: 0.1 and 6.2 give 0.183, not -6.1.
double Diferencia_Rumbos(double a, double b) { return std::remainder(a - b, kTwoPi); }
double Diferencia_Rumbos(float a, float b) { return std::remainder(a - b, 6.2831855f); }

int Diferencia_Rumbos_Grados(int a, int b) {
    // Subtracted in 64 bits so that extreme values cannot overflow. % keeps the sign: 10 and 350
    // give -340, which the next line makes 20. Opposite courses give 180 or -180, depending on the
    // order.
    const int d = static_cast<int>((int64_t{a} - b) % 360);
    return d > 180 ? d - 360 : d < -180 ? d + 360 : d;
}
