#pragma once
#include "tracks/TPuntVol.h"
#include "tracks/flight/TCalcVientoDir.h"

class FormerSections;
class TListaTramosVol;
class TVolGPS;

// Finds the thermals of a flight and the glides between them, in one walk over its points. It can go on over
// points that are appended.
//
// A thermal is a climb of more than the setting Minimum_Altitude_Thermal, with a circle at least; it ends
// when 100 m are lost again, or a glide follows. A glide keeps its course for more than a minute, and counts
// once it has ended; a wait or a walk on the ground is none. A climb without a circle, as in tow, is listed
// like a glide, which calls itself a climb then. The sections are in the order of their points, and share no
// more than an end.
class ThermalScan {
public:
    ThermalScan(const TVolGPS& track, int first);

    // Up to that point. `list` is as the last run left it; the first run makes all of it anew.
    void Run(TVolGPS& track, int last, TListaTramosVol& list);

private:
    void Visit(TVolGPS& track, int i, FormerSections& sections);
    void FollowCourse(TVolGPS& track, int i, FormerSections& sections);
    void FollowAltitude(TVolGPS& track, int i, FormerSections& sections);
    void AddStretch(TVolGPS& track, int first, int last, FormerSections& sections);
    void EndThermal(TVolGPS& track, int last, FormerSections& sections);

    AltitudeSource source_;
    float least_climb_;
    int next_, settled_sections_ = 0;

    int stretch_start_;
    double course_;  // the mean of the stretch
    bool straight_ = false;

    int thermal_start_ = -1;  // -1: not in one
    int low_point_ = -1, top_point_ = -1;
    float low_ = INFINITY, top_ = 0;

    TCalcVientoDir wind_;  // of the thermals so far
    float wind_speed_ = -1, wind_direction_ = 0;
};
