#pragma once

#include "base/TStringNomFitx.h"

class TVolGPS;

// What a user enters about a track (title, pilot, line, categories ...), as lines of the TRK header. Formats
// without a place for it keep these lines beside their own. In a `file`, attachments below its folder are
// named from there.
DString EnteredRecords(const TVolGPS& track, const TStringNomFitx& file = {});
// Of these, who recorded it, where, a link, and what kind of track it is.
bool HasEnteredDetails(const TVolGPS& track);
void ReadEnteredRecords(TVolGPS& track, const DString& records, const TStringNomFitx& file);
