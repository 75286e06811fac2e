#pragma once
#include <vector>

#include "navigation/mobile/TOdometros.h"
#include "tracks/analysis/ClimbCounter.h"
#include "tracks/analysis/EnergyPass.h"

// What a played track has come to at one of its points: the figures that its properties tell of the whole.
//
// Going on costs the points that are new, going back or to a place that was passed before a short stretch.
class PlayedFigures {
public:
    explicit PlayedFigures(const TVolGPS& track);

    bool IsOf(const TVolGPS& track) const;  // as it is now
    void GoTo(const TVolGPS& track, int point);

    JourneyTotals Journey() const { return now_.Since({}, now_.ascent, now_.descent); }
    JourneyTotals Section() const { return now_.Since(now_.before, now_.sectionAscent, now_.sectionDescent); }
    float HighestSpeed() const { return now_.highestSpeed; }
    float HighestAltitude() const { return now_.highestAltitude; }
    float HighestPower() const { return now_.highestPower; }

private:
    struct Climb {
        ClimbCounter counter;
        float metres = 0;
    };
    struct Sums {
        explicit Sums(const TVolGPS& track);
        void GoOn(const TVolGPS& track, int to);
        void Pass(const TVolGPS& track, int to);
        JourneyTotals Since(const JourneyTotals& start, const Climb& up, const Climb& down) const;

        int point = -1, section = -1;  // where that starts
        EnergyPass energy;
        Climb ascent, descent, sectionAscent, sectionDescent;
        JourneyTotals total, before;  // without climbs; `before` the section
        float highestSpeed = 0, highestAltitude = 0, highestPower = 0;
    };

    unsigned long long version_;
    Sums now_;
    std::vector<Sums> stages_;  // at regular points, as far as it has been played
};
