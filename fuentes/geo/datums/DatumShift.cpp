#include "geo/datums/DatumShift.h"

#include "geo/GeoHooks.h"
#include "geo/datums/TDatumFileNTV2.h"
#include "geo/datums/TListaDatums.h"
#include "geo/positions/TPuntoCoord.h"

namespace {
constexpr double rad = 3.141592653589793 / 180;
}

TCambioDatum::TCambioDatum(int de, int a) {
    if (!Datums->Existe(-1)) GeoHooks.Set_Datum(0);
    if (de == -1) de = GeoHooks.Datum;
    if (a == -1) a = GeoHooks.Datum;
    nulo_ = de == a;
    if (nulo_) return;

    const TDatum &d1 = Datums->Ver(de), &d2 = Datums->Ver(a);
    valido_ = d1.Valido() && d2.Valido();
    if (d1.rejilla) {
        if (a == 0) rejilla_ = d1.rejilla.get();
    } else if (d2.rejilla && de == 0) {
        rejilla_ = d2.rejilla.get();
        adelante_ = false;
    }
    const double f1 = d1.inv_f ? 1 / d1.inv_f : 0, f2 = d2.inv_f ? 1 / d2.inv_f : 0;
    a_ = d1.a, e2_ = d1.e2, f_ = f1;
    da_ = d2.a - d1.a, df_ = f2 - f1;
    dx_ = d1.dx - d2.dx, dy_ = d1.dy - d2.dy, dz_ = d1.dz - d2.dz;
}

// The standard Molodensky formula at height 0.
bool TCambioDatum::operator()(double& lon, double& lat) const {
    if (nulo_ || std::fabs(lat) > 89.9999) return true;
    if (!valido_) return false;
    if (rejilla_ && rejilla_->Convert(lon, lat, adelante_)) return true;

    const double fi = lat * rad, la = lon * rad;
    const double sf = std::sin(fi), cf = std::cos(fi), sl = std::sin(la), cl = std::cos(la);
    const double w = 1 - e2_ * sf * sf, raiz = std::sqrt(w);
    const double N = a_ / raiz, M = a_ * (1 - e2_) / (w * raiz);
    const double dfi = (-sf * (dx_ * cl + dy_ * sl) + dz_ * cf +
                        sf * cf * (da_ * e2_ / raiz + df_ * (M / (1 - f_) + N * (1 - f_)))) /
                       M;
    const double dla = (dy_ * cl - dx_ * sl) / (N * cf);
    lat += dfi / rad;
    lon += dla / rad;
    return true;
}

void TCambioDatum::Convierte(std::span<TPuntoCoord> puntos) const {
    if (nulo_) return;
    for (TPuntoCoord& p : puntos) {
        double lon = p.Lon(), lat = p.Lat();
        if (std::fabs(lat) > 89.9 || !(*this)(lon, lat)) continue;
        p.Set_Grados(lon, lat);
    }
}

bool Transforma_Grados_Datum(TPuntoGrados& punto, int de, int a, DString& error) {
    if (TCambioDatum(de, a)(punto.x, punto.y)) return true;
    error = "Transforma_Grados_Datum: error en carro_inf, Transforma_Grados_Datum";
    return false;
}
