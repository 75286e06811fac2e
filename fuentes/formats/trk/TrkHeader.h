#pragma once

#include "base/TStringNomFitx.h"

class TVolGPS;

// What a user enters about a track (title, pilot, line, categories ...), as lines of the TRK header. Formats
// without a place for it keep these lines beside their own.
DString EnteredRecords(const TVolGPS& track);
void ReadEnteredRecords(TVolGPS& track, const DString& records, const TStringNomFitx& file);
