#pragma once
#include "base/DString.h"
#include "base/Vectors.h"

#include <memory>

class TDatumFileNTV2;
class TFicheroZKV;

// What an ellipsoid gives to the transverse Mercator plane, in Krüger's way: see TransverseMercatorPlane.cpp.
struct TSeriesTM {
    double radio = 0;  // of the circle as long as the meridian
    double conformal[4] = {}, geographic[4] = {}, toPlane[4] = {}, fromPlane[4] = {};
};

// One datum: its ellipsoid, and how far its centre lies from that of the reference
// datum (number 0, WGS 84). Geocentric X, Y, Z plus (dx, dy, dz) gives the reference's.
//
// After a change of the defining numbers or the other names, Calcula() must run.
// A datum that isn't Valido() keeps its place in the list but converts nothing.
struct TDatum {
    DString nombre;      // shown, and the first key for lookups
    DString otherNames;  // separated by ";"
    int codigo = -1;     // the number that device protocols use, -1 none
    DString ecwName;     // as in ECW headers, may be empty
    double inv_f = 0;    // inverse flattening; 0 is a sphere
    double a = 0;        // semi-major axis, metres
    double dx = 0, dy = 0, dz = 0;

    // Worked out by Calcula()
    VectorS<DString> otherNamesList;
    double b = 0;          // semi-minor axis
    double ep2 = 0;        // second eccentricity squared
    double e = 0, e2 = 0;  // first eccentricity, and squared
    double n = 0;          // (a - b) / (a + b)
    double a2_b = 0;       // a² / b
    double arc[4] = {};    // meridian arc: arco[0] φ - arco[1] sin 2φ + arco[2] sin 4φ - arco[3] sin 6φ
    double pie[4] = {};    // footpoint latitude: μ + pie[0] sin 2μ + pie[1] sin 4μ + ...
    TSeriesTM tm;

    std::unique_ptr<TDatumFileNTV2> grid;  // the grid that leads to datum 0, or none
    std::unique_ptr<TDatum> byRegion;      // see TListaDatums::ByRegion

    TDatum();
    ~TDatum();
    TDatum(const TDatum& d);
    TDatum& operator=(const TDatum& d);  // everything but the grids

    bool Calcula();
    bool Valido() const { return valid_; }
    DString NomDatumECW() const;

    bool LeeBin(TFicheroZKV& file, DString& error, int version);
    void GuardaBin(TFicheroZKV& file) const;

private:
    bool valid_ = false;
};
