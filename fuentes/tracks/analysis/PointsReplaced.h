#pragma once

class PointBlock;
class TVolGPS;

// An edit of some neighbouring points: `removed` ones, from `first` on, give way to `added` others, or
// change.
//
// Made before the edit. Tell brings the track's figures up to date afterwards, and costs what has changed,
// however long the track is; TeModifique would go through all of it.
class PointsReplaced {
public:
    PointsReplaced(TVolGPS& changing, int first_point, int removed_points, int added_points);
    void Tell() const;

    TVolGPS& track;
    const int first, removed, added;

private:
    const bool was_current_;
};

// Those points of the track leave into `others`, whose own take their place; as cheaply.
void ExchangePoints(TVolGPS& track, int first, int count, PointBlock& others);
