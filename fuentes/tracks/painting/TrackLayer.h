#pragma once
#include <memory>
#include <span>

#include "tracks/painting/TDatosPintarTrack.h"

class IDCcoord;
class TVolGPS;

// Paints all tracks of a view. Where they are so many that drawing their lines takes too long, the picture of
// those at rest is kept and shifted while the map is panned, and only what comes into sight is painted.
//
// Highlighted and live tracks go on top of it. It notices by itself when tracks, settings or the view change.
// One for each view; main thread only.
class TrackLayer {
public:
    struct Item {
        TVolGPS* track;
        TDatosPintarTrack request;
    };

    TrackLayer();
    ~TrackLayer();

    void Paint(IDCcoord& dc, std::span<Item> items);  // as `Pinta` of each, in order
    bool KeepsPicture() const;

    int min_vertices = 20000;  // fewer in a picture are simply drawn each time

private:
    struct Picture;
    std::unique_ptr<Picture> picture_;
    long long last_vertices_ = 0;
};
