#pragma once
#include <vector>

#include "drawing/bitmaps/TDibIG.h"

// Makes one colour of a cell transparent, and what lies outside a polygon.
class TFiltroDibColorTransp : public TFiltroDib {
public:
    bool Requiere_Matrix(int) const override { return !poligono.empty(); }
    int Bits_Per_Pixel_Salida(const TDibIG&) const override { return 32; }
    // `matrix` takes the polygon to the cell's pixels. False: the cell stays as it is.
    bool Aplica_Filtro(const TDibIG& source, TDibIG& result, TDibIG** neighbours, double scale,
                       TMonitorProc* monitor, int mode, const TMatriz3* matrix) override;

    int color = -1;  // a TColorIG; -1: none
    uint8_t tolerancia = 0;
    std::vector<vector2D> poligono;  // in pixels of the whole image
    int alpha_fuera = 0;
};
