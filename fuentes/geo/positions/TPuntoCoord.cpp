/*
 * Fills, converts, compares and stores positions held as integer units. Degrees are the common
 * path: a UTM point is turned into degrees before it is stored, and UTM output starts from Lon()
 * and Lat(). Emptiness is a value of lat, INT_MAX, and not a flag, so the comparisons and maxima
 * see it as a very large latitude and callers must sort out empty points first.
 */
#include "geo/positions/TPuntoCoord.h"

#include "base/DString.h"
#include "files/TFicheroZKV.h"
#include "geo/datums/DatumShift.h"
#include "geo/math/Vector3D.h"
#include "geo/plane/TPointIG.h"

void TPuntoCoord::SetDegrees(double longitude, double latitude) {
    // 360 degrees would be 2^31 units, one more than an int holds. NaN fails the tests as well and
    // gives an empty point.
    if (std::fabs(longitude) < 360 && std::fabs(latitude) < 360) {
        lon = DegreesToUnits(longitude);
        lat = DegreesToUnits(latitude);
    } else {
        lon = 0, lat = INT_MAX;
    }
}

TPuntoCoord& TPuntoCoord::operator=(const TPuntoGrados& g) {
    SetDegrees(g.x, g.y);
    alt = g.alt;
    return *this;
}

TPuntoCoord& TPuntoCoord::operator=(const TPuntoUTM& u) {
    TPuntoGrados g;
    DString error;
    if (UTM_a_Grados(u, g, -1, -1, error))
        SetDegrees(g.x, g.y);
    else
        lon = 0, lat = INT_MAX;
    // The altitude is taken even when the position ends up empty; aux keeps the owner's value.
    alt = u.alt;
    return *this;
}

void TPuntoCoord::Set_UTM(const char* zone, double x, double y) { *this = TPuntoUTM(x, y, TZona(zone)); }

void TPuntoCoord::Set_xy(const vector2D& degrees) {
    lon = DegreesToUnits(degrees.x);
    lat = DegreesToUnits(degrees.y);
}

void TPuntoCoord::Set_xy(const vector2Df& degrees) { Set_xy(ToVector2Dd(degrees)); }
void TPuntoCoord::Set_xy_i(const TPointIG& units) { lon = units.x, lat = units.y; }

bool TPuntoCoord::Verifica_NoAberrante() const { return TPuntoGrados(Lon(), Lat()).Verifica_NoAberrante(); }
// An empty point stays empty: INT_MAX becomes Limit, which Rellenado() still excludes.
void TPuntoCoord::Asegura_LimitesY() { lat = std::clamp(lat, -Limit, Limit); }

bool TPuntoCoord::A_Grados(TPuntoGrados& g, int) const {
    g.x = Lon(), g.y = Lat(), g.alt = alt;
    return true;
}

bool TPuntoCoord::A_UTM(TPuntoUTM& u, int datum) const {
    DString error;
    Grados_a_UTM(TPuntoGrados(Lon(), Lat(), alt), u, datum, datum, error);
    return true;
}

void TPuntoCoord::Get_xy(vector2D& degrees) const { degrees.x = Lon(), degrees.y = Lat(); }
void TPuntoCoord::Get_xyz(vector3D& degrees) const { degrees = {Lon(), Lat(), alt}; }

void TPuntoCoord::Convierte_Datum(int from, int to) { DatumShift(from, to).Convierte({this, 1}); }

bool TPuntoCoord::Efectua_Offset(const vector3D& metres) {
    TPuntoUTM u;
    A_UTM(u);
    u.Efectua_Offset(metres);
    *this = u;
    return true;
}

void TPuntoCoord::InterpolaCoord(const TPuntoCoord& a, float t, const TPuntoCoord& b) {
    // In double, because a float product keeps only 24 of a unit's 31 bits. With t 0.25, 100 and
    // 200 give 25 + 150 = 175. Altitude and aux stay as they were.
    const double ta = t, tb = 1 - ta;
    lon = TruncInt(a.lon * ta + b.lon * tb);
    lat = TruncInt(a.lat * ta + b.lat * tb);
}

double TPuntoCoord::GetDatoAux(int type) const {
    if (type != 2) return -1;
    float v;
    // A point whose aux was never set holds all one bits, which read as NaN.
    std::memcpy(&v, aux, sizeof v);
    return v;
}

void TPuntoCoord::SetDatoAux(int type, double value) {
    const float v = static_cast<float>(value);
    if (type == 2) std::memcpy(aux, &v, sizeof v);
}

// The form must be the one given to Graba, as no mark of it is written here.
void TPuntoCoord::Lee(TFicheroZKV& file, EProyeccion form) {
    if (form == PROY_UTM) {
        TPuntoUTM u;
        u.Lee(file);
        *this = u;
    } else {
        TPuntoGrados g;
        g.Lee(file);
        *this = g;
    }
}

void TPuntoCoord::Graba(TFicheroZKV& file, EProyeccion form) const {
    if (form == PROY_UTM) {
        TPuntoUTM u;
        A_UTM(u);
        u.Graba(file);
    } else {
        TPuntoGrados(Lon(), Lat(), alt).Graba(file);
    }
}

TPuntoCoord minimo_CoordX(const TPuntoCoord& a, const TPuntoCoord& b) { return a.lon < b.lon ? a : b; }
TPuntoCoord maximo_CoordX(const TPuntoCoord& a, const TPuntoCoord& b) { return a.lon > b.lon ? a : b; }
double minimo_CoordY(const TPuntoCoord& a, const TPuntoCoord& b) { return std::min(a.lat, b.lat); }
double maximo_CoordY(const TPuntoCoord& a, const TPuntoCoord& b) { return std::max(a.lat, b.lat); }

int Compara_CoordX(const TPuntoCoord& a, const TPuntoCoord& b) { return (a.lon > b.lon) - (a.lon < b.lon); }
// Two comparisons and no subtraction, which would overflow for INT_MAX against a southern
// latitude.
int Compara_CoordY(const TPuntoCoord& a, const TPuntoCoord& b) { return (a.lat > b.lat) - (a.lat < b.lat); }

int Compara_CoordX(const TPuntoUTM& u, const TPuntoCoord& c) {
    TPuntoUTM v;
    // c is converted on the internal datum, so u has to be on it too.
    c.A_UTM(v);
    return Compara_UTMX(u, v);
}

int Compara_CoordY(const TPuntoUTM& u, const TPuntoCoord& c) {
    TPuntoUTM v;
    c.A_UTM(v);
    return Compara_UTMY(u, v);
}
