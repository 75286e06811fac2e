#pragma once
#include "geo/projections/TProyeccionVirtual.h"

// X, Y and Z from the centre of the earth, as some receivers give them. Always on the ellipsoid of datum 0,
// or on the sphere of its major axis with the code PROY_ECEF_Sphere. Altitudes count from there.
class TProyeccionECEF : public TProyeccionVirtual {
public:
    explicit TProyeccionECEF(EProyeccion code = PROY_ECEF);

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const override;  // false on the axis
    const char* Nombre_Trad() const override { return "Earth Centered Proyection, XYZ"; }
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionECEF(*this); }

private:
    double E2() const;
};
