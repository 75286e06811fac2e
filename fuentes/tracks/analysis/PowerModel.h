#pragma once

class TPuntVol;
class TVolGPS;

// The power in watts that a track's maker spends, from his body, his activity and the method in the settings.
struct PowerModel {
    enum Method { kPhysics = 0, kBySpeed = 1, kByPulse = 2, kByPulseAndVo2 = 3, kBySpeedAndSlope = 4 };

    explicit PowerModel(const TVolGPS& track, int method = -1);  // negative: that of the settings
    bool operator==(const PowerModel&) const = default;

    // Both are 0 while the pedals rest, and never negative.
    float Measured(const TPuntVol& point, float speed, float climb_rate) const;
    float Estimated(const TPuntVol& point, float speed, float slope, float measured) const;
    bool UsesPulse() const { return method == kByPulse || method == kByPulseAndVo2; }

    int method, activity, age;
    bool female;
    double mass, vo2max, drag;

private:
    bool Cycling() const;
    bool Carried() const;
    double BySpeed(double speed) const;
    double ByPulse(double pulse) const;
    double BySpeedAndSlope(double speed, double slope) const;
};
