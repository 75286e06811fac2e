#pragma once
#include "geo/projections/TProyeccionVirtual.h"
#include "geo/projections/kinds/PerDatum.h"

// The Albers equal-area conic projection.
class TProyeccionAlbers : public TProyeccionVirtual {
public:
    TProyeccionAlbers();

    double lon_origen = 0, lat_origen = 30;  // degrees
    double falso_este = 0, falso_norte = 0;  // metres
    double paralelo1 = 30, paralelo2 = 45;   // standard parallels

    void Guarda_IMP(DString& texto) const override;
    bool Lee_IMP(const TPalabrasStr& palabras) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void GetParams(TParamsProy& p, bool) override;
    bool Calculos() override;
    bool LeeDatosStandard(const TDatosProyeccion& datos, EProyeccion codigo, DString& error) override;
    bool Proyeccion_Publica(bool) const override { return true; }
    bool Corta_Rect_Rejilla(TRectCoord& r) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionAlbers(*this); }

private:
    struct TCono {
        double a = 0, e = 0, n = 0, C = 0, r0 = 0;
    };
    bool Calcula_Cono(const TDatum& d, TCono& c) const;
    const TCono* Cono(int datum) const;
    TPorDatum<TCono> conos_;
};
