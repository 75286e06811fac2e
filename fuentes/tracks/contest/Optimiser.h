#pragma once
#include <array>

#include "base/DString.h"

class TMonitorProc;
class TRuta;
class TVolGPS;

// The search for the route within a flight that scores best in a distance contest.
//
// It looks at some hundred evenly spread points, then at all near the best of them; of equal routes the first
// wins, so a flight always gets the same score. It only reads the track, on the caller's thread.

enum ETrackRutaOLC : int {
    OLC_FlatTriangle = 0,
    OLC_FaiTriangle = 1,
    OLC_FreeOver5 = 2,  // free distance over so many points
    OLC_FreeOver6 = 3,
    OLC_FreeOver2 = 4,
    OLC_FreeOver3 = 5,
    OLC_FreeOver4 = 6,
    OLC_OutAndReturn = 7,
    OLC_Quadrilateral = 8,  // convex, each side at least 15 % of all
};

inline constexpr double kLeastFaiSide = 0.28;  // of the perimeter

using ContestPoints = std::array<int, 10>;  // for each waypoint of a route, its point of the track; -1: none

int TurnPointsOf(ETrackRutaOLC kind);  // of its closed figure, between start and finish; 0: a free distance
DString Nombre_Ruta_Optimizada(ETrackRutaOLC kind);

// Adds the waypoints to an empty route. None: the track has fewer than 10 points, no such figure fits, or it
// was cancelled.
void Calcula_Ruta_Track(const TVolGPS& track, TRuta& route, ETrackRutaOLC kind, TMonitorProc& monitor,
                        ContestPoints& points);
