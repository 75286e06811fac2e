#pragma once
#include "geo/positions/TPuntoCoord.h"
#include "geo/math/Vector3D.h"

// The heights of the ground that a 3D view asks for; who has elevation models answers.
class TAltServer {
public:
    virtual ~TAltServer() = default;

    virtual bool FillAltsHayDems() = 0;  // there are elevation models
    // The height of the first point, given in the view's projected metres; `resolution`: metres.
    virtual bool FillAltsProys(vector3D* points, int count, int& resolution) = 0;
    virtual bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& surface) = 0;
};
