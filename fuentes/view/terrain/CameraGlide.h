#pragma once
#include <optional>

#include "dem3d/scene/TTransicionador3D.h"

class TVisor_VarnoGPS;

// The flights of a map view's camera. During one the camera follows `transition`; afterwards the element that
// it flew to, or what it followed before.
class CameraGlide {
public:
    explicit CameraGlide(TVisor_VarnoGPS& view) : view_(view) {}

    // False: the way is too short, or nothing can be animated; the caller jumps. It looks at the ground
    // there, unless `altitude` says how high.
    bool Start(TPuntoCoord to, float scale, float heading, std::optional<float> altitude = {});
    bool Start(TElementoGPS& to, int ms);
    void KeepInView(
        const TPuntoCoord& drawn);  // goes there when it lies near the edge, if the user wants that
    bool Advance(bool& repaint);    // on each tick of the view's timer; true: it goes on
    void Finish();                  // arrives at once, for who needs the view as it is going to be
    bool Flying() const;

    TTransicionador3D transition;

private:
    bool TakeOff();
    void Land();

    TVisor_VarnoGPS& view_;
    RefElemento followedBefore_;
};
