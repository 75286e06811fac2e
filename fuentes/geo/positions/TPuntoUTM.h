#pragma once
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TZona.h"

struct vector3D;

// A point on the UTM plane: x easting and y northing in metres, in a zone.
//
// Northings of southern bands count from 10,000,000 down. Datums are positions in
// the datum list, -1 the internal one. An altitude of -9999 means none.
struct TPuntoUTM : vector2D {
    TZona zona;
    float alt = -9999.0f;

    TPuntoUTM() { x = y = 0; }
    TPuntoUTM(double east, double north, TZona z, float height = -9999.0f) : zona(z), alt(height) {
        x = east;
        y = north;
    }
    TPuntoUTM(const TPuntoUTM&) = default;
    TPuntoUTM& operator=(const TPuntoUTM&) = default;
    TPuntoUTM& operator=(const vector2D& v);  // altitude 0, the zone stays

    void Str_X(DString& text) const;  // whole metres, or two decimals if the user wants them
    void Str_Y(DString& text) const;
    bool Lee_X_Y(const char* x, const char* y, int zone, char hemisphere, DString& error);
    bool Lee_X_Y(const char* x, const char* y, const char* zone, DString& error);
    void Lee(TFicheroZKV& file);
    void Graba(TFicheroZKV& file) const;

    void Efectua_Offset(const vector3D& d);  // metres east, north, up
    void Set_Zona_UTM(const TZona& z);       // the same place seen from another zone
    void SetBaseNorte();                     // counts the northing from the equator, negative in the south
};

// -1, 0, 1. X: the zone number first, then the easting.
int Compara_UTMX(const TPuntoUTM& a, const TPuntoUTM& b);
int Compara_UTMY(const TPuntoUTM& a, const TPuntoUTM& b);
// a, with easting and zone of the point further west (east).
TPuntoUTM minimo_UTMX(const TPuntoUTM& a, const TPuntoUTM& b);
TPuntoUTM maximo_UTMX(const TPuntoUTM& a, const TPuntoUTM& b);

// zone: the zone to use; none: the one the point lies in.
bool Grados_a_UTM(const TPuntoGrados& degrees, TPuntoUTM& utm, int from, int to, DString& error,
                  const TZona* zone = nullptr);
bool UTM_a_Grados(const TPuntoUTM& utm, TPuntoGrados& degrees, int from, int to, DString& error);
bool Convierte_UTM_Datums(TPuntoUTM& utm, int from, int to, DString& error);
bool Convierte_Zona__UTM(TPuntoUTM& utm, const TZona& zone, DString& error);
