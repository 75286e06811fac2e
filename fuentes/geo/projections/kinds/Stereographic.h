#pragma once
#include "geo/projections/TProyeccionVirtual.h"
#include "geo/projections/kinds/PerDatum.h"

// The stereographic projection of the sphere that has the datum's major axis.
class TProyeccionStereographic : public TProyeccionVirtual {
public:
    TProyeccionStereographic();

    double originLat = 0, originLon = 0;                   // degrees
    double falseEasting = 250000, falseNorthing = 150000;  // metres

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    bool Proyeccion_Con_Sistema_Publico() const override { return publicSystem; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionStereographic(*this); }
};

// The stereographic projection of the ellipsoid, by way of a sphere that keeps its angles.
class TProyeccionObliqueStereographic : public TProyeccionStereographic {
public:
    TProyeccionObliqueStereographic();

    double escala = 0.9995341;

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    bool Calculos() override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionObliqueStereographic(*this); }

private:
    // Latitudes on the sphere: tan(chi / 2 + pi / 4) = c / t^n; longitudes are n times as long.
    struct AuthalicSphere {
        double e = 0, R = 0, n = 0, c = 0, chi0 = 0;
    };
    const AuthalicSphere* Esfera(int datum) const;
    PerDatum<AuthalicSphere> spheres_;
};
