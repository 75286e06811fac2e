#pragma once
#include <vector>

#include "tracks/PointBlock.h"

struct TRectCoord;

// The seconds for which a reading counts: since the point before, but no pause.
double SecondsOfReading(const TPuntVol& before, const TPuntVol& point);

// Between a rest and the place where the track goes on nothing was travelled, as the distances say, too.
bool IsGap(const PointBlock& points, int i);

// Where nothing was measured there are zeros.
inline bool IsMeasuredAltitude(float metres) { return metres > -999 && metres != 0; }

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

// A length over hills. The altitude is sampled every so many metres: from one point to the next it is mostly
// noise, which would add up.
class SlopedLength {
public:
    SlopedLength() = default;
    explicit SlopedLength(double settled) : settled_(settled) {}
    void Add(double metres, float from, float to);  // -999 or less: the altitude isn't known there
    void Add(const SlopedLength& more);
    void Break() { *this = SlopedLength(Total()); }  // the track goes on elsewhere
    double Total() const;

private:
    double settled_ = 0, flat_ = 0;  // the latter since the last sample
    float from_ = TPuntVol::kNoAltitude, to_ = TPuntVol::kNoAltitude;
};

// What the first pass of a recalculation has found in the points before `next`, from the track's start or
// from that of a run on.
struct StepSums {
    int next = 0;
    double start = 0;      // the distance at which the run begins
    int last_placed = -1;  // the point where the next step starts; -1 after a break
    int steps = 0, joined = 0, section_starts = 0, undated = 0;
    double moving = 0, plain = 0, time = 0;
    SlopedLength moving_3d, plain_3d;
    float vario_min = 0, vario_max = 0, altitude_min = 10000, altitude_max = -1000;
    float highest_temperature = 0;
    SensorSums cadence, wheel, pulse;
    PlainExtent extent, valid_extent;
    bool gps_altitudes = false, baro_altitudes = false, coordinate_altitudes = false, ground = false;
    bool descriptions = false, headings = false;
    bool times_rise = true, distances_rise = true;

    bool NothingCounts() const { return !valid_extent.low.Rellenado() || altitude_max <= -999; }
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

    bool saw_recorded_vario = false, filled_distances = false;

private:
    // These answer what they add to the distance from the start.
    double AddStep(StepSums& sums, int i);
    double AddToldStep(StepSums& sums, int i);

    bool IsMoving(int from, int i) const;
    bool KeepsPace(int from, int i) const;
    bool IsDrawn(const TPuntVol& point, double metres, double taken) const;
    void AddPoint(StepSums& sums, int i);

    PointBlock& points_;
    const bool from_file_;
    const float least_speed_;
    const AltitudeSource source_;

    // The last distance that a point without a place told, before its own was computed.
    int told_by_ = -1;
    double told_ = -1;
};
