#pragma once
#include "geo/positions/TPuntoCoordE.h"

class TPolilinea3D;
class TProyeccion;
struct TRectCoordf;
struct TRectCoordi;
struct TRectIGd;

// The extent of an element, map or view on the ground.
//
// It grows point by point. Its corners are in degrees or, once it grew with a margin in
// metres, in UTM, each in its own zone; "smaller x" then means further west. An extent
// that isn't UTM or spans more than two zones further is measured in degrees. Where a
// member takes plain points, these are on the internal datum.
struct TRectCoord {
    TPuntoCoordE SW;      // smallest x and y, and the lowest altitude seen
    TPuntoCoordE NE;      // largest x and y, and the highest altitude
    bool filled = false;  // holds an extent

    TRectCoord() = default;
    TRectCoord(const TPuntoCoord& sw, const TPuntoCoord& ne);
    bool operator==(const TRectCoord& r) const { return filled == r.filled && SW == r.SW && NE == r.NE; }

    void Vacia() { filled = false; }
    void Asegura_Limites();
    void SetAllWorld();
    void Convierte_Datum(int from, int to);
    void Normalizate();                  // puts the corners in order
    void Cambia_USO(const TZona& zone);  // UTM corners into that zone

    // WGS 84 degrees; all 0 for an empty extent.
    void Exporta_LatLon84(double& west, double& south, double& east, double& north) const;
    void Exporta_LatLon84(TRectIGd& r) const;
    void Importa_LatLon84(double west, double south, double east, double north);
    void Exporta_Rect_Dir(TRectIGd& r) const;              // the corners' values as they are
    void Exporta_Perimetro(TPuntoCoord corners[4]) const;  // SW, SE, NE, NW

    // Through a projection.
    void Importa_Rect(const TRectIGd& r, const TProyeccion& projection, int datum);
    bool Exporta_Rect(TRectIGd& r, const TProyeccion& projection) const;
    void Exporta_Perimetro(TPolilinea3D& line, const TProyeccion& projection) const;  // [polylines]
    // Where the line from a to b first crosses the border.
    bool Interseccion(const TPuntoCoord& a, const TPuntoCoord& b, TPuntoCoord& crossing,
                      const TProyeccion& projection) const;

    TPuntoCoord ExtremoSW() const { return SW.coord(); }
    TPuntoCoord ExtremoNE() const { return NE.coord(); }
    TPuntoCoord ExtremoNW() const;
    TPuntoCoord ExtremoSE() const;
    TPuntoCoord Centro() const;
    bool PuntoCentral(TPuntoCoord& p) const;  // false: empty

    double Ancho() const;             // metres, -1 when it can't be measured
    double Alto() const;              // metres, 0 when empty
    double Tamanyo() const;           // the larger of both
    double Tamanyo_Vertical() const;  // span of altitudes
    bool Solo_1_Punto() const;        // less than 50 m each way
    bool Enorme() const;              // measured in degrees
    bool Llega_Polos() const { return false; }
    double Distancia(const TPuntoCoord& p) const;  // from the centre; -1 inside

    // Grows to hold a point with a margin in metres. `verify`: implausible points are
    // passed over and latitudes kept within the poles.
    void Incrementa(const TPuntoCoord& p, double margin = 0, bool verify = true);
    void Incrementa(const TPuntoCoordE& p, double margin = 0, bool verify = true);
    void Incrementa(const TPuntoUTM& p);
    bool Incrementa(const TRectCoord& r);  // false: r is empty
    bool Incrementa(const TRectCoordf& r);
    bool Incrementa(const TRectCoordi& r);
    void Expandete(float metres);  // outwards on all sides
    void ExpandeteXY(float mx, float my) { Expandete(mx > my ? mx : my); }
    void Despazate(float dx, float dy);      // moves it, metres
    void SetExtremoW(const TPuntoCoord& p);  // moves one side to the point
    void SetExtremoE(const TPuntoCoord& p);
    void SetExtremoN(const TPuntoCoord& p);
    void SetExtremoS(const TPuntoCoord& p);
    void Excluye_Polos(double degrees);  // cuts latitudes beyond 90 - degrees
    void Excluye_Lats(double from, double end);
    void Excluye_Longs(double from, double end);

    bool Punto_Interior(const TPuntoCoord& p) const;  // the border is inside
    bool Rect_Interior(const TRectCoord& r) const;    // r within this, touching no side; both in one system
    bool Rect_Contacto(const TRectCoord& r) const;    // overlap or touch
    bool Rect_Contacto(const TRectCoordf& r) const;
    bool Rect_Contacto(const TRectCoordi& r) const;

    // Appends about n boxes that cover it, row by row from the south-west; at most 4096.
    void Divide_en_Cajas(VectorS<TRectCoord>& boxes, int n) const;
    // Cuts it across its longer side; this keeps the western or southern half.
    void Divide_Mitad(TRectCoord& other);

private:
    bool InUtm() const;
    bool Degrees(TPuntoGrados& sw, TPuntoGrados& ne) const;
    bool UTM(TPuntoUTM& sw, TPuntoUTM& ne) const;
    static void ChangeX(TPuntoCoordE& corner, const TPuntoCoord& p);
    static void ChangeY(TPuntoCoordE& corner, const TPuntoCoord& p);
    void Limit(double lon0, double lon1, double lat0, double lat1);
};

// What two extents share, cut in a projection.
TRectCoord Interseccion_Rect_Coord(const TRectCoord& a, const TRectCoord& b, const TProyeccion& projection);
