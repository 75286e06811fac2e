#pragma once
#include <functional>

class TVolGPS;

// What the file of a track that grows bit by bit holds of it. `ultimo_guardado` is empty until it is known.

void MarkWritten(TVolGPS& track);               // all of it, as it is now
int PointsInFile(const TVolGPS& track);         // so many at the start of its list
bool EditedSinceWritten(const TVolGPS& track);  // more has changed than new points behind those

// Removes older points that the file has. The track keeps the length and the climbs that it had with them,
// and goes on from there. Answers how many went.
int ThinPoints(TVolGPS& track, const std::function<bool(int)>& goes);
