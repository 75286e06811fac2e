#pragma once
#include <span>

#include "geo/datums/TDatum.h"
#include "geo/positions/TPuntoGrados.h"
#include "geo/positions/TZona.h"

struct TPuntoCoord;

// The transverse Mercator plane: degrees to metres and back, on any datum.
//
// Exact to 0.02 mm up to 40 degrees from the central meridian, and sensible on
// the whole half of the earth around it.
struct TDatosProyTransversalMercator {
    double originLon = 0;  // central meridian, degrees
    double originLat = 0;
    double falseNorthing = 0;  // metres
    double falseEasting = 0;
    double escala = 1;

    void Set_UTM(const TZona& zone);
};

// One plane on one ellipsoid with everything worked out beforehand: for many points.
// Never changes after construction, so threads may share it.
class TransverseMercatorPlane {
public:
    TransverseMercatorPlane(const TDatum& datum, const TDatosProyTransversalMercator& data);

    bool ToPlane(double lon, double lat, double& x, double& y) const;
    // as many as there are points
    bool ToPlane(std::span<const TPuntoCoord> points, std::span<vector2D> xy) const;
    // Writes its values also when it answers false: the point then lies beyond the pole.
    bool A_Grados(double x, double y, double& lon, double& lat) const;

private:
    template <bool Near>
    bool Plain(double la, double phi, double& x, double& y) const;

    bool valid_;
    TSeriesTM series_;
    double originLon_, x0_, y0_;  // the central meridian; easting there; northing of the equator
    double radio_;                // metres for one radian of the plane
};

// datum -1: the internal one
bool Grados_a_TM(const TPuntoGrados& degrees, vector2D& xy, int datum,
                 const TDatosProyTransversalMercator& data);
bool TM_a_Grados(const vector2D& xy, TPuntoGrados& degrees, int datum,
                 const TDatosProyTransversalMercator& data);

// The terms of the series; angles in radians.
double Calcula_M(double phi, int datum);              // meridian arc from the equator, metres
bool Calcula_vnu(double phi, double& nu, int datum);  // radius of curvature across the meridian
double Calcula_u1(double M, int datum);               // rectifying latitude of an arc
double Calcula_CasiniProj(double mu, int datum);      // footpoint latitude
