/*
 * Holds the numbers of a datum's ellipsoid, derives the constants that projections need and moves
 * the record to and from a file. Calcula turns the defining numbers into eccentricities and series
 * coefficients; copying runs it again, while LeeBin leaves that to its caller. LeeBin and
 * GuardaBin share one field order, which depends on the file version.
 */
#include "geo/datums/TDatum.h"

#include "files/TFicheroZKV.h"
#include "geo/datums/TDatumFileNTV2.h"

TDatum::TDatum() = default;
// The destructor stands here because unique_ptr needs the complete TDatumFileNTV2 to delete it.
TDatum::~TDatum() = default;
TDatum::TDatum(const TDatum& d) { *this = d; }

TDatum& TDatum::operator=(const TDatum& d) {
    nombre = d.nombre, otherNames = d.otherNames, ecwName = d.ecwName, codigo = d.codigo;
    inv_f = d.inv_f, a = d.a, dx = d.dx, dy = d.dy, dz = d.dz;
    Calcula();
    return *this;
}

// p1 sin 2x + p2 sin 4x + p3 sin 6x + p4 sin 8x as sin 2x times a polynomial of cos 2x.
static void Series(double (&series)[4], double p1, double p2, double p3, double p4) {
    // With c = cos 2x, sin 4x is sin 2x * 2c, sin 6x is sin 2x * (4c² - 1) and sin 8x is sin 2x *
    // (8c³ - 4c); each entry collects one power of c.
    series[0] = p1 - p3;
    series[1] = 2 * p2 - 4 * p4;
    series[2] = 4 * p3;
    series[3] = 8 * p4;
}

bool TDatum::Calcula() {
    otherNames.Separa_En_Palabras(";", otherNamesList);
    const double f = inv_f == 0 ? 0 : 1 / inv_f;
    // An inverse flattening of 1 gives f = 1, which would make ep2 divide by zero. One sum tests
    // all three offsets, as a NaN or infinity in it carries through.
    valid_ = f >= 0 && f < 1 && a > 0 && std::isfinite(a) && std::isfinite(dx + dy + dz);
    if (!valid_) return false;

    e2 = 2 * f - f * f;
    e = std::sqrt(e2);
    ep2 = e2 / (1 - e2);
    const double r = std::sqrt(1 - e2);
    b = a * r;
    a2_b = a * a / b;
    n = (1 - r) / (1 + r);

    const double e4 = e2 * e2, e6 = e4 * e2, n2 = n * n, n3 = n2 * n, n4 = n2 * n2;
    arc[0] = a * (1 - e2 / 4 - 3 * e4 / 64 - 5 * e6 / 256);
    arc[1] = a * (3 * e2 / 8 + 3 * e4 / 32 + 45 * e6 / 1024);
    arc[2] = a * (15 * e4 / 256 + 45 * e6 / 1024);
    arc[3] = a * 35 * e6 / 3072;
    pie[0] = 3 * n / 2 - 27 * n3 / 32;
    pie[1] = 21 * n2 / 16 - 55 * n4 / 32;
    pie[2] = 151 * n3 / 96;
    pie[3] = 1097 * n4 / 512;

    tm.radio = a / (1 + n) * (1 + n2 / 4 + n4 / 64);
    Series(tm.conformal, -2 * n + 2 * n2 / 3 + 4 * n3 / 3 - 82 * n4 / 45,
           5 * n2 / 3 - 16 * n3 / 15 - 13 * n4 / 9, -26 * n3 / 15 + 34 * n4 / 21, 1237 * n4 / 630);
    Series(tm.geographic, 2 * n - 2 * n2 / 3 - 2 * n3 + 116 * n4 / 45,
           7 * n2 / 3 - 8 * n3 / 5 - 227 * n4 / 45, 56 * n3 / 15 - 136 * n4 / 35, 4279 * n4 / 630);
    Series(tm.toPlane, n / 2 - 2 * n2 / 3 + 5 * n3 / 16 + 41 * n4 / 180,
           13 * n2 / 48 - 3 * n3 / 5 + 557 * n4 / 1440, 61 * n3 / 240 - 103 * n4 / 140, 49561 * n4 / 161280);
    Series(tm.fromPlane, -n / 2 + 2 * n2 / 3 - 37 * n3 / 96 + n4 / 360, -n2 / 48 - n3 / 15 + 437 * n4 / 1440,
           -17 * n3 / 480 + 37 * n4 / 840, -4397 * n4 / 161280);
    return true;
}

DString TDatum::NomDatumECW() const { return ecwName.strlen() ? ecwName : nombre.Mid(0, 15); }

bool TDatum::LeeBin(TFicheroZKV& file, DString& error, int version) {
    double numbers[5];
    file >> nombre >> codigo;
    // The five numbers come in the order in which GuardaBin writes them.
    if (!file.LeeTokenBin(numbers, sizeof numbers)) {
        error = "The datum file ends inside a record";
        return false;
    }
    inv_f = numbers[0], a = numbers[1], dx = numbers[2], dy = numbers[3], dz = numbers[4];
    file >> otherNames;
    if (version >= 2) file >> ecwName;
    if (version <= 2) {
        nombre.SetCodepage(1, 65001);
        otherNames.SetCodepage(1, 65001);
    }
    return true;
}

void TDatum::GuardaBin(TFicheroZKV& file) const {
    // Copies, since older versions need another code page and the datum itself must stay as it is.
    DString name = nombre, others = otherNames;
    if (file.Version <= 2) {
        name.ChangeCodepage(1);
        others.ChangeCodepage(1);
    }
    file << name << codigo << inv_f << a << dx << dy << dz << others;
    if (file.Version >= 2) file << ecwName;
}
