#pragma once

class TTrackRutaBase;
class TVisor_VarnoGPS;
class TVolGPS;
struct TPuntoCoord;

// What of a way the selected mobile has reached already. Without a position: nothing.

// What one stands on is reached, and no way leads there.
bool StandsAt(TVisor_VarnoGPS& view, const TPuntoCoord& place);
// One parks where there is room, and a stop may lie beside the road.
bool StandsBeside(TVisor_VarnoGPS& view, const TPuntoCoord& stop);
// Who is on a track already goes on along it from there; so does who slept beside it, far from its start.
bool StandsOn(TVisor_VarnoGPS& view, const TTrackRutaBase& line);
// Who has just come along a track has nothing of it before him. Round tours begin there again.
bool StandsAtFarEnd(TVisor_VarnoGPS& view, const TVolGPS& track);
// The stop to which guidance along a route leads first: the second one when he is at the first or has set out
// from it. The last stop often is where he sets out.
int FirstStop(TVisor_VarnoGPS& view, TTrackRutaBase& line);
