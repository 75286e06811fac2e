#pragma once
#include <array>

#include "elements/TElementoGPS.h"
#include "geo/plane/TRectIG.h"

class IDCcoord;
class TVisor_VarnoGPS;

// Keeps the map view on the element that it follows (the document's `cameraAnchor`): a mobile, the anchor,
// or the glide that flies to one of them.
//
// A step runs before each painting. It moves a flat map by whole pixels, and not at all for less, so that
// what is kept of the last picture can be shifted or used again. What the user pans, turns or zooms by hand
// is left alone until he asks for the position again, or "Time_To_Recenter" has passed.
class CameraFollow {
public:
    explicit CameraFollow(TVisor_VarnoGPS& view) : view_(view) {}

    void Set_Elemento_Camara_Exclava(TElementoGPS* e, bool animate, int ms = -1);
    void SetCamaraEx_a_MovingMap(bool animate);  // the selected mobile, if it is active
    void Verifica_Camara_Exclava();              // lets go of one that is gone, or has stopped
    void Click_Command_MovingMap_CenterGPS_Recenter();

    bool Recenter_CamaraExaclava();  // one step; true: the view has moved
    void EndGlide();                 // to another place on the screen: no further steps are to come
    bool IsTurning() const { return turning_; }
    bool HasTurned() const;  // the map stands as the course has turned it

    // Where the followed element is held; an x that isn't positive: the usual place.
    void SetPixelPosMobile(const TPointIG& centre, const TPointIG& lower);
    bool isModoPixelCentroInferior(EPreferedPosView preferred);
    void Pinta_Objeto_CamaraEx(IDCcoord& dc);  // the anchor, while it is followed

private:
    struct Aim;

    int Holds();
    void TurnBack();
    bool Turn(const Aim& aim, bool held);
    float AutoZoom(float speed);
    TPointIG PixelFor(EPreferedPosView preferred);
    bool Move(const Aim& aim, bool turned);
    bool Gliding() const;

    TVisor_VarnoGPS& view_;
    TPointIG centre_{-1, -1}, lower_{-1, -1};
    TPointIG heldAt_{-1, -1};  // by the last step
    EPreferedPosView last_prefered_pos = POSV_Bottom;
    double turnedAt_ = 0;    // tick count
    double turnedTo_ = -10;  // the heading that the map has got from it; none is negative
    bool turning_ = false;
    // the settings of following, turning and zooming, at the last step
    std::array<int, 3> chosen_{-1, -1, -1};
};
