#pragma once
#include <vector>

#include "tracks/PointBlock.h"

struct TRectCoord;

// A mean over time, with the highest reading.
struct SensorSums {
    double sum = 0, time = 0;
    float max = 0;
    float highest = 0;  // also of points that end no step

    void Add(float reading, double seconds);
    void Add(const SensorSums& more);
    float Mean() const { return time > 1 ? float(sum / time) : 0; }
};

// The extent of some points, cheaper to grow than a TRectCoord.
struct PlainExtent {
    TPuntoCoord low, high;

    void Add(const TPuntoCoord& p);
    void Add(const PlainExtent& more);
    bool Widen(TRectCoord& r) const;  // false: it is empty
};

// What the first pass of a recalculation has found in the points before `next`, from the track's start or
// from that of a run on.
struct StepSums {
    int next = 0;
    double start = 0;      // the distance at which the run begins
    int last_placed = -1;  // the point where the next step starts; -1 after a break
    int steps = 0, joined = 0, section_starts = 0, undated = 0;
    double moving = 0, moving_3d = 0, plain = 0, plain_3d = 0, time = 0;
    float vario_min = 0, vario_max = 0, altitude_min = 10000, altitude_max = -1000;
    float highest_temperature = 0;
    SensorSums cadence, wheel, pulse;
    PlainExtent extent, valid_extent;
    bool gps_altitudes = false, baro_altitudes = false, coordinate_altitudes = false, ground = false;
    bool descriptions = false, headings = false;
    bool times_rise = true, distances_rise = true;

    void Append(const StepSums& run);  // the one that begins where these end
};

// The first pass: distances along the track, extremes and means. The settings are read once.
//
// Whether a step counts as moving depends on the point after it, so the sums over the last point are
// provisional.
class StepPass {
public:
    static constexpr int kRun = 16384;  // points

    StepPass(PointBlock& points, bool distances_from_file);

    void Run(StepSums& sums, int end);  // goes on up to before that point

    // Finds the runs from one point to before another, and adds them. `last_placed`: before the first of
    // them.
    void RunInRuns(int begin, int end, int last_placed, std::vector<StepSums>& runs);
    double LengthOf(const StepSums& sums) const { return flat_distances_ ? sums.moving : sums.moving_3d; }

    bool saw_recorded_vario = false, filled_distances = false;

private:
    double AddStep(StepSums& sums, int i);  // answers what it adds to the distance from the start
    bool IsMoving(int from, int i) const;
    void AddPoint(StepSums& sums, int i);

    PointBlock& points_;
    const bool from_file_, flat_distances_;
    const float least_speed_;
    const AltitudeSource source_;
};
