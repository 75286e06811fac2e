#pragma once
#include <array>

#include "base/TTemps.h"
#include "tracks/analysis/ClimbSum.h"

// The counters of a mobile: distances, climbs, energies and CO2, each with its total and its moving time.
//
// Metres, joules, kilograms and seconds. Those of the user's own receiver are kept in the settings.

enum ETiposOdometro : int {
    ODO_Trip = 0,
    ODO_Total = 1,
    ODO_TotalB = 2,
    ODO_Climb = 3,
    ODO_Descent = 4,
    ODO_Navigation = 5,
    ODO_AverageSpeed = 6,
    ODO_Energy = 7,
    ODO_EnergyB = 8,
    ODO_AveragePower = 9,
    ODO_Times = 10,
    ODO_Co2 = 11,
    ODO_Co2B = 12,
    ODO_Section = 13,
    ODO_SectionClimb = 14,
    ODO_SectionDescent = 15,
    ODO_Count = 16,
};

// Of a journey that was counted elsewhere.
struct JourneyTotals {
    double metres = 0, seconds = 0, moving = 0, joules = 0, climb = 0, descent = 0;
};

class TOdometro {
public:
    // A stopwatch that may begin at any time.
    struct Clock {
        TCronometro watch;
        double before = 0;
        double longest = INFINITY;  // that the watch may run on by itself
        double Seconds() const { return before + std::min(watch.TiempoPasado(), longest); }
    };

    double value = 0;
    double run = 0;  // all that was counted since the last reset
    bool countingDown = false;
    Clock total, moving;
    TCronometro sinceFix;

    // `kept`: the totals are those of the settings, and go there. `entry` is its part of the stored list.
    void Init(ETiposOdometro kind, bool kept, const char* entry = "");
    void Guarda();
    void Incre(double distance, double climb, double seconds, float speed, double energy);
    void Show(const JourneyTotals& journey);          // in the place of what it has counted
    void Reset(double unit = 0, int timeUnitMs = 0);  // with a unit only whole ones are taken off

    bool CountsClimb() const;
    double GetValue() const;
    double Speed(bool whileMoving) const;
    // While no fix comes he neither moves nor stands.
    double KnownSeconds() const {
        return total.Seconds() - std::max(sinceFix.TiempoPasado() - moving.longest, 0.0);
    }
    // Until the last fix: the next one tells how he went on from there.
    double GetTiempoParado() const { return total.Seconds() - sinceFix.TiempoPasado() - moving.before; }

private:
    double SettledClimb(double climb, double seconds, double distance);

    ETiposOdometro kind_ = ODO_Trip;
    bool kept_ = false;
    double saved_ = 0;
    ClimbSum climbs_;
    double counted_ = 0, pending_ = 0;  // of these
};

class TOdometros {
public:
    explicit TOdometros(bool kept) : kept_(kept) { Init(true); }

    TOdometro& operator[](ETiposOdometro kind) { return all_.at(kind); }

    void Init(bool readStored);  // false: all but the totals begin anew
    void Guarda();
    bool AreKept() const { return kept_; }
    void Incre(double distance, double climb, double seconds, float speed, double energy);
    void Show(const JourneyTotals& journey, const JourneyTotals& section);
    // A fix has told that speed. If it counts as moving, so does the way to it, but for a gap or a rest.
    enum class Way { Whole, Rested, Known };  // Known: one more sentence of the same fix
    void StartCronos(float speed, Way way = Way::Whole);
    void StopCronos();

private:
    const bool kept_;
    // The way to the last fix.
    bool counted_ = false;  // as moving
    double seconds_ = 0;
    double uncountedMetres_ = 0, uncountedJoules_ = 0;
    TCronometro sinceLastFix_;
    std::array<TOdometro, ODO_Count> all_;
};
