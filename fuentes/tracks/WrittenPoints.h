#pragma once

class TVolGPS;

// What the file of a track that grows bit by bit holds of it. `ultimo_guardado` is empty until it is known.

void MarkWritten(TVolGPS& track);               // all of it, as it is now
int PointsInFile(const TVolGPS& track);         // so many at the start of its list
bool EditedSinceWritten(const TVolGPS& track);  // more has changed than new points behind those
