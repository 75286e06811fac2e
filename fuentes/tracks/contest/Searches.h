#pragma once
#include <span>
#include <vector>

#include "base/TMonitorProc.h"
#include "geo/positions/Distances.h"
#include "tracks/contest/Optimiser.h"

// The two searches of the optimiser, for the sources of this folder.

using Fixes = std::span<const TPuntoCoord* const>;  // the positions of a flight, or of a part of it
using Way = std::vector<int>;                       // some of them, in order; empty: nothing was found

// A position, prepared for many distances.
struct TCoordSinCos {
    explicit TCoordSinCos(const TPuntoCoord& position);
    double lon, lat;  // radians
    double cos_lat, sinLat;
};

// Every `step`-th fix from the first on.
struct TVolCoordsSinCos : std::vector<TCoordSinCos> {
    TVolCoordsSinCos(Fixes fixes, int step);
};

inline double Straight(Fixes fixes, int a, int b) { return Distancia(*fixes[size_t(a)], *fixes[size_t(b)]); }
double Calcula_Distancia(Fixes fixes, const Way& way);  // metres along it

// Unlike TMonitorProc::Start, it doesn't take back a cancel.
void BeginStage(TMonitorProc& monitor, const char* text, int steps);

Way BestChain(Fixes fixes, int points, TMonitorProc& monitor);
Way BestPolygon(Fixes fixes, ETrackRutaOLC kind, TMonitorProc& monitor);  // start, turn points, finish
