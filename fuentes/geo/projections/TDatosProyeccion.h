#pragma once
#include "base/DString.h"
#include "base/TUnidades.h"

class TStringNomFitx;

// A projection as a definition file "VarnoProy_*.dat" describes it: the built-in one that it
// derives from, and its parameters. Lines are KEY=VALUE; angles may have a hemisphere letter.
class TDatosProyeccion {
public:
    enum : int {  // bits of `keys`
        CL_Version = 1 << 0,
        CL_Projection = 1 << 1,
        CL_Name = 1 << 2,
        CL_OriginLon = 1 << 3,
        CL_OriginLat = 1 << 4,
        CL_Scale = 1 << 5,
        CL_FalseNorthing = 1 << 6,
        CL_FalseEasting = 1 << 7,
        CL_Lat1 = 1 << 8,
        CL_Lat2 = 1 << 9,
        CL_WithoutParallels = 255,  // all but Lat1 and Lat2
        CL_All = 1023,
    };

    DString nombre;      // NAME
    DString proyeccion;  // PROJECTION
    double originLon = 0, originLat = 0;
    double falseNorthing = 0, falseEasting = 0;
    double escala = 1;
    double lat1 = 0, lat2 = 0;  // standard parallels
    int keys = 0;               // which keys the file has
    DString otherNames;         // each followed by ";"
    DString checkPoints;        // "longitude,latitude,x,y", each followed by ";"
    int preferredDatum = -1;
    TEnumUnidades xyUnit = UNI_Metre;

    bool Lee(const TStringNomFitx& file, DString& error);

private:
    bool ReadLine(const DString& line, DString& error);
};
