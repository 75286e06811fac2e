#pragma once
#include "geo/positions/TPuntoCoord.h"
#include "geo/projections/TProyeccion.h"

// The plane of a fast map: its projection on its datum. Places are on the internal datum.
struct MapPlane {
    const TProyeccion& projection;
    int datum;  // -1: the internal one

    bool IsThatOf(const TProyeccion& view) const { return datum < 0 && projection == view; }
    bool Project(TPuntoCoord place, vector2D& p) const {
        if (datum >= 0) place.Convierte_Datum(-1, datum);
        return projection.Coords_a_Proyeccion(place, p, datum);
    }
    bool Unproject(const vector2D& p, TPuntoCoord& place) const {
        if (!projection.Proyeccion_a_Coords(p, place, datum) || !place.Rellenado()) return false;
        if (datum >= 0) place.Convierte_Datum(datum, -1);
        return true;
    }
    double UnitsPerMetre(const TPuntoCoord& near) const {
        double across = 1, down = 1;
        projection.Calcula_K(near, across, down);
        return down > 0 ? 1 / down : 1;
    }
};
