#pragma once
#include "geo/projections/TProyeccionVirtual.h"

// The American polyconic projection of the sphere. The equator has the northing pi times the major axis.
class TProyeccionPolyconic : public TProyeccionVirtual {
public:
    TProyeccionPolyconic();

    double originLon = 0;  // degrees

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Lee_OZI(const TPalabrasStr& words) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void GetParams(TParamsProy& p, bool) override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    bool Proyeccion_Publica(bool) const override { return true; }
    bool Corta_Rect_Rejilla(TRectCoord& r) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionPolyconic(*this); }
};
