/*
 * Writes a UTM place, zone and metres, as one text of zone, two square letters and ten digits, and
 * reads such texts back. Writing splits each coordinate into whole hundreds of kilometres, which
 * become a letter, and a rest in metres. The row letters repeat, so reading takes the lost
 * multiple from the latitude of the band. The way on to geographic coordinates is left to the UTM
 * class.
 */
#include <string_view>

#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/kinds/UTM.h"

namespace {

// Columns of 100 km take 8 of these letters in each of three zones, rows repeat the first 20.
constexpr std::string_view kLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ";
// Eight degrees of latitude each, from 80 south.
constexpr std::string_view kBands = "CDEFGHJKLMNPQRSTUVWX";

int Place(std::string_view list, char c) {
    const size_t i = list.find(c);
    return i == list.npos ? -1 : static_cast<int>(i);
}

int Modulo(int a, int b) { return (a % b + b) % b; }

}  // namespace

TProyeccionMGRS::TProyeccionMGRS() {
    codigo = PROY_MGRS;
    idName = "MGRS";
}

void TProyeccionMGRS::MGRSdigits(double v, int& hundreds, int& metres) {
    const int m = TruncInt(v);
    hundreds = m / 100000;
    metres = m % 100000;
}

void TProyeccionMGRS::MGRSletters(int zone, int east, int north, char& column, char& row) {
    // Zone 31 with east 4 and north 54: 243 modulo 24 is 3, hence D; 54 modulo 20 is 14, hence Q.
    // Even zones start their rows five letters on, at F.
    column = kLetters[Modulo(east + 8 * zone - 9, 24)];
    row = kLetters[Modulo(north + (zone % 2 ? 0 : 5), 20)];
}

double TProyeccionMGRS::zdlMedianLat(char band) {
    const int i = Place(kBands, band);
    // X is 12 degrees high, from 72 to 84. An unknown letter gives -2000, which the caller refuses
    // as a latitude.
    return band == 'X' ? 78 : i < 0 ? -2000 : i * 8 - 76;
}

bool TProyeccionMGRS::Proy_a_Str(const TPuntoProyZona& p, DString& text) const {
    int east, northKm, x, y;
    char column, row;
    MGRSdigits(p.x, east, x);
    MGRSdigits(p.y, northKm, y);
    MGRSletters(TZona(p.zona).numero, east, northKm, column, row);
    text.Dsprintf("%s%c%c%05d%05d", p.zona.c_str(), column, row, x, y);
    return true;
}

bool TProyeccionMGRS::Str_a_Proy(const char* text, TPuntoProyZona& p) const {
    DString t(text);
    t.Elimina_Caracteres_Todos(" \t");
    t.A_Mayusculas();
    int i = 0, number = 0;
    while (i < 2 && Disdigit(t[i])) number = number * 10 + (t[i++] - '0');
    const char band = t[i], column = t[i ? i + 1 : 0], row = t[i ? i + 2 : 0];
    const double latitude = zdlMedianLat(band);
    const int c = Place(kLetters, column), f = Place(kLetters.substr(0, 20), row);
    if (number < 1 || number > 60 || latitude < -90 || c < 0 || f < 0 || c / 8 != (number - 1) % 3)
        return false;

    const DString digits = t.SubString(i + 3);
    const int n = digits.strlen();
    if (n < 2 || n > 10 || n % 2) return false;
    for (int k = 0; k < n; k++)
        if (!Disdigit(digits[k])) return false;
    // Half of the digits belong to each coordinate: four digits leave two for each, in units of
    // 1000 m.
    const double unit = std::pow(10, 5 - n / 2);

    // Rows repeat every 2000 km: the one nearest to the middle of the band.
    const int square = Modulo(f - (number % 2 ? 0 : 5), 20);
    // A square is about 0.9 degrees high. For 31UDQ the band's middle is 52, or 57.8 squares; less
    // 14 and divided by 20 that rounds to 2, so the northing starts at 5400 km.
    const double turn = std::round((latitude / 0.9 - square) / 20);
    p.zona.Dsprintf("%02d%c", number, band);
    p.norte = latitude > 0;
    p.x = (c % 8 + 1) * 100000 + digits.SubString(0, n / 2).atoi() * unit;
    p.y = (square + 20 * turn) * 100000 + digits.SubString(n / 2).atoi() * unit;
    if (!p.norte) p.y += 10000000;
    return true;
}

bool TProyeccionMGRS::ProyZona_a_Coords(const TPuntoProyZona& p, TPuntoCoordE& c, int datum) const {
    TPuntoProyZona place;
    // With "00" behind it, a zone that includes the square's letters reads as the corner of that
    // square, to which p is added. A plain zone such as 31U fails here and p is taken whole.
    if (Str_a_Proy(DString(p.zona) << "00", place))
        place.x += p.x, place.y += p.y, place.z = p.z;
    else
        place = p;
    return TProyeccionUTM::ProyZona_a_Coords(place, c, datum);
}
