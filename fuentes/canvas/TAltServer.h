#pragma once
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"

// The heights of the ground that a 3D view asks for; who has elevation models answers.
class TAltServer {
public:
    virtual ~TAltServer() = default;

    virtual bool FillAltsHayDems() = 0;  // there are elevation models
    // The height of the first point, given in the view's projected metres; `resolution`: metres.
    virtual bool FillAltsProys(vector3D* points, int count, int& resolution) = 0;
    // True: the point has the ground's height now. `pending` is above 0 while heights are still being read.
    virtual bool FillAltsCoord(TPuntoCoord& /*point*/, int& /*pending*/) { return false; }
    virtual bool GetCoordsPantallaSuperf(const TPointIG& pixel, TPuntoCoord& surface) = 0;
};
