/*
 * Converts positions between two datums, by a grid where one fits and otherwise by a formula. The
 * constructor looks up both datums once and keeps the grid and the differences; the call operator
 * then works on one point and Convierte on many. Transforma_Grados_Datum builds a shift for a
 * single point.
 */
#include "geo/datums/DatumShift.h"

#include "geo/GeoHooks.h"
#include "geo/datums/TDatumFileNTV2.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"

namespace {
constexpr double kRadiansPerDegree = 3.141592653589793 / 180;
}

DatumShift::DatumShift(int from, int to) {
    if (!Datums->Existe(-1)) GeoHooks.Set_Datum(0);
    if (from == -1) from = GeoHooks.Datum;
    if (to == -1) to = GeoHooks.Datum;
    null_ = from == to;
    if (null_) return;

    const TDatum &d1 = Datums->See(from), &d2 = Datums->See(to);
    valid_ = d1.Valido() && d2.Valido();
    // A grid leads only to or from datum 0, so between two other datums the formula works even if
    // both have grids.
    if (d1.grid) {
        if (to == 0) grid_ = d1.grid.get();
    } else if (d2.grid && from == 0) {
        grid_ = d2.grid.get();
        forward_ = false;
    }
    const double f1 = d1.inv_f ? 1 / d1.inv_f : 0, f2 = d2.inv_f ? 1 / d2.inv_f : 0;
    a_ = d1.a, e2_ = d1.e2, f_ = f1;
    da_ = d2.a - d1.a, df_ = f2 - f1;
    // Both offsets lead to the reference, so their difference leads from one datum to the other:
    // dx of -87 and -84 give -3.
    dx_ = d1.dx - d2.dx, dy_ = d1.dy - d2.dy, dz_ = d1.dz - d2.dz;
}

// The standard Molodensky formula at height 0.
bool DatumShift::operator()(double& lon, double& lat) const {
    if (null_ || std::fabs(lat) > 89.9999) return true;
    if (!valid_) return false;
    // A point outside the grid comes back unchanged, so the formula can still take it.
    if (grid_ && grid_->Convert(lon, lat, forward_)) return true;

    const double phi = lat * kRadiansPerDegree, la = lon * kRadiansPerDegree;
    const double sf = std::sin(phi), cf = std::cos(phi), sl = std::sin(la), cl = std::cos(la);
    const double w = 1 - e2_ * sf * sf, root = std::sqrt(w);
    const double N = a_ / root, M = a_ * (1 - e2_) / (w * root);
    const double dPhi = (-sf * (dx_ * cl + dy_ * sl) + dz_ * cf +
                         sf * cf * (da_ * e2_ / root + df_ * (M / (1 - f_) + N * (1 - f_)))) /
                        M;
    const double dLambda = (dy_ * cl - dx_ * sl) / (N * cf);
    lat += dPhi / kRadiansPerDegree;
    lon += dLambda / kRadiansPerDegree;
    return true;
}

void DatumShift::Convierte(std::span<TPuntoCoord> points) const {
    if (null_) return;
    for (TPuntoCoord& p : points) {
        double lon = p.Lon(), lat = p.Lat();
        // Points near a pole or without a valid datum stay as they are.
        if (std::fabs(lat) > 89.9 || !(*this)(lon, lat)) continue;
        p.SetDegrees(lon, lat);
    }
}

bool Transforma_Grados_Datum(TPuntoGrados& point, int from, int to, DString& error) {
    if (DatumShift(from, to)(point.x, point.y)) return true;
    error = "Transforma_Grados_Datum: error en carro_inf, Transforma_Grados_Datum";
    return false;
}
