#pragma once
#include <vector>

#include "base/DString.h"
#include "geo/colours/TColorIG.h"
#include "geo/math/Vector3D.h"

// A drawing in memory, as CAD and GIS formats are read and written: plain records in the coordinates of a
// projection, z being the altitude in metres.

struct TPolilinea9 {
    enum Kind : uint8_t { Line = 0, Polygon = 1, Quadrilaterals = 2, Point = 3, PlugInArea = 7 };
    static constexpr uint8_t KindBits = 0x7F;

    TColorIG color, color_relleno;
    uint8_t tipo = Line;
    std::vector<vector3D> vertices;  // a polygon's rings are closed, one after the other
    std::vector<size_t> partStarts;  // the vertices with which further parts of a line begin
    int capa_id = 0;
    double grosor = -1;  // pixels; counts above 0
    DString nombre;
    int number = 0;                              // the reader's
    float altura = -9999, altura_techo = -9999;  // base and top; -9999: none
};

struct TLabel9 {
    vector3D pos;
    DString texto;
};

struct TCapa9 {
    int idcapa = 0;
    DString nombre;
    TColorIG color;
    double grosor = -1;
};

struct TDibujoVectorial {
    std::vector<TPolilinea9> polylines;
    std::vector<TLabel9> labels;
    std::vector<TCapa9> layers;
    std::vector<DString> fonts;
    int dimensions = 2;
};

const char* Busca_Capa_Poli9(const TDibujoVectorial& drawing, int id);  // the layer's name; "": none
