/*
 * Declares an equal-area conic projection that keeps its derived numbers for each datum, apart
 * from the parameters they come from.
 */
#pragma once
#include "geo/projections/kinds/PerDatum.h"
#include "geo/projections/kinds/TwoParallels.h"

// The Albers equal-area conic projection.
class TProyeccionAlbers : public TwoParallels<ConicProjection> {
public:
    TProyeccionAlbers();
    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Calculos() override;
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionAlbers(*this); }

private:
    // n is the angle at the tip for each unit of longitude; r0, the origin's distance from the
    // tip, has the sign of n.
    struct Cone {
        double a = 0, e = 0, n = 0, C = 0, r0 = 0;
    };
    bool ComputeCone(const TDatum& d, Cone& c) const;
    const Cone* GetCone(int datum) const;
    PerDatum<Cone> cones_;
};
