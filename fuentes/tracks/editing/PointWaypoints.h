#pragma once
#include <functional>
#include <optional>
#include <utility>

#include "base/DString.h"

class TVolGPS;
struct TPuntoCoord;
class TPuntVol;

// Waypoints hang on points of a track. Before points go, theirs can go over to others, and stay where they
// lie: each to the nearest one that stays and is free, within the reach that it had when it was attached.

using PointFilter = std::function<bool(int index)>;

// The nearest of those points within so many metres, or -1. Where the way passes one place twice, it is the
// point whose number is nearest to `number`.
int NearestPoint(const TVolGPS& track, const TPuntoCoord& place, double metres, const PointFilter& counts,
                 int number = 0);

// The end of the leg that passes a place nearest, and where it does so; -1: none is within `metres`, which
// become those between the two.
int NearestLeg(const TVolGPS& track, const TPuntoCoord& place, double& metres, TPuntoCoord& passage);

// A place between two points: 2.25 is a quarter of the way from point 2 to the next.
TPuntoCoord PlaceOnLine(const TVolGPS& track, double position);
// The one of those two that is near and has no waypoint; without any, as on drawn lines, a new one.
int PointOnLine(TVolGPS& track, double position);

// `reach`: at least so many metres. False: there was none to be moved. The caller tells the track.
bool MoveWaypointsOff(TVolGPS& track, const PointFilter& goes, float reach = 0);
// ... to the nearest free one, however far: of a piece that takes the place of the point.
void MoveWaypointToNearest(TPuntVol& from, TVolGPS& piece);
// The range of points that are to go, and all others that would get their waypoints.
std::pair<int, int> WithNewPlaces(const TVolGPS& track, int first, int end, float reach = 0);
// The names of those that would go, too: "Hut, Well".
DString WaypointsThatGo(const TVolGPS& track, const PointFilter& goes);

// What Elimina_Parado_Despegue_Aterrizaje leaves: the first point, and the one behind the last. None: such a
// track has no stops.
std::optional<std::pair<int, int>> PointsBetweenStops(TVolGPS& track);
