#pragma once
#include "base/TStringNomFitx.h"
#include "base/Vectors.h"

// What is done with several tracks, or makes something else of one.

class PointBlock;
class TContenedor;
class TMonitorProc;
class TRuta;
class TVolGPS;

// Joins all tracks into the first of the list, which doesn't own them: each at the nearest end, or with
// `by_time` in the order of their times, into which the list is then sorted. False: nothing has changed.
// `save_others` offers the other ones for saving.
bool Une_Tracks(VectorP<TVolGPS>& tracks, DString& error, bool save_others, bool by_time, bool keep_sections);

// Whether its times tell when somebody was there: all points of a drawn track have that of its drawing, or
// none.
bool IsRecorded(const TVolGPS& track);

int FirstAfter(const PointBlock& points, double time);  // the number of points: none

// Of a planned track, whose times all follow from one speed; else 0. It looks no further than to the first
// point that doesn't.
double SteadySpeed(const TVolGPS& track);

// At that speed from the first point's time on; the points behind keep their spacing.
void Retime(TVolGPS& track, int first, int last, double speed);
void ShiftTimes(TVolGPS& track, int first, double seconds);  // of all points from that one on

// Behind the own ones, or before them, unless they are there already.
void AddNotes(DString& own, const DString& its, bool at_end);
void AddFiles(TContenedor& files, const TContenedor& other);

// What was written about another track that becomes a part of this one, and the files attached to it, unless
// this one has them already. Its notes come behind the own ones, or before them.
void AddNotesAndFiles(TVolGPS& track, const TVolGPS& other, bool at_end);

// Adds a recording to another, where its times fit, else before or behind it as it began earlier or later:
// none is turned round.
void AddRecording(TVolGPS& track, const TVolGPS& other);

// For a file with a part of the track.
TStringNomFitx NameOfPart(const TVolGPS& track);

// Whether two recordings are of one flight. With `apply` the second is shifted onto the clock of the first;
// the caller recalculates it.
bool Autoajusta_Temps_Tracks(const TVolGPS& reference, TVolGPS& track, bool apply);

enum EAlgoritmoTrackRuta : int {
    TRACKRUTA_WithPaths = 0,      // each leg follows the track; so do all values but the next
    TRACKRUTA_WaypointsOnly = 5,  // straight legs
};

// Makes the route anew: waypoints at both ends, at named points, and at the points that stay when the track
// is reduced to `count` (0: none).
void Convierte_Track_a_Ruta(const TVolGPS& track, TRuta& route, EAlgoritmoTrackRuta algorithm, double count,
                            TMonitorProc& monitor);
