/*
 * Gives places on two transverse Mercator grids the letters of their square, and turns letters
 * back into metres. Whole squares are taken off northing and easting and looked up in one table of
 * five by five letters, without I; the rest stays as the place within the square. Outside the
 * lettered area the zone is "--" and the coordinates stay whole, which the way back leaves
 * unchanged because a dash is in no row of the table.
 */
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoCoordE.h"
#include "geo/projections/kinds/TransverseMercator.h"

// The lettered squares of the British and Irish grids.

namespace {

// From south to north, each from west to east.
constexpr const char* kLetters[] = {"VWXYZ", "QRSTU", "LMNOP", "FGHJK", "ABCDE"};

// Fewer columns than five leave out the eastern letters. When it answers false, row and column lie
// past the table and must not be used.
bool FindLetter(char letter, int columns, int& row, int& column) {
    if (letter >= 'a' && letter <= 'z') letter = static_cast<char>(letter - 32);
    for (row = 0; row < 5; row++)
        for (column = 0; column < columns; column++)
            if (kLetters[row][column] == letter) return true;
    return false;
}

// Takes the whole squares off a coordinate and answers how many; -1 when it is negative.
int Squares(double& v, double side) {
    // Tested first, since cutting towards zero would put -1 m into square 0.
    if (v < 0) return -1;
    const int n = TruncInt(v / side);
    v -= n * side;
    return n;
}

// Where no square has a letter.
bool WithoutLetter(const vector3D& v, TPuntoProyZona& p) {
    static_cast<vector3D&>(p) = v;
    p.zona = "--";
    return true;
}

}  // namespace

TProyeccion_TM_BNG::TProyeccion_TM_BNG() : FixedTransverseMercator(PROY_BNG) {
    idName = "BGN (British National Grid)";
    otherNames = "(BNG) British National Grid;British National Grid";
    preferredDatum = Datums->Obten_Datum_Str("Ord Srvy Grt Britn");
    // The northing of the origin stands before its easting.
    datos = {-2, 49, -100000, 400000, 0.9996013};
}

// Squares of 500 km have the first letter, the 25 in each of them the second.
bool TProyeccion_TM_BNG::Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const {
    static_cast<vector3D&>(p) = v;
    p.norte = true;
    const int i = Squares(p.y, 500000), j = Squares(p.x, 500000);
    // The limits keep i + 1 and j + 2 below within the table. v is handed on because p has already
    // lost its whole squares.
    if (i < 0 || j < 0 || i > 3 || j > 2) return WithoutLetter(v, p);
    const int l = Squares(p.y, 100000), k = Squares(p.x, 100000);
    p.zona = "";
    // The grid starts at the corner of S, in row 1 and column 2. For x 651409 and y 313177, i is 0
    // and j is 1, hence T; then l is 3 and k is 1, hence G, with 51409 and 13177 left.
    p.zona << kLetters[i + 1][j + 2] << kLetters[l][k];
    return true;
}

bool TProyeccion_TM_BNG::ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const {
    int row, column;
    v.x = p.x, v.y = p.y;
    if (FindLetter(p.zona[0], 5, row, column)) v.x += (column - 2) * 500000, v.y += (row - 1) * 500000;
    if (FindLetter(p.zona[1], 5, row, column)) v.x += column * 100000, v.y += row * 100000;
    return true;
}

TProyeccion_TM_Irish::TProyeccion_TM_Irish() : FixedTransverseMercator(PROY_Irish) {
    idName = "Irish Grid";
    otherNames = "(IG) Irish Grid";
    preferredDatum = Datums->Obten_Datum_Str("Ireland 1965");
    datos = {-8, 53.5, 250000, 200000, 1.000035};
}

bool TProyeccion_TM_Irish::Proyeccion_a_ProyZona(const vector3D& v, TPuntoProyZona& p) const {
    static_cast<vector3D&>(p) = v;
    p.norte = true;
    const int i = Squares(p.y, 100000), j = Squares(p.x, 100000);
    // Five rows of four columns: x 315904 and y 234671 give row 2 and column 3, the letter O.
    if (i < 0 || j < 0 || i > 4 || j > 3) return WithoutLetter(v, p);
    p.zona = "";
    p.zona << kLetters[i][j];
    return true;
}

bool TProyeccion_TM_Irish::ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const {
    int row, column;
    v.x = p.x, v.y = p.y;
    if (FindLetter(p.zona[0], 4, row, column)) v.x += column * 100000, v.y += row * 100000;
    return true;
}
