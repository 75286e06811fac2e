#pragma once
#include "canvas/IDCcoord.h"

class TGestorTags;

// The coordinate grids over the flat map: meridians and parallels, and kilometric lines in UTM or in the
// projection in which the user reads coordinates. What is drawn, how dense and in which colours are settings
// of the sections "Mapa" and "Colores".
//
// Without a distance between its lines a grid takes one that suits the scale.
//
// `datum` is the one in which coordinates are counted, -1 the internal one. Grids too dense to be of use
// aren't drawn.
class TRejilla {
public:
    void Pinta(IDCcoord& dc, int datum);

private:
    void Pinta_Rejilla_UTM(IDCcoord& dc, int datum);
    void Pinta_Malla_Uso(IDCcoord& dc, int zone, double north1, double north2, double east1, double east2,
                         int datum);
    void Pinta_Rejilla_Grid(IDCcoord& dc, const TRectCoord& area, int datum);
    void Pinta_Rejilla_Grados(IDCcoord& dc, int datum);
    void Pinta_Paralelo(IDCcoord& dc, double lat, double from, double to, TGestorTags& tags, int datum);
    void Pinta_Meridiano(IDCcoord& dc, double lon, double from, double to, TGestorTags& tags, int datum);
};
