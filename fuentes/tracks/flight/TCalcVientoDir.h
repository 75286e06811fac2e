#pragma once
#include <array>
#include <optional>
#include <span>

#include "base/TTemps.h"
#include "geo/math/Vector2D.h"

class IDC;
struct TPointIG;

// One velocity over the ground.
struct TDatoPuntVel {
    vector2D velocity;  // north, east
    int sector = 0;
    TTemps64_UTC time;
};

// Estimates the wind from the fixes of an aircraft that circles: its velocities over the ground then lie on a
// circle around the wind's.
//
// It keeps the newest sample of each of 16 sectors of the heading for five hours, and needs 13 of them. Only
// what is flown in turns counts, and a new estimate follows from three quarters of a circle on: straight
// flight, which is faster, tells nothing. Angles are radians clockwise from north; the wind comes out in the
// unit of the speed.
class TCalcVientoDir {
public:
    // One more fix. Without a new estimate both results stay as they are. The direction is where the wind
    // comes from.
    void Recalcula(float speed, float heading, float& wind_speed, float& wind_direction,
                   const TTemps64_UTC& time);
    void Pinta(IDC& dc, const TPointIG& centre) const;  // an arrow for each sample

    std::span<const TDatoPuntVel> Samples() const { return {samples_.data(), count_}; }  // the oldest first

private:
    static constexpr int kSectors = 16;

    bool Turns(float heading, const TTemps64_UTC& time);
    void Keep(const TDatoPuntVel& sample);
    std::optional<vector2D> Centre() const;

    bool begun_ = false;
    float heading_ = 0;  // of the fix before
    TTemps64_UTC time_;
    double turned_ = 0;  // without a pause, to one side
    std::array<TDatoPuntVel, kSectors> samples_;
    size_t count_ = 0;
};
