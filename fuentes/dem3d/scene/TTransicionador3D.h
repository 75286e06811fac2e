#pragma once
#include <algorithm>

#include "elements/TElementoGPS.h"
#include "elements/lifetime/RefElemento.h"
#include "geo/math/Vector3D.h"
#include "geo/positions/TPuntoCoord.h"

// A glide of the camera to a place or to an element: slow at both ends, and over a higher point when the way
// is long. The camera follows it as it follows any element, while the view's timer calls EvTimer.
//
// Scales are pixels per metre; one below 0.000001 stays as it is. A duration of 0 or less follows from the
// distance on the screen.
class TTransicionador3D : public TElementoGPS {
public:
    enum Progress { Idle = 0, Moving = 1, Arrived = 2 };

    TTransicionador3D() : TElementoGPS(OBJ_Other, nullptr) {}

    // False: it has no place, or the way is too short to be seen.
    bool Init(IDCcoord& view, TElementoGPS& target, int durationMs);
    bool Init2(IDCcoord& view, TElementoGPS* target, const TPuntoCoord& place, int durationMs, float scale,
               float heading);
    Progress EvTimer(IDCcoord& view);
    Progress Step(IDCcoord& view, int elapsedMs);  // the same for a time since its start
    int Duration() const { return duration_; }
    void Shorten(int longestMs) { duration_ = std::min(duration_, longestMs); }

    bool GetCoordsView(int mode, TPuntoCoord& place, float& heading, bool& withoutTurning, float& size,
                       EPreferedPosView& preferred, int, float& scale) override;

    bool active = false;
    RefElemento element;  // asked at each step where it is going to be; may be none
    EPreferedPosView onScreen = POSV_Centre;

private:
    bool AskElement(const IDCcoord& view, int remainingMs);
    double EyeDistance(int elapsedMs) const;

    int duration_ = 0;
    unsigned startTick_ = 0;
    vector3D from_, to_;  // in the view's projection
    TPuntoCoord destination_, camera_;
    float heading_ = 0;
    enum { KeepsScale, ChangesScale, Rises } zoom_ = KeepsScale;
    double startEye_ = 0, peakEye_ = 0, endEye_ = 0;  // distances from the camera to its target
    float scale_ = 0;
};
