#pragma once
#include "geo/projections/TProyeccionVirtual.h"

// The Swiss Grid, by the polynomials that its survey publishes. Only for points on the datum CH-1903.
class TProyeccionSuiza : public TProyeccionVirtual {
public:
    TProyeccionSuiza();

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const override;
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    bool Corta_Rect_Rejilla(TRectCoord& r) const override;
    void GetFalseNE(vector2D& v) const override { v = {600000, 200000}; }
    vector2D NewerOrigin(const vector2D& p) const override;
    bool ProyZona_a_Proyeccion(const TPuntoProyZona& p, vector3D& v) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionSuiza(*this); }
};
