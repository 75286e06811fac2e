#pragma once
#include "tracks/flight/TCalcVientoDir.h"

class TVolGPS;

// Gives the points of a track their wind, one after the other, and their airspeed unless they came with one.
// It can go on over points that are appended.
class WindPass {
public:
    explicit WindPass(const TVolGPS& track);

    void Run(TVolGPS& track);  // to its end; the last point is done again the next time

private:
    void Visit(TVolGPS& track, int i);

    TCalcVientoDir estimator_;
    float speed_ = -1, direction_ = 0;  // the newest estimate
    bool derives_air_speed_;
    int next_ = 0;
};

// The course at a fix, not that of the step to the next one: to the speed there belongs no other.
float CourseAt(const TVolGPS& track, int i);

// Such values that the track came with, not those that a WindPass has worked out.
bool HasOwnWinds(const TVolGPS& track);
bool HasOwnAirSpeeds(const TVolGPS& track);
