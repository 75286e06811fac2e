#pragma once
#include "geo/projections/TProyeccionVirtual.h"

// Latitude and longitude as x and y: in degrees, or in metres along the equator and the meridian.
class TProyeccionLatLon : public TProyeccionVirtual {
public:
    explicit TProyeccionLatLon(bool metres = false);

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const override;
    const char* Nombre_Trad() const override;
    void GetParams(TParamsProy& p, bool isPublic) override;
    void SetUnidadMetros(bool metres) override { usesMetres = metres; }
    void Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const override;
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionLatLon(*this); }

private:
    double Unit(int datum) const;  // of x and y for one degree
};

struct TProyeccionLatLonGrados : TProyeccionLatLon {
    TProyeccionLatLonGrados() : TProyeccionLatLon(false) {}
};
struct TProyeccionLatLonMetros : TProyeccionLatLon {
    TProyeccionLatLonMetros() : TProyeccionLatLon(true) {}
};

// x in proportion to the longitude, y to the latitude: the sphere with the parallels at 46.5 degrees true.
class TProyeccionEquirectangular : public TProyeccionVirtual {
public:
    TProyeccionEquirectangular();

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int) const override;
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionEquirectangular(*this); }
};
