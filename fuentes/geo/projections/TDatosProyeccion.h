#pragma once
#include "base/DString.h"
#include "base/TUnidades.h"

class TStringNomFitx;

// A projection as a definition file "VarnoProy_*.dat" describes it: the built-in one that it
// derives from, and its parameters. Lines are KEY=VALUE; angles may have a hemisphere letter.
class TDatosProyeccion {
public:
    enum : int {  // bits of `claves`
        CL_Version = 1 << 0,
        CL_Proyeccion = 1 << 1,
        CL_Nombre = 1 << 2,
        CL_Lon_Origen = 1 << 3,
        CL_Lat_Origen = 1 << 4,
        CL_Escala = 1 << 5,
        CL_Falso_Norte = 1 << 6,
        CL_Falso_Este = 1 << 7,
        CL_Lat1 = 1 << 8,
        CL_Lat2 = 1 << 9,
        CL_Sin_Paralelos = 255,  // all but Lat1 and Lat2
        CL_Todas = 1023,
    };

    DString nombre;      // NAME
    DString proyeccion;  // PROJECTION
    double lon_origen = 0, lat_origen = 0;
    double falso_norte = 0, falso_este = 0;
    double escala = 1;
    double lat1 = 0, lat2 = 0;    // standard parallels
    int claves = 0;               // which keys the file has
    DString otros_nombres;        // each followed by ";"
    DString puntos_comprobacion;  // "longitude,latitude,x,y", each followed by ";"
    int datum_preferido = -1;
    TEnumUnidades unidad_xy = UNI_Metro;

    bool Lee(const TStringNomFitx& fichero, DString& error);

private:
    bool LeeLinea(const DString& linea, DString& error);
};
