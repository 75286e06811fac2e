#pragma once
#include "geo/projections/TProyeccionVirtual.h"
#include "geo/projections/kinds/PerDatum.h"

// The Lambert azimuthal equal-area projection about a point that isn't a pole.
class TProyeccionLambert_AzimuthalEqualArea : public TProyeccionVirtual {
public:
    TProyeccionLambert_AzimuthalEqualArea();

    double originLat = 0, originLon = 0;         // degrees
    double falseEasting = 0, falseNorthing = 0;  // metres

    void Guarda_IMP(DString& text) const override;
    bool Lee_IMP(const TPalabrasStr& words) override;
    bool Lee_OZI(const TPalabrasStr& words) override;
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void GetParams(TParamsProy& p, bool) override;
    bool Calculos() override;
    bool LeeDatosStandard(const TDatosProyeccion& data, EProyeccion code, DString& error) override;
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override {
        return new TProyeccionLambert_AzimuthalEqualArea(*this);
    }

private:
    // beta is the latitude on the sphere of the same area; Rq its radius.
    struct AuthalicSphere {
        double e = 0, qP = 0, Rq = 0, sin_beta0 = 0, cos_beta0 = 0;
        double D = 0;  // stretches x against y, so that the origin is true to scale
    };
    bool ComputeSphere(const TDatum& d, AuthalicSphere& s) const;
    const AuthalicSphere* Esfera(int datum) const;
    PerDatum<AuthalicSphere> spheres_;
};
