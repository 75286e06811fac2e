#pragma once
#include "base/DString.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"

// A point in the coordinate system it was given in: corners of rectangles, dialogs and
// projections keep it where the user's own values must not change.
//
// x and y are easting and northing in `zona` (PROY_UTM), longitude and latitude in
// degrees (PROY_LatLon), or the coordinates of any projection in the list. Datums are
// positions in the datum list, -1 the internal one.
struct TPuntoCoordE : vector2D {
    float alt = 0;
    int8_t tipo = PROY_LatLon;  // EProyeccion
    TZona zona;

    TPuntoCoordE() { x = 200, y = 0; }  // not filled
    explicit TPuntoCoordE(const TPuntoCoord& p, const char* = nullptr) { *this = p; }
    explicit TPuntoCoordE(const TPuntoGrados& g) { *this = g; }
    explicit TPuntoCoordE(const TPuntoUTM& u) { *this = u; }
    TPuntoCoordE& operator=(const TPuntoCoord& p);
    TPuntoCoordE& operator=(const TPuntoGrados& g);
    TPuntoCoordE& operator=(const TPuntoUTM& u);

    // The same system, and x and y equal to 1e-7.
    bool operator==(const TPuntoCoordE& p) const;
    bool Rellenado() const;
    void Vacia();

    EProyeccion Tipo() const { return static_cast<EProyeccion>(static_cast<uint8_t>(tipo)); }
    // Without `convert` only the label changes. False: no such conversion, the point stays.
    bool Set_Tipo_Coords(EProyeccion code, bool convert, int datum = -1);
    void Set_Zona_UTM(const TZona& z, bool convert);
    void Set_xy(const vector2D& v) { x = v.x, y = v.y; }
    void Set_xy(const vector2Df& v) { x = v.x, y = v.y; }
    void Set_x(double v) { x = v; }
    void Set_y(double v) { y = v; }

    TPuntoCoord coord(int datum = -1) const;  // empty when it can't be converted
    bool A_PuntoCoord(TPuntoCoord& p, int datum = -1) const;
    bool A_Grados(TPuntoGrados& g, int datum = -1) const;
    bool A_UTM(TPuntoUTM& u, int datum = -1) const;
    void Convierte_Datum(int from, int to);  // keeps the system

    void Asegura_LimitesY();
    void Asegura_LimitesX();
    bool Es_Region_Polar() const { return false; }
};

// The point further west (east): in UTM the zone counts first, and the northing stays a's.
TPuntoCoordE minimo_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b);
TPuntoCoordE maximo_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b);
double minimo_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b);  // in a's system
double maximo_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b);
int Compara_CoordX(const TPuntoCoordE& a, const TPuntoCoordE& b);  // -1, 0, 1
int Compara_CoordY(const TPuntoCoordE& a, const TPuntoCoordE& b);

// A projected point with the text of its zone, for projections that cut the world into zones.
struct TPuntoProyZona : vector3D {
    DString zona;
    bool norte = true;  // it lies in the northern half of its zone system
};
