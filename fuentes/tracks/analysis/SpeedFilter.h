#pragma once
#include <array>

#include "geo/positions/TPuntoCoord.h"

class TPuntVol;
enum TTipoMovingMap : int;

enum TTipoAberracion : int {
    ABERR_None = 0,
    ABERR_Jump = 1,          // more than 100 km
    ABERR_Speed = 2,         // more than 500 m/s
    ABERR_Acceleration = 3,  // more than 11.11 m/s²
};

// The last ten points of a track that were believed, against which the next one is judged: one wild fix must
// not spoil the top speed. It judges once it has been filled with ten plausible points.
struct SpeedFilter {
    static constexpr int kSize = 10;

    int cache_primero = -1, cache_ultimo = -1;  // the oldest and the newest of a ring; -1: none
    bool cache_lleno = false;
    float cache_vel_sustituta = -1;  // reported for an aberrant point; while -1, accelerations aren't judged
    float cache_vel_max = 0;
    struct Entry {
        float cache_vel = -1, cache_acel = -1;
        double cache_tiempo = -1;
        TPuntoCoord cache_pos;
    };
    std::array<Entry, kSize> entries;

    // Judges the step to `point` and keeps it when it is plausible. Answers the speed to believe.
    float Pass(const TPuntVol& previous, const TPuntVol& point, float speed, TTipoAberracion& kind,
               TTipoMovingMap mobile);

    bool Judge(const TPuntVol& previous, const TPuntVol& point, TTipoAberracion& kind,
               TTipoMovingMap mobile) const;  // true: a jump or too fast
    TTipoAberracion JudgeAcceleration(float speed, double time, TTipoMovingMap mobile) const;
    void Keep(const TPuntVol& previous, const TPuntVol& point, float speed);
    void DropImplausibleStart();
};
