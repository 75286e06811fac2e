#pragma once
#include <vector>

#include "tracks/PointBlock.h"
#include "tracks/analysis/PowerModel.h"

struct TrackTotals;

// Unseen, but not at rest: for all that anybody knows he went straight there. `slowest`: m/s that count.
bool HasMovedOn(const TPuntVol& from, const TPuntVol& to, float slowest);

// Whether a long step was a rest: who goes on elsewhere has rested there, unless he came at a fair part of
// his mean speed in the ten minutes before. `last`: the fix up to which the way is known.
bool HasRested(const TPuntVol& from, const TPuntVol& to, const PointBlock& way, int last);

// The second pass of a recalculation: top speed, stopped time, energy and slopes. It needs the distances of
// the first. A copy can go on from where this one stands.
class EnergyPass {
public:
    explicit EnergyPass(const TVolGPS& track);

    // False: a new pass would come to something else.
    bool GoesOnAs(const EnergyPass& fresh) const { return inputs_ == fresh.inputs_; }
    int Next() const { return next_; }
    // Goes on up to before point `end`; with `settled_only` it stops where points still to come would count.
    void Run(const TVolGPS& track, int end, bool settled_only);
    void Publish(TrackTotals& totals) const;
    double TimelessWay(const PointBlock& points) const;  // metres

private:
    struct Inputs {
        PowerModel power;
        float least_speed, slope_reach;
        AltitudeSource source;
        bool placed;
        bool operator==(const Inputs&) const = default;
    };

    void SlideWindow(const TVolGPS& track, int i);
    void AddMotion(const TVolGPS& track, int from, int i);
    void PassBreak(const TVolGPS& track, int i);
    void EndMoment(const PointBlock& points, int last);
    void NoteSpeed(const PointBlock& points, int i);
    void AddStep(const TVolGPS& track, int i, float slope);

    Inputs inputs_;
    int next_ = 0;
    int back_ = 0, ahead_ = 0;  // the ends of the slope's window
    int before_ = -1;           // the last point that counts; -1: a stretch begins
    float speed_ = 0;           // at the last fix
    float top_speed_ = 0;
    struct Moment {
        double time;
        float speed;
    };
    double slower_at_ = -INFINITY;  // the last fix that wasn't faster than the top speed
    std::vector<Moment> faster_;    // those since then after which none was slower, so the speeds rise
    int moment_ = 0;                // the first fix of the present time
    double timeless_way_ = 0;       // metres
    double stopped_ = 0, climbing_ = 0;
    double energy_ = 0, energy_climbing_ = 0, estimated_ = 0, estimated_climbing_ = 0;
    float slope_min_ = 0, slope_max_ = 0;
    double latest_ = 0;  // in some files the time goes back now and then: it would count twice
};
