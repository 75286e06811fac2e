#pragma once
#include "base/Vectors.h"
#include "geo/positions/TPuntoCoordE.h"

class TFicheroZKV;
class TProyeccion;

// Calibration points: places whose pixel in a map's image is known.
//
// A coordinate stays in the system (UTM or degrees) and on the datum in which the map's file gave it. Pixels
// count from the top left corner of the image, y downwards.

// How a map file writes its points. Any other number means degrees.
enum PointSystem : int { POINTS_Projected = -1, POINTS_Utm = 0, POINTS_Degrees = 1 };

struct TPuntoChart : TPuntoCoordE {
    using TPuntoCoordE::operator=;
    TPuntoChart& operator=(const TPuntoCoordE& p) {
        TPuntoCoordE::operator=(p);
        return *this;
    }
    void Set_Zona_UTM(const TZona& zone) { zona = zone; }  // easting and northing stay
};

struct TPuntoUnion {
    vector2D pixel;  // (-1, -1): not placed
    TPuntoChart coord;
    vector2D projected;  // in the units of the map's projection
    bool usable = true;

    bool Correcto() const { return usable && pixel.x >= -0.5 && pixel.y >= -0.5; }  // takes part in the fit
    bool VacioTodo() const { return pixel.x <= -0.5 && pixel.y <= -0.5 && !coord.Rellenado(); }

    // ---- In files (mapfiles/) ----
    void Lee_IMP(TFicheroZKV& file, bool withZone);  // the old text: a line for each number
    bool Lee_IMP2(const DString& text, int system);
    void Grava_IMP2(DString& text, int system, int datum) const;
    void Lee_IMP_Binario(TFicheroZKV& file, int system);
    bool Grava_IMP_Binario(TFicheroZKV& file, int system, int datum) const;
    bool Lee_OZI(const DString& line, const TProyeccion& projection, int datum, double magnification);
};

// A new list holds two empty points.
class TPuntosUnion : public VectorP<TPuntoUnion> {
public:
    TPuntosUnion() : VectorP(2, 8) { At(1); }

    TPuntoUnion& At(int i) {  // makes the points up to that one
        while (Numero() <= i) Anyade(std::make_unique<TPuntoUnion>().release());
        return (*this)[i];
    }
};
