#pragma once

class TPuntVol;
struct TrackTotals;

// Which long steps are rests: who goes on elsewhere has rested there, unless he came at a fair part of the
// way's mean speed.
struct RestRule {
    static constexpr double kShortest = 60;  // seconds

    // From one fix to the next, straight.
    struct Step {
        double seconds = 0, speed = 0;
    };

    static RestRule Of(const TrackTotals& way);
    static Step StepOf(const TPuntVol& from, const TPuntVol& to);
    bool IsRest(const Step& step) const { return step.seconds > longer_than && step.speed < slower_than; }

    double longer_than = kShortest, slower_than = 0;  // seconds, m/s
};
