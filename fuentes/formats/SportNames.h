#pragma once

#include <string_view>

class TStringNomFitx;
class TVolGPS;

// The track's activity becomes what a file calls its sport ("cycling", "Biking", "trail_running"). One
// that we don't know is none of ours, a number says nothing, and "other" and "multisport" are an activity.
void TakeSport(TVolGPS& track, std::string_view name);

// Of a track that has just been read from that file, which can't keep every activity. If it names none it is
// taken for a walk, or a flight, unless it is too fast for that.
void GuessActivity(TVolGPS& track, const TStringNomFitx& file);

std::string_view SportOf(const TVolGPS& track);  // the name for its activity; empty: there is none

// Who reads this name in a file takes the track for what it is. A name that says nothing to us may stand for
// a walk, or for no activity.
bool TellsActivity(std::string_view sport, const TVolGPS& track);
