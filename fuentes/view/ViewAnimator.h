#pragma once
#include "base/TTemps.h"

class TVisor_VarnoGPS;
struct TPuntoCoord;

// All that moves by itself in the map view: turning, tilting, gliding on after a pan, maps that are still
// being read. The frame's timer calls EvTimer until it answers false. Angles are radians.
class ViewAnimator {
public:
    static constexpr float kDefaultTilt = 0.95f;

    explicit ViewAnimator(TVisor_VarnoGPS& view) : view_(view) {}

    bool EvTimer();
    bool EvTimer(double elapsedMs, bool& repaint);  // one step; true: something goes on

    void SetRumboVistaAnim(float heading);
    void FaceAtOnce(float heading);
    void Orientar_Punt_Rumbo(const TPuntoCoord& place, float bearing);  // that bearing up, about that place
    void StartTilting(float radiansPerSecond);  // up to the default tilt, or down to the flat map
    // The flat map gets the heading back that it had before it was tilted, or turned with a played track.
    void NoteFlatHeading();
    void RestoreFlatHeading();
    bool Flattening() const { return tiltSpeed_ < 0; }
    void Efectua_Giro_Continuo();
    bool turningContinuously = false;
    bool IsTurning() const { return turningContinuously || headingLeft_ != 0; }
    float FinalHeading() const;  // the map's own, or the one that it is turning to

    bool Play();  // chooses the track and the time to go on from; false: there is none
    TTempsUTC Hora_Actual_Play() const;

private:
    bool Tilt(double elapsedMs);
    bool Turn(double elapsedMs);
    bool FollowsCourse() const;

    TVisor_VarnoGPS& view_;
    double lastTick_ = 0;
    float tiltSpeed_ = 0, flatHeading_ = 0;
    double headingLeft_ = 0, headingTarget_ = 0;  // what is still to be turned, with its sign
    int tiltDirection_ = 1, distanceDirection_ = 1;
};
