#pragma once

class DString;
class TFicheroZKV;
class TMonitorProc;
class TVolGPS;

// One track as a whole GPX or TCX document, streamed into an open file.

bool WriteGpxTrackDocument(TFicheroZKV& file, TVolGPS& track, bool withMetadata, DString& error,
                           TMonitorProc* monitor);

// Adds the points from `first` on to the last segment of such a document; from 0: in a segment of their own.
// False, and the file as it was, when it holds no track.
bool AppendToGpx(TFicheroZKV& file, const TVolGPS& track, int first);

// The places of a course belong to its points by their times. A planned tour has none, so it gets those of a
// walker who sets out on a day that nobody takes for his own, and loses them when it's read again.
constexpr double kStartOfPlannedCourse = 946684800;  // 1 January 2000, 0:00 UTC
bool WriteCourse(TVolGPS& track, TFicheroZKV& file, DString& error, TMonitorProc* monitor);
