#pragma once
#include <array>

#include "base/TTemps.h"
#include "geo/math/Matrices.h"

class IDC;
struct TPointIG;

// One velocity over the ground.
struct TDatoPuntVel {
    vector2D velocity;  // north, east
    bool known = false;
};

// Estimates the wind from the fixes of an aircraft that circles: its velocities over the ground then lie on a
// circle around the wind's.
//
// Each full circle tells a wind, from the newest velocity in each of 16 sectors of the heading. One alone may
// be far off, as pilots move and widen their circles; so all are joined, those that fit well and the newer
// ones by more weight. What doesn't exceed its own error is a calm. Angles are radians clockwise from north,
// speeds m/s.
class TCalcVientoDir {
public:
    // One more fix. Without a new estimate both results stay as they are. The direction is where the wind
    // comes from.
    void Recalcula(float speed, float heading, float& wind_speed, float& wind_direction,
                   const TTemps64_UTC& time);
    void Pinta(IDC& dc, const TPointIG& centre) const;  // an arrow for each velocity of the circle

private:
    static constexpr int kSectors = 16;

    bool GoesOnTurning(float heading, const TTemps64_UTC& time);
    void BeginCircle(const TTemps64_UTC& time);
    void JoinCircle(const TTemps64_UTC& time);

    bool begun_ = false;
    float heading_ = 0;  // of the fix before
    TTemps64_UTC time_;
    double turned_ = 0, furthest_turned_ = 0;  // since the circle began
    double step_turned_ = 0;                   // ... when its last eighth was complete
    TTemps64_UTC step_start_;
    std::array<TDatoPuntVel, kSectors> samples_;
    int count_ = 0;

    // Of all circles: the inverse covariances of their winds, and these winds times them.
    TMatriz2 weights_{{{0, 0}, {0, 0}}};
    vector2D weighted_winds_{0, 0};
    TTemps64_UTC joined_;
};
