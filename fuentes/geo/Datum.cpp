#include "geo/Datum.h"

#include "files/TFicheroZKV.h"
#include "geo/DatumNTV2.h"

TDatum::TDatum() = default;
TDatum::~TDatum() = default;
TDatum::TDatum(const TDatum& d) { *this = d; }

TDatum& TDatum::operator=(const TDatum& d) {
    nombre = d.nombre, otros_nombres = d.otros_nombres, nombre_ecw = d.nombre_ecw, codigo = d.codigo;
    inv_f = d.inv_f, a = d.a, dx = d.dx, dy = d.dy, dz = d.dz;
    Calcula();
    return *this;
}

bool TDatum::Calcula() {
    otros_nombres.Separa_En_Palabras(";", lista_otros_nombres);
    const double f = inv_f == 0 ? 0 : 1 / inv_f;
    valido_ = f >= 0 && f < 1 && a > 0 && std::isfinite(a) && std::isfinite(dx + dy + dz);
    if (!valido_) return false;

    e2 = 2 * f - f * f;
    e = std::sqrt(e2);
    ep2 = e2 / (1 - e2);
    const double r = std::sqrt(1 - e2);
    b = a * r;
    a2_b = a * a / b;
    n = (1 - r) / (1 + r);

    const double e4 = e2 * e2, e6 = e4 * e2, n2 = n * n, n3 = n2 * n, n4 = n2 * n2;
    arco[0] = a * (1 - e2 / 4 - 3 * e4 / 64 - 5 * e6 / 256);
    arco[1] = a * (3 * e2 / 8 + 3 * e4 / 32 + 45 * e6 / 1024);
    arco[2] = a * (15 * e4 / 256 + 45 * e6 / 1024);
    arco[3] = a * 35 * e6 / 3072;
    pie[0] = 3 * n / 2 - 27 * n3 / 32;
    pie[1] = 21 * n2 / 16 - 55 * n4 / 32;
    pie[2] = 151 * n3 / 96;
    pie[3] = 1097 * n4 / 512;
    return true;
}

DString TDatum::NomDatumECW() const { return nombre_ecw.strlen() ? nombre_ecw : nombre.Mid(0, 15); }

bool TDatum::LeeBin(TFicheroZKV& fichero, DString& error, int version) {
    double numeros[5];
    fichero >> nombre >> codigo;
    if (!fichero.LeeTokenBin(numeros, sizeof numeros)) {
        error = "The datum file ends inside a record";
        return false;
    }
    inv_f = numeros[0], a = numeros[1], dx = numeros[2], dy = numeros[3], dz = numeros[4];
    fichero >> otros_nombres;
    if (version >= 2) fichero >> nombre_ecw;
    if (version <= 2) {
        nombre.SetCodepage(1, 65001);
        otros_nombres.SetCodepage(1, 65001);
    }
    return true;
}

void TDatum::GuardaBin(TFicheroZKV& fichero) const {
    DString nom = nombre, otros = otros_nombres;
    if (fichero.Version <= 2) {
        nom.ChangeCodepage(1);
        otros.ChangeCodepage(1);
    }
    fichero << nom << codigo << inv_f << a << dx << dy << dz << otros;
    if (fichero.Version >= 2) fichero << nombre_ecw;
}
