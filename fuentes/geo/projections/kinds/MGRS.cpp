#include <string_view>

#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/kinds/UTM.h"

namespace {

// Columns of 100 km take 8 of these letters in each of three zones, rows repeat the first 20.
constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ";
constexpr std::string_view kBands = "CDEFGHJKLMNPQRSTUVWX";

int Place(std::string_view lista, char c) {
    const size_t i = lista.find(c);
    return i == lista.npos ? -1 : static_cast<int>(i);
}

int Modulo(int a, int b) { return (a % b + b) % b; }

}  // namespace

TProyeccionMGRS::TProyeccionMGRS() {
    codigo = PROY_MGRS;
    idName = "MGRS";
}

void TProyeccionMGRS::MGRSdigits(double v, int& hundreds, int& metros) {
    const int m = TruncInt(v);
    hundreds = m / 100000;
    metros = m % 100000;
}

void TProyeccionMGRS::MGRSletters(int zona, int este, int norte, char& columna, char& fila) {
    columna = kLetters[Modulo(este + 8 * zona - 9, 24)];
    fila = kLetters[Modulo(norte + (zona % 2 ? 0 : 5), 20)];
}

double TProyeccionMGRS::zdlMedianLat(char band) {
    const int i = Place(kBands, band);
    return band == 'X' ? 78 : i < 0 ? -2000 : i * 8 - 76;
}

bool TProyeccionMGRS::Proy_a_Str(const TPuntoProyZona& p, DString& texto) const {
    int este, northKm, x, y;
    char columna, fila;
    MGRSdigits(p.x, este, x);
    MGRSdigits(p.y, northKm, y);
    MGRSletters(TZona(p.zona).numero, este, northKm, columna, fila);
    texto.Dsprintf("%s%c%c%05d%05d", p.zona.c_str(), columna, fila, x, y);
    return true;
}

bool TProyeccionMGRS::Str_a_Proy(const char* texto, TPuntoProyZona& p) const {
    DString t(texto);
    t.Elimina_Caracteres_Todos(" \t");
    t.A_Mayusculas();
    int i = 0, numero = 0;
    while (i < 2 && Disdigit(t[i])) numero = numero * 10 + (t[i++] - '0');
    const char band = t[i], columna = t[i ? i + 1 : 0], fila = t[i ? i + 2 : 0];
    const double latitude = zdlMedianLat(band);
    const int c = Place(kLetters, columna), f = Place(kLetters.substr(0, 20), fila);
    if (numero < 1 || numero > 60 || latitude < -90 || c < 0 || f < 0 || c / 8 != (numero - 1) % 3)
        return false;

    const DString digits = t.SubString(i + 3);
    const int n = digits.strlen();
    if (n < 2 || n > 10 || n % 2) return false;
    for (int k = 0; k < n; k++)
        if (!Disdigit(digits[k])) return false;
    const double unidad = std::pow(10, 5 - n / 2);

    // Rows repeat every 2000 km: the one nearest to the middle of the band.
    const int square = Modulo(f - (numero % 2 ? 0 : 5), 20);
    const double turn = std::round((latitude / 0.9 - square) / 20);
    p.zona.Dsprintf("%02d%c", numero, band);
    p.norte = latitude > 0;
    p.x = (c % 8 + 1) * 100000 + digits.SubString(0, n / 2).atoi() * unidad;
    p.y = (square + 20 * turn) * 100000 + digits.SubString(n / 2).atoi() * unidad;
    if (!p.norte) p.y += 10000000;
    return true;
}
