#pragma once
#include "geo/math/Rounding.h"
#include "geo/positions/TPuntoUTM.h"
#include "geo/projections/EProyeccion.h"

#include <climits>
#include <cstdint>
#include <cstring>

class DString;
class TFicheroZKV;
class TPalabrasStr;
struct vector2Df;
struct vector3D;
struct TPointIG;
template <class T>
class VectorS;

// Degrees as stored: one unit is 360/2^31 degree, 1.9 cm on the equator. Positive values read
// back at the top of their unit. What was read back and is stored again stays the same, also
// after a text with seven decimals or a pass through UTM: hence the 0.3. Degrees beyond int end
// at its limits.
inline int32_t DegreesToUnits(double degrees) { return TruncInt(degrees * 5965232.355555556 - 0.3); }
inline double UnitsToDegrees(int32_t u) {
    return static_cast<int32_t>(static_cast<uint32_t>(u) + (u > 0)) * 1.6763806343078613e-7;
}

// A position: the one form in which tracks, waypoints, lines, maps and views keep it.
//
// Longitude and latitude in stored units, on the internal datum (GeoHooks.Datum). A new
// point is empty, and so is one assigned from degrees beyond 360 or from a UTM point
// that has no place on earth. Kept by the million: a plain record of 20 bytes.
struct TPuntoCoord {
    float alt = 0;              // metres; -9999: none
    int32_t aux[2] = {-1, -1};  // the owner's: see Aux()
    int32_t lon = 0;            // east positive
    int32_t lat = INT_MAX;      // north positive; INT_MAX: empty

    static constexpr int32_t Limit = 1 << 30;  // 180 degrees

    TPuntoCoord() = default;
    explicit TPuntoCoord(const TPuntoGrados& g) { *this = g; }
    explicit TPuntoCoord(const TPuntoUTM& u) { *this = u; }

    TPuntoCoord& operator=(const TPuntoGrados& g);
    TPuntoCoord& operator=(const TPuntoUTM& u);
    void Set_UTM(const char* zone, double x, double y);
    void SetDegrees(double longitude, double latitude);  // beyond 360: empty
    void Set_xy(const vector2D& degrees);                // no test of the range
    void Set_xy(const vector2Df& degrees);
    void Set_xy_i(const TPointIG& units);
    bool operator==(const TPuntoCoord& p) const { return lon == p.lon && lat == p.lat; }

    bool Rellenado() const { return lat > -Limit && lat < Limit; }
    bool Verifica_NoAberrante() const;
    bool Es_Region_Polar() const { return false; }
    void Asegura_LimitesY();
    void Asegura_LimitesX() {}

    double Lon() const { return UnitsToDegrees(lon); }  // degrees
    double Lat() const { return UnitsToDegrees(lat); }
    bool A_Grados(TPuntoGrados& g, int datum = -1) const;  // always on the internal datum
    bool A_UTM(TPuntoUTM& u, int datum = -1) const;        // in its own zone
    void Get_xy(vector2D& degrees) const;
    void Get_xyz(vector3D& degrees) const;  // z: the altitude

    // A point within 0.1 degrees of a pole, or one that can't be converted, stays.
    void Convierte_Datum(int from, int to);
    bool Efectua_Offset(const vector3D& metres);                               // east, north, up
    void InterpolaCoord(const TPuntoCoord& a, float t, const TPuntoCoord& b);  // t 1: a, 0: b

    // A value of the owner's, 64 bits. Kind 2 keeps a float in its first half.
    int64_t Aux() const {
        int64_t v;
        std::memcpy(&v, aux, sizeof v);
        return v;
    }
    void SetAux(int64_t v) { std::memcpy(aux, &v, sizeof v); }
    double GetDatoAux(int type) const;
    void SetDatoAux(int type, double value);

    void Lee(TFicheroZKV& file, EProyeccion form);  // PROY_UTM, else degrees
    void Graba(TFicheroZKV& file, EProyeccion form) const;

    // For the user, in the coordinate system of his choice; compact: parts separated by tabs.
    void Coord_a_String(DString& text, bool compact = false, int datum = -1) const;
    void Coord_a_String(EProyeccion system, DString& text, bool compact = false, int datum = -1) const;
    void Coord_a_String_X(DString& text) const;
    void Coord_a_String_Y(DString& text) const;
    void Coord_a_String_Debug(DString& text) const;

    // As in text files: "A,41.50000000ºN,2.10000000ºE" or "31T,430000.0,4590000.0".
    // Graba_Str appends.
    void Graba_Str(DString& text, const char* separators, EProyeccion form) const;
    bool A_ProyStandard(EProyeccion form, DString& zone, double& x, double& y, int datum = -1) const;
    bool Lee_Str(const char* line, const char* separators, EProyeccion form);
    bool Lee_Str(const VectorS<DString>& words, int first, EProyeccion form);
    bool Lee_Str(const TPalabrasStr& words, int first, EProyeccion form);
    bool Lee_ProyStandard(EProyeccion form, const char* zone, double x, double y, int datum = -1);
};

TPuntoCoord minimo_CoordX(const TPuntoCoord& a, const TPuntoCoord& b);
TPuntoCoord maximo_CoordX(const TPuntoCoord& a, const TPuntoCoord& b);
double minimo_CoordY(const TPuntoCoord& a, const TPuntoCoord& b);  // stored units
double maximo_CoordY(const TPuntoCoord& a, const TPuntoCoord& b);

// -1, 0, 1
int Compara_CoordX(const TPuntoCoord& a, const TPuntoCoord& b);
int Compara_CoordY(const TPuntoCoord& a, const TPuntoCoord& b);
int Compara_CoordX(const TPuntoUTM& u, const TPuntoCoord& c);
int Compara_CoordY(const TPuntoUTM& u, const TPuntoCoord& c);

double Lee_Angulo(const char* text);  // "41.5ºN"; S and W are negative

double Calcula_Altura_Geoide(const TPuntoCoord& p);  // of the geoid above the ellipsoid, metres
