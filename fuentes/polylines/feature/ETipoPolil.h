#pragma once
#include <cstdint>

// The kinds of features. The numbers stand in stored files.
enum ETipoPolil : uint8_t {
    POLIL__NIVEL = 0,   // contour line of a relief
    POLIL__ARISTA = 1,  // its break line
    POLIL__RIO = 2,     // its river
    POLIL__POLIGONO = 3,
    POLIL__LINEA = 4,
    POLIL__POLIGTRANGS = 5,  // a strip of quadrilaterals
    POLIL__LINEA_CERRADA = 6,
    POLIL__AREA_PLUGIN = 7,  // drawn as a line, handed back to plug-ins as a polygon
    POLIL__PUNTO = 9,
    POLIL__LINEA_PLUGIN = 10,
};

const char* NomTipoPolig(ETipoPolil kind);  // as the user reads it
