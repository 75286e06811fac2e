#pragma once

#include "base/TStringNomFitx.h"

class TVolGPS;

// What a track can hold beside positions. Formats differ in how much of it they take.
enum TrackContent : unsigned {
    HasTimes = 1 << 0,
    HasAltitudes = 1 << 1,
    HasSensors = 1 << 2,
    HasSpeeds = 1 << 3,
    HasAirData = 1 << 4,
    HasBreaks = 1 << 5,
    HasSections = 1 << 6,
    HasWaypoints = 1 << 7,
    HasWaypointDetails = 1 << 8,  // beside name, symbol and files
    HasFiles = 1 << 9,
    HasNotes = 1 << 10,
    HasGpxTexts = 1 << 11,  // of other programs
    HasIgcTexts = 1 << 12,
    HasUnplaced = 1 << 13,  // points without a position
    HasClimbRates = 1 << 14,
    HasDistances = 1 << 15,  // that don't follow from positions
    HasDetails = 1 << 16,    // who recorded it, where, and what kind of track it is
    HasPen = 1 << 17,        // that the user chose, beside its colour
    HasPlaces = 1 << 18,     // of waypoints beside the line
};

unsigned ContentOf(const TVolGPS& track);
DString NamesOf(unsigned content);  // for the user: "times, altitudes"

// A long recording has some of its older points in its file alone: `whole`, a copy of it, gets these, too.
// False: that file can't be read.
bool ReadWhole(const TVolGPS& track, TVolGPS& whole, DString& error);
// ... and the recording itself, once it rests: what the user changes is then all there. It must have been
// saved.
void TakeBackThinned(TVolGPS& track);

DString LostInTrackFile(const TVolGPS& track, const TStringNomFitx& file);  // see elements/filetypes/Losses.h
