#pragma once
#include <algorithm>
#include <utility>

#include "base/TTemps.h"

// The part of a track between two marks, by time or by distance along it. A new one holds nothing.
struct TIntervalSubtrack {
    TIntervalTempsUTC time;
    bool by_distance = false;
    double start_distance = -1, end_distance = -1;  // metres

    bool Es_NULL() const {
        return by_distance ? start_distance < 0 || end_distance <= start_distance : time.ini < 1.0;
    }
    void Include(const TTemps64_UTC& t, double metres) {
        time.ModificaIntervalo(t);
        start_distance = start_distance < 0 ? metres : std::min(start_distance, metres);
        end_distance = std::max(end_distance, metres);
    }
    TIntervalSubtrack& Normalizate() {  // puts the two marks in order
        if (!by_distance)
            time.Normalizate();
        else if (start_distance > end_distance)
            std::swap(start_distance, end_distance);
        return *this;
    }
};
