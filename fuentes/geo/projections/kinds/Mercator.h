#pragma once
#include "geo/projections/TProyeccionVirtual.h"

class TProyeccion;

// The usual Mercator, that of other programs, is on the datum's own ellipsoid. Its eastings are those of the
// two below. On an old datum ours has other northings, and the sphere's datum would be taken for WGS 84.
bool DiffersFromUsualMercator(EProyeccion ours, int datum);
// A northing of a file that other programs share, as ours has it, and back. Only the elliptical one changes.
double NorthingFromUsual(double northing, const TProyeccion& projection, int datum);
double NorthingToUsual(double northing, const TProyeccion& projection, int datum);

// Mercator on the sphere, as most online maps have it.
class TProyeccionMercator : public TProyeccionVirtual {
public:
    TProyeccionMercator();

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    bool Project(std::span<const TPuntoCoord> points, std::span<vector2D> xy, int datum) const override;
    const char* Nombre_Trad() const override { return "Mercator (Spherical)"; }
    void Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const override;
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionMercator(*this); }
};

// Mercator on the ellipsoid. The axis is the datum's, the flattening always that of WGS 84.
class TProyeccionMercatorElliptical : public TProyeccionVirtual {
public:
    TProyeccionMercatorElliptical();

    bool Grados_a_Proyeccion(const TPuntoGrados& g, vector3D& v, int datum) const override;
    bool Proyeccion_a_Grados(const vector3D& v, TPuntoGrados& g, int datum) const override;
    void Calcula_K(const TPuntoCoord& p, double& kx, double& ky) const override;
    bool Proyeccion_Con_Sistema_Publico() const override { return true; }
    bool Proyeccion_Publica(bool) const override { return true; }
    TProyeccionVirtual* Crea_Copia() const override { return new TProyeccionMercatorElliptical(*this); }
};
