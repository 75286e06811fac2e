#pragma once
#include "base/Vectors.h"
#include "geo/math/Vector3D.h"
#include "polylines/feature/ETipoPolil.h"

// A line of projected points with their altitudes, as reliefs and outlines work with it.
class TPolilinea3D {
public:
    VectorP<vector3D> points{1000, 1000};
    VectorS<double> values{1000, 1000};  // the owner's, one for each point
    bool changed = true;

    // On the x-y plane, -1 when there is nothing to measure to. Vertices, and the segments that begin at
    // them, count unless `usable` says false. `vertex` is where a point near an inner vertex would be
    // inserted.
    double Distancia2D_Punt_Extern(const vector3D& p, int& segment, int& vertex,
                                   const std::vector<bool>& usable, vector2D* nearest) const;
};

class TPolilinea3Drel : public TPolilinea3D {
public:
    ETipoPolil tipo = POLIL__LINEA;
};
