#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "base/TTemps.h"

class TBalizas;
class TFoto;
class TFotos;
class TMonitorProc;
class TStringNomFitx;
class TVolGPS;

// One run of placing photos on a track by the times at which they were taken.
struct TDades {
    TVolGPS* track = nullptr;
    std::vector<TFoto*> photos = {};
    // Added to the camera's clock to get the track's local time. Without one that clock was right: it showed
    // this time, or that of the zone which the photo names. So was the clock of a phone beside the camera:
    // the satellites' time in its photos tells.
    std::optional<TDifTemps> offset = {};
    bool attach = false;  // each file to the track's next point, whose place the photo then takes
    bool place = false;
    bool keepPlaces = false;  // only those without a position get one
    int placed = 0, attached = 0, undated = 0;
    std::vector<const TFoto*> outside = {};  // taken before, after or between the track's recordings

    bool WhenTaken(const TFoto& photo, TTempsUTC& moment) const;  // false: it has no date
    bool AnyAttached() const;                                     // by an earlier run
};

// Photos without a date, or taken outside the track's recordings, stay as they are. No file is written. Main
// thread only.
void unir(TDades& run, TMonitorProc* monitor = nullptr);

// A new file with a waypoint for each photo that has a place, which carries the photo. It may be empty.
std::unique_ptr<TBalizas> WaypointsOfPhotos(const TFotos& folder);
std::unique_ptr<TBalizas> WaypointsOfPhotoFiles(const TStringNomFitx& folder);
